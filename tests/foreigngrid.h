// Controls as others write them, who know nothing of this library, only the published interfaces of
// cursors: a field for one column of the current row, and a grid that reads pages.
#pragma once

#include <cstring>
#include <functional>
#include <string>
#include <vector>

#include "databind.h"
#include "oleobject.h"

// Reads and writes rows as texts.
class ForeignRows {
public:
    struct Row {
        std::string bookmark;
        std::vector<std::string> values;
    };
    using Rows = std::vector<Row>;

    inline static const std::string kCurrent{DBBOOKMARK_CURRENT},
        kBeforeFirst{DBBOOKMARK_BEFOREFIRST}, kAfterLast{DBBOOKMARK_AFTERLAST};

    ForeignRows() = default;
    explicit ForeignRows(IUnknown* cursor)
        : fCursor(platform::Held<ICursorScroll>::From(cursor)),
          fEditor(platform::Held<ICursorUpdateARow>::From(cursor)),
          fFinder(platform::Held<ICursorFind>::From(cursor)) {
        FindColumns();
        Bind();
    }

    ICursorScroll* operator->() const { return fCursor.Get(); }
    ICursorScroll* Get() const { return fCursor.Get(); }
    const std::vector<std::string>& GetNames() const { return fNames; }

    // Others on the same row, or with one of their own.
    ForeignRows Clone(bool onSameRow) const {
        platform::Held<IUnknown> clone;
        fCursor->Clone(onSameRow, IID_ICursorScroll, clone.Receive());
        return ForeignRows(clone.Get());
    }

    // --- Rows ---

    HRESULT Next(ULONG count, Rows* rows, ULONG skip = 0) const {
        LARGE_INTEGER distance{};
        distance.QuadPart = skip;
        return Fetch(count, rows,
                     [&](DBFETCHROWS* fetch) { return fCursor->GetNextRows(distance, fetch); });
    }
    HRESULT Move(std::string bookmark, int offset, ULONG count = 0, Rows* rows = nullptr) const {
        LARGE_INTEGER distance{};
        distance.QuadPart = offset;
        return Fetch(count, rows, [&](DBFETCHROWS* fetch) {
            return fCursor->Move(bookmark.size(), bookmark.data(), distance, fetch);
        });
    }
    HRESULT Scroll(ULONG numerator, ULONG denominator, ULONG count = 0,
                   Rows* rows = nullptr) const {
        return Fetch(count, rows, [&](DBFETCHROWS* fetch) {
            return fCursor->Scroll(numerator, denominator, fetch);
        });
    }
    HRESULT Find(int column, const std::string& text, DWORD seek, DWORD flags, std::string start,
                 Rows* rows) const {
        VARIANT wanted{};
        wanted.vt = VT_LPSTR;
        wanted.byref = const_cast<char*>(text.c_str());
        return Fetch(1, rows, [&](DBFETCHROWS* fetch) {
            return fFinder->FindByValues(start.size(), start.data(), flags, 1, ColumnID(column),
                                         &wanted, &seek, fetch);
        });
    }
    // The row where the cursor stands.
    Row Read() const {
        Rows rows;
        Move(kCurrent, 0, 1, &rows);
        return rows.empty() ? Row() : rows[0];
    }
    std::string GetBookmark() const {
        DBCOLUMNID type{DBGUID_BOOKMARK, DBCOLKIND_GUID_NUMBER, 0};
        char bytes[8];
        ULONG size = 0;
        return fCursor->GetBookmark(&type, sizeof bytes, &size, bytes) == S_OK
                   ? std::string(bytes, size)
                   : "";
    }

    // --- Edits; columns count from 1 ---

    HRESULT Begin(bool isNew) const {
        return fEditor->BeginUpdate(isNew ? DBUPDATE_ADD : DBUPDATE_EDIT);
    }
    HRESULT Set(int column, std::string text) const {
        DBBINDPARAMS value{};
        value.cbMaxLen = value.cbVarDataLen = text.size() + 1;
        value.dwDataType = DBTYPE_CHARS;
        value.pData = text.data();
        return fEditor->SetColumn(ColumnID(column), &value);
    }
    std::string GetValue(int column, DWORD* state = nullptr, DWORD* info = nullptr) const {
        char text[100] = "";
        DBBINDPARAMS value{};
        value.cbMaxLen = sizeof text;
        value.dwDataType = DBTYPE_CHARS;
        value.pData = text;
        const HRESULT result = fEditor->GetColumn(ColumnID(column), &value, state);
        if (info)
            *info = value.dwInfo;
        return result == S_OK ? text : "failed";
    }
    HRESULT Update(std::string* bookmark = nullptr) const {
        void* bytes = nullptr;
        ULONG size = 0;
        const HRESULT result = fEditor->Update(nullptr, &size, bookmark ? &bytes : nullptr);
        if (bookmark)
            bookmark->assign(static_cast<char*>(bytes), size);
        ::CoTaskMemFree(bytes);
        return result;
    }
    HRESULT Cancel() const { return fEditor->Cancel(); }
    HRESULT Delete() const { return fEditor->Delete(); }
    DWORD GetEditMode() const {
        DWORD mode = 0;
        fEditor->GetEditMode(&mode);
        return mode;
    }

private:
    static constexpr ULONG kTextSize = 60;
    static constexpr ULONG kBookmarkSize = 12;  // with its length

    DBCOLUMNID* ColumnID(int column) const {
        return const_cast<DBCOLUMNID*>(&fColumns[column - 1]);
    }

    // What the cursor has to offer is told by another one, whose rows are its columns.
    void FindColumns() {
        platform::Held<IUnknown> columns;
        ULONG count = 0;
        fCursor->GetColumnsCursor(IID_ICursor, columns.Receive(), &count);
        const auto cursor = platform::Held<ICursor>::From(columns.Get());
        struct Description {
            DBCOLUMNID id;
            int16_t isData;
            char name[30];
        };
        auto bind = [](LONG number, size_t offset, size_t size, DWORD type) {
            return DBCOLUMNBINDING{{DBGUID_COLUMNS, DBCOLKIND_GUID_NUMBER, number},
                                   ULONG(offset),
                                   ULONG(size),
                                   DB_NOVALUE,
                                   DB_NOVALUE,
                                   0,
                                   type};
        };
        DBCOLUMNBINDING bindings[]{
            bind(DBCOLUMN_ID, offsetof(Description, id), 0, DBTYPE_COLUMNID),
            bind(DBCOLUMN_DATACOLUMN, offsetof(Description, isData), 0, VT_BOOL),
            bind(DBCOLUMN_NAME, offsetof(Description, name), 30, DBTYPE_CHARS)};
        cursor->SetBindings(3, bindings, sizeof(Description), 0);
        std::vector<Description> found(count);
        DBFETCHROWS fetch{};
        fetch.cRowsRequested = count;
        fetch.pData = found.data();
        cursor->GetNextRows({}, &fetch);
        for (const Description& column : found)
            if (column.isData) {
                fColumns.push_back(column.id);
                fNames.push_back(column.name);
            }
    }

    void Bind() {
        std::vector<DBCOLUMNBINDING> bindings{
            {{DBGUID_BOOKMARK, DBCOLKIND_GUID_NUMBER, 0}, 0, 8, 8, DB_NOVALUE, 0, DBTYPE_BYTES}};
        for (const DBCOLUMNID& column : fColumns) {
            const ULONG place = kBookmarkSize + kTextSize * (bindings.size() - 1);
            bindings.push_back({column, place, kTextSize, DB_NOVALUE, DB_NOVALUE, 0, DBTYPE_CHARS});
        }
        fRowSize = kBookmarkSize + kTextSize * fColumns.size();
        fCursor->SetBindings(bindings.size(), bindings.data(), fRowSize, 0);
    }

    HRESULT Fetch(ULONG count, Rows* rows,
                  const std::function<HRESULT(DBFETCHROWS*)>& fetch) const {
        std::vector<char> buffer(fRowSize * count);
        DBFETCHROWS wanted{};
        wanted.cRowsRequested = count;
        wanted.pData = buffer.data();
        const HRESULT result = fetch(count ? &wanted : nullptr);
        if (rows)
            rows->clear();
        for (ULONG i = 0; i < wanted.cRowsReturned && rows; ++i) {
            const char* const row = &buffer[i * fRowSize];
            ULONG size;
            std::memcpy(&size, row + 8, sizeof size);
            Row& added = rows->emplace_back(Row{std::string(row, size), {}});
            for (size_t column = 0; column < fColumns.size(); ++column)
                added.values.push_back(row + kBookmarkSize + column * kTextSize);
        }
        return result;
    }

    platform::Held<ICursorScroll> fCursor;
    platform::Held<ICursorUpdateARow> fEditor;
    platform::Held<ICursorFind> fFinder;
    std::vector<DBCOLUMNID> fColumns;
    std::vector<std::string> fNames;
    ULONG fRowSize = 0;
};

// Hears of a cursor's changes, until it is disconnected.
class ForeignSink : public platform::Implements<INotifyDBEvents> {
public:
    void Connect(IUnknown* cursor) {
        Disconnect();
        const auto container = platform::Held<IConnectionPointContainer>::From(cursor);
        if (container && SUCCEEDED(container->FindConnectionPoint(kIid, fPoint.Receive())))
            fPoint->Advise(this, &fCookie);
    }
    void Disconnect() {
        if (fPoint)
            fPoint->Unadvise(fCookie);
        fPoint.Clear();
    }

    HRESULT OKToDo(DWORD event, ULONG, DBNOTIFYREASON* reason) override {
        return Hear("ok", event, *reason);
    }
    HRESULT Cancelled(DWORD event, ULONG, DBNOTIFYREASON* reason) override {
        return Hear("cancelled", event, *reason);
    }
    HRESULT SyncBefore(DWORD event, ULONG, DBNOTIFYREASON* reason) override {
        return Hear("sync", event, *reason);
    }
    HRESULT AboutToDo(DWORD event, ULONG, DBNOTIFYREASON* reason) override {
        return Hear("about", event, *reason);
    }
    HRESULT FailedToDo(DWORD event, ULONG, DBNOTIFYREASON* reason) override {
        return Hear("failed", event, *reason);
    }
    HRESULT SyncAfter(DWORD event, ULONG, DBNOTIFYREASON* reason) override {
        return Hear("synced", event, *reason);
    }
    HRESULT DidEvent(DWORD event, ULONG, DBNOTIFYREASON* reason) override {
        return Hear("did", event, *reason);
    }

    // Answers a phase; S_OK when it is empty.
    std::function<HRESULT(const std::string& phase, DWORD event, const DBNOTIFYREASON& reason)>
        whenTold;

private:
    HRESULT Hear(const char* phase, DWORD event, const DBNOTIFYREASON& reason) {
        return whenTold ? whenTold(phase, event, reason) : S_OK;
    }

    platform::Held<IConnectionPoint> fPoint;
    DWORD fCookie = 0;
};

// Shows a column of the current row, and keeps what is typed until somebody leaves or saves that.
class ForeignField {
public:
    ForeignField(IUnknown* cursor, int column) : fRows(cursor), fColumn(column) {
        fSink->whenTold = [this](const std::string& phase, DWORD event,
                                 const DBNOTIFYREASON& reason) {
            if (phase == "sync")
                return event & DBEVENT_ROW ? HandOver() : S_OK;
            // What the field itself does to its cursor isn't over yet.
            const bool isOwn =
                reason.dwReason == DBREASON_EDIT || reason.dwReason == DBREASON_SETCOLUMN;
            if (phase == "did" && !isOwn)
                Show();
            return S_OK;
        };
        fSink->Connect(cursor);
        Show();
    }
    ~ForeignField() {
        fSink->whenTold = nullptr;
        fSink->Disconnect();
    }

    const ForeignRows& GetRows() const { return fRows; }
    const std::string& GetText() const { return fText; }
    void Type(const std::string& text) {
        fText = text;
        fIsTyped = true;
    }
    // Gives up what was typed.
    void Show() {
        const ForeignRows::Row row = fRows.Read();
        fText = row.values.empty() ? "" : row.values[fColumn - 1];
        fIsTyped = false;
    }

private:
    HRESULT HandOver() {
        if (!fIsTyped || fIsHandingOver)
            return S_OK;
        fIsHandingOver = true;
        if (fRows.GetEditMode() == DBEDITMODE_NONE)
            fRows.Begin(false);
        const HRESULT result = fRows.Set(fColumn, fText);
        fIsHandingOver = false;
        return result;
    }

    const ForeignRows fRows;
    const int fColumn;
    const platform::Held<ForeignSink> fSink{new ForeignSink};
    std::string fText;
    bool fIsTyped = false;
    bool fIsHandingOver = false;
};
