// Silent clips: what can be opened, and how it is played.
#include "clips.h"
#include "commctrl.h"
#include "listener.h"

using namespace testing_platform;

namespace {

constexpr COLORREF kBlack = 0, kWhite = RGB(255, 255, 255), kRed = RGB(255, 0, 0),
                   kGreen = RGB(0, 255, 0);

struct AnimationTest : Listener {
    AnimationTest() { Make("SysAnimate32", 0, 50, 50); }

    bool Open(const std::string& clip) const { return Send(ACM_OPEN, 0, SaveClip(clip).c_str()); }
    COLORREF GetColor(int x, int y) const {
        Settle();
        const HDC dc = GetDC(control);
        const COLORREF color = GetPixel(dc, x, y);
        ReleaseDC(control, dc);
        return color;
    }
    // Lets it play to its end.
    void Wait() {
        for (int i = 0; i < 200 && heard.find("command:2") == std::string::npos; i++) {
            Sleep(10);
            Settle();
        }
    }
};

// Four pixels to a row, the lowest first.
const std::string kFirst = std::string(4, 1) + std::string(4, 2), kSecond(8, 3);

TEST_F(AnimationTest, PlaysPictures) {
    ASSERT_TRUE(Open(MakeClip(4, 2, {kFirst, kSecond, kFirst})));
    RECT area;
    GetClientRect(control, &area);
    EXPECT_EQ(area.right, 4);
    EXPECT_EQ(area.bottom, 2);
    EXPECT_EQ(GetColor(0, 0), kRed);
    EXPECT_EQ(GetColor(3, 1), kWhite);
    EXPECT_EQ(Take(), "");

    EXPECT_TRUE(Send(ACM_PLAY, 2, MAKELONG(0, 1)));
    EXPECT_EQ(Take(), "command:1");
    Wait();
    EXPECT_EQ(Take(), "command:2");
    EXPECT_EQ(GetColor(0, 0), kGreen) << "the last one stays";
    Send(ACM_PLAY, -1, MAKELONG(0, -1));
    EXPECT_TRUE(Send(ACM_STOP));
    EXPECT_EQ(Take(), "command:1 command:2");
    EXPECT_TRUE(Send(ACM_OPEN));
    EXPECT_FALSE(Send(ACM_PLAY, 1, MAKELONG(0, -1)));
}

TEST_F(AnimationTest, PackedPicturesChangeWhatIsThere) {
    using namespace std::string_literals;
    const std::string all = "\x04\x01\0\0\x04\x02\0\x01"s;
    // A step to (1, 1), two pixels one by one, and what lies outside.
    const std::string change = "\0\x02\x01\x01\0\x03\x03\x03\0\0\x0A\x01\0\x01"s;
    ASSERT_TRUE(Open(MakeClip(4, 2, {all, change}, true)));
    EXPECT_EQ(GetColor(1, 0), kRed);
    Send(ACM_PLAY, 1, MAKELONG(1, 1));
    EXPECT_EQ(GetColor(0, 0), kRed);
    EXPECT_EQ(GetColor(1, 0), kGreen);
    EXPECT_EQ(GetColor(3, 0), kBlack);
    EXPECT_EQ(GetColor(1, 1), kWhite);
}

TEST_F(AnimationTest, ShowsItsBackground) {
    SetWindowLong(control, GWL_STYLE,
                  GetWindowLong(control, GWL_STYLE) | ACS_CENTER | ACS_TRANSPARENT);
    ASSERT_TRUE(Open(MakeClip(4, 2, {kFirst})));
    EXPECT_EQ(GetColor(24, 24), GetSysColor(COLOR_BTNFACE)) << "in place of the first pixel's red";
    EXPECT_EQ(GetColor(24, 25), kWhite);
}

TEST_F(AnimationTest, RefusesWhatItCannotPlay) {
    const std::string clip = MakeClip(4, 2, {kFirst, kSecond});
    EXPECT_FALSE(Open(MakeClip(4, 2, {kFirst}, false, "auds"))) << "sound";
    EXPECT_FALSE(Open(MakeClip(4, 2, {})));
    EXPECT_FALSE(Open(MakeClip(-4, 2, {kFirst})));
    EXPECT_FALSE(Open(MakeClip(1 << 30, 1 << 30, {kFirst})));
    EXPECT_FALSE(Open(std::string(kFirst)));
    EXPECT_FALSE(Send(ACM_OPEN, 0, "missing.avi"));
    EXPECT_FALSE(Send(ACM_OPEN, 0, 77));
    // Damaged files play as far as they go, or don't.
    for (size_t i = 0; i < clip.size(); i++) {
        std::string damaged = clip;
        damaged[i] = static_cast<char>(0xFF);
        for (const std::string& each : {clip.substr(0, i), damaged})
            if (Open(each)) {
                Send(ACM_PLAY, 1, MAKELONG(1, 1));
                Settle();
            }
    }
}

}  // namespace
