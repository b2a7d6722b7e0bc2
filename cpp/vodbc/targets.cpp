// How a query tells its targets.

#include "vdatatarget.h"
#include "vodbcquery.h"

void VODBCQuery::NotifyTargets(int32_t row, VDataAction action, VDataReason reason,
                               bool multiRowOnly) {
    if (reason == VDataReason::None)
        reason = IsOnRow() ? VDataReason::RowAvailable : VDataReason::NoRow;
    GetFacade().DataAvailable(row, action, reason, multiRowOnly);
}

void VODBCQuery::RequestValues(bool touchedOnly) {
    GetFacade().DataRequest(VDataAction::None, VDataReason::None, touchedOnly);
}

bool VODBCQuery::ClearTargets() {
    Operation operation(this);
    NotifyTargets(fCurrentRow, VDataAction::Cleared, VDataReason::NoRow, false);
    return true;
}

bool VODBCQuery::RefreshTargets(bool requery) {
    Operation operation(this);
    if (requery)
        return Refresh();
    NotifyTargets(fCurrentRow, VDataAction::Moved, VDataReason::None, false);
    return true;
}

bool VODBCQuery::SetTargetsEnabled(bool enabled) {
    Operation operation(this);
    if (enabled == GetTargetsEnabled())
        return true;
    if (!enabled)
        NotifyTargets(fCurrentRow, VDataAction::Disabling, VDataReason::TargetsDisabled, false);
    VDataSource::SetTargetsEnabled(enabled);
    if (enabled)
        NotifyTargets(fCurrentRow, VDataAction::Enabling, VDataReason::TargetsEnabled, false);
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

// Who comes late sees what the others saw.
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
    if (target->GetType() == VDataTargetType::Column ||
        target->GetType() == VDataTargetType::Table) {
        LoadColumnTargets();
        return true;
    }
    VDataAvailableEventData available;
    available.Source = facade;
    available.Target = target;
    available.Row = fCurrentRow;
    available.Action = VDataAction::Moved;
    available.Reason = IsOnRow() ? VDataReason::RowAvailable : VDataReason::NoRow;
    return target->DataAvailable(&available);
}
