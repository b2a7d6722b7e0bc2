#include <vector>

#include "kernel/objects.h"
#include "kernel/threads.h"
#include "queue.h"

using namespace platform;

static bool IsWindowToFilter(HWND window) {
    if (!window || window == kThreadMessages)
        return true;
    Ref<Object> object = ObjectFromHandle(window);
    return (object && object->GetKind() == Kind::Window) || Fail(ERROR_INVALID_WINDOW_HANDLE);
}

UINT RegisterWindowMessage(const char* name) {
    return AddAtom(name);
}

BOOL GetMessage(MSG* message, HWND window, UINT first, UINT last) {
    if (!IsWindowToFilter(window))
        return -1;
    Queue& queue = CurrentQueue();
    while (!queue.Fetch({window, first, last}, true, *message))
        WaitMessage();
    return message->message != WM_QUIT;
}

BOOL PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove) {
    return IsWindowToFilter(window) &&
           CurrentQueue().Fetch({window, first, last}, remove & PM_REMOVE, *message);
}

BOOL WaitMessage() {
    CurrentQueue().Wait({}, QS_ALLINPUT, Clock::time_point::max());
    return TRUE;
}

DWORD MsgWaitForMultipleObjects(DWORD count, const HANDLE* handles, BOOL all, DWORD milliseconds,
                                DWORD wakeMask) {
    if (all)
        return Fail(ERROR_NOT_SUPPORTED, WAIT_FAILED);
    std::vector<Ref<Waitable>> objects;
    std::vector<Waitable*> pointers;
    for (DWORD i = 0; i < count; ++i) {
        objects.push_back(KernelObject<Waitable>(handles[i]));
        if (!objects.back())
            return WAIT_FAILED;
        pointers.push_back(objects.back().Get());
    }
    return CurrentQueue().Wait(pointers, wakeMask, Deadline(milliseconds));
}

BOOL PostThreadMessage(DWORD id, UINT message, WPARAM wParam, LPARAM lParam) {
    if (id == GetCurrentThreadId())
        return CurrentQueue().Post(nullptr, message, wParam, lParam);
    Ref<Thread> thread = FindThread(id);
    return (thread && thread->queue->Post(nullptr, message, wParam, lParam)) ||
           Fail(ERROR_INVALID_THREAD_ID);
}

LONG GetMessageTime() {
    return static_cast<LONG>(CurrentQueue().lastTime);
}

void PostQuitMessage(int code) {
    CurrentQueue().Quit(code);
}

BOOL InSendMessage() {
    return CurrentQueue().GetRunningCall() != nullptr;
}

BOOL ReplyMessage(LRESULT result) {
    SentMessage* call = CurrentQueue().GetRunningCall();
    return call && call->Answer(result);
}

BOOL AttachThreadInput(DWORD id, DWORD to, BOOL attach) {
    Ref<Thread> thread = FindThread(id), other = FindThread(to);
    if (!thread || !other || thread == other)
        return Fail(ERROR_INVALID_PARAMETER);
    auto input = other->queue->GetInput();
    bool isAttached = thread->queue->GetInput() == input;
    if (attach && !isAttached)
        thread->queue->SetInput(input);
    else if (!attach && isAttached)
        thread->queue->SetInput(std::make_shared<InputState>(input->GetKeys()));
    return attach || isAttached || Fail(ERROR_INVALID_PARAMETER);
}
