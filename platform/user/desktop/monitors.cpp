#include "monitors.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "gdi/rectangle.h"
#include "kernel/error.h"
#include "multimon.h"
#include "screen/screen.h"

namespace platform {
namespace {

int64_t GetCommonSize(const RECT& a, const RECT& b) {
    const RECT common = Intersection(a, b);
    return IsEmpty(common)
               ? 0
               : int64_t{common.right - common.left} * int64_t{common.bottom - common.top};
}

int64_t GetDistance(const RECT& a, const RECT& b) {
    const int64_t across = std::max({0, a.left - b.right, b.left - a.right});
    const int64_t down = std::max({0, a.top - b.bottom, b.top - a.bottom});
    return across * across + down * down;
}

size_t FindNearest(const std::vector<Monitor>& monitors, RECT area) {
    // A place counts as its pixel.
    area.right = std::max(area.right, area.left + 1);
    area.bottom = std::max(area.bottom, area.top + 1);
    const auto nearest = std::ranges::max_element(monitors, {}, [&](const Monitor& monitor) {
        return std::pair(GetCommonSize(monitor.bounds, area), -GetDistance(monitor.bounds, area));
    });
    return nearest - monitors.begin();
}

}  // namespace

RECT GetWorkAreaAt(const RECT& area) {
    const std::vector<Monitor> monitors = Screen::Get().GetMonitors();
    return monitors[FindNearest(monitors, area)].workArea;
}

RECT GetDesktopBounds() {
    RECT all{};
    for (const Monitor& monitor : Screen::Get().GetMonitors())
        all = Union(all, monitor.bounds);
    return all;
}

}  // namespace platform

using namespace platform;

// Handles are numbers from 1 on, the primary monitor first.
HMONITOR MonitorFromRect(const RECT* area, DWORD flags) {
    const std::vector<Monitor> monitors = Screen::Get().GetMonitors();
    size_t found = FindNearest(monitors, *area);
    if (flags != MONITOR_DEFAULTTONEAREST && !GetCommonSize(monitors[found].bounds, *area)) {
        if (flags == MONITOR_DEFAULTTONULL)
            return nullptr;
        found = 0;
    }
    return reinterpret_cast<HMONITOR>(found + 1);
}

BOOL GetMonitorInfo(HMONITOR handle, MONITORINFO* info) {
    const std::vector<Monitor> monitors = Screen::Get().GetMonitors();
    const auto number = reinterpret_cast<size_t>(handle);
    if (!number || number > monitors.size())
        return Fail(ERROR_INVALID_HANDLE);
    const Monitor& monitor = monitors[number - 1];
    info->rcMonitor = monitor.bounds;
    info->rcWork = monitor.workArea;
    info->dwFlags = number == 1 ? MONITORINFOF_PRIMARY : 0;
    return TRUE;
}
