#include "vtimer.h"

#include <gtest/gtest.h>
#include <memory>
#include <vector>

#include "events.h"
#include "vmessage.h"
#include "vthread.h"

namespace {

struct VTimerTest : testing::Test {
    // Handles messages until the timer has ticked so often.
    void WaitForTicks(int count) {
        const unsigned long start = VTimer::GetTickCount();
        for (VMessage message; ticks < count && VTimer::GetTickCount() - start < 5000;) {
            VCurrentThread::FetchMessage(message);
            VCurrentThread::DispatchMessage(message);
        }
    }
    VTimerTest() {
        events.On<VTimerEventData>(*timer, TimerEvent, [this](auto& data) {
            ++ticks;
            time = data.time;
            if (stops)
                wasRunning.push_back(timer->Stop());
            if (ends)
                timer.reset();
            return false;
        });
    }

    std::unique_ptr<VTimer> timer = std::make_unique<VTimer>();
    Events events;
    int ticks = 0;
    unsigned long time = 0;
    bool stops = false, ends = false;
    std::vector<bool> wasRunning;
};

TEST_F(VTimerTest, StopsAfterItsNumberOfTicks) {
    EXPECT_FALSE(timer->Stop());
    EXPECT_TRUE(timer->Start(1, 2));
    WaitForTicks(2);
    EXPECT_EQ(ticks, 2);
    EXPECT_FALSE(timer->Stop());

    // Its last tick finds it stopped already.
    ticks = 0;
    stops = true;
    timer->Start(1, 1);
    WaitForTicks(1);
    EXPECT_EQ(wasRunning, std::vector<bool>{false});
}

TEST_F(VTimerTest, RunsUntilItIsStopped) {
    EXPECT_TRUE(timer->Start(1000000));
    EXPECT_TRUE(timer->Start(1));
    WaitForTicks(5);
    EXPECT_EQ(ticks, 5);
    EXPECT_TRUE(timer->Stop());
    EXPECT_FALSE(timer->Stop());
}

TEST_F(VTimerTest, TicksWhenItIsTold) {
    EXPECT_TRUE(timer->Tick(5));
    EXPECT_EQ(time, 5);
    const unsigned long now = VTimer::GetTickCount();
    EXPECT_TRUE(timer->Tick());
    EXPECT_GE(time, now);
}

TEST_F(VTimerTest, MayEndWithItsTick) {
    ends = true;
    timer->Start(1);
    WaitForTicks(1);
    EXPECT_EQ(ticks, 1);
    EXPECT_EQ(timer, nullptr);
}

}  // namespace
