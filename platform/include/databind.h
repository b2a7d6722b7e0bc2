// How controls read and write the rows of a data source: cursors, and objects bound to them.
#pragma once

#include "olectl.h"

struct ICursor;

// --- What cursors answer besides the usual results ---

constexpr HRESULT DB_S_ENDOFCURSOR =
    0x00040EC3;                                 // done, and before the first or after the last row
constexpr HRESULT DB_S_CANCELLED = 0x00040EC5;  // somebody who was asked has refused it
constexpr HRESULT DB_E_BADBINDING = 0x80040E00;
constexpr HRESULT DB_E_BADBOOKMARK = 0x80040E01;
constexpr HRESULT DB_E_BADCOLUMNID = 0x80040E02;
constexpr HRESULT DB_E_BADFRACTION = 0x80040E05;
constexpr HRESULT DB_E_NOCOLUMN = 0x80040E0C;
constexpr HRESULT DB_E_ROWTOOSHORT = 0x80040E12;
constexpr HRESULT DB_E_UPDATEFAILED = 0x80040E13;
constexpr HRESULT DB_E_UPDATEINPROGRESS = 0x80040E15;
constexpr HRESULT DB_E_NOUPDATE = 0x80040E17;
constexpr HRESULT DB_E_BADFETCH = 0x80040E18;
constexpr HRESULT DB_E_BADBUFFER = 0x80040E1B;  // for a bookmark

// --- Columns and rows ---

// A column by its number.
constexpr DWORD DBCOLKIND_GUID_NUMBER = 1;
struct DBCOLUMNID {
    GUID guid;
    DWORD dwKind;
    LONG lNumber;
};
static_assert(sizeof(DBCOLUMNID) == 24);

// The row's bookmark, with the number 0.
constexpr GUID DBGUID_BOOKMARK{
    0xF6304BB0, 0xD188, 0x11CD, {0xAD, 0x48, 0, 0xAA, 0, 0x3C, 0x9C, 0xB6}};

// What a cursor over columns tells of each.
constexpr GUID DBGUID_COLUMNS{
    0xFE284700, 0xD188, 0x11CD, {0xAD, 0x48, 0, 0xAA, 0, 0x3C, 0x9C, 0xB6}};
constexpr LONG DBCOLUMN_AUTOINCREMENT = 0;
constexpr LONG DBCOLUMN_BINDTYPE = 4;
constexpr LONG DBCOLUMN_ID = 7;
constexpr LONG DBCOLUMN_DATACOLUMN = 9;  // and not the bookmark
constexpr LONG DBCOLUMN_ENTRYIDMAXLENGTH = 11;
constexpr LONG DBCOLUMN_FIXED = 12;
constexpr LONG DBCOLUMN_MAXLENGTH = 14;
constexpr LONG DBCOLUMN_NAME = 16;
constexpr LONG DBCOLUMN_NULLABLE = 17;
constexpr LONG DBCOLUMN_TYPE = 23;
constexpr LONG DBCOLUMN_UPDATABLE = 25;

// Types of values besides those of a VARIANT.
constexpr DWORD DBTYPE_COLUMNID = 507;
constexpr DWORD DBTYPE_BYTES = 508;  // these three in the row itself
constexpr DWORD DBTYPE_CHARS = 509;
constexpr DWORD DBTYPE_WCHARS = 510;
constexpr DWORD DBTYPE_ANYVARIANT = 511;

// Rows are named by bookmarks, which cursors give out, or by one of these bytes.
constexpr BYTE DBBOOKMARK_CURRENT = 1;
constexpr BYTE DBBOOKMARK_BEFOREFIRST = 2;
constexpr BYTE DBBOOKMARK_AFTERLAST = 3;

constexpr DWORD DBBINDING_VARIANT = 1;  // the value is in a VARIANT
constexpr DWORD DBBINDING_ENTRYID = 2;

// What dwInfo tells of a value.
constexpr DWORD DBINFO_NULL = -1;
constexpr DWORD DBINFO_NOTCONVERTED = -4;
constexpr DWORD DBINFO_NEWROW = -6;  // the row is being added, and has none yet
constexpr DWORD DBINFO_NONE = -7;

// Many bytes, as VT_BLOB has them.
struct BLOB {
    ULONG cbSize;
    BYTE* pBlobData;
};

constexpr ULONG DB_NOVALUE = 0xFFFFFFFF;  // in place of an offset

// Where a column's value goes in a row of the client's buffer.
struct DBCOLUMNBINDING {
    DBCOLUMNID columnID;
    ULONG obData;
    ULONG cbMaxLen;
    ULONG obVarDataLen;
    ULONG obInfo;
    DWORD dwBinding;
    DWORD dwDataType;
};
static_assert(sizeof(DBCOLUMNBINDING) == 48);

constexpr DWORD DBFETCH_ALLOCATES = 1;  // the cursor does, and the client frees the buffers
struct DBFETCHROWS {
    ULONG cRowsRequested;
    DWORD dwFlags;
    void* pData;
    void* pVarData;
    ULONG cbVarData;
    ULONG cRowsReturned;
};

struct DBBINDPARAMS {
    ULONG cbMaxLen;
    DWORD dwBinding;
    DWORD dwDataType;
    ULONG cbVarDataLen;
    DWORD dwInfo;
    void* pData;
};

// --- Changes that are told ---

constexpr DWORD DBEVENT_ROW = 0x01;      // another row is the current one
constexpr DWORD DBEVENT_ROWDATA = 0x02;  // the current row's values
constexpr DWORD DBEVENT_OTHERDATA = 0x04;
constexpr DWORD DBEVENT_COLUMNS = 0x08;
constexpr DWORD DBEVENT_COLUMNORDER = 0x10;
constexpr DWORD DBEVENT_ROWS = 0x20;  // rows came or went
constexpr DWORD DBEVENT_ROWORDER = 0x40;
constexpr DWORD DBEVENT_METADATA = 0x80;

constexpr DWORD DBREASON_DELETED = 1;
constexpr DWORD DBREASON_INSERTED = 2;
constexpr DWORD DBREASON_MODIFIED = 3;
constexpr DWORD DBREASON_MOVE = 6;
constexpr DWORD DBREASON_FIND = 7;
constexpr DWORD DBREASON_NEWRESULT = 15;
constexpr DWORD DBREASON_ADDNEW = 20;
constexpr DWORD DBREASON_MOVEFRACTION = 21;
constexpr DWORD DBREASON_CLOSE = 25;
constexpr DWORD DBREASON_CANCELUPDATE = 29;
constexpr DWORD DBREASON_SETCOLUMN = 30;
constexpr DWORD DBREASON_EDIT = 31;

struct DBNOTIFYREASON {
    DWORD dwReason;
    VARIANT arg1;
    VARIANT arg2;
};
static_assert(sizeof(DBNOTIFYREASON) == 40);

#pragma GCC visibility push(default)

// --- Cursors ---

struct ICursor : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0x9F6AA700, 0xD188, 0x11CD, {0xAD, 0x48, 0, 0xAA, 0, 0x3C, 0x9C, 0xB6}};

    virtual HRESULT GetColumnsCursor(REFIID iid, IUnknown** cursor, ULONG* rows) = 0;
    // With 1 for the flags they are added to those that there are.
    virtual HRESULT SetBindings(ULONG count, DBCOLUMNBINDING* bindings, ULONG rowLength,
                                DWORD flags) = 0;
    virtual HRESULT GetBindings(ULONG* count, DBCOLUMNBINDING** bindings, ULONG* rowLength) = 0;
    // The client frees texts of type VT_BSTR.
    virtual HRESULT GetNextRows(LARGE_INTEGER skip, DBFETCHROWS* fetch) = 0;
    virtual HRESULT Requery() = 0;
};
inline constexpr const IID& IID_ICursor = ICursor::kIid;

struct ICursorMove : ICursor {
    using Base = ICursor;
    static constexpr IID kIid{
        0xACFF0690, 0xD188, 0x11CD, {0xAD, 0x48, 0, 0xAA, 0, 0x3C, 0x9C, 0xB6}};

    virtual HRESULT Move(ULONG bookmarkSize, void* bookmark, LARGE_INTEGER offset,
                         DBFETCHROWS* fetch) = 0;
    virtual HRESULT GetBookmark(DBCOLUMNID* type, ULONG capacity, ULONG* size, void* bookmark) = 0;
    // The clone moves by itself; with 1 for the flags, both always stand on the same row.
    virtual HRESULT Clone(DWORD flags, REFIID iid, IUnknown** clone) = 0;
};
inline constexpr const IID& IID_ICursorMove = ICursorMove::kIid;

struct ICursorScroll : ICursorMove {
    using Base = ICursorMove;
    static constexpr IID kIid{
        0xBB87E420, 0xD188, 0x11CD, {0xAD, 0x48, 0, 0xAA, 0, 0x3C, 0x9C, 0xB6}};

    virtual HRESULT Scroll(ULONG numerator, ULONG denominator, DBFETCHROWS* fetch) = 0;
    virtual HRESULT GetApproximatePosition(ULONG bookmarkSize, void* bookmark, ULONG* numerator,
                                           ULONG* denominator) = 0;
    virtual HRESULT GetApproximateCount(LARGE_INTEGER* count, DWORD* fullyPopulated) = 0;
};
inline constexpr const IID& IID_ICursorScroll = ICursorScroll::kIid;

constexpr DWORD DBEDITMODE_NONE = 1;
constexpr DWORD DBEDITMODE_UPDATE = 2;
constexpr DWORD DBEDITMODE_ADD = 3;

constexpr DWORD DBUPDATE_EDIT = 1;  // the current row
constexpr DWORD DBUPDATE_ADD = 3;

struct ICursorUpdateARow : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0xD14216A0, 0xD188, 0x11CD, {0xAD, 0x48, 0, 0xAA, 0, 0x3C, 0x9C, 0xB6}};

    // To be called with the person's first change, so that the form can offer to save or cancel it.
    virtual HRESULT BeginUpdate(DWORD flags) = 0;
    virtual HRESULT SetColumn(DBCOLUMNID* column, DBBINDPARAMS* value) = 0;
    virtual HRESULT GetColumn(DBCOLUMNID* column, DBBINDPARAMS* value, DWORD* state) = 0;
    virtual HRESULT GetEditMode(DWORD* mode) = 0;
    virtual HRESULT Update(DBCOLUMNID* bookmarkType, ULONG* bookmarkSize, void** bookmark) = 0;
    virtual HRESULT Cancel() = 0;
    virtual HRESULT Delete() = 0;
};
inline constexpr const IID& IID_ICursorUpdateARow = ICursorUpdateARow::kIid;

// Which row is found, and how values compare: the row's with the one that is looked for.
constexpr DWORD DBFIND_FORWARD = 1;
constexpr DWORD DBFIND_BACKWARD = 2;
constexpr DWORD DBFIND_INCLUDECURRENT = 4;
constexpr DWORD DBSEEK_LT = 1;
constexpr DWORD DBSEEK_LE = 2;
constexpr DWORD DBSEEK_EQ = 3;
constexpr DWORD DBSEEK_GT = 4;
constexpr DWORD DBSEEK_GE = 5;
constexpr DWORD DBSEEK_BEGINSWITH = 6;  // texts only

struct ICursorFind : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0xE01D7850, 0xD188, 0x11CD, {0xAD, 0x48, 0, 0xAA, 0, 0x3C, 0x9C, 0xB6}};

    virtual HRESULT FindByValues(ULONG bookmarkSize, void* bookmark, DWORD findFlags,
                                 ULONG valueCount, DBCOLUMNID* columns, VARIANT* values,
                                 DWORD* seekFlags, DBFETCHROWS* fetch) = 0;
};
inline constexpr const IID& IID_ICursorFind = ICursorFind::kIid;

// Hears of each change of a cursor: whether it may be, that it comes, and that it came.
struct INotifyDBEvents : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0xDB526CC0, 0xD188, 0x11CD, {0xAD, 0x48, 0, 0xAA, 0, 0x3C, 0x9C, 0xB6}};

    // S_FALSE refuses it.
    virtual HRESULT OKToDo(DWORD event, ULONG count, DBNOTIFYREASON* reasons) = 0;
    virtual HRESULT Cancelled(DWORD event, ULONG count, DBNOTIFYREASON* reasons) = 0;
    // Whoever has typed values now hands them over, by SetColumn.
    virtual HRESULT SyncBefore(DWORD event, ULONG count, DBNOTIFYREASON* reasons) = 0;
    virtual HRESULT AboutToDo(DWORD event, ULONG count, DBNOTIFYREASON* reasons) = 0;
    virtual HRESULT FailedToDo(DWORD event, ULONG count, DBNOTIFYREASON* reasons) = 0;
    virtual HRESULT SyncAfter(DWORD event, ULONG count, DBNOTIFYREASON* reasons) = 0;
    virtual HRESULT DidEvent(DWORD event, ULONG count, DBNOTIFYREASON* reasons) = 0;
};
inline constexpr const IID& IID_INotifyDBEvents = INotifyDBEvents::kIid;

// --- Bound objects ---

struct IBoundObject : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{0x9BFBBC00, 0xEFF1, 0x101A, {0x84, 0xED, 0, 0xAA, 0, 0x34, 0x1D, 7}};

    // A property gets another cursor; the object may say that it has taken it itself.
    virtual HRESULT OnSourceChanged(DISPID property, BOOL hasCursor, BOOL* taken) = 0;
    virtual HRESULT IsDirty(DISPID property) = 0;
};
inline constexpr const IID& IID_IBoundObject = IBoundObject::kIid;

struct IBoundObjectSite : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{0x9BFBBC01, 0xEFF1, 0x101A, {0x84, 0xED, 0, 0xAA, 0, 0x34, 0x1D, 7}};

    // The cursor behind a property, null when it isn't bound. The columns may be null.
    virtual HRESULT GetCursor(DISPID property, ICursor** cursor, void** columns) = 0;
};
inline constexpr const IID& IID_IBoundObjectSite = IBoundObjectSite::kIid;

// A control that has rows for others.
struct IVBDSC : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0x1AB42240, 0x8C70, 0x11CE, {0x94, 0x21, 0, 0xAA, 0, 0x62, 0xBE, 0x57}};

    virtual HRESULT CreateCursor(ICursor** cursor) = 0;
};

#pragma GCC visibility pop
