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

// Whether it names a server of the system's driver manager, rather than a file.
bool MeansServer(const ConnectText& items) {
    if (!items.Get("DRIVER").empty())
        return true;
    const std::string& source = items.Get("DSN");
    return !source.empty() && Source(source).Get("Database").empty() &&
           !Manager::GetSetting(source, "Driver").empty();
}

RETCODE Connect(Connection& connection, const ConnectText& items) {
    Diagnostics& diagnostics = connection.GetDiagnostics();
    if (connection.IsConnected())
        return diagnostics.Fail("08002", "The connection is already open.");
    if (MeansServer(items))
        return connection.ConnectServer(items);
    const std::string& source = items.Get("DSN");
    const std::string file = FindFile(items);
    if (file.empty())
        return diagnostics.Fail("IM002", source.empty() ? SystemText(kNoDatabaseNamedText)
                                                        : SystemText(kNoDataSourceText, {source}));
    std::string path = HostPath(file);
    if (path.empty())
        return diagnostics.Fail("08001", SystemText(kNoSuchPlaceText, {file}));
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

// What people may know a server by.
std::string NameOf(const ConnectText& items) {
    for (const char* key : {"DSN", "DATABASE"})
        if (const std::string& name = items.Get(key); !name.empty())
            return name;
    return items.Get("DRIVER");
}

// Has the person complete the items, after a text that tells why; false when they cancel.
bool Ask(HWND owner, const std::string& reason, ConnectText& items) {
    if (MeansServer(items))
        return AskForLogin(owner, reason, items);
    std::string file = FindFile(items);
    if (!AskForFile(owner, reason, file))
        return false;
    items.Set("DATABASE", file);
    return true;
}

// Without who says it.
std::string TakeMessage(Diagnostics& diagnostics) {
    UCHAR message[512];
    diagnostics.Take(nullptr, nullptr, message, sizeof message, nullptr);
    std::string text = reinterpret_cast<const char*>(message);
    for (size_t end; text.starts_with('[') && (end = text.find(']')) != text.npos;)
        text.erase(0, text.find_first_not_of(' ', end + 1));
    return text;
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
    // Most programs have nothing to ask, and needn't open a display for that.
    const auto mayAsk = [&] { return prompt != SQL_DRIVER_NOPROMPT && CanAnswerDialogs(); };
    const bool isServer = MeansServer(items);
    const std::string question = isServer ? SystemText(kWantsLoginText, {NameOf(items)})
                                 : FindFile(items).empty() ? ""
                                                           : SystemText(kWhichDatabaseText);
    std::string reason = prompt == SQL_DRIVER_PROMPT && mayAsk() ? question : "";
    bool wasAsked = false;
    for (;;) {
        // Nothing is locked while the person thinks.
        if (!reason.empty()) {
            if (!Ask(parent, reason, items))
                return SQL_NO_DATA_FOUND;
            reason.clear();
            wasAsked = true;
        }
        const RETCODE result = Call<Connection>(connection, [&](Connection& connection) {
            Diagnostics& diagnostics = connection.GetDiagnostics();
            RETCODE result = Connect(connection, items);
            if (result == SQL_SUCCESS)
                return Answer(items.Format(), completed, size, length, diagnostics);
            // Drivers may tell a wrong password as if the server weren't there.
            const bool mayHelp = diagnostics.Has(isServer ? "28000" : "IM002") ||
                                 (diagnostics.Has("08001") && (!isServer || wasAsked));
            if (mayHelp && mayAsk()) {
                reason = isServer && !wasAsked ? question : TakeMessage(diagnostics);
                diagnostics.Clear();  // whoever cancels has been told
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
