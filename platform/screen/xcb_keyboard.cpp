#include "screen/xcb_keyboard.h"

#include <xkbcommon/xkbcommon-keysyms.h>
#include <xkbcommon/xkbcommon-x11.h>

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <utility>

// The header names a field "explicit".
#define explicit explicit_
#include <xcb/xkb.h>
#undef explicit

#include "kernel/text.h"
#include "screen/xcb_connection.h"
#include "winuser.h"

namespace platform {
namespace {

// The display counts keys from 8 on; what remains is the code that the keyboard itself sends.
constexpr int kFirstCode = 8;

// The key for the third letters of others.
constexpr uint8_t kAltGr = 0xA5;

struct SymbolKey {
    xkb_keysym_t symbol;
    uint8_t virtualKey;
    uint8_t scanCode;  // 0: as the keyboard sends it
    bool extended;
};

constexpr SymbolKey kSymbolKeys[] = {
    {XKB_KEY_BackSpace, VK_BACK, 0, false},
    {XKB_KEY_Tab, VK_TAB, 0, false},
    {XKB_KEY_ISO_Left_Tab, VK_TAB, 0, false},
    {XKB_KEY_Return, VK_RETURN, 0, false},
    {XKB_KEY_KP_Enter, VK_RETURN, 0x1C, true},
    {XKB_KEY_Escape, VK_ESCAPE, 0, false},
    {XKB_KEY_space, VK_SPACE, 0, false},
    {XKB_KEY_Shift_L, VK_SHIFT, 0, false},
    {XKB_KEY_Shift_R, VK_SHIFT, 0, false},
    {XKB_KEY_Control_L, VK_CONTROL, 0, false},
    {XKB_KEY_Control_R, VK_CONTROL, 0x1D, true},
    {XKB_KEY_Alt_L, VK_MENU, 0, false},
    {XKB_KEY_Meta_L, VK_MENU, 0, false},
    {XKB_KEY_Alt_R, VK_MENU, 0x38, true},
    {XKB_KEY_ISO_Level3_Shift, kAltGr, 0x38, true},
    {XKB_KEY_Caps_Lock, VK_CAPITAL, 0, false},
    {XKB_KEY_Num_Lock, VK_NUMLOCK, 0, true},
    {XKB_KEY_Scroll_Lock, VK_SCROLL, 0, false},
    {XKB_KEY_Pause, VK_PAUSE, 0x45, false},
    {XKB_KEY_Break, VK_CANCEL, 0x46, true},
    {XKB_KEY_Print, VK_SNAPSHOT, 0x37, true},
    {XKB_KEY_Super_L, VK_LWIN, 0x5B, true},
    {XKB_KEY_Super_R, VK_RWIN, 0x5C, true},
    {XKB_KEY_Menu, VK_APPS, 0x5D, true},
    {XKB_KEY_Home, VK_HOME, 0x47, true},
    {XKB_KEY_Up, VK_UP, 0x48, true},
    {XKB_KEY_Prior, VK_PRIOR, 0x49, true},
    {XKB_KEY_Left, VK_LEFT, 0x4B, true},
    {XKB_KEY_Right, VK_RIGHT, 0x4D, true},
    {XKB_KEY_End, VK_END, 0x4F, true},
    {XKB_KEY_Down, VK_DOWN, 0x50, true},
    {XKB_KEY_Next, VK_NEXT, 0x51, true},
    {XKB_KEY_Insert, VK_INSERT, 0x52, true},
    {XKB_KEY_Delete, VK_DELETE, 0x53, true},
    {XKB_KEY_KP_Home, VK_HOME, 0, false},
    {XKB_KEY_KP_Up, VK_UP, 0, false},
    {XKB_KEY_KP_Prior, VK_PRIOR, 0, false},
    {XKB_KEY_KP_Left, VK_LEFT, 0, false},
    {XKB_KEY_KP_Begin, VK_CLEAR, 0, false},
    {XKB_KEY_KP_Right, VK_RIGHT, 0, false},
    {XKB_KEY_KP_End, VK_END, 0, false},
    {XKB_KEY_KP_Down, VK_DOWN, 0, false},
    {XKB_KEY_KP_Next, VK_NEXT, 0, false},
    {XKB_KEY_KP_Insert, VK_INSERT, 0, false},
    {XKB_KEY_KP_Delete, VK_DELETE, 0, false},
    {XKB_KEY_KP_Multiply, VK_MULTIPLY, 0, false},
    {XKB_KEY_KP_Add, VK_ADD, 0, false},
    {XKB_KEY_KP_Subtract, VK_SUBTRACT, 0, false},
    {XKB_KEY_KP_Decimal, VK_DECIMAL, 0, false},
    {XKB_KEY_KP_Separator, VK_DECIMAL, 0, false},
    {XKB_KEY_KP_Divide, VK_DIVIDE, 0x35, true},
};

// The keys whose codes follow their place on the keyboard, whatever is printed on them.
uint8_t KeyAtPlace(int scanCode) {
    constexpr const char* kDigits = "1234567890";
    if (scanCode >= 0x02 && scanCode <= 0x0B)
        return kDigits[scanCode - 0x02];
    switch (scanCode) {
    case 0x0C: return VK_OEM_MINUS;
    case 0x0D: return VK_OEM_PLUS;
    case 0x1A: return VK_OEM_4;
    case 0x1B: return VK_OEM_6;
    case 0x27: return VK_OEM_1;
    case 0x28: return VK_OEM_7;
    case 0x29: return VK_OEM_3;
    case 0x2B: return VK_OEM_5;
    case 0x33: return VK_OEM_COMMA;
    case 0x34: return VK_OEM_PERIOD;
    case 0x35: return VK_OEM_2;
    case 0x56: return VK_OEM_102;
    }
    // Letters of layouts without Latin ones.
    constexpr const char* kRows[] = {"QWERTYUIOP", "ASDFGHJKL", "ZXCVBNM"};
    constexpr int kRowStarts[] = {0x10, 0x1E, 0x2C};
    for (int row = 0; row < 3; row++) {
        int place = scanCode - kRowStarts[row];
        if (place >= 0 && place < int(std::char_traits<char>::length(kRows[row])))
            return kRows[row][place];
    }
    return 0;
}

uint8_t KeyOfSymbol(xkb_keysym_t symbol) {
    if (symbol >= XKB_KEY_a && symbol <= XKB_KEY_z)
        return 'A' + (symbol - XKB_KEY_a);
    if (symbol >= XKB_KEY_A && symbol <= XKB_KEY_Z)
        return symbol;
    if (symbol >= XKB_KEY_F1 && symbol <= XKB_KEY_F24)
        return VK_F1 + (symbol - XKB_KEY_F1);
    if (symbol >= XKB_KEY_KP_0 && symbol <= XKB_KEY_KP_9)
        return VK_NUMPAD0 + (symbol - XKB_KEY_KP_0);
    return 0;
}

std::u16string TakeComposed(xkb_compose_state& state) {
    char text[64] = "";
    xkb_compose_state_get_utf8(&state, text, sizeof text);
    xkb_compose_state_reset(&state);
    return WideFromUtf8(text);
}

}  // namespace

XcbKeyboard::XcbKeyboard(xcb_connection_t* connection)
    : fConnection(connection), fContext(xkb_context_new(XKB_CONTEXT_NO_FLAGS)) {
    xkb_x11_setup_xkb_extension(connection, XKB_X11_MIN_MAJOR_XKB_VERSION,
                                XKB_X11_MIN_MINOR_XKB_VERSION, XKB_X11_SETUP_XKB_EXTENSION_NO_FLAGS,
                                nullptr, nullptr, &fEventType, nullptr);
    fDevice = xkb_x11_get_core_keyboard_device_id(connection);

    constexpr uint16_t kEvents =
        XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY | XCB_XKB_EVENT_TYPE_MAP_NOTIFY;
    constexpr uint16_t kMapParts = XCB_XKB_MAP_PART_KEY_TYPES | XCB_XKB_MAP_PART_KEY_SYMS |
                                   XCB_XKB_MAP_PART_MODIFIER_MAP | XCB_XKB_MAP_PART_VIRTUAL_MODS;
    xcb_xkb_select_events(connection, fDevice, kEvents, 0, kEvents, kMapParts, kMapParts, nullptr);
    // A held key is pressed repeatedly and released once.
    constexpr uint32_t kRepeat = XCB_XKB_PER_CLIENT_FLAG_DETECTABLE_AUTO_REPEAT;
    xcb_discard_reply(connection, xcb_xkb_per_client_flags(connection, XCB_XKB_ID_USE_CORE_KBD,
                                                           kRepeat, kRepeat, 0, 0, 0)
                                      .sequence);
}

XcbKeyboard::~XcbKeyboard() {
    xkb_compose_state_unref(fCompose);
    xkb_state_unref(fState);
    xkb_keymap_unref(fKeymap);
    xkb_context_unref(fContext);
}

// The display answers many questions for it, so it waits for the first key.
void XcbKeyboard::LoadLayout() {
    fHasLayout = true;
    xkb_keymap* keymap =
        xkb_x11_keymap_new_from_device(fContext, fConnection, fDevice, XKB_KEYMAP_COMPILE_NO_FLAGS);
    if (!keymap)
        return;
    xkb_state_unref(fState);
    xkb_keymap_unref(fKeymap);
    fKeymap = keymap;
    fState = xkb_state_new(keymap);
}

// The table is long: reading it takes more time than opening a window, so it waits, too.
void XcbKeyboard::LoadDeadKeys() {
    fHasDeadKeys = true;
    std::string_view locale;
    for (const char* name : {"LC_ALL", "LC_CTYPE", "LANG"})
        if (const char* value = std::getenv(name); locale.empty() && value)
            locale = value;
    // The table of "C" lacks most letters.
    if (locale.empty() || locale == "C" || locale == "POSIX")
        locale = "en_US.UTF-8";
    auto* table =
        xkb_compose_table_new_from_locale(fContext, locale.data(), XKB_COMPOSE_COMPILE_NO_FLAGS);
    if (!table)  // nobody has made one for that language
        table = xkb_compose_table_new_from_locale(fContext, "en_US.UTF-8",
                                                  XKB_COMPOSE_COMPILE_NO_FLAGS);
    if (table) {
        fCompose = xkb_compose_state_new(table, XKB_COMPOSE_STATE_NO_FLAGS);
        xkb_compose_table_unref(table);
    }
}

void XcbKeyboard::HandleEvent(const xcb_generic_event_t& event) {
    // Every event of the extension has its own type in the second byte.
    if (event.pad0 == XCB_XKB_NEW_KEYBOARD_NOTIFY || event.pad0 == XCB_XKB_MAP_NOTIFY)
        fHasLayout = false;
}

std::vector<KeyInput> XcbKeyboard::Translate(const xcb_key_press_event_t& event, bool pressed) {
    if (!pressed)
        if (auto held = fHeld.extract(event.detail))
            return held.mapped();
    std::vector<KeyInput> keys{Describe(event, pressed)};
    // Programs know it as Control and Alt together.
    if (keys[0].virtualKey == kAltGr) {
        keys[0].virtualKey = VK_MENU;
        keys.insert(keys.begin(), {.virtualKey = VK_CONTROL, .scanCode = 0x1D, .pressed = pressed});
    }
    if (pressed)
        for (KeyInput& key : fHeld[event.detail] = keys) {
            key.pressed = false;
            key.text.clear();
        }
    return keys;
}

std::vector<KeyInput> XcbKeyboard::FindReleased(const xcb_keymap_notify_event_t& event) {
    std::vector<KeyInput> released;
    for (auto each = fHeld.begin(); each != fHeld.end();) {
        auto& [code, keys] = *each;
        for (KeyInput& key : keys)
            key.used = true;
        const int bit = code - kFirstCode;  // the first byte is left out
        if (event.keys[bit / 8] >> bit % 8 & 1) {
            ++each;
        } else {
            released.insert(released.end(), keys.begin(), keys.end());
            each = fHeld.erase(each);
        }
    }
    return released;
}

KeyInput XcbKeyboard::Describe(const xcb_key_press_event_t& event, bool pressed) {
    KeyInput key;
    key.pressed = pressed;
    const int scanCode = event.detail - kFirstCode;
    key.scanCode = scanCode < 0x59 ? scanCode : 0;
    if (!fHasLayout)
        LoadLayout();
    if (!fState) {
        key.virtualKey = KeyAtPlace(scanCode);
        return key;
    }

    const uint32_t layout = event.state >> 13 & 3;
    const uint32_t modifiers = event.state & 0xFF & ~XCB_MOD_MASK_CONTROL;
    xkb_state_update_mask(fState, modifiers, 0, 0, 0, 0, layout);
    const xkb_keysym_t symbol = xkb_state_key_get_one_sym(fState, event.detail);

    // A key's code doesn't change with the modifiers, but for the number pad.
    const xkb_keysym_t* plain = nullptr;
    const bool isPad = symbol >= XKB_KEY_KP_Space && symbol <= XKB_KEY_KP_9;
    if (isPad || xkb_keymap_key_get_syms_by_level(fKeymap, event.detail, layout, 0, &plain) < 1)
        plain = &symbol;

    auto special = std::ranges::find(kSymbolKeys, *plain, &SymbolKey::symbol);
    if (special != std::end(kSymbolKeys)) {
        key.virtualKey = special->virtualKey;
        key.extended = special->extended;
        if (special->scanCode)
            key.scanCode = special->scanCode;
    } else {
        key.virtualKey = KeyOfSymbol(*plain);
        if (!key.virtualKey)
            key.virtualKey = KeyAtPlace(scanCode);
    }
    constexpr uint32_t kShortcut = XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1;
    if (pressed && (event.state & kShortcut) != kShortcut)
        key.text = TextOf(event.detail, symbol);
    return key;
}

std::u16string XcbKeyboard::TextOf(xkb_keycode_t code, xkb_keysym_t symbol) {
    if (!fHasDeadKeys)
        LoadDeadKeys();
    if (!fCompose || xkb_compose_state_feed(fCompose, symbol) != XKB_COMPOSE_FEED_ACCEPTED)
        return TextAlone(code, symbol);
    switch (xkb_compose_state_get_status(fCompose)) {
    case XKB_COMPOSE_COMPOSING: fUnfinished += TextAlone(code, symbol); return {};
    case XKB_COMPOSE_COMPOSED: fUnfinished.clear(); return TakeComposed(*fCompose);
    case XKB_COMPOSE_CANCELLED: {
        xkb_compose_state_reset(fCompose);
        const std::u16string before = std::exchange(fUnfinished, {}),
                             text = TextAlone(code, symbol);
        return text.empty() ? text : before + text;
    }
    default: return TextAlone(code, symbol);
    }
}

std::u16string XcbKeyboard::TextAlone(xkb_keycode_t code, xkb_keysym_t symbol) {
    if (symbol == XKB_KEY_Delete)
        return {};  // not its control character, which deletes words
    char text[64];
    const int length = xkb_state_key_get_utf8(fState, code, text, sizeof text);
    if (length > 0 || !fCompose)
        return WideFromUtf8({text, size_t(std::clamp<int>(length, 0, sizeof text - 1))});

    // Dead keys type their accent when they are pressed twice.
    xkb_compose_state* twice = xkb_compose_state_new(xkb_compose_state_get_compose_table(fCompose),
                                                     XKB_COMPOSE_STATE_NO_FLAGS);
    xkb_compose_state_feed(twice, symbol);
    xkb_compose_state_feed(twice, symbol);
    const std::u16string accent = TakeComposed(*twice);
    xkb_compose_state_unref(twice);
    return accent;
}

}  // namespace platform
