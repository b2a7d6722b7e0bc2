#include <algorithm>

#include "vgriddata.h"

// --- A cell ---

bool VGridDataValue::operator==(const VGridDataValue& other) const {
    if (fEmpty || other.fEmpty)
        return fEmpty == other.fEmpty;
    return fColumn == other.fColumn && fReadOnly == other.fReadOnly &&
           fUserData == other.fUserData && fText == other.fText;
}

bool VGridDataValue::SetColumnNumber(uint32_t column) {
    fColumn = column;
    return true;
}

bool VGridDataValue::SetReadOnly(bool readOnly) {
    fReadOnly = readOnly;
    return true;
}

bool VGridDataValue::SetUserData(void* data) {
    fUserData = data;
    return true;
}

bool VGridDataValue::SetText(const VString& text) {
    fText = text;
    fEmpty = fEmpty && text.GetEmpty();
    return true;
}

bool VGridDataValue::SetEmpty(bool empty) {
    fEmpty = empty;
    if (empty)
        fText = VString();
    return true;
}

// --- A row ---

bool VGridDataRow::SetRowNumber(uint32_t number) {
    fNumber = number;
    return true;
}

VGridDataValue VGridDataRow::GetValue(uint32_t column) const {
    const auto found = std::ranges::find(fValues, column, &VGridDataValue::GetColumnNumber);
    return found == fValues.end() ? VGridDataValue() : *found;
}

bool VGridDataRow::SetValue(uint32_t column, const VGridDataValue& value) {
    auto found = std::ranges::find(fValues, column, &VGridDataValue::GetColumnNumber);
    if (found == fValues.end())
        found = fValues.emplace(found);
    *found = value;
    return found->SetColumnNumber(column);
}

bool VGridDataRow::AppendRow(VGridDataRow* row) {
    row->fPrevious = this;
    row->fNext = fNext;
    if (fNext)
        fNext->fPrevious = row;
    fNext = row;
    return true;
}

bool VGridDataRow::Delete() {
    if (fPrevious)
        fPrevious->fNext = fNext;
    if (fNext)
        fNext->fPrevious = fPrevious;
    return true;
}

// --- Sizes and titles ---

int VGridLines::GetSize(uint32_t index) const {
    const auto found = fSizes.find(index);
    return found == fSizes.end() ? fDefaultSize : found->second;
}

int64_t VGridLines::GetExtent(uint32_t first, uint32_t end) const {
    if (first >= end)
        return 0;
    const int64_t usual = std::max(fDefaultSize, 0);
    int64_t extent = (int64_t{end} - first) * usual;
    for (auto size = fSizes.lower_bound(first); size != fSizes.end() && size->first < end; ++size)
        extent += std::max(size->second, 0) - usual;
    return extent;
}

// Lines of the default size aren't looked at one by one: there may be billions.
uint32_t VGridLines::FindNext(uint32_t index) const {
    for (auto size = fSizes.lower_bound(index); size != fSizes.end(); ++size) {
        if (fDefaultSize > 0 && size->first != index)
            return index;
        if (size->second > 0)
            return size->first;
        index = size->first + 1;
    }
    return fDefaultSize > 0 ? index : kNone;
}

uint32_t VGridLines::FindPrevious(uint32_t index) const {
    for (auto size = fSizes.upper_bound(index); size != fSizes.begin();) {
        --size;
        if (fDefaultSize > 0 && size->first != index)
            return index;
        if (size->second > 0)
            return size->first;
        if (size->first == 0)
            return kNone;
        index = size->first - 1;
    }
    return fDefaultSize > 0 ? index : kNone;
}

void VGridLines::InsertSize(uint32_t index) {
    std::map<uint32_t, int> sizes;
    for (const auto& [each, size] : fSizes)
        sizes[each + (each >= index)] = size;
    fSizes.swap(sizes);
}

void VGridLines::DeleteSize(uint32_t index) {
    std::map<uint32_t, int> sizes;
    fSizes.erase(index);
    for (const auto& [each, size] : fSizes)
        sizes[each - (each > index)] = size;
    fSizes.swap(sizes);
}

VString VGridLines::GetTitle(uint32_t index) const {
    if (const auto found = fTitles.find(index); found != fTitles.end())
        return found->second;
    VString number;
    number.Sprintf("%u", index);
    return number;
}

// --- Attributes of the store ---

bool VGridData::SetTopRowNumber(uint32_t row) {
    fRows.first = row;
    return true;
}

bool VGridData::SetLeftColumnNumber(uint32_t column) {
    fColumns.first = column;
    return true;
}

bool VGridData::SetDefaultColumnWidth(int width) {
    fColumns.SetDefaultSize(width);
    return true;
}

bool VGridData::SetDefaultRowHeight(int height) {
    fRows.SetDefaultSize(height);
    return true;
}

bool VGridData::SetColumnWidth(uint32_t column, int width) {
    fColumns.SetSize(column, width);
    return true;
}

bool VGridData::SetRowHeight(uint32_t row, int height) {
    fRows.SetSize(row, height);
    return true;
}

bool VGridData::SetColumnTitle(uint32_t column, const VString& title) {
    fColumns.SetTitle(column, title);
    return true;
}

bool VGridData::SetRowTitle(uint32_t row, const VString& title) {
    fRows.SetTitle(row, title);
    return true;
}

bool VGridData::GetReadOnly(uint32_t column) const {
    const auto found = fReadOnlyColumns.find(column);
    return found != fReadOnlyColumns.end() && found->second;
}

bool VGridData::SetReadOnly(uint32_t column, bool readOnly) {
    fReadOnlyColumns[column] = readOnly;
    return true;
}

// --- Finding rows ---

// Rows that are asked for in turn are mostly neighbours.
VGridDataRow* VGridData::FindRowBefore(uint32_t row) const {
    VGridDataRow* found = fRecentRow ? fRecentRow : fFirstRow;
    if (fLastRow && fLastRow->GetRowNumber() <= row)
        found = fLastRow;
    else if (found && row < found->GetRowNumber() / 2)
        found = fFirstRow->GetRowNumber() <= row ? fFirstRow : nullptr;
    while (found && found->GetRowNumber() > row)
        found = found->GetPreviousRow();
    while (found && found->GetNextRow() && found->GetNextRow()->GetRowNumber() <= row)
        found = found->GetNextRow();
    if (found)
        fRecentRow = found;
    return found;
}

VGridDataRow* VGridData::GetRow(uint32_t row) const {
    VGridDataRow* found = FindRowBefore(row);
    return found && found->GetRowNumber() == row ? found : nullptr;
}

VGridDataRow* VGridData::MakeRow(uint32_t row) {
    VGridDataRow* before = FindRowBefore(row);
    auto* made = new VGridDataRow(row);
    if (before) {
        made->fValues.reserve(before->fValues.size());  // rows mostly have as many cells
        before->AppendRow(made);
    } else {
        made->fNext = fFirstRow;
        if (fFirstRow)
            fFirstRow->fPrevious = made;
        fFirstRow = made;
    }
    if (!made->GetNextRow())
        fLastRow = made;
    return fRecentRow = made;
}

int32_t VGridData::GetMinimumRowNumber() const {
    return fUseArray ? 0 : fFirstRow ? static_cast<int32_t>(fFirstRow->GetRowNumber()) : -1;
}

int32_t VGridData::GetMaximumRowNumber() const {
    if (fUseArray)
        return static_cast<int32_t>(fTable.size()) - 1;
    return fLastRow ? static_cast<int32_t>(fLastRow->GetRowNumber()) : -1;
}

// --- The table of all cells ---

VGridData::Cells VGridData::MakeCells() const {
    Cells cells(fMaximumColumn + 1);
    for (size_t i = 0; i < cells.size(); ++i)
        cells[i].SetColumnNumber(static_cast<uint32_t>(i));
    return cells;
}

const VGridDataValue* VGridData::FindInTable(uint32_t row, uint32_t column) const {
    return row < fTable.size() && column < fTable[row].size() ? &fTable[row][column] : nullptr;
}

bool VGridData::SetMaximumRowNumber(int32_t row) {
    if (fUseArray)
        fTable.resize(std::max(row, -1) + 1, MakeCells());
    return fUseArray;
}

bool VGridData::SetMaximumColumnNumber(int32_t column) {
    if (!fUseArray)
        return false;
    fMaximumColumn = std::max(column, -1);
    if (fMaximumColumn < 0)
        fTable.clear();
    const Cells made = MakeCells();
    for (Cells& cells : fTable) {
        const size_t kept = std::min(cells.size(), made.size());
        cells.resize(kept);
        cells.insert(cells.end(), made.begin() + static_cast<long>(kept), made.end());
    }
    return true;
}

bool VGridData::SetUseArray(bool use) {
    if (use == fUseArray)
        return true;
    DeleteAllRows();
    fUseArray = use;
    return true;
}

// --- Cells ---

VGridDataValue VGridData::GetValue(uint32_t row, uint32_t column) const {
    if (fUseArray) {
        const VGridDataValue* cell = FindInTable(row, column);
        return cell ? *cell : VGridDataValue();
    }
    const VGridDataRow* found = GetRow(row);
    return found ? found->GetValue(column) : VGridDataValue();
}

bool VGridData::SetValue(uint32_t row, uint32_t column, const VGridDataValue& value) {
    if (!fUseArray) {
        VGridDataRow* found = GetRow(row);
        (found ? found : MakeRow(row))->SetValue(column, value);
        const auto number = static_cast<int32_t>(column);
        fMinimumColumn = fMinimumColumn < 0 ? number : std::min(fMinimumColumn, number);
        fMaximumColumn = std::max(fMaximumColumn, number);
        return true;
    }
    if (fMaximumColumn < 0 || column > static_cast<uint32_t>(fMaximumColumn))
        return false;
    if (row >= fTable.size())
        AddRow(row);
    fTable[std::min<size_t>(row, fTable.size() - 1)][column] = value;
    return true;
}

VString VGridData::GetText(uint32_t row, uint32_t column) const {
    return GetValue(row, column).GetText();
}

bool VGridData::SetText(uint32_t row, uint32_t column, const VString& text) {
    VGridDataValue value = GetValue(row, column);
    value.SetText(text);
    return SetValue(row, column, value);
}

void* VGridData::GetUserData(uint32_t row, uint32_t column) const {
    return GetValue(row, column).GetUserData();
}

bool VGridData::SetUserData(uint32_t row, uint32_t column, void* data) {
    VGridDataValue value = GetValue(row, column);
    value.SetUserData(data);
    return SetValue(row, column, value);
}

bool VGridData::GetReadOnly(uint32_t row, uint32_t column) const {
    return GetValue(row, column).GetReadOnly();
}

bool VGridData::SetReadOnly(uint32_t row, uint32_t column, bool readOnly) {
    VGridDataValue value = GetValue(row, column);
    value.SetReadOnly(readOnly);
    return SetValue(row, column, value);
}

// --- Adding and deleting rows ---

// In the table there are no gaps: a row far behind the others becomes the next one.
bool VGridData::AddRow(uint32_t row) {
    if (fUseArray) {
        const size_t place = std::min<size_t>(row, fTable.size());
        fTable.insert(fTable.begin() + static_cast<long>(place), MakeCells());
        return true;
    }
    for (VGridDataRow* each = fLastRow; each && each->GetRowNumber() >= row;
         each = each->GetPreviousRow())
        each->SetRowNumber(each->GetRowNumber() + 1);
    MakeRow(row);
    return true;
}

bool VGridData::DeleteRow(uint32_t row) {
    if (fUseArray) {
        if (row >= fTable.size())
            return false;
        fTable.erase(fTable.begin() + row);
        return true;
    }
    VGridDataRow* deleted = GetRow(row);
    for (VGridDataRow* each = fLastRow; each && each->GetRowNumber() > row;
         each = each->GetPreviousRow())
        each->SetRowNumber(each->GetRowNumber() - 1);
    if (!deleted)
        return false;
    if (deleted == fFirstRow)
        fFirstRow = deleted->GetNextRow();
    if (deleted == fLastRow)
        fLastRow = deleted->GetPreviousRow();
    fRecentRow = deleted->GetPreviousRow();
    deleted->Delete();
    delete deleted;
    return true;
}

bool VGridData::DeleteAllRows() {
    fTable.clear();
    while (fFirstRow) {
        VGridDataRow* next = fFirstRow->GetNextRow();
        delete fFirstRow;
        fFirstRow = next;
    }
    fLastRow = fRecentRow = nullptr;
    return true;
}
