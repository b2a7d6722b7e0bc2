#pragma once

#include "kernel/handles.h"
#include "winuser.h"

namespace platform {

class Hook final : public Object {
public:
    static constexpr Kind kKind = Kind::Hook;

    explicit Hook(HOOKPROC procedure) : Object(kKind), procedure(procedure) {}

    const HOOKPROC procedure;
    HANDLE handle = nullptr;

private:
    friend class Hooks;
    Ref<Hook> fOlder;
    bool fRemoved = false;  // but perhaps still running
};

// The hooks of one thread, which alone uses them. They may be added and removed while they run.
class Hooks {
public:
    void Add(Hook& hook);

    // False when it is another thread's.
    bool Remove(Hook& hook);
    void RemoveAll();

    // Calls the newest hook, or from within one the next older. 0 when there is none.
    LRESULT Call(int code, WPARAM wParam, LPARAM lParam);
    LRESULT CallNext(int code, WPARAM wParam, LPARAM lParam);

private:
    LRESULT Run(Ref<Hook> hook, int code, WPARAM wParam, LPARAM lParam);

    Ref<Hook> fNewest;
    Hook* fRunning = nullptr;
};

}  // namespace platform
