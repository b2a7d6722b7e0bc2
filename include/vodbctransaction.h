// What a VTransaction passes its operations to when its database is "ODBC": a connection of the
// ODBC driver manager. The manual of the operations is with VTransaction.
#pragma once

#include <optional>
#include <utility>

#include "vodbcdriver.h"
#include "vtransaction.h"

#pragma GCC visibility push(default)

class VODBCTransaction : public VTransaction {
    VCLASS(VODBCTransaction, VTransaction)
public:
    // The facade may be null when the connection is used by itself.
    explicit VODBCTransaction(VTransaction* facade) : fFacade(facade) {}
    ~VODBCTransaction() override;

    // Null until the transaction is created.
    virtual VODBCDriver* GetODBCDriver() const { return fDriver; }

    VString GetDBMSName() const override { return "ODBC"; }
    bool SetDBMSName(const VString& name) override;
    bool Create(const VString& dbmsName) override;
    // Handles that are given stay the caller's, who also frees them.
    bool Create(uintptr_t environment, uintptr_t connection) override;
    bool Destroy() override;
    void DeleteSelf() override;
    uintptr_t GetConnectionHandle() const override;
    bool SetConnectionHandle(uintptr_t handle) override;
    uintptr_t GetEnvironmentHandle() const override;
    bool SetEnvironmentHandle(uintptr_t handle) override;

    // --- Connecting ---

    bool Connect(VWindow* parent, bool driverConnect) override;
    bool Disconnect(bool callDriver) override;
    bool GetConnected() const override { return fIsConnected; }
    VString GetDataSource() const override { return fDataSource; }
    bool SetDataSource(const VString& name) override;
    VString GetUserid() const override { return fUserid; }
    bool SetUserid(const VString& user) override;
    VString GetPassword() const override { return fPassword; }
    bool SetPassword(const VString& password) override;
    VString GetConnectParams() const override;  // without a password
    bool SetConnectParams(const VString& parameters) override;
    VTLoginPrompt GetLoginPrompt() const override { return fLoginPrompt; }
    bool SetLoginPrompt(VTLoginPrompt prompt) override;
    // These four are kept for the application; ODBC has no place for them.
    VString GetServerName() const override { return fServerName; }
    bool SetServerName(const VString& name) override;
    VString GetLoginID() const override { return fLoginID; }
    bool SetLoginID(const VString& user) override;
    VString GetLoginPassword() const override { return fLoginPassword; }
    bool SetLoginPassword(const VString& password) override;
    bool GetDataSourceInfo(VString* name, VString* description, bool first) override;

    // --- Changes ---

    bool Commit() override;
    bool Rollback() override;
    // How many there were: rows of open queries may have come back or gone since the last one.
    int GetRollbacks() const { return fRollbacks; }

    // --- Errors ---

    long GetErrorCode(long* function) const override;
    VArray<VDataError> GetErrorList() const override;
    bool GetErrorInfo(VString* message, VString* state, long* native) const override;
    bool FetchErrors(long returnCode, long function) override;
    // Both are kept for the application.
    bool GetDisplayErrorDialog() const override { return fDisplayErrorDialog; }
    bool SetDisplayErrorDialog(bool display) override;
    bool GetDisplayWarningDialog() const override { return fDisplayWarningDialog; }
    bool SetDisplayWarningDialog(bool display) override;

    // --- Options ---

    bool GetAutoCommit() const override;
    bool SetAutoCommit(bool autoCommit) override;
    VTIsolationLevel GetIsolationLevel() const override;
    // Commits first, since the level holds for whole transactions.
    bool SetIsolationLevel(VTIsolationLevel level) override;
    VTAccessMode GetAccessMode() const override;
    bool SetAccessMode(VTAccessMode mode) override;
    VTCursorDriver GetCursorDriver() const override;
    bool SetCursorDriver(VTCursorDriver driver) override;
    long GetNumericOption(VTOptionID id) const override;
    bool SetNumericOption(VTOptionID id, long value) override;
    VString GetStringOption(VTOptionID id) const override;
    bool SetStringOption(VTOptionID id, const VString& value) override;
    long GetMaxOptionIndex() const override;
    // With an index of -1 the name tells which option is meant.
    bool GetOptionInfo(VTOptionID& id, VString& name, bool* isString, long index) const override;

    // --- What the driver can do ---

    uint32_t GetBookmarkPersistence() const override;
    uint32_t GetFetchDirection() const override;
    uint32_t GetStaticSensitivity() const override;
    uint32_t GetSupportedCursorTypes() const override;
    // 2: updates by the cursor; 4: statements with "where current of"; 8: by the application.
    uint32_t GetSupportedUpdateTypes() const override;
    short GetCursorCommitBehavior() const override;
    short GetCursorRollbackBehavior() const override;
    VTFileUsage GetFileUsage() const override;
    VTQualifierLocation GetQualifierLocation() const override;
    VString GetQualifierSeparator() const override;

    bool List(VQuery& query, VTListType type, const VTListSource* source,
              const VTListSource* second, unsigned long flags) override;

private:
    // Keeps the transaction while handlers are called, since they may destroy its facade's.
    class Operation {
    public:
        explicit Operation(VODBCTransaction& transaction) : fTransaction(transaction) {
            ++transaction.fOperations;
        }
        Operation(const Operation&) = delete;
        Operation& operator=(const Operation&) = delete;
        ~Operation() {
            if (--fTransaction.fOperations == 0 && std::exchange(fTransaction.fIsAbandoned, false))
                delete &fTransaction;
        }

    private:
        VODBCTransaction& fTransaction;
    };

    // What the driver was asked; it may be another one after the next connect.
    struct Information {
        std::optional<UDWORD> bookmarkPersistence;
        std::optional<UDWORD> fetchDirection;
        std::optional<UDWORD> staticSensitivity;
        std::optional<UDWORD> cursorTypes;
        std::optional<UDWORD> positionOperations;
        std::optional<UDWORD> positionedStatements;
        std::optional<SWORD> commitBehavior;
        std::optional<SWORD> rollbackBehavior;
        std::optional<SWORD> fileUsage;
        std::optional<SWORD> qualifierLocation;
        std::optional<VString> qualifierSeparator;
    };

    // Calls a function of the driver and keeps what it returns; whether it did its work.
    template <class Function, class... Arguments>
    bool Call(const Function& function, Arguments... arguments) const {
        return fErrors.Check(function(arguments...), function.GetNumber());
    }
    VODBCErrors::Source GetErrorSource() const { return {fDriver, fEnvironment, fConnection}; }
    template <class Value>
    Value Ask(std::optional<Value>& answer, UWORD type, Value unknown) const;

    bool LoadDriver();
    bool AllocateConnection();
    void FreeConnection();
    void FreeEnvironment();
    void NotifyAllQueries(VEventID id);
    bool Transact(UWORD type);
    void TellOfRollback();

    VString BuildConnectStr() const;
    void SplitConnectStr(const VString& completed);

    VTransaction* const fFacade;
    int fOperations = 0;
    bool fIsAbandoned = false;
    VODBCDriver* fDriver = nullptr;
    void* fEnvironment = nullptr;
    void* fConnection = nullptr;
    bool fOwnsEnvironment = false;
    bool fOwnsConnection = false;
    bool fIsConnected = false;
    bool fIsDisconnecting = false;  // queries are being told of it
    int fRollbacks = 0;
    mutable VODBCErrors fErrors;
    mutable Information fInformation;

    VString fDataSource = "";
    VString fUserid = "";
    VString fPassword = "";
    VString fConnectParams = "";
    VTLoginPrompt fLoginPrompt = VTLoginPrompt::CompleteRequired;
    VString fServerName = "";
    VString fLoginID = "";
    VString fLoginPassword = "";
    mutable VTCursorDriver fCursorDriver = VTCursorDriver::Never;
    bool fDisplayErrorDialog = true;
    bool fDisplayWarningDialog = false;
};

#pragma GCC visibility pop
