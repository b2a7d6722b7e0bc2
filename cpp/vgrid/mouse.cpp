// What people do with the mouse.

#include "vapplication.h"
#include "vgrid/axis.h"
#include "vgrid/data.h"
#include "vgrid/sizing.h"
#include "vicon.h"
#include "vmenu.h"
#include "vmessage.h"
#include "vmodule.h"
#include "vresourceid.h"
#include "vtimer.h"
#include "vwindowevent.h"
#include "winuser.h"

// --- Sizing ---

VGrid::Axis* VGrid::FindSizedEdge(const VPoint& point, uint32_t& index) const {
    const auto find = [&](Axis& axis, int place) {
        index = axis.FindEdge(place);
        return axis.isResizable && index != kOutside && !axis.IsHeader(index) ? &axis : nullptr;
    };
    const bool isInTitles = fRows->showsHeader && point.y >= 0 && point.y <= fRows->headerSize;
    const bool isAside = fColumns->showsHeader && point.x >= 0 && point.x <= fColumns->headerSize;
    if (isAside && !isInTitles)
        return find(*fRows, point.y);
    return isInTitles && !isAside ? find(*fColumns, point.x) : nullptr;
}

bool VGrid::IsSizing(const VPoint& point, bool* isRow) const {
    uint32_t index;
    const Axis* axis = FindSizedEdge(point, index);
    if (axis && isRow)
        *isRow = axis == fRows.get();
    return axis;
}

void VGrid::MoveSizedEdge(const VPoint& point) {
    const Axis& axis = fSizing->axis;
    const bool isRow = &axis == fRows.get();
    const int least = axis.GetPlace(fSizing->index);
    fSizing->edge = std::max((isRow ? point.y : point.x) + fSizing->grip, least);
    const VRect client = GetClientRectangle(true);
    const int line = fSizing->edge - 1;
    fSizing->line.Show(isRow ? VRect(client.x, client.y + line, client.width, 1)
                             : VRect(client.x + line, client.y, 1, client.height));
}

bool VGrid::GetCursorEvent(VGrid*, VGetCursorEventData* data) {
    const VEventID event = data->mouseEvent;
    if (event != ::MouseMoveEvent && event != ::LeftButtonUpEvent && event != ::LeftButtonDownEvent)
        return false;
    const VRect client = GetClientRectangle(true);
    bool isRow = fSizing && &fSizing->axis == fRows.get();
    if (!fSizing && !IsSizing(VCursor::GetPosition() - VPoint(client.x, client.y), &isRow))
        return false;
    SetCursor(VCursor(VResourceID(isRow ? "SPLITHOR" : "SPLITVER"),
                      VApplication::GetLibraryModule().GetHandle()),
              false);
    return true;
}

// --- Pressing ---

// The left button drags what belongs to the grid itself.
bool VGrid::WantsDragMessage(unsigned long button) const {
    constexpr unsigned long kLeftButton = 1;
    return button != kLeftButton && VControl::WantsDragMessage(button);
}

bool VGrid::LeftButtonDownEvent(VGrid*, VMouseEventData* data) {
    fIsButtonDown = true;
    const VPoint point(data->x, data->y);
    const Guard self(*this);
    uint32_t row, column;
    if (Axis* axis = FindSizedEdge(point, row)) {
        const int edge = axis->GetPlace(row) + axis->GetSize(row);
        const int grip = edge - (axis == fRows.get() ? point.y : point.x);
        fSizing.reset(new Sizing{*axis, row, grip});
        MoveSizedEdge(point);
        SetCapture();
    } else if (Retrieve(point, row, column)) {
        const bool isTitle = fRows->IsHeader(row), isAside = fColumns->IsHeader(column);
        const bool isShifted = data->keyState > 0 && data->keyState & MK_SHIFT;
        if (!isTitle && !isAside && isShifted && fMultipleSelection && fRows->selected != kNone)
            return ExtendToCell(row, column);
        if (!isTitle && !isAside)
            return PressCell(point, row, column);
        if (isTitle != isAside)
            SelectLine(isTitle ? GetTopRowNumber() : row, isAside ? GetLeftColumnNumber() : column,
                       isAside);
    }
    if (self && IsVisible())
        SetFocus();
    return false;
}

void VGrid::SelectLine(uint32_t row, uint32_t column, bool isRow) {
    const Guard self(*this);
    if (!SetSelected(row, column) || !self || !fMultipleSelection)
        return;
    const View before = GetView();
    (isRow ? fColumns : fRows)->selectedEnd = kNone;
    ShowChange(before, true);
}

// A click also puts the caret where it belongs in the text that is being edited. Handlers may hide
// the grid once the person has chosen.
bool VGrid::PressCell(const VPoint& point, uint32_t row, uint32_t column) {
    const Guard self(*this);
    const bool isSelected = SetSelected(row, column);
    if (!self || !isSelected || !IsVisible())
        return true;
    fIsSelecting = fMultipleSelection;
    if (IsEditorVisible())
        PassToEditor(WM_LBUTTONDOWN, point);
    else
        SetFocus();
    if (self && !HasOpenList())
        SetCapture();
    return true;
}

// The selection goes from the current cell on, and can be dragged further.
bool VGrid::ExtendToCell(uint32_t row, uint32_t column) {
    const Guard self(*this);
    ExtendTo(row, column);
    if (!self || !IsVisible())
        return true;
    fIsSelecting = true;
    SetFocus();
    if (self)
        SetCapture();
    return true;
}

bool VGrid::HasOpenList() const {
    return IsEditorVisible() && fEditor->IsDerivedFrom(VComboBox::ClassID()) &&
           static_cast<VComboBox*>(GetEditor())->GetDroppedDown();
}

void VGrid::PassToEditor(unsigned int message, VPoint point) {
    const Guard self(*this);
    MapWindowPoint(this, fEditor, point);
    fEditor->SendMessage(VMessage(message, MK_CONTROL, MAKELONG(point.x, point.y)));
    if (self && IsEditorVisible())
        fEditor->SetFocus();
}

// --- Dragging ---

bool VGrid::MouseMoveEvent(VGrid*, VMouseEventData* data) {
    const VPoint point(data->x, data->y);
    if ((fSizing || fIsSelecting) && !GetCapture()) {  // something has ended the drag
        fSizing.reset();
        fIsSelecting = false;
    }
    if (fSizing)
        MoveSizedEdge(point);
    else if (fIsSelecting)
        DragSelection(point);
    return false;
}

// Outside the cells the view goes on by one at a time, for as long as the pointer stays there.
void VGrid::DragSelection(const VPoint& point) {
    const VRect client = GetClientRectangle();
    const auto findStep = [](const Axis& axis, int place, int end) {
        return place >= end ? 1 : place < axis.GetHeaderSize() && axis.GetFirst() > 0 ? -1 : 0;
    };
    const int down = findStep(*fRows, point.y, client.height);
    const int aside = findStep(*fColumns, point.x, client.width);
    const Guard self(*this);
    if (down)
        ScrollBy(*fRows, down);
    if (self && aside)
        ScrollBy(*fColumns, aside);
    if (!self)
        return;
    const auto findEnd = [](const Axis& axis, int place, int step) {
        const uint32_t visible = std::max(axis.CountVisible(), 1u);
        const uint32_t found = axis.Find(place);
        return step > 0                                    ? axis.GetFirst() + visible - 1
               : step < 0                                  ? axis.GetFirst()
               : found == kOutside || axis.IsHeader(found) ? axis.selectedEnd
                                                           : found;
    };
    const View before = GetView();
    fRows->selectedEnd = findEnd(*fRows, point.y, down);
    fColumns->selectedEnd = findEnd(*fColumns, point.x, aside);
    if (before.endRow != fRows->selectedEnd || before.endColumn != fColumns->selectedEnd)
        ShowChange(before, true);
    if (!self)
        return;

    constexpr int kInterval = 50;
    if (!fDragTimer) {
        fDragTimer = std::make_unique<VTimer>();
        fDragTimer->SetEventHandler(TimerEvent, this, &VGrid::DragOn);
    }
    if (down || aside)
        fDragTimer->Start(kInterval, 1);
}

bool VGrid::DragOn(VTimer*, VEventData*) {
    const VRect client = GetClientRectangle(true);
    if (fIsSelecting && GetCapture())
        DragSelection(VCursor::GetPosition() - VPoint(client.x, client.y));
    return true;
}

// --- Releasing ---

bool VGrid::LeftButtonUpEvent(VGrid*, VMouseEventData* data) {
    if (!std::exchange(fIsButtonDown, false))
        return false;
    const VPoint point(data->x, data->y);
    const Guard self(*this);
    fIsSelecting = false;
    if (const std::unique_ptr<Sizing> sizing = std::move(fSizing))
        ChangeSize(sizing->axis, sizing->edge - sizing->axis.GetPlace(sizing->index),
                   sizing->index);
    uint32_t row = kNone, column = kNone;
    if (self && GetClientRectangle().Contains(point)) {
        if (!Retrieve(point, row, column))
            row = column = kNone;
        FireCellEvent(::ClickEvent, row, column);
    }
    if (!self)
        return true;
    SetCapture(false);
    if (!self || !IsVisible() || !IsEditorVisible())
        return !self;
    PassToEditor(WM_LBUTTONUP, point);
    return true;
}

bool VGrid::LeftButtonDoubleEvent(VGrid*, VMouseEventData* data) {
    uint32_t row, column;
    if (!Retrieve(VPoint(data->x, data->y), row, column))
        return false;
    const Guard self(*this);
    if (!FireCellEvent(::DoubleClickEvent, row, column) && self && IsVisible())
        BeginEdit();
    return false;
}

// The menu that follows is to be that of the cell, or of all that are selected.
bool VGrid::RightButtonDownEvent(VGrid*, VMouseEventData* data) {
    uint32_t row, column;
    const bool isCell = Retrieve(VPoint(data->x, data->y), row, column) && !fRows->IsHeader(row) &&
                        !fColumns->IsHeader(column);
    if (!isCell || IsSelected(row, column))
        return false;
    const Guard self(*this);
    SetSelected(row, column);
    if (self && IsVisible() && !IsEditorVisible())
        SetFocus();
    return false;
}

// Asked for by keys, the menu opens below the current cell, if that is in sight. A list in the cell
// asks here, too.
bool VGrid::ContextMenuEvent(VWindow*, VContextMenuEventData* data) {
    const bool isByKeys = data->x == 0xFFFF && data->y == 0xFFFF;
    const VRect cell = GetRectangle(GetSelectedRowNumber(), GetSelectedColumnNumber());
    const VRect client = GetClientRectangle(true);
    VPoint place(cell.x, cell.y + cell.height);
    if (!isByKeys || !GetPopup() || !GetEnabled() || !GetClientRectangle().Contains(place))
        return false;
    place = place + VPoint(client.x, client.y);
    GetPopup()->Track(this, &place);
    return true;
}
