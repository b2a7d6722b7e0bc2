// An object that somebody else has written, in a form: a note that is edited in its place, a
// picture, a control. It lives in a VOleContainer, which draws it and keeps it in its document:
//
//     VOleContainer fBoard{this};
//     VOleObject fCalendar;
//
//     fBoard.InitializeContainer();  // when the form has its window
//     const VRect place(10, 10, 200, 160);
//     if (fCalendar.Create(&fBoard, "Planner.Calendar", &place))
//         fCalendar.PropertyPut(kFirstDay, VT_I4, 1);
//
// A control is bound to a column like the form's own ones: its default bound property shows it.
//
//     fCalendar.SetDefaultBoundProperty("Day");
//     fCalendar.SetDataColumns("day");
//     fCalendar.SetDataSource(&appointments);
#pragma once

#include <memory>

#include "vevent.h"
#include "vicon.h"
#include "voledispatch.h"
#include "voleprogrammable.h"
#include "vvalues.h"
#include "vwindowevent.h"

#pragma GCC visibility push(default)

struct IStorage;
struct VDataAvailableEventData;
struct VDataCloseEventData;
struct VDataOpenEventData;
struct VDataRequestEventData;

// What an object can be asked to do. Numbers above 0 are its own verbs, as its menu lists them.
enum class VOleObjectVerb : int {
    Primary = 0,  // whatever a double click does
    Show = -1,
    Open = -2,  // in a window of its own
    Hide = -3,
    UIActivate = -4,  // in its place, with its menus
    InplaceActivate = -5,
};

// What activates an object by itself.
enum class VOleAutoActivateAction : int { None, Click, DoubleClick };

// Whether the object fills its rectangle, or is drawn there in its own size.
enum class VOleDrawMode : int { Stretched, OwnSize };

enum class VOleUserType : unsigned int { Full = 1, Short = 2, Application = 3 };

// --- What the handlers of an object's events are told ---

// PropertyRequestEditEvent: a result of 0 refuses it. PropertyChangedEvent
struct VPropertyEventData : VEventData {
    int dispid = 0;
};

// PosRectChangeEvent: the rectangle that the object wants in the form's client area, which counts
// as handlers leave it.
struct VOlePosRectChangeEventData : VEventData {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
};

// UpdateExtentsEvent: the size that the object has got, in pixels.
struct VOleUpdateExtentsEventData : VEventData {
    int width = 0;
    int height = 0;
};

// ShowWindowEvent: the object has opened a window of its own, or closed it.
struct VShowWindowEventData : VMessageEventData {
    bool show = false;
};

// SimpleFramePreMessageFilterEvent, SimpleFramePostMessageFilterEvent: a message of a control that
// has others in it. The result is the answer to it. A handler of the first one that returns true
// keeps the message from the control; the cookie that it leaves comes back with the second one.
struct VSimpleFrameSiteEventData : VMessageEventData {
    unsigned int cookie = 0;
};

// The object is there from a successful Create, Load or paste until Destroy, or until the container
// opens another document. While it isn't, settings are kept for the next one, and everything else
// answers false, 0, null or an empty value.
//
// Handlers of its events may destroy or delete it. One that the container has made, from data or
// from its document, is deleted when the person deletes it; one of the application's own is only
// destroyed.
class VOleObject : public VEventGenerator, public VOleCalls {
    VCLASS(VOleObject, VEventGenerator)
public:
    VOleObject();
    ~VOleObject() override;
    VOleObject(const VOleObject&) = delete;
    VOleObject& operator=(const VOleObject&) = delete;

    // --- Making, keeping and letting go ---

    // Make a new object of a class, named by its ProgID or its ID in braces; without a name that of
    // the derived C++ class, or what the person chooses. The rectangle is in the form's client
    // area. The person is told why an object can't be made. False when there is one already.
    bool Create(VOleContainer* container, const VString& className, const VRect* place = nullptr);
    bool Create(VOleContainer* container, const VRect* place = nullptr);

    // From a file's contents, and as a link to it.
    bool CreateFromFile(VOleContainer* container, const VString& file,
                        const VRect* place = nullptr);
    bool CreateLink(VOleContainer* container, const VString& file, const VRect* place = nullptr);

    // An object can be saved on its own: to a file, which a program may also have as a resource of
    // the type RCDATA, or into a storage, which tells the name that it got there. Without a file it
    // goes to the one that it was last saved to or loaded from. The stored settings are those of
    // activation, size and menus.
    bool Save(const VString* file = nullptr);
    bool Save(IStorage* storage, VString& name);
    bool Load(VOleContainer* container, const VString& file, bool useStoredSettings);
    bool Load(VOleContainer* container, const VResourceID& resource, const VModule* module,
              bool useStoredSettings);
    bool Load(VOleContainer* container, IStorage* storage, const VString& name);

    bool Destroy();

    // Puts a new object of another class in the place of this one, in the same container unless
    // there is another one.
    bool SetClass(const VString& className, VOleContainer* container = nullptr);

    bool GetOpened() const;
    VOleContainer* GetOleContainer() const;
    VOleEmbeddedObject* EObject() const { return fObject.get(); }

    // The ProgID, or the ID where the class has none; the ID; and the names for the person.
    VString GetClass() const;
    VString GetObjectClassID() const;
    VString GetUserType(VOleUserType form) const;

    // Its number in the document, from 1.
    unsigned long GetObjectID() const;

    // What Create() makes: a ProgID or a class's ID in braces. Null here.
    virtual const char* GetRegisteredClass() { return nullptr; }

    // --- Interfaces, events, links ---

    // All interfaces are given out with a reference for the caller; null when there is none.
    IUnknown* GetObjectInterface() const;
    operator IUnknown*() const { return GetObjectInterface(); }
    operator IDispatch*() const;

    // A new cursor of a control that is a source of data.
    ICursor* GetICursor() const;
    bool GetHasICursor() const;

    // As those of VOleProgrammableObject.
    bool SetOleEventHandler(VObject* target, unsigned int eventInterface, long dispid,
                            VOleEventMember handler);
    bool FreezeControlEvents(bool freeze);
    VString GetRemoteHost() const { return fRemoteHost; }
    bool SetRemoteHost(const VString& host);

    // Whether a link follows its source by itself. Without its source it is a picture.
    bool GetHotLink();
    bool SetHotLink(bool hot);
    bool UpdateLink();
    bool BreakLink();

    // --- Place and look ---

    // In the form's client area, or on the screen.
    VRect GetRectangle(bool screen = false) const;
    bool SetRectangle(const VRect& rectangle);
    bool Move(const VPoint& position);
    VPoint GetSize() const;
    bool SetSize(const VPoint& size);

    // The size that the object itself wants, in pixels, and whether it gets it: then it can only be
    // moved.
    VPoint GetObjectExtent() const;
    bool GetUseObjectExtents() const;
    bool SetUseObjectExtents(bool use);

    bool GetVisible() const;
    bool SetVisible(bool visible);
    VOleDrawMode GetDrawMode() const { return fDrawMode; }
    bool SetDrawMode(VOleDrawMode mode);

    // Whether it is shown as an icon, and which one; by default that of its class.
    bool GetUseIconicAspect() const;
    bool SetUseIconicAspect(bool iconic);
    VIcon GetIconicAspect() const;
    bool SetIconicAspect(const VIcon& icon);

    bool Invalidate(bool erase = true);
    bool Repaint();  // at once

    // How it follows the form's size: what percentage of its change x, y, width and height take, or
    // -1 to keep their proportion to it. What is left of it below one pixel is kept for the next
    // change.
    VRect GetResizePercentages() const { return fResizePercentages; }
    bool SetResizePercentages(const VRect& percentages);
    VRect GetPendingResizePercentages() const { return fPendingResizePercentages; }
    bool SetPendingResizePercentages(const VRect& remainders);

    // --- Activation ---

    // Whether the object did it. Pictures have no verbs.
    bool DoVerb(VOleObjectVerb verb);
    // Shows or hides it.
    bool SetActive(bool active);
    bool GetActive() const;  // in its place or in a window of its own

    // Ends activation in place. An object that is active whenever it is visible only loses its
    // menus, unless it is to end in full.
    bool DeactivateInplaceObject(bool full);

    VOleAutoActivateAction GetAutoActivateAction() const;
    bool SetAutoActivateAction(VOleAutoActivateAction action);
    VOleObjectVerb GetAutoActivateVerb() const;
    bool SetAutoActivateVerb(VOleObjectVerb verb);
    // Does what the mouse event activates; without one, the verb.
    bool DoAutoActivate(VMouseEventData* data);

    // The container has one selected object, on top of the others.
    bool GetSelected() const;
    bool Select(bool select);

    bool GetAllowInplaceActive() const;
    bool SetAllowInplaceActive(bool allow);
    HWND GetInplaceWindowHandle() const;
    bool GetFocus() const;
    bool SetFocus(bool focus);  // as a window's; only an object with one in its place can have it

    // For the window that it has in its place. In dialogs the code 4 gives it all keys, also Tab,
    // as long as that window itself has the focus; 0 leaves the answer to the object.
    bool GetTabStop() const { return fTabStop; }
    bool SetTabStop(bool stop);
    bool GetTabGroup() const { return fTabGroup; }
    bool SetTabGroup(bool group);
    unsigned long GetDefaultDialogCode() const { return fDefaultDialogCode; }
    bool SetDefaultDialogCode(unsigned long code);

    // --- What the person can do with it ---

    bool GetDrawSelectHandles() const;
    bool SetDrawSelectHandles(bool draw);  // while the container is being designed
    bool GetDraggable() const;
    bool SetDraggable(bool draggable);
    bool GetClippable() const;
    bool SetClippable(bool clippable);
    bool GetAutoVerbMenu() const;
    bool SetAutoVerbMenu(bool show);  // a click of the right button shows its menu

    // Copies it to the clipboard. With `cut` it goes as when the person deletes it, once the
    // clipboard has taken it.
    bool Clip(bool cut);

    // Drags it, as if the buttons were held. The other settings of a window's drag don't apply.
    bool StartDrag(unsigned long buttons, VDragInfo* info = nullptr, bool = false, bool = false);

    // Adds its verbs to a menu. The first ID is that of "Convert", and verb 0 has the next one. The
    // menu may live longer than the object.
    bool AppendVerbMenu(VMenu* menu, unsigned short firstID, unsigned short lastID,
                        bool addConvert = true, bool owned = true);
    bool DoContextMenu(VContextMenuEventData& data);

    // Has the person choose another class for its data.
    bool ConvertObject();

    // --- What it is ---

    bool GetModified() const;  // its picture isn't up to date
    bool GetLinked() const;
    bool GetOleControl() const;
    bool GetUsingAutomation() const;  // its members can be called

    // What its class says about it. A control that asks for its place first counts as one that acts
    // like a button, and one that is active when visible as one that can be aligned, and the other
    // way round.
    bool GetInsideOut() const;
    bool GetActivateWhenVisible() const;
    bool GetInvisibleAtRuntime() const;
    bool GetActsLikeButton() const;
    bool GetActsLikeLabel() const;
    bool GetNoUIActivate() const;
    bool GetAlignable() const;
    bool GetSimpleFrame() const;
    bool GetIMEMode() const;

    // What the control is told about itself.
    VString GetDisplayName() const { return fDisplayName; }
    bool SetDisplayName(const VString& name);
    bool GetDisplayAsDefault() const { return fDisplayAsDefault; }
    bool SetDisplayAsDefault(bool isDefault);

    // --- Data ---

    // The property that shows a column. It may be named before there is an object.
    VString GetDefaultBoundProperty() const;
    bool SetDefaultBoundProperty(const VString& name);
    VVariant DefaultBoundPropertyGet();
    bool DefaultBoundPropertyPut(const VVariant& value);
    bool ClearDefaultBoundProperty();

    VDataSource* GetDataSource() const;
    bool SetDataSource(VDataSource* source);
    VString GetDataColumns() const;
    bool SetDataColumns(const VString& columns);
    bool AllocDTCell();

    // Gives a property the rows of a query, or of another control that has some.
    VObject* GetBoundProperty(long dispid) const;
    bool SetBoundProperty(long dispid, VObject* source);
    bool DataSourceChanged(long dispid);
    bool AllDataSourcesChanged();

    // Handlers that the object has itself once it has data.
    bool DataOpenHandler(VOleObject* source, VDataOpenEventData* data);
    bool DataAvailableHandler(VOleObject* source, VDataAvailableEventData* data);
    bool DataRequestHandler(VOleObject* source, VDataRequestEventData* data);
    bool DataCloseHandler(VOleObject* source, VDataCloseEventData* data);
    bool OnPropertyChanged(VOleObject* source, VPropertyEventData* data);
    bool OnPropertyRequestEdit(VObject* source, VPropertyEventData* data);

private:
    friend class VOleEmbeddedObject;

    const std::unique_ptr<VOleEmbeddedObject> fObject;
    VString fDisplayName;
    VString fRemoteHost;
    VRect fResizePercentages;
    VRect fPendingResizePercentages;
    VOleDrawMode fDrawMode = VOleDrawMode::Stretched;
    unsigned long fDefaultDialogCode = 4;
    bool fDisplayAsDefault = false;
    bool fTabStop = false;
    bool fTabGroup = false;
};

#pragma GCC visibility pop
