#pragma once

#include "sqlext.h"

namespace platform::odbc {

// A connection keeps those with which its new statements begin.
struct StatementOptions {
    UDWORD queryTimeout = 0;
    UDWORD maxRows = 0;
    UDWORD noScan = 0;
    UDWORD maxLength = 0;
    UDWORD bindType = 0;
    UDWORD cursorType = SQL_CURSOR_FORWARD_ONLY;
    UDWORD concurrency = SQL_CONCUR_READ_ONLY;
    UDWORD keysetSize = 0;
    UDWORD rowsetSize = 1;
    UDWORD retrieveData = 1;
    UDWORD useBookmarks = 0;
};

struct ConnectionOptions {
    UDWORD accessMode = 0;  // 1: read only
    UDWORD autoCommit = 1;
    UDWORD loginTimeout = 0;
    UDWORD quietMode = 0;  // the window for dialogs, of which there are none
};

}  // namespace platform::odbc
