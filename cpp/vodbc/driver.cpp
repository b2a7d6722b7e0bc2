#include "vodbcdriver.h"

#include "sqlext.h"
#include "vvector.h"

namespace {

// The loaded drivers. Static objects of an application may use them until the end.
struct Drivers {
    VInlineCriticalSection lock;
    VVector<VODBCDriver> list;

    int Find(const char* name) const {
        int index = list.GetCount() - 1;
        while (index >= 0 && list[index]->GetName() != name)
            --index;
        return index;
    }
};

Drivers& GetDrivers() {
    static auto& drivers = *new Drivers;
    return drivers;
}

constexpr char kUsualName[] = "ODBC32";

}  // namespace

VODBCDriver* VODBCDriver::Load(const char* name) {
    name = name ? name : kUsualName;
    Drivers& drivers = GetDrivers();
    VSemaphoreLock lock(drivers.lock);
    if (VODBCDriver* driver = drivers.list[drivers.Find(name)])
        return driver;
    VModule module;
    if (!module.Load(name))
        return nullptr;
    auto* driver = new VODBCDriver(name, module);
    drivers.list.Append(driver);
    return driver;
}

bool VODBCDriver::Unload(const char* name) {
    Drivers& drivers = GetDrivers();
    VSemaphoreLock lock(drivers.lock);
    const int index = drivers.Find(name ? name : kUsualName);
    if (index < 0)
        return false;
    delete drivers.list.RemoveAt(index);
    return true;
}

VODBCDriver::~VODBCDriver() {
    fModule.Unload();
}

void* VODBCDriver::ReferenceEnvironment() {
    VSemaphoreLock lock(fLock);
    if (fEnvironmentCount > 0 || SQLAllocEnv(&fEnvironment) == SQL_SUCCESS)
        ++fEnvironmentCount;
    return fEnvironment;
}

bool VODBCDriver::UnreferenceEnvironment() {
    VSemaphoreLock lock(fLock);
    if (fEnvironmentCount > 0 && --fEnvironmentCount == 0) {
        SQLFreeEnv(fEnvironment);
        fEnvironment = nullptr;
    }
    return true;
}

// --- Functions ---

static bool Fetches(short number) {
    switch (number) {
    case 4:   // SQLBindCol
    case 10:  // SQLError
    case 13:  // SQLFetch
    case 43:  // SQLGetData
    case 59:  // SQLExtendedFetch
    case 68:  // SQLSetPos
        return true;
    default: return false;
    }
}

VODBCDriver::FunctionBase::FunctionBase(VODBCDriver* driver, short number, const char* name)
    : fDriver(driver), fAddress(driver->fModule.FindProcedure(name)), fName(name), fNumber(number),
      fIsFetch(Fetches(number)) {
    driver->fFunctions[number] = this;
}

VBaseSemaphore* VODBCDriver::FunctionBase::GetLock() const {
    return _lockAllCalls || (_lockFetchCalls && fIsFetch) ? &fDriver->fLock : nullptr;
}

VString VODBCDriver::GetAPIName(int function) {
    // One without a module knows the names as well.
    static const auto& names = *new VODBCDriver("", VModule());
    const bool isThere = function >= 0 && function < kFunctions && names.fFunctions[function];
    return isThere ? names.fFunctions[function]->GetName() : "";
}

VString VODBCDriver::GetRetcodeName(short returnCode) {
    switch (returnCode) {
    case SQL_SUCCESS: return "SQL_SUCCESS";
    case SQL_SUCCESS_WITH_INFO: return "SQL_SUCCESS_WITH_INFO";
    case 2: return "SQL_STILL_EXECUTING";
    case SQL_NEED_DATA: return "SQL_NEED_DATA";
    case SQL_NO_DATA_FOUND: return "SQL_NO_DATA_FOUND";
    case SQL_ERROR: return "SQL_ERROR";
    case SQL_INVALID_HANDLE: return "SQL_INVALID_HANDLE";
    }
    VString number;
    number.Sprintf("%d", returnCode);
    return number;
}

// --- Errors ---

VArray<VDataError> VODBCDriver::FetchErrors(void* environment, void* connection, void* statement,
                                            long returnCode, long function) const {
    VArray<VDataError> errors;
    if (!environment)
        return errors;
    for (;;) {
        unsigned char state[12] = "", message[513] = "";
        SDWORD native = 0;
        if (!Succeeds(SQLError(environment, connection, statement, state, &native, message,
                               sizeof message, nullptr)))
            return errors;
        const int count = errors.GetCount();
        errors.SetCount(count + 1);
        errors[count] =
            VDataError(returnCode, function, true, reinterpret_cast<const char*>(message),
                       reinterpret_cast<const char*>(state), native);
    }
}

bool VODBCErrors::Check(short returnCode, long function) {
    fReturnCode = returnCode;
    fFunction = function;
    fIsFetched = false;
    return VODBCDriver::Succeeds(returnCode);
}

bool VODBCErrors::Fail(const VString& message) {
    fReturnCode = VDataError::kMessageOnly;
    fFunction = 0;
    fIsFetched = true;
    fList = VDataError(message);
    return false;
}

long VODBCErrors::GetCode(long* function) const {
    if (function)
        *function = fFunction;
    return fReturnCode;
}

const VArray<VDataError>& VODBCErrors::GetList(const Source& source) {
    if (!fIsFetched)
        Fetch(source, fReturnCode, fFunction);
    return fList;
}

bool VODBCErrors::Fetch(const Source& source, long returnCode, long function) {
    fReturnCode = returnCode;
    fFunction = function;
    fIsFetched = source.driver && source.environment;
    fList = fIsFetched && returnCode != SQL_SUCCESS
                ? source.driver->FetchErrors(source.environment, source.connection,
                                             source.statement, returnCode, function)
                : VDataError::GetNullErrorArray();
    return std::as_const(fList)[0].GetErrorCode() != 0;
}

bool VODBCErrors::Take(const Source& source, VString* message, VString* state, long* native) {
    const VArray<VDataError> list =
        fReturnCode == SQL_SUCCESS ? VDataError::GetNullErrorArray() : GetList(source);
    const VDataError& first = list[0];  // an empty one if there is none
    if (message)
        *message = first.GetErrorMessage();
    if (state)
        *state = first.GetSQLState();
    if (native)
        *native = first.GetNativeCode();
    if (first.GetErrorCode() == 0)
        return false;
    for (int i = 1; i < list.GetCount(); ++i)
        fList[i - 1] = list[i];
    fList.SetCount(list.GetCount() - 1);
    return true;
}
