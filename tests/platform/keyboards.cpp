// What people type on the keyboards of their countries: keys are those of a real display.
#include <gtest/gtest.h>
#include <unistd.h>
#include <xcb-imdkit/encoding.h>
#include <xcb-imdkit/imdkit.h>
#include <xcb/xtest.h>

#include <atomic>

#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "commctrl.h"
#include "testing.h"
#include "virtual-display.h"

namespace {

using namespace testing_platform;

// The numbers that displays give to places on the keyboard, named after what a US keyboard has
// there.
enum Place : uint8_t {
    // On Linux displays these are the kernel's key numbers plus 8: the key of 1 is 2 there and 10
    // here. A layout changes what a key types, not its number.
    k1 = 10,
    k3 = 12,
    k4 = 13,
    k7 = 16,
    k8 = 17,
    k0 = 19,
    kMinus = 20,
    kEquals = 21,
    kTab = 23,
    kQ = 24,
    kE = 26,
    kEnter = 36,
    kControl = 37,
    kA = 38,
    kL = 46,
    kX = 53,
    kPeriod = 60,
    kAlt = 64,
    kLess = 94,
    kAltGr = 108,
    kLeft = 113,
    kDelete = 119,
    kBracket = 34,
};

// One display, form and field serve every test here, and the layout last set stays. So a test
// calls Use before it types, and TextAfter empties the field first.
class Keyboards : public testing::Test {
protected:
    // XMODIFIERS names the input method that is later offered as "test", and is set before any
    // window is made. A connection without a name goes to DISPLAY, so the display has to be there
    // first.
    static void SetUpTestSuite() {
        setenv("XMODIFIERS", "@im=test", true);
        static VirtualDisplay display;
        ASSERT_TRUE(display.IsThere());
        person = xcb_connect(nullptr, nullptr);
        WNDCLASS type{};
        type.lpfnWndProc = DefWindowProc;
        type.lpszClassName = "form";
        RegisterClass(&type);
        const HWND form = CreateWindowEx(0, "form", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 300,
                                         100, nullptr, nullptr, nullptr, nullptr);
        field = CreateWindowEx(0, "EDIT", "", WS_CHILD | WS_VISIBLE, 0, 0, 200, 25, form, nullptr,
                               nullptr, nullptr);
    }

    // The command has ended when this returns. A failed ASSERT leaves only this function, and the
    // test goes on.
    static void Use(const std::string& layout) {
        ASSERT_EQ(std::system(("setxkbmap " + layout).c_str()), 0);
    }

    // Presses keys one after the other, and releases them in the order of their presses.
    static void Press(const std::vector<Place>& keys) {
        // All presses come before the first release, so {kControl, kA} is Control down, A down,
        // Control up, A up, and A is pressed while Control is held.
        for (int type : {XCB_KEY_PRESS, XCB_KEY_RELEASE})
            for (Place key : keys)
                xcb_test_fake_input(person, type, key, 0, XCB_NONE, 0, 0, 0);
        xcb_flush(person);
    }

    static std::string TextOf(HWND window) {
        char buffer[100];
        return {buffer, static_cast<size_t>(GetWindowText(window, buffer, sizeof buffer))};
    }

    // What is in the field after some keys, and an "l" that shows that all have arrived.
    static std::string TextAfter(const std::vector<std::vector<Place>>& keys) {
        SetWindowText(field, "");
        SetFocus(field);
        Settle();
        for (const std::vector<Place>& held : keys)
            Press(held);
        Press({kL});
        std::string text;
        // Keys arrive in their own time, so the field is read every 10 ms, for two seconds or a
        // little more. A "ł" doesn't end the wait, since its last byte is not that of "l".
        for (int tries = 0; tries < 200 && !text.ends_with('l'); tries++) {
            usleep(10000);
            Settle();
            text = TextOf(field);
        }
        // True counts as 1, so "@€{l" loses its last byte. If the "l" never came, the whole text
        // is returned and the comparison shows what did arrive.
        return text.substr(0, text.size() - text.ends_with('l'));
    }

    static inline xcb_connection_t* person;
    static inline HWND field;
};

TEST_F(Keyboards, TypeTheirThirdLettersWithAltGr) {
    const struct {
        const char* layout;
        std::vector<Place> keys;
        const char* text;
    } cases[] = {
        {"de", {kQ, kE, k7, k8, k0, kMinus, kBracket, kLess}, "@€{[}\\¨|"},
        {"fr", {k0, kE, k4}, "@€{"},
        {"pl", {kL, kX, kA, kE}, "łźąę"},
    };
    for (const auto& [layout, keys, text] : cases) {
        Use(layout);
        std::vector<std::vector<Place>> pressed{{kAltGr}};  // alone it opens no menu
        // AltGr goes down anew for each key. The German bracket is a dead key with AltGr, so its ¨
        // has to outlast the next AltGr and appear before the | that can't take it.
        for (Place key : keys)
            pressed.push_back({kAltGr, key});
        EXPECT_EQ(TextAfter(pressed), text) << layout;
    }
}

TEST_F(Keyboards, TypeNoSignsWithControl) {
    Use("us");
    EXPECT_EQ(TextAfter({{kControl, k1},
                         {kControl, k3},
                         {kControl, kMinus},
                         {kControl, kEquals},
                         {kControl, kPeriod},
                         {kControl, kAlt, kQ}}),
              "");
    // Shortcuts still work: A selects "ex", X cuts it, and q is all that is left.
    EXPECT_EQ(TextAfter({{kE}, {kX}, {kControl, kA}, {kControl, kX}, {kQ}}), "q");
    EXPECT_EQ(TextAfter({{kE}, {kX}, {kLeft}, {kDelete}}), "e");
}

TEST_F(Keyboards, KeepDeadKeysBeforeLettersWithoutAccents) {
    Use("de");
    // An x can't take the accent, so both are typed; e takes it and becomes é; two accents give
    // one ´, and the x after them is plain.
    EXPECT_EQ(TextAfter({{kEquals}, {kX}, {kEquals}, {kE}, {kEquals}, {kEquals}, {kX}}), "´xé´x");
    EXPECT_EQ(TextAfter({{kEquals}, {kLeft}, {kE}}), "e");
}

// Makes a sign of each X, and lets the person see them until Enter puts them into the text.
class InputMethod {
public:
    // Clients find the method by the name "test" and talk to its unseen window. Compound text is
    // the only encoding offered, so Answer has to convert its signs, which needs
    // xcb_compound_text_init first.
    InputMethod() : fDisplay(xcb_connect(nullptr, nullptr)) {
        const xcb_window_t window = xcb_generate_id(fDisplay);
        xcb_create_window(fDisplay, XCB_COPY_FROM_PARENT, window,
                          xcb_setup_roots_iterator(xcb_get_setup(fDisplay)).data->root, 0, 0, 1, 1,
                          0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
        uint32_t style = XCB_IM_PreeditPosition | XCB_IM_StatusNothing;
        const xcb_im_styles_t styles{1, &style};
        char encoding[] = "COMPOUND_TEXT";
        char* encodings[] = {encoding};
        const xcb_im_encodings_t all{1, encodings};
        xcb_compound_text_init();
        fMethod = xcb_im_create(fDisplay, 0, window, "test", XCB_IM_ALL_LOCALES, &styles, nullptr,
                                nullptr, &all, 0, Answer, this);
        xcb_im_open_im(fMethod);
        xcb_flush(fDisplay);
        // From here on this thread handles the events and calls Answer through the filter, so
        // fSigns needs no lock. It ends when the connection fails, and owns each event it gets.
        fThread = std::thread([this] {
            while (xcb_generic_event_t* event = xcb_wait_for_event(fDisplay)) {
                // A hanging method keeps the event and answers it once it is let go; nothing is
                // dropped.
                while (isHanging)
                    usleep(1000);
                xcb_im_filter_event(fMethod, event);
                xcb_flush(fDisplay);
                std::free(event);
            }
        });
    }

    // One thread sets these flags while another reads them: Answer sets isUsed for the test, and
    // the test sets isHanging for the event loop.
    std::atomic<bool> isUsed = false;
    std::atomic<bool> isHanging = false;

private:
    static void Answer(xcb_im_t* method, xcb_im_client_t*, xcb_im_input_context_t* context,
                       const xcb_im_packet_header_fr_t* header, void*, void* argument, void* data) {
        auto& self = *static_cast<InputMethod*>(data);
        if (header->major_opcode == XCB_XIM_SET_IC_FOCUS)
            self.isUsed = true;
        if (header->major_opcode != XCB_XIM_FORWARD_EVENT)
            return;
        auto& key = *static_cast<xcb_key_press_event_t*>(argument);
        const bool isPress = key.response_type == XCB_KEY_PRESS;
        // Only the press of X is swallowed. Releases, other keys, and Enter with nothing composed
        // go back to the client, which types them itself.
        if (isPress && key.detail == kX) {
            self.fSigns += "字";
        } else if (isPress && key.detail == kEnter && !self.fSigns.empty()) {
            size_t length = 0;
            char* text = xcb_utf8_to_compound_text(self.fSigns.data(), self.fSigns.size(), &length);
            xcb_im_commit_string(method, context, XCB_XIM_LOOKUP_CHARS, text, length, 0);
            std::free(text);
            self.fSigns.clear();
        } else {
            xcb_im_forward_event(method, context, &key);
        }
    }

    xcb_connection_t* const fDisplay;
    xcb_im_t* fMethod;
    std::string fSigns;
    std::thread fThread;
};

TEST_F(Keyboards, ComposeTextWithAnInputMethod) {
    // It is never deleted, since its thread runs on and a std::thread that is still joinable ends
    // the program when destroyed.
    static InputMethod& method = *new InputMethod;
    Use("us");
    for (int tries = 0; tries < 200 && !method.isUsed; tries++)
        usleep(10000);
    ASSERT_TRUE(method.isUsed);
    EXPECT_EQ(TextAfter({{kE}, {kX}, {kX}, {kEnter}, {kE}}), "e字字e");

    // When the focus goes elsewhere, the text stays where it was composed.
    const HWND secret = CreateWindowEx(0, "EDIT", "", WS_CHILD | WS_VISIBLE | ES_PASSWORD, 0, 50,
                                       200, 25, GetParent(field), nullptr, nullptr, nullptr);
    // The 字 is still being composed, so only the "e" and the closing "l" are in the field. Losing
    // the focus then puts the 字 behind them.
    EXPECT_EQ(TextAfter({{kE}, {kX}}), "e");
    SetFocus(secret);
    EXPECT_EQ(TextOf(field), "el字");

    // Nobody may see passwords, not even when the program is still on its way to their field.
    SetFocus(field);
    // Both keys are sent while the first field has the focus, so the X is under way before the Tab
    // has moved anything.
    Press({kTab});
    Press({kX});
    for (int tries = 0; tries < 200 && TextOf(secret).empty(); tries++) {
        usleep(10000);
        for (MSG message; PeekMessage(&message, nullptr, 0, 0, PM_REMOVE);) {
            // The test moves the focus itself while it handles the Tab, as a dialog would. The X
            // must then come out as a plain x and not be composed.
            if (message.message == WM_KEYDOWN && message.wParam == VK_TAB)
                SetFocus(secret);
            TranslateMessage(&message);
            DispatchMessage(&message);
        }
    }
    EXPECT_EQ(TextOf(secret), "x");

    // The method now answers nothing, yet keys have to reach the field, and the X comes as itself.
    method.isHanging = true;
    EXPECT_EQ(TextAfter({{kE}, {kX}}), "ex");
    method.isHanging = false;
}

}  // namespace
