// How the rows of a query are edited.

#include "sqlext.h"
#include "vodbc/columninfo.h"
#include "vodbcquery.h"

bool VODBCQuery::GetReadOnly() const {
    Operation operation(this);
    if (fConcurrencyLevel == VQueryConcurrencyLevel::ReadOnly || !PrepareForFetch(false))
        return true;
    for (const VDataColumn& column : fColumns)
        if (!column.GetReadOnly())
            return false;
    return true;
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
    return VDataSource::GetRowChanged();
}

bool VODBCQuery::SetRowChanged(bool changed) {
    Operation operation(this);
    return VDataSource::SetRowChanged(changed);
}

bool VODBCQuery::GetRowTargetChanged() const {
    Operation operation(this);
    return VDataSource::GetRowTargetChanged();
}

bool VODBCQuery::SetRowTargetChanged(bool changed) {
    Operation operation(this);
    return VDataSource::SetRowTargetChanged(changed);
}

// --- New values ---

bool VODBCQuery::SetValue(short column, const VDataValue& value) {
    Operation operation(this);
    if (!IsOpen())
        return false;
    if (fEditMode == VDSEditMode::None && fAutoEdit && !fTakesSearch)
        Edit();
    const bool isEditing = fEditMode != VDSEditMode::None || fTakesSearch;
    VODBCQueryColumnInfo* info = column > 0 ? FindColumn(column) : nullptr;
    // Otherwise it may be what a search looks for, in any column.
    const bool isTaken =
        info &&
        (fTakesSearch || (info->GetUpdatable() && (isEditing || GetAlwaysReadWriteTargets())));
    if (!isTaken)
        return false;
    info->newValue = value;
    info->isChanged = true;
    SetRowChanged(true);
    return isEditing;
}

bool VODBCQuery::MarkColumnForUpdate(short column, bool mark) {
    Operation operation(this);
    if (!IsOpen())
        return false;
    if (fEditMode == VDSEditMode::None && fAutoEdit)
        Edit();
    VODBCQueryColumnInfo* info = column > 0 ? FindColumn(column) : nullptr;
    if (fEditMode == VDSEditMode::None || !info || !info->GetBound() || info->isBoundToRead ||
        !info->GetUpdatable())
        return false;
    info->isMarked = mark;
    return SetRowChanged(true);
}

// --- Editing ---

// Nothing else would tell who has forgotten the concurrency level; false.
bool VODBCQuery::RefuseChange() {
    return fErrors.Fail("The rows can only be read.");
}

bool VODBCQuery::Edit() {
    Operation operation(this);
    if (fEditMode != VDSEditMode::None)
        return fEditMode == VDSEditMode::Editing;
    if (!HasValues())
        return false;
    if (GetReadOnly())
        return RefuseChange();
    fEditMode = VDSEditMode::Editing;
    NotifyTargets(0, VDataAction::None, VDataReason::EditModeChanged, false);
    return true;
}

bool VODBCQuery::Add(bool copyCurrent, bool append, bool fillBuffers) {
    Operation operation(this);
    if (fEditMode != VDSEditMode::None)
        return fEditMode == VDSEditMode::Adding;
    if (!PrepareForFetch(true))
        return false;
    if (GetReadOnly())
        return RefuseChange();
    if (fState & LoadsTargets)
        MoveNext(true, true);
    for (size_t i = 1; i < fColumnInfo.size(); ++i) {
        VODBCQueryColumnInfo& column = *fColumnInfo[i];
        column.newValue =
            copyCurrent ? GetValue(static_cast<short>(i), VDataType::Default) : VDataValue();
        column.isChanged = true;
        if (fillBuffers && column.GetBound())
            column.SetBoundValue(fRowsetSize, column.newValue);
    }
    fEditMode = VDSEditMode::Adding;
    operation.Unlock();
    NotifyTargets(append ? 0 : fCurrentRow, VDataAction::Adding, VDataReason::RowAvailable, false);
    return true;
}

bool VODBCQuery::CancelUpdate(bool notify) {
    if (fEditMode == VDSEditMode::None)
        return false;
    Operation operation(this);
    const bool wasChanged = fEditMode == VDSEditMode::Editing && GetRowChanged();
    EndEdit();
    if (wasChanged && fAutoRefresh && Refresh())
        return true;
    if (wasChanged)
        RefreshRowset();
    operation.Unlock();
    if (notify)
        NotifyTargets(fCurrentRow, VDataAction::Canceled, VDataReason::RowAvailable, false);
    else
        NotifyTargets(0, VDataAction::None, VDataReason::EditModeChanged, false);
    return true;
}

void VODBCQuery::EndEdit() {
    fEditMode = VDSEditMode::None;
    LeaveRow();
}

bool VODBCQuery::Update(bool events, bool notify) {
    Operation operation(this);
    if (fEditMode == VDSEditMode::None)
        return false;
    const bool isNew = fEditMode == VDSEditMode::Adding;
    const bool isChanged = GetRowChanged();
    if (isChanged)
        RequestValues(false);
    VValidateDataEventData data;
    data.Kind = isNew ? data.kInsert : data.kUpdate;
    data.Perform = isChanged;
    const bool isTaken = events && CallEvent(ValidateDataEvent, &data);
    if (fEditMode == VDSEditMode::None)
        return false;  // a handler has ended it

    const bool isHandled = ChooseUpdatePolicy(fUpdatePolicy) == VQueryUpdatePolicy::Application;
    const bool isVetoed = isTaken && (data.Cancel || (isChanged && !data.Perform));
    if (isHandled ? !data.Handled : isVetoed) {
        CancelUpdate(false);
        return false;
    }
    if (!isHandled) {
        Changes changes = CollectChanges();
        if (!isNew && changes.empty())
            return CancelUpdate(false);
        if (!DoUpdate(changes))
            return false;
    }
    EndEdit();
    RefreshRowset();
    operation.Unlock();

    if (notify)
        NotifyTargets(fCurrentRow, isNew ? VDataAction::Inserted : VDataAction::Updated,
                      VDataReason::RowAvailable, true);
    NotifyTargets(0, VDataAction::None, VDataReason::EditModeChanged, false);
    if (!(fAutoRefresh && Refresh()) && notify)
        NotifyTargets(fCurrentRow, VDataAction::Moved, VDataReason::None, false);
    return true;
}
