#pragma once

#include <string>
#include <string_view>

#include "odbc/column.h"
#include "odbc/diagnostics.h"

namespace platform::odbc {

// A value that is read in pieces: how far the program has come with it.
class Pieces {
public:
    // Whether what is under way is this one.
    bool IsOf(UWORD column, SWORD type) const { return fColumn == column && fType == type; }
    // The value must last as long as it is read.
    void Begin(UWORD column, SWORD type, const Value& value, const Column& description);
    void End() { fColumn = kNone; }

    // Stores what is left, or as much of it as the buffer holds; SQL_NO_DATA_FOUND after the last
    // piece. A buffer without any room uses nothing up.
    RETCODE Next(void* buffer, SDWORD size, SDWORD* length, Diagnostics& diagnostics);

private:
    static constexpr int kNone = -1;

    int fColumn = kNone;
    SWORD fType = 0;
    Value fValue;
    const Column* fDescription = nullptr;
    std::string fConverted;
    std::string_view fRest;  // of text and binary data
    bool fIsRead = false;
};

}  // namespace platform::odbc
