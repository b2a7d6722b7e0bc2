// Where a window is docked in a form.
#include "vwindow/docking.h"

#include "vstring.h"
#include "vwindow/details.h"
#include "vwindowevent.h"
#include "winuser.h"

VWindow::Docking& VWindow::GetDocking() {
    if (!fDocking)
        fDocking = std::make_unique<Docking>();
    return *fDocking;
}

static bool IsPosition(VDockPosition position) {
    return position >= VDockNone && position <= VDockRight;
}

bool VWindow::GetDockable() const {
    return fDocking && fDocking->isDockable && GetDockedParent();
}

bool VWindow::SetDockable(bool dockable) {
    GetDocking().isDockable = dockable;
    return true;
}

bool VWindow::GetDockableAtPosition(VDockPosition position) const {
    return IsPosition(position) && !(fDocking && fDocking->isForbiddenAt[position]);
}

bool VWindow::SetDockableAtPosition(bool allowed, VDockPosition position) {
    if (IsPosition(position))
        GetDocking().isForbiddenAt[position] = !allowed;
    return true;
}

bool VWindow::GetDockWrappable() const {
    return fDocking && fDocking->isWrappable;
}

bool VWindow::SetDockWrappable(bool wrappable) {
    GetDocking().isWrappable = wrappable;
    return true;
}

int VWindow::GetDockedIndex() const {
    return fDocking ? fDocking->index : 0;
}

bool VWindow::SetDockedIndex(int index) {
    GetDocking().index = index;
    return true;
}

int VWindow::GetDockedOffset() const {
    return fDocking ? fDocking->offset : 0;
}

bool VWindow::SetDockedOffset(int offset) {
    GetDocking().offset = offset;
    return true;
}

VDockFloatingForm* VWindow::GetDockedFrame() const {
    return fDocking ? fDocking->frame : nullptr;
}

bool VWindow::SetDockedFrame(VDockFloatingForm* frame) {
    GetDocking().frame = frame;
    return true;
}

VSize VWindow::GetDockedMinimumSize() const {
    return {0, 0};
}

VDockPosition VWindow::GetDockedPosition() const {
    return fDocking ? fDocking->position : VDockNone;
}

VForm* VWindow::GetDockedParent() const {
    return fDocking ? fDocking->parent : nullptr;
}

bool VWindow::SetDockedParent(VForm* form) {
    VForm* former = fDocking ? fDocking->parent : nullptr;
    if (form == former)
        return true;
    if (former)
        former->RemoveDockedWindow(this);  // which may come back here
    static const VEventHandlerList handlers[] = {
        {LeftButtonUpEvent, &VWindow::DockLeftButtonUpHandler},
        {LeftButtonDownEvent, &VWindow::DockLeftButtonDownHandler},
        {MouseMoveEvent, &VWindow::DockMouseMoveHandler},
        {KeyDownEvent, &VWindow::DockKeyDownEventHandler},
        {},
    };
    RemoveEventHandlerList(handlers);
    SetDockDragging(false);
    GetDocking().parent = form;
    if (form) {
        fDocking->isDockable = true;
        form->AddDockedWindow(this);
        SetEventHandlerList(handlers);
    }
    return true;
}

VDockFloatingForm* NeedDockedFrame(VWindow& window) {
    VDockFloatingForm* frame = window.GetDockedFrame();
    if (frame && frame->GetHandle())
        return frame;
    if (!frame)
        frame = new VDockFloatingForm;
    window.SetDockedFrame(frame);
    frame->SetClient(&window);
    VStyle style = WS_OVERLAPPEDWINDOW, extendedStyle = WS_EX_TOOLWINDOW;
    window.AdjustFloatingFormStyle(style, extendedStyle);
    style &= ~WS_VISIBLE;
    VWindow* parent = window.GetParent();
    if (parent == frame)  // the window had been closed with it
        parent = window.GetDockedParent();
    const bool isMade = frame->Create(parent, VRect(0, 0, 30, 30), window.GetText().GetAnsiText(),
                                      style, extendedStyle);
    return isMade ? frame : nullptr;
}

void VWindow::SetDockedPosition(VDockPosition position, int index, bool shift, VWindow* neighbour,
                                bool before, bool notify) {
    Docking& docking = GetDocking();
    const VDockPosition former = docking.position;
    const bool hadFrame = docking.frame && docking.frame->GetHandle();  // which may be closed
    const Guard self(*this);
    if (docking.parent && !hadFrame)
        NeedDockedFrame(*this);
    constexpr int kLastRow = -1;
    if (self && shift && docking.parent)
        docking.parent->ShiftDockedWindows(position, index, kLastRow, true);
    if (!self)
        return;
    docking.position = position;
    docking.index = index;

    if (position != former && former == VDockFloating && docking.frame)
        docking.frame->SetVisible(false);
    if (self && position == VDockFloating && docking.frame) {
        SetParent(docking.frame);
        if (self && !hadFrame) {
            const VRect place = docking.frame->CalculateSize(VRect(0, 0, kEndlessRow, 30), true);
            if (self)
                docking.frame->SetRectangle(place);
            if (self)
                docking.frame->SetVisible(GetVisible());
        }
    }
    if (!self)
        return;
    if (docking.isWrappable) {
        if (position == VDockTop || position == VDockBottom)
            CalculateSize(VRect(0, 0, kEndlessRow, 0), true);
        else if (position == VDockLeft || position == VDockRight)
            CalculateSize(VRect(0, 0, 0, kEndlessRow), true);
    }
    if (VForm* form = self ? docking.parent : nullptr) {
        docking.parent = nullptr;  // so that the form doesn't undock the window
        form->RemoveDockedWindow(this);
        if (!self)
            return;
        docking.parent = form;
        form->AddDockedWindow(this, neighbour, before);
    }
    if (notify && self) {
        VDockingChangeEventData data;
        data.previousPosition = former;
        data.newPosition = position;
        CallEventHandler(DockingChangeEvent, this, &data);
    }
}

VRect VWindow::CalculateSize(const VRect& proposed, bool apply) {
    VCalculateSizeEventData data;
    data.rectangle = proposed;
    data.apply = apply;
    const Guard self(*this);
    if (!CallEventHandler(CalculateSizeEvent, this, &data) && self)
        data.rectangle = GetRectangle();
    if (self && data.apply)
        Move(data.rectangle);
    return data.rectangle;
}

bool VWindow::AdjustFloatingFormStyle(VStyle&, VStyle&) {
    return false;
}
