#include "vrichtextbox.h"

#include <algorithm>
#include <string>

#include "commdlg.h"
#include "richedit.h"
#include "vwindowevent.h"
#include "winbase.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {RightButtonUpEvent, &VRichTextBox::RightButtonUpEventHandler},
        {},
    };
    return handlers;
}

VRichTextBox::VRichTextBox() {
    SetEventHandlerList(GetDefaultHandlers());
}

// --- Its window ---

const char* VRichTextBox::InitializeClass() {
    // The module stays: windows of its class may be there until the end.
    [[maybe_unused]] static const bool isReady =
        InitializeCommonControls() && ::LoadLibrary("RICHED32.DLL") != nullptr;
    return "RICHEDIT";
}

VStyle VRichTextBox::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | ES_MULTILINE | ES_AUTOVSCROLL | ES_WANTRETURN |
           ES_DISABLENOSCROLL;
}

void VRichTextBox::Listen() {
    SendMessage(EM_SETEVENTMASK, 0,
                ENM_CHANGE | ENM_UPDATE | ENM_SCROLL | ENM_KEYEVENTS | ENM_MOUSEEVENTS |
                    ENM_SELCHANGE | ENM_DROPFILES | ENM_PROTECTED | ENM_CORRECTTEXT);
}

bool VRichTextBox::MakeWindow(VWindow* parent, unsigned int id, const char* className,
                              const char* text, const VRect& rectangle, VStyle style,
                              VStyle extendedStyle, void* data) {
    const Guard self(*this);
    const bool isMade =
        VTextBox::MakeWindow(parent, id, className, text, rectangle, style, extendedStyle, data);
    if (self)
        Listen();
    return isMade;
}

// The window may come from a dialog's resource.
bool VRichTextBox::AttachToWindow(HWND handle, bool ownsWindow, bool subclass) {
    if (!VTextBox::AttachToWindow(handle, ownsWindow, subclass))
        return false;
    Listen();
    return true;
}

bool VRichTextBox::SetTextLimit(unsigned long limit) {
    SendMessage(EM_LIMITTEXT, limit, LIMIT_CHARACTERS);
    return true;
}

// --- Colours ---

bool VRichTextBox::SetBackColor(const VColor& color) {
    VTextBox::SetBackColor(color);
    VColor background;
    SelectControlColors(nullptr, nullptr, false, false, &background, nullptr, true);
    const bool isOwn = color != VColorValue::None && background != VColorValue::None;
    SendMessage(EM_SETBKGNDCOLOR, !isOwn, isOwn ? background.GetRGB() : 0);
    return true;
}

bool VRichTextBox::SetForeColor(const VColor& color) {
    VTextBox::SetForeColor(color);
    if (!GetHandle())
        return true;
    VCharacterFormat format;
    if (color != VColorValue::None)
        SelectControlColors(nullptr, nullptr, false, false, nullptr, &format.color, true);
    return SetCharacterFormat(format, VCharacterFormatType::Default, CFM_COLOR);
}

// --- Text ---

VString VRichTextBox::GetSelectedText() const {
    const VRange selection = GetEditSelection();
    std::string text(selection.max - selection.min + 1, '\0');
    SendMessage(EM_GETSELTEXT, 0, text.data());
    return text.c_str();
}

int VRichTextBox::FindText(const VString& text, bool matchCase, bool wholeWord, int start,
                           int end) const {
    const FINDTEXT find{{start, end}, text.GetAnsiText()};
    const WPARAM flags = (matchCase ? FR_MATCHCASE : 0) | (wholeWord ? FR_WHOLEWORD : 0);
    return GetHandle() ? static_cast<int>(SendMessage(EM_FINDTEXT, flags, &find)) : -1;
}

bool VRichTextBox::CharacterPosition(VPoint& point, int character, bool) const {
    POINT place{};
    SendMessage(EM_POSFROMCHAR, reinterpret_cast<WPARAM>(&place), character);
    point = VPoint(place.x, place.y);
    return true;
}

// --- The context menu ---

bool VRichTextBox::SetContextMenuEnabled(bool enable) {
    fHasContextMenu = enable;
    return true;
}

bool VRichTextBox::SetPopup(VPopupMenu* menu) {
    if (menu)
        fHasContextMenu = true;
    return VTextBox::SetPopup(menu);
}

bool VRichTextBox::RightButtonUpEventHandler(VRichTextBox*, VMouseEventData* data) {
    if (!fHasContextMenu)
        return false;
    POINT place{data->x, data->y};
    ::ClientToScreen(GetHandle(), &place);
    VContextMenuEventData menu;
    menu.window = this;
    menu.clickedWindow = GetHandle();
    menu.x = place.x;
    menu.y = place.y;
    return CallEventHandler(ContextMenuEvent, this, &menu);
}
