#include "vthread/filters.h"

#include <bit>
#include <cstdlib>
#include <functional>
#include <utility>

#include "vperthread.h"
#include "vthread.h"
#include "vwindow.h"
#include "vwindow/dispatch.h"
#include "winbase.h"
#include "winuser.h"

namespace {

using Filters = VListenerList<VMessageFilter>;

constexpr int kDragDistance = 2;

// Keeps the press of a single button until a move away from it makes it a drag; returns the button
// then, and 0 otherwise.
unsigned long TrackPress(const VMessage& message, VClassPerThreadData& thread) {
    VMessage& press = thread.press;
    switch (message.message) {
    case WM_LBUTTONDOWN:
    case WM_RBUTTONDOWN:
    case WM_MBUTTONDOWN:
        thread.pressedButton = message.wParam & (MK_LBUTTON | MK_RBUTTON | MK_MBUTTON);
        press = std::has_single_bit(thread.pressedButton) ? message : VMessage();
        break;
    case WM_MOUSEMOVE:
        if (press.window && (std::abs(message.x - press.x) >= kDragDistance ||
                             std::abs(message.y - press.y) >= kDragDistance))
            return thread.pressedButton;
        break;
    case WM_KEYDOWN:
        if (message.wParam != VK_ESCAPE)
            break;
        [[fallthrough]];
    case WM_LBUTTONUP:
    case WM_RBUTTONUP:
    case WM_MBUTTONUP:
    case WM_CANCELMODE: press = {}; break;
    }
    return 0;
}

// The window where the button was pressed is dragged, however far the mouse has jumped since.
bool StartsDrag(VMessage& message, HWND window, unsigned long button) {
    while (window && !VGetWindow(window))
        window = GetParentOfChild(window);
    if (!window || !VGetWindow(window)->WantsDragMessage(button))
        return false;
    message.window = window;
    message.message = GetPrivateMessage();
    message.wParam = kStartDrag;
    message.lParam = button;
    return true;
}

// Heads both lists of every thread: offers the start of a drag to its window, and each message to
// the windows that it is aimed at, from the innermost one outwards.
bool FilterForWindows(VMessageFilterData* message) {
    if (message->data)
        return false;
    VClassPerThreadData& thread = *message->threadData;
    if (const unsigned long button = TrackPress(*message, thread))
        if (StartsDrag(*message, std::exchange(thread.press, {}).window, button))
            return true;
    bool isTaken = false, isBlank = false;
    for (HWND window = message->window; window && !isTaken; window = GetParentOfChild(window))
        if (VWindow* object = VGetWindow(window))
            isTaken = object->FilterMessage(*message, isBlank);
    if (isTaken && isBlank) {
        message->window = nullptr;
        message->message = WM_NULL;
        message->wParam = 0;
        message->lParam = 0;
    }
    return isTaken;
}

LRESULT RunHookFilters(int code, WPARAM wParam, LPARAM lParam) {
    auto* message = reinterpret_cast<MSG*>(lParam);
    VClassPerThreadData* thread = VGetClassPerThreadData(true);
    if (code == HC_ACTION && wParam == PM_REMOVE && message && thread && thread->filteringOn) {
        VMessage filtered(*message);
        if (VCurrentThread::CallFilter(filtered, 0, nullptr, true))
            *message = filtered.GetMSG();
    }
    return ::CallNextHookEx(nullptr, code, wParam, lParam);
}

Filters& ListOf(VClassPerThreadData& thread, bool hookList) {
    return hookList ? thread.hookFilters : thread.fetchFilters;
}

// Equal priorities stay in the order of their installation.
void Insert(Filters& filters, VMessageFilter* added) {
    VMessageFilter* next = filters.First();
    while (next && next->priority <= added->priority)
        next = Filters::After(next);
    filters.Insert(next, added);
}

bool Install(const VMessageFilter& filter, bool hookList) {
    VClassPerThreadData* thread = GetFilteringThread();
    if (!thread)
        return false;
    Insert(ListOf(*thread, hookList), new VMessageFilter(filter));
    if (hookList)
        InstallMessageHook(*thread);
    return true;
}

bool Remove(bool hookList, const std::function<bool(const VMessageFilter&)>& matches) {
    VClassPerThreadData* thread = GetFilteringThread();
    if (!thread)
        return false;
    Filters& filters = ListOf(*thread, hookList);
    for (VMessageFilter* filter = filters.First(); filter; filter = Filters::After(filter))
        if (matches(*filter)) {
            filters.Remove(filter);
            return true;
        }
    return false;
}

// The filter after another one, which may have been removed while it runs; null when that isn't in
// the list.
VMessageFilter* FindBehind(Filters& filters, const VMessageFilter* filter) {
    for (vllist_node* node = filters.GetHeader().head; node; node = node->next)
        if (node == filter)
            return Filters::After(filter);
    return nullptr;
}

bool Call(const VMessageFilter& filter, VMessageFilterData& data) {
    if (filter.target && filter.handler)
        return filter.handler(filter.target, &data);
    return filter.function && filter.function(&data);
}

}  // namespace

void ForgetPress() {
    if (VClassPerThreadData* thread = VGetClassPerThreadData(false))
        thread->press = {};
}

VClassPerThreadData* GetFilteringThread() {
    VClassPerThreadData* thread = VGetClassPerThreadData(true);
    if (thread && !thread->filtersReady) {
        thread->filtersReady = true;
        VMessageFilter filter;
        filter.function = FilterForWindows;
        thread->hookFilters.Insert(nullptr, new VMessageFilter(filter));
        thread->fetchFilters.Insert(nullptr, new VMessageFilter(filter));
    }
    return thread;
}

void InstallMessageHook(VClassPerThreadData& thread) {
    if (!thread.messageHook)
        thread.messageHook =
            ::SetWindowsHookEx(WH_GETMESSAGE, RunHookFilters, nullptr, ::GetCurrentThreadId());
}

bool VCurrentThread::InstallFilter(VObject* target, Filter handler, void* userData,
                                   unsigned long priority, bool hookList) {
    VMessageFilter filter;
    filter.target = target;
    filter.handler = handler;
    filter.userData = userData;
    filter.priority = priority;
    return target && Install(filter, hookList);
}

bool VCurrentThread::InstallFilter(FilterFunction function, void* userData, unsigned long priority,
                                   bool hookList) {
    VMessageFilter filter;
    filter.function = function;
    filter.userData = userData;
    filter.priority = priority;
    return Install(filter, hookList);
}

bool VCurrentThread::RemoveFilter(VObject* target, Filter handler, bool hookList) {
    return Remove(hookList, [&](const VMessageFilter& filter) {
        return filter.target == target && filter.handler == handler;
    });
}

bool VCurrentThread::RemoveFilter(FilterFunction function, bool hookList) {
    return Remove(hookList, [&](const VMessageFilter& filter) {
        return !filter.target && filter.function == function;
    });
}

bool VCurrentThread::CallFilter(VMessage& message, unsigned long data, VMessageFilterData* after,
                                bool hookList) {
    VClassPerThreadData* thread = GetFilteringThread();
    if (!thread)
        return false;
    Filters& filters = ListOf(*thread, hookList);
    VMessageFilter* filter = after ? FindBehind(filters, after->filter) : filters.First();
    Filters::Walk walk(filters);
    for (; filter; filter = walk.After(filter)) {
        VMessageFilterData filtered{message, data, filter->userData, filter, thread};
        if (Call(*filter, filtered)) {
            message = filtered;
            return true;
        }
    }
    return false;
}
