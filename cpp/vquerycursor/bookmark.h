// A row as the clients of cursors name it.
#pragma once

#include <cstdint>

#include "databind.h"

// It has 1 or 8 bytes: the first tells the kind, the last four the value.
struct Bookmark {
    enum Kind : BYTE {
        None,  // these bytes are no bookmark
        Current = DBBOOKMARK_CURRENT,
        BeforeFirst = DBBOOKMARK_BEFOREFIRST,
        AfterLast = DBBOOKMARK_AFTERLAST,
        Column = 0xFD,    // a row of a ColumnsCursor, by its number
        OfQuery = 0xFE,   // what VQuery::GetBookmark tells
        RowNumber = 0xFF  // where the query has no bookmarks
    };

    Kind kind = None;
    uint32_t value = 0;

    static constexpr ULONG kLongest = 8;
    static Bookmark From(const void* bytes, ULONG size);
    // The short ones may be numbers of any size here, as some clients write them.
    static Bookmark FromNumber(const void* bytes, ULONG size);
    // Answers how many bytes it has written.
    ULONG CopyTo(void* bytes) const;
};
