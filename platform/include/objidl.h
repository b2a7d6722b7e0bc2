// Storages and streams, objects that save themselves, data on its way between programs, and names.
#pragma once

#include "objbase.h"

struct ITypeInfo;
struct IBindCtx;
struct IMoniker;
struct IDataObject;

#pragma GCC visibility push(default)

// --- Enumerators ---

// All of them answer S_FALSE when fewer elements are left than were asked for. How many there were
// may be null when one is asked for.

struct IEnumUnknown : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000100);

    virtual HRESULT Next(ULONG count, IUnknown** elements, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumUnknown** clone) = 0;
};
inline constexpr const IID& IID_IEnumUnknown = IEnumUnknown::kIid;

struct IEnumString : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000101);

    virtual HRESULT Next(ULONG count, OLECHAR** elements, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumString** clone) = 0;
};
inline constexpr const IID& IID_IEnumString = IEnumString::kIid;

// --- Storages ---

constexpr DWORD STGM_DIRECT = 0;
constexpr DWORD STGM_READ = 0;
constexpr DWORD STGM_WRITE = 1;
constexpr DWORD STGM_READWRITE = 2;
constexpr DWORD STGM_SHARE_EXCLUSIVE = 0x10;
constexpr DWORD STGM_SHARE_DENY_WRITE = 0x20;
constexpr DWORD STGM_SHARE_DENY_READ = 0x30;
constexpr DWORD STGM_SHARE_DENY_NONE = 0x40;
constexpr DWORD STGM_CREATE = 0x1000;
constexpr DWORD STGM_TRANSACTED = 0x10000;
constexpr DWORD STGM_CONVERT = 0x20000;
constexpr DWORD STGM_PRIORITY = 0x40000;
constexpr DWORD STGM_DELETEONRELEASE = 0x4000000;

constexpr DWORD STGTY_STORAGE = 1;
constexpr DWORD STGTY_STREAM = 2;
constexpr DWORD STGTY_LOCKBYTES = 3;

constexpr DWORD STREAM_SEEK_SET = 0;
constexpr DWORD STREAM_SEEK_CUR = 1;
constexpr DWORD STREAM_SEEK_END = 2;

#undef LOCK_WRITE  // the system's own means something else
constexpr DWORD LOCK_WRITE = 1;

constexpr DWORD STATFLAG_NONAME = 1;

constexpr DWORD STGC_DEFAULT = 0;
constexpr DWORD STGC_ONLYIFCURRENT = 2;

constexpr DWORD STGMOVE_MOVE = 0;
constexpr DWORD STGMOVE_COPY = 1;

// What an element is; its name is the caller's, from the task allocator.
struct STATSTG {
    OLECHAR* pwcsName;
    DWORD type;
    ULARGE_INTEGER cbSize;
    FILETIME mtime;
    FILETIME ctime;
    FILETIME atime;
    DWORD grfMode;
    DWORD grfLocksSupported;
    CLSID clsid;
    DWORD grfStateBits;
    DWORD reserved;
};

struct ISequentialStream : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0x0C733A30, 0x2A1C, 0x11CE, {0xAD, 0xE5, 0, 0xAA, 0, 0x44, 0x77, 0x3D}};

    // At the end fewer bytes are read than asked for, and the answer is S_OK. The counts may be
    // null.
    virtual HRESULT Read(void* buffer, ULONG size, ULONG* read) = 0;
    virtual HRESULT Write(const void* data, ULONG size, ULONG* written) = 0;
};
inline constexpr const IID& IID_ISequentialStream = ISequentialStream::kIid;

struct IStream : ISequentialStream {
    using Base = ISequentialStream;
    static constexpr IID kIid = OleGuid(0x0000000C);

    virtual HRESULT Seek(LARGE_INTEGER distance, DWORD origin, ULARGE_INTEGER* position) = 0;
    virtual HRESULT SetSize(ULARGE_INTEGER size) = 0;
    virtual HRESULT CopyTo(IStream* target, ULARGE_INTEGER size, ULARGE_INTEGER* read,
                           ULARGE_INTEGER* written) = 0;
    virtual HRESULT Commit(DWORD flags) = 0;
    virtual HRESULT Revert() = 0;
    virtual HRESULT LockRegion(ULARGE_INTEGER offset, ULARGE_INTEGER size, DWORD type) = 0;
    virtual HRESULT UnlockRegion(ULARGE_INTEGER offset, ULARGE_INTEGER size, DWORD type) = 0;
    virtual HRESULT Stat(STATSTG* info, DWORD flags) = 0;

    // Another one on the same bytes, with a position of its own.
    virtual HRESULT Clone(IStream** clone) = 0;
};
inline constexpr const IID& IID_IStream = IStream::kIid;

struct IEnumSTATSTG : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x0000000D);

    virtual HRESULT Next(ULONG count, STATSTG* elements, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumSTATSTG** clone) = 0;
};
inline constexpr const IID& IID_IEnumSTATSTG = IEnumSTATSTG::kIid;

struct IStorage : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x0000000B);

    virtual HRESULT CreateStream(const OLECHAR* name, DWORD mode, DWORD reserved1, DWORD reserved2,
                                 IStream** stream) = 0;
    virtual HRESULT OpenStream(const OLECHAR* name, void* reserved1, DWORD mode, DWORD reserved2,
                               IStream** stream) = 0;
    virtual HRESULT CreateStorage(const OLECHAR* name, DWORD mode, DWORD reserved1, DWORD reserved2,
                                  IStorage** storage) = 0;
    virtual HRESULT OpenStorage(const OLECHAR* name, IStorage* priority, DWORD mode,
                                OLECHAR** excluded, DWORD reserved, IStorage** storage) = 0;

    // Adds the contents to what the target has, except for certain interfaces and names.
    virtual HRESULT CopyTo(DWORD excludedCount, const IID* excludedInterfaces,
                           OLECHAR** excludedNames, IStorage* target) = 0;
    virtual HRESULT MoveElementTo(const OLECHAR* name, IStorage* target, const OLECHAR* newName,
                                  DWORD flags) = 0;
    virtual HRESULT Commit(DWORD flags) = 0;
    virtual HRESULT Revert() = 0;
    virtual HRESULT EnumElements(DWORD reserved1, void* reserved2, DWORD reserved3,
                                 IEnumSTATSTG** enumerator) = 0;
    virtual HRESULT DestroyElement(const OLECHAR* name) = 0;
    virtual HRESULT RenameElement(const OLECHAR* oldName, const OLECHAR* newName) = 0;
    virtual HRESULT SetElementTimes(const OLECHAR* name, const FILETIME* created,
                                    const FILETIME* accessed, const FILETIME* modified) = 0;
    virtual HRESULT SetClass(REFCLSID clsid) = 0;
    virtual HRESULT SetStateBits(DWORD bits, DWORD mask) = 0;
    virtual HRESULT Stat(STATSTG* info, DWORD flags) = 0;
};
inline constexpr const IID& IID_IStorage = IStorage::kIid;

// Bytes of the caller's, on which a storage can live.
struct ILockBytes : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x0000000A);

    virtual HRESULT ReadAt(ULARGE_INTEGER offset, void* buffer, ULONG size, ULONG* read) = 0;
    virtual HRESULT WriteAt(ULARGE_INTEGER offset, const void* data, ULONG size,
                            ULONG* written) = 0;
    virtual HRESULT Flush() = 0;
    virtual HRESULT SetSize(ULARGE_INTEGER size) = 0;
    virtual HRESULT LockRegion(ULARGE_INTEGER offset, ULARGE_INTEGER size, DWORD type) = 0;
    virtual HRESULT UnlockRegion(ULARGE_INTEGER offset, ULARGE_INTEGER size, DWORD type) = 0;
    virtual HRESULT Stat(STATSTG* info, DWORD flags) = 0;
};
inline constexpr const IID& IID_ILockBytes = ILockBytes::kIid;

// --- Objects that save themselves ---

struct IPersist : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x0000010C);

    virtual HRESULT GetClassID(CLSID* clsid) = 0;
};
inline constexpr const IID& IID_IPersist = IPersist::kIid;

struct IPersistStream : IPersist {
    using Base = IPersist;
    static constexpr IID kIid = OleGuid(0x00000109);

    virtual HRESULT IsDirty() = 0;  // S_FALSE when nothing has changed
    virtual HRESULT Load(IStream* stream) = 0;
    virtual HRESULT Save(IStream* stream, BOOL clearDirty) = 0;
    virtual HRESULT GetSizeMax(ULARGE_INTEGER* size) = 0;
};
inline constexpr const IID& IID_IPersistStream = IPersistStream::kIid;

struct IPersistStorage : IPersist {
    using Base = IPersist;
    static constexpr IID kIid = OleGuid(0x0000010A);

    virtual HRESULT IsDirty() = 0;
    virtual HRESULT InitNew(IStorage* storage) = 0;
    virtual HRESULT Load(IStorage* storage) = 0;
    virtual HRESULT Save(IStorage* storage, BOOL sameAsLoad) = 0;
    virtual HRESULT SaveCompleted(IStorage* storage) = 0;
    virtual HRESULT HandsOffStorage() = 0;
};
inline constexpr const IID& IID_IPersistStorage = IPersistStorage::kIid;

struct IPersistFile : IPersist {
    using Base = IPersist;
    static constexpr IID kIid = OleGuid(0x0000010B);

    virtual HRESULT IsDirty() = 0;
    virtual HRESULT Load(const OLECHAR* path, DWORD mode) = 0;
    virtual HRESULT Save(const OLECHAR* path, BOOL remember) = 0;
    virtual HRESULT SaveCompleted(const OLECHAR* path) = 0;
    virtual HRESULT GetCurFile(OLECHAR** path) = 0;
};
inline constexpr const IID& IID_IPersistFile = IPersistFile::kIid;

// --- Data on its way between programs ---

using CLIPFORMAT = WORD;

constexpr DWORD TYMED_NULL = 0;
constexpr DWORD TYMED_HGLOBAL = 1;
constexpr DWORD TYMED_FILE = 2;
constexpr DWORD TYMED_ISTREAM = 4;
constexpr DWORD TYMED_ISTORAGE = 8;
constexpr DWORD TYMED_GDI = 16;
constexpr DWORD TYMED_MFPICT = 32;
constexpr DWORD TYMED_ENHMF = 64;

constexpr DWORD DVASPECT_CONTENT = 1;
constexpr DWORD DVASPECT_ICON = 4;

constexpr DWORD ADVF_NODATA = 1;
constexpr DWORD ADVF_PRIMEFIRST = 2;

constexpr DWORD DATADIR_GET = 1;

// The device that data is made for; its texts and the DEVMODE follow at the offsets.
struct DVTARGETDEVICE {
    DWORD tdSize;
    WORD tdDriverNameOffset;
    WORD tdDeviceNameOffset;
    WORD tdPortNameOffset;
    WORD tdExtDevmodeOffset;
    BYTE tdData[1];
};

struct FORMATETC {
    CLIPFORMAT cfFormat;
    DVTARGETDEVICE* ptd;
    DWORD dwAspect;
    LONG lindex;
    DWORD tymed;
};

// What a TYMED_ value tells is in it. With an IUnknown it is that one's to free.
struct STGMEDIUM {
    DWORD tymed;
    union {
        HBITMAP hBitmap;
        HANDLE hMetaFilePict;
        HENHMETAFILE hEnhMetaFile;
        HGLOBAL hGlobal;
        OLECHAR* lpszFileName;
        IStream* pstm;
        IStorage* pstg;
    };
    IUnknown* pUnkForRelease;
};

struct IAdviseSink : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x0000010F);

    virtual void OnDataChange(FORMATETC* format, STGMEDIUM* medium) = 0;
    virtual void OnViewChange(DWORD aspect, LONG index) = 0;
    virtual void OnRename(IMoniker* moniker) = 0;
    virtual void OnSave() = 0;
    virtual void OnClose() = 0;
};
inline constexpr const IID& IID_IAdviseSink = IAdviseSink::kIid;

struct STATDATA {
    FORMATETC formatetc;
    DWORD advf;
    IAdviseSink* pAdvSink;
    DWORD dwConnection;
};

struct IEnumFORMATETC : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000103);

    virtual HRESULT Next(ULONG count, FORMATETC* elements, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumFORMATETC** clone) = 0;
};
inline constexpr const IID& IID_IEnumFORMATETC = IEnumFORMATETC::kIid;

struct IEnumSTATDATA : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000105);

    virtual HRESULT Next(ULONG count, STATDATA* elements, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumSTATDATA** clone) = 0;
};
inline constexpr const IID& IID_IEnumSTATDATA = IEnumSTATDATA::kIid;

struct IDataObject : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x0000010E);

    virtual HRESULT GetData(FORMATETC* format, STGMEDIUM* medium) = 0;
    virtual HRESULT GetDataHere(FORMATETC* format, STGMEDIUM* medium) = 0;
    virtual HRESULT QueryGetData(FORMATETC* format) = 0;
    virtual HRESULT GetCanonicalFormatEtc(FORMATETC* in, FORMATETC* out) = 0;
    virtual HRESULT SetData(FORMATETC* format, STGMEDIUM* medium, BOOL release) = 0;
    virtual HRESULT EnumFormatEtc(DWORD direction, IEnumFORMATETC** enumerator) = 0;
    virtual HRESULT DAdvise(FORMATETC* format, DWORD flags, IAdviseSink* sink,
                            DWORD* connection) = 0;
    virtual HRESULT DUnadvise(DWORD connection) = 0;
    virtual HRESULT EnumDAdvise(IEnumSTATDATA** enumerator) = 0;
};
inline constexpr const IID& IID_IDataObject = IDataObject::kIid;

// What data of the format "Object Descriptor" begins with. The texts follow it, in UTF-16 with a
// zero, at the offsets from its beginning; 0 means none.
struct OBJECTDESCRIPTOR {
    ULONG cbSize;  // of all, texts included
    CLSID clsid;
    DWORD dwDrawAspect;
    SIZE sizel;  // in hundredths of a millimetre, as the point
    POINTL pointl;
    DWORD dwStatus;
    DWORD dwFullUserTypeName;
    DWORD dwSrcOfCopy;
};
static_assert(sizeof(OBJECTDESCRIPTOR) == 52);

// --- Names of objects ---

struct BIND_OPTS {
    DWORD cbStruct;
    DWORD grfFlags;
    DWORD grfMode;
    DWORD dwTickCountDeadline;
};

struct IEnumMoniker : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000102);

    virtual HRESULT Next(ULONG count, IMoniker** elements, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumMoniker** clone) = 0;
};
inline constexpr const IID& IID_IEnumMoniker = IEnumMoniker::kIid;

constexpr DWORD ROTFLAGS_REGISTRATIONKEEPSALIVE = 1;

// The objects of this program that others find by their names.
struct IRunningObjectTable : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000010);

    virtual HRESULT Register(DWORD flags, IUnknown* object, IMoniker* name, DWORD* cookie) = 0;
    virtual HRESULT Revoke(DWORD cookie) = 0;
    virtual HRESULT IsRunning(IMoniker* name) = 0;
    virtual HRESULT GetObject(IMoniker* name, IUnknown** object) = 0;
    virtual HRESULT NoteChangeTime(DWORD cookie, FILETIME* time) = 0;
    virtual HRESULT GetTimeOfLastChange(IMoniker* name, FILETIME* time) = 0;
    virtual HRESULT EnumRunning(IEnumMoniker** enumerator) = 0;
};
inline constexpr const IID& IID_IRunningObjectTable = IRunningObjectTable::kIid;

// What the steps of one search for an object share.
struct IBindCtx : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x0000000E);

    virtual HRESULT RegisterObjectBound(IUnknown* object) = 0;
    virtual HRESULT RevokeObjectBound(IUnknown* object) = 0;
    virtual HRESULT ReleaseBoundObjects() = 0;
    virtual HRESULT SetBindOptions(BIND_OPTS* options) = 0;
    virtual HRESULT GetBindOptions(BIND_OPTS* options) = 0;
    virtual HRESULT GetRunningObjectTable(IRunningObjectTable** table) = 0;
    virtual HRESULT RegisterObjectParam(OLECHAR* key, IUnknown* object) = 0;
    virtual HRESULT GetObjectParam(OLECHAR* key, IUnknown** object) = 0;
    virtual HRESULT EnumObjectParam(IEnumString** enumerator) = 0;
    virtual HRESULT RevokeObjectParam(OLECHAR* key) = 0;
};
inline constexpr const IID& IID_IBindCtx = IBindCtx::kIid;

constexpr DWORD MKSYS_NONE = 0;
constexpr DWORD MKSYS_GENERICCOMPOSITE = 1;
constexpr DWORD MKSYS_FILEMONIKER = 2;
constexpr DWORD MKSYS_ITEMMONIKER = 4;

// The name of an object, with the knowledge of how it is found.
struct IMoniker : IPersistStream {
    using Base = IPersistStream;
    static constexpr IID kIid = OleGuid(0x0000000F);

    virtual HRESULT BindToObject(IBindCtx* context, IMoniker* left, REFIID iid, void** object) = 0;
    virtual HRESULT BindToStorage(IBindCtx* context, IMoniker* left, REFIID iid,
                                  void** storage) = 0;
    virtual HRESULT Reduce(IBindCtx* context, DWORD howFar, IMoniker** left,
                           IMoniker** reduced) = 0;
    virtual HRESULT ComposeWith(IMoniker* right, BOOL onlyIfNotGeneric, IMoniker** composite) = 0;
    virtual HRESULT Enum(BOOL forward, IEnumMoniker** enumerator) = 0;
    virtual HRESULT IsEqual(IMoniker* other) = 0;
    virtual HRESULT Hash(DWORD* hash) = 0;
    virtual HRESULT IsRunning(IBindCtx* context, IMoniker* left, IMoniker* newlyRunning) = 0;
    virtual HRESULT GetTimeOfLastChange(IBindCtx* context, IMoniker* left, FILETIME* time) = 0;
    virtual HRESULT Inverse(IMoniker** inverse) = 0;
    virtual HRESULT CommonPrefixWith(IMoniker* other, IMoniker** prefix) = 0;
    virtual HRESULT RelativePathTo(IMoniker* other, IMoniker** path) = 0;
    virtual HRESULT GetDisplayName(IBindCtx* context, IMoniker* left, OLECHAR** name) = 0;
    virtual HRESULT ParseDisplayName(IBindCtx* context, IMoniker* left, OLECHAR* name, ULONG* eaten,
                                     IMoniker** moniker) = 0;
    virtual HRESULT IsSystemMoniker(DWORD* kind) = 0;
};
inline constexpr const IID& IID_IMoniker = IMoniker::kIid;

// Objects without it always run.
struct IRunnableObject : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000126);

    virtual HRESULT GetRunningClass(CLSID* clsid) = 0;
    virtual HRESULT Run(IBindCtx* context) = 0;
    virtual BOOL IsRunning() = 0;
    virtual HRESULT LockRunning(BOOL lock, BOOL lastUnlockCloses) = 0;
    virtual HRESULT SetContainedObject(BOOL contained) = 0;
};
inline constexpr const IID& IID_IRunnableObject = IRunnableObject::kIid;

extern "C" {

// --- Storage functions ---

// A new compound file. Without a name it is a scratch file, which ends with its last reference.
HRESULT StgCreateDocfile(const OLECHAR* path, DWORD mode, DWORD reserved, IStorage** storage);
HRESULT StgOpenStorage(const OLECHAR* path, IStorage* priority, DWORD mode, OLECHAR** excluded,
                       DWORD reserved, IStorage** storage);

// The same in the caller's bytes. If they aren't empty, it fails unless STGM_CREATE replaces what
// is there, or STGM_CONVERT keeps that as a stream "CONTENTS".
HRESULT StgCreateDocfileOnILockBytes(ILockBytes* bytes, DWORD mode, DWORD reserved,
                                     IStorage** storage);
HRESULT StgOpenStorageOnILockBytes(ILockBytes* bytes, IStorage* priority, DWORD mode,
                                   OLECHAR** excluded, DWORD reserved, IStorage** storage);

// S_FALSE for a file of another kind.
HRESULT StgIsStorageFile(const OLECHAR* path);

// Null times stay as they are.
HRESULT StgSetTimes(const OLECHAR* path, const FILETIME* created, const FILETIME* accessed,
                    const FILETIME* modified);

// The class that can read a storage.
HRESULT ReadClassStg(IStorage* storage, CLSID* clsid);
HRESULT WriteClassStg(IStorage* storage, REFCLSID clsid);

// --- Data functions ---

// Frees what a medium holds, by its own IUnknown if it has one, and leaves it TYMED_NULL.
void ReleaseStgMedium(STGMEDIUM* medium);

// --- Names ---

HRESULT CreateBindCtx(DWORD reserved, IBindCtx** context);

// The moniker of a file that exists, or of an item in it, as "C:\\May.book!Sheet"; and how many
// characters were understood, also when the rest wasn't.
HRESULT MkParseDisplayName(IBindCtx* context, const OLECHAR* name, ULONG* eaten,
                           IMoniker** moniker);

// The names of a file, of an item in what is named before it, and of both together. The file
// needn't exist; the delimiter is "!" as a rule.
HRESULT CreateFileMoniker(const OLECHAR* path, IMoniker** moniker);
HRESULT CreateItemMoniker(const OLECHAR* delimiter, const OLECHAR* item, IMoniker** moniker);
HRESULT CreateGenericComposite(IMoniker* first, IMoniker* rest, IMoniker** composite);

HRESULT GetRunningObjectTable(DWORD reserved, IRunningObjectTable** table);

// The class that opens a file: that of its storage, otherwise the one registered for its extension;
// MK_E_INVALIDEXTENSION when there is none.
HRESULT GetClassFile(const OLECHAR* path, CLSID* clsid);
}
#pragma GCC visibility pop
