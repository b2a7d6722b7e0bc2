// Controls that show or set a number: progress bars, sliders, up-down buttons.
#include "commctrl.h"
#include "listener.h"

using namespace testing_platform;

namespace {

using RangeTest = Listener;

TEST_F(RangeTest, ProgressBarsAnswerWhatWasBefore) {
    Make("msctls_progress32", 0, 200, 20);
    struct {
        UINT message;
        WPARAM value;
        LRESULT before;
    } const steps[] = {
        {PBM_SETPOS, 30, 0}, {PBM_DELTAPOS, 5, 30}, {PBM_STEPIT, 0, 35},   {PBM_SETSTEP, 50, 10},
        {PBM_STEPIT, 0, 45}, {PBM_STEPIT, 0, 95},   {PBM_SETPOS, 2000, 0}, {PBM_SETPOS, 10, 100},
    };
    for (auto& step : steps)
        EXPECT_EQ(Send(step.message, step.value), step.before) << step.message;
    EXPECT_EQ(Send(PBM_SETRANGE, 0, MAKELONG(20, 60)), MAKELONG(0, 100));
    EXPECT_EQ(Send(PBM_SETPOS, 30), 20);
}

}  // namespace
