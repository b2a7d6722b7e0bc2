#pragma once

#include <optional>
#include <vector>

#include "kernel/tasks.h"

namespace platform {

class Process final : public Task {
public:
    static constexpr Kind kKind = Kind::Process;

    explicit Process(DWORD id) : Task(kKind, id) {}

    // Waits for the end of a child process, which may leave its exit code in the event file given.
    void WaitForEnd(int codeFile);

    bool Terminate(DWORD code) override;

private:
    std::optional<DWORD> fTerminationCode;  // under waitLock
};

Process& CurrentProcess();

// This process's environment for a new one, with one variable replaced: "NAME=value".
std::vector<char*> EnvironmentWith(std::string& variable);

}  // namespace platform
