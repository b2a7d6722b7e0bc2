#include <string>
#include <string_view>
#include <vector>

#include "sqlext.h"
#include "vodbctransaction.h"
#include "vwindow.h"

namespace {

constexpr char kUserKey[] = "UID";
constexpr char kPasswordKey[] = "PWD";
constexpr char kSourceKey[] = "DSN";

// "KEY=value" in a text for SQLDriverConnect.
struct Item {
    bool IsOf(const char* name) const { return VString::Compare(key, name, false) == 0; }

    VString key;
    VString text;  // as it was written
    VString value;
};

std::string_view Trimmed(std::string_view text) {
    while (text.starts_with(' '))
        text.remove_prefix(1);
    while (text.ends_with(' '))
        text.remove_suffix(1);
    return text;
}

VString StringOf(std::string_view text) {
    return std::string(text).c_str();
}

// The end of the value at the start of the text. One in braces may have anything in it.
size_t FindEnd(std::string_view text) {
    size_t end = 0;
    if (Trimmed(text).starts_with('{'))
        while ((end = text.find('}', end)) < text.size() && text.substr(end + 1).starts_with('}'))
            end += 2;
    return std::min(text.find(';', end), text.size());
}

std::string Unbraced(std::string_view value) {
    if (!value.starts_with('{') || !value.ends_with('}') || value.size() < 2)
        return std::string(value);
    std::string plain;
    for (size_t i = 1; i < value.size() - 1; i += value[i] == '}' ? 2 : 1)
        plain += value[i];
    return plain;
}

// What braces keep together: values that would end early or lose something otherwise.
VString Braced(const VString& text) {
    const std::string_view value = text.GetAnsiText();
    if (value.find_first_of(";{}") == value.npos && Trimmed(value) == value)
        return text;
    std::string braced = "{";
    for (char c : value)
        braced.append(c == '}' ? 2 : 1, c);
    return (braced + '}').c_str();
}

// What has no "=" is nothing that a driver understands.
std::vector<Item> ItemsOf(const VString& connectText) {
    std::vector<Item> items;
    for (std::string_view rest = connectText.GetAnsiText(); !rest.empty();) {
        const size_t mark = rest.find_first_of("=;");
        const bool hasValue = mark != rest.npos && rest[mark] == '=';
        const size_t end =
            hasValue ? mark + 1 + FindEnd(rest.substr(mark + 1)) : std::min(mark, rest.size());
        if (hasValue)
            items.push_back({StringOf(Trimmed(rest.substr(0, mark))),
                             StringOf(Trimmed(rest.substr(0, end))),
                             Unbraced(Trimmed(rest.substr(mark + 1, end - mark - 1))).c_str()});
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return items;
}

}  // namespace

VString VODBCTransaction::GetConnectParams() const {
    VString shown("");
    bool hasPassword = false;
    for (const Item& item : ItemsOf(fConnectParams)) {
        // Drivers take both names.
        const bool isPassword = item.IsOf(kPasswordKey) || item.IsOf("Password");
        hasPassword |= isPassword;
        if (!isPassword)
            shown += item.text + ";";
    }
    return hasPassword ? shown : fConnectParams;
}

VString VODBCTransaction::BuildConnectStr() const {
    VString text("");
    auto add = [&](const char* key, const VString& value) {
        text += VString(key) + "=" + Braced(value) + ";";
    };
    add(kUserKey, fUserid);
    add(kPasswordKey, fPassword);
    add(kSourceKey, fDataSource);
    return text + fConnectParams;
}

// Takes over what the driver has completed, and keeps the parameters that it doesn't return.
void VODBCTransaction::SplitConnectStr(const VString& completed) {
    std::vector<Item> parameters;
    auto add = [&](const Item& item) {
        for (const Item& parameter : parameters)
            if (parameter.IsOf(item.key.GetAnsiText()))
                return;
        parameters.push_back(item);
    };
    auto isLogin = [](const Item& item) {
        return item.IsOf(kUserKey) || item.IsOf(kPasswordKey) || item.IsOf(kSourceKey);
    };
    for (const Item& item : ItemsOf(completed)) {
        if (!isLogin(item))
            add(item);
        else
            (item.IsOf(kUserKey)       ? fUserid
             : item.IsOf(kPasswordKey) ? fPassword
                                       : fDataSource) = item.value;
    }
    for (const Item& item : ItemsOf(fConnectParams)) {
        if (!isLogin(item))
            add(item);
        else if (item.IsOf(kPasswordKey) && fPassword.GetEmpty())
            fPassword = item.value;  // drivers needn't return it, but the next connect wants it
    }

    fConnectParams = "";
    for (const Item& parameter : parameters)
        fConnectParams += parameter.text + ";";
}

bool VODBCTransaction::Connect(VWindow* parent, bool driverConnect) {
    Operation operation(*this);
    Disconnect(true);
    if (fIsDisconnecting || fIsAbandoned)
        return fErrors.Fail("The transaction is being disconnected.");
    if (!fConnection && !Create(0, 0))
        return false;
    if (driverConnect) {
        unsigned char completed[4096] = "";
        SWORD length = 0;
        const VString text = BuildConnectStr();
        const HWND owner = parent ? parent->GetHandle() : nullptr;
        if (!Call(fDriver->SQLDriverConnect, fConnection, owner, VODBCDriver::TextOf(text), SQL_NTS,
                  completed, sizeof completed, &length, static_cast<UWORD>(fLoginPrompt)))
            return false;
        // Items that were cut would not connect again.
        if (length < static_cast<SWORD>(sizeof completed))
            SplitConnectStr(reinterpret_cast<const char*>(completed));
    }
    fIsConnected = true;
    NotifyAllQueries(ConnectEvent);
    return fIsConnected;
}

bool VODBCTransaction::Disconnect(bool callDriver) {
    Operation operation(*this);
    bool isDone = true;
    if (fIsConnected) {
        const bool wasDisconnecting = std::exchange(fIsDisconnecting, true);
        NotifyAllQueries(DisconnectEvent);
        fIsDisconnecting = wasDisconnecting;
    }
    if (fIsConnected) {  // unless a handler has done it
        isDone = !callDriver || Call(fDriver->SQLDisconnect, fConnection);
        fIsConnected = false;
    }
    fInformation = {};
    return isDone;
}

void VODBCTransaction::NotifyAllQueries(VEventID id) {
    if (fFacade && !fIsAbandoned)
        fFacade->NotifyQueries(id, nullptr);
    NotifyQueries(id, nullptr);
}

bool VODBCTransaction::GetDataSourceInfo(VString* name, VString* description, bool first) {
    if (!fDriver)
        return false;
    unsigned char itsName[256] = "", itsDescription[1024] = "";
    if (!Call(fDriver->SQLDataSources, fEnvironment, first ? SQL_FETCH_FIRST : SQL_FETCH_NEXT,
              itsName, sizeof itsName, nullptr, itsDescription, sizeof itsDescription, nullptr))
        return false;
    if (name)
        *name = reinterpret_cast<const char*>(itsName);
    if (description)
        *description = reinterpret_cast<const char*>(itsDescription);
    return true;
}

// --- Changes ---

bool VODBCTransaction::Commit() {
    Operation operation(*this);
    NotifyAllQueries(DataRequestEvent);
    const bool isDone = Transact(SQL_COMMIT);
    if (!isDone)
        TellOfRollback();  // there may have been one
    return isDone;
}

bool VODBCTransaction::Rollback() {
    Operation operation(*this);
    NotifyAllQueries(DataRequestEvent);
    const bool isDone = Transact(SQL_ROLLBACK);
    TellOfRollback();
    return isDone;
}

void VODBCTransaction::TellOfRollback() {
    Operation operation(*this);
    ++fRollbacks;
    const VODBCErrors errors = fErrors;  // for whoever asks why
    NotifyAllQueries(DataAvailableEvent);
    fErrors = errors;
}

bool VODBCTransaction::Transact(UWORD type) {
    return fConnection && Call(fDriver->SQLTransact, fEnvironment, fConnection, type);
}
