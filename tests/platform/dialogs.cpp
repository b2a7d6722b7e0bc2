/*
 * Acts as a person at the keyboard or mouse towards dialogs and message boxes, and checks focus,
 * noted commands, results and whether the owner is enabled. Open and RunModal give the system one
 * shared procedure, Handle, which forwards messages to a Handler known by its address. Tests of
 * modeless dialogs queue input and then call Serve, which works through it. A modal call blocks,
 * so what shall happen inside it is arranged before, with WhenOpen or AnswerDialogs. The last test
 * runs the DialogTest cases again in a child process while a virtual display exists.
 */
#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <gtest/gtest.h>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "commdlg.h"
#include "on-system.h"
#include "testing.h"
#include "virtual-display.h"
#include "windows.h"

namespace {

TEST(FileTitle, IsTheNameWithoutItsFolder) {
    // A positive result is the size the title needs with its terminator: "Quarters.txt" has 12
    // characters, so 13 don't fit the 12 bytes of title. A negative one says that the path names
    // no file, as with a folder, an empty path or a wildcard.
    struct {
        const char* path;
        SHORT result;
        const char* title;
    } cases[] = {
        {"C:\\orders\\May.txt", 0, "May.txt"},
        {"a/b", 0, "b"},
        {"C:x", 0, "x"},
        {"C:\\Quarters.txt", 13, ""},
        {"C:\\dir\\", -1, ""},
        {"", -1, ""},
        {"*.txt", -1, ""},
    };
    for (auto& c : cases) {
        char title[12] = "";
        EXPECT_EQ(GetFileTitle(c.path, title, sizeof title), c.result) << c.path;
        EXPECT_STREQ(title, c.title) << c.path;
    }
}

TEST(FileTitle, MayHoldABackslashAsTrailByte) {
    // In code page 932 the byte 0x95 leads a character of two bytes, and here its second byte is
    // 0x5C, the code of the backslash. A search byte by byte would take it for a separator and
    // return just ".txt".
    ON_SYSTEM({.codePage = 932});
    char title[12];
    EXPECT_EQ(GetFileTitle("C:\\\x95\x5C.txt", title, sizeof title), 0);
    EXPECT_STREQ(title, "\x95\x5C.txt");
}

// --- Dialogs ---

using Handler = std::function<INT_PTR(HWND, UINT, WPARAM, LPARAM)>;

// The handler comes with WM_INITDIALOG.
INT_PTR Handle(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG)
        SetWindowLong(dialog, DWL_USER, lParam);
    // Messages that come before WM_INITDIALOG find zero here and are left to the default handling.
    auto* handler = reinterpret_cast<const Handler*>(GetWindowLong(dialog, DWL_USER));
    return handler ? (*handler)(dialog, message, wParam, lParam) : FALSE;
}

// The dialog keeps the handler's address and not a copy, so the handler must outlive the window.
// Callers therefore hold it in a named variable; a temporary would be gone by the next message.
HWND Open(const char* name, const Handler& handler, HWND owner = nullptr) {
    return CreateDialogParam(GetModuleHandle(nullptr), name, owner, Handle,
                             reinterpret_cast<LPARAM>(&handler));
}

// Returns what EndDialog was given. As the call lasts as long as the dialog, a temporary handler
// such as Note() lives long enough here.
INT_PTR RunModal(const char* name, const Handler& handler, HWND owner = nullptr) {
    return DialogBoxParam(GetModuleHandle(nullptr), name, owner, Handle,
                          reinterpret_cast<LPARAM>(&handler));
}

// As the loop of a program with this dialog.
void Serve(HWND dialog) {
    MSG message;
    // Takes the messages of the whole thread and returns once the queue is empty, instead of
    // waiting for more. IsDialogMessage has to come first: it turns Tab, arrows, Return and Escape
    // into moves and commands, which a plain dispatch would give to the focused control as keys.
    while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE))
        if (!IsDialogMessage(dialog, &message)) {
            TranslateMessage(&message);
            DispatchMessage(&message);
        }
}

int FocusedId() {
    return GetFocus() ? GetDlgCtrlID(GetFocus()) : -1;
}

// Does something once the next loop waits and has the keys, which a busy display may give late.
std::function<void()> whenOpen;
// The timer has no window, so its callback runs from whichever loop of this thread dispatches it,
// also from the one inside a modal call. That callback can't capture anything, hence the variable
// outside. There is one place for an action: a second call before the first has run replaces it.
void WhenOpen(std::function<void()> act) {
    whenOpen = std::move(act);
    SetTimer(nullptr, 0, 1, [](HWND, UINT, UINT_PTR timer, DWORD) {
        // The timer keeps firing, so this is just tried again until a window is active.
        if (!GetActiveWindow())
            return;
        KillTimer(nullptr, timer);
        // The variable is emptied before the action runs, so the action may call WhenOpen itself.
        std::exchange(whenOpen, nullptr)();
    });
}

struct DialogTest : testing::Test {
    DialogTest() {
        // At 0, 0 and 400 by 300 large, so that tests can aim clicks at it.
        owner = CreateWindowEx(0, "STATIC", "owner", WS_POPUP | WS_VISIBLE, 0, 0, 400, 300, nullptr,
                               nullptr, nullptr, nullptr);
    }
    ~DialogTest() override {
        // An answering function may refer to variables of a test that is over, so it is dropped
        // first.
        testing_platform::AnswerDialogs({});
        DestroyWindow(owner);
    }

    // Notes the commands.
    Handler Note() {
        return [this](HWND, UINT message, WPARAM wParam, LPARAM) {
            // The high word holds the notification code, which is zero for a click. What passes is
            // then the bare id, so button 106 adds "106 ".
            if (message == WM_COMMAND && !HIWORD(wParam))
                commands += std::to_string(wParam) + " ";
            return message == WM_INITDIALOG || message == WM_COMMAND;
        };
    }

    HWND owner;
    std::string commands;
};

TEST_F(DialogTest, TheKeyboardReachesEverything) {
    const Handler note = Note();
    const HWND dialog = Open("Order", note, owner);
    ASSERT_TRUE(dialog);
    // The keys of one call belong together, as Shift with Tab; keys one after the other take
    // several calls.
    auto press = [&](std::vector<int> keys) {
        testing_platform::PressKeys(keys);
        Serve(dialog);
        return FocusedId();
    };
    EXPECT_EQ(FocusedId(), 101);
    std::string way;
    for (int i = 0; i < 7; i++)
        way += std::to_string(press({VK_TAB})) + " ";
    // 103 is missing because it forms a group with 102, which Tab enters at one button. After 2
    // the way starts again at 101.
    EXPECT_EQ(way, "102 105 106 1 2 101 102 ");
    EXPECT_EQ(press({VK_SHIFT, VK_TAB}), 101);
    EXPECT_EQ(press({VK_TAB}), 102);
    EXPECT_EQ(IsDlgButtonChecked(dialog, 102), BST_UNCHECKED) << "who only comes by";
    // Arrows move the check along with the focus and stay within the group. With two buttons they
    // wrap: right of 103 is 102, and up from 102 is 103.
    EXPECT_EQ(press({VK_DOWN}), 103);
    EXPECT_EQ(IsDlgButtonChecked(dialog, 103), BST_CHECKED);
    EXPECT_EQ(IsDlgButtonChecked(dialog, 102), BST_UNCHECKED);
    EXPECT_EQ(press({VK_RIGHT}), 102);
    EXPECT_EQ(press({VK_UP}), 103);
    EXPECT_EQ(press({VK_TAB}), 105);
    // Coming back into the group leads to its checked button, 103, and not to its first.
    EXPECT_EQ(press({VK_SHIFT, VK_TAB}), 103);
    EXPECT_EQ(press({VK_MENU, 'N'}), 101);
    EXPECT_EQ(press({VK_MENU, 'P'}), 105);
    EXPECT_EQ(IsDlgButtonChecked(dialog, 105), BST_CHECKED);
    EXPECT_EQ(press({VK_SPACE}), 105);
    EXPECT_EQ(IsDlgButtonChecked(dialog, 105), BST_UNCHECKED);
    // The letter works without Alt, as the focus is on a check box, which has no use for
    // characters.
    EXPECT_EQ(press({'C'}), 102);
    commands.clear();
    press({VK_RETURN});
    press({VK_ESCAPE});
    press({VK_MENU, 'O'});
    press({VK_RETURN});
    press({VK_MENU, VK_F4});
    // Return presses the default button 1, Escape gives 2, and Alt+O presses 106. That button then
    // has the focus, so the next Return is 106 again. Closing with Alt+F4 counts as cancelling, 2.
    EXPECT_EQ(commands, "1 2 106 106 2 ");

    // Without the focus.
    SetFocus(nullptr);
    // With no focus to start from, going backwards begins at the last control and going forwards
    // at the first.
    EXPECT_EQ(press({VK_SHIFT, VK_TAB}), 2);
    SetFocus(nullptr);
    EXPECT_EQ(press({VK_TAB}), 101);
    DestroyWindow(dialog);
}

TEST_F(DialogTest, WithoutControlsHearsOfKeys) {
    const Handler note = Note();
    const HWND dialog = Open("Empty", note, owner);
    // With no control to take it, the focus falls to the dialog itself, and Escape and Return
    // still arrive as 2 and 1.
    EXPECT_EQ(GetFocus(), dialog);
    testing_platform::PressKeys({VK_ESCAPE});
    testing_platform::PressKeys({VK_RETURN});
    Serve(dialog);
    EXPECT_EQ(commands, "2 1 ");
    DestroyWindow(dialog);
}

TEST_F(DialogTest, FocusGoesWhereTheHandlerWantsIt) {
    const Handler handler = [](HWND dialog, UINT message, WPARAM, LPARAM) {
        if (message == WM_INITDIALOG)
            SetFocus(GetDlgItem(dialog, 106));
        // FALSE tells the dialog manager to leave the focus where the handler has put it; TRUE
        // would move it to the first control.
        return FALSE;
    };
    const HWND dialog = Open("Order", handler, owner);
    EXPECT_EQ(FocusedId(), 106);
    DestroyWindow(dialog);
    int focused = 0;
    // The focus has to be read while the modal loop runs, since the dialog is gone when RunModal
    // returns.
    WhenOpen([&] {
        focused = FocusedId();
        EndDialog(GetActiveWindow(), 5);
    });
    EXPECT_EQ(RunModal("Order", handler, owner), 5);
    EXPECT_EQ(focused, 106);
}

TEST_F(DialogTest, ModalOnesEndInManyWays) {
    // Gives the opening dialog a capture to take away, which the answering function checks.
    SetCapture(owner);
    std::string caption;
    // Called after WM_INITDIALOG, as the caption is already the new one. The 106 it returns
    // reaches the handler as a command and comes back through EndDialog as the result.
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& dialog) {
        caption = dialog.caption;
        EXPECT_FALSE(IsWindowEnabled(owner));
        EXPECT_EQ(GetCapture(), nullptr);
        return 106;
    });
    EXPECT_EQ(RunModal(
                  "Order",
                  [&](HWND dialog, UINT message, WPARAM wParam, LPARAM) -> INT_PTR {
                      if (message == WM_INITDIALOG) {
                          EXPECT_FALSE(IsWindowEnabled(owner));
                          SetWindowText(dialog, "Order 5");
                      }
                      if (message == WM_COMMAND && !HIWORD(wParam))
                          EndDialog(dialog, wParam);
                      return FALSE;
                  },
                  owner),
              106);
    EXPECT_EQ(caption, "Order 5");
    EXPECT_TRUE(IsWindowEnabled(owner));
    EXPECT_EQ(GetActiveWindow(), owner);
    // The dialogs that follow in this test must run their own loops, not be answered.
    testing_platform::AnswerDialogs({});

    // Before it is shown.
    for (bool destroys : {false, true}) {
        RunModal(
            "Order",
            [&](HWND dialog, UINT message, WPARAM, LPARAM) -> INT_PTR {
                if (message == WM_INITDIALOG)
                    destroys ? DestroyWindow(dialog) : EndDialog(dialog, 3);
                return TRUE;
            },
            owner);
        EXPECT_TRUE(IsWindowEnabled(owner));
    }

    // By another thread.
    const DWORD thread = GetCurrentThreadId();
    std::thread other;
    WhenOpen([&] {
        // A window can be destroyed only by its own thread, so the other one has the call made
        // there. The pause gives the modal loop time to fall idle, and the call must then wake it.
        other = std::thread([=] {
            Sleep(50);
            testing_platform::CallOnThread(thread, [] { return DestroyWindow(GetActiveWindow()); });
        });
    });
    RunModal("Order", Note(), owner);
    other.join();
    EXPECT_TRUE(IsWindowEnabled(owner));

    // With its program.
    WhenOpen([] { PostQuitMessage(9); });
    RunModal("Order", Note(), owner);
    EXPECT_TRUE(IsWindowEnabled(owner));
    MSG message;
    // The modal loop takes the quit message and has to post it again, or this outer loop would
    // never learn of it and wait on.
    EXPECT_FALSE(GetMessage(&message, nullptr, 0, 0));
    EXPECT_EQ(message.wParam, 9u);
}

// Whichever is opened and ended first.
TEST_F(DialogTest, HoldTheirOwnerTogetherWithThoseOfOtherThreads) {
    // Serves messages while waiting: the other thread's dialog disables and enables a window of
    // this thread, and what it sends there is answered only when this thread looks for messages.
    auto wait = [&](const std::function<bool()>& condition) {
        while (!condition()) {
            Serve(owner);
            Sleep(1);
        }
    };
    // With true, ours opens first, theirs opens inside it, and ours ends first. With false, theirs
    // is there before ours and ends while ours is still open.
    for (const bool comesFirst : {true, false}) {
        std::atomic<HWND> theirs = nullptr;
        std::atomic<bool> hasEnded = false;
        std::thread other;
        auto open = [&] {
            other = std::thread([&] {
                const Handler tell = [&](HWND dialog, UINT message, WPARAM, LPARAM) {
                    if (message == WM_INITDIALOG)
                        theirs = dialog;
                    return message == WM_INITDIALOG;
                };
                RunModal("Empty", tell, owner);
                hasEnded = true;
            });
            wait([&] { return theirs.load(); });
        };
        auto end = [&] {
            // Only asks the dialog to end. Joining at once would stop this thread from serving
            // messages while the other may still need it, so hasEnded is awaited first.
            EndDialog(theirs, 1);
            wait([&] { return hasEnded.load(); });
            other.join();
        };
        if (!comesFirst)
            open();
        const Handler act = [&](HWND dialog, UINT message, WPARAM, LPARAM) {
            // Posted, so that the rest happens in the running modal loop and not during
            // initialization.
            if (message == WM_INITDIALOG)
                PostMessage(dialog, WM_APP, 0, 0);
            if (message == WM_APP) {
                comesFirst ? open() : end();
                EXPECT_FALSE(IsWindowEnabled(owner));
                EndDialog(dialog, 1);
            }
            return message == WM_INITDIALOG;
        };
        RunModal("Empty", act, owner);
        // If ours came first, theirs is still open and holds the owner disabled; otherwise ours
        // was the last.
        EXPECT_EQ(IsWindowEnabled(owner), !comesFirst);
        if (comesFirst)
            end();
        EXPECT_TRUE(IsWindowEnabled(owner));
    }
}

TEST_F(DialogTest, MessageBoxesAreDialogs) {
    testing_platform::PressKeys({VK_SHIFT});  // there is a person
    // Boxes without a Cancel button ignore Escape, so Return then presses the default: Yes/No with
    // the second button as default gives IDNO. A lone OK button is what Escape means, too.
    struct {
        UINT style;
        int focused;
        int answer;  // to Escape, and to Enter where that does nothing
    } cases[] = {
        {MB_OK, IDOK, IDOK},
        {MB_OKCANCEL | MB_DEFBUTTON2, IDCANCEL, IDCANCEL},
        {MB_ABORTRETRYIGNORE | MB_DEFBUTTON2, IDRETRY, IDRETRY},
        {MB_YESNOCANCEL | MB_ICONQUESTION, IDYES, IDCANCEL},
        {MB_YESNO | MB_DEFBUTTON2, IDNO, IDNO},
    };
    for (auto& c : cases) {
        int focused = 0;
        WhenOpen([&] {
            char type[20] = "";
            GetClassName(GetActiveWindow(), type, sizeof type);
            EXPECT_STREQ(type, "#32770");
            EXPECT_FALSE(IsWindowEnabled(owner));
            focused = FocusedId();
            testing_platform::PressKeys({VK_ESCAPE});
            testing_platform::PressKeys({VK_RETURN});
        });
        // There is no owner given; MB_TASKMODAL is what disables the windows of this thread, the
        // test's owner among them.
        EXPECT_EQ(MessageBox(nullptr, "Save the order?", "Orders", c.style | MB_TASKMODAL),
                  c.answer);
        EXPECT_EQ(focused, c.focused);
        EXPECT_TRUE(IsWindowEnabled(owner));
        EXPECT_EQ(GetActiveWindow(), owner);
        // Where Escape has ended the box, the Return after it is left over and must not reach the
        // next one.
        testing_platform::Settle();
    }
}

TEST_F(DialogTest, PagesBelongToTheirDialog) {
    const Handler note = Note();
    const HWND dialog = Open("Notes", note, owner);
    ASSERT_TRUE(Open("Page", note, dialog));
    auto press = [&](std::vector<int> keys) {
        testing_platform::PressKeys(keys);
        Serve(dialog);
        return FocusedId();
    };
    SetFocus(GetDlgItem(dialog, 104));
    // Tab walks from the outer dialog into the page as if its controls were the dialog's own.
    EXPECT_EQ(press({VK_TAB}), 201);
    press({VK_RETURN});
    EXPECT_EQ(press({VK_TAB}), 202);
    press({VK_RETURN});
    press({VK_MENU, 'B'});
    // Two have this letter.
    EXPECT_EQ(press({VK_MENU, 'F'}), 102);
    EXPECT_EQ(press({VK_MENU, 'F'}), 103);
    // Return presses 201 while it has the focus. On 202 it falls back to the outer dialog's
    // default button, 104. Alt+B finds 201 inside the page, and the shared letter F moves the
    // focus without pressing anything.
    EXPECT_EQ(commands, "201 104 201 ");

    // One that isn't a child by its style has no parent.
    const HWND guest = CreateWindowEx(0, "EDIT", "", WS_POPUP | WS_VISIBLE, 0, 0, 20, 20, nullptr,
                                      nullptr, nullptr, nullptr);
    SetParent(guest, dialog);
    SetFocus(guest);
    // There is no result to compare: the key must be served although the way up from the focused
    // window doesn't lead to the dialog.
    press({VK_SPACE});
    DestroyWindow(dialog);
}

TEST_F(DialogTest, TextsOfSeveralLinesTakeReturnAndTabWithControl) {
    const Handler note = Note();
    const HWND dialog = Open("Notes", note, owner);
    testing_platform::Type("one");
    testing_platform::PressKeys({VK_CONTROL, VK_RETURN});
    testing_platform::Type("two");
    testing_platform::PressKeys({VK_CONTROL, VK_TAB});
    testing_platform::Type("three");
    Serve(dialog);
    // Return with Control broke the line and did not press the default button, as it does without
    // Control below.
    EXPECT_EQ(commands, "");
    testing_platform::PressKeys({VK_RETURN});
    Serve(dialog);
    EXPECT_EQ(commands, "104 ");
    char text[100];
    GetWindowText(GetDlgItem(dialog, 101), text, sizeof text);
    EXPECT_STREQ(text, "one\r\ntwo\tthree");
    DestroyWindow(dialog);
}

TEST_F(DialogTest, MayEndInItsHandlers) {
    // The empty entry stands for a click with the mouse.
    const std::vector<int> keys[] = {{VK_RETURN}, {VK_ESCAPE}, {VK_MENU, 'O'}, {}};
    for (auto& pressed : keys) {
        const Handler handler = [](HWND window, UINT message, WPARAM wParam, LPARAM) -> INT_PTR {
            // The window vanishes while IsDialogMessage or the button is still busy with the
            // input, so neither may rely on it afterwards.
            if (message == WM_COMMAND && !HIWORD(wParam))
                DestroyWindow(window);
            return message == WM_INITDIALOG;
        };
        const HWND dialog = Open("Order", handler, owner);
        RECT button;
        GetWindowRect(GetDlgItem(dialog, 106), &button);
        if (pressed.empty())
            testing_platform::Click({button.left + 5, button.top + 5});
        else
            testing_platform::PressKeys(pressed);
        Serve(dialog);
        EXPECT_FALSE(IsWindow(dialog));
        EXPECT_EQ(GetActiveWindow(), owner);
    }
    // A modal one ends with its owner, too.
    WhenOpen([&] {
        // This point lies in the owner's lower right corner. The owner is disabled, so the click
        // must not activate it, which the nested action checks before it destroys the owner and,
        // with it, the dialog.
        testing_platform::Click({390, 290});
        WhenOpen([&] {
            EXPECT_NE(GetActiveWindow(), owner);
            DestroyWindow(owner);
        });
    });
    RunModal("Order", Note(), owner);
    EXPECT_FALSE(IsWindow(owner));
}

TEST_F(DialogTest, MessageBoxesOfAnyTextFitTheScreen) {
    testing_platform::PressKeys({VK_SHIFT});  // there is a person
    RECT screen;
    SystemParametersInfo(SPI_GETWORKAREA, 0, &screen, 0);
    std::string words;
    for (int i = 0; i < 3000; i++)
        words += "word ";
    // 15000 characters that can be wrapped, a line of 1000 without a place to break it, and no
    // text at all.
    for (const std::string& text :
         {words, "Not found:\n" + std::string(1000, 'x'), std::string()}) {
        WhenOpen([&] {
            RECT box, both;
            GetWindowRect(GetActiveWindow(), &box);
            // The box lies wholly on the screen if cutting it with the screen leaves it unchanged.
            EXPECT_TRUE(IntersectRect(&both, &box, &screen) && EqualRect(&both, &box));
            testing_platform::PressKeys({VK_RETURN});
        });
        EXPECT_EQ(MessageBox(owner, text.c_str(), "Orders", MB_OK), IDOK);
    }
}

// There the desktop tells late, and one by one, which window has got the keys.
TEST(DialogsOnADisplay, WorkAlike) {
    VirtualDisplay display;
    ASSERT_TRUE(display.IsThere());
    // The child is this same program. Its filter leaves out the present test, which has another
    // suite name, so it doesn't start itself again and again.
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").string();
    EXPECT_EQ(std::system((program + " --gtest_brief=1 --gtest_filter=DialogTest.*").c_str()), 0);
}

}  // namespace
