#include "vbrush.h"
#include "vcanvas.h"
#include "vdocking.h"
#include "vwindow/docking.h"
#include "vwindowevent.h"

VDockFixedForm::VDockFixedForm() : VDockFixedForm(nullptr, nullptr) {}

VDockFixedForm::VDockFixedForm(VWindow* parent, HWND handle) : VForm(parent, handle) {
    RemoveEventHandler(NeedToolTipTextEvent, false);
    SetEventHandler(EraseBackgroundEvent, this, &VDockFixedForm::PaintEventHandler);
    SetEventHandler(ResizeEvent, this, &VDockFixedForm::ThicknessEventHandler);
    SetEventHandler(NeedToolTipTextEvent, this, &VDockFixedForm::NeedToolTipTextEventHandler);
    SetEventHandler(DockingChangeEvent, this, &VDockFixedForm::DockingChangeEventHandler);
}

bool VDockFixedForm::SetFixedDockPosition(VDockPosition position) {
    fPosition = position;
    return true;
}

bool VDockFixedForm::SetFixedDockedIndex(int index) {
    fIndex = index;
    return true;
}

bool VDockFixedForm::PaintEventHandler(VForm*, VPaintEventData* data) {
    const VRect bar = GetClientRectangle();
    const VBrush face(GetBackColor(true)), line(VColorValue::ButtonLight);
    data->canvas->FillRectangle(bar, &face);
    if (IsLevel(fPosition)) {
        data->canvas->FillRectangle(VRect(0, 0, bar.width, 1), &line);
        data->canvas->FillRectangle(VRect(0, bar.height - 1, bar.width, 1), &line);
    } else if (fPosition == VDockLeft || fPosition == VDockRight) {
        data->canvas->FillRectangle(VRect(0, 0, 1, bar.height), &line);
        data->canvas->FillRectangle(VRect(bar.width - 1, 0, 1, bar.height), &line);
    }
    return true;
}

// The line at the far side moves with it.
bool VDockFixedForm::ThicknessEventHandler(VForm*, VResizeEventData* data) {
    const VRect &before = data->oldRectangle, &now = data->newRectangle;
    if (IsLevel(fPosition) ? now.height != before.height : now.width != before.width)
        Invalidate();
    return false;
}

bool VDockFixedForm::NeedToolTipTextEventHandler(VWindow* source, VToolTipTextEventData* data) {
    VWindow* parent = GetParent();
    return parent && parent->CallEventHandler(NeedToolTipTextEvent, source, data);
}

bool VDockFixedForm::DockingChangeEventHandler(VWindow* source, VDockingChangeEventData* data) {
    VWindow* parent = GetParent();
    if (parent)
        parent->CallEventHandler(DockingChangeEvent, source, data);
    return parent;
}
