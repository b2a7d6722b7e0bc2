#include <algorithm>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <endian.h>
#include <filesystem>
#include <fstream>
#include <linux/magic.h>
#include <memory>
#include <mutex>
#include <pthread.h>
#include <sqlite3.h>
#include <string>
#include <string_view>
#include <sys/vfs.h>
#include <unistd.h>
#include <utility>
#include <vector>

#include "kernel/handles.h"
#include "kernel/paths.h"
#include "kernel/registry.h"
#include "kernel/systemlock.h"
#include "kernel/text.h"
#include "winreg.h"

using namespace platform;

namespace {

constexpr size_t kLongestKeyName = 255;
constexpr int kPatience = 30'000;  // milliseconds to wait for another process that is writing

// Thrown by whatever goes wrong; the caller gets the error as the result.
struct Failure {
    DWORD error;
};

DWORD ErrorFromSqlite(int result) {
    switch (result & 0xFF) {
    case SQLITE_BUSY:
    case SQLITE_LOCKED: return ERROR_BUSY;
    case SQLITE_FULL: return ERROR_DISK_FULL;
    case SQLITE_NOMEM: return ERROR_NOT_ENOUGH_MEMORY;
    case SQLITE_PERM:
    case SQLITE_READONLY:
    case SQLITE_CANTOPEN: return ERROR_ACCESS_DENIED;
    case SQLITE_CONSTRAINT: return ERROR_KEY_DELETED;  // by another process, just now
    case SQLITE_CORRUPT:
    case SQLITE_NOTADB: return ERROR_REGISTRY_CORRUPT;
    default: return ERROR_REGISTRY_IO_FAILED;
    }
}

void Check(int result) {
    if (result != SQLITE_OK)
        throw Failure{ErrorFromSqlite(result)};
}

// An SQL statement with its parameters, and the row that it stands on.
class Statement {
public:
    template <class... Values>
    Statement(sqlite3* database, const char* sql, const Values&... values) {
        sqlite3_stmt* statement = nullptr;
        int result = sqlite3_prepare_v2(database, sql, -1, &statement, nullptr);
        fStatement.reset(statement);
        Check(result);
        int place = 0;
        (Check(Bind(++place, values)), ...);
    }

    // Goes on to the next row, if there is one.
    bool Next() {
        int result = sqlite3_step(fStatement.get());
        if (result != SQLITE_DONE && result != SQLITE_ROW)
            throw Failure{ErrorFromSqlite(result)};
        return result == SQLITE_ROW;
    }

    std::string GetText(int column) { return std::string(GetBytes(column)); }
    int64_t GetNumber(int column) { return sqlite3_column_int64(fStatement.get(), column); }
    std::string_view GetBytes(int column) {
        auto* bytes = static_cast<const char*>(sqlite3_column_blob(fStatement.get(), column));
        return {bytes, static_cast<size_t>(sqlite3_column_bytes(fStatement.get(), column))};
    }

private:
    // Strings are text, views are any bytes.
    int Bind(int place, int64_t number) {
        return sqlite3_bind_int64(fStatement.get(), place, number);
    }
    int Bind(int place, const std::string& text) {
        return sqlite3_bind_text(fStatement.get(), place, text.data(), text.size(),
                                 SQLITE_TRANSIENT);
    }
    int Bind(int place, std::string_view bytes) {
        return sqlite3_bind_blob64(fStatement.get(), place, bytes.empty() ? "" : bytes.data(),
                                   bytes.size(), SQLITE_TRANSIENT);
    }

    struct Finalize {
        void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
    };
    std::unique_ptr<sqlite3_stmt, Finalize> fStatement;
};

// A name in UTF-8, as it was written and as it is looked up.
struct Name {
    std::string spelled;
    std::string folded;
};

std::vector<Name> SplitPath(const char* path) {
    std::u16string spelled = WideFromAnsi(path ? path : "");
    std::u16string folded = LowerCase(spelled);
    std::vector<Name> names;
    for (size_t start = 0; start < spelled.size();) {
        size_t length = std::min(spelled.find(u'\\', start), spelled.size()) - start;
        if (length)
            names.push_back({Utf8FromWide(spelled.substr(start, length)),
                             Utf8FromWide(folded.substr(start, length))});
        start += length + 1;
    }
    return names;
}

Name ValueName(const char* name) {
    return {Utf8FromAnsi(name ? name : ""),
            Utf8FromWide(LowerCase(WideFromAnsi(name ? name : "")))};
}

// Keys are known by number, and no number is used again, so that the handle of a deleted key never
// meets another one. The predefined keys come first, by the last digit of their handles. All others
// begin at the time, far above those of a damaged file that this one may replace.
constexpr char kTables[] = R"(
    CREATE TABLE keys (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        parent INTEGER REFERENCES keys ON DELETE CASCADE,
        name TEXT NOT NULL,
        folded TEXT NOT NULL,
        UNIQUE (parent, folded));
    CREATE TABLE entries (
        id INTEGER PRIMARY KEY,
        key INTEGER NOT NULL REFERENCES keys ON DELETE CASCADE,
        name TEXT NOT NULL,
        folded TEXT NOT NULL,
        type INTEGER NOT NULL,
        data BLOB NOT NULL,
        UNIQUE (key, folded));
    INSERT INTO keys (id, name, folded) VALUES
        (0, 'HKEY_CLASSES_ROOT', ''), (1, 'HKEY_CURRENT_USER', ''), (2, 'HKEY_LOCAL_MACHINE', ''),
        (3, 'HKEY_USERS', ''), (5, 'HKEY_CURRENT_CONFIG', '');
    UPDATE sqlite_sequence SET seq = CAST(strftime('%s') AS INTEGER);
    PRAGMA user_version = 1;
)";

// Values are enumerated in the order in which they came.
constexpr char kOrder[] = "CREATE INDEX IF NOT EXISTS entriesInOrder ON entries (key, id)";

// In a folder where nothing can be written, as on a read-only disk. SQLite has to be told, as it
// makes files beside the registry otherwise. Changes that a program left in such a file when it was
// killed are read from there.
bool IsForReadingOnly(const std::string& path) {
    const std::filesystem::path folder = std::filesystem::path(path).parent_path() / ".";
    return access(folder.c_str(), W_OK) != 0 && access((path + "-wal").c_str(), F_OK) != 0;
}

// The name by which SQLite takes a file for one that never changes.
std::string NameOfUnchanging(const std::string& path) {
    std::string name = "file:";
    for (const char c : path)
        name += c == '%' ? "%25" : c == '?' ? "%3F" : c == '#' ? "%23" : std::string(1, c);
    return name + "?immutable=1";
}

bool IsOnNetwork(const std::string& folder) {
    constexpr uint32_t kNetworks[] = {NFS_SUPER_MAGIC,  SMB_SUPER_MAGIC, CIFS_SUPER_MAGIC,
                                      SMB2_SUPER_MAGIC, AFS_SUPER_MAGIC, CEPH_SUPER_MAGIC,
                                      FUSE_SUPER_MAGIC};
    struct statfs system;
    return statfs(folder.c_str(), &system) != 0 ||
           std::count(std::begin(kNetworks), std::end(kNetworks),
                      static_cast<uint32_t>(system.f_type));
}

// A file with a tree of keys. SQLite's transactions serve several processes at once, and what one
// of them left half done when it was killed is undone by the next.
class Registry {
public:
    // The flags are SQLITE_OPEN_READONLY for a file that has to be a registry, otherwise those that
    // make one of a new file. When changes are written behind, they don't wait for the
    // disk and take microseconds instead of milliseconds. They survive the process at once, and a
    // power failure after a Flush. Processes share memory for this, so they must be on one machine.
    static constexpr int kMake = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE;
    Registry(const std::string& path, int flags, bool writeBehind = false) {
        sqlite3* database = nullptr;
        const int result = IsForReadingOnly(path)
                               ? sqlite3_open_v2(NameOfUnchanging(path).c_str(), &database,
                                                 SQLITE_OPEN_READONLY | SQLITE_OPEN_URI, nullptr)
                               : sqlite3_open_v2(path.c_str(), &database, flags, nullptr);
        fDatabase.reset(database);
        Check(result);
        sqlite3_busy_timeout(database, kPatience);
        Run("PRAGMA foreign_keys = ON");
        if (IsDamaged())
            throw Failure{ERROR_REGISTRY_CORRUPT};
        if (writeBehind)
            sqlite3_exec(database, "PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL",
                         nullptr, nullptr, nullptr);
        if (HasTables()) {
            if (flags == kMake)
                sqlite3_exec(database, kOrder, nullptr, nullptr, nullptr);
            return;
        }
        if (flags != kMake)
            throw Failure{ERROR_REGISTRY_CORRUPT};
        Change([&] {
            if (!HasTables())
                Check(sqlite3_exec(database, kTables, nullptr, nullptr, nullptr));
            Check(sqlite3_exec(database, kOrder, nullptr, nullptr, nullptr));
        });
    }

    // Where a walk through a key's values or subkeys is, so that each step needn't count from the
    // first one. It holds as long as nobody writes.
    struct Walk {
        int64_t key = -1;
        DWORD next = 0;
        std::string last;  // what orders the row that was given
        int64_t version = 0;
    };
    Walk values, subkeys;
    int64_t GetVersion() {
        Statement version = Query("PRAGMA data_version");
        version.Next();
        fOthersChanges = version.GetNumber(0) << 32;
        return GetKnownVersion();
    }

    // The same as far as it is known: what others have changed since then doesn't count.
    int64_t GetKnownVersion() const {
        return fOthersChanges | sqlite3_total_changes(fDatabase.get());
    }

    // Has all changes on the disk, if they don't get there at once.
    void Flush() { Run("PRAGMA wal_checkpoint(FULL)"); }

    template <class... Values>
    Statement Query(const char* sql, const Values&... values) {
        return Statement(fDatabase.get(), sql, values...);
    }

    // Returns the number of rows that were changed.
    template <class... Values>
    int Run(const char* sql, const Values&... values) {
        Query(sql, values...).Next();
        return sqlite3_changes(fDatabase.get());
    }

    // Makes several changes as one: all or none.
    void Change(const auto& changes) {
        Run("BEGIN IMMEDIATE");
        try {
            changes();
            Run("COMMIT");
        } catch (...) {
            sqlite3_exec(fDatabase.get(), "ROLLBACK", nullptr, nullptr, nullptr);
            throw;
        }
    }

private:
    bool IsDamaged() {
        Statement check = Query("PRAGMA quick_check(1)");
        return !check.Next() || check.GetBytes(0) != "ok";
    }

    // Other programs' databases may have a version, too.
    bool HasTables() {
        Statement version = Query("PRAGMA user_version");
        Statement tables =
            Query("SELECT count(*) FROM sqlite_master WHERE name IN ('keys', 'entries')");
        return version.Next() && version.GetNumber(0) && tables.Next() && tables.GetNumber(0) == 2;
    }

    struct Close {
        void operator()(sqlite3* database) const { sqlite3_close(database); }
    };
    std::unique_ptr<sqlite3, Close> fDatabase;
    int64_t fOthersChanges = 0;
};

class Key : public Object {
public:
    static constexpr Kind kKind = Kind::RegistryKey;

    explicit Key(int64_t id) : Object(kKind), fId(id) {}
    int64_t GetId() const { return fId; }

private:
    const int64_t fId;
};

bool IsPredefined(HKEY key) {
    return reinterpret_cast<uintptr_t>(key) >> 4 ==
           reinterpret_cast<uintptr_t>(HKEY_CLASSES_ROOT) >> 4;
}

int64_t IdOf(HKEY handle) {
    if (IsPredefined(handle))
        return reinterpret_cast<uintptr_t>(handle) & 0xF;
    Ref<Key> key = FromHandle<Key>(handle);
    return key ? key->GetId() : throw Failure{ERROR_INVALID_HANDLE};
}

// Returns what the function threw, and keeps the thread's last-error code.
LONG ErrorOf(const auto& function) {
    const DWORD lastError = GetLastError();
    DWORD result = ERROR_SUCCESS;
    try {
        function();
    } catch (const Failure& failure) {
        result = failure.error;
    }
    SetLastError(lastError);
    return static_cast<LONG>(result);
}

// What a newer version of SQLite or of these tables has written may only look damaged.
bool IsNewer(const std::string& path) {
    std::string header(100, '\0');
    std::ifstream(path).read(header.data(), header.size());
    auto numberAt = [&](size_t place) {
        uint32_t number;
        memcpy(&number, &header[place], sizeof number);
        return be32toh(number);
    };
    constexpr size_t kVersion = 60, kSqliteVersion = 96;
    return header.starts_with("SQLite format 3") &&
           (numberAt(kVersion) > 1 ||
            numberAt(kSqliteVersion) > static_cast<uint32_t>(sqlite3_libversion_number()));
}

// Empties a damaged registry, and keeps what was there beside it. Programs that have it open find
// it empty, too. False when not all of that was possible; the registry is as it was then.
bool BeginAnew(const std::string& path) {
    const std::string kept = path + ".damaged-" + std::to_string(time(nullptr));
    const std::string changes = "-wal";  // the latest ones may still be in a file of their own
    std::error_code error;
    if (std::filesystem::exists(kept, error))
        return false;
    bool isDone = std::filesystem::copy_file(path, kept, error) &&
                  (std::filesystem::copy_file(path + changes, kept + changes, error) ||
                   error == std::errc::no_such_file_or_directory);
    if (isDone) {
        sqlite3* database = nullptr;
        sqlite3_open_v2(path.c_str(), &database, SQLITE_OPEN_READWRITE, nullptr);
        // Where the very beginning is damaged, it has to wait for the end of those that have it
        // open. The next call tries again.
        sqlite3_busy_timeout(database, 100);
        // Only who has looked at it goes on in the way in which others have it open.
        sqlite3_exec(database, "SELECT 1 FROM sqlite_master", nullptr, nullptr, nullptr);
        sqlite3_db_config(database, SQLITE_DBCONFIG_RESET_DATABASE, 1, nullptr);
        isDone = sqlite3_exec(database, "VACUUM", nullptr, nullptr, nullptr) == SQLITE_OK;
        sqlite3_close(database);
    }
    if (isDone) {
        std::fprintf(stderr,
                     "The settings in %s were damaged and begin anew; the old ones are in %s\n",
                     path.c_str(), kept.c_str());
    } else {
        std::filesystem::remove(kept, error);
        std::filesystem::remove(kept + changes, error);
    }
    return isDone;
}

Registry* OpenUsersRegistry() {
    const std::string folder = SettingsFolder();
    const std::string path = folder + "/registry.db";
    Registry* registry = nullptr;
    auto open = [&] {
        return ErrorOf(
            [&] { registry = new Registry(path, Registry::kMake, !IsOnNetwork(folder)); });
    };
    DWORD error = open();
    // Several programs may find it damaged at the same moment, and the first one mends it for all.
    if (error == ERROR_REGISTRY_CORRUPT && !IsNewer(path))
        SystemLock::CallWhenFree("registry " + path, [&] {
            error = open();
            if (error == ERROR_REGISTRY_CORRUPT && BeginAnew(path))
                error = open();
        });
    return registry ? registry : throw Failure{error};
}

constinit std::mutex registryMutex;

// The user's registry, under the lock.
Registry& GetRegistry() {
    static Registry* registry = nullptr;
    // A child that goes on after a fork must leave its parent's connection alone.
    [[maybe_unused]] static const int isWatched =
        pthread_atfork(nullptr, nullptr, [] { registry = nullptr; });
    if (!registry)
        registry = OpenUsersRegistry();
    return *registry;
}

// Runs a function on the user's registry and a key that exists there.
LONG WithKey(HKEY handle, const auto& function) {
    return ErrorOf([&] {
        int64_t key = IdOf(handle);
        std::lock_guard lock(registryMutex);
        Registry& registry = GetRegistry();
        if (!registry.Query("SELECT 1 FROM keys WHERE id = ?", key).Next())
            throw Failure{ERROR_KEY_DELETED};
        function(registry, key);
    });
}

int64_t FindSubkey(Registry& registry, int64_t key, const Name& name) {
    Statement found =
        registry.Query("SELECT id FROM keys WHERE parent = ? AND folded = ?", key, name.folded);
    return found.Next() ? found.GetNumber(0) : throw Failure{ERROR_FILE_NOT_FOUND};
}

int64_t FindPath(Registry& registry, int64_t key, const char* path) {
    for (const Name& name : SplitPath(path))
        key = FindSubkey(registry, key, name);
    return key;
}

int64_t MakeSubkey(Registry& registry, int64_t key, const Name& name) {
    if (AnsiFromUtf8(name.spelled).size() > kLongestKeyName)
        throw Failure{ERROR_INVALID_PARAMETER};
    registry.Run("INSERT INTO keys (parent, name, folded) VALUES (?, ?, ?) ON CONFLICT DO NOTHING",
                 key, name.spelled, name.folded);
    return FindSubkey(registry, key, name);
}

// Writes nothing when the value is the same already.
void SetValue(Registry& registry, int64_t key, const Name& name, int64_t type,
              std::string_view data) {
    registry.Run("INSERT INTO entries (key, name, folded, type, data) VALUES (?, ?, ?, ?, ?) "
                 "ON CONFLICT DO UPDATE SET type = excluded.type, data = excluded.data "
                 "WHERE type <> excluded.type OR data <> excluded.data",
                 key, name.spelled, name.folded, type, data);
}

// Copies all that one key holds to another one.
void CopyContents(Registry& from, int64_t source, Registry& to, int64_t target) {
    Statement values = from.Query(
        "SELECT name, folded, type, data FROM entries WHERE key = ? ORDER BY id", source);
    while (values.Next())
        SetValue(to, target, {values.GetText(0), values.GetText(1)}, values.GetNumber(2),
                 values.GetBytes(3));
    Statement subkeys = from.Query("SELECT name, folded, id FROM keys WHERE parent = ?", source);
    while (subkeys.Next())
        CopyContents(from, subkeys.GetNumber(2), to,
                     MakeSubkey(to, target, {subkeys.GetText(0), subkeys.GetText(1)}));
}

// The row at an index, found from the one before it when that was asked for last. Rows are ordered
// by their first column.
Statement TakeStep(Registry& registry, Registry::Walk& walk, int64_t key, DWORD index,
                   const char* sql) {
    const int64_t version = registry.GetVersion();
    const bool goesOn = walk.key == key && walk.next == index && index && walk.version == version;
    Statement row =
        registry.Query(sql, key, goesOn ? walk.last : std::string(), int64_t{goesOn ? 0 : index});
    if (!row.Next())
        throw Failure{ERROR_NO_MORE_ITEMS};
    walk = {key, index + 1, row.GetText(0), version};
    return row;
}

HKEY MakeKeyHandle(int64_t key) {
    HANDLE handle = MakeHandle(new Key(key));
    return handle ? static_cast<HKEY>(handle) : throw Failure{ERROR_NOT_ENOUGH_MEMORY};
}

void GiveData(std::string_view data, void* buffer, DWORD* size) {
    if (!size && buffer)
        throw Failure{ERROR_INVALID_PARAMETER};
    if (!size)
        return;
    DWORD capacity = std::exchange(*size, data.size());
    if (buffer && data.size() > capacity)
        throw Failure{ERROR_MORE_DATA};
    if (buffer)
        data.copy(static_cast<char*>(buffer), data.size());
}

void GiveName(const std::string& name, char* buffer, DWORD& size) {
    std::string ansi = AnsiFromUtf8(name);
    if (CopyToCaller(ansi, buffer, size) != ansi.size())
        throw Failure{ERROR_MORE_DATA};
    size = ansi.size();
}

// What a value holds, which stands behind its type in the row.
std::string DataOf(Statement& row, int type) {
    const std::string_view data = row.GetBytes(type + 1);
    const int64_t number = row.GetNumber(type);
    const bool isText = number == REG_SZ || number == REG_EXPAND_SZ || number == REG_MULTI_SZ;
    return isText ? AnsiFromStored(data) : std::string(data);
}

struct Extent {
    DWORD count = 0;
    DWORD longestName = 0;
    DWORD longestData = 0;
};

Extent Measure(Statement rows) {
    Extent extent;
    for (; rows.Next(); ++extent.count) {
        extent.longestName =
            std::max<DWORD>(extent.longestName, AnsiFromUtf8(rows.GetText(0)).size());
        extent.longestData = std::max<DWORD>(extent.longestData, DataOf(rows, 1).size());
    }
    return extent;
}

}  // namespace

RegistryState platform::GetRegistryState() {
    static Registry* registry = nullptr;
    static int64_t tick = 0;
    timespec now;
    clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
    const int64_t time = now.tv_sec * 1'000'000'000 + now.tv_nsec;
    std::lock_guard lock(registryMutex);
    if (std::exchange(tick, time) != time) {
        registry = nullptr;
        ErrorOf([&] {
            Registry& users = GetRegistry();
            users.GetVersion();
            registry = &users;
        });
    }
    return registry ? RegistryState(registry, registry->GetKnownVersion()) : RegistryState();
}

LONG RegOpenKeyEx(HKEY key, const char* subkey, DWORD, DWORD, HKEY* result) {
    return WithKey(key, [&](Registry& registry, int64_t id) {
        *result = MakeKeyHandle(FindPath(registry, id, subkey));
    });
}

LONG RegCreateKey(HKEY key, const char* subkey, HKEY* result) {
    return WithKey(key, [&](Registry& registry, int64_t id) {
        registry.Change([&] {
            for (const Name& name : SplitPath(subkey))
                id = MakeSubkey(registry, id, name);
        });
        *result = MakeKeyHandle(id);
    });
}

LONG RegConnectRegistry(const char* machine, HKEY key, HKEY* result) {
    if (machine && *machine)
        return ERROR_BAD_NETPATH;
    return RegOpenKeyEx(key, nullptr, 0, KEY_ALL_ACCESS, result);
}

LONG RegCloseKey(HKEY key) {
    return ErrorOf([&] {
        IdOf(key);
        if (!IsPredefined(key))
            TakeHandle(key);
    });
}

LONG RegFlushKey(HKEY key) {
    return WithKey(key, [](Registry& registry, int64_t) { registry.Flush(); });
}

LONG RegDeleteKey(HKEY key, const char* subkey) {
    return WithKey(key, [&](Registry& registry, int64_t id) {
        id = FindPath(registry, id, subkey);
        if (!registry.Run("DELETE FROM keys WHERE id = ?1 AND parent IS NOT NULL "
                          "AND NOT EXISTS (SELECT 1 FROM keys WHERE parent = ?1)",
                          id))
            throw Failure{ERROR_ACCESS_DENIED};
    });
}

LONG RegEnumKey(HKEY key, DWORD index, char* name, DWORD size) {
    return WithKey(key, [&](Registry& registry, int64_t id) {
        Statement subkey = TakeStep(registry, registry.subkeys, id, index,
                                    "SELECT folded, name FROM keys WHERE parent = ? AND folded > ? "
                                    "ORDER BY folded LIMIT 1 OFFSET ?");
        GiveName(subkey.GetText(1), name, size);
    });
}

LONG RegQueryInfoKey(HKEY key, char*, DWORD*, DWORD*, DWORD* subkeys, DWORD* longestSubkey, DWORD*,
                     DWORD* values, DWORD* longestValueName, DWORD* longestData, DWORD*,
                     FILETIME*) {
    return WithKey(key, [&](Registry& registry, int64_t id) {
        Extent keys = Measure(registry.Query("SELECT name, 0, '' FROM keys WHERE parent = ?", id));
        Extent entries =
            Measure(registry.Query("SELECT name, type, data FROM entries WHERE key = ?", id));
        const std::pair<DWORD*, DWORD> answers[] = {
            {subkeys, keys.count},
            {longestSubkey, keys.longestName},
            {values, entries.count},
            {longestValueName, entries.longestName},
            {longestData, entries.longestData},
        };
        for (auto [place, answer] : answers)
            if (place)
                *place = answer;
    });
}

LONG RegSetValueEx(HKEY key, const char* name, DWORD, DWORD type, const void* data, DWORD size) {
    return WithKey(key, [&](Registry& registry, int64_t id) {
        SetValue(registry, id, ValueName(name), type, {static_cast<const char*>(data), size});
    });
}

LONG RegQueryValueEx(HKEY key, const char* name, DWORD*, DWORD* type, void* data, DWORD* size) {
    return WithKey(key, [&](Registry& registry, int64_t id) {
        Statement value =
            registry.Query("SELECT type, data FROM entries WHERE key = ? AND folded = ?", id,
                           ValueName(name).folded);
        if (!value.Next())
            throw Failure{ERROR_FILE_NOT_FOUND};
        if (type)
            *type = value.GetNumber(0);
        GiveData(DataOf(value, 0), data, size);
    });
}

LONG RegDeleteValue(HKEY key, const char* name) {
    return WithKey(key, [&](Registry& registry, int64_t id) {
        if (!registry.Run("DELETE FROM entries WHERE key = ? AND folded = ?", id,
                          ValueName(name).folded))
            throw Failure{ERROR_FILE_NOT_FOUND};
    });
}

LONG RegEnumValue(HKEY key, DWORD index, char* name, DWORD* nameSize, DWORD*, DWORD* type,
                  void* data, DWORD* size) {
    return WithKey(key, [&](Registry& registry, int64_t id) {
        Statement value = TakeStep(registry, registry.values, id, index,
                                   "SELECT id, name, type, data FROM entries WHERE key = ? "
                                   "AND id > CAST(? AS INTEGER) ORDER BY id LIMIT 1 OFFSET ?");
        GiveName(value.GetText(1), name, *nameSize);
        if (type)
            *type = value.GetNumber(2);
        GiveData(DataOf(value, 2), data, size);
    });
}

// In a saved file, the key is the one that comes first.
LONG RegSaveKey(HKEY key, const char* file, SECURITY_ATTRIBUTES*) {
    return WithKey(key, [&](Registry& registry, int64_t id) {
        std::string path = HostPath(file ? file : "");
        if (path.empty())
            throw Failure{ERROR_PATH_NOT_FOUND};
        if (access(path.c_str(), F_OK) == 0)
            throw Failure{ERROR_ALREADY_EXISTS};
        try {
            Registry saved(path, Registry::kMake);
            saved.Change([&] { CopyContents(registry, id, saved, IdOf(HKEY_CLASSES_ROOT)); });
        } catch (const Failure&) {
            unlink(path.c_str());
            throw;
        }
    });
}

LONG RegRestoreKey(HKEY key, const char* file, DWORD flags) {
    if (flags & REG_WHOLE_HIVE_VOLATILE)
        return ERROR_PRIVILEGE_NOT_HELD;
    return WithKey(key, [&](Registry& registry, int64_t id) {
        std::string path = HostPath(file ? file : "");
        if (access(path.c_str(), F_OK) != 0)
            throw Failure{ERROR_FILE_NOT_FOUND};
        Registry saved(path, SQLITE_OPEN_READONLY);
        registry.Change([&] {
            registry.Run("DELETE FROM keys WHERE parent = ?", id);
            registry.Run("DELETE FROM entries WHERE key = ?", id);
            CopyContents(saved, IdOf(HKEY_CLASSES_ROOT), registry, id);
        });
    });
}

LONG RegLoadKey(HKEY, const char*, const char*) {
    return ERROR_PRIVILEGE_NOT_HELD;
}

LONG RegUnLoadKey(HKEY, const char*) {
    return ERROR_PRIVILEGE_NOT_HELD;
}
