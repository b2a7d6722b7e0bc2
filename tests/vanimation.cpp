#include "vanimation.h"

#include <gtest/gtest.h>

#include <string>

#include "clips.h"
#include "events.h"
#include "testing.h"
#include "vform.h"
#include "windows.h"

namespace {

TEST(AnimationTest, TellsWhenItPlays) {
    const std::string path = SaveClip(MakeClip(4, 1, {std::string(4, 1), std::string(4, 2)}));
    std::string heard;
    Events events;
    VForm form;
    form.Create(nullptr, VRect(10, 10, 200, 100), "form");
    VAnimation clip;
    clip.Create(&form, VRect(10, 10, 50, 50));
    EXPECT_FALSE(clip.Open("missing.avi"));
    EXPECT_FALSE(clip.Open(VResourceID(5)));
    EXPECT_FALSE(clip.Open(VResourceID("CLIP")));
    EXPECT_FALSE(clip.Play());
    ASSERT_TRUE(clip.Open(path.c_str()));

    events.On(clip, AnimationStartEvent, [&](VEventData&) { return !(heard += "start ").empty(); });
    events.On(clip, AnimationStopEvent, [&](VEventData&) { return !(heard += "stop ").empty(); });
    EXPECT_TRUE(clip.Play());
    EXPECT_TRUE(clip.Close());
    EXPECT_EQ(heard, "start stop ");
    EXPECT_FALSE(clip.Play());
    // A new window opens what was open last.
    clip.ChangeStyle(WS_BORDER, true, true);
    EXPECT_TRUE(clip.Play());
    EXPECT_TRUE(clip.SetAutoPlay(true));
    EXPECT_TRUE(clip.GetAutoPlay());
    EXPECT_TRUE(clip.GetCentered());
}

}  // namespace
