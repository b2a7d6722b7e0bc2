// What a VQuery passes its operations to when its transaction's database is "ODBC": a statement of
// the ODBC driver manager. The manual of the operations is with VQuery and VDataSource.
//
// Rows are fetched by rowsets into memory that the columns are bound to, and read from there.
// Columns that aren't bound are read from the driver when somebody asks, and bound for the rows to
// come unless they are long.
//
// Handlers of all events may call the query, close it, and end its facade.
#pragma once

#include <algorithm>
#include <list>
#include <memory>
#include <optional>
#include <vector>

#include "vbasequery.h"
#include "vodbctransaction.h"

#pragma GCC visibility push(default)

class VODBCQueryColumnInfo;
class VSQLStatement;
struct VQueryParameter;

class VODBCQuery : public VBaseQuery {
    VCLASS(VODBCQuery, VBaseQuery)
public:
    explicit VODBCQuery(VQuery* facade);
    ~VODBCQuery() override;
    void DeleteSelf() override;
    void EventNotice(VEventID id, VEventNotice notice) override;

    // --- The transaction and the statement ---

    VTransaction* GetTransactionObject() const override { return fGivenTransaction; }
    bool SetTransactionObject(VTransaction* transaction) override;
    bool Create(VTransaction* transaction) override { return SetTransactionObject(transaction); }
    bool Destroy() override;
    bool TransactionEvent(VEventID id, VEventData* data) override;
    // Gets a statement of the connection's, and frees it.
    bool Connect(VEventData* data) override;
    bool Disconnect(VEventData* data) override;
    uintptr_t GetHandle() const override { return reinterpret_cast<uintptr_t>(fStatement); }
    // A handle that is given stays the caller's. 0 gets the query one of its own again.
    bool SetHandle(uintptr_t handle) override;

    bool Prepare() override;
    // Without a text, or without `execute`, opens the result that the statement has already.
    bool Open(bool execute, bool sameColumns) override;
    bool Execute(const VString& sql) override;
    bool Close(bool closeCursor, bool sameColumns) override;
    bool Resubmit(bool execute, bool closeCursor) override;
    bool MoreResults() override;
    void ResetState(bool sameColumns) override;
    int32_t GetUpdateCount() const override;

    long GetErrorCode(long* function) const override;
    VArray<VDataError> GetErrorList() const override;
    bool GetErrorInfo(VString* message, VString* state, long* native) const override;
    bool FetchErrors(long returnCode, long function) override;

    // --- Options ---

    VQueryCursorType GetCursorType() const override;
    bool SetCursorType(VQueryCursorType type) override;
    VQueryConcurrencyLevel GetConcurrencyLevel() const override;
    bool SetConcurrencyLevel(VQueryConcurrencyLevel level) override;
    VQueryUpdatePolicy GetUpdatePolicy() const override { return fUpdatePolicy; }
    bool SetUpdatePolicy(VQueryUpdatePolicy policy) override;
    VString GetCursorName() const override;
    bool SetCursorName(const VString& name) override;
    int32_t GetRowsetSize() const override;
    bool SetRowsetSize(int32_t size) override;
    int32_t GetKeysetSize() const override;
    bool SetKeysetSize(int32_t size) override;
    uint32_t GetMaxRows() const override;
    bool SetMaxRows(uint32_t rows) override;
    uint32_t GetMaxLength() const override;
    bool SetMaxLength(uint32_t length) override;
    uint32_t GetQueryTimeout() const override;
    bool SetQueryTimeout(uint32_t seconds) override;
    bool GetRetrieveData() const override;
    bool SetRetrieveData(bool retrieve) override;
    bool GetUseBookmarks() const override;
    bool SetUseBookmarks(bool use) override;
    bool GetDriverPacksRows() const override { return fDriverPacksRows; }
    bool SetDriverPacksRows(bool packs) override;
    bool GetTraceToLog() const override { return fTraceToLog; }
    bool SetTraceToLog(bool trace) override;
    long GetNumericOption(unsigned long id, bool* ok) const override;
    bool SetNumericOption(unsigned long id, long value) override;
    bool CopySettingsToDriver(bool onlyChanged) override;

    // --- Columns ---

    short GetColumnCount() const override;
    const VDataColumn& GetColumn(short index) const override;
    const VDataColumn& GetColumn(const VString& name) const override;
    // Names may be qualified by the table, the owner and the qualifier.
    short GetColumnIndex(const VString& name) const override;
    // The program's memory must have room for all rows of a rowset.
    bool BindColumn(short column, int valueType, void* buffer, int32_t size,
                    int32_t* lengths) override;
    bool UnbindColumn(short column) override;
    bool QueryColumnBinding(short column, int* valueType, void** buffer, int32_t* size,
                            int32_t** lengths) override;
    bool FlushUnboundValues() override;

    // --- Rows ---

    bool Fetch(int32_t offset, bool notify, VDSMoveType type, bool events) override;
    bool Move(int32_t offset, bool notify, VDSMoveType type, bool events) override;
    // Fetches the current row again, or the last one if it isn't there any more.
    bool Refresh() override;
    bool CountRows(bool fullScan) override;
    int32_t GetRowCount(bool count) const override;
    bool GetBOF() const override;
    bool GetEOF() const override;
    // An open query moves to its first row to find out.
    bool GetEmpty() const override;
    bool GetNull() const override { return GetColumnCount() == 0; }
    uint32_t GetBookmark() const override;
    int32_t GetCurrentOffset() const override;
    int32_t GetFetchedRows() const override;
    unsigned short GetRowsetStatus(int32_t row) const override;
    bool SaveState(void*& state) override;
    bool RestoreState(const void* state, bool reposition) override;
    bool BeginReading() override;
    bool EndReading() override;

    // --- Values and changes ---

    VDataValue GetValue(short column, int type) const override;
    bool SetValue(short column, const VDataValue& value) override;
    bool GetRawData(short column, int type, void* buffer, int32_t size,
                    int32_t* length) const override;
    // Whether the program has put a new value into the memory that the column is bound to.
    bool MarkColumnForUpdate(short column, bool mark) override;
    bool GetReadOnly() const override;
    VDSEditMode GetEditMode() const override;
    bool GetAutoEdit() const override { return fAutoEdit; }
    bool SetAutoEdit(bool autoEdit) override;
    bool GetAutoRefresh() const override { return fAutoRefresh; }
    bool SetAutoRefresh(bool autoRefresh) override;
    bool GetRowChanged() const override;
    bool SetRowChanged(bool changed) override;
    bool GetRowTargetChanged() const override;
    bool SetRowTargetChanged(bool changed) override;
    bool Edit() override;
    // With `fillBuffers` the values go into the bound memory as well, into one element more than
    // the rowset has.
    bool Add(bool copyCurrent, bool append, bool fillBuffers) override;
    // What the database refuses stays there, to be corrected or cancelled.
    bool Update(bool events, bool notify) override;
    bool CancelUpdate(bool notify) override;
    bool Delete(bool events, bool notify) override;
    // Reads the rows that were fetched last again.
    bool RefreshRowset();

    // --- Parameters and searching ---

    VDataValue GetParameter(short number) const override;
    bool SetParameter(short number, const VDataValue& value, int sqlType, VQueryParameterType type,
                      int32_t length) override;
    bool BindParameter(short number, VQueryParameterType type, int valueType, int sqlType,
                       uint32_t columnSize, short decimalDigits, void* buffer, int32_t size,
                       int32_t* length) override;
    bool UnbindParameter(short number) override;

    bool ResetSearch() override;
    bool AddSearchParameter(const VString& column, VDataValue value, VStmtCondition condition,
                            VStmtCompare compare, bool quote) override;
    bool AddSearchParameter(short column, VDataValue value, VStmtCondition condition,
                            VStmtCompare compare, bool quote) override;
    bool DeleteSearchParameters() override;
    bool Search() override;
    bool Search(const VString& column, VDataValue value, VStmtCondition condition,
                VStmtCompare compare, bool quote) override;
    bool Search(short column, VDataValue value, VStmtCondition condition, VStmtCompare compare,
                bool quote) override;
    bool BoundControlSearch(VStmtCondition condition, VStmtCompare compare, bool quote) override;

    // --- Targets ---

    bool ClearTargets() override;
    bool RefreshTargets(bool requery) override;
    bool SetTargetsEnabled(bool enabled) override;
    bool SetAlwaysReadWriteTargets(bool always) override;
    bool LateBindTarget(VQuery* facade, VDataTarget* target) override;

private:
    // What operations use; all are in the library's own header.
    class Operation;
    class Announcement;
    struct Rowset;
    struct RowEdit;
    struct SavedState;
    struct Reading;
    struct Failure;
    struct Change;
    using Changes = std::vector<Change>;
    enum class Outcome;

    // No more is read from the driver or sent to it at a time.
    static constexpr uint32_t kLongestPiece = 32765;
    uint32_t GetPieceSize() const {
        return fMaxLength ? std::min(fMaxLength, kLongestPiece) : kLongestPiece;
    }

    // --- Calls and events ---

    // Calls a function of the driver and keeps what it returns; whether it did its work.
    template <class Function, class... Arguments>
    bool Call(const Function& function, Arguments... arguments) const {
        return Check(function(arguments...), function.GetNumber());
    }
    // The same for one that changes nothing: when it succeeds, the reason why an earlier call
    // failed can still be asked for.
    template <class Function, class... Arguments>
    bool Read(const Function& function, Arguments... arguments) const {
        return CheckRead(function(arguments...), function.GetNumber());
    }
    bool Check(short returnCode, int function) const;
    bool CheckRead(short returnCode, int function) const {
        return returnCode == 0 || Check(returnCode, function);
    }
    void NoteFailure(short returnCode, int function) const;
    // Where the query itself looks whether there is a row, handlers don't hear that there is none.
    // The number is that of the failures before.
    void ForgetMissingRows(size_t failures);
    // Takes a reason why something can't be done, of which handlers hear as of the driver's; false.
    bool Refuse(const VString& reason) const;
    // Whether a text can reach the driver as it is.
    bool CanSend(const VString& text) const;
    VODBCErrors::Source GetErrorSource() const;
    // The one whose handlers and targets are told: the query itself when it has no facade.
    VQuery& GetFacade() const { return fFacade ? *fFacade : const_cast<VODBCQuery&>(*this); }
    void AdjustEventMask();
    bool CallEvent(VEventID id, VEventData* data = nullptr) const;
    VDataReason GetRowReason() const;
    void NotifyTargets(int32_t row, VDataAction action, VDataReason reason, bool multiRowOnly);
    // False when a control has none for its column. While targets aren't enabled, what they had
    // before counts.
    bool RequestValues(bool touchedOnly);
    void TellCursors(int kind, uint32_t deleted = 0) const;

    // --- Opening ---

    bool IsOpen() const { return fState & Opened; }
    void FreeStatement();
    bool ExecuteStatement();
    // Makes the columns known and, if wanted, binds them; whether there are any.
    bool PrepareForFetch(bool autoBind) const;
    bool DescribeColumns();
    void ForgetColumns();
    void AutoBind();
    void BindReadColumns();
    bool Bind(VODBCQueryColumnInfo& column, int valueType, void* buffer, int32_t size,
              int32_t* lengths);
    short BindToDriver(const VODBCQueryColumnInfo& column);
    VODBCQueryColumnInfo* FindColumn(short index) const;  // null for a bookmark that isn't used
    bool ReleaseMemory();
    VString GetTableText() const;  // the table of the rows, for statements that change them

    template <class Value>
    Value ReadOption(UWORD option, Value kept) const;
    template <class Value>
    short WriteOption(UWORD option, Value value, Value& kept);
    VQueryUpdatePolicy ChooseUpdatePolicy(VQueryUpdatePolicy wanted) const;
    VString ReadCursorName() const;

    // --- Rows ---

    bool IsForwardOnly() const { return fOpenCursorType == VQueryCursorType::ForwardOnly; }
    // How a move finds its row: MoveBy, or FetchBy for whole rowsets.
    using Way = bool (VODBCQuery::*)(VDSMoveType type, int32_t offset, bool events);
    bool Travel(Way way, int32_t offset, bool notify, VDSMoveType type, bool events);
    bool DoMove(Operation& operation, Way way, int32_t offset, bool notify, VDSMoveType type,
                bool events);
    bool MoveBy(VDSMoveType type, int32_t offset, bool events);
    bool FetchBy(VDSMoveType type, int32_t offset, bool events);
    bool ReturnTo(const Reading& reading);
    // These make a row the current one, and answer whether it is there. With `events` they tell
    // before they fetch.
    bool GoTo(VDSMoveType type, int32_t offset, bool events);
    bool GoToRow(int32_t row, bool events);
    bool GoToLast(bool events);
    // Goes to the current row again, which has just been read or is now fetched.
    bool ShowAgain(bool fetches);
    bool SkipDeletedRows(bool backward, bool events);
    bool FetchFrom(int32_t first, bool events);
    bool FetchLast(bool events);
    short FetchRowset(VDSMoveType type, int32_t offset, bool events);
    short CallFetch(VDSMoveType type, int32_t offset, uint32_t& rows);
    bool FinishMove(Operation& operation, bool isFound, bool notify, bool events,
                    int fetchesBefore);

    std::optional<int32_t> FindRow(VDSMoveType type, int32_t offset, int32_t index, int32_t step);
    void CountFromStart();
    void TakeRowNumber();
    void SelectRow(int32_t index);
    void LeaveRow();
    void LeaveRowset(bool isBefore, bool isAfter);
    bool PositionCursor(int32_t index) const;
    void NoteRollbacks();
    void CheckBeforeRollback();
    void ShowAfterRollback();
    void ShowAroundEdit(Operation& operation);
    void LoadColumnTargets(VDataTarget* only = nullptr);
    void FindFirstRow();  // of a query that was just opened

    // --- Values and changes ---

    // Whether bound memory has the column's value in the current row.
    bool IsFetched(const VODBCQueryColumnInfo& column) const;
    VDataValue FindValue(VODBCQueryColumnInfo& column) const;
    VDataValue FindStoredValue(VODBCQueryColumnInfo& column) const;
    VDataValue ReadValue(const VODBCQueryColumnInfo& column) const;
    VDataValue ReadBytes(const VODBCQueryColumnInfo& column, int type) const;
    bool RefuseChange(bool tellsHandlers = true);
    bool DoAdd(Operation& operation, bool copyCurrent, bool append, bool fillBuffers);
    bool SaveEdit();
    Outcome Save(VValidateDataEventData& data, bool events, bool notify);
    bool WriteRow(bool isHandled, bool notify);
    void ShowNewRow(int32_t rowsBefore);
    bool HasWindows() const;
    Changes CollectChanges() const;
    bool WriteChanges();
    bool WriteByCursor(Changes& changes);
    bool SendValues();
    bool SendValue(const VDataValue& value);
    bool WriteByStatement(const Changes& changes);
    bool DoDelete(Operation& operation, bool events, bool notify);
    bool PerformCursorUpdate(const VString& sql, const Changes& changes);
    bool RunStatement(const VString& sql, const Changes& values);

    // --- Parameters and searching ---

    bool DoParameterBinding();
    void DoParameterSyncing();
    bool ParseForSearch(VSQLStatement& statement, const VString& sql);
    bool AddCondition(const VString& expression, const VDataValue& value, VStmtCondition condition,
                      VStmtCompare compare);
    template <class Column>
    bool SearchFor(const Column& column, const VDataValue& value, VStmtCondition condition,
                   VStmtCompare compare, bool quote);
    VString GetExpression(short column);
    bool RunSearch();
    bool BuildSearch(VStmtCondition condition, VStmtCompare compare);

    int fOperations = 0;
    bool fIsAbandoned = false;    // its facade has ended
    uint32_t fWatchedEvents = 0;  // a bit for each that has handlers

    VTransaction* fGivenTransaction = nullptr;
    VODBCTransaction* fODBCTransaction = nullptr;
    VODBCDriver* fDriver = nullptr;  // stays, so that calls without a statement simply fail
    void* fStatement = nullptr;
    bool fOwnsStatement = false;
    mutable VODBCErrors fErrors;
    mutable std::vector<Failure> fFailures;  // to be told when the operation is over

    VQueryConcurrencyLevel fConcurrencyLevel = VQueryConcurrencyLevel::ReadOnly;
    uint32_t fMaxLength = 0;
    bool fRetrieveData = true;
    bool fUseBookmarks = false;
    bool fDriverPacksRows = true;
    bool fAutoEdit = true;
    bool fAutoRefresh = true;

    bool fSameColumns = false;  // as the last result had
    mutable VQueryCursorType fOpenCursorType = VQueryCursorType::Dynamic;
    // Column 0 is the bookmark.
    std::vector<VDataColumn> fColumns;
    std::vector<VODBCQueryColumnInfo*> fColumnInfo;

    const std::unique_ptr<Rowset> fRows;
    mutable int32_t fPositionedIndex = -1;  // of the row on which the driver's cursor stands
    mutable bool fIsReadRaw = false;        // the program has read from there
    int32_t fListedRows = 0;    // that all lists have, up to this one; -1 when some are missing
    bool fAreListsOld = false;  // something has happened while targets were disabled
    int32_t fWrittenRow = 0;    // by the latest update; none once the query has moved
    int fFetches = 0;
    int fRollbacks = 0;  // of the transaction, when the rows were last looked at

    const std::unique_ptr<RowEdit> fEdit;
    bool fIsDisconnecting = false;
    std::vector<Reading> fPutAside;
    std::vector<std::unique_ptr<SavedState>> fSavedStates;

    std::list<VQueryParameter> fParameters;
    VString fSearch = "";       // the conditions that were added
    bool fTakesSearch = false;  // values that are set now are to be looked for
};

#pragma GCC visibility pop
