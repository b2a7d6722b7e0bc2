#include "screen/session.h"

#include <X11/SM/SMlib.h>
#include <poll.h>
#include <semaphore.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <mutex>
#include <string>

#include "kernel/helperthreads.h"

namespace platform {
namespace {

// --- Signals ---

constexpr int kSignals[] = {SIGHUP, SIGINT, SIGTERM};

pid_t process;
sem_t hasSignal;
std::atomic<int> lastSignal;

void EndBy(int signal) {
    std::signal(signal, SIG_DFL);
    kill(getpid(), signal);  // this thread may block it
}

// A process that was forked has no thread that waits for it.
void TakeSignal(int signal) {
    if (getpid() != process)
        return EndBy(signal);
    lastSignal = signal;
    sem_post(&hasSignal);
}

// Shells go on with their script after Ctrl+C, unless it has ended the program. This comes after
// all static objects.
[[gnu::destructor]] void EndAsInterrupted() {
    if (getpid() != process || lastSignal != SIGINT)
        return;
    // What the program has written may still wait for its end.
    std::cout.flush();
    std::clog.flush();
    std::fflush(nullptr);
    EndBy(SIGINT);
}

// Those that the program handles or ignores are its own business.
void TakeSignals() {
    process = getpid();
    sem_init(&hasSignal, false, 0);
    for (const int signal : kSignals) {
        struct sigaction action {};
        if (sigaction(signal, nullptr, &action) || action.sa_handler != SIG_DFL)
            continue;
        action.sa_handler = TakeSignal;
        // Who presses Ctrl+C twice doesn't want to wait.
        action.sa_flags = SA_RESTART | (signal == SIGINT ? SA_RESETHAND : 0);
        sigaction(signal, &action, nullptr);
    }
}

// A program with windows has some time to store its data and end. One that hangs is ended.
void AwaitSignal(SessionListener& listener) {
    constexpr std::chrono::seconds kPatience(10);
    while (sem_wait(&hasSignal))
        continue;
    if (listener.SessionDecided(true))
        std::this_thread::sleep_for(kPatience);
    EndBy(lastSignal);
}

// --- The session manager ---

// The program as the session manager knows it. The manager is heard on one thread, and the
// program's answers come on any.
class SessionMember {
public:
    explicit SessionMember(SessionListener& listener) : fListener(listener) {}

    void Run() {
        // A signal would count as the manager's end, and that would end the program.
        sigset_t all;
        sigfillset(&all);
        pthread_sigmask(SIG_BLOCK, &all, nullptr);
        IceSetIOErrorHandler([](IceConn) {});
        SmcCallbacks calls = {
            .save_yourself = {[](SmcConn, SmPointer self, int, Bool ends, int style, Bool) {
                                  Get(self).Save(ends && style == SmInteractStyleAny);
                              },
                              this},
            .die = {[](SmcConn, SmPointer) { TakeSignal(SIGTERM); }, this},
            .save_complete = {[](SmcConn, SmPointer) {}, this},
            .shutdown_cancelled = {[](SmcConn, SmPointer self) { Get(self).GoOn(); }, this}};
        char* id = nullptr;
        char error[256];
        fManager = SmcOpenConnection(nullptr, nullptr, SmProtoMajor, SmProtoMinor,
                                     SmcSaveYourselfProcMask | SmcDieProcMask |
                                         SmcSaveCompleteProcMask | SmcShutdownCancelledProcMask,
                                     &calls, nullptr, &id, sizeof error, error);
        std::free(id);
        if (!fManager)
            return;
        TellName();
        while (HearManager())
            continue;
    }

private:
    // What the manager waits for.
    enum class Awaited { Nothing, SignOfLife, Decision };

    static SessionMember& Get(SmPointer self) { return *static_cast<SessionMember*>(self); }

    // By which the person hears who holds up the end.
    void TellName() {
        std::string property = SmProgram, type = SmARRAY8, name = program_invocation_short_name;
        SmPropValue value = {static_cast<int>(name.size()), name.data()};
        SmProp program = {property.data(), type.data(), 1, &value};
        SmProp* properties[] = {&program};
        SmcSetProperties(fManager, 1, properties);
    }

    // False when it has gone. A program that hangs doesn't hold it up.
    bool HearManager() {
        constexpr int kPatience = 5000;
        IceConn connection = SmcGetIceConnection(fManager);
        pollfd news = {IceConnectionNumber(connection), POLLIN, 0};
        const bool isSilent = !poll(&news, 1, fAwaited == Awaited::SignOfLife ? kPatience : -1);
        std::lock_guard lock(fMutex);
        if (isSilent && fAwaited == Awaited::SignOfLife)
            Finish();
        return isSilent ||
               IceProcessMessages(connection, nullptr, nullptr) == IceProcessMessagesSuccess;
    }

    // Many managers let one program at a time ask the person. All wait for it as long as it takes,
    // unless the person loses patience.
    void Save(bool mayObject) {
        if (!mayObject)
            return Finish();
        fAwaited = Awaited::SignOfLife;
        Ask(false);
    }

    // The person may answer when somebody has already objected, and nobody waits for it any more.
    void Ask(bool isItsTurn) {
        fListener.SessionEnding(isItsTurn, [=, this, question = ++fQuestion](bool agrees) {
            std::lock_guard lock(fMutex);
            if (question == fQuestion)
                isItsTurn ? Decide(agrees) : RequestTurn();
            else if (isItsTurn)
                fListener.SessionDecided(false);
        });
    }

    void RequestTurn() {
        fAwaited = Awaited::Decision;
        SmcInteractRequest(
            fManager, SmDialogNormal, [](SmcConn, SmPointer self) { Get(self).Ask(true); }, this);
    }

    void Decide(bool agrees) {
        SmcInteractDone(fManager, !agrees);
        Finish();
    }

    void Finish() {
        ++fQuestion;  // whose answer isn't waited for any more
        fAwaited = Awaited::Nothing;
        SmcSaveYourselfDone(fManager, true);
    }

    void GoOn() {
        if (fAwaited != Awaited::Nothing)
            Finish();
        fListener.SessionDecided(false);
    }

    SessionListener& fListener;
    SmcConn fManager = nullptr;
    std::recursive_mutex fMutex;  // held while the manager is told anything
    std::atomic<Awaited> fAwaited = Awaited::Nothing;
    int fQuestion = 0;  // the last one
};

}  // namespace

void ListenToSession(SessionListener& listener) {
    TakeSignals();
    StartThread([&listener] { AwaitSignal(listener); });
    if (!std::getenv("SESSION_MANAGER"))
        return;
    static SessionMember& member = *new SessionMember(listener);
    StartThread([] { member.Run(); });
}

}  // namespace platform
