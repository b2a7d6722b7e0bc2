#include <algorithm>

#include "kernel/resources.h"
#include "odbc/calls.h"
#include "odbc/statement.h"
#include "res/texts.h"

namespace platform::odbc {

RETCODE Statement::Fetch(UWORD direction, SDWORD offset, UDWORD* rows, UWORD* status) {
    if (!fCursor)
        return fDiagnostics.Fail("24000", "The statement has no open cursor.");
    if (direction != SQL_FETCH_NEXT && fOptions.cursorType == SQL_CURSOR_FORWARD_ONLY)
        return fDiagnostics.Fail("S1106", "The cursor only moves forward.");
    return MoveRowset(direction, offset, fOptions.rowsetSize, rows, status);
}

RETCODE Statement::FetchNext() {
    if (!fCursor)
        return fDiagnostics.Fail("24000", "The statement has no open cursor.");
    UWORD status = SQL_ROW_NOROW;
    RETCODE result;
    do
        result = MoveRowset(SQL_FETCH_NEXT, 0, 1, nullptr, &status);
    while (result == SQL_SUCCESS && status == SQL_ROW_DELETED);
    fStatus = nullptr;
    return status == SQL_ROW_ERROR ? static_cast<RETCODE>(SQL_ERROR) : result;
}

RETCODE Statement::MoveRowset(UWORD direction, SDWORD offset, uint32_t size, UDWORD* rows,
                              UWORD* status) {
    fPieces.End();
    fCurrent = 0;
    fStatus = status;
    RETCODE result = fCursor->Move(direction, offset, size, fOptions.retrieveData, fDiagnostics);
    if (result == SQL_ERROR)
        return result;  // the program still has the rows from before
    uint32_t count = result == SQL_SUCCESS ? fCursor->GetRowCount() : 0;
    if (rows)
        *rows = count;
    if (status)
        std::fill_n(status + count, size - count, SQL_ROW_NOROW);
    for (uint32_t row = 0; row < count; ++row)
        result = std::max(result, ShowRow(row));
    return result;
}

inline Value Statement::GetValue(uint32_t row, size_t index) const {
    return index == BoundColumn::kBookmark ? Value::Integer(int64_t{fCursor->GetBookmark(row)} + 1)
                                           : fCursor->Get(row, index);
}

// Stores a row in the program's buffers, and its status. A value that can't be stored makes the row
// one with an error, but not the call.
RETCODE Statement::ShowRow(uint32_t row) {
    UWORD status = SQL_ROW_SUCCESS;
    RETCODE result = SQL_SUCCESS;
    if (!fCursor->Has(row)) {
        status = SQL_ROW_DELETED;
    } else if (fOptions.retrieveData) {
        for (const BoundColumn& bound : fBindings.Get(fColumns, fOptions.bindType)) {
            Value value = GetValue(row, bound.index);
            Target target = bound.At(row);
            if (StoreAsItIs(value, target))
                continue;
            RETCODE stored = Store(value, *bound.column, target, fDiagnostics);
            if (stored == SQL_SUCCESS)
                continue;
            result = SQL_SUCCESS_WITH_INFO;
            if (stored == SQL_ERROR)
                status = SQL_ROW_ERROR;
        }
    }
    if (fStatus)
        fStatus[row] = status;
    return result;
}

RETCODE Statement::GetData(UWORD column, SWORD type, void* buffer, SDWORD size, SDWORD* length) {
    if (!fCursor || !fCursor->GetRowCount())
        return fDiagnostics.Fail("24000", "The cursor is not on a row.");
    if (column > fColumns.size() || (!column && !fOptions.useBookmarks))
        return fDiagnostics.Fail("S1002", "There is no such column.");
    if (!fCursor->LoadValues(fDiagnostics))
        return SQL_ERROR;
    if (!fCursor->Has(fCurrent))
        return fDiagnostics.Fail("S1109", SystemText(kRowDeletedText));

    const Column& description = column ? fColumns[column - 1] : GetBookmarkColumn();
    if (type == SQL_C_DEFAULT)
        type = BufferTypeOf(description.type, description.isUnsigned);
    if (!fPieces.IsOf(column, type))
        fPieces.Begin(column, type, GetValue(fCurrent, size_t{column} - 1), description);
    // A text needs room for a character and the terminator to come to its end.
    if (fOptions.maxLength && SizeOf(type) == 0)
        size =
            static_cast<SDWORD>(std::min<int64_t>(size, std::max<UDWORD>(fOptions.maxLength, 2)));
    return fPieces.Next(buffer, size, length, fDiagnostics);
}

}  // namespace platform::odbc

using namespace platform::odbc;

RETCODE SQLBindCol(HSTMT statement, UWORD column, SWORD type, PTR buffer, SDWORD size,
                   SDWORD* lengths) {
    return Call<Statement>(statement, [&](Statement& statement) -> RETCODE {
        statement.GetBindings().Bind(column, {type, buffer, size, lengths});
        return SQL_SUCCESS;
    });
}

RETCODE SQLExtendedFetch(HSTMT statement, UWORD direction, SDWORD offset, UDWORD* rows,
                         UWORD* status) {
    return Call<Statement>(statement, [&](Statement& statement) {
        return statement.Fetch(direction, offset, rows, status);
    });
}

RETCODE SQLFetch(HSTMT statement) {
    return Call<Statement>(statement, [](Statement& statement) { return statement.FetchNext(); });
}

RETCODE SQLGetData(HSTMT statement, UWORD column, SWORD type, PTR buffer, SDWORD size,
                   SDWORD* length) {
    return Call<Statement>(statement, [&](Statement& statement) {
        return statement.GetData(column, type, buffer, size, length);
    });
}
