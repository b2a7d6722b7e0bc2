// How tests stand in for a person and for the machine around a program.
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "winbase.h"
#include "winuser.h"

#pragma GCC visibility push(default)
namespace testing_platform {

// --- The system: version, code page, locale ---

// What the system says of itself. The library asks while it starts, so a test of another system
// runs in a process of its own: see tests/on-system.h.
struct System {
    DWORD platform = VER_PLATFORM_WIN32_NT;
    DWORD majorVersion = 4;
    DWORD minorVersion = 0;
    UINT codePage = 0;   // such as 932, where characters have one or two bytes; 0 is UTF-8
    LCID locale = 0;     // 0 is what the environment says: American English in tests
    UINT percent = 100;  // how large the desktop in memory has everything

    bool operator==(const System&) const = default;
};

const System& GetSystem();

// Runs this program once more, on another system, and returns its exit code; -1 for a crash.
int RunProgramOn(const System& system, const std::vector<std::string>& arguments);

// --- Messages and input ---

// What a person does, in the way of any input. Keys are those of a US keyboard, buttons are
// VK_LBUTTON, VK_RBUTTON and VK_MBUTTON.
void MovePointer(int x, int y);
void PressButton(int button);
void ReleaseButton(int button);
void PressKey(int key);
void ReleaseKey(int key);

// The same put together. Places are those of the screen.
void Click(POINT place, int button = VK_LBUTTON);
void DoubleClick(POINT place, int button = VK_LBUTTON);
void Drag(POINT from, POINT to, int button = VK_LBUTTON);
void TurnWheel(int steps, bool sideways = false);  // away from the person, or to the right
void PressKeys(const std::vector<int>& keys);      // all held together, as {VK_CONTROL, 'S'}

// Types any text, also what a US keyboard hasn't got.
void Type(const std::string& text);     // in the system's code page
void Type(const std::u16string& text);  // also what that page hasn't got

// Handles the calling thread's messages until nothing waits any more, and has the person see the
// result.
void Settle();

// Tells a function of each message that a window's procedure is about to get, on the window's
// thread, from the window's creation on. An empty function ends that.
void WatchMessages(std::function<void(const MSG&)> watcher);

// Has another thread call a function as if a message had been sent to it, and waits for the result;
// -1 when the thread ends first.
LRESULT CallOnThread(DWORD thread, const std::function<LRESULT()>& function);

// --- Message boxes and dialogs ---

// A message box or modal dialog that waits for an answer.
struct ModalDialog {
    HWND window;  // null for message boxes
    std::string caption;
    std::string text;  // of message boxes
    UINT style;        // of message boxes: MB_ flags
};

// Has a function answer all of them from now on, in the place of a person: it is called once each
// is shown, in the thread that shows it, and returns the number of the button to press. 0 presses
// none: a message box then takes its default button, and a dialog stays open and gets the keys that
// the function has pressed. An empty function leaves the answers to persons again.
void AnswerDialogs(std::function<int(const ModalDialog&)> answer);

// --- Help ---

// What a program last asked the help system for; command 0 when it never did.
struct HelpRequest {
    HWND window = nullptr;
    std::string file;
    UINT command = 0;
    ULONG_PTR data = 0;
    std::vector<std::pair<DWORD, DWORD>> topics;  // of controls, by their IDs
};
HelpRequest GetLastHelpRequest();

// --- Sound ---

// How often the program has called MessageBeep.
int CountBeeps();

// --- The console ---

// Types a text. From the first call on, consoles are apart from the terminal and read only this.
void TypeOnConsole(const std::string& text);

// What the console shows: its rows with a line end each, without blanks and empty rows at the end.
std::string GetConsoleText();
WORD GetConsoleAttributes(int column, int row);

// --- The screen ---

// Saves what the person sees as a PNG file, whatever the screen is; false when that fails.
bool SaveDesktop(const std::string& path);

// The same for one window with its frame, whatever covers it.
bool SaveWindow(HWND window, const std::string& path);

// The colour that the person sees at a place, with all that has been drawn so far.
COLORREF GetSeenPixel(POINT place);

}  // namespace testing_platform
#pragma GCC visibility pop
