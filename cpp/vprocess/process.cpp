#include "vprocess.h"

#include <string>

#include "vsemaphore/wait.h"
#include "vvalues.h"
#include "winbase.h"

bool VProcessBase::GetActive() const {
    return GetExitCode() == STILL_ACTIVE;
}

unsigned long VProcessBase::GetExitCode() const {
    DWORD code = 0;
    return GetHandle() && ::GetExitCodeProcess(GetHandle(), &code) ? code : 0;
}

bool VProcessBase::Terminate(unsigned long exitCode) {
    return GetHandle() && ::TerminateProcess(GetHandle(), exitCode);
}

bool VProcessBase::Wait(unsigned long timeout, bool noMessages) {
    return noMessages ? WaitForHandle(GetHandle(), timeout)
                      : WaitWithMessages(GetHandle(), timeout);
}

VProcess::VProcess(VProcessHandle handle, unsigned long id, bool owns, bool duplicate)
    : fProcess(handle ? handle : ::GetCurrentProcess(), id, owns, duplicate) {}

VProcess::VProcess(const VCurrentProcess& process)
    : VProcess(process.GetHandle(), process.GetID(), true, true) {}

bool VProcess::Create(const char* commandLine, VThread* thread, const VPoint* position,
                      const VSize* size, const VShowStyle* show, unsigned long flags) {
    Clear();
    STARTUPINFO startup = {};
    startup.cb = sizeof startup;
    startup.dwFlags = STARTF_FORCEONFEEDBACK;
    if (position) {
        startup.dwFlags |= STARTF_USEPOSITION;
        startup.dwX = position->x;
        startup.dwY = position->y;
    }
    if (size) {
        startup.dwFlags |= STARTF_USESIZE;
        startup.dwXSize = size->width;
        startup.dwYSize = size->height;
    }
    if (show) {
        startup.dwFlags |= STARTF_USESHOWWINDOW;
        startup.wShowWindow = static_cast<WORD>(*show);
    }
    std::string words = commandLine ? commandLine : "";
    PROCESS_INFORMATION started;
    if (!::CreateProcess(nullptr, words.data(), nullptr, nullptr, FALSE, flags, nullptr, nullptr,
                         &startup, &started))
        return false;
    VThread firstThread(started.hThread, started.dwThreadId, true, false);
    if (thread)
        *thread = firstThread;
    fProcess = {started.hProcess, started.dwProcessId, true, false};
    return GetValid();
}

VProcess VCurrentProcess::Create(const char* commandLine, VThread* thread, const VPoint* position,
                                 const VSize* size, const VShowStyle* show, unsigned long flags) {
    VProcess process;
    process.Create(commandLine, thread, position, size, show, flags);
    return process;
}

VProcessHandle VCurrentProcess::GetHandle() const {
    return ::GetCurrentProcess();
}

unsigned long VCurrentProcess::GetID() const {
    return ::GetCurrentProcessId();
}
