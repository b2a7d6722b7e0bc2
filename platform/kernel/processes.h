#pragma once

#include "kernel/waits.h"

namespace platform {

class Process final : public Waitable {
public:
    static constexpr Kind kKind = Kind::Process;

    explicit Process(DWORD id) : Waitable(kKind), id(id) {}

    bool Admits(const Thread&) override { return fEnded; }

    // STILL_ACTIVE while it runs.
    DWORD GetExitCode() const;

    const DWORD id;

private:
    bool fEnded = false;
    DWORD fExitCode = STILL_ACTIVE;
};

Process& CurrentProcess();

}  // namespace platform
