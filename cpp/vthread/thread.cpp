#include <algorithm>
#include <functional>
#include <iterator>
#include <memory>

#include "vsemaphore/wait.h"
#include "vthread.h"
#include "winbase.h"
#include "winuser.h"

// By VThreadPriority.
static constexpr int kSystemPriorities[] = {
    THREAD_PRIORITY_LOWEST,  THREAD_PRIORITY_IDLE,         THREAD_PRIORITY_BELOW_NORMAL,
    THREAD_PRIORITY_NORMAL,  THREAD_PRIORITY_ABOVE_NORMAL, THREAD_PRIORITY_TIME_CRITICAL,
    THREAD_PRIORITY_HIGHEST,
};

VSharedHandle::VSharedHandle(HANDLE handle, unsigned long id, bool owns, bool duplicate) : fID(id) {
    HANDLE process = ::GetCurrentProcess();
    if (duplicate &&
        !::DuplicateHandle(process, handle, process, &handle, 0, FALSE, DUPLICATE_SAME_ACCESS))
        return;
    if (owns)
        fHandle = {handle, ::CloseHandle};
    else
        fHandle = {handle, [](HANDLE) {}};
}

bool VThreadBase::GetActive() const {
    return GetExitCode() == STILL_ACTIVE;
}

unsigned long VThreadBase::GetExitCode() const {
    DWORD code = 0;
    return GetHandle() && ::GetExitCodeThread(GetHandle(), &code) ? code : 0;
}

VThreadPriority VThreadBase::GetPriority() const {
    if (!GetHandle())
        return VThreadPriority::Unknown;
    auto found = std::ranges::find(kSystemPriorities, ::GetThreadPriority(GetHandle()));
    return static_cast<VThreadPriority>(found - std::begin(kSystemPriorities));
}

bool VThreadBase::SetPriority(VThreadPriority priority) {
    const auto index = static_cast<size_t>(priority);
    return GetHandle() && index < std::size(kSystemPriorities) &&
           ::SetThreadPriority(GetHandle(), kSystemPriorities[index]);
}

bool VThreadBase::Resume() {
    return GetHandle() && ::ResumeThread(GetHandle()) != 0xFFFFFFFF;
}

bool VThreadBase::Suspend() {
    return GetHandle() && ::SuspendThread(GetHandle()) != 0xFFFFFFFF;
}

bool VThreadBase::Terminate(unsigned long exitCode) {
    return GetHandle() && ::TerminateThread(GetHandle(), exitCode);
}

bool VThreadBase::Wait(unsigned long timeout, bool noMessages) {
    return noMessages ? WaitForHandle(GetHandle(), timeout)
                      : WaitWithMessages(GetHandle(), timeout);
}

bool VThreadBase::AttachInputTo(unsigned long threadID) {
    return GetHandle() && ::AttachThreadInput(GetID(), threadID, TRUE);
}

bool VThreadBase::DetachInputFrom(unsigned long threadID) {
    return GetHandle() && ::AttachThreadInput(GetID(), threadID, FALSE);
}

VThread::VThread(VThreadHandle handle, unsigned long id, bool owns, bool duplicate)
    : fThread(handle ? handle : ::GetCurrentThread(), id, owns, duplicate) {}

VThread::VThread(const VCurrentThread& thread)
    : VThread(thread.GetHandle(), thread.GetID(), true, true) {}

static VSharedHandle StartThread(std::function<unsigned long()> call, bool suspended,
                                 unsigned long stackSize) {
    using Call = std::function<unsigned long()>;
    auto run = [](void* call) -> DWORD {
        return (*std::unique_ptr<Call>(static_cast<Call*>(call)))();
    };
    auto owned = std::make_unique<Call>(std::move(call));
    DWORD id;
    HANDLE handle =
        ::CreateThread(nullptr, stackSize, run, owned.get(), suspended ? CREATE_SUSPENDED : 0, &id);
    if (!handle)
        return {};
    owned.release();
    return {handle, id, true, false};
}

bool VThread::Create(Function function, void* parameter, bool suspended, unsigned long stackSize) {
    Clear();
    if (function)
        fThread = StartThread([=] { return function(parameter); }, suspended, stackSize);
    return GetValid();
}

bool VThread::Create(VObject* target, Member function, void* parameter, bool suspended,
                     unsigned long stackSize) {
    Clear();
    if (target && function)
        fThread = StartThread([=] { return function(target, parameter); }, suspended, stackSize);
    return GetValid();
}

bool VThread::PostMessage(const VMessage& message) const {
    return GetID() && ::PostThreadMessage(GetID(), message.message, message.wParam, message.lParam);
}

bool VThread::PostQuitMessage(int exitCode) const {
    return PostMessage(VMessage(WM_QUIT, exitCode));
}
