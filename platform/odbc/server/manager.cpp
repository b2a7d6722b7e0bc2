#include "odbc/server/manager.h"

#include <dlfcn.h>
#include <type_traits>

namespace platform::odbc {

Manager::Manager(void* library) {
    auto find = [&](auto& function, const char* name) {
        void* address = library ? dlsym(library, name) : nullptr;
        function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(address);
        fIsWhole &= address != nullptr;
    };
    find(AllocHandle, "SQLAllocHandle");
    find(FreeHandle, "SQLFreeHandle");
    find(GetDiagRec, "SQLGetDiagRecW");
    find(SetEnvAttr, "SQLSetEnvAttr");
    find(DataSources, "SQLDataSourcesW");
    find(SetConnectAttr, "SQLSetConnectAttrW");
    find(GetConnectAttr, "SQLGetConnectAttrW");
    find(EndTran, "SQLEndTran");
    find(DriverConnect, "SQLDriverConnectW");
    find(Disconnect, "SQLDisconnect");
    find(GetInfo, "SQLGetInfoW");
    find(SetStmtAttr, "SQLSetStmtAttrW");
    find(FreeStmt, "SQLFreeStmt");
    find(Prepare, "SQLPrepareW");
    find(ExecDirect, "SQLExecDirectW");
    find(BindParameter, "SQLBindParameter");
    find(Execute, "SQLExecute");
    find(Cancel, "SQLCancel");
    find(RowCount, "SQLRowCount");
    find(NumResultCols, "SQLNumResultCols");
    find(DescribeCol, "SQLDescribeColW");
    find(ColAttribute, "SQLColAttributeW");
    find(BindCol, "SQLBindCol");
    find(Fetch, "SQLFetch");
    find(SetPos, "SQLSetPos");
    find(GetData, "SQLGetData");
    find(Tables, "SQLTablesW");
    find(Columns, "SQLColumnsW");
    find(ProcedureColumns, "SQLProcedureColumnsW");
    find(ColumnPrivileges, "SQLColumnPrivilegesW");
    find(PrimaryKeys, "SQLPrimaryKeysW");
    find(Procedures, "SQLProceduresW");
    find(TablePrivileges, "SQLTablePrivilegesW");
    find(ForeignKeys, "SQLForeignKeysW");
    find(Statistics, "SQLStatisticsW");
    find(GetTypeInfo, "SQLGetTypeInfoW");
}

const Manager* Manager::Get(Diagnostics& diagnostics) {
    // It stays, as the drivers that it loads may have threads.
    static const Manager& manager = *new Manager(dlopen("libodbc.so.2", RTLD_NOW | RTLD_LOCAL));
    if (manager.fIsWhole)
        return &manager;
    diagnostics.Add("IM003", "Database servers need the system's ODBC driver manager (unixodbc, "
                             "libodbc.so.2), which is not installed.");
    return nullptr;
}

std::string Manager::GetSetting(const std::string& source, const char* name) {
    using Read = int(const char* section, const char* key, const char* other, char* value, int size,
                     const char* file);
    // Drivers ask the same library.
    static void* const library = dlopen("libodbcinst.so.2", RTLD_NOW | RTLD_LOCAL);
    const auto read =
        library ? reinterpret_cast<Read*>(dlsym(library, "SQLGetPrivateProfileString")) : nullptr;
    char value[4096] = "";
    if (read && !source.empty())
        read(source.c_str(), name, "", value, sizeof value, "odbc.ini");
    return value;
}

Manager::Handle Manager::MakeEnvironment() const {
    constexpr int32_t kVersion = 200;
    Handle environment = nullptr;
    AllocHandle(kEnvironment, nullptr, &environment);
    // With version 2 the types of columns have the numbers that they have here.
    SetEnvAttr(environment, kVersion, reinterpret_cast<void*>(2), 0);
    return environment;
}

}  // namespace platform::odbc
