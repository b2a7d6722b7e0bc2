// What stands between a query and its cursors. The query asks it before its row is left or written,
// and tells it what became of that; the cursors learn from it where the query is.
#pragma once

#include <memory>
#include <vector>

#include "vbasequery.h"
#include "vdatatarget.h"
#include "vquerycursor/cursor.h"

// Takes part in the edits of the query's row, as the targets of controls do: what was typed into
// the controls of cursors is one change with what was typed beside them.
class RowTarget : public VDataTarget {
public:
    explicit RowTarget(CursorProxy& proxy)
        : VDataTarget(nullptr, VDataTargetType::Cell), fProxy(proxy) {}

    // Keeps a value until the query asks for it, which it does from now on.
    void Type(RowState::Change& change);

    bool SetDataSource(VDataSource* source) override;
    bool DataAvailable(VDataAvailableEventData* data) override;
    bool DataClose(VDataCloseEventData* data) override;
    bool DataOpen(VDataOpenEventData* data) override;
    bool DataRequest(VDataRequestEventData* data) override;

private:
    CursorProxy& fProxy;
};

class CursorProxy : public VICursorProxyBase {
    VCLASS(CursorProxy, VICursorProxyBase)
public:
    // Keeps the proxy as long as it lives.
    class Hold {
    public:
        explicit Hold(CursorProxy& proxy) : fProxy(proxy) { fProxy.Reference(); }
        Hold(const Hold&) = delete;
        Hold& operator=(const Hold&) = delete;
        ~Hold() { fProxy.Unreference(); }
        CursorProxy* operator->() const { return &fProxy; }

    private:
        CursorProxy& fProxy;
    };

    // While it lives, a cursor is changing the query, and tells its own sinks itself.
    class Doing {
    public:
        Doing(CursorProxy& proxy, const RowState& state);
        Doing(const Doing&) = delete;
        Doing& operator=(const Doing&) = delete;
        ~Doing();

    private:
        const Hold fProxy;
        const RowState* const fOuter;
    };

    // That of a query, which gets one if it has none. Queries with a proxy open with bookmarks.
    static CursorProxy& Get(VQuery& query);

    // Null when the query has ended.
    VQuery* GetQuery() const { return fQuery; }
    RowTarget& GetTarget() { return fTarget; }
    // How often rows have got other numbers.
    uint32_t GetRenumberings() const { return fRenumberings; }

    void Add(QueryCursor& cursor);
    void Remove(QueryCursor& cursor);
    // What all cursors share that go along with the query's own row; null when there are none.
    std::shared_ptr<RowState> GetOwnRow() const;

    // Whether the sinks are being asked for what was typed.
    bool IsAsking() const { return fIsAsking; }
    // Writes what the person has typed, as a move does. False when it is refused.
    bool SaveEdit();

    // --- Told by the query ---

    bool ReleaseQuery(VQuery* query) override;
    bool BeginChange(const VValidateDataEventData& change) override;
    void EndChange(const VValidateDataEventData& change, bool isDone) override;
    void RowsChanged(int kind) override;

private:
    friend RowTarget;

    explicit CursorProxy(VQuery& query) : fQuery(&query) {}

    VQuery* fQuery;
    RowTarget fTarget{*this};
    std::vector<QueryCursor*> fCursors;  // the oldest first
    const RowState* fDoer = nullptr;
    bool fIsAsking = false;
    uint32_t fRenumberings = 0;
};

// A cursor for a control that is bound to the query. It goes along with the query's own row, and
// with all other such controls.
platform::Held<ICursor> GetBoundCursor(VQuery& query);
