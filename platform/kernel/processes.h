#pragma once

#include <optional>
#include <string>
#include <string_view>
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

// The words of a command line, of which the first is a program's path.
std::vector<std::string> SplitCommandLine(std::string_view line);

// The program's file as the system names it; empty when there is none.
std::string FindProgram(const std::string& name);

// Where a program finds the open file that it was given at its start.
constexpr int kGivenFile = 4;

// Starts a program in a folder, or in the current one when that is empty. All names are the file
// system's, and the first word is the program's. Null with an error code on failure. The program
// can be given an open file, by which it serves others; it doesn't end with this one's terminal
// then.
Ref<Process> StartProgram(const std::string& program, std::vector<std::string> words,
                          const std::string& folder, const STARTUPINFO& startup, int file = -1);

// This process's environment for a new one, with one variable replaced: "NAME=value".
std::vector<char*> EnvironmentWith(std::string& variable);

}  // namespace platform
