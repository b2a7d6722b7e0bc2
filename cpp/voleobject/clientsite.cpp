// What every object tells and asks its site.
#include "volecontainer/document.h"
#include "vwindowevent.h"

using platform::Held;

Site::Site(VOleObject& owner)
    : VIOleClientSite(nullptr), VIAdviseSink(nullptr), VIOleInPlaceSite(nullptr, nullptr),
      VIOleControlSite(nullptr), VIBoundObjectSite(nullptr), VIPropertyNotifySink(nullptr),
      VISimpleFrameSite(nullptr), VIDispatch(nullptr), fOwner(&owner) {}

template <class Interface>
static bool Answer(Interface* own, REFIID iid, void** object) {
    if (iid == Interface::kIid)
        *object = own;
    return *object;
}

HRESULT Site::QueryInterface(REFIID iid, void** object) {
    *object = iid == IID_IUnknown ? static_cast<IOleClientSite*>(this) : nullptr;
    if (!*object && !Answer<IOleClientSite>(this, iid, object) &&
        !Answer<IAdviseSink>(this, iid, object) && !Answer<IOleInPlaceSite>(this, iid, object) &&
        !Answer<IOleControlSite>(this, iid, object) &&
        !Answer<IBoundObjectSite>(this, iid, object) &&
        !Answer<IPropertyNotifySink>(this, iid, object) &&
        !Answer<ISimpleFrameSite>(this, iid, object) && !Answer<IDispatch>(this, iid, object))
        return E_NOINTERFACE;
    AddRef();
    return S_OK;
}

ULONG Site::Release() {
    const ULONG left = --fReferences;
    if (!left)
        delete this;
    return left;
}

VOleEmbeddedObject* Site::GetObject() const {
    VOleEmbeddedObject* object = fOwner ? fOwner->EObject() : nullptr;
    return object && object->GetDocument() ? object : nullptr;  // the document may have gone first
}

// --- As client ---

HRESULT Site::SaveObject() {
    VOleEmbeddedObject* object = GetObject();
    if (!object)
        return E_UNEXPECTED;
    return object->SaveObject() ? S_OK : E_FAIL;
}

HRESULT Site::GetMoniker(DWORD, DWORD which, IMoniker** moniker) {
    *moniker = nullptr;
    const VOleEmbeddedObject* object = GetObject();
    if (!object)
        return E_UNEXPECTED;
    if (which == OLEWHICHMK_CONTAINER)
        *moniker = Held(object->fContainerMoniker).Detach();
    return *moniker ? S_OK : E_NOTIMPL;
}

HRESULT Site::GetContainer(IOleContainer** container) {
    *container = nullptr;
    const VOleEmbeddedObject* object = GetObject();
    if (!object)
        return E_UNEXPECTED;
    *container = object->fDocument->GetSiblings().Detach();
    return S_OK;
}

HRESULT Site::OnShowWindow(BOOL show) {
    if (!fOwner)
        return E_UNEXPECTED;
    const Held<IOleClientSite> self(this);
    VShowWindowEventData data;
    data.show = show;
    fOwner->CallEventHandler(ShowWindowEvent, fOwner, &data);
    if (VOleEmbeddedObject* object = GetObject())
        object->SetOpenInServer(show);
    return S_OK;
}

HRESULT Site::RequestNewObjectLayout() {
    return OnPosRectChange(nullptr);
}

// --- As listener ---

void Site::OnDataChange(FORMATETC*, STGMEDIUM*) {
    if (const VOleEmbeddedObject* object = GetObject())
        object->fDocument->SetDirty();
}

void Site::OnViewChange(DWORD aspect, LONG) {
    if (!fOwner)
        return;
    const Held<IOleClientSite> self(this);
    const bool isHandled = fOwner->CallEventHandler(ViewChangeEvent, fOwner);
    VOleEmbeddedObject* object = GetObject();
    if (!object || !object->fIsSetUp)
        return;
    object->fDocument->SetDirty();
    if (!isHandled && aspect == object->GetAspect())
        object->Invalidate();
    object->UpdateExtents();
}
