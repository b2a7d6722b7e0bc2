// Processes.
#pragma once

#include "vthread.h"

#pragma GCC visibility push(default)

using VProcessHandle = HANDLE;

// What can be asked of every process. Without a handle all calls fail.
class VProcessBase : public VObject {
    VCLASS(VProcessBase, VObject)
public:
    bool GetValid() const { return GetHandle(); }

    // Whether it is still running.
    bool GetActive() const;

    // 0x103 while it runs, and 0 without a handle.
    unsigned long GetExitCode() const;

    bool Terminate(unsigned long exitCode);

    // Waits for the process to end; false when the time-out passes. Unless `noMessages` is set, the
    // calling thread handles its messages meanwhile; WM_QUIT then ends the wait, with false, and is
    // gone.
    bool Wait(unsigned long timeout = kForever, bool noMessages = true);

    virtual VProcessHandle GetHandle() const = 0;
    virtual unsigned long GetID() const = 0;
};

// A process by its handle, which all copies share; an owned one is closed with the last of them.
class VProcess : public VProcessBase {
    VCLASS(VProcess, VProcessBase)
public:
    VProcess() = default;

    // Null stands for the calling process. A duplicate takes the place of the handle when asked
    // for.
    VProcess(VProcessHandle handle, unsigned long id, bool owns, bool duplicate);
    VProcess(const VCurrentProcess& process);

    // Lets the process go, which runs on.
    void Clear() { fProcess = {}; }

    // Starts a program, named by the first word of the command line; a name with blanks stands in
    // quotes. `thread` becomes the first thread of the new process, which learns from
    // ::GetStartupInfo the position, the size and the style of showing that are given for its first
    // window. The process that this object stood for before is let go.
    bool Create(const char* commandLine, VThread* thread = nullptr,
                const VPoint* position = nullptr, const VSize* size = nullptr,
                const VShowStyle* show = nullptr, unsigned long flags = 0);

    VProcessHandle GetHandle() const override { return fProcess.GetHandle(); }
    unsigned long GetID() const override { return fProcess.GetID(); }

private:
    VSharedHandle fProcess;
};

// The calling process.
class VCurrentProcess : public VProcessBase {
    VCLASS(VCurrentProcess, VProcessBase)
public:
    // As VProcess::Create; the result is empty when that fails.
    static VProcess Create(const char* commandLine, VThread* thread = nullptr,
                           const VPoint* position = nullptr, const VSize* size = nullptr,
                           const VShowStyle* show = nullptr, unsigned long flags = 0);

    VProcessHandle GetHandle() const override;
    unsigned long GetID() const override;
};

#pragma GCC visibility pop
