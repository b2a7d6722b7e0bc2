#include "vapplication/system.h"
#include "vmenu.h"
#include "vmenu/entries.h"
#include "winuser.h"

VMenuItem::VMenuItem(unsigned short id, const char* text, const char* hintText, VMenuItemType type)
    : VMenuObject(id, text, hintText), fType(type) {}

VMenuItem::~VMenuItem() {
    if (VMenu* menu = GetMenu())
        menu->RemoveItem(this);
}

VMenu* VMenuItem::GetMenu() const {
    return static_cast<VMenu*>(GetParent());
}

bool VMenuItem::OnClick() {
    return CallEventHandler(ClickEvent, this);
}

bool VMenuItem::OnSelected(bool) {
    return CallEventHandler(SelectEvent, this);
}

// --- What it shows ---

VString VMenuItem::GetText() const {
    const VMenu* menu = GetMenu();
    if (fText.GetNull() && menu && menu->GetHandle())
        fText = ReadMenuText(menu->GetHandle(), fID, MF_BYCOMMAND);
    return fText;
}

bool VMenuItem::SetText(const VString& text) {
    VMenuObject::SetText(text);
    const VMenu* menu = GetMenu();
    if (!menu)
        return true;
    if (!System::KeepsMenuItemTypes()) {
        const UINT state = ::GetMenuState(menu->GetHandle(), fID, MF_BYCOMMAND);
        return ::ModifyMenu(menu->GetHandle(), fID, state, fID, text.GetAnsiText());
    }
    MENUITEMINFO item = {};
    item.cbSize = sizeof item;
    item.fMask = MIIM_TYPE;
    if (!::GetMenuItemInfo(menu->GetHandle(), fID, false, &item))
        return false;
    item.dwTypeData = const_cast<char*>(text.GetAnsiText());
    item.cch = static_cast<UINT>(text.GetAnsiSize());
    return ::SetMenuItemInfo(menu->GetHandle(), fID, false, &item);
}

static bool Modify(const VMenu& menu, unsigned short id, UINT kind, const void* content) {
    return ::ModifyMenu(menu.GetHandle(), id, MF_BYCOMMAND | kind, id,
                        static_cast<const char*>(content));
}

bool VMenuItem::SetType(VMenuItemType type) {
    fType = type;
    const VMenu* menu = GetMenu();
    if (!menu)
        return true;
    switch (type) {
    case VMenuItemType::String: return Modify(*menu, fID, MF_STRING, fText.GetAnsiText());
    case VMenuItemType::Bitmap: return Modify(*menu, fID, MF_BITMAP, fBitmap.GetHandle());
    case VMenuItemType::OwnerDrawn: return Modify(*menu, fID, MF_OWNERDRAW, GetUserData());
    }
    return false;
}

bool VMenuItem::SetBitmap(const VBitmap& bitmap) {
    fBitmap = bitmap;
    const VMenu* menu = GetMenu();
    return fType != VMenuItemType::Bitmap || !menu ||
           Modify(*menu, fID, MF_BITMAP, bitmap.GetHandle());
}

bool VMenuItem::SetMarks() {
    const VMenu* menu = GetMenu();
    return !menu || ::SetMenuItemBitmaps(menu->GetHandle(), fID, MF_BYCOMMAND,
                                         fUncheckedBitmap.GetHandle(), fCheckedBitmap.GetHandle());
}

bool VMenuItem::SetCheckedBitmap(const VBitmap& bitmap) {
    fCheckedBitmap = bitmap;
    return SetMarks();
}

bool VMenuItem::SetUncheckedBitmap(const VBitmap& bitmap) {
    fUncheckedBitmap = bitmap;
    return SetMarks();
}

// --- Its state ---

bool VMenuItem::GetGrayed() const {
    const VMenu* menu = GetMenu();
    return menu && menu->IsItemGrayed(menu->IndexOf(this));
}

bool VMenuItem::SetGrayed(bool gray) {
    VMenu* menu = GetMenu();
    return menu && menu->GrayItem(gray, menu->IndexOf(this));
}

bool VMenuItem::GetChecked() const {
    const VMenu* menu = GetMenu();
    return menu && menu->IsItemChecked(menu->IndexOf(this));
}

bool VMenuItem::SetChecked(bool check, bool exclusive) {
    VMenu* menu = GetMenu();
    return menu && menu->CheckItem(check, menu->IndexOf(this), exclusive);
}

bool VMenuItem::GetEnabled() const {
    const VMenu* menu = GetMenu();
    return menu && menu->IsItemEnabled(menu->IndexOf(this));
}

bool VMenuItem::SetEnabled(bool enable, bool gray) {
    if (VMenu* menu = GetMenu())
        menu->EnableItem(enable, menu->IndexOf(this), gray);
    return true;
}

static bool ReadState(const VMenu* menu, unsigned short id, MENUITEMINFO& item) {
    item = {};
    item.cbSize = sizeof item;
    item.fMask = MIIM_STATE;
    return menu && System::DescribesMenuItems() &&
           ::GetMenuItemInfo(menu->GetHandle(), id, false, &item);
}

bool VMenuItem::GetDefault() const {
    MENUITEMINFO item;
    return ReadState(GetMenu(), fID, item) && item.fState & MFS_DEFAULT;
}

bool VMenuItem::SetDefault(bool on) {
    MENUITEMINFO item;
    if (!ReadState(GetMenu(), fID, item))
        return false;
    item.fState = on ? item.fState | MFS_DEFAULT : item.fState & ~MFS_DEFAULT;
    return ::SetMenuItemInfo(GetMenu()->GetHandle(), fID, false, &item);
}
