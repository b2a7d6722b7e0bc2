#include "kernel/threads.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <memory>
#include <unistd.h>
#include <unordered_map>

#include "kernel/modules.h"
#include "kernel/mutexes.h"
#include "user/messages/queue.h"

namespace platform {
namespace {

[[gnu::tls_model("initial-exec")]] constinit thread_local Thread* current = nullptr;

std::unordered_map<DWORD, Thread*>& GetRunningThreads() {  // under waitLock
    static auto& threads = *new std::unordered_map<DWORD, Thread*>;
    return threads;
}

DWORD NextId() {
    static std::atomic<DWORD> lastId;
    return ++lastId;
}

// The destructors of a key run when those of thread_local objects have, so that these can still use
// the layer.
pthread_key_t GetEndKey() {
    static const pthread_key_t key = [] {
        pthread_key_t made;
        pthread_key_create(&made, [](void*) {
            current->End(current->result);
            std::exchange(current, nullptr)->Release();
        });
        return made;
    }();
    return key;
}

int GetStopSignal() {
    static const int number = [] {
        struct sigaction action = {};
        action.sa_handler = [](int) {
            int error = errno;
            current->Stay();
            errno = error;
        };
        action.sa_flags = SA_RESTART;
        sigaction(SIGRTMAX, &action, nullptr);
        return SIGRTMAX;
    }();
    return number;
}

struct Start {
    Ref<Thread> thread;
    LPTHREAD_START_ROUTINE function;
    void* parameter;
};

void* Run(void* argument) {
    Start start = *std::unique_ptr<Start>(static_cast<Start*>(argument));
    start.thread->Attach();
    start.thread->StopIfSuspended();
    TellModules(DLL_THREAD_ATTACH);
    start.thread->result = start.function(start.parameter);
    TellModules(DLL_THREAD_DETACH);
    return nullptr;
}

bool Launch(std::unique_ptr<Start> start, size_t stackSize) {
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    // Sizes that callers chose for 32-bit code may be too small here.
    size_t usualSize;
    pthread_attr_getstacksize(&attributes, &usualSize);
    pthread_attr_setstacksize(&attributes, std::max(usualSize, stackSize));
    pthread_t host;
    if (pthread_create(&host, &attributes, Run, start.get()) != 0)
        return false;
    start.release();
    return true;
}

}  // namespace

Thread::Thread(bool suspended) : Task(kKind, NextId()), queue(new Queue), fSuspensions(suspended) {
    std::lock_guard lock(waitLock);
    GetRunningThreads()[id] = this;
}

Thread::~Thread() = default;

void Thread::Attach() {
    Retain();
    current = this;
    pthread_setspecific(GetEndKey(), this);
    std::lock_guard lock(waitLock);
    fHost = pthread_self();
    fAttached = true;
}

void Thread::End(DWORD code) {
    queue->Close();
    std::lock_guard lock(waitLock);
    while (!ownedMutexes.empty()) {
        Mutex* mutex = ownedMutexes.back();
        ownedMutexes.pop_back();
        mutex->Abandon();
    }
    GetRunningThreads().erase(id);
    SetEnded(code);
}

DWORD Thread::Suspend() {
    if (this == current) {
        DWORD previous = fSuspensions++;
        StopIfSuspended();
        return previous;
    }
    // While this thread has the lock the other one can't, so it never stops holding it.
    std::lock_guard lock(waitLock);
    if (HasEnded())
        return Fail(ERROR_ACCESS_DENIED, kEnded);
    DWORD previous = fSuspensions++;
    if (!previous && fAttached) {
        pthread_kill(fHost, GetStopSignal());
        fStopped.wait(false);
    }
    return previous;
}

DWORD Thread::Resume() {
    std::lock_guard lock(waitLock);
    if (HasEnded())
        return Fail(ERROR_ACCESS_DENIED, kEnded);
    if (!fSuspensions)
        return 0;
    DWORD previous = fSuspensions--;
    fSuspensions.notify_all();
    return previous;
}

void Thread::StopIfSuspended() {
    if (fSuspensions)
        pthread_kill(pthread_self(), GetStopSignal());
}

void Thread::Stay() {
    fStopped = true;
    fStopped.notify_all();
    while (DWORD suspensions = fSuspensions)
        fSuspensions.wait(suspensions);
    fStopped = false;
}

bool Thread::Terminate(DWORD code) {
    if (this == current)
        ++fSuspensions;
    else if (Suspend() == kEnded)
        return false;
    End(code);
    if (this == current)
        StopIfSuspended();
    return true;
}

Thread& CurrentThread() {
    if (!current)
        Ref(new Thread)->Attach();
    return *current;
}

Ref<Thread> FindThread(DWORD id) {
    std::lock_guard lock(waitLock);
    auto& threads = GetRunningThreads();
    auto found = threads.find(id);
    return found == threads.end() ? nullptr : found->second;
}

}  // namespace platform

using namespace platform;

HANDLE CreateThread(SECURITY_ATTRIBUTES*, SIZE_T stackSize, LPTHREAD_START_ROUTINE function,
                    void* parameter, DWORD flags, DWORD* id) {
    Ref thread = new Thread(flags & CREATE_SUSPENDED);
    if (id)
        *id = thread->id;
    HANDLE handle = MakeHandle(thread);
    if (handle && Launch(std::make_unique<Start>(Start{thread, function, parameter}), stackSize))
        return handle;

    thread->End(0);
    if (handle)
        CloseHandle(handle);
    return Fail<HANDLE>(ERROR_NOT_ENOUGH_MEMORY);
}

HANDLE GetCurrentThread() {
    return reinterpret_cast<HANDLE>(-2l);
}

DWORD GetCurrentThreadId() {
    return CurrentThread().id;
}

BOOL GetExitCodeThread(HANDLE thread, DWORD* code) {
    return GetExitCodeProcess(thread, code);
}

BOOL TerminateThread(HANDLE thread, DWORD code) {
    return TerminateProcess(thread, code);
}

DWORD SuspendThread(HANDLE handle) {
    Ref<Thread> thread = KernelObject<Thread>(handle);
    return thread ? thread->Suspend() : Thread::kEnded;
}

DWORD ResumeThread(HANDLE handle) {
    Ref<Thread> thread = KernelObject<Thread>(handle);
    return thread ? thread->Resume() : Thread::kEnded;
}

BOOL SetThreadPriority(HANDLE handle, int priority) {
    Ref<Thread> thread = KernelObject<Thread>(handle);
    if (!thread)
        return FALSE;
    bool isKnown = priority == THREAD_PRIORITY_IDLE || priority == THREAD_PRIORITY_TIME_CRITICAL ||
                   (priority >= THREAD_PRIORITY_LOWEST && priority <= THREAD_PRIORITY_HIGHEST);
    if (!isKnown)
        return Fail(ERROR_INVALID_PARAMETER);
    thread->priority = priority;
    return TRUE;
}

int GetThreadPriority(HANDLE handle) {
    Ref<Thread> thread = KernelObject<Thread>(handle);
    return thread ? thread->priority.load() : THREAD_PRIORITY_ERROR_RETURN;
}
