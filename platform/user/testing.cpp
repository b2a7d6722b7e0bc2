#include "testing.h"

#include "kernel/threads.h"
#include "user/queue.h"

using namespace platform;

static void ChangeButton(int button, bool pressed) {
    PointerButton changed = button == VK_LBUTTON   ? PointerButton::Left
                            : button == VK_RBUTTON ? PointerButton::Right
                                                   : PointerButton::Middle;
    AddInput({ButtonChange{changed, pressed}, GetPointerPosition(), GetTickCount()});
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
    ChangeButton(button, true);
}

void ReleaseButton(int button) {
    ChangeButton(button, false);
}

void PressKey(int key) {
    ChangeKey(key, true);
}

void ReleaseKey(int key) {
    ChangeKey(key, false);
}

LRESULT CallOnThread(DWORD id, const std::function<LRESULT()>& function) {
    Ref<Thread> thread = FindThread(id);
    return thread ? thread->queue->Send(function).value_or(-1) : -1;
}

}  // namespace testing_platform
