#include <cstring>

#include "kernel/text.h"
#include "user/messages/queue.h"

namespace platform {

std::u16string TextOfKey(int virtualKey, const KeyTable& keys) {
    const bool shift = keys[VK_SHIFT] & 0x80;
    if (keys[VK_CONTROL] & 0x80 && keys[VK_MENU] & 0x80)
        return {};
    if (virtualKey >= 'A' && virtualKey <= 'Z') {
        bool isCapital = shift != static_cast<bool>(keys[VK_CAPITAL] & 1);
        return {static_cast<char16_t>(isCapital ? virtualKey : virtualKey | 0x20)};
    }
    // Keys whose codes follow each other, alone and with Shift.
    struct {
        int first;
        std::u16string_view plain, shifted;
    } constexpr kRows[] = {
        {'0', u"0123456789", u")!@#$%^&*("}, {VK_NUMPAD0, u"0123456789*+,-./", u"0123456789*+,-./"},
        {VK_OEM_1, u";=,-./`", u":+<_>?~"},  {VK_OEM_4, u"[\\]'", u"{|}\""},
        {VK_BACK, u"\b\t", u"\b\t"},         {VK_RETURN, u"\r", u"\r"},
        {VK_ESCAPE, u"\x1B", u"\x1B"},       {VK_SPACE, u" ", u" "},
    };
    for (auto& row : kRows)
        if (virtualKey >= row.first && virtualKey < row.first + static_cast<int>(row.plain.size()))
            return {(shift ? row.shifted : row.plain)[virtualKey - row.first]};
    return {};
}

// The last one whose characters were posted. They are read before the next one is translated.
static thread_local WPARAM translatedKey = 0;

char16_t GetLatinLetter(char16_t typed) {
    constexpr char16_t kBehindLatin = 0x250, kSmall = 0x20;
    const bool isOther = typed >= kBehindLatin && translatedKey >= 'A' && translatedKey <= 'Z';
    return isOther ? static_cast<char16_t>(translatedKey | kSmall) : 0;
}

std::u16string TextWithControl(int virtualKey, const std::u16string& text) {
    constexpr char16_t kBits = 0x1F;
    if (virtualKey >= 'A' && virtualKey <= 'Z')
        return {static_cast<char16_t>(virtualKey & kBits)};
    // Enter, Escape and their like have control characters already.
    constexpr std::u16string_view kSigns = u"@[\\]^_";
    if (text.size() == 1 && (text[0] < ' ' || kSigns.find(text[0]) != kSigns.npos))
        return {static_cast<char16_t>(text[0] & kBits)};
    return {};
}

}  // namespace platform

using namespace platform;

BOOL GetKeyboardLayoutName(char* name) {
    std::strcpy(name, "00000409");
    return TRUE;
}

SHORT GetKeyState(int key) {
    const BYTE state = CurrentQueue().GetInput()->GetKey(key & 0xFF);
    return static_cast<SHORT>((state & 0x80 ? 0xFF80 : 0) | (state & 1));
}

SHORT GetAsyncKeyState(int key) {
    return static_cast<SHORT>(GetPhysicalKeys()[key & 0xFF] & 0x80 ? 0x8000 : 0);
}

BOOL TranslateMessage(const MSG* message) {
    bool isPressed = message->message == WM_KEYDOWN || message->message == WM_SYSKEYDOWN;
    if (isPressed) {
        translatedKey = message->wParam;
        UINT number = message->message == WM_KEYDOWN ? WM_CHAR : WM_SYSCHAR;
        const std::u16string text = CurrentQueue().GetInput()->GetText(*message);
        const std::string characters = AnsiFromWide(text);
        // What the code page lacks is refused rather than changed.
        if (WideFromAnsi(characters) != text)
            return MessageBeep(0);
        for (char c : characters)
            CurrentQueue().Post(message->hwnd, number, static_cast<BYTE>(c), message->lParam);
    }
    return isPressed || message->message == WM_KEYUP || message->message == WM_SYSKEYUP;
}
