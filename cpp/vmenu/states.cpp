// What the entries of a menu look like. The system's menu keeps that.
#include <string>

#include "vapplication/system.h"
#include "vmenu.h"
#include "winuser.h"

static constexpr UINT kNoEntry = 0xFFFFFFFF;

// The menu that holds an item, and where; null when there is no such item.
static VMenu* FindItem(const VMenu& menu, const VResourceID& id, bool recursive, int& position) {
    VObject* parent = nullptr;
    menu.Find(static_cast<unsigned short>(id.GetNumber()), VMenuItem::ClassID(), recursive,
              &position, &parent);
    return static_cast<VMenu*>(parent);
}

static bool Enable(HMENU menu, int position, UINT flags) {
    return static_cast<UINT>(::EnableMenuItem(menu, position, MF_BYPOSITION | flags)) != kNoEntry;
}

static bool Check(HMENU menu, int position, bool check) {
    const UINT flags = MF_BYPOSITION | (check ? MF_CHECKED : MF_UNCHECKED);
    return ::CheckMenuItem(menu, position, flags) != kNoEntry;
}

bool VMenu::GrayItem(bool gray, int position) {
    return Enable(fHandle, position, gray ? MF_DISABLED | MF_GRAYED : MF_ENABLED);
}

bool VMenu::GrayItem(bool gray, const VResourceID& id, bool recursive) {
    int position;
    VMenu* menu = FindItem(*this, id, recursive, position);
    return menu && menu->GrayItem(gray, position);
}

bool VMenu::EnableItem(bool enable, int position, bool gray) {
    return Enable(fHandle, position, enable ? MF_ENABLED : MF_DISABLED | (gray ? MF_GRAYED : 0));
}

bool VMenu::EnableItem(bool enable, const VResourceID& id, bool recursive, bool gray) {
    int position;
    VMenu* menu = FindItem(*this, id, recursive, position);
    return menu && menu->EnableItem(enable, position, gray);
}

bool VMenu::CheckItem(bool check, int position, bool exclusive) {
    if (!Check(fHandle, position, check))
        return false;
    const int count = exclusive ? ::GetMenuItemCount(fHandle) : 0;
    for (int i = 0; i < count; i++)
        if (i != position)
            Check(fHandle, i, false);
    return true;
}

bool VMenu::CheckItem(bool check, const VResourceID& id, bool exclusive, bool recursive) {
    int position;
    VMenu* menu = FindItem(*this, id, recursive, position);
    return menu && menu->CheckItem(check, position, exclusive);
}

// An entry's flags; none of those looked for when there is no entry.
static UINT GetState(HMENU menu, int position, UINT without = 0) {
    const UINT state = ::GetMenuState(menu, position, MF_BYPOSITION);
    return state == kNoEntry ? without : state;
}

bool VMenu::IsItemChecked(int position) const {
    return GetState(fHandle, position) & MF_CHECKED;
}

bool VMenu::IsItemGrayed(int position) const {
    return GetState(fHandle, position) & MF_GRAYED;
}

bool VMenu::IsItemEnabled(int position) const {
    return !(GetState(fHandle, position, MF_DISABLED) & MF_DISABLED);
}

bool VMenu::IsItemChecked(const VResourceID& id, bool recursive) const {
    int position;
    const VMenu* menu = FindItem(*this, id, recursive, position);
    return menu && menu->IsItemChecked(position);
}

bool VMenu::IsItemGrayed(const VResourceID& id, bool recursive) const {
    int position;
    const VMenu* menu = FindItem(*this, id, recursive, position);
    return menu && menu->IsItemGrayed(position);
}

bool VMenu::IsItemEnabled(const VResourceID& id, bool recursive) const {
    int position;
    const VMenu* menu = FindItem(*this, id, recursive, position);
    return menu && menu->IsItemEnabled(position);
}

// --- The whole menu ---

bool VMenu::SetHelpID(unsigned long id) {
    return ::SetMenuContextHelpId(fHandle, static_cast<DWORD>(id));
}

unsigned long VMenu::GetHelpID() const {
    return ::GetMenuContextHelpId(fHandle);
}

VAcceleratorTable VMenu::GetAcceleratorTable() const {
    return fAccelerators;
}

bool VMenu::SetAcceleratorTable(const VAcceleratorTable& table, bool add) {
    if (add && fAccelerators.GetHandle())
        fAccelerators.Add(table);
    else
        fAccelerators = table;
    return true;
}

bool VMenu::SetFirstItemType(bool& setting, unsigned int type, bool on) {
    if (!System::DescribesMenuItems())
        return false;
    if (setting == on)
        return true;
    setting = on;
    MENUITEMINFO item = {};
    item.cbSize = sizeof item;
    item.fMask = MIIM_TYPE;
    ::GetMenuItemInfo(fHandle, 0, true, &item);
    std::string text(++item.cch, '\0');
    item.dwTypeData = text.data();
    ::GetMenuItemInfo(fHandle, 0, true, &item);
    item.fType = on ? item.fType | type : item.fType & ~type;
    ::SetMenuItemInfo(fHandle, 0, true, &item);
    return true;
}

bool VMenu::SetRightJustify(bool on) {
    return SetFirstItemType(fRightJustify, MFT_RIGHTJUSTIFY, on);
}

bool VMenu::SetRightOrder(bool on) {
    // An order that ends takes a place at the right with it that only it had brought.
    const unsigned int justified = on || fRightJustify ? 0 : MFT_RIGHTJUSTIFY;
    return SetFirstItemType(fRightOrder, MFT_RIGHTORDER | justified, on);
}
