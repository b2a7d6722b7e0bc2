#pragma once

#include <atomic>

// Who has ever listened to BeforeProcessingEvent and AfterProcessingEvent, so that messages cost
// nothing more as long as nobody does.
enum MessageWatcher : unsigned int {
    kApplicationBefore = 1,
    kApplicationAfter = 2,
    kWindowsBefore = 4,
    kWindowsAfter = 8,
};

extern std::atomic<unsigned int> messageWatchers;
