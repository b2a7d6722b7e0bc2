// The messages of one thread.
#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

#include "hooks.h"
#include "kernel/waits.h"
#include "user/input/input.h"
#include "winuser.h"

namespace platform {

// In the place of a window: only messages without one.
inline const HWND kThreadMessages = reinterpret_cast<HWND>(-1l);

// Which messages a caller wants.
struct MessageFilter {
    bool Accepts(const MSG& message) const;

    HWND window = nullptr;
    UINT first = 0;
    UINT last = 0;
};

// A call that another thread waits for.
class SentMessage final : public Waitable {
public:
    explicit SentMessage(std::function<LRESULT()> function, std::function<void()> lost = {})
        : Waitable(Kind::SentMessage), function(std::move(function)), lost(std::move(lost)) {}

    // None means that there will be no answer. False when there was one before.
    bool Answer(std::optional<LRESULT> result);

    // To be asked after the wait.
    std::optional<LRESULT> GetResult() const { return fResult; }

    bool Admits(const Thread&) override { return fAnswered; }

    const std::function<LRESULT()> function;
    const std::function<void()> lost;  // called when the thread ends before the function does
    SentMessage* outer = nullptr;      // the call within which this one runs

private:
    bool fAnswered = false;  // under waitLock
    std::optional<LRESULT> fResult;
};

class Queue final : public Waitable {
public:
    Queue();

    // Adds a message, with the present time and position of the pointer; false when the thread has
    // ended.
    bool Post(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    // Has the queue's thread call a function the next time it fetches, or waits for an answer
    // itself. The caller serves such calls meanwhile. None when the thread ends first, or the
    // deadline passes. A thread that replies early goes on with the function, which may therefore
    // not refer to the caller's stack.
    std::optional<LRESULT> Send(std::function<LRESULT()> function,
                                Clock::time_point deadline = Clock::time_point::max());

    // The same without waiting for it; false when the thread has ended. When it ends before the
    // function does, the other one is called on any thread.
    bool Call(std::function<void()> function, std::function<void()> lost = {});

    // Has GetMessage answer that the program ends, once nothing else has been posted.
    void Quit(int code);

    // Notes what has come, as QS_ bits, and wakes the thread if it waits for that.
    void Signal(DWORD bits);

    std::shared_ptr<InputState> GetInput();
    void SetInput(std::shared_ptr<InputState> input);

    // The thread has ended.
    void Close();

    // What follows is for the queue's own thread.

    // The one way by which messages leave a queue, whichever loop asks. The hooks may make another
    // message of the one found.
    bool Fetch(const MessageFilter& filter, bool remove, MSG& message);

    // Waits for one of the objects or for news that the mask names; the answer is that of WaitFor,
    // with the queue behind the objects.
    DWORD Wait(std::span<Waitable* const> objects, DWORD mask, Clock::time_point deadline);

    // The call from another thread that this one is in; null when there is none.
    SentMessage* GetRunningCall() const { return fRunningCall; }

    bool Admits(const Thread&) override { return fNews & fAwaited; }

    Hooks hooks;
    DWORD lastTime = 0;  // of the message that was taken last,
    POINT lastPlace{};   // and where the pointer was then

private:
    void ServeCalls();
    Ref<SentMessage> TakeCall();
    bool TakePosted(const MessageFilter& filter, bool remove, MSG& message);
    bool TakeQuit(bool remove, MSG& message);
    bool TakeInput(const MessageFilter& filter, bool remove, MSG& message);
    bool TakePaint(const MessageFilter& filter, MSG& message);
    bool AddCall(const Ref<SentMessage>& call);

    std::atomic<DWORD> fNews = 0;  // what has come that the thread hasn't looked at yet
    std::atomic<DWORD> fAwaited = 0;
    SentMessage* fRunningCall = nullptr;
    std::optional<int> fQuitCode;
    Clock::time_point fTimersSeen;  // when the thread last looked for timers that are due

    std::mutex fMutex;  // guards the fields below
    std::deque<MSG> fPosted;
    std::deque<Ref<SentMessage>> fCalls;
    bool fClosed = false;
    std::shared_ptr<InputState> fInput;
};

// The calling thread's.
Queue& CurrentQueue();

// That of the thread which gets what the person types; null when it has ended.
Ref<Queue> GetForegroundQueue();

}  // namespace platform
