// Connections to databases. Queries are attached to a transaction and run on it:
//
//     VTransaction company;
//     company.Create("ODBC");
//     company.SetDataSource("Company");
//     if (!company.Connect())
//         tell(company.GetErrorList()[0].GetErrorMessage());
//
// A data source is one of the system's odbc.ini, or a file that the value "Database" names in the
// registry's key HKEY_CURRENT_USER, "Software\\ODBC\\ODBC.INI\\Company". A program that knows its
// file needs none, but SetConnectParams("DATABASE=company.db").
//
// The work is done by an implementation, which is chosen by the name of the database system: "ODBC"
// unless another one is set. Without one, operations answer false, 0 or an empty text unless told
// otherwise.
#pragma once

#include "vquery.h"
#include "vvector.h"

#pragma GCC visibility push(default)

enum class VTAccessMode { Unknown = -1, ReadWrite = 0, ReadOnly = 1 };

enum class VTIsolationLevel {
    Unknown = -1,
    ReadUncommitted = 1,
    ReadCommitted = 2,
    RepeatableRead = 4,
    Serializable = 8,
    Versioning = 16,
};

// Whether scrolling is left to the driver.
enum class VTCursorDriver { IfNeeded, Always, Never };

// When the person is asked for what is missing to connect.
enum class VTLoginPrompt { Never, Complete, Always, CompleteRequired };

// What a driver takes files for.
enum class VTFileUsage { None, Table, Qualifier };
enum class VTQualifierLocation { Start = 1, End = 2 };

// Options by the numbers that drivers know them by.
enum class VTOptionID : unsigned long {
    AccessMode = 101,
    AutoCommit = 102,
    LoginTimeout = 103,  // in seconds, for servers that don't answer and files that are locked
    Trace = 104,
    TraceFile = 105,
    TranslateDLL = 106,
    TranslateOption = 107,
    IsolationLevel = 108,
    CurrentQualifier = 109,
    ODBCCursors = 110,
    QuietMode = 111,
    PacketSize = 112,
};

enum class VTListType {
    ColumnPrivileges = 1,
    Columns,
    ForeignKeys,
    Indexes,
    PrimaryKeys,
    ProcedureColumns,
    Procedures,
    TablePrivileges,
    Tables,
};

// What a list is to be about; an empty text stands for everything.
struct VTListSource {
    VString Qualifier = "";
    VString Owner = "";
    VString Name = "";
    VString Column = "";
    VString TableType = "";
};

class VTransaction : public VObject {
    VCLASS(VTransaction, VObject)
public:
    VTransaction() = default;
    VTransaction(const VTransaction&) = delete;
    VTransaction& operator=(const VTransaction&) = delete;
    // Detaches the queries.
    ~VTransaction() override;

    // Whether bookmarks stay right while one scrolls.
    bool GetSupportsBookmarks() const;

    // Put what there is in the database into a query: its columns are those that drivers return for
    // such a list.
    bool ListColumnPrivileges(VQuery& query, const VString& qualifier, const VString& owner,
                              const VString& table, const VString& column);
    bool ListColumns(VQuery& query, const VString& qualifier, const VString& owner,
                     const VString& table, const VString& column);
    bool ListForeignKeys(VQuery& query, const VString& primaryQualifier,
                         const VString& primaryOwner, const VString& primaryTable,
                         const VString& foreignQualifier, const VString& foreignOwner,
                         const VString& foreignTable);
    // With `ensure` the numbers are exact, at whatever cost.
    bool ListIndexes(VQuery& query, const VString& qualifier, const VString& owner,
                     const VString& table, bool unique, bool ensure);
    bool ListPrimaryKeys(VQuery& query, const VString& qualifier, const VString& owner,
                         const VString& table);
    bool ListProcedureColumns(VQuery& query, const VString& qualifier, const VString& owner,
                              const VString& procedure, const VString& column);
    bool ListProcedures(VQuery& query, const VString& qualifier, const VString& owner,
                        const VString& procedure);
    bool ListTablePrivileges(VQuery& query, const VString& qualifier, const VString& owner,
                             const VString& table);
    bool ListTables(VQuery& query, const VString& qualifier, const VString& owner,
                    const VString& table, const VString& tableType);

    // --- Connecting ---

    // Asks the person, under the parent, for what is missing. A password that they type isn't kept,
    // so they are asked again the next time. Without `driverConnect` the application has connected
    // the handle itself, and the queries are told.
    virtual bool Connect(VWindow* parent = nullptr, bool driverConnect = true);
    virtual bool Disconnect(bool callDriver = true);
    virtual bool GetConnected() const;

    virtual VString GetDataSource() const;
    virtual bool SetDataSource(const VString& name);
    virtual VString GetUserid() const;
    virtual bool SetUserid(const VString& user);
    virtual VString GetPassword() const;
    virtual bool SetPassword(const VString& password);
    // What else the driver wants to know: "KEY=value;KEY=value".
    virtual VString GetConnectParams() const;
    virtual bool SetConnectParams(const VString& parameters);
    // For systems whose servers ask for a login of their own.
    virtual VString GetServerName() const;
    virtual bool SetServerName(const VString& name);
    virtual VString GetLoginID() const;
    virtual bool SetLoginID(const VString& user);
    virtual VString GetLoginPassword() const;
    virtual bool SetLoginPassword(const VString& password);
    virtual VTLoginPrompt GetLoginPrompt() const;
    virtual bool SetLoginPrompt(VTLoginPrompt prompt);
    virtual bool GetDataSourceInfo(VString* name, VString* description, bool first);

    // --- Changes ---

    // Whether each change is kept at once, as it is at first. Otherwise Commit keeps all since the
    // last one; what isn't committed is lost when the transaction disconnects.
    virtual bool GetAutoCommit() const;
    virtual bool SetAutoCommit(bool autoCommit);
    // Open queries keep their places. After a Rollback their controls show the old values again,
    // and what is being typed stays.
    virtual bool Commit();
    virtual bool Rollback();
    virtual VTIsolationLevel GetIsolationLevel() const;
    virtual bool SetIsolationLevel(VTIsolationLevel level);
    virtual VTAccessMode GetAccessMode() const;
    virtual bool SetAccessMode(VTAccessMode mode);

    // --- Errors ---

    // What the driver's last function returned, 0 if all went well, and the function's number.
    virtual long GetErrorCode(long* function = nullptr) const;
    virtual VArray<VDataError> GetErrorList() const;
    virtual bool GetErrorInfo(VString* message, VString* state, long* native) const;
    // For the application; the transaction itself shows no dialog.
    virtual bool GetDisplayErrorDialog() const;
    virtual bool SetDisplayErrorDialog(bool display);
    virtual bool GetDisplayWarningDialog() const;
    virtual bool SetDisplayWarningDialog(bool display);
    virtual bool GetTraceToLog() const;
    virtual bool SetTraceToLog(bool trace);

    // --- The database system and its implementation ---

    // A name that nothing serves is false, and everything stays as it was. Otherwise the attached
    // queries are closed and get new implementations, too, which know nothing of their statements
    // and options. Connect makes one as well if there is none yet, so call Create before it.
    virtual VString GetDBMSName() const;
    virtual bool SetDBMSName(const VString& name);
    virtual bool Create(const VString& dbmsName);
    // Makes an implementation on the handles of a driver, or on its own for 0. One that is there
    // already keeps its handles, and the answer is true: call Destroy before, or set the handles.
    virtual bool Create(uintptr_t environment, uintptr_t connection);
    virtual bool Destroy();
    // The implementation; null without one.
    virtual VTransaction* GetDriver() const;

    // --- What the driver can do; the numbers are its own bits and codes ---

    virtual VTCursorDriver GetCursorDriver() const;
    virtual bool SetCursorDriver(VTCursorDriver driver);
    virtual uint32_t GetBookmarkPersistence() const;
    virtual uint32_t GetFetchDirection() const;
    virtual uint32_t GetStaticSensitivity() const;
    virtual uint32_t GetSupportedCursorTypes() const;
    virtual uint32_t GetSupportedUpdateTypes() const;
    virtual short GetCursorCommitBehavior() const;
    virtual short GetCursorRollbackBehavior() const;
    virtual VTFileUsage GetFileUsage() const;
    virtual VTQualifierLocation GetQualifierLocation() const;
    virtual VString GetQualifierSeparator() const;

    virtual long GetNumericOption(VTOptionID id) const;
    virtual bool SetNumericOption(VTOptionID id, long value);
    virtual VString GetStringOption(VTOptionID id) const;
    virtual bool SetStringOption(VTOptionID id, const VString& value);
    // The options that there are, by their place from 0 to the greatest one.
    virtual long GetMaxOptionIndex() const;
    virtual bool GetOptionInfo(VTOptionID& id, VString& name, bool* isString, long index) const;

    // --- For implementations ---

    virtual uintptr_t GetConnectionHandle() const;
    virtual bool SetConnectionHandle(uintptr_t handle);
    virtual uintptr_t GetEnvironmentHandle() const;
    virtual bool SetEnvironmentHandle(uintptr_t handle);
    virtual bool FetchErrors(long returnCode, long function);
    virtual bool List(VQuery& query, VTListType type, const VTListSource* source,
                      const VTListSource* second, unsigned long flags);

    // The attached queries; VQuery calls the first two.
    virtual bool AddQuery(VQuery* query);
    virtual bool RemoveQuery(VQuery* query);
    virtual bool RemoveAllQueries();
    virtual bool NotifyQueries(VEventID id, VEventData* data);

    // Ends an implementation, now or when what it is doing is done.
    virtual void DeleteSelf() { delete this; }

private:
    bool AllocateTransaction(uintptr_t environment, uintptr_t connection);
    void Replace(VTransaction* implementation);

    VVector<VQuery> fQueries;
    VTransaction* fImplementation = nullptr;
    VString fName = "ODBC";
    bool fTraceToLog = false;
};

// Makes the implementations of transactions. When none serves a name, the library's modules for
// other systems are loaded, if they are there, and asked as well.
class VTransactionFactory : public VFactory<VTransaction> {
    VCLASS(VTransactionFactory, VObject)
public:
    static VTransaction* Allocate(const VString& name, VTransaction* facade);
};

#pragma GCC visibility pop
