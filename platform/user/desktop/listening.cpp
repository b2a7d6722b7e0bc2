// What the desktop tells the layer: each window's thread hears of it the next time it fetches.
#include "listening.h"

#include <algorithm>
#include <atomic>
#include <vector>

#include "clipboardforms.h"
#include "screen/session.h"
#include "user/input/focus.h"
#include "user/messages/sending.h"
#include "user/windows/geometry.h"

namespace platform {
namespace {

template <class Function>
void CallFor(HWND handle, Function function) {
    if (Ref<Window> window = FindWindowOf(handle))
        window->queue->Call([handle, function] { function(handle); });
}

// Those of all threads with top-level windows, from the one whose window is topmost.
std::vector<Ref<Queue>> GetQueues() {
    std::vector<Ref<Queue>> queues;
    for (HWND handle : GetChildren(GetDesktop()))
        if (Ref<Window> window = FindWindowOf(handle);
            window && window->queue && std::ranges::find(queues, window->queue) == queues.end())
            queues.push_back(window->queue);
    return queues;
}

std::atomic<bool> isAskedToEnd;

// Whether no window objects to the end of the session. Their handlers may ask the person.
bool AgreesToEnd() {
    isAskedToEnd = true;
    const bool agrees = std::ranges::all_of(GetChildren(GetDesktop()), [](HWND window) {
        return SendMessage(window, WM_QUERYENDSESSION, 0, 0) || !IsWindow(window);
    });
    isAskedToEnd = false;
    return agrees;
}

class Listener : public ScreenListener, public SessionListener {
public:
    void KeyChanged(const KeyInput& key, uint32_t time) override { AddInput({key, {}, time}); }
    void PointerMoved(HWND window, POINT position, uint32_t time) override {
        AddInput({PointerMove(), position, time, window});
    }
    void ButtonChanged(HWND window, PointerButton button, bool pressed, POINT position,
                       uint32_t time) override {
        AddInput({ButtonChange{button, pressed}, position, time, window});
    }
    void WheelTurned(HWND window, int steps, bool sideways, POINT position,
                     uint32_t time) override {
        AddInput({WheelTurn{steps, sideways}, position, time, window});
    }

    void FocusChanged(HWND window) override {
        const HWND before = SetKeyWindow(window);
        for (HWND told : {before, window})
            if (told)
                CallFor(told, [window](HWND) { FocusedByDesktop(window); });
    }
    void Arranged(HWND window) override { CallFor(window, ArrangedByDesktop); }
    void CloseRequested(HWND handle) override {
        Ref<Window> window = FindWindowOf(handle);
        if (window && !(window->style & WS_DISABLED))
            Post(*window, WM_SYSCOMMAND, SC_CLOSE);
    }

    void Dragged(HWND window, POINT position, DragAction proposed, bool isDropped,
                 std::function<void(DragAction)> answer) override {
        const Ref<Window> target = FindWindowOf(window);
        const auto take = [=] { answer(TakeDragged(window, position, proposed, isDropped)); };
        const auto refuse = [=] { answer(DragAction::None); };
        if (!target || !target->queue->Call(take, refuse))
            refuse();
    }
    void DragLeft(HWND window) override {
        CallFor(window, [](HWND) { ForgetDragged(); });
    }

    void ScreenResized(SIZE size) override {
        platform::ScreenResized(size);
        for (HWND window : GetChildren(GetDesktop()))
            CallFor(window, KeepInView);
    }
    void ClipboardTaken() override { platform::ClipboardTaken(); }
    void ScreenLost() override { SessionDecided(true); }

    void SessionEnding(bool isItsTurn, std::function<void(bool)> answer) override {
        const std::vector<Ref<Queue>> queues = GetQueues();
        const auto ask = [=] { answer(!isItsTurn || AgreesToEnd()); };
        const auto agree = [=] { answer(true); };
        if (queues.empty() || !queues.front()->Call(ask, agree))
            agree();
    }

    // Dialogs end with it, so that the windows' own handlers can't wait for answers either.
    bool SessionDecided(bool ends) override {
        const std::vector<Ref<Queue>> queues = GetQueues();
        // The screen is often lost after a signal, while handlers still store their data.
        if (ends && fHasEnded.exchange(true))
            return !queues.empty();
        // All windows of a thread hear of it at once, since it may end right afterwards.
        for (const Ref<Queue>& queue : queues)
            queue->Call([ends] {
                if (ends)
                    PostQuitMessage(1);
                for (HWND handle : GetChildren(GetDesktop()))
                    if (Ref<Window> window = FindWindowOf(handle); window && window->IsOwn())
                        SendMessage(handle, WM_ENDSESSION, ends, 0);
            });
        return !queues.empty();
    }

private:
    std::atomic<bool> fHasEnded;
};

}  // namespace

bool IsAskedToEnd() {
    return isAskedToEnd;
}

void ListenToScreen() {
    static const bool isListening = [] {
        Listener& listener = *new Listener;
        Screen::Get().SetListener(&listener);
        ListenToSession(listener);
        return true;
    }();
    (void)isListening;
}

}  // namespace platform
