#include "vquerycursor/columnscursor.h"

#include <algorithm>

// --- What there is to tell ---

// The columns that describe columns; their names and types are those that clients expect.
std::vector<Cursor::Column> ColumnsCursor::ListColumns() const {
    constexpr struct {
        const char* name;
        LONG number;
        DWORD type;
        ULONG maxLength;
    } kColumns[] = {
        {"ID", DBCOLUMN_ID, DBTYPE_COLUMNID, sizeof(DBCOLUMNID)},
        {"Name", DBCOLUMN_NAME, VT_LPSTR, kLongestName},
        {"Type", DBCOLUMN_TYPE, VT_I4, 4},
        {"MaxLength", DBCOLUMN_MAXLENGTH, VT_I4, 4},
        {"EntryIDMaxLength", DBCOLUMN_ENTRYIDMAXLENGTH, VT_I4, 4},
        {"Updatable", DBCOLUMN_UPDATABLE, VT_BOOL, 2},
        {"DataColumn", DBCOLUMN_DATACOLUMN, VT_BOOL, 2},
        {"BindType", DBCOLUMN_BINDTYPE, VT_I4, 4},
        {"Fixed", DBCOLUMN_FIXED, VT_BOOL, 2},
        {"AutoIncrement", DBCOLUMN_AUTOINCREMENT, VT_BOOL, 2},
        {"Nullable", DBCOLUMN_NULLABLE, VT_BOOL, 2},
    };
    std::vector<Column> columns;
    for (const auto& [name, number, type, maxLength] : kColumns)
        columns.push_back({.id = {DBGUID_COLUMNS, DBCOLKIND_GUID_NUMBER, number},
                           .name = name,
                           .type = type,
                           .maxLength = maxLength});
    return columns;
}

// Empty for what a client may ask for besides.
static VDataValue GetValue(const Cursor::Column& column, const DBCOLUMNID& asked) {
    constexpr LONG kUnnamed = 13;
    if (asked.guid != DBGUID_COLUMNS || asked.dwKind != DBCOLKIND_GUID_NUMBER)
        return {};
    switch (asked.lNumber) {
    case DBCOLUMN_ID: return VBuffer(sizeof column.id, &column.id);
    case DBCOLUMN_NAME: return column.name.GetEmpty() ? VDataValue() : column.name;
    case DBCOLUMN_TYPE: return column.type;
    case DBCOLUMN_MAXLENGTH: return column.maxLength;
    case DBCOLUMN_UPDATABLE: return int{column.isReadOnly};  // a code: 1 for those that can't be
    case DBCOLUMN_DATACOLUMN: return int{column.isData};
    case DBCOLUMN_FIXED: return int{column.isFixed};
    case DBCOLUMN_NULLABLE: return int{column.isNullable};
    case DBCOLUMN_AUTOINCREMENT:
    case DBCOLUMN_BINDTYPE:
    case DBCOLUMN_ENTRYIDMAXLENGTH:
    case kUnnamed: return 0;
    default: return {};
    }
}

std::optional<uint64_t> ColumnsCursor::FindLongest(const DBCOLUMNID& column) const {
    const bool isName = column.guid == DBGUID_COLUMNS && column.lNumber == DBCOLUMN_NAME;
    return isName && !fRows.empty() ? kLongestName : 0;
}

// --- Rows ---

ColumnsCursor::ColumnsCursor(Cursor& source) : fSource(&source), fRows(source.ListColumns()) {}

HRESULT ColumnsCursor::GoTo(int64_t row, DBFETCHROWS* fetch) {
    const int32_t count = GetRowCount();
    const auto reached = static_cast<int32_t>(std::clamp<int64_t>(row, 0, count + 1));
    if (fetch)
        fetch->cRowsReturned = 0;
    if (!fetch || !fetch->cRowsRequested) {
        *fRow = reached;
        return reached == 0 || reached > count ? DB_S_ENDOFCURSOR : S_OK;
    }
    RowWriter writer(fLayout, *fetch);
    if (const HRESULT result = writer.Begin(); FAILED(result))
        return result;
    for (*fRow = std::max(reached, 1); *fRow <= count; ++*fRow) {
        const Column& column = fRows[*fRow - 1];
        writer.Add([&](const DBCOLUMNID& asked) { return ::GetValue(column, asked); });
        if (writer.IsFull())
            break;
    }
    return *fRow >= count ? DB_S_ENDOFCURSOR : S_OK;
}

HRESULT ColumnsCursor::GetNextRows(LARGE_INTEGER skip, DBFETCHROWS* fetch) {
    return GoTo(int64_t{*fRow} + 1 + skip.LowPart, fetch);
}

HRESULT ColumnsCursor::Move(ULONG bookmarkSize, void* bookmark, LARGE_INTEGER offset,
                            DBFETCHROWS* fetch) {
    const Bookmark start = Bookmark::From(bookmark, bookmarkSize);
    const int64_t distance = static_cast<int32_t>(offset.LowPart);
    switch (start.kind) {
    case Bookmark::Current: return GoTo(*fRow + distance, fetch);
    case Bookmark::BeforeFirst: return GoTo(distance, fetch);
    // Both 0 and -1 are the last row.
    case Bookmark::AfterLast: return GoTo(GetRowCount() + distance + (distance < 0), fetch);
    case Bookmark::Column: return GoTo(start.value + distance, fetch);
    default: return DB_E_BADBOOKMARK;
    }
}

HRESULT ColumnsCursor::GetBookmark(DBCOLUMNID* type, ULONG capacity, ULONG* size, void* bookmark) {
    const HRESULT result = CheckBookmarkBuffer(type, capacity, bookmark);
    if (FAILED(result))
        return result;
    const Bookmark::Kind kind = *fRow == 0              ? Bookmark::BeforeFirst
                                : *fRow > GetRowCount() ? Bookmark::AfterLast
                                                        : Bookmark::Column;
    const ULONG used = Bookmark{kind, static_cast<uint32_t>(*fRow)}.CopyTo(bookmark);
    if (size)
        *size = used;
    return S_OK;
}

HRESULT ColumnsCursor::Clone(DWORD flags, REFIID iid, IUnknown** clone) {
    if (!clone)
        return E_INVALIDARG;
    *clone = nullptr;
    const platform::Held<ColumnsCursor> copy = new ColumnsCursor(*fSource.Get());
    copy->fLayout = fLayout;
    copy->fRow = flags ? fRow : std::make_shared<int32_t>(*fRow);
    return GiveClone(copy.Get(), false, iid, clone);
}

HRESULT ColumnsCursor::Scroll(ULONG numerator, ULONG denominator, DBFETCHROWS* fetch) {
    if (!denominator)
        return DB_E_BADFRACTION;
    const int64_t count = GetRowCount();
    const int64_t row = denominator == 1 ? count : numerator * (count + 1) / denominator;
    return GoTo(std::min(std::max<int64_t>(row, 1), count), fetch);
}

HRESULT ColumnsCursor::GetApproximatePosition(ULONG bookmarkSize, void* bookmark, ULONG* numerator,
                                              ULONG* denominator) {
    const Bookmark asked = Bookmark::FromNumber(bookmark, bookmarkSize);
    const ULONG count = std::max(GetRowCount(), 1);
    ULONG row = 0;
    switch (asked.kind) {
    case Bookmark::Current: row = *fRow; break;
    case Bookmark::BeforeFirst: break;
    case Bookmark::AfterLast: row = count; break;
    case Bookmark::Column: row = asked.value; break;
    default: return DB_E_BADBOOKMARK;
    }
    if (numerator)
        *numerator = std::min(row, count);
    if (denominator)
        *denominator = count;
    return S_OK;
}

HRESULT ColumnsCursor::GetApproximateCount(LARGE_INTEGER* count, DWORD* fullyPopulated) {
    if (count)
        count->QuadPart = GetRowCount();
    if (fullyPopulated)
        *fullyPopulated = 0;
    return S_OK;
}

// --- What only cursors over a query can do ---

HRESULT ColumnsCursor::FindByValues(ULONG, void*, DWORD, ULONG, DBCOLUMNID*, VARIANT*, DWORD*,
                                    DBFETCHROWS*) {
    return E_FAIL;
}

HRESULT ColumnsCursor::BeginUpdate(DWORD flags) {
    return flags == DBUPDATE_EDIT || flags == DBUPDATE_ADD ? E_FAIL : E_INVALIDARG;
}

HRESULT ColumnsCursor::GetEditMode(DWORD* mode) {
    return mode ? (*mode = DBEDITMODE_NONE, S_OK) : E_INVALIDARG;
}
