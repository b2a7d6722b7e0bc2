// How cursors over queries find rows by their values.

#include <algorithm>
#include <span>

#include "vquerycursor/cursor.h"
#include "vquerycursor/proxy.h"

// The notice of the end is the same whether or not a row was found, and tells which.
HRESULT QueryCursor::FindByValues(ULONG bookmarkSize, void* bookmark, DWORD findFlags,
                                  ULONG valueCount, DBCOLUMNID* columns, VARIANT* values,
                                  DWORD* seekFlags, DBFETCHROWS* fetch) {
    if (fetch)
        fetch->cRowsReturned = 0;
    const DWORD direction = findFlags & ~DBFIND_INCLUDECURRENT;
    if ((direction != DBFIND_FORWARD && direction != DBFIND_BACKWARD) ||
        (valueCount && !(columns && values && seekFlags)))
        return E_INVALIDARG;
    const Bookmark start = Bookmark::From(bookmark, bookmarkSize);
    if (start.kind == Bookmark::None)
        return DB_E_BADBOOKMARK;
    if (IsEditing())
        return DB_E_UPDATEINPROGRESS;
    if (!GetQuery())
        return E_FAIL;

    const bool isForward = direction == DBFIND_FORWARD;
    const int32_t distance = findFlags & DBFIND_INCLUDECURRENT ? 0 : isForward ? 1 : -1;
    const bool isPossible = std::ranges::all_of(std::span(columns, valueCount), GetQueryColumn);
    auto isWanted = [&] {
        for (ULONG i = 0; i < valueCount; ++i) {
            const std::optional<VDataValue> value = GetValue(columns[i]);
            if (!value || !ClientValue::Matches(*value, values[i], seekFlags[i]))
                return false;
        }
        return true;
    };

    HRESULT result = E_FAIL;
    Notice notice(DBEVENT_ROW, DBREASON_FIND, Notice::Number(static_cast<LONG>(findFlags)));
    const HRESULT answer = Announce(notice, [&] {
        bool isFound = false;
        result = Travel(fetch, [&] {
            if (const HRESULT began = GoTo(start, distance); FAILED(began))
                return began;
            while (isPossible && GetQuery() && !isFound) {
                const bool isRow = !GetQuery()->GetBOF() && !GetQuery()->GetEOF();
                isFound = isRow && isWanted();
                if (!isFound && !Step(isForward ? VDSMoveType::Next : VDSMoveType::Previous, 0))
                    break;
            }
            return isFound ? S_OK : E_FAIL;
        });
        if (SUCCEEDED(result) && !isFound)
            result = E_FAIL;  // there are no rows at all
        notice.SetArguments(Notice::Number(static_cast<LONG>(findFlags)),
                            Notice::Truth(SUCCEEDED(result)));
        return S_OK;
    });
    return answer == S_OK ? result : answer;
}
