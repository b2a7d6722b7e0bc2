#include "vmenu/selection.h"

#include "vmessage.h"
#include "winuser.h"

bool SelectMenuEntry(const VMenu& menu, const VMessage& message) {
    const auto* open =
        static_cast<const VMenu*>(menu.Find(message.GetMenuHandle(), VMenu::ClassID()));
    if (!open)
        return false;
    if (message.GetMenuFlags() & MF_POPUP) {
        // Submenus are told by their position.
        VPopupMenu* popup = open->GetPopupMenu(message.GetMenuID());
        return popup && (popup->OnSelected(true), true);
    }
    VMenuItem* item = open->GetItem(VResourceID(message.GetMenuID()), true);
    return item && (item->OnSelected(true), true);
}
