// What the facade leaves to its implementation, and what it answers without one.

#include "vquery.h"

void VQuery::EventNotice(VEventID id, VEventNotice notice) {
    // A notice that comes while there is no implementation is dropped, not kept for a later one.
    if (fImplementation)
        fImplementation->EventNotice(id, notice);
}

bool VQuery::GetAutoEdit() const {
    // The null test has to come first, as && then skips the call. False can therefore mean that
    // the option is off or that there is no implementation.
    return fImplementation && fImplementation->GetAutoEdit();
}

bool VQuery::SetAutoEdit(bool autoEdit) {
    // The facade keeps no copy of the value. A setting made without an implementation is lost, and
    // false is the only sign of it.
    return fImplementation && fImplementation->SetAutoEdit(autoEdit);
}

bool VQuery::GetAutoRefresh() const {
    return fImplementation && fImplementation->GetAutoRefresh();
}

bool VQuery::SetAutoRefresh(bool autoRefresh) {
    return fImplementation && fImplementation->SetAutoRefresh(autoRefresh);
}

bool VQuery::GetBOF() const {
    // Without an implementation this is false while GetEOF and GetEmpty are true, so asking for
    // both ends at once doesn't detect that case; GetEmpty does.
    return fImplementation && fImplementation->GetBOF();
}

uint32_t VQuery::GetBookmark() const {
    // Zero here stands for the lack of an implementation, so it can't be taken as proof of a
    // bookmark.
    return fImplementation ? fImplementation->GetBookmark() : uint32_t{};
}

const VDataColumn& VQuery::GetColumn(short index) const {
    // The result is a reference, so something must exist to refer to: the shared null column takes
    // the place of a null pointer.
    return fImplementation ? fImplementation->GetColumn(index) : VDataColumn::GetNullColumn();
}

short VQuery::GetColumnCount() const {
    // Zero columns, so that loops over the columns do nothing.
    return fImplementation ? fImplementation->GetColumnCount() : short{};
}

short VQuery::GetColumnIndex(const VString& name) const {
    // -1 can't be mistaken for the position of a column, as zero could.
    return fImplementation ? fImplementation->GetColumnIndex(name) : -1;
}

int32_t VQuery::GetCurrentRow() const {
    return fImplementation ? fImplementation->GetCurrentRow() : int32_t{};
}

VDSEditMode VQuery::GetEditMode() const {
    // Gives the mode whose value is zero, so reordering VDSEditMode would change this answer.
    return fImplementation ? fImplementation->GetEditMode() : VDSEditMode{};
}

bool VQuery::GetEOF() const {
    // True without an implementation, so that a loop that reads until the end stops before its
    // first row.
    return !fImplementation || fImplementation->GetEOF();
}

bool VQuery::GetEmpty() const {
    return !fImplementation || fImplementation->GetEmpty();
}

long VQuery::GetErrorCode(long* function) const {
    // Cleared first, so that the caller's variable has a value even if there is nobody to ask. The
    // pointer may be null.
    if (function)
        *function = 0;
    return fImplementation ? fImplementation->GetErrorCode(function) : long{};
}

VArray<VDataError> VQuery::GetErrorList() const {
    return fImplementation ? fImplementation->GetErrorList() : VDataError::GetNullErrorArray();
}

bool VQuery::GetNull() const {
    // True here and in GetEmpty: a facade without an implementation counts as null and as empty.
    return !fImplementation || fImplementation->GetNull();
}

bool VQuery::GetRawData(short column, int type, void* buffer, int32_t size, int32_t* length) const {
    // Without an implementation neither buffer nor length is written, so the result has to be
    // tested before they are read.
    return fImplementation && fImplementation->GetRawData(column, type, buffer, size, length);
}

bool VQuery::GetReadOnly() const {
    // Read-only without an implementation, in line with Edit, Add, Update and Delete, which then
    // fail.
    return !fImplementation || fImplementation->GetReadOnly();
}

bool VQuery::GetRowChanged() const {
    return fImplementation && fImplementation->GetRowChanged();
}

bool VQuery::SetRowChanged(bool changed) {
    return fImplementation && fImplementation->SetRowChanged(changed);
}

int32_t VQuery::GetRowCount(bool count) const {
    // -1 rather than zero, which would claim a result that has no rows.
    return fImplementation ? fImplementation->GetRowCount(count) : -1;
}

bool VQuery::GetRowTargetChanged() const {
    return fImplementation && fImplementation->GetRowTargetChanged();
}

bool VQuery::SetRowTargetChanged(bool changed) {
    return fImplementation && fImplementation->SetRowTargetChanged(changed);
}

bool VQuery::GetThreadSafe() const {
    return fImplementation && fImplementation->GetThreadSafe();
}

bool VQuery::SetThreadSafe(bool threadSafe) {
    // Without an implementation even switching thread safety off answers false, although
    // GetThreadSafe already says that it is off.
    return fImplementation && fImplementation->SetThreadSafe(threadSafe);
}

bool VQuery::SetValue(short column, const VDataValue& value) {
    // Kept apart from the forwarding so that the facade notes the column in any case, also when
    // there is no implementation or the value is refused.
    NoteValue(column);
    return fImplementation && fImplementation->SetValue(column, value);
}

bool VQuery::Add(bool copyCurrent, bool append, bool fillBuffers) {
    return fImplementation && fImplementation->Add(copyCurrent, append, fillBuffers);
}

bool VQuery::CancelUpdate(bool notify) {
    return fImplementation && fImplementation->CancelUpdate(notify);
}

bool VQuery::Close(bool closeCursor, bool sameColumns) {
    // With nothing to close the answer is false, so callers that only want the query closed
    // shouldn't treat false as an error.
    return fImplementation && fImplementation->Close(closeCursor, sameColumns);
}

bool VQuery::Delete(bool events, bool notify) {
    // Delete and Update take events before notify, while Move and Fetch take notify first and
    // events last. Since all of these are bool, swapped arguments would still compile.
    return fImplementation && fImplementation->Delete(events, notify);
}

bool VQuery::Edit() {
    return fImplementation && fImplementation->Edit();
}

bool VQuery::MoreResults() {
    return fImplementation && fImplementation->MoreResults();
}

bool VQuery::Move(int32_t offset, bool notify, VDSMoveType type, bool events) {
    return fImplementation && fImplementation->Move(offset, notify, type, events);
}

bool VQuery::Open(bool execute, bool sameColumns) {
    // execute comes first here and in Resubmit, but Close begins with closeCursor; the compiler
    // wouldn't notice a mix-up of these flags.
    return fImplementation && fImplementation->Open(execute, sameColumns);
}

bool VQuery::Refresh() {
    return fImplementation && fImplementation->Refresh();
}

bool VQuery::RestoreState(const void* state, bool reposition) {
    // The state is passed on unread; its layout is known to the implementation alone.
    return fImplementation && fImplementation->RestoreState(state, reposition);
}

bool VQuery::SaveState(void*& state) {
    // Cleared before the call, so that the caller has null and not an undefined pointer if nothing
    // is saved.
    state = nullptr;
    return fImplementation && fImplementation->SaveState(state);
}

bool VQuery::BeginReading() {
    return fImplementation && fImplementation->BeginReading();
}

bool VQuery::EndReading() {
    return fImplementation && fImplementation->EndReading();
}

bool VQuery::ThreadLock(bool wait, unsigned long timeout) {
    // After false the caller holds no lock, whatever the reason: no implementation, a query that
    // isn't thread-safe or a timeout. Only true should be followed by ThreadUnlock.
    return fImplementation && fImplementation->ThreadLock(wait, timeout);
}

bool VQuery::ThreadUnlock() {
    // Goes to the implementation of this moment, so it must still be the one that was locked.
    return fImplementation && fImplementation->ThreadUnlock();
}

bool VQuery::Update(bool events, bool notify) {
    return fImplementation && fImplementation->Update(events, notify);
}

VString VQuery::GetSQL() const {
    return fImplementation ? fImplementation->GetSQL() : VString("");
}

bool VQuery::SetSQL(const VString& sql) {
    // In VBaseQuery this closes an open result before it stores the text, even if the text is the
    // same as before.
    return fImplementation && fImplementation->SetSQL(sql);
}

bool VQuery::Execute(const VString& sql) {
    return fImplementation && fImplementation->Execute(sql);
}

bool VQuery::Prepare() {
    return fImplementation && fImplementation->Prepare();
}

bool VQuery::GetAutoPrepare() const {
    return fImplementation && fImplementation->GetAutoPrepare();
}

bool VQuery::SetAutoPrepare(bool autoPrepare) {
    return fImplementation && fImplementation->SetAutoPrepare(autoPrepare);
}

bool VQuery::Resubmit(bool execute, bool closeCursor) {
    return fImplementation && fImplementation->Resubmit(execute, closeCursor);
}

int32_t VQuery::GetUpdateCount() const {
    // -1 because zero would tell of a statement that ran and changed no rows.
    return fImplementation ? fImplementation->GetUpdateCount() : -1;
}

VQuery* VQuery::Clone() {
    // Null without an implementation, so the result needs a test before it is used.
    return fImplementation ? fImplementation->Clone() : nullptr;
}

VQueryCursorType VQuery::GetCursorType() const {
    // The type whose value is zero, as with GetEditMode; it depends on how VQueryCursorType is
    // declared.
    return fImplementation ? fImplementation->GetCursorType() : VQueryCursorType{};
}

bool VQuery::SetCursorType(VQueryCursorType type) {
    return fImplementation && fImplementation->SetCursorType(type);
}

VQueryConcurrencyLevel VQuery::GetConcurrencyLevel() const {
    // Named outright, so that it agrees with GetReadOnly whatever the order of the enum.
    return fImplementation ? fImplementation->GetConcurrencyLevel()
                           : VQueryConcurrencyLevel::ReadOnly;
}

bool VQuery::SetConcurrencyLevel(VQueryConcurrencyLevel level) {
    return fImplementation && fImplementation->SetConcurrencyLevel(level);
}

VQueryUpdatePolicy VQuery::GetUpdatePolicy() const {
    return fImplementation ? fImplementation->GetUpdatePolicy() : VQueryUpdatePolicy{};
}

bool VQuery::SetUpdatePolicy(VQueryUpdatePolicy policy) {
    return fImplementation && fImplementation->SetUpdatePolicy(policy);
}

VString VQuery::GetCursorName() const {
    return fImplementation ? fImplementation->GetCursorName() : VString("");
}

bool VQuery::SetCursorName(const VString& name) {
    return fImplementation && fImplementation->SetCursorName(name);
}

int32_t VQuery::GetRowsetSize() const {
    // One, not zero: a rowset has at least one row, and callers may divide by this or size a
    // buffer with it. CopySettingsToDriver of VBaseQuery takes 1 as the default too.
    return fImplementation ? fImplementation->GetRowsetSize() : 1;
}

bool VQuery::SetRowsetSize(int32_t size) {
    return fImplementation && fImplementation->SetRowsetSize(size);
}

int32_t VQuery::GetKeysetSize() const {
    return fImplementation ? fImplementation->GetKeysetSize() : int32_t{};
}

bool VQuery::SetKeysetSize(int32_t size) {
    return fImplementation && fImplementation->SetKeysetSize(size);
}

uint32_t VQuery::GetMaxRows() const {
    // Zero is also what CopySettingsToDriver in VBaseQuery leaves out as unchanged, so it means
    // that no limit is set, not that no rows are wanted.
    return fImplementation ? fImplementation->GetMaxRows() : uint32_t{};
}

bool VQuery::SetMaxRows(uint32_t rows) {
    return fImplementation && fImplementation->SetMaxRows(rows);
}

uint32_t VQuery::GetMaxLength() const {
    return fImplementation ? fImplementation->GetMaxLength() : uint32_t{};
}

bool VQuery::SetMaxLength(uint32_t length) {
    return fImplementation && fImplementation->SetMaxLength(length);
}

uint32_t VQuery::GetQueryTimeout() const {
    // Zero again stands for a timeout that isn't set.
    return fImplementation ? fImplementation->GetQueryTimeout() : uint32_t{};
}

bool VQuery::SetQueryTimeout(uint32_t seconds) {
    return fImplementation && fImplementation->SetQueryTimeout(seconds);
}

bool VQuery::GetRetrieveData() const {
    // On without an implementation, unlike most flags here. SetRetrieveData still fails then, so
    // the getter can say true right after a setter has said false.
    return !fImplementation || fImplementation->GetRetrieveData();
}

bool VQuery::SetRetrieveData(bool retrieve) {
    return fImplementation && fImplementation->SetRetrieveData(retrieve);
}

bool VQuery::GetUseBookmarks() const {
    // Also on by default; only an implementation can report it as off.
    return !fImplementation || fImplementation->GetUseBookmarks();
}

bool VQuery::SetUseBookmarks(bool use) {
    return fImplementation && fImplementation->SetUseBookmarks(use);
}

bool VQuery::GetAlwaysFetchOptions() const {
    return fImplementation && fImplementation->GetAlwaysFetchOptions();
}

bool VQuery::SetAlwaysFetchOptions(bool always) {
    return fImplementation && fImplementation->SetAlwaysFetchOptions(always);
}

bool VQuery::GetAlwaysFetchRowPosition() const {
    return fImplementation && fImplementation->GetAlwaysFetchRowPosition();
}

bool VQuery::SetAlwaysFetchRowPosition(bool always) {
    return fImplementation && fImplementation->SetAlwaysFetchRowPosition(always);
}

bool VQuery::GetAlwaysMoveCursor() const {
    return fImplementation && fImplementation->GetAlwaysMoveCursor();
}

bool VQuery::SetAlwaysMoveCursor(bool always) {
    return fImplementation && fImplementation->SetAlwaysMoveCursor(always);
}

bool VQuery::GetDriverPacksRows() const {
    return fImplementation && fImplementation->GetDriverPacksRows();
}

bool VQuery::SetDriverPacksRows(bool packs) {
    return fImplementation && fImplementation->SetDriverPacksRows(packs);
}

bool VQuery::GetDisplayErrorDialog() const {
    // Off without an implementation, so code that asks here first shows no dialog for a query that
    // can't run.
    return fImplementation && fImplementation->GetDisplayErrorDialog();
}

bool VQuery::SetDisplayErrorDialog(bool display) {
    return fImplementation && fImplementation->SetDisplayErrorDialog(display);
}

bool VQuery::GetDisplayWarningDialog() const {
    return fImplementation && fImplementation->GetDisplayWarningDialog();
}

bool VQuery::SetDisplayWarningDialog(bool display) {
    return fImplementation && fImplementation->SetDisplayWarningDialog(display);
}

bool VQuery::GetTraceToLog() const {
    return fImplementation && fImplementation->GetTraceToLog();
}

bool VQuery::SetTraceToLog(bool trace) {
    return fImplementation && fImplementation->SetTraceToLog(trace);
}

long VQuery::GetNumericOption(unsigned long id, bool* ok) const {
    // Nobody has answered yet. VBaseQuery sets ok to true for the ids it knows, so false covers
    // both an unknown id and a missing implementation.
    if (ok)
        *ok = false;
    return fImplementation ? fImplementation->GetNumericOption(id, ok) : long{};
}

bool VQuery::SetNumericOption(unsigned long id, long value) {
    // There is no ok here: false may come from an unknown id, a refused value or a missing
    // implementation.
    return fImplementation && fImplementation->SetNumericOption(id, value);
}

VString VQuery::GetStringOption(unsigned long id) const {
    // No ok here either, so an empty text doesn't tell whether the option is empty or couldn't be
    // asked for.
    return fImplementation ? fImplementation->GetStringOption(id) : VString("");
}

bool VQuery::SetStringOption(unsigned long id, const VString& value) {
    return fImplementation && fImplementation->SetStringOption(id, value);
}

unsigned long VQuery::GetOptionID(const VString& name, bool* ok) const {
    // Needed because zero is an id itself: VBaseQuery has the query timeout there. Only ok tells
    // whether the name was found.
    if (ok)
        *ok = false;
    return fImplementation ? fImplementation->GetOptionID(name, ok) : 0;
}

VQueryBindPolicy VQuery::GetBindPolicy() const {
    // None is named outright, so nothing counts as bound without an implementation, whatever the
    // order of the enum.
    return fImplementation ? fImplementation->GetBindPolicy() : VQueryBindPolicy::None;
}

bool VQuery::SetBindPolicy(VQueryBindPolicy policy) {
    return fImplementation && fImplementation->SetBindPolicy(policy);
}

uint32_t VQuery::GetBindLimit() const {
    return fImplementation ? fImplementation->GetBindLimit() : uint32_t{};
}

bool VQuery::SetBindLimit(uint32_t size) {
    return fImplementation && fImplementation->SetBindLimit(size);
}

uint32_t VQuery::GetLongColumnBindSize() const {
    return fImplementation ? fImplementation->GetLongColumnBindSize() : uint32_t{};
}

bool VQuery::SetLongColumnBindSize(uint32_t size) {
    return fImplementation && fImplementation->SetLongColumnBindSize(size);
}

bool VQuery::GetUseDefaultBindTypes() const {
    return fImplementation && fImplementation->GetUseDefaultBindTypes();
}

bool VQuery::SetUseDefaultBindTypes(bool use) {
    return fImplementation && fImplementation->SetUseDefaultBindTypes(use);
}

bool VQuery::BindColumn(short column, int valueType, void* buffer, int32_t size, int32_t* length) {
    // buffer and length go on as addresses, not as contents, so the caller's memory has to last as
    // long as the binding.
    return fImplementation && fImplementation->BindColumn(column, valueType, buffer, size, length);
}

bool VQuery::UnbindColumn(short column) {
    return fImplementation && fImplementation->UnbindColumn(column);
}

bool VQuery::QueryColumnBinding(short column, int* valueType, void** buffer, int32_t* size,
                                int32_t** length) {
    // The four results are left as they were without an implementation, so read them only after
    // true.
    return fImplementation &&
           fImplementation->QueryColumnBinding(column, valueType, buffer, size, length);
}

bool VQuery::FlushUnboundValues() {
    return fImplementation && fImplementation->FlushUnboundValues();
}

bool VQuery::MarkColumnForUpdate(short column, bool mark) {
    return fImplementation && fImplementation->MarkColumnForUpdate(column, mark);
}

VDataValue VQuery::GetParameter(short number) const {
    // A default-made value takes the place of the parameter, so a missing implementation isn't
    // reported as an error.
    return fImplementation ? fImplementation->GetParameter(number) : VDataValue();
}

bool VQuery::SetParameter(short number, const VDataValue& value, int sqlType,
                          VQueryParameterType type, int32_t length) {
    // sqlType comes before type here, while BindParameter begins with type.
    return fImplementation && fImplementation->SetParameter(number, value, sqlType, type, length);
}

bool VQuery::BindParameter(short number, VQueryParameterType type, int valueType, int sqlType,
                           uint32_t columnSize, short decimalDigits, void* buffer, int32_t size,
                           int32_t* length) {
    return fImplementation &&
           fImplementation->BindParameter(number, type, valueType, sqlType, columnSize,
                                          decimalDigits, buffer, size, length);
}

bool VQuery::UnbindParameter(short number) {
    return fImplementation && fImplementation->UnbindParameter(number);
}

bool VQuery::Search(const VString& column, VDataValue value, VStmtCondition condition,
                    VStmtCompare compare, bool quote) {
    // Columns can be given by name or by number. Both forms go on unchanged, and the facade
    // doesn't look up the number of a name.
    return fImplementation && fImplementation->Search(column, value, condition, compare, quote);
}

bool VQuery::Search(short column, VDataValue value, VStmtCondition condition, VStmtCompare compare,
                    bool quote) {
    return fImplementation && fImplementation->Search(column, value, condition, compare, quote);
}

bool VQuery::ResetSearch() {
    return fImplementation && fImplementation->ResetSearch();
}

bool VQuery::AddSearchParameter(const VString& column, VDataValue value, VStmtCondition condition,
                                VStmtCompare compare, bool quote) {
    return fImplementation &&
           fImplementation->AddSearchParameter(column, value, condition, compare, quote);
}

bool VQuery::AddSearchParameter(short column, VDataValue value, VStmtCondition condition,
                                VStmtCompare compare, bool quote) {
    return fImplementation &&
           fImplementation->AddSearchParameter(column, value, condition, compare, quote);
}

bool VQuery::Search() {
    return fImplementation && fImplementation->Search();
}

bool VQuery::DeleteSearchParameters() {
    return fImplementation && fImplementation->DeleteSearchParameters();
}

bool VQuery::BoundControlSearch(VStmtCondition condition, VStmtCompare compare, bool quote) {
    return fImplementation && fImplementation->BoundControlSearch(condition, compare, quote);
}

unsigned long VQuery::GetState() const {
    // With no bit set, a test for a state such as Opened fails, and the query counts as not open.
    return fImplementation ? fImplementation->GetState() : 0;
}

uintptr_t VQuery::GetHandle() const {
    return fImplementation ? fImplementation->GetHandle() : uintptr_t{};
}

bool VQuery::SetHandle(uintptr_t handle) {
    return fImplementation && fImplementation->SetHandle(handle);
}

bool VQuery::Fetch(int32_t offset, bool notify, VDSMoveType type, bool events) {
    // The arguments have the same order as in Move.
    return fImplementation && fImplementation->Fetch(offset, notify, type, events);
}

int32_t VQuery::GetCurrentOffset() const {
    return fImplementation ? fImplementation->GetCurrentOffset() : int32_t{};
}

int32_t VQuery::GetFetchedRows() const {
    // Zero although GetRowsetSize answers 1 in this case: loops over fetched rows should be
    // bounded by this number.
    return fImplementation ? fImplementation->GetFetchedRows() : int32_t{};
}

unsigned short VQuery::GetRowsetStatus(int32_t row) const {
    // Zero may also be a real status, so it doesn't prove that the row exists.
    return fImplementation ? fImplementation->GetRowsetStatus(row) : 0;
}

bool VQuery::CountRows(bool fullScan) {
    // Tells only whether the call succeeded; the number itself has to be asked for with
    // GetRowCount.
    return fImplementation && fImplementation->CountRows(fullScan);
}

bool VQuery::FetchErrors(long returnCode, long function) {
    return fImplementation && fImplementation->FetchErrors(returnCode, function);
}

bool VQuery::GetErrorInfo(VString* message, VString* state, long* native) const {
    // Unlike GetErrorCode, this clears nothing beforehand: without an implementation the caller's
    // variables keep their old contents.
    return fImplementation && fImplementation->GetErrorInfo(message, state, native);
}

bool VQuery::CopySettingsToDriver(bool onlyChanged) {
    return fImplementation && fImplementation->CopySettingsToDriver(onlyChanged);
}

bool VQuery::Connect(VEventData* data) {
    return fImplementation && fImplementation->Connect(data);
}

bool VQuery::Disconnect(VEventData* data) {
    return fImplementation && fImplementation->Disconnect(data);
}

bool VQuery::LateBindTarget(VQuery* facade, VDataTarget* target) {
    // facade is passed on as given; this object doesn't put itself in its place.
    return fImplementation && fImplementation->LateBindTarget(facade, target);
}

long VQuery::Reference() {
    // The count is kept by the implementation, not by the facade, so without one nothing is
    // counted and the answer is zero.
    return fImplementation ? fImplementation->Reference() : long{};
}

long VQuery::Unreference() {
    // In VBaseQuery the last reference to a clone deletes it, so after zero the implementation may
    // be gone. Zero is also the answer if there was none.
    return fImplementation ? fImplementation->Unreference() : long{};
}

bool VQuery::AddClone(VQuery* query) {
    return fImplementation && fImplementation->AddClone(query);
}

bool VQuery::RemoveClone(VQuery* query) {
    // VBaseQuery calls this on the source when a clone ends, so the source must outlive its
    // clones.
    return fImplementation && fImplementation->RemoveClone(query);
}

VICursorProxyBase* VQuery::GetICursorProxy() const {
    return fImplementation ? fImplementation->GetICursorProxy() : nullptr;
}

bool VQuery::SetICursorProxy(VICursorProxyBase* proxy) {
    // After false the proxy isn't attached to any query. VBaseQuery releases the former proxy here
    // under the facade's address, if it has a facade.
    return fImplementation && fImplementation->SetICursorProxy(proxy);
}
