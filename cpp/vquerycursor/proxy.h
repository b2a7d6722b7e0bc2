// What stands between a query and its cursors. The query asks it before its row is left or written,
// and tells it what became of that; the cursors learn from it where the query is.
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "vbasequery.h"
#include "vdatatarget.h"
#include "vquerycursor/cursor.h"

// Makes the cursors of the query's row one of the controls that edit it.
class RowTarget : public VDataTarget {
public:
    explicit RowTarget(CursorProxy& proxy)
        : VDataTarget(nullptr, VDataTargetType::Cell), fProxy(proxy) {}

    CursorProxy& GetProxy() const { return fProxy; }
    // Sets a value as if it were typed now: where a control shows the same column, what was typed
    // last counts.
    bool Type(short column, const VDataValue& value) const {
        return StoreValue(column, value, CountTyping());
    }
    void Detach() { VDataTarget::SetDataSource(nullptr); }

    // --- Called by the query ---

    bool SetDataSource(VDataSource* source) override;
    bool DataAvailable(VDataAvailableEventData* data) override;
    bool DataClose(VDataCloseEventData* data) override;
    bool DataOpen(VDataOpenEventData* data) override;

private:
    CursorProxy& fProxy;
};

class CursorProxy : public VICursorProxyBase {
    VCLASS(CursorProxy, VICursorProxyBase)
public:
    // Keeps a proxy as long as it lives.
    class Hold {
    public:
        explicit Hold(CursorProxy& proxy) : fProxy(proxy) { fProxy.Reference(); }
        Hold(const Hold& other) : Hold(other.fProxy) {}
        Hold& operator=(const Hold&) = delete;
        ~Hold() { fProxy.Unreference(); }
        CursorProxy& operator*() const { return fProxy; }
        CursorProxy* operator->() const { return &fProxy; }

    private:
        CursorProxy& fProxy;
    };

    // While it lives, a cursor changes the query, and tells its own sinks about that. Others hear
    // of it at the end, when the query is back on its row.
    class Work {
    public:
        Work(CursorProxy& proxy, const RowState& state)
            : fProxy(proxy), fState(&state), fOuter(std::exchange(proxy.fWorker, &state)) {}
        Work(const Work&) = delete;
        Work& operator=(const Work&) = delete;
        ~Work();

    private:
        const Hold fProxy;
        const RowState* const fState;
        const RowState* const fOuter;
    };

    // That of a query, which gets one if it has none.
    static Hold Get(VQuery& query);

    // Null when the query has ended.
    VQuery* GetQuery() const { return fQuery; }
    RowTarget& GetTarget() { return fTarget; }
    // Whether cursors are told that there are no rows any more, while the query still has them.
    bool IsClosing() const { return fIsClosing; }
    // Whether a cursor is changing the query.
    bool IsWorking() const { return fWorker; }
    // Where the query stands.
    RowPlace GetPlace() const;
    Bookmark ToBookmark(const RowPlace& place) const;

    // Both count the cursor as a holder.
    void Add(QueryCursor& cursor);
    void Remove(QueryCursor& cursor);
    // What the cursors share that go along with the query's own row; null when there are none.
    std::shared_ptr<RowState> GetOwnRow() const;

    // Whether something was typed into a control beside the cursors.
    bool HasTypedTargets() const;
    // Writes what the person has typed, as a move does, and ends the edit. False when it is
    // refused.
    bool SaveEdit();

    // --- Called by the query ---

    bool ReleaseQuery(VQuery* query) override;
    bool BeginChange(const VValidateDataEventData& change) override;
    void EndChange(const VValidateDataEventData& change, bool isDone) override;
    void RowsChanged(int kind, uint32_t deleted) override;

private:
    friend RowTarget;

    // What has become of a row, as RowsChanged tells.
    struct News {
        int kind;
        RowPlace place;
    };
    using States = std::vector<std::shared_ptr<RowState>>;

    explicit CursorProxy(VQuery& query) : fQuery(&query) {}

    void Install();
    bool InstallAgain(VObject*, VEventData*);
    States ListStates() const;
    // The rows are others, or none at all.
    void ForgetPlaces();
    // Whether the sinks of the query's own row hear of its changes now.
    std::shared_ptr<RowState> GetListener() const;
    // Asks sinks as well, since they expect it, but they can't refuse.
    void TellAll(DWORD event, DWORD reason);
    void Tell(const News& news, const RowState* except);

    VQuery* fQuery;
    RowTarget fTarget{*this};
    bool fIsInstalled = false;
    bool fIsClosing = false;
    std::vector<QueryCursor*> fCursors;  // the oldest first
    RowPlace fChangedPlace;              // where the query was when it last began a change
    const RowState* fWorker = nullptr;
    std::vector<News> fNews;  // for the end of its work
};

// A cursor for a control that is bound to the query. It goes along with the query's own row, and so
// with all other such controls.
platform::Held<ICursor> GetBoundCursor(VQuery& query);
