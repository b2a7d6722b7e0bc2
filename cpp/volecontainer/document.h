// The document behind a VOleContainer. Each topic has a source of its own here, with the operations
// of VOleContainer for it, too.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "ole2.h"
#include "vdragdrop.h"
#include "vform.h"
#include "volecontainer.h"
#include "volecontainer/frame.h"
#include "volecontainer/objectlist.h"
#include "volecontainer/placement.h"
#include "voleobject/embeddedobject.h"

// Events and calls to objects may close the document, and delete it together with its container:
// code that goes on afterwards holds a Guard on it, and walks a copy of the list.
class VOleIContainer : public VEventGenerator {
public:
    using Objects = std::vector<VLink<VOleObject>>;

    VOleIContainer(VOleContainer& owner, VForm* form);
    ~VOleIContainer() override;

    VOleContainer& GetOwner() const { return fOwner; }
    VForm* GetForm() const { return fForm; }
    HWND GetFormWindow() const { return fForm ? fForm->GetHandle() : nullptr; }

    // Where the objects have their data until the document is saved; null while none is open.
    IStorage* GetStorage() const { return fStorage.Get(); }
    bool IsOpen() const { return static_cast<bool>(fStorage); }

    // Whether saving would write something else than the file has. Not while it is being loaded.
    bool IsDirty() const { return fIsDirty; }
    void SetDirty() { fIsDirty = fIsDirty || !fIsLoading; }

    // --- container.cpp ---

    // An empty document in place of the one before.
    bool Open();
    // Takes all objects out, and lets the storage go.
    void Close();
    void UpdateHostNames();

    // Around the change of the form's window for another one.
    void LeaveWindow();
    void EnterWindow();

    // To be called when an object has lost the focus.
    void PostFocusChange();

    // --- objects.cpp ---

    const Objects& GetObjects() const { return fObjects; }  // the topmost first
    // Calls a function for each of them, which may do anything.
    template <class Function>
    void ForEachObject(Function function) {
        const Guard self(*this);
        for (const VLink<VOleObject>& object : Objects(fObjects))
            if (self && Contains(object))
                function(*object->EObject());
    }
    bool Contains(const VOleObject* object) const;
    void Append(VOleObject& object);  // at the bottom
    void Remove(VOleObject& object);
    void MoveToFront(VOleObject& object);
    size_t GetPlace(const VOleObject& object) const;
    void MoveTo(VOleObject& object, size_t place);
    unsigned int FindFreeNumber() const;  // 0 when all are taken

    VOleObject* GetCurrent() const { return fCurrent; }
    // Selects an object, or none; false when it isn't there.
    bool SetCurrent(VOleObject* object, bool activate = false);

    // An object of the container's own, attached to the document.
    VOleObject* NewObject();
    // Fires NewObjectEvent; whether the object still is in the document.
    bool Announce(VOleObject& object);
    // Takes an object out; one of the container's own is deleted, too.
    void Discard(VOleObject& object);
    // A linked file is closed before, which the person may refuse when it can't be saved.
    void DiscardForPerson(VOleObject& object);

    // Has the form painted as soon as messages are handled.
    void PostUpdate();
    // Has windows of objects cover each other as the objects do.
    void OrderWindows();
    // Takes the objects along with a form that has scrolled.
    void FollowScrolling();
    const VPoint& GetScrolled() const { return fScrolled; }

    // For objects that look for the others.
    platform::Held<IOleContainer> GetSiblings();

    // --- file.cpp ---

    // Fills an empty document; false when something of the file was left out.
    bool Load(const VString& file);
    // Without a name only into the document's own storage, and false.
    bool Save(const VString& file);
    void SetFile(const VString& file);
    platform::Held<IMoniker> GetMoniker() const;  // its file's name; null without one
    void NoteMissingClass() { ++fMissingClasses; }

    // --- input.cpp ---

    VOleObject* HitTest(const VPoint& point);
    bool CanDropAt(const VPoint& point);
    bool ShowObjectMenu(VOleObject& object, const VPoint& screenPoint);

    // What is known of an object while it is dragged out of this document.
    struct Drag {
        VDragInfo info;
        VLink<VOleObject> object;
        std::optional<VPoint> movedTo;  // when it was dropped in this document again
    };
    // Without an object, the one under the drag's start.
    bool DragObject(VOleObject* object, const VDragInfo* info);
    Drag* GetDrag() const { return fDrag; }

    // --- exchange.cpp ---

    // What can be made of data, and from which of its formats.
    struct Offer {
        FORMATETC format;
        ObjectKind kind;
        bool keepsAspect = true;  // an object that was shown as an icon stays one
    };
    std::optional<Offer> FindObjectIn(IDataObject* data) const;
    std::optional<Offer> FindLinkIn(IDataObject* data) const;

    // Makes it, announces it and selects it. Without a place, it has the one that comes with the
    // data. The icon stays the caller's.
    bool CreateFromData(IDataObject* data, const Offer& offer, const Placement* place,
                        HGLOBAL icon);
    std::optional<Placement> ReadPlacementOf(IDataObject* data) const;
    std::optional<OBJECTDESCRIPTOR> ReadDescriptorOf(IDataObject* data) const;

    // --- droptarget.cpp ---

    void RegisterDropTarget();
    void RevokeDropTarget();

    // --- frame.cpp ---

    Frame& GetOwnFrame() const { return *fFrame.Get(); }
    // Where the objects show their menus and toolbars: here, or in another container's form.
    Frame& GetFrame() const;
    VOleIContainer& GetFrameDocument() const;
    bool TranslateAccelerator(MSG& message);
    bool DoMnemonic(MSG& message);
    // Whether the form draws under windows of objects; the calls count.
    void ClipChildren(bool clip);

private:
    friend class VOleContainer;

    static const VEventHandlerList* GetFormHandlers();
    static LRESULT ProcessHiddenMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    bool CreateHiddenWindow();
    int CopyFromFile(const VString& file);
    bool SaveObjects();
    bool SaveList();

    bool BeginPress(VMouseEventData& data, const VLink<VOleObject>& hit);
    bool ContinuePress(VMouseEventData& data, const VLink<VOleObject>& hit);
    void EndPress();

    // Of the form
    bool HandleResize(VWindow*, VResizeEventData* data);
    bool HandlePaint(VWindow*, VPaintEventData* data);
    bool HandleMouse(VWindow*, VMouseEventData* data);
    bool HandleContextMenu(VWindow*, VContextMenuEventData* data);
    bool HandleCharacter(VWindow*, VCharacterPressEventData* data);
    bool HandleDestroy(VWindow*, VEventData* data);
    void FollowFocus();
    bool FilterMessage(VMessageFilterData* data);
    bool IsKeyForObjects(const VMessage& message) const;

    VOleContainer& fOwner;
    const VLink<VForm> fForm;
    const platform::Held<Frame> fFrame;
    VLink<VOleIContainer> fFrameDocument;  // null for this one
    int fFilterCount = 0;
    int fClippingObjects = 0;
    bool fWasClipping = false;

    platform::Held<IStorage> fStorage;
    VString fFile;
    bool fIsFileUnread = false;  // so that it isn't overwritten by itself
    bool fIsDirty = false;
    bool fIsLoading = false;
    int fMissingClasses = 0;  // of objects in the file that was loaded
    Objects fObjects;
    VLink<VOleObject> fCurrent;
    VPoint fScrolled;  // the form's, when the objects were placed last
    HWND fHiddenWindow = nullptr;
    HWND fDropWindow = nullptr;  // that takes what is dropped

    // A press of the left button on an object, which may begin a drag.
    struct Press {
        VLink<VOleObject> object;
        VPoint point;
        DWORD time = 0;
        bool isDragRefused = false;
    };
    std::optional<Press> fPress;
    Drag* fDrag = nullptr;

    VString fTitle;
    unsigned long fLocale;
    bool fIsInplaceAllowed = true;
    bool fShowsTypes = false;
    bool fIsDragDropDisabled = true;
    bool fIsDesigned = false;
    bool fIsUIDead = false;
    bool fShowsGrabHandles = true;
    bool fShowsHatching = true;
};
