#include "vgrid.h"

#include <gtest/gtest.h>
#include <map>
#include <random>

#include "events.h"
#include "on-system.h"
#include "pictures.h"
#include "shown.h"
#include "testing.h"
#include "vdatatarget.h"
#include "vdialog.h"
#include "vmenu.h"
#include "vodbc.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

// --- The store of its cells ---

std::string TellRows(const VGridData& data) {
    std::string rows;
    for (const VGridDataRow* row = data.GetRow(data.GetMinimumRowNumber()); row;
         row = row->GetNextRow())
        rows += std::to_string(row->GetRowNumber()) + row->GetValue(0).GetText().GetAnsiText();
    return rows;
}

TEST(VGridDataTest, RowsKeepTheirCellsWhenOthersComeAndGo) {
    VGridData data;
    EXPECT_EQ(data.GetMaximumRowNumber(), -1);
    for (const uint32_t row : {5, 0, 2})
        data.SetText(row, 0, VString(std::string(1, static_cast<char>('a' + row)).c_str()));
    EXPECT_EQ(TellRows(data), "0a2c5f");
    data.AddRow(2);
    EXPECT_EQ(TellRows(data), "0a23c6f");
    EXPECT_FALSE(data.DeleteRow(1));
    EXPECT_EQ(TellRows(data), "0a12c5f");
    EXPECT_TRUE(data.DeleteRow(0));
    EXPECT_EQ(TellRows(data), "01c4f");
    EXPECT_EQ(data.GetMaximumRowNumber(), 4);
    EXPECT_EQ(data.GetText(4, 0), "f");
    EXPECT_EQ(data.GetText(7, 3), "");
}

TEST(VGridDataTest, CellsKeepWhatElseTheyHaveWhenTheyGetATextOrLoseIt) {
    VGridData data;
    data.SetUserData(3, 7, &data);
    data.SetReadOnly(3, 7, true);
    EXPECT_TRUE(data.GetValue(3, 7).GetEmpty());
    data.SetText(3, 7, "x");
    data.SetText(3, 7, "");
    EXPECT_FALSE(data.GetValue(3, 7).GetEmpty());
    EXPECT_TRUE(data.GetReadOnly(3, 7));
    EXPECT_EQ(data.GetUserData(3, 7), &data);
    EXPECT_EQ(data.GetMinimumColumnNumber(), 7);

    VGridDataValue first, second("x");
    first.SetUserData(&data);
    EXPECT_EQ(first, VGridDataValue());
    EXPECT_NE(first, second);
}

TEST(VGridDataTest, AFullTableHasACellForEachRowAndColumn) {
    VGridData data;
    data.SetText(0, 0, "lost");
    data.SetUseArray(true);
    EXPECT_EQ(data.GetText(0, 0), "");
    data.SetMaximumColumnNumber(2);
    data.SetMaximumRowNumber(3);
    EXPECT_FALSE(data.SetText(0, 3, "beyond"));
    EXPECT_TRUE(data.SetText(VGridLines::kNone, 1, "next"));
    EXPECT_EQ(data.GetMaximumRowNumber(), 4);
    data.SetText(2, 0, "kept");
    data.AddRow(1);
    data.DeleteRow(0);
    data.SetMaximumColumnNumber(0);
    data.SetMaximumColumnNumber(2);
    EXPECT_EQ(data.GetText(2, 0), "kept");
    EXPECT_EQ(data.GetText(4, 1), "");
    EXPECT_EQ(data.GetValue(4, 1).GetColumnNumber(), 1);
}

// There may be billions of them.
TEST(VGridDataTest, FindsWhatCanBeSeenWithoutLookingAtEach) {
    VGridLines lines(0);
    EXPECT_EQ(lines.FindNext(0), VGridLines::kNone);
    lines.SetSize(3'000'000'000, 20);
    EXPECT_EQ(lines.FindNext(0), 3'000'000'000);
    EXPECT_EQ(lines.FindPrevious(VGridLines::kNone - 1), 3'000'000'000);
    EXPECT_EQ(lines.GetExtent(0, VGridLines::kNone), 20);
    lines.SetDefaultSize(10);
    lines.SetSize(0, 0);
    lines.SetSize(1, 0);
    EXPECT_EQ(lines.FindNext(0), 2);
    EXPECT_EQ(lines.FindPrevious(1), VGridLines::kNone);
    EXPECT_EQ(lines.GetExtent(0, 5), 30);
    EXPECT_EQ(lines.GetTitle(5), "5");
}

// --- The grid ---

std::vector<uint32_t> ReadPixels(const VWindow& window) {
    const VRect area = window.GetClientRectangle();
    const Drawing drawing(area.width, area.height);
    const HDC dc = ::GetDC(window.GetHandle());
    ::BitBlt(drawing, 0, 0, area.width, area.height, dc, 0, 0, SRCCOPY);
    ::ReleaseDC(window.GetHandle(), dc);
    return drawing.GetPixels();
}

// A grid in a form, and what people do with it.
struct Sheet {
    Sheet() {
        EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 700, 500), "form"));
        // So much that the client area has 500 by 266 pixels.
        EXPECT_TRUE(grid.Create(&form, VRect(10, 10, 520, 286)));
        HandleMessages();
        client = grid.GetClientRectangle();
    }
    void Fill(uint32_t rows, uint32_t columns) {
        grid.SetColumnCount(columns);
        grid.SetRowCount(rows);
        for (uint32_t row = 0; row < rows; ++row)
            for (uint32_t column = 0; column < columns; ++column)
                grid.SetText(row, column, TextFor(row, column).c_str());
        HandleMessages();
    }
    static std::string TextFor(uint32_t row, uint32_t column) {
        return std::string(1, static_cast<char>('a' + column)) + std::to_string(row);
    }
    std::string TextAt(uint32_t row, uint32_t column) const {
        return grid.GetText(row, column).GetAnsiText();
    }
    // The current cell, and the other end of the selection unless that is the same.
    std::string TellSelected() const {
        const auto tell = [](uint32_t row, uint32_t column) {
            return std::to_string(static_cast<int>(row)) + "," +
                   std::to_string(static_cast<int>(column));
        };
        const std::string first = tell(grid.GetSelectedRowNumber(), grid.GetSelectedColumnNumber());
        const std::string last =
            tell(grid.GetSelectedEndRowNumber(), grid.GetSelectedEndColumnNumber());
        return first == last ? first : first + "-" + last;
    }
    POINT ToScreen(VPoint point) const {
        VWindow::MapWindowPoint(&grid, nullptr, point);
        return point.GetPOINT();
    }
    POINT PlaceOf(uint32_t row, uint32_t column) const {
        const VRect cell = grid.GetRectangle(row, column);
        return ToScreen({cell.x + cell.width / 2, cell.y + cell.height / 2});
    }
    // Never a double click.
    void Click(uint32_t row, uint32_t column) {
        testing_platform::Click(PlaceOf(row, column), VK_MBUTTON);
        testing_platform::Click(PlaceOf(row, column));
        HandleMessages();
    }
    static void Press(std::initializer_list<int> keys) {
        for (const int key : keys)
            testing_platform::PressKeys({key});
        HandleMessages();
    }
    static void PressTogether(const std::vector<int>& keys) {
        testing_platform::PressKeys(keys);
        HandleMessages();
    }
    static void Type(const std::string& text) {
        testing_platform::Type(text);
        HandleMessages();
    }
    void Scroll(int code, int direction = WM_VSCROLL) {
        ::SendMessage(grid.GetHandle(), direction, code, 0);
        HandleMessages();
    }
    // Whether the person sees what a full repaint shows.
    void ExpectPainted() {
        HandleMessages();
        const std::vector<uint32_t> seen = ReadPixels(grid);
        ::RedrawWindow(grid.GetHandle(), nullptr, nullptr,
                       RDW_INVALIDATE | RDW_ERASE | RDW_ALLCHILDREN);
        HandleMessages();
        const std::vector<uint32_t> whole = ReadPixels(grid);
        const auto differing = std::ranges::mismatch(seen, whole).in1 - seen.begin();
        EXPECT_TRUE(seen == whole)
            << "at " << differing % client.width << ", " << differing / client.width;
    }

    VForm form;
    VGrid grid;
    VRect client;
};

struct VGridTest : testing::Test, Sheet {};

TEST_F(VGridTest, KnowsWhereItsCellsLie) {
    grid.SetColumnCount(10);
    EXPECT_EQ(grid.GetRectangle(0, 0), VRect(0, 26, 85, 24));
    grid.SetLeftColumnNumber(2);
    EXPECT_EQ(grid.GetRectangle(1, 0), VRect(-170, 50, 85, 24));
    grid.SetLeftColumnNumber(0);
    grid.SetShowVerticalHeader(true);
    const auto find = [&](int x, int y) {
        uint32_t row, column;
        const bool isFound = grid.Retrieve({x, y}, row, column);
        return std::to_string(static_cast<int>(row)) + "," +
               std::to_string(static_cast<int>(column)) + (isFound ? "" : " none");
    };
    EXPECT_EQ(find(10, 10), "-1,-1");
    EXPECT_EQ(find(75, 40), "0,-1");  // an edge belongs to what ends there
    EXPECT_EQ(find(76, 27), "0,0");
    EXPECT_EQ(find(100, -5), "-16,0 none");
    grid.SetColumnWidth(0, -10);
    EXPECT_EQ(grid.GetColumnWidth(0), 0);
    EXPECT_EQ(find(76, 27), "0,1");
    // No size at all, and no end.
    grid.SetDefaultRowHeight(0);
    EXPECT_EQ(grid.GetVisibleRowCount(), 0u);
    grid.SetRowHeight(2'000'000'000, 20);
    EXPECT_EQ(find(76, 27), "2000000000,1");
}

TEST_F(VGridTest, ScrollsToItsEndAndNoFurther) {
    Fill(100, 3);
    const uint32_t whole = (client.height - 26) / 24;
    EXPECT_EQ(grid.GetScrollRange(VScrollDir::Vertical).max, static_cast<int>(100 - whole));
    Scroll(SB_PAGEDOWN);
    EXPECT_EQ(grid.GetTopRowNumber(), grid.GetVisibleRowCount() - 1);
    Scroll(SB_LINEUP);
    EXPECT_EQ(grid.GetTopRowNumber(), grid.GetVisibleRowCount() - 2);
    Scroll(MAKELONG(SB_THUMBTRACK, 50));
    EXPECT_NE(grid.GetTopRowNumber(), 50u);
    Scroll(MAKELONG(SB_THUMBPOSITION, 50));
    EXPECT_EQ(grid.GetTopRowNumber(), 50u);
    Scroll(SB_BOTTOM);
    EXPECT_EQ(grid.GetTopRowNumber(), 100 - whole);
    grid.EnsureRowIsVisible(5);
    EXPECT_EQ(grid.GetTopRowNumber(), 5u);
    for (uint32_t row = 6; row < 20; ++row)
        grid.SetRowHeight(row, 0);
    Scroll(SB_LINEDOWN);
    EXPECT_EQ(grid.GetTopRowNumber(), 20u);
    Scroll(SB_LINEUP);
    EXPECT_EQ(grid.GetTopRowNumber(), 5u);
    grid.SetRowCount(5);
    EXPECT_EQ(grid.GetTopRowNumber(), 0u);

    grid.SetRowCount(VGrid::kNone);
    Scroll(SB_LINEDOWN);
    Scroll(MAKELONG(SB_THUMBPOSITION, 2));
    EXPECT_EQ(grid.GetTopRowNumber(), 1u);
    EXPECT_EQ(grid.GetScrollPosition(VScrollDir::Vertical), 1);
    EXPECT_EQ(grid.GetScrollRange(VScrollDir::Vertical).max, 2);
}

TEST_F(VGridTest, KeysMoveTheCurrentCellAndExtendTheSelection) {
    Fill(40, 4);
    grid.SetColumnWidth(1, 0);
    grid.SetFocus();
    const struct {
        std::vector<int> keys;
        const char* selected;
    } cases[] = {
        {{VK_DOWN}, "1,0"},
        {{VK_RIGHT}, "1,2"},  // passes over the one that can't be seen
        {{VK_LEFT}, "1,0"},
        {{VK_TAB}, "1,2"},
        {{VK_END}, "1,3"},
        {{VK_TAB}, "1,3"},
        {{VK_SHIFT, VK_TAB}, "1,2"},
        {{VK_SHIFT, VK_DOWN}, "1,2-2,2"},
        {{VK_SHIFT, VK_RIGHT}, "1,2-2,3"},
        {{VK_SHIFT, VK_PRIOR}, "1,2-0,3"},
        {{VK_NEXT}, "11,2"},
        {{VK_HOME}, "11,0"},
        {{VK_PRIOR}, "1,0"},
        {{VK_UP}, "0,0"},
        {{VK_UP}, "0,0"},
    };
    for (const auto& [keys, selected] : cases) {
        PressTogether(keys);
        EXPECT_EQ(TellSelected(), selected) << keys.back();
        ExpectPainted();
    }
    grid.SetSelected(90, 90);
    EXPECT_EQ(TellSelected(), "39,3");
}

TEST_F(VGridTest, TabLeavesAGridThatDoesNotUseIt) {
    VModelessDialog dialog, page;
    dialog.Create(nullptr, VRect(100, 80, 400, 300), "dialog");
    VGrid table;
    VTextBox before, behind;
    before.Create(&dialog, VRect(0, 0, 50, 20), "", before.GetDefaultStyle() | WS_TABSTOP, 0);
    page.Create(&dialog, VRect(0, 20, 200, 100), "", WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT);
    table.Create(&page, VRect(0, 0, 200, 100));
    behind.Create(&dialog, VRect(0, 200, 50, 20), "", behind.GetDefaultStyle() | WS_TABSTOP, 0);
    table.SetColumnCount(3);
    table.SetUseTabs(false);
    for (const bool isEditing : {false, true}) {
        table.SetLiveEditMode(isEditing);
        table.SetFocus();
        Press({VK_TAB});
        EXPECT_TRUE(behind.GetFocus());
        table.SetFocus();
        PressTogether({VK_SHIFT, VK_TAB});
        EXPECT_TRUE(before.GetFocus());
    }
    EXPECT_EQ(table.GetSelectedColumnNumber(), 0u);
    table.SetUseTabs(true);
    table.SetFocus();
    Press({VK_TAB, VK_TAB});
    EXPECT_EQ(table.GetSelectedColumnNumber(), 2u);
    EXPECT_FALSE(behind.GetFocus());
    Press({VK_TAB});
    EXPECT_TRUE(behind.GetFocus());
}

// What is typed next would go into the cell that was chosen.
TEST_F(VGridTest, LeavesTheFocusToOthersWhenAHandlerHidesIt) {
    Fill(3, 2);
    VControl field;
    field.Create(&form, VRect(10, 400, 50, 20), "", WS_CHILD | WS_VISIBLE, 0);
    VEventID chosenBy = NullEvent;
    Events events;
    for (const VEventID id : {SelectEvent, ClickEvent, ::DoubleClickEvent})
        events.On(grid, id, [&, id](auto&) {
            if (id == chosenBy) {
                grid.SetVisible(false);
                field.SetFocus();
            }
            return false;
        });
    for (const VEventID id : {SelectEvent, ClickEvent, ::DoubleClickEvent})
        for (const bool isLive : {false, true}) {
            if (isLive && id == ::DoubleClickEvent)
                continue;  // that is for the text in the cell
            chosenBy = NullEvent;
            grid.SetLiveEditMode(isLive);
            grid.SetVisible(true);
            Click(0, 0);
            chosenBy = id;
            testing_platform::DoubleClick(PlaceOf(1, 1));
            HandleMessages();
            EXPECT_TRUE(field.GetFocus()) << id << isLive;
        }
}

TEST_F(VGridTest, MayBeDeletedWhenTabLeavesIt) {
    VModelessDialog dialog;
    dialog.Create(nullptr, VRect(100, 80, 400, 300), "dialog");
    auto table = std::make_unique<VGrid>();
    VControl next;
    table->Create(&dialog, VRect(0, 0, 200, 100));
    table->SetColumnCount(1);
    next.Create(&dialog, VRect(0, 110, 50, 20), "", WS_CHILD | WS_VISIBLE | WS_TABSTOP, 0);
    Events events;
    events.On(*table, LostFocusEvent, [&](auto&) { return table.reset(), false; });
    table->SetFocus();
    Press({VK_TAB});
    EXPECT_FALSE(table);
    EXPECT_TRUE(next.GetFocus());
}

// What neither the grid nor its handlers want does to the dialog what it does elsewhere.
TEST_F(VGridTest, EnterAndEscapeReachTheButtonsOfADialog) {
    VModelessDialog dialog;
    dialog.Create(nullptr, VRect(100, 80, 400, 300), "dialog");
    VGrid table;
    table.Create(&dialog, VRect(0, 0, 200, 100));
    table.SetColumnCount(2);
    table.SetRowCount(2);
    table.SetFocus();
    std::string chosen;
    bool isWanted = false;
    Events events;
    events.On(dialog, OKEvent, [&](auto&) { return !(chosen += "ok ").empty(); });
    events.On(dialog, CancelEvent, [&](auto&) { return !(chosen += "cancel ").empty(); });
    events.On(table, KeyDownEvent, [&](auto&) { return isWanted; });
    Press({VK_RETURN, 'A', VK_RETURN, VK_ESCAPE});
    EXPECT_EQ(table.GetText(0, 0), "a");
    EXPECT_EQ(chosen, "");
    Press({VK_ESCAPE});
    table.SetReadOnly(true);
    Press({VK_RETURN});
    EXPECT_EQ(std::exchange(chosen, {}), "cancel ok ");
    table.SetReadOnly(false);
    table.SetReadOnly(0, true);
    Press({VK_RETURN});
    EXPECT_EQ(std::exchange(chosen, {}), "ok ");
    table.SetReadOnly(0, false);
    table.SetLiveEditMode(true);
    Press({'B', VK_ESCAPE});
    EXPECT_EQ(chosen, "");
    Press({VK_ESCAPE});
    EXPECT_EQ(std::exchange(chosen, {}), "cancel ");
    table.SetLiveEditMode(false);
    isWanted = true;
    Press({VK_ESCAPE, VK_RETURN});
    EXPECT_EQ(chosen, "");
    isWanted = false;
    table.SetRowCount(0);
    Press({VK_RETURN});
    EXPECT_EQ(chosen, "ok ");
}

TEST_F(VGridTest, StoresWhatIsTypedAndTellsOfIt) {
    Fill(5, 3);
    grid.SetFocus();
    grid.SetSelected(1, 1);
    std::string heard;
    Events events;
    const auto hear = [&](VEventID id, const char* name) {
        events.On<VGridEventData>(grid, id, [&heard, name](auto& data) {
            heard += std::string(name) + std::to_string(data.row) + data.text.GetAnsiText() + " ";
            return false;
        });
    };
    hear(BeginLabelEditEvent, "begin");
    hear(EndLabelEditEvent, "end");
    hear(UpdateEvent, "update");
    hear(SelectEvent, "select");
    Press({VK_F2});
    Type("abc");
    Press({VK_DOWN});
    EXPECT_EQ(heard, "begin1b1 end1abc update1abc begin1abc end1abc select2b2 begin2b2 ");
    EXPECT_EQ(TextAt(1, 1), "abc");
    EXPECT_EQ(grid.GetEditor()->GetText(), "b2");

    Type("given up");
    Press({VK_ESCAPE});
    EXPECT_EQ(TextAt(2, 1), "b2");
    EXPECT_FALSE(grid.GetEditor()->GetVisible());
    EXPECT_TRUE(grid.GetFocus());
    grid.GetEditor()->SetFocus();
    EXPECT_TRUE(grid.GetFocus());

    Press({VK_RETURN});
    Type("d");
    Press({VK_RETURN});
    EXPECT_EQ(TextAt(2, 1), "d");
    EXPECT_TRUE(grid.GetEditor()->GetFocus());
    Type("e");
    Press({VK_TAB});
    EXPECT_EQ(TextAt(2, 1), "e");
    EXPECT_EQ(TellSelected(), "2,2");
    grid.SetReadOnly(0u, true);
    Press({VK_TAB});
    Click(3, 0);
    EXPECT_FALSE(grid.GetEditor()->GetVisible());
    ExpectPainted();
}

// One letter would delete all lines but the first.
TEST_F(VGridTest, AFieldOfOneLineOpensNoTextsOfMore) {
    Fill(2, 2);
    grid.SetText(0, 0, "first\r\nsecond");
    grid.SetFocus();
    Press({VK_F2});
    Type("x");
    EXPECT_EQ(TextAt(0, 0), "first\r\nsecond");
    grid.GetEditor()->ChangeStyle(ES_MULTILINE, true, true);
    Press({VK_F2});
    Type("x");
    Press({VK_TAB});
    EXPECT_EQ(TextAt(0, 0), "x");
}

TEST_F(VGridTest, RowsThatAreCutOffComeBackEmpty) {
    for (const bool isArray : {false, true}) {
        grid.SetUseArray(isArray);
        Fill(4, 2);
        grid.SetUserData(3, 1, &grid);
        grid.SetReadOnly(3, 1, true);
        grid.SetRowCount(2);
        grid.AddRow();
        grid.AddRow();
        EXPECT_EQ(TextAt(1, 1) + TextAt(2, 1) + TextAt(3, 1), "b1");
        EXPECT_EQ(grid.GetUserData(3, 1), nullptr);
        EXPECT_FALSE(grid.GetReadOnly(3, 1));
    }
}

// It is hidden then, and what is typed brings it back.
TEST_F(VGridTest, ATextThatIsBeingTypedScrollsAwayAndComesBack) {
    Fill(100, 3);
    Click(2, 1);
    Press({VK_F2});
    Type("one");
    Scroll(SB_PAGEDOWN);
    EXPECT_FALSE(grid.GetEditor()->GetVisible());
    EXPECT_EQ(TextAt(2, 1), "one");
    Type("two");
    EXPECT_EQ(grid.GetTopRowNumber(), 2u);
    EXPECT_TRUE(grid.GetEditor()->GetVisible());
    grid.AddRow(0);  // the row goes on being the one that was typed into
    EXPECT_EQ(TextAt(3, 1), "onetwo");
    EXPECT_EQ(TextAt(2, 1), "b1");
    ExpectPainted();
}

TEST_F(VGridTest, ACellIsTypedOnAfterTheGridWasDisabledForAMoment) {
    Fill(3, 3);
    grid.SetFocus();
    Press({VK_F2});
    Type("ab");
    grid.SetEnabled(false);
    Type("x");
    grid.SetEnabled(true);
    Type("cd");
    Press({VK_RETURN});
    EXPECT_EQ(TextAt(0, 0), "abcd");
}

TEST_F(VGridTest, ChoosesFromAListInACell) {
    Fill(5, 2);
    VGridComboBox* list = grid.CreateComboBoxEditor();
    ASSERT_TRUE(list);
    EXPECT_EQ(grid.GetEditor(), list);
    EXPECT_EQ(grid.GetDefaultRowHeight(), list->GetHeight() + 2);
    for (const char* text : {"a1", "b1", "red", "blue"})
        list->Add(text);
    grid.SetLiveEditMode(true);
    grid.SetSelected(1, 0);
    EXPECT_EQ(list->GetText(), "a1");
    // Its list doesn't have these, and nobody has chosen anything else.
    for (const uint32_t row : {2, 3})
        grid.SetSelected(row, 0);
    EXPECT_EQ(TextAt(2, 0), "a2");
    PressTogether({VK_F4});
    Press({VK_DOWN, VK_DOWN, VK_DOWN, VK_RETURN});
    Press({VK_DOWN});
    EXPECT_EQ(TextAt(3, 0), "red");
    EXPECT_EQ(TellSelected(), "4,0");
    ExpectPainted();
}

TEST_F(VGridTest, KeepsTheKeyOfANameThatIsChosenInACell) {
    Fill(2, 1);
    VGridComboBox* names = grid.CreateComboBoxEditor();
    for (const char* name : {"Miller", "7", "O'Hara"})
        names->DataAddLookupItem(names->GetCount() + 5, name);
    grid.SetText(0, 0, "7");
    grid.SetFocus();
    Press({VK_F2});
    EXPECT_EQ(names->GetText(names->GetSelected()), "O'Hara");
    Press({'M', VK_RETURN});
    EXPECT_EQ(TextAt(0, 0), "5");
}

TEST_F(VGridTest, EscapeClosesTheListOfACellFirst) {
    Fill(5, 2);
    VGridComboBox* list = grid.CreateComboBoxEditor();
    for (const char* text : {"a0", "b1"})
        list->Add(text);
    grid.SetFocus();
    Press({VK_F2});
    PressTogether({VK_F4});
    Press({VK_DOWN, VK_ESCAPE});
    EXPECT_FALSE(list->GetDroppedDown());
    EXPECT_TRUE(list->GetVisible());
    Press({VK_ESCAPE});
    EXPECT_FALSE(list->GetVisible());
}

TEST_F(VGridTest, HandlersChooseTheEditorOfACell) {
    {
        const std::unique_ptr<VWindow> ends(grid.CreateTextBoxEditor());
        grid.SetLiveEditMode(true);
    }
    EXPECT_FALSE(grid.GetEditor());  // and the grid goes on without it
    grid.SetLiveEditMode(false);
    grid.CreateTextBoxEditor();
    Fill(3, 2);
    VWindow* const text = grid.GetEditor();
    const std::unique_ptr<VGridMaskedTextBox> masked(grid.CreateMaskedTextBoxEditor(false));
    masked->SetInputMask("##-##");
    Events events;
    events.On<VGridEventData>(grid, BeginLabelEditEvent, [&](auto& data) {
        grid.SetEditor(data.column ? masked.get() : text, false);
        return false;
    });
    grid.SetFocus();
    Press({VK_F2});
    Type("text");
    Press({VK_TAB});
    EXPECT_TRUE(masked->GetFocus());
    EXPECT_FALSE(text->GetVisible());
    Type("1234");
    Press({VK_RETURN, VK_ESCAPE});
    EXPECT_EQ(TextAt(0, 0) + " " + TextAt(0, 1), "text 12-34");

    // Also when the last one has no places for the cell's text.
    grid.SetSelected(0, 0);
    Press({VK_F2});
    Type("other");
    Press({VK_RETURN});
    EXPECT_EQ(TextAt(0, 0), "other");
    grid.SetEditor(text, false);
}

TEST_F(VGridTest, EditsOnInANewWindow) {
    Fill(5, 3);
    grid.SetFocus();
    Press({VK_F2});
    Type("x");
    grid.ChangeStyle(WS_CLIPSIBLINGS, true, true);
    HandleMessages();
    Type("y");
    EXPECT_EQ(TextAt(0, 0), "xy");
    Press({VK_DOWN});
    EXPECT_TRUE(grid.GetEditor()->GetVisible());
    grid.Destroy();
    grid.Create(&form, VRect(10, 10, 400, 200));
    grid.SetFocus();
    Press({VK_ESCAPE, VK_F2});
    Type("y");
    Press({VK_RETURN});
    EXPECT_EQ(TextAt(1, 0), "y");
}

TEST_F(VGridTest, WhatIsBeingTypedGoesWithItsRow) {
    grid.SetUseArray(true);
    Fill(5, 2);
    grid.SetSelected(4, 0);
    grid.SetFocus();
    Press({VK_F2});
    Type("lost");
    grid.SetRowCount(2);
    EXPECT_EQ(grid.GetRowCount(), 2u);
    EXPECT_EQ(TextAt(1, 0), "a1");
    EXPECT_EQ(TellSelected(), "1,0");
    Press({VK_F2});
    Events events;
    events.On(grid, EndLabelEditEvent, [&](auto&) { return grid.DeleteAllRows(); });
    grid.SetSelected(1, 1);
    EXPECT_EQ(TellSelected(), "0,1");
}

TEST_F(VGridTest, HandlersMayDeleteTheGrid) {
    for (const VEventID event :
         {SelectEvent, BeginLabelEditEvent, EndLabelEditEvent, UpdateEvent, InsertItemEvent,
          ClickEvent, DoubleClickEvent, DrawItemEvent, LostFocusEvent}) {
        SCOPED_TRACE(VEventGeneratorSpy::EventName(event));
        Events events;
        auto doomed = std::make_unique<VGrid>();
        doomed->SetColumnCount(3);
        doomed->SetRowCount(3);
        doomed->Create(&form, VRect(10, 300, 300, 120));
        events.On(*doomed, event, [&](auto&) {
            doomed.reset();
            return false;
        });
        const auto doOn = [&](auto what) {
            if (doomed)
                what();
            HandleMessages();
        };
        if (event == DrawItemEvent) {
            EXPECT_FALSE(doomed->CreateComboBoxEditor());
        }
        doOn([&] { doomed->SetFocus(); });
        VPoint cell(20, 40);
        VWindow::MapWindowPoint(doomed.get(), nullptr, cell);
        doOn([&] { testing_platform::DoubleClick(cell.GetPOINT()); });
        doOn([&] { testing_platform::Type("x"); });
        doOn([&] { testing_platform::PressKeys({VK_DOWN}); });
        doOn([&] { grid.SetFocus(); });
        EXPECT_FALSE(doomed);
    }
}

TEST_F(VGridTest, MayEndWhileItsCellsAreSelected) {
    auto doomed = std::make_unique<VGrid>();
    doomed->SetColumnCount(3);
    doomed->SetRowCount(30);
    doomed->Create(&form, VRect(10, 300, 300, 120));
    HandleMessages();
    VPoint from(20, 40);
    VWindow::MapWindowPoint(doomed.get(), nullptr, from);
    testing_platform::MovePointer(from.x, from.y);
    testing_platform::PressButton(VK_LBUTTON);
    HandleMessages();
    Events events;
    events.On(*doomed, DrawItemEvent, [&](auto&) {
        doomed.reset();
        return false;
    });
    testing_platform::MovePointer(from.x, from.y + 400);
    testing_platform::ReleaseButton(VK_LBUTTON);
    HandleMessages();
    EXPECT_FALSE(doomed);
}

TEST_F(VGridTest, AHandlerOfTheEditorMayReplaceIt) {
    Fill(5, 3);
    grid.SetLiveEditMode(true);
    Events events;
    events.On(*grid.GetEditor(), KeyDownEvent, [&](auto&) { return !grid.CreateTextBoxEditor(); });
    Press({VK_DOWN});
    Type("z");
    Press({VK_RETURN});
    EXPECT_EQ(TextAt(0, 0), "z");
}

TEST_F(VGridTest, SizesChangeByDraggingTheEdgesOfHeadings) {
    Fill(5, 4);
    grid.SetShowVerticalHeader(true);
    HandleMessages();
    const int edge = 75 + 85;
    for (const auto& [x, isSizing] : {std::pair(-3, false), {-2, true}, {2, true}, {3, false}})
        EXPECT_EQ(grid.IsSizing({edge + x, 10}), isSizing) << x;
    const auto drag = [&](VPoint from, VPoint to) {
        testing_platform::Drag(ToScreen(from), ToScreen(to));
        ExpectPainted();
    };
    drag({edge + 1, 10}, {edge - 24, 12});
    EXPECT_EQ(grid.GetColumnWidth(0), 60);
    drag({135, 10}, {-50, 10});
    EXPECT_EQ(grid.GetColumnWidth(0), 0);
    drag({30, 50}, {30, 66});
    EXPECT_EQ(grid.GetRowHeight(0), 40);
    grid.SetResizableRows(false);
    EXPECT_FALSE(grid.IsSizing({30, 66}));
}

TEST_F(VGridTest, TheMouseSelectsCellsAndLines) {
    Fill(50, 5);
    grid.SetShowVerticalHeader(true);
    std::string clicks;
    Events events;
    events.On<VGridEventData>(grid, ClickEvent, [&](auto& data) {
        clicks += std::string(data.text.GetAnsiText()) + " ";
        return false;
    });
    Click(2, 1);
    testing_platform::Drag(PlaceOf(3, 1), PlaceOf(5, 3));
    HandleMessages();
    EXPECT_EQ(TellSelected(), "3,1-5,3");
    EXPECT_EQ(clicks, "b2 d5 ");
    ExpectPainted();
    for (const uint32_t row : {8, 1}) {
        testing_platform::PressKey(VK_SHIFT);
        Click(row, 2);
        testing_platform::ReleaseKey(VK_SHIFT);
        EXPECT_EQ(TellSelected(), "3,1-" + std::to_string(row) + ",2");
        ExpectPainted();
    }
    testing_platform::Click(ToScreen({75 + 85 + 40, 10}));
    HandleMessages();
    EXPECT_EQ(TellSelected(), "0,1--1,1");
    ExpectPainted();
    testing_platform::Click(ToScreen({10, 26 + 24 * 2 + 12}));
    HandleMessages();
    EXPECT_EQ(TellSelected(), "2,0-2,-1");
    ExpectPainted();

    testing_platform::Click(PlaceOf(2, 3), VK_RBUTTON);
    HandleMessages();
    EXPECT_EQ(TellSelected(), "2,0-2,-1");  // a menu would be for all of these
    testing_platform::Click(PlaceOf(3, 1), VK_RBUTTON);
    HandleMessages();
    EXPECT_EQ(TellSelected(), "3,1");

    // Below the cells it goes on for as long as the button is held.
    const POINT inside = PlaceOf(4, 2);
    testing_platform::MovePointer(inside.x, inside.y);
    testing_platform::PressButton(VK_LBUTTON);
    const POINT below = ToScreen({200, client.height + 40});
    testing_platform::MovePointer(below.x, below.y);
    for (int i = 0; i < 100 && grid.GetTopRowNumber() < 3; ++i) {
        HandleMessages();
        VCurrentThread::Sleep(20);
    }
    testing_platform::ReleaseButton(VK_LBUTTON);
    HandleMessages();
    EXPECT_GE(grid.GetTopRowNumber(), 3u);
    EXPECT_GT(grid.GetSelectedEndRowNumber(), 10u);
    ExpectPainted();
}

TEST_F(VGridTest, ItsMenuOpensAtTheCurrentCellByKeys) {
    Fill(5, 5);
    VPopupMenu menu;
    VMenuItem item(200, "&Open");
    menu.AddItem(&item);
    Events events;
    RECT rect{};
    events.On(item, SelectEvent, [&](VEventData&) {
        ::GetWindowRect(::GetWindow(::GetDesktopWindow(), GW_CHILD), &rect);
        return true;
    });
    grid.SetPopup(&menu);
    grid.SetFocus();
    grid.SetSelected(2, 3);
    Press({VK_APPS, VK_DOWN, VK_ESCAPE});
    const VRect cell = grid.GetRectangle(2, 3), client = grid.GetClientRectangle(true);
    EXPECT_EQ(rect.left, client.x + cell.x);
    EXPECT_EQ(rect.top, client.y + cell.y + cell.height);

    // What is being edited has the menu of texts.
    rect = {};
    Press({VK_F2, VK_APPS, 'A'});
    EXPECT_EQ(rect.left, 0);
    Type("x");
    EXPECT_EQ(grid.GetEditor()->GetText(), "x");
    grid.SetPopup(nullptr);
}

// Headings as well, by the numbers before the first ones.
TEST_F(VGridTest, ProgramsDrawCellsInTheirOwnWay) {
    Fill(5, 3);
    Events events;
    std::string drawn;
    events.On<VDrawItemEventData>(grid, DrawItemEvent, [&](auto& data) {
        const bool isMine = data.itemID == 1 && data.itemData == 2;
        const VBrush brush = MakeBrush(kRed);
        if (isMine)
            data.canvas->FillRectangle(data.rectangle, &brush);
        if (data.itemData == VGrid::kNone || data.itemID == VGrid::kNone)
            drawn += "heading ";
        if (data.itemID == 3)
            data.canvas->SetTextColor(VColor(0xFF, 0, 0));
        return isMine;
    });
    grid.Update(true);
    EXPECT_EQ(drawn, "heading heading heading ");
    const VRect cell = grid.GetRectangle(1, 2);
    EXPECT_EQ(ColorAt(grid, cell.x + 5, cell.y + 5), kRed);
    EXPECT_NE(ColorAt(grid, cell.x + 5, cell.y - 5), kRed);

    // The grid draws what is left to it as the program has prepared it, and only that.
    const auto isReddish = [&](uint32_t row) {
        const VRect place = grid.GetRectangle(row, 1);
        bool isFound = false;
        for (int i = 0; i < place.width * place.height; ++i) {
            const COLORREF color =
                ColorAt(grid, place.x + i % place.width, place.y + i / place.width);
            isFound |= (color & 0xFF) > (color >> 8 & 0xFF) + 100;
        }
        return isFound;
    };
    EXPECT_TRUE(isReddish(3));
    EXPECT_FALSE(isReddish(4));
}

// Whatever is done to a grid, it paints what that has changed.
struct RandomGridTest : VGridTest, testing::WithParamInterface<unsigned> {
    uint32_t Pick(uint32_t count) { return static_cast<uint32_t>(random() % count); }
    std::string Step() {
        const uint32_t row = Pick(60), column = Pick(12);
        switch (Pick(16)) {
        case 0: Scroll(static_cast<int>(Pick(4))); return "scroll";
        case 1: Scroll(static_cast<int>(Pick(4)), WM_HSCROLL); return "scroll aside";
        case 2: Scroll(MAKELONG(SB_THUMBPOSITION, Pick(50))); return "drag the thumb";
        case 3: grid.SetColumnWidth(column, static_cast<int>(Pick(3) * 60)); return "width";
        case 4: grid.SetRowHeight(row, static_cast<int>(Pick(3) * 18)); return "height";
        case 5: grid.SetSelected(row, column); return "select";
        case 6: grid.SetSelectedEndRowNumber(row); return "extend";
        case 7: Press({VK_F2}); return "edit";
        case 8: Type(std::to_string(row)); return "type";
        case 9: Press({Pick(2) ? VK_RETURN : VK_ESCAPE}); return "end";
        case 10: grid.SetText(row, column, "new"); return "text";
        case 11: Pick(2) ? grid.AddRow(row) : grid.DeleteRow(row); return "rows";
        case 12:
            Pick(2) ? grid.SetShowVerticalHeader(Pick(2)) : grid.SetLiveEditMode(Pick(2));
            return "mode";
        case 13: PressTogether({VK_SHIFT, VK_LEFT + static_cast<int>(Pick(4))}); return "keys";
        case 14: Press({VK_LEFT + static_cast<int>(Pick(4))}); return "key";
        default: grid.SetFullRowSelection(Pick(2)); return "full rows";
        }
    }
    std::mt19937 random{GetParam()};
};

TEST_P(RandomGridTest, LooksAsAfterAFullRepaint) {
    Fill(60, 12);
    grid.SetFocus();
    for (int i = 0; i < 100 && !HasFailure(); ++i) {
        SCOPED_TRACE(std::to_string(i) + " " + Step());
        ExpectPainted();
    }
}

INSTANTIATE_TEST_SUITE_P(, RandomGridTest, testing::Range(0u, 3u));

// --- Rows of a source ---

struct BoundGridTest : VODBCTest, Sheet {
    void Open(int count, bool tracksRow, int32_t kept = 0) {
        outsider.Run("drop table if exists o; create table o (id integer primary key, "
                     "name varchar(40), amount integer); with n(i) as (values (1) union all "
                     "select i + 1 from n where i < " +
                     std::to_string(count) + ") insert into o select i, 'n' || i, i * 10 from n");
        grid.SetMultipleSelection(!tracksRow);
        EXPECT_EQ(grid.SetDataTrackRow(true), tracksRow);
        EXPECT_TRUE(grid.SetDataKeptRows(kept));
        EXPECT_TRUE(grid.SetDataGuardRows(kept / 4));
        Open("select * from o order by id", "id name amount");
    }
    void Open(const char* sql, const char* columns) {
        grid.SetDataColumns(columns);
        EXPECT_TRUE(grid.SetDataSource(&query));
        query.SetSQL(sql);
        query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        EXPECT_TRUE(query.Open()) << TellErrors(query);
        query.MoveFirst();
        grid.SetFocus();
        HandleMessages();
    }
    std::string TellColumn(uint32_t column) const {
        std::string texts;
        for (uint32_t row = 0; row < grid.GetRowCount(); ++row)
            texts += (row ? " " : "") + TextAt(row, column);
        return texts;
    }

    VQuery query{&transaction};
};

TEST_F(BoundGridTest, ShowsRowsAndGoesAlongWithTheCurrentOne) {
    Open(4, true);
    EXPECT_EQ(TellColumn(1), "n1 n2 n3 n4");
    EXPECT_EQ(grid.GetColumnTitle(2), "amount");
    Click(2, 1);
    EXPECT_EQ(query.GetCurrentRow(), 3);
    query.MoveLast();
    EXPECT_EQ(TellSelected(), "3,1");
    query.Delete();
    EXPECT_EQ(TellColumn(1), "n1 n2 n3");
    query.MovePrevious();
    query.Add();
    HandleMessages();
    EXPECT_EQ(TellSelected(), "2,1");
    query["amount"].SetValue(6);
    query.DataAvailable(query.GetCurrentRow(), VDataAction::Updated, VDataReason::RowAvailable,
                        true);
    EXPECT_EQ(TellColumn(2), "10 20 6 30");
    query["amount"].SetValue(7);
    query.RefreshTargets();
    EXPECT_EQ(TellColumn(2), "10 20 7 30");
    Type("new");
    EXPECT_EQ(TellColumn(1), "n1 n2 new n3");
    Press({VK_UP});
    EXPECT_EQ(TellColumn(1), "n1 n2 n3 new");
    EXPECT_EQ(outsider.Run("select name from o"), "n1 n2 n3 new");
    ExpectPainted();
}

// The next key would otherwise change a cell of it.
TEST_F(BoundGridTest, ANewRowIsntEditedOnceItIsStored) {
    Open(4, true);
    Click(0, 1);
    query.Add();
    Type("here");
    EXPECT_TRUE(query.Update());
    EXPECT_FALSE(grid.GetEditor()->GetVisible());
    VTextBox name;
    name.Create(&form, VRect(10, 310, 100, 21));
    name.SetDataColumns("Name");
    name.SetDataSource(&query);
    query.Add();
    EXPECT_TRUE(grid.GetEditor()->GetVisible());
    name.SetFocus();
    Type("new");
    query.Update();
    EXPECT_FALSE(grid.GetEditor()->GetVisible());
    grid.SetFocus();
    Press({VK_UP, VK_DOWN});
    EXPECT_FALSE(grid.GetEditor()->GetVisible());
    EXPECT_EQ(outsider.Run("select name from o where id > 4"), "here new");
}

TEST_F(BoundGridTest, ANewRowIsTypedOnAfterARollback) {
    transaction.SetAutoCommit(false);
    for (const bool isLast : {false, true}) {
        Open(4, true);
        query.Add(false, isLast);
        grid.SetSelectedColumnNumber(1);
        Type("new");
        EXPECT_TRUE(transaction.Rollback());
        HandleMessages();
        EXPECT_EQ(TellColumn(1), isLast ? "n1 n2 n3 n4 new" : "n1 new n2 n3 n4");
        Type("er");
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_TRUE(transaction.Commit());
        EXPECT_EQ(outsider.Run("select name from o"), "n1 n2 n3 n4 newer");
    }
}

TEST_F(BoundGridTest, ANewRowComesAfterTheLastOneAlsoWhenOthersAreKept) {
    Open(1000, true, 40);
    query.GetRowCount(true);
    for (int i = 0; i < 20; ++i)
        Scroll(SB_PAGEDOWN);
    query.Add(false, true);
    EXPECT_EQ(TextAt(grid.GetSelectedRowNumber() - 1, 0), "1000");
    query.CancelUpdate();
    EXPECT_EQ(TextAt(grid.GetSelectedRowNumber(), 0), "1");
}

TEST_F(BoundGridTest, RowsStayWhileAnotherOneIsAddedBehindThem) {
    Open(12, true, 8);
    query.GetRowCount(true);
    for (const int row : {1, 6}) {
        query.Move(row, true, VDSMoveType::Absolute, true);
        query.Add(false, true);
        EXPECT_EQ(TellColumn(1), "n5 n6 n7 n8 n9 n10 n11 n12 ");
        query["name"].SetValue("new");
        query.RefreshTargets();
        HandleMessages();
        query.CancelUpdate();
        EXPECT_EQ(grid.GetRowCount(), 8u);
        EXPECT_EQ(TextAt(grid.GetSelectedRowNumber(), 0), std::to_string(row));
    }
}

TEST_F(BoundGridTest, ShowsNoRowTwiceWhenOthersHaveDeletedTheLastOne) {
    Open(30, false, 24);
    query.GetRowCount(true);
    VQuery(&transaction).Execute("delete from o where id = 30");
    for (int i = 0; i < 5; ++i)
        Scroll(SB_PAGEDOWN);
    EXPECT_EQ(TextAt(grid.GetRowCount() - 2, 1), "n28");
    EXPECT_EQ(TextAt(grid.GetRowCount() - 1, 1), "n29");
}

TEST_F(BoundGridTest, ShowsNoChangesOfRowsThatItDoesntKeep) {
    query.SetAutoRefresh(false);
    Open(30, false, 4);
    query.MoveLast();
    query["name"].SetValue("typed");
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(TellColumn(1), "n1 n2 n3 n4");
}

TEST_F(BoundGridTest, ColumnsKeepTheTitlesThatTheProgramHasSet) {
    grid.SetColumnTitle(1, "Name");
    Open(4, true);
    grid.SetColumnTitle(2, "Amount");
    for (const char* search : {"select * from o where id = 2", "select * from o"}) {
        query.Close();
        query.SetSQL(search);
        query.Open();
        EXPECT_EQ(grid.GetColumnTitle(0), "id");
        EXPECT_EQ(grid.GetColumnTitle(1), "Name");
        EXPECT_EQ(grid.GetColumnTitle(2), "Amount");
    }
    grid.SetDataColumns("id amount");
    EXPECT_EQ(grid.GetColumnTitle(1), "amount");
}

// Also where several cells can be selected, so that the source stays where it is otherwise.
TEST_F(BoundGridTest, AnEditGoesToItsRowOrStaysOpen) {
    for (const bool tracksRow : {false, true}) {
        SCOPED_TRACE(tracksRow);
        query.Close();
        Open(4, tracksRow);
        Click(2, 1);
        Press({VK_F2});
        Type("three");
        Press({VK_RETURN, VK_ESCAPE, VK_UP});
        EXPECT_EQ(outsider.Run("select name from o"), "n1 n2 three n4");
        Press({VK_F2});
        Type("two");
        Press({VK_RETURN, VK_ESCAPE, VK_ESCAPE});
        EXPECT_EQ(TextAt(1, 1), "n2");

        Click(1, 2);
        Press({VK_F2});
        Type("many");
        Press({VK_DOWN});
        EXPECT_EQ(TellSelected(), "1,2");
        EXPECT_TRUE(grid.GetEditor()->GetFocus());
        EXPECT_EQ(grid.GetEditor()->GetText(), "many");
        EXPECT_NE(TellErrors(query), "");
        Click(3, 2);
        EXPECT_EQ(TellSelected(), "1,2");
        Press({VK_ESCAPE});
        EXPECT_EQ(TextAt(1, 2), "20");
        Click(0, 2);
        EXPECT_EQ(TellSelected(), "0,2");
        EXPECT_EQ(outsider.Run("select amount from o"), "10 20 30 40");
    }
}

TEST_F(BoundGridTest, AnEditComesBackFromFarAway) {
    Open(300, false, 40);
    Click(1, 2);
    Press({VK_F2});
    Type("many");
    for (int i = 0; i < 20; ++i)
        Scroll(SB_PAGEDOWN);
    EXPECT_EQ(grid.FindDataRow(2), VGrid::kNone);
    for (int i = 0; i < 20; ++i)
        Scroll(SB_PAGEUP);
    Type("!");
    EXPECT_EQ(grid.GetEditor()->GetText(), "many!");
    Scroll(SB_BOTTOM);
    Click(grid.GetTopRowNumber() + 2, 1);
    EXPECT_EQ(TextAt(grid.GetSelectedRowNumber(), 0), "2");
    EXPECT_EQ(grid.GetEditor()->GetText(), "many!");
    EXPECT_TRUE(grid.GetEditor()->GetFocus());
    ExpectPainted();
    Scroll(SB_BOTTOM);
    PressTogether({VK_SHIFT, VK_TAB});
    EXPECT_EQ(grid.GetEditor()->GetText(), "n2");
    EXPECT_TRUE(grid.GetEditor()->GetVisible());
}

TEST_F(BoundGridTest, RowsKeepTheirNumbersAndHeightsWhileOthersComeAndGo) {
    Open(300, false, 60);
    grid.SetShowVerticalHeader(true);
    grid.SetRowHeight(49, 40);
    bool isMoved = false;
    for (const int code : {SB_PAGEDOWN, SB_PAGEUP})
        for (int i = 0; i < 4; ++i) {
            Scroll(code);
            ExpectPainted();
            const uint32_t row = grid.FindDataRow(50);
            ASSERT_NE(row, VGrid::kNone);
            isMoved |= row != 49;
            EXPECT_EQ(grid.GetRowTitle(row), "49");
            EXPECT_EQ(grid.GetRowHeight(row), 40);
            EXPECT_EQ(grid.GetRowHeight(row - 1), 24);
            EXPECT_EQ(grid.GetRowHeight(row + 1), 24);
        }
    EXPECT_TRUE(isMoved);
}

TEST_F(BoundGridTest, EscapeLeavesTheRowAsItWas) {
    Open(4, true);
    Click(1, 1);
    Press({VK_F2});
    Type("two");
    EXPECT_EQ(query.GetEditMode(), VDSEditMode::Editing);
    Press({VK_ESCAPE});
    EXPECT_EQ(query.GetEditMode(), VDSEditMode::None);
    EXPECT_EQ(TellColumn(1), "n1 n2 n3 n4");

    Press({VK_F2});
    Type("two");
    Press({VK_RETURN, VK_RIGHT, VK_F2});
    Type("5");
    Press({VK_ESCAPE});
    EXPECT_EQ(query.GetEditMode(), VDSEditMode::Editing);
    Press({VK_UP});
    EXPECT_EQ(outsider.Run("select name || amount from o"), "n110 two20 n330 n440");
}

TEST_F(BoundGridTest, ShowsWhatWillBeStoredAlsoAfterARollback) {
    Open(4, true);
    Click(1, 1);
    Press({VK_F2});
    Type("two");
    Press({VK_TAB});
    EXPECT_TRUE(transaction.Rollback());
    HandleMessages();
    EXPECT_EQ(TellColumn(1), "n1 two n3 n4");
    EXPECT_TRUE(query.Update());
    EXPECT_EQ(outsider.Run("select name from o"), "n1 two n3 n4");
}

// Which has another number then.
TEST_F(BoundGridTest, WhatIsTypedStaysInItsRowWhenARollbackBringsOthersBack) {
    transaction.SetAutoCommit(false);
    VMaskedTextBox amount;
    amount.Create(&form, VRect(10, 310, 100, 21));
    amount.SetInputMask("####");
    amount.SetDataColumns("amount");
    amount.SetDataSource(&query);
    for (const bool isOpen : {true, false}) {
        Open(6, true);
        EXPECT_TRUE(query.Delete()) << TellErrors(query);
        Click(1, 1);
        Press({VK_F2});
        Type("typed");
        if (!isOpen)
            Press({VK_RETURN});
        amount.SetText("7");
        EXPECT_TRUE(transaction.Rollback());
        HandleMessages();
        if (isOpen)
            Type("!");
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_TRUE(transaction.Commit());
        EXPECT_EQ(TellColumn(1), isOpen ? "n1 n2 typed! n4 n5 n6" : "n1 n2 typed n4 n5 n6");
        EXPECT_EQ(outsider.Run("select name from o where amount = 7"), isOpen ? "typed!" : "typed");
    }
}

TEST_F(BoundGridTest, FollowsItsSourceWhenARollbackHasTakenTheLastRow) {
    transaction.SetAutoCommit(false);
    Open(100, true, 20);
    EXPECT_TRUE(query.Add() && query.Update()) << TellErrors(query);
    query.MoveLast();
    EXPECT_TRUE(transaction.Rollback());
    query.MoveFirst();
    EXPECT_EQ(TextAt(grid.GetSelectedRowNumber(), 1), "n1");
}

TEST_F(BoundGridTest, ShowsWhatIsStoredWhenTheSameIsTypedAgain) {
    query.SetAutoRefresh(false);
    Open(3, true);
    for (const char* amount : {"7", "10"}) {
        query["amount"].SetValue(amount);
        query.RefreshTargets();
    }
    query["amount"].SetValue("7");
    query.RefreshTargets();
    query["amount"].SetValue("10");
    EXPECT_TRUE(query.MoveNext());
    EXPECT_EQ(TellColumn(2), "10 20 30");
}

// Its first letter is with the source by then.
TEST_F(BoundGridTest, StoresTheOldTextThatIsTypedAgain) {
    for (const bool isNew : {false, true}) {
        Open(4, true);
        Click(1, 1);
        Press({VK_F2});
        if (isNew)
            query.Add(true, true);
        PressTogether({VK_CONTROL, 'A'});
        Type("n");
        EXPECT_TRUE(isNew ? query.Refresh() : query.RefreshTargets());
        Type("2");
        EXPECT_TRUE(query.Update()) << TellErrors(query);
        EXPECT_EQ(outsider.Run("select name from o"), isNew ? "n1 n2 n3 n4 n2" : "n1 n2 n3 n4");
    }
}

TEST_F(BoundGridTest, AnOpenCellShowsWhatIsStoredOnceItsRowIsGivenUp) {
    for (const bool refreshes : {false, true}) {
        query.SetAutoRefresh(refreshes);
        Open(4, true);
        grid.SetLiveEditMode(true);
        Type("two");
        EXPECT_TRUE(query.CancelUpdate());
        HandleMessages();
        EXPECT_EQ(TellColumn(0), "1 2 3 4") << refreshes;
    }
}

// What is pressed meanwhile would take along a query that the program is reading.
TEST_F(BoundGridTest, KeysGoOnWhenTheTargetsAreEnabledAgain) {
    Open(4, true);
    grid.SetCancelEdittingOnLostFocus(true);
    for (const bool isOpen : {false, true}) {
        Click(1, 1);
        if (isOpen) {
            Press({VK_F2});
            Type("a");
        }
        query.SetTargetsEnabled(false);
        Press({VK_DOWN});
        EXPECT_EQ(query.GetCurrentRow(), 2);
        query.SetTargetsEnabled(true);
        if (isOpen)
            Type("b");
        Press({VK_DOWN});
        EXPECT_EQ(TellSelected(), "2,1");
    }
    EXPECT_EQ(TextAt(1, 1), "ab");
}

// Another control shows the same column.
TEST_F(BoundGridTest, WhatWasTypedLastIsStored) {
    Open(4, true);
    VTextBox name;
    name.Create(&form, VRect(10, 320, 100, 21));
    name.SetDataColumns("name");
    name.SetDataSource(&query);
    query.MoveFirst();
    Click(0, 1);
    Press({VK_F2});
    Type("first");
    name.SetFocus();
    PressTogether({VK_CONTROL, 'A'});
    Type("last");
    grid.SetFocus();
    Press({VK_DOWN});
    EXPECT_EQ(outsider.Run("select name from o"), "last n2 n3 n4");
    EXPECT_EQ(TextAt(0, 1), "last");
}

// It leads the source to the cell's row, where all rows are read again.
TEST_F(BoundGridTest, TheFirstLetterInAnOpenCellStays) {
    query.SetAutoRefresh(true);
    Open(4, false);
    VTextBox name;
    name.Create(&form, VRect(10, 320, 100, 21));
    name.SetDataColumns("name");
    name.SetDataSource(&query);
    Click(1, 1);
    Press({VK_F2});
    query.Move(3, true, VDSMoveType::Absolute, true);
    name.SetFocus();
    PressTogether({VK_CONTROL, 'A'});
    Type("third");
    Click(1, 1);
    PressTogether({VK_CONTROL, 'A'});
    Type("g8");
    Press({VK_RETURN});
    query.Update();
    EXPECT_EQ(outsider.Run("select name from o"), "n1 g8 third n4");
}

// The grid was being edited before, and the form for searches reads its rows at each letter.
TEST_F(BoundGridTest, LeavesTheKeysToAControlThatSearches) {
    for (const bool tracksRow : {false, true}) {
        query.Close();
        Open(4, tracksRow);
        Click(1, 1);
        Press({VK_F2});
        VTextBox name;
        name.Create(&form, VRect(10, 320, 100, 21));
        name.SetFocus();
        Events events;
        events.On(name, ChangeEvent, [&](auto&) {
            query.Close();
            query.Open();
            return !query.MoveFirst();
        });
        Type("n2");
        EXPECT_EQ(name.GetText(), "n2");
        EXPECT_FALSE(grid.GetEditor()->GetVisible());
    }
}

TEST_F(BoundGridTest, KeysGoOnWhereOthersHaveDeletedTheRow) {
    Open(4, false);
    Click(2, 1);
    outsider.Run("delete from o where id = 3");
    query.Refresh();
    Press({VK_DOWN});
    EXPECT_EQ(TellSelected(), "0,1");
    EXPECT_EQ(TellColumn(1), "n1 n2 n4");
    outsider.Run("delete from o where id = 1");
    for (int i = 0; i < 3; ++i)
        query.Refresh();
    EXPECT_EQ(TellColumn(1), "n2 n4");
}

TEST_F(BoundGridTest, ProgramsChooseTheRowsAndStoreTheirOwnTexts) {
    Events events;
    events.On<VDataAvailableEventData>(grid, DataAvailableEvent, [&](auto& data) {
        const bool isRow = data.Reason == VDataReason::RowAvailable;
        return isRow && data.Action == VDataAction::Loaded &&
               (data.Row % 2 || grid.AddDataRow(data.Row));
    });
    Open(4, true);
    EXPECT_EQ(TellColumn(1), "n2 n4");
    Click(1, 1);
    EXPECT_EQ(query.GetCurrentRow(), 4);
    grid.SetText(1, 2, "7");
    grid.GetDataTargetTable()->SetColumnChanged(2, true);
    grid.GetDataTargetTable()->SetDataChanged(true);
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(outsider.Run("select amount from o"), "10 20 30 7");
}

TEST_F(BoundGridTest, ShowsItselfAlsoWhenHandlersInterruptALoad) {
    const std::function<void()> interruptions[] = {
        [&] { query.Refresh(); },
        [&] { query.Close(); },
        [&] { grid.SetDataSource(nullptr); },
        [&] { EXPECT_FALSE(grid.IndirectUserData(false)); },
    };
    constexpr VEventID kEvents[] = {InsertItemEvent, DataAvailableEvent};
    Events events;
    std::map<VEventID, std::function<void()>> next;
    for (const VEventID event : kEvents)
        events.On(grid, event, [&next, event](auto&) {
            if (const auto interrupt = std::exchange(next[event], nullptr))
                interrupt();
            return false;
        });
    for (const VEventID event : kEvents)
        for (const auto& interrupt : interruptions) {
            query.Close();
            next[event] = interrupt;
            Open(4, false);
            EXPECT_TRUE(grid.GetPainting());
            const bool isShown = grid.GetDataSource() && query.GetOpened();
            EXPECT_EQ(TellColumn(1), isShown ? "n1 n2 n3 n4" : "");
        }
}

// A mask for each column: its literals are in the cells, and dates come and go as databases write
// them.
TEST_F(BoundGridTest, MasksDatesAndAmounts) {
    outsider.Run("create table d (id integer primary key, day date, amount decimal(8, 2));"
                 "insert into d values (1, '1998-03-04', 12.5), (2, null, null)");
    VGridMaskedTextBox* box = grid.CreateMaskedTextBoxEditor();
    ASSERT_TRUE(box);
    Events events;
    events.On<VGridEventData>(grid, SelectEvent, [&](auto& data) {
        return box->SetInputMask(data.column ? "####.##" : "##/##/####");
    });
    Open("select * from d", "day amount");
    grid.SetSelected(0, 0);
    Press({VK_F2});
    EXPECT_EQ(box->GetMaskedText(), "03/04/1998");
    Type("12311999");
    Press({VK_TAB});
    EXPECT_EQ(box->GetMaskedText(), "__12.50");
    Press({VK_DOWN});
    EXPECT_EQ(box->GetMaskedText(), "____.__");
    Type("1234");
    Press({VK_UP});
    EXPECT_EQ(outsider.Run("select day, amount from d"), "1999-12-31|12.5 null|1234");
    Type("0007.5");
    Press({VK_DOWN, VK_UP});
    EXPECT_EQ(TextAt(0, 1), "7.50");
    EXPECT_EQ(outsider.Run("select amount from d"), "7.5 1234");
    box->SetAcceptLiterals(true);
    Type("12.25");
    Press({VK_DOWN});
    EXPECT_EQ(outsider.Run("select amount from d"), "12.25 1234");
}

// The mask shows another text than the database has: 12.50 for 12.5.
TEST_F(BoundGridTest, AnOpenCellIsTypedOverAlsoWhenItsRowWasReadAgain) {
    outsider.Run("create table a (id integer primary key, amount double);"
                 "insert into a values (1, 12.5)");
    grid.CreateMaskedTextBoxEditor()->SetInputMask("####.##");
    Open("select * from a", "amount");
    Press({VK_F2});
    query.Refresh();
    Type("6");
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    EXPECT_EQ(outsider.Run("select amount from a"), "6.0");
}

TEST_F(BoundGridTest, KeepsThePersonAtHalfTimes) {
    outsider.Run("create table v (id integer primary key, at time); insert into v (id) values (1)");
    VGridMaskedTextBox* box = grid.CreateMaskedTextBoxEditor();
    box->SetInputMask("##:##");
    box->SetAcceptLiterals(true);
    Open("select * from v", "at id");
    Press({VK_F2});
    Type("9:3");
    EXPECT_FALSE(query.Update());
    EXPECT_EQ(box->GetMaskedText(), "_9:3_");
    Type("0");
    EXPECT_TRUE(query.Update());
    EXPECT_EQ(outsider.Run("select at from v"), "09:30:00");
}

// Numbers of more than a year's digits would be read as days since the first one.
TEST_F(BoundGridTest, HalfDatesStayAsTheyWereTyped) {
    outsider.Run("create table v (id integer primary key, at date);"
                 "insert into v (id) values (1), (2)");
    VGridMaskedTextBox* box = grid.CreateMaskedTextBoxEditor();
    box->SetInputMask("####/##/##");
    Open("select * from v", "at");
    Press({VK_F2});
    Type("9937");
    Press({VK_DOWN, VK_UP, VK_F2});
    EXPECT_TRUE(box->GetVisible());
    EXPECT_EQ(box->GetMaskedText(), "9937/__/__");
    EXPECT_EQ(outsider.Run("select at from v"), "null null");
}

TEST_F(VGridTest, CellsHaveNumbersAsDatabasesDo) {
    ON_SYSTEM({.locale = 0x0407});
    grid.SetColumnCount(1);
    grid.SetRowCount(1);
    grid.SetText(0, 0, "1234.5");
    VGridMaskedTextBox* box = grid.CreateMaskedTextBoxEditor();
    box->SetInputMask("####.##");
    box->SetAcceptLiterals(true);
    grid.SetLiveEditMode(true);
    EXPECT_EQ(box->GetMaskedText(), "1234,50");
    Type("67,8");
    Press({VK_RETURN});
    EXPECT_EQ(TextAt(0, 0), "67.80");
}

// The database has its point, whatever the person's separator is.
TEST_F(BoundGridTest, AmountsStayWhatTheyAreInEveryCountry) {
    ON_SYSTEM({.locale = 0x0407});
    outsider.Run("create table a (id integer primary key, amount double, pieces integer);"
                 "insert into a values (1, 0.05, 1), (2, 1234.5, 2), (3, -7.25, 3456)");
    VGridMaskedTextBox* box = grid.CreateMaskedTextBoxEditor();
    box->SetInputMask("#,###.##");
    Open("select * from a", "amount pieces");
    Press({VK_F2});
    EXPECT_EQ(box->GetMaskedText(), "_.__0,05");
    Press({VK_DOWN});
    EXPECT_EQ(box->GetMaskedText(), "1.234,50");
    Type("001275");
    Press({VK_DOWN});
    EXPECT_FALSE(box->GetVisible());  // it would lose its sign
    box->SetInputMask("####");
    grid.SetSelected(0, 1);
    Type("0010");
    Press({VK_DOWN});
    EXPECT_EQ(outsider.Run("select amount, pieces from a"), "0.05|10 12.75|2 -7.25|3456");
    box->SetInputMask("#,###");
    grid.SetSelected(2, 1);
    EXPECT_EQ(box->GetMaskedText(), "3.456");
    Type("1234");
    Press({VK_UP});
    EXPECT_EQ(outsider.Run("select pieces from a"), "10 2 1234");
}

TEST_F(VGridTest, MaskedCellsHaveAllThatWasTyped) {
    grid.SetColumnCount(1);
    grid.SetRowCount(1);
    VGridMaskedTextBox* box = grid.CreateMaskedTextBoxEditor();
    box->SetInputMask("##/##/####");
    box->SetAcceptLiterals(true);
    grid.SetLiveEditMode(true);
    for (const char* typed : {"3/7/1999", "3/7/99", "12/31/1999", "3/"}) {
        box->SetEditSelection(VRange(0, -1));
        Type(typed);
        Press({VK_RETURN});
        EXPECT_EQ(TextAt(0, 0), typed);
    }
}

// Storing what is left of such a text would lose the rest.
TEST_F(BoundGridTest, MasksOpenNoTextsThatTheyCut) {
    outsider.Run("create table n (id integer primary key, text varchar(20)); insert into n (id) "
                 "values (1)");
    VGridMaskedTextBox* box = grid.CreateMaskedTextBoxEditor();
    grid.SetDataColumns("text");
    grid.SetDataSource(&query);
    query.SetSQL("select * from n");
    query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    for (const auto& [mask, text, isOpen] : {std::tuple("####", "12", true),
                                             {"####", "12.5", false},
                                             {"####", "-5", false},
                                             {"####", "12345", false},
                                             {"###%", "12%", true},
                                             {"UU-####", "ab-12", false},
                                             {"(###) ###-####", "555-123-4567", true},
                                             {"(###) ###-####", "+49 30 123456", false}}) {
        outsider.Run("update n set text = '" + std::string(text) + "'");
        box->SetInputMask(mask);
        query.Open();
        query.MoveFirst();
        grid.SetFocus();
        Press({VK_F2});
        EXPECT_EQ(box->GetVisible(), isOpen) << text;
        query.Close();
    }
}

// What the mask has no place for would make another number.
TEST_F(BoundGridTest, StoresNoOtherNumberThanWasTyped) {
    outsider.Run("create table v (id integer primary key, amount decimal(8, 2), pieces integer);"
                 "insert into v values (1, 5, 6), (2, 7, 8)");
    VGridMaskedTextBox* box = grid.CreateMaskedTextBoxEditor();
    Open("select * from v", "amount pieces");
    for (const char prompt : {'_', ' '})
        for (const auto& [mask, column, typed] : {std::tuple("####.##", 0, "-7"),
                                                  {"####", 1, "-7"},
                                                  {"####", 1, "12,50"},
                                                  {"####", 1, ".5"},
                                                  {"####", 1, "12.50"}}) {
            SCOPED_TRACE(typed);
            box->SetPromptChar(prompt);
            box->SetInputMask(mask);
            grid.SetSelected(0, column);
            Press({VK_F2});
            Type(typed);
            Press({VK_DOWN});
            EXPECT_EQ(grid.GetSelectedRowNumber(), 0);
            EXPECT_EQ(outsider.Run("select amount, pieces from v where id = 1"), "5|6");
            Press({VK_ESCAPE, VK_ESCAPE});
        }
}

// What was stored is another number than the person goes on to type.
TEST_F(BoundGridTest, RefusesADigitTooManyAlsoAfterTheRestWasStored) {
    Open(2, true);
    grid.CreateMaskedTextBoxEditor()->SetInputMask("###");
    grid.SetSelected(0, 2);
    Press({VK_F2});
    Type("123");
    EXPECT_TRUE(query.Update()) << TellErrors(query);
    Type("4");
    EXPECT_FALSE(query.MoveNext());
}

TEST_F(VGridTest, NumbersStandAtTheirMasksPoint) {
    grid.SetColumnCount(1);
    grid.SetRowCount(2);
    grid.SetText(0, 0, "1234");
    grid.SetText(1, 0, "5.5");
    VGridMaskedTextBox* box = grid.CreateMaskedTextBoxEditor();
    box->SetInputMask("####.##");
    grid.SetLiveEditMode(true);
    EXPECT_EQ(box->GetMaskedText(), "1234.00");
    Press({VK_DOWN});
    EXPECT_EQ(box->GetMaskedText(), "___5.50");
    Type("67");
    Press({VK_UP});
    EXPECT_EQ(TextAt(1, 0), "67.00");
    Type("8");
    Press({VK_RETURN});
    EXPECT_EQ(box->GetMaskedText(), "___8.00");
}

// 50 of 1,000 rows, which others change as well.
struct WindowGridTest : BoundGridTest, testing::WithParamInterface<unsigned> {
    WindowGridTest() {
        query.SetAutoRefresh(Pick(2));
        Open(1000, Pick(2), 50);
        grid.SetLiveEditMode(Pick(2));
        table = ReadTable();
    }
    int Pick(size_t count) { return static_cast<int>(random() % count); }

    std::map<int, std::string> ReadTable() {
        std::map<int, std::string> rows;
        for (const std::string& row : Split(outsider.Run("select id, name from o")))
            rows[std::stoi(row)] = row.substr(row.find('|') + 1);
        return rows;
    }
    int IdAt(uint32_t row) const { return std::atoi(TextAt(row, 0).c_str()); }
    uint32_t PickVisibleRow() {
        const uint32_t whole = (client.height - 26) / 24;
        return grid.GetTopRowNumber() +
               static_cast<uint32_t>(Pick(std::min(whole, grid.GetRowCount())));
    }

    uint32_t PickOtherRow() {
        uint32_t row = PickVisibleRow();
        while (row == grid.GetSelectedRowNumber())
            row = PickVisibleRow();
        return row;
    }

    // Rows without a gap, as they are in the database.
    void Check() {
        const std::map<int, std::string> stored = ReadTable();
        std::vector<std::pair<int, std::string>> differing;
        std::ranges::set_symmetric_difference(stored, table, std::back_inserter(differing));
        EXPECT_EQ(differing, decltype(differing)());
        EXPECT_TRUE(query.Refresh()) << TellErrors(query);
        HandleMessages();
        ASSERT_GT(grid.GetRowCount(), 10u);
        auto row = table.find(IdAt(0));
        for (uint32_t i = 0; i < grid.GetRowCount() && row != table.end(); ++i, ++row) {
            ASSERT_EQ(IdAt(i), row->first) << i;
            ASSERT_EQ(TextAt(i, 1), row->second) << i;
        }
        EXPECT_LE(grid.GetRowCount(), 50u);
        EXPECT_LE(grid.GetTopRowNumber() + (client.height - 26) / 24, grid.GetRowCount());
        ExpectPainted();
    }

    std::string Scroll() {
        constexpr int kCodes[] = {SB_LINEUP,   SB_LINEDOWN, SB_PAGEUP,
                                  SB_PAGEDOWN, SB_BOTTOM,   SB_TOP};
        const int way = Pick(9);
        if (way < 6) {
            const int times = 1 + Pick(8);
            for (int i = 0; i < times; ++i)
                Sheet::Scroll(kCodes[way]);
            return "scrolled by " + std::to_string(way);
        }
        query.GetRowCount(true);
        grid.UpdateVerticalScrollbars();
        const int place = Pick(table.size() - 20);
        Sheet::Scroll(MAKELONG(SB_THUMBPOSITION, place));
        // Those that others have deleted keep their places.
        const auto top = table.find(IdAt(grid.GetTopRowNumber()));
        EXPECT_LE(std::distance(table.begin(), top), place);
        EXPECT_GE(std::distance(table.begin(), top), place - holes);
        return "dropped the thumb at " + std::to_string(place);
    }

    std::string Edit() {
        const uint32_t row = PickVisibleRow();
        const int id = IdAt(row);
        Click(row, 1);
        Press({VK_F2});
        PressTogether({VK_CONTROL, 'A'});
        const std::string text = "text" + std::to_string(++texts);
        Type(text);
        std::string how = " and ";
        if (Pick(3) == 0)
            how += Scroll();  // the row may even leave the grid
        if (Pick(3) == 0) {
            Press({VK_ESCAPE, VK_ESCAPE});
            query.CancelUpdate();
            return "gave up " + std::to_string(id);
        }
        table[id] = text;
        const bool isLast = id == table.rbegin()->first;
        how += Pick(2) && !isLast ? " went down" : " clicked";
        if (how.ends_with("down"))
            Press({VK_DOWN});
        else
            Click(PickOtherRow(), 1);
        Press({VK_ESCAPE});
        EXPECT_TRUE(query.GetEditMode() == VDSEditMode::None || query.Update())
            << TellErrors(query);
        return "edited " + std::to_string(id) + how;
    }

    std::string Add() {
        query.Add();
        HandleMessages();
        Press({VK_TAB});
        const std::string text = "new" + std::to_string(++texts);
        grid.SetSelectedColumnNumber(1);
        Type(text);
        table[table.rbegin()->first + 1] = text;
        Press({VK_UP, VK_ESCAPE});
        return "added " + text;
    }

    std::string Delete() {
        const uint32_t row = PickVisibleRow();
        const int id = IdAt(row);
        Click(row, 0);
        query.Move(grid.GetDataTrackRow() ? query.GetCurrentRow() : 1, true, VDSMoveType::Absolute,
                   true);
        const int deleted = grid.GetDataTrackRow() ? id : table.begin()->first;
        EXPECT_TRUE(query.Delete()) << TellErrors(query);
        table.erase(deleted);
        return "deleted " + std::to_string(deleted);
    }

    std::string LetOthersWrite() {
        const int id = std::next(table.begin(), Pick(table.size()))->first;
        const std::string number = std::to_string(id);
        if (Pick(2)) {
            outsider.Run("delete from o where id = " + number);
            table.erase(id);
            ++holes;
            return "others deleted " + number;
        }
        table[id] = "others" + std::to_string(++texts);
        outsider.Run("update o set name = '" + table[id] + "' where id = " + number);
        return "others changed " + number;
    }

    std::string Step() {
        switch (Pick(8)) {
        case 0:
        case 1: return Scroll();
        case 2: return Add();
        case 3: return Delete();
        case 4: return LetOthersWrite();
        default: return Edit();
        }
    }

    std::mt19937 random{GetParam()};
    std::map<int, std::string> table;
    int texts = 0;
    int holes = 0;
};

TEST_P(WindowGridTest, EachEditIsInItsRow) {
    Check();
    std::string steps;
    for (int i = 0; i < 40 && !HasFailure(); ++i) {
        steps += Step() + "\n";
        SCOPED_TRACE(steps);
        Check();
    }
}

INSTANTIATE_TEST_SUITE_P(, WindowGridTest, testing::Range(0u, 6u));

// Whatever the program, the view and others do between two letters.
TEST_F(BoundGridTest, ANumberIsTypedOnAfterItsRowsWereReadAgain) {
    Open(4, true);
    grid.CreateMaskedTextBoxEditor()->SetInputMask("#####");
    for (const bool isLive : {false, true}) {
        grid.SetLiveEditMode(isLive);
        Click(0, 2);
        Press({VK_F2});
        PressTogether({VK_CONTROL, 'A'});
        for (const char* digit : {"1", "2", "3"}) {
            Type(digit);
            EXPECT_TRUE(query.Update() && query.Open() && query.MoveFirst()) << TellErrors(query);
        }
        EXPECT_EQ(outsider.Run("select amount from o where id = 1"), "123");
    }
}

// As a timer does that adds up all rows, while a handler corrects what is stored.
TEST_F(BoundGridTest, TypingGoesOnAtItsPlaceWhenOtherRowsWereShown) {
    Open(4, true);
    Events events;
    events.On<VValidateDataEventData>(query, ValidateDataEvent, [this](auto& data) {
        VString name = query["name"].GetValue().GetCHAR();
        name.ToUppercase();
        return data.Perform && query["name"].SetValue(name);
    });
    const struct {
        const char* mask;  // what is typed takes the next place there
        uint32_t column;
        const char *first, *second, *third, *stored;
    } cases[] = {{"", 1, "ad", "b", "c", "ABCD"},
                 {"?????", 1, "ad", "b", "c", "ABC"},
                 {"#####", 2, "14", "2", "3", "123"}};
    for (const bool isLive : {false, true})
        for (const auto& [mask, column, first, second, third, stored] : cases) {
            if (*mask)
                grid.CreateMaskedTextBoxEditor()->SetInputMask(mask);
            else
                grid.CreateTextBoxEditor();
            grid.SetLiveEditMode(isLive);
            Click(1, column);
            Press({VK_F2});
            PressTogether({VK_CONTROL, 'A'});
            Type(first);
            Press({VK_LEFT});
            for (const char* letter : {second, third}) {
                Type(letter);
                for (bool isRow = query.MoveFirst(); isRow;)
                    isRow = query.MoveNext();
                query.Move(2, true, VDSMoveType::Absolute, true);
            }
            const std::string name = column == 1 ? "name" : "amount";
            EXPECT_EQ(outsider.Run("select " + name + " from o where id = 2"), stored) << isLive;
        }
}

struct TypingGridTest : BoundGridTest, testing::WithParamInterface<unsigned> {
    int Pick(int count) { return static_cast<int>(random() % count); }
    std::string Disturb(int id) {
        switch (Pick(11)) {
        case 0: query.Refresh(); return " refreshed";
        case 1: query.RefreshTargets(); return " shown again";
        case 2: Scroll(SB_PAGEDOWN); return " down";
        case 3: Scroll(SB_PAGEUP); return " up";
        case 4: Scroll(SB_BOTTOM); return " to the end";
        case 5:
            query.BeginReading();
            query.MoveFirst();
            query.MoveNext();
            query.EndReading();
            return " read in passing";
        case 6: {
            const int other = (id + kRows / 2) % kRows + 1;  // which the person doesn't edit next
            texts[other] = std::to_string(Pick(100));
            outsider.Run("update o set " + column + " = '" + texts[other] +
                         "' where id = " + std::to_string(other));
            return " others changed " + std::to_string(other);
        }
        case 7: EXPECT_TRUE(transaction.Rollback()); return " rolled back";
        case 8: {
            const int32_t row = query.GetCurrentRow();
            EXPECT_TRUE(query.GetEditMode() == VDSEditMode::None || query.Update());
            query.Open();
            query.Move(row, true, VDSMoveType::Absolute, true);
            return " opened anew";
        }
        case 9: {
            const int32_t row = query.GetCurrentRow();
            for (int i = 0; i < 3; ++i)
                query.MoveNext();
            query.Move(row, true, VDSMoveType::Absolute, true);
            return " others shown";
        }
        default: return "";
        }
    }

    static constexpr int kRows = 100;
    std::mt19937 random{GetParam()};
    std::string column = "name";
    std::map<int, std::string> texts;
};

TEST_P(TypingGridTest, LettersStandWhereTheyWereTyped) {
    Open(kRows, Pick(2), Pick(2) * 40);
    query.SetAutoRefresh(Pick(2));
    const bool isLive = Pick(2);
    grid.SetLiveEditMode(isLive);
    const bool isMasked = Pick(2);
    if (isMasked) {
        grid.CreateMaskedTextBoxEditor()->SetInputMask("#####");
        column = "amount";
    }
    for (int id = 1; id <= kRows; ++id)
        texts[id] = isMasked ? std::to_string(10 * id) : "n" + std::to_string(id);
    std::string steps;
    for (int round = 0; round < 25 && !HasFailure(); ++round) {
        const uint32_t row = grid.GetTopRowNumber() + static_cast<uint32_t>(Pick(8));
        const int id = std::atoi(TextAt(row, 0).c_str());
        steps += "\nrow " + std::to_string(id);
        Click(row, 1 + isMasked);
        if (!isLive)
            Press({VK_F2});
        PressTogether({VK_CONTROL, 'A'});
        std::string& typed = texts[id];
        typed.clear();
        for (int i = 0; i < 4; ++i) {
            typed += static_cast<char>((isMasked ? '1' : 'a') + Pick(9));
            Type(typed.substr(i));
            steps += Disturb(id);
            EXPECT_EQ(grid.GetEditor()->GetText(), typed.c_str()) << steps;
        }
        if (Pick(2))
            Press({VK_RETURN});
        EXPECT_TRUE(query.GetEditMode() == VDSEditMode::None || query.Update())
            << steps << TellErrors(query);
        if (!isLive)
            Press({VK_ESCAPE});
    }
    std::string all;
    for (const auto& [id, text] : texts)
        all += (id > 1 ? " " : "") + text;
    EXPECT_EQ(outsider.Run("select " + column + " from o order by id"), all) << steps;
}

INSTANTIATE_TEST_SUITE_P(, TypingGridTest, testing::Range(0u, 8u));

}  // namespace
