// Timers.
#pragma once

#include "vevent.h"

#pragma GCC visibility push(default)

// TimerEvent
struct VTimerEventData : VEventData {
    unsigned long time = 0;  // in milliseconds, as VTimer::GetTickCount counts them
};

// Fires its TimerEvent again and again, while its thread fetches messages. It is started, stopped
// and deleted on that thread.
class VTimer : public VEventGenerator {
    VCLASS(VTimer, VEventGenerator)
public:
    VTimer() = default;
    ~VTimer() override;

    // Starts anew if it runs. It stops by itself after so many ticks, if there is a number above 0.
    // False when the system has no timer left.
    bool Start(unsigned long milliseconds, int ticks = 0);

    // False when it doesn't run.
    bool Stop();

    // Fires one tick, as if its time had come. A time of 0 is now. Always true.
    bool Tick(unsigned long time = 0);

    // Milliseconds since the system started; after 49 days it begins again.
    static unsigned long GetTickCount();

private:
    unsigned long fID = 0;
    int fRemaining = 0;
    unsigned int fThread = 0;
};

#pragma GCC visibility pop
