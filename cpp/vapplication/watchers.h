#pragma once

#include <atomic>

// Whether BeforeProcessingEvent and AfterProcessingEvent have ever had handlers, so that messages
// cost nothing more until then.
enum MessageWatcher : unsigned int {
    kApplicationBefore = 1,
    kApplicationAfter = 2,
    kWindowsBefore = 4,
    kWindowsAfter = 8,
};

extern std::atomic<unsigned int> messageWatchers;
