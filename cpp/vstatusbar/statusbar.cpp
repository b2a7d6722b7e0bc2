#include "vstatusbar.h"

#include <string>
#include <vector>

#include "commctrl.h"
#include "vcolor.h"
#include "vstring.h"
#include "vwindowevent.h"
#include "winuser.h"

VStatusBar::VStatusBar() {
    SetBackColor(VColorValue::ButtonFace);  // whatever its form has
    for (VDockPosition position : {VDockTop, VDockLeft, VDockRight})
        SetDockableAtPosition(false, position);
}

VStatusBar::~VStatusBar() {
    Destroy();
}

const char* VStatusBar::InitializeClass() {
    InitializeCommonControls();
    return "msctls_statusbar32";
}

VStyle VStatusBar::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | SBARS_SIZEGRIP | CCS_BOTTOM;
}

VStyle VStatusBar::GetDefaultExtendedStyle() const {
    return 0;
}

bool VStatusBar::SetSimpleMode(bool simple) {
    fSimpleMode = simple;
    return SendMessage(SB_SIMPLE, simple);
}

// --- Its parts ---

static std::vector<int> ReadEdges(HWND bar) {
    std::vector<int> edges(::SendMessage(bar, SB_GETPARTS, 0, 0));
    ::SendMessage(bar, SB_GETPARTS, edges.size(), reinterpret_cast<LPARAM>(edges.data()));
    return edges;
}

VArray<long> VStatusBar::GetItemEdges() const {
    const std::vector<int> edges = ReadEdges(GetHandle());
    VArray<long> result;
    result.SetCount(static_cast<int>(edges.size()));
    for (size_t i = 0; i < edges.size(); i++)
        result[static_cast<int>(i)] = edges[i];
    return result;
}

bool VStatusBar::SetItemEdges(const VArray<long>& edges) {
    std::vector<int> wanted;
    for (int i = 0; i < edges.GetCount(); i++)
        wanted.push_back(static_cast<int>(edges[i]));
    return SendMessage(SB_SETPARTS, wanted.size(), wanted.data());
}

VRect VStatusBar::GetRectangle(unsigned long part) const {
    RECT rect;
    return SendMessage(SB_GETRECT, part, &rect) ? VRect(rect) : VRect(-1, -1, -1, -1);
}

unsigned long VStatusBar::GetLength(int part) const {
    return LOWORD(SendMessage(SB_GETTEXTLENGTH, part));
}

VStatusBarItemType VStatusBar::GetType(int part) const {
    return HIWORD(SendMessage(SB_GETTEXTLENGTH, part));
}

VString VStatusBar::GetText(int part) const {
    std::string text(GetLength(part) + 1, '\0');
    SendMessage(SB_GETTEXT, part, text.data());
    return text.c_str();
}

bool VStatusBar::SetText(int part, const VString& text, VStatusBarItemType type) {
    return SendMessage(SB_SETTEXT, part | type, text.GetAnsiText());
}

bool VStatusBar::SetMinimumHeight(unsigned long height) {
    SendMessage(SB_SETMINHEIGHT, height);
    return true;
}

// --- The bar itself ---

VRect VStatusBar::GetRectangle(bool screen) const {
    return VControl::GetRectangle(screen);
}

VString VStatusBar::GetText() const {
    return VControl::GetText();
}

bool VStatusBar::SetText(const VString& text) {
    return VControl::SetText(text);
}

VRect VStatusBar::CalculateSize(const VRect& proposed, bool apply) {
    VCalculateSizeEventData data;
    data.rectangle = proposed;
    data.apply = apply;
    return CallEventHandler(CalculateSizeEvent, this, &data) ? data.rectangle : GetRectangle();
}
