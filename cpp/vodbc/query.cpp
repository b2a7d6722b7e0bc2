#include "vodbc/query.h"

#include <algorithm>
#include <utility>

#include "sqlext.h"
#include "vapplication/librarytext.h"
#include "vdatavalue/character.h"
#include "vodbc/columninfo.h"
#include "vodbc/parameter.h"
#include "winnls.h"

static const bool isRegistered = [] {
    VQueryFactory::Register([](const VString& name, VQuery* facade) -> VQuery* {
        return VString::Compare(name, "ODBC", false) == 0 ? new VODBCQuery(facade) : nullptr;
    });
    return true;
}();

VODBCQuery::VODBCQuery(VQuery* facade)
    : VBaseQuery(facade), fRows(std::make_unique<Rowset>()), fEdit(std::make_unique<RowEdit>()) {
    AdjustEventMask();
}

VODBCQuery::~VODBCQuery() {
    VODBCQuery::Destroy();
}

void VODBCQuery::DeleteSelf() {
    SetICursorProxy(nullptr);  // which knows the query by its facade
    fFacade = nullptr;
    fIsAbandoned = true;
    Operation operation(this);
}

// Handlers may do anything to the query, so they are called when nothing is half done any more.
void VODBCQuery::Operation::TellFailures() {
    const VODBCErrors last = fQuery.fErrors;
    while (!fQuery.fFailures.empty()) {
        Failure failure = fQuery.fFailures.front();
        fQuery.fFailures.erase(fQuery.fFailures.begin());
        fQuery.fErrors = failure.errors;
        Unlock();
        fQuery.CallEvent(DatabaseErrorEvent, &failure.data);
    }
    fQuery.fErrors = last;
}

void VODBCQuery::Operation::EndQuery() {
    fQuery.fIsAbandoned = false;
    Unlock();
    delete &fQuery;
}

// --- Calls and events ---

bool VODBCQuery::Check(short returnCode, int function) const {
    const bool isDone = fErrors.Check(returnCode, function);
    if (returnCode == SQL_ERROR)
        fErrors.GetList(GetErrorSource());  // the next call would take it away
    if (returnCode != SQL_SUCCESS && returnCode != SQL_NEED_DATA)
        NoteFailure(returnCode, function);
    return isDone;
}

void VODBCQuery::NoteFailure(short returnCode, int function) const {
    if (returnCode == SQL_NO_DATA_FOUND && !fPutAside.empty())
        return;  // lists that are filled read to the end
    if (!GetFacade().HasEventHandler(DatabaseErrorEvent) &&
        !VEventGeneratorSpy::CanSpy(&GetFacade()))
        return;
    fErrors.GetList(GetErrorSource());
    Failure& failure = fFailures.emplace_back();
    failure.data.Warning = returnCode == SQL_SUCCESS_WITH_INFO || returnCode == SQL_NO_DATA_FOUND;
    failure.data.ReturnCode = returnCode;
    failure.data.Function = function;
    failure.errors = fErrors;
}

void VODBCQuery::ForgetMissingRows(size_t failures) {
    const auto isMissingRow = [](const Failure& failure) {
        return failure.data.ReturnCode == SQL_NO_DATA_FOUND;
    };
    const auto first = fFailures.begin() + std::min(failures, fFailures.size());
    fFailures.erase(std::remove_if(first, fFailures.end(), isMissingRow), fFailures.end());
}

bool VODBCQuery::Refuse(const VString& reason) const {
    fErrors.Fail(reason);
    NoteFailure(SQL_ERROR, 0);
    return false;
}

bool VODBCQuery::CanSend(const VString& text) const {
    // Some databases would store bytes that are no characters.
    const bool isText =
        ::MultiByteToWideChar(CP_ACP, MB_ERR_INVALID_CHARS, text.GetAnsiText(), -1, nullptr, 0) > 0;
    return (isText && VDVFitsCodePage(text) && VDVIsWhole(text)) ||
           fErrors.Fail(GetLibraryText(kBadCharactersText, text));
}

// Most events have no handlers, and some happen with every row.
static constexpr VEventID kFirstMasked = FetchDataEvent;
static constexpr VEventID kLastMasked = QueryPrepareEvent;

void VODBCQuery::EventNotice(VEventID, VEventNotice) {
    AdjustEventMask();
}

void VODBCQuery::AdjustEventMask() {
    fWatchedEvents = 0;
    for (VEventID id = kFirstMasked; id <= kLastMasked; ++id)
        fWatchedEvents |= GetFacade().HasEventHandler(id) << (id - kFirstMasked);
}

bool VODBCQuery::CallEvent(VEventID id, VEventData* data) const {
    if (id >= kFirstMasked && id <= kLastMasked && !(fWatchedEvents >> (id - kFirstMasked) & 1))
        return false;
    VQuery& facade = GetFacade();
    return facade.CallEventHandler(id, &facade, data);
}

VODBCErrors::Source VODBCQuery::GetErrorSource() const {
    if (!fStatement)
        return {};
    return {fDriver, reinterpret_cast<void*>(fODBCTransaction->GetEnvironmentHandle()),
            reinterpret_cast<void*>(fODBCTransaction->GetConnectionHandle()), fStatement};
}

long VODBCQuery::GetErrorCode(long* function) const {
    return fErrors.GetCode(function);
}

VArray<VDataError> VODBCQuery::GetErrorList() const {
    Operation operation(this);
    return fErrors.GetList(GetErrorSource());
}

bool VODBCQuery::GetErrorInfo(VString* message, VString* state, long* native) const {
    Operation operation(this);
    return fErrors.Take(GetErrorSource(), message, state, native);
}

bool VODBCQuery::FetchErrors(long returnCode, long function) {
    Operation operation(this);
    return fErrors.Fetch(GetErrorSource(), returnCode, function);
}

// --- The transaction ---

// The connection behind a transaction, which may be one itself.
static VODBCTransaction* FindConnection(VTransaction* transaction) {
    if (transaction && !transaction->IsDerivedFrom(VODBCTransaction::ClassID()))
        transaction = transaction->GetDriver();
    return transaction && transaction->IsDerivedFrom(VODBCTransaction::ClassID())
               ? static_cast<VODBCTransaction*>(transaction)
               : nullptr;
}

bool VODBCQuery::SetTransactionObject(VTransaction* transaction) {
    VODBCTransaction* connection = FindConnection(transaction);
    if (connection == fODBCTransaction && transaction == fGivenTransaction)
        return fGivenTransaction;
    Operation operation(this);
    Destroy();
    if (!connection || !connection->GetODBCDriver())
        return false;
    fGivenTransaction = transaction;
    fODBCTransaction = connection;
    fDriver = connection->GetODBCDriver();
    if (!fFacade)
        transaction->AddQuery(this);
    if (connection->GetConnected())
        Connect(nullptr);
    return true;
}

bool VODBCQuery::Destroy() {
    if (!fODBCTransaction)
        return true;
    Operation operation(this);
    Disconnect(nullptr);
    if (fStatement) {  // which a handler has brought back
        Close(true, false);
        FreeStatement();
    }
    // Unless a handler has destroyed it meanwhile.
    if (!fFacade && fGivenTransaction)
        fGivenTransaction->RemoveQuery(this);
    fErrors = {};
    fGivenTransaction = fODBCTransaction = nullptr;
    return true;
}

bool VODBCQuery::TransactionEvent(VEventID id, VEventData* data) {
    switch (id) {
    case ConnectEvent: return Connect(data);
    case DisconnectEvent: return Disconnect(data);
    case DataRequestEvent: return CheckBeforeRollback(), true;
    case DataAvailableEvent: return ShowAfterRollback(), true;
    default: return CallEvent(id, data);
    }
}

bool VODBCQuery::Connect(VEventData* data) {
    Operation operation(this);
    if (!fODBCTransaction)
        return false;
    if (fStatement)
        return true;
    if (!SetHandle(0))
        return false;
    CopySettingsToDriver(true);
    CallEvent(ConnectEvent, data);
    return true;
}

bool VODBCQuery::Disconnect(VEventData* data) {
    Operation operation(this);
    if (IsOpen())
        Close(true, false);
    else
        ResetState(false);
    UnbindParameter(-1);
    // A handler may disconnect the query as well, or open it again.
    void* const statement = fStatement;
    if (!std::exchange(fIsDisconnecting, true)) {
        CallEvent(DisconnectEvent, data);
        fIsDisconnecting = false;
        if (fStatement != statement)
            return true;
        Close(true, false);
    }
    FreeStatement();
    return true;
}

bool VODBCQuery::SetHandle(uintptr_t handle) {
    Operation operation(this);
    Close(true, false);
    FreeStatement();
    fStatement = reinterpret_cast<void*>(handle);
    if (fStatement)
        fUseBookmarks = false;
    if (!fStatement && fODBCTransaction) {
        Call(fDriver->SQLAllocStmt,
             reinterpret_cast<void*>(fODBCTransaction->GetConnectionHandle()), &fStatement);
        fOwnsStatement = fStatement;
        if (fStatement && fODBCTransaction->GetSupportsBookmarks())
            fDriver->SQLSetStmtOption(fStatement, SQL_USE_BOOKMARKS, true);
    }
    return fStatement;
}

void VODBCQuery::FreeStatement() {
    if (std::exchange(fOwnsStatement, false))
        fDriver->SQLFreeStmt(fStatement, SQL_DROP);
    fStatement = nullptr;
}

// --- The result ---

bool VODBCQuery::Prepare() {
    Operation operation(this);
    if (IsOpen())
        Close(true, false);
    fState &= ~Prepared;
    if (!fStatement || fSQL.GetEmpty() || !CanSend(fSQL) ||
        !Call(fDriver->SQLPrepare, fStatement, VODBCDriver::TextOf(fSQL), SDWORD(SQL_NTS)))
        return false;
    fState |= Prepared;
    CallEvent(QueryPrepareEvent);
    return GetPrepared();
}

bool VODBCQuery::Open(bool execute, bool sameColumns) {
    Operation operation(this);
    if (!fStatement)
        return fErrors.Fail("The transaction isn't connected.");
    if (IsOpen())
        Close(true, sameColumns);
    fSameColumns = sameColumns;
    const bool isDone = !execute || ExecuteStatement();
    fState = isDone ? fState | Opened : fState & ~Opened;
    fOpenCursorType = fCursorType;
    if (!fOwnsStatement) {  // the program's own has other options
        UDWORD type = 0;
        if (fDriver->SQLGetStmtOption(fStatement, SQL_CURSOR_TYPE, &type) == SQL_SUCCESS)
            fOpenCursorType = static_cast<VQueryCursorType>(type);
        fDriver->SQLSetStmtOption(fStatement, SQL_ROWSET_SIZE, static_cast<uintptr_t>(fRowsetSize));
    }
    LeaveRowset(true, false);
    fRows->last = -1;
    PrepareForFetch(false);
    if (!IsOpen() || !fColumns.empty())
        return IsOpen();
    // A statement without rows leaves nothing open that would keep options from being set.
    fState &= ~Opened;
    LeaveRowset(true, true);
    return true;
}

bool VODBCQuery::ExecuteStatement() {
    // The statement has a result already, such as a list of the transaction's.
    if (fSQL.GetEmpty())
        return true;
    if (fAutoPrepare && !GetPrepared() && !Prepare())
        return false;
    if (!CanSend(fSQL) || !DoParameterBinding())
        return false;
    const bool isDone = GetPrepared() ? Call(fDriver->SQLExecute, fStatement)
                                      : Call(fDriver->SQLExecDirect, fStatement,
                                             VODBCDriver::TextOf(fSQL), SDWORD(SQL_NTS));
    DoParameterSyncing();
    return isDone;
}

bool VODBCQuery::Execute(const VString& sql) {
    Operation operation(this);
    if (sql.GetEmpty())
        return Open(true, false);
    const VString own = fSQL;
    fSQL = sql;
    const bool isOpen = Open(true, false);
    fSQL = own;
    return isOpen;
}

bool VODBCQuery::Close(bool closeCursor, bool sameColumns) {
    Operation operation(this);
    if (!IsOpen())
        return true;
    GetFacade().DataClose(sameColumns);
    VQueryOpenEventData data;
    data.Flag = sameColumns;
    CallEvent(QueryCloseEvent, &data);
    const bool isClosed =
        !closeCursor || !fStatement || Call(fDriver->SQLFreeStmt, fStatement, SQL_CLOSE);
    ResetState(sameColumns);
    return isClosed;
}

void VODBCQuery::ResetState(bool) {
    Operation operation(this);
    fState = NewState;
    fPutAside.clear();
    fListedRows = fWrittenRow = 0;
    ForgetColumns();
    fRows->last = -1;
    LeaveRowset(true, true);
}

bool VODBCQuery::Resubmit(bool execute, bool closeCursor) {
    Operation operation(this);
    Announcement change(*this, static_cast<int>(VDSMoveType::First));
    if (!change || !SaveEdit())
        return false;
    change.SetDone();
    Close(closeCursor, true);
    return Open(execute, true);
}

bool VODBCQuery::MoreResults() {
    Operation operation(this);
    Close(false, false);
    if (!fStatement)
        return false;
    const auto& more = fDriver->SQLMoreResults;
    const short result = more(fStatement);
    // That there are none is what one asks to learn.
    return result != SQL_NO_DATA_FOUND && Check(result, more.GetNumber()) && Open(false, false);
}

int32_t VODBCQuery::GetUpdateCount() const {
    Operation operation(this);
    SDWORD count = -1;
    if (fStatement)
        Call(fDriver->SQLRowCount, fStatement, &count);
    return count;
}
