#pragma once

#include <optional>

#include "kernel/waits.h"
#include "queue.h"

namespace platform {

// When the next timer of a queue's thread is due, of those that weren't yet at a time.
std::optional<Clock::time_point> GetNextTimer(const Queue& queue, Clock::time_point after);

// Makes a message of a timer that is due.
bool TakeTimer(const Queue& queue, Clock::time_point now, const MessageFilter& filter, bool remove,
               MSG& message);

// Ends the timers of a window, or of a thread.
void EndTimers(HWND window);
void EndTimers(const Queue& queue);

}  // namespace platform
