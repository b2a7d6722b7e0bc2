/*
 * Keeps what queries have in common: options, statement text, reference count, clones and cursor
 * proxy. Most access goes through GetLock, and methods that hold it call others that take it
 * again, so the lock has to admit its own thread repeatedly. Numeric option ids lead to the same
 * getters and setters that callers use directly. Changing the statement first closes an open
 * result, and a clone deletes itself when its last reference goes.
 */
#include <cstring>
#include <string>

#include "vbasequery.h"
#include "vstring/characters.h"

VBaseQuery::~VBaseQuery() {
    // Makes the proxy release the query, so that it isn't left with a pointer to a deleted one.
    SetICursorProxy(nullptr);
}

// --- The lock ---

bool VBaseQuery::SetThreadSafe(bool threadSafe) {
    // The shared critical section guards this step because the query's own lock may not exist yet.
    // Once made, that lock is kept: switching off only clears the flag, so a thread that holds it
    // can still unlock.
    VSemaphoreLock lock(VCriticalSection::GetDefaultCriticalSection());
    if (threadSafe && !fLock)
        fLock.reset(new VCriticalSection(true));
    fThreadSafe = threadSafe && fLock;
    return fThreadSafe == threadSafe;
}

bool VBaseQuery::ThreadLock(bool wait, unsigned long timeout) {
    // False also means that the query isn't thread-safe and nothing was locked. Without wait the
    // timeout is 0, which makes it a single try.
    return fThreadSafe && fLock->Lock(wait ? timeout : 0);
}

// Also when the query was made unsafe meanwhile: the lock is still held.
bool VBaseQuery::ThreadUnlock() {
    return fLock && fLock->Unlock();
}

// --- Options ---

template <class T>
T VBaseQuery::Read(const T& option) const {
    VSemaphoreLock lock(GetLock());
    // The result is copied before the lock goes, so another thread can't change it halfway.
    return option;
}

template <class T>
bool VBaseQuery::Write(T& option, const T& value) {
    VSemaphoreLock lock(GetLock());
    option = value;
    return true;
}

// Makes a getter and a setter for one field; AutoPrepare, for instance, gives GetAutoPrepare and
// SetAutoPrepare over fAutoPrepare. These setters only store the value.
#define VQUERY_OPTION(Type, Name)                                                                  \
    Type VBaseQuery::Get##Name() const {                                                           \
        return Read(f##Name);                                                                      \
    }                                                                                              \
    bool VBaseQuery::Set##Name(Type value) {                                                       \
        return Write(f##Name, value);                                                              \
    }

VQUERY_OPTION(bool, AlwaysFetchOptions)
VQUERY_OPTION(bool, AlwaysFetchRowPosition)
VQUERY_OPTION(bool, AlwaysMoveCursor)
VQUERY_OPTION(bool, AutoPrepare)
VQUERY_OPTION(VQueryBindPolicy, BindPolicy)
VQUERY_OPTION(uint32_t, BindLimit)
VQUERY_OPTION(bool, DisplayErrorDialog)
VQUERY_OPTION(bool, DisplayWarningDialog)
VQUERY_OPTION(uint32_t, LongColumnBindSize)
VQUERY_OPTION(bool, UseDefaultBindTypes)

long VBaseQuery::GetNumericOption(unsigned long id, bool* ok) const {
    VSemaphoreLock lock(GetLock());
    if (ok)
        *ok = true;
    switch (id) {
    case 0: return GetQueryTimeout();
    case 1: return GetMaxRows();
    case 3: return GetMaxLength();
    case 6: return static_cast<long>(GetCursorType());
    case 8: return GetKeysetSize();
    case 9: return GetRowsetSize();
    case 11: return GetRetrieveData();
    case 12: return GetUseBookmarks();
    case 0x10001: return GetAutoPrepare();
    case 0x10002: return static_cast<long>(GetBindPolicy());
    case 0x10003: return GetBindLimit();
    case 0x10004: return GetAlwaysFetchOptions();
    case 0x10005: return GetAlwaysFetchRowPosition();
    case 0x10006: return GetAlwaysMoveCursor();
    }
    // Zero is a valid value for several options, so only ok tells an unknown id from an option
    // that is zero or off.
    if (ok)
        *ok = false;
    return 0;
}

// The ids must match those of GetNumericOption. Flags take any value but zero as on, so 2 for id
// 11 does the same as 1.
bool VBaseQuery::SetNumericOption(unsigned long id, long value) {
    VSemaphoreLock lock(GetLock());
    switch (id) {
    case 0: return SetQueryTimeout(value);
    case 1: return SetMaxRows(value);
    case 3: return SetMaxLength(value);
    case 6: return SetCursorType(static_cast<VQueryCursorType>(value));
    case 8: return SetKeysetSize(value);
    case 9: return SetRowsetSize(value);
    case 11: return SetRetrieveData(value);
    case 12: return SetUseBookmarks(value);
    case 0x10001: return SetAutoPrepare(value);
    case 0x10002: return SetBindPolicy(static_cast<VQueryBindPolicy>(value));
    case 0x10003: return SetBindLimit(value);
    case 0x10004: return SetAlwaysFetchOptions(value);
    case 0x10005: return SetAlwaysFetchRowPosition(value);
    case 0x10006: return SetAlwaysMoveCursor(value);
    }
    return false;
}

bool VBaseQuery::CopySettingsToDriver(bool onlyChanged) {
    VSemaphoreLock lock(GetLock());
    // With onlyChanged, values that equal the defaults are left out: one row, no keyset, forward
    // only, no row limit and no timeout. An empty cursor name is left out in either case. What the
    // setters return isn't looked at.
    if (!onlyChanged || fRowsetSize > 1)
        SetRowsetSize(fRowsetSize);
    if (!onlyChanged || fKeysetSize > 0)
        SetKeysetSize(fKeysetSize);
    if (!onlyChanged || fCursorType != VQueryCursorType::ForwardOnly)
        SetCursorType(fCursorType);
    if (!fCursorName.GetEmpty())
        SetCursorName(fCursorName);
    if (!onlyChanged || fMaxRows)
        SetMaxRows(fMaxRows);
    if (!onlyChanged || fQueryTimeout)
        SetQueryTimeout(fQueryTimeout);
    return true;
}

// --- The statement ---

VString VBaseQuery::GetSQL() const {
    return Read(fSQL);
}

bool VBaseQuery::SetSQL(const VString& sql) {
    Guard self(*this);
    if (fState & Opened)
        Close(true, false);
    else
        ResetState(false);
    // Closing may run handlers that delete the query, so the text is stored only if it still
    // exists.
    return self && Write(fSQL, sql);
}

void VBaseQuery::ResetState(bool) {}

VString VBaseQuery::GetTableNameFromStatement() const {
    auto isSpace = [](char c) { return c == ' ' || (c >= '\t' && c <= '\r'); };
    const VString sql = GetSQL();
    const char* text = sql.GetAnsiText();
    bool isQuoted = false;
    const char* name = nullptr;
    for (const char* at = text; *at && !name; at++) {
        isQuoted ^= *at == '"';
        // Only a whole word outside quotes counts, with white space on both sides. The test of at
        // > text allows the look at at[-1], and after four matching characters at[4] is at worst
        // the terminating zero.
        if (!isQuoted && at > text && isSpace(at[-1]) && CompareAnsi(at, "from", false, 4) == 0 &&
            isSpace(at[4]))
            name = at + 4;
    }
    if (!name)
        return "";
    while (isSpace(*name))
        name++;

    // White space inside quotes doesn't end the name: for select * from "My Table" where a = 1 the
    // result is "My Table" with its quotes.
    const char* end = name;
    for (; *end && (isQuoted || !isSpace(*end)); end++)
        isQuoted ^= *end == '"';
    // In select * from t; the semicolon belongs to the statement, and the result is t.
    if (end > name && end[-1] == ';')
        end--;
    // A comma tells of several tables, a parenthesis of another select.
    if (*name == '(' || std::memchr(name, ',', end - name))
        return "";
    return std::string(name, end).c_str();
}

// --- Clones, and who else holds on to the query ---

long VBaseQuery::Reference() {
    VSemaphoreLock lock(GetLock());
    return ++fReferences;
}

long VBaseQuery::Unreference() {
    {
        VSemaphoreLock lock(GetLock());
        if (fReferences <= 0)
            return 0;
        // Only a clone ends with its last reference; a query without fCloneSource merely reaches
        // zero. A clone with two references returns 1 at the first call and is deleted at the
        // second.
        if (--fReferences > 0 || !fCloneSource)
            return fReferences;
        fCloneSource->RemoveClone(this);
    }
    // Outside the block, because the lock belongs to the query and must be released before the
    // query is deleted.
    delete this;
    return 0;
}

bool VBaseQuery::AddClone(VQuery* query) {
    VSemaphoreLock lock(GetLock());
    return fClones.Append(query) >= 0;
}

bool VBaseQuery::RemoveClone(VQuery* query) {
    VSemaphoreLock lock(GetLock());
    fClones.Remove(query);
    return true;
}

// Setting the same proxy again doesn't release it; another one, or null, releases the old proxy
// before it is replaced.
bool VBaseQuery::SetICursorProxy(VICursorProxyBase* proxy) {
    // Others know the query by its facade.
    if (fCursorProxy && fCursorProxy != proxy)
        fCursorProxy->ReleaseQuery(fFacade ? fFacade : this);
    fCursorProxy = proxy;
    return true;
}
