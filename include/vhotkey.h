// Fields that take a combination of keys.
//
//     VHotKey key;
//     key.Create(this, VRect(80, 10, 120, 21));
//     key.SpecifyInvalidCombos(1, 6);  // a letter alone becomes Ctrl+Alt and the letter
//     ...
//     form.SetHotKey(&key);
#pragma once

#include "vcontrol.h"

#pragma GCC visibility push(default)

class VHotKey : public VControl {
    VCLASS(VHotKey, VControl)
public:
    VHotKey();

    // The key is 0 when there is none.
    VHotKeyInfo GetHotKey() const;
    bool SetHotKey(const VHotKeyInfo& hotKey);

    // Which modifiers are refused, and those that take their place: flags as in VHotKeyInfo. The
    // refused ones are 1 none, 2 Shift, 4 Control, 8 Alt, 0x10 Shift and Control, 0x20 Shift and
    // Alt, 0x40 Control and Alt, 0x80 all three.
    bool SpecifyInvalidCombos(unsigned int invalid, unsigned int replacement);

    VColor GetBackColor(bool resolve = false) const override;
    VStyle GetDefaultStyle() const override;
    const char* InitializeClass() override;
};

#pragma GCC visibility pop
