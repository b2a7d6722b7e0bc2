// What objects do when they are asked, and their life in a window within the form.
#include <utility>

#include "vole/tools.h"
#include "volecontainer/document.h"
#include "winuser.h"

using platform::Held;

// --- Verbs ---

namespace {

class WaitCursor {
public:
    WaitCursor() : fFormer(::SetCursor(::LoadCursor(nullptr, IDC_WAIT))) { ::ShowCursor(true); }
    ~WaitCursor() {
        ::SetCursor(fFormer);
        ::ShowCursor(false);
    }

private:
    const HCURSOR fFormer;
};

}  // namespace

bool VOleEmbeddedObject::DoVerb(int verb, MSG* message) {
    const Held<IOleObject> object = fOleObject;
    const Held<Site> site = fSite;
    if (!object || !site)
        return false;
    if (fKind == ObjectKind::Picture) {
        ::MessageBeep(0);
        return false;
    }
    if (fInplace && (verb == OLEIVERB_UIACTIVATE || verb == OLEIVERB_INPLACEACTIVATE))
        fInplace->isEndDue = false;
    const RECT place = fRect;
    const WaitCursor waiting;
    const VEventGenerator::Guard self(fOwner);
    const bool isDone =
        SUCCEEDED(object->DoVerb(verb, message, site.Get(), 0, GetFormWindow(), &place));
    if (self && IsLinked())
        TakeMembers();
    return isDone;
}

bool VOleObject::DoVerb(VOleObjectVerb verb) {
    return fObject->DoVerb(static_cast<int>(verb));
}

bool VOleObject::SetActive(bool active) {
    return fObject->DoVerb(active ? OLEIVERB_SHOW : OLEIVERB_HIDE);
}

bool VOleObject::GetActive() const {
    return fObject->GetInplaceObject() || fObject->fIsOpenInServer;
}

// --- In place ---

bool VOleEmbeddedObject::CanBeInplace() const {
    return IsOpen() && fKind != ObjectKind::Picture && fFormat.dwAspect == DVASPECT_CONTENT &&
           fDocument->GetOwner().GetAllowInplaceActive() && HasFlag(kInplaceAllowed) &&
           HasFlag(kVisible) && !HasFlag(kIconic) && (!fOwner.GetInvisibleAtRuntime() || !fIsSetUp);
}

void VOleEmbeddedObject::BeginInplace() {
    if (fInplace && !fInplace->isOver)
        return;
    EndInplace();
    VOleIContainer& frame = fDocument->GetFrameDocument();
    const bool isClipping = !IsControl() && !fOwner.GetActivateWhenVisible();
    fInplace = {Held<IOleInPlaceObject>::From(fObject.Get()), &frame, isClipping};
    fDocument->GetOwner().InstallMsgFilter();
    if (&frame != fDocument)
        frame.GetOwner().InstallMsgFilter();
    if (isClipping)
        frame.ClipChildren(true);
    fDocument->PostUpdate();
}

void VOleEmbeddedObject::EndInplace() {
    EndUIActivation();
    const std::optional<Inplace> ended = std::exchange(fInplace, std::nullopt);
    if (!ended)
        return;
    if (VOleIContainer* frame = ended->frame) {
        if (ended->isClipping)
            frame->ClipChildren(false);
        if (frame != fDocument)
            frame->GetOwner().UninstallMsgFilter(false);
    }
    if (fDocument)
        fDocument->GetOwner().UninstallMsgFilter(false);
}

void VOleEmbeddedObject::EndUIActivation() {
    if (!fInplace)
        return;
    fInplace->isUIActive = false;
    if (fSite)
        fSite->EndSubclassing();
    const Held<Frame> frame(fInplace->frame ? &fInplace->frame->GetOwnFrame() : nullptr);
    if (!frame || frame->GetOwner() != &fOwner)
        return;
    frame->SetActiveObject(nullptr, nullptr);
    frame->RestoreMenu();
    frame->SetOwner(nullptr);
}

void VOleEmbeddedObject::ActivateWhenVisible() {
    if (fIsSetUp && CanBeInplace() && fOwner.GetActivateWhenVisible() && !fInplace)
        DoVerb(OLEIVERB_INPLACEACTIVATE);
}

void VOleEmbeddedObject::UIDeactivate() {
    if (const Held<IOleInPlaceObject> active = GetInplaceObject())
        active->UIDeactivate();
}

bool VOleEmbeddedObject::DeactivateInplace(bool full) {
    const Held<IOleInPlaceObject> active = GetInplaceObject();
    if (!active)
        return false;
    if (!full && fOwner.GetActivateWhenVisible())
        active->UIDeactivate();
    else if (fInplace->locks)
        fInplace->isEndDue = true;
    else
        active->InPlaceDeactivate();
    return true;
}

bool VOleObject::DeactivateInplaceObject(bool full) {
    return fObject->DeactivateInplace(full);
}

bool VOleObject::GetAllowInplaceActive() const {
    return fObject->HasFlag(kInplaceAllowed);
}

bool VOleObject::SetAllowInplaceActive(bool allow) {
    const bool isChanged = GetAllowInplaceActive() != allow;
    if (isChanged && !allow)
        fObject->SetFlag(kInplaceAllowed, false), fObject->DeactivateInplace(true);
    else if (isChanged)
        fObject->SetFlag(kInplaceAllowed, true), fObject->ActivateWhenVisible();
    return true;
}

HWND VOleObject::GetInplaceWindowHandle() const {
    const Held<IOleInPlaceObject> active = fObject->GetInplaceObject();
    HWND window = nullptr;
    return active && SUCCEEDED(active->GetWindow(&window)) ? window : nullptr;
}

// --- Selection ---

bool VOleObject::GetSelected() const {
    return fObject->IsSelected();
}

bool VOleObject::Select(bool select) {
    VOleIContainer* document = fObject->GetDocument();
    if (!document || !GetOpened())
        return false;
    if (select)
        document->SetCurrent(this, true);
    else if (GetSelected())
        document->SetCurrent(nullptr);
    return true;
}

bool VOleEmbeddedObject::IsSelected() const {
    return fDocument && fDocument->GetCurrent() == &fOwner;
}

void VOleEmbeddedObject::OnSelected(bool activate) {
    Invalidate();
    if (activate && CanBeInplace() && fOwner.GetActivateWhenVisible())
        DoVerb(OLEIVERB_UIACTIVATE);
}

void VOleEmbeddedObject::OnDeselected() {
    Invalidate();
    DeactivateInplace(false);
}

// --- What the mouse activates ---

VOleAutoActivateAction VOleObject::GetAutoActivateAction() const {
    return fObject->HasFlag(kActivatedByClick)         ? VOleAutoActivateAction::Click
           : fObject->HasFlag(kActivatedByDoubleClick) ? VOleAutoActivateAction::DoubleClick
                                                       : VOleAutoActivateAction::None;
}

bool VOleObject::SetAutoActivateAction(VOleAutoActivateAction action) {
    fObject->SetFlag(kActivatedByClick, action == VOleAutoActivateAction::Click);
    fObject->SetFlag(kActivatedByDoubleClick, action == VOleAutoActivateAction::DoubleClick);
    return true;
}

VOleObjectVerb VOleObject::GetAutoActivateVerb() const {
    return fObject->fVerb;
}

bool VOleObject::SetAutoActivateVerb(VOleObjectVerb verb) {
    if (std::exchange(fObject->fVerb, verb) != verb && GetOpened())
        fObject->GetDocument()->SetDirty();
    return true;
}

bool VOleObject::DoAutoActivate(VMouseEventData* data) {
    if (!data)
        return fObject->DoVerb(static_cast<int>(fObject->fVerb));
    const bool isClick = data->eventID == LeftButtonUpEvent;
    MSG message = {};
    message.message = isClick ? WM_LBUTTONDOWN : WM_LBUTTONDBLCLK;
    message.wParam = VOleMaskKeyState(data->keyState);
    message.lParam = MAKELONG(data->x, data->y);
    message.pt = {data->x, data->y};
    const bool isInsideOut = isClick && GetInsideOut();
    fObject->DoVerb(isInsideOut ? OLEIVERB_INPLACEACTIVATE : static_cast<int>(fObject->fVerb),
                    &message);
    return true;
}

bool VOleEmbeddedObject::FireMouseEvent(VMouseEventData& data) {
    const RECT place = fRect;
    data.x -= place.left;
    data.y -= place.top;
    const bool isHandled = fOwner.CallEventHandler(data.eventID, &fOwner, &data);
    data.x += place.left;
    data.y += place.top;
    return isHandled;
}

bool VOleEmbeddedObject::OnClick(VMouseEventData& data) {
    const VEventGenerator::Guard self(fOwner);
    const VEventID event = data.eventID;
    const bool isHandled = fOwner.CallEventHandler(ClickEvent, &fOwner, &data) || !self;
    data.eventID = event;
    return isHandled ||
           ((fOwner.GetInsideOut() || HasFlag(kActivatedByClick)) && fOwner.DoAutoActivate(&data));
}

bool VOleEmbeddedObject::OnDoubleClick(VMouseEventData& data, bool isPressed) {
    const VEventGenerator::Guard self(fOwner);
    if (FireMouseEvent(data) || !self)
        return true;
    return !isPressed && HasFlag(kActivatedByDoubleClick) && fOwner.DoAutoActivate(&data);
}
