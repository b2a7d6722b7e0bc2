#pragma once

#include <mutex>

#include "kernel/handles.h"
#include "winuser.h"

namespace platform {

class Hook final : public Object {
public:
    static constexpr Kind kKind = Kind::Hook;

    Hook(HOOKPROC procedure, DWORD thread) : Object(kKind), procedure(procedure), thread(thread) {}

    const HOOKPROC procedure;
    const DWORD thread;
    HANDLE handle = nullptr;

private:
    friend class Hooks;
    Ref<Hook> fOlder;
    bool fRemoved = false;  // but perhaps still running
};

// The hooks of one thread. They may be added and removed at any time, also while they run.
class Hooks {
public:
    void Add(Hook& hook);
    void Remove(Hook& hook);
    void RemoveAll();

    // For the thread itself: calls the newest hook, or from within one the next older. 0 when there
    // is none.
    LRESULT Call(int code, WPARAM wParam, LPARAM lParam);
    LRESULT CallNext(int code, WPARAM wParam, LPARAM lParam);

private:
    // The next one behind a hook that may have been removed; the newest behind null.
    Ref<Hook> FindAfter(const Hook* hook);
    LRESULT Run(const Ref<Hook>& hook, int code, WPARAM wParam, LPARAM lParam);

    std::mutex fMutex;  // guards the links
    Ref<Hook> fNewest;
    Hook* fRunning = nullptr;
};

}  // namespace platform
