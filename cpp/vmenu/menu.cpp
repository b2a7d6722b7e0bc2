#include "vapplication.h"
#include "vform.h"
#include "vmenu.h"
#include "vmenu/entries.h"
#include "vwindowevent.h"
#include "winuser.h"

// --- Making and ending ---

HMENU LoadMenuResource(const VResourceID& resource, HINSTANCE& module) {
    if (!module)
        module = VApplication::GetExecutableModule().GetHandle();
    return ::LoadMenu(module, resource.GetName());
}

unsigned short GetResourceMenuID(const VResourceID& resource) {
    const unsigned int number = resource.GetNumber();
    return number ? static_cast<unsigned short>(number) : TakeMenuID();
}

VMenu::VMenu() : VMenu(true, nullptr) {}

VMenu::VMenu(Unnumbered, HMENU handle) : VMenuObject(0, nullptr, nullptr), fHandle(handle) {
    SetEventHandler(InitMenuEvent, this, &VMenu::InitMenuEventHandler);
}

VMenu::VMenu(bool construct, HMENU handle) : VMenu(Unnumbered(), handle) {
    if (construct && handle)
        ConstructChildren(true);
    else if (construct)
        fHandle = ::CreateMenu();
    if (!fID)
        fID = TakeMenuID();
}

VMenu::VMenu(const VResourceID& resource, HINSTANCE module, bool loadAccelerators,
             bool appendShortcutText)
    : VMenu(Unnumbered(), LoadMenuResource(resource, module)) {
    fID = GetResourceMenuID(resource);
    if (!fHandle)
        return;
    ConstructChildren(false, true, resource, module);
    if (loadAccelerators)
        LoadAccelerators(resource, module, appendShortcutText);
}

void VMenu::LoadAccelerators(const VResourceID& resource, HINSTANCE module, bool appendText) {
    fAccelerators.Create(resource, module);
    if (appendText)
        fAccelerators.AppendToMenuItems(this);
}

VMenu::~VMenu() {
    VMenu::Destroy();
}

bool VMenu::Destroy() {
    if (VObject* form = GetParent(); form && form->IsDerivedFrom(VForm::ClassID()))
        static_cast<VForm*>(form)->ClearMenu();
    while (const int count = fChildren.GetCount()) {
        // The system would destroy menus of others with this one.
        VMenuObject* child = TakeOut(count - 1, !fHandleNotOwned);
        if (child->fDeletedWithParent)
            delete child;
    }
    if (fHandle && !fHandleNotOwned)
        ::DestroyMenu(fHandle);
    fHandle = nullptr;
    fAccelerators.Clear();
    return true;
}

void VMenu::Clear() {
    while (const int count = fChildren.GetCount()) {
        VMenuObject* child = fChildren[count - 1];
        if (child->IsDerivedFrom(VMenu::ClassID()))
            static_cast<VMenu*>(child)->Clear();
        TakeOut(count - 1, !fHandleNotOwned);
        delete child;
    }
}

bool VMenu::InitMenuEventHandler(VWindow*, VMessageEventData*) {
    CallEventHandler(InitializeEvent, this);
    return true;
}

// --- Finding entries ---

template <class Matches>
VMenuObject* VMenu::Search(const Matches& matches, unsigned long classID, bool recursive,
                           int* position, VObject** parent) const {
    for (int i = fChildren.GetCount() - 1; i >= 0; i--) {
        VMenuObject* child = fChildren[i];
        if (matches(*child) && (!classID || child->IsDerivedFrom(classID))) {
            if (position)
                *position = i;
            if (parent)
                *parent = const_cast<VMenu*>(this);
            return child;
        }
        if (!recursive || !child->IsDerivedFrom(VMenu::ClassID()))
            continue;
        if (VMenuObject* found =
                static_cast<VMenu*>(child)->Search(matches, classID, recursive, position, parent))
            return found;
    }
    return nullptr;
}

VMenuObject* VMenu::Find(unsigned short id, unsigned long classID, bool recursive, int* position,
                         VObject** parent) const {
    auto matches = [id](const VMenuObject& child) { return child.fID == id; };
    return Search(matches, classID, recursive, position, parent);
}

VMenuObject* VMenu::Find(const char* text, unsigned long classID, bool recursive, int* position,
                         VObject** parent) const {
    auto matches = [text](const VMenuObject& child) { return child.GetText() == text; };
    return Search(matches, classID, recursive, position, parent);
}

VMenuObject* VMenu::Find(HMENU handle, unsigned long classID, bool recursive, int* position,
                         VObject** parent) const {
    if (handle == fHandle) {
        if (position)
            *position = 0;
        if (parent)
            *parent = GetParent();
        return const_cast<VMenu*>(this);
    }
    auto matches = [handle](const VMenuObject& child) {
        return child.IsDerivedFrom(VMenu::ClassID()) &&
               static_cast<const VMenu&>(child).fHandle == handle;
    };
    return Search(matches, classID, recursive, position, parent);
}

int VMenu::IndexOf(const VMenuItem* item) const {
    return fChildren.Index(const_cast<VMenuItem*>(item));
}

int VMenu::IndexOf(const VPopupMenu* popup) const {
    return fChildren.Index(const_cast<VPopupMenu*>(popup));
}

template <class Entry>
static Entry* As(VMenuObject* object) {
    return object && object->IsDerivedFrom(Entry::ClassID()) ? static_cast<Entry*>(object)
                                                             : nullptr;
}

static unsigned short NumberOf(const VResourceID& id) {
    return static_cast<unsigned short>(id.GetNumber());
}

VMenuItem* VMenu::GetItem(int position) const {
    return As<VMenuItem>(fChildren[position]);
}

VMenuItem* VMenu::GetItem(const VResourceID& id, bool recursive) const {
    return As<VMenuItem>(Find(NumberOf(id), VMenuItem::ClassID(), recursive));
}

VMenuItem* VMenu::GetItem(const char* text, bool recursive) const {
    return As<VMenuItem>(Find(text, VMenuItem::ClassID(), recursive));
}

VPopupMenu* VMenu::GetPopupMenu(int position) const {
    return As<VPopupMenu>(fChildren[position]);
}

VPopupMenu* VMenu::GetPopupMenu(const VResourceID& id, bool recursive) const {
    return As<VPopupMenu>(Find(NumberOf(id), VPopupMenu::ClassID(), recursive));
}

VPopupMenu* VMenu::GetPopupMenu(const char* text, bool recursive) const {
    return As<VPopupMenu>(Find(text, VPopupMenu::ClassID(), recursive));
}

// --- Adding entries ---

// Right-justified and right-to-left menus are told by their first entry, which may become another
// one.
class VMenu::KeepFirstItemType {
public:
    explicit KeepFirstItemType(VMenu& menu)
        : fMenu(menu), fJustify(menu.fRightJustify), fOrder(menu.fRightOrder) {
        menu.SetRightJustify(false);
        menu.SetRightOrder(false);
    }
    KeepFirstItemType(const KeepFirstItemType&) = delete;
    KeepFirstItemType& operator=(const KeepFirstItemType&) = delete;
    ~KeepFirstItemType() {
        fMenu.SetRightJustify(fJustify);
        fMenu.SetRightOrder(fOrder);
    }

private:
    VMenu& fMenu;
    const bool fJustify;
    const bool fOrder;
};

void VMenu::Attach(VMenuObject* child, int position, bool owned) {
    if (owned)
        child->fDeletedWithParent = true;
    const int count = fChildren.GetCount();
    fChildren.Insert(position < 0 || position > count ? count : position, child);
    child->SetParent(this);
}

VMenuItem* VMenu::AddItem(VMenuItem* item, int position, bool owned) {
    if (VObject* former = item->GetParent())
        static_cast<VMenu*>(former)->RemoveItem(item);
    const KeepFirstItemType keep(*this);
    item->fDeletedWithParent |= owned;
    if (!item->fID) {
        item->fID = TakeMenuID();
        // The system has the lowest bits of its commands for itself.
        if (IsDerivedFrom(VSystemMenu::ClassID()) && item->fID % 16)
            item->fID = TakeMenuID((item->fID + 16) & ~15);
    }
    const VString text = item->GetText();
    UINT kind;
    const char* content;
    switch (item->GetType()) {
    case VMenuItemType::String:
        kind = MF_STRING;
        content = text.GetAnsiText();
        break;
    case VMenuItemType::Bitmap:
        kind = MF_BITMAP;
        content = reinterpret_cast<const char*>(item->GetBitmap().GetHandle());
        break;
    case VMenuItemType::OwnerDrawn:
        kind = MF_OWNERDRAW;
        content = static_cast<const char*>(item->GetUserData());
        break;
    default: return nullptr;
    }
    ::InsertMenu(fHandle, position, MF_BYPOSITION | kind, item->fID, content);
    Attach(item, position, owned);
    return item;
}

VPopupMenu* VMenu::AddPopup(VPopupMenu* popup, int position, bool owned) {
    const KeepFirstItemType keep(*this);
    ::InsertMenu(fHandle, position, MF_BYPOSITION | MF_POPUP,
                 reinterpret_cast<UINT_PTR>(popup->fHandle), popup->GetText().GetAnsiText());
    Attach(popup, position, owned);
    return popup;
}

VMenuItem* VMenu::AddSeparator(int position) {
    ::InsertMenu(fHandle, position, MF_BYPOSITION | MF_SEPARATOR, 0, nullptr);
    auto* item = new VMenuItem;
    Attach(item, position, true);
    return item;
}

// --- Removing entries ---

// Takes an entry off the list and lets it know.
VMenuObject* VMenu::Detach(int position) {
    VMenuObject* child = fChildren.RemoveAt(position);
    if (!child)
        return nullptr;
    if (VPopupMenu* popup = As<VPopupMenu>(child))
        popup->OnRemovedFromParent(this);
    child->SetParent(nullptr);
    return child;
}

VMenuObject* VMenu::TakeOut(int position, bool fromSystem) {
    VMenuObject* child = position < 0 ? nullptr : fChildren[position];
    if (!child)
        return nullptr;
    child->GetText();  // which only the menu may have
    if (fromSystem) {
        ::RemoveMenu(fHandle, position, MF_BYPOSITION);
        if (position == 0) {
            if (std::exchange(fRightJustify, false))
                SetRightJustify(true);
            if (std::exchange(fRightOrder, false))
                SetRightOrder(true);
        }
    }
    return Detach(position);
}

VMenuItem* VMenu::RemoveItem(int position) {
    return As<VMenuItem>(TakeOut(position, !fHandleNotOwned));
}

VPopupMenu* VMenu::RemovePopup(int position) {
    return As<VPopupMenu>(TakeOut(position, !fHandleNotOwned));
}

// An entry that the application has put into somebody else's menu goes from there as well.
VMenuObject* VMenu::TakeOut(const VResourceID& id, unsigned long classID, bool recursive) {
    int position;
    VObject* menu;
    const VMenuObject* found = Find(NumberOf(id), classID, recursive, &position, &menu);
    return found ? static_cast<VMenu*>(menu)->TakeOut(position, !found->fHandleNotOwned) : nullptr;
}

VMenuItem* VMenu::RemoveItem(const VResourceID& id, bool recursive) {
    return As<VMenuItem>(TakeOut(id, VMenuItem::ClassID(), recursive));
}

VPopupMenu* VMenu::RemovePopup(const VResourceID& id, bool recursive) {
    return As<VPopupMenu>(TakeOut(id, VPopupMenu::ClassID(), recursive));
}

VMenuItem* VMenu::RemoveItem(VMenuItem* item, bool recursive) {
    const int position = IndexOf(item);
    return position >= 0 ? RemoveItem(position)
           : recursive   ? RemoveItem(VResourceID(item->fID), true)
                         : nullptr;
}

VPopupMenu* VMenu::RemovePopup(VPopupMenu* popup, bool recursive) {
    const int position = IndexOf(popup);
    return position >= 0 ? RemovePopup(position)
           : recursive   ? RemovePopup(VResourceID(popup->fID), true)
                         : nullptr;
}
