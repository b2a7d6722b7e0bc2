#include "odbc/file/file.h"

#include <algorithm>
#include <fcntl.h>
#include <thread>

#include "kernel/descriptor.h"
#include "kernel/paths.h"
#include "kernel/resources.h"
#include "kernel/sortkey.h"
#include "kernel/text.h"
#include "odbc/column.h"
#include "odbc/file/filecommand.h"
#include "odbc/file/like.h"
#include "res/texts.h"

namespace platform::odbc {
namespace {

// How long a locked database is waited for when the program sets no time.
constexpr std::chrono::seconds kLockTime(5);
// Short enough to meet the gaps that a program leaves which writes row after row.
constexpr std::chrono::microseconds kPause(500);

// So many steps of SQLite's machine take less than a millisecond.
constexpr int kStepsBetweenChecks = 10000;

// odbc_attribute(declared type, attribute of SQLColAttributes): for lists of columns.
void GetAttribute(sqlite3_context* context, int, sqlite3_value** arguments) {
    auto* type = reinterpret_cast<const char*>(sqlite3_value_text(arguments[0]));
    Column column("", type ? type : "");
    sqlite3_result_int(context,
                       column.GetNumber(static_cast<UWORD>(sqlite3_value_int(arguments[1]))));
}

// languagekey(text), for "order by languagekey(name)". SQLite refuses to make an index with it,
// which would have the order of whoever has made it.
void GetLanguageKey(sqlite3_context* context, int, sqlite3_value** arguments) {
    // Where an index leads through the rows, those with the same text come one after another.
    struct Latest {
        std::string text, key;
    };
    thread_local Latest latest;
    auto* first = reinterpret_cast<const char*>(sqlite3_value_text(arguments[0]));
    if (!first)
        return;
    const std::string_view text(first, sqlite3_value_bytes(arguments[0]));
    if (text != latest.text)
        latest = {std::string(text), MakeSortKey(AnsiFromUtf8(text))};
    sqlite3_result_blob64(context, latest.key.data(), latest.key.size(), SQLITE_TRANSIENT);
}

}  // namespace

bool File::Open(const std::string& path, bool isReadOnly, Diagnostics& diagnostics) {
    // SQLite would let nobody else write to a new file, whatever the person's umask allows.
    if (!isReadOnly)
        Descriptor(open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666));
    int flags = isReadOnly ? SQLITE_OPEN_READONLY : SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE;
    int result = sqlite3_open_v2(path.c_str(), &fDatabase, flags | SQLITE_OPEN_NOMUTEX, nullptr);
    if (result == SQLITE_OK) {
        sqlite3_busy_handler(fDatabase, WaitForLock, this);
        sqlite3_progress_handler(
            fDatabase, kStepsBetweenChecks,
            [](void* file) -> int {
                auto& self = *static_cast<File*>(file);
                return !self.fIsOwnWork && self.fWork.IsOver();
            },
            this);
        sqlite3_rollback_hook(
            fDatabase, [](void* self) { static_cast<File*>(self)->fWasRolledBack = true; }, this);
        sqlite3_create_function(fDatabase, "odbc_attribute", 2,
                                SQLITE_UTF8 | SQLITE_DETERMINISTIC | SQLITE_DIRECTONLY, nullptr,
                                GetAttribute, nullptr, nullptr);
        ReplaceLike(fDatabase);
        sqlite3_create_function(fDatabase, "languagekey", 1, SQLITE_UTF8 | SQLITE_DIRECTONLY,
                                nullptr, GetLanguageKey, nullptr, nullptr);
        // A mistyped name in quotes shall be an error, not a text.
        sqlite3_db_config(fDatabase, SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
        // Reads the file, which may be anything.
        result = sqlite3_exec(fDatabase, "pragma foreign_keys = on; select 1 from sqlite_master",
                              nullptr, nullptr, nullptr);
    }
    if (result == SQLITE_OK)
        return true;
    diagnostics.Add("08001", AnsiFromUtf8(path) + ": " + TellError(fDatabase), result);
    return false;
}

std::unique_ptr<Command> File::Prepare(const SqlText& text, Diagnostics& diagnostics) {
    // Waits until others let the file be read, and learns what they did to its tables.
    if (text.readsTables && !Run("select 1 from sqlite_master", diagnostics))
        return nullptr;
    auto command = std::make_unique<FileCommand>(fConnection, *this, text);
    return command->Compile(diagnostics) ? std::move(command) : nullptr;
}

std::unique_ptr<Command> File::Prepare(const Listing& listing, Diagnostics& diagnostics) {
    SqlText text;
    text.text = listing.sql;
    return Prepare(text, diagnostics);
}

std::string File::GetName() const {
    return OutwardPath(sqlite3_db_filename(fDatabase, "main"));
}

std::string File::GetVersion() const {
    int number = sqlite3_libversion_number();
    char version[20];
    std::snprintf(version, sizeof version, "%02d.%02d.%04d", number / 1000000, number / 1000 % 1000,
                  number % 1000);
    return version;
}

bool File::SetReadOnly(bool isReadOnly, Diagnostics& diagnostics) {
    return Run(isReadOnly ? "pragma query_only = on" : "pragma query_only = off", diagnostics);
}

Query File::Compile(const std::string& sql, Diagnostics& diagnostics) {
    sqlite3_stmt* statement = nullptr;
    const char* rest = "";
    if (sqlite3_prepare_v3(fDatabase, sql.c_str(), static_cast<int>(sql.size() + 1),
                           SQLITE_PREPARE_PERSISTENT, &statement, &rest) != SQLITE_OK) {
        Fail(diagnostics);
        return {};
    }
    Query query(statement);
    if (query && !*rest)
        return query;
    diagnostics.Add("37000", query ? "Only one statement can run at a time."
                                   : "There is no statement in the text.");
    return {};
}

Query& File::GetOwn(const std::string& sql) {
    Query& query = fOwn[sql];
    Diagnostics ignored;
    if (!query)
        query = Compile(sql, ignored);
    return query;
}

bool File::CombinesRows(const std::string& function) {
    // Nobody else can change which functions a connection has.
    if (fCombining.empty())
        fCombining = ReadNames(GetOwn("select name from pragma_function_list where type <> 's'"));
    return std::ranges::any_of(fCombining, [&](const std::string& name) {
        return sqlite3_stricmp(name.c_str(), function.c_str()) == 0;
    });
}

Failure File::Fail(Diagnostics& diagnostics) {
    bool isLate = sqlite3_errcode(fDatabase) == SQLITE_INTERRUPT && !fWork.IsCancelled();
    return isLate ? diagnostics.Fail("S1T00", SystemText(kStatementLateText))
                  : diagnostics.Fail(fDatabase);
}

// Called again and again while another program has the lock; 0 gives up.
int File::WaitForLock(void* file, int count) {
    auto& self = *static_cast<File*>(file);
    if (count == 0)
        self.fLockDeadline = self.fWork.deadline != Work::Clock::time_point()
                                 ? self.fWork.deadline
                                 : Work::Clock::now() + kLockTime;
    if (self.fWork.IsCancelled() || Work::Clock::now() > self.fLockDeadline)
        return 0;
    std::this_thread::sleep_for(kPause);
    return 1;
}

// These take no time, but SQLite counts the steps of all their runs. Where the time of a program's
// statement is over, a transaction has to end nevertheless: it would take with it what is written
// later.
bool File::Run(const char* sql) {
    odbc::Run run(GetOwn(sql));
    fIsOwnWork = true;
    run.Next();
    fIsOwnWork = false;
    return !run.HasFailed();
}

bool File::Begin(Diagnostics& diagnostics) {
    // A transaction that began with reading might have to fail when it wants to write.
    return Run("begin immediate", diagnostics);
}

bool File::End(bool commits, Diagnostics& diagnostics) {
    return Run(commits ? "commit" : "rollback", diagnostics);
}

}  // namespace platform::odbc
