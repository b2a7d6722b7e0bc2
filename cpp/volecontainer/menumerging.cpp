// The menu bar that the form and its active object share. The object makes the bar; the form's
// menus are in it as they are, so that they go on working, and are taken out again before anybody
// destroys it.
#include <algorithm>
#include <vector>

#include "vmenu.h"
#include "volecontainer/frame.h"
#include "winuser.h"

// Tells whether the entry was added, which InsertMenus sums up. A popup goes in by its own handle,
// not as a copy, so it must leave the bar before the bar is destroyed.
static bool AppendEntry(HMENU shared, const VMenu& menu, int position, VNegotiatePosition group) {
    if (VPopupMenu* popup = menu.GetPopupMenu(position))
        return popup->GetNegotiatePosition() == group && popup->GetHandle() &&
               ::AppendMenu(shared, MF_POPUP, reinterpret_cast<UINT_PTR>(popup->GetHandle()),
                            popup->GetText().GetAnsiText());
    VMenuItem* item = menu.GetItem(position);
    if (!item || item->GetNegotiatePosition() != group)
        return false;
    const UINT state = (item->GetChecked() ? MF_CHECKED : 0) | (item->GetEnabled() ? 0 : MF_GRAYED);
    return ::AppendMenu(shared, state, item->GetID(), item->GetText().GetAnsiText());
}

// Fills the widths 0, 2 and 4. Two File entries, no Container entry and one Window entry give 2, 0
// and 1 there.
HRESULT Frame::InsertMenus(HMENU shared, OLEMENUGROUPWIDTHS* widths) {
    const VMenu* menu = fForm ? fForm->GetMenu() : nullptr;
    constexpr VNegotiatePosition kGroups[] = {
        VNegotiatePosition::File, VNegotiatePosition::Container, VNegotiatePosition::Window};
    // The popups may still be in an earlier bar, and fTakenIn has to start empty.
    TakeOutMenus();
    fSharedMenu = shared;
    LONG* width = widths->width;
    for (const VNegotiatePosition group : kGroups) {
        *width = 0;
        for (int i = 0; menu && i < menu->GetCount(); ++i)
            *width += AppendEntry(shared, *menu, i, group);
        width += 2;  // the object's own groups lie between
    }
    // Remembers the popups by handle, because their positions shift once the object inserts its
    // own menus.
    for (int i = 0; i < ::GetMenuItemCount(shared); ++i)
        fTakenIn.push_back(::GetSubMenu(shared, i));
    return S_OK;
}

HRESULT Frame::SetMenu(HMENU shared, HOLEMENU descriptor, HWND activeObject) {
    HWND window;
    if (FAILED(GetWindow(&window)) || (shared && !fOwner))
        return E_UNEXPECTED;
    if (!shared) {
        RestoreMenu();
        return S_OK;
    }
    // A bar that is already shown stays, and so does the form's own menu if it doesn't negotiate.
    if (fIsShared || !fNegotiatesMenus)
        return S_OK;
    fIsShared = true;
    fSharedMenu = shared;
    ::SetMenu(window, shared);
    return ::OleSetMenuDescriptor(descriptor, window, activeObject, nullptr, nullptr);
}

// The exchange restores the window's menu just once. Taking out the menus is done in either case,
// since InsertMenus may have run without SetMenu.
void Frame::RestoreMenu() {
    HWND window;
    if (std::exchange(fIsShared, false) && SUCCEEDED(GetWindow(&window))) {
        const VMenu* menu = fForm->GetMenu();
        ::SetMenu(window, menu ? menu->GetHandle() : nullptr);
        ::OleSetMenuDescriptor(nullptr, window, nullptr, nullptr, nullptr);
    }
    TakeOutMenus();
}

void Frame::TakeOutMenus() {
    const HMENU shared = std::exchange(fSharedMenu, nullptr);
    // Goes backwards so that a removal doesn't shift the positions still to come. RemoveMenu
    // detaches a popup without destroying it, as DeleteMenu would.
    for (int i = shared ? ::GetMenuItemCount(shared) : 0; i-- > 0;)
        if (const HMENU popup = ::GetSubMenu(shared, i); std::ranges::count(fTakenIn, popup))
            ::RemoveMenu(shared, i, MF_BYPOSITION);
    fTakenIn.clear();
}

HRESULT Frame::RemoveMenus(HMENU shared) {
    if (shared == fSharedMenu)
        TakeOutMenus();
    // Any popup still left is detached too, whoever put it in.
    for (int i = ::GetMenuItemCount(shared); i-- > 0;)
        if (::GetSubMenu(shared, i))
            ::RemoveMenu(shared, i, MF_BYPOSITION);
    return S_OK;
}
