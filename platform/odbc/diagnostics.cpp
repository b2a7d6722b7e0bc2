#include "odbc/diagnostics.h"

#include <algorithm>
#include <cstring>
#include <sqlite3.h>
#include <string_view>

#include "kernel/resources.h"
#include "kernel/text.h"
#include "odbc/calls.h"
#include "res/texts.h"

namespace platform::odbc {
namespace {

struct Meaning {
    int error;
    std::string_view words;  // what the message holds, where that tells more than the code
    const char* state;
    UINT text = 0;  // the message in the person's language, for what is behind the words
};

constexpr Meaning kMeanings[] = {
    {SQLITE_ERROR, "no such table", "S0002"},
    {SQLITE_ERROR, "no such column", "S0022"},
    {SQLITE_ERROR, "no column named", "S0022"},
    {SQLITE_ERROR, "already exists", "S0001"},
    {SQLITE_ERROR, "", "37000"},
    {SQLITE_CONSTRAINT, "UNIQUE constraint failed: ", "23000", kValueExistsText},
    {SQLITE_CONSTRAINT, "NOT NULL constraint failed: ", "23000", kValueMissingText},
    {SQLITE_CONSTRAINT, "CHECK constraint failed: ", "23000", kValueRefusedText},
    {SQLITE_CONSTRAINT, "FOREIGN KEY constraint failed", "23000", kRelatedRowText},
    {SQLITE_CONSTRAINT, "", "23000"},
    {SQLITE_BUSY, "database is locked", "S1T00", kDatabaseLockedText},
    {SQLITE_BUSY, "", "S1T00"},
    {SQLITE_LOCKED, "", "S1T00"},
    {SQLITE_INTERRUPT, "", "S1008", kStatementCancelledText},
    {SQLITE_READONLY, "", "42000", kDatabaseReadOnlyText},
    {SQLITE_AUTH, "", "42000"},
    {SQLITE_MISMATCH, "", "22005"},
    {SQLITE_TOOBIG, "", "22001"},
    {SQLITE_NOMEM, "", "S1001"},
    {SQLITE_FULL, "", "S1000", kDatabaseFullText},
    {SQLITE_CORRUPT, "", "S1000", kDatabaseDamagedText},
    {SQLITE_NOTADB, "", "S1000", kNoDatabaseText},
    {SQLITE_CANTOPEN, "", "S1000", kNotOpenedText},
};

// Of the last error.
const Meaning& FindMeaning(sqlite3* database) {
    static constexpr Meaning kUnknown{0, "", "S1000"};
    const int error = sqlite3_errcode(database) & 0xFF;
    const std::string_view message = sqlite3_errmsg(database);
    for (const Meaning& meaning : kMeanings)
        if (meaning.error == error && message.find(meaning.words) != message.npos)
            return meaning;
    return kUnknown;
}

}  // namespace

bool Diagnostics::Has(std::string_view state) const {
    return std::any_of(fRecords.begin(), fRecords.end(), [&](const Record& record) {
        return std::string_view(record.state).starts_with(state);
    });
}

void Diagnostics::Add(const char* state, const std::string& message, int nativeError) {
    fRecords.push_back({state, "[Vantrel][ODBC] " + message, nativeError});
}

Failure Diagnostics::Fail(const char* state, const std::string& message) {
    Add(state, message);
    return {};
}

Failure Diagnostics::Fail(sqlite3* database) {
    Add(FindMeaning(database).state, TellError(database), sqlite3_extended_errcode(database));
    return {};
}

std::string TellError(sqlite3* database) {
    const std::string message = AnsiFromUtf8(sqlite3_errmsg(database));
    const Meaning& meaning = FindMeaning(database);
    return meaning.text ? SystemText(meaning.text, {message.substr(meaning.words.size())})
                        : message;
}

RETCODE Diagnostics::Take(UCHAR* state, SDWORD* nativeError, UCHAR* message, SWORD size,
                          SWORD* length) {
    Record record{"00000", "", 0};
    bool found = !fRecords.empty();
    if (found) {
        record = std::move(fRecords.front());
        fRecords.erase(fRecords.begin());
    }
    if (state)
        std::memcpy(state, record.state, 6);
    if (nativeError)
        *nativeError = record.nativeError;
    Diagnostics unused;  // what reports a cut text must leave the other records alone
    RETCODE result = Answer(record.message, message, size, length, unused);
    return found ? result : SQL_NO_DATA_FOUND;
}

RETCODE Answer(const std::string& text, void* buffer, SWORD size, SWORD* length,
               Diagnostics& diagnostics) {
    if (length)
        *length = static_cast<SWORD>(std::min<size_t>(text.size(), INT16_MAX));
    if (!buffer)
        return SQL_SUCCESS;
    if (CopyWhatFits(text, static_cast<char*>(buffer), std::max<SWORD>(size, 0)) == text.size())
        return SQL_SUCCESS;
    diagnostics.Add("01004", "The text was cut.");
    return SQL_SUCCESS_WITH_INFO;
}

std::string TextOf(const UCHAR* text, SDWORD length) {
    if (!text)
        return {};
    auto* chars = reinterpret_cast<const char*>(text);
    return length < 0 ? std::string(chars) : std::string(chars, length);
}

}  // namespace platform::odbc
