#include "vthread.h"

#include <atomic>
#include <functional>
#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <vector>

#include "testing.h"
#include "vperthread.h"
#include "windows.h"

namespace {

unsigned long Seven(void* runs) {
    if (runs)
        ++*static_cast<std::atomic<int>*>(runs);
    return 7;
}

class Worker : public VObject {
public:
    unsigned long Work(void* parameter) {
        VCurrentThread::SetName("worker");
        worked = parameter == this && VCurrentThread::GetName() == "worker" &&
                 VCurrentThread().GetActive();
        return 0xC000013A;
    }
    bool worked = false;
};

TEST(VThread, RunsAFunctionOrAMember) {
    VThread thread;
    EXPECT_FALSE(thread.GetValid());
    EXPECT_FALSE(thread.Wait());
    EXPECT_EQ(thread.GetPriority(), VThreadPriority::Unknown);
    EXPECT_FALSE(thread.Create(nullptr));

    EXPECT_TRUE(thread.Create(Seven));
    EXPECT_TRUE(thread.Wait());
    EXPECT_FALSE(thread.GetActive());
    EXPECT_EQ(thread.GetExitCode(), 7);

    Worker worker;
    VThread copy = thread = VCurrentThread::Create(&worker, &Worker::Work, &worker);
    thread.Clear();
    EXPECT_TRUE(copy.Wait(kForever, false));
    EXPECT_TRUE(worker.worked);
    EXPECT_EQ(copy.GetExitCode(), 0xC000013A);
    EXPECT_EQ(VCurrentThread::GetName(), "");
}

TEST(VThread, StartsWhenItIsResumed) {
    std::atomic<int> runs = 0;
    VThread thread = VCurrentThread::Create(Seven, &runs, true);
    EXPECT_FALSE(thread.Wait(10));
    EXPECT_EQ(thread.GetExitCode(), 0x103);
    EXPECT_TRUE(thread.SetPriority(VThreadPriority::TimeCritical));
    EXPECT_EQ(thread.GetPriority(), VThreadPriority::TimeCritical);
    EXPECT_FALSE(thread.SetPriority(VThreadPriority::Unknown));
    EXPECT_EQ(runs, 0);
    EXPECT_TRUE(thread.Resume());
    EXPECT_TRUE(thread.Wait());
    EXPECT_EQ(runs, 1);
}

TEST(VCurrentThread, IsNamedByOthersThroughAHandleOfItsOwn) {
    VThread own = VCurrentThread();
    EXPECT_EQ(own.GetID(), VCurrentThread().GetID());
    VThread other;
    struct Asker : VObject {
        unsigned long Ask(void* thread) { return static_cast<VThread*>(thread)->GetActive(); }
    } asker;
    other.Create(&asker, &Asker::Ask, &own);
    EXPECT_TRUE(other.Wait());
    EXPECT_EQ(other.GetExitCode(), 1);
}

TEST(VCurrentThread, KnowsTheTextOfItsLastError) {
    VCurrentThread::SetErrorCode(2);
    VString text = VCurrentThread::GetErrorMessage();
    EXPECT_EQ(text, VCurrentThread::GetErrorMessage(2));
    EXPECT_NE(text, "");
    EXPECT_TRUE(VCurrentThread::GetErrorMessage(text, 0x7654321));
    EXPECT_EQ(text, "");
}

// A filter that notes that it ran, and may do something besides.
struct Noting : VObject {
    explicit Noting(char name) : name(name) {}
    bool Note(VMessageFilterData* data) {
        order += name;
        return action && action(data);
    }
    static inline std::string order;
    const char name;
    std::function<bool(VMessageFilterData*)> action;
};

// Installs filters on one list for the scope of a test.
class Filters {
public:
    explicit Filters(bool hookList) : fHookList(hookList) { Noting::order.clear(); }
    ~Filters() {
        for (auto& filter : fFilters)
            VCurrentThread::RemoveFilter(filter.get(), &Noting::Note, fHookList);
    }
    Noting& Add(char name, unsigned long priority) {
        fFilters.push_back(std::make_unique<Noting>(name));
        EXPECT_TRUE(VCurrentThread::InstallFilter(fFilters.back().get(), &Noting::Note, nullptr,
                                                  priority, fHookList));
        return *fFilters.back();
    }
    std::string Call(VMessage message = VMessage(WM_APP)) {
        VCurrentThread::CallFilter(message, 0, nullptr, fHookList);
        return std::exchange(Noting::order, {});
    }

private:
    const bool fHookList;
    std::vector<std::unique_ptr<Noting>> fFilters;
};

TEST(MessageFilters, RunByPriorityThenAge) {
    Filters filters(false);
    filters.Add('a', 64);
    filters.Add('b', 32);
    filters.Add('c', 64);
    filters.Add('d', 0);
    EXPECT_EQ(filters.Call(), "dbac");
    EXPECT_FALSE(VCurrentThread::RemoveFilter(nullptr, &Noting::Note));
    EXPECT_FALSE(VCurrentThread::InstallFilter(nullptr, &Noting::Note));
}

TEST(MessageFilters, ChangeTheMessageOnlyWhenTheyTakeIt) {
    Filters filters(false);
    Noting& first = filters.Add('a', 1);
    filters.Add('b', 2);
    bool takes = false;
    first.action = [&](VMessageFilterData* data) {
        data->wParam = 5;
        return takes;
    };
    VMessage message(WM_APP);
    EXPECT_FALSE(VCurrentThread::CallFilter(message));
    EXPECT_EQ(message.wParam, 0);
    takes = true;
    EXPECT_TRUE(VCurrentThread::CallFilter(message));
    EXPECT_EQ(message.wParam, 5);
    EXPECT_EQ(Noting::order, "aba");
}

TEST(MessageFilters, MayRunTheRestOfTheirListAndRemoveAny) {
    Filters filters(false);
    Noting& first = filters.Add('a', 1);
    Noting& second = filters.Add('b', 2);
    filters.Add('c', 3);
    first.action = [&](VMessageFilterData* data) {
        VMessage message = *data;
        EXPECT_FALSE(VCurrentThread::CallFilter(message, 0, data));
        EXPECT_TRUE(VCurrentThread::RemoveFilter(&second, &Noting::Note));
        EXPECT_TRUE(VCurrentThread::RemoveFilter(&first, &Noting::Note));
        EXPECT_FALSE(VCurrentThread::CallFilter(message, 0, data));
        return false;
    };
    EXPECT_EQ(filters.Call(), "abccc");
    EXPECT_EQ(filters.Call(), "c");
}

TEST(FetchMessage, RunsBothListsAndSaysWhatToDispatch) {
    Filters hooked(true), fetched(false);
    Noting& hook = hooked.Add('h', 64);
    hook.action = [](VMessageFilterData* data) {
        data->message += 1;  // seen by the other list and the caller
        return true;
    };
    fetched.Add('f', 64).action = [](VMessageFilterData* data) {
        return data->message == WM_APP + 1;
    };

    VMessage message;
    bool dispatch;
    auto fetch = [&](bool wait, bool hookFilters) {
        VCurrentThread::PostMessage(VMessage(WM_APP));
        int result = VCurrentThread::FetchMessage(message, wait, true, nullptr, 0, 0, hookFilters,
                                                  &dispatch);
        EXPECT_EQ(result, 1);
        return std::exchange(Noting::order, {});
    };
    EXPECT_EQ(fetch(true, true), "hf");
    EXPECT_FALSE(dispatch);
    EXPECT_EQ(message.message, WM_APP + 1);
    EXPECT_EQ(fetch(true, false), "f");
    EXPECT_TRUE(dispatch);
    EXPECT_EQ(fetch(false, true), "h");
    EXPECT_TRUE(dispatch);
    EXPECT_EQ(VCurrentThread::FetchMessage(message, false, true, nullptr, 0, 0, true, &dispatch),
              -1);
    EXPECT_FALSE(dispatch);
    EXPECT_EQ(message.message, 0);

    // Any other loop of the thread runs the hook list, too.
    VCurrentThread::PostMessage(VMessage(WM_APP));
    MSG taken;
    ::GetMessage(&taken, nullptr, 0, 0);
    EXPECT_EQ(taken.message, WM_APP + 1);
}

TEST(ProcessMessages, EndsWithTheQuitMessage) {
    VCurrentThread::PostMessage(VMessage(WM_APP));
    VCurrentThread::PostQuitMessage(5);
    VMessage last;
    EXPECT_TRUE(VCurrentThread::ProcessMessages(&last));
    EXPECT_EQ(last.wParam, 5);

    VThread thread;
    thread.Create([](void*) -> unsigned long {
        VMessage last;
        VCurrentThread::ProcessMessages(&last);
        return last.wParam;
    });
    EXPECT_TRUE(thread.PostMessage(VMessage(WM_APP)));
    EXPECT_TRUE(thread.PostQuitMessage(2));
    EXPECT_TRUE(thread.Wait());
    EXPECT_EQ(thread.GetExitCode(), 2);
    EXPECT_FALSE(VThread().PostQuitMessage(2));
}

TEST(FetchMessage, AnswersTheSenderBeforeItWaits) {
    VThread thread = VCurrentThread::Create(
        [](void*) -> unsigned long { return VCurrentThread::ProcessMessages(); });
    EXPECT_EQ(testing_platform::CallOnThread(thread.GetID(),
                                             [] {
                                                 VCurrentThread::ProcessMessages();
                                                 return LRESULT{5};
                                             }),
              TRUE);
    thread.PostQuitMessage(0);
    thread.PostQuitMessage(0);
    EXPECT_TRUE(thread.Wait());
}

// What a wait does with the messages that come meanwhile.
TEST(Waits, HandleMessagesUnlessToldNotTo) {
    Filters filters(true);
    filters.Add('m', 64);
    VEventSemaphore event(nullptr, true, false);
    VCurrentThread::PostMessage(VMessage(WM_APP));
    EXPECT_FALSE(event.Wait(10, true));
    EXPECT_EQ(Noting::order, "");
    EXPECT_FALSE(event.Wait(10));
    EXPECT_EQ(Noting::order, "m");

    VCurrentThread::PostMessage(VMessage(WM_APP));
    event.Set();
    EXPECT_TRUE(event.Wait(1000));
    VCurrentThread::PostQuitMessage(0);
    EXPECT_FALSE(event.Wait(kForever));
    VMessage message;
    EXPECT_EQ(VCurrentThread::FetchMessage(message, false), -1);

    VThread thread = VCurrentThread::Create(Seven, nullptr, true);
    VCurrentThread::PostMessage(VMessage(WM_APP));
    EXPECT_FALSE(thread.Wait(20, false));
    thread.Resume();
    EXPECT_TRUE(thread.Wait(kForever, false));
}

struct Countable : VObject {
    Countable() { ++living; }
    ~Countable() override { --living; }
    bool Take(VMessageFilterData*) { return true; }
    static inline std::atomic<int> living = 0;
};

TEST(ManyThreads, LeaveNothingBehind) {
    for (int i = 0; i < 1000; i += 10) {
        VThread threads[10];
        for (VThread& thread : threads) {
            thread.Create([](void*) -> unsigned long {
                VCurrentThread::SetName("short");
                auto* queued = new Countable;
                VCurrentThread::InstallFilter(queued, &Countable::Take, nullptr, 64, true);
                VGetClassPerThreadData(true)->deferredDeletions.Append(queued);
                VCurrentThread::PostMessage(VMessage(WM_APP));
                VCurrentThread::PostMessage(VMessage(WM_APP));
                VMessage message;
                return VCurrentThread::FetchMessage(message);
            });
        }
        for (VThread& thread : threads) {
            EXPECT_TRUE(thread.Wait());
            EXPECT_EQ(thread.GetExitCode(), 1);
        }
    }
    EXPECT_EQ(Countable::living, 0);
}

}  // namespace
