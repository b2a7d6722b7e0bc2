// What controls, menus and tool tips report to their parent, which hands it on to their objects.
#include "commctrl.h"
#include "vmenu.h"
#include "vmenu/entries.h"
#include "vtooltip.h"
#include "vwindow/details.h"
#include "vwindow/dispatch.h"
#include "vwindowevent.h"
#include "winuser.h"

// --- Messages ---

bool VWindow::LocalProcessCommand(const VMessage& message, long& result) {
    VMessageEventData data(message);
    return FireEvent(this, CommandEvent, &data) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessSysCommand(const VMessage& message, long& result) {
    VMessageEventData data(message);
    return FireEvent(this, SystemCommandEvent, &data) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessNotify(const VMessage& message, long& result) {
    VMessageEventData data(message);
    if (!FireEvent(this, NotifyEvent, &data))
        return DefaultProcess(message, result);
    result = data.result;
    return true;
}

bool VWindow::LocalProcessMultiMedia(const VMessage& message, long& result) {
    const auto target = reinterpret_cast<HWND>(message.wParam);
    if (!::IsWindow(target))
        return DefaultProcess(message, result);
    ::SendMessage(target, message.message, message.wParam, message.lParam);
    result = 0;
    return true;
}

// --- Who a report is for ---

bool VWindow::ProcessCommand(unsigned int, VNotify, unsigned long, long&) {
    return false;
}

bool VWindow::ProcessNotify(unsigned int, VNotify, unsigned long, long&) {
    return false;
}

bool VWindow::CommandEventHandler(VWindow*, VMessageEventData* data) {
    const VMessage& message = data->message;
    if (const HWND control = message.GetControlHandle()) {
        VWindow* object = FindWindow(control);
        return object && object->ProcessCommand(message.GetControlID(), message.GetCommandCode(),
                                                message.lParam, data->result);
    }
    // 0 is a menu and 1 an accelerator. A popup menu returns IDs from 0x8000 up as negative
    // numbers.
    const VNotify code = message.GetCommandCode();
    if (!fCurrentPopup)
        return code == 1 && fPopup && ClickByKey(*fPopup, *this, message.GetControlID());
    if (code > 1 && code != 0xFFFF)
        return false;
    VMenuObject* found = fCurrentPopup->Find(message.GetControlID());
    return found && found->IsDerivedFrom(VMenuItem::ClassID()) &&
           static_cast<VMenuItem*>(found)->OnClick();
}

// --- Tool tips ---

// Whether a tool tip may come to stand beneath what it belongs to, since its owner lies in another
// window that floats.
static bool MustRaiseToolTip(const VWindow& window) {
    const VWindow* parent = window.GetParent();
    if (!parent)
        return false;
    const bool isToolbar = window.IsDerivedFrom("VToolbar");
    if (parent->GetStyle() & WS_CHILD) {
        const VWindow* grandparent = parent->GetParent();
        return !isToolbar || (grandparent && grandparent->GetStyle() & WS_CHILD);
    }
    if (window.IsDerivedFrom("VDockFloatingForm"))
        return true;
    return (isToolbar || window.IsDerivedFrom("VForm")) &&
           window.GetDockedPosition() == VDockFloating;
}

static void ToolTipShows(VWindow& window) {
    VToolTip* toolTip = window.GetToolTip();
    if (!toolTip || !::GetActiveWindow())
        return;
    if (MustRaiseToolTip(window)) {
        toolTip->ChangeStyle(WS_VISIBLE, true);
        ::SetWindowPos(toolTip->GetHandle(), HWND_TOP, 0, 0, 0, 0,
                       SWP_NOSIZE | SWP_NOMOVE | SWP_NOACTIVATE | SWP_FRAMECHANGED |
                           SWP_NOCOPYBITS | SWP_NOOWNERZORDER);
    }
    toolTip->CallEventHandler(ShowEvent, &window);
}

static void ToolTipHides(VWindow& window) {
    if (VToolTip* toolTip = window.GetToolTip())
        toolTip->CallEventHandler(HideEvent, &window);
}

// The text for a tool, which the tool tip reads only after its request has been answered.
static const VString* AskForToolTipText(VWindow& window, const NMHDR& request) {
    VToolTipTextEventData data;
    data.window = VGetWindow(request.hwndFrom);
    data.toolID = request.idFrom;
    window.CallEventHandler(NeedToolTipTextEvent, &window, &data);
    static thread_local VString text;
    text = data.text;
    return text.GetEmpty() ? nullptr : &text;
}

static bool AnswerToolTip(VWindow& window, long request, bool wide) {
    auto& narrowRequest = *reinterpret_cast<NMTTDISPINFO*>(request);
    auto& wideRequest = *reinterpret_cast<NMTTDISPINFOW*>(request);
    const VString* text = AskForToolTipText(window, narrowRequest.hdr);
    if (!text)
        return false;
    if (wide) {
        wideRequest.lpszText = const_cast<char16_t*>(text->GetUnicodeText());
        wideRequest.hinst = nullptr;
    } else {
        narrowRequest.lpszText = const_cast<char*>(text->GetAnsiText());
        narrowRequest.hinst = nullptr;
    }
    return true;
}

bool VWindow::NotifyEventHandler(VWindow*, VMessageEventData* data) {
    const VMessage& message = data->message;
    const VNotify code = message.GetCommandCode();
    data->result = 0;
    switch (code) {
    case TTN_SHOW: ToolTipShows(*this); return false;
    case TTN_POP: ToolTipHides(*this); return false;
    case TTN_NEEDTEXTA:
    case TTN_NEEDTEXTW:
        data->result = AnswerToolTip(*this, message.lParam, code == TTN_NEEDTEXTW);
        return data->result;
    }
    VWindow* control = FindWindow(message.GetControlHandle());
    return control &&
           control->ProcessNotify(message.GetControlID(), code, message.lParam, data->result);
}
