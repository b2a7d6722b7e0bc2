#pragma once

#include "vdatasource.h"

// A row of a source, for whoever keeps it in mind. Its number changes when other rows come or go,
// as in a rollback; its bookmark doesn't.
struct SourceRow {
    int32_t number = 0;     // 0 for none, and for one that is being added
    uint32_t bookmark = 0;  // 0 where the source has none

    bool operator==(const SourceRow& other) const {
        return bookmark && other.bookmark ? bookmark == other.bookmark : number == other.number;
    }

    // Takes the source there. False where others have deleted the row; its number alone would lead
    // on to the next one.
    bool Reach(VDataSource& source, bool notify = true, bool events = true) const {
        return bookmark ? source.MoveBookmark(bookmark, notify, events)
                        : source.Move(number, notify, VDSMoveType::Absolute, events);
    }
};
