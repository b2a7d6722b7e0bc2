#include "vapplication/system.h"
#include "vmenu.h"
#include "vmenu/entries.h"
#include "vmessage.h"
#include "vvalues.h"
#include "vwindow.h"
#include "winuser.h"

VPopupMenu::VPopupMenu(const char* text, bool create, HMENU handle) : VMenu(Unnumbered(), handle) {
    if (text)
        fText = text;
    if (!create)
        return;
    if (!handle)
        fHandle = ::CreatePopupMenu();
    fID = TakeMenuID();
    if (handle)
        ConstructChildren(true);
}

VPopupMenu::VPopupMenu(const VResourceID& resource, HINSTANCE module, bool loadAccelerators,
                       bool appendShortcutText)
    : VMenu(Unnumbered(), nullptr) {
    fID = GetResourceMenuID(resource);
    fResourceMenu = LoadMenuResource(resource, module);
    if (!fResourceMenu)
        return;
    fHandle = ::GetSubMenu(fResourceMenu, 0);
    ConstructChildren(false, true, resource, module);
    if (loadAccelerators)
        LoadAccelerators(resource, module, appendShortcutText);
}

VPopupMenu::~VPopupMenu() {
    VPopupMenu::Destroy();
}

bool VPopupMenu::Destroy() {
    while (VMenu* parent = fParentMenus[fParentMenus.GetCount() - 1]) {
        parent->RemovePopup(this);
        fParentMenus.Remove(parent);
    }
    VMenu::Destroy();
    if (const HMENU whole = std::exchange(fResourceMenu, nullptr))
        ::DestroyMenu(whole);
    return true;
}

bool VPopupMenu::SetParent(VObject* parent) {
    if (parent && parent->IsDerivedFrom(VMenu::ClassID()))
        fParentMenus.Append(parent);
    return VMenu::SetParent(parent);
}

bool VPopupMenu::OnRemovedFromParent(VMenu* menu) {
    fParentMenus.Remove(menu);
    return true;
}

bool VPopupMenu::SetText(const VString& text) {
    VMenu::SetText(text);
    const auto* menu = static_cast<const VMenu*>(GetParent());
    if (!menu)
        return true;
    MENUITEMINFO item = {};
    item.cbSize = sizeof item;
    item.fMask = MIIM_TYPE | MIIM_SUBMENU;
    const auto id = reinterpret_cast<UINT_PTR>(fHandle);
    if (!::GetMenuItemInfo(menu->GetHandle(), id, false, &item))
        return false;
    item.dwTypeData = const_cast<char*>(text.GetAnsiText());
    item.cch = static_cast<UINT>(text.GetAnsiSize());
    item.hSubMenu = fHandle;
    return ::SetMenuItemInfo(menu->GetHandle(), id, false, &item);
}

bool VPopupMenu::OnSelected(bool) {
    return CallEventHandler(SelectEvent, this);
}

// --- Opening it ---

namespace {

constexpr WPARAM kNobodysChoice = 0xFFFF;

void Process(VWindow& window, UINT command, WPARAM wParam, LPARAM lParam) {
    long result = 0;
    window.ProcessMessage(VMessage(command, wParam, lParam), result);
}

bool TakeCommand(HWND window, MSG& message) {
    if (!::PeekMessage(&message, window, WM_COMMAND, WM_COMMAND, PM_REMOVE))
        return false;
    if (message.message != WM_QUIT)  // which comes whatever is asked for
        return true;
    ::PostQuitMessage(static_cast<int>(message.wParam));
    return false;
}

}  // namespace

bool VPopupMenu::Track(VWindow* owner, const VPoint* point, short* selected, bool dispatch) {
    return Track(owner, point, selected, dispatch ? owner : nullptr, WM_COMMAND);
}

bool VPopupMenu::Track(VWindow* owner, const VPoint* point, short* selected, VWindow* receiver,
                       unsigned int command) {
    if (selected)
        *selected = -1;
    const HWND window = owner ? owner->GetHandle() : nullptr;
    if (!window || !fHandle)
        return false;
    POINT place = {};
    if (point)
        place = point->GetPOINT();
    else
        ::GetCursorPos(&place);

    const Guard self(*this);
    const Guard ownerLives(*owner);
    const Guard receiverLives(receiver ? *receiver : *owner);
    owner->SetCurrentPopupMenu(this);
    if (System::ReturnsMenuCommands()) {
        const auto chosen = static_cast<short>(::TrackPopupMenu(
            fHandle, TPM_RETURNCMD | TPM_RIGHTBUTTON, place.x, place.y, 0, window, nullptr));
        // IDs from 0x8000 up become negative, and the upper word of the message 0xFFFF.
        if (chosen && chosen != -1 && receiver && receiverLives)
            Process(*receiver, command, static_cast<uint32_t>(chosen), 0);
        if (selected)
            *selected = chosen;
    } else {
        // The menu posts its command. A thread that waits for this one's answer mustn't wait as
        // long as it is open, and no older command may be taken for the chosen one.
        if (::InSendMessage())
            ::ReplyMessage(true);
        MSG message;
        while (ownerLives && TakeCommand(window, message))
            Process(*owner, WM_COMMAND, message.wParam, message.lParam);
        if (!self || !ownerLives)
            return true;
        ::TrackPopupMenu(fHandle, TPM_RIGHTBUTTON, place.x, place.y, 0, window, nullptr);
        if (TakeCommand(window, message)) {
            const WORD chosen = LOWORD(message.wParam);
            if (selected)
                *selected = static_cast<short>(chosen);
            if (chosen && chosen != kNobodysChoice && receiver && receiverLives)
                Process(*receiver, command, message.wParam, message.lParam);
        }
    }
    if (ownerLives)
        owner->SetCurrentPopupMenu(nullptr);
    if (self && ::IsWindow(window))
        CallEventHandler(CloseEvent, this);
    return true;
}

// --- The menu of a caption ---

VSystemMenu::VSystemMenu(VWindow* window, HMENU handle)
    : VPopupMenu(nullptr, false, handle), fWindow(window) {
    if (handle)
        ConstructChildren(true);
    fHandleNotOwned = true;
}

VSystemMenu::~VSystemMenu() = default;

bool VSystemMenu::Track(VWindow* owner, const VPoint* point, short* selected, bool dispatch) {
    if (selected)
        *selected = -1;
    return fWindow &&
           VPopupMenu::Track(owner, point, selected, dispatch ? fWindow : nullptr, WM_SYSCOMMAND);
}
