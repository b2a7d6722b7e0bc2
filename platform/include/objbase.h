// Objects that programs of all makers share: what every one of them answers, and how their classes
// are found.
//
// An interface is a table of functions in a fixed order, so here it is a struct without data. It
// names its own ID and the interface that it extends. A caller releases the interface pointers that
// it gets; to keep one that was passed in, call AddRef. All failures are HRESULTs.
#pragma once

#include <cstring>

#include "windef.h"
#include "winerror.h"

using IID = GUID;
using CLSID = GUID;
using REFGUID = const GUID&;
using REFIID = const IID&;
using REFCLSID = const CLSID&;
using OLECHAR = char16_t;

union LARGE_INTEGER {
    struct {
        DWORD LowPart;
        LONG HighPart;
    };
    int64_t QuadPart;
};

union ULARGE_INTEGER {
    struct {
        DWORD LowPart;
        DWORD HighPart;
    };
    uint64_t QuadPart;
};

// Counts of 100 ns since 1 January 1601, universal time.
struct FILETIME {
    DWORD dwLowDateTime;
    DWORD dwHighDateTime;
};

inline bool operator==(const GUID& a, const GUID& b) {
    return std::memcmp(&a, &b, sizeof a) == 0;
}

// The many published IDs that differ in their first part only.
constexpr GUID OleGuid(DWORD first) {
    return {first, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
}

inline constexpr GUID GUID_NULL{};
inline constexpr IID IID_NULL{};
inline constexpr CLSID CLSID_NULL{};

#pragma GCC visibility push(default)

// --- What every object answers ---

struct IUnknown {
    using Base = void;
    static constexpr IID kIid = OleGuid(0x00000000);

    // The same object under another interface, counted for the caller; null and E_NOINTERFACE when
    // it hasn't got that. For IID_IUnknown an object always answers the same pointer.
    virtual HRESULT QueryInterface(REFIID iid, void** object) = 0;

    // Both answer the new count. The last Release ends the object.
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;
};
inline constexpr const IID& IID_IUnknown = IUnknown::kIid;

// --- Memory that changes hands ---

struct IMalloc : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000002);

    virtual void* Alloc(SIZE_T size) = 0;
    virtual void* Realloc(void* block, SIZE_T size) = 0;
    virtual void Free(void* block) = 0;
    virtual SIZE_T GetSize(void* block) = 0;
    virtual int DidAlloc(void* block) = 0;
    virtual void HeapMinimize() = 0;
};
inline constexpr const IID& IID_IMalloc = IMalloc::kIid;

constexpr DWORD MEMCTX_TASK = 1;

// --- Classes ---

// Where a class's objects may live, as bits.
constexpr DWORD CLSCTX_INPROC_SERVER = 1;  // in a shared object
constexpr DWORD CLSCTX_LOCAL_SERVER = 4;   // in another program
constexpr DWORD CLSCTX_REMOTE_SERVER = 0x10;

constexpr DWORD REGCLS_MULTIPLEUSE = 1;

struct IClassFactory : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000001);

    // An object that becomes part of an outer one is asked for IID_IUnknown.
    virtual HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** object) = 0;

    // Keeps the server running without objects until it was unlocked as often.
    virtual HRESULT LockServer(BOOL lock) = 0;
};
inline constexpr const IID& IID_IClassFactory = IClassFactory::kIid;

struct LICINFO {
    LONG cbLicInfo;
    BOOL fRuntimeKeyAvail;
    BOOL fLicVerified;
};

// For classes that only those may use who have a licence.
struct IClassFactory2 : IClassFactory {
    using Base = IClassFactory;
    static constexpr IID kIid{0xB196B28F, 0xBAB4, 0x101A, {0xB6, 0x9C, 0, 0xAA, 0, 0x34, 0x1D, 7}};

    virtual HRESULT GetLicInfo(LICINFO* info) = 0;
    virtual HRESULT RequestLicKey(DWORD reserved, char16_t** key) = 0;
    virtual HRESULT CreateInstanceLic(IUnknown* outer, IUnknown* reserved, REFIID iid,
                                      char16_t* key, void** object) = 0;
};
inline constexpr const IID& IID_IClassFactory2 = IClassFactory2::kIid;

// Another machine, and interfaces to ask a new object for.
struct COAUTHINFO;
struct COSERVERINFO {
    DWORD dwReserved1;
    OLECHAR* pwszName;
    COAUTHINFO* pAuthInfo;
    DWORD dwReserved2;
};
struct MULTI_QI {
    const IID* pIID;
    IUnknown* pItf;
    HRESULT hr;
};

// --- While other programs are called ---

using HTASK = HANDLE;

struct INTERFACEINFO {
    IUnknown* pUnk;
    IID iid;
    WORD wMethod;
};

constexpr DWORD CALLTYPE_TOPLEVEL = 1;
constexpr DWORD CALLTYPE_NESTED = 2;
constexpr DWORD CALLTYPE_TOPLEVEL_CALLPENDING = 4;

constexpr DWORD SERVERCALL_ISHANDLED = 0;
constexpr DWORD SERVERCALL_REJECTED = 1;
constexpr DWORD SERVERCALL_RETRYLATER = 2;

constexpr DWORD PENDINGTYPE_TOPLEVEL = 1;

constexpr DWORD PENDINGMSG_CANCELCALL = 0;
constexpr DWORD PENDINGMSG_WAITNOPROCESS = 1;
constexpr DWORD PENDINGMSG_WAITDEFPROCESS = 2;

// A thread's own say in its calls to other programs, and theirs to it. Tasks are the IDs of
// processes, times milliseconds since the call was made.
struct IMessageFilter : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000016);

    // Whether a call from outside is taken: a SERVERCALL_ value.
    virtual DWORD HandleInComingCall(DWORD callType, HTASK caller, DWORD time,
                                     INTERFACEINFO* interface) = 0;

    // After how many milliseconds a refused call is tried again, at once below 100; 0xFFFFFFFF
    // gives it up.
    virtual DWORD RetryRejectedCall(HTASK callee, DWORD time, DWORD reason) = 0;

    // Input has come during a call: a PENDINGMSG_ value.
    virtual DWORD MessagePending(HTASK callee, DWORD time, DWORD pendingType) = 0;
};
inline constexpr const IID& IID_IMessageFilter = IMessageFilter::kIid;

extern "C" {

// --- Memory functions ---

// One allocator for all blocks that one side makes and the other frees.
void* CoTaskMemAlloc(SIZE_T size);
void CoTaskMemFree(void* block);
HRESULT CoGetMalloc(DWORD context, IMalloc** allocator);

// --- Identifiers ---

// "{00020400-0000-0000-C000-000000000046}", always in upper case. Texts are freed by CoTaskMemFree.
HRESULT StringFromCLSID(REFCLSID clsid, OLECHAR** text);

// Takes that form only, in any letter case; otherwise CO_E_CLASSSTRING and the null ID.
HRESULT CLSIDFromString(const OLECHAR* text, CLSID* clsid);

// A class's name for programs, such as "Orders.Application", and the other way round.
// REGDB_E_CLASSNOTREG and CO_E_CLASSSTRING when the registry has none.
HRESULT ProgIDFromCLSID(REFCLSID clsid, OLECHAR** progId);
HRESULT CLSIDFromProgID(const OLECHAR* progId, CLSID* clsid);

HRESULT CoCreateGuid(GUID* guid);

// --- Finding classes ---

// A class's factory: what this process has registered, otherwise that of a shared object or of
// another program, as the registry says. Objects of other programs of the same user answer to
// IClassFactory, IDispatch, IEnumVARIANT, IConnectionPointContainer, IConnectionPoint and
// IProvideClassInfo. No other machines are asked: E_INVALIDARG.
HRESULT CoGetClassObject(REFCLSID clsid, DWORD context, COSERVERINFO* server, REFIID iid,
                         void** object);

// An object of the class, asked for several interfaces at once. CO_S_NOTALLINTERFACES when it has
// only some of them.
HRESULT CoCreateInstanceEx(REFCLSID clsid, IUnknown* outer, DWORD context, COSERVERINFO* server,
                           DWORD count, MULTI_QI* results);

// Offers a class to this process and, with CLSCTX_LOCAL_SERVER, to all programs of the user, whose
// calls come when the thread fetches messages. The factory is kept until the class is revoked.
HRESULT CoRegisterClassObject(REFCLSID clsid, IUnknown* factory, DWORD context, DWORD flags,
                              DWORD* cookie);
HRESULT CoRevokeClassObject(DWORD cookie);

// Has all new objects of one class be made as another's; CLSID_NULL ends that.
// REGDB_E_CLASSNOTREG when the old class isn't in the registry.
HRESULT CoTreatAsClass(REFCLSID oldClass, REFCLSID newClass);

// There are none of the first generation.
BOOL CoIsOle1Class(REFCLSID clsid);

// Does nothing: shared objects stay loaded, since no count tells whether a thread is still in them.
void CoFreeUnusedLibraries();

// --- What a shared object with classes defines ---

// The factory of one of them, and whether nobody needs the module any more.
HRESULT DllGetClassObject(REFCLSID clsid, REFIID iid, void** object);
HRESULT DllCanUnloadNow();

// Enter its classes into the registry, and take them out, as `vantrel-register` wants it.
HRESULT DllRegisterServer();
HRESULT DllUnregisterServer();

// --- Running objects ---

// Sets the thread's filter, null for none, and hands back the one before or releases it.
HRESULT CoRegisterMessageFilter(IMessageFilter* filter, IMessageFilter** previous);

// Keeps an object alive for others, or lets it go again.
HRESULT CoLockObjectExternal(IUnknown* object, BOOL lock, BOOL lastUnlockReleases);
}
#pragma GCC visibility pop
