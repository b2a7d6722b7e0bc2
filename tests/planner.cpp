// The example planner works with itself where there is no display. Here another program looks at
// what it has saved, with the classes that it has registered.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "events.h"
#include "testing.h"
#include "vform.h"
#include "volecontainer.h"
#include "voleobject.h"
#include "vquery.h"
#include "vtransaction.h"
#include "winuser.h"

namespace {

struct Planner : testing::Test {
    static void SetUpTestSuite() {
        const std::filesystem::path program(PLANNER), home = getenv("HOME");
        for (const char* file : {"planner", "calendar.so", "calendar.tlb", "note.so", "week.so"})
            std::filesystem::copy_file(program.parent_path() / file, home / file);
        ASSERT_EQ(std::system((home / "planner").c_str()), 0);
    }
    static VString GetFile(const char* ending) {
        return (std::string("C:") + getenv("HOME") + "/tour" + ending).c_str();
    }
};

// All three were put off by a day, except for the second one, which is fixed.
TEST_F(Planner, ChangesAppointmentsByItsCalendar) {
    VTransaction database;
    database.Create("ODBC");
    database.SetConnectParams("DATABASE=" + GetFile(".db"));
    ASSERT_TRUE(database.Connect());
    VQuery days(&database);
    days.SetSQL("select julianday(day) - (select min(julianday(day)) from appointments) from "
                "appointments order by number");
    ASSERT_TRUE(days.Open());
    std::string distances;
    for (bool isThere = days.MoveFirst(); isThere; isThere = days.MoveNext())
        distances += std::to_string(days[1].GetValue().GetSLONG()) + " ";
    EXPECT_EQ(distances, "0 1 5 ");
}

// The note, which was changed by keys, the calendar, and the note's copy, which was dragged.
TEST_F(Planner, KeepsItsBoardInOneFile) {
    const struct {
        const char* name;
        int x, y;
        const char* text;
    } expected[] = {{"Planner.Note.1", 24, 16, "Ask Jörg for the key of the back door!"},
                    {"Planner.Calendar.1", 216, 16, ""},
                    {"Planner.Note.1", 100, 240, "Ask Jörg for the key of the back door"}};
    VForm form;
    form.Create(nullptr, VRect(0, 0, 640, 480), "Board");
    VOleContainer board(&form);
    const VString file = GetFile(".board");
    ASSERT_TRUE(board.InitializeContainer(&file));
    ASSERT_EQ(board.GetOleObjectCount(), std::size(expected));
    for (unsigned int i = 0; i < std::size(expected); ++i) {
        VOleObject& object = *board.GetOleObject(i);
        EXPECT_EQ(object.GetClass(), expected[i].name);
        EXPECT_NEAR(object.GetRectangle().x, expected[i].x, 1);
        EXPECT_NEAR(object.GetRectangle().y, expected[i].y, 1);
        ASSERT_TRUE(object.DoVerb(VOleObjectVerb::InplaceActivate));
        char text[50] = "";
        ::GetWindowText(::GetWindow(object.GetInplaceWindowHandle(), GW_CHILD), text, sizeof text);
        EXPECT_STREQ(text, expected[i].text);
    }
}

// Its folder is gone when it is to be saved, and then there again.
TEST_F(Planner, KeepsANoteOpenThatCannotBeSaved) {
    const std::filesystem::path home = getenv("HOME"), file = home / "shared/a.note";
    std::filesystem::create_directory(home / "shared");
    std::ofstream(file) << "blue\nold";
    VForm form;
    form.Create(nullptr, VRect(0, 0, 640, 480), "Board");
    VOleContainer board(&form);
    ASSERT_TRUE(board.InitializeContainer());
    VOleObject link;
    ASSERT_TRUE(link.CreateLink(&board, ("C:" + file.string()).c_str()));
    ASSERT_TRUE(link.DoVerb(VOleObjectVerb::Open));
    testing_platform::Type("new ");
    HandleMessages();
    std::filesystem::rename(home / "shared", home / "away");
    int asked = 0;
    testing_platform::AnswerDialogs([&](const auto&) { return ++asked, IDNO; });
    const HWND window = ::GetForegroundWindow();
    ::SendMessage(window, WM_CLOSE, 0, 0);
    EXPECT_EQ(asked, 1);
    ASSERT_TRUE(::IsWindow(window));
    std::filesystem::rename(home / "away", home / "shared");
    ::SendMessage(window, WM_CLOSE, 0, 0);
    EXPECT_EQ(asked, 1);
    EXPECT_FALSE(::IsWindow(window));
    testing_platform::AnswerDialogs(nullptr);
    std::string paper, text;
    std::ifstream saved(file);
    std::getline(std::getline(saved, paper), text);
    EXPECT_EQ(text, "oldnew ");
}

// By its cells, and by keys. Saturday is refused.
TEST_F(Planner, ChangesAppointmentsByTheirWeek) {
    VTransaction database;
    database.Create("ODBC");
    database.SetConnectParams("DATABASE=" + GetFile(".week"));
    ASSERT_TRUE(database.Connect());
    VQuery days(&database);
    days.Execute("create table a (day date check (day <> '2026-03-14'), what varchar(40))");
    days.Execute("insert into a values ('2026-03-10', 'Ann'), ('2026-03-12', 'Bob')");
    days.SetSQL("select * from a");
    days.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);

    VForm form;
    form.Create(nullptr, VRect(50, 50, 720, 200), "Week");
    VOleContainer container(&form);
    ASSERT_TRUE(container.InitializeContainer());
    VOleObject week;
    const VRect place(0, 0, 700, 100);
    week.SetBoundProperty(1, &days);
    ASSERT_TRUE(week.Create(&container, "Planner.Week", &place));
    ASSERT_TRUE(days.Open() && days.MoveFirst());
    HandleMessages();
    const auto cellOf = [&](int weekday) {
        POINT cell{100 * weekday + 50, 30};
        ::ClientToScreen(form.GetHandle(), &cell);
        return cell;
    };
    const auto getDays = [&] {
        VQuery stored(&database);
        stored.SetSQL("select group_concat(strftime('%d', day), ' ') from a");
        return stored.Open() && stored.MoveFirst() ? stored[1].GetValue().GetCHAR() : "";
    };

    testing_platform::Drag(cellOf(4), cellOf(1));
    HandleMessages();
    EXPECT_STREQ(getDays().GetAnsiText(), "10 09");
    EXPECT_STREQ(days["what"].GetValue().GetCHAR().GetAnsiText(), "Bob");
    for (const char* expected : {"10 10", "10 11", "10 12", "10 13", "10 13"}) {
        testing_platform::PressKeys({VK_RIGHT});
        HandleMessages();
        EXPECT_STREQ(getDays().GetAnsiText(), expected);
    }
}

}  // namespace
