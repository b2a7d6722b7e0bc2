// The current cell, the selection, and the keys that move them.

#include "vdialog.h"
#include "vgrid/axis.h"
#include "vgrid/celledit.h"
#include "vgrid/data.h"
#include "vwindowevent.h"
#include "winuser.h"

uint32_t VGrid::GetSelectedRowNumber() const {
    return fRows->selected;
}

uint32_t VGrid::GetSelectedColumnNumber() const {
    return fColumns->selected;
}

uint32_t VGrid::GetSelectedEndRowNumber() const {
    return fRows->selectedEnd;
}

uint32_t VGrid::GetSelectedEndColumnNumber() const {
    return fColumns->selectedEnd;
}

bool VGrid::SetSelectedRowNumber(uint32_t row, bool repaint, bool ensureVisible) {
    return SetSelected(row, fColumns->selected, repaint, ensureVisible);
}

bool VGrid::SetSelectedColumnNumber(uint32_t column, bool repaint, bool ensureVisible) {
    return SetSelected(fRows->selected, column, repaint, ensureVisible);
}

bool VGrid::SetSelectedEndRowNumber(uint32_t row, bool update) {
    return SetEnd(row, fColumns->selectedEnd, row, update);
}

bool VGrid::SetSelectedEndColumnNumber(uint32_t column, bool update) {
    return SetEnd(fRows->selectedEnd, column, column, update);
}

bool VGrid::SetEnd(uint32_t row, uint32_t column, uint32_t changed, bool update) {
    if (!fMultipleSelection && changed != kNone)
        return false;
    const View before = GetView();
    fRows->selectedEnd = row;
    fColumns->selectedEnd = column;
    ShowChange(before, update);
    return true;
}

// By the current cell and another end of the selection.
bool VGrid::IsBetween(uint32_t row, uint32_t column, uint32_t endRow, uint32_t endColumn) const {
    if (!fMultipleSelection) {
        endRow = fRows->selected;
        endColumn = fColumns->selected;
    }
    return fRows->IsBetween(row, endRow) &&
           (fFullRowSelection || fColumns->IsBetween(column, endColumn));
}

bool VGrid::IsSelected(uint32_t row, uint32_t column) const {
    return IsBetween(row, column, fRows->selectedEnd, fColumns->selectedEnd);
}

// First of all what was typed is stored, in the cell and, before its row is left, in the source.
bool VGrid::SetSelected(uint32_t row, uint32_t column, bool repaint, bool ensureVisible) {
    const Guard self(*this);
    StoreEdit();
    if (!self)
        return true;
    row = fRows->Limit(row);
    const bool mayLeave = !fSource || fSource->GoTo(row);
    if (!self)
        return true;
    if (!mayLeave) {
        fSource->FetchAround(fRows->selected, 0);  // it may have been scrolled far away
        if (self)
            ScrollToSelected();
        if (self)
            RefreshEditor();
        if (self && fEdit)
            fEdit->givesUpRow = true;
        return false;
    }

    if (repaint)
        InvalidateSelection();
    HideEditor();
    if (!self)
        return true;
    fRows->Select(fRows->Limit(row));  // handlers may have deleted it
    fColumns->Select(fColumns->Limit(column));
    if (ensureVisible)
        ScrollToSelected();
    if (repaint)
        InvalidateSelection();
    FireCellEvent(::SelectEvent, fRows->selected, fColumns->selected);
    if (self && IsEditing() && GetHandle())
        ShowEditor();
    return true;
}

void VGrid::ScrollToSelected() {
    if (!GetHandle() || fRows->selected == kNone || fColumns->selected == kNone)
        return;
    const View before = GetView();
    fRows->ScrollTo(fRows->selected);
    fColumns->ScrollTo(fColumns->selected);
    ShowChange(before, false);
}

bool VGrid::FireCellEvent(VEventID event, uint32_t row, uint32_t column) {
    VGridEventData data;
    data.row = row;
    data.column = column;
    if (row != kNone && column != kNone)
        data.text = GetText(row, column);
    return CallEventHandler(event, this, &data);
}

// --- Keys ---

bool VGrid::KeyDownEvent(VWindow*, VKeyPressEventData* data) {
    const bool isShifted = data->shiftFlags & kShiftDown;
    const bool extends = isShifted && fMultipleSelection;
    const auto move = [&](Axis& axis, int64_t distance, bool answer) {
        if (extends && axis.selectedEnd == kNone)
            return false;
        return MoveBy(axis, distance, extends) || answer;
    };
    const int64_t page = std::max(GetVisibleRowCount(), 1u);
    switch (data->key) {
    case VK_UP: return move(*fRows, -1, false);
    case VK_DOWN: return move(*fRows, 1, true);
    case VK_LEFT: return move(*fColumns, -1, false);
    case VK_RIGHT: return move(*fColumns, 1, true);
    case VK_PRIOR: return move(*fRows, -page, !extends);
    case VK_NEXT: return move(*fRows, page, true);
    case VK_TAB: {
        if (fUseTabs && MoveBy(*fColumns, isShifted ? -1 : 1, false))
            return true;
        // Who hears of the focus may delete the grid.
        const bool isTaken = fUseTabs && isShifted;
        VModelessDialog::HandleKey(*this, VK_TAB);
        return isTaken;
    }
    }
    if (isShifted && !fMultipleSelection)
        return false;
    switch (data->key) {
    case VK_HOME: MoveBy(*fColumns, -int64_t{kNone}, false); return true;
    case VK_END:
        if (fColumns->IsBounded())
            MoveBy(*fColumns, kNone, false);
        return true;
    case VK_ESCAPE:
        return (fSource && !fEdit && fSource->CancelEdit()) ||
               VModelessDialog::HandleKey(*this, VK_ESCAPE);
    case VK_RETURN: return BeginEdit() || VModelessDialog::HandleKey(*this, VK_RETURN);
    case VK_F2: return BeginEdit();
    default: return false;
    }
}

// Moves the current cell, or the end of the selection; false when it can't go any further.
bool VGrid::MoveBy(Axis& axis, int64_t distance, bool extends) {
    const bool isRow = &axis == fRows.get();
    uint32_t from = extends ? axis.selectedEnd : axis.selected;
    if (fSource && (isRow || fRows->selected == kNone))  // the current row may be far away
        fSource->FetchAround(isRow ? from : kNone, isRow ? distance : 0);
    from = extends ? axis.selectedEnd : axis.selected;
    uint32_t to = axis.FindFrom(from, distance);
    if (isRow && fSource && from == kNone)  // others have deleted the current one
        to = axis.FindNext(axis.GetFirst());
    if (to == kNone || to == from)
        return false;
    const uint32_t row = isRow ? to : extends ? fRows->selectedEnd : fRows->selected;
    const uint32_t column = !isRow ? to : extends ? fColumns->selectedEnd : fColumns->selected;
    const Guard self(*this);
    if (extends)
        ExtendTo(row, column);
    else
        SetSelected(row, column);
    if (self)
        Update(false);
    return true;
}

void VGrid::ExtendTo(uint32_t row, uint32_t column) {
    const View before = GetView();
    fRows->selectedEnd = row;
    fColumns->selectedEnd = column;
    fRows->ScrollTo(row);
    fColumns->ScrollTo(column);
    ShowChange(before, true);
}
