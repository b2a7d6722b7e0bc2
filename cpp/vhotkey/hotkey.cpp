#include "vhotkey.h"

#include "commctrl.h"
#include "vcontrol/fields.h"

VHotKey::VHotKey() {
    SetBackColor(VColorValue::None);
    SetForeColor(VColorValue::None);
}

const char* VHotKey::InitializeClass() {
    InitializeCommonControls();
    return "msctls_hotkey32";
}

VStyle VHotKey::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE;
}

VColor VHotKey::GetBackColor(bool resolve) const {
    return GetFieldColor(VControl::GetBackColor(), resolve);
}

VHotKeyInfo VHotKey::GetHotKey() const {
    constexpr unsigned int kModifiers = HOTKEYF_SHIFT | HOTKEYF_CONTROL | HOTKEYF_ALT;
    const LRESULT key = SendMessage(HKM_GETHOTKEY);
    return {HIBYTE(key) & kModifiers, LOBYTE(key)};
}

bool VHotKey::SetHotKey(const VHotKeyInfo& hotKey) {
    SendMessage(HKM_SETHOTKEY, (hotKey.modifiers & 7) << 8 | (hotKey.key & 0xFF));
    return true;
}

bool VHotKey::SpecifyInvalidCombos(unsigned int invalid, unsigned int replacement) {
    SendMessage(HKM_SETRULES, invalid, replacement & 7);
    return true;
}

bool VWindow::SetHotKey(const VHotKey* control) {
    return SetHotKey(control ? control->GetHotKey() : VHotKeyInfo());
}
