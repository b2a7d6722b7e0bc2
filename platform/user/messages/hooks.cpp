#include "hooks.h"

#include "queue.h"

namespace platform {

void Hooks::Add(Hook& hook) {
    hook.fOlder = fNewest;
    fNewest = &hook;
}

bool Hooks::Remove(Hook& hook) {
    for (Ref<Hook>* link = &fNewest; *link; link = &(*link)->fOlder)
        if (link->Get() == &hook) {
            // The way to the older ones stays, in case the hook is running.
            *link = hook.fOlder;
            hook.fRemoved = true;
            TakeHandle(hook.handle);
            return true;
        }
    return false;
}

void Hooks::RemoveAll() {
    while (fNewest)
        Remove(*Ref(fNewest));
}

LRESULT Hooks::Call(int code, WPARAM wParam, LPARAM lParam) {
    return Run(fNewest, code, wParam, lParam);
}

LRESULT Hooks::CallNext(int code, WPARAM wParam, LPARAM lParam) {
    return fRunning ? Run(fRunning->fOlder, code, wParam, lParam) : 0;
}

LRESULT Hooks::Run(Ref<Hook> hook, int code, WPARAM wParam, LPARAM lParam) {
    while (hook && hook->fRemoved)
        hook = hook->fOlder;
    if (!hook)
        return 0;
    Hook* outer = std::exchange(fRunning, hook.Get());
    LRESULT result = hook->procedure(code, wParam, lParam);
    fRunning = outer;
    return result;
}

}  // namespace platform

using namespace platform;

HHOOK SetWindowsHookEx(int type, HOOKPROC procedure, HINSTANCE, DWORD thread) {
    if (type != WH_GETMESSAGE || !procedure || thread != GetCurrentThreadId())
        return Fail<HHOOK>(ERROR_INVALID_PARAMETER);
    Ref hook = new Hook(procedure);
    hook->handle = MakeHandle(hook);
    if (hook->handle)
        CurrentQueue().hooks.Add(*hook);
    return static_cast<HHOOK>(hook->handle);
}

BOOL UnhookWindowsHookEx(HHOOK handle) {
    Ref<Hook> hook = FromHandle<Hook>(handle);
    return (hook && CurrentQueue().hooks.Remove(*hook)) || Fail(ERROR_INVALID_HOOK_HANDLE);
}

LRESULT CallNextHookEx(HHOOK, int code, WPARAM wParam, LPARAM lParam) {
    return CurrentQueue().hooks.CallNext(code, wParam, lParam);
}
