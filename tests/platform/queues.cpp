#include <atomic>
#include <chrono>
#include <gtest/gtest.h>
#include <string>
#include <sys/resource.h>
#include <thread>
#include <vector>

#include "testing.h"
#include "windows.h"

using namespace testing_platform;

namespace {

// The numbers of all messages that are there, with what tells them apart.
std::string TakeAll(UINT first = 0, UINT last = 0) {
    std::string list;
    for (MSG message; PeekMessage(&message, nullptr, first, last, PM_REMOVE);) {
        char text[60];
        snprintf(text, sizeof text, "%x:%zx ", message.message, message.wParam);
        list += text;
    }
    return list;
}

void Post(UINT message, WPARAM wParam = 0) {
    EXPECT_TRUE(PostThreadMessage(GetCurrentThreadId(), message, wParam, 0));
}

// A thread that fetches messages until WM_QUIT.
class Fetcher {
public:
    explicit Fetcher(std::function<void(const MSG&)> handle = [](auto&) {})
        : fThread([this, handle] {
              fId = GetCurrentThreadId();
              fId.notify_all();
              MSG message;
              while (GetMessage(&message, nullptr, 0, 0) > 0)
                  handle(message);
          }) {
        fId.wait(0);
    }
    ~Fetcher() { Stop(); }

    void Stop() {
        if (!fThread.joinable())
            return;
        EXPECT_TRUE(PostThreadMessage(fId, WM_QUIT, 0, 0));
        fThread.join();
    }
    DWORD GetId() const { return fId; }

private:
    std::atomic<DWORD> fId = 0;
    std::thread fThread;
};

TEST(Queues, GivePostedMessagesInTheirOrder) {
    MovePointer(12, 34);
    TakeAll();
    DWORD before = GetTickCount();
    Post(WM_APP, 1);
    Post(WM_QUIT, 2);
    Post(WM_USER, 3);
    Post(WM_APP, 4);
    MovePointer(50, 50);

    MSG message;
    EXPECT_TRUE(PeekMessage(&message, nullptr, 0, 0, PM_NOREMOVE));
    EXPECT_EQ(message.wParam, 1);
    EXPECT_EQ(message.pt.x, 12);
    EXPECT_EQ(message.pt.y, 34);
    EXPECT_LE(message.time - before, 1000);

    EXPECT_EQ(TakeAll(WM_USER, WM_USER + 1), "400:3 ");
    EXPECT_EQ(GetMessage(&message, nullptr, 0, 0), 1);
    EXPECT_EQ(GetMessage(&message, nullptr, 0, 0), 0);
    EXPECT_EQ(message.wParam, 2);
    EXPECT_EQ(TakeAll(), "8000:4 200:0 ");
    EXPECT_EQ(GetMessage(&message, reinterpret_cast<HWND>(0x12345), 0, 0), -1);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_WINDOW_HANDLE);
}

TEST(Queues, TakePostsBeforeTheThreadHasFetched) {
    std::atomic<DWORD> received = 0;
    DWORD id;
    HANDLE thread = CreateThread(
        nullptr, 0,
        [](void* received) -> DWORD {
            MSG message;
            GetMessage(&message, nullptr, 0, 0);
            *static_cast<std::atomic<DWORD>*>(received) = message.message;
            return 0;
        },
        &received, CREATE_SUSPENDED, &id);
    EXPECT_TRUE(PostThreadMessage(id, WM_APP, 0, 0));
    ResumeThread(thread);
    EXPECT_EQ(WaitForSingleObject(thread, 10'000), WAIT_OBJECT_0);
    EXPECT_EQ(received, WM_APP);
    EXPECT_FALSE(PostThreadMessage(id, WM_APP, 0, 0));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_THREAD_ID);
    CloseHandle(thread);
}

TEST(Queues, WakeOnlyForWhatIsNew) {
    TakeAll();
    HANDLE event = CreateEvent(nullptr, TRUE, FALSE, nullptr);
    auto wait = [&] { return MsgWaitForMultipleObjects(1, &event, FALSE, 20, QS_ALLINPUT); };
    EXPECT_EQ(wait(), WAIT_TIMEOUT);

    Post(WM_APP);
    Post(WM_APP);
    EXPECT_EQ(wait(), WAIT_OBJECT_0 + 1);
    MSG message;
    PeekMessage(&message, nullptr, 0, 0, PM_REMOVE);
    EXPECT_EQ(wait(), WAIT_OBJECT_0 + 1);  // the second one hasn't been looked at
    PeekMessage(&message, nullptr, 0, 0, PM_NOREMOVE);
    EXPECT_EQ(wait(), WAIT_TIMEOUT);

    Post(WM_APP);
    SetEvent(event);
    EXPECT_EQ(wait(), WAIT_OBJECT_0);
    ResetEvent(event);
    TakeAll();
    DWORD id = GetCurrentThreadId();
    std::thread([&] {
        Sleep(10);
        PostThreadMessage(id, WM_APP, 0, 0);
    }).detach();
    EXPECT_EQ(MsgWaitForMultipleObjects(1, &event, FALSE, 10'000, QS_ALLINPUT), WAIT_OBJECT_0 + 1);
    TakeAll();
    CloseHandle(event);
}

TEST(Queues, WakeForTimersThatBecomeDueWhileTheyLook) {
    using Clock = std::chrono::steady_clock;
    for (int i = 0; i < 100; i++) {
        const auto due = Clock::now() + std::chrono::milliseconds(10);
        const UINT_PTR timer = SetTimer(nullptr, 0, 10, nullptr);
        while (Clock::now() < due - std::chrono::nanoseconds(i % 20 * 200)) {
        }
        MSG message;
        if (!PeekMessage(&message, nullptr, WM_TIMER, WM_TIMER, PM_REMOVE)) {
            ASSERT_EQ(MsgWaitForMultipleObjects(0, nullptr, FALSE, 10'000, QS_TIMER),
                      WAIT_OBJECT_0);
        }
        KillTimer(nullptr, timer);
    }
}

TEST(Queues, UseNoProcessorTimeWhenIdle) {
    Fetcher fetcher;
    auto used = [] {
        rusage usage;
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_utime.tv_usec + usage.ru_stime.tv_usec +
               1'000'000 * (usage.ru_utime.tv_sec + usage.ru_stime.tv_sec);
    };
    auto before = used();
    EXPECT_EQ(MsgWaitForMultipleObjects(0, nullptr, FALSE, 200, QS_ALLINPUT), WAIT_TIMEOUT);
    EXPECT_LT(used() - before, 20'000);
}

// Turns WM_APP into what the test chooses, and writes down which hooks ran.
struct Hooked {
    static LRESULT First(int code, WPARAM wParam, LPARAM lParam) {
        return Run('1', code, wParam, lParam);
    }
    static LRESULT Second(int code, WPARAM wParam, LPARAM lParam) {
        return Run('2', code, wParam, lParam);
    }
    static LRESULT Run(char name, int code, WPARAM wParam, LPARAM lParam) {
        auto* message = reinterpret_cast<MSG*>(lParam);
        order += name;
        order += code == HC_ACTION && wParam == PM_REMOVE ? '+' : '-';
        if (message->message == WM_APP)
            message->message = replacement;
        if (toRemove)
            UnhookWindowsHookEx(std::exchange(toRemove, nullptr));
        return CallNextHookEx(nullptr, code, wParam, lParam);
    }
    static inline std::string order;
    static inline UINT replacement;
    static inline HHOOK toRemove;
};

TEST(Hooks, MayMakeAnotherMessageForEveryLoop) {
    TakeAll();
    HHOOK first = SetWindowsHookEx(WH_GETMESSAGE, Hooked::First, nullptr, GetCurrentThreadId());
    HHOOK second = SetWindowsHookEx(WH_GETMESSAGE, Hooked::Second, nullptr, GetCurrentThreadId());
    Hooked::replacement = WM_QUIT;
    Post(WM_APP);
    MSG message;
    EXPECT_TRUE(PeekMessage(&message, nullptr, WM_APP, WM_APP, PM_NOREMOVE));
    EXPECT_EQ(message.message, WM_QUIT);
    EXPECT_EQ(GetMessage(&message, nullptr, 0, 0), 0);
    EXPECT_EQ(std::exchange(Hooked::order, {}), "2-1-2+1+");

    // One that removes itself, or the one behind it, while it runs.
    Hooked::toRemove = first;
    Post(WM_USER);
    TakeAll();
    Hooked::toRemove = second;
    Post(WM_USER);
    Post(WM_USER);
    TakeAll();
    EXPECT_EQ(std::exchange(Hooked::order, {}), "2+2+");
    EXPECT_FALSE(UnhookWindowsHookEx(first));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HOOK_HANDLE);
}

TEST(SentMessages, AreServedByThreadsThatFetchOrSend) {
    EXPECT_FALSE(InSendMessage());
    EXPECT_FALSE(ReplyMessage(1));
    DWORD own = GetCurrentThreadId();
    Fetcher fetcher;
    // The other thread calls back while this one waits for it.
    LRESULT result = CallOnThread(fetcher.GetId(), [&] {
        EXPECT_EQ(GetCurrentThreadId(), fetcher.GetId());
        return InSendMessage() + CallOnThread(own, [&] { return GetCurrentThreadId() == own; });
    });
    EXPECT_EQ(result, 2);

    // An early answer lets the sender go on.
    HANDLE event = CreateEvent(nullptr, FALSE, FALSE, nullptr);
    result = CallOnThread(fetcher.GetId(), [event] {
        EXPECT_TRUE(ReplyMessage(7));
        EXPECT_FALSE(ReplyMessage(8));
        return LRESULT(WaitForSingleObject(event, 10'000));
    });
    EXPECT_EQ(result, 7);
    SetEvent(event);
    fetcher.Stop();
    EXPECT_EQ(CallOnThread(fetcher.GetId(), [] { return 0; }), -1);
    CloseHandle(event);
}

TEST(SentMessages, AndPostedOnesAllArriveFromManyThreads) {
    std::atomic<int> posted = 0, sent = 0;
    {
        Fetcher fetcher([&](const MSG&) { ++posted; });
        std::vector<std::thread> senders;
        for (int i = 0; i < 4; ++i)
            senders.emplace_back([&] {
                for (int j = 0; j < 1000; ++j) {
                    PostThreadMessage(fetcher.GetId(), WM_APP, j, 0);
                    if (j % 10 == 0)
                        sent += CallOnThread(fetcher.GetId(), [] { return 1; });
                }
            });
        for (auto& sender : senders)
            sender.join();
    }
    EXPECT_EQ(posted, 4000);
    EXPECT_EQ(sent, 400);
}

TEST(SentMessages, EndWithTheirReceiver) {
    std::atomic<DWORD> id = 0;
    std::thread thread([&] {
        id = GetCurrentThreadId();
        Sleep(30);
    });
    while (!id)
        Sleep(1);
    EXPECT_EQ(CallOnThread(id, [] { return 0; }), -1);
    thread.join();
}

TEST(Input, ComesAfterPostedMessagesWithWhatIsHeld) {
    TakeAll();
    MovePointer(1, 1);
    MovePointer(2, 3);
    PressButton(VK_LBUTTON);
    PressKey(VK_SHIFT);
    PressButton(VK_RBUTTON);
    ReleaseButton(VK_LBUTTON);
    ReleaseButton(VK_RBUTTON);
    ReleaseKey(VK_SHIFT);
    Post(WM_APP);
    EXPECT_GE(GetKeyState(VK_LBUTTON), 0);  // as the thread knows it
    EXPECT_EQ(TakeAll(), "8000:0 200:0 201:1 100:10 204:7 202:6 205:4 101:10 ");
}

TEST(Input, TypesCharacters) {
    TakeAll();
    for (int key : {VK_SHIFT, int{'A'}})
        PressKey(key);
    ReleaseKey(VK_SHIFT);
    for (int key : {int{'A'}, int{'7'}, VK_F10, VK_MENU, int{'F'}})
        PressKey(key);
    for (int key : {int{'F'}, VK_MENU})
        ReleaseKey(key);
    std::string typed;
    for (MSG message; PeekMessage(&message, nullptr, 0, 0, PM_REMOVE);) {
        TranslateMessage(&message);
        if (message.message == WM_CHAR)
            typed += static_cast<char>(message.wParam);
        if (message.message == WM_SYSCHAR)
            typed = typed + '!' + static_cast<char>(message.wParam);
    }
    EXPECT_EQ(typed, "Aa7!f");
}

TEST(Input, IsSharedByAttachedThreads) {
    TakeAll();
    Fetcher fetcher;
    auto isDown = [&] {
        return CallOnThread(fetcher.GetId(), [] { return GetKeyState('X') < 0; });
    };
    PressKey('X');
    TakeAll();
    EXPECT_FALSE(isDown());
    EXPECT_TRUE(AttachThreadInput(fetcher.GetId(), GetCurrentThreadId(), TRUE));
    EXPECT_TRUE(isDown());
    EXPECT_TRUE(AttachThreadInput(fetcher.GetId(), GetCurrentThreadId(), FALSE));
    EXPECT_FALSE(AttachThreadInput(fetcher.GetId(), GetCurrentThreadId(), FALSE));
    ReleaseKey('X');
    TakeAll();
    EXPECT_TRUE(isDown());
}

}  // namespace
