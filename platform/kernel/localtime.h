#pragma once

#include <ctime>

namespace platform {

// A time in the system's time zone, which may have changed since the program began.
inline tm SplitLocalTime(time_t time) {
    tm parts{};
    tzset();
    localtime_r(&time, &parts);
    return parts;
}

}  // namespace platform
