#include "odbc/server/server.h"

#include <algorithm>

#include "kernel/resources.h"
#include "kernel/text.h"
#include "odbc/server/patience.h"
#include "odbc/server/servercommand.h"
#include "res/texts.h"

namespace platform::odbc {
namespace {

// What the driver manager calls things
constexpr int32_t kLoginTimeout = 103;
constexpr int32_t kAutoCommit = 102;
constexpr int32_t kIsDead = 1209;
constexpr uint16_t kDatabaseName = 16;
constexpr uint16_t kProductName = 17;
constexpr uint16_t kProductVersion = 18;
constexpr uint16_t kIsReadOnly = 25;

// How long locks are waited for, unless the data source or the server says otherwise.
constexpr char kLimitOfPostgreSQL[] =
    "select set_config('lock_timeout', '5s', false) where current_setting('lock_timeout') = '0'";

// Without its last part a select would show any row of a group.
constexpr char kSettingsOfMariaDB[] =
    "set session innodb_lock_wait_timeout = if(@@session.innodb_lock_wait_timeout = "
    "@@global.innodb_lock_wait_timeout, 5, @@session.innodb_lock_wait_timeout), "
    "sql_mode = concat(@@sql_mode, ',ANSI_QUOTES,ONLY_FULL_GROUP_BY')";

// Older servers don't know of computed columns.
constexpr char kColumnsOfPostgreSQL[] =
    "select attname, '', '', case when attnum = any(conkey) then 'PRI' end, '', "
    "case when to_jsonb(a) ->> 'attgenerated' <> '' then 'GENERATED' end "
    "from pg_attribute a left join pg_constraint on conrelid = attrelid and contype = 'p' "
    "where attnum > 0 and attrelid = $$";

const ServerKind kKinds[] = {
    {.product = "PostgreSQL",
     .settings = {kLimitOfPostgreSQL},
     .readOnly = "set default_transaction_read_only = on",
     .readWrite = "set default_transaction_read_only = off",
     .emptyRow = " default values",
     .timeout = {"set statement_timeout = ", "000"},
     .version = {"xmin::text", "ctid::text"},
     .columns = {kColumnsOfPostgreSQL, "$$::regclass order by array_position(conkey, attnum)"},
     .comparesRows = true,
     .exactly = "::text || ''",  // a cast alone would keep the name, which the order could mean
     .hasRealTexts = true,
     .numberType = SQL_VARCHAR,
     .updatesReturnRows = true,
     .readsAnyRow = true,
     .declaresCursors = true},
    {.product = "MariaDB",
     .settings = {kSettingsOfMariaDB, "set session transaction isolation level read committed"},
     .readOnly = "set session transaction read only",
     .readWrite = "set session transaction read write",
     .emptyRow = " () values ()",
     .timeout = {"set session max_statement_time = ", ""},
     .columns = {"show columns from ", ""},
     .key = {"show index from ", " where not Non_unique"},
     .keepsSavepoints = true,
     .lockError = 1205,
     .rollbackError = 1213,
     .warnsOfErrors = true,
     .passesUtf8 = true,
     .gainsByPreparing = true},
    // What others show can only be read.
    {.product = ""},
};

// How servers call their errors; the first that begins like that counts.
struct State {
    std::string_view theirs;
    const char* ours;
};
constexpr State kStates[] = {
    {"42P01", "S0002"}, {"42S02", "S0002"}, {"42703", "S0022"}, {"42S22", "S0022"},
    {"42P07", "S0001"}, {"42S01", "S0001"}, {"42501", "42000"}, {"25006", "42000"},
    {"42", "37000"},    {"23", "23000"},    {"55P03", "S1T00"}, {"HYT0", "S1T00"},
    {"S1T0", "S1T00"},  {"57014", "S1008"}, {"70100", "S1008"}, {"22P02", "22005"},
    {"22007", "22008"}, {"22008", "22008"}, {"22001", "22001"}, {"22003", "22003"},
    {"40", "40001"},    {"08001", "08001"}, {"08", "08S01"},    {"57P0", "08S01"},
    {"28", "28000"},    {"S0002", "S0002"}, {"S0022", "S0022"}, {"S0001", "S0001"},
    {"37000", "37000"}, {"IM002", "IM002"}, {"IM00", "IM003"},  {"01004", "01004"},
    {"25", "25000"},
};

constexpr std::string_view kLost = "08S01", kUnclear = "S1000";

// PostgreSQL's driver has no state for this, but the text is the same in all languages.
constexpr char kNoPassword[] = "fe_sendauth: no password supplied";

const char* StateOf(std::string_view theirs, bool isConnected = true) {
    for (const State& state : kStates)
        if (theirs.starts_with(state.theirs))
            return state.ours;
    // Not all drivers have a state for a server that isn't there.
    return isConnected ? "S1000" : "08001";
}

// Without what drivers add to each message.
std::string Cleaned(std::string text) {
    for (std::string_view tail :
         {";\nError while executing the query", ";\nError while preparing parameters"})
        if (text.ends_with(tail))
            text.resize(text.size() - tail.size());
    for (size_t end; (end = text.find("\n\t")) != std::string::npos;)
        text.erase(end + 1, 1);  // which would be a gap
    std::replace(text.begin(), text.end(), '\n', ' ');
    return text;
}

}  // namespace

Server::~Server() {
    if (fIsConnected) {
        Diagnostics ignored;
        if (fIsInTransaction)
            End(false, ignored);
        fManager->Disconnect(fHandle);
    }
    if (fHandle)
        fManager->FreeHandle(Manager::kConnection, fHandle);
    if (fEnvironment)
        fManager->FreeHandle(Manager::kEnvironment, fEnvironment);
}

bool Server::Connect(ConnectText items, Diagnostics& diagnostics) {
    const Patience patience(fWork);
    fManager = Manager::Get(diagnostics);
    if (!fManager)
        return false;
    fEnvironment = fManager->MakeEnvironment();
    fManager->AllocHandle(Manager::kConnection, fEnvironment, &fHandle);
    fManager->SetConnectAttr(fHandle, kLoginTimeout, reinterpret_cast<void*>(fWork.GetSeconds()),
                             0);
    // Otherwise a network that is gone is only noticed after a quarter of an hour. The caller's own
    // options come last, and count more. Drivers pass over what they don't know.
    constexpr char kLimits[] = "tcp_user_timeout=15000 keepalives_idle=10 "
                               "keepalives_interval=5 keepalives_count=3 ";
    const std::string& own = items.Get("PQOPT");
    items.Set("PQOPT",
              kLimits + (own.empty() ? Manager::GetSetting(items.Get("DSN"), "pqopt") : own));
    const std::u16string wide = WideFromAnsi(items.FormatAll());
    short length;
    short result =
        fManager->DriverConnect(fHandle, nullptr, wide.c_str(), static_cast<short>(wide.size()),
                                nullptr, 0, &length, SQL_DRIVER_NOPROMPT);
    fIsConnected = result == SQL_SUCCESS || result == SQL_SUCCESS_WITH_INFO;
    if (!fIsConnected)
        return Fail(Manager::kConnection, fHandle, diagnostics);
    std::string product = GetText(kProductName);
    fKind = std::find_if(kKinds, std::end(kKinds),
                         [&](const ServerKind& kind) { return product.starts_with(kind.product); });
    return std::all_of(fKind->settings.begin(), fKind->settings.end(),
                       [&](const char* sql) { return Run(sql, diagnostics); });
}

std::string Server::GetText(uint16_t information) const {
    char16_t text[256] = u"";
    short length;
    fManager->GetInfo(fHandle, information, text, sizeof text, &length);
    return AnsiFromWide(text);
}

std::string Server::GetName() const {
    return GetText(kDatabaseName);
}

std::string Server::GetProduct() const {
    return GetText(kProductName);
}

std::string Server::GetVersion() const {
    return GetText(kProductVersion);
}

bool Server::IsReadOnly() const {
    return GetText(kIsReadOnly) == "Y";
}

bool Server::SetReadOnly(bool isReadOnly, Diagnostics& diagnostics) {
    const char* sql = isReadOnly ? fKind->readOnly : fKind->readWrite;
    return sql ? Run(sql, diagnostics)
               : diagnostics.Fail("S1C00", "The server has no connections that only read.");
}

std::unique_ptr<Command> Server::Prepare(const SqlText& text, Diagnostics& diagnostics) {
    auto query = std::make_unique<ServerQuery>(*this);
    if (!query->Prepare(text.text, diagnostics))
        return nullptr;
    return std::make_unique<ServerCommand>(fConnection, *this, text, std::move(query));
}

std::unique_ptr<Command> Server::Prepare(const Listing& listing, Diagnostics&) {
    return std::make_unique<ServerList>(*this, listing);
}

bool Server::Run(std::string_view sql, Diagnostics& diagnostics) {
    const Patience patience(fWork);
    Manager::Handle statement = nullptr;
    fManager->AllocHandle(Manager::kStatement, fHandle, &statement);
    std::u16string text = WideFromUtf8(sql);
    short result = fManager->ExecDirect(statement, text.c_str(), static_cast<int32_t>(text.size()));
    bool isDone = result != SQL_ERROR || Fail(Manager::kStatement, statement, diagnostics);
    fManager->FreeHandle(Manager::kStatement, statement);
    return isDone;
}

bool Server::Answers() const {
    Manager::Handle statement = nullptr;
    char16_t state[6] = u"", message[2];
    int32_t native;
    short length;
    fManager->AllocHandle(Manager::kStatement, fHandle, &statement);
    const bool isDone = fManager->ExecDirect(statement, u"select 1", SQL_NTS) != SQL_ERROR;
    fManager->GetDiagRec(Manager::kStatement, statement, 1, state, &native, message,
                         std::size(message), &length);
    fManager->FreeHandle(Manager::kStatement, statement);
    const std::string_view reason = StateOf(AnsiFromWide(state));
    return isDone || (reason != kLost && reason != kUnclear);
}

Failure Server::Fail(Manager::Kind kind, Manager::Handle handle, Diagnostics& diagnostics) {
    char16_t state[6], message[1024];
    int32_t native;
    short length;
    bool isRolledBack = false;
    auto read = [&](short number) {
        short result = fManager->GetDiagRec(kind, handle, number, state, &native, message,
                                            std::size(message), &length);
        return result == SQL_SUCCESS || result == SQL_SUCCESS_WITH_INFO;
    };
    uint32_t isDead = 0;
    if (fIsConnected)
        fManager->GetConnectAttr(fHandle, kIsDead, &isDead, sizeof isDead, nullptr);
    // Of a crash drivers may tell no more than that something is wrong.
    if (!isDead && kind == Manager::kStatement && read(1) &&
        StateOf(AnsiFromWide(state)) == kUnclear)
        isDead = !Answers();
    // A connection that is lost takes its transaction with it.
    if (isDead)
        fIsInTransaction = false, fWasRolledBack = true;
    fHadError = true;

    for (short i = 1; i < 10 && read(i); ++i) {
        const std::string text = Cleaned(AnsiFromWide(message));
        const char* ours = isDead                                ? "08S01"
                           : fKind && native == fKind->lockError ? "S1T00"
                           : text.find(kNoPassword) != text.npos
                               ? "28000"
                               : StateOf(AnsiFromWide(state), fIsConnected);
        isRolledBack |= fKind && native == fKind->rollbackError;
        if (std::string_view(ours) == "S1008" && !fWork.IsCancelled())
            diagnostics.Add("S1T00", SystemText(kStatementLateText), native);
        else
            diagnostics.Add(ours, (isDead ? SystemText(kConnectionLostText) + " " : "") + text,
                            native);
    }
    if (isDead && !diagnostics.Has("08"))
        diagnostics.Add("08S01", SystemText(kConnectionLostText));
    if (isRolledBack && fIsInTransaction)
        RollBack();
    return {};
}

// --- Transactions ---

// The driver wants to know of transactions, which it keeps whole when a statement in them fails.
bool Server::Begin(Diagnostics& diagnostics) {
    const Patience patience(fWork);
    if (fManager->SetConnectAttr(fHandle, kAutoCommit, nullptr, 0) == SQL_ERROR)
        return Fail(Manager::kConnection, fHandle, diagnostics);
    fHadError = false;
    return fIsInTransaction = true;
}

bool Server::Commit(Diagnostics& diagnostics) {
    if (!SetTimeout(0, diagnostics))
        return false;
    // A server may answer to the commit of a transaction that it has given up by rolling back, as
    // if that were right. Any other statement tells.
    if (fHadError && !Run("select 1", diagnostics))
        return false;
    if (!fIsInTransaction)
        return diagnostics.Fail("40001", SystemText(kRolledBackText));
    // When the driver commits by itself, it doesn't tell why the server refused.
    return Run("commit", diagnostics);
}

bool Server::End(bool commits, Diagnostics& diagnostics) {
    // It has as much time as the last statement.
    const Patience patience({.deadline = Work::In(fTimeout.value_or(0))});
    bool isDone =
        commits ? Commit(diagnostics)
                : fManager->EndTran(Manager::kConnection, fHandle, SQL_ROLLBACK) != SQL_ERROR ||
                      Fail(Manager::kConnection, fHandle, diagnostics);
    // After an error there is nothing to be tried again.
    if (!isDone)
        RollBack();
    else
        LeaveTransaction(!commits);
    return isDone;
}

void Server::RollBack() {
    fManager->EndTran(Manager::kConnection, fHandle, SQL_ROLLBACK);
    LeaveTransaction(true);
}

void Server::LeaveTransaction(bool wasRolledBack) {
    fManager->SetConnectAttr(fHandle, kAutoCommit, reinterpret_cast<void*>(1), 0);
    fIsInTransaction = false;
    fWasRolledBack = wasRolledBack;
    if (wasRolledBack && fHasSetTimeout)
        fTimeout.reset();
}

void Server::SetRunning(Manager::Handle statement) {
    std::lock_guard lock(fRunningMutex);
    fRunning = statement;
}

bool Server::SetTimeout(uint64_t seconds, Diagnostics& diagnostics) {
    if (fTimeout == seconds)
        return true;
    fHasSetTimeout = true;
    const auto& [text, end] = fKind->timeout;
    if (text && !Run(text + (seconds ? std::to_string(seconds) + end : "default"), diagnostics))
        return false;
    fTimeout = seconds;
    return true;
}

void Server::Interrupt() {
    std::lock_guard lock(fRunningMutex);
    // This waits for the server, too.
    const Patience patience({.deadline = Work::Clock::now()});
    if (fRunning)
        fManager->Cancel(fRunning);
}

}  // namespace platform::odbc
