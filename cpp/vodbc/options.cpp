// The options of a query's statement. They can be set before there is one, which then gets them.

#include <algorithm>
#include <string>

#include "sqlext.h"
#include "vodbc/columninfo.h"
#include "vodbc/query.h"

// What the driver has, if it is always to be asked; otherwise what was set.
template <class Value>
Value VODBCQuery::ReadOption(UWORD option, Value kept) const {
    Operation operation(this);
    UDWORD value = 0;
    const bool isRead = fAlwaysFetchOptions && fStatement &&
                        Call(fDriver->SQLGetStmtOption, fStatement, option, &value);
    return isRead ? static_cast<Value>(value) : kept;
}

// Keeps what the driver makes of a value; SQL_SUCCESS when it takes it as it is.
template <class Value>
short VODBCQuery::WriteOption(UWORD option, Value value, Value& kept) {
    Operation operation(this);
    short result = SQL_SUCCESS;
    if (fStatement) {
        const auto& set = fDriver->SQLSetStmtOption;
        result = set(fStatement, option, static_cast<uintptr_t>(value));
        Check(result, set.GetNumber());
    }
    if (result == SQL_SUCCESS) {
        kept = value;
        return result;
    }
    GetErrorList();  // the next call would take it away
    UDWORD taken = 0;
    if (fDriver->SQLGetStmtOption(fStatement, option, &taken) == SQL_SUCCESS)
        kept = static_cast<Value>(taken);
    return result;
}

#define VODBC_OPTION(Value, Name, option)                                                          \
    Value VODBCQuery::Get##Name() const {                                                          \
        return ReadOption(option, f##Name);                                                        \
    }

VODBC_OPTION(uint32_t, QueryTimeout, SQL_QUERY_TIMEOUT)
VODBC_OPTION(uint32_t, MaxRows, SQL_MAX_ROWS)
VODBC_OPTION(uint32_t, MaxLength, SQL_MAX_LENGTH)
VODBC_OPTION(VQueryConcurrencyLevel, ConcurrencyLevel, SQL_CONCURRENCY)
VODBC_OPTION(int32_t, KeysetSize, SQL_KEYSET_SIZE)
VODBC_OPTION(int32_t, RowsetSize, SQL_ROWSET_SIZE)
VODBC_OPTION(bool, RetrieveData, SQL_RETRIEVE_DATA)

// The query's own statement always has them, and they count as off until the program wants them.
bool VODBCQuery::GetUseBookmarks() const {
    return fOwnsStatement ? fUseBookmarks : ReadOption(SQL_USE_BOOKMARKS, fUseBookmarks);
}

bool VODBCQuery::SetQueryTimeout(uint32_t seconds) {
    return VODBCDriver::Succeeds(WriteOption(SQL_QUERY_TIMEOUT, seconds, fQueryTimeout));
}

bool VODBCQuery::SetMaxRows(uint32_t rows) {
    return VODBCDriver::Succeeds(WriteOption(SQL_MAX_ROWS, rows, fMaxRows));
}

bool VODBCQuery::SetMaxLength(uint32_t length) {
    const short result = WriteOption(SQL_MAX_LENGTH, std::min(length, kLongestPiece), fMaxLength);
    return VODBCDriver::Succeeds(result) && length <= kLongestPiece;
}

bool VODBCQuery::SetConcurrencyLevel(VQueryConcurrencyLevel level) {
    return !IsOpen() &&
           VODBCDriver::Succeeds(WriteOption(SQL_CONCURRENCY, level, fConcurrencyLevel));
}

bool VODBCQuery::SetKeysetSize(int32_t size) {
    return (size == 0 || size >= fRowsetSize) && ReleaseMemory() &&
           VODBCDriver::Succeeds(WriteOption(SQL_KEYSET_SIZE, size, fKeysetSize));
}

// Drivers know the rows of a rowset by numbers of 16 bits.
bool VODBCQuery::SetRowsetSize(int32_t size) {
    return size >= 1 && size <= UINT16_MAX && ReleaseMemory() &&
           VODBCDriver::Succeeds(WriteOption(SQL_ROWSET_SIZE, size, fRowsetSize));
}

bool VODBCQuery::SetRetrieveData(bool retrieve) {
    Operation operation(this);
    // The memory has no values until the next fetch.
    for (VODBCQueryColumnInfo* column : fColumnInfo)
        column->fetchesBefore = fFetches;
    return VODBCDriver::Succeeds(WriteOption(SQL_RETRIEVE_DATA, retrieve, fRetrieveData));
}

bool VODBCQuery::SetUseBookmarks(bool use) {
    if (!fODBCTransaction || !fODBCTransaction->GetSupportsBookmarks())
        return false;
    if (!fOwnsStatement)
        return VODBCDriver::Succeeds(WriteOption(SQL_USE_BOOKMARKS, use, fUseBookmarks));
    fUseBookmarks = use;
    return true;
}

// --- The type of the cursor ---

// An open result may have another one than was asked for.
VQueryCursorType VODBCQuery::GetCursorType() const {
    return IsOpen() ? fOpenCursorType = ReadOption(SQL_CURSOR_TYPE, fOpenCursorType)
                    : ReadOption(SQL_CURSOR_TYPE, fCursorType);
}

bool VODBCQuery::SetCursorType(VQueryCursorType type) {
    Operation operation(this);
    if (fODBCTransaction && fODBCTransaction->GetConnected()) {
        constexpr uint32_t kKeyset = 0x02, kDynamic = 0x04, kMixed = 0x08, kStatic = 0x10;
        const uint32_t types = fODBCTransaction->GetSupportedCursorTypes();
        if (type == VQueryCursorType::Dynamic && !(types & kDynamic))
            type = VQueryCursorType::Keyset;
        if (type == VQueryCursorType::Keyset && !(types & (fKeysetSize > 0 ? kMixed : kKeyset)))
            type = VQueryCursorType::Static;
        if (type == VQueryCursorType::Static && !(types & kStatic))
            type = VQueryCursorType::ForwardOnly;
    }
    return WriteOption(SQL_CURSOR_TYPE, type, fCursorType) == SQL_SUCCESS;
}

// --- How rows are written ---

VQueryUpdatePolicy VODBCQuery::ChooseUpdatePolicy(VQueryUpdatePolicy wanted) const {
    constexpr uint32_t kByCursor = 2, kByStatement = 4;
    const uint32_t types = fODBCTransaction ? fODBCTransaction->GetSupportedUpdateTypes() : 0;
    if (wanted == VQueryUpdatePolicy::Application ||
        (wanted == VQueryUpdatePolicy::Statement && types & kByStatement))
        return wanted;
    return types & kByCursor      ? VQueryUpdatePolicy::Cursor
           : types & kByStatement ? VQueryUpdatePolicy::Statement
                                  : VQueryUpdatePolicy::Application;
}

bool VODBCQuery::SetUpdatePolicy(VQueryUpdatePolicy policy) {
    Operation operation(this);
    const bool isChosenNow = policy != VQueryUpdatePolicy::Automatic && fODBCTransaction &&
                             fODBCTransaction->GetConnected();
    fUpdatePolicy = isChosenNow ? ChooseUpdatePolicy(policy) : policy;
    return fUpdatePolicy == policy;
}

bool VODBCQuery::SetDriverPacksRows(bool packs) {
    fDriverPacksRows = packs;
    return true;
}

bool VODBCQuery::SetTraceToLog(bool trace) {
    fTraceToLog = trace;
    return true;
}

// --- The cursor's name ---

VString VODBCQuery::ReadCursorName() const {
    std::string name;
    SWORD length = 100;
    do
        name.resize(length + 1);
    while (Call(fDriver->SQLGetCursorName, fStatement,
                reinterpret_cast<unsigned char*>(name.data()), static_cast<SWORD>(name.size()),
                &length) &&
           static_cast<size_t>(length) >= name.size());
    return name.c_str();
}

VString VODBCQuery::GetCursorName() const {
    Operation operation(this);
    return fAlwaysFetchOptions && fStatement ? ReadCursorName() : fCursorName;
}

bool VODBCQuery::SetCursorName(const VString& name) {
    Operation operation(this);
    fCursorName = name;
    return fStatement && Call(fDriver->SQLSetCursorName, fStatement, VODBCDriver::TextOf(name),
                              static_cast<SWORD>(SQL_NTS));
}

// --- Options by number ---

// The library's own have greater ones.
static constexpr unsigned long kDriverOptions = 0x10000;

long VODBCQuery::GetNumericOption(unsigned long id, bool* ok) const {
    Operation operation(this);
    bool isKnown = false;
    long value = VBaseQuery::GetNumericOption(id, &isKnown);
    if (!isKnown && fStatement && id < kDriverOptions) {
        SDWORD number = 0;
        isKnown = Call(fDriver->SQLGetStmtOption, fStatement, static_cast<UWORD>(id), &number);
        value = number;
    }
    if (ok)
        *ok = isKnown;
    return value;
}

bool VODBCQuery::SetNumericOption(unsigned long id, long value) {
    Operation operation(this);
    bool isKnown;
    VBaseQuery::GetNumericOption(id, &isKnown);
    if (isKnown)
        return VBaseQuery::SetNumericOption(id, value);
    return fStatement && id < kDriverOptions &&
           Call(fDriver->SQLSetStmtOption, fStatement, static_cast<UWORD>(id),
                static_cast<uintptr_t>(value));
}

bool VODBCQuery::CopySettingsToDriver(bool onlyChanged) {
    Operation operation(this);
    if (!fStatement)
        return false;
    VBaseQuery::CopySettingsToDriver(onlyChanged);
    if (!onlyChanged || fMaxLength)
        SetMaxLength(fMaxLength);
    if (!onlyChanged || fConcurrencyLevel != VQueryConcurrencyLevel::ReadOnly)
        SetConcurrencyLevel(fConcurrencyLevel);
    if (!onlyChanged || fUseBookmarks)
        SetUseBookmarks(fUseBookmarks);
    if (!onlyChanged || fUpdatePolicy != VQueryUpdatePolicy::Automatic)
        SetUpdatePolicy(fUpdatePolicy);
    return true;
}
