#pragma once

#include <optional>

#include "kernel/objects.h"
#include "kernel/systemlock.h"

namespace platform {

class Mutex final : public Named {
public:
    static constexpr Kind kKind = Kind::Mutex;

    // A named one locks out other processes, too. It belongs to the calling thread at once when
    // asked for, unless another process has one of that name.
    Mutex(const char* name, bool owned);
    ~Mutex() override;

    bool WasInUse() const { return fSystemLock && fSystemLock->WasInUse(); }

    // False when the calling thread doesn't own it.
    bool Unlock();

    // The owner has ended.
    void Abandon();  // under waitLock

    bool Admits(const Thread& thread) override;
    DWORD Take(Thread& thread) override;
    void Awaited() override;

private:
    void Free();
    void OtherProcessLetGo();

    std::optional<SystemLock> fSystemLock;
    Thread* fOwner = nullptr;
    int fDepth = 0;
    bool fAbandoned = false;
    bool fWaitingForOtherProcess = false;
};

}  // namespace platform
