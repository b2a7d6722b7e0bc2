#pragma once

#include "kernel/waits.h"

namespace platform {

// What runs and ends with an exit code: a thread or a process. Waits for it end with it.
class Task : public Waitable {
public:
    Task(Kind kind, DWORD id) : Waitable(kind), id(id) {}

    // STILL_ACTIVE while it runs.
    DWORD GetExitCode() const {
        std::lock_guard lock(waitLock);
        return fExitCode;
    }

    // False with an error when it has ended already.
    virtual bool Terminate(DWORD code) = 0;

    bool HasEnded() const { return fEnded; }  // under waitLock
    bool Admits(const Thread&) override { return fEnded; }

    const DWORD id;

protected:
    // Under waitLock.
    void SetEnded(DWORD code) {
        fExitCode = code;
        fEnded = true;
        Admit();
    }

private:
    bool fEnded = false;
    DWORD fExitCode = STILL_ACTIVE;
};

}  // namespace platform
