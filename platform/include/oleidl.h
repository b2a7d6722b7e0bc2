// Objects within the documents and forms of others: sites, views, activation in place, dragging.
#pragma once

#include "objidl.h"

struct IOleObject;
struct IOleContainer;
struct IOleInPlaceActiveObject;
struct LOGPALETTE;
struct MSG;

using HOLEMENU = HGLOBAL;
using BORDERWIDTHS = RECT;

#pragma GCC visibility push(default)

// --- Containers ---

constexpr DWORD OLEGETMONIKER_ONLYIFTHERE = 1;
constexpr DWORD OLEGETMONIKER_TEMPFORUSER = 4;

constexpr DWORD OLEWHICHMK_CONTAINER = 1;
constexpr DWORD OLEWHICHMK_OBJFULL = 3;

constexpr DWORD OLECONTF_EMBEDDINGS = 1;
constexpr DWORD OLECONTF_LINKS = 2;
constexpr DWORD OLECONTF_ONLYIFRUNNING = 16;

// What an object knows of the place where it stands.
struct IOleClientSite : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000118);

    virtual HRESULT SaveObject() = 0;
    virtual HRESULT GetMoniker(DWORD assign, DWORD which, IMoniker** moniker) = 0;
    virtual HRESULT GetContainer(IOleContainer** container) = 0;
    virtual HRESULT ShowObject() = 0;
    virtual HRESULT OnShowWindow(BOOL show) = 0;
    virtual HRESULT RequestNewObjectLayout() = 0;
};
inline constexpr const IID& IID_IOleClientSite = IOleClientSite::kIid;

struct IParseDisplayName : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x0000011A);

    virtual HRESULT ParseDisplayName(IBindCtx* context, OLECHAR* name, ULONG* eaten,
                                     IMoniker** moniker) = 0;
};
inline constexpr const IID& IID_IParseDisplayName = IParseDisplayName::kIid;

struct IOleContainer : IParseDisplayName {
    using Base = IParseDisplayName;
    static constexpr IID kIid = OleGuid(0x0000011B);

    virtual HRESULT EnumObjects(DWORD flags, IEnumUnknown** enumerator) = 0;
    virtual HRESULT LockContainer(BOOL lock) = 0;
};
inline constexpr const IID& IID_IOleContainer = IOleContainer::kIid;

constexpr DWORD BINDSPEED_INDEFINITE = 1;

// A container whose objects can be found by name.
struct IOleItemContainer : IOleContainer {
    using Base = IOleContainer;
    static constexpr IID kIid = OleGuid(0x0000011C);

    virtual HRESULT GetObject(OLECHAR* item, DWORD speed, IBindCtx* context, REFIID iid,
                              void** object) = 0;
    virtual HRESULT GetObjectStorage(OLECHAR* item, IBindCtx* context, REFIID iid,
                                     void** storage) = 0;
    virtual HRESULT IsRunning(OLECHAR* item) = 0;
};
inline constexpr const IID& IID_IOleItemContainer = IOleItemContainer::kIid;

// --- Objects ---

constexpr DWORD OLEMISC_ONLYICONIC = 2;
constexpr DWORD OLEMISC_STATIC = 8;
constexpr DWORD OLEMISC_CANTLINKINSIDE = 0x10;
constexpr DWORD OLEMISC_ISLINKOBJECT = 0x40;
constexpr DWORD OLEMISC_INSIDEOUT = 0x80;
constexpr DWORD OLEMISC_ACTIVATEWHENVISIBLE = 0x100;
constexpr DWORD OLEMISC_INVISIBLEATRUNTIME = 0x400;
constexpr DWORD OLEMISC_ALWAYSRUN = 0x800;
constexpr DWORD OLEMISC_ACTSLIKEBUTTON = 0x1000;
constexpr DWORD OLEMISC_ACTSLIKELABEL = 0x2000;
constexpr DWORD OLEMISC_NOUIACTIVATE = 0x4000;
constexpr DWORD OLEMISC_ALIGNABLE = 0x8000;
constexpr DWORD OLEMISC_SIMPLEFRAME = 0x10000;
constexpr DWORD OLEMISC_SETCLIENTSITEFIRST = 0x20000;
constexpr DWORD OLEMISC_IMEMODE = 0x40000;

constexpr DWORD OLECLOSE_SAVEIFDIRTY = 0;
constexpr DWORD OLECLOSE_NOSAVE = 1;

constexpr LONG OLEIVERB_PRIMARY = 0;
constexpr LONG OLEIVERB_SHOW = -1;
constexpr LONG OLEIVERB_OPEN = -2;
constexpr LONG OLEIVERB_HIDE = -3;
constexpr LONG OLEIVERB_UIACTIVATE = -4;
constexpr LONG OLEIVERB_INPLACEACTIVATE = -5;

constexpr DWORD OLEVERBATTRIB_ONCONTAINERMENU = 2;

// Something that an object can be told to do. The caller frees its name.
struct OLEVERB {
    LONG lVerb;
    OLECHAR* lpszVerbName;
    DWORD fuFlags;  // MF_ flags of its menu entry
    DWORD grfAttribs;
};

struct IEnumOLEVERB : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000104);

    virtual HRESULT Next(ULONG count, OLEVERB* elements, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumOLEVERB** clone) = 0;
};
inline constexpr const IID& IID_IEnumOLEVERB = IEnumOLEVERB::kIid;

constexpr DWORD USERCLASSTYPE_FULL = 1;
constexpr DWORD USERCLASSTYPE_SHORT = 2;
constexpr DWORD USERCLASSTYPE_APPNAME = 3;

struct IOleObject : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000112);

    virtual HRESULT SetClientSite(IOleClientSite* site) = 0;
    virtual HRESULT GetClientSite(IOleClientSite** site) = 0;
    virtual HRESULT SetHostNames(const OLECHAR* application, const OLECHAR* document) = 0;
    virtual HRESULT Close(DWORD saving) = 0;
    virtual HRESULT SetMoniker(DWORD which, IMoniker* moniker) = 0;
    virtual HRESULT GetMoniker(DWORD assign, DWORD which, IMoniker** moniker) = 0;
    virtual HRESULT InitFromData(IDataObject* data, BOOL creation, DWORD reserved) = 0;
    virtual HRESULT GetClipboardData(DWORD reserved, IDataObject** data) = 0;
    virtual HRESULT DoVerb(LONG verb, MSG* message, IOleClientSite* site, LONG index, HWND parent,
                           const RECT* place) = 0;
    virtual HRESULT EnumVerbs(IEnumOLEVERB** enumerator) = 0;
    virtual HRESULT Update() = 0;
    virtual HRESULT IsUpToDate() = 0;
    virtual HRESULT GetUserClassID(CLSID* clsid) = 0;
    virtual HRESULT GetUserType(DWORD form, OLECHAR** text) = 0;
    virtual HRESULT SetExtent(DWORD aspect, SIZE* himetric) = 0;
    virtual HRESULT GetExtent(DWORD aspect, SIZE* himetric) = 0;
    virtual HRESULT Advise(IAdviseSink* sink, DWORD* connection) = 0;
    virtual HRESULT Unadvise(DWORD connection) = 0;
    virtual HRESULT EnumAdvise(IEnumSTATDATA** enumerator) = 0;
    virtual HRESULT GetMiscStatus(DWORD aspect, DWORD* status) = 0;
    virtual HRESULT SetColorScheme(LOGPALETTE* palette) = 0;
};
inline constexpr const IID& IID_IOleObject = IOleObject::kIid;

// Keeps the listeners that an object tells when it was saved, renamed or closed; the object passes
// its own Advise calls on.
struct IOleAdviseHolder : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000111);

    virtual HRESULT Advise(IAdviseSink* sink, DWORD* connection) = 0;
    virtual HRESULT Unadvise(DWORD connection) = 0;
    virtual HRESULT EnumAdvise(IEnumSTATDATA** enumerator) = 0;
    virtual HRESULT SendOnRename(IMoniker* moniker) = 0;
    virtual HRESULT SendOnSave() = 0;
    virtual HRESULT SendOnClose() = 0;
};
inline constexpr const IID& IID_IOleAdviseHolder = IOleAdviseHolder::kIid;

constexpr DWORD OLEUPDATE_ALWAYS = 1;
constexpr DWORD OLEUPDATE_ONCALL = 3;

// An object whose data is somewhere else.
struct IOleLink : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x0000011D);

    virtual HRESULT SetUpdateOptions(DWORD options) = 0;
    virtual HRESULT GetUpdateOptions(DWORD* options) = 0;
    virtual HRESULT SetSourceMoniker(IMoniker* moniker, REFCLSID clsid) = 0;
    virtual HRESULT GetSourceMoniker(IMoniker** moniker) = 0;
    virtual HRESULT SetSourceDisplayName(const OLECHAR* name) = 0;
    virtual HRESULT GetSourceDisplayName(OLECHAR** name) = 0;
    virtual HRESULT BindToSource(DWORD flags, IBindCtx* context) = 0;
    virtual HRESULT BindIfRunning() = 0;
    virtual HRESULT GetBoundSource(IUnknown** source) = 0;
    virtual HRESULT UnbindSource() = 0;
    virtual HRESULT Update(IBindCtx* context) = 0;
};
inline constexpr const IID& IID_IOleLink = IOleLink::kIid;

// --- Pictures of objects ---

// What an object looks like, kept for when it isn't running.
struct IOleCache : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x0000011E);

    virtual HRESULT Cache(FORMATETC* format, DWORD flags, DWORD* connection) = 0;
    virtual HRESULT Uncache(DWORD connection) = 0;
    virtual HRESULT EnumCache(IEnumSTATDATA** enumerator) = 0;
    virtual HRESULT InitCache(IDataObject* data) = 0;
    virtual HRESULT SetData(FORMATETC* format, STGMEDIUM* medium, BOOL release) = 0;
};
inline constexpr const IID& IID_IOleCache = IOleCache::kIid;

struct IViewObject : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x0000010D);

    virtual HRESULT Draw(DWORD aspect, LONG index, void* aspectInfo, DVTARGETDEVICE* target,
                         HDC targetDevice, HDC dc, const RECT* bounds, const RECT* metafileBounds,
                         BOOL (*goesOn)(ULONG_PTR), ULONG_PTR parameter) = 0;
    virtual HRESULT GetColorSet(DWORD aspect, LONG index, void* aspectInfo, DVTARGETDEVICE* target,
                                HDC targetDevice, LOGPALETTE** colors) = 0;
    virtual HRESULT Freeze(DWORD aspect, LONG index, void* aspectInfo, DWORD* freeze) = 0;
    virtual HRESULT Unfreeze(DWORD freeze) = 0;
    virtual HRESULT SetAdvise(DWORD aspects, DWORD flags, IAdviseSink* sink) = 0;
    virtual HRESULT GetAdvise(DWORD* aspects, DWORD* flags, IAdviseSink** sink) = 0;
};
inline constexpr const IID& IID_IViewObject = IViewObject::kIid;

struct IViewObject2 : IViewObject {
    using Base = IViewObject;
    static constexpr IID kIid = OleGuid(0x00000127);

    virtual HRESULT GetExtent(DWORD aspect, LONG index, DVTARGETDEVICE* target, SIZE* himetric) = 0;
};
inline constexpr const IID& IID_IViewObject2 = IViewObject2::kIid;

// --- In place ---

struct IOleWindow : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000114);

    virtual HRESULT GetWindow(HWND* window) = 0;
    virtual HRESULT ContextSensitiveHelp(BOOL enter) = 0;
};
inline constexpr const IID& IID_IOleWindow = IOleWindow::kIid;

struct IOleInPlaceActiveObject : IOleWindow {
    using Base = IOleWindow;
    static constexpr IID kIid = OleGuid(0x00000117);

    virtual HRESULT TranslateAccelerator(MSG* message) = 0;
    virtual HRESULT OnFrameWindowActivate(BOOL active) = 0;
    virtual HRESULT OnDocWindowActivate(BOOL active) = 0;
    virtual HRESULT ResizeBorder(const RECT* border, struct IOleInPlaceUIWindow* window,
                                 BOOL isFrame) = 0;
    virtual HRESULT EnableModeless(BOOL enable) = 0;
};
inline constexpr const IID& IID_IOleInPlaceActiveObject = IOleInPlaceActiveObject::kIid;

struct IOleInPlaceUIWindow : IOleWindow {
    using Base = IOleWindow;
    static constexpr IID kIid = OleGuid(0x00000115);

    virtual HRESULT GetBorder(RECT* border) = 0;
    virtual HRESULT RequestBorderSpace(const BORDERWIDTHS* widths) = 0;
    virtual HRESULT SetBorderSpace(const BORDERWIDTHS* widths) = 0;
    virtual HRESULT SetActiveObject(IOleInPlaceActiveObject* object, const OLECHAR* name) = 0;
};
inline constexpr const IID& IID_IOleInPlaceUIWindow = IOleInPlaceUIWindow::kIid;

struct OLEMENUGROUPWIDTHS {
    LONG width[6];
};

struct IOleInPlaceFrame : IOleInPlaceUIWindow {
    using Base = IOleInPlaceUIWindow;
    static constexpr IID kIid = OleGuid(0x00000116);

    virtual HRESULT InsertMenus(HMENU shared, OLEMENUGROUPWIDTHS* widths) = 0;
    virtual HRESULT SetMenu(HMENU shared, HOLEMENU descriptor, HWND activeObject) = 0;
    virtual HRESULT RemoveMenus(HMENU shared) = 0;
    virtual HRESULT SetStatusText(const OLECHAR* text) = 0;
    virtual HRESULT EnableModeless(BOOL enable) = 0;
    virtual HRESULT TranslateAccelerator(MSG* message, WORD id) = 0;
};
inline constexpr const IID& IID_IOleInPlaceFrame = IOleInPlaceFrame::kIid;

struct OLEINPLACEFRAMEINFO {
    UINT cb;
    BOOL fMDIApp;
    HWND hwndFrame;
    HACCEL haccel;
    UINT cAccelEntries;
};

struct IOleInPlaceSite : IOleWindow {
    using Base = IOleWindow;
    static constexpr IID kIid = OleGuid(0x00000119);

    virtual HRESULT CanInPlaceActivate() = 0;
    virtual HRESULT OnInPlaceActivate() = 0;
    virtual HRESULT OnUIActivate() = 0;
    virtual HRESULT GetWindowContext(IOleInPlaceFrame** frame, IOleInPlaceUIWindow** document,
                                     RECT* place, RECT* clip, OLEINPLACEFRAMEINFO* info) = 0;
    virtual HRESULT Scroll(SIZE distance) = 0;
    virtual HRESULT OnUIDeactivate(BOOL undoable) = 0;
    virtual HRESULT OnInPlaceDeactivate() = 0;
    virtual HRESULT DiscardUndoState() = 0;
    virtual HRESULT DeactivateAndUndo() = 0;
    virtual HRESULT OnPosRectChange(const RECT* place) = 0;
};
inline constexpr const IID& IID_IOleInPlaceSite = IOleInPlaceSite::kIid;

struct IOleInPlaceObject : IOleWindow {
    using Base = IOleWindow;
    static constexpr IID kIid = OleGuid(0x00000113);

    virtual HRESULT InPlaceDeactivate() = 0;
    virtual HRESULT UIDeactivate() = 0;
    virtual HRESULT SetObjectRects(const RECT* place, const RECT* clip) = 0;
    virtual HRESULT ReactivateAndUndo() = 0;
};
inline constexpr const IID& IID_IOleInPlaceObject = IOleInPlaceObject::kIid;

// --- Dragging ---

constexpr DWORD DROPEFFECT_NONE = 0;
constexpr DWORD DROPEFFECT_COPY = 1;
constexpr DWORD DROPEFFECT_MOVE = 2;
constexpr DWORD DROPEFFECT_LINK = 4;

struct IDropSource : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000121);

    virtual HRESULT QueryContinueDrag(BOOL escapePressed, DWORD keyState) = 0;
    virtual HRESULT GiveFeedback(DWORD effect) = 0;
};
inline constexpr const IID& IID_IDropSource = IDropSource::kIid;

struct IDropTarget : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x00000122);

    virtual HRESULT DragEnter(IDataObject* data, DWORD keyState, POINTL point, DWORD* effect) = 0;
    virtual HRESULT DragOver(DWORD keyState, POINTL point, DWORD* effect) = 0;
    virtual HRESULT DragLeave() = 0;
    virtual HRESULT Drop(IDataObject* data, DWORD keyState, POINTL point, DWORD* effect) = 0;
};
inline constexpr const IID& IID_IDropTarget = IDropTarget::kIid;

extern "C" {

// --- Beginning and end ---

// The version of what follows, 23 and higher in the high word.
DWORD OleBuildVersion();

// Begins the use of objects on the calling thread; S_FALSE when it had begun already. Each call is
// undone by one of OleUninitialize, the last of which lets the thread's message filter and error
// information go. No allocator can be given.
HRESULT OleInitialize(void* reserved);
void OleUninitialize();

// --- Running objects ---

// An object without IRunnableObject always runs, and the calls succeed.
HRESULT OleRun(IUnknown* object);
BOOL OleIsRunning(IOleObject* object);
HRESULT OleLockRunning(IUnknown* object, BOOL lock, BOOL lastUnlockCloses);
HRESULT OleSetContainedObject(IUnknown* object, BOOL contained);

// --- Classes of stored objects ---

// What the registry names as the successor of a class; fails when there is none.
HRESULT OleGetAutoConvert(REFCLSID oldClass, CLSID* newClass);

// Makes a storage one of its class's successor.
HRESULT OleDoAutoConvert(IStorage* storage, CLSID* newClass);

// The clipboard format and the class's name for the user, as a storage keeps them.
HRESULT WriteFmtUserTypeStg(IStorage* storage, CLIPFORMAT format, const OLECHAR* userType);
HRESULT ReadFmtUserTypeStg(IStorage* storage, CLIPFORMAT* format, OLECHAR** userType);

// Marks a storage whose object is to be converted when it is loaded next.
HRESULT SetConvertStg(IStorage* storage, BOOL convert);

// --- Storages and streams in memory ---

// Both live in a movable global block, a new one for null, and free it at the end if told so. The
// last call answers the block in use now.
HRESULT CreateILockBytesOnHGlobal(HGLOBAL memory, BOOL deleteOnRelease, ILockBytes** bytes);
HRESULT CreateStreamOnHGlobal(HGLOBAL memory, BOOL deleteOnRelease, IStream** stream);
HRESULT GetHGlobalFromStream(IStream* stream, HGLOBAL* memory);

// --- Shared menus ---

// Tells which entries of a bar are those of an object: the widths are numbers of entries in six
// groups, which are the form's and the object's by turns.
HOLEMENU OleCreateMenuDescriptor(HMENU shared, OLEMENUGROUPWIDTHS* widths);
HRESULT OleDestroyMenuDescriptor(HOLEMENU descriptor);

// While the frame has the descriptor, the messages of these entries go to the object's window. Null
// ends that. The interfaces aren't asked.
HRESULT OleSetMenuDescriptor(HOLEMENU descriptor, HWND frame, HWND object, IOleInPlaceFrame* site,
                             IOleInPlaceActiveObject* active);

// --- Making objects ---

// What a new object keeps a picture of for when it isn't running.
constexpr DWORD OLERENDER_NONE = 0;
constexpr DWORD OLERENDER_DRAW = 1;  // what it looks like, in the format's aspect

// These functions make an object on an empty storage, and hand it the site, which may be null. The
// storage then tells its class. The format may be null, which means the object's contents.

// The file's own class for CLSID_NULL.
HRESULT OleCreateFromFile(REFCLSID clsid, const OLECHAR* path, REFIID iid, DWORD render,
                          FORMATETC* format, IOleClientSite* site, IStorage* storage,
                          void** object);

// What is copied or dragged as an object becomes one; a picture becomes a static one, and the
// answer is OLE_S_STATIC.
HRESULT OleCreateFromData(IDataObject* data, REFIID iid, DWORD render, FORMATETC* format,
                          IOleClientSite* site, IStorage* storage, void** object);
HRESULT OleCreateStaticFromData(IDataObject* data, REFIID iid, DWORD render, FORMATETC* format,
                                IOleClientSite* site, IStorage* storage, void** object);

// Whether that would work: S_OK, OLE_S_STATIC or S_FALSE.
HRESULT OleQueryCreateFromData(IDataObject* data);

// Objects that stay what their source is.
HRESULT OleCreateLink(IMoniker* source, REFIID iid, DWORD render, FORMATETC* format,
                      IOleClientSite* site, IStorage* storage, void** object);
HRESULT OleCreateLinkToFile(const OLECHAR* path, REFIID iid, DWORD render, FORMATETC* format,
                            IOleClientSite* site, IStorage* storage, void** object);
HRESULT OleCreateLinkFromData(IDataObject* data, REFIID iid, DWORD render, FORMATETC* format,
                              IOleClientSite* site, IStorage* storage, void** object);
HRESULT OleQueryLinkFromData(IDataObject* data);

// --- Saving them ---

// The object that a storage holds. When its class can't be created here, the object shows the last
// picture, refuses all verbs and saves what it was loaded from.
HRESULT OleLoad(IStorage* storage, REFIID iid, IOleClientSite* site, void** object);

// Writes the class, has the object save itself, and commits the storage. SaveCompleted is the
// caller's.
HRESULT OleSave(IPersistStorage* object, IStorage* storage, BOOL sameAsLoad);

// An object that saves itself in a stream, behind its class.
HRESULT OleSaveToStream(IPersistStream* object, IStream* stream);

// --- Showing them ---

// Draws an aspect of an object's view into a rectangle.
HRESULT OleDraw(IUnknown* object, DWORD aspect, HDC dc, const RECT* bounds);

// A block with a METAFILEPICT of a class's icon with a text below; null when there is none. The
// text may be the class's name for the user.
HGLOBAL OleGetIconOfClass(REFCLSID clsid, OLECHAR* label, BOOL useTypeAsLabel);

// The same of an icon. Where that came from isn't noted.
HGLOBAL OleMetafilePictFromIconAndLabel(HICON icon, OLECHAR* label, OLECHAR* sourceFile,
                                        UINT iconIndex);

// Keeps the pictures of a server's object, and takes a fresh one of its contents whenever it is
// told to save. The server holds the IUnknown that it gets, asks that for IOleCache when somebody
// wants it, and passes on the calls of IPersistStorage.
HRESULT CreateDataCache(IUnknown* server, REFCLSID clsid, REFIID iid, void** cache);

// --- What the registry says of a class ---

HRESULT OleRegGetUserType(REFCLSID clsid, DWORD form, OLECHAR** userType);
HRESULT OleRegEnumVerbs(REFCLSID clsid, IEnumOLEVERB** enumerator);

// --- Who hears of changes ---

HRESULT CreateOleAdviseHolder(IOleAdviseHolder** holder);

// --- Clipboard and dragging ---

// Puts a copy of the data on the clipboard, at once, and lets the object go; null empties it.
HRESULT OleSetClipboard(IDataObject* data);

// What is there, from whichever program.
HRESULT OleGetClipboard(IDataObject** data);

// Nothing on the clipboard depends on the program's objects.
HRESULT OleFlushClipboard();

// A copy of a clipboard format's handle. The flags are those of GlobalAlloc.
HANDLE OleDuplicateData(HANDLE source, CLIPFORMAT format, UINT flags);

// Has a window take what is dropped on it, or on windows in it, until it is revoked.
HRESULT RegisterDragDrop(HWND window, IDropTarget* target);
HRESULT RevokeDragDrop(HWND window);

// Lets the person drag data from here to a window, until the source ends that: DRAGDROP_S_DROP with
// what the target did, or DRAGDROP_S_CANCEL.
HRESULT DoDragDrop(IDataObject* data, IDropSource* source, DWORD allowedEffects, DWORD* effect);
}
#pragma GCC visibility pop
