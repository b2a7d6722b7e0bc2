#include "vtimer.h"

#include <mutex>
#include <unordered_map>

#include "vdebug.h"
#include "winbase.h"
#include "winuser.h"

namespace {

// The timers that run, by the system's numbers for them. Each is only used by its own thread.
struct RunningTimers {
    std::mutex mutex;
    std::unordered_map<unsigned long, VTimer*> timers;
};

RunningTimers& GetRunning() {
    static RunningTimers& running = *new RunningTimers;
    return running;
}

void OnTimer(HWND, UINT, UINT_PTR id, DWORD time) {
    RunningTimers& running = GetRunning();
    std::unique_lock lock(running.mutex);
    const auto found = running.timers.find(id);
    VTimer* timer = found == running.timers.end() ? nullptr : found->second;
    lock.unlock();
    if (timer)
        timer->Tick(time);
}

}  // namespace

VTimer::~VTimer() {
    Stop();
}

bool VTimer::Start(unsigned long milliseconds, int ticks) {
    Stop();
    fRemaining = ticks;
    fID = ::SetTimer(nullptr, 0, static_cast<UINT>(milliseconds), OnTimer);
    if (!fID)
        return false;
    fThread = ::GetCurrentThreadId();
    RunningTimers& running = GetRunning();
    std::lock_guard lock(running.mutex);
    running.timers[fID] = this;
    return true;
}

bool VTimer::Stop() {
    fRemaining = 0;
    if (!fID)
        return false;
    if (fThread != ::GetCurrentThreadId())
        VDebug::InternalError("A timer was stopped on another thread", "VTimer::Stop",
                              "cpp/vtimer/timer.cpp", __LINE__);
    const unsigned long id = std::exchange(fID, 0);
    RunningTimers& running = GetRunning();
    {
        std::lock_guard lock(running.mutex);
        running.timers.erase(id);
    }
    return ::KillTimer(nullptr, id);
}

bool VTimer::Tick(unsigned long time) {
    VTimerEventData data;
    data.time = time ? time : GetTickCount();
    if (fRemaining > 0 && --fRemaining == 0)
        Stop();
    CallEventHandler(TimerEvent, this, &data);
    return true;
}

unsigned long VTimer::GetTickCount() {
    return ::GetTickCount();
}
