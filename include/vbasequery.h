// What a database system brings to serve queries: a class derived from VBaseQuery, which a VQuery
// passes its operations to. Applications use VQuery only.
#pragma once

#include <memory>

#include "vquery.h"
#include "vsemaphore.h"
#include "vvector.h"

#pragma GCC visibility push(default)

// Stands for a query where others hold on to it. The query tells it before it goes.
class VICursorProxyBase : public VReferenceObject {
    VCLASS(VICursorProxyBase, VReferenceObject)
public:
    // False when the proxy doesn't stand for that query.
    virtual bool ReleaseQuery(VQuery* query) = 0;
    // The query is about to leave, write or delete its row, as the record's kind tells: cursors
    // have their controls hand over what was typed. False refuses it. Otherwise EndChange tells
    // what became of it.
    virtual bool BeginChange(const VValidateDataEventData&) { return true; }
    virtual void EndChange(const VValidateDataEventData&, bool) {}
    // A row was updated, inserted or deleted, as the kind tells in the same way; with 0 any of the
    // rows may have changed. The bookmark is that of a deleted row.
    virtual void RowsChanged(int, uint32_t) {}
};

// Keeps what all implementations need: the statement's text, options, and an optional lock. The
// operations that need a database are those of the derived class.
class VBaseQuery : public VQuery {
    VCLASS(VBaseQuery, VQuery)
public:
    // The facade may be null when the implementation is used by itself.
    explicit VBaseQuery(VQuery* facade) : fFacade(facade) {}
    ~VBaseQuery() override;

    // The table of a select that has only one, as it is written there; empty for others.
    VString GetTableNameFromStatement() const;

    int32_t GetCurrentRow() const override { return fCurrentRow; }
    VString GetSQL() const override;
    bool SetSQL(const VString& sql) override;
    unsigned long GetState() const override { return fState; }

    // The lock is there for callers, too: ThreadLock keeps other threads out of the query until
    // ThreadUnlock. Without SetThreadSafe there is none, and both are false.
    bool GetThreadSafe() const override { return fThreadSafe; }
    bool SetThreadSafe(bool threadSafe) override;
    bool ThreadLock(bool wait, unsigned long timeout) override;
    bool ThreadUnlock() override;

    bool GetAlwaysFetchOptions() const override;
    bool SetAlwaysFetchOptions(bool always) override;
    bool GetAlwaysFetchRowPosition() const override;
    bool SetAlwaysFetchRowPosition(bool always) override;
    bool GetAlwaysMoveCursor() const override;
    bool SetAlwaysMoveCursor(bool always) override;
    bool GetAutoPrepare() const override;
    bool SetAutoPrepare(bool autoPrepare) override;
    VQueryBindPolicy GetBindPolicy() const override;
    bool SetBindPolicy(VQueryBindPolicy policy) override;
    uint32_t GetBindLimit() const override;
    bool SetBindLimit(uint32_t size) override;
    bool GetDisplayErrorDialog() const override;
    bool SetDisplayErrorDialog(bool display) override;
    bool GetDisplayWarningDialog() const override;
    bool SetDisplayWarningDialog(bool display) override;
    uint32_t GetLongColumnBindSize() const override;
    bool SetLongColumnBindSize(uint32_t size) override;
    bool GetUseDefaultBindTypes() const override;
    bool SetUseDefaultBindTypes(bool use) override;

    // The options of a driver's statements by their numbers, and the library's own from 0x10001 on.
    long GetNumericOption(unsigned long id, bool* ok = nullptr) const override;
    bool SetNumericOption(unsigned long id, long value) override;

    // Gives the driver the options again that were set, for a new statement of its: all of them, or
    // those that differ from what it starts with.
    bool CopySettingsToDriver(bool onlyChanged) override;

    // A clone deletes itself with its last reference.
    long Reference() override;
    long Unreference() override;
    bool AddClone(VQuery* query) override;
    bool RemoveClone(VQuery* query) override;
    VICursorProxyBase* GetICursorProxy() const override { return fCursorProxy; }
    bool SetICursorProxy(VICursorProxyBase* proxy) override;

    // Called before the statement's text changes while the query is closed.
    virtual void ResetState(bool sameColumns);

protected:
    // For VSemaphoreLock; null while the query isn't thread-safe.
    VBaseSemaphore* GetLock() const { return fThreadSafe ? fLock.get() : nullptr; }

    VQuery* fFacade;
    VString fSQL = "";
    unsigned long fState = NewState;

    // What was asked for; a statement may come later, or be another one after a while.
    bool fAutoPrepare = false;
    int32_t fRowsetSize = 1;
    int32_t fKeysetSize = 0;
    VQueryCursorType fCursorType = VQueryCursorType::Dynamic;
    VString fCursorName = "";
    uint32_t fMaxRows = 0;
    uint32_t fQueryTimeout = 0;
    VQueryUpdatePolicy fUpdatePolicy = VQueryUpdatePolicy::Automatic;
    bool fAlwaysFetchOptions = false;
    bool fAlwaysFetchRowPosition = false;
    bool fAlwaysMoveCursor = false;
    VQueryBindPolicy fBindPolicy = VQueryBindPolicy::UpToLast;
    uint32_t fBindLimit = 0;
    uint32_t fLongColumnBindSize = 0;
    bool fUseDefaultBindTypes = false;
    bool fDisplayErrorDialog = true;
    bool fDisplayWarningDialog = false;
    bool fTraceToLog = false;

    VQuery* fCloneSource = nullptr;  // null for a query that isn't a clone
    VVector<VQuery> fClones;

private:
    template <class T>
    T Read(const T& option) const;
    template <class T>
    bool Write(T& option, const T& value);

    // Stays until the query's end, since another thread may hold it when it is no longer wanted.
    std::unique_ptr<VCriticalSection> fLock;
    bool fThreadSafe = false;
    long fReferences = 0;
    VICursorProxyBase* fCursorProxy = nullptr;
};

#pragma GCC visibility pop
