// The ODBC driver manager. VTransaction and VQuery work with it when their database is "ODBC", and
// an application that wants more from it than they offer calls its functions itself, with their
// handles:
//
//     VODBCDriver* driver = VODBCDriver::Load();
//     SWORD count = 0;
//     driver->SQLNumParams(reinterpret_cast<void*>(query.GetHandle()), &count);
#pragma once

#include "sqltypes.h"
#include "vdatacolumn.h"
#include "vmodule.h"
#include "vsemaphore.h"

#pragma GCC visibility push(default)

// A module with the functions of ODBC 2.x. There is one object for each name, which stays until it
// is unloaded.
class VODBCDriver : public VObject {
public:
    // The driver of that name, by default "ODBC32"; null when there is no such module.
    static VODBCDriver* Load(const char* name = nullptr);
    // Only for a driver that nobody uses any more. False when it isn't loaded.
    static bool Unload(const char* name = nullptr);

    VODBCDriver(const VString& name, const VModule& module) : fName(name), fModule(module) {}
    VODBCDriver(const VODBCDriver&) = delete;
    VODBCDriver& operator=(const VODBCDriver&) = delete;
    ~VODBCDriver() override;

    VString GetName() const { return fName; }

    // The environment that all connections share: made for the first who wants it, freed with the
    // last one. Null when there is none to be had.
    void* ReferenceEnvironment();
    bool UnreferenceEnvironment();

    // Whether all functions wait for each other, or those that fetch and tell errors. Neither is
    // needed with a driver that locks for itself.
    static bool GetLockAllCalls() { return _lockAllCalls; }
    static void SetLockAllCalls(bool lock) { _lockAllCalls = lock; }
    static bool GetLockFetchCalls() { return _lockFetchCalls; }
    static void SetLockFetchCalls(bool lock) { _lockFetchCalls = lock; }

    // Whether a function has done its work, which it may have something to say about.
    static bool Succeeds(short returnCode) { return returnCode == 0 || returnCode == 1; }

    // The names behind the numbers in errors: of functions, empty for an unknown one, and of what
    // they return, the number itself for an unknown one.
    static VString GetAPIName(int function);
    static VString GetRetcodeName(short returnCode);

    // Takes what the driver has to tell of the last call on a handle: of the statement, or else of
    // the connection, or else of the environment. The codes are those of that call.
    VArray<VDataError> FetchErrors(void* environment, void* connection, void* statement,
                                   long returnCode, long function) const;

    // Shows the first error of a list in a dialog, where the person may choose not to see it again.
    // False when there is none to show.
    static bool DisplayErrors(const VArray<VDataError>& errors);

private:
    static constexpr int kFunctions = 73;

    class FunctionBase {
    public:
        FunctionBase(VODBCDriver* driver, short number, const char* name);

        const char* GetName() const { return fName; }
        // By which errors name the function.
        short GetNumber() const { return fNumber; }

    protected:
        // What a call must hold; null when that is nothing.
        VBaseSemaphore* GetLock() const;

        VODBCDriver* const fDriver;
        const FARPROC fAddress;
        const char* const fName;
        const short fNumber;
        const bool fIsFetch;
    };

    const VString fName;
    VModule fModule;
    VCriticalSection fLock;
    void* fEnvironment = nullptr;
    int fEnvironmentCount = 0;
    const FunctionBase* fFunctions[kFunctions] = {};

    static inline std::atomic<bool> _lockAllCalls = false;
    static inline std::atomic<bool> _lockFetchCalls = false;

public:
    template <class Signature>
    class Function;

    // One that the module lacks answers SQL_ERROR (-1), and SQLError knows nothing of it.
    template <class... Arguments>
    class Function<short(Arguments...)> : public FunctionBase {
    public:
        using FunctionBase::FunctionBase;
        short operator()(Arguments... arguments) const {
            if (!fAddress)
                return -1;
            VSemaphoreLock lock(GetLock());
            return reinterpret_cast<short (*)(Arguments...)>(fAddress)(arguments...);
        }
    };

    // The form in which the functions take texts.
    using Text = const unsigned char*;
    static Text TextOf(const VString& text) { return reinterpret_cast<Text>(text.GetAnsiText()); }

    // --- The functions, with the numbers that ODBC gives them ---

#define VODBC_FUNCTION(number, name, ...)                                                          \
    const Function<short(__VA_ARGS__)> name{this, number, #name};

    VODBC_FUNCTION(1, SQLAllocConnect, void* environment, void** connection)
    VODBC_FUNCTION(2, SQLAllocEnv, void** environment)
    VODBC_FUNCTION(3, SQLAllocStmt, void* connection, void** statement)
    VODBC_FUNCTION(4, SQLBindCol, void* statement, UWORD column, SWORD type, void* buffer,
                   SDWORD size, SDWORD* lengths)
    VODBC_FUNCTION(5, SQLCancel, void* statement)
    VODBC_FUNCTION(6, SQLColAttributes, void* statement, UWORD column, UWORD attribute, void* text,
                   SWORD size, SWORD* length, SDWORD* number)
    VODBC_FUNCTION(7, SQLConnect, void* connection, Text source, SWORD sourceLength, Text user,
                   SWORD userLength, Text password, SWORD passwordLength)
    VODBC_FUNCTION(8, SQLDescribeCol, void* statement, UWORD column, unsigned char* name,
                   SWORD size, SWORD* length, SWORD* type, UDWORD* precision, SWORD* scale,
                   SWORD* nullable)
    VODBC_FUNCTION(9, SQLDisconnect, void* connection)
    VODBC_FUNCTION(10, SQLError, void* environment, void* connection, void* statement,
                   unsigned char* state, SDWORD* native, unsigned char* message, SWORD size,
                   SWORD* length)
    VODBC_FUNCTION(11, SQLExecDirect, void* statement, Text sql, SDWORD length)
    VODBC_FUNCTION(12, SQLExecute, void* statement)
    VODBC_FUNCTION(13, SQLFetch, void* statement)
    VODBC_FUNCTION(14, SQLFreeConnect, void* connection)
    VODBC_FUNCTION(15, SQLFreeEnv, void* environment)
    VODBC_FUNCTION(16, SQLFreeStmt, void* statement, UWORD option)
    VODBC_FUNCTION(17, SQLGetCursorName, void* statement, unsigned char* name, SWORD size,
                   SWORD* length)
    VODBC_FUNCTION(18, SQLNumResultCols, void* statement, SWORD* count)
    VODBC_FUNCTION(19, SQLPrepare, void* statement, Text sql, SDWORD length)
    VODBC_FUNCTION(20, SQLRowCount, void* statement, SDWORD* count)
    VODBC_FUNCTION(21, SQLSetCursorName, void* statement, Text name, SWORD length)
    VODBC_FUNCTION(22, SQLSetParam, void* statement, UWORD number, SWORD type, SWORD sqlType,
                   UDWORD precision, SWORD scale, void* buffer, SDWORD* length)
    VODBC_FUNCTION(23, SQLTransact, void* environment, void* connection, UWORD type)
    VODBC_FUNCTION(40, SQLColumns, void* statement, Text qualifier, SWORD qualifierLength,
                   Text owner, SWORD ownerLength, Text table, SWORD tableLength, Text column,
                   SWORD columnLength)
    VODBC_FUNCTION(41, SQLDriverConnect, void* connection, HWND parent, Text text, SWORD textLength,
                   unsigned char* completed, SWORD size, SWORD* length, UWORD completion)
    VODBC_FUNCTION(42, SQLGetConnectOption, void* connection, UWORD option, void* value)
    VODBC_FUNCTION(43, SQLGetData, void* statement, UWORD column, SWORD type, void* buffer,
                   SDWORD size, SDWORD* length)
    VODBC_FUNCTION(44, SQLGetFunctions, void* connection, UWORD function, UWORD* exists)
    VODBC_FUNCTION(45, SQLGetInfo, void* connection, UWORD type, void* value, SWORD size,
                   SWORD* length)
    VODBC_FUNCTION(46, SQLGetStmtOption, void* statement, UWORD option, void* value)
    VODBC_FUNCTION(47, SQLGetTypeInfo, void* statement, SWORD type)
    VODBC_FUNCTION(48, SQLParamData, void* statement, void** buffer)
    VODBC_FUNCTION(49, SQLPutData, void* statement, void* piece, SDWORD length)
    VODBC_FUNCTION(50, SQLSetConnectOption, void* connection, UWORD option, uintptr_t value)
    VODBC_FUNCTION(51, SQLSetStmtOption, void* statement, UWORD option, uintptr_t value)
    VODBC_FUNCTION(52, SQLSpecialColumns, void* statement, UWORD kind, Text qualifier,
                   SWORD qualifierLength, Text owner, SWORD ownerLength, Text table,
                   SWORD tableLength, UWORD scope, UWORD nullable)
    VODBC_FUNCTION(53, SQLStatistics, void* statement, Text qualifier, SWORD qualifierLength,
                   Text owner, SWORD ownerLength, Text table, SWORD tableLength, UWORD unique,
                   UWORD accuracy)
    VODBC_FUNCTION(54, SQLTables, void* statement, Text qualifier, SWORD qualifierLength,
                   Text owner, SWORD ownerLength, Text table, SWORD tableLength, Text types,
                   SWORD typesLength)
    VODBC_FUNCTION(55, SQLBrowseConnect, void* connection, Text text, SWORD textLength,
                   unsigned char* completed, SWORD size, SWORD* length)
    VODBC_FUNCTION(56, SQLColumnPrivileges, void* statement, Text qualifier, SWORD qualifierLength,
                   Text owner, SWORD ownerLength, Text table, SWORD tableLength, Text column,
                   SWORD columnLength)
    VODBC_FUNCTION(57, SQLDataSources, void* environment, UWORD direction, unsigned char* name,
                   SWORD nameSize, SWORD* nameLength, unsigned char* description,
                   SWORD descriptionSize, SWORD* descriptionLength)
    VODBC_FUNCTION(58, SQLDescribeParam, void* statement, UWORD number, SWORD* sqlType,
                   UDWORD* precision, SWORD* scale, SWORD* nullable)
    VODBC_FUNCTION(59, SQLExtendedFetch, void* statement, UWORD direction, SDWORD offset,
                   UDWORD* rows, UWORD* status)
    VODBC_FUNCTION(60, SQLForeignKeys, void* statement, Text primaryQualifier,
                   SWORD primaryQualifierLength, Text primaryOwner, SWORD primaryOwnerLength,
                   Text primaryTable, SWORD primaryTableLength, Text foreignQualifier,
                   SWORD foreignQualifierLength, Text foreignOwner, SWORD foreignOwnerLength,
                   Text foreignTable, SWORD foreignTableLength)
    VODBC_FUNCTION(61, SQLMoreResults, void* statement)
    VODBC_FUNCTION(62, SQLNativeSql, void* connection, Text sql, SDWORD length,
                   unsigned char* native, SDWORD size, SDWORD* nativeLength)
    VODBC_FUNCTION(63, SQLNumParams, void* statement, SWORD* count)
    VODBC_FUNCTION(64, SQLParamOptions, void* statement, UDWORD rows, UDWORD* row)
    VODBC_FUNCTION(65, SQLPrimaryKeys, void* statement, Text qualifier, SWORD qualifierLength,
                   Text owner, SWORD ownerLength, Text table, SWORD tableLength)
    VODBC_FUNCTION(66, SQLProcedureColumns, void* statement, Text qualifier, SWORD qualifierLength,
                   Text owner, SWORD ownerLength, Text procedure, SWORD procedureLength,
                   Text column, SWORD columnLength)
    VODBC_FUNCTION(67, SQLProcedures, void* statement, Text qualifier, SWORD qualifierLength,
                   Text owner, SWORD ownerLength, Text procedure, SWORD procedureLength)
    VODBC_FUNCTION(68, SQLSetPos, void* statement, UWORD row, UWORD operation, UWORD lock)
    VODBC_FUNCTION(69, SQLSetScrollOptions, void* statement, UWORD concurrency, SDWORD keysetSize,
                   UWORD rowsetSize)
    VODBC_FUNCTION(70, SQLTablePrivileges, void* statement, Text qualifier, SWORD qualifierLength,
                   Text owner, SWORD ownerLength, Text table, SWORD tableLength)
    VODBC_FUNCTION(71, SQLDrivers, void* environment, UWORD direction, unsigned char* description,
                   SWORD descriptionSize, SWORD* descriptionLength, unsigned char* attributes,
                   SWORD attributesSize, SWORD* attributesLength)
    VODBC_FUNCTION(72, SQLBindParameter, void* statement, UWORD number, SWORD direction, SWORD type,
                   SWORD sqlType, UDWORD precision, SWORD scale, void* buffer, SDWORD size,
                   SDWORD* length)

#undef VODBC_FUNCTION
};

// The last call on a connection or a statement, and what the driver tells about it. That is taken
// from the driver when somebody asks.
class VODBCErrors {
public:
    // The handles that errors are asked for with. Without a driver there are none.
    struct Source {
        const VODBCDriver* driver;
        void* environment;
        void* connection;
        void* statement = nullptr;
    };

    // Notes what a function returned; whether it did its work.
    bool Check(short returnCode, long function);
    // Takes an error that is none of the driver's; false.
    bool Fail(const VString& message);

    long GetCode(long* function) const;
    const VArray<VDataError>& GetList(const Source& source);
    // Takes what is told now for that of another call; whether there is an error in it.
    bool Fetch(const Source& source, long returnCode, long function);
    // Takes the first error out of the list; false, with empty results, when there is none.
    bool Take(const Source& source, VString* message, VString* state, long* native);

private:
    long fReturnCode = 0;
    long fFunction = 0;
    bool fIsFetched = true;
    VArray<VDataError> fList;
};

#pragma GCC visibility pop
