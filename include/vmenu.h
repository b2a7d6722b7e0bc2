// Menus, and the keys that do the same as their items.
//
//     VMenu menu(VResourceID(kOrderMenu), nullptr, true, true);
//     menu.GetItem(VResourceID(kSave), true)->SetEventHandler(ClickEvent, this, &OrderForm::Save);
//     form.SetMenu(&menu);
#pragma once

#include <memory>
#include <type_traits>

#include "vbitmap.h"
#include "vevent.h"
#include "vresourceid.h"
#include "vstring.h"
#include "vvector.h"

#pragma GCC visibility push(default)

class VMenuTemplate;
class VPoint;

using VAcceleratorHandle = HACCEL;
using VKeyPressCode = unsigned int;  // a VK_ code

// Which part of a container's menu an object goes to when menus are merged.
enum class VNegotiatePosition : int { None, File, Container, Window };

enum class VMenuItemType : int { String = 0, Bitmap = 0x40, OwnerDrawn = 0x100 };

// --- Accelerators ---

// A table of keys and the commands that they stand for. Copies share it until one is changed. Each
// Create replaces what the table was, and answers whether there is one now.
class VAcceleratorTable : public VObject {
    VCLASS(VAcceleratorTable, VObject)
public:
    VAcceleratorTable() = default;
    VAcceleratorTable(VAcceleratorHandle handle, bool owns) { Create(handle, owns); }
    // From the program's resources when there is no module.
    explicit VAcceleratorTable(const VResourceID& resource, HINSTANCE module = nullptr) {
        Create(resource, module);
    }

    bool Create(const VAcceleratorTable& other);
    // An owned handle is destroyed with the last copy of the table.
    bool Create(VAcceleratorHandle handle, bool owns);
    bool Create(const VResourceID& resource, HINSTANCE module = nullptr);
    void Clear() { fHandle = nullptr; }

    VAcceleratorHandle GetHandle() const { return fHandle.get(); }

    // Adds a key with modifiers: 1 Shift, 2 Control, 4 Alt. A command of 0 gets an ID of its own.
    // False when there is no memory.
    bool Add(unsigned long modifiers, VKeyPressCode key, unsigned short command,
             bool noInvert = true);
    bool Add(const VAcceleratorTable& other);

    // Writes the keys behind the texts of the items that they stand for, such as Ctrl+S. Items that
    // lie in the menu itself, and not in a submenu, stay as they are.
    bool AppendToMenuItems(VMenu* menu) const;

private:
    std::shared_ptr<std::remove_pointer_t<VAcceleratorHandle>> fHandle;
};

// --- Menus ---

// Anything in a menu. IDs have 16 bits; 0 is none yet.
class VMenuObject : public VEventGenerator {
    VCLASS(VMenuObject, VEventGenerator)
public:
    VMenuObject(unsigned short id, const char* text, const char* hintText);
    ~VMenuObject() override;

    unsigned short GetID() const { return fID; }
    // Whether both have the same ID.
    bool operator==(const VMenuObject& other) const { return fID == other.fID; }

    // For the application, which may show it when SelectEvent happens.
    VString GetHintText() const { return fHintText; }
    bool SetHintText(const VString& text);

    // The menu that holds the object, or the form that shows the menu.
    VObject* GetParent() const { return fParent; }

    VNegotiatePosition GetNegotiatePosition() const { return fNegotiatePosition; }
    bool SetNegotiatePosition(VNegotiatePosition position);

    virtual VString GetText() const;
    virtual bool SetText(const VString& text);

    // Belongs to the application; items that it draws itself bring it with their events.
    virtual void* GetUserData() const;
    virtual bool SetUserData(void* data);

    // Called by whoever takes the object in or lets it go.
    virtual bool SetParent(VObject* parent);

protected:
    friend class VMenu;

    unsigned short fID;
    bool fDeletedWithParent = false;
    bool fHandleNotOwned = false;
    mutable VString fText;

private:
    VString fHintText;
    VNegotiatePosition fNegotiatePosition = VNegotiatePosition::None;
    VObject* fParent = nullptr;
    void* fUserData = nullptr;
};

// A menu bar, and the base of menus that open. Its entries are items, which stand for a command or
// a line between others, and popup menus.
//
// Positions are counted from 0, and -1 appends. Where an ID or a text is given, submenus are
// searched as well with `recursive`, the last entries first. Changes fail when there is no such
// entry.
class VMenu : public VMenuObject {
    VCLASS(VMenu, VMenuObject)
public:
    // An empty menu.
    VMenu();
    // The objects for a menu of the system, which stays its owner's. Without `construct` the menu
    // only holds the handle, and destroys it in the end.
    VMenu(bool construct, HMENU handle);
    template <class Resource>
    VMenu(Resource, HMENU) = delete;  // numbers and names would be taken for `construct`
    // From the program's resources when there is no module. Accelerators have the same name or
    // number there; their keys can be written behind the items.
    explicit VMenu(const VResourceID& resource, HINSTANCE module = nullptr,
                   bool loadAccelerators = false, bool appendShortcutText = false);
    ~VMenu() override;

    HMENU GetHandle() const { return fHandle; }

    // Make the objects for the entries that the system's menu has.
    void ConstructChildren(bool handleNotOwned);
    void ConstructChildren(bool handleNotOwned, bool fromResource, const VResourceID& resource,
                           HINSTANCE module);

    // Deletes all entries, whoever owns them.
    void Clear();

    // The results are what was added. An owned one is deleted with the menu.
    VMenuItem* AddItem(VMenuItem* item, int position = -1, bool owned = false);
    VPopupMenu* AddPopup(VPopupMenu* popup, int position = -1, bool owned = false);
    VMenuItem* AddSeparator(int position = -1);

    int GetCount() const { return fChildren.GetCount(); }
    int IndexOf(const VMenuItem* item) const;
    int IndexOf(const VPopupMenu* popup) const;

    // Null when there is none, or when the entry is of the other kind.
    VMenuItem* GetItem(int position) const;
    VMenuItem* GetItem(const VResourceID& id, bool recursive = false) const;
    VMenuItem* GetItem(const char* text, bool recursive = false) const;
    VPopupMenu* GetPopupMenu(int position) const;
    VPopupMenu* GetPopupMenu(const VResourceID& id, bool recursive = false) const;
    VPopupMenu* GetPopupMenu(const char* text, bool recursive = false) const;

    // An entry of any kind, or of a class when there is an ID for it; also where it was found.
    VMenuObject* Find(unsigned short id, unsigned long classID = 0, bool recursive = true,
                      int* position = nullptr, VObject** parent = nullptr) const;
    VMenuObject* Find(const char* text, unsigned long classID = 0, bool recursive = true,
                      int* position = nullptr, VObject** parent = nullptr) const;
    VMenuObject* Find(HMENU handle, unsigned long classID = 0, bool recursive = true,
                      int* position = nullptr, VObject** parent = nullptr) const;

    // What is removed belongs to the caller. An entry of the other kind is removed as well, but the
    // result is null.
    VMenuItem* RemoveItem(int position);
    VMenuItem* RemoveItem(VMenuItem* item, bool recursive = false);
    VMenuItem* RemoveItem(const VResourceID& id, bool recursive = false);
    VPopupMenu* RemovePopup(int position);
    VPopupMenu* RemovePopup(VPopupMenu* popup, bool recursive = false);
    VPopupMenu* RemovePopup(const VResourceID& id, bool recursive = false);

    bool GrayItem(bool gray, int position);
    bool GrayItem(bool gray, const VResourceID& id, bool recursive = false);
    bool EnableItem(bool enable, int position, bool gray = true);
    bool EnableItem(bool enable, const VResourceID& id, bool recursive = false, bool gray = true);
    // An exclusive check takes those of all other entries away.
    bool CheckItem(bool check, int position, bool exclusive = false);
    bool CheckItem(bool check, const VResourceID& id, bool exclusive = false,
                   bool recursive = false);
    bool IsItemChecked(int position) const;
    bool IsItemChecked(const VResourceID& id, bool recursive = false) const;
    bool IsItemGrayed(int position) const;
    bool IsItemGrayed(const VResourceID& id, bool recursive = false) const;
    bool IsItemEnabled(int position) const;
    bool IsItemEnabled(const VResourceID& id, bool recursive = false) const;

    bool SetHelpID(unsigned long id);
    unsigned long GetHelpID() const;

    VAcceleratorTable GetAcceleratorTable() const;
    bool SetAcceleratorTable(const VAcceleratorTable& table, bool add = false);

    // For languages that are read from right to left.
    bool SetRightJustify(bool on);
    bool SetRightOrder(bool on);

    // Destroys the system's menu, and deletes the entries that the menu owns.
    virtual bool Destroy();

    bool InitMenuEventHandler(VWindow* source, VMessageEventData* data);

protected:
    struct Unnumbered {};
    VMenu(Unnumbered, HMENU handle);  // without an ID yet

    void LoadAccelerators(const VResourceID& resource, HINSTANCE module, bool appendText);

    HMENU fHandle = nullptr;

private:
    class KeepFirstItemType;

    template <class Matches>
    VMenuObject* Search(const Matches& matches, unsigned long classID, bool recursive,
                        int* position, VObject** parent) const;
    void Attach(VMenuObject* child, int position, bool owned);
    VMenuObject* Detach(int position);
    VMenuObject* TakeOut(int position, bool fromSystem);
    VMenuObject* TakeOut(const VResourceID& id, unsigned long classID, bool recursive);
    unsigned short ReadPopupID(int position, bool fromResource, const VResourceID& resource,
                               HINSTANCE module);
    bool SetFirstItemType(bool& setting, unsigned int type, bool on);

    VVector<VMenuObject> fChildren;
    VAcceleratorTable fAccelerators;
    std::unique_ptr<VMenuTemplate> fTemplate;
    bool fRightJustify = false;
    bool fRightOrder = false;
};

// An entry that stands for a command. Its ClickEvent happens when the person chooses it, also by
// its accelerator, and SelectEvent when it is pointed at.
//
// State lives in the menu: without one, an item has none, and changes fail.
class VMenuItem : public VMenuObject {
    VCLASS(VMenuItem, VMenuObject)
public:
    explicit VMenuItem(unsigned short id = 0, const char* text = nullptr,
                       const char* hintText = nullptr, VMenuItemType type = VMenuItemType::String);
    // Takes the entry out of its menu.
    ~VMenuItem() override;

    VMenuItemType GetType() const { return fType; }
    bool SetType(VMenuItemType type);

    VString GetText() const override;
    bool SetText(const VString& text) override;

    // What a bitmap item shows, and the marks of checked and unchecked items.
    VBitmap GetBitmap() const { return fBitmap; }
    bool SetBitmap(const VBitmap& bitmap);
    VBitmap GetCheckedBitmap() const { return fCheckedBitmap; }
    bool SetCheckedBitmap(const VBitmap& bitmap);
    VBitmap GetUncheckedBitmap() const { return fUncheckedBitmap; }
    bool SetUncheckedBitmap(const VBitmap& bitmap);

    bool GetGrayed() const;
    bool SetGrayed(bool gray);
    bool GetChecked() const;
    bool SetChecked(bool check, bool exclusive = false);
    bool GetEnabled() const;
    bool SetEnabled(bool enable, bool gray = true);  // always true
    bool GetDefault() const;
    bool SetDefault(bool on);

    // Fire the events; whether a handler returned true.
    virtual bool OnClick();
    virtual bool OnSelected(bool selected);

private:
    VMenu* GetMenu() const;
    bool SetMarks();

    VBitmap fBitmap;
    VBitmap fCheckedBitmap;
    VBitmap fUncheckedBitmap;
    VMenuItemType fType;
};

// A menu that opens: from an entry of others, or anywhere by Track.
class VPopupMenu : public VMenu {
    VCLASS(VPopupMenu, VMenu)
public:
    // As VMenu's constructors. From a resource it is the first submenu.
    explicit VPopupMenu(const char* text = nullptr, bool create = true, HMENU handle = nullptr);
    explicit VPopupMenu(const VResourceID& resource, HINSTANCE module = nullptr,
                        bool loadAccelerators = false, bool appendShortcutText = false);
    // Takes it out of all menus.
    ~VPopupMenu() override;

    bool SetText(const VString& text) override;
    bool SetParent(VObject* parent) override;
    bool Destroy() override;

    // Called by a menu that lets it go.
    bool OnRemovedFromParent(VMenu* menu);

    virtual bool OnSelected(bool selected);

    // Opens the menu at a place of the screen, by default where the pointer is, and returns when it
    // has closed. The command goes to the owner, unless `dispatch` is false, and into `selected`,
    // which is 0 or -1 when none was chosen. False when there is nothing to open.
    virtual bool Track(VWindow* owner, const VPoint* point = nullptr, short* selected = nullptr,
                       bool dispatch = true);

protected:
    // The command goes to a window, as WM_COMMAND or WM_SYSCOMMAND.
    bool Track(VWindow* owner, const VPoint* point, short* selected, VWindow* receiver,
               unsigned int command);

private:
    HMENU fResourceMenu = nullptr;  // whose first submenu this is
    VVector<VMenu> fParentMenus;
};

// The menu of a window's caption.
class VSystemMenu : public VPopupMenu {
    VCLASS(VSystemMenu, VPopupMenu)
public:
    VSystemMenu(VWindow* window, HMENU handle);
    ~VSystemMenu() override;

    bool Track(VWindow* owner, const VPoint* point = nullptr, short* selected = nullptr,
               bool dispatch = true) override;

private:
    VWindow* fWindow;
};

#pragma GCC visibility pop
