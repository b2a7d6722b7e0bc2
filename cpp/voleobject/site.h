// The place of an object in a form, as the object sees it.
#pragma once

#include "vole/interfacebases.h"
#include "voleobject.h"

// Controls may keep their site for longer than they are in the form; then it answers E_UNEXPECTED.
// Handlers of the events that it fires may end the object.
class Site final : public VIOleClientSite,
                   public VIAdviseSink,
                   public VIOleInPlaceSite,
                   public VIOleControlSite,
                   public VIBoundObjectSite,
                   public VIPropertyNotifySink,
                   public VISimpleFrameSite,
                   public VIDispatch {
public:
    explicit Site(VOleObject& owner);

    HRESULT QueryInterface(REFIID iid, void** object) override;
    ULONG AddRef() override { return ++fReferences; }
    ULONG Release() override;

    // Called when the object is closed.
    void Leave() { fOwner = nullptr; }
    void EndSubclassing();

    // --- clientsite.cpp ---

    HRESULT SaveObject() override;
    HRESULT GetMoniker(DWORD assign, DWORD which, IMoniker** moniker) override;
    HRESULT GetContainer(IOleContainer** container) override;
    HRESULT OnShowWindow(BOOL show) override;
    HRESULT RequestNewObjectLayout() override;

    void OnDataChange(FORMATETC* format, STGMEDIUM* medium) override;
    void OnViewChange(DWORD aspect, LONG index) override;

    // --- inplacesite.cpp ---

    HRESULT GetWindow(HWND* window) override;
    HRESULT CanInPlaceActivate() override;
    HRESULT OnInPlaceActivate() override;
    HRESULT OnUIActivate() override;
    HRESULT GetWindowContext(IOleInPlaceFrame** frame, IOleInPlaceUIWindow** document, RECT* place,
                             RECT* clip, OLEINPLACEFRAMEINFO* info) override;
    HRESULT OnUIDeactivate(BOOL undoable) override;
    HRESULT OnInPlaceDeactivate() override;
    HRESULT DeactivateAndUndo() override;
    HRESULT OnPosRectChange(const RECT* place) override;

    // --- controlsite.cpp ---

    HRESULT OnControlInfoChanged() override;
    HRESULT LockInPlaceActive(BOOL lock) override;
    HRESULT TransformCoords(POINTL* himetric, POINTF* container, DWORD flags) override;
    HRESULT OnFocus(BOOL gotFocus) override;

    HRESULT OnChanged(DISPID property) override;
    HRESULT OnRequestEdit(DISPID property) override;

    HRESULT PreMessageFilter(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                             LRESULT* result, DWORD* cookie) override;
    HRESULT PostMessageFilter(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                              LRESULT* result, DWORD cookie) override;

    // The ambient properties.
    HRESULT Invoke(DISPID id, REFIID reserved, LCID locale, WORD flags, DISPPARAMS* parameters,
                   VARIANT* result, EXCEPINFO* exception, UINT* argument) override;

    // --- cursors.cpp ---

    HRESULT GetCursor(DISPID property, ICursor** cursor, void** columns) override;

private:
    ~Site() override = default;

    VOleEmbeddedObject* GetObject() const;  // null when it has left

    // The object's own window gets a procedure that tells dialogs which keys it wants.
    void Subclass(HWND window);
    static LRESULT ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    VLink<VOleObject> fOwner;
    HWND fSubclassed = nullptr;
    WNDPROC fFormerProcedure = nullptr;
    ULONG fReferences = 0;
};
