#include <algorithm>
#include <ctime>

#include "kernel/error.h"
#include "kernel/localtime.h"
#include "testing.h"

using platform::Fail;

BOOL GetVersionEx(OSVERSIONINFO* info) {
    if (!info || info->dwOSVersionInfoSize < sizeof *info)
        return Fail(ERROR_INSUFFICIENT_BUFFER);
    const testing_platform::System& system = testing_platform::GetSystem();
    *info = {};
    info->dwOSVersionInfoSize = sizeof *info;
    info->dwMajorVersion = system.majorVersion;
    info->dwMinorVersion = system.minorVersion;
    info->dwBuildNumber = 1381;
    info->dwPlatformId = system.platform;
    return TRUE;
}

static void GetTime(SYSTEMTIME* time, tm (*split)(time_t)) {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    const tm parts = split(now.tv_sec);
    *time = {.wYear = static_cast<WORD>(parts.tm_year + 1900),
             .wMonth = static_cast<WORD>(parts.tm_mon + 1),
             .wDayOfWeek = static_cast<WORD>(parts.tm_wday),
             .wDay = static_cast<WORD>(parts.tm_mday),
             .wHour = static_cast<WORD>(parts.tm_hour),
             .wMinute = static_cast<WORD>(parts.tm_min),
             .wSecond = static_cast<WORD>(std::min(parts.tm_sec, 59)),
             .wMilliseconds = static_cast<WORD>(now.tv_nsec / 1'000'000)};
}

void GetLocalTime(SYSTEMTIME* time) {
    GetTime(time, platform::SplitLocalTime);
}

void GetSystemTime(SYSTEMTIME* time) {
    GetTime(time, [](time_t seconds) {
        tm parts{};
        return *gmtime_r(&seconds, &parts);
    });
}

int MulDiv(int a, int b, int c) {
    if (c == 0)
        return -1;
    const int64_t product = int64_t{a} * b;
    const int64_t half = (product < 0) == (c < 0) ? c / 2 : -(c / 2);
    const int64_t result = (product + half) / c;
    return result == static_cast<int>(result) ? static_cast<int>(result) : -1;
}
