#include "formrows.h"

#include <cstddef>

using platform::Held;

// --- Days, as others write them: counted from the end of 1899 ---

static constexpr Day kFirst = std::chrono::year(1899) / 12 / 30;

static double ToDate(Day day) {
    return (day - kFirst).count();
}

// New appointments have none yet.
static Day ToDay(double date) {
    return date ? kFirst + std::chrono::days(static_cast<int>(date)) : GetToday();
}

// --- Columns ---

struct FormRows::Row {
    char bookmark[8];
    ULONG bookmarkSize;
    double date;
    char what[81];

    Appointment Tell() const { return {ToDay(date), what, std::string(bookmark, bookmarkSize)}; }
};

static DBCOLUMNBINDING Bound(const DBCOLUMNID& column, size_t place, size_t size, DWORD type) {
    return {column, static_cast<ULONG>(place), static_cast<ULONG>(size), DB_NOVALUE, DB_NOVALUE, 0,
            type};
}

// The rows' columns are told by the rows of another cursor.
static DBCOLUMNID FindColumn(ICursor& rows, const char* name) {
    struct Column {
        DBCOLUMNID id;
        char name[40];
    };
    Held<IUnknown> columns;
    ULONG count = 0;
    rows.GetColumnsCursor(IID_ICursor, columns.Receive(), &count);
    const auto cursor = Held<ICursor>::From(columns.Get());
    DBCOLUMNBINDING bindings[]{Bound({DBGUID_COLUMNS, DBCOLKIND_GUID_NUMBER, DBCOLUMN_ID},
                                     offsetof(Column, id), 0, DBTYPE_COLUMNID),
                               Bound({DBGUID_COLUMNS, DBCOLKIND_GUID_NUMBER, DBCOLUMN_NAME},
                                     offsetof(Column, name), sizeof Column::name, DBTYPE_CHARS)};
    std::vector<Column> found(count);
    DBFETCHROWS fetch{.cRowsRequested = count, .pData = found.data()};
    if (!cursor || FAILED(cursor->SetBindings(2, bindings, sizeof(Column), 0)) ||
        FAILED(cursor->GetNextRows({}, &fetch)))
        return {};
    for (const Column& column : found)
        if (VString::Compare(column.name, name, false) == 0)
            return column.id;
    return {};
}

void FormRows::Bind() {
    fDay = FindColumn(*fForm.Get(), "day");
    fWhat = FindColumn(*fForm.Get(), "what");
    DBCOLUMNBINDING bindings[]{Bound({DBGUID_BOOKMARK, DBCOLKIND_GUID_NUMBER, 0},
                                     offsetof(Row, bookmark), sizeof Row::bookmark, DBTYPE_BYTES),
                               Bound(fDay, offsetof(Row, date), 0, VT_DATE),
                               Bound(fWhat, offsetof(Row, what), sizeof Row::what, DBTYPE_CHARS)};
    bindings[0].obVarDataLen = offsetof(Row, bookmarkSize);
    for (ICursorMove* cursor : {fForm.Get(), fPages.Get()})
        cursor->SetBindings(3, bindings, sizeof(Row), 0);
}

// --- Rows ---

void FormRows::Connect(ICursor* cursor, std::function<void()> whenChanged) {
    const Held<FormRows> self(this);
    if (const Held<IConnectionPoint> news = std::move(fNews))
        news->Unadvise(fConnection);
    fWhenChanged = std::move(whenChanged);
    fPages.Clear();
    fForm = Held<ICursorMove>::From(cursor);
    Held<IUnknown> pages;
    if (!fForm || FAILED(fForm->Clone(0, IID_ICursorMove, pages.Receive())))
        return fForm.Clear();
    fPages = Held<ICursorMove>::From(pages.Get());
    const auto points = Held<IConnectionPointContainer>::From(cursor);
    if (points && SUCCEEDED(points->FindConnectionPoint(IID_INotifyDBEvents, fNews.Receive())))
        fNews->Advise(this, &fConnection);
    Bind();
}

HRESULT FormRows::DidEvent(DWORD, ULONG, DBNOTIFYREASON* reason) {
    const Held<FormRows> self(this);
    if (reason->dwReason == DBREASON_NEWRESULT && fForm)
        Bind();
    if (const auto tell = fWhenChanged)
        tell();
    return S_OK;
}

std::optional<Appointment> FormRows::ReadCurrent() const {
    Row row;
    DBFETCHROWS fetch{.cRowsRequested = 1, .pData = &row};
    char current = 1;
    if (!fForm || FAILED(fForm->Move(1, &current, {}, &fetch)) || !fetch.cRowsReturned)
        return {};
    return row.Tell();
}

// Whatever order the rows are in.
std::vector<Appointment> FormRows::Read(Day first, Day end) const {
    DBCOLUMNID columns[]{fDay, fDay};
    VARIANT days[]{{.vt = VT_DATE}, {.vt = VT_DATE}};
    days[0].date = ToDate(first);
    days[1].date = ToDate(end);
    DWORD comparisons[]{DBSEEK_GE, DBSEEK_LT};
    std::vector<Appointment> found;
    std::string from{2};  // before the first row
    Row row;
    DBFETCHROWS fetch{.cRowsRequested = 1, .pData = &row};
    const auto finder = Held<ICursorFind>::From(fPages.Get());
    while (finder && finder->FindByValues(from.size(), from.data(), DBFIND_FORWARD, 2, columns,
                                          days, comparisons, &fetch) == S_OK) {
        found.push_back(row.Tell());
        from = found.back().row;
    }
    return found;
}

bool FormRows::Select(const Appointment& appointment) const {
    std::string row = appointment.row;
    return fForm && fForm->Move(row.size(), row.data(), {}, nullptr) == S_OK;
}

bool FormRows::PutTo(Day day) const {
    const auto editor = Held<ICursorUpdateARow>::From(fForm.Get());
    if (!editor || editor->BeginUpdate(DBUPDATE_EDIT) != S_OK)
        return false;
    double date = ToDate(day);
    DBCOLUMNID column = fDay;
    DBBINDPARAMS value{.dwDataType = VT_DATE, .pData = &date};
    if (editor->SetColumn(&column, &value) == S_OK &&
        editor->Update(nullptr, nullptr, nullptr) == S_OK)
        return true;
    editor->Cancel();
    return false;
}
