#pragma once

#include "vdatatarget.h"

// Tells whether a target is still attached to its source after calls that may have ended either.
class Attachment {
public:
    explicit Attachment(const VDataTarget& target)
        : fWalk(target.GetDataSource()->GetTargetListHeader()),
          fEntry(target.GetDataSource()->FindTarget(&target)) {}

    bool HasSource() const { return fWalk.IsAlive(); }
    explicit operator bool() const { return HasSource() && fEntry && !fEntry->removed; }

private:
    VDataSource::VTargetList::Walk fWalk;  // keeps the entry
    const VDataSource::VTargetEntry* fEntry;
};
