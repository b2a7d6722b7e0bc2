// The objects for the entries that a menu of the system has.
#include "vapplication/system.h"
#include "vmenu.h"
#include "vmenu/entries.h"
#include "winuser.h"

VString ReadMenuText(HMENU menu, unsigned int item, unsigned int flags) {
    const int length = ::GetMenuString(menu, item, nullptr, 0, flags);
    VString text("");
    if (char* buffer = length > 0 ? text.Lock(length + 1) : nullptr) {
        ::GetMenuString(menu, item, buffer, length + 1, flags);
        text.Unlock();
    }
    return text;
}

static UINT GetFirstItemType(HMENU menu) {
    MENUITEMINFO item = {};
    item.cbSize = sizeof item;
    item.fMask = MIIM_TYPE;
    return ::GetMenuItemInfo(menu, 0, true, &item) ? item.fType : 0;
}

void VMenu::ConstructChildren(bool handleNotOwned) {
    ConstructChildren(handleNotOwned, false, VResourceID(0), nullptr);
}

void VMenu::ConstructChildren(bool handleNotOwned, bool fromResource, const VResourceID& resource,
                              HINSTANCE module) {
    fHandleNotOwned = handleNotOwned;
    if (System::DescribesMenuItems()) {
        const UINT type = GetFirstItemType(fHandle);
        fRightJustify = type & MFT_RIGHTJUSTIFY;
        fRightOrder = type & MFT_RIGHTORDER;
    }
    const int count = ::GetMenuItemCount(fHandle);
    for (int i = 0; i < count; i++) {
        const HMENU submenu = ::GetSubMenu(fHandle, i);
        if (!submenu) {
            auto* item = new VMenuItem;
            item->fID = static_cast<unsigned short>(::GetMenuItemID(fHandle, i));
            if (item->fID)
                TakeMenuID(item->fID);
            item->fHandleNotOwned = handleNotOwned;
            Attach(item, i, true);
            continue;
        }
        auto* popup = new VPopupMenu(nullptr, false, submenu);
        Attach(popup, i, true);
        popup->fID = ReadPopupID(i, fromResource, resource, module);
        if (!popup->fID)
            popup->fID = TakeMenuID();
        popup->ConstructChildren(handleNotOwned, fromResource, resource, module);
        popup->fText = ReadMenuText(fHandle, i, MF_BYPOSITION);
    }
    if (!fID)
        fID = TakeMenuID();
}

unsigned short VMenu::ReadPopupID(int position, bool fromResource, const VResourceID& resource,
                                  HINSTANCE module) {
    if (System::DescribesMenuItems()) {
        MENUITEMINFO item = {};
        item.cbSize = sizeof item;
        item.fMask = MIIM_ID;
        return ::GetMenuItemInfo(fHandle, position, true, &item) ? LOWORD(item.wID) : 0;
    }
    // Older systems don't tell, but the resource does.
    if (!fromResource)
        return 0;
    if (!fTemplate)
        fTemplate = std::make_unique<VMenuTemplate>(resource, module);
    int depth = 1;
    for (const VObject* menu = GetParent(); menu && menu->IsDerivedFrom(VMenu::ClassID());
         menu = static_cast<const VMenu*>(menu)->GetParent())
        depth++;
    return fTemplate->FindID(depth, position);
}
