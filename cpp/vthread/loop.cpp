#include <algorithm>

#include "vperthread.h"
#include "vsemaphore/wait.h"
#include "vthread.h"
#include "vthread/filters.h"
#include "vvalues.h"
#include "winbase.h"
#include "winuser.h"

VMessage::VMessage(const MSG& message)
    : window(message.hwnd), message(message.message), wParam(message.wParam),
      lParam(message.lParam), time(message.time), x(message.pt.x), y(message.pt.y) {}

static_assert(sizeof(VMessage) == sizeof(MSG) &&
              offsetof(VMessage, lParam) == offsetof(MSG, lParam));

MSG VMessage::GetMSG() const {
    return {window, message, wParam, lParam, time, {x, y}};
}

VPoint VMessage::GetPoint() const {
    return {static_cast<SHORT>(LOWORD(lParam)), static_cast<SHORT>(HIWORD(lParam))};
}

static const NMHDR* GetReport(const VMessage& message) {
    return message.message == WM_NOTIFY ? reinterpret_cast<const NMHDR*>(message.lParam) : nullptr;
}

HWND VMessage::GetControlHandle() const {
    if (message == WM_COMMAND)
        return reinterpret_cast<HWND>(lParam);
    const NMHDR* report = GetReport(*this);
    return report ? report->hwndFrom : nullptr;
}

VNotify VMessage::GetCommandCode() const {
    if (message == WM_COMMAND)
        return HIWORD(wParam);
    const NMHDR* report = GetReport(*this);
    return report ? report->code : 0;
}

static void SetFiltering(bool on) {
    // A filter may have freed the thread's record.
    if (VClassPerThreadData* thread = VGetClassPerThreadData(false))
        thread->filteringOn = on;
}

static bool TakeMessage(MSG& message, bool wait, bool remove, HWND window, UINT first, UINT last) {
    if (wait && remove)
        return ::GetMessage(&message, window, first, last) >= 0;
    UINT how = remove ? PM_REMOVE : PM_NOREMOVE;
    if (::PeekMessage(&message, window, first, last, how))
        return true;
    if (!wait)
        return false;
    ::WaitMessage();
    ::PeekMessage(&message, window, first, last, how);
    return true;
}

int VCurrentThread::FetchMessage(VMessage& message, bool wait, bool remove, HWND window,
                                 unsigned long first, unsigned long last, bool hookFilters,
                                 bool* dispatch) {
    if (VClassPerThreadData* thread = GetFilteringThread())
        InstallMessageHook(*thread);
    // The thread may wait for long, and whoever sent it a message shouldn't.
    if (::InSendMessage())
        ::ReplyMessage(TRUE);

    MSG taken = {};
    SetFiltering(hookFilters);
    bool isTaken = TakeMessage(taken, wait, remove, window, first, last);
    SetFiltering(true);

    if (dispatch)
        *dispatch = isTaken;
    if (!isTaken) {
        message = VMessage(0);
        return -1;
    }
    message = VMessage(taken);
    if (dispatch && wait && remove && CallFilter(message))
        *dispatch = false;
    return taken.message != WM_QUIT;
}

bool VCurrentThread::ProcessMessages(VMessage* last) {
    VMessage message;
    bool dispatch;
    int result;
    while ((result = FetchMessage(message, true, true, nullptr, 0, 0, true, &dispatch)) > 0)
        if (dispatch)
            DispatchMessage(message);
    if (last)
        *last = message;
    return result == 0;
}

void VCurrentThread::DispatchMessage(const VMessage& message) {
    MSG dispatched = message.GetMSG();
    ::TranslateMessage(&dispatched);
    ::DispatchMessage(&dispatched);
}

void VCurrentThread::WaitForMessage() {
    ::WaitMessage();
}

bool VCurrentThread::PostMessage(const VMessage& message) {
    return ::PostThreadMessage(::GetCurrentThreadId(), message.message, message.wParam,
                               message.lParam);
}

bool VCurrentThread::PostQuitMessage(int exitCode) {
    return PostMessage(VMessage(WM_QUIT, exitCode));
}

bool WaitWithMessages(HANDLE handle, unsigned long timeout) {
    if (!handle)
        return false;
    const DWORD start = ::GetTickCount();
    const DWORD limit = std::min(timeout, kForever);
    for (;;) {
        DWORD result = ::MsgWaitForMultipleObjects(1, &handle, FALSE, limit, QS_ALLINPUT);
        if (result != WAIT_OBJECT_0 + 1)
            return result == WAIT_OBJECT_0 || result == WAIT_ABANDONED;
        VMessage message;
        for (int fetched; (fetched = VCurrentThread::FetchMessage(message, false)) >= 0;) {
            if (fetched == 0)
                return false;
            VCurrentThread::DispatchMessage(message);
            if (::GetTickCount() - start > limit)
                return WaitForHandle(handle, 0);
        }
    }
}

bool VEventSemaphore::Wait(unsigned long timeout, bool noMessages) {
    return noMessages ? WaitForHandle(fHandle, timeout) : WaitWithMessages(fHandle, timeout);
}
