// Menus that open for a window, and the help that it gives.
#include <cstring>

#include "vapplication/system.h"
#include "vdialog.h"
#include "vfilepath.h"
#include "vmenu.h"
#include "vmenu/entries.h"
#include "vwindow/details.h"
#include "vwindow/dispatch.h"
#include "vwindowevent.h"
#include "winuser.h"

// --- Context menus ---

VPopupMenu* VWindow::GetPopup() const {
    return fPopup;
}

bool VWindow::SetPopup(VPopupMenu* menu) {
    fPopup = menu;
    return true;
}

// Whether a field writes or edits its text by a key. Only fields have lines.
static bool IsForText(const VMessage& message) {
    const bool isTyped = message.message == WM_KEYDOWN || message.message == WM_CHAR;
    if (!isTyped || !::SendMessage(message.window, EM_GETLINECOUNT, 0, 0))
        return false;
    const int key = static_cast<int>(message.wParam);
    if (message.message == WM_CHAR)
        return true;
    if (::GetKeyState(VK_CONTROL) < 0)
        return key <= VK_DELETE || std::strchr("ACVXYZ", key);
    return key < VK_F1 || key > VK_F24;
}

// Messages come here from the window with the focus and all in it. So the keys of its context menu
// don't work elsewhere, nor in the fields in it, where Delete means a letter and not a record.
bool VWindow::FilterMessage(VMessage& message, bool& swallow) {
    if (!fPopup || !GetEnabled() || (message.window != fHandle && IsForText(message)))
        return false;
    const VAcceleratorTable keys = fPopup->GetAcceleratorTable();
    const MSG pressed = message.GetMSG();
    if (!::TranslateAccelerator(fHandle, keys.GetHandle(), &pressed))
        return false;
    swallow = true;
    return true;
}

bool VWindow::ContextMenuHandler(VWindow*, VContextMenuEventData* data) {
    if (!fHandle || !GetEnabled() || !fPopup)
        return false;
    // With keys, the pointer may be anywhere.
    const bool isByKeys = data->x == 0xFFFF && data->y == 0xFFFF;
    const VRect area = GetClientRectangle(true);
    const VPoint middle(area.x + area.width / 2, area.y + area.height / 2);
    fPopup->Track(this, isByKeys ? &middle : nullptr);
    return true;
}

bool VWindow::LocalProcessContextMenu(const VMessage& message, long& result) {
    VContextMenuEventData menu;
    menu.window = this;
    menu.clickedWindow = reinterpret_cast<HWND>(message.wParam);
    menu.x = LOWORD(message.lParam);
    menu.y = HIWORD(message.lParam);
    VHelpEventData help;
    help.helpID = GetHelpID();
    help.controlID = static_cast<int>(GetWindowID());
    help.window = menu.clickedWindow;

    const Guard self(*this);
    auto isTaken = [&](VWindow* window, VEventID event, VEventData& data) {
        return window->CallEventHandler(event, this, &data) || !self;
    };
    result = true;
    for (VWindow* window = this;;) {
        const Guard windowLives(*window);
        if (isTaken(window, ContextMenuEvent, menu) || !windowLives ||
            isTaken(window, ContextHelpEvent, help) || !windowLives)
            return true;
        if (!(window->GetStyle() & WS_CHILD)) {
            if (window != this && isTaken(this, ContextMenuEvent, menu))
                return true;
            return DefaultProcess(message, result);
        }
        window = window->GetParent();
        if (!window) {
            result = false;
            return false;
        }
    }
}

// --- What the menu that is open tells ---

bool VWindow::LocalProcessInitMenuPopup(const VMessage& message, long& result) {
    VMessageEventData data(message);
    return FireEvent(this, InitPopupMenuEvent, &data) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessMenuSelect(const VMessage& message, long& result) {
    VMessageEventData data(message);
    return FireEvent(this, MenuSelectEvent, &data) || DefaultProcess(message, result);
}

bool VWindow::InitPopupMenuEventHandler(VWindow*, VMessageEventData* data) {
    const auto handle = reinterpret_cast<HMENU>(data->message.wParam);
    VMenuObject* opened =
        fCurrentPopup ? fCurrentPopup->Find(handle, VPopupMenu::ClassID()) : nullptr;
    if (opened)
        opened->CallEventHandler(InitPopupMenuEvent, this, data);
    return opened;
}

bool VWindow::MenuSelectEventHandler(VWindow*, VMessageEventData* data) {
    return data->message.GetMenuClosed() ||
           (fCurrentPopup && SelectMenuEntry(*fCurrentPopup, data->message));
}

// --- Help ---

static VForm* FindForm(VWindow* window) {
    while (window && !window->IsDerivedFrom(VForm::ClassID()))
        window = window->GetParent();
    return static_cast<VForm*>(window);
}

bool VWindow::ContextHelpHandler(VWindow*, VHelpEventData* data) {
    const VApplication* application = VApplication::GetApplicationObject();
    VForm* form = FindForm(this);
    if (!data->helpID || !application || !application->GetAutomaticContextHelpHandling() || !form)
        return false;
    const VFilePath file = form->GetHelpFile();
    VApplication::InvokeHelp(form, HELP_CONTEXTMENU, data->helpID,
                             file.GetEmpty() ? nullptr : file.GetAnsiText(), data->window);
    return true;
}

bool VWindow::LocalProcessHelp(const VMessage& message, long& result) {
    const auto* asked = reinterpret_cast<const HELPINFO*>(message.lParam);
    if (!asked || asked->iContextType != HELPINFO_WINDOW)
        return DefaultProcess(message, result);
    VHelpEventData data;
    data.helpID = asked->dwContextId;
    data.controlID = asked->iCtrlId;
    data.window = static_cast<HWND>(asked->hItemHandle);
    if (!FireEvent(this, HelpEvent, &data))
        return DefaultProcess(message, result);
    result = true;
    return true;
}

unsigned long VWindow::GetHelpID() const {
    if (System::KeepsHelpIDs())
        return ::GetWindowContextHelpId(fHandle);
    VWindow* parent = fParent;
    if (parent && parent->IsDerivedFrom(VModelessDialog::ClassID()))
        static_cast<VModelessDialog*>(parent)->PrepareChildHelpIDs();
    return fDetails ? fDetails->helpID : 0;
}

bool VWindow::SetHelpID(unsigned long id) {
    if (System::KeepsHelpIDs())
        return ::SetWindowContextHelpId(fHandle, id);
    GetDetails().helpID = id;
    return true;
}

bool VWindow::InvokeHelp() const {
    HELPINFO asked = {};
    asked.cbSize = sizeof asked;
    asked.iContextType = HELPINFO_WINDOW;
    asked.iCtrlId = static_cast<int>(GetWindowID());
    asked.hItemHandle = fHandle;
    asked.dwContextId = GetHelpID();
    return ::SendMessage(fHandle, WM_HELP, 0, reinterpret_cast<LPARAM>(&asked));
}

VPopupMenu* VWindow::GetCurrentPopupMenu() const {
    return fCurrentPopup;
}

bool VWindow::SetCurrentPopupMenu(VPopupMenu* menu) {
    fCurrentPopup = menu;
    return true;
}
