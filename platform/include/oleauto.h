// Automation: values of any type, and objects whose members are called by name or number.
#pragma once

#include "objidl.h"

struct IDispatch;
struct ITypeComp;
struct ITypeInfo;
struct ITypeLib;

using DISPID = LONG;
using MEMBERID = DISPID;
using HREFTYPE = DWORD;
using SCODE = LONG;
using VARTYPE = WORD;
using VARIANT_BOOL = SHORT;
using DATE = double;

constexpr VARIANT_BOOL VARIANT_TRUE = -1;
constexpr VARIANT_BOOL VARIANT_FALSE = 0;

// UTF-16 text with the number of its bytes, 32 bits, directly before it, and a terminator behind.
using BSTR = OLECHAR*;

// An amount in ten-thousandths.
union CY {
    struct {
        DWORD Lo;
        LONG Hi;
    };
    int64_t int64;
};

// --- Values ---

constexpr VARTYPE VT_EMPTY = 0;
constexpr VARTYPE VT_NULL = 1;
constexpr VARTYPE VT_I2 = 2;
constexpr VARTYPE VT_I4 = 3;
constexpr VARTYPE VT_R4 = 4;
constexpr VARTYPE VT_R8 = 5;
constexpr VARTYPE VT_CY = 6;
constexpr VARTYPE VT_DATE = 7;
constexpr VARTYPE VT_BSTR = 8;
constexpr VARTYPE VT_DISPATCH = 9;
constexpr VARTYPE VT_ERROR = 10;
constexpr VARTYPE VT_BOOL = 11;
constexpr VARTYPE VT_VARIANT = 12;
constexpr VARTYPE VT_UNKNOWN = 13;
constexpr VARTYPE VT_DECIMAL = 14;  // known by name only
constexpr VARTYPE VT_I1 = 16;
constexpr VARTYPE VT_UI1 = 17;
constexpr VARTYPE VT_UI2 = 18;
constexpr VARTYPE VT_UI4 = 19;
constexpr VARTYPE VT_I8 = 20;
constexpr VARTYPE VT_UI8 = 21;
constexpr VARTYPE VT_INT = 22;
constexpr VARTYPE VT_UINT = 23;

// These stand in descriptions of types, never in a VARIANT.
constexpr VARTYPE VT_VOID = 24;
constexpr VARTYPE VT_HRESULT = 25;
constexpr VARTYPE VT_PTR = 26;
constexpr VARTYPE VT_SAFEARRAY = 27;
constexpr VARTYPE VT_USERDEFINED = 29;
constexpr VARTYPE VT_LPSTR = 30;
constexpr VARTYPE VT_LPWSTR = 31;
constexpr VARTYPE VT_FILETIME = 64;
constexpr VARTYPE VT_BLOB = 65;
constexpr VARTYPE VT_CF = 71;
constexpr VARTYPE VT_CLSID = 72;

constexpr VARTYPE VT_ARRAY = 0x2000;  // of elements of the other bits' type
constexpr VARTYPE VT_BYREF = 0x4000;  // the value is somebody else's variable
constexpr VARTYPE VT_TYPEMASK = 0xFFF;

struct SAFEARRAYBOUND {
    ULONG cElements;
    LONG lLbound;
};

constexpr WORD FADF_BSTR = 0x100;
constexpr WORD FADF_UNKNOWN = 0x200;
constexpr WORD FADF_DISPATCH = 0x400;
constexpr WORD FADF_VARIANT = 0x800;

struct SAFEARRAY {
    WORD cDims;
    WORD fFeatures;
    ULONG cbElements;
    ULONG cLocks;
    void* pvData;
    SAFEARRAYBOUND rgsabound[1];  // the last dimension first
};

// Any value. A text, an array or an interface in it belongs to it, unless it is VT_BYREF.
struct VARIANT {
    VARTYPE vt;
    WORD wReserved1;
    WORD wReserved2;
    WORD wReserved3;
    union {
        int64_t llVal;
        LONG lVal;
        BYTE bVal;
        SHORT iVal;
        float fltVal;
        double dblVal;
        VARIANT_BOOL boolVal;
        SCODE scode;
        CY cyVal;
        DATE date;
        BSTR bstrVal;
        IUnknown* punkVal;
        IDispatch* pdispVal;
        SAFEARRAY* parray;
        char cVal;
        WORD uiVal;
        ULONG ulVal;
        uint64_t ullVal;
        INT intVal;
        UINT uintVal;
        BYTE* pbVal;
        SHORT* piVal;
        LONG* plVal;
        int64_t* pllVal;
        float* pfltVal;
        double* pdblVal;
        VARIANT_BOOL* pboolVal;
        SCODE* pscode;
        CY* pcyVal;
        DATE* pdate;
        BSTR* pbstrVal;
        IUnknown** ppunkVal;
        IDispatch** ppdispVal;
        SAFEARRAY** pparray;
        VARIANT* pvarVal;
        char* pcVal;
        WORD* puiVal;
        ULONG* pulVal;
        uint64_t* pullVal;
        INT* pintVal;
        UINT* puintVal;
        void* byref;
    };
};
static_assert(sizeof(VARIANT) == 16);

// --- Calls ---

constexpr WORD DISPATCH_METHOD = 1;
constexpr WORD DISPATCH_PROPERTYGET = 2;
constexpr WORD DISPATCH_PROPERTYPUT = 4;
constexpr WORD DISPATCH_PROPERTYPUTREF = 8;

constexpr DISPID DISPID_VALUE = 0;
constexpr DISPID DISPID_UNKNOWN = -1;
constexpr DISPID DISPID_PROPERTYPUT = -3;  // names the new value of a property
constexpr DISPID DISPID_NEWENUM = -4;      // an IEnumVARIANT of a collection

// The last argument comes first, and named ones before all others. An omitted one is VT_ERROR with
// DISP_E_PARAMNOTFOUND. They stay the caller's.
struct DISPPARAMS {
    VARIANT* rgvarg;
    DISPID* rgdispidNamedArgs;
    UINT cArgs;
    UINT cNamedArgs;
};

// What went wrong in a call that answers DISP_E_EXCEPTION. The texts are the receiver's; with a
// function they are filled in when it is called.
struct EXCEPINFO {
    WORD wCode;
    WORD wReserved;
    BSTR bstrSource;
    BSTR bstrDescription;
    BSTR bstrHelpFile;
    DWORD dwHelpContext;
    void* pvReserved;
    HRESULT (*pfnDeferredFillIn)(EXCEPINFO* info);
    SCODE scode;
};

#pragma GCC visibility push(default)

struct IDispatch : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00020400);

    // 1 when the object tells its type, otherwise 0.
    virtual HRESULT GetTypeInfoCount(UINT* count) = 0;
    virtual HRESULT GetTypeInfo(UINT index, LCID locale, ITypeInfo** info) = 0;

    // The numbers of a member and of its arguments, in any letter case.
    virtual HRESULT GetIDsOfNames(REFIID reserved, OLECHAR** names, UINT count, LCID locale,
                                  DISPID* ids) = 0;

    // The result may be null. On failure the last number names the argument that was wrong, by its
    // place in the array.
    virtual HRESULT Invoke(DISPID member, REFIID reserved, LCID locale, WORD flags,
                           DISPPARAMS* arguments, VARIANT* result, EXCEPINFO* exception,
                           UINT* wrongArgument) = 0;
};
inline constexpr const IID& IID_IDispatch = IDispatch::kIid;

struct IEnumVARIANT : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00020404);

    virtual HRESULT Next(ULONG count, VARIANT* elements, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumVARIANT** clone) = 0;
};
inline constexpr const IID& IID_IEnumVARIANT = IEnumVARIANT::kIid;

// --- Types ---

using SYSKIND = DWORD;
constexpr SYSKIND SYS_WIN32 = 1;

using TYPEKIND = DWORD;
constexpr TYPEKIND TKIND_DISPATCH = 4;
constexpr TYPEKIND TKIND_COCLASS = 5;

constexpr INT IMPLTYPEFLAG_FDEFAULT = 1;
constexpr INT IMPLTYPEFLAG_FSOURCE = 2;  // the class calls it, as for events
constexpr INT IMPLTYPEFLAG_FRESTRICTED = 4;

constexpr DWORD FUNC_DISPATCH = 4;
constexpr DWORD INVOKE_FUNC = 1;
constexpr DWORD INVOKE_PROPERTYGET = 2;
constexpr DWORD INVOKE_PROPERTYPUT = 4;
constexpr DWORD INVOKE_PROPERTYPUTREF = 8;
constexpr DWORD CC_STDCALL = 4;
constexpr DWORD VAR_DISPATCH = 3;

constexpr WORD VARFLAG_FREADONLY = 1;

constexpr WORD PARAMFLAG_FIN = 1;
constexpr WORD PARAMFLAG_FOUT = 2;
constexpr WORD PARAMFLAG_FRETVAL = 8;
constexpr WORD PARAMFLAG_FOPT = 0x10;

struct TYPEDESC {
    union {
        TYPEDESC* lptdesc;  // what a VT_PTR or VT_SAFEARRAY is of
        HREFTYPE hreftype;  // which VT_USERDEFINED it is
    };
    VARTYPE vt;
};

struct PARAMDESC {
    void* pparamdescex;
    WORD wParamFlags;
};
using IDLDESC = PARAMDESC;

struct ELEMDESC {
    TYPEDESC tdesc;
    union {
        IDLDESC idldesc;
        PARAMDESC paramdesc;
    };
};

struct TYPEATTR {
    GUID guid;
    LCID lcid;
    DWORD dwReserved;
    MEMBERID memidConstructor;
    MEMBERID memidDestructor;
    OLECHAR* lpstrSchema;
    ULONG cbSizeInstance;
    TYPEKIND typekind;
    WORD cFuncs;
    WORD cVars;
    WORD cImplTypes;
    WORD cbSizeVft;
    WORD cbAlignment;
    WORD wTypeFlags;
    WORD wMajorVerNum;
    WORD wMinorVerNum;
    TYPEDESC tdescAlias;
    IDLDESC idldescType;
};

struct FUNCDESC {
    MEMBERID memid;
    SCODE* lprgscode;
    ELEMDESC* lprgelemdescParam;
    DWORD funckind;
    DWORD invkind;
    DWORD callconv;
    SHORT cParams;
    SHORT cParamsOpt;
    SHORT oVft;
    SHORT cScodes;
    ELEMDESC elemdescFunc;
    WORD wFuncFlags;
};

struct VARDESC {
    MEMBERID memid;
    OLECHAR* lpstrSchema;
    union {
        ULONG oInst;
        VARIANT* lpvarValue;
    };
    ELEMDESC elemdescVar;
    WORD wVarFlags;
    DWORD varkind;
};

struct TLIBATTR {
    GUID guid;
    LCID lcid;
    SYSKIND syskind;
    WORD wMajorVerNum;
    WORD wMinorVerNum;
    WORD wLibFlags;
};

// One type of a library. Descriptions belong to it and go back to it by the Release calls. An
// interface for automation has its properties without arguments as variables, all else as
// functions; a class has the interfaces that it implements or calls. The types of values are those
// that a VARIANT has, with VT_BYREF for variables of the caller's; objects are VT_DISPATCH.
struct ITypeInfo : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00020401);

    virtual HRESULT GetTypeAttr(TYPEATTR** attributes) = 0;
    virtual HRESULT GetTypeComp(ITypeComp** comp) = 0;
    virtual HRESULT GetFuncDesc(UINT index, FUNCDESC** function) = 0;
    virtual HRESULT GetVarDesc(UINT index, VARDESC** variable) = 0;

    // A member's name and those of its arguments.
    virtual HRESULT GetNames(MEMBERID member, BSTR* names, UINT capacity, UINT* count) = 0;
    virtual HRESULT GetRefTypeOfImplType(UINT index, HREFTYPE* reference) = 0;
    virtual HRESULT GetImplTypeFlags(UINT index, INT* flags) = 0;
    virtual HRESULT GetIDsOfNames(OLECHAR** names, UINT count, MEMBERID* ids) = 0;
    virtual HRESULT Invoke(void* object, MEMBERID member, WORD flags, DISPPARAMS* arguments,
                           VARIANT* result, EXCEPINFO* exception, UINT* wrongArgument) = 0;

    // For the type itself with -1. Each text may be null.
    virtual HRESULT GetDocumentation(MEMBERID member, BSTR* name, BSTR* text, DWORD* helpContext,
                                     BSTR* helpFile) = 0;
    virtual HRESULT GetDllEntry(MEMBERID member, DWORD kind, BSTR* module, BSTR* name,
                                WORD* ordinal) = 0;
    virtual HRESULT GetRefTypeInfo(HREFTYPE reference, ITypeInfo** info) = 0;
    virtual HRESULT AddressOfMember(MEMBERID member, DWORD kind, void** address) = 0;
    virtual HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** object) = 0;
    virtual HRESULT GetMops(MEMBERID member, BSTR* text) = 0;
    virtual HRESULT GetContainingTypeLib(ITypeLib** library, UINT* index) = 0;
    virtual void ReleaseTypeAttr(TYPEATTR* attributes) = 0;
    virtual void ReleaseFuncDesc(FUNCDESC* function) = 0;
    virtual void ReleaseVarDesc(VARDESC* variable) = 0;
};
inline constexpr const IID& IID_ITypeInfo = ITypeInfo::kIid;

struct ITypeLib : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00020402);

    virtual UINT GetTypeInfoCount() = 0;
    virtual HRESULT GetTypeInfo(UINT index, ITypeInfo** info) = 0;
    virtual HRESULT GetTypeInfoType(UINT index, TYPEKIND* kind) = 0;
    virtual HRESULT GetTypeInfoOfGuid(REFGUID guid, ITypeInfo** info) = 0;
    virtual HRESULT GetLibAttr(TLIBATTR** attributes) = 0;
    virtual HRESULT GetTypeComp(ITypeComp** comp) = 0;

    // For the library itself with -1. Each text may be null.
    virtual HRESULT GetDocumentation(INT index, BSTR* name, BSTR* text, DWORD* helpContext,
                                     BSTR* helpFile) = 0;
    virtual HRESULT IsName(OLECHAR* name, ULONG hash, BOOL* isName) = 0;
    virtual HRESULT FindName(OLECHAR* name, ULONG hash, ITypeInfo** infos, MEMBERID* members,
                             WORD* count) = 0;
    virtual void ReleaseTLibAttr(TLIBATTR* attributes) = 0;
};
inline constexpr const IID& IID_ITypeLib = ITypeLib::kIid;

// --- Errors in words ---

struct IErrorInfo : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0x1CF2B120, 0x547D, 0x101B, {0x8E, 0x65, 8, 0, 0x2B, 0x2B, 0xD1, 0x19}};

    virtual HRESULT GetGUID(GUID* guid) = 0;
    virtual HRESULT GetSource(BSTR* source) = 0;
    virtual HRESULT GetDescription(BSTR* description) = 0;
    virtual HRESULT GetHelpFile(BSTR* file) = 0;
    virtual HRESULT GetHelpContext(DWORD* context) = 0;
};
inline constexpr const IID& IID_IErrorInfo = IErrorInfo::kIid;

struct ICreateErrorInfo : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0x22F03340, 0x547D, 0x101B, {0x8E, 0x65, 8, 0, 0x2B, 0x2B, 0xD1, 0x19}};

    virtual HRESULT SetGUID(REFGUID guid) = 0;
    virtual HRESULT SetSource(OLECHAR* source) = 0;
    virtual HRESULT SetDescription(OLECHAR* description) = 0;
    virtual HRESULT SetHelpFile(OLECHAR* file) = 0;
    virtual HRESULT SetHelpContext(DWORD context) = 0;
};
inline constexpr const IID& IID_ICreateErrorInfo = ICreateErrorInfo::kIid;

struct ISupportErrorInfo : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0xDF0B3D60, 0x548F, 0x101B, {0x8E, 0x65, 8, 0, 0x2B, 0x2B, 0xD1, 0x19}};

    // S_OK when errors of that interface are told in words.
    virtual HRESULT InterfaceSupportsErrorInfo(REFIID iid) = 0;
};
inline constexpr const IID& IID_ISupportErrorInfo = ISupportErrorInfo::kIid;

extern "C" {

// --- Strings ---

// A new string for SysFreeString; null when there is no memory. Without a text, the characters are
// the caller's to fill in.
BSTR SysAllocStringLen(const OLECHAR* text, UINT length);

// The same for text up to its terminator; null for null.
BSTR SysAllocString(const OLECHAR* text);

// All three take null, as the empty string.
void SysFreeString(BSTR string);
UINT SysStringLen(BSTR string);
UINT SysStringByteLen(BSTR string);

// --- Dates ---

// An automation date counts days since 30 December 1899; its fraction is the time of day, counted
// forwards also before that date. Both calls answer 0 for what is no date of the years 100 to 9999.
INT VariantTimeToSystemTime(DATE date, SYSTEMTIME* time);
INT SystemTimeToVariantTime(const SYSTEMTIME* time, DATE* date);

// --- Variants ---

// Makes an uninitialised one VT_EMPTY.
void VariantInit(VARIANT* variant);

// Frees what it holds and leaves it VT_EMPTY.
HRESULT VariantClear(VARIANT* variant);

// Copies a value with all that it holds; what the target held is freed. A failure changes nothing.
HRESULT VariantCopy(VARIANT* target, const VARIANT* source);

constexpr WORD VARIANT_ALPHABOOL = 2;  // "True" and "False" in place of "-1" and "0"

// Makes a value one of another type, by the person's way to write numbers and dates; the source may
// be the target. Fractions are rounded, halves to the even number. DISP_E_OVERFLOW,
// DISP_E_TYPEMISMATCH or DISP_E_BADVARTYPE, and nothing is changed, when there is none.
HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, WORD flags, VARTYPE type);

// The same by the way of a locale.
HRESULT VariantChangeTypeEx(VARIANT* target, const VARIANT* source, LCID locale, WORD flags,
                            VARTYPE type);

// --- Arrays ---

// An array of empty elements; null when there is no memory or no such element type.
SAFEARRAY* SafeArrayCreate(VARTYPE type, UINT dimensions, SAFEARRAYBOUND* bounds);

// Frees the array, its elements and what they hold; DISP_E_ARRAYISLOCKED while it is locked.
HRESULT SafeArrayDestroy(SAFEARRAY* array);

// Frees the descriptor only: the elements' memory is somebody else's.
HRESULT SafeArrayDestroyDescriptor(SAFEARRAY* array);

// A copy of the array and all that its elements hold.
HRESULT SafeArrayCopy(SAFEARRAY* array, SAFEARRAY** copy);

// While an array is locked, its elements stay where pvData says.
HRESULT SafeArrayLock(SAFEARRAY* array);
HRESULT SafeArrayUnlock(SAFEARRAY* array);

// --- Error information ---

// What the thread tells about its last error; reading hands it over, and S_FALSE means none.
HRESULT SetErrorInfo(ULONG reserved, IErrorInfo* info);
HRESULT GetErrorInfo(ULONG reserved, IErrorInfo** info);
HRESULT CreateErrorInfo(ICreateErrorInfo** info);

// --- Type libraries ---

// A type library is interface text in a file with the extension "tlb". The name may also be that of
// the program or shared object beside which it lies. TYPE_E_CANTLOADLIBRARY when there is none,
// TYPE_E_INVDATAREAD when it can't be understood.
HRESULT LoadTypeLib(const OLECHAR* file, ITypeLib** library);

// That of a registered library, in the newest minor version that is at least the one asked for.
HRESULT LoadRegTypeLib(REFGUID guid, WORD major, WORD minor, LCID locale, ITypeLib** library);

// Enters a library into the registry, or takes it out.
HRESULT RegisterTypeLib(ITypeLib* library, const OLECHAR* path, const OLECHAR* helpFolder);
HRESULT UnRegisterTypeLib(REFGUID guid, WORD major, WORD minor, LCID locale, SYSKIND system);

// What an object's own GetIDsOfNames may pass on to its type.
HRESULT DispGetIDsOfNames(ITypeInfo* info, OLECHAR** names, UINT count, DISPID* ids);
}
#pragma GCC visibility pop
