/*
 * Checks the kinds of targets against a MemorySource: how they find their columns, which rows or
 * items they take, and what they do when they or their source end in the middle of an event. List
 * stands for the control that owns a target; its handlers write the rows and items they receive
 * into one string, which the tests compare and clear with Taken. Most of the table tests set a
 * window of rows first, then move the source or fetch directly, and look at the rows that were
 * asked for.
 */
#include "vdatatarget.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>

#include "memorysource.h"

namespace {

TEST(VDataTarget, ReadsListsOfColumns) {
    MemorySource source{{"Name"}, {"City, Street"}, {"O'Hara"}};
    // Blanks, tabs, commas and semicolons separate the columns. Either kind of quotes keeps
    // separators inside a name, and a backslash keeps a quote: 'O\'Hara' is one name. A bare 3
    // matches no name and is the third column. Places that get no column are filled with -1.
    struct {
        const char* columns;
        short first, second;
    } cases[] = {
        {"name", 1, -1},           {"'city, street'; 3", 2, 3}, {"\"O'Hara\",Name\t1", 3, 1},
        {"'O\\'Hara' Name", 3, 1}, {"Nobody Name", -1, 1},      {"", -1, -1},
    };
    for (auto& c : cases) {
        short indexes[2];
        // The result tells whether the first column was found: "Nobody Name" gives false, although
        // the second index is 1.
        EXPECT_EQ(VDataTarget::ColumnsToIndexes(&source, c.columns, indexes, 2), c.first >= 0);
        EXPECT_EQ(indexes[0], c.first) << c.columns;
        EXPECT_EQ(indexes[1], c.second) << c.columns;
    }
    VArray<short> all;
    // This variant keeps an entry for each part of the list, so the unknown name takes the fourth
    // place as -1 and the call still succeeds.
    EXPECT_TRUE(VDataTarget::ColumnsToIndexesEx(&source, "1 0 2 Nobody", all));
    EXPECT_EQ(all.GetCount(), 4);
    EXPECT_EQ(std::as_const(all)[3], -1);
    EXPECT_FALSE(VDataTarget::ColumnsToIndexesEx(&source, "", all));
}

TEST(VDataTargetCell, FollowsItsColumnToAnotherSource) {
    // Name is the second column here and read-only, but the first and writable one in the other
    // source. The cell must look the name up again when its source changes.
    MemorySource first{{"Id"}, {"Name", SQL_VARCHAR, true}}, second{{"Name"}};
    first.AppendRow({"1", "Ann"});
    second.AppendRow({"Bob"});
    VDataTargetCell cell(nullptr);
    cell.SetDataColumns("Name");
    EXPECT_TRUE(cell.GetSourceValue() == VDataValue());
    EXPECT_FALSE(cell.GetReadOnly());

    cell.SetDataSource(&first);
    first.Open();
    first.MoveFirst();
    EXPECT_EQ(cell.GetSourceValue().GetCHAR(), "Ann");
    EXPECT_TRUE(cell.GetReadOnly());
    EXPECT_FALSE(cell.SetSourceValue("Eve"));

    cell.SetDataSource(&second);
    second.Open();
    second.MoveFirst();
    EXPECT_EQ(cell.GetSourceValue().GetCHAR(), "Bob");
    cell.SetDataColumns("Street");
    EXPECT_EQ(cell.GetIndex(), -1);
    EXPECT_FALSE(cell.SetSourceValue("Eve"));
}

TEST(VDataTargetBoolCell, KnowsTwoTexts) {
    MemorySource source{{"Paid"}};
    source.AppendRow({"yes"});
    source.Open();
    source.MoveFirst();
    VDataTargetBoolCell cell(nullptr);
    cell.SetDataColumns("Paid");
    cell.SetDataSource(&source);
    // No texts are set yet, so "yes" is neither checked nor unchecked, which counts as
    // indeterminate.
    EXPECT_FALSE(cell.GetDataChecked());
    EXPECT_TRUE(cell.GetDataIndeterminate());

    cell.SetDataValueChecked("yes");
    cell.SetDataValueUnchecked("no");
    EXPECT_TRUE(cell.GetDataChecked());
    EXPECT_TRUE(cell.SetDataChecked(false));
    EXPECT_EQ(source.GetValue(1).GetCHAR(), "no");
    EXPECT_FALSE(cell.GetDataChecked() || cell.GetDataIndeterminate());
}

// A list or a table, as a control would fill it.
template <class Target>
struct List : VEventGenerator {
    List() {
        SetEventHandler(DataOpenEvent, this, &List::Bind);
        SetEventHandler(DataAvailableEvent, this, &List::Load);
        SetEventHandler(DataGuardRowEvent, this, &List::TakeGuardRow);
        SetEventHandler(DataLookupItemEvent, this, &List::TakeItem);
    }
    bool Bind(VObject*, VEventData*) {
        // Only targets that have BindToSource are bound on opening; for the others there is
        // nothing to do, and the event succeeds.
        if constexpr (requires { target->BindToSource(); })
            return target->BindToSource();
        return true;
    }
    bool Load(VObject*, VDataAvailableEventData* data) {
        // Just the rows of a load are recorded; a plain move to a row also sends RowAvailable but
        // with another action.
        if (data->Action == VDataAction::Loaded && data->Reason == VDataReason::RowAvailable)
            taken += std::to_string(data->Row) + ' ';
        return true;
    }
    bool TakeGuardRow(VObject*, VDataGuardRowEventData* data) {
        if (data->Kind == VDataSeries::Item)
            taken += std::to_string(data->Row) + ' ';
        else if (data->Kind == VDataSeries::Begin)
            taken += data->Backward ? "< " : "> ";
        // An endsAt of 0 keeps the target alive. Otherwise End destroys it at that row, inside its
        // own event, while the fetch that sent the event is still running.
        return !endsAt || data->Row != endsAt || End();
    }
    bool TakeItem(VObject*, VDataLookupItemEventData* data) {
        if (data->Kind != VDataSeries::Item)
            taken += data->Kind == VDataSeries::Begin ? "( " : ") ";
        else
            taken += std::string(data->Value->GetCHAR().GetAnsiText()) + '=' +
                     (data->DisplayValue ? data->DisplayValue->GetCHAR().GetAnsiText() : "") + ' ';
        return !endsAt || data->Kind != VDataSeries::Item || End();
    }
    bool End() {
        target.reset();
        return true;
    }
    // Returns the record and empties it, so the next expectation sees just what came after this
    // call.
    std::string Taken() { return std::exchange(taken, ""); }

    std::string taken;
    int endsAt = 0;  // the row or item at which the target goes
    // Declared last, so the target is destroyed while the record that its handlers write to still
    // exists.
    std::unique_ptr<Target> target = std::make_unique<Target>(this);
};

TEST(VDataTargetColumn, GetsAllRows) {
    MemorySource source{{"Id"}, {"Name"}};
    for (int i = 1; i < 5; ++i)
        source.AppendRow({i, "x"});
    List<VDataTargetColumn> list;
    list.target->SetDataColumns("Name Id");
    list.target->SetDataSource(&source);
    source.Open();
    EXPECT_EQ(list.Taken(), "1 2 3 4 ");
    source.Move(2, false, VDSMoveType::Absolute, false);
    // The move above was silent, so this call tells the target about row 2 before its values are
    // read. They come in the order of "Name Id", not in that of the source.
    source.DataAvailable(2, VDataAction::Enabling, VDataReason::TargetsEnabled, false);
    VDataValue name, id;
    EXPECT_TRUE(list.target->GetSourceValues(&name, &id));
    EXPECT_EQ(name.GetCHAR(), "x");
    EXPECT_EQ(id.GetSLONG(), 2);
}

struct VDataTargetTableTest : testing::Test {
    VDataTargetTableTest() {
        for (int i = 1; i <= 50; ++i)
            source.AppendRow({i, "x"});
        table.target->SetDataKeptRows(10);
        table.target->SetDataGuardRows(3);
        table.target->SetDataTrackRow(true);
        table.target->SetDataColumns("Name Id");
        table.target->SetDataSource(&source);
        source.Open();
        // Drops what came in while the source was opened.
        table.Taken();
    }
    void SetWindow(int top, int bottom) {
        table.target->SetTopRow(top);
        table.target->SetBottomRow(bottom);
    }

    MemorySource source{{"Id", SQL_INTEGER}, {"Name"}};
    List<VDataTargetTable> table;
};

TEST_F(VDataTargetTableTest, FetchesRowsBeyondTheWindow) {
    // The window has ten rows and wants three more beyond the current one. From 11 to 20, row 19
    // is too near the end, so 21 to 23 are fetched; row 25 extends this to 28. Row 40 is too far
    // to join on: its ten rows from 31 and three more come anew. Backwards, row 20 brings 17 to 26
    // to a window at 31, still in ascending order. The ends of the source cut this short: row 47
    // gets just 49 and 50.
    struct {
        int top, row;
        const char* fetched;
    } cases[] = {
        {11, 15, ""},
        {11, 19, "> 21 22 23 "},
        {11, 12, "< 8 9 10 "},
        {3, 4, "< 1 2 "},
        {11, 25, "> 21 22 23 24 25 26 27 28 "},
        {11, 40, "> 31 32 33 34 35 36 37 38 39 40 41 42 43 "},
        {31, 20, "< 17 18 19 20 21 22 23 24 25 26 "},
        {11, 5, "< 2 3 4 5 6 7 8 9 10 "},
        {1, 2, ""},
        {41, 50, ""},
        {39, 47, "> 49 50 "},
    };
    for (auto& c : cases) {
        SetWindow(c.top, c.top + 9);
        source.Move(c.row, true, VDSMoveType::Absolute, true);
        EXPECT_EQ(table.Taken(), c.fetched) << c.top << ", " << c.row;
        EXPECT_EQ(source.GetCurrentRow(), c.row);
    }
    // This window has five rows, fewer than the ten that are kept, and then no guard rows are
    // fetched, even for a row below it.
    SetWindow(11, 15);
    source.Move(16, true, VDSMoveType::Absolute, true);
    EXPECT_EQ(table.Taken(), "");
}

TEST_F(VDataTargetTableTest, FetchesAroundAnyRowAndGoesBack) {
    source.Move(13, false, VDSMoveType::Absolute, false);
    SetWindow(11, 20);
    EXPECT_EQ(table.target->FetchGuardRows(19, true), 3);
    EXPECT_EQ(table.Taken(), "> 21 22 23 ");
    // Fetching moves the source, which has to return to the row where it was, 13, and not to the
    // row it was asked about.
    EXPECT_EQ(source.GetCurrentRow(), 13);

    // The target goes at the second of the three rows. The call must still return 2, the rows sent
    // so far, and take the source back to 13.
    table.endsAt = 22;
    SetWindow(11, 20);
    EXPECT_EQ(table.target->FetchGuardRows(19, true), 2);
    EXPECT_EQ(table.target, nullptr);
    EXPECT_EQ(source.GetCurrentRow(), 13);
}

TEST(VDataTargetTable, MayLoseItsSourceBetweenTwoRows) {
    struct Passing : MemorySource {
        using MemorySource::MemorySource;
        bool Move(int32_t offset, bool notify, VDSMoveType type, bool events) override {
            const bool isRow = MemorySource::Move(offset, notify, type, events);
            // The counter starts at 0 and turns negative while the source opens, so nothing is
            // deleted until the test sets it. The result of the move was saved before, as no
            // member may be used after the delete.
            if (--moves == 0)
                delete this;
            return isRow;
        }
        int moves = 0;
    };
    for (const int moves : {1, 2, 3}) {
        auto* source = new Passing{{"Id", SQL_INTEGER}};
        for (int i = 1; i <= 50; ++i)
            source->AppendRow({i});
        VEventGenerator owner;
        VDataTargetTable target(&owner);
        target.SetDataKeptRows(10);
        target.SetDataGuardRows(3);
        target.SetDataColumns("Id");
        target.SetDataSource(source);
        source->Open();
        // The owner has no handler that could bind the table on opening, so this is done by hand.
        target.BindToSource();
        source->moves = moves;
        // The row of the move that deletes the source is not sent any more: with 1 move none is
        // counted, with 3 moves two are.
        EXPECT_EQ(target.FetchGuardRows(10, true), moves - 1);
        EXPECT_FALSE(target.GetDataSource());
    }
}

TEST_F(VDataTargetTableTest, TakesOnlyTheRowsOfItsWindowFromALoad) {
    SetWindow(21, 30);
    source.Move(2, false, VDSMoveType::Absolute, false);
    // Both deleted rows lie above the window, which slides from 21 to 30 up to 19 to 28. The load
    // below has to be accepted for exactly those rows.
    source.Delete();
    source.Delete();
    table.Taken();
    EXPECT_EQ(table.target->FetchGuardRows(29, false), 0);  // the window waits for the next load

    source.DataAvailable(0, VDataAction::Loaded, VDataReason::LoadBegins, true);
    for (int row = 1; row <= 40; ++row)
        EXPECT_EQ(source.DataAvailable(row, VDataAction::Loaded, VDataReason::RowAvailable, true),
                  row >= 19 && row <= 28);
    EXPECT_EQ(table.Taken(), "19 20 21 22 23 24 25 26 27 28 ");
}

TEST_F(VDataTargetTableTest, KeepsGuardRowsAtMostAThird) {
    VDataTargetTable target(nullptr);
    EXPECT_FALSE(target.SetDataGuardRows(5));
    EXPECT_TRUE(target.SetDataKeptRows(15));
    EXPECT_TRUE(target.SetDataGuardRows(5));
    EXPECT_FALSE(target.SetDataGuardRows(-1));
    // The call succeeds, but the number stays at 15, since five guard rows need three times as
    // many kept ones.
    EXPECT_TRUE(target.SetDataKeptRows(14));
    EXPECT_EQ(target.GetDataKeptRows(), 15);
}

TEST_F(VDataTargetTableTest, ForgetsAChangeOnlyOnceItIsWritten) {
    VDataTargetTable& target = *table.target;
    source.MoveFirst();
    EXPECT_EQ(target.GetColumnCount(), 2);
    EXPECT_EQ(target.GetColumnName(1), "Id");
    EXPECT_EQ(target.GetColumnName(-1), "");
    EXPECT_FALSE(target.SetColumnChanged(2, true));

    EXPECT_TRUE(target.SetColumnChanged(1, true));
    // The refused text leaves the mark in place, so the edit is not lost; the successful write
    // below removes it.
    EXPECT_FALSE(target.SetSourceValue(1, "many"));
    EXPECT_TRUE(target.GetColumnChanged(1));
    EXPECT_TRUE(target.SetSourceValue(1, "77"));
    EXPECT_FALSE(target.GetColumnChanged(1));
    EXPECT_EQ(target.GetSourceValue(1).GetSLONG(), 77);
}

struct VDataLookupTest : testing::Test {
    VDataLookupTest() {
        source.AppendRow({1, "one"});
        source.AppendRow({2, "two"});
        list.target->SetDataColumns("Id Name");
        list.target->SetDataSource(&source);
    }
    MemorySource source{{"Id", SQL_INTEGER}, {"Name"}};
    List<VDataLookup> list;
};

TEST_F(VDataLookupTest, GetsItsItemsWheneverTheSourceOpens) {
    source.Open();
    EXPECT_EQ(list.Taken(), "( 1=one 2=two ) ");
    EXPECT_TRUE(source.GetBOF());
    source.MoveNext();
    source.Update();
    source.Close();
    EXPECT_EQ(list.Taken(), "");

    // The source is closed here, so the fetch opens it for the time it needs and closes it again.
    // With one column there is no text to display.
    list.target->SetDataColumns("Id");
    EXPECT_TRUE(list.target->FetchLookupItems());
    EXPECT_EQ(list.Taken(), "( 1= 2= ) ");
    EXPECT_FALSE(source.GetOpened());
    list.target->SetDataColumns("Nothing");
    EXPECT_FALSE(list.target->FetchLookupItems());
    EXPECT_EQ(list.Taken(), "");
}

TEST_F(VDataLookupTest, ReturnsTheSourceToItsRow) {
    source.Open();
    for (bool hasBookmarks : {true, false}) {
        source.hasBookmarks = hasBookmarks;
        // Of two rows, these are the place before the first, the last row and the place behind it.
        // The fetch must return to them with and without bookmarks.
        for (int row : {0, 2, 3}) {
            source.Move(row, false, VDSMoveType::Absolute, false);
            EXPECT_TRUE(list.target->FetchLookupItems());
            EXPECT_EQ(source.GetCurrentRow(), row);
        }
    }
}

TEST_F(VDataLookupTest, MayEndWhileItSendsItems) {
    list.endsAt = 1;
    EXPECT_TRUE(list.target->FetchLookupItems());
    // The closing mark is missing as the target went at the first item, yet the fetch succeeds and
    // closes the source it had opened.
    EXPECT_EQ(list.Taken(), "( 1=one ");
    EXPECT_FALSE(source.GetOpened());
}

}  // namespace
