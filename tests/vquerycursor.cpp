#include "vquerycursor.h"

#include <climits>
#include <map>
#include <optional>
#include <random>

#include "commctrl.h"
#include "events.h"
#include "foreigngrid.h"
#include "hosted.h"
#include "testing.h"
#include "vform.h"
#include "vlistview.h"
#include "vodbc.h"
#include "volecontainer.h"
#include "voleobject.h"
#include "vtextbox.h"

namespace {

using Rows = ForeignRows::Rows;

const std::string kCurrent = ForeignRows::kCurrent;
const std::string kBeforeFirst = ForeignRows::kBeforeFirst;
const std::string kAfterLast = ForeignRows::kAfterLast;

// The values of rows: "|" between values, blanks between rows.
std::string Join(const Rows& rows) {
    std::string text;
    for (const ForeignRows::Row& row : rows) {
        text += text.empty() ? "" : " ";
        for (const std::string& value : row.values)
            text += (&value == row.values.data() ? "" : "|") + value;
    }
    return text;
}

class QueryCursorTest : public VODBCTest {
protected:
    QueryCursorTest() {
        outsider.Run("create table t (id integer primary key autoincrement, name varchar(40) "
                     "check (name not like 'worse%'), amount varchar(40), note varchar(40));"
                     "with n(i) as (values (1) union all select i + 1 from n where i < 12)"
                     "insert into t select i, 'n' || i, 'a' || i, 'o' || i from n");
        query.SetSQL("select * from t order by id");
        query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    }
    void Open() { ASSERT_TRUE(query.Open() && query.MoveFirst()) << TellErrors(query); }

    // The first cursor of the query goes along with its row, the others don't.
    ForeignRows MakeCursor() {
        platform::Held<IUnknown> cursor;
        *cursor.Receive() = VCreateQueryICursor(&query);
        return ForeignRows(cursor.Get());
    }

    VQuery query{&transaction};
};

// --- Moving ---

TEST_F(QueryCursorTest, FetchesEachRowOnce) {
    Open();
    const ForeignRows cursors[]{MakeCursor(), MakeCursor()};  // with the query's row, and without
    for (const ForeignRows& cursor : cursors) {
        query.Move(0, true, VDSMoveType::Absolute, true);
        cursor.Move(kBeforeFirst, 0);
        std::string ids;
        Rows rows;
        HRESULT result;
        do {
            result = cursor.Next(5, &rows);
            for (const ForeignRows::Row& row : rows)
                ids += row.values[0] + " ";
        } while (result == S_OK && ids.size() < 100);
        EXPECT_EQ(ids, "1 2 3 4 5 6 7 8 9 10 11 12 ");
        EXPECT_EQ(result, DB_S_ENDOFCURSOR);
        EXPECT_EQ(cursor.Next(1, &rows), DB_S_ENDOFCURSOR);
        EXPECT_TRUE(rows.empty());

        // Page by page back to the first row.
        std::string from = kAfterLast;
        for (const char* page : {"9 10 11 12 ", "5 6 7 8 ", "1 2 3 4 "}) {
            ids = "";
            cursor.Move(from, -4, 4, &rows);
            for (const ForeignRows::Row& row : rows)
                ids += row.values[0] + " ";
            EXPECT_EQ(ids, page);
            from = rows.at(0).bookmark;
        }
    }
    // Rows that others have deleted don't count. What was read ahead would still show them.
    cursors[1].Move(kBeforeFirst, 9);
    const std::string ninth = cursors[1].GetBookmark();
    EXPECT_TRUE(VQuery(&transaction).Execute("delete from t where id = 7"));
    for (const ForeignRows& cursor : cursors) {
        Rows page;
        cursor.Move(ninth, -4, 4, &page);
        ASSERT_EQ(page.size(), 4u);
        EXPECT_EQ(page[0].values[0] + page[3].values[0], "48");
    }
}

// Where moves lead, by the first column of the row; "end" is also before the first one.
TEST_F(QueryCursorTest, Moves) {
    const std::string at5 = [&] {
        Open();
        query.Move(5, true, VDSMoveType::Absolute, true);
        return MakeCursor().GetBookmark();
    }();
    EXPECT_EQ(at5.size(), 8u);
    const struct {
        std::string start;
        int offset;
        std::string id;
    } cases[]{
        {kCurrent, 0, "3"},
        {kCurrent, 2, "5"},
        {kCurrent, -2, "1"},
        {kCurrent, -3, "end"},
        {kCurrent, 10, "end"},
        {kBeforeFirst, 5, "5"},
        {kBeforeFirst, 0, "end"},
        {kAfterLast, -1, "12"},
        {kAfterLast, -2, "11"},
        {kAfterLast, 0, "end"},
        {at5, 0, "5"},
        {at5, 3, "8"},
        {at5, -1, "4"},
        {"?", 0, "refused"},
        {"", 0, "refused"},
        {at5.substr(0, 5), 0, "refused"},
    };
    const ForeignRows cursors[]{MakeCursor(), MakeCursor()};
    for (const ForeignRows& cursor : cursors)
        for (const auto& [start, offset, id] : cases) {
            cursor.Move(kBeforeFirst, 3);
            const HRESULT result = cursor.Move(start, offset);
            EXPECT_EQ(result, id == "end"       ? DB_S_ENDOFCURSOR
                              : id == "refused" ? DB_E_BADBOOKMARK
                                                : S_OK)
                << int(start[0]) << " " << offset;
            if (result == S_OK) {
                EXPECT_EQ(cursor.Read().values[0], id);
            }
        }
}

// Others, who hear nothing of it, stay where they are.
TEST_F(QueryCursorTest, ScrollsToFractions) {
    Open();
    const ForeignRows first = MakeCursor(), cursor = MakeCursor();
    const struct {
        ULONG numerator, denominator;
        std::string id;
    } cases[]{{0, 5, "1"}, {1, 2, "7"}, {5, 5, "12"}, {0xF0000000, 0xFFFFFFFF, "12"}, {0, 0, "1"}};
    for (const auto& [numerator, denominator, id] : cases) {
        Rows rows;
        EXPECT_GE(cursor.Scroll(numerator, denominator, 1, &rows), S_OK);
        EXPECT_EQ(rows.at(0).values[0], id);
        ULONG before = 0, all = 0;
        std::string here = kCurrent;
        EXPECT_EQ(cursor->GetApproximatePosition(1, here.data(), &before, &all), S_OK);
        EXPECT_EQ(std::to_string(before + 1), id);
        EXPECT_EQ(all, 12u);
    }
    EXPECT_EQ(cursor.Scroll(3, 2), DB_E_BADFRACTION);
    EXPECT_EQ(first.Read().values[0], "1");
    EXPECT_EQ(query.GetCurrentRow(), 1);
}

// It doesn't matter which cursor, query or program deleted them, and when the query has opened.
TEST_F(QueryCursorTest, RefusesBookmarksOfDeletedRows) {
    Open();
    const ForeignRows cursor = MakeCursor(), other = MakeCursor();
    auto bookmarkOf = [&](int row) {
        other.Move(kBeforeFirst, row);
        return other.GetBookmark();
    };
    EXPECT_EQ(bookmarkOf(1), std::string("\xFE\0\0\0\1\0\0\0", 8));
    const std::string third = bookmarkOf(3);
    query.Move(3, true, VDSMoveType::Absolute, true);
    ASSERT_TRUE(query.Delete()) << TellErrors(query);
    EXPECT_EQ(other.Move(third, 0), DB_E_BADBOOKMARK);
    EXPECT_EQ(cursor.Move(third, 0), DB_E_BADBOOKMARK);
    // A cursor that stood there goes on with the row that followed.
    Rows rows;
    EXPECT_EQ(other.Next(1, &rows), S_OK);
    EXPECT_EQ(rows.at(0).values[0], "4");

    const std::string second = bookmarkOf(2), fifth = bookmarkOf(5);
    other.Move(second, 0);
    ASSERT_EQ(other.Delete(), S_OK);
    EXPECT_EQ(cursor.Move(second, 0), DB_E_BADBOOKMARK);
    EXPECT_EQ(cursor.Move(fifth, 0), S_OK);
    const std::string last = bookmarkOf(6);
    outsider.Run("delete from t where id = " + other.Read().values[0]);
    EXPECT_EQ(cursor.Move(last, 0), DB_E_BADBOOKMARK);
}

TEST_F(QueryCursorTest, GoesOnBehindItsRowAfterARollback) {
    transaction.SetAutoCommit(false);
    Open();
    const ForeignRows cursors[]{MakeCursor(), MakeCursor()};
    ASSERT_TRUE(query.Delete()) << TellErrors(query);
    Rows rows;
    for (const ForeignRows& cursor : cursors)
        EXPECT_EQ(cursor.Move(kBeforeFirst, 3, 1, &rows), S_OK);
    EXPECT_TRUE(transaction.Rollback());
    for (const ForeignRows& cursor : cursors) {
        EXPECT_EQ(cursor.Next(1, &rows), S_OK);
        EXPECT_EQ(rows.at(0).values[0], "5");
    }
}

// --- Editing ---

TEST_F(QueryCursorTest, EditsAndAddsRows) {
    Open();
    const ForeignRows field = MakeCursor(), grid = MakeCursor();
    for (const ForeignRows& rows : {field, grid}) {
        EXPECT_EQ(rows.Update(), DB_E_NOUPDATE);
        EXPECT_EQ(rows.Cancel(), DB_E_NOUPDATE);
        EXPECT_EQ(rows.Set(2, "text"), DB_E_NOUPDATE);
        const auto editor = platform::Held<ICursorUpdateARow>::From(rows.Get());
        EXPECT_EQ(editor->BeginUpdate(2), E_INVALIDARG);
        rows.Move(kBeforeFirst, 4);
        ASSERT_EQ(rows.Begin(false), S_OK);
        EXPECT_EQ(rows.Update(), S_OK);  // with nothing to write
        ASSERT_EQ(rows.Begin(false), S_OK);
        DWORD state = 9, info = 9;
        EXPECT_EQ(rows.GetValue(3, &state, &info), "a4");
        EXPECT_EQ(state, 0u);
        EXPECT_EQ(info, DBINFO_NONE);
        EXPECT_EQ(rows.Set(3, "new"), S_OK);
        EXPECT_EQ(rows.GetValue(3, &state), "new");
        EXPECT_EQ(state, 1u);

        // Until that is over, the cursor and its clones stay there.
        Rows fetched;
        platform::Held<IUnknown> clone;
        EXPECT_EQ(rows.Begin(false), DB_E_UPDATEINPROGRESS);
        EXPECT_EQ(rows.Move(kCurrent, 1), DB_E_UPDATEINPROGRESS);
        EXPECT_EQ(rows.Next(1, &fetched), DB_E_UPDATEINPROGRESS);
        EXPECT_EQ(rows.Scroll(1, 2), DB_E_UPDATEINPROGRESS);
        EXPECT_EQ(rows.Find(2, "n5", DBSEEK_EQ, DBFIND_FORWARD, kBeforeFirst, &fetched),
                  DB_E_UPDATEINPROGRESS);
        EXPECT_EQ(rows.Delete(), DB_E_UPDATEINPROGRESS);
        EXPECT_EQ(rows->Requery(), DB_E_UPDATEINPROGRESS);
        EXPECT_EQ(rows->Clone(0, IID_ICursor, clone.Receive()), DB_E_UPDATEINPROGRESS);
        EXPECT_EQ(rows.Cancel(), S_OK);
        EXPECT_EQ(outsider.Run("select amount from t where id = 4"), "a4");

        EXPECT_EQ(rows.Begin(true), S_OK);
        EXPECT_EQ(rows.GetValue(3, &state, &info), "");
        EXPECT_EQ(info, DBINFO_NEWROW);
        EXPECT_EQ(rows.Set(2, "worse"), S_OK);
        EXPECT_EQ(rows.Update(), DB_E_UPDATEFAILED);
        EXPECT_EQ(rows.GetEditMode(), DBEDITMODE_ADD);  // to be corrected
        EXPECT_EQ(rows.Set(2, "better"), S_OK);
        EXPECT_EQ(rows.Update(), S_OK);
        EXPECT_EQ(rows.GetEditMode(), DBEDITMODE_NONE);
    }
    EXPECT_EQ(outsider.Run("select id from t where name like '%er'"), "13 14");
    EXPECT_EQ(field.Read().values[0], "4");
}

// A new row isn't the one where it was begun.
TEST_F(QueryCursorTest, LeavesANewRowForTheOneBefore) {
    Open();
    const ForeignRows rows = MakeCursor();
    const std::string first = rows.GetBookmark();
    EXPECT_TRUE(query.Add() && query.SetValue(2, "new"));
    EXPECT_EQ(rows.Move(first, 0), S_OK);
    EXPECT_EQ(rows.Begin(false), S_OK);
    EXPECT_EQ(rows.Set(3, "changed"), S_OK);
    EXPECT_EQ(rows.Update(), S_OK);
    EXPECT_EQ(outsider.Run("select name from t where id = 13 or amount = 'changed'"), "n1 new");
}

TEST_F(QueryCursorTest, LeavesRowsAloneThatCanOnlyBeRead) {
    query.SetConcurrencyLevel(VQueryConcurrencyLevel::ReadOnly);
    Open();
    const ForeignRows rows = MakeCursor();
    EXPECT_EQ(rows.Begin(false), E_FAIL);
    EXPECT_EQ(rows.Delete(), E_FAIL);
}

// --- Making cursors ---

static VQueryICursor* MakeNone(VQuery*) {
    return nullptr;
}

TEST_F(QueryCursorTest, AreMadeForQueries) {
    EXPECT_EQ(VCreateQueryICursor(nullptr), nullptr);
    EXPECT_EQ(VRT_SetAlternateICursor(MakeNone), nullptr);
    EXPECT_EQ(VCreateQueryICursor(&query), nullptr);
    EXPECT_EQ(VRT_SetAlternateICursor(nullptr), MakeNone);
    EXPECT_FALSE(__VRTEmulateDataControl(true));
    EXPECT_TRUE(__VRTEmulateDataControl(false));

    // Before the query opens, and while it gets another transaction.
    const ForeignRows first = MakeCursor(), second = MakeCursor();
    EXPECT_EQ(first.Read().values.size(), 0u);
    Open();
    first.Move(kBeforeFirst, 5);
    EXPECT_EQ(query[1].GetValue().GetSLONG(), 5);
    query.SetTransactionObject(nullptr);
    EXPECT_EQ(first.Move(kBeforeFirst, 5), DB_S_ENDOFCURSOR);
    query.SetTransactionObject(&transaction);
    query.SetSQL("select * from t order by id desc");
    Open();
    EXPECT_EQ(first.GetBookmark()[0], '\xFE');  // which still leads there when rows were deleted
    second.Move(kBeforeFirst, 2);
    first.Move(kBeforeFirst, 3);
    EXPECT_EQ(query[1].GetValue().GetSLONG(), 10);

    // With the last one goes what it had attached.
    VQuery other(&transaction);
    platform::Held<IUnknown> cursor;
    *cursor.Receive() = VCreateQueryICursor(&other);
    EXPECT_TRUE(other.GetTargetListHeader().First());
    cursor.Clear();
    EXPECT_FALSE(other.GetTargetListHeader().First());

    platform::Held<IUnknown> clone;
    EXPECT_EQ(first->Clone(0, IID_ICursorFind, clone.Receive()), E_FAIL);
    EXPECT_FALSE(clone);
    EXPECT_EQ(first->Clone(0, IID_ICursorUpdateARow, clone.Receive()), S_OK);
}

// --- What sinks hear ---

// Writes down what sinks are told: their names, the phase and the reason.
class SinkTest : public QueryCursorTest {
protected:
    platform::Held<ForeignSink> Connect(const ForeignRows& cursor, const std::string& name) {
        const platform::Held<ForeignSink> sink = new ForeignSink;
        sink->whenTold = [this, name](const std::string& phase, DWORD event,
                                      const DBNOTIFYREASON& reason) {
            heard += name + "." + phase + std::to_string(reason.dwReason) + " ";
            events |= event;
            const auto answer = answers.find(name + "." + phase);
            return answer == answers.end() ? S_OK : answer->second;
        };
        sink->Connect(cursor.Get());
        return sink;
    }
    std::string Take() { return std::exchange(heard, ""); }

    std::string heard;
    DWORD events = 0;
    std::map<std::string, HRESULT> answers;
};

TEST_F(SinkTest, AreAskedBeforeMovesAndToldOfThem) {
    Open();
    const ForeignRows cursor = MakeCursor(), clone = cursor.Clone(true), other = MakeCursor();
    const auto a = Connect(cursor, "a"), b = Connect(clone, "b");
    const auto c = Connect(other, "c");
    const std::string all = "b.ok6 a.ok6 b.sync6 a.sync6 b.about6 a.about6 "
                            "b.synced6 a.synced6 b.did6 a.did6 ";
    query.MoveNext();
    EXPECT_EQ(Take(), all);
    cursor.Move(kCurrent, 1);
    EXPECT_EQ(Take(), all);
    cursor.Move(kCurrent, 0);
    EXPECT_EQ(Take(), "");
    other.Scroll(1, 2);
    EXPECT_EQ(Take(), "c.ok21 c.sync21 c.about21 c.synced21 c.did21 ");

    answers["a.ok"] = S_FALSE;
    EXPECT_FALSE(query.MoveNext());
    EXPECT_EQ(Take(), "b.ok6 a.ok6 b.cancelled6 a.cancelled6 ");
    EXPECT_EQ(cursor.Move(kCurrent, 1), DB_S_CANCELLED);
    answers = {{"a.sync", E_FAIL}};
    Take();
    EXPECT_EQ(cursor.Move(kCurrent, 1), E_FAIL);
    EXPECT_EQ(Take(), "b.ok6 a.ok6 b.sync6 a.sync6 b.failed6 a.failed6 ");
    EXPECT_EQ(cursor.Read().values[0], "3");
    for (const auto& sink : {a, b, c})
        sink->Disconnect();
}

TEST_F(SinkTest, MayRefuseWhatOthersDo) {
    Open();
    const ForeignRows cursor = MakeCursor(), grid = MakeCursor();
    const auto sink = Connect(cursor, "");
    grid.Move(kBeforeFirst, 5);
    grid.Begin(false);
    grid.Set(2, "new");
    answers[".ok"] = S_FALSE;
    EXPECT_EQ(grid.Update(), DB_E_UPDATEFAILED);
    EXPECT_EQ(grid.GetValue(2), "new");
    answers.clear();
    EXPECT_EQ(grid.Update(), S_OK);
    EXPECT_EQ(outsider.Run("select name from t where id = 5"), "new");
    sink->Disconnect();
}

// By a text box, by the application and by other cursors.
TEST_F(SinkTest, HearWhatBecomesOfRows) {
    Open();
    const ForeignRows cursor = MakeCursor(), grid = MakeCursor(), other = MakeCursor();
    const auto sink = Connect(grid, "");
    auto edit = [&](auto change) {
        events = 0;
        Take();
        change();
        return Take();
    };
    query.SetAutoRefresh(false);
    EXPECT_EQ(edit([&] { query.SetValue(2, "new"), query.Update(); }), ".synced3 .did3 ");
    EXPECT_EQ(edit([&] { query.Add(), query.SetValue(2, "new"), query.Update(); }),
              ".synced2 .did2 ");
    EXPECT_EQ(edit([&] { query.Delete(); }), ".synced1 .did1 ");
    other.Move(kBeforeFirst, 5);
    EXPECT_EQ(edit([&] { other.Begin(false), other.Set(2, "new"), other.Update(); }),
              ".synced3 .did3 ");
    EXPECT_EQ(edit([&] { cursor.Delete(); }), ".synced1 .did1 ");
    EXPECT_EQ(edit([&] { query.Refresh(); }), ".synced3 .did3 ");
    EXPECT_EQ(events, DBEVENT_ROWS | DBEVENT_ROWDATA | DBEVENT_OTHERDATA);
    EXPECT_EQ(edit([&] { query.Resubmit(); }),
              ".ok25 .sync25 .about25 .synced25 .did25 .ok15 .sync15 .about15 .synced15 .did15 ");
    query.MoveFirst();
    EXPECT_EQ(edit([&] { transaction.Rollback(); }), ".synced3 .did3 ");
    sink->Disconnect();
}

// They go on to other rows when they hear what the person has typed, which is saved first.
TEST_F(SinkTest, MayMoveWhileRowsAreDeleted) {
    Open();
    const ForeignRows cursor = MakeCursor(), grid = MakeCursor();
    const auto sink = Connect(grid, "");
    sink->whenTold = [&](const std::string& phase, DWORD, const DBNOTIFYREASON& reason) {
        if (phase == "did" && reason.dwReason == DBREASON_MODIFIED) {
            grid.Move(kBeforeFirst, 9);
            cursor.Move(kBeforeFirst, 8);
        }
        return S_OK;
    };
    grid.Move(kBeforeFirst, 5);
    query.SetValue(2, "typed");
    EXPECT_EQ(grid.Delete(), S_OK);
    cursor.Move(kBeforeFirst, 2);
    query.SetValue(2, "typed");
    EXPECT_EQ(cursor.Delete(), S_OK);
    EXPECT_EQ(outsider.Run("select id from t"), "1 3 4 6 7 8 9 10 11 12");
    EXPECT_EQ(outsider.Run("select id from t where name = 'typed'"), "1");
    sink->Disconnect();
}

// Even if somebody refuses what can't be refused.
TEST_F(SinkTest, FindNoRowsWhenTheyAreClosed) {
    Open();
    const ForeignRows cursors[]{MakeCursor(), MakeCursor()};
    std::string read;
    platform::Held<ForeignSink> sinks[2];
    for (int i = 0; i < 2; ++i) {
        sinks[i] = Connect(cursors[i], "");
        sinks[i]->whenTold = [&, i](const std::string& phase, DWORD, const DBNOTIFYREASON& reason) {
            if (phase == "did" && reason.dwReason != DBREASON_MOVE)
                read += std::to_string(cursors[i].Read().values.size()) + " ";
            return phase == "ok" && reason.dwReason != DBREASON_MOVE ? S_FALSE : S_OK;
        };
    }
    query.Close();
    EXPECT_EQ(std::exchange(read, ""), "0 0 ");
    Open();
    EXPECT_EQ(read, "4 4 ");
    for (const auto& sink : sinks)
        sink->Disconnect();
}

TEST_F(SinkTest, ConnectAndDisconnect) {
    Open();
    platform::Held<IConnectionPoint> point;
    platform::Held<ForeignSink> sink = new ForeignSink;
    {
        const ForeignRows cursor = MakeCursor();
        const auto container = platform::Held<IConnectionPointContainer>::From(cursor.Get());
        EXPECT_EQ(container->FindConnectionPoint(IID_IPropertyNotifySink, point.Receive()),
                  E_NOINTERFACE);
        EXPECT_EQ(container->FindConnectionPoint(IID_INotifyDBEvents, point.Receive()), S_OK);
        DWORD first = 0, second = 0;
        EXPECT_EQ(point->Advise(sink.Get(), &first), S_OK);
        EXPECT_EQ(point->Advise(sink.Get(), &second), S_OK);
        EXPECT_EQ(point->Advise(cursor.Get(), &first), CONNECT_E_CANNOTCONNECT);
        EXPECT_EQ(first, 0u);
        platform::Held<IEnumConnections> connections;
        EXPECT_EQ(point->EnumConnections(connections.Receive()), S_OK);
        CONNECTDATA found[3];
        ULONG count = 0;
        EXPECT_EQ(connections->Next(3, found, &count), S_FALSE);
        ASSERT_EQ(count, 2u);
        EXPECT_EQ(found[0].dwCookie, second);
        for (ULONG i = 0; i < count; ++i)
            found[i].pUnk->Release();
        EXPECT_EQ(point->Unadvise(0), E_INVALIDARG);
        EXPECT_EQ(point->Unadvise(second), S_OK);
        EXPECT_EQ(point->Unadvise(second), CONNECT_E_NOCONNECTION);
    }
    // The cursor has gone, and its sinks with it.
    DWORD cookie = 0;
    EXPECT_EQ(point->Advise(sink.Get(), &cookie), E_UNEXPECTED);
    sink->AddRef();
    EXPECT_EQ(sink->Release(), 1u);
}

// What was typed into a control of others, who keeps it until he is asked.
TEST_F(QueryCursorTest, TypedTextsAreWrittenByWhateverLeavesTheRow) {
    const std::pair<const char*, std::function<bool()>> ways[]{
        {"move", [&] { return query.MoveNext(); }},
        {"fetch", [&] { return query.FetchNext(); }},
        {"save", [&] { return query.Update(); }},
        {"new row", [&] { return query.Add() && query.CancelUpdate(); }},
        {"refresh", [&] { return query.Refresh(); }},
        {"search", [&] { return query.Search("id", 5); }},
        {"run again", [&] { return query.Resubmit(); }},
        {"rollback, then save", [&] { return transaction.Rollback() && query.Update(); }},
        {"disable", [&] { return query.SetTargetsEnabled(false) && query.MoveNext(); }},
    };
    for (const auto& [name, leave] : ways) {
        SCOPED_TRACE(name);
        query.SetTargetsEnabled(true);
        Open();
        ForeignField field(MakeCursor().Get(), 3);
        field.Type(name);
        EXPECT_TRUE(leave()) << TellErrors(query);
        EXPECT_EQ(outsider.Run("select amount from t where id = 1"), name);
    }
    query.SetTargetsEnabled(true);
    Open();
    ForeignField field(MakeCursor().Get(), 2);
    const ForeignRows other = field.GetRows().Clone(true);
    field.Type("typed");
    EXPECT_EQ(other.Begin(false), S_OK);
    EXPECT_EQ(other.Set(4, "other"), S_OK);
    EXPECT_EQ(other.Update(), S_OK);
    EXPECT_EQ(outsider.Run("select name, note from t where id = 1"), "typed|other");
    field.Type("worse");
    EXPECT_FALSE(query.MoveNext());
    EXPECT_EQ(field.GetText(), "worse");
    EXPECT_TRUE(query.CancelUpdate());
    EXPECT_EQ(field.GetText(), "typed");
    field.Type("worse");
    EXPECT_TRUE(query.Delete());
    EXPECT_EQ(field.GetText(), "n2");
}

// A program that refuses changes at times, and stands on a row as long as there is one.
struct RefusingProgramTest : QueryCursorTest {
    RefusingProgramTest() {
        events.On<VValidateDataEventData>(query, ValidateDataEvent, [this](auto& data) {
            data.Cancel = isRefused;
            return true;
        });
        events.On(query, AdjustCursorEvent,
                  [this](auto&) { return query.GetEOF() && query.MoveLast(false, false); });
    }

    Events events;
    bool isRefused = false;
};

// A control looks again whenever it hears of a move.
TEST_F(RefusingProgramTest, ControlsMayLookWhereNobodyCanMove) {
    outsider.Run("delete from t where id > 1");
    Open();
    const ForeignField field(MakeCursor().Get(), 2);
    isRefused = true;
    EXPECT_TRUE(query.Open());
    EXPECT_EQ(field.GetText(), "");
    isRefused = false;
    EXPECT_TRUE(query.MoveFirst());
    EXPECT_EQ(field.GetText(), "n1");
    outsider.Run("delete from t");
    EXPECT_FALSE(query.Refresh());
    EXPECT_EQ(field.GetText(), "");
}

TEST_F(RefusingProgramTest, TypedTextsGoToNoOtherRow) {
    query.SetAutoRefresh(false);
    Open();
    ForeignField field(MakeCursor().Get(), 2);
    const ForeignRows grid = MakeCursor();

    field.Type("first");
    EXPECT_EQ(field.GetRows().Move(kCurrent, 20), DB_S_ENDOFCURSOR);
    EXPECT_EQ(field.GetText(), "n12");

    field.Type("given up");
    EXPECT_TRUE(query["note"].SetValue("given up") && query.CancelUpdate());
    EXPECT_EQ(field.GetText(), "n12");

    // Somebody refuses what is done to another row, and the query is back on its own.
    grid.Move(kBeforeFirst, 5);
    isRefused = true;
    EXPECT_EQ(grid.Delete(), E_FAIL);
    EXPECT_EQ(TextOf(query.GetValue(2)), "n12");
    EXPECT_EQ(grid.Begin(false), S_OK);
    EXPECT_EQ(grid.Set(2, "refused"), S_OK);
    EXPECT_EQ(grid.Update(), DB_E_UPDATEFAILED);
    EXPECT_EQ(TextOf(query.GetValue(2)), "n12");
    isRefused = false;

    // Others delete the row, and a list that is filled finds out.
    field.Type("gone");
    EXPECT_TRUE(VQuery(&transaction).Execute("delete from t where id = 12"));
    query.BeginReading();
    query.MoveFirst();
    query.EndReading();
    EXPECT_TRUE(query.MoveFirst());
    EXPECT_EQ(outsider.Run("select name from t"), "first n2 n3 n4 n5 n6 n7 n8 n9 n10 n11");
}

TEST_F(QueryCursorTest, NoOtherRowIsDeletedForOneThatIsGone) {
    Open();
    ForeignField field(MakeCursor().Get(), 2);
    field.Type("typed");
    outsider.Run("delete from t where id = 1");
    EXPECT_FALSE(query.Delete());
    EXPECT_EQ(outsider.Run("select min(id) from t"), "2");
}

// --- In forms ---

// The form gives controls their cursors, and has what they were editing written.
TEST_F(QueryCursorTest, ControlsInFormsShareTheQuerysRow) {
    VForm form;
    form.Create(nullptr, VRect(20, 20, 420, 260), "Form");
    VOleContainer container(&form);
    ASSERT_TRUE(container.InitializeContainer());
    const HostedClass offered;
    VOleObject first, second;
    EXPECT_TRUE(first.SetBoundProperty(Hosted::kRows, &query));  // before it is there
    ASSERT_TRUE(first.Create(&container, "Test.Hosted"));
    ASSERT_TRUE(second.Create(&container, "Test.Hosted"));
    EXPECT_TRUE(second.SetBoundProperty(Hosted::kRows, &query));
    EXPECT_EQ(second.GetBoundProperty(Hosted::kRows), &query);
    EXPECT_EQ(second.GetBoundProperty(Hosted::kText), nullptr);
    Open();
    const auto site = platform::Held<IBoundObjectSite>::From(Hosted::all[0]->site.Get());
    platform::Held<ICursor> asked;
    EXPECT_EQ(site->GetCursor(Hosted::kText, asked.Receive(), nullptr), S_OK);
    EXPECT_FALSE(asked);
    EXPECT_EQ(site->GetCursor(Hosted::kRows, asked.Receive(), nullptr), S_OK);
    {
        ForeignField name(asked.Get(), 2), amount(Hosted::all[1]->rows.Get(), 3);
        name.Type("N");
        amount.Type("A");
        EXPECT_TRUE(query.MoveNext());
        EXPECT_EQ(outsider.Run("select name, amount from t where id = 1"), "N|A");
        EXPECT_EQ(name.GetText() + amount.GetText(), "n2a2");

        // A search without a match leaves nothing behind.
        Rows found;
        EXPECT_EQ(name.GetRows().Find(2, "none", DBSEEK_EQ, DBFIND_FORWARD, kBeforeFirst, &found),
                  E_FAIL);
        EXPECT_EQ(amount.GetRows().Begin(false), S_OK);
        EXPECT_EQ(amount.GetRows().Cancel(), S_OK);

        // A control may have its rows from another one.
        EXPECT_TRUE(first.GetHasICursor());
        EXPECT_TRUE(second.SetBoundProperty(Hosted::kRows, &first));
        EXPECT_EQ(ForeignRows(Hosted::all[1]->rows.Get()).Read().values.at(1), "n2");

        // Without a source there is nothing to show any more.
        EXPECT_TRUE(second.SetBoundProperty(Hosted::kRows, nullptr));
        EXPECT_FALSE(Hosted::all[1]->rows);
        amount.Type("A");
        first.Destroy();
        EXPECT_TRUE(query.Update());
    }
    EXPECT_EQ(outsider.Run("select amount from t where id = 2"), "A");
}

// --- Ends ---

// Whatever ends first, also while sinks are told. A control in a form stands for the last ones.
TEST_F(QueryCursorTest, EverythingMayEndAtAnyTime) {
    struct World {
        std::unique_ptr<VTransaction> company = std::make_unique<VTransaction>();
        std::unique_ptr<VQuery> orders;
        std::unique_ptr<VForm> form = std::make_unique<VForm>();
        std::unique_ptr<VOleContainer> container = std::make_unique<VOleContainer>(form.get());
        std::unique_ptr<VOleObject> object = std::make_unique<VOleObject>();
        std::unique_ptr<ForeignRows> cursor;
        platform::Held<ForeignSink> sink{new ForeignSink};
    };
    using End = void (*)(World&);
    constexpr End kEnds[]{
        [](World& world) { world.orders.reset(); }, [](World& world) { world.company.reset(); },
        [](World& world) { world.cursor.reset(); }, [](World& world) { world.sink->Disconnect(); },
        [](World& world) { world.object.reset(); }, [](World& world) { world.form.reset(); },
    };
    const HostedClass offered;
    for (const std::string phase : {"", "ok", "sync", "about", "synced", "did", "rollback"})
        for (const End& first : kEnds)
            for (const End& second : kEnds) {
                SCOPED_TRACE(phase + " " + std::to_string(&first - kEnds) + " " +
                             std::to_string(&second - kEnds));
                World world;
                world.company->Create("ODBC");
                world.company->SetConnectParams(("DATABASE=" + file).c_str());
                world.company->Connect();
                world.orders = std::make_unique<VQuery>(world.company.get());
                world.orders->SetSQL("select * from t");
                world.orders->SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
                world.form->Create(nullptr, VRect(20, 20, 420, 260), "Form");
                world.container->InitializeContainer();
                world.object->SetBoundProperty(Hosted::kRows, world.orders.get());
                ASSERT_TRUE(world.object->Create(world.container.get(), "Test.Hosted"));
                ASSERT_TRUE(world.orders->Open());
                world.cursor = std::make_unique<ForeignRows>(Hosted::all.back()->rows.Get());
                world.sink->Connect(world.cursor->Get());
                bool isDone = false;
                auto end = [&] {
                    if (std::exchange(isDone, true))
                        return;
                    first(world);
                    second(world);
                };
                world.sink->whenTold = [&](const std::string& told, DWORD, const DBNOTIFYREASON&) {
                    if (told == phase || phase == "rollback")
                        end();
                    return S_OK;
                };
                phase == "rollback" ? world.company->Rollback() : world.orders->MoveNext();
                end();
                if (world.cursor) {
                    Rows rows;
                    world.cursor->Move(kCurrent, 1, 2, &rows);
                    world.cursor->Begin(false);
                    world.cursor->Set(2, "text");
                    world.cursor->Update();
                    world.cursor->Delete();
                    world.cursor->GetBookmark();
                }
                if (world.orders)
                    world.orders->MoveNext();
                world.sink->whenTold = nullptr;
            }
}

// --- Everything at once ---

// A form with a text box and a list beside a field of others on the same row, and a grid of others
// that reads and changes other rows.
class MixedForm : public QueryCursorTest, public testing::WithParamInterface<unsigned> {
protected:
    struct Row {
        std::string name, amount, note;
        bool operator==(const Row&) const = default;
        friend std::ostream& operator<<(std::ostream& out, const Row& row) {
            return out << row.name << "|" << row.amount << "|" << row.note;
        }
    };
    using Table = std::map<int, Row>;

    MixedForm() {
        table = ReadTable();
        EXPECT_TRUE(form.Create(nullptr, VRect(50, 50, 500, 400), "form"));
        name.Create(&form, VRect(10, 10, 100, 21));
        name.SetDataColumns("name");
        name.SetDataSource(&query);
        list.Create(&form, VRect(10, 40, 400, 300), "", list.GetDefaultStyle() | LVS_REPORT, 0);
        list.SetDataColumns("id name amount note");
        list.SetDataSource(&query);
        query.SetRowsetSize(1 + Pick(5));
        query.SetAutoRefresh(Pick(2));
        if (Pick(2))
            events.On<VValidateDataEventData>(query, ValidateDataEvent, [this](auto& data) {
                const bool isWritten = data.Perform && data.Kind != data.kDelete;
                data.Cancel = isWritten && query[2].GetValue().GetCHAR().Position("bad") == 0;
                return true;
            });
        Open();
        field.emplace(MakeCursor().Get(), 3);
        grid = MakeCursor();
    }

    int Pick(int count) { return static_cast<int>(random() % count); }
    Table::iterator PickRow() { return std::next(table.begin(), Pick(int(table.size()))); }
    int NumberOf(Table::iterator row) { return int(std::distance(table.begin(), row)) + 1; }

    Table ReadTable() {
        Table rows;
        for (const std::string& row : Split(outsider.Run("select * from t"))) {
            std::vector<std::string> values;
            std::istringstream stream(row);
            for (std::string value; std::getline(stream, value, '|');)
                values.push_back(value == "null" ? "" : value);
            values.resize(4);
            rows[std::stoi(values[0])] = {values[1], values[2], values[3]};
        }
        return rows;
    }

    // What becomes of the typed texts when the row is left; false when they have to stay.
    bool Store() {
        if (typedName.starts_with("worse") ||
            (typedName.starts_with("bad") && query.HasEventHandler(ValidateDataEvent)))
            return false;
        if (!typedName.empty())
            table[current].name = typedName;
        if (!typedAmount.empty())
            table[current].amount = typedAmount;
        typedName = typedAmount = "";
        return true;
    }

    // Up to four rows, the first one with this number or the next higher one.
    void CheckPage(const Rows& page, int first) {
        auto expected = table.lower_bound(first);
        ASSERT_EQ(int(page.size()), std::min<int>(4, std::distance(expected, table.end())))
            << Join(page);
        for (const ForeignRows::Row& read : page) {
            const std::vector<std::string>& values = read.values;
            EXPECT_EQ((Row{values[1], values[2], values[3]}), expected->second);
            EXPECT_EQ(values[0], std::to_string(expected->first));
            nextInGrid = expected++->first + 1;
        }
        if (page.size() < 4)
            nextInGrid = INT_MAX;  // behind all rows, also those to come
    }

    std::string Step() {
        const std::string number = std::to_string(++texts);
        const auto row = PickRow();
        switch (Pick(20)) {
        case 0:
        case 1: {
            constexpr const char* kTexts[] = {"bad", "worse", "N", "N", "N", "N", "N"};
            name.SetText((typedName = kTexts[Pick(7)] + number).c_str());
            return "typed into the box";
        }
        case 2:
        case 3: field->Type(typedAmount = "A" + number); return "typed into the field";
        case 4:
        case 5: {
            const bool isLeft = Store();
            EXPECT_EQ(query.Move(NumberOf(row), true, VDSMoveType::Absolute, true), isLeft);
            if (isLeft)
                current = row->first;
            return "moved the query";
        }
        case 6: {
            const bool isLeft = row->first == current || Store();
            EXPECT_EQ(field->GetRows().Move(kBeforeFirst, NumberOf(row)) == S_OK, isLeft);
            if (isLeft)
                current = row->first;
            return "moved the field";
        }
        case 7: {
            Rows page;
            EXPECT_GE(grid.Move(kBeforeFirst, NumberOf(row), 4, &page), S_OK);
            CheckPage(page, row->first);
            return "read a page";
        }
        case 18:
        case 19: {
            Rows page;
            EXPECT_GE(grid.Next(4, &page), S_OK);
            CheckPage(page, nextInGrid);
            return "read on";
        }
        case 8: {
            grid.Move(kBeforeFirst, NumberOf(row));
            nextInGrid = row->first;
            EXPECT_EQ(grid.Begin(false), S_OK);
            EXPECT_EQ(grid.Set(4, "O" + number), S_OK);
            const bool isLeft = Store();
            EXPECT_EQ(grid.Update() == S_OK, isLeft);
            if (isLeft)
                row->second.note = "O" + number;
            else
                EXPECT_EQ(grid.Cancel(), S_OK);
            return "changed a row in the grid";
        }
        case 9: {
            EXPECT_EQ(grid.Begin(true), S_OK);
            EXPECT_EQ(grid.Set(2, "I" + number), S_OK);
            const bool isLeft = Store();
            std::string bookmark;
            EXPECT_EQ(grid.Update(&bookmark) == S_OK, isLeft);
            if (!isLeft) {
                EXPECT_EQ(grid.Cancel(), S_OK);
                return "added a row in vain";
            }
            const int id = ++lastId;
            table[id] = {"I" + number, "", ""};
            EXPECT_EQ(grid.Move(bookmark, 0), S_OK);
            EXPECT_EQ(grid.Read().values[0], std::to_string(id));
            nextInGrid = id + 1;
            return "added a row in the grid";
        }
        case 10: {
            if (table.size() < 6)
                return "";
            grid.Move(kBeforeFirst, NumberOf(row));
            nextInGrid = row->first;
            const std::string bookmark = grid.GetBookmark();
            const bool isLeft = Store();
            EXPECT_EQ(grid.Delete() == S_OK, isLeft);
            if (!isLeft)
                return "deleted a row in vain";
            const auto next = table.erase(row);
            if (!table.contains(current))
                current = (next == table.end() ? std::prev(next) : next)->first;
            EXPECT_EQ(grid.Move(bookmark, 0), DB_E_BADBOOKMARK);
            return "deleted a row in the grid";
        }
        case 11: {
            const bool isTyped = !typedName.empty() || !typedAmount.empty();
            const bool isLeft = Store();
            EXPECT_EQ(query.Update(), isTyped && isLeft);
            return "saved";
        }
        case 12: {
            const bool isLeft = Store();
            EXPECT_EQ(query.Refresh(), isLeft);
            return "refreshed";
        }
        case 13: {
            const bool isLeft = Store();
            EXPECT_EQ(query.Update() || query.GetEditMode() == VDSEditMode::None, isLeft);
            if (!isLeft)
                return "added a row by hand in vain";
            EXPECT_TRUE(query.Add());
            EXPECT_EQ(field->GetText(), "");
            name.SetText(("N" + number).c_str());
            field->Type("A" + number);
            EXPECT_TRUE((Pick(2) || query.Refresh()) && query.Update());
            table[++lastId] = {"N" + number, "A" + number, ""};
            return "added a row by hand";
        }
        case 14: {
            if (table.size() < 6 || !typedName.empty() || !typedAmount.empty())
                return "";
            EXPECT_TRUE(Pick(2) ? query.Delete() : field->GetRows().Delete() == S_OK);
            const auto next = table.erase(table.find(current));
            current = (next == table.end() ? std::prev(next) : next)->first;
            return "deleted the row";
        }
        case 15: {
            const ForeignRows& rows = field->GetRows();
            if (!typedAmount.empty())
                return "";
            EXPECT_EQ(rows.Begin(false), S_OK);
            EXPECT_EQ(rows.Set(4, "F" + number), S_OK);
            EXPECT_EQ(rows.GetValue(4), "F" + number);
            if (Pick(2)) {
                EXPECT_EQ(rows.Cancel(), S_OK);
                return "cancelled an edit of the field's row";
            }
            const int edited = current;
            const bool isLeft = Store();
            EXPECT_EQ(rows.Update() == S_OK, isLeft);
            if (isLeft)
                table[edited].note = "F" + number;
            else
                EXPECT_EQ(rows.Cancel(), S_OK);
            return "edited the field's row";
        }
        default: {
            Rows found;
            EXPECT_EQ(grid.Find(1, std::to_string(row->first), DBSEEK_EQ, DBFIND_FORWARD,
                                kBeforeFirst, &found),
                      S_OK);
            EXPECT_EQ(found.size() ? found[0].values[1] : "none", row->second.name);
            nextInGrid = row->first + 1;
            return "found a row";
        }
        }
    }

    // Everybody shows the query's row, with what was typed.
    void Check() {
        EXPECT_EQ(ReadTable(), table);
        const Row& row = table[current];
        EXPECT_EQ(name.GetText().GetAnsiText(), typedName.empty() ? row.name : typedName);
        EXPECT_EQ(field->GetText(), typedAmount.empty() ? row.amount : typedAmount);
        std::vector<std::string> names, shown;
        for (const auto& [id, row] : table)
            names.push_back(row.name + row.note);
        for (int i = 0; i < list.GetCount(); ++i)
            shown.push_back(std::string(list.GetText(i, 1).GetAnsiText()) +
                            list.GetText(i, 3).GetAnsiText());
        EXPECT_EQ(shown, names);
    }

    std::mt19937 random{GetParam()};
    Table table;
    int current = 1;
    int lastId = 12;
    std::string typedName, typedAmount;  // but not stored yet
    int texts = 0;
    int nextInGrid = 1;  // the first row that the grid has yet to read

    Events events;
    VForm form;
    VTextBox name;
    VListView list;
    std::optional<ForeignField> field;
    ForeignRows grid;
};

TEST_P(MixedForm, LosesNothingThatWasTyped) {
    std::string steps;
    for (int i = 0; i < 80 && !HasFailure(); ++i) {
        steps += Step() + ", ";
        Check();
    }
    if (HasFailure())
        std::cerr << steps << "\n" << TellErrors(query);
}

INSTANTIATE_TEST_SUITE_P(Seeds, MixedForm, testing::Range(1u, 21u));

}  // namespace
