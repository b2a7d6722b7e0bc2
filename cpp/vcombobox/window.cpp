// The window of a combo box, and the windows of the system inside it.

#include <vector>

#include "vapplication/system.h"
#include "vcombobox.h"
#include "vcombobox/data.h"
#include "vlocale.h"
#include "vmessage.h"
#include "winuser.h"

// --- Its children ---

bool VComboBox::AttachToWindow(HWND handle, bool ownsWindow, bool subclass) {
    if (!VItemBox::AttachToWindow(handle, ownsWindow, subclass))
        return false;
    constexpr POINT kInField{5, 5};
    const HWND field = ::ChildWindowFromPoint(handle, kInField);
    if (field && field != handle)
        Subclass(fField, field);
    for (HWND child = ::GetWindow(handle, GW_CHILD); child && !fList.window;
         child = ::GetWindow(child, GW_HWNDNEXT))
        if (child != fField.window)
            Subclass(fList, child);
    return true;
}

void VComboBox::Subclass(Child& child, HWND window) {
    child.window = window;
    child.procedure = reinterpret_cast<VCallbackProc>(
        ::SetWindowLong(window, GWL_WNDPROC, reinterpret_cast<long>(ChildProcedure)));
}

void VComboBox::ReleaseChildren() {
    for (Child* child : {&fList, &fField}) {
        if (::IsWindow(child->window) &&
            ::GetWindowLong(child->window, GWL_WNDPROC) == reinterpret_cast<long>(ChildProcedure))
            ::SetWindowLong(child->window, GWL_WNDPROC, reinterpret_cast<long>(child->procedure));
        *child = {};
    }
}

HWND VComboBox::DetachFromWindow() {
    ReleaseChildren();
    return VItemBox::DetachFromWindow();
}

// The menu and the right button belong to the combo box as a whole.
long VComboBox::ChildProcedure(HWND child, UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND parent = ::GetParent(child);
    VWindow* object = VGetWindow(parent);
    if (!object || !object->IsDerivedFrom(VComboBox::ClassID()))
        return ::DefWindowProc(child, message, wParam, lParam);
    const auto& box = *static_cast<VComboBox*>(object);
    const bool isField = child == box.fField.window;
    const VCallbackProc procedure = isField ? box.fField.procedure : box.fList.procedure;

    if (message == WM_RBUTTONUP) {
        POINT place{static_cast<short>(LOWORD(lParam)), static_cast<short>(HIWORD(lParam))};
        ::MapWindowPoints(child, parent, &place, 1);
        if (!::SendMessage(parent, message, wParam, MAKELONG(place.x, place.y)))
            return 0;
    } else if (message == WM_CONTEXTMENU && isField) {
        if (::SendMessage(parent, message, reinterpret_cast<WPARAM>(parent), lParam) == 1)
            return 0;
    }
    return procedure ? ::CallWindowProc(procedure, child, message, wParam, lParam)
                     : ::DefWindowProc(child, message, wParam, lParam);
}

// Tells the field that it may go on with a right button that nobody has taken.
bool VComboBox::DefaultProcess(const VMessage& message, long& result) {
    if (message.message != WM_RBUTTONUP || !fField.window)
        return VItemBox::DefaultProcess(message, result);
    result = 1;
    return true;
}

// --- Creating and moving ---

// The field is where text is composed.
void VComboBox::BeginWindow() {
    const Guard self(*this);
    VItemBox::BeginWindow();
    if (!self)
        return;
    DestroyInputContext(GetHandle());
    CreateInputContext(fField.window);
}

bool VComboBox::MakeWindow(VWindow* parent, unsigned int id, const char* className,
                           const char* text, const VRect& rectangle, VStyle style,
                           VStyle extendedStyle, void* data) {
    fDropDownHeight = rectangle.height;
    return VItemBox::MakeWindow(parent, id, className, text, rectangle, style, extendedStyle, data);
}

// The system may tell the height of the field alone, and take what it is given for that with the
// open list.
VRect VComboBox::WithDropDownHeight(const VRect& rectangle) const {
    VRect place = rectangle;
    if (System::TakesDropDownHeights() && fDropDownHeight > 0 &&
        rectangle.height == GetRectangle().height)
        place.height = fDropDownHeight;
    return place;
}

bool VComboBox::Move(const VRect& rectangle, bool repaint) {
    const VRect place = WithDropDownHeight(rectangle);
    fDropDownHeight = place.height;
    return VItemBox::Move(place, repaint);
}

bool VComboBox::Move(const VRect& rectangle, void*& moves) {
    const VRect place = WithDropDownHeight(rectangle);
    fDropDownHeight = place.height;
    return VItemBox::Move(place, moves);
}

bool VComboBox::Move(const VPoint& corner, bool repaint) {
    return VItemBox::Move(corner, repaint);
}

bool VComboBox::Move(const VPoint& corner, void*& moves) {
    return VItemBox::Move(corner, moves);
}

bool VComboBox::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    if (!GetHandle())
        return false;
    const bool isDroppedDown = GetDroppedDown();
    const VRange marked = GetEditSelection();
    const int selected = GetSelected();
    const bool isExtended = GetExtendedUI();
    const VString text = GetText();
    const VLocaleID locale = GetLocale();
    struct Item {
        VString text;
        void* data;
        int height;
    };
    std::vector<Item> items;
    const int count = GetCount();
    for (int i = 0; i < count; ++i) {
        items.push_back({GetText(i), GetRealUserData(i), GetHeight(i)});
        SetRealUserData(i, nullptr);
    }
    const Guard self(*this);
    if (!RemoveItems() || !GetHandle())
        return false;

    const DataBinding::Loading loading(fLookup.get());
    const bool isCloned = VItemBox::CloneWindow(style, extendedStyle, data);
    if (!self || !GetHandle())
        return isCloned;
    SetLocale(locale);
    for (const Item& item : items) {
        const int added =
            Send(CB_INSERTSTRING, -1, reinterpret_cast<LPARAM>(item.text.GetAnsiText()));
        SetRealUserData(added, item.data);
        if (item.height != GetHeight(added))
            SetHeight(added, item.height);
    }
    SetTextLimit(fTextLimit);
    SelectItem(selected);
    if (self && GetText() != text)  // typed, and no item's
        VItemBox::SetText(text);
    if (!self)
        return false;
    SetEditSelection(marked);
    SetExtendedUI(isExtended);
    if (isDroppedDown)
        SetDroppedDown(true);
    return isCloned;
}
