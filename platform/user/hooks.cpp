#include "user/hooks.h"

#include "kernel/threads.h"
#include "user/queue.h"

namespace platform {

void Hooks::Add(Hook& hook) {
    std::lock_guard lock(fMutex);
    hook.fOlder = fNewest;
    fNewest = &hook;
}

void Hooks::Remove(Hook& hook) {
    TakeHandle(hook.handle);
    std::lock_guard lock(fMutex);
    Ref<Hook>* link = &fNewest;
    while (*link && link->Get() != &hook)
        link = &(*link)->fOlder;
    if (*link)
        *link = hook.fOlder;
    hook.fRemoved = true;
}

void Hooks::RemoveAll() {
    while (Ref<Hook> hook = FindAfter(nullptr))
        Remove(*hook);
}

LRESULT Hooks::Call(int code, WPARAM wParam, LPARAM lParam) {
    return Run(FindAfter(nullptr), code, wParam, lParam);
}

LRESULT Hooks::CallNext(int code, WPARAM wParam, LPARAM lParam) {
    return fRunning ? Run(FindAfter(fRunning), code, wParam, lParam) : 0;
}

Ref<Hook> Hooks::FindAfter(const Hook* hook) {
    std::lock_guard lock(fMutex);
    Ref<Hook> next = hook ? hook->fOlder : fNewest;
    while (next && next->fRemoved)
        next = next->fOlder;
    return next;
}

LRESULT Hooks::Run(const Ref<Hook>& hook, int code, WPARAM wParam, LPARAM lParam) {
    if (!hook)
        return 0;
    Hook* outer = std::exchange(fRunning, hook.Get());
    LRESULT result = hook->procedure(code, wParam, lParam);
    fRunning = outer;
    return result;
}

}  // namespace platform

using namespace platform;

HHOOK SetWindowsHookEx(int type, HOOKPROC procedure, HINSTANCE, DWORD threadId) {
    if (type != WH_GETMESSAGE || !procedure)
        return Fail<HHOOK>(ERROR_INVALID_PARAMETER);
    Ref<Thread> thread = FindThread(threadId);
    if (!thread)
        return Fail<HHOOK>(ERROR_INVALID_THREAD_ID);
    Ref hook = new Hook(procedure, threadId);
    hook->handle = MakeHandle(hook);
    if (hook->handle)
        thread->queue->hooks.Add(*hook);
    return static_cast<HHOOK>(hook->handle);
}

BOOL UnhookWindowsHookEx(HHOOK handle) {
    Ref<Hook> hook = FromHandle<Hook>(handle);
    Ref<Thread> thread = hook ? FindThread(hook->thread) : nullptr;
    if (!thread)
        return Fail(ERROR_INVALID_HOOK_HANDLE);
    thread->queue->hooks.Remove(*hook);
    return TRUE;
}

LRESULT CallNextHookEx(HHOOK, int code, WPARAM wParam, LPARAM lParam) {
    return CurrentQueue().hooks.CallNext(code, wParam, lParam);
}
