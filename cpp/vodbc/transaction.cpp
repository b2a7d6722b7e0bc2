#include "vodbctransaction.h"

#include <utility>

#include "sqlext.h"

static const bool isRegistered = [] {
    VTransactionFactory::Register([](const VString& name, VTransaction* facade) -> VTransaction* {
        return VString::Compare(name, "ODBC", false) == 0 ? new VODBCTransaction(facade) : nullptr;
    });
    return true;
}();

VODBCTransaction::~VODBCTransaction() {
    VODBCTransaction::Destroy();
}

void VODBCTransaction::DeleteSelf() {
    Operation operation(*this);
    fIsAbandoned = true;
}

bool VODBCTransaction::SetDBMSName(const VString& name) {
    return VString::Compare(name, "ODBC", false) == 0;
}

bool VODBCTransaction::Create(const VString& dbmsName) {
    return SetDBMSName(dbmsName) && Create(0, 0);
}

bool VODBCTransaction::Create(uintptr_t environment, uintptr_t connection) {
    Destroy();
    return SetEnvironmentHandle(environment) && SetConnectionHandle(connection);
}

bool VODBCTransaction::Destroy() {
    const bool isDisconnected = Disconnect(true);
    FreeConnection();
    FreeEnvironment();
    fDriver = nullptr;
    return isDisconnected;
}

// --- Handles ---

bool VODBCTransaction::LoadDriver() {
    if (!fDriver)
        fDriver = VODBCDriver::Load();
    return fDriver;
}

uintptr_t VODBCTransaction::GetEnvironmentHandle() const {
    return reinterpret_cast<uintptr_t>(fEnvironment);
}

bool VODBCTransaction::SetEnvironmentHandle(uintptr_t handle) {
    auto* environment = reinterpret_cast<void*>(handle);
    Disconnect(true);
    if (!LoadDriver())
        return false;
    if (fEnvironment && (environment ? environment == fEnvironment : fOwnsEnvironment))
        return true;

    void* itsEnvironment = environment;
    if (fConnection)
        fDriver->SQLGetInfo(fConnection, SQL_DRIVER_HENV, &itsEnvironment, sizeof itsEnvironment,
                            nullptr);
    const bool needsConnection = itsEnvironment != environment;
    if (needsConnection)
        FreeConnection();
    FreeEnvironment();
    fEnvironment = environment ? environment : fDriver->ReferenceEnvironment();
    fOwnsEnvironment = !environment && fEnvironment;
    return fEnvironment && (!needsConnection || AllocateConnection());
}

void VODBCTransaction::FreeEnvironment() {
    if (std::exchange(fOwnsEnvironment, false))
        fDriver->UnreferenceEnvironment();
    fEnvironment = nullptr;
}

uintptr_t VODBCTransaction::GetConnectionHandle() const {
    return reinterpret_cast<uintptr_t>(fConnection);
}

bool VODBCTransaction::SetConnectionHandle(uintptr_t handle) {
    auto* connection = reinterpret_cast<void*>(handle);
    Disconnect(true);
    if (!LoadDriver())
        return false;
    if (connection && connection == fConnection)
        return true;
    FreeConnection();
    fConnection = connection;
    return connection || ((fEnvironment || SetEnvironmentHandle(0)) && AllocateConnection());
}

bool VODBCTransaction::AllocateConnection() {
    Call(fDriver->SQLAllocConnect, fEnvironment, &fConnection);
    fOwnsConnection = fConnection;
    return fConnection;
}

void VODBCTransaction::FreeConnection() {
    if (std::exchange(fOwnsConnection, false))
        Call(fDriver->SQLFreeConnect, fConnection);
    fConnection = nullptr;
}

// --- What is kept for connecting, or for the application ---

#define VODBC_PROPERTY(Type, Name)                                                                 \
    bool VODBCTransaction::Set##Name(Type value) {                                                 \
        f##Name = value;                                                                           \
        return true;                                                                               \
    }

VODBC_PROPERTY(const VString&, DataSource)
VODBC_PROPERTY(const VString&, Userid)
VODBC_PROPERTY(const VString&, Password)
VODBC_PROPERTY(const VString&, ConnectParams)
VODBC_PROPERTY(VTLoginPrompt, LoginPrompt)
VODBC_PROPERTY(const VString&, ServerName)
VODBC_PROPERTY(const VString&, LoginID)
VODBC_PROPERTY(const VString&, LoginPassword)
VODBC_PROPERTY(bool, DisplayErrorDialog)
VODBC_PROPERTY(bool, DisplayWarningDialog)

// --- Errors ---

long VODBCTransaction::GetErrorCode(long* function) const {
    return fErrors.GetCode(function);
}

VArray<VDataError> VODBCTransaction::GetErrorList() const {
    return fErrors.GetList(GetErrorSource());
}

bool VODBCTransaction::GetErrorInfo(VString* message, VString* state, long* native) const {
    return fErrors.Take(GetErrorSource(), message, state, native);
}

bool VODBCTransaction::FetchErrors(long returnCode, long function) {
    return fErrors.Fetch(GetErrorSource(), returnCode, function);
}
