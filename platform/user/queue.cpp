#include "user/queue.h"

#include <algorithm>

#include "kernel/threads.h"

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

std::optional<LRESULT> Queue::Send(std::function<LRESULT()> function) {
    Ref call = new SentMessage(std::move(function));
    {
        std::lock_guard lock(fMutex);
        if (fClosed)
            return {};
        fCalls.push_back(call);
    }
    Signal(QS_SENDMESSAGE);

    Queue& own = CurrentQueue();
    Waitable* answer[] = {call.Get()};
    while (own.Wait(answer, QS_SENDMESSAGE, Clock::time_point::max()) != WAIT_OBJECT_0)
        own.ServeCalls();
    return call->GetResult();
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
    for (auto& call : calls)
        call->Answer({});
    if (fRunningCall)
        fRunningCall->Answer({});
}

bool Queue::Fetch(const MessageFilter& filter, bool remove, MSG& message) {
    ServeCalls();
    // Windows to be painted come after input, and timers last.
    if (!TakePosted(filter, remove, message) && !TakeInput(filter, remove, message))
        return false;
    hooks.Call(HC_ACTION, remove ? PM_REMOVE : PM_NOREMOVE, reinterpret_cast<LPARAM>(&message));
    return true;
}

DWORD Queue::Wait(std::span<Waitable* const> objects, DWORD mask, Clock::time_point deadline) {
    std::vector<Waitable*> all(objects.begin(), objects.end());
    all.push_back(this);
    fAwaited = mask;
    DWORD result = WaitFor(all, deadline);
    fAwaited = 0;
    return result;
}

void Queue::ServeCalls() {
    while (Ref<SentMessage> call = TakeCall()) {
        SentMessage* outer = std::exchange(fRunningCall, call.Get());
        call->Answer(call->function());
        fRunningCall = outer;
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

Queue& CurrentQueue() {
    return *CurrentThread().queue;
}

Ref<Queue> GetForegroundQueue() {
    Foreground& foreground = GetForeground();
    std::lock_guard lock(foreground.mutex);
    return foreground.queue;
}

}  // namespace platform
