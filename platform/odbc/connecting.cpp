#include <algorithm>
#include <filesystem>

#include "kernel/paths.h"
#include "kernel/resources.h"
#include "kernel/text.h"
#include "odbc/calls.h"
#include "odbc/connecttext.h"
#include "odbc/login.h"
#include "odbc/server/manager.h"
#include "odbc/statement.h"
#include "res/texts.h"
#include "user/dialogs/modal.h"
#include "winreg.h"

using namespace platform;
using namespace platform::odbc;

namespace {

constexpr char kSources[] = "Software\\ODBC\\ODBC.INI";

// A data source, as the registry has it.
class Source {
public:
    explicit Source(const std::string& name) {
        std::string key = std::string(kSources) + "\\" + name;
        if (name.find('\\') == name.npos)
            RegOpenKeyEx(HKEY_CURRENT_USER, key.c_str(), 0, KEY_READ, &fKey);
    }
    Source(const Source&) = delete;
    Source& operator=(const Source&) = delete;
    ~Source() { RegCloseKey(fKey); }

    bool Exists() const { return fKey != nullptr; }

    std::string Get(const char* value) const {
        DWORD type, size = 0;
        if (RegQueryValueEx(fKey, value, nullptr, &type, nullptr, &size) != ERROR_SUCCESS ||
            type != REG_SZ)
            return {};
        std::string text(size, '\0');
        RegQueryValueEx(fKey, value, nullptr, nullptr, text.data(), &size);
        return text.c_str();
    }

private:
    HKEY fKey = nullptr;
};

// The file that a text names, by itself or by its data source.
std::string FindFile(const ConnectText& items) {
    const std::string& source = items.Get("DSN");
    const std::string& database = items.Get("DATABASE");
    return database.empty() && !source.empty() ? Source(source).Get("Database") : database;
}

RETCODE Connect(Connection& connection, const ConnectText& items) {
    Diagnostics& diagnostics = connection.GetDiagnostics();
    if (connection.IsConnected())
        return diagnostics.Fail("08002", "The connection is already open.");
    const std::string& source = items.Get("DSN");
    std::string database = items.Get("DATABASE");
    bool isServer = !items.Get("DRIVER").empty();
    if (!source.empty()) {
        Source known(source);
        if (database.empty())
            database = known.Get("Database");
        isServer |= !known.Exists() || database.empty();  // the system's driver manager may know it
    }
    if (isServer) {
        RETCODE result = connection.ConnectServer(source, items);
        if (result == SQL_SUCCESS || !diagnostics.Has("IM00") || !items.Get("DRIVER").empty())
            return result;
        diagnostics.Clear();
        if (database.empty())
            return diagnostics.Fail("IM002", SystemText(kNoDataSourceText, {source}));
    }
    if (database.empty())
        return diagnostics.Fail("IM002", SystemText(kNoDatabaseNamedText));
    std::string path = HostPath(database);
    if (path.empty())
        return diagnostics.Fail("08001", SystemText(kNoSuchPlaceText, {database}));
    // What begins with a slash can't be taken for anything else than a file.
    return connection.Connect(source, std::filesystem::absolute(path));
}

using SourceList = std::vector<std::pair<std::string, std::string>>;  // names and descriptions

// The registry's sources that name a file.
void AddFiles(SourceList& found) {
    HKEY sources;
    if (RegOpenKeyEx(HKEY_CURRENT_USER, kSources, 0, KEY_READ, &sources) != ERROR_SUCCESS)
        return;
    char key[256];
    for (DWORD i = 0; RegEnumKey(sources, i, key, sizeof key) == ERROR_SUCCESS; ++i)
        if (Source source(key); !source.Get("Database").empty())
            found.emplace_back(key, source.Get("Description"));
    RegCloseKey(sources);
}

// Those of the system's driver manager, as far as their names are new.
void AddServers(SourceList& found) {
    Diagnostics ignored;
    const Manager* manager = Manager::Get(ignored);
    const Manager::Handle environment = manager ? manager->MakeEnvironment() : nullptr;
    if (!environment)
        return;
    char16_t name[256] = u"", description[256] = u"";
    short length;
    for (uint16_t direction = SQL_FETCH_FIRST;
         manager->DataSources(environment, direction, name, std::size(name), &length, description,
                              std::size(description), &length) == SQL_SUCCESS;
         direction = SQL_FETCH_NEXT) {
        const std::string text = AnsiFromWide(name);
        if (std::ranges::find(found, text, &SourceList::value_type::first) == found.end())
            found.emplace_back(text, AnsiFromWide(description));
    }
    manager->FreeHandle(Manager::kEnvironment, environment);
}

template <class T>
RETCODE TakeRecord(HANDLE handle, UCHAR* state, SDWORD* nativeError, UCHAR* message, SWORD size,
                   SWORD* length) {
    Ref<T> object = FromHandle<T>(handle);
    if (!object)
        return SQL_INVALID_HANDLE;
    std::lock_guard lock(object->GetMutex());
    return object->GetDiagnostics().Take(state, nativeError, message, size, length);
}

}  // namespace

RETCODE SQLAllocEnv(HENV* environment) {
    Ref<Environment> made = new Environment;
    *environment = made->handle = MakeHandle(made);
    return *environment ? SQL_SUCCESS : SQL_ERROR;
}

RETCODE SQLFreeEnv(HENV environment) {
    return Call<Environment>(environment, [&](Environment& found) -> RETCODE {
        if (!found.connections.empty())
            return found.GetDiagnostics().Fail("S1010", "The environment has connections.");
        TakeHandle(environment);
        return SQL_SUCCESS;
    });
}

RETCODE SQLAllocConnect(HENV environment, HDBC* connection) {
    *connection = nullptr;
    return Call<Environment>(environment, [&](Environment& environment) -> RETCODE {
        *connection = MakeHandle(Ref<Object>(new Connection(&environment)));
        if (!*connection)
            return environment.GetDiagnostics().Fail("S1001", "There are too many handles.");
        environment.connections.push_back(*connection);
        return SQL_SUCCESS;
    });
}

RETCODE SQLFreeConnect(HDBC connection) {
    return Call<Connection>(connection, [&](Connection& found) -> RETCODE {
        if (found.IsConnected())
            return found.GetDiagnostics().Fail("S1010", "The connection is open.");
        Environment& environment = found.GetEnvironment();
        std::lock_guard lock(environment.GetMutex());
        std::erase(environment.connections, connection);
        TakeHandle(connection);
        return SQL_SUCCESS;
    });
}

RETCODE SQLConnect(HDBC connection, const UCHAR* source, SWORD sourceLength, const UCHAR* user,
                   SWORD userLength, const UCHAR* password, SWORD passwordLength) {
    return Call<Connection>(connection, [&](Connection& connection) {
        ConnectText items("");
        items.Add("DSN", TextOf(source, sourceLength));
        items.Add("UID", TextOf(user, userLength));
        items.Add("PWD", TextOf(password, passwordLength));
        return Connect(connection, items);
    });
}

RETCODE SQLDriverConnect(HDBC connection, HWND parent, const UCHAR* text, SWORD textLength,
                         UCHAR* completed, SWORD size, SWORD* length, UWORD prompt) {
    ConnectText items(TextOf(text, textLength));
    const bool mayAsk =
        prompt != SQL_DRIVER_NOPROMPT && items.Get("DRIVER").empty() && CanAnswerDialogs();
    std::string file = FindFile(items);
    std::string reason = mayAsk && prompt == SQL_DRIVER_PROMPT && !file.empty()
                             ? SystemText(kWhichDatabaseText)
                             : "";
    for (;;) {
        // Nothing is locked while the person thinks.
        if (!reason.empty()) {
            if (!AskForFile(parent, reason, file))
                return SQL_NO_DATA_FOUND;
            items.Set("DATABASE", file);
            reason.clear();
        }
        const RETCODE result = Call<Connection>(connection, [&](Connection& connection) {
            Diagnostics& diagnostics = connection.GetDiagnostics();
            RETCODE result = Connect(connection, items);
            if (result == SQL_SUCCESS)
                return Answer(items.Format(), completed, size, length, diagnostics);
            // Servers have logins of their own.
            if (mayAsk &&
                (diagnostics.Has("IM002") || (diagnostics.Has("08001") && !file.empty()))) {
                UCHAR message[512];
                diagnostics.Take(nullptr, nullptr, message, sizeof message, nullptr);
                reason = reinterpret_cast<const char*>(message);
                reason.erase(0, reason.find("] ") + 2);  // who says it
            }
            return result;
        });
        if (reason.empty())
            return result;
    }
}

RETCODE SQLDisconnect(HDBC connection) {
    return Call<Connection>(connection, [](Connection& connection) -> RETCODE {
        if (!connection.IsConnected())
            return connection.GetDiagnostics().Fail("08003", "The connection is not open.");
        connection.Disconnect();
        return SQL_SUCCESS;
    });
}

RETCODE SQLTransact(HENV environment, HDBC connection, UWORD type) {
    if (connection)
        return Call<Connection>(connection, [&](Connection& connection) -> RETCODE {
            Diagnostics& diagnostics = connection.GetDiagnostics();
            if (!connection.IsConnected())
                return diagnostics.Fail("08003", "The connection is not open.");
            if (type > SQL_ROLLBACK)
                return diagnostics.Fail("S1012", "A transaction is committed or rolled back.");
            return connection.EndTransaction(type == SQL_COMMIT, diagnostics) ? SQL_SUCCESS
                                                                              : SQL_ERROR;
        });

    std::vector<HDBC> connections;
    RETCODE result = Call<Environment>(environment, [&](Environment& environment) -> RETCODE {
        connections = environment.connections;
        return SQL_SUCCESS;
    });
    for (HDBC each : connections)
        if (SQLTransact(nullptr, each, type) == SQL_ERROR)
            result = SQL_ERROR;
    return result;
}

RETCODE SQLDataSources(HENV environment, UWORD direction, UCHAR* name, SWORD nameSize,
                       SWORD* nameLength, UCHAR* description, SWORD descriptionSize,
                       SWORD* descriptionLength) {
    return Call<Environment>(environment, [&](Environment& environment) -> RETCODE {
        if (direction == SQL_FETCH_FIRST)
            environment.nextSource = 0;
        SourceList sources;
        AddFiles(sources);
        AddServers(sources);
        if (environment.nextSource >= sources.size())
            return SQL_NO_DATA_FOUND;
        const auto& [sourceName, sourceDescription] = sources[environment.nextSource++];
        Diagnostics& diagnostics = environment.GetDiagnostics();
        return std::max(Answer(sourceName, name, nameSize, nameLength, diagnostics),
                        Answer(sourceDescription, description, descriptionSize, descriptionLength,
                               diagnostics));
    });
}

RETCODE SQLError(HENV environment, HDBC connection, HSTMT statement, UCHAR* state,
                 SDWORD* nativeError, UCHAR* message, SWORD size, SWORD* length) {
    if (statement)
        return TakeRecord<Statement>(statement, state, nativeError, message, size, length);
    if (connection)
        return TakeRecord<Connection>(connection, state, nativeError, message, size, length);
    return TakeRecord<Environment>(environment, state, nativeError, message, size, length);
}
