// The form's menus, and the keys that do the same.
#include "vform.h"
#include "vmenu.h"
#include "vmenu/entries.h"
#include "vmessage.h"
#include "vwindowevent.h"
#include "winuser.h"

VMenu* VForm::GetMenu() const {
    return fMenu;
}

// The window comes last: it gets another size, and handlers of that may delete the form.
bool VForm::SetMenu(VMenu* menu) {
    VMenu* former = fMenu;
    fMenu = menu;
    if (former && former != menu)
        former->SetParent(nullptr);
    if (menu) {
        const VAcceleratorTable accelerators = menu->GetAcceleratorTable();
        if (accelerators.GetHandle())
            SetAcceleratorTable(accelerators, true);
        menu->SetParent(this);
    }
    const Guard self(*this);
    const bool isSet =
        (!menu && !GetValid()) || ::SetMenu(GetHandle(), menu ? menu->GetHandle() : nullptr);
    if (self && GetHandle())
        LayOut();
    return isSet;
}

VMenu* VForm::ClearMenu() {
    VMenu* menu = fMenu;
    if (!menu)
        return nullptr;
    fMenu = nullptr;
    menu->SetParent(nullptr);
    if (GetValid())
        ::SetMenu(GetHandle(), nullptr);
    return menu;
}

bool VForm::UpdateMenu() {
    return !fMenu || ::DrawMenuBar(GetHandle());
}

VSystemMenu* VForm::GetSystemMenu() {
    if (!fSystemMenu)
        if (const HMENU handle = ::GetSystemMenu(GetHandle(), false))
            fSystemMenu = new VSystemMenu(this, handle);
    return fSystemMenu;
}

bool VForm::ResetSystemMenu() {
    if (!fSystemMenu)
        return true;
    delete std::exchange(fSystemMenu, nullptr);
    if (GetValid())
        ::GetSystemMenu(GetHandle(), true);
    return true;
}

// --- Accelerators ---

VAcceleratorTable VForm::GetAcceleratorTable() const {
    return fAccelerators ? *fAccelerators : VAcceleratorTable();
}

bool VForm::SetAcceleratorTable(const VAcceleratorTable& table, bool add) {
    if (!fAccelerators)
        fAccelerators = std::make_unique<VAcceleratorTable>(table);
    else if (add)
        fAccelerators->Add(table);
    else
        *fAccelerators = table;
    return true;
}

bool VForm::FilterMessage(VMessage& message, bool& swallow) {
    if (fAccelerators && fAccelerators->GetHandle() && GetEnabled()) {
        MSG translated = message.GetMSG();
        if (::TranslateAccelerator(GetHandle(), fAccelerators->GetHandle(), &translated)) {
            swallow = true;
            return true;
        }
    }
    return VWindow::FilterMessage(message, swallow);
}

// --- What menus tell ---

bool VForm::CommandEventHandler(VForm*, VMessageEventData* data) {
    const VMessage& message = data->message;
    constexpr VNotify kAccelerator = 1;  // 0 is a menu
    if (message.GetControlHandle() || message.GetCommandCode() > kAccelerator || !fMenu)
        return false;
    VMenuItem* item = fMenu->GetItem(VResourceID(message.GetControlID()), true);
    // The system doesn't see what is gray in menus that aren't shown at the moment.
    if (!item || (message.GetCommandCode() == kAccelerator && !item->GetEnabled()))
        return false;
    return item->OnClick();
}

bool VForm::SystemCommandEventHandler(VForm*, VMessageEventData* data) {
    // The system keeps something of its own in the lowest bits.
    const auto id = static_cast<unsigned short>(data->message.wParam & 0xFFF0);
    VMenuObject* found = fSystemMenu ? fSystemMenu->Find(id) : nullptr;
    return found && found->IsDerivedFrom(VMenuItem::ClassID()) &&
           static_cast<VMenuItem*>(found)->OnClick();
}

bool VForm::InitMenuEventHandler(VForm*, VMessageEventData* data) {
    // An object that is active in the form has put the menus into a bar of its own.
    const auto bar = reinterpret_cast<HMENU>(data->message.wParam);
    if (!fMenu || (fMenu->GetHandle() != bar && ::GetMenu(GetHandle()) != bar))
        return false;
    fMenu->CallEventHandler(InitMenuEvent, this, data);
    return true;
}

bool VForm::InitPopupMenuEventHandler(VForm*, VMessageEventData* data) {
    const auto handle = reinterpret_cast<HMENU>(data->message.wParam);
    for (const VMenu* menu : {static_cast<VMenu*>(fSystemMenu), static_cast<VMenu*>(fMenu)})
        if (VMenuObject* popup = menu ? menu->Find(handle, VPopupMenu::ClassID()) : nullptr) {
            popup->CallEventHandler(InitPopupMenuEvent, this, data);
            return true;
        }
    return false;
}

bool VForm::MenuSelectEventHandler(VForm*, VMessageEventData* data) {
    if (data->message.GetMenuClosed())
        return false;
    return (fMenu && SelectMenuEntry(*fMenu, data->message)) ||
           (fSystemMenu && SelectMenuEntry(*fSystemMenu, data->message));
}
