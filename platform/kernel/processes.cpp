#include "kernel/processes.h"

#include <unistd.h>

namespace platform {

DWORD Process::GetExitCode() const {
    std::lock_guard lock(waitLock);
    return fExitCode;
}

Process& CurrentProcess() {
    static const Ref<Process>& process = *new Ref(new Process(getpid()));
    return *process;
}

}  // namespace platform

HANDLE GetCurrentProcess() {
    return reinterpret_cast<HANDLE>(-1l);
}

DWORD GetCurrentProcessId() {
    return getpid();
}
