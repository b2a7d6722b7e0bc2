// How a query tells its targets.

#include "vapplication/librarytext.h"
#include "vdatatarget.h"
#include "vodbc/query.h"

VDataReason VODBCQuery::GetRowReason() const {
    return fRows->HasValues() || fEdit->IsOn() ? VDataReason::RowAvailable : VDataReason::NoRow;
}

void VODBCQuery::NotifyTargets(int32_t row, VDataAction action, VDataReason reason,
                               bool multiRowOnly) {
    if (reason == VDataReason::None)
        reason = GetRowReason();
    if (!GetTargetsEnabled())
        fAreListsOld |= multiRowOnly || action == VDataAction::Canceled;
    // The controls go on showing the row to which the query will return.
    if (!fPutAside.empty() && !multiRowOnly && action == VDataAction::Moved)
        return;
    GetFacade().DataAvailable(row, action, reason, multiRowOnly);
}

bool VODBCQuery::RequestValues(bool touchedOnly) {
    if (GetTargetsEnabled()) {
        GetFacade().DataRequest(VDataAction::None, VDataReason::None, touchedOnly);
        fEdit->refusedColumn = GetFacade().GetRefusedColumn();
    }
    return fEdit->refusedColumn < 0 ||
           fErrors.Fail(GetLibraryText(kNoValueText, GetColumn(fEdit->refusedColumn).GetName()));
}

// --- The cursors of others ---

void VODBCQuery::Announcement::Begin() {
    const bool isTold = fQuery.IsOpen() && fQuery.fPutAside.empty() && fQuery.GetTargetsEnabled();
    fIsRefused = isTold && !fProxy->BeginChange(*fChange);
    if (!isTold || fIsRefused)
        fProxy = nullptr;
}

void VODBCQuery::Announcement::End() {
    // A query that has ended meanwhile has no proxy any more.
    if (fProxy == fQuery.GetICursorProxy())
        fProxy->EndChange(*fChange, fIsDone);
}

void VODBCQuery::TellCursors(int kind, uint32_t deleted) const {
    if (VICursorProxyBase* proxy = GetICursorProxy())
        proxy->RowsChanged(kind, deleted);
}

// --- What targets are told at once ---

bool VODBCQuery::ClearTargets() {
    Operation operation(this);
    NotifyTargets(fCurrentRow, VDataAction::Cleared, VDataReason::NoRow, false);
    return true;
}

bool VODBCQuery::RefreshTargets(bool requery) {
    Operation operation(this);
    if (requery)
        return Refresh();
    if (fEdit->isChanged && !RequestValues(false))
        return false;
    NotifyTargets(fCurrentRow, VDataAction::Moved, VDataReason::None, false);
    return true;
}

bool VODBCQuery::SetTargetsEnabled(bool enabled) {
    Operation operation(this);
    if (enabled == GetTargetsEnabled())
        return true;
    // Nobody can ask them for what was typed until they are enabled again.
    if (!enabled)
        Announcement(*this, static_cast<int>(VDSMoveType::Absolute), fCurrentRow).SetDone();
    if (!enabled && fEdit->isChanged)
        RequestValues(false);
    if (!enabled)
        NotifyTargets(fCurrentRow, VDataAction::Disabling, VDataReason::TargetsDisabled, false);
    VDataSource::SetTargetsEnabled(enabled);
    if (enabled)
        NotifyTargets(fCurrentRow, VDataAction::Enabling, VDataReason::TargetsEnabled, false);
    if (enabled && IsOpen() && fAreListsOld)
        LoadColumnTargets();
    // The program may have moved meanwhile. What was taken from them is shown as it was typed.
    if (enabled && fEdit->refusedColumn < 0)
        NotifyTargets(fCurrentRow, VDataAction::Moved, VDataReason::None, false);
    if (enabled)
        TellCursors(0);
    return true;
}

bool VODBCQuery::SetAlwaysReadWriteTargets(bool always) {
    Operation operation(this);
    if (always == GetAlwaysReadWriteTargets())
        return true;
    if (!always)
        NotifyTargets(fCurrentRow, VDataAction::Locking, VDataReason::TargetsFollowSource, false);
    VDataSource::SetAlwaysReadWriteTargets(always);
    if (always)
        NotifyTargets(fCurrentRow, VDataAction::Unlocking, VDataReason::TargetsWritable, false);
    return true;
}

// A target that is attached to an open query is told what the others were told before.
bool VODBCQuery::LateBindTarget(VQuery* facade, VDataTarget* target) {
    Operation operation(this);
    facade->ClearBindList();
    VDataOpenEventData opened;
    opened.Source = facade;
    opened.Target = target;
    target->DataOpen(&opened);
    if (!IsOpen() || !facade->FindTarget(target))
        return false;
    if (!(fState & BindsColumns))
        AutoBind();
    if (fState & LoadsTargets)
        return true;
    int32_t top, bottom;
    if (facade->GetTargetRowExtents(top, bottom, target)) {
        LoadColumnTargets(target);
        if (!IsOpen() || !facade->FindTarget(target))
            return true;
    }
    VDataAvailableEventData available;
    available.Source = facade;
    available.Target = target;
    available.Row = fCurrentRow;
    available.Action = fEdit->IsOfNewRow() ? VDataAction::Adding : VDataAction::Moved;
    available.Reason = GetRowReason();
    return target->DataAvailable(&available);
}
