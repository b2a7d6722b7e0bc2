// A lock that all processes of one user share by its name. The system releases it with the process
// that holds it. All threads of a process count as one holder.
#pragma once

#include <string>

namespace platform {

class SystemLock {
public:
    // False where processes have no place to meet; no other function may be called then.
    static bool IsAvailable();

    // Whether another process has a SystemLock of that name.
    static bool IsInUse(const std::string& name);

    // Locked at once when asked for, unless another process has one of that name.
    SystemLock(const std::string& name, bool locked);
    SystemLock(const SystemLock&) = delete;
    SystemLock& operator=(const SystemLock&) = delete;
    ~SystemLock();

    // Whether another process had one of that name when this one was made.
    bool WasInUse() const { return fWasInUse; }

    // Both do nothing when the process holds it already.
    bool TryLock();
    void Lock();
    void Unlock();

private:
    const long fPlace;
    bool fWasInUse;
};

}  // namespace platform
