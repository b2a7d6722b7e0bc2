// What an object gets and asks of the form while it is active in place: room at the edges, keys.
#include "vmdi.h"
#include "vmessage.h"
#include "volecontainer/document.h"
#include "vthread.h"
#include "winuser.h"

using platform::Held;

// --- Frame ---

HRESULT Frame::QueryInterface(REFIID iid, void** object) {
    const bool isKnown = iid == IID_IUnknown || iid == IID_IOleWindow ||
                         iid == IID_IOleInPlaceUIWindow || iid == IID_IOleInPlaceFrame;
    *object = isKnown ? static_cast<IOleInPlaceFrame*>(this) : nullptr;
    if (!isKnown)
        return E_NOINTERFACE;
    AddRef();
    return S_OK;
}

ULONG Frame::Release() {
    const ULONG left = --fReferences;
    if (!left)
        delete this;
    return left;
}

HRESULT Frame::GetWindow(HWND* window) {
    *window = fForm ? fForm->GetHandle() : nullptr;
    return *window ? S_OK : E_UNEXPECTED;
}

HRESULT Frame::SetActiveObject(IOleInPlaceActiveObject* object, const OLECHAR* name) {
    if (object && !fOwner)
        return E_UNEXPECTED;
    return VIOleInPlaceFrame::SetActiveObject(object, name);
}

HRESULT Frame::GetBorder(RECT* border) {
    if (!fForm)
        return E_UNEXPECTED;
    const VRect area = fForm->GetClientRectangle();
    VOleBorderEventData data;
    data.x = area.x;
    data.y = area.y;
    data.width = area.width;
    data.height = area.height;
    fForm->CallEventHandler(GetBorderEvent, fForm, &data);
    *border = {data.x, data.y, data.x + data.width, data.y + data.height};
    return S_OK;
}

static VOleBorderSpaceEventData GetSpace(const BORDERWIDTHS& widths) {
    VOleBorderSpaceEventData data;
    data.left = widths.left;
    data.top = widths.top;
    data.bottom = widths.bottom;
    data.right = widths.right;
    return data;
}

HRESULT Frame::RequestBorderSpace(const BORDERWIDTHS* widths) {
    if (!widths)
        return E_INVALIDARG;
    if (!fForm)
        return E_UNEXPECTED;
    auto data = GetSpace(*widths);
    fForm->CallEventHandler(RequestBorderSpaceEvent, fForm, &data);
    return data.spaceAvailable ? S_OK : INPLACE_E_NOTOOLSPACE;
}

HRESULT Frame::SetBorderSpace(const BORDERWIDTHS* widths) {
    if (!fForm)
        return E_UNEXPECTED;
    if (!widths)
        return S_OK;
    auto data = GetSpace(*widths);
    fForm->CallEventHandler(SetBorderSpaceEvent, fForm, &data);
    return S_OK;
}

HRESULT Frame::SetStatusText(const OLECHAR* text) {
    if (!fForm)
        return E_UNEXPECTED;
    const VString copy = text;
    VOleStatusTextEventData data;
    data.text = text ? copy.GetAnsiText() : nullptr;
    fForm->CallEventHandler(SetStatusTextEvent, fForm, &data);
    return S_OK;
}

HRESULT Frame::TranslateAccelerator(MSG* message, WORD) {
    if (!fForm)
        return E_UNEXPECTED;
    VMessage copy(*message);
    bool swallow = false;
    return fForm->FilterMessage(copy, swallow) ? S_OK : S_FALSE;
}

// --- The container's side ---

VOleIContainer& VOleIContainer::GetFrameDocument() const {
    return fFrameDocument ? *fFrameDocument : const_cast<VOleIContainer&>(*this);
}

Frame& VOleIContainer::GetFrame() const {
    return GetFrameDocument().GetOwnFrame();
}

VOleContainer* VOleContainer::GetInplaceFrame() const {
    return fDocument->IsOpen() ? &fDocument->GetFrameDocument().GetOwner() : nullptr;
}

bool VOleContainer::SetInplaceFrame(VOleContainer* frame) {
    VOleIContainer& document = *fDocument;
    if (!document.IsOpen())
        return false;
    const VEventGenerator::Guard self(document);
    const VLink<VOleIContainer> next = frame ? frame->IContainer() : nullptr;
    if (VOleObject* active = document.GetFrame().GetOwner())
        active->DeactivateInplaceObject(true);
    // Objects that are always active get their frame only when they are activated.
    if (self)
        document.ForEachObject([](VOleEmbeddedObject& object) { object.DeactivateInplace(true); });
    if (!self)
        return true;
    document.fFrameDocument = next == &document ? nullptr : next;
    document.ForEachObject([](VOleEmbeddedObject& object) { object.ActivateWhenVisible(); });
    return true;
}

VString VOleContainer::GetActiveObjectName() const {
    const VString& name = fDocument->GetFrame().GetActiveObjectName();
    return name.GetEmpty() ? fDocument->GetOwnFrame().GetActiveObjectName() : name;
}

void VOleContainer::RenegotiateBorder() {
    const Held<Frame> frame(&fDocument->GetOwnFrame());
    RECT border;
    if (const Held<IOleInPlaceActiveObject> active = frame->GetActiveObject())
        if (SUCCEEDED(frame->GetBorder(&border)))
            active->ResizeBorder(&border, frame.Get(), &fDocument->GetFrame() == frame.Get());
}

void VOleIContainer::ClipChildren(bool clip) {
    const VStyle style = fForm ? fForm->GetStyle() : 0;
    if (clip && !fClippingObjects++)
        fWasClipping = style & WS_CLIPCHILDREN;
    if (!clip && --fClippingObjects)
        return;
    if (fForm && !fWasClipping)
        fForm->ChangeStyle(WS_CLIPCHILDREN, clip);
}

// --- Keys ---

bool VOleContainer::InstallMsgFilter() {
    VOleIContainer& document = *fDocument;
    if (!document.fFilterCount && !VCurrentThread::InstallFilter(
                                      &document, &VOleIContainer::FilterMessage, nullptr, 32, true))
        return false;
    ++document.fFilterCount;
    return true;
}

void VOleContainer::UninstallMsgFilter(bool all) {
    VOleIContainer& document = *fDocument;
    if (!document.fFilterCount)
        return;
    document.fFilterCount = all ? 0 : document.fFilterCount - 1;
    if (!document.fFilterCount)
        VCurrentThread::RemoveFilter(&document, &VOleIContainer::FilterMessage, true);
}

bool VOleIContainer::FilterMessage(VMessageFilterData* data) {
    return fOwner.MessageHookEventHandler(data);
}

// Whether the person works in a form, which may be a part of another one.
static bool IsInUse(const VForm& form) {
    const VWindow* window = &form;
    while (window && !window->IsDerivedFrom(VMDIChild::ClassID()) && window->GetStyle() & WS_CHILD)
        window = window->GetParent();
    return window && window->IsDerivedFrom(VForm::ClassID()) &&
           static_cast<const VForm*>(window)->GetActive();
}

// Whether a key is for the active object, or for the form or one around it, and not for a control
// beside them.
bool VOleIContainer::IsKeyForObjects(const VMessage& message) const {
    const VOleObject* active = GetFrame().GetOwner();
    const HWND own = active ? active->GetInplaceWindowHandle() : nullptr;
    const HWND form = GetFormWindow(), window = message.window;
    return message.message >= WM_KEYFIRST && message.message <= WM_KEYLAST &&
           (window == form || ::IsChild(window, form) ||
            (own && (window == own || ::IsChild(own, window))));
}

bool VOleContainer::MessageHookEventHandler(VMessageFilterData* data) {
    VOleIContainer& document = *fDocument;
    if (!data || !document.fForm || !IsInUse(*document.fForm))
        return false;
    const VEventGenerator::Guard self(document);
    MSG message = data->GetMSG();
    const bool isKeyDown = message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN;
    if (!(document.IsKeyForObjects(*data) && document.TranslateAccelerator(message)) &&
        !(isKeyDown && self && document.DoMnemonic(message)))
        return false;
    data->window = nullptr;
    data->message = WM_NULL;
    return true;
}

bool VOleIContainer::DoMnemonic(MSG& message) {
    bool isTaken = false;
    ForEachObject(
        [&](VOleEmbeddedObject& object) { isTaken |= !isTaken && object.OnMnemonic(message); });
    return isTaken;
}

bool VOleIContainer::TranslateAccelerator(MSG& message) {
    Held<IOleInPlaceActiveObject> active = GetFrame().GetActiveObject();
    if (!active)
        active = GetOwnFrame().GetActiveObject();
    return active && active->TranslateAccelerator(&message) == S_OK;
}
