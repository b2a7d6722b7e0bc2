#include <chrono>
#include <ctime>
#include <thread>

#include "winbase.h"

using std::chrono::milliseconds;

// Every message is stamped with this, so it is the clock that is quick to read. It moves on every
// few milliseconds.
DWORD GetTickCount() {
    timespec time;
    clock_gettime(CLOCK_MONOTONIC_COARSE, &time);
    return static_cast<DWORD>(time.tv_sec * 1000 + time.tv_nsec / 1'000'000);
}

void Sleep(DWORD time) {
    if (!time)
        std::this_thread::yield();
    do
        std::this_thread::sleep_for(milliseconds(time));
    while (time == INFINITE);
}
