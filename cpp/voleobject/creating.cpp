// How an object comes into its document.
#include "oledlg.h"
#include "vguid.h"
#include "vole/creation.h"
#include "vole/tools.h"
#include "volecontainer/document.h"

using platform::Held;

static constexpr char kTitle[] = "Vantrel Create OLE Object";

bool VOleEmbeddedObject::Attach(VOleContainer* container, const VRect* place) {
    VOleIContainer* document = container ? container->IContainer() : nullptr;
    if (fIsEnding || IsOpen() || !document || !document->IsOpen())
        return false;
    fDocument = document;
    if (place)
        fRect = place->GetRECT();
    return true;
}

// Tells the person why it isn't one.
static bool FindClass(const VString& name, CLSID& clsid) {
    if (VOleFindClass(name, clsid))
        return true;
    VString text;
    text.Sprintf(name[0] == '{' ? "\"%s\" is not a valid GUID."
                                : "Could not find the GUID for \"%s\".\n"
                                  "The object may not be properly registered.",
                 name.GetAnsiText());
    VOleShowError(kTitle, text);
    return false;
}

static constexpr FORMATETC kContent{0, nullptr, DVASPECT_CONTENT, -1, TYMED_NULL};

// --- By class ---

bool VOleObject::Create(VOleContainer* container, const VString& className, const VRect* place) {
    const Guard self(*this);
    CLSID clsid;
    if (GetOpened() || !FindClass(className, clsid) || !self || !fObject->Attach(container, place))
        return false;
    return fObject->CreateNew(clsid, kContent, nullptr);
}

bool VOleObject::Create(VOleContainer* container, const VRect* place) {
    const char* className = GetRegisteredClass();
    return className ? Create(container, className, place)
                     : fObject->Attach(container, place) && fObject->InsertObject();
}

// The object stays until there can be a new one.
bool VOleObject::SetClass(const VString& className, VOleContainer* container) {
    const VString name = className;
    const Guard self(*this);
    CLSID clsid;
    if (!container)
        container = GetOleContainer();
    const VLink<VOleIContainer> document = container ? container->IContainer() : nullptr;
    if (!document || !FindClass(name, clsid) || !self)
        return false;
    Destroy();
    return self && document && Create(container, name);
}

// --- From files ---

bool VOleObject::CreateFromFile(VOleContainer* container, const VString& file, const VRect* place) {
    return fObject->Attach(container, place) && fObject->CreateFromFile(file, kContent, nullptr);
}

bool VOleObject::CreateLink(VOleContainer* container, const VString& file, const VRect* place) {
    return fObject->Attach(container, place) && fObject->CreateLink(file, kContent, nullptr);
}

// --- What the person chooses ---

bool VOleEmbeddedObject::InsertObject() {
    const VEventGenerator::Guard self(fOwner);
    char file[MAX_PATH] = "";
    OLEUIINSERTOBJECT insert{};
    insert.cbStruct = sizeof insert;
    insert.dwFlags = IOF_SELECTCREATENEW | (HasFlag(kIconic) ? IOF_CHECKDISPLAYASICON : 0);
    insert.hWndOwner = GetFormWindow();
    insert.lpszFile = file;
    insert.cchFile = sizeof file;
    if (::OleUIInsertObject(&insert) != OLEUI_OK || !self)
        return false;
    const bool isIcon = insert.dwFlags & IOF_CHECKDISPLAYASICON && insert.hMetaPict;
    SetFlag(kIconic, isIcon);
    FORMATETC format = kContent;
    if (isIcon)
        format.dwAspect = DVASPECT_ICON;
    bool isMade;
    if (insert.dwFlags & IOF_SELECTCREATENEW)
        isMade = CreateNew(insert.clsid, format, insert.hMetaPict);
    else if (insert.dwFlags & IOF_CHECKLINK)
        isMade = CreateLink(file, format, insert.hMetaPict);
    else
        isMade = CreateFromFile(file, format, insert.hMetaPict);
    VOleFreePicture(insert.hMetaPict);
    if (!isMade || !self)
        return false;
    if (insert.dwFlags & IOF_SELECTCREATENEW && !fOwner.GetInvisibleAtRuntime()) {
        DoVerb(OLEIVERB_SHOW);
        if (self)
            SaveObject();
    }
    return static_cast<bool>(self);
}

// --- The ways in ---

// Each of them makes the object on its new storage. Those without a caption tell by themselves why
// they can't.
bool VOleEmbeddedObject::Make(ObjectKind kind, const FORMATETC& format, const Placement* place,
                              HGLOBAL icon, const char* caption, const Maker& make) {
    if (!OpenStorage())
        return false;
    const VEventGenerator::Guard self(fOwner);
    const Held<Site> site = fSite;
    const Held<IStorage> storage = fStorage;
    const bool isIcon = HasFlag(kIconic);
    VOleCreateData data;
    data.remoteHost = fOwner.fRemoteHost;
    Held<IUnknown> object;
    const HRESULT error = make(storage.Get(), data, object.ReceiveAny());
    if (FAILED(error) && caption)
        VOleShowError(caption, "Could not instantiate object.");
    if (!self || fSite != site)
        return false;
    if (FAILED(error)) {
        DiscardStorage();
        return false;
    }
    fKind = kind;
    fIsStored = kind != ObjectKind::New;
    fCacheConnection = data.cacheConnection;
    if (!SetUp(object, format, place, icon, true))
        return false;
    if (isIcon && !HasFlag(kIconic))
        SetAspect(DVASPECT_ICON, nullptr);
    return self && IsOpen() && fDocument->SetCurrent(&fOwner);
}

bool VOleEmbeddedObject::CreateNew(REFCLSID clsid, const FORMATETC& format, HGLOBAL icon) {
    return Make(ObjectKind::New, format, nullptr, icon, nullptr,
                [&](IStorage* storage, VOleCreateData& data, void** object) {
                    return VOleCreateObjectInstance(clsid, nullptr, IID_IUnknown, object,
                                                    fSite.Get(), storage, &format, &data);
                });
}

bool VOleEmbeddedObject::CreateFromFile(const VString& file, const FORMATETC& format,
                                        HGLOBAL icon) {
    return Make(ObjectKind::FromFile, format, nullptr, icon, "Vantrel Create OLE Object From File",
                [&](IStorage* storage, VOleCreateData&, void** object) {
                    return ::OleCreateFromFile(CLSID_NULL, file.GetUnicodeText(), IID_IUnknown,
                                               OLERENDER_DRAW, nullptr, nullptr, storage, object);
                });
}

bool VOleEmbeddedObject::CreateLink(const VString& file, const FORMATETC& format, HGLOBAL icon) {
    return Make(ObjectKind::LinkToFile, format, nullptr, icon, nullptr,
                [&](IStorage* storage, VOleCreateData& data, void** object) {
                    return VOleCreateLinkToFile(file, IID_IUnknown, object, storage, &data);
                });
}

bool VOleEmbeddedObject::CreateFromData(ObjectKind kind, IDataObject* data, const FORMATETC& format,
                                        const Placement* place, HGLOBAL icon) {
    const bool isPicture = kind == ObjectKind::Picture, isLink = IsLink(kind);
    if (place)
        fFlags = place->flags;
    return Make(kind, format, place, icon,
                isPicture ? "Vantrel Create OLE Static Object"
                : isLink  ? "Vantrel Create OLE Link From Data"
                          : "Vantrel Create OLE Object From Data",
                [&](IStorage* storage, VOleCreateData&, void** object) {
                    const auto create = isPicture ? ::OleCreateStaticFromData
                                        : isLink  ? ::OleCreateLinkFromData
                                                  : ::OleCreateFromData;
                    return create(data, IID_IUnknown, OLERENDER_DRAW, nullptr, nullptr, storage,
                                  object);
                });
}
