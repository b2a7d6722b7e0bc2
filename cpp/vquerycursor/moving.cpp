// How cursors over queries move. Handlers of database errors may end the query at any step.

#include <algorithm>

#include "vquerycursor/cursor.h"
#include "vquerycursor/proxy.h"

// --- Visits ---

QueryCursor::Visit::Visit(QueryCursor& cursor)
    : fCursor(cursor), fIsReading(cursor.GetQuery() && !cursor.fProxy.IsClosing() &&
                                  cursor.GetQuery()->BeginReading()) {}

QueryCursor::Visit::~Visit() {
    if (fIsReading && fCursor.GetQuery())
        fCursor.GetQuery()->EndReading();
}

bool QueryCursor::Step(VDSMoveType type, int32_t offset) {
    return GetQuery() && GetQuery()->Move(offset, false, type, false);
}

// Where there is no such row, the query stands before or behind all of them. It stays on its row
// only when the database has failed.
HRESULT QueryCursor::StepTo(VDSMoveType type, int32_t offset) {
    return Step(type, offset) || (GetQuery() && (GetQuery()->GetBOF() || GetQuery()->GetEOF()))
               ? S_OK
               : E_FAIL;
}

// S_FALSE when the row isn't there any more. Where the query has deleted it itself, the driver
// doesn't know the bookmark any more.
HRESULT QueryCursor::GoToBookmark(uint32_t bookmark) {
    const bool isFound = Step(VDSMoveType::Bookmark, static_cast<int32_t>(bookmark));
    if (!GetQuery())
        return E_FAIL;
    if (isFound)
        return S_OK;
    const bool isGone =
        GetQuery()->GetErrorCode() >= 0 || GetQuery()->GetErrorList()[0].GetSQLState() == "S1111";
    return isGone ? S_FALSE : E_FAIL;
}

HRESULT QueryCursor::GoTo(const RowPlace& place) {
    HRESULT result = place.bookmark ? GoToBookmark(place.bookmark) : S_FALSE;
    if (result != S_FALSE)
        return result;
    result = StepTo(VDSMoveType::Absolute, place.number);
    return SUCCEEDED(result) && (place.bookmark || place.isGone) ? S_FALSE : result;
}

HRESULT QueryCursor::GoTo(const Bookmark& bookmark, int32_t offset) {
    const auto row = static_cast<int32_t>(bookmark.value);
    switch (bookmark.kind) {
    case Bookmark::Current:
        if (!fState->isQuerys) {
            const HRESULT result = GoTo(fState->place);
            if (FAILED(result))
                return result;
            // Where the row is gone, the query stands on the next one already.
            offset -= result == S_FALSE && offset > 0;
        }
        break;
    case Bookmark::BeforeFirst: return StepTo(VDSMoveType::Absolute, std::max(offset, 0));
    case Bookmark::AfterLast:
        return StepTo(VDSMoveType::Absolute, offset < 0 ? offset : RowPlace::kBehindLast);
    case Bookmark::OfQuery:
        if (const HRESULT result = GoToBookmark(bookmark.value); result != S_OK)
            return FAILED(result) ? result : DB_E_BADBOOKMARK;
        break;
    case Bookmark::RowNumber:
        if (!Step(VDSMoveType::Absolute, row) && row != 0)
            return DB_E_BADBOOKMARK;
        break;
    default: return DB_E_BADBOOKMARK;
    }
    return offset ? StepTo(VDSMoveType::Relative, offset) : S_OK;
}

// --- Moving ---

HRESULT QueryCursor::Announce(Notice& notice, const std::function<HRESULT()>& act) {
    const platform::Held<QueryCursor> self(this);  // its client may let it go
    if (const HRESULT answer = fState->Ask(notice); answer != S_OK)
        return answer;
    HRESULT result = notice.LeavesRow() ? SaveHandedOver() : S_OK;
    if (SUCCEEDED(result)) {
        const CursorProxy::Work work(fProxy, *fState);
        result = GetQuery() ? act() : E_FAIL;
    }
    fState->Tell(notice, SUCCEEDED(result));
    return result;
}

HRESULT QueryCursor::Travel(DBFETCHROWS* fetch, const std::function<HRESULT()>& go) {
    const ULONG rows = fetch ? fetch->cRowsRequested : 0;
    HRESULT result = rows ? RowWriter::Check(*fetch) : S_OK;
    if (SUCCEEDED(result))
        result = SaveHandedOver();
    if (FAILED(result))
        return result;

    RowPlace first, last;
    bool isEmpty = false;
    {
        const Visit visit(*this);
        if (!visit)
            return GetQuery() ? DB_S_ENDOFCURSOR : E_FAIL;
        result = go();
        if (FAILED(result))
            return result;
        if (rows && GetQuery() && GetQuery()->GetBOF())
            isEmpty = !Step(VDSMoveType::Next, 0);
        first = fProxy.GetPlace();
        if (rows && !fState->isQuerys)
            result = FetchRows(*fetch);
        else if (rows > 1)
            result = StepTo(VDSMoveType::Relative, std::min<ULONG>(rows - 1, INT32_MAX));
        if (FAILED(result))
            return result;
        last = fProxy.GetPlace();
    }
    // A client that only looks whether there is a row now would hear of a move, and look again.
    if (fState->isQuerys && !isEmpty && !MoveQuery(last))
        return DB_E_UPDATEFAILED;
    if (fState->isQuerys && rows)
        result = FetchFrom(first, *fetch);
    if (FAILED(result))
        return result;
    fState->SetPlace(last);
    fFetchedMove = rows ? fState->moves : 0;
    return last.IsRow() ? result : DB_S_ENDOFCURSOR;
}

// As a person does: what was typed is written, and the row is shown everywhere. False when somebody
// refuses that.
bool QueryCursor::MoveQuery(const RowPlace& place) {
    // A new row has the place of the one where it was begun.
    const bool isOnNewRow =
        fProxy.IsWorking() && GetQuery() && GetQuery()->GetEditMode() == VDSEditMode::Adding;
    if (!GetQuery() || (place == fProxy.GetPlace() && !isOnNewRow))
        return GetQuery();
    const bool isMoved = place.Reach(*GetQuery());
    // Where there is no row, handlers may have taken it back to one.
    return isMoved || (!place.IsRow() && GetQuery() && !GetQuery()->GetRowChanged());
}

// The query stands where the fetch will end. In its own row, what was typed is what the client
// sees.
HRESULT QueryCursor::FetchFrom(const RowPlace& first, DBFETCHROWS& fetch) {
    if (first == fProxy.GetPlace())
        return FetchRows(fetch);
    const Visit visit(*this);
    if (!visit)
        return E_FAIL;
    const HRESULT result = GoTo(first);
    return FAILED(result) ? result : FetchRows(fetch);
}

// --- ICursorMove ---

HRESULT QueryCursor::Move(ULONG bookmarkSize, void* bookmark, LARGE_INTEGER offset,
                          DBFETCHROWS* fetch) {
    if (fetch)
        fetch->cRowsReturned = 0;
    const Bookmark start = Bookmark::From(bookmark, bookmarkSize);
    const auto distance = static_cast<int32_t>(offset.LowPart);
    if (start.kind == Bookmark::None)
        return DB_E_BADBOOKMARK;
    if (IsEditing())
        return DB_E_UPDATEINPROGRESS;
    if (start.kind == Bookmark::Current && !distance)
        return Travel(fetch, [&] { return GoTo(start, 0); });
    // A page ends before the row where it was asked for. Rows that others have deleted keep their
    // places and aren't fetched, so they mustn't count either.
    const auto counted = static_cast<int32_t>(
        fetch && distance < 0 ? std::min<int64_t>(fetch->cRowsRequested, -int64_t{distance}) : 0);
    Notice notice(DBEVENT_ROW, DBREASON_MOVE, Notice::Bytes(GetCurrentBookmark()),
                  Notice::Number(distance));
    return Announce(notice, [&] {
        const HRESULT result = Travel(fetch, [&] {
            HRESULT step = GoTo(start, distance + counted);
            for (int32_t i = 0; i < counted && SUCCEEDED(step); ++i)
                step = StepTo(VDSMoveType::Previous, 0);
            return step;
        });
        if (SUCCEEDED(result))
            notice.SetArguments(Notice::Bytes(GetCurrentBookmark()), {});
        return result;
    });
}

Bookmark QueryCursor::GetCurrentBookmark() {
    if (!GetQuery())
        return {Bookmark::AfterLast};
    if (fState->isQuerys)
        return fProxy.ToBookmark(fProxy.GetPlace());
    if (!fState->place.isGone)
        return fProxy.ToBookmark(fState->place);
    const Visit visit(*this);
    GoTo({Bookmark::Current}, 0);
    return fProxy.ToBookmark(fProxy.GetPlace());
}

HRESULT QueryCursor::GetBookmark(DBCOLUMNID* type, ULONG capacity, ULONG* size, void* bookmark) {
    const HRESULT result = CheckBookmarkBuffer(type, capacity, bookmark);
    if (FAILED(result))
        return result;
    const ULONG used = GetCurrentBookmark().CopyTo(bookmark);
    if (size)
        *size = used;
    return S_OK;
}

// --- ICursorScroll ---

int32_t QueryCursor::CountRows() const {
    const int32_t count = GetQuery()->GetRowCount(false);
    return count > 0 ? count : std::max(GetQuery()->GetRowCount(true), 0);
}

HRESULT QueryCursor::Scroll(ULONG numerator, ULONG denominator, DBFETCHROWS* fetch) {
    if (fetch)
        fetch->cRowsReturned = 0;
    if (IsEditing())
        return DB_E_UPDATEINPROGRESS;
    if (numerator > denominator)
        return DB_E_BADFRACTION;
    Notice notice(DBEVENT_ROW, DBREASON_MOVEFRACTION, Notice::Number(numerator),
                  Notice::Number(denominator));
    return Announce(notice, [&] {
        const HRESULT result = Travel(fetch, [&] {
            if (numerator && numerator == denominator)
                return GoTo({Bookmark::AfterLast}, -1);
            const uint64_t before = numerator ? uint64_t{numerator} * CountRows() / denominator : 0;
            return GoTo({Bookmark::BeforeFirst}, static_cast<int32_t>(before + 1));
        });
        if (SUCCEEDED(result))
            notice.SetArguments(Notice::Bytes(GetCurrentBookmark()), {});
        return result;
    });
}

HRESULT QueryCursor::GetApproximatePosition(ULONG bookmarkSize, void* bookmark, ULONG* numerator,
                                            ULONG* denominator) {
    const Bookmark start = Bookmark::FromNumber(bookmark, bookmarkSize);
    if (start.kind == Bookmark::None)
        return DB_E_BADBOOKMARK;
    const Visit visit(*this);
    if (!visit)
        return E_FAIL;
    const int32_t count = CountRows();
    if (const HRESULT result = GoTo(start, 0); FAILED(result))
        return result;
    const RowPlace place = fProxy.GetPlace();
    const bool isBehind = place.number == RowPlace::kBehindLast;
    const int32_t rowsBefore = place.number - (start.kind != Bookmark::RowNumber);
    if (numerator)
        *numerator = place.IsRow() ? std::max(rowsBefore, 0) : isBehind;
    if (denominator)
        *denominator = place.IsRow() ? count : isBehind;
    return S_OK;
}

HRESULT QueryCursor::GetApproximateCount(LARGE_INTEGER* count, DWORD* fullyPopulated) {
    if (count)
        count->QuadPart = GetQuery() ? CountRows() : 0;
    if (fullyPopulated)
        *fullyPopulated = 0;
    return S_OK;
}
