// The tab control's tool tip, and what a new window of its takes over from the old one.
#include "commctrl.h"
#include "vtabcontrol.h"
#include "vtooltip.h"
#include "vwindowevent.h"
#include "winuser.h"

static HWND GetTips(const VTabControl& control) {
    return reinterpret_cast<HWND>(control.SendMessage(TCM_GETTOOLTIPS));
}

// The control makes the tool tip's window itself, so that only an object is missing.
void VTabControl::AdoptToolTip() {
    const HWND tips = GetToolTip() ? nullptr : GetTips(*this);
    if (!tips)
        return;
    auto* toolTip = new VToolTip;
    toolTip->SetParent(this);
    toolTip->AttachToWindow(tips, true, true);
    VControl::SetToolTip(toolTip);
    SetToolTipDelete(true);
}

bool VTabControl::SetToolTip(VToolTip* toolTip) {
    VControl::SetToolTip(toolTip);
    SendMessage(TCM_SETTOOLTIPS,
                reinterpret_cast<WPARAM>(toolTip ? toolTip->GetHandle() : nullptr));
    return true;
}

bool VTabControl::NeedToolTipTextEventHandler(VTabControl*, VToolTipTextEventData* data) {
    const VWindow* parent = GetParent();
    return parent && parent->CallEventHandler(NeedToolTipTextEvent, this, data);
}

void VTabControl::BeginWindow() {
    const Guard self(*this);
    VControl::BeginWindow();
    if (self)
        AdoptToolTip();
}

// --- A new window ---

void VTabControl::CopyWindowData(HWND from, HWND to) {
    const LRESULT images = ::SendMessage(from, TCM_GETIMAGELIST, 0, 0);
    ::SendMessage(to, TCM_SETIMAGELIST, 0, images);
    const LRESULT count = ::SendMessage(from, TCM_GETITEMCOUNT, 0, 0);
    for (LRESULT i = 0; i < count; i++) {
        TCITEM record = {};
        record.mask = TCIF_IMAGE | TCIF_PARAM;
        ::SendMessage(from, TCM_GETITEM, i, reinterpret_cast<LPARAM>(&record));
        ::SendMessage(to, TCM_INSERTITEM, i, reinterpret_cast<LPARAM>(&record));
        SetText(i, GetText(i));
    }
    ::SendMessage(to, TCM_SETITEMSIZE, 0, ::SendMessage(from, TCM_SETITEMSIZE, 0, 0));

    // One that the old control had made is gone by now.
    const LRESULT tips = ::SendMessage(from, TCM_GETTOOLTIPS, 0, 0);
    if (::IsWindow(reinterpret_cast<HWND>(tips))) {
        ::DestroyWindow(GetTips(*this));
        ::SendMessage(to, TCM_SETTOOLTIPS, tips, 0);
    }

    // Pages may lie inside.
    while (const HWND child = ::GetWindow(from, GW_CHILD))
        if (!::SetParent(child, to))
            break;
}

bool VTabControl::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    const long selected = GetSelected();
    const Guard self(*this);
    const bool isCloned = VControl::CloneWindow(style, extendedStyle, data);
    if (isCloned && self)
        SetSelected(selected);
    return isCloned;
}
