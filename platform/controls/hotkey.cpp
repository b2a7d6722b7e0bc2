// Fields that take a combination of keys.
#include <algorithm>
#include <string>

#include "commctrl.h"
#include "controls/control.h"
#include "kernel/resources.h"
#include "kernel/text.h"
#include "res/texts.h"
#include "user/input/input.h"

namespace platform {
namespace {

constexpr BYTE kModifiers = HOTKEYF_SHIFT | HOTKEYF_CONTROL | HOTKEYF_ALT;

std::string GetKeyName(BYTE key) {
    constexpr std::pair<int, UINT> kNames[] = {
        {VK_PAUSE, kPauseKeyText},   {VK_SPACE, kSpaceKeyText},    {VK_PRIOR, kPageUpKeyText},
        {VK_NEXT, kPageDownKeyText}, {VK_END, kEndKeyText},        {VK_HOME, kHomeKeyText},
        {VK_LEFT, kLeftKeyText},     {VK_UP, kUpKeyText},          {VK_RIGHT, kRightKeyText},
        {VK_DOWN, kDownKeyText},     {VK_SNAPSHOT, kPrintKeyText}, {VK_INSERT, kInsertKeyText},
        {VK_DELETE, kDeleteKeyText}, {VK_SCROLL, kScrollKeyText},  {VK_BACK, kBackKeyText},
        {VK_TAB, kTabKeyText},       {VK_RETURN, kEnterKeyText},   {VK_ESCAPE, kEscapeKeyText},
    };
    for (auto [each, name] : kNames)
        if (each == key)
            return SystemText(name);
    if (key >= VK_F1 && key <= VK_F24)
        return "F" + std::to_string(key - VK_F1 + 1);
    const bool isOnPad = key >= VK_NUMPAD0 && key <= VK_DIVIDE;
    KeyTable keys{};
    keys[VK_CAPITAL] = 1;
    const std::string text = AnsiFromWide(TextOfKey(key, keys));
    return isOnPad ? SystemText(kPadKeyText, {text}) : text;
}

class HotKeyField : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    UINT GetColorMessage() const override {
        return IsDisabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT;
    }
    int GetFrameWidth() const {
        return GetWindowLong(window, GWL_EXSTYLE) & WS_EX_CLIENTEDGE ? 2
               : GetStyle() & WS_BORDER                              ? 1
                                                                     : 0;
    }
    std::string Describe() const;
    BYTE Allow(BYTE modifiers) const;
    void Set(BYTE key, BYTE modifiers);
    void PressKey(BYTE key, bool isExtended);
    void ReleaseKey();

    BYTE fKey = 0, fModifiers = 0;  // without a key the modifiers wait for one
    BYTE fRefused = 0, fReplacement = 0;
};

std::string HotKeyField::Describe() const {
    std::string text;
    for (auto [flag, name] : {std::pair{HOTKEYF_CONTROL, kControlKeyText},
                              {HOTKEYF_SHIFT, kShiftKeyText},
                              {HOTKEYF_ALT, kAltKeyText}})
        if (fModifiers & flag)
            text += SystemText(name) + " + ";
    return fKey ? text + GetKeyName(fKey) : text.empty() ? SystemText(kNoKeyText) : text;
}

void HotKeyField::Draw(HDC dc, const RECT& area) {
    constexpr int kMargin = 3;  // from the outer edge, as in other fields
    RECT place = area;
    place.left += kMargin - GetFrameWidth();
    const std::string text = Describe();
    look::DrawLabel(dc, text.c_str(), place, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX,
                    IsDisabled() ? look::kDisabled : 0);
    if (!GetFrameWidth())
        look::DrawFieldFrame(dc, area,
                             IsDisabled() ? look::kDisabled
                             : HasFocus() ? look::kFocused
                                          : 0);
    if (!HasFocus())
        return;
    RECT measured{};
    DrawText(dc, text.c_str(), -1, &measured, DT_SINGLELINE | DT_CALCRECT | DT_NOPREFIX);
    SetCaretPos(place.left + measured.right, (area.top + area.bottom - measured.bottom) / 2);
}

// Modifiers that aren't allowed are replaced by others.
BYTE HotKeyField::Allow(BYTE modifiers) const {
    constexpr WPARAM kCombinations[] = {HKCOMB_NONE, HKCOMB_S,  HKCOMB_C,  HKCOMB_SC,
                                        HKCOMB_A,    HKCOMB_SA, HKCOMB_CA, HKCOMB_SCA};
    return fRefused & kCombinations[modifiers & kModifiers] ? fReplacement : modifiers;
}

void HotKeyField::Set(BYTE key, BYTE modifiers) {
    const bool isNew = key != fKey || modifiers != fModifiers;
    fKey = key;
    fModifiers = modifiers;
    Redraw();
    if (isNew)
        Notify(EN_CHANGE);
}

void HotKeyField::PressKey(BYTE key, bool isExtended) {
    const auto modifiers = static_cast<BYTE>((GetKeyState(VK_SHIFT) < 0 ? HOTKEYF_SHIFT : 0) |
                                             (GetKeyState(VK_CONTROL) < 0 ? HOTKEYF_CONTROL : 0) |
                                             (GetKeyState(VK_MENU) < 0 ? HOTKEYF_ALT : 0));
    switch (key) {
    case VK_SHIFT:
    case VK_CONTROL:
    case VK_MENU: return Set(0, modifiers);
    // By themselves these only empty the field.
    case VK_BACK:
    case VK_DELETE:
    case VK_SPACE:
    case VK_RETURN:
    case VK_TAB:
    case VK_ESCAPE:
        if (!modifiers)
            return Set(0, 0);
        break;
    case VK_CAPITAL:
    case VK_NUMLOCK:
    case VK_LWIN:
    case VK_RWIN:
    case VK_APPS: return;
    default: break;
    }
    Set(key, Allow(modifiers) | (isExtended ? HOTKEYF_EXT : 0));
}

// Modifiers alone are no combination.
void HotKeyField::ReleaseKey() {
    if (!fKey && fModifiers)
        Set(0, 0);
}

LRESULT HotKeyField::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    constexpr LPARAM kExtended = 1 << 24;
    switch (message) {
    case WM_GETDLGCODE: return DLGC_WANTCHARS | DLGC_WANTARROWS;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN: PressKey(static_cast<BYTE>(wParam), lParam & kExtended); return 0;
    case WM_KEYUP:
    case WM_SYSKEYUP: ReleaseKey(); return 0;
    case WM_CHAR:
    case WM_SYSCHAR: return 0;
    case WM_LBUTTONDOWN: SetFocus(window); return 0;
    case WM_SETFOCUS: {
        RECT area;
        GetClientRect(window, &area);
        CreateCaret(window, nullptr, 1, std::min<int>(area.bottom, 13));
        ShowCaret(window);
        RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
        return 0;
    }
    case WM_KILLFOCUS:
        DestroyCaret();
        ReleaseKey();
        RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
        return 0;
    case HKM_SETHOTKEY:
        fKey = LOBYTE(wParam);
        fModifiers = HIBYTE(wParam) & (kModifiers | HOTKEYF_EXT);
        Redraw();
        return 0;
    case HKM_GETHOTKEY: return fKey ? fModifiers << 8 | fKey : 0;
    case HKM_SETRULES:
        fRefused = static_cast<BYTE>(wParam);
        fReplacement = static_cast<BYTE>(lParam) & kModifiers;
        return 0;
    default: return Control::Handle(message, wParam, lParam);
    }
}

}  // namespace

void RegisterHotKeyField() {
    RegisterControl("msctls_hotkey32", HandleControl<HotKeyField>, IDC_IBEAM);
}

}  // namespace platform
