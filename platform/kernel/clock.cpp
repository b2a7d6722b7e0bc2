#include <chrono>
#include <thread>

#include "winbase.h"

using namespace std::chrono;

DWORD GetTickCount() {
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

void Sleep(DWORD time) {
    if (!time)
        std::this_thread::yield();
    do
        std::this_thread::sleep_for(milliseconds(time));
    while (time == INFINITE);
}
