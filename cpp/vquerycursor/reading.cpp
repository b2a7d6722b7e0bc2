// How cursors over queries describe and read their rows.

#include <algorithm>

#include "sqlext.h"
#include "vquerycursor/cursor.h"
#include "vquerycursor/proxy.h"

// --- Columns ---

static Cursor::Column Describe(const VDataColumn& column) {
    Cursor::Column described{.id = {kQueryColumns, DBCOLKIND_GUID_NUMBER, column.GetIndex()},
                             .name = column.GetName(),
                             .isReadOnly = column.GetReadOnly(),
                             .isNullable = column.GetNullable() != 0};
    auto setType = [&](DWORD type, unsigned long maxLength) {
        described.type = type;
        described.maxLength = static_cast<ULONG>(maxLength);
    };
    switch (const int type = column.GetType()) {
    case SQL_BIT: setType(VT_UI2, 2); break;
    case SQL_TINYINT:
    case SQL_SMALLINT: setType(column.GetUnsigned() ? VT_UI2 : VT_I2, 2); break;
    case SQL_INTEGER: setType(VT_I4, 4); break;
    case SQL_REAL: setType(VT_R4, 4); break;
    case SQL_FLOAT:
    case SQL_DOUBLE: setType(VT_R8, 8); break;
    case SQL_BIGINT:
    case SQL_NUMERIC:
    case SQL_DECIMAL:
    case SQL_DATE:
    case SQL_TIME:
    case SQL_TIMESTAMP: setType(VT_BSTR, column.GetDisplaySize()); break;
    case SQL_CHAR:
    case SQL_VARCHAR:
    case SQL_LONGVARCHAR:
        setType(VT_BSTR, column.GetPrecision());
        described.isFixed = type == SQL_CHAR;
        break;
    case SQL_BINARY:
    case SQL_VARBINARY:
    case SQL_LONGVARBINARY:
        setType(VT_BLOB, column.GetLength());
        described.isFixed = type == SQL_BINARY;
        break;
    default: break;
    }
    return described;
}

std::vector<Cursor::Column> QueryCursor::ListColumns() const {
    std::vector<Column> columns;
    const short count = GetQuery() ? GetQuery()->GetColumnCount() : 0;
    for (short i = 1; i <= count; ++i)
        columns.push_back(Describe(GetQuery()->GetColumn(i)));
    if (count)
        columns.push_back({.id = {DBGUID_BOOKMARK, DBCOLKIND_GUID_NUMBER, 0},
                           .name = "",
                           .type = VT_BLOB,
                           .maxLength = Bookmark::kLongest,
                           .isReadOnly = true,
                           .isData = false});
    return columns;
}

std::optional<uint64_t> QueryCursor::FindLongest(const DBCOLUMNID& column) const {
    const short count = GetQuery() ? GetQuery()->GetColumnCount() : 0;
    if (!count || (column.guid == kQueryColumns && column.lNumber > count))
        return std::nullopt;
    if (IsBookmarkColumn(column))
        return Bookmark::kLongest;
    const short number = GetQueryColumn(column);
    if (!number)
        return 0;
    // Characters have up to four bytes, and two in the texts of numbers and bytes.
    const VDataColumn& described = GetQuery()->GetColumn(number);
    return std::max(4 * described.GetPrecision(), 2 * described.GetDisplaySize()) +
           sizeof(char16_t);
}

// --- Rows ---

// The client gets each row once: after a fetch, the one where it has ended is passed over.
HRESULT QueryCursor::GetNextRows(LARGE_INTEGER skip, DBFETCHROWS* fetch) {
    if (fetch)
        fetch->cRowsReturned = 0;
    if (IsEditing())
        return DB_E_UPDATEINPROGRESS;
    return Travel(fetch, [&] {
        const bool isBefore = fState->isQuerys ? GetQuery()->GetBOF() : !fState->place.number;
        const int64_t distance = int64_t{skip.LowPart} + (isBefore || HasFetchedRow());
        return GoTo({Bookmark::Current},
                    static_cast<int32_t>(std::min<int64_t>(distance, INT32_MAX)));
    });
}

HRESULT QueryCursor::FetchRows(DBFETCHROWS& fetch) {
    RowWriter writer(fLayout, fetch);
    if (const HRESULT result = writer.Begin(); FAILED(result))
        return result;
    bool isRow = GetQuery() && !GetQuery()->GetBOF() && !GetQuery()->GetEOF();
    while (isRow) {
        writer.Add([this](const DBCOLUMNID& column) { return GetValue(column); });
        if (writer.IsFull())
            break;
        isRow = Step(VDSMoveType::Next, 0);
        if (!isRow && !(GetQuery() && GetQuery()->GetEOF()))
            return E_FAIL;
    }
    return S_OK;
}

std::optional<VDataValue> QueryCursor::GetValue(const DBCOLUMNID& column) const {
    if (!GetQuery())
        return std::nullopt;
    if (IsBookmarkColumn(column)) {
        BYTE bytes[Bookmark::kLongest];
        const ULONG size = fProxy.ToBookmark(fProxy.GetPlace()).CopyTo(bytes);
        return VDataValue(VBuffer(size, bytes));
    }
    const short number = GetQueryColumn(column);
    if (!number || number > GetQuery()->GetColumnCount())
        return std::nullopt;
    return GetQuery()->GetValue(number);
}
