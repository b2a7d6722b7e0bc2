#include "testing.h"

#include "kernel/text.h"
#include "kernel/threads.h"
#include "user/dialogs/modal.h"
#include "user/messages/queue.h"
#include "user/messages/watching.h"
#include "user/painting/presenting.h"

using namespace platform;

static void ChangeButton(int button, bool pressed) {
    PointerButton changed = button == VK_LBUTTON   ? PointerButton::Left
                            : button == VK_RBUTTON ? PointerButton::Right
                                                   : PointerButton::Middle;
    AddInput({ButtonChange{changed, pressed}, GetPointerPosition(), GetTickCount()});
}

// Where a US keyboard has no such character, it comes without a key.
static KeyInput KeyFor(char16_t character, bool& needsShift) {
    KeyInput input{.virtualKey = kTextKey, .pressed = true, .text = {character}};
    KeyTable keys = GetPhysicalKeys();
    for (bool shift : {false, true}) {
        keys[VK_SHIFT] = shift ? 0x80 : 0;
        for (int key = VK_BACK; key < 256; key++) {
            const bool isOnPad = key >= VK_NUMPAD0 && key <= VK_DIVIDE;
            if (isOnPad || TextOfKey(key, keys) != input.text)
                continue;
            input.virtualKey = static_cast<uint8_t>(key);
            needsShift = shift;
            return input;
        }
    }
    return input;
}

static void ChangeKey(int key, bool pressed) {
    KeyInput input;
    input.virtualKey = static_cast<uint8_t>(key);
    input.pressed = pressed;
    if (pressed)
        input.text = TextOfKey(key, GetPhysicalKeys());
    AddInput({input, {}, GetTickCount()});
}

namespace testing_platform {

void MovePointer(int x, int y) {
    SetCursorPos(x, y);
    AddInput({PointerMove(), {x, y}, GetTickCount()});
}

void PressButton(int button) {
    NoteInputOfTest();
    ChangeButton(button, true);
}

void ReleaseButton(int button) {
    ChangeButton(button, false);
}

void PressKey(int key) {
    NoteInputOfTest();
    ChangeKey(key, true);
}

void ReleaseKey(int key) {
    ChangeKey(key, false);
}

void Click(POINT place, int button) {
    MovePointer(place.x, place.y);
    PressButton(button);
    ReleaseButton(button);
}

void DoubleClick(POINT place, int button) {
    Click(place, button);
    PressButton(button);
    ReleaseButton(button);
}

void Drag(POINT from, POINT to, int button) {
    MovePointer(from.x, from.y);
    PressButton(button);
    MovePointer(to.x, to.y);
    ReleaseButton(button);
}

void TurnWheel(int steps, bool sideways) {
    AddInput({WheelTurn{steps, sideways}, GetPointerPosition(), GetTickCount()});
}

void PressKeys(const std::vector<int>& keys) {
    for (int key : keys)
        PressKey(key);
    for (auto key = keys.rbegin(); key != keys.rend(); ++key)
        ReleaseKey(*key);
}

void Type(const std::string& text) {
    Type(WideFromAnsi(text));
}

void Type(const std::u16string& text) {
    for (size_t i = 0; i < text.size(); i++) {
        const char16_t character = text[i];
        bool needsShift = false;
        KeyInput input = KeyFor(character == '\n' ? u'\r' : character, needsShift);
        if (character >> 10 == 0xD800 >> 10 && i + 1 < text.size())
            input.text += text[++i];
        if (needsShift)
            PressKey(VK_SHIFT);
        AddInput({input, {}, GetTickCount()});
        input.pressed = false;
        AddInput({input, {}, GetTickCount()});
        if (needsShift)
            ReleaseKey(VK_SHIFT);
    }
}

void Settle() {
    MSG message;
    while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
    PresentAll();
}

void WatchMessages(std::function<void(const MSG&)> watcher) {
    SetWatcher(std::move(watcher));
}

bool SaveWindow(HWND handle, const std::string& path) {
    const Ref<Window> window = FindWindowOf(handle);
    const Ref<TopLevel> top = window ? GetPixels(*window) : nullptr;
    if (!top)
        return false;
    Surface part;
    {
        std::lock_guard pixels(top->mutex);
        TreeLock tree;
        const Ref<Window> root = GetRoot(*window);
        RECT area = window->frame;
        if (root)
            OffsetRect(&area, -root->frame.left, -root->frame.top);
        part = CopyPart(top->pixels, Finer(area, top->pixels.GetScale()), false);
    }
    return part && SavePicture({part.GetRow(0), part.GetWidth(), part.GetHeight(),
                                static_cast<int>(part.GetRow(1) - part.GetRow(0))},
                               path);
}

COLORREF GetSeenPixel(POINT place) {
    PresentAll();
    Picture picture = Screen::Get().GetPicture();
    const double factor = double(picture.width) / Screen::Get().GetSize().cx;
    return ColorFromPixel(picture.At((place.x + 0.5) * factor, (place.y + 0.5) * factor) &
                          kColorMask);
}

LRESULT CallOnThread(DWORD id, const std::function<LRESULT()>& function) {
    Ref<Thread> thread = FindThread(id);
    return thread ? thread->queue->Send(function).value_or(-1) : -1;
}

}  // namespace testing_platform
