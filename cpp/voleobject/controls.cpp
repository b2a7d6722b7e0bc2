// What controls have beyond other objects: events, properties that tell of changes, ambients.
#include <algorithm>
#include <utility>
#include <vector>

#include "vole/objects.h"
#include "volecontainer/document.h"
#include "winuser.h"

using platform::Held;

static Held<IConnectionPoint> FindPropertyPoint(IUnknown* object) {
    Held<IConnectionPoint> point;
    if (const auto points = Held<IConnectionPointContainer>::From(object))
        points->FindConnectionPoint(IID_IPropertyNotifySink, point.Receive());
    return point;
}

void VOleEmbeddedObject::ConnectControl() {
    const Held<IUnknown> object = fObject;
    const Held<Site> site = fSite;
    const VEventGenerator::Guard self(fOwner);
    fControl = Held<IOleControl>::From(object.Get());
    if (!fControl)
        return;
    UpdateControlInfo();
    const Held<IConnectionPoint> point = FindPropertyPoint(object.Get());
    DWORD advice = 0;
    if (self && object == fObject && point)
        point->Advise(static_cast<IPropertyNotifySink*>(site.Get()), &advice);
    if (!self || object != fObject)
        return;
    fPropertyAdvice = advice;
    fEvents.Connect(object.Get(), VOleGetEventInterfaces(object.Get(), fClassID));
}

void VOleEmbeddedObject::DisconnectControl() {
    const Held<IOleControl> control = std::move(fControl);
    const DWORD advice = std::exchange(fPropertyAdvice, 0);
    fControlInfo = {};
    fEvents.Disconnect();
    ReleaseCursors();
    if (const Held<IConnectionPoint> point = advice ? FindPropertyPoint(control.Get()) : nullptr)
        point->Unadvise(advice);
}

void VOleEmbeddedObject::UpdateControlInfo() {
    const VEventGenerator::Guard self(fOwner);
    CONTROLINFO info{};
    info.cb = sizeof info;
    const Held<IOleControl> control = fControl;
    const bool isKnown = control && SUCCEEDED(control->GetControlInfo(&info));
    if (self && control == fControl)
        fControlInfo = isKnown ? info : CONTROLINFO{};
}

// A label hands the focus on to the control behind it.
bool VOleEmbeddedObject::OnMnemonic(MSG& message) {
    constexpr BYTE kModifiers = FVIRTKEY | FALT | FCONTROL | FSHIFT;
    const BYTE pressed = FVIRTKEY | (message.message == WM_SYSKEYDOWN ? FALT : 0) |
                         (::GetKeyState(VK_CONTROL) < 0 ? FCONTROL : 0) |
                         (::GetKeyState(VK_SHIFT) < 0 ? FSHIFT : 0);
    const Held<IOleControl> control = fControl;
    std::vector<ACCEL> keys(control ? fControlInfo.cAccel : 0);
    const int count =
        ::CopyAcceleratorTable(fControlInfo.hAccel, keys.data(), static_cast<int>(keys.size()));
    keys.resize(count);
    if (std::ranges::none_of(keys, [&](const ACCEL& key) {
            return key.key == message.wParam && (key.fVirt & kModifiers) == pressed;
        }))
        return false;
    if (!fOwner.GetActsLikeLabel()) {
        control->OnMnemonic(&message);
        return true;
    }
    VOleContainer& container = fDocument->GetOwner();
    VOleObject* next = container.GetNextObject(&fOwner);
    if (!next)
        next = container.GetFirstObject();
    if (next && next != &fOwner)
        next->DoVerb(VOleObjectVerb::UIActivate);
    return true;
}

void VOleEmbeddedObject::AmbientChanged(VAmbientID ambient) {
    const VEventGenerator::Guard self(fOwner);
    if (const Held<IOleControl> control = fControl)
        control->OnAmbientPropertyChange(static_cast<DISPID>(ambient));
    if (self && ambient == VAmbientID::UserMode)
        fOwner.AllDataSourcesChanged();
}

bool VOleEmbeddedObject::IsInDesignMode() const {
    return fDocument && fDocument->GetOwner().GetDesignMode();
}

// A control with its menus in the form's bar shows others while the form is designed.
void VOleEmbeddedObject::OnDesignModeChanged() {
    const VEventGenerator::Guard self(fOwner);
    Invalidate(true);
    if (!IsUIActive())
        return;
    UIDeactivate();
    if (self)
        DoVerb(OLEIVERB_UIACTIVATE);
}

bool VOleObject::GetOleControl() const {
    return fObject->IsControl();
}

bool VOleObject::FreezeControlEvents(bool freeze) {
    const Held<IOleControl> control = fObject->fControl;
    return control && (control->FreezeEvents(freeze), true);
}

bool VOleObject::SetOleEventHandler(VObject* target, unsigned int eventInterface, long dispid,
                                    VOleEventMember handler) {
    fObject->fEvents.SetHandler(target, eventInterface, static_cast<DISPID>(dispid), handler);
    return true;
}
