// What stands behind a VOleObject. Each topic has a source of its own here, with the operations of
// VOleObject for it, too.
#pragma once

#include <functional>
#include <list>
#include <memory>
#include <optional>

#include "ole2.h"
#include "vdatatarget.h"
#include "vole/events.h"
#include "volecontainer.h"
#include "volecontainer/objectlist.h"
#include "volecontainer/placement.h"
#include "voleobject.h"
#include "voleobject/cursors.h"
#include "voleobject/site.h"

struct VOleCreateData;

// Whatever calls the object, or fires events, may end or delete the VOleObject, and this one with
// it: code that goes on afterwards holds a Guard on the owner.
class VOleEmbeddedObject {
public:
    explicit VOleEmbeddedObject(VOleObject& owner) : fOwner(owner) {}
    VOleEmbeddedObject(const VOleEmbeddedObject&) = delete;
    VOleEmbeddedObject& operator=(const VOleEmbeddedObject&) = delete;
    ~VOleEmbeddedObject();

    VOleObject& GetOwner() const { return fOwner; }
    VOleIContainer* GetDocument() const;
    HWND GetFormWindow() const;  // null when there is none

    // From the moment that the object has a storage in the document.
    bool IsOpen() const { return static_cast<bool>(fStorage); }
    unsigned int GetNumber() const { return fNumber; }
    bool IsLinked() const { return IsOpen() && IsLink(fKind); }
    IUnknown* GetObject() const { return fObject.Get(); }  // without a reference
    DWORD GetAspect() const { return fFormat.dwAspect; }
    const RECT& GetRect() const { return fRect; }

    bool HasFlag(ObjectFlags flag) const { return fFlags & flag; }
    void SetFlag(ObjectFlags flag, bool on);
    // What its class says about it, in OLEMISC_ bits.
    bool HasStatus(DWORD bits) const { return IsOpen() && fStatus & bits; }

    // Whether the container has made the VOleObject, and so deletes it as well.
    bool IsContainersOwn() const { return fIsContainersOwn; }
    void SetContainersOwn() { fIsContainersOwn = true; }

    // --- creating.cpp ---

    // Into a document that is open.
    bool Attach(VOleContainer* container, const VRect* place = nullptr);

    // Make the object in the attached document; the person is told why they can't. The icon, a
    // metafile picture, stays the caller's. The kinds of the last one are Picture, FromData and
    // LinkFromData.
    bool InsertObject();  // as the person chooses
    bool CreateNew(REFCLSID clsid, const FORMATETC& format, HGLOBAL icon);
    bool CreateFromFile(const VString& file, const FORMATETC& format, HGLOBAL icon);
    bool CreateLink(const VString& file, const FORMATETC& format, HGLOBAL icon);
    bool CreateFromData(ObjectKind kind, IDataObject* data, const FORMATETC& format,
                        const Placement* place, HGLOBAL icon);

    // --- setup.cpp ---

    // The end of every creation and of loading; false when a handler has closed it meanwhile.
    bool SetUp(const platform::Held<IUnknown>& object, const FORMATETC& format,
               const Placement* place, HGLOBAL icon, bool isNew);
    // Lets the object go, and takes it out of the document.
    void Close(bool save);
    // The same when its owner is being deleted. Handlers can't do that once more, or reopen it.
    void End() {
        fIsEnding = true;
        Close(true);
    }
    bool IsEnding() const { return fIsEnding; }

    // The members of a link are its source's, and that may be another object after each verb.
    void TakeMembers();

    void SetHostNames();
    void SetContainerMoniker(IMoniker* moniker);  // the document's name

    // --- storing.cpp ---

    // Gives the object its place in the document: in its list, and in its storage, where it may
    // have one by its number. The data may also come from another storage, under the number that
    // the object has there.
    bool OpenStorage(IStorage* source = nullptr);
    void DiscardStorage();

    // False when it keeps what it was last saved as, if it ever was.
    bool SaveObject();
    bool IsStored() const { return fIsStored; }
    ObjectRecord GetRecord() const;
    bool LoadFromRecord(IStorage* source, const ObjectRecord& record, bool useSettings);
    // The layout of a file with a single object. There may be several, of which one has the name.
    bool WriteSingle(IStorage& root);
    bool LoadSingle(VOleContainer* container, IStorage* root, const VString& name,
                    bool useSettings);

    // --- placing.cpp ---

    // While the object is made and while it has a window, it is neither drawn nor hit by the mouse.
    bool IsBusy() const;
    void SetRect(const RECT& rect);  // and tells its window
    bool GetExtent(SIZE& pixels) const;
    void TellExtent();
    // Takes the object's own size, if it is to have that.
    bool UpdateExtents();
    // What the object asks for; null when it only has another size.
    void OnPosRectChange(const RECT* rect);
    void ScrollBy(const VPoint& distance);

    // --- drawing.cpp ---

    void Draw(HDC dc);
    void Invalidate(bool evenIfHidden = false);
    void SetOpenInServer(bool isOpen);

    // --- activating.cpp ---

    bool DoVerb(int verb, MSG* message = nullptr);
    bool DeactivateInplace(bool full);
    void UIDeactivate();
    // Whether all settings allow that it has a window in the form.
    bool CanBeInplace() const;
    platform::Held<IOleInPlaceObject> GetInplaceObject() const {
        return fInplace ? fInplace->object : nullptr;
    }
    bool IsUIActive() const { return fInplace && fInplace->isUIActive; }
    // What its site does when it gets that, and when it loses it or its menus and toolbars. All but
    // the first of these calls do nothing.
    void BeginInplace();
    void EndInplace();
    void EndUIActivation();
    // Activates an object that wants to be active as long as it is visible.
    void ActivateWhenVisible();
    // Called by VOleIContainer::SetCurrent.
    void OnSelected(bool activate);
    void OnDeselected();
    bool IsSelected() const;

    // What the container's mouse handling passes on, in the form's coordinates.
    bool FireMouseEvent(VMouseEventData& data);
    bool OnClick(VMouseEventData& data);
    bool OnDoubleClick(VMouseEventData& data, bool isPressed);

    // --- icons.cpp ---

    // A metafile picture for the caller, or null.
    HGLOBAL MakeIconPicture() const;
    // The aspect in which it is drawn, with another icon than its own if there is one.
    bool SetAspect(DWORD aspect, HGLOBAL icon);
    bool KeepIcon(HGLOBAL icon);

    // --- data.cpp ---

    Placement GetPlacement(const POINT* grab) const;
    platform::Held<IStorage> CopyToScratch();
    // A copy of the object for other documents.
    platform::Held<IDataObject> CreateDataTransfer(const POINT* grab);
    // Drags the object out of the form, and does afterwards what the target wants.
    bool DoDragDrop(VDragInfo& info);

    // --- controls.cpp ---

    void ConnectControl();
    void DisconnectControl();
    bool IsControl() const { return static_cast<bool>(fControl); }
    void UpdateControlInfo();
    bool OnMnemonic(MSG& message);
    void AmbientChanged(VAmbientID ambient);
    void OnDesignModeChanged();
    bool IsInDesignMode() const;

    // --- binding.cpp ---

    // Shows a column's value; null for no row.
    void ShowValue(const VDataValue* value);
    bool IsEditOf(const VPropertyEventData& data) const;

    // --- cursors.cpp ---

    BoundProperty* FindBoundProperty(DISPID id);  // null when it has no source
    bool RebindProperty(DISPID id);
    void ReleaseCursors();

private:
    using Maker = std::function<HRESULT(IStorage* storage, VOleCreateData& data, void** object)>;
    bool Make(ObjectKind kind, const FORMATETC& format, const Placement* place, HGLOBAL icon,
              const char* caption, const Maker& make);
    bool ConvertTo(REFCLSID newClass, bool forAll);
    RECT GetPlaceOf(const ObjectRecord& record) const;
    static VString ReadProgID(IStorage& storage, unsigned int number);
    void Identify();
    void SetUpLink();
    void PlaceNew(const Placement* place);

    friend class Site;
    friend class VOleObject;

    VOleObject& fOwner;
    VLink<VOleIContainer> fDocument;
    platform::Held<Site> fSite;  // one for each object

    platform::Held<IStorage> fStorage;
    unsigned int fNumber = 0;
    ObjectKind fKind = ObjectKind::None;
    unsigned int fFlags = kDefaultFlags;
    FORMATETC fFormat{0, nullptr, DVASPECT_CONTENT, -1, TYMED_NULL};
    RECT fRect{50, 50, 100, 100};  // in the form's client area
    VOleObjectVerb fVerb = VOleObjectVerb::Primary;
    VString fFile;  // that it was last saved to or loaded from on its own
    bool fIsContainersOwn = false;

    platform::Held<IUnknown> fObject;
    platform::Held<IOleObject> fOleObject;
    platform::Held<IViewObject> fView;
    platform::Held<IMoniker> fContainerMoniker;
    CLSID fClassID = CLSID_NULL;
    VString fClassName;  // the ProgID
    DWORD fStatus = 0;
    DWORD fCacheConnection = 0;
    DWORD fAdvice = 0;

    bool fIsEnding = false;
    bool fIsSetUp = false;
    bool fIsStored = false;  // there is something to load it from
    bool fIsOpenInServer = false;
    VIcon fIcon;

    // Its life in a window within the form.
    struct Inplace {
        platform::Held<IOleInPlaceObject> object;
        VLink<VOleIContainer> frame;  // with the form that takes in its menus and toolbars
        bool isClipping;
        bool isUIActive = false;
        int locks = 0;
        bool isEndDue = false;  // when the last lock goes
        bool isOver = false;    // and its handlers hear of it, who may begin another one
    };
    std::optional<Inplace> fInplace;

    platform::Held<IOleControl> fControl;
    CONTROLINFO fControlInfo{};
    DWORD fPropertyAdvice = 0;
    VOleEventHandler fEvents;

    std::unique_ptr<VDataTargetCell> fCell;
    VString fBoundProperty;
    DISPID fBoundID = DISPID_UNKNOWN;
    bool fIsReadOnly = false;
    bool fIsPuttingValue = false;  // so that the change is no edit
    std::list<BoundProperty> fBoundProperties;
};
