#include "queue.h"

#include <algorithm>

#include "kernel/threads.h"
#include "timers.h"
#include "user/painting/painting.h"
#include "user/windows/creating.h"

namespace platform {
namespace {

struct Foreground {
    std::mutex mutex;
    Ref<Queue> queue;
};

Foreground& GetForeground() {
    static Foreground& foreground = *new Foreground;
    return foreground;
}

}  // namespace

bool MessageFilter::Accepts(const MSG& message) const {
    if (window && message.hwnd != (window == kThreadMessages ? nullptr : window))
        return false;
    return (!first && !last) || (message.message >= first && message.message <= last);
}

bool SentMessage::Answer(std::optional<LRESULT> result) {
    std::lock_guard lock(waitLock);
    if (fAnswered)
        return false;
    fAnswered = true;
    fResult = result;
    Admit();
    return true;
}

Queue::Queue() : Waitable(Kind::Queue), fInput(std::make_shared<InputState>()) {
    fInput->Join(*this);
    Foreground& foreground = GetForeground();
    std::lock_guard lock(foreground.mutex);
    if (!foreground.queue)
        foreground.queue = this;
}

bool Queue::Post(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    MSG posted = {window, message, wParam, lParam, GetTickCount(), GetPointerPosition()};
    {
        std::lock_guard lock(fMutex);
        if (fClosed)
            return false;
        fPosted.push_back(posted);
    }
    Signal(QS_POSTMESSAGE);
    return true;
}

bool Queue::AddCall(const Ref<SentMessage>& call) {
    {
        std::lock_guard lock(fMutex);
        if (fClosed)
            return false;
        fCalls.push_back(call);
    }
    Signal(QS_SENDMESSAGE);
    return true;
}

std::optional<LRESULT> Queue::Send(std::function<LRESULT()> function, Clock::time_point deadline) {
    Ref call = new SentMessage(std::move(function));
    if (!AddCall(call))
        return {};
    Queue& own = CurrentQueue();
    Waitable* answer[] = {call.Get()};
    for (;;) {
        const DWORD news = own.Wait(answer, QS_SENDMESSAGE, deadline);
        if (news == WAIT_OBJECT_0 || news == WAIT_TIMEOUT)
            return call->GetResult();
        own.ServeCalls();
    }
}

bool Queue::Call(std::function<void()> function, std::function<void()> lost) {
    return AddCall(new SentMessage(
        [function = std::move(function)] {
            function();
            return 0;
        },
        std::move(lost)));
}

void Queue::Quit(int code) {
    fQuitCode = code;
}

void Queue::Signal(DWORD bits) {
    fNews |= bits;
    if (!(fAwaited & bits))
        return;
    std::lock_guard lock(waitLock);
    Admit();
}

std::shared_ptr<InputState> Queue::GetInput() {
    std::lock_guard lock(fMutex);
    return fInput;
}

void Queue::SetInput(std::shared_ptr<InputState> input) {
    std::shared_ptr<InputState> old = input;
    {
        std::lock_guard lock(fMutex);
        std::swap(old, fInput);
    }
    input->Join(*this);
    for (const RawInput& left : old->Leave(*this))
        input->Add(left);
}

void Queue::Close() {
    hooks.RemoveAll();
    DropWindowsOf(*this);
    EndTimers(*this);
    GetInput()->Leave(*this);
    {
        Foreground& foreground = GetForeground();
        std::lock_guard lock(foreground.mutex);
        if (foreground.queue == this)
            foreground.queue = nullptr;
    }
    std::deque<Ref<SentMessage>> calls;
    {
        std::lock_guard lock(fMutex);
        fClosed = true;
        std::swap(calls, fCalls);
    }
    const auto lose = [](SentMessage& call) {
        if (call.Answer({}) && call.lost)
            call.lost();
    };
    for (auto& call : calls)
        lose(*call);
    for (SentMessage* call = fRunningCall; call; call = call->outer)
        lose(*call);
}

bool Queue::Fetch(const MessageFilter& filter, bool remove, MSG& message) {
    ServeCalls();
    if (!TakePosted(filter, remove, message) && !TakeQuit(remove, message) &&
        !TakeInput(filter, remove, message) && !TakePaint(filter, message)) {
        const Clock::time_point now = Clock::now();
        if (!TakeTimer(*this, now, filter, remove, message)) {
            fTimersSeen = now;  // what becomes due from then on ends a wait
            return false;
        }
    }
    if (remove) {
        lastTime = message.time;
        lastPlace = message.pt;
    }
    hooks.Call(HC_ACTION, remove ? PM_REMOVE : PM_NOREMOVE, reinterpret_cast<LPARAM>(&message));
    return true;
}

DWORD Queue::Wait(std::span<Waitable* const> objects, DWORD mask, Clock::time_point deadline) {
    std::vector<Waitable*> all(objects.begin(), objects.end());
    all.push_back(this);
    const auto timer =
        mask & QS_TIMER ? GetNextTimer(*this, fTimersSeen) : std::optional<Clock::time_point>();
    fAwaited = mask;
    DWORD result = WaitFor(all, timer ? std::min(*timer, deadline) : deadline);
    fAwaited = 0;
    if (result == WAIT_TIMEOUT && timer && *timer <= deadline)
        return WAIT_OBJECT_0 + static_cast<DWORD>(objects.size());
    return result;
}

void Queue::ServeCalls() {
    while (Ref<SentMessage> call = TakeCall()) {
        call->outer = std::exchange(fRunningCall, call.Get());
        call->Answer(call->function());
        fRunningCall = call->outer;
    }
}

Ref<SentMessage> Queue::TakeCall() {
    if (!(fNews & QS_SENDMESSAGE))
        return {};
    std::lock_guard lock(fMutex);
    if (fCalls.empty()) {
        fNews &= ~QS_SENDMESSAGE;
        return {};
    }
    Ref<SentMessage> call = fCalls.front();
    fCalls.pop_front();
    return call;
}

bool Queue::TakePosted(const MessageFilter& filter, bool remove, MSG& message) {
    std::lock_guard lock(fMutex);
    auto found = std::find_if(fPosted.begin(), fPosted.end(),
                              [&](const MSG& posted) { return filter.Accepts(posted); });
    // What stands behind the message found is still news.
    bool hasNews = found != fPosted.end() && found + 1 != fPosted.end();
    if (hasNews && !(fNews & QS_POSTMESSAGE))
        fNews |= QS_POSTMESSAGE;
    else if (!hasNews)
        fNews &= ~QS_POSTMESSAGE;
    if (found == fPosted.end())
        return false;
    message = *found;
    if (remove)
        fPosted.erase(found);
    return true;
}

bool Queue::TakeInput(const MessageFilter& filter, bool remove, MSG& message) {
    fNews &= ~QS_INPUT;
    DWORD behind = 0;
    bool isFound = GetInput()->Take(filter, remove, message, behind);
    fNews |= behind;
    return isFound;
}

bool Queue::TakeQuit(bool remove, MSG& message) {
    if (!fQuitCode)
        return false;
    message = {nullptr, WM_QUIT,        static_cast<WPARAM>(*fQuitCode),
               0,       GetTickCount(), GetPointerPosition()};
    if (remove)
        fQuitCode.reset();
    return true;
}

bool Queue::TakePaint(const MessageFilter& filter, MSG& message) {
    fNews &= ~QS_PAINT;
    if (!filter.Accepts({filter.window, WM_PAINT}) || filter.window == kThreadMessages)
        return false;
    const Ref<Window> window = FindWindowToPaint(*this, filter.window);
    if (!window)
        return false;
    message = {window->handle, WM_PAINT, 0, 0, GetTickCount(), GetPointerPosition()};
    return true;
}

Queue& CurrentQueue() {
    return *CurrentThread().queue;
}

Ref<Queue> GetForegroundQueue() {
    Foreground& foreground = GetForeground();
    std::lock_guard lock(foreground.mutex);
    return foreground.queue;
}

}  // namespace platform
