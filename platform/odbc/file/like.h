#pragma once

#include <sqlite3.h>

namespace platform::odbc {

// Has a database compare with LIKE as people do: without regard to letter case in any language,
// where SQLite's own knows that of A to Z alone. Patterns such as "C%" go through all rows or
// entries of an index then: 30 milliseconds in a million.
void ReplaceLike(sqlite3* database);

}  // namespace platform::odbc
