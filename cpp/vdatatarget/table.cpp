#include <algorithm>
#include <utility>

#include "vdatatarget/attachment.h"

bool VDataTargetTable::SetTopRow(int32_t row) {
    fTopRow = row;
    return true;
}

bool VDataTargetTable::SetBottomRow(int32_t row) {
    fBottomRow = row;
    return true;
}

bool VDataTargetTable::SetDataTrackRow(bool trackRow) {
    fTrackRow = trackRow;
    return true;
}

bool VDataTargetTable::SetDataKeptRows(int32_t rows) {
    if (rows / 3 >= fGuardRows)
        fKeptRows = rows;
    return true;
}

bool VDataTargetTable::SetDataGuardRows(int32_t rows) {
    if (rows < 0 || rows > fKeptRows / 3)
        return false;
    fGuardRows = rows;
    return true;
}

void VDataTargetTable::ForgetColumns() {
    fColumns.SetCount(0);
}

bool VDataTargetTable::ParseColumns() const {
    if (fColumns.GetCount() > 0)
        return true;
    if (!ColumnsToIndexesEx(GetDataSource(), GetDataColumns(), fColumns))
        return false;
    int count = fColumns.GetCount();
    std::fill_n(fTypings.Lock(count), count, 0);
    return true;
}

bool VDataTargetTable::BindToSource() {
    ForgetColumns();
    if (!ParseColumns())
        return false;
    for (short column : fColumns)
        GetDataSource()->BindTarget(this, column, VDataType::CHAR);
    fTopRow = 1;
    fBottomRow = fKeptRows;
    return true;
}

short VDataTargetTable::GetColumnCount() const {
    return ParseColumns() ? fColumns.GetCount() : 0;
}

const VDataColumn& VDataTargetTable::GetColumn(short position) const {
    return HasColumn(position) ? GetDataSource()->GetColumn(std::as_const(fColumns)[position])
                               : VDataColumn::GetNullColumn();
}

bool VDataTargetTable::GetColumnChanged(short position) const {
    return HasColumn(position) && std::as_const(fTypings)[position];
}

bool VDataTargetTable::SetColumnChanged(short position, bool changed) {
    if (!HasColumn(position))
        return false;
    fTypings[position] = changed ? CountTyping() : 0;
    return true;
}

VDataValue VDataTargetTable::GetSourceValue(short position) const {
    return HasColumn(position) ? GetDataSource()->GetValue(std::as_const(fColumns)[position])
                               : VDataValue();
}

bool VDataTargetTable::SetSourceValue(short position, const VDataValue& value) {
    if (!HasColumn(position))
        return false;
    Attachment attachment(*this);
    const bool isSet = StoreValue(fColumns[position], value, fTypings[position]);
    if (isSet && attachment)
        SetColumnChanged(position, false);
    return isSet;
}

bool VDataTargetTable::HasColumn(short position) const {
    return GetDataSource() && position >= 0 && position < GetColumnCount();
}

bool VDataTargetTable::DataAvailable(VDataAvailableEventData* data) {
    if (!data)
        return false;
    // What was changed in a row that was cancelled or left is nothing to write to the next one.
    if (data->Reason == VDataReason::RowAvailable || data->Reason == VDataReason::NoRow)
        for (short i = 0; i < fColumns.GetCount(); ++i)
            fTypings[i] = 0;
    if (data->Reason == VDataReason::LoadBegins) {
        fTopRow = fKeptRows ? std::max(fTopRow - fDeleted, 1) : 1;
        // A rollback may have taken the last rows away.
        const int32_t rows = fTopRow > 1 ? GetDataSource()->GetRowCount(true) : -1;
        if (rows >= 0)
            fTopRow = std::clamp(rows - fKeptRows + 1, 1, fTopRow);
        fBottomRow = fTopRow + fKeptRows - 1;
        fInserted = fDeleted = 0;
    } else if (data->Reason == VDataReason::RowAvailable) {
        switch (data->Action) {
        case VDataAction::Moved:
            // A row that is being added holds the others where they are.
            if (fTrackRow && GetDataSource() &&
                GetDataSource()->GetEditMode() != VDSEditMode::Adding) {
                Attachment attachment(*this);
                FetchGuardRows(data->Row, false);
                if (!attachment)
                    return false;
            }
            break;
        case VDataAction::Deleted: ++fDeleted; break;
        case VDataAction::Inserted: ++fInserted; break;
        case VDataAction::Loaded:
            if (fKeptRows > 0 && (data->Row < fTopRow || data->Row > fBottomRow)) {
                data->result = 0;
                return false;
            }
            break;
        default: break;
        }
    }
    return VDataTarget::DataAvailable(data);
}

VDataTargetTable::Batch VDataTargetTable::ChooseBatch(int32_t row) const {
    Batch batch;
    if ((row < 0 && fTopRow > 0) || (row > 0 && fTopRow < 0)) {
        // Rows counted from the other end of the result.
        batch = {row - fKeptRows + 1, fKeptRows + fGuardRows, false, true};
        if (row > 0 && batch.first < 1)
            batch = {1, fKeptRows, false, true};
    } else if (row < fTopRow && !fAtTop) {
        batch = {row - fGuardRows, fKeptRows, true};
        if (fTopRow > 0)
            batch.first = std::max(batch.first, 1);
        batch.count = std::min(batch.count, fTopRow - batch.first);
    } else if (row > fBottomRow && !fAtEnd) {
        int32_t end = row + fGuardRows + 1;
        batch.first = std::max(row - fKeptRows + 1, fBottomRow + 1);
        batch.count = end - batch.first;
    } else if (row < fTopRow + fGuardRows && fTopRow != 1 && !fAtTop) {
        batch = {fTopRow - fGuardRows, fGuardRows, true};
        if (fTopRow > 0 && batch.first < 1)
            batch = {1, fTopRow - 1, true};
    } else if (row > fBottomRow - fGuardRows && !fAtEnd) {
        batch = {fBottomRow + 1, fGuardRows};
    }
    return batch;
}

int32_t VDataTargetTable::FetchGuardRows(int32_t row, bool useCurrentRow) {
    VDataSource* source = GetDataSource();
    if (!source || fKeptRows == 0 || fInserted || fDeleted)
        return 0;
    const int32_t rowCount = source->GetRowCount(false);
    fAtEnd = fBottomRow == -1 || fBottomRow == rowCount;
    if (fBottomRow - fTopRow < fKeptRows - 1)
        return 0;
    const Batch batch = ChooseBatch(row);
    if (batch.count <= 0)
        return 0;

    const bool isBeforeTop = batch.first < fTopRow;
    const bool isPastBottom = batch.first > fBottomRow;
    Attachment attachment(*this);
    int32_t fetched = 0;
    fFetchedRows = VRange(batch.first, batch.first + batch.count - 1);
    source->BeginReading();
    SendGuardRowEvent(source, 0, 0, VDataSeries::Begin, batch.isBackward);
    // Rows that others have deleted keep their numbers, and are passed over. From the last one that
    // leads back to a row that is there already.
    bool isRow = attachment && source->Move(batch.first, false, VDSMoveType::Absolute, false) &&
                 attachment && (batch.first < 0 || source->GetCurrentRow() >= batch.first);
    const int32_t first = batch.first < 0 && isRow ? source->GetCurrentRow() : batch.first;
    const int32_t last = first + batch.count - 1;
    while (isRow && source->GetCurrentRow() <= last) {
        SendGuardRowEvent(source, source->GetCurrentRow(), fetched, VDataSeries::Item,
                          batch.isBackward);
        ++fetched;
        if (!attachment || source->GetCurrentRow() == last)
            break;
        isRow = source->MoveNext(false, false) && attachment;
    }
    if (attachment)
        SendGuardRowEvent(source, 0, 0, VDataSeries::End, batch.isBackward);

    if (attachment.HasSource())
        source->EndReading();
    if (attachment.HasSource() && !useCurrentRow && source->GetCurrentRow() != row &&
        source->GetEditMode() == VDSEditMode::None)
        source->Move(row, false, VDSMoveType::Absolute, false);
    if (!attachment)
        return fetched;
    fAtTop = fTopRow == 1 || (fetched == 0 && isBeforeTop && !batch.isRebuild);
    fAtEnd = fBottomRow == -1 || fBottomRow == rowCount || (!isRow && isPastBottom);
    return fetched;
}

bool VDataTargetTable::SendGuardRowEvent(VDataSource* source, int32_t row, int32_t index,
                                         VDataSeries kind, bool backward) const {
    VDataGuardRowEventData data;
    data.Source = source;
    data.Target = const_cast<VDataTargetTable*>(this);
    data.Row = row;
    data.Index = index;
    data.Kind = kind;
    data.Backward = backward;
    return FireEvent(DataGuardRowEvent, &data);
}
