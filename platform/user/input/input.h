// What the person does. It is kept raw until a thread fetches it, since only then is known where it
// belongs.
#pragma once

#include <array>
#include <atomic>
#include <deque>
#include <mutex>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "screen/screen.h"
#include "winuser.h"

namespace platform {

class Queue;
struct MessageFilter;

struct PointerMove {};
struct ButtonChange {
    PointerButton button;
    bool pressed;
};
struct WheelTurn {
    int steps;
    bool sideways;
};

struct RawInput {
    std::variant<PointerMove, ButtonChange, WheelTurn, KeyInput> what;
    POINT position;  // of the pointer
    DWORD time;
    HWND window = nullptr;  // the top-level one that the display names; null when it names none
    uint64_t number = 0;
};

// For each virtual key: the highest bit while it is down, the lowest one when it is toggled.
using KeyTable = std::array<BYTE, 256>;

// What threads with attached input share.
class InputState {
public:
    explicit InputState(const KeyTable& keys = {}) : fKeys(keys) {}

    // Adds input and wakes the threads.
    void Add(RawInput input);

    // Makes a message of the first input that the filter accepts and, with `remove`, takes it out.
    // `behind` tells what comes after it, as QS_ bits.
    bool Take(const MessageFilter& filter, bool remove, MSG& message, DWORD& behind);

    // Has input that was taken come once more, before all other.
    void PutBack(RawInput input);

    KeyTable GetKeys() const;
    BYTE GetKey(int key) const;

    // What the key of a WM_KEYDOWN types.
    std::u16string GetText(const MSG& message) const;

    void Join(Queue& queue);

    // The last thread to leave gets the input that nobody has taken.
    std::deque<RawInput> Leave(Queue& queue);

    // The windows that get the keys, that the person works with, and that the pointer is kept for.
    std::atomic<HWND> focus = nullptr;
    std::atomic<HWND> active = nullptr;
    std::atomic<HWND> capture = nullptr;

    // The last press of a button, which may become a double click.
    struct Click {
        UINT message = 0;
        HWND window = nullptr;
        DWORD time = 0;
        POINT place{};
    };
    Click lastClick;

    // Whether Alt or F10 has been pressed and nothing else since: its release opens the menu.
    std::atomic<bool> isMenuKeyAlone = false;

    // Counts what ends a text that is being typed: keys that aren't part of one, clicks, and a
    // change of the focus.
    std::atomic<unsigned> interruptions = 0;

    // What was disabled or hidden while it had the focus, until somebody chooses who has that.
    std::atomic<HWND> abandoned = nullptr;

    // What the pointer was over when the thread last took a message of it, and whether the window
    // wants to hear that it has left.
    struct Pointed {
        HWND window = nullptr;
        LRESULT part = 0;
        bool wantsLeave = false;
    };
    Pointed pointed;

private:
    std::optional<RawInput> FindAfter(uint64_t number, KeyTable& keys) const;
    DWORD GetNewsAfter(uint64_t number) const;
    bool Remove(const RawInput& input);
    void Replace(uint64_t number, const std::vector<KeyInput>& keys);

    mutable std::mutex fMutex;  // guards the fields below
    std::deque<RawInput> fPending;
    uint64_t fLastNumber = 0;
    KeyTable fKeys;  // as of the last input taken
    KeyInput fLastKey;
    std::vector<Queue*> fQueues;
};

// Brings input to the thread whose window it is meant for. Without one that is the first thread of
// the program. A key has the pointer's last position, whatever it says.
void AddInput(RawInput input);

// The top-level window that gets the keys from now on; returns the one before.
HWND SetKeyWindow(HWND window);
HWND GetKeyWindow();

// The keys as they are now, ahead of what threads have taken.
KeyTable GetPhysicalKeys();
POINT GetPointerPosition();

// The buttons, Shift and Control that are down, as MK_ flags.
DWORD GetHeldKeys(const KeyTable& keys);

// What a key of a US keyboard types, but for Control.
std::u16string TextOfKey(int virtualKey, const KeyTable& keys);
// What it types while Control is held, if it would type a text without.
std::u16string TextWithControl(int virtualKey, const std::u16string& text);

// The Latin letter on the key that has just typed one of another alphabet, or 0. By it people
// choose in menus and dialogs that don't have their language.
char16_t GetLatinLetter(char16_t typed);

}  // namespace platform
