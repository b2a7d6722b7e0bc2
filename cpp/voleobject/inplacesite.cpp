// What an object tells and asks its site when it gets a window within the form, and loses it.
#include "vmdi.h"
#include "vmenu.h"
#include "volecontainer/document.h"
#include "winuser.h"

using platform::Held;

static constexpr char kSiteProperty[] = "VClassOleIPWinProp";

// The form may have another window now than when the object came.
HRESULT Site::GetWindow(HWND* window) {
    const VOleEmbeddedObject* object = GetObject();
    *window = object ? object->GetFormWindow() : nullptr;
    return *window ? S_OK : E_UNEXPECTED;
}

HRESULT Site::CanInPlaceActivate() {
    const VOleEmbeddedObject* object = GetObject();
    if (!object)
        return E_UNEXPECTED;
    if (!object->CanBeInplace())
        return S_FALSE;
    long isAllowed = 1;
    fOwner->CallEventHandler(CanInplaceActivateEvent, fOwner, nullptr, &isAllowed);
    return isAllowed && fOwner ? S_OK : S_FALSE;
}

HRESULT Site::OnInPlaceActivate() {
    VOleEmbeddedObject* object = GetObject();
    if (!object)
        return E_UNEXPECTED;
    const Held<IOleClientSite> self(this);
    object->BeginInplace();
    fOwner->CallEventHandler(InplaceActivateEvent, fOwner);
    return fOwner ? S_OK : E_UNEXPECTED;
}

HRESULT Site::OnUIActivate() {
    VOleEmbeddedObject* object = GetObject();
    if (!object || !object->fInplace)
        return E_UNEXPECTED;
    const Held<IOleClientSite> self(this);
    const Held<Frame> frame(&object->fDocument->GetFrame());
    object->fInplace->isEndDue = false;
    if (VOleObject* former = frame->GetOwner(); former && former != fOwner)
        former->EObject()->UIDeactivate();
    if (GetObject())
        object->fDocument->SetCurrent(fOwner);
    if (!GetObject() || !object->fInplace)
        return E_UNEXPECTED;
    frame->SetOwner(fOwner);
    object->fInplace->isUIActive = true;
    fOwner->CallEventHandler(UIActivateEvent, fOwner);
    if (!fOwner || !object->IsUIActive())
        return E_UNEXPECTED;
    if (const HWND window = fOwner->GetInplaceWindowHandle())
        Subclass(window);
    return S_OK;
}

HRESULT Site::GetWindowContext(IOleInPlaceFrame** frame, IOleInPlaceUIWindow** document,
                               RECT* place, RECT* clip, OLEINPLACEFRAMEINFO* info) {
    *frame = nullptr;
    *document = nullptr;
    const VOleEmbeddedObject* object = GetObject();
    if (!object)
        return E_UNEXPECTED;
    const VOleIContainer& own = *object->fDocument;
    *frame = Held(&own.GetFrame()).Detach();
    if (&own.GetFrame() != &own.GetOwnFrame())
        *document = Held(&own.GetOwnFrame()).Detach();
    *place = object->GetRect();
    *clip = {0, 0, INT32_MAX, INT32_MAX};
    const VForm* form = own.GetForm();
    if (!form || !info || info->cb != sizeof *info)
        return S_OK;
    const HACCEL keys = form->GetAcceleratorTable().GetHandle();
    info->fMDIApp = form->IsDerivedFrom(VMDIChild::ClassID());
    info->hwndFrame = nullptr;
    info->haccel = keys;
    info->cAccelEntries = keys ? ::CopyAcceleratorTable(keys, nullptr, 0) : 0;
    return S_OK;
}

// Some objects only note that they aren't active any more once they have told it. Handlers may
// activate them again.
HRESULT Site::OnUIDeactivate(BOOL) {
    VOleEmbeddedObject* object = GetObject();
    if (!object)
        return E_UNEXPECTED;
    if (!object->IsUIActive())
        return S_OK;
    const Held<IOleClientSite> self(this);
    object->fInplace->isUIActive = false;
    fOwner->CallEventHandler(UIDeactivateEvent, fOwner);
    if (!GetObject())
        return E_UNEXPECTED;
    if (object->IsUIActive())
        return S_OK;
    // Otherwise the person would go on typing into the object, without its menu and shortcuts.
    const bool hadFocus = fOwner->GetFocus();
    object->EndUIActivation();
    if (hadFocus)
        ::SetFocus(object->GetFormWindow());
    if (fOwner && !object->IsUIActive() && !fOwner->GetActivateWhenVisible())
        object->DeactivateInplace(true);
    return S_OK;
}

HRESULT Site::OnInPlaceDeactivate() {
    VOleEmbeddedObject* object = GetObject();
    if (!object)
        return E_UNEXPECTED;
    if (!object->fInplace || object->fInplace->isOver)
        return S_OK;
    const Held<IOleClientSite> self(this);
    object->fInplace->isOver = true;
    fOwner->CallEventHandler(InplaceDeactivateEvent, fOwner);
    if (GetObject() && object->fInplace && object->fInplace->isOver) {
        object->EndInplace();
        object->Invalidate();
    }
    return S_OK;
}

HRESULT Site::DeactivateAndUndo() {
    VOleEmbeddedObject* object = GetObject();
    if (!object)
        return E_UNEXPECTED;
    object->DeactivateInplace(true);
    return S_OK;
}

HRESULT Site::OnPosRectChange(const RECT* place) {
    VOleEmbeddedObject* object = GetObject();
    if (!object)
        return E_UNEXPECTED;
    object->OnPosRectChange(place);
    return S_OK;
}

// --- The object's window ---

void Site::Subclass(HWND window) {
    if (fSubclassed)
        return;
    // Without a wish of the application's, the object has its own.
    if (fOwner->GetTabStop() || fOwner->GetTabGroup()) {
        fOwner->SetTabStop(fOwner->GetTabStop());
        fOwner->SetTabGroup(fOwner->GetTabGroup());
    }
    ::SetProp(window, kSiteProperty, this);
    fSubclassed = window;
    fFormerProcedure = reinterpret_cast<WNDPROC>(
        ::SetWindowLong(window, GWL_WNDPROC, reinterpret_cast<LONG_PTR>(&ProcessWindowMessage)));
}

void Site::EndSubclassing() {
    const HWND window = std::exchange(fSubclassed, nullptr);
    if (!window || !::IsWindow(window))
        return;
    ::SetWindowLong(window, GWL_WNDPROC, reinterpret_cast<LONG_PTR>(fFormerProcedure));
    ::RemoveProp(window, kSiteProperty);
}

LRESULT Site::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto* site = static_cast<const Site*>(::GetProp(window, kSiteProperty));
    if (!site)
        return ::DefWindowProc(window, message, wParam, lParam);
    const unsigned long code = site->fOwner ? site->fOwner->GetDefaultDialogCode() : 0;
    if (message == WM_GETDLGCODE && code)
        return code;
    return ::CallWindowProc(site->fFormerProcedure, window, message, wParam, lParam);
}
