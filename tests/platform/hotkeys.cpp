// Fields that take a combination of keys.
#include <vector>

#include "commctrl.h"
#include "listener.h"

using namespace testing_platform;

namespace {

struct HotKeyTest : Listener {
    HotKeyTest() {
        Make("msctls_hotkey32", 0, 150, 21);
        SetFocus(control);
        Take();
    }
    LRESULT GetKey() const { return Send(HKM_GETHOTKEY); }
};

TEST_F(HotKeyTest, TakesWhatIsPressedTogether) {
    // The low byte is the key, and the high one adds up Shift as 1, Control as 2 and Alt as 4:
    // 0x0600 is Control with Alt. A modifier alone, and Delete alone, leave 0.
    struct {
        std::vector<int> keys;
        int word;
    } const cases[] = {
        {{'A'}, 'A'},
        {{VK_CONTROL, VK_MENU, 'K'}, 0x0600 | 'K'},
        {{VK_SHIFT, VK_F12}, 0x0100 | VK_F12},
        {{VK_MENU, VK_F4}, 0x0400 | VK_F4},
        {{VK_CONTROL}, 0},
        {{VK_CONTROL, VK_DELETE}, 0x0200 | VK_DELETE},
        {{VK_DELETE}, 0},
    };
    for (auto& each : cases) {
        PressKeys(each.keys);
        Settle();
        EXPECT_EQ(GetKey(), each.word) << each.keys.back();
    }
    EXPECT_TRUE(IsWindow(parent)) << "Alt+F4 is one of them";
    Take();
    PressKeys({'B'});
    EXPECT_EQ(Take(), "command:768");
    // Setting the key by a message notifies nobody, unlike the typing above.
    Send(HKM_SETHOTKEY, 0x0641);
    EXPECT_EQ(Take(), "");
    EXPECT_EQ(GetKey(), 0x0641);
}

TEST_F(HotKeyTest, RefusesCombinations) {
    // Refused are keys alone, with Shift, and with all three modifiers; they get Control and Alt
    // instead, so 'A' becomes 0x0641. Control with 'A' isn't listed and stays 0x0241.
    Send(HKM_SETRULES, HKCOMB_NONE | HKCOMB_S | HKCOMB_SCA, HOTKEYF_CONTROL | HOTKEYF_ALT);
    PressKeys({'A'});
    Settle();
    EXPECT_EQ(GetKey(), 0x0641);
    PressKeys({VK_CONTROL, 'A'});
    Settle();
    EXPECT_EQ(GetKey(), 0x0241);
    PressKeys({VK_SHIFT, VK_CONTROL, VK_MENU, 'A'});
    Settle();
    EXPECT_EQ(GetKey(), 0x0641);
}

}  // namespace
