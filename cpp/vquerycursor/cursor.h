// Cursors. All that a cursor reads is read in passing, as VDataSource::BeginReading has it, so that
// nobody's typing is lost and nobody sees it. Only where it ends is the query moved, as by a
// person, and only if the cursor goes along with the query's own row.
//
// What was typed into the controls of cursors is one more change of the query's row: whatever
// leaves or writes that asks for it (proxy.h).
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "databind.h"
#include "oleobject.h"
#include "vdatasource/sourcerow.h"
#include "vquery.h"
#include "vquerycursor.h"
#include "vquerycursor/bookmark.h"
#include "vquerycursor/layout.h"
#include "vquerycursor/notices.h"

class CursorProxy;

// What all cursors have in common. One object has all interfaces, and so the one identity that
// controls compare.
class Cursor : public platform::Implements<VQueryICursor, ICursorScroll, ICursorUpdateARow,
                                           ICursorFind, IConnectionPointContainer> {
public:
    // A column as a cursor over columns tells of it.
    struct Column {
        DBCOLUMNID id;
        VString name;
        DWORD type;
        ULONG maxLength;
        bool isReadOnly = false;
        bool isData = true;  // and no bookmark
        bool isFixed = true;
        bool isNullable = false;
    };

    ~Cursor() override;

    virtual Audience& GetAudience() = 0;
    virtual std::vector<Column> ListColumns() const = 0;

    HRESULT GetColumnsCursor(REFIID iid, IUnknown** cursor, ULONG* rows) override;
    HRESULT SetBindings(ULONG count, DBCOLUMNBINDING* bindings, ULONG rowLength,
                        DWORD flags) override;
    HRESULT GetBindings(ULONG* count, DBCOLUMNBINDING** bindings, ULONG* rowLength) override;

    HRESULT EnumConnectionPoints(IEnumConnectionPoints** enumerator) override;
    HRESULT FindConnectionPoint(REFIID iid, IConnectionPoint** point) override;

protected:
    Cursor();

    // As RowLayout::FindLongest.
    virtual std::optional<uint64_t> FindLongest(const DBCOLUMNID& column) const = 0;

    // Gives a clone to the caller of ICursorMove::Clone, if it has the interface.
    static HRESULT GiveClone(Cursor* clone, bool canUpdate, REFIID iid, IUnknown** result);
    // The checks that all cursors make before they write a bookmark.
    static HRESULT CheckBookmarkBuffer(const DBCOLUMNID* type, ULONG capacity, const void* buffer);

    RowLayout fLayout;

private:
    const platform::Held<EventPoint> fEventPoint;
};

// A row of a query, or a place before or behind all of them.
struct RowPlace : SourceRow {
    static constexpr int32_t kBehindLast = INT32_MAX;  // and 0 before the first one

    bool isGone = false;  // the row was deleted; the one that followed has its number

    bool IsRow() const { return number && number != kBehindLast; }
    // The rows behind a deleted one move up.
    void NoteDeletion(const SourceRow& deleted);
    bool operator==(const RowPlace&) const = default;
};

// What the clones of a cursor share that stand on the same row.
struct RowState {
    struct Change {
        short column;
        VDataValue value;
        VDataValue replaced;  // what the row had there
    };
    // What a client edits.
    struct Edit {
        DWORD mode = DBEDITMODE_NONE;
        bool isWhenAsked = false;       // it was begun when the sinks were asked for what was typed
        bool hasBegunQuerys = false;    // the query's own edit
        std::vector<Change> changes{};  // the query has those of its own row already
    };

    // Whether the cursors go along with the query's own row. Then the place is where the query was
    // when it last showed a row.
    bool isQuerys = false;
    RowPlace place;
    unsigned moves = 1;  // to another place
    void SetPlace(const RowPlace& other);

    Edit edit;

    // Asks the sinks, who may begin to edit then. That doesn't keep the cursor from moving, and
    // when nothing was changed it ends with the change that they were asked about.
    HRESULT Ask(Notice& notice);
    void Tell(Notice& notice, bool isDone);
    bool isAsked = false;
    Audience audience;

private:
    void EndUnusedEdit();
};

class QueryCursor : public Cursor {
public:
    QueryCursor(CursorProxy& proxy, std::shared_ptr<RowState> state);
    ~QueryCursor() override;

    const std::shared_ptr<RowState>& GetState() const { return fState; }
    Audience& GetAudience() override { return fState->audience; }
    std::vector<Column> ListColumns() const override;

    // --- The interfaces ---

    HRESULT GetNextRows(LARGE_INTEGER skip, DBFETCHROWS* fetch) override;
    HRESULT Requery() override;

    HRESULT Move(ULONG bookmarkSize, void* bookmark, LARGE_INTEGER offset,
                 DBFETCHROWS* fetch) override;
    HRESULT GetBookmark(DBCOLUMNID* type, ULONG capacity, ULONG* size, void* bookmark) override;
    HRESULT Clone(DWORD flags, REFIID iid, IUnknown** clone) override;

    HRESULT Scroll(ULONG numerator, ULONG denominator, DBFETCHROWS* fetch) override;
    HRESULT GetApproximatePosition(ULONG bookmarkSize, void* bookmark, ULONG* numerator,
                                   ULONG* denominator) override;
    HRESULT GetApproximateCount(LARGE_INTEGER* count, DWORD* fullyPopulated) override;

    HRESULT FindByValues(ULONG bookmarkSize, void* bookmark, DWORD findFlags, ULONG valueCount,
                         DBCOLUMNID* columns, VARIANT* values, DWORD* seekFlags,
                         DBFETCHROWS* fetch) override;

    HRESULT BeginUpdate(DWORD flags) override;
    HRESULT SetColumn(DBCOLUMNID* column, DBBINDPARAMS* value) override;
    HRESULT GetColumn(DBCOLUMNID* column, DBBINDPARAMS* value, DWORD* state) override;
    HRESULT GetEditMode(DWORD* mode) override;
    HRESULT Update(DBCOLUMNID* bookmarkType, ULONG* bookmarkSize, void** bookmark) override;
    HRESULT Cancel() override;
    HRESULT Delete() override;

private:
    // While it lives, rows of the query are read in passing.
    class Visit {
    public:
        explicit Visit(QueryCursor& cursor);
        Visit(const Visit&) = delete;
        Visit& operator=(const Visit&) = delete;
        ~Visit();
        // False when the query isn't open.
        explicit operator bool() const { return fIsReading; }

    private:
        QueryCursor& fCursor;
        const bool fIsReading;
    };

    // One with a place of its own, which is the same.
    platform::Held<QueryCursor> CopyPlace() const;

    // Null when the query has ended.
    VQuery* GetQuery() const;
    // Whether an edit keeps the cursor on its row. One that was begun when the sinks were asked for
    // what was typed doesn't: it is written then.
    bool IsEditing() const {
        return fState->edit.mode != DBEDITMODE_NONE && !fState->edit.isWhenAsked;
    }
    Bookmark GetCurrentBookmark();
    int32_t CountRows() const;
    std::optional<uint64_t> FindLongest(const DBCOLUMNID& column) const override;

    // Does something that the cursor's sinks are asked about, and then told of.
    HRESULT Announce(Notice& notice, const std::function<HRESULT()>& act);
    // Moves the cursor to where `go` leads the query, which is called during a visit, and fetches
    // rows from there on if the client wants some. The cursor then stands on the last one, or
    // behind all. When `go` or the move fails, it stays where it was.
    HRESULT Travel(DBFETCHROWS* fetch, const std::function<HRESULT()>& go);
    bool MoveQuery(const RowPlace& place);
    HRESULT FetchFrom(const RowPlace& first, DBFETCHROWS& fetch);
    // Whether the row where the cursor stands was fetched, so that the next fetch begins behind it.
    bool HasFetchedRow() const { return fFetchedMove == fState->moves; }

    // --- During a visit ---

    // Moves the query; whether there is such a row.
    bool Step(VDSMoveType type, int32_t offset);
    // The same; fails when the database does.
    HRESULT StepTo(VDSMoveType type, int32_t offset);
    // Goes so many rows from a bookmark. DB_E_BADBOOKMARK when its row isn't there any more.
    HRESULT GoTo(const Bookmark& bookmark, int32_t offset);
    // S_FALSE when the row itself isn't there any more, and the query is on the one that followed.
    HRESULT GoTo(const RowPlace& place);
    HRESULT GoToBookmark(uint32_t bookmark);
    // Fetches from the query's current row on. The query then stands on the last one, or behind
    // all.
    HRESULT FetchRows(DBFETCHROWS& fetch);
    // None for what isn't a column of the query or its bookmark.
    std::optional<VDataValue> GetValue(const DBCOLUMNID& column) const;

    // --- Editing ---

    // Whether the query's own row is edited, together with the controls beside it.
    bool IsOwnEdit() const { return fState->isQuerys && fState->edit.mode == DBEDITMODE_UPDATE; }
    HRESULT CheckUpdate(const DBCOLUMNID* column) const;
    RowState::Change* FindChange(short column) const;
    HRESULT KeepValue(const DBCOLUMNID& column, const DBBINDPARAMS& parameters);
    VDataValue ReadColumn(short column);
    // Writes an edit of another row that was begun when the sinks were asked.
    HRESULT SaveHandedOver();
    bool EditOwnRow();
    bool SetValues();
    bool WriteOtherRow();
    bool AddRow();
    bool DeleteRow();

    CursorProxy& fProxy;
    const std::shared_ptr<RowState> fState;
    unsigned fFetchedMove = 0;  // to the row where the last fetch has ended
};
