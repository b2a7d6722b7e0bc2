// Items that their owner draws. The control or the menu item itself is asked first, then the menus
// around that, and the window last.
#include "vcanvas.h"
#include "vform.h"
#include "vmenu.h"
#include "vwindow/dispatch.h"
#include "vwindowevent.h"
#include "winuser.h"

namespace {

// The control that a report is about: by its window where that is told, since IDs may occur twice.
template <class Item>
HWND FindControl(const VWindow& window, const Item& item) {
    if (item.CtlType == ODT_MENU)
        return nullptr;
    if constexpr (requires { item.hwndItem; })
        return item.hwndItem;
    else
        return item.CtlID ? ::GetDlgItem(window.GetHandle(), item.CtlID) : nullptr;
}

unsigned long ResolveItemData(HWND control, unsigned long itemData) {
    const VWindow* object = VGetWindow(control);
    return object ? object->GetItemUserData(itemData) : itemData;
}

// The structures of the system begin alike.
template <class Item>
void Describe(const VWindow& window, const Item& item, VDeleteItemEventData& data) {
    data.controlType = item.CtlType;
    data.control = FindControl(window, item);
    data.controlID = item.CtlID;
    data.itemID = item.itemID;
    data.itemData = ResolveItemData(data.control, item.itemData);
}

VEventGenerator* FindMenuObject(VWindow& window, unsigned int id) {
    VMenu* menu =
        window.IsDerivedFrom(VForm::ClassID()) ? static_cast<VForm&>(window).GetMenu() : nullptr;
    VMenu* popup = window.GetPopup();
    for (const VMenu* searched : {menu, popup})
        if (VMenuObject* found =
                searched ? searched->Find(static_cast<unsigned short>(id)) : nullptr)
            return found;
    return menu ? menu : popup;
}

VEventGenerator* FindTarget(VWindow& window, const VDeleteItemEventData& data) {
    if (data.controlType == ODT_MENU)
        return FindMenuObject(window, static_cast<unsigned int>(data.itemID));
    return VGetWindow(data.control);
}

VEventGenerator* FindEnclosing(const VEventGenerator* target) {
    if (!target->IsDerivedFrom(VMenuObject::ClassID()))
        return nullptr;
    VObject* parent = static_cast<const VMenuObject*>(target)->GetParent();
    return parent && parent->IsDerivedFrom(VMenuObject::ClassID())
               ? static_cast<VMenuObject*>(parent)
               : nullptr;
}

// Fires an event on all of them until one takes it. After each, the answer is taken over.
template <class TakeOver>
bool FireOnOwners(VWindow& window, VEventGenerator* target, VEventID event, VEventData& data,
                  TakeOver takeOver) {
    const VEventGenerator::Guard self(window);
    while (target) {
        const VEventGenerator::Guard targetLives(*target);
        const bool isTaken = target->CallEventHandler(event, target, &data);
        takeOver();
        if (isTaken || !self)
            return true;
        target = targetLives ? FindEnclosing(target) : nullptr;
    }
    const bool isTaken = window.CallEventHandler(event, &window, &data);
    takeOver();
    return isTaken || !self;
}

}  // namespace

bool VWindow::IgnoreDeleteItem() const {
    return false;
}

unsigned long VWindow::GetItemUserData(unsigned long itemData) const {
    return itemData;
}

bool VWindow::LocalProcessMeasureItem(const VMessage& message, long& result) {
    auto& item = *reinterpret_cast<MEASUREITEMSTRUCT*>(message.lParam);
    VMeasureItemEventData data;
    Describe(*this, item, data);
    data.itemWidth = item.itemWidth;
    data.itemHeight = item.itemHeight;
    const unsigned long itemData = data.itemData;
    if (!FireOnOwners(*this, FindTarget(*this, data), MeasureItemEvent, data, [&] {
            if (data.itemData != itemData)
                item.itemData = data.itemData;
            item.itemWidth = data.itemWidth;
            item.itemHeight = data.itemHeight;
        }))
        return DefaultProcess(message, result);
    result = true;
    return true;
}

bool VWindow::LocalProcessDrawItem(const VMessage& message, long& result) {
    const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(message.lParam);
    VDisplayCanvas canvas(item.hDC, false, this);
    VDrawItemEventData data;
    Describe(*this, item, data);
    data.action = item.itemAction;
    data.state = item.itemState;
    data.rectangle = item.rcItem;
    data.canvas = &canvas;
    if (!FireOnOwners(*this, FindTarget(*this, data), DrawItemEvent, data, [] {}))
        return DefaultProcess(message, result);
    result = data.result;
    return true;
}

bool VWindow::LocalProcessCompareItem(const VMessage& message, long& result) {
    const auto& items = *reinterpret_cast<const COMPAREITEMSTRUCT*>(message.lParam);
    VCompareItemEventData data;
    data.controlType = items.CtlType;
    data.controlID = items.CtlID;
    data.control = FindControl(*this, items);
    data.firstItemID = items.itemID1;
    data.firstItemData = ResolveItemData(data.control, items.itemData1);
    data.secondItemID = items.itemID2;
    data.secondItemData = ResolveItemData(data.control, items.itemData2);
    if (!FireOnOwners(*this, VGetWindow(data.control), CompareItemEvent, data, [] {}))
        return DefaultProcess(message, result);
    result = data.result;
    return true;
}

bool VWindow::LocalProcessDeleteItem(const VMessage& message, long& result) {
    const auto& item = *reinterpret_cast<const DELETEITEMSTRUCT*>(message.lParam);
    VDeleteItemEventData data;
    Describe(*this, item, data);
    VWindow* control = VGetWindow(data.control);
    if (!(control && control->IgnoreDeleteItem()) &&
        !FireOnOwners(*this, control, DeleteItemEvent, data, [] {}))
        return DefaultProcess(message, result);
    result = data.result;
    return true;
}
