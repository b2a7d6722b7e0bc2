#include "odbc/keyedtable.h"

namespace platform::odbc {

bool KeyedTable::Read(uint32_t position, uint32_t least, uint32_t most, Rows& rows,
                      Diagnostics& diagnostics) {
    rows.Clear();
    uint32_t known;
    if (!Count(position, known, diagnostics))
        return false;
    if (position > known)
        return true;
    return ReadAgain(position, least, most, rows, diagnostics) &&
           (rows.GetCount() >= least || ReadOn(least, most, rows, diagnostics));
}

}  // namespace platform::odbc
