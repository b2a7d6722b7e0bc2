#include "vcommondialog.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>

#include "commctrl.h"
#include "commdlg.h"
#include "events.h"
#include "on-system.h"
#include "testing.h"
#include "vdialog.h"
#include "vform.h"
#include "windows.h"

namespace {

namespace fs = std::filesystem;

struct VCommonDialogTest : testing::Test {
    VCommonDialogTest() { EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 300, 200), "form")); }
    ~VCommonDialogTest() override { testing_platform::AnswerDialogs({}); }

    // What the person does once the dialog fetches messages.
    void Then(std::function<void(HWND)> act) {
        acts.push_back(std::move(act));
        if (acts.size() > 1)
            return;
        events.On(form, UserEvent, [this](auto&) {
            HandleMessages();
            const HWND dialog = ::GetActiveWindow();
            for (const auto& each : std::exchange(acts, {}))
                each(dialog);
            return true;
        });
    }
    void Start() { VWindow::PostUserEvent(&form, 1); }

    VForm form;
    Events events;
    std::vector<std::function<void(HWND)>> acts;
};

struct VFileDialogTest : VCommonDialogTest {
    VFileDialogTest() {
        fs::create_directories(home / "orders/old");
        for (const char* name : {"a b.txt", "c.txt", "d.ord"})
            std::ofstream(home / "orders" / name) << name;
        dialog.SetInitialDirectory("C:" + Outward(home / "orders"));
        dialog.SetOwner(&form);
    }
    static VString Outward(const fs::path& path) {
        std::string text = path;
        std::replace(text.begin(), text.end(), '/', '\\');
        return text.c_str();
    }
    VString PathOf(const char* name) const { return "C:" + Outward(home / "orders" / name); }

    static HWND Find(HWND dialog, const char* type) {
        return ::FindWindowEx(dialog, nullptr, type, nullptr);
    }
    static std::string TextOf(HWND list, int item) {
        char text[100] = "";
        LVITEM read{LVIF_TEXT};
        read.pszText = text;
        read.cchTextMax = sizeof text;
        ::SendMessage(list, LVM_GETITEMTEXT, item, reinterpret_cast<LPARAM>(&read));
        return text;
    }
    void Enter(const char* name, int button = IDOK) {
        Then([=](HWND window) {
            ::SetWindowText(Find(window, "EDIT"), name);
            ::SendMessage(window, WM_COMMAND, button, 0);
        });
    }

    const fs::path home = std::getenv("HOME");
    VFileDialog dialog;
};

TEST_F(VFileDialogTest, ShowsFilesAndTellsWhichWasChosen) {
    const VFileFilter filters[] = {{"Texts", "*.txt;*.doc"}, {"All", "*.*"}, {nullptr, "*"}};
    dialog.SetFilterList(filters);
    dialog.SetTitle("Open a letter");
    dialog.SetButtonLabel("Take");
    Then([&](HWND window) {
        char text[30];
        ::GetWindowText(window, text, sizeof text);
        EXPECT_STREQ(text, "Open a letter");
        ::GetWindowText(::GetDlgItem(window, IDOK), text, sizeof text);
        EXPECT_STREQ(text, "Take");
        EXPECT_EQ(::GetFocus(), Find(window, "EDIT"));
        const HWND list = Find(window, "SysListView32");
        ASSERT_EQ(::SendMessage(list, LVM_GETITEMCOUNT, 0, 0), 3);
        EXPECT_EQ(TextOf(list, 0), "old");
        EXPECT_EQ(TextOf(list, 1), "a b.txt");
        EXPECT_EQ(dialog.GetDialog()->GetHandle(), window);
        EXPECT_FALSE(dialog.SetOwner(nullptr));
    });
    Enter("c.txt");
    Start();
    EXPECT_TRUE(dialog.PromptForOpen());
    EXPECT_EQ(dialog.GetFilePath().CompareToSelf(PathOf("c.txt")), 0);
    EXPECT_TRUE(dialog.SetOwner(&form));
    EXPECT_FALSE(dialog.Abort());
}

TEST_F(VFileDialogTest, TakesSeveralFilesUnlessAHandlerRefuses) {
    dialog.SetMultiSelect(true);
    int refused = 0;
    events.On(dialog, CloseEvent, [&](auto& data) {
        data.result = refused++ == 0;
        return true;
    });
    Enter("\"a b.txt\" \"c.txt\"");
    Then([&](HWND window) {
        EXPECT_TRUE(::IsWindow(window) && refused == 1);
        ::SendMessage(window, WM_COMMAND, IDOK, 0);
    });
    Start();
    EXPECT_TRUE(dialog.PromptForOpen());
    ASSERT_EQ(dialog.GetFileCount(), 2u);
    EXPECT_EQ(dialog.GetFilePath(0).CompareToSelf(PathOf("a b.txt")), 0);
    EXPECT_EQ(dialog.GetFilePath(1).CompareToSelf(PathOf("c.txt")), 0);
}

TEST_F(VFileDialogTest, AsksBeforeItReplacesAFile) {
    dialog.ChangeStyle(OFN_OVERWRITEPROMPT, true);
    for (const int answer : {IDNO, IDYES}) {
        Enter("c.txt");
        if (answer == IDNO)
            Enter("", IDCANCEL);
        testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& each) {
            if (each.text.empty())
                return 0;  // the dialog itself is used by hand
            EXPECT_EQ(each.text, "c.txt exists already. Do you want to replace it?");
            return answer;
        });
        Start();
        EXPECT_EQ(dialog.PromptForSave(), answer == IDYES);
        EXPECT_EQ(dialog.GetFilePath().GetEmpty(), answer == IDNO);
    }
}

TEST_F(VFileDialogTest, GivesNewFilesTheExtensionOfTheirType) {
    constexpr int kTypes = 407;
    const VFileFilter filters[] = {
        {"Texts", "*.txt"}, {"Tables", "*.csv;*.tab"}, {"All", "*.*"}, {}};
    dialog.SetFilterList(filters);
    events.On<VCommonDialogPromptEventData>(dialog, CommonDialogPromptEvent, [](auto& data) {
        static_cast<OPENFILENAME*>(data.structure)->lpstrDefExt = "txt";
        return false;
    });
    dialog.SetFilePath("new.txt");
    Then([&](HWND window) {
        for (const int type : {1, 2}) {
            ::SendMessage(::GetDlgItem(window, kTypes), CB_SETCURSEL, type, 0);
            ::SendMessage(window, WM_COMMAND, MAKELONG(kTypes, CBN_SELCHANGE), 0);
            char name[20] = "";
            ::GetWindowText(Find(window, "EDIT"), name, sizeof name);
            EXPECT_STREQ(name, "new.csv");
        }
    });
    Enter("other");
    Start();
    EXPECT_TRUE(dialog.PromptForSave());
    EXPECT_EQ(dialog.GetFilePath().CompareToSelf(PathOf("other.csv")), 0);
}

// Disks allow names of 255 bytes, which are 127 letters in many languages.
TEST_F(VFileDialogTest, TakesTheLongestNames) {
    std::string name;
    while (name.size() < 250)
        name += "Щ";
    const fs::path folder = home / name;
    fs::create_directories(folder);
    std::ofstream(folder / (name + ".txt")) << "x";
    dialog.SetInitialDirectory("C:" + Outward(folder));
    for (const bool opens : {true, false}) {
        Then([](HWND window) {
            LVITEM state{LVIF_STATE};
            state.state = state.stateMask = LVIS_SELECTED;
            ::SendMessage(Find(window, "SysListView32"), LVM_SETITEMSTATE, 0,
                          reinterpret_cast<LPARAM>(&state));
            testing_platform::AnswerDialogs([](auto&) { return IDYES; });  // it may be replaced
            ::SendMessage(window, WM_COMMAND, IDOK, 0);
        });
        Start();
        EXPECT_TRUE(opens ? dialog.PromptForOpen() : dialog.PromptForSave());
        EXPECT_EQ(dialog.GetFilePath(), "C:" + Outward(folder / (name + ".txt")));
    }
}

TEST_F(VFileDialogTest, StandsAnyNameAndLostFolders) {
    fs::create_directories(home / "orders/lost/deep");
    for (const char* name : {" w?y .txt", "日.txt"})
        std::ofstream(home / "orders" / name) << name;
    dialog.SetInitialDirectory(PathOf("lost/deep"));
    int refused = 0;
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& each) {
        refused += !each.text.empty();
        return each.text.empty() ? 0 : IDOK;
    });
    const std::string tooLong(300, 'n');
    Enter(tooLong.c_str());
    Then([&](HWND window) {
        fs::remove_all(home / "orders/lost");
        const HWND list = Find(window, "SysListView32");
        ::SendMessage(list, WM_KEYDOWN, VK_BACK, 0);
        const int count = static_cast<int>(::SendMessage(list, LVM_GETITEMCOUNT, 0, 0));
        ASSERT_EQ(count, 6);
        LVITEM state{LVIF_STATE};
        state.state = state.stateMask = LVIS_SELECTED;
        const LVFINDINFO name{LVFI_STRING, " w?y .txt"};  // wherever the language sorts it
        const LRESULT item = ::SendMessage(list, LVM_FINDITEM, -1, reinterpret_cast<LPARAM>(&name));
        ::SendMessage(list, LVM_SETITEMSTATE, item, reinterpret_cast<LPARAM>(&state));
        ::SendMessage(window, WM_COMMAND, IDOK, 0);
    });
    Start();
    EXPECT_TRUE(dialog.PromptForOpen());
    EXPECT_EQ(refused, 1);
    EXPECT_EQ(dialog.GetFilePath().CompareToSelf(PathOf(" w?y .txt")), 0);
}

TEST_F(VFileDialogTest, TakesSelectedFilesAsTheyAre) {
    const auto select = [](HWND window, int item) {
        LVITEM state{LVIF_STATE};
        state.state = state.stateMask = LVIS_SELECTED;
        ::SendMessage(Find(window, "SysListView32"), LVM_SETITEMSTATE, item,
                      reinterpret_cast<LPARAM>(&state));
        HandleMessages();
    };
    for (const char* name : {"C:", "~", "a\nb", "*"}) {
        const fs::path file = home / "orders/old" / name;
        std::ofstream{file};
        dialog.SetFilePath("");
        dialog.SetInitialDirectory(PathOf("old"));
        Then([&](HWND window) {
            select(window, 0);
            ::SendMessage(window, WM_COMMAND, IDOK, 0);
        });
        Start();
        EXPECT_TRUE(dialog.PromptForOpen());
        EXPECT_EQ(dialog.GetFilePath().CompareToSelf("C:" + Outward(file)), 0) << name;
        fs::remove(file);
    }
    // A folder that is selected last is where the person wants to go.
    std::ofstream(home / "orders/old/new.txt") << "new";
    dialog.SetFilePath(PathOf(""));
    Then([&](HWND window) {
        select(window, 2);
        select(window, 0);
        ::SetFocus(::GetDlgItem(window, IDOK));
        ::SendMessage(window, WM_COMMAND, IDOK, 0);
        const HWND files = Find(window, "SysListView32");
        EXPECT_EQ(TextOf(files, 0), "new.txt");

        // They stay selected when the list is sorted in another way.
        select(window, 0);
        NMLISTVIEW heading{};
        heading.hdr = {files, static_cast<UINT_PTR>(::GetDlgCtrlID(files)), LVN_COLUMNCLICK};
        ::SendMessage(window, WM_NOTIFY, heading.hdr.idFrom, reinterpret_cast<LPARAM>(&heading));
        EXPECT_EQ(::SendMessage(files, LVM_GETNEXTITEM, -1, LVNI_SELECTED), 0);
        HandleMessages();
    });
    Enter("../c.txt");
    Start();
    EXPECT_TRUE(dialog.PromptForOpen());
    EXPECT_EQ(dialog.GetFilePath().CompareToSelf(PathOf("c.txt")), 0);
}

TEST_F(VFileDialogTest, TakesNoHalfOfACharacterForAFolder) {
    ON_SYSTEM({.codePage = 932});
    const char name[] = "\x95\\.txt";  // which begins with one character
    std::ofstream(home / "orders/\xE8\xA1\xA8.txt") << "table";
    dialog.SetFilePath(PathOf(name));
    dialog.ChangeStyle(OFN_FILEMUSTEXIST, true);
    Then([](HWND window) { ::SendMessage(window, WM_COMMAND, IDOK, 0); });
    Start();
    EXPECT_TRUE(dialog.PromptForOpen());
    EXPECT_EQ(dialog.GetFilePath().CompareToSelf(PathOf(name)), 0);
}

TEST_F(VFileDialogTest, TellsWhyItRefusesFiles) {
    std::string refused;
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& each) {
        refused += each.text.empty() ? "" : each.text.substr(each.text.rfind('/') + 1) + "\n";
        return each.text.empty() ? 0 : IDOK;
    });
    std::ofstream(home / "top.txt") << "top";
    dialog.SetMultiSelect(true);
    dialog.SetBufferSize(home.native().size() + 20);
    Enter("\"c.txt\" \"~/top.txt\"");
    Enter("\"a b.txt\" \"c.txt\" \"d.ord\"");
    Enter("12345678901234567890");
    Enter("", IDCANCEL);
    Start();
    EXPECT_FALSE(dialog.PromptForOpen());
    EXPECT_EQ(refused, "top.txt can't be chosen as well: it lies in another folder.\n"
                       "a b.txt and the others are too many files at a time.\n"
                       "12345678901234567890 has too long a path for this program.\n");
}

TEST_F(VFileDialogTest, LetsHandlersDecideHowAPromptEnded) {
    events.On<VCommonDialogPromptEventData>(dialog, CommonDialogPromptEvent, [](auto& data) {
        data.success = 0;
        return !data.before;
    });
    Enter("c.txt");
    Start();
    EXPECT_FALSE(dialog.PromptForOpen());
    EXPECT_TRUE(dialog.GetFilePath().GetEmpty());
    Then([&](HWND) { EXPECT_TRUE(dialog.Abort()); });
    Start();
    EXPECT_FALSE(dialog.PromptForOpen());
}

// --- Their objects ---

TEST_F(VCommonDialogTest, UsesTheProgramsOwnTemplates) {
    const auto check = [this](auto& dialog, auto prompt) {
        dialog.SetOwner(&form);
        dialog.SetTemplateID(VResourceID("Nowhere"));
        EXPECT_FALSE(prompt());
        EXPECT_EQ(dialog.GetError(), CDERR_FINDRESFAILURE);
        dialog.SetTemplateID(VResourceID("OwnDialog"));
        testing_platform::AnswerDialogs([](const testing_platform::ModalDialog&) { return IDOK; });
        EXPECT_TRUE(prompt());
    };
    VColorDialog color;
    check(color, [&] { return color.Prompt(); });
    VFontDialog font;
    check(font, [&] { return font.Prompt(); });
    VPageSetupDialog setup;
    check(setup, [&] { return setup.Prompt(); });
    VPrintDialog print;
    print.SetCopies(2);
    check(print, [&] { return print.Prompt(); });
    EXPECT_EQ(print.GetCopies(), 2);
    VFileDialog file;
    check(file, [&] { return file.SetFilePath("new.txt") && file.PromptForSave(); });
}

template <class Dialog>
struct DialogEndTest : VCommonDialogTest {};

bool Prompt(VFileDialog& dialog) {
    return dialog.PromptForSave();
}
bool Prompt(VFindReplaceDialog& dialog) {
    return dialog.PromptForReplace() && false;
}
bool Prompt(auto& dialog) {
    return dialog.Prompt();
}

using AllDialogs = testing::Types<VFileDialog, VColorDialog, VFontDialog, VFindReplaceDialog,
                                  VPageSetupDialog, VPrintDialog>;
TYPED_TEST_SUITE(DialogEndTest, AllDialogs);

TYPED_TEST(DialogEndTest, ObjectsMayBeDeletedInTheirEvents) {
    for (const VEventID event :
         {CommonDialogPromptEvent, VEvents::CreateEvent, MessageHookEvent, DestroyEvent})
        for (const int time : {1, 2}) {
            auto dialog = std::make_unique<TypeParam>();
            dialog->SetOwner(&this->form);
            int count = 0;
            this->events.On(*dialog, event, [&](auto&) {
                if (++count == time)
                    dialog.reset();
                return false;
            });
            this->Then([&](HWND window) {
                EXPECT_FALSE(dialog && Prompt(*dialog)) << "one is open";
                ::SendMessage(window, WM_COMMAND, IDCANCEL, 0);
            });
            this->Start();
            EXPECT_FALSE(Prompt(*dialog));
            HandleMessages();
            EXPECT_TRUE(this->form.GetEnabled());
        }
}

// --- Colours ---

TEST_F(VCommonDialogTest, GivesTheColourThatWasMixed) {
    VColorDialog dialog;
    dialog.SetColor(VColorValue::Red);
    VArray<VColor> own;
    own.SetCount(2);
    own[1] = VColorValue::Blue;
    dialog.SetCustomColorList(own);
    dialog.SetOwner(&form);
    const auto type = [](HWND window, int part, const char* value) {
        ::SetWindowText(::GetDlgItem(window, part), value);
    };
    constexpr int kBasicColors = 421, kRed = 426, kGreen = 427, kKeepColor = 429;
    events.On<VCreateEventData>(dialog, VEvents::CreateEvent, [&](auto& data) {
        data.focusWindow = ::GetDlgItem(dialog.GetDialog()->GetHandle(), kGreen);
        return true;
    });
    Then([&](HWND window) {
        EXPECT_EQ(::GetFocus(), ::GetDlgItem(window, kGreen));
        char text[10];
        ::GetWindowText(::GetDlgItem(window, kRed), text, sizeof text);
        EXPECT_STREQ(text, "255");
        type(window, kRed, "18");
        type(window, kGreen, "999");
        ::SendMessage(window, WM_COMMAND, kKeepColor, 0);
        ::SendMessage(window, WM_COMMAND, IDOK, 0);
    });
    Start();
    EXPECT_TRUE(dialog.Prompt());
    EXPECT_EQ(dialog.GetColor().GetRGB(), RGB(18, 255, 0));
    EXPECT_EQ(dialog.GetCustomColorList()[0].GetRGB(), RGB(18, 255, 0));
    EXPECT_EQ(dialog.GetCustomColorList()[1].GetRGB(), VColor(VColorValue::Blue).GetRGB());

    // The keys begin at the colour that is shown, and white cells are free for others.
    dialog.SetColor(VColorValue::White);
    own.SetCount(16);
    for (int i = 0; i < own.GetCount(); ++i)
        own[i] = i ? VColorValue::White : VColorValue::Blue;
    dialog.SetCustomColorList(own);
    Then([&](HWND window) {
        type(window, kRed, "18");
        ::SendMessage(window, WM_COMMAND, kKeepColor, 0);
        ::SendMessage(::GetDlgItem(window, kBasicColors), WM_KEYDOWN, VK_LEFT, 0);
        ::SendMessage(::GetDlgItem(window, kBasicColors), WM_KEYDOWN, VK_RIGHT, 0);
        ::SendMessage(window, WM_COMMAND, IDOK, 0);
    });
    Start();
    EXPECT_TRUE(dialog.Prompt());
    EXPECT_EQ(dialog.GetColor().GetRGB(), RGB(255, 255, 255));
    EXPECT_EQ(dialog.GetCustomColorList()[0].GetRGB(), own[0].GetRGB());
    EXPECT_EQ(dialog.GetCustomColorList()[1].GetRGB(), RGB(18, 255, 255));
}

// --- Fonts ---

TEST_F(VCommonDialogTest, GivesTheFontThatWasChosen) {
    VFontDialog dialog;
    dialog.SetMinimumPointSize(20);
    dialog.SetMaximumPointSize(8);
    EXPECT_EQ(dialog.GetMinimumPointSize(), 8);
    dialog.SetMaximumPointSize(30);
    dialog.ChangeStyle(CF_LIMITSIZE | CF_EFFECTS, true);
    dialog.SetColor(VColorValue::Red);
    constexpr int kFaces = 461, kStyles = 462, kSizes = 463, kUnderline = 466, kSample = 468;
    const auto choose = [](HWND window, int list, const char* text) {
        const HWND part = ::GetDlgItem(window, list);
        ::SendMessage(part, CB_SELECTSTRING, -1, reinterpret_cast<LPARAM>(text));
        ::SendMessage(window, WM_COMMAND, MAKELONG(list, CBN_SELCHANGE),
                      reinterpret_cast<LPARAM>(part));
    };
    std::string refused;
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& each) {
        refused += each.text;
        return each.text.empty() ? 0 : IDOK;
    });
    Then([&](HWND window) {
        char face[40] = "";
        ::GetWindowText(::GetDlgItem(window, kFaces), face, sizeof face);
        EXPECT_STREQ(face, "Liberation Serif");
        const HDC dc = ::GetDC(window);
        ::SendMessage(window, WM_CTLCOLORSTATIC, reinterpret_cast<WPARAM>(dc),
                      reinterpret_cast<LPARAM>(::GetDlgItem(window, kSample)));
        EXPECT_EQ(::GetTextColor(dc), RGB(255, 0, 0));
        ::ReleaseDC(window, dc);
        ::SendMessage(::GetDlgItem(window, kUnderline), BM_CLICK, 0, 0);
        ::SetWindowText(::GetDlgItem(window, kSizes), "72");
        ::SendMessage(window, WM_COMMAND, MAKELONG(kSizes, CBN_EDITCHANGE), 0);
        ::SendMessage(window, WM_COMMAND, IDOK, 0);
        choose(window, kSizes, "24");
        ::SendMessage(window, WM_COMMAND, IDOK, 0);
    });
    Start();
    EXPECT_TRUE(dialog.Prompt(&form, "Font of the notes", VFont("12.Liberation Serif.Bold")));
    EXPECT_EQ(refused, "The size has to be between 8 and 30 points.");
    LOGFONT chosen{};
    ASSERT_TRUE(dialog.GetFont().CopyToLogicalFont(&chosen));
    EXPECT_STREQ(chosen.lfFaceName, "Liberation Serif");
    EXPECT_TRUE(chosen.lfUnderline);
    EXPECT_EQ(chosen.lfHeight, -32);

    // What is shown can be taken as it is, also where another font stands in for it.
    Then([&](HWND window) { ::SendMessage(window, WM_COMMAND, IDOK, 0); });
    Start();
    EXPECT_TRUE(dialog.Prompt(&form, "", VFont("12.Arial")));
    EXPECT_STREQ(dialog.GetFont().GetFaceName().GetAnsiText(), "Liberation Sans");

    // Names may be typed in small letters. At first there is the font of the program's windows.
    refused.clear();
    Then([&](HWND window) {
        const auto enter = [&](int list, const char* text) {
            ::SetWindowText(::GetDlgItem(window, list), text);
            ::SendMessage(window, WM_COMMAND, MAKELONG(list, CBN_EDITCHANGE), 0);
        };
        char size[10] = "";
        ::GetWindowText(::GetDlgItem(window, kSizes), size, sizeof size);
        EXPECT_STREQ(size, "8");
        enter(kStyles, "sloping");
        ::SendMessage(window, WM_COMMAND, IDOK, 0);
        enter(kStyles, "bold italic");
        enter(kFaces, "liberation serif");
        ::SendMessage(window, WM_COMMAND, IDOK, 0);
    });
    Start();
    EXPECT_TRUE(dialog.Prompt(&form, "", VFont()));
    EXPECT_EQ(refused, "There is no font style with that name.");
    ASSERT_TRUE(dialog.GetFont().CopyToLogicalFont(&chosen));
    EXPECT_STREQ(chosen.lfFaceName, "Liberation Serif");
    EXPECT_EQ(chosen.lfWeight, FW_BOLD);
}

// --- Printing ---

struct VPrintingDialogTest : VCommonDialogTest {
    static void Enter(HWND window, int part, const char* text) {
        ::SetWindowText(::GetDlgItem(window, part), text);
    }
    static void Choose(HWND window, int list, const char* text) {
        const HWND part = ::GetDlgItem(window, list);
        ::SendMessage(part, CB_SELECTSTRING, -1, reinterpret_cast<LPARAM>(text));
        ::SendMessage(window, WM_COMMAND, MAKELONG(list, CBN_SELCHANGE),
                      reinterpret_cast<LPARAM>(part));
    }
    static void Press(HWND window, int button) {
        ::SendMessage(::GetDlgItem(window, button), BM_CLICK, 0, 0);
    }
    // What the dialogs refuse, a line for each.
    void Note() {
        testing_platform::AnswerDialogs([this](const testing_platform::ModalDialog& each) {
            refused += each.text.empty() ? "" : each.text + "\n";
            return each.text.empty() ? 0 : IDOK;
        });
    }

    static constexpr int kPrinters = 481;
    std::string refused;
};

TEST_F(VPrintingDialogTest, SetsUpPages) {
    constexpr int kPapers = 502, kLandscape = 504, kLeft = 506, kTop = 507;
    VPageSetupDialog dialog;
    EXPECT_FALSE(dialog.GetMetricUnits()) << "in America";
    dialog.SetMetricUnits(true);
    dialog.SetOwner(&form);
    dialog.ChangeStyle(PSD_MINMARGINS, true);
    dialog.SetPageMargins({2000, 1500, 2000, 1050});
    dialog.SetPageMinMargins({500, 1500, 100, 100});
    Note();
    Then([&](HWND window) {
        char text[10];
        ::GetWindowText(::GetDlgItem(window, kTop), text, sizeof text);
        EXPECT_STREQ(text, "15");
        Enter(window, kTop, "0");
        Choose(window, kPapers, "A5");
        Press(window, kLandscape);
        for (const char* left : {"4.9", "x", "190", "25,4"}) {
            Enter(window, kLeft, left);
            Press(window, IDOK);
        }
    });
    Start();
    EXPECT_TRUE(dialog.Prompt());
    EXPECT_EQ(refused, "The margin has to be at least 5.\n"
                       "The margin has to be a number.\n"
                       "The margins leave no room on the paper.\n");
    EXPECT_EQ(dialog.GetPageMargins(), VPageMargins(2540, 0, 2000, 1050));
    EXPECT_EQ(dialog.GetPageSize(), VRect(0, 0, 21000, 14800));
    EXPECT_EQ(VPrinterCanvas(dialog.GetPrinterData()).QueryCapability(HORZSIZE), 210);

    const VPrinterData chosen = dialog.GetPrinterData();
    Then([&](HWND window) {
        Choose(window, kPapers, "A3");
        Press(window, IDCANCEL);
    });
    Start();
    EXPECT_FALSE(dialog.Prompt());
    EXPECT_EQ(dialog.GetPrinterData().GetRawDeviceData(), chosen.GetRawDeviceData());
    EXPECT_EQ(VPrinterCanvas(chosen).QueryCapability(HORZSIZE), 210);
}

TEST_F(VPrintingDialogTest, KeepsPagesInOrder) {
    VPrintDialog dialog;
    dialog.SetFromPage(1);
    dialog.SetToPage(3);
    dialog.SetFirstPage(5);
    const auto pages = [&] {
        return std::vector<int>{dialog.GetFirstPage(), dialog.GetLastPage(), dialog.GetFromPage(),
                                dialog.GetToPage()};
    };
    EXPECT_EQ(pages(), (std::vector{5, 5, 5, 5}));
    dialog.SetLastPage(3);
    EXPECT_EQ(pages(), (std::vector{3, 3, 3, 3}));
}

TEST_F(VPrintingDialogTest, OpensThePrinterForPagesAndCopies) {
    constexpr int kSomePages = 485, kFrom = 486, kTo = 487, kCopies = 488, kCollate = 489;
    const fs::path programs = fs::path(std::getenv("HOME")) / "bin";
    fs::create_directories(programs);
    const auto setPrinters = [&](const char* script) {
        std::ofstream(programs / "lpstat") << "#!/bin/sh\n" << script;
    };
    setPrinters("echo printer Office is idle.\n");
    fs::permissions(programs / "lpstat", fs::perms::owner_all);
    const std::string path = std::getenv("PATH");
    setenv("PATH", (programs.native() + ":" + path).c_str(), true);

    VPrintDialog dialog;
    dialog.SetOwner(&form);
    dialog.SetStyle(0);
    dialog.SetFirstPage(1);
    dialog.SetLastPage(9);
    Note();
    Then([&](HWND window) {
        Press(window, kSomePages);
        Enter(window, kFrom, "4");
        Enter(window, kCopies, "3");
        Press(window, kCollate);
        for (const char* to : {"10", "7"}) {
            Enter(window, kTo, to);
            Press(window, IDOK);
        }
    });
    Start();
    EXPECT_TRUE(dialog.Prompt());
    EXPECT_EQ(refused, "There are the pages 1 to 9, and the first has to come first.\n");
    EXPECT_TRUE(dialog.GetStyle() & PD_PAGENUMS);
    EXPECT_EQ(dialog.GetFromPage(), 4);
    EXPECT_EQ(dialog.GetToPage(), 7);
    EXPECT_EQ(dialog.GetCopies(), 3);
    EXPECT_EQ(dialog.GetSoftwareCopies(), 3u);
    EXPECT_TRUE(dialog.GetCollate() && dialog.GetSoftwareCollate());
    EXPECT_STREQ(dialog.GetPrinterData().GetDeviceName().GetAnsiText(), "PDF");
    EXPECT_TRUE(dialog.GetPrinterCanvas().StartDocument());

    Then([&](HWND window) { Press(window, IDCANCEL); });
    Start();
    EXPECT_FALSE(dialog.Prompt());
    EXPECT_EQ(dialog.GetCopies(), 3) << "and not their square";
    EXPECT_FALSE(dialog.GetPrinterCanvas().GetHandle());

    // Printers on paper make the copies themselves.
    dialog.SetStyle(PD_RETURNIC | PD_USEDEVMODECOPIES);
    Then([&](HWND window) {
        EXPECT_FALSE(::IsWindowEnabled(::GetDlgItem(window, kCopies)));
        Choose(window, kPrinters, "Office");
        Enter(window, kCopies, "2");
        Press(window, IDOK);
    });
    Start();
    EXPECT_TRUE(dialog.Prompt());
    EXPECT_EQ(dialog.GetCopies(), 2);
    EXPECT_EQ(dialog.GetSoftwareCopies(), 1u);
    EXPECT_TRUE(dialog.GetInfoCanvas().GetHandle());
    EXPECT_FALSE(dialog.GetPrinterCanvas().GetHandle());
    EXPECT_STREQ(dialog.GetPrinterData().GetDeviceName().GetAnsiText(), "Office");

    // A printer that has gone is replaced by the person only, the usual one is for new programs.
    setPrinters("echo printer Home is idle.\necho system default destination: Home/quick\n");
    refused.clear();
    Then([&](HWND window) {
        Press(window, IDOK);
        Choose(window, kPrinters, "PDF");
        Press(window, IDOK);
    });
    Start();
    EXPECT_TRUE(dialog.Prompt());
    EXPECT_EQ(refused, "The printer Office can't be found. Choose another one.\n");
    EXPECT_STREQ(dialog.GetPrinterData().GetDeviceName().GetAnsiText(), "PDF");
    VPrintDialog fresh;
    fresh.SetStyle(PD_RETURNDEFAULT);
    EXPECT_TRUE(fresh.Prompt());
    EXPECT_STREQ(fresh.GetPrinterData().GetDeviceName().GetAnsiText(), "Home");
    setenv("PATH", path.c_str(), true);
}

// --- Searching ---

TEST_F(VCommonDialogTest, AsksForEachSearch) {
    VFindReplaceDialog dialog;
    std::string log;
    events.On<VFindReplaceEventData>(dialog, FindReplaceEvent, [&](auto& data) {
        log += std::string(data.findNext     ? "find "
                           : data.replaceAll ? "all "
                                             : "replace ") +
               (data.searchDown ? "down " : "up ") + (data.matchCase ? "case " : "") +
               dialog.GetFindText().GetAnsiText() + "/" + dialog.GetReplaceText().GetAnsiText() +
               ";";
        return false;
    });
    EXPECT_FALSE(dialog.SetBufferSize(50));
    ASSERT_TRUE(dialog.PromptForReplace(&form, "Replace it", "one", "two"));
    HandleMessages();
    const HWND window = dialog.GetModelessDialog()->GetHandle();
    EXPECT_TRUE(dialog.PromptForReplace());
    EXPECT_EQ(dialog.GetModelessDialog()->GetHandle(), window);
    EXPECT_TRUE(form.GetEnabled());
    EXPECT_FALSE(dialog.SetFindText(VString(std::string(200, 'x').c_str())));

    constexpr int kMatchCase = 444, kReplaceAll = 449;
    EXPECT_TRUE(dialog.SetFindText("1"));
    EXPECT_TRUE(dialog.SetReplaceText("2"));
    HandleMessages();
    testing_platform::PressKeys({VK_RETURN});
    HandleMessages();
    ::SendMessage(::GetDlgItem(window, kMatchCase), BM_CLICK, 0, 0);
    ::SendMessage(::GetDlgItem(window, kReplaceAll), BM_CLICK, 0, 0);
    EXPECT_EQ(log, "find down 1/2;all down case 1/2;");

    testing_platform::PressKeys({VK_ESCAPE});
    HandleMessages();
    EXPECT_FALSE(::IsWindow(window));
    EXPECT_FALSE(dialog.GetModelessDialog());
    EXPECT_TRUE(dialog.PromptForFind());
}

}  // namespace
