// How the rows of a query are edited.

#include "sqlext.h"
#include "vapplication/librarytext.h"
#include "vodbc/columninfo.h"
#include "vodbc/query.h"

bool VODBCQuery::GetReadOnly() const {
    Operation operation(this);
    if (fConcurrencyLevel == VQueryConcurrencyLevel::ReadOnly || !PrepareForFetch(false))
        return true;
    for (const VDataColumn& column : fColumns)
        if (!column.GetReadOnly())
            return false;
    return true;
}

VDSEditMode VODBCQuery::GetEditMode() const {
    return fEdit->mode;
}

bool VODBCQuery::SetAutoEdit(bool autoEdit) {
    fAutoEdit = autoEdit;
    return true;
}

bool VODBCQuery::SetAutoRefresh(bool autoRefresh) {
    Operation operation(this);
    if (autoRefresh && !fAutoRefresh)
        Refresh();
    fAutoRefresh = autoRefresh;
    return true;
}

bool VODBCQuery::GetRowChanged() const {
    Operation operation(this);
    return fEdit->isChanged;
}

bool VODBCQuery::SetRowChanged(bool changed) {
    Operation operation(this);
    // A person types into a row that a list still shows, but others have deleted. What can't be
    // stored is to stay until they have been told.
    const bool isGone = fRows->IsOnRow() && !fRows->isRowDeleted && fPutAside.empty() &&
                        fRows->GetStatus() == SQL_ROW_DELETED;
    if (changed && !fEdit->IsOn() && fAutoEdit && !Edit() && isGone && !GetReadOnly()) {
        fEdit->mode = VDSEditMode::Editing;
        fEdit->isOutdated = true;
        NotifyTargets(0, VDataAction::None, VDataReason::EditModeChanged, false);
    }
    fEdit->isChanged = changed && fEdit->IsOn();
    fEdit->isTargetChanged = changed;
    return true;
}

bool VODBCQuery::GetRowTargetChanged() const {
    Operation operation(this);
    return fEdit->isTargetChanged;
}

bool VODBCQuery::SetRowTargetChanged(bool changed) {
    Operation operation(this);
    fEdit->isTargetChanged = changed;
    return true;
}

// --- New values ---

bool VODBCQuery::SetValue(short column, const VDataValue& value) {
    Operation operation(this);
    if (!IsOpen())
        return false;
    if (!fEdit->IsOn() && fAutoEdit && !fTakesSearch)
        Edit();
    const bool isEditing = fEdit->IsOn() || fTakesSearch;
    VODBCQueryColumnInfo* info = column > 0 ? FindColumn(column) : nullptr;
    // Otherwise it may be what a search looks for, in any column.
    const bool isTaken =
        info &&
        (fTakesSearch || (info->GetUpdatable() && (isEditing || GetAlwaysReadWriteTargets())));
    if (!isTaken)
        return info && isEditing && !info->GetUpdatable() &&
               fErrors.Fail(GetLibraryText(kColumnReadOnlyText));
    // A control shows nothing for null, and gives that back.
    const bool isNull = !value.GetLength() && fEdit->mode == VDSEditMode::Editing &&
                        !fTakesSearch && GetFacade().IsTakingValue() &&
                        FindStoredValue(*info).GetType() == VDataType::Null;
    fEdit->newValues[column] = isNull ? VDataValue() : value;
    SetRowChanged(true);
    return isEditing;
}

bool VODBCQuery::MarkColumnForUpdate(short column, bool mark) {
    Operation operation(this);
    if (!IsOpen())
        return false;
    if (!fEdit->IsOn() && fAutoEdit)
        Edit();
    VODBCQueryColumnInfo* info = column > 0 ? FindColumn(column) : nullptr;
    if (!fEdit->IsOn() || !info || !info->GetBound() || info->isBoundToRead ||
        !info->GetUpdatable())
        return false;
    if (mark)
        fEdit->newValues[column].reset();
    else
        fEdit->newValues.erase(column);
    return SetRowChanged(true);
}

// --- Editing ---

// A forgotten concurrency level wouldn't be noticed otherwise; false.
bool VODBCQuery::RefuseChange(bool tellsHandlers) {
    const VString reason = GetLibraryText(kRowsReadOnlyText);
    return tellsHandlers ? Refuse(reason) : fErrors.Fail(reason);
}

bool VODBCQuery::Edit() {
    Operation operation(this);
    if (fEdit->IsOn())
        return fEdit->mode == VDSEditMode::Editing;
    if (!fRows->HasValues() || !fPutAside.empty())
        return false;
    if (GetReadOnly())
        return RefuseChange(false);  // somebody may just type what to search for
    fEdit->mode = VDSEditMode::Editing;
    NotifyTargets(0, VDataAction::None, VDataReason::EditModeChanged, false);
    return true;
}

bool VODBCQuery::Add(bool copyCurrent, bool append, bool fillBuffers) {
    Operation operation(this);
    const bool isEditing = fEdit->IsOn();
    Announcement change(*this, VValidateDataEventData::kInsert);
    // What only the controls of others knew of is written first.
    return change && (isEditing || SaveEdit()) &&
           change.SetDone(DoAdd(operation, copyCurrent, append, fillBuffers));
}

bool VODBCQuery::DoAdd(Operation& operation, bool copyCurrent, bool append, bool fillBuffers) {
    if (fEdit->IsOn())
        return fEdit->IsOfNewRow();
    if (!PrepareForFetch(true) || !fPutAside.empty())
        return false;
    if (GetReadOnly())
        return RefuseChange();
    FindFirstRow();
    RowEdit edit{VDSEditMode::Adding};
    for (size_t i = 1; i < fColumnInfo.size(); ++i) {
        VODBCQueryColumnInfo& column = *fColumnInfo[i];
        VDataValue value;
        if (copyCurrent && !column.IsNumbering())
            edit.newValues[column.GetIndex()] = value = FindValue(column);
        if (fillBuffers && column.GetBound())
            column.SetBoundValue(fRowsetSize, value);
    }
    *fEdit = std::move(edit);
    operation.Unlock();
    NotifyTargets(append ? 0 : fCurrentRow, VDataAction::Adding, VDataReason::RowAvailable, false);
    return true;
}

bool VODBCQuery::CancelUpdate(bool notify) {
    if (!fEdit->IsOn())
        return false;
    Operation operation(this);
    fWrittenRow = 0;
    const bool wasChanged = fEdit->mode == VDSEditMode::Editing && GetRowChanged();
    LeaveRow();
    if (wasChanged && fAutoRefresh && ShowAgain(true))
        return true;
    if (wasChanged)
        RefreshRowset();
    operation.Unlock();
    if (notify)
        NotifyTargets(fCurrentRow, VDataAction::Canceled, VDataReason::RowAvailable, false);
    if (notify && !fRows->HasValues())  // there may have been no row, or others have deleted it
        NotifyTargets(fCurrentRow, VDataAction::Moved, VDataReason::NoRow, false);
    else if (!notify)
        NotifyTargets(0, VDataAction::None, VDataReason::EditModeChanged, false);
    if (notify)
        TellCursors(0);  // what was typed into the controls of others goes as well
    return true;
}

bool VODBCQuery::Update(bool events, bool notify) {
    Operation operation(this);
    Announcement change(*this, fEdit->GetKind());
    if (change && !fEdit->IsOn())
        return IsOpen() && !fRows->HasValues() && Refuse(GetLibraryText(kNoRowText));
    VValidateDataEventData data;
    data.Kind = fEdit->GetKind();
    return change && change.SetDone(Save(data, events, notify) == Outcome::Written);
}

// For whatever leaves the row without being a move. False when what was changed is to stay.
bool VODBCQuery::SaveEdit() {
    if (!fEdit->isChanged && !fRows->IsOnRow())
        return true;
    VValidateDataEventData data;  // what belongs to the row may have to be written
    data.Kind = fEdit->isChanged ? fEdit->GetKind() : static_cast<int>(VDSMoveType::First);
    return Save(data, fPutAside.empty(), true) != Outcome::Refused;
}

// Writes the row if it was changed, or is to be written anyway. First the controls are asked for
// what was typed, so that the handler sees what is to be written. What it corrects is written
// instead.
VODBCQuery::Outcome VODBCQuery::Save(VValidateDataEventData& data, bool events, bool notify) {
    if (fEdit->isChanged && !RequestValues(false)) {
        NoteFailure(SQL_ERROR, 0);
        return Outcome::Refused;
    }
    const bool isUpdate = data.Kind == data.kUpdate || data.Kind == data.kInsert;
    const bool isToWrite = data.Perform = fEdit->isChanged || data.Kind == data.kInsert;
    if (VValidateDataEventData answer = data; events && CallEvent(ValidateDataEvent, &answer))
        data = answer;
    if (data.Cancel)
        return Outcome::Refused;
    if (isToWrite && !data.Perform)
        CancelUpdate(notify);
    if (!fEdit->IsOn() || !(fEdit->isChanged || isUpdate))
        return Outcome::GivenUp;
    return WriteRow(data.Handled, notify) ? Outcome::Written : Outcome::Refused;
}

// What isn't written stays, to be corrected or cancelled.
bool VODBCQuery::WriteRow(bool isHandled, bool notify) {
    Operation operation(this);
    if (fEdit->isOutdated)
        return Refuse(GetLibraryText(fRows->HasValues() ? kRowChangedText : kRowGoneText));
    const int kind = fEdit->GetKind();
    const bool isNew = fEdit->IsOfNewRow();
    int32_t top, bottom;
    const bool hasLists = notify && GetFacade().GetTargetRowExtents(top, bottom);
    const int32_t rowsBefore = isNew && hasLists ? GetRowCount(true) : -1;
    const bool byHandler = ChooseUpdatePolicy(fUpdatePolicy) == VQueryUpdatePolicy::Application;
    if (!(byHandler ? isHandled : WriteChanges()))
        return false;
    CountFromStart();
    fWrittenRow = isNew ? 0 : fCurrentRow;
    LeaveRow();
    const bool isRead = RefreshRowset() && !isNew;
    operation.Unlock();

    if (hasLists && isNew)
        ShowNewRow(rowsBefore);
    else if (hasLists)
        NotifyTargets(fCurrentRow, VDataAction::Updated, VDataReason::RowAvailable, true);
    NotifyTargets(0, VDataAction::None, VDataReason::EditModeChanged, false);
    if (!(fAutoRefresh && ShowAgain(!isRead)) && notify)
        NotifyTargets(fCurrentRow, VDataAction::Moved, VDataReason::None, false);
    TellCursors(kind);
    return true;
}

// Lists take the new row's values from the query, which goes there for that long. It is the last
// one, unless the result doesn't have it.
void VODBCQuery::ShowNewRow(int32_t rowsBefore) {
    const int32_t row = GetRowCount(true);
    BeginReading();
    const bool isThere = row > rowsBefore && GoToRow(row, false);
    if (isThere)
        NotifyTargets(row, VDataAction::Inserted, VDataReason::RowAvailable, true);
    EndReading();
    if (!isThere)
        NotifyTargets(fCurrentRow, VDataAction::Canceled, VDataReason::RowAvailable, true);
    else if (row == fListedRows + 1 && !HasWindows())
        fListedRows = row;
    else if (!fAutoRefresh)
        LoadColumnTargets();  // others have added rows before it
}
