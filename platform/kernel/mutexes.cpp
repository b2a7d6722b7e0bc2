#include "kernel/mutexes.h"

#include "kernel/helperthreads.h"
#include "kernel/threads.h"

namespace platform {

Mutex::Mutex(const char* name, bool owned) : Named(kKind) {
    if (name && *name)
        fSystemLock.emplace(name, owned);
    if (owned && !WasInUse()) {
        Thread& thread = CurrentThread();  // which may be made only now, under the lock
        std::lock_guard lock(waitLock);
        Take(thread);
    }
}

Mutex::~Mutex() {
    std::lock_guard lock(waitLock);
    if (fOwner)
        std::erase(fOwner->ownedMutexes, this);
}

bool Mutex::Admits(const Thread& thread) {
    return fOwner ? fOwner == &thread : !fSystemLock || fSystemLock->TryLock();
}

DWORD Mutex::Take(Thread& thread) {
    ++fDepth;
    if (fOwner)
        return WAIT_OBJECT_0;
    fOwner = &thread;
    thread.ownedMutexes.push_back(this);
    return std::exchange(fAbandoned, false) ? WAIT_ABANDONED : WAIT_OBJECT_0;
}

bool Mutex::Unlock() {
    const Thread& thread = CurrentThread();
    std::lock_guard lock(waitLock);
    if (fOwner != &thread)
        return false;
    if (--fDepth == 0) {
        std::erase(fOwner->ownedMutexes, this);
        Free();
    }
    return true;
}

void Mutex::Abandon() {
    fAbandoned = true;
    fDepth = 0;
    Free();
}

void Mutex::Free() {
    fOwner = nullptr;
    Admit();
    if (!fOwner && fSystemLock)
        fSystemLock->Unlock();
}

// Only a thread can wait for a lock of the system, so one does for all who wait for the mutex. It
// knows the name alone: if it kept the mutex, others would find that after its last handle is
// closed.
void Mutex::Awaited() {
    if (fOwner || fWaitingForOtherProcess)
        return;
    // Without a thread the next one who waits tries again.
    fWaitingForOtherProcess = StartThread([name = GetName()] {
        SystemLock::CallWhenFree(name, [&] {
            WithNamed(name, [](Named& object) {
                if (object.GetKind() == kKind)
                    static_cast<Mutex&>(object).OtherProcessLetGo();
            });
        });
    });
}

void Mutex::OtherProcessLetGo() {
    std::lock_guard lock(waitLock);
    fWaitingForOtherProcess = false;
    if (!fOwner)
        Free();
}

}  // namespace platform

using namespace platform;

HANDLE CreateMutex(SECURITY_ATTRIBUTES*, BOOL owned, const char* name) {
    return CreateNamed(Kind::Mutex, name, [&]() -> Named* {
        if (name && *name && !SystemLock::IsAvailable())
            return Fail<Named*>(ERROR_ACCESS_DENIED);
        auto* mutex = new Mutex(name, owned);
        if (mutex->WasInUse())
            SetLastError(ERROR_ALREADY_EXISTS);
        return mutex;
    });
}

HANDLE OpenMutex(DWORD, BOOL, const char* name) {
    HANDLE mutex = OpenNamed(Kind::Mutex, name);
    if (!mutex && GetLastError() == ERROR_FILE_NOT_FOUND && name && SystemLock::IsAvailable() &&
        SystemLock::IsInUse(name))
        return CreateMutex(nullptr, FALSE, name);
    return mutex;
}

BOOL ReleaseMutex(HANDLE handle) {
    Ref<Mutex> mutex = FromHandle<Mutex>(handle);
    if (!mutex)
        return FALSE;
    return mutex->Unlock() || Fail(ERROR_NOT_OWNER);
}
