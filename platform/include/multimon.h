// The person's monitors, which make one desktop. The primary one begins at 0, 0; others may lie to
// the left of it or above.
#pragma once

#include "windef.h"

#pragma GCC visibility push(default)

using HMONITOR = struct MonitorHandle*;

struct MONITORINFO {
    DWORD cbSize;
    RECT rcMonitor;
    RECT rcWork;  // what bars and docks leave for windows
    DWORD dwFlags;
};

constexpr DWORD MONITORINFOF_PRIMARY = 1;

// The monitor with most of an area. For an area on none of them the flags choose between null, the
// primary one and the nearest one.
constexpr DWORD MONITOR_DEFAULTTONULL = 0;
constexpr DWORD MONITOR_DEFAULTTOPRIMARY = 1;
constexpr DWORD MONITOR_DEFAULTTONEAREST = 2;
HMONITOR MonitorFromRect(const RECT* area, DWORD flags);

BOOL GetMonitorInfo(HMONITOR monitor, MONITORINFO* info);

// For GetSystemMetrics: the rectangle around all monitors.
constexpr int SM_XVIRTUALSCREEN = 76;
constexpr int SM_YVIRTUALSCREEN = 77;
constexpr int SM_CXVIRTUALSCREEN = 78;
constexpr int SM_CYVIRTUALSCREEN = 79;

#pragma GCC visibility pop
