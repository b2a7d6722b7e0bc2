#include "kernel/waits.h"

#include <condition_variable>

#include "kernel/objects.h"
#include "kernel/threads.h"

namespace platform {

struct Waitable::Waiter {
    static constexpr DWORD kWaiting = WAIT_TIMEOUT;

    Thread& thread;
    DWORD result = kWaiting;
    std::condition_variable released = {};
};

Clock::time_point Deadline(DWORD milliseconds) {
    return milliseconds == INFINITE ? Clock::time_point::max()
                                    : Clock::now() + std::chrono::milliseconds(milliseconds);
}

void Waitable::Admit() {
    for (auto [waiter, index] : fPlaces) {
        // A thread that was terminated while it waited stays in its place.
        if (waiter->result != Waiter::kWaiting || waiter->thread.HasEnded())
            continue;
        if (!Admits(waiter->thread))
            return;
        waiter->result = Take(waiter->thread) + index;
        waiter->released.notify_one();
    }
}

DWORD WaitFor(std::span<Waitable* const> objects, Clock::time_point deadline) {
    Thread& thread = CurrentThread();
    std::unique_lock lock(waitLock);
    for (DWORD i = 0; i < objects.size(); ++i)
        if (objects[i]->Admits(thread))
            return objects[i]->Take(thread) + i;
    if (Clock::now() >= deadline)
        return WAIT_TIMEOUT;

    Waitable::Waiter waiter{thread};
    for (DWORD i = 0; i < objects.size(); ++i) {
        objects[i]->fPlaces.push_back({&waiter, i});
        objects[i]->Awaited();
    }
    auto isReleased = [&] { return waiter.result != Waitable::Waiter::kWaiting; };
    if (deadline == Clock::time_point::max())
        waiter.released.wait(lock, isReleased);
    else
        waiter.released.wait_until(lock, deadline, isReleased);
    for (Waitable* object : objects)
        std::erase_if(object->fPlaces, [&](auto& place) { return place.waiter == &waiter; });
    return waiter.result;
}

}  // namespace platform

using namespace platform;

DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds) {
    Ref<Waitable> object = KernelObject<Waitable>(handle);
    if (!object)
        return WAIT_FAILED;
    Waitable* objects[] = {object.Get()};
    return WaitFor(objects, Deadline(milliseconds));
}
