// What an object needs that shows itself in the forms of others. A class of such objects says only
// what it looks like, what it is edited in, and what is saved of it:
//
//     class Note : public Embedded { ... };
//     static const EmbeddedClass<Note> notes;
//
// The class's shared object is built from embedded.cpp as well, which has the functions that it
// exports.
#pragma once

#include <memory>
#include <vector>

#include "ole2.h"
#include "oleobject.h"
#include "vcanvas.h"
#include "vform.h"
#include "voleserver.h"
#include "vvariant.h"

// A class, as forms and the registry know it.
struct EmbeddedDescription {
    VGUID clsid;
    VOleServerObjectRegistryDataBlock names;
    DWORD status;          // OLEMISC_ flags
    VSize size;            // of new objects, in pixels
    const char* verbs[4];  // from verb 0 on
    const char* fileType;  // such as ".note"; null when it has no files
};

class Embedded : public VOleInterfaceFamily,
                 public IOleObject,
                 public IViewObject2,
                 public IPersistStorage,
                 public IOleInPlaceObject,
                 public IOleInPlaceActiveObject {
    VCLASS(Embedded, VOleInterfaceFamily)
public:
    Embedded(VOleServerObject* object, const EmbeddedDescription& description);

    // --- What forms call ---

    bool QueryInterface(const VGUID& id, void** interface) override;
    HRESULT QueryInterface(REFIID iid, void** interface) override {
        return GetDelegateUnknown()->QueryInterface(iid, interface);
    }
    ULONG AddRef() override { return GetDelegateUnknown()->AddRef(); }
    ULONG Release() override { return GetDelegateUnknown()->Release(); }

    HRESULT SetClientSite(IOleClientSite* site) override;
    HRESULT GetClientSite(IOleClientSite** site) override;
    HRESULT SetHostNames(const OLECHAR* program, const OLECHAR* document) override;
    HRESULT Close(DWORD saving) override;
    HRESULT SetMoniker(DWORD, IMoniker*) override { return E_NOTIMPL; }
    HRESULT GetMoniker(DWORD, DWORD, IMoniker** moniker) override;
    HRESULT InitFromData(IDataObject*, BOOL, DWORD) override { return E_NOTIMPL; }
    HRESULT GetClipboardData(DWORD, IDataObject** data) override;
    HRESULT DoVerb(LONG verb, MSG* message, IOleClientSite* site, LONG index, HWND parent,
                   const RECT* place) override;
    HRESULT EnumVerbs(IEnumOLEVERB** verbs) override;
    HRESULT Update() override { return S_OK; }
    HRESULT IsUpToDate() override { return S_OK; }
    HRESULT GetUserClassID(CLSID* clsid) override { return GetClassID(clsid); }
    HRESULT GetUserType(DWORD form, OLECHAR** text) override;
    HRESULT SetExtent(DWORD aspect, SIZE* himetric) override;
    HRESULT GetExtent(DWORD aspect, SIZE* himetric) override;
    HRESULT Advise(IAdviseSink* sink, DWORD* connection) override;
    HRESULT Unadvise(DWORD connection) override;
    HRESULT EnumAdvise(IEnumSTATDATA** advices) override;
    HRESULT GetMiscStatus(DWORD aspect, DWORD* status) override;
    HRESULT SetColorScheme(LOGPALETTE*) override { return E_NOTIMPL; }

    HRESULT Draw(DWORD aspect, LONG index, void* aspectInfo, DVTARGETDEVICE* target,
                 HDC targetDevice, HDC dc, const RECT* bounds, const RECT* metafileBounds,
                 BOOL (*goesOn)(ULONG_PTR), ULONG_PTR parameter) override;
    HRESULT GetColorSet(DWORD, LONG, void*, DVTARGETDEVICE*, HDC, LOGPALETTE** colors) override;
    HRESULT Freeze(DWORD, LONG, void*, DWORD*) override { return E_NOTIMPL; }
    HRESULT Unfreeze(DWORD) override { return E_NOTIMPL; }
    HRESULT SetAdvise(DWORD aspects, DWORD flags, IAdviseSink* sink) override;
    HRESULT GetAdvise(DWORD* aspects, DWORD* flags, IAdviseSink** sink) override;
    HRESULT GetExtent(DWORD aspect, LONG index, DVTARGETDEVICE* target, SIZE* himetric) override;

    HRESULT GetClassID(CLSID* clsid) override;
    HRESULT IsDirty() override { return fIsChanged ? S_OK : S_FALSE; }
    HRESULT InitNew(IStorage* storage) override;
    HRESULT Load(IStorage* storage) override;
    HRESULT Save(IStorage* storage, BOOL sameAsLoad) override;
    HRESULT SaveCompleted(IStorage*) override { return S_OK; }
    HRESULT HandsOffStorage() override { return S_OK; }

    HRESULT GetWindow(HWND* window) override;
    HRESULT ContextSensitiveHelp(BOOL) override { return S_OK; }
    HRESULT InPlaceDeactivate() override;
    HRESULT UIDeactivate() override;
    HRESULT SetObjectRects(const RECT* place, const RECT* clip) override;
    HRESULT ReactivateAndUndo() override { return E_NOTIMPL; }
    HRESULT TranslateAccelerator(MSG* message) override;
    HRESULT OnFrameWindowActivate(BOOL) override { return S_OK; }
    HRESULT OnDocWindowActivate(BOOL) override { return S_OK; }
    HRESULT ResizeBorder(const RECT*, IOleInPlaceUIWindow*, BOOL) override { return S_OK; }
    HRESULT EnableModeless(BOOL) override { return S_OK; }

protected:
    // --- What classes say of themselves ---

    virtual void Paint(VCanvas& canvas, const VRect& place) = 0;

    // The control that it is edited in, as a child of another window, and the place that this gets
    // there. The rest of the window shows what Paint draws.
    virtual std::unique_ptr<VWindow> MakeEditor(VWindow& parent) = 0;
    virtual VRect GetEditorPlace(const VRect& window) const { return window; }

    // What is saved of it.
    virtual VString GetContents() const = 0;
    virtual void SetContents(const VString& contents) = 0;

    // The menu that its form shows while it is edited.
    virtual VPopupMenu* GetMenu() { return nullptr; }

    // One of its own verbs, which are counted from 1; whether there is one.
    virtual bool Perform(int) { return false; }

    // --- What they call ---

    // After each change, and when that was saved elsewhere than in a form. The form may let the
    // object go when it hears of it.
    void Changed();
    void Saved() { fIsChanged = false; }

    // Shows it in a window of its own.
    bool Open();

    // What the form tells those in it, a DISPID_AMBIENT_ value; left out when it doesn't.
    VVariant GetAmbient(DISPID ambient) const;

    IOleClientSite* GetSite() const { return fSite.Get(); }
    VWindow* GetEditor() const { return fEditor.get(); }

private:
    // Its pictures, for forms that show it as an icon, or where its class is missing.
    template <class Interface>
    platform::Held<Interface> AskPictures();

    enum class State { Closed, InPlace, Edited, Open };  // in its own window the last one

    bool Activate(IOleClientSite* site);
    bool Edit();
    void ShowMenu(IOleInPlaceFrame& frame, VPopupMenu& menu);
    void HideMenu(IOleInPlaceFrame& frame);
    void MakeEditorIn(std::unique_ptr<VWindow> window);
    void EndWindow();

    bool Resized(VWindow*, VEventData*);
    bool Painting(VWindow*, VPaintEventData* data);
    bool FocusChanged(VWindow*, VEventData* data);
    bool OwnWindowClosing(VWindow* window, VEventData*);
    bool OwnWindowClosed(VWindow*, VEventData*);

    const EmbeddedDescription& fDescription;
    SIZE fSize;  // in hundredths of a millimetre
    bool fIsChanged = false;
    VString fDocument;  // that it is in
    platform::Held<IOleClientSite> fSite;
    platform::Held<IAdviseSink> fSink, fViewSink;

    platform::Held<IUnknown> fPictures;

    State fState = State::Closed;
    std::unique_ptr<VWindow> fWindow, fEditor;
    platform::Held<IOleInPlaceSite> fPlace;
    platform::Held<IOleInPlaceFrame> fFrame;
    platform::Held<IOleInPlaceUIWindow> fDocumentWindow;
    HMENU fBar = nullptr;  // the form's menus and its own
    HOLEMENU fBarDescription = nullptr;
};

// What the registry has of a class besides its names: its verbs, its status and its files.
class EmbeddedRegistryData final : public VOleInterfaceFamilyRegistryData {
public:
    explicit EmbeddedRegistryData(const EmbeddedDescription& description)
        : VOleInterfaceFamilyRegistryData(description.clsid, nullptr), fDescription(description) {}

    bool Register(VApplication* application) override;
    bool Unregister(VApplication* application) override;

private:
    const EmbeddedDescription& fDescription;
};

// Texts for the caller, from the task allocator.
HRESULT CopyText(const VString& text, OLECHAR** copy);

// The shared object's own.
VApplication& GetModuleApplication();

// Offers a class, whose kDescription tells about it.
template <class View>
class EmbeddedClass {
    struct Object final : VOleServerObject {
        VGUID OleClassID() override { return View::kDescription.clsid; }
        View view{this};
    };
    static VOleServerObject* Make(const IUnknown*) { return new Object; }

    const VOleServerObjectListEntry fEntry{&Make, View::kDescription.clsid};
    VOleServerObjectRegistryData fData{View::kDescription.clsid, &View::kDescription.names};
    EmbeddedRegistryData fDetails{View::kDescription};
};
