#include "vmenu/entries.h"

#include "vmessage.h"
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
