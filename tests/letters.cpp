// One text with letters of one to four bytes on its way through all that takes texts.
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <string>

#include "child-test.h"
#include "commctrl.h"
#include "events.h"
#include "queries.h"
#include "testing.h"
#include "vapplication.h"
#include "vbuffer.h"
#include "vbutton.h"
#include "vcolumnheading.h"
#include "vcombobox.h"
#include "vdialog.h"
#include "vfilepath.h"
#include "vform.h"
#include "vgrid.h"
#include "vlabel.h"
#include "vlistbox.h"
#include "vlistview.h"
#include "vmaskedtextbox.h"
#include "vmenu.h"
#include "vmodule.h"
#include "vodbc.h"
#include "vregistry.h"
#include "vrichtextbox.h"
#include "vstatusbar.h"
#include "vtabcontrol.h"
#include "vtooltip.h"
#include "vtreeview.h"
#include "windows.h"

namespace {

// Sends one text through controls, the keyboard, menus, dialogs, resources, the system's stores, a
// child process, files and a database, and compares what comes back. The tests of LettersTest get
// a fresh form, on which Make puts controls; those of Letters do without it. HomeFile and ReadFile
// reach files past the Windows calls, so that both views can be compared. The text has 22 letters
// in 39 bytes, which tells a count of letters from one of bytes.
const char* const kText = "Łukasz Żółć 東京 مرحبا 🙂";

struct LettersTest : testing::Test {
    LettersTest() { EXPECT_TRUE(form.Create(nullptr, VRect(0, 0, 600, 400), kText)); }

    // A control of the form, above the one before.
    template <class Control>
    Control& Make(Control& control, VStyle style = 0) {
        // ASSERT_TRUE would return without a value, which a function returning Control& can't do,
        // so a failure is reported and the test goes on.
        EXPECT_TRUE(control.Create(&form, VRect(10, 10, 400, 100), "",
                                   control.GetDefaultStyle() | style, 0));
        return control;
    }

    VForm form;
};

TEST_F(LettersTest, AreShownByAllControls) {
    EXPECT_EQ(form.GetText(), kText);
    VTextBox field;
    VRichTextBox notes;
    VMaskedTextBox masked;
    VComboBox choice;
    VLabel label;
    VButton button;
    VStatusBar bar;
    // Thirty marks have room for the 22 letters but not for 39 bytes, if each mark takes one. The
    // mask is set before the loop, because the text has to pass through it.
    Make(masked).SetInputMask(VString(std::string(30, '*').c_str()));
    for (VControl* control :
         std::initializer_list<VControl*>{&Make(field), &Make(notes), &masked, &Make(choice),
                                          &Make(label), &Make(button), &Make(bar)}) {
        SCOPED_TRACE(control->GetClassName());
        EXPECT_TRUE(control->SetText(kText));
        EXPECT_EQ(control->GetText(), kText);
    }

    VListBox list;
    Make(list).Add(kText);
    EXPECT_EQ(list.GetText(0), kText);
    choice.Add(kText);
    EXPECT_EQ(choice.GetText(0), kText);
    VTreeView tree;
    EXPECT_EQ(tree.GetText(Make(tree).Add(kText)), kText);
    VListView view;
    // There are two columns because the row below has an empty text of its own and kText in column
    // 1. Heading and cell are then read from the second column.
    Make(view, LVS_REPORT).AddColumn(kText);
    view.AddColumn(kText);
    view.Add("", -1, 0, -1, nullptr, 1, kText);
    EXPECT_EQ(view.GetColumnText(1), kText);
    EXPECT_EQ(view.GetText(0, 1), kText);
    VTabControl tabs;
    Make(tabs).Add(0, kText);
    EXPECT_EQ(tabs.GetText(0), kText);
    VColumnHeading heading;
    Make(heading).Add(0, kText, 100);
    EXPECT_EQ(heading.GetText(0), kText);
    VGrid grid;
    Make(grid).SetColumnCount(1);
    grid.SetRowCount(1);
    grid.SetText(0, 0, kText);
    EXPECT_EQ(grid.GetText(0, 0), kText);
}

TEST_F(LettersTest, AreTyped) {
    VTextBox field;
    VRichTextBox notes;
    VMaskedTextBox masked;
    VComboBox choice;
    Make(masked).SetInputMask(VString(std::string(30, '*').c_str()));
    for (VControl* control :
         std::initializer_list<VControl*>{&Make(field), &Make(notes), &masked, &Make(choice)}) {
        SCOPED_TRACE(control->GetClassName());
        control->SetFocus();
        testing_platform::Type(kText);
        HandleMessages();
        EXPECT_EQ(control->GetText(), kText);
        // The two presses take away 🙂 and the space before it. These are five bytes, but 22 - 2 =
        // 20 letters; deleting single bytes would leave a torn 🙂.
        testing_platform::PressKeys({VK_BACK});
        testing_platform::PressKeys({VK_BACK});
        HandleMessages();
        EXPECT_EQ(control->GetText(), VString(kText).Left(20));
    }

    VGrid grid;
    Make(grid).SetColumnCount(1);
    // The second row gives the Down key a place to go, as leaving the cell is what has to store
    // the text.
    grid.SetRowCount(2);
    grid.SetFocus();
    testing_platform::PressKeys({VK_F2});
    testing_platform::Type(kText);
    testing_platform::PressKeys({VK_DOWN});
    HandleMessages();
    EXPECT_EQ(grid.GetText(0, 0), kText);
}

TEST_F(LettersTest, LeadToWhatBeginsWithThem) {
    Events events;
    const auto typeWithAlt = [](const char* letter) {
        testing_platform::PressKey(VK_MENU);
        testing_platform::Type(letter);
        testing_platform::ReleaseKey(VK_MENU);
        HandleMessages();
    };
    int chosen = 0;
    // The letter after & is the access key. Ł is typed as ł below, so upper and lower case have to
    // match outside of ASCII too.
    auto* popup = new VPopupMenu("&Łódź");
    auto* item = new VMenuItem(300, "M&üll");
    popup->AddItem(item, -1, true);
    VMenu bar;
    bar.AddPopup(popup, -1, true);
    form.SetMenu(&bar);
    events.On(*item, ClickEvent, [&](auto&) { return ++chosen; });
    // Types the item's key from inside the popup's event, since typeWithAlt sends only ł and the ü
    // is meant for the popup.
    events.On(*popup, SelectEvent, [](auto&) {
        testing_platform::Type("ü");
        return false;
    });
    typeWithAlt("ł");
    EXPECT_EQ(chosen, 1);

    VListBox list;
    Make(list);
    // Żary and Żółć share their first letter, so the second one typed has to decide. A search for
    // ż alone could stop at Żary.
    for (const char* text : {"Ärzte", "Łódź", "Żary", "Żółć"})
        list.Add(text);
    list.SetFocus();
    testing_platform::Type("żó");
    HandleMessages();
    EXPECT_EQ(list.GetText(list.GetSelected()), "Żółć");

    VModelessDialog dialog;
    ASSERT_TRUE(dialog.Create(&form, VRect(0, 0, 200, 100), "dialog"));
    VTextBox first, second;
    VLabel label;
    ASSERT_TRUE(first.Create(&dialog, VRect(5, 5, 50, 20)));
    // A label can't take the focus itself, so its access key leads to the control created after
    // it, which is second.
    ASSERT_TRUE(label.Create(&dialog, VRect(5, 30, 50, 20), "&Über"));
    ASSERT_TRUE(second.Create(&dialog, VRect(60, 30, 50, 20), "",
                              second.GetDefaultStyle() | WS_TABSTOP, 0));
    first.SetFocus();
    typeWithAlt("ü");
    EXPECT_TRUE(second.GetFocus());
    // The letter must be used up as an access key and not end in either field.
    EXPECT_EQ(first.GetText() + second.GetText(), "");
}

TEST_F(LettersTest, ComeFromResources) {
    EXPECT_EQ(VString(VResourceID(1)), kText);
    EXPECT_EQ(VString(VMessageID(1, 0)), kText);
    VBuffer bytes;
    EXPECT_TRUE(VApplication::GetExecutableModule().LoadResourceData(VResourceID("Bytes"), &bytes));
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(bytes.GetBuffer()), bytes.GetSize()),
              kText);

    VMenu menu(VResourceID("Main"), nullptr, true, true);
    EXPECT_EQ(menu.GetItem(VResourceID(100), true)->GetText(), kText);
    // Emptied first, so that the check afterwards can't pass on the text that came with the
    // resource.
    menu.GetItem(VResourceID(100), true)->SetText("");
    menu.GetItem(VResourceID(100), true)->SetText(kText);
    EXPECT_EQ(menu.GetItem(VResourceID(100), true)->GetText(), kText);

    VModelessDialog dialog;
    ASSERT_TRUE(dialog.Create(&form, VResourceID("Form")));
    EXPECT_EQ(dialog.GetText(), kText);
    ::SetDlgItemText(dialog.GetHandle(), 200, kText);
    // 200 was just set through the Windows call, while 201 still has the text from the dialog's
    // template.
    for (const int part : {200, 201}) {
        char text[100];
        ::GetWindowText(::GetDlgItem(dialog.GetHandle(), part), text, sizeof text);
        EXPECT_STREQ(text, kText);
    }
}

// Buffers that are too short end with a whole letter.
TEST_F(LettersTest, AreNeverCut) {
    VTextBox field;
    VComboBox choice;
    VStatusBar bar;
    Make(field).SetText(kText);
    Make(choice).Add(kText);
    choice.SetSelected(0);
    Make(bar).SetText(kText);
    VTreeView tree;
    Make(tree).Add(kText);
    VListView view;
    Make(view, LVS_REPORT).AddColumn(kText);
    view.Add(kText);
    VMenu menu(VResourceID("Main"), nullptr, true, true);
    VApplication::SetProfileString("Letters", "Text", kText, "letters.ini");
    // Leaves wParam at 0, which LVM_GETCOLUMN takes as the index of the column. The other two
    // messages name their item in the record.
    const auto ask = [](const VWindow& window, auto message, auto& record) {
        ::SendMessage(window.GetHandle(), message, 0, reinterpret_cast<LPARAM>(&record));
    };
    using Ask = std::function<void(char*, int)>;
    const std::pair<const char*, Ask> cases[] = {
        {"title", [&](char* text, int size) { ::GetWindowText(form.GetHandle(), text, size); }},
        {"field", [&](char* text, int size) { ::GetWindowText(field.GetHandle(), text, size); }},
        {"choice", [&](char* text, int size) { ::GetWindowText(choice.GetHandle(), text, size); }},
        {"bar", [&](char* text, int size) { ::GetWindowText(bar.GetHandle(), text, size); }},
        {"string", [&](char* text, int size) { ::LoadString(nullptr, 1, text, size); }},
        {"menu",
         [&](char* text, int size) {
             ::GetMenuString(menu.GetHandle(), 100, text, size, MF_BYCOMMAND);
         }},
        {"setting",
         [&](char* text, int size) {
             ::GetPrivateProfileString("Letters", "Text", "", text, size, "letters.ini");
         }},
        {"tree",
         [&](char* text, int size) {
             TVITEM item{};
             item.mask = TVIF_TEXT;
             item.hItem = reinterpret_cast<HTREEITEM>(
                 ::SendMessage(tree.GetHandle(), TVM_GETNEXTITEM, TVGN_ROOT, 0));
             item.pszText = text;
             item.cchTextMax = size;
             ask(tree, TVM_GETITEM, item);
         }},
        {"item",
         [&](char* text, int size) {
             LVITEM item{};
             item.mask = LVIF_TEXT;
             item.pszText = text;
             item.cchTextMax = size;
             ask(view, LVM_GETITEM, item);
         }},
        {"column",
         [&](char* text, int size) {
             LVCOLUMN column{};
             column.mask = LVCF_TEXT;
             column.pszText = text;
             column.cchTextMax = size;
             ask(view, LVM_GETCOLUMN, column);
         }},
    };
    const std::string whole = kText;
    for (const auto& [name, copy] : cases)
        for (size_t size = 1; size <= whole.size() + 1; ++size) {
            SCOPED_TRACE(name + std::string(" ") + std::to_string(size));
            size_t fitting = size - 1;
            // Bytes of the form 10xxxxxx continue a letter in UTF-8, so a cut in front of one
            // moves back to the letter's start. For size 2, fitting is 1, inside Ł, and goes to 0;
            // for size 3 it stays 2, and Ł fits. At size 40 it is 39, where the string's null ends
            // the loop.
            while ((whole[fitting] & 0xC0) == 0x80)
                --fitting;
            // Filled with #, so that a call which writes nothing or leaves out the null fails the
            // comparison.
            std::string buffer(size, '#');
            copy(buffer.data(), static_cast<int>(size));
            ASSERT_STREQ(buffer.c_str(), whole.substr(0, fitting).c_str());
        }
}

// --- Outside of the program ---

std::string HomeFile(const std::string& name) {
    return std::string(std::getenv("HOME")) + "/" + name;
}

// A file that can't be opened gives an empty string, just as an empty file does, so callers have
// to compare the content.
std::string ReadFile(const std::string& file) {
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
}

TEST(Letters, AreKeptByTheSystem) {
    VRegistryKey key;
    ASSERT_TRUE(key.Create(HKEY_CURRENT_USER, VString("Software\\") + kText));
    EXPECT_TRUE(key.SetStringValue(kText, kText));
    EXPECT_EQ(key.GetStringValue(kText), kText);
    EXPECT_TRUE(VApplication::SetProfileString(kText, kText, kText, "letters.ini"));
    EXPECT_EQ(VApplication::GetProfileString(kText, kText, "", "letters.ini"), kText);
    EXPECT_TRUE(VApplication::SetEnvironmentVariable("LETTERS", kText));
    EXPECT_EQ(VApplication::GetEnvironmentVariable("LETTERS"), kText);
    EXPECT_TRUE(VApplication::SetClipboardText(kText));
    EXPECT_EQ(VApplication::GetClipboardText(), kText);
}

// The prefix DISABLED_ keeps it out of a normal run. It is the child's half of the test below and
// writes its own command line to the file that the parent reads.
TEST(Letters, DISABLED_Child) {
    std::ofstream(HomeFile("line")) << VApplication::GetCommandLine().GetAnsiText();
}

TEST(Letters, ReachOtherProgramsOnTheirCommandLines) {
    const std::string command = ChildCommand("Child") + " " + kText;
    STARTUPINFO how{sizeof how};
    PROCESS_INFORMATION child;
    ASSERT_TRUE(::CreateProcess(nullptr, const_cast<char*>(command.c_str()), nullptr, nullptr,
                                FALSE, 0, nullptr, nullptr, &how, &child));
    ::WaitForSingleObject(child.hProcess, INFINITE);
    const std::string line = ReadFile(HomeFile("line"));
    // The line begins with the program and its options, so just the end is compared.
    EXPECT_TRUE(line.ends_with(kText)) << line;
}

// A name has up to 255 bytes on disk, and a path many of them. Each file is meant alone, in any
// letter case.
TEST(Letters, NameFiles) {
    std::string longest;
    // Щ has two bytes, so this stops at 125 letters and exactly 250 bytes. With .bmp a name comes
    // to 254, just within 255.
    while (longest.size() < 250)
        longest += "Щ";
    std::filesystem::create_directories(HomeFile(longest));
    const std::string folder = "C:" + HomeFile(longest) + "/";
    const std::vector<std::string> names = {kText, longest, "Ж", "Я"};
    const auto write = [&](const std::string& path, const std::string& text) {
        const HANDLE file =
            ::CreateFile(path.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, 0, nullptr);
        // ASSERT_NE leaves just this lambda; the test itself goes on with the next file.
        ASSERT_NE(file, INVALID_HANDLE_VALUE) << path;
        DWORD size = 0;
        ::WriteFile(file, text.data(), static_cast<DWORD>(text.size()), &size, nullptr);
        ::CloseHandle(file);
    };
    for (const std::string& name : names) {
        write(folder + name + ".bmp", name);
        EXPECT_EQ(VFilePath((folder + name + ".bmp").c_str()).GetFileName(), name.c_str());
    }
    // Differs from Ж.bmp in letter case alone, so it has to overwrite that file instead of making
    // another.
    write(folder + "ж.BMP", "new");
    for (const std::string& name : names)
        EXPECT_EQ(ReadFile(HomeFile(longest + "/" + name + ".bmp")), name == "Ж" ? "new" : name);
    for (const std::string& name : names) {
        const std::string path = folder + name + ".bmp";
        EXPECT_TRUE(::DeleteFile(path.c_str()));
        EXPECT_FALSE(VFilePath(path.c_str()).Exists());
    }
    // A separate file made for ж.BMP would show here, as it isn't among the names deleted.
    EXPECT_TRUE(std::filesystem::is_empty(HomeFile(longest)));
}

TEST(Letters, AreStoredAndFoundInDatabases) {
    VTransaction connection;
    ASSERT_TRUE(connection.Create("ODBC"));
    connection.SetConnectParams(VString("DATABASE=") + HomeFile("letters.db").c_str());
    ASSERT_TRUE(connection.Connect()) << TellErrors(connection);
    VQuery customers(&connection);
    // Table and column names go beyond ASCII too. varchar(22) is exactly the number of letters in
    // kText, so a limit counted in bytes would be too small for its 39.
    ASSERT_TRUE(customers.Execute("create table \"Kundé\" (id integer primary key, \"Näme\" "
                                  "varchar(22))"))
        << TellErrors(customers);
    customers.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    customers.SetSQL("select * from \"Kundé\"");
    ASSERT_TRUE(customers.Open()) << TellErrors(customers);
    customers.Add();
    customers["Näme"].SetValue(kText);
    EXPECT_TRUE(customers.Update()) << TellErrors(customers);
    // The second pattern has the case of all four letters of Żółć turned around. In the third, _
    // stands for the one letter u, ł has to match Ł, and % spans the rest up to 🙂.
    for (const char* condition :
         {"= 'Łukasz Żółć 東京 مرحبا 🙂'", "like '%żÓŁĆ%'", "like 'ł_kasz%🙂'"}) {
        VQuery found(&connection);
        found.SetSQL(VString("select \"Näme\" from \"Kundé\" where \"Näme\" ") + condition);
        ASSERT_TRUE(found.Open()) << TellErrors(found);
        EXPECT_TRUE(found.MoveFirst()) << condition;
        EXPECT_EQ(found.GetValue(1).GetCHAR(), kText);
    }
}

}  // namespace
