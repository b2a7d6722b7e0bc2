// A lock that all processes of one user share by its name. The system releases it with the process
// that holds it. All threads of a process count as one holder.
#pragma once

#include <functional>
#include <string>

namespace platform {

class SystemLock {
public:
    // False where processes have no place to meet; only CallWhenFree may be called then.
    static bool IsAvailable();

    // Whether another process has a SystemLock of that name.
    static bool IsInUse(const std::string& name);

    // Waits until no other process has the lock of that name, and calls the function before one can
    // have it again. Where there are no locks, it calls it at once.
    static void CallWhenFree(const std::string& name, const std::function<void()>& function);

    // Locked at once when asked for, unless another process has one of that name.
    SystemLock(const std::string& name, bool locked);
    SystemLock(const SystemLock&) = delete;
    SystemLock& operator=(const SystemLock&) = delete;
    ~SystemLock();

    // Whether another process had one of that name when this one was made.
    bool WasInUse() const { return fWasInUse; }

    bool TryLock();
    void Unlock();

private:
    const long fPlace;
    bool fWasInUse;
    bool fIsLocked = false;
};

}  // namespace platform
