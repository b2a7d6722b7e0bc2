// The beginning and the end of an object in its document.
#include <cstdlib>
#include <utility>

#include "vapplication.h"
#include "vfont.h"
#include "vguid.h"
#include "vole/objects.h"
#include "vole/tools.h"
#include "volecontainer/document.h"
#include "winuser.h"

using platform::Held;

VOleEmbeddedObject::~VOleEmbeddedObject() = default;

VOleIContainer* VOleEmbeddedObject::GetDocument() const {
    return fDocument;
}

HWND VOleEmbeddedObject::GetFormWindow() const {
    return fDocument ? fDocument->GetFormWindow() : nullptr;
}

// --- Beginning ---

// Objects may fire events in each of these calls.
bool VOleEmbeddedObject::SetUp(const Held<IUnknown>& object, const FORMATETC& format,
                               const Placement* place, HGLOBAL icon, bool isNew) {
    const VEventGenerator::Guard self(fOwner);
    const Held<Site> site = fSite;
    const auto embedded = Held<IOleObject>::From(object.Get());
    const auto view = Held<IViewObject>::From(object.Get());
    const auto inTurn = [&](auto... steps) {
        return ((steps(), self && fSite == site && IsOpen()) && ...);
    };
    fObject = object;
    fOleObject = embedded;
    fView = view;
    fFormat = format;
    fFormat.ptd = nullptr;
    SetFlag(kIconic, format.dwAspect == DVASPECT_ICON);
    const bool isSetUp = inTurn(
        [&] { Identify(); }, [&] { ConnectControl(); },
        [&] { view && view->SetAdvise(fFormat.dwAspect, 0, site.Get()); }, [&] { SetUpLink(); },
        [&] {
            if (!embedded || !::OleIsRunning(embedded.Get()))
                ::OleRun(object.Get());
        },
        [&] { TakeMembers(); },
        [&] {
            DWORD status = 0;
            if (embedded && SUCCEEDED(embedded->GetMiscStatus(fFormat.dwAspect, &status)) && self)
                fStatus = status;
        },
        [&] { embedded && embedded->SetClientSite(site.Get()); },
        [&] {
            DWORD advice = 0;
            if (embedded && SUCCEEDED(embedded->Advise(site.Get(), &advice)) && self)
                fAdvice = advice;
        },
        [&] { ::OleSetContainedObject(object.Get(), true); }, [&] { SetHostNames(); },
        [&] {
            if (isNew && fFormat.dwAspect == DVASPECT_ICON)
                KeepIcon(icon);
        },
        [&] { isNew ? PlaceNew(place) : void(); }, [&] { TellExtent(); }, [&] { UpdateExtents(); },
        [&] { fOwner.AllDataSourcesChanged(); },
        [&] {
            if (!fBoundProperty.GetEmpty())
                fOwner.SetDefaultBoundProperty(fBoundProperty);
        });
    if (!isSetUp)
        return false;
    fIsSetUp = true;
    Invalidate();
    fDocument->PostUpdate();
    fDocument->SetDirty();
    ActivateWhenVisible();
    return self && fSite == site && IsOpen();
}

void VOleEmbeddedObject::Identify() {
    static constexpr CLSID kMetafile = OleGuid(0x315), kBitmap = OleGuid(0x316);
    if (fClassID == CLSID_NULL && !VOleGetObjectClassID(fObject.Get(), fClassID))
        fKind = ObjectKind::Picture;
    if (fClassID == kMetafile || fClassID == kBitmap)
        fKind = ObjectKind::Picture;
    VOleWGUIDManager::GUIDToProgID(fClassID, fClassName);
}

static ObjectKind AsLink(ObjectKind kind) {
    switch (kind) {
    case ObjectKind::FromFile: return ObjectKind::LinkToFile;
    case ObjectKind::FromData: return ObjectKind::LinkFromData;
    default: return ObjectKind::Link;
    }
}

void VOleEmbeddedObject::SetUpLink() {
    const auto link = Held<IOleLink>::From(fObject.Get());
    if (!link)
        return;
    const VEventGenerator::Guard self(fOwner);
    Held<IMoniker> source;
    fKind = AsLink(fKind);
    // The link looks for its source from there.
    SetContainerMoniker(fDocument->GetMoniker().Get());
    if (!self || !IsOpen())
        return;
    if (FAILED(link->GetSourceMoniker(source.Receive())) || !source)
        fKind = ObjectKind::Picture;
    else
        link->BindIfRunning();
    if (self && !HasFlag(kHotLink))
        VOleSetFollowsSource(link.Get(), false);
}

void VOleEmbeddedObject::TakeMembers() {
    fOwner.fHelper = VOleDriveObject(fObject.Get(), fClassID);
}

void VOleEmbeddedObject::SetHostNames() {
    const Held<IOleObject> object = fOleObject;
    if (!object)
        return;
    VString application = VOleContainer::GetApplicationTitle();
    if (application.GetEmpty())
        application = "_untitled";
    const VString document = fDocument->GetOwner().GetDocumentTitle();
    object->SetHostNames(application.GetUnicodeText(), document.GetUnicodeText());
}

void VOleEmbeddedObject::SetContainerMoniker(IMoniker* moniker) {
    fContainerMoniker = moniker;
    if (const Held<IOleObject> object = moniker ? fOleObject : nullptr)
        object->SetMoniker(OLEWHICHMK_CONTAINER, moniker);
}

// --- End ---

// The object may ask its site for anything until the site is told that it has no object any more.
// A handler of its last events may close it, too, and then everything is done.
void VOleEmbeddedObject::Close(bool save) {
    if (!IsOpen())
        return;
    const VEventGenerator::Guard self(fOwner);
    const Held<Site> site = fSite;
    const Held<IUnknown> object = fObject;
    const auto lives = [&] { return self && fSite == site; };
    if (const Held<IOleInPlaceObject> active = GetInplaceObject())
        active->InPlaceDeactivate();
    if (lives() && save)
        SaveObject();
    if (!lives())
        return;
    const Held<IOleObject> embedded = std::move(fOleObject);
    if (embedded)
        embedded->Close(OLECLOSE_SAVEIFDIRTY);
    if (!lives())
        return;

    Invalidate(true);
    EndInplace();
    site->Leave();
    fSite.Clear();
    const Held<IViewObject> view = std::move(fView);
    const DWORD aspect = fFormat.dwAspect;
    const DWORD advice = std::exchange(fAdvice, 0);
    const DWORD cached = std::exchange(fCacheConnection, 0);
    const auto helper = std::move(fOwner.fHelper);
    fContainerMoniker.Clear();
    fObject.Clear();
    fClassID = CLSID_NULL;
    fClassName = VString();
    fStatus = 0;
    fIsOpenInServer = fIsSetUp = false;
    DiscardStorage();

    if (embedded && advice)
        embedded->Unadvise(advice);
    if (embedded)
        embedded->SetClientSite(nullptr);
    if (self && !IsOpen())
        DisconnectControl();
    if (view)
        view->SetAdvise(aspect, 0, nullptr);
    if (const auto cache = cached ? Held<IOleCache>::From(object.Get()) : nullptr)
        cache->Uncache(cached);
    ::CoFreeUnusedLibraries();
}
