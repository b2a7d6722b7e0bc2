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

// All three were put off by a day, except for the second one, which is fixed. The first one is put
// off again from a new one, which is for today and so stands before it.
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
    EXPECT_EQ(distances, "2 2 6 0 ");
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

// A file that is linked twice, and written in windows of its own.
struct LinkedNote {
    LinkedNote() {
        std::filesystem::create_directory(folder);
        std::ofstream(folder / "a.note") << "blue\nold";
        form.Create(nullptr, VRect(0, 0, 640, 480), "Board");
        EXPECT_TRUE(board.InitializeContainer());
        for (VOleObject& link : links)
            EXPECT_TRUE(link.CreateLink(&board, ("C:" + (folder / "a.note").string()).c_str()));
        testing_platform::AnswerDialogs([&](const auto&) { return ++asked, answer; });
    }
    ~LinkedNote() { testing_platform::AnswerDialogs(nullptr); }

    static void Write(VOleObject& link, const char* text) {
        EXPECT_TRUE(link.DoVerb(VOleObjectVerb::Open));
        testing_platform::Type(text);
        HandleMessages();
    }
    std::string Read() const {
        std::string paper, text;
        std::ifstream file(folder / "a.note");
        std::getline(std::getline(file, paper), text);
        return text;
    }

    const std::filesystem::path folder = std::filesystem::path(getenv("HOME")) / "shared";
    VForm form;
    VOleContainer board{&form};
    VOleObject links[2];
    int asked = 0, answer = IDNO;
};

// Its folder is gone when it is to be saved, and then there again.
TEST_F(Planner, KeepsANoteOpenThatCannotBeSaved) {
    LinkedNote note;
    VOleObject& link = note.links[0];
    const std::filesystem::path away = note.folder.string() + " away";
    LinkedNote::Write(link, " new");
    std::filesystem::rename(note.folder, away);
    link.SetActive(false);
    EXPECT_EQ(note.asked, 1);
    EXPECT_TRUE(link.GetActive());
    std::filesystem::rename(away, note.folder);
    link.SetActive(false);
    EXPECT_EQ(note.asked, 1);
    EXPECT_FALSE(link.GetActive());
    EXPECT_EQ(note.Read(), "old new");
}

TEST_F(Planner, KeepsWhatAnotherWindowHasSaved) {
    LinkedNote note;
    auto& [first, second] = note.links;
    LinkedNote::Write(first, " first");
    LinkedNote::Write(second, " second");
    first.SetActive(false);
    EXPECT_EQ(note.asked, 0);
    second.SetActive(false);
    EXPECT_EQ(note.asked, 1);
    EXPECT_TRUE(second.GetActive());
    note.answer = IDYES;
    second.SetActive(false);
    EXPECT_FALSE(second.GetActive());
    LinkedNote::Write(second, " third");
    second.SetActive(false);
    EXPECT_EQ(note.Read(), "old first third");
}

TEST_F(Planner, KeepsALinkWhoseWindowIsStillWanted) {
    LinkedNote note;
    VOleObject& link = note.links[0];
    LinkedNote::Write(link, " new");
    std::ofstream(note.folder / "a.note") << "blue\nothers";
    link.Clip(true);
    EXPECT_EQ(note.asked, 1);
    EXPECT_TRUE(link.GetActive());
    note.answer = IDYES;
    link.Clip(true);
    EXPECT_FALSE(link.GetOpened());
    EXPECT_EQ(note.Read(), "others");
}

TEST_F(Planner, LeavesFilesAloneThatAreNoNotes) {
    LinkedNote note;
    const std::filesystem::path file = note.folder / "b.note";
    std::ofstream(file) << "blue\nabc" << '\0' << "def";
    VOleObject link;
    EXPECT_FALSE(link.CreateLink(&note.board, ("C:" + file.string()).c_str()));
    EXPECT_EQ(note.asked, 1);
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
    // Others change what the week shows, which keeps nobody there.
    VQuery(&database).Execute("update a set what = 'Eve' where what = 'Bob'");
    EXPECT_TRUE(days.MoveFirst());
}

}  // namespace
