#include "timers.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "user/windows/window.h"

namespace platform {
namespace {

struct Timer {
    const Queue* queue;
    HWND window;
    UINT_PTR id;
    std::chrono::milliseconds period;
    TIMERPROC procedure;
    Clock::time_point due;
};

struct Timers {
    std::mutex mutex;
    std::vector<Timer> list;
    UINT_PTR lastId = 0;
};

Timers& GetTimers() {
    static Timers& timers = *new Timers;
    return timers;
}

template <class Test>
bool End(Test test) {
    Timers& timers = GetTimers();
    std::lock_guard lock(timers.mutex);
    return std::erase_if(timers.list, test);
}

}  // namespace

std::optional<Clock::time_point> GetNextTimer(const Queue& queue, Clock::time_point after) {
    Timers& timers = GetTimers();
    std::lock_guard lock(timers.mutex);
    std::optional<Clock::time_point> next;
    for (const Timer& timer : timers.list)
        if (timer.queue == &queue && timer.due > after && (!next || timer.due < *next))
            next = timer.due;
    return next;
}

bool TakeTimer(const Queue& queue, Clock::time_point now, const MessageFilter& filter, bool remove,
               MSG& message) {
    Timers& timers = GetTimers();
    std::lock_guard lock(timers.mutex);
    Timer* first = nullptr;
    for (Timer& timer : timers.list)
        if (timer.queue == &queue && timer.due <= now && (!first || timer.due < first->due) &&
            filter.Accepts({timer.window, WM_TIMER}))
            first = &timer;
    if (!first)
        return false;
    message = {first->window,  WM_TIMER,
               first->id,      reinterpret_cast<LPARAM>(first->procedure),
               GetTickCount(), GetPointerPosition()};
    // A thread that comes late gets one message, not all that were missed.
    if (remove)
        first->due = now + first->period;
    return true;
}

void EndTimers(HWND window) {
    End([&](const Timer& timer) { return timer.window == window; });
}

void EndTimers(const Queue& queue) {
    End([&](const Timer& timer) { return timer.queue == &queue; });
}

}  // namespace platform

using namespace platform;

UINT_PTR SetTimer(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure) {
    constexpr UINT kShortest = 10;
    if (window && !IsWindow(window))
        return Fail<UINT_PTR>(ERROR_INVALID_WINDOW_HANDLE);
    Ref<Window> owner = window ? FindWindowOf(window) : nullptr;
    const Queue& queue = owner ? *owner->queue : CurrentQueue();
    const std::chrono::milliseconds period(std::max(milliseconds, kShortest));
    Timers& timers = GetTimers();
    std::lock_guard lock(timers.mutex);
    auto old = std::ranges::find_if(timers.list, [&](const Timer& timer) {
        return timer.window == window && timer.id == id && timer.queue == &queue;
    });
    if (!window && old == timers.list.end())
        id = ++timers.lastId;
    if (old != timers.list.end())
        timers.list.erase(old);
    timers.list.push_back({&queue, window, id, period, procedure, Clock::now() + period});
    return window ? std::max<UINT_PTR>(id, 1) : id;
}

BOOL KillTimer(HWND window, UINT_PTR id) {
    return End([&](const Timer& timer) { return timer.window == window && timer.id == id; });
}
