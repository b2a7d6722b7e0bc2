// How controls read and write the rows of a data source: cursors, and objects bound to them.
#pragma once

#include "olectl.h"

struct ICursor;

// A column by number or by name.
constexpr DWORD DBCOLKIND_GUID_NUMBER = 1;
struct DBCOLUMNID {
    GUID guid;
    DWORD dwKind;
    union {
        LONG lNumber;
        OLECHAR* pwszName;
    };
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

struct DBNOTIFYREASON {
    DWORD dwReason;
    VARIANT arg1;
    VARIANT arg2;
};

#pragma GCC visibility push(default)

// --- Cursors ---

struct ICursor : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0x9F6AA700, 0xD188, 0x11CD, {0xAD, 0x48, 0, 0xAA, 0, 0x3C, 0x9C, 0xB6}};

    virtual HRESULT GetColumnsCursor(REFIID iid, IUnknown** cursor, ULONG* rows) = 0;
    virtual HRESULT SetBindings(ULONG count, DBCOLUMNBINDING* bindings, ULONG rowLength,
                                DWORD flags) = 0;
    virtual HRESULT GetBindings(ULONG* count, DBCOLUMNBINDING** bindings, ULONG* rowLength) = 0;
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

struct ICursorUpdateARow : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid{
        0xD14216A0, 0xD188, 0x11CD, {0xAD, 0x48, 0, 0xAA, 0, 0x3C, 0x9C, 0xB6}};

    virtual HRESULT BeginUpdate(DWORD flags) = 0;
    virtual HRESULT SetColumn(DBCOLUMNID* column, DBBINDPARAMS* value) = 0;
    virtual HRESULT GetColumn(DBCOLUMNID* column, DBBINDPARAMS* value, DWORD* state) = 0;
    virtual HRESULT GetEditMode(DWORD* mode) = 0;
    virtual HRESULT Update(DBCOLUMNID* bookmarkType, ULONG* bookmarkSize, void** bookmark) = 0;
    virtual HRESULT Cancel() = 0;
    virtual HRESULT Delete() = 0;
};
inline constexpr const IID& IID_ICursorUpdateARow = ICursorUpdateARow::kIid;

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

#pragma GCC visibility pop
