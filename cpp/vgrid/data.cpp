#include "vgrid/data.h"

#include "vgrid/axis.h"
#include "vgrid/celledit.h"

// --- The source's row and the current cell ---

bool VGrid::Rows::GoTo(uint32_t& row) {
    const ItemRecord* record = GetRecord(static_cast<int>(row));
    VDataSource* source = GetDataSource();
    if (fIsLoading || IsLeading() || row == fGrid.fRows->selected || !record || !source)
        return true;
    const VEventGenerator::Guard lives(fGrid);
    const SourceRow before = GetSourceRow();
    const bool isEdited = source->GetRowChanged() || source->GetEditMode() != VDSEditMode::None;
    int item;
    if (TracksRow() || fGrid.IsEditing() || isEdited) {
        item = TableBinding::GoTo(static_cast<int>(row));
        if (!lives || source != GetDataSource())
            return true;
        if (item < 0 && GetSourceRow() == before)
            return false;
        if (item < 0)  // somebody has deleted the row
            item = FindRow(GetSourceRow());
    } else {
        const SourceRow wanted = record->row;
        Fetch(wanted.number);
        if (!lives)
            return true;
        item = FindRow(wanted);
    }
    row = item < 0 ? kNone : static_cast<uint32_t>(item);
    fFarRow = {};
    return true;
}

bool VGrid::Rows::PrepareEdit() {
    if (fIsLoading)  // the source is busy; typing will ask again
        return true;
    const VEventGenerator::Guard lives(fGrid);
    const auto row = static_cast<int>(fGrid.fRows->selected);
    const auto column = static_cast<short>(fGrid.fColumns->selected);
    const int item = fGrid.fEdit ? TableBinding::PrepareEdit(row, column) : OpenEdit(row, column);
    if (lives && item >= 0)
        fGrid.fRows->Select(static_cast<uint32_t>(item));
    return lives && item >= 0;
}

// The source may have gone elsewhere since the editor was opened. Other rows may come then, in
// which nobody has typed anything.
bool VGrid::Rows::NoteEdit(uint32_t column) {
    if (fIsLoading)
        return true;
    const VEventGenerator::Guard lives(fGrid);
    if (!PrepareEdit() || !lives || !fGrid.fEdit)
        return false;
    TableBinding::NoteEdit(static_cast<short>(column));
    return true;
}

bool VGrid::Rows::IsChanged(uint32_t column) {
    return GetTarget().GetColumnChanged(static_cast<short>(column));
}

void VGrid::Rows::ForgetEdit(uint32_t column) {
    GetTarget().SetColumnChanged(static_cast<short>(column), false);
}

int VGrid::Rows::GetColumnType(uint32_t column) const {
    auto& table = const_cast<Rows*>(this)->GetTarget();
    return table.GetColumn(static_cast<short>(column)).GetType();
}

bool VGrid::Rows::IsEdited() {
    const VDataSource* source = GetDataSource();
    return source && source->GetEditMode() != VDSEditMode::None;
}

bool VGrid::Rows::IsTyped() {
    const VDataSource* source = GetDataSource();
    return source && source->GetEditMode() == VDSEditMode::Editing;
}

bool VGrid::Rows::CancelEdit() {
    return IsEdited() && GetDataSource()->CancelUpdate();
}

int VGrid::Rows::GetSelected() const {
    return static_cast<int>(fGrid.fRows->selected);
}

// A cell that is being edited stays so, with its caret, when its row is only shown again. A new row
// has no number by which the cell could be found when all rows have come again.
void VGrid::Rows::Select(int item) {
    const VEventGenerator::Guard lives(fGrid);
    const bool wasInNewRow = fGrid.fEdit && fGrid.fRows->selected == kNone && !fFarRow.number;
    fFarRow = {};
    if (wasInNewRow && item >= 0 && item == GetNewItem()) {
        const auto row = static_cast<uint32_t>(item);
        fGrid.fRows->Select(row);
        fGrid.SetEditorText(fGrid.fData.GetText(row, fGrid.fColumns->selected));
    }
    if (!lives)
        return;
    if (item >= 0 && item == GetSelected() && fGrid.fEdit)
        return;
    if (item >= 0) {
        fGrid.SetSelected(static_cast<uint32_t>(item), fGrid.fColumns->selected);
        return;
    }
    fGrid.HideEditor();
    if (!lives)
        return;
    fGrid.InvalidateSelection();
    fGrid.fRows->Select(kNone);
}

// --- The window of rows ---

// As far as the source knows.
int64_t VGrid::Rows::FindLastRow(bool countsAll) {
    const int32_t count = GetDataSource()->GetRowCount(countsAll);
    return count > 0 ? count : INT32_MAX;
}

int64_t VGrid::Rows::FetchView(int64_t distance) {
    if (!GetDataSource() || !GetTarget().GetDataKeptRows())
        return distance;
    const int32_t from = GetRowAt(GetTopItem()).number, bottom = GetRowAt(GetCount() - 1).number;
    if (from <= 0 || bottom <= 0)
        return distance;
    const int visible = GetVisibleCount();
    const bool isFar = from + distance > bottom + visible;
    const int64_t last = FindLastRow(isFar);
    const int64_t wanted = std::clamp<int64_t>(from + distance, 1, last);
    const int64_t needed = distance < 0 ? wanted : std::min(wanted + visible, last);

    // The rows are painted once, when the view has moved as well.
    const VEventGenerator::Guard lives(fGrid);
    const bool wasPainting = fGrid.GetPainting();
    if (wasPainting)
        fGrid.SetPainting(false, false, false);
    const bool isFetched = Fetch(static_cast<int32_t>(needed));
    if (!lives)
        return 0;
    if (wasPainting)
        fGrid.SetPainting(true, isFetched, false);
    if (!lives)
        return 0;
    int item = 0;  // others may have deleted the one that is wanted
    while (item < GetCount() && GetRowAt(item).number < wanted)
        ++item;
    return item - GetTopItem();
}

void VGrid::Rows::FetchAround(uint32_t row, int64_t distance) {
    const int32_t from = (row == kNone ? fFarRow : GetRowAt(static_cast<int>(row))).number;
    if (!GetDataSource() || from <= 0)
        return;
    Fetch(static_cast<int32_t>(std::clamp<int64_t>(from + distance, 1, FindLastRow(false))));
}

void VGrid::Rows::CountAllRows(int64_t& place, int64_t& last) {
    const int32_t top = GetRowAt(GetTopItem()).number;
    VDataSource* source = GetDataSource();
    if (!source || !GetTarget().GetDataKeptRows() || top <= 0)
        return;
    place = top - 1;
    last += std::max(source->GetRowCount(false) - GetCount(), GetRowAt(0).number - 1);
}

uint32_t VGrid::Rows::GetNumber(uint32_t row) const {
    const int32_t number = fGrid.GetDataKeptRows() ? GetRowAt(static_cast<int>(row)).number : 0;
    return number > 0 ? static_cast<uint32_t>(number) - 1 : row;
}

// The current row is the same one as before, also if it was away for some time. What was typed
// there comes back with it.
void VGrid::Rows::EndLoading() {
    const VEventGenerator::Guard lives(fGrid);
    TableBinding::EndLoading();
    if (fFarRow.number) {
        const int item = FindRow(fFarRow);
        fGrid.fRows->Select(item < 0 ? kNone : static_cast<uint32_t>(item));
        if (item >= 0)
            fFarRow = {};
        if (item < 0 && !IsFetching())
            fGrid.HideEditor();
        else if (!IsFetching())
            fGrid.NoteStoredText();
    }
    if (lives)
        fGrid.NoteSizes();
}

// --- Rows and columns ---

bool VGrid::Rows::Bind(const VDataOpenEventData& data) {
    const VEventGenerator::Guard lives(fGrid);
    const bool isBound = TableBinding::Bind(data);
    VDataSource* source = GetDataSource();
    if (!lives || !source)
        return false;
    fFarRow = {};
    fGrid.fIsEditing = false;  // whatever is found is only looked at
    fGrid.SetReadOnly(source->GetReadOnly());
    if (lives)
        fGrid.SetColumnCount(GetTarget().GetColumnCount());
    if (!lives)
        return false;
    for (const uint32_t column : std::exchange(fLockedColumns, {}))
        fGrid.SetReadOnly(column, false);
    fNames.resize(std::max(fNames.size(), size_t{fGrid.GetColumnCount()}));
    for (short i = 0; i < GetTarget().GetColumnCount(); ++i) {
        const uint32_t column = i;
        const VString name = GetTarget().GetColumnName(i);
        if (const VString before = std::exchange(fNames[column], name);
            !before.GetNull() && before != name)
            fGrid.fData.GetColumns().DeleteTitle(column);
        if (!GetTarget().GetColumn(i).GetReadOnly() || fGrid.fData.GetReadOnly(column))
            continue;
        fLockedColumns.push_back(column);
        fGrid.SetReadOnly(column, true);
    }
    return isBound;
}

bool VGrid::Rows::ShowData(VDataAvailableEventData& data) {
    const VEventGenerator::Guard lives(fGrid);
    const bool isShown = TableBinding::ShowData(data);
    if (lives && data.Reason == VDataReason::RowAvailable)
        FollowEdit(data.Action);
    return isShown;
}

void VGrid::Rows::FollowEdit(VDataAction action) {
    const VEventGenerator::Guard lives(fGrid);
    const bool isBack = action == VDataAction::Moved;
    if (action != VDataAction::None && action != VDataAction::Loaded &&
        (!isBack || GetNewItem() >= 0))
        fGrid.NoteSizes();
    if (lives && action == VDataAction::Adding)
        fGrid.BeginEdit();
    // Once a new row is stored, the source may be back on another one.
    const bool isOver = action == VDataAction::Canceled || action == VDataAction::Inserted;
    if (lives && isOver && !fGrid.fLiveEditMode) {
        fGrid.fIsEditing = false;
        fGrid.HideEditor();
    }
    if (!lives || !isBack)
        return;
    if (const int edited = IsTyped() ? FindRow(GetSourceRow()) : -1; edited >= 0) {
        const Loading loading(this);
        Replace(edited);  // a rollback has brought the values that are stored
    }
    if (lives && fGrid.IsEditing() && IsCurrent(GetSelected())) {
        const Loading loading(this);  // another control keeps the focus
        fGrid.ShowEditor();
    }
    if (lives)
        OpenCellAgain();
}

int VGrid::Rows::GetCount() const {
    return static_cast<int>(fGrid.GetRowCount());
}

ItemRecord* VGrid::Rows::GetRecord(int item) const {
    return item < 0 ? nullptr
                    : fGrid.fRecords->Get(fGrid.GetRealUserData(static_cast<uint32_t>(item), 0));
}

// What is selected and what can be seen stays the same. The grid adapts when all have come.
int VGrid::Rows::Insert(int item) {
    Axis& rows = *fGrid.fRows;
    const uint32_t place = item < 0 ? rows.count : static_cast<uint32_t>(item);
    for (uint32_t* index : {&rows.selected, &rows.selectedEnd})
        if (*index != kNone && *index >= place && rows.count)
            ++*index;
    if (rows.lines.first > place)
        ++rows.lines.first;
    if (place < rows.count)
        rows.lines.InsertSize(place);
    fGrid.fData.AddRow(place);
    ++rows.count;
    const VEventGenerator::Guard lives(fGrid);
    Fill(static_cast<int>(place));
    if (lives)
        fGrid.MakeRecord(place, 0);
    return static_cast<int>(place);
}

void VGrid::Rows::Replace(int item) {
    const auto row = static_cast<uint32_t>(item);
    const VEventGenerator::Guard lives(fGrid);
    Fill(item);
    if (lives)
        fGrid.Invalidate(VRect(0, fGrid.fRows->GetPlace(row), fGrid.GetClientRectangle().width,
                               fGrid.fRows->GetSize(row)));
}

void VGrid::Rows::Delete(int item) {
    Axis& rows = *fGrid.fRows;
    const auto place = static_cast<uint32_t>(item);
    const VEventGenerator::Guard lives(fGrid);
    if (place == rows.selected) {
        if (IsFetching())
            fFarRow = GetRowAt(item);
        else
            fGrid.HideEditor();
        if (!lives)
            return;
    }
    fGrid.DeleteRecords(place);
    fGrid.fData.DeleteRow(place);
    rows.lines.DeleteSize(place);
    --rows.count;
    if (place == rows.selected && IsFetching())
        rows.Select(kNone);
    for (uint32_t* index : {&rows.selected, &rows.selectedEnd, &rows.lines.first})
        if (*index != kNone && (*index > place || *index == rows.count) && *index > 0)
            --*index;
}

// Where they come again at once, the editor waits for its row.
void VGrid::Rows::DeleteAll() {
    if (!fFarRow.number)
        fFarRow = GetRowAt(GetSelected());
    if (fGrid.fEdit && !IsEdited())
        fGrid.fEdit->isNoted = false;  // what was typed is stored or given up
    const bool isNew = GetNewItem() >= 0 && GetSelected() == GetNewItem();
    if (!(fFarRow.number || isNew) || !(AreMany() || IsFetching())) {
        NoteOpenCell();
        fGrid.DeleteAllRows();
        return;
    }
    Axis& rows = *fGrid.fRows;
    fGrid.fData.DeleteAllRows();
    fGrid.fRecords->DeleteAll();
    rows.count = rows.lines.first = 0;
    rows.Select(kNone);
}

// Who works in another control reads the rows anew for that.
bool VGrid::Rows::IsUsed() const {
    return fGrid.HasFocusInside() || !VWindow::GetFocusWindowHandle();
}

std::vector<VString> VGrid::Rows::GetTexts(int item) const {
    std::vector<VString> texts;
    for (uint32_t column = 0; column < fNames.size(); ++column)
        texts.push_back(fGrid.fData.GetText(static_cast<uint32_t>(item), column));
    return texts;
}

void VGrid::Rows::NoteOpenCell() {
    if (fGrid.fEdit && GetSelected() >= 0 && !fGrid.HasEdit() && IsUsed())
        fOpenCell = {fGrid.fColumns->selected, GetTexts(GetSelected())};
}

void VGrid::Rows::OpenCellAgain() {
    const std::optional<OpenCell> cell = std::exchange(fOpenCell, std::nullopt);
    if (!cell || cell->column != fGrid.fColumns->selected || !IsUsed())
        return;
    const VEventGenerator::Guard lives(fGrid);
    if (FindRow(GetSourceRow()) < 0)
        Fetch(GetSourceRow().number);
    const int item = lives ? FindRow(GetSourceRow()) : -1;
    if (item < 0 || cell->texts != GetTexts(item))
        return;
    const Loading loading(this);
    Select(item);
    if (lives)
        fGrid.BeginEdit();
}

void VGrid::Rows::Fill(int item) {
    const auto row = static_cast<uint32_t>(item);
    const VEventGenerator::Guard lives(fGrid);
    for (short i = 0; lives && i < GetTarget().GetColumnCount(); ++i) {
        const uint32_t column = i;
        VGridDataValue cell = fGrid.fData.GetValue(row, column);
        const bool wasEmpty = cell.GetEmpty();
        cell.SetEmpty(true);
        cell.SetText(GetTarget().GetSourceValue(i).GetCHAR());
        fGrid.fData.SetValue(row, column, cell);
        const bool isOpen =
            fGrid.fEdit && row == fGrid.fRows->selected && column == fGrid.fColumns->selected;
        if (isOpen && fGrid.fEdit->isNoted && IsTyped())
            fGrid.fEdit->shown = cell.GetText();  // the person types on, perhaps the old text again
        else if (isOpen)
            fGrid.SetEditorText(cell.GetText());
        if (lives && wasEmpty && fGrid.HasEventHandler(InsertItemEvent))
            fGrid.FireCellEvent(InsertItemEvent, row, column);
    }
}

VString VGrid::Rows::GetText(int item, short column) const {
    return fGrid.GetText(static_cast<uint32_t>(item), static_cast<uint32_t>(column));
}

int VGrid::Rows::GetTopItem() const {
    return static_cast<int>(fGrid.GetTopRowNumber());
}

void VGrid::Rows::SetTopItem(int item) {
    fGrid.SetTopRowNumber(static_cast<uint32_t>(item));
}

int VGrid::Rows::GetVisibleCount() const {
    return static_cast<int>(fGrid.GetVisibleRowCount());
}

VString VGrid::Rows::GetColumnName(uint32_t column) const {
    return column < fNames.size() ? fNames[column] : VString();
}

void VGrid::Rows::ForgetColumns() {
    for (uint32_t column = 0; column < fNames.size(); ++column)
        fGrid.fData.GetColumns().DeleteTitle(column);
    fNames.clear();
}

// --- What the application sets ---

bool VGrid::AllocDTTable() {
    if (!fSource) {
        IndirectUserData(true);
        fSource = std::make_unique<Rows>(*this);
    }
    return true;
}

bool VGrid::SetDataSource(VDataSource* source) {
    const Guard self(*this);
    AllocDTTable();
    DeleteAllRows();
    return self && fSource->SetDataSource(source);
}

bool VGrid::SetDataColumns(const VString& columns) {
    if (fSource && columns != fSource->GetDataColumns())
        fSource->ForgetColumns();
    return AllocDTTable() && fSource->SetDataColumns(columns);
}

bool VGrid::GetDataTrackRow() const {
    return fSource && fSource->GetTarget().GetDataTrackRow();
}

bool VGrid::SetDataTrackRow(bool trackRow) {
    const bool canTrack = !trackRow || !fMultipleSelection;
    return AllocDTTable() && canTrack && fSource->GetTarget().SetDataTrackRow(trackRow);
}

int32_t VGrid::GetDataKeptRows() const {
    return fSource ? fSource->GetTarget().GetDataKeptRows() : 0;
}

bool VGrid::SetDataKeptRows(int32_t rows) {
    return AllocDTTable() && fSource->GetTarget().SetDataKeptRows(rows);
}

int32_t VGrid::GetDataGuardRows() const {
    return fSource ? fSource->GetTarget().GetDataGuardRows() : 0;
}

bool VGrid::SetDataGuardRows(int32_t rows) {
    return AllocDTTable() && fSource->GetTarget().SetDataGuardRows(rows);
}

VDataTargetTable* VGrid::GetDataTargetTable() const {
    return fSource ? &fSource->GetTarget() : nullptr;
}

bool VGrid::AddDataRow(int32_t row, uint32_t gridRow) {
    const Guard self(*this);
    const bool isAdded = fSource && fSource->AddRow(row, static_cast<int>(gridRow));
    if (self && isAdded)
        NoteSizes();
    return isAdded;
}

bool VGrid::HandleRefreshRow(VDataAction action, int32_t row) {
    const Guard self(*this);
    const bool isShown = fSource && fSource->ShowRow(action, row);
    if (self && isShown)
        NoteSizes();
    return isShown;
}

bool VGrid::RenumberDataRows() {
    if (fSource)
        fSource->Renumber();
    return UpdateExtents();
}

bool VGrid::UpdateExtents() {
    if (fSource)
        fSource->NoteExtents();
    return fSource && UpdateVerticalScrollbars();
}

uint32_t VGrid::FindDataRow(int32_t row) const {
    const int item = fSource ? fSource->FindNumber(row) : -1;
    return item < 0 ? kNone : static_cast<uint32_t>(item);
}

bool VGrid::doDataTargetScroll() {
    return fSource && fSource->NoteScroll();
}
