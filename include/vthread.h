// Threads, and the message loop of the calling one.
#pragma once

#include <memory>

#include "vhandler.h"
#include "vmessage.h"
#include "vsemaphore.h"
#include "vstring.h"

#pragma GCC visibility push(default)

using VThreadHandle = HANDLE;

// A system handle that copies share; an owned one is closed with the last of them.
class VSharedHandle {
public:
    VSharedHandle() = default;

    // Empty when a duplicate was asked for and can't be made.
    VSharedHandle(HANDLE handle, unsigned long id, bool owns, bool duplicate);

    HANDLE GetHandle() const { return fHandle.get(); }
    unsigned long GetID() const { return fHandle ? fID : 0; }

private:
    std::shared_ptr<void> fHandle;
    unsigned long fID = 0;
};

enum class VThreadPriority {
    Lowest,
    Idle,
    BelowNormal,
    Normal,
    AboveNormal,
    TimeCritical,
    Highest,
    Unknown,
};

// What can be asked of every thread. Without a handle all calls fail.
class VThreadBase : public VObject {
    VCLASS(VThreadBase, VObject)
public:
    bool GetValid() const { return GetHandle(); }

    // Whether it is still running.
    bool GetActive() const;

    // 0x103 while it runs, and 0 without a handle.
    unsigned long GetExitCode() const;

    VThreadPriority GetPriority() const;
    bool SetPriority(VThreadPriority priority);

    // A thread runs again when it was resumed as often as suspended.
    bool Resume();
    bool Suspend();

    // Ends the thread wherever it is. What it has locked stays locked, except for mutexes.
    bool Terminate(unsigned long exitCode);

    // Waits for the thread to end; false when the time-out passes. Unless `noMessages` is set, the
    // calling thread handles its messages meanwhile; WM_QUIT then ends the wait, with false, and is
    // gone.
    bool Wait(unsigned long timeout = kForever, bool noMessages = true);

    // Makes both threads share keys, focus and capture, or ends that.
    bool AttachInputTo(unsigned long threadID);
    bool DetachInputFrom(unsigned long threadID);

    virtual VThreadHandle GetHandle() const = 0;
    virtual unsigned long GetID() const = 0;
};

// A thread by its handle, which all copies share; an owned one is closed with the last of them.
class VThread : public VThreadBase {
    VCLASS(VThread, VThreadBase)
public:
    using Function = unsigned long (*)(void*);
    using Member = VMemberFunction<unsigned long(void*)>;

    VThread() = default;

    // Null stands for the calling thread. A duplicate takes the place of the handle when asked for.
    VThread(VThreadHandle handle, unsigned long id, bool owns, bool duplicate);
    VThread(const VCurrentThread& thread);

    // Lets the thread go, which runs on.
    void Clear() { fThread = {}; }

    // Starts a thread with a function, or with a member function of an object; the result becomes
    // the exit code. A suspended one starts when it is resumed. The stack has at least the size
    // given. The thread that this object stood for before is let go.
    bool Create(Function function, void* parameter = nullptr, bool suspended = false,
                unsigned long stackSize = 0);
    bool Create(VObject* target, Member function, void* parameter = nullptr, bool suspended = false,
                unsigned long stackSize = 0);

    // Post to the thread's queue, also before it has fetched a message. The window is not used.
    bool PostMessage(const VMessage& message) const;
    bool PostQuitMessage(int exitCode) const;

    VThreadHandle GetHandle() const override { return fThread.GetHandle(); }
    unsigned long GetID() const override { return fThread.GetID(); }

private:
    VSharedHandle fThread;
};

// The calling thread, whichever that is, and its message loop.
class VCurrentThread : public VThreadBase {
    VCLASS(VCurrentThread, VThreadBase)
public:
    // As VThread::Create; the result is empty when that fails.
    static VThread Create(VThread::Function function, void* parameter = nullptr,
                          bool suspended = false, unsigned long stackSize = 0);
    static VThread Create(VObject* target, VThread::Member function, void* parameter = nullptr,
                          bool suspended = false, unsigned long stackSize = 0);

    // A pointer and a name that the application keeps for the thread.
    static void* GetUserData();
    static bool SetUserData(void* data);
    static VString GetName();
    static bool SetName(const VString& name);

    static bool Sleep(unsigned long milliseconds);

    // The reason for the last failure of a call on this thread.
    static unsigned long GetErrorCode();
    static bool SetErrorCode(unsigned long code);

    // The system's text for an error code, 0 being the last one. It ends with a line break. Empty
    // when there is none, as for the library's own codes, whose texts VError has.
    static VString GetErrorMessage(unsigned long code = 0);
    static bool GetErrorMessage(VString& text, unsigned long code = 0);

    // Destroys all that the library keeps for the thread. This happens by itself when it ends.
    static void FreeThreadData();

    // --- The message loop ---

    // Takes the next message off the thread's queue: 1, or 0 for WM_QUIT and -1 when there is none
    // or the call failed. A window or a range of numbers leaves other messages waiting.
    //
    // The filters of the hook list see it unless `hookFilters` is false. `dispatch` becomes false
    // for a message that shouldn't be dispatched any more, and only with it do those of the fetch
    // list run, when the call waits and removes.
    static int FetchMessage(VMessage& message, bool wait = true, bool remove = true,
                            HWND window = nullptr, unsigned long first = 0, unsigned long last = 0,
                            bool hookFilters = true, bool* dispatch = nullptr);

    // Fetches and dispatches until WM_QUIT comes; false when a fetch fails before that.
    static bool ProcessMessages(VMessage* last = nullptr);

    static void DispatchMessage(const VMessage& message);
    static void WaitForMessage();

    // Post to the thread's own queue. The window is not used.
    static bool PostMessage(const VMessage& message);
    static bool PostQuitMessage(int exitCode);

    // --- Message filters ---

    // A filter sees messages before they are dispatched, and returns true to take one: no further
    // filter runs, and its changes count. Those of the hook list see every message that any loop of
    // the thread removes from the queue, those of the fetch list what FetchMessage gives. They run
    // by ascending priority, and in the order of their installation. A filter belongs to the thread
    // that installs it; it may install and remove others, and itself.
    using Filter = VMemberFunction<bool(VMessageFilterData*)>;
    using FilterFunction = bool (*)(VMessageFilterData*);

    static bool InstallFilter(VObject* target, Filter filter, void* userData = nullptr,
                              unsigned long priority = 64, bool hookList = false);
    static bool InstallFilter(FilterFunction filter, void* userData = nullptr,
                              unsigned long priority = 64, bool hookList = false);

    // Removes the first one that matches; false when there is none.
    static bool RemoveFilter(VObject* target, Filter filter, bool hookList = false);
    static bool RemoveFilter(FilterFunction filter, bool hookList = false);

    // Runs the filters of a list on a message; true when one took it. A filter that gives its own
    // data runs those behind it.
    static bool CallFilter(VMessage& message, unsigned long data = 0,
                           VMessageFilterData* after = nullptr, bool hookList = false);

    VThreadHandle GetHandle() const override;
    unsigned long GetID() const override;
};

#pragma GCC visibility pop
