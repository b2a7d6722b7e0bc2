#pragma once

#include "vapplication/watchers.h"
#include "vwindow.h"

// Has the object of a window process a message, with the events before and after it, which may
// change the message, its result and, for a dialog, whether it was processed.
void ProcessWatched(VWindow* window, VMessage& message, long& result, bool* isProcessed);
inline void Process(VWindow* window, VMessage& message, long& result, bool* isProcessed = nullptr) {
    if (messageWatchers.load(std::memory_order_relaxed)) [[unlikely]]
        return ProcessWatched(window, message, result, isProcessed);
    const bool processed = window->ProcessMessage(message, result);
    if (isProcessed)
        *isProcessed = processed;
}
