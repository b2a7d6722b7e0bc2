#pragma once

#include <string>
#include <vector>

#include "odbc/diagnostics.h"
#include "odbc/rows.h"

namespace platform::odbc {

// Values on their way from the program into the database. Some of them it may send in pieces.
class Inputs {
public:
    explicit Inputs(size_t count = 0) : fValues(count) { fValues.AddMissing(); }

    // Takes the next value from a buffer. The token is how the program calls the buffer, should the
    // length say that the value is sent later.
    bool Add(SWORD type, SWORD sqlType, const void* buffer, SDWORD length, void* token,
             Diagnostics& diagnostics);

    void Add(const Value& value) { fValues.Set(0, fCount++, value); }

    bool IsAwaiting() const { return !fAwaited.empty(); }
    // Ends the value that is being sent. SQL_NEED_DATA with the next one's token; SQL_SUCCESS when
    // all are there.
    RETCODE Next(void** token, Diagnostics& diagnostics);
    RETCODE Put(const void* piece, SDWORD length, Diagnostics& diagnostics);

    // One row.
    const Rows& GetValues() const { return fValues; }

private:
    struct Awaited {
        size_t index;
        SWORD type;
        SWORD sqlType;
        void* token;
        std::string bytes;
        bool isNull = false;
    };

    Rows fValues;
    size_t fCount = 0;
    std::vector<Awaited> fAwaited;  // the first one is being sent
    bool fIsSending = false;
};

}  // namespace platform::odbc
