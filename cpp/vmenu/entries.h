// What the system and the program's resources tell of the entries of menus.
#pragma once

#include <vector>

#include "vmenu.h"
#include "vresourceid.h"
#include "vstring.h"

// IDs of menu entries and commands that nobody has chosen come from a number of the thread. Gives
// out the next one for 0, and otherwise the ID itself, above which it goes on then.
unsigned short TakeMenuID(unsigned short id = 0);

// The system's menu for a resource, from the program when there is no module, and the ID that it
// has.
HMENU LoadMenuResource(const VResourceID& resource, HINSTANCE& module);
unsigned short GetResourceMenuID(const VResourceID& resource);

// The text of an entry in a menu of the system, found by MF_BYPOSITION or MF_BYCOMMAND.
VString ReadMenuText(HMENU menu, unsigned int item, unsigned int flags);

// Fires SelectEvent on the entry that a WM_MENUSELECT tells of, in a menu or its submenus; whether
// there is such an entry.
bool SelectMenuEntry(const VMenu& menu, const VMessage& message);

// Clicks the item that a key stands for in the context menu of a window. Programs enable its items
// when the menu opens, so it is told that first.
bool ClickByKey(VPopupMenu& menu, VWindow& window, unsigned short id);

// What a menu resource tells of its entries that old systems don't: the IDs of those that open a
// submenu. Only extended resources have them.
class VMenuTemplate {
public:
    // From the program's resources when there is no module.
    VMenuTemplate(const VResourceID& resource, HINSTANCE module);

    // The ID of the first entry at a place among its siblings, the menu bar having the depth 1; 0
    // when there is none.
    unsigned short FindID(int depth, int position) const;

private:
    struct Item {
        int depth;
        int position;
        unsigned short id;
    };

    std::vector<Item> fItems;
};
