#include "vcontrol/tablebinding.h"

#include <algorithm>

#include "vdatavalue/character.h"

TableBinding::TableBinding(VControl& control) : RowsBinding(control), fTable(&control) {
    control.SetEventHandler(DataGuardRowEvent, this, &TableBinding::HandleGuardRow);
}

bool TableBinding::Bind(const VDataOpenEventData&) {
    fLastTopItem = 0;
    const bool isBound = fTable.BindToSource();
    fTable.SetDataChanged(false);
    fTable.SetDataTouched(false);
    return isBound;
}

// Rows that were reached from the end count back from there.
int32_t TableBinding::GetTopRow() const {
    const int32_t top = fTable.GetTopRow();
    return top < 0 ? fTable.GetBottomRow() - GetCount() + 1 : std::max(top, 1);
}

void TableBinding::NoteExtents() {
    int32_t top = 0, bottom = 0;
    const int count = GetCount();
    for (int i = 0; i < count; ++i) {
        const int32_t row = GetRowAt(i).number;
        if (!row)
            continue;
        top = top ? std::min(top, row) : row;
        bottom = bottom ? std::max(bottom, row) : row;
    }
    // Rows that others have deleted are in the window, too, although there is nothing of them.
    VDataSource* source = GetDataSource();
    VRange read(fTable.GetTopRow(), fTable.GetBottomRow());
    if (const VRange fetched = fTable.GetFetchedRows(); fIsFetching)
        read = IsApart(fetched)
                   ? fetched
                   : VRange(std::min(read.min, fetched.min), std::max(read.max, fetched.max));
    if (source && top > 0 && read.min > 0 && count < fTable.GetDataKeptRows()) {
        const int32_t rowCount = source->GetRowCount(false);
        top = std::min(top, read.min);
        bottom = std::max(bottom, rowCount < 0 ? read.max : std::min(read.max, rowCount));
    }
    fTable.SetTopRow(top);
    fTable.SetBottomRow(bottom);
}

bool TableBinding::ShowData(VDataAvailableEventData& data) {
    if (data.Reason == VDataReason::TargetsEnabled)
        return Enable(), true;
    if (data.Reason == VDataReason::TargetsDisabled)
        return fControl.SetEnabled(false), true;
    const VEventGenerator::Guard lives(fControl);
    // A new row comes behind this one, or behind the last one.
    if (data.Action == VDataAction::Adding && GetDataSource())
        Fetch(data.Row ? data.Row : GetDataSource()->GetRowCount(false));
    if (!lives)
        return false;
    const bool isShown = RowsBinding::ShowData(data);
    if (lives && data.Reason == VDataReason::RowsRenumbered)
        NoteExtents();
    // Without the new row the source is back where it stood, which may be outside the window.
    if (lives && data.Action == VDataAction::Canceled && TracksRow() && Fetch(data.Row) && lives)
        FollowSource();
    return isShown;
}

// --- The window of rows ---

// Whether rows take the place of all that are kept, since there are others between them.
bool TableBinding::IsApart(const VRange& rows) const {
    return rows.min > fTable.GetBottomRow() + 1 || rows.max < fTable.GetTopRow() - 1;
}

bool TableBinding::NoteScroll() {
    const int top = GetTopItem();
    const int before = std::exchange(fLastTopItem, top);
    if (top == before || fIsLoading)
        return false;
    const int item = top < before ? top : std::min(top + GetVisibleCount(), GetCount()) - 1;
    const int32_t row = GetRowAt(item).number;
    const VEventGenerator::Guard lives(fControl);
    if (!row || !Fetch(row))
        return false;
    if (lives)
        fLastTopItem = GetTopItem();
    return true;
}

// The row that is being edited may leave the window, and what was typed with it. So the source
// takes that over first. A row that is being added has no place among the others yet, and holds
// them.
bool TableBinding::Fetch(int32_t row) {
    VDataSource* source = GetDataSource();
    if (!source || !fTable.GetDataKeptRows() || fIsLoading || GetNewItem() >= 0)
        return false;
    const VEventGenerator::Guard lives(fControl);
    const int edited = FindRow(GetSourceRow());
    if (!StoreEdits(edited) || !lives || !fTable.FetchGuardRows(row, true))
        return false;
    const bool isBound =
        lives && source == GetDataSource() && source->GetEditMode() != VDSEditMode::Adding;
    if (const int item = isBound ? FindRow(GetSourceRow()) : -1; item >= 0) {
        const Loading loading(this);
        Replace(item);  // it has come with the values that are stored
    }
    return true;
}

void TableBinding::GiveUpSeries() {
    fIsFetching = false;
    RowsBinding::GiveUpSeries();
}

// For each row that comes one at the other end goes, unless there are fewer than are to be kept.
// The person goes on seeing the same ones.
bool TableBinding::HandleGuardRow(VObject*, VDataGuardRowEventData* data) {
    const VEventGenerator::Guard lives(fControl);
    const Loading loading(this);
    switch (data->Kind) {
    case VDataSeries::Begin:
        fIsFetching = true;
        fTopVisibleRow = GetRowAt(GetTopItem());
        StopPainting();
        break;
    case VDataSeries::Item:
        if (data->Index == 0 && IsApart(fTable.GetFetchedRows()))
            DeleteAll();
        if (lives && AddRow(data->Row, data->Backward ? data->Index : -1) && lives &&
            GetCount() > fTable.GetDataKeptRows())
            Delete(data->Backward ? GetCount() - 1 : 0);
        break;
    case VDataSeries::End:
        EndLoading();
        if (!lives)
            break;
        if (const int top = FindRow(fTopVisibleRow); top >= 0)
            SetTopItem(top);
        fIsFetching = false;
        if (lives)
            PaintAgain();
        break;
    }
    return true;
}

// --- Edits ---

// A source without bookmarks passes over a row that others have deleted, and what is typed isn't
// meant for the next one.
int TableBinding::GoTo(int item) {
    const ItemRecord* record = GetRecord(item);
    VDataSource* source = GetDataSource();
    if (!record || !source)
        return -1;
    if (item == GetNewItem())
        return item;
    const SourceRow row = record->row;
    const bool isThere = GetSourceRow() == row && source->GetEditMode() != VDSEditMode::Adding;
    const VEventGenerator::Guard lives(fControl);
    if (!isThere && !MoveSource(row))
        return -1;
    return lives && source == GetDataSource() && GetSourceRow() == row ? FindRow(row) : -1;
}

int TableBinding::PrepareEdit(int item, short column) {
    const VDataColumn& edited = fTable.GetColumn(column);
    const bool isShownWhole =
        edited.GetNativeType() != VDataType::BINARY && VDVIsWhole(GetText(item, column));
    return edited.GetReadOnly() || !isShownWhole ? -1 : GoTo(item);
}

int TableBinding::OpenEdit(int item, short column) {
    const VEventGenerator::Guard lives(fControl);
    const int opened = PrepareEdit(item, column);
    if (lives && opened >= 0 && GetDataSource()->GetEditMode() == VDSEditMode::None &&
        GetText(opened, column) != fTable.GetSourceValue(column).GetCHAR()) {
        const Loading loading(this);
        Replace(opened);
    }
    return lives ? opened : -1;
}

void TableBinding::NoteEdit(short column) {
    if (fIsLoading)
        return;
    fTable.SetColumnChanged(column, true);
    fTable.SetDataChanged(true);
}

bool TableBinding::Request(VDataRequestEventData& data) {
    const VEventGenerator::Guard lives(fControl);
    if (!StoreEdits(GetNewItem() >= 0 ? GetNewItem() : FindRow(GetSourceRow())) && lives)
        data.result = 0;
    return true;
}

// False when the source has refused a value.
bool TableBinding::StoreEdits(int item) {
    bool isStored = true;
    const VEventGenerator::Guard lives(fControl);
    for (short i = 0; lives && item >= 0 && i < fTable.GetColumnCount(); ++i)
        if (fTable.GetColumnChanged(i))
            isStored &= fTable.SetSourceValue(i, GetText(item, i));
    return isStored;
}
