#include "vmenu/entries.h"

#include "vmessage.h"
#include "vwindow.h"
#include "vwindowevent.h"
#include "winuser.h"

bool SelectMenuEntry(const VMenu& menu, const VMessage& message) {
    if (message.GetMenuFlags() & MF_POPUP) {
        // Submenus are told by their position, and may be in the bar of an object just now.
        const HMENU submenu = ::GetSubMenu(message.GetMenuHandle(), message.GetMenuID());
        auto* popup = static_cast<VPopupMenu*>(menu.Find(submenu, VPopupMenu::ClassID()));
        return submenu && popup && (popup->OnSelected(true), true);
    }
    const auto* open =
        static_cast<const VMenu*>(menu.Find(message.GetMenuHandle(), VMenu::ClassID()));
    VMenuItem* item = open ? open->GetItem(VResourceID(message.GetMenuID()), true) : nullptr;
    return item && (item->OnSelected(true), true);
}

bool ClickByKey(VPopupMenu& menu, VWindow& window, unsigned short id) {
    const VEventGenerator::Guard lives(menu);
    VMessageEventData opens(VMessage(WM_INITMENUPOPUP, reinterpret_cast<WPARAM>(menu.GetHandle())));
    menu.CallEventHandler(InitPopupMenuEvent, &window, &opens);
    VMenuItem* item = lives ? menu.GetItem(VResourceID(id), true) : nullptr;
    return item && item->GetEnabled() && item->OnClick();
}
