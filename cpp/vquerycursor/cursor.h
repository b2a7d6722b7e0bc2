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
struct RowPlace {
    bool isBefore = true;
    bool isAfter = false;
    bool isGone = false;    // the row was deleted; the one that followed has its number
    uint32_t bookmark = 0;  // 0 where the query has none
    int32_t row = 0;

    bool IsOnRow() const { return !isBefore && !isAfter; }
    bool operator==(const RowPlace&) const = default;
};

// What the clones of a cursor share that stand on the same row.
struct RowState {
    struct Change {
        short column;
        VDataValue value;
        long typing = 0;
        VDataValue replaced;        // the row's own value,
        bool isHandedOver = false;  // which it has no more since the query has asked
    };

    // Whether the cursors go along with the query's own row. Then the place is where the query was
    // when it was last looked at.
    bool isQuerys = false;
    RowPlace place;
    unsigned moves = 1;  // to another place
    void SetPlace(const RowPlace& other);

    DWORD editMode = DBEDITMODE_NONE;
    // Whether somebody has begun to edit when he was asked for what was typed. That doesn't keep
    // the cursor from moving.
    bool isEditedByNotice = false;
    std::vector<Change> changes;

    Audience audience;
};

class QueryCursor : public Cursor {
public:
    QueryCursor(CursorProxy& proxy, std::shared_ptr<RowState> state);
    ~QueryCursor() override;

    RowState& GetState() const { return *fState; }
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
    // While it lives, the query stands where the cursor does, and rows are read in passing.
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
        bool fIsReading;
    };

    // Null when the query has ended.
    VQuery* GetQuery() const;
    // Whether an edit keeps the cursor on its row.
    bool IsEditing() const;
    std::optional<uint64_t> FindLongest(const DBCOLUMNID& column) const override;

    // Moves the cursor to where `go` leads the query, which is called during a visit, and fetches
    // rows from there on if the client wants some. The cursor stands on the last one then, or
    // behind all. When `go` or the move fails, it stays where it was.
    HRESULT Travel(DBFETCHROWS* fetch, const std::function<HRESULT()>& go);

    // --- During a visit ---

    // Goes so many rows from a bookmark. DB_E_BADBOOKMARK when its row isn't there any more.
    HRESULT GoTo(const Bookmark& bookmark, int32_t offset);
    bool GoTo(const RowPlace& place);
    // Whether the row where the cursor stands was fetched, so that the next fetch begins behind it.
    bool HasFetchedRow() const { return fFetchedMove == fState->moves && !fState->place.isGone; }
    RowPlace GetPlace() const;
    Bookmark ToBookmark(const RowPlace& place) const;
    // Fetches from the query's current row on, where it stands on the last one then or behind all.
    HRESULT FetchRows(DBFETCHROWS& fetch);
    // None for what isn't a column of the query or its bookmark.
    std::optional<VDataValue> GetValue(const DBCOLUMNID& column) const;

    CursorProxy& fProxy;
    const std::shared_ptr<RowState> fState;
    unsigned fFetchedMove = 0;  // to the row where the last fetch has ended
};
