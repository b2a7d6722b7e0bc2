// How a source keeps and tells its targets.
#include <algorithm>
#include <new>
#include <utility>

#include "vdatasource.h"
#include "vdatatarget.h"

namespace {

template <class Data>
Data MakeRecord(VDataSource* source, const VDataSource::VTargetEntry& entry) {
    Data data;
    data.Source = source;
    data.Target = entry.target;
    return data;
}

// Calls a function for each target; whether all calls were true. A target may end the source.
template <class Function>
bool TellTargets(VDataSource::VTargetList& targets, Function tell) {
    bool isDone = true;
    VDataSource::VTargetList::Walk walk(targets);
    for (auto* entry = targets.First(); entry; entry = walk.After(entry))
        isDone &= tell(*entry);
    return isDone;
}

bool ShowsManyRows(const VDataSource::VTargetEntry& entry) {
    return (entry.type == VDataTargetType::Column || entry.type == VDataTargetType::Table) &&
           entry.target->GetDataVisible();
}

}  // namespace

VDataSource::VTargetEntry* VDataSource::FindTarget(const VDataTarget* target) const {
    VTargetEntry* entry = target ? fTargets.First() : nullptr;
    while (entry && entry->target != target)
        entry = VTargetList::After(entry);
    return entry;
}

bool VDataSource::AddTarget(VDataTarget* target) {
    if (!target)
        return false;
    if (FindTarget(target))
        return true;
    auto* entry = new (std::nothrow) VTargetEntry{{}, target, target->GetType()};
    if (entry)
        fTargets.Insert(nullptr, entry);
    return entry;
}

bool VDataSource::RemoveTarget(VDataTarget* target) {
    VTargetEntry* entry = FindTarget(target);
    if (!entry)
        return false;
    entry->target = nullptr;
    fTargets.Remove(entry);
    RemoveBindings(target);
    return true;
}

bool VDataSource::RemoveAllTargets() {
    while (VTargetEntry* entry = fTargets.First()) {
        VDataTarget* target = entry->target;
        target->SetDataSource(nullptr);
        RemoveTarget(target);  // unless it has done so, as it should
    }
    return true;
}

bool VDataSource::BindTarget(VDataTarget* target, short column, int valueType) {
    VTargetEntry* entry = FindTarget(target);
    if (!entry)
        return false;
    if (column < 0)
        return true;
    auto* added = new (std::nothrow) VBindEntry{{}, column, target, valueType};
    if (!added)
        return false;
    if (entry->firstColumn < 0 || entry->firstColumn > column)
        entry->firstColumn = column;
    vllist_node* next = fBindings.head;
    while (next && static_cast<VBindEntry*>(next)->column != column)
        next = next->next;
    VLListInsert(&fBindings, next, added);
    return true;
}

void VDataSource::RemoveBindings(const VDataTarget* target) {
    for (vllist_node* node = fBindings.head; node;) {
        auto* binding = static_cast<VBindEntry*>(node);
        node = node->next;
        if (target && binding->target != target)
            continue;
        VLListDelete(&fBindings, binding);
        delete binding;
    }
}

bool VDataSource::GetTargetRowExtents(int32_t& top, int32_t& bottom,
                                      const VDataTarget* only) const {
    bool isFound = false;
    for (VTargetEntry* entry = fTargets.First(); entry; entry = VTargetList::After(entry)) {
        if ((only && entry->target != only) || !ShowsManyRows(*entry))
            continue;
        if (entry->type == VDataTargetType::Column) {
            top = 1;
            bottom = 0;
            return true;
        }
        auto* table = static_cast<const VDataTargetTable*>(entry->target);
        int32_t last = table->GetBottomRow();
        top = isFound ? std::min(top, table->GetTopRow()) : table->GetTopRow();
        bottom = !isFound ? last : bottom == 0 || last == 0 ? 0 : std::max(bottom, last);
        isFound = true;
    }
    return isFound;
}

bool VDataSource::DataAvailable(int32_t row, VDataAction action, VDataReason reason,
                                bool multiRowOnly) {
    if (!GetTargetsEnabled())
        return false;
    if (reason == VDataReason::None)
        reason = VDataReason::RowAvailable;
    const bool isRow =
        !multiRowOnly && (reason == VDataReason::RowAvailable || reason == VDataReason::NoRow);
    fShowings += isRow;
    return TellTargets(fTargets, [=, this, showing = fShowings](VTargetEntry& entry) {
        if (multiRowOnly && !ShowsManyRows(entry))
            return true;
        // A handler has moved the source meanwhile, and all targets know of that already.
        const bool isPast = isRow && showing != fShowings;
        if (isPast && action != VDataAction::Canceled)
            return true;
        if (reason == VDataReason::EditModeChanged && entry.type != VDataTargetType::Navigator)
            return true;
        auto data = MakeRecord<VDataAvailableEventData>(this, entry);
        data.Row = isPast ? GetCurrentRow() : row;
        data.Action = action;
        data.Reason = reason;
        return entry.target->DataAvailable(&data);
    });
}

bool VDataSource::DataClose(bool sameColumns) {
    if (!GetTargetsEnabled())
        return false;
    Guard self(*this);
    ++fShowings;
    bool isDone = TellTargets(fTargets, [=, this, opening = ++fOpenings](VTargetEntry& entry) {
        if (opening != fOpenings)
            return true;
        auto data = MakeRecord<VDataCloseEventData>(this, entry);
        data.Flag = sameColumns;
        return entry.target->DataClose(&data);
    });
    if (self)
        ClearBindList();
    return isDone;
}

bool VDataSource::DataOpen(bool sameColumns) {
    if (!GetTargetsEnabled())
        return false;
    ClearBindList();
    ++fShowings;
    return TellTargets(fTargets, [=, this, opening = ++fOpenings](VTargetEntry& entry) {
        if (opening != fOpenings)
            return true;
        entry.firstColumn = -1;
        auto data = MakeRecord<VDataOpenEventData>(this, entry);
        data.Flag = sameColumns;
        return entry.target->DataOpen(&data);
    });
}

bool VDataSource::DataRequest(VDataAction action, VDataReason reason, bool touchedOnly) {
    if (!GetTargetsEnabled())
        return false;
    fRefusedColumn = -1;
    return TellTargets(fTargets, [&](VTargetEntry& entry) {
        const VDataTarget* target = entry.target;
        return !(touchedOnly ? target->GetDataTouched() : target->GetDataChanged()) ||
               Request(entry, action, reason);
    });
}

bool VDataSource::Request(const VTargetEntry& entry, VDataAction action, VDataReason reason) {
    auto data = MakeRecord<VDataRequestEventData>(this, entry);
    data.Row = GetCurrentRow();
    data.Action = action;
    data.Reason = reason;
    data.result = 1;
    const short column = std::max<short>(entry.firstColumn, 0);
    Guard self(*this);
    const bool wasRequesting = std::exchange(fIsRequesting, true);
    const bool isHandled = entry.target->DataRequest(&data);
    if (!self)
        return isHandled;
    fIsRequesting = wasRequesting;
    if (data.result == 0)
        fRefusedColumn = column;
    return isHandled;
}

bool VDataSource::TakeValue(short column, const VDataValue& value, long typing) {
    long& taken = fTaken[column];
    if (fIsRequesting && typing && typing < taken)
        return true;  // somebody typed into another target since
    taken = typing;
    Guard self(*this);
    fIsTaking = true;
    const bool isSet = SetValue(column, value);
    if (self)
        fIsTaking = false;
    return isSet;
}

void VDataSource::NoteValue(short column) {
    if (!IsTakingValue())
        fTaken[column] = VDataTarget::CountTyping();
}

bool VDataSource::SetTargetsEnabled(bool enabled) {
    fTargetsEnabled = enabled;
    return true;
}

bool VDataSource::ClearTargets() {
    return DataAvailable(GetCurrentRow(), VDataAction::Cleared, VDataReason::NoRow, false);
}

bool VDataSource::RefreshTargets(bool requery) {
    return requery ? Refresh()
                   : DataAvailable(GetCurrentRow(), VDataAction::Moved, VDataReason::RowAvailable,
                                   false);
}
