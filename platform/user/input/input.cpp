#include "input.h"

#include <algorithm>
#include <atomic>

#include "aiming.h"
#include "user/input/caret.h"
#include "user/messages/queue.h"

namespace platform {
namespace {

struct alignas(8) Place : POINT {};  // read and written at once
std::atomic<Place> pointerPosition;
std::atomic<HWND> keyWindow;

// The keys as they are now, ahead of what threads have taken.
struct Keyboard {
    std::mutex mutex;
    KeyTable keys = {};
};
constinit Keyboard keyboard;

int KeyOf(PointerButton button) {
    constexpr int kKeys[] = {VK_LBUTTON, VK_MBUTTON, VK_RBUTTON};
    return kKeys[static_cast<int>(button)];
}

bool IsDown(const KeyTable& keys, int key) {
    return keys[key] & 0x80;
}

void Apply(const RawInput& input, KeyTable& keys) {
    auto set = [&](int key, bool pressed) {
        if (pressed && !IsDown(keys, key))
            keys[key] ^= 1;
        keys[key] = (keys[key] & 1) | (pressed ? 0x80 : 0);
    };
    if (auto* key = std::get_if<KeyInput>(&input.what))
        set(key->virtualKey, key->pressed);
    else if (auto* change = std::get_if<ButtonChange>(&input.what))
        set(KeyOf(change->button), change->pressed);
}

// Whether a key is pressed to do something, and not as a part of a text.
bool IsCommand(int key) {
    return (key >= VK_BACK && key <= VK_RETURN) || key == VK_ESCAPE ||
           (key >= VK_PRIOR && key <= VK_HELP) || (key >= VK_F1 && key <= VK_F24) || key == VK_APPS;
}

DWORD BitsOf(const RawInput& input) {
    constexpr DWORD kBits[] = {QS_MOUSEMOVE, QS_MOUSEBUTTON, QS_MOUSEBUTTON, QS_KEY};
    return kBits[input.what.index()];
}

// Writes number, wParam and lParam of an input's message.
struct MessageMaker {
    MSG& message;
    const KeyTable& before;
    const KeyTable& after;

    void operator()(const PointerMove&) { SetMouse(WM_MOUSEMOVE, 0); }

    void operator()(const ButtonChange& change) {
        constexpr UINT kPressed[] = {WM_LBUTTONDOWN, WM_MBUTTONDOWN, WM_RBUTTONDOWN};
        constexpr UINT kReleased[] = {WM_LBUTTONUP, WM_MBUTTONUP, WM_RBUTTONUP};
        SetMouse((change.pressed ? kPressed : kReleased)[static_cast<int>(change.button)], 0);
    }

    void operator()(const WheelTurn& turn) {
        constexpr int kStep = 120;
        SetMouse(turn.sideways ? WM_MOUSEHWHEEL : WM_MOUSEWHEEL, turn.steps * kStep);
    }

    void operator()(const KeyInput& key) {
        bool alt = IsDown(after, VK_MENU) || (key.virtualKey == VK_MENU && IsDown(before, VK_MENU));
        bool isSystem = key.virtualKey == VK_F10 || (alt && !IsDown(after, VK_CONTROL));
        message.message = isSystem      ? key.pressed ? WM_SYSKEYDOWN : WM_SYSKEYUP
                          : key.pressed ? WM_KEYDOWN
                                        : WM_KEYUP;
        message.wParam = key.virtualKey;
        message.lParam = 1 | key.scanCode << 16 | key.extended << 24 | (isSystem && alt) << 29 |
                         LPARAM{IsDown(before, key.virtualKey)} << 30 | LPARAM{!key.pressed} << 31;
    }

    void SetMouse(UINT number, int distance) {
        message.message = number;
        message.wParam = static_cast<DWORD>(MAKELONG(GetHeldKeys(after), distance));
        message.lParam = MAKELONG(message.pt.x, message.pt.y);
    }
};

// Threads that share their input leave each other's messages alone.
bool IsForThisThread(const MSG& message) {
    Ref<Window> window = message.hwnd ? FindWindowOf(message.hwnd) : nullptr;
    if (!window || window->IsOwn())
        return true;
    window->queue->Signal(QS_INPUT);
    return false;
}

MSG MessageOf(const RawInput& input, const KeyTable& before) {
    KeyTable after = before;
    Apply(input, after);
    MSG message = {};
    message.time = input.time;
    message.pt = input.position;
    std::visit(MessageMaker{message, before, after}, input.what);
    return message;
}

}  // namespace

void InputState::Add(RawInput input) {
    std::lock_guard lock(fMutex);
    input.number = ++fLastNumber;
    // Of the pointer's way only the end counts.
    bool isMove = std::holds_alternative<PointerMove>(input.what);
    if (isMove && !fPending.empty() && std::holds_alternative<PointerMove>(fPending.back().what))
        fPending.back() = input;
    else
        fPending.push_back(input);
    for (Queue* queue : fQueues)
        queue->Signal(BitsOf(input));
}

bool InputState::Take(const MessageFilter& filter, bool remove, MSG& message, DWORD& behind) {
    KeyTable keys;
    uint64_t number = 0;
    while (std::optional<RawInput> input = FindAfter(number, keys)) {
        number = input->number;
        message = MessageOf(*input, keys);
        const LRESULT part = AimMessage(*this, input->window, message);
        if (!filter.Accepts(message) || !IsForThisThread(message))
            continue;
        if (auto* key = std::get_if<KeyInput>(&input->what); key && key->raw) {
            Replace(number, Compose(*key, message.hwnd));
            number = 0;
            continue;
        }
        if (remove && !Remove(*input))
            continue;
        if (remove && !std::holds_alternative<KeyInput>(input->what) &&
            !PrepareForPointer(*this, message, part))
            continue;
        behind = GetNewsAfter(number);
        return true;
    }
    return false;
}

std::optional<RawInput> InputState::FindAfter(uint64_t number, KeyTable& keys) const {
    std::lock_guard lock(fMutex);
    keys = fKeys;
    for (const RawInput& input : fPending)
        if (input.number > number)
            return input;
    return {};
}

DWORD InputState::GetNewsAfter(uint64_t number) const {
    std::lock_guard lock(fMutex);
    DWORD bits = 0;
    for (const RawInput& input : fPending)
        if (input.number > number)
            bits |= BitsOf(input);
    return bits;
}

// False when it is gone, or a newer move of the pointer has taken its place.
bool InputState::Remove(const RawInput& input) {
    std::lock_guard lock(fMutex);
    if (!std::erase_if(fPending, [&](auto& other) { return other.number == input.number; }))
        return false;
    Apply(input, fKeys);
    if (auto* key = std::get_if<KeyInput>(&input.what)) {
        fLastKey = *key;
        interruptions += key->pressed && IsCommand(key->virtualKey);
        const int other = key->virtualKey == VK_MENU ? VK_CONTROL : VK_SHIFT;
        if (key->pressed)
            isMenuKeyAlone =
                (key->virtualKey == VK_MENU || key->virtualKey == VK_F10) && !IsDown(fKeys, other);
        else if (key->used)
            isMenuKeyAlone = false;
    } else if (std::holds_alternative<ButtonChange>(input.what)) {
        isMenuKeyAlone = false;
        ++interruptions;
    }
    return true;
}

// Puts what has come of a key into its place.
void InputState::Replace(uint64_t number, const std::vector<KeyInput>& keys) {
    std::lock_guard lock(fMutex);
    const auto place = std::ranges::find(fPending, number, &RawInput::number);
    if (place == fPending.end())
        return;
    RawInput input = *place;
    auto next = fPending.erase(place);
    for (const KeyInput& key : keys) {
        input.what = key;
        std::get<KeyInput>(input.what).raw = 0;
        next = fPending.insert(next, input) + 1;
    }
    for (RawInput& each : fPending)
        each.number = ++fLastNumber;
    if (keys.empty())
        isMenuKeyAlone = false;
}

void InputState::PutBack(RawInput input) {
    std::lock_guard lock(fMutex);
    input.number = fPending.empty() ? ++fLastNumber : fPending.front().number - 1;
    fPending.push_front(input);
    for (Queue* queue : fQueues)
        queue->Signal(BitsOf(input));
}

KeyTable InputState::GetKeys() const {
    std::lock_guard lock(fMutex);
    return fKeys;
}

BYTE InputState::GetKey(int key) const {
    std::lock_guard lock(fMutex);
    return fKeys[key];
}

std::u16string InputState::GetText(const MSG& message) const {
    std::lock_guard lock(fMutex);
    bool isLastKey =
        message.wParam == fLastKey.virtualKey && (message.lParam >> 16 & 0xFF) == fLastKey.scanCode;
    const int key = static_cast<int>(message.wParam);
    const std::u16string text = isLastKey ? fLastKey.text : TextOfKey(key, fKeys);
    // Some type their third letters with Control and Alt together.
    const bool isCommand = IsDown(fKeys, VK_CONTROL) && !IsDown(fKeys, VK_MENU);
    return isCommand && key != kTextKey ? TextWithControl(key, text) : text;
}

void InputState::Join(Queue& queue) {
    std::lock_guard lock(fMutex);
    fQueues.push_back(&queue);
}

std::deque<RawInput> InputState::Leave(Queue& queue) {
    std::lock_guard lock(fMutex);
    std::erase(fQueues, &queue);
    return fQueues.empty() ? std::exchange(fPending, {}) : std::deque<RawInput>();
}

void AddInput(RawInput input) {
    if (std::holds_alternative<KeyInput>(input.what))
        input.position = pointerPosition;
    else
        pointerPosition = Place{input.position};
    {
        std::lock_guard lock(keyboard.mutex);
        Apply(input, keyboard.keys);
    }
    const HWND handle =
        std::holds_alternative<KeyInput>(input.what) ? keyWindow.load() : input.window;
    const Ref<Window> window = handle ? FindWindowOf(handle) : nullptr;
    if (const Ref<Queue> queue = window ? window->queue : GetForegroundQueue())
        queue->GetInput()->Add(input);
}

HWND SetKeyWindow(HWND window) {
    return keyWindow.exchange(window);
}

HWND GetKeyWindow() {
    return keyWindow;
}

DWORD GetHeldKeys(const KeyTable& keys) {
    constexpr std::pair<int, DWORD> kKeys[] = {{VK_LBUTTON, MK_LBUTTON},
                                               {VK_RBUTTON, MK_RBUTTON},
                                               {VK_MBUTTON, MK_MBUTTON},
                                               {VK_SHIFT, MK_SHIFT},
                                               {VK_CONTROL, MK_CONTROL}};
    DWORD held = 0;
    for (auto [key, flag] : kKeys)
        if (IsDown(keys, key))
            held |= flag;
    return held;
}

KeyTable GetPhysicalKeys() {
    std::lock_guard lock(keyboard.mutex);
    return keyboard.keys;
}

POINT GetPointerPosition() {
    return pointerPosition;
}

}  // namespace platform
