#pragma once

#include "vdatatarget.h"

// Tells whether a target is still attached to its source after calls that may have ended either.
class Attachment {
public:
    explicit Attachment(const VDataTarget& target)
        : fSource(*target.GetDataSource()), fWalk(target.GetDataSource()->GetTargetListHeader()),
          fEntry(target.GetDataSource()->FindTarget(&target)) {}

    bool HasSource() const { return bool(fSource); }
    explicit operator bool() const { return fSource && fEntry && !fEntry->removed; }

private:
    VEventGenerator::Guard fSource;
    VDataSource::VTargetList::Walk fWalk;  // keeps the entry
    const VDataSource::VTargetEntry* fEntry;
};
