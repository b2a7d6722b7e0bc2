#include "vmedia.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

#include "events.h"
#include "vform.h"
#include "windows.h"

namespace {

TEST(MediaDeviceTest, IsAbsent) {
    VMediaDevice device;
    EXPECT_FALSE(device.Open("cdaudio", kOpenType));
    EXPECT_EQ(device.GetID(), 0u);
    EXPECT_FALSE(device.Play());
    EXPECT_EQ(device.GetLength(), 0);
    EXPECT_FALSE(device.SetDoorOpened(true));
}

// A window that stands in for that of a machine with drivers.
struct MediaPlayerTest : testing::Test {
    MediaPlayerTest() { form.Create(nullptr, VRect(10, 10, 200, 100), "form"); }

    static void RegisterStandIn() {
        WNDCLASS type{};
        type.style = CS_GLOBALCLASS;
        type.lpszClassName = "MCIWndClass";
        type.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
            const bool isPlayers =
                (message >= 0x803 && message <= 0x855) || (message >= 1126 && message <= 1200);
            if (!isPlayers)
                return DefWindowProc(window, message, wParam, lParam);
            heard += std::to_string(message) + ":" +
                     (message == 1177 && lParam != -1 ? reinterpret_cast<const char*>(lParam)
                                                      : std::to_string(lParam)) +
                     " ";
            return answers[message];
        };
        RegisterClass(&type);
    }
    static std::string Take() { return std::exchange(heard, {}); }

    Events events;
    VForm form;
    VMediaPlayer player;
    static inline std::string heard;
    static inline std::map<UINT, LRESULT> answers;
};

TEST_F(MediaPlayerTest, NeedsTheSystemsDrivers) {
    EXPECT_FALSE(player.Create(&form, VRect(0, 0, 100, 50)));
    EXPECT_FALSE(player.Open("film.avi"));
    EXPECT_FALSE(player.Play());
    EXPECT_FALSE(player.Destroy());

    RegisterStandIn();
    ASSERT_TRUE(player.Create(&form, VRect(0, 0, 100, 50)));
    EXPECT_EQ(Take(), "1176:0 ") << "it wants to have its reports itself";
    EXPECT_FALSE(player.Open("SONG.WAV")) << "there is nothing to hear it by";
    EXPECT_EQ(Take(), "");
    answers[1168] = 1;
    EXPECT_TRUE(player.Open("film.avi"));
    EXPECT_EQ(Take(), "1177:film.avi 1168:0 ");
    answers[1168] = 0;
    EXPECT_FALSE(player.Open());
    EXPECT_EQ(Take(), "1177:-1 1168:0 2052:0 ");
    player.Play();
    EXPECT_EQ(Take(), "2055:0 2054:0 ");
    player.Play(0, 500);
    EXPECT_EQ(Take(), "2055:0 1147:500 ");

    long value = 0;
    events.On<VMediaNotifyEventData>(player, MediaNotifyModeEvent, [&](auto& data) {
        value = data.value;
        return false;
    });
    player.SendMessage(VMessage(1224, 0, 526));
    EXPECT_EQ(value, 526);
    EXPECT_TRUE(player.Destroy());
    EXPECT_FALSE(player.GetValid());
}

}  // namespace
