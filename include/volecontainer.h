// A form that takes in objects of others: it draws them, gives them its mouse and its menu bar, and
// keeps them in a document.
//
//     class Board : public VForm {
//     public:
//         Board() {
//             SetEventHandler(NewObjectEvent, this, &Board::Added);
//             Create(nullptr, "Board");
//             fObjects.InitializeContainer(nullptr);  // or the name of a file
//         }
//
//     private:
//         VOleContainer fObjects{this};
//     };
//
// What is in it are VOleObjects (voleobject.h): the application's own ones, and those that the
// container makes when a document is opened, or something is pasted or dropped.
#pragma once

#include <memory>

#include "vevent.h"
#include "vstring.h"

#pragma GCC visibility push(default)

struct VResizeEventData;
class VOleIContainer;

// --- What the handlers of the form's events are told ---

// NewObjectEvent: the container has made an object.
struct VOleNewObjectEventData : VEventData {
    VOleObject* object = nullptr;
};

// GetBorderEvent: where the active object may put its toolbars, which is the client area unless
// handlers change it.
struct VOleBorderEventData : VEventData {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
};

// RequestBorderSpaceEvent: the active object asks for room at the form's edges; a handler that has
// none sets the last field to false. SetBorderSpaceEvent: it takes it.
struct VOleBorderSpaceEventData : VEventData {
    int left = 0;
    int top = 0;
    int bottom = 0;
    int right = 0;
    bool spaceAvailable = true;
};

// SetStatusTextEvent: what the active object wants to tell; null for nothing.
struct VOleStatusTextEventData : VEventData {
    const char* text = nullptr;
};

// What controls ask their container, or a number of their own.
enum class VAmbientID : int {
    BackColor = -701,
    DisplayName = -702,
    Font = -703,
    ForeColor = -704,
    LocaleID = -705,
    MessageReflect = -706,
    ScaleUnits = -707,
    TextAlign = -708,
    UserMode = -709,
    UIDead = -710,
    ShowGrabHandles = -711,
    ShowHatching = -712,
    DisplayAsDefault = -713,
    SupportsMnemonics = -714,
    AutoClip = -715,
};

// It belongs to the form's thread, and may end before the form or after it. Settings can be made at
// any time. While no document is open, everything else answers false, 0, null or an empty value.
// Handlers may do anything, also open another document.
class VOleContainer {
public:
    explicit VOleContainer(VForm* form);
    ~VOleContainer();
    VOleContainer(const VOleContainer&) = delete;
    VOleContainer& operator=(const VOleContainer&) = delete;

    // --- The document ---

    // Open a document in place of the one before: a new one for null, otherwise a file's, whose
    // name the first call also makes the form's caption. The form needs its window. The person is
    // told when there is no such file yet, or what can't be read of it; the document has the rest.
    bool InitializeContainer(const VString* file = nullptr);
    bool LoadContainer(const VString& file);

    // Saves to a file, which becomes the document's, or without a name to the one that it has. When
    // it fails, the file is as it was. An object that can't be saved keeps the state that it was
    // last saved in, all others are saved, and the answer is false. A file that couldn't be read is
    // only overwritten when it is named again. Others may open the file, too: then the last one to
    // save replaces what they have saved.
    bool SaveContainer(const VString* file = nullptr);

    // Closes the document without saving it.
    bool UninitializeContainer();

    VString GetDocFile() const;
    bool GetDirty() const;  // whether saving would change the file

    // The names that objects show in windows of their own. The first one is the process's.
    static VString GetApplicationTitle();
    static bool SetApplicationTitle(const VString& title);
    VString GetDocumentTitle() const;
    bool SetDocumentTitle(const VString& title);

    // Containers with a document are in a list of the process, by themselves.
    static bool AddContainer(VOleContainer* container);
    static bool RemoveContainer(VOleContainer* container);

    VOleIContainer* IContainer() const { return fDocument.get(); }

    // --- Its objects, the topmost first ---

    unsigned int GetOleObjectCount() const;
    VOleObject* GetOleObject(unsigned int index) const;
    VOleObject* GetFirstObject() const;
    VOleObject* GetNextObject(VOleObject* object) const;  // the first one when it isn't there
    VOleObject* GetCurrentObject() const;                 // that is selected
    VString GetActiveObjectName() const;

    // Takes all of them out of the document, and deletes also the application's own ones if told
    // so.
    void DestroyObjects(bool deletePublic);

    // --- Clipboard and links ---

    bool GetPasteValid() const;
    bool GetPasteLinkValid() const;
    bool Paste();
    bool PasteLink();
    bool PasteSpecial(bool allowLink);  // the person chooses how

    bool GetHasLinks() const;
    bool UpdateLinks();
    bool EditLinks();

    // --- Settings ---

    bool GetAllowInplaceActive() const;
    bool SetAllowInplaceActive(bool allow);
    // Whether the form's menu bar takes in the menus of the active object. Which ones of its own it
    // keeps then is told by VMenuObject::SetNegotiatePosition.
    bool GetNegotiateMenus() const;
    bool SetNegotiateMenus(bool negotiate);
    bool GetShowObjectType() const;
    bool SetShowObjectType(bool show);  // lines around objects, broken ones around links
    // Whether objects can neither be dropped here nor be dragged out; so it is in the beginning.
    bool GetDisableOleDragDrop() const;
    bool SetDisableOleDragDrop(bool disable);

    // Another container, whose form shows the menus and toolbars of this one's objects; null for
    // none.
    VOleContainer* GetInplaceFrame() const;
    bool SetInplaceFrame(VOleContainer* frame);

    // What controls ask about. A form is designed, or used.
    bool GetDesignMode() const;
    bool SetDesignMode(bool design);
    bool GetUserMode() const { return !GetDesignMode(); }
    bool SetUserMode(bool use) { return SetDesignMode(!use); }
    unsigned long GetLocaleID() const;
    bool SetLocaleID(unsigned long locale);
    bool GetUIDead() const;  // nothing should answer the person
    bool SetUIDead(bool dead);
    bool GetShowGrabHandles() const;
    bool SetShowGrabHandles(bool show);
    bool GetShowHatching() const;
    bool SetShowHatching(bool show);

    // Tell the controls that answers to them have changed, for example the form's font.
    void AmbientChanged(VAmbientID ambient);
    void AmbientsChanged(const VAmbientID* ambients, int count);

    // --- What the form's events come to ---
    //
    // The container has handlers for them on its form. Forms that handle an event in their own way
    // call these.

    bool OlePaint(VDisplayCanvas& canvas);
    bool OleMouseEvent(VMouseEventData* data);
    bool OleContextMenu(VContextMenuEventData* data);
    bool OleCharPressEvent(VCharacterPressEventData* data);
    bool FormResizeEventHandler(VResizeEventData* data);
    bool ResizePercentageHandler(VResizeEventData* data);

    // Has the active object place its toolbars again.
    void RenegotiateBorder();

    // Keys for the active object. The filter is there while an object is active, and counts.
    bool MessageHookEventHandler(VMessageFilterData* data);
    bool InstallMsgFilter();
    void UninstallMsgFilter(bool all);

private:
    const std::unique_ptr<VOleIContainer> fDocument;
};

#pragma GCC visibility pop
