// What a connection's driver knows of itself and its database, and the options of the connection.

#include <algorithm>
#include <iterator>

#include "sqlext.h"
#include "vodbctransaction.h"

// --- Options ---

namespace {

struct Option {
    VTOptionID id;
    const char* name;
    bool isString = false;
};

constexpr Option kOptions[] = {
    {VTOptionID::AccessMode, "AccessMode"},
    {VTOptionID::AutoCommit, "AutoCommit"},
    {VTOptionID::CurrentQualifier, "CurrentQualifier", true},
    {VTOptionID::IsolationLevel, "IsolationLevel"},
    {VTOptionID::LoginTimeout, "LoginTimeout"},
    {VTOptionID::ODBCCursors, "ODBCCursors"},
    {VTOptionID::PacketSize, "PacketSize"},
    {VTOptionID::QuietMode, "QuietMode"},
    {VTOptionID::Trace, "Trace"},
    {VTOptionID::TraceFile, "TraceFile", true},
    {VTOptionID::TranslateDLL, "TranslateDLL", true},
    {VTOptionID::TranslateOption, "TranslateOption"},
};

// The driver would write a text over the number, and read a number as an address.
bool IsODBCOption(VTOptionID id, bool isString) {
    return std::ranges::any_of(kOptions, [=](const Option& option) {
        return option.id == id && option.isString == isString;
    });
}

}  // namespace

long VODBCTransaction::GetNumericOption(VTOptionID id) const {
    UDWORD value = 0;
    const bool isRead = fDriver && IsODBCOption(id, false) &&
                        Call(fDriver->SQLGetConnectOption, fConnection, UWORD(id), &value);
    return isRead ? long{value} : -1;
}

bool VODBCTransaction::SetNumericOption(VTOptionID id, long value) {
    return fDriver && IsODBCOption(id, false) &&
           Call(fDriver->SQLSetConnectOption, fConnection, UWORD(id), value);
}

VString VODBCTransaction::GetStringOption(VTOptionID id) const {
    char text[512] = "";
    const bool isRead = fDriver && IsODBCOption(id, true) &&
                        Call(fDriver->SQLGetConnectOption, fConnection, UWORD(id), text);
    return isRead ? text : "";
}

bool VODBCTransaction::SetStringOption(VTOptionID id, const VString& value) {
    return fDriver && IsODBCOption(id, true) &&
           Call(fDriver->SQLSetConnectOption, fConnection, UWORD(id),
                reinterpret_cast<uintptr_t>(value.GetAnsiText()));
}

long VODBCTransaction::GetMaxOptionIndex() const {
    return std::size(kOptions) - 1;
}

bool VODBCTransaction::GetOptionInfo(VTOptionID& id, VString& name, bool* isString,
                                     long index) const {
    for (long i = 0; i <= GetMaxOptionIndex(); ++i) {
        const Option& option = kOptions[i];
        if (index == -1 ? VString::Compare(name, option.name, false) != 0 : index != i)
            continue;
        id = option.id;
        name = option.name;
        if (isString)
            *isString = option.isString;
        return true;
    }
    return false;
}

bool VODBCTransaction::GetAutoCommit() const {
    return GetNumericOption(VTOptionID::AutoCommit) == 1;
}

bool VODBCTransaction::SetAutoCommit(bool autoCommit) {
    return SetNumericOption(VTOptionID::AutoCommit, autoCommit);
}

VTAccessMode VODBCTransaction::GetAccessMode() const {
    return VTAccessMode(GetNumericOption(VTOptionID::AccessMode));
}

bool VODBCTransaction::SetAccessMode(VTAccessMode mode) {
    return SetNumericOption(VTOptionID::AccessMode, long(mode));
}

VTIsolationLevel VODBCTransaction::GetIsolationLevel() const {
    return fIsConnected ? VTIsolationLevel(GetNumericOption(VTOptionID::IsolationLevel))
                        : VTIsolationLevel::Unknown;
}

bool VODBCTransaction::SetIsolationLevel(VTIsolationLevel level) {
    return fIsConnected && Commit() && SetNumericOption(VTOptionID::IsolationLevel, long(level));
}

VTCursorDriver VODBCTransaction::GetCursorDriver() const {
    if (fConnection)
        fCursorDriver = VTCursorDriver(GetNumericOption(VTOptionID::ODBCCursors));
    return fCursorDriver;
}

bool VODBCTransaction::SetCursorDriver(VTCursorDriver driver) {
    return fConnection && SetNumericOption(VTOptionID::ODBCCursors, long(driver));
}

// --- Information ---

template <class Value>
Value VODBCTransaction::Ask(std::optional<Value>& answer, UWORD type, Value unknown) const {
    if (answer || !fConnection)
        return answer.value_or(unknown);
    Value value;
    if (fDriver->SQLGetInfo(fConnection, type, &value, sizeof value, nullptr) == SQL_SUCCESS)
        answer = value;
    return answer.value_or(unknown);
}

static constexpr UDWORD kNoAnswer = 0x80000000;

uint32_t VODBCTransaction::GetBookmarkPersistence() const {
    return Ask(fInformation.bookmarkPersistence, SQL_BOOKMARK_PERSISTENCE, kNoAnswer);
}

uint32_t VODBCTransaction::GetFetchDirection() const {
    return Ask(fInformation.fetchDirection, SQL_FETCH_DIRECTION, kNoAnswer);
}

uint32_t VODBCTransaction::GetStaticSensitivity() const {
    return Ask(fInformation.staticSensitivity, SQL_STATIC_SENSITIVITY, kNoAnswer);
}

uint32_t VODBCTransaction::GetSupportedCursorTypes() const {
    return Ask(fInformation.cursorTypes, SQL_SCROLL_OPTIONS, UDWORD{0});
}

uint32_t VODBCTransaction::GetSupportedUpdateTypes() const {
    constexpr UDWORD kPositionUpdate = 4, kStatementUpdate = 2;
    if (!fConnection)
        return 0;
    const UDWORD operations = Ask(fInformation.positionOperations, SQL_POS_OPERATIONS, UDWORD{0});
    const UDWORD statements =
        Ask(fInformation.positionedStatements, SQL_POSITIONED_STATEMENTS, UDWORD{0});
    return 8 | (operations & kPositionUpdate ? 2 : 0) | (statements & kStatementUpdate ? 4 : 0);
}

short VODBCTransaction::GetCursorCommitBehavior() const {
    return Ask(fInformation.commitBehavior, SQL_CURSOR_COMMIT_BEHAVIOR, SWORD{-1});
}

short VODBCTransaction::GetCursorRollbackBehavior() const {
    return Ask(fInformation.rollbackBehavior, SQL_CURSOR_ROLLBACK_BEHAVIOR, SWORD{-1});
}

VTFileUsage VODBCTransaction::GetFileUsage() const {
    return VTFileUsage(Ask(fInformation.fileUsage, SQL_FILE_USAGE, SWORD{0}));
}

VTQualifierLocation VODBCTransaction::GetQualifierLocation() const {
    return VTQualifierLocation(
        Ask(fInformation.qualifierLocation, SQL_QUALIFIER_LOCATION, SWORD{1}));
}

VString VODBCTransaction::GetQualifierSeparator() const {
    std::optional<VString>& answer = fInformation.qualifierSeparator;
    if (!answer && fConnection) {
        char text[100] = "";
        fDriver->SQLGetInfo(fConnection, SQL_QUALIFIER_NAME_SEPARATOR, text, sizeof text, nullptr);
        answer = text;
    }
    return answer.value_or("");
}

// --- Lists ---

bool VODBCTransaction::List(VQuery& query, VTListType type, const VTListSource* source,
                            const VTListSource* second, unsigned long flags) {
    if (!source || !fDriver)
        return false;
    query.Close(true, false);
    auto* statement = reinterpret_cast<void*>(query.GetHandle());
    if (!statement)
        return false;

    // Null stands for any name.
    auto text = [](const VString& name) {
        return name.GetEmpty() ? nullptr : VODBCDriver::TextOf(name);
    };
    bool isListed = false;
    auto list = [&](const auto& function, auto... arguments) {
        const short result =
            function(statement, text(source->Qualifier), SQL_NTS, text(source->Owner), SQL_NTS,
                     text(source->Name), SQL_NTS, arguments...);
        query.FetchErrors(result, function.GetNumber());
        isListed = VODBCDriver::Succeeds(result);
    };
    const VODBCDriver& driver = *fDriver;
    const auto* column = text(source->Column);
    switch (type) {
    case VTListType::ColumnPrivileges: list(driver.SQLColumnPrivileges, column, SQL_NTS); break;
    case VTListType::Columns: list(driver.SQLColumns, column, SQL_NTS); break;
    case VTListType::ForeignKeys:
        if (second)
            list(driver.SQLForeignKeys, text(second->Qualifier), SQL_NTS, text(second->Owner),
                 SQL_NTS, text(second->Name), SQL_NTS);
        break;
    case VTListType::Indexes:
        list(driver.SQLStatistics, flags & 1 ? SQL_INDEX_UNIQUE : SQL_INDEX_ALL,
             flags & 2 ? SQL_ENSURE : SQL_QUICK);
        break;
    case VTListType::PrimaryKeys: list(driver.SQLPrimaryKeys); break;
    case VTListType::ProcedureColumns: list(driver.SQLProcedureColumns, column, SQL_NTS); break;
    case VTListType::Procedures: list(driver.SQLProcedures); break;
    case VTListType::TablePrivileges: list(driver.SQLTablePrivileges); break;
    case VTListType::Tables: list(driver.SQLTables, text(source->TableType), SQL_NTS); break;
    }
    const bool hasOtherCursor = query.GetErrorList()[0].GetSQLState() == "01S02";
    if (!isListed || !query.Open(false, false))
        return false;
    if (hasOtherCursor) {
        const bool alwaysFetches = query.GetAlwaysFetchOptions();
        query.SetAlwaysFetchOptions(true);
        query.GetCursorType();  // which the query then knows
        query.SetAlwaysFetchOptions(alwaysFetches);
    }
    return true;
}
