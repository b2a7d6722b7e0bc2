// The form around a toolbar. The system's toolbars size themselves to their parent, which is free
// to change here.
#pragma once

#include "commctrl.h"
#include "vform.h"
#include "vtoolbar.h"

class ToolbarBacking : public VForm {
    VCLASS(ToolbarBacking, VForm)
public:
    // Its window stays the same one.
    bool CloneWindow(VStyle, VStyle, void* = nullptr) override {
        return GetHandle() && (SetParent(GetParent()), true);
    }
};

// The system's record of a button, which lacks the handle, and what it tells of one.
TBBUTTON ToSystem(const VToolbarItemInfo& item);
void FromSystem(const TBBUTTON& button, VToolbarItemInfo& item);
