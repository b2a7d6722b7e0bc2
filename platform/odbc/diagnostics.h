#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "sqlext.h"

struct sqlite3;

namespace platform::odbc {

// What failing operations return: false, or SQL_ERROR.
struct Failure {
    operator bool() const { return false; }
    operator RETCODE() const { return SQL_ERROR; }
};

// What SQLError tells about the last call on a handle.
class Diagnostics {
public:
    struct Record {
        const char* state;
        std::string message;  // ANSI text
        SDWORD nativeError;
    };

    void Clear() {
        if (!fRecords.empty())
            fRecords.clear();
    }
    // Whether there is a record whose state begins like that.
    bool Has(std::string_view state) const;
    void Add(const char* state, const std::string& message, int nativeError = 0);

    // For `return diagnostics.Fail(...);`. The second form reports the database's last error.
    Failure Fail(const char* state, const std::string& message);
    Failure Fail(sqlite3* database);

    // The oldest record, which is taken out; SQL_NO_DATA_FOUND when there is none.
    RETCODE Take(UCHAR* state, SDWORD* nativeError, UCHAR* message, SWORD size, SWORD* length);

private:
    std::vector<Record> fRecords;
};

// The reason for a file's last error, in the person's language where people get to see it.
std::string TellError(sqlite3* database);

// Copies an answer into a program's buffer, cut to its size, and stores its full length. Buffer and
// length may be null. A text that was cut is reported and answers SQL_SUCCESS_WITH_INFO.
RETCODE Answer(const std::string& text, void* buffer, SWORD size, SWORD* length,
               Diagnostics& diagnostics);

}  // namespace platform::odbc
