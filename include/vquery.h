// Queries: the rows that an SQL statement finds in a database, to be shown, moved through and
// changed:
//
//     VTransaction company;
//     company.Create("ODBC");
//     company.SetDataSource("Company");  // or SetConnectParams("DATABASE=company.db")
//     company.Connect();
//     VQuery customers(&company);
//     customers.SetSQL("select * from customer order by name");
//     customers.Open();
//     while (customers.MoveNext())
//         print(customers["Name"].GetValue().GetCHAR());
//
// An opened query stands before its first row, and controls show nothing until it goes to one.
// GetEmpty and Search go to the first one; after them the loop is, as from any other place:
//
//     for (bool isRow = customers.MoveFirst(); isRow; isRow = customers.MoveNext())
//
// Values come into a statement as parameters, one for each "?":
//
//     VQuery orders(&company);
//     orders.SetSQL("select * from orders where customer = ? and amount > ?");
//     orders.SetParameter(1, "O'Hara");
//     orders.SetParameter(2, 100);
//
// Rows can be changed if the concurrency level allows it. After Update the query stands where it
// stood before Add; the new row is the last one, unless somebody else has just added another:
//
//     orders.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
//     orders.Open();
//     orders.Add();
//     orders["Customer"].SetValue("O'Hara");
//     orders["Amount"].SetValue(250);
//     if (orders.Update() && orders.MoveLast())
//         print(orders["Number"].GetValue().GetCHAR());  // which the database has given it
//
// After Delete it stands on the row that followed, or on the last one if there was none:
//
//     bool isRow = orders.MoveFirst();
//     while (isRow)
//         isRow = IsPaid(orders) ? orders.Delete() && !orders.GetEmpty() : orders.MoveNext();
//
// Controls show what the program has set after RefreshTargets.
//
// What others have changed since is shown by Refresh. It stores what was typed first, as a move
// does, so that a timer leaves a row alone in which somebody is typing:
//
//     if (orders.GetEditMode() == VDSEditMode::None)
//         orders.Refresh();
//
// Rows that others have added to an ordered or filtered result come with Resubmit, which runs the
// statement again.
//
// When a connection is lost, the state of the error begins with "08". A server that doesn't answer
// counts as lost, too, 7 seconds after the query's timeout, which also counts for a commit or
// rollback that follows. Connecting again closes the queries, and they forget their parameters. So
// the program takes what was typed, and sets it again in the row with that key. Open then shows all
// rows again:
//
//     const VDataValue number = orders["Number"].GetValue(), note = orders["Note"].GetValue();
//     if (company.Connect() && orders.Search("Number", number) && orders["Note"].SetValue(note))
//         orders.Update();
//
// A query's work is done by an implementation, which is chosen by the DBMS name of its transaction.
// Without a transaction it has no rows, and its operations answer false unless told otherwise.
#pragma once

#include "vdatasource.h"
#include "vfactory.h"

#pragma GCC visibility push(default)

class VICursorProxyBase;

// What a query binds by itself besides the columns that its targets need.
enum class VQueryBindPolicy {
    All,
    UpToLast,  // all columns before the last one that is needed
    None,
};

enum class VQueryConcurrencyLevel { ReadOnly = 1, Lock, RowVersion, Values };

enum class VQueryCursorType { ForwardOnly, Keyset, Dynamic, Static };

enum class VQueryUpdatePolicy {
    Automatic,
    Cursor,       // the driver changes the row that the cursor stands on
    Statement,    // statements do, with "where current of"
    Application,  // a handler of ValidateDataEvent does
};

enum class VQueryParameterType { Input = 1, InputOutput = 2, Output = 4 };

// How a condition of a search joins those before it, and how it compares. Whether letter case
// counts with Like is up to the database: in files it doesn't, with PostgreSQL it does.
//
// Amounts that SQL has calculated in a file are only found when it has rounded them, as in
// "set price = round(price * 1.19, 2)".
enum class VStmtCondition { And, Or };
enum class VStmtCompare {
    Like,
    NotLike,
    Equal,
    NotEqual,
    Less,
    Greater,
    LessOrEqual,
    GreaterOrEqual
};

// --- The records of a query's own events ---

// ValidateDataEvent: the query is about to leave its row, which writes it if it was changed, or to
// write or delete it. A handler that checks what will be stored asks for `Perform` and no certain
// kind: forms save by moving. GetValue gives it what was typed, and what it sets is stored instead.
// Its changes to the record count if it returns true.
struct VValidateDataEventData : VEventData {
    static constexpr int kUpdate = 9;
    static constexpr int kInsert = 10;
    static constexpr int kDelete = 11;

    int Kind = 0;          // one of these, or a move as a VDSMoveType
    int32_t Row = 0;       // the offset of a move
    bool Cancel = false;   // nothing is to happen, and the person can go on editing
    bool Perform = true;   // something is to be written; false gives up what was changed
    bool Handled = false;  // the handler has written it itself
};

// QueryOpenEvent and QueryCloseEvent, with the flag as in DataOpenEvent.
struct VQueryOpenEventData : VEventData {
    bool Flag = false;
};

// MoveCursorEvent, without a record: the query has come to another row, by a move or because the
// former one was deleted, or has read its rows again and is back on the same one, as when a timer
// refreshes it. A form shows the details of a row there, and leaves the person in their line while
// the row is the same:
//
//     const VDataValue number = orders["Number"].GetValue();
//     if (lines.GetParameter(1) == number)
//         lines.Refresh();
//     else if (lines.SetParameter(1, number) && lines.Resubmit())
//         lines.MoveFirst();
//
// What was typed into the lines is stored by that, but for a new line, which a refresh leaves to
// the person who is typing it. When something can't be stored, the lines stay as they are; so that
// the orders stay, too, a handler of their ValidateDataEvent stores the lines first, and those that
// belong to a line before them:
//
//     change->Cancel = lines.GetRowChanged() && !lines.Update();
//
// So a timer that refreshes the orders waits while a line is being edited, too.
//
// No event comes when a new order is begun or given up, and what is typed into the lines below
// would belong to the former one. The form calls the same function then: when the field that shows
// the number gets a DataAvailableEvent with the action Adding or Canceled. A new order has no lines
// until it is stored and has a number.

// DatabaseErrorEvent: a function of the database's driver didn't do all that it was asked for, or
// the query itself has a reason not to store a row; the function is 0 then. It comes when the
// operation is over, so that handlers may do anything to the query; GetErrorList tells them what
// was wrong. Nobody else tells the person:
//
//     bool OrderForm::Failed(VQuery* query, VDatabaseErrorEventData* error) {
//         if (!error->Warning)
//             VMessageBox::Info(this, "Orders", "%s",
//                               query->GetErrorList()[0].GetErrorMessage().GetAnsiText());
//         return true;
//     }
struct VDatabaseErrorEventData : VEventData {
    bool Warning = false;  // or there are no more rows
    int ReturnCode = 0;
    int Function = 0;
};

class VQuery : public VDataSource {
    VCLASS(VQuery, VDataSource)
public:
    // What GetState tells.
    enum State : unsigned long {
        Opened = 1,
        Prepared = 2,
        LoadsTargets = 4,  // column targets are to be loaded
        BindsColumns = 8,  // columns are to be bound
        DescribesColumns = 0x10,
        TellsTargets = 0x20,  // targets are to be told of the opening
        NewState = LoadsTargets | BindsColumns | DescribesColumns | TellsTargets,
    };

    VQuery() = default;
    explicit VQuery(VTransaction* transaction) { Create(transaction); }
    ~VQuery() override;

    // Move as Move does, but by the rows that are fetched at a time, and always ask the database.
    bool FetchFirst(bool notify = true, bool events = true) {
        return Fetch(0, notify, VDSMoveType::First, events);
    }
    bool FetchLast(bool notify = true, bool events = true) {
        return Fetch(0, notify, VDSMoveType::Last, events);
    }
    bool FetchNext(bool notify = true, bool events = true) {
        return Fetch(0, notify, VDSMoveType::Next, events);
    }
    bool FetchPrevious(bool notify = true, bool events = true) {
        return Fetch(0, notify, VDSMoveType::Previous, events);
    }
    bool FetchRelative(int32_t offset, bool notify = true, bool events = true) {
        return Fetch(offset, notify, VDSMoveType::Relative, events);
    }
    bool FetchBookmark(uint32_t bookmark, bool notify = true, bool events = true) {
        return Fetch(static_cast<int32_t>(bookmark), notify, VDSMoveType::Bookmark, events);
    }

    // --- As VDataSource tells ---

    void EventNotice(VEventID id, VEventNotice notice) override;
    bool GetAlwaysReadWriteTargets() const override;
    bool SetAlwaysReadWriteTargets(bool always) override;
    bool GetAutoEdit() const override;
    bool SetAutoEdit(bool autoEdit) override;
    bool GetAutoRefresh() const override;
    bool SetAutoRefresh(bool autoRefresh) override;
    bool GetBOF() const override;
    uint32_t GetBookmark() const override;
    const VDataColumn& GetColumn(short index) const override;
    const VDataColumn& GetColumn(const VString& name) const override;
    short GetColumnCount() const override;
    short GetColumnIndex(const VString& name) const override;
    int32_t GetCurrentRow() const override;
    VDSEditMode GetEditMode() const override;
    bool GetEOF() const override;
    bool GetEmpty() const override;
    long GetErrorCode(long* function = nullptr) const override;
    VArray<VDataError> GetErrorList() const override;
    bool GetForwardOnly() const override;
    bool GetNull() const override;
    bool GetOpened() const override;
    bool GetRawData(short column, int type, void* buffer, int32_t size,
                    int32_t* length) const override;
    bool GetReadOnly() const override;
    bool GetRowChanged() const override;
    bool SetRowChanged(bool changed) override;
    int32_t GetRowCount(bool count = false) const override;
    bool GetRowTargetChanged() const override;
    bool SetRowTargetChanged(bool changed) override;
    bool GetTargetsEnabled() const override;
    bool SetTargetsEnabled(bool enabled) override;
    bool GetThreadSafe() const override;
    bool SetThreadSafe(bool threadSafe) override;
    VDataValue GetValue(short column, int type = VDataType::Default) const override;
    bool SetValue(short column, const VDataValue& value) override;
    bool Add(bool copyCurrent = false, bool append = false, bool fillBuffers = false) override;
    bool CancelUpdate(bool notify = true) override;
    bool ClearTargets() override;
    bool Close(bool closeCursor = true, bool sameColumns = false) override;
    bool Delete(bool events = true, bool notify = true) override;
    bool Edit() override;
    bool MoreResults() override;
    bool Move(int32_t offset, bool notify, VDSMoveType type, bool events) override;
    bool Open(bool execute = true, bool sameColumns = false) override;
    bool Refresh() override;
    bool RefreshTargets(bool requery = false) override;
    bool RestoreState(const void* state, bool reposition) override;
    bool SaveState(void*& state) override;
    bool BeginReading() override;
    bool EndReading() override;
    bool SearchUsingTargets() override;
    bool ThreadLock(bool wait, unsigned long timeout) override;
    bool ThreadUnlock() override;
    bool Update(bool events = true, bool notify = true) override;
    bool AddTarget(VDataTarget* target) override;

    // --- The statement and how it runs ---

    // A new text closes the query.
    virtual VString GetSQL() const;
    virtual bool SetSQL(const VString& sql);
    // Runs a text once, and opens the query when that has rows. GetSQL stays as it is.
    virtual bool Execute(const VString& sql);
    virtual bool Prepare();
    virtual bool GetPrepared() const;
    virtual bool GetAutoPrepare() const;
    virtual bool SetAutoPrepare(bool autoPrepare);
    // Closes the query and opens it again, before the first row. What was changed is written first,
    // as by a move; searches do the same.
    virtual bool Resubmit(bool execute = true, bool closeCursor = true);
    // How many rows the last statement changed; -1 when it isn't known.
    virtual int32_t GetUpdateCount() const;

    virtual VTransaction* GetTransactionObject() const;
    // False when nothing serves the transaction's DBMS, and for null, which detaches the query.
    virtual bool SetTransactionObject(VTransaction* transaction);
    virtual bool Create(VTransaction* transaction);
    virtual bool Destroy();
    // Null for databases whose queries can't be cloned, as those of "ODBC".
    virtual VQuery* Clone();

    // --- Options; a driver may change what it is asked for, and these tell what it took ---

    virtual VQueryCursorType GetCursorType() const;
    virtual bool SetCursorType(VQueryCursorType type);
    // Rows can be changed if another level than ReadOnly, the first one, is set before opening.
    virtual VQueryConcurrencyLevel GetConcurrencyLevel() const;
    virtual bool SetConcurrencyLevel(VQueryConcurrencyLevel level);
    virtual VQueryUpdatePolicy GetUpdatePolicy() const;
    virtual bool SetUpdatePolicy(VQueryUpdatePolicy policy);
    virtual VString GetCursorName() const;
    virtual bool SetCursorName(const VString& name);
    // How many rows are fetched at a time.
    virtual int32_t GetRowsetSize() const;
    virtual bool SetRowsetSize(int32_t size);
    virtual int32_t GetKeysetSize() const;
    virtual bool SetKeysetSize(int32_t size);
    // Limits, with 0 for none; the time is in seconds.
    virtual uint32_t GetMaxRows() const;
    virtual bool SetMaxRows(uint32_t rows);
    virtual uint32_t GetMaxLength() const;
    virtual bool SetMaxLength(uint32_t length);
    virtual uint32_t GetQueryTimeout() const;
    virtual bool SetQueryTimeout(uint32_t seconds);
    virtual bool GetRetrieveData() const;
    virtual bool SetRetrieveData(bool retrieve);
    // Whether column 0 can be read and bound as any other one. GetBookmark needs it only on a
    // statement that the program has given.
    virtual bool GetUseBookmarks() const;
    virtual bool SetUseBookmarks(bool use);
    // Whether options are read from the driver each time, and the row's number, too.
    virtual bool GetAlwaysFetchOptions() const;
    virtual bool SetAlwaysFetchOptions(bool always);
    virtual bool GetAlwaysFetchRowPosition() const;
    virtual bool SetAlwaysFetchRowPosition(bool always);
    // Whether the driver's cursor follows each move within the rows fetched.
    virtual bool GetAlwaysMoveCursor() const;
    virtual bool SetAlwaysMoveCursor(bool always);
    // Whether the driver's rows close up after one was deleted.
    virtual bool GetDriverPacksRows() const;
    virtual bool SetDriverPacksRows(bool packs);
    // For the application's handlers of DatabaseErrorEvent; the query itself shows no dialog.
    virtual bool GetDisplayErrorDialog() const;
    virtual bool SetDisplayErrorDialog(bool display);
    virtual bool GetDisplayWarningDialog() const;
    virtual bool SetDisplayWarningDialog(bool display);
    virtual bool GetTraceToLog() const;
    virtual bool SetTraceToLog(bool trace);

    // Options by number or name. The flag tells whether there is such an option.
    virtual long GetNumericOption(unsigned long id, bool* ok = nullptr) const;
    virtual bool SetNumericOption(unsigned long id, long value);
    virtual VString GetStringOption(unsigned long id) const;
    virtual bool SetStringOption(unsigned long id, const VString& value);
    virtual unsigned long GetOptionID(const VString& name, bool* ok = nullptr) const;

    // --- Columns and parameters in the program's own memory ---

    virtual VQueryBindPolicy GetBindPolicy() const;
    virtual bool SetBindPolicy(VQueryBindPolicy policy);
    // Columns that are longer aren't bound by themselves; 0 for no limit.
    virtual uint32_t GetBindLimit() const;
    virtual bool SetBindLimit(uint32_t size);
    // How much of a long column is bound.
    virtual uint32_t GetLongColumnBindSize() const;
    virtual bool SetLongColumnBindSize(uint32_t size);
    virtual bool GetUseDefaultBindTypes() const;
    virtual bool SetUseDefaultBindTypes(bool use);

    // Reads a column into memory whenever a row is fetched; the length becomes -1 for a null value.
    // Types have their exact widths there: an SLONG fills an int32_t, not a long.
    virtual bool BindColumn(short column, int valueType, void* buffer, int32_t size,
                            int32_t* length);
    virtual bool UnbindColumn(short column);
    // Where a column is bound; each pointer may be null. False when it isn't.
    virtual bool QueryColumnBinding(short column, int* valueType, void** buffer, int32_t* size,
                                    int32_t** length);
    virtual bool FlushUnboundValues();
    virtual bool MarkColumnForUpdate(short column, bool mark);

    // The values of the statement's "?", from 1.
    virtual VDataValue GetParameter(short number) const;
    virtual bool SetParameter(short number, const VDataValue& value, int sqlType = 0,
                              VQueryParameterType type = VQueryParameterType::Input,
                              int32_t length = 0);
    virtual bool BindParameter(short number, VQueryParameterType type, int valueType, int sqlType,
                               uint32_t columnSize, short decimalDigits, void* buffer, int32_t size,
                               int32_t* length);
    // -1 for all.
    virtual bool UnbindParameter(short number);

    // --- Searching within the statement's rows ---

    // Runs the statement with one more condition, and goes to the first row. True also when there
    // is none, as GetEmpty tells. Resubmit shows all rows again; so does Open, but what was changed
    // is given up then. A condition that the database refuses leaves the query closed. Columns with
    // another name in the result are found by it when the statement has "as" there, as in
    // "select price * 2 as twice".
    virtual bool Search(const VString& column, VDataValue value,
                        VStmtCondition condition = VStmtCondition::And,
                        VStmtCompare compare = VStmtCompare::Equal, bool quote = false);
    virtual bool Search(short column, VDataValue value,
                        VStmtCondition condition = VStmtCondition::And,
                        VStmtCompare compare = VStmtCompare::Equal, bool quote = false);
    // The same in steps.
    virtual bool ResetSearch();
    virtual bool AddSearchParameter(const VString& column, VDataValue value,
                                    VStmtCondition condition = VStmtCondition::And,
                                    VStmtCompare compare = VStmtCompare::Equal, bool quote = false);
    virtual bool AddSearchParameter(short column, VDataValue value,
                                    VStmtCondition condition = VStmtCondition::And,
                                    VStmtCompare compare = VStmtCompare::Equal, bool quote = false);
    virtual bool Search();
    virtual bool DeleteSearchParameters();
    // Looks for what the person has typed into the bound controls.
    virtual bool BoundControlSearch(VStmtCondition condition, VStmtCompare compare, bool quote);

    // --- For implementations, and for whoever watches them ---

    virtual unsigned long GetState() const;
    virtual uintptr_t GetHandle() const;
    virtual bool SetHandle(uintptr_t handle);
    virtual bool Fetch(int32_t offset, bool notify, VDSMoveType type, bool events);
    // The place of the current row among those fetched, and how many these are.
    virtual int32_t GetCurrentOffset() const;
    virtual int32_t GetFetchedRows() const;
    virtual unsigned short GetRowsetStatus(int32_t row) const;
    // Finds out the number of rows, by fetching them if there is no other way or if told to.
    virtual bool CountRows(bool fullScan);
    virtual bool FetchErrors(long returnCode, long function);
    virtual bool GetErrorInfo(VString* message, VString* state, long* native) const;
    virtual bool CopySettingsToDriver(bool onlyChanged);

    // The transaction tells its queries that it connects and disconnects.
    virtual bool TransactionEvent(VEventID id, VEventData* data);
    virtual bool Connect(VEventData* data);
    virtual bool Disconnect(VEventData* data);

    // Binds a target that comes while the query is open.
    virtual bool LateBindTarget(VQuery* facade, VDataTarget* target);

    virtual long Reference();
    virtual long Unreference();
    virtual bool AddClone(VQuery* query);
    virtual bool RemoveClone(VQuery* query);
    virtual VICursorProxyBase* GetICursorProxy() const;
    virtual bool SetICursorProxy(VICursorProxyBase* proxy);

    // Ends an implementation when its facade does, which may happen while one of its operations
    // calls a handler.
    virtual void DeleteSelf() { delete this; }

private:
    VTransaction* fTransaction = nullptr;
    VQuery* fImplementation = nullptr;
};

// Makes the implementations of queries.
class VQueryFactory : public VFactory<VQuery> {
    VCLASS(VQueryFactory, VObject)
};

#pragma GCC visibility pop
