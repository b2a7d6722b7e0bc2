// The form as objects see it that are active in place: its menu bar, the room at its edges, its
// status text. It is also the window of their document.
#pragma once

#include <vector>

#include "vform.h"
#include "vole/interfacebases.h"
#include "voleobject.h"

// Objects may keep it for longer than the form exists.
class Frame final : public VIOleInPlaceFrame {
public:
    explicit Frame(VForm* form) : VIOleInPlaceFrame(nullptr, nullptr), fForm(form) {}

    HRESULT QueryInterface(REFIID iid, void** object) override;
    ULONG AddRef() override { return ++fReferences; }
    ULONG Release() override;

    // Only one object has menus and toolbars here. While there is none, none can be put here, so
    // that an object which has lost them meanwhile leaves nothing behind.
    VOleObject* GetOwner() const { return fOwner; }
    void SetOwner(VOleObject* object) { fOwner = object; }
    bool NegotiatesMenus() const { return fNegotiatesMenus; }
    void SetNegotiatesMenus(bool negotiates) { fNegotiatesMenus = negotiates; }

    IOleInPlaceActiveObject* GetActiveObject() const { return fActiveObject.Get(); }
    const VString& GetActiveObjectName() const { return fActiveObjectName; }

    // Puts the form's own menu back, whatever the object does about its bar.
    void RestoreMenu();

    HRESULT GetWindow(HWND* window) override;
    HRESULT GetBorder(RECT* border) override;
    HRESULT RequestBorderSpace(const BORDERWIDTHS* widths) override;
    HRESULT SetBorderSpace(const BORDERWIDTHS* widths) override;
    HRESULT SetActiveObject(IOleInPlaceActiveObject* object, const OLECHAR* name) override;
    HRESULT SetStatusText(const OLECHAR* text) override;
    HRESULT TranslateAccelerator(MSG* message, WORD id) override;

    // In menumerging.cpp
    HRESULT InsertMenus(HMENU shared, OLEMENUGROUPWIDTHS* widths) override;
    HRESULT SetMenu(HMENU shared, HOLEMENU descriptor, HWND activeObject) override;
    HRESULT RemoveMenus(HMENU shared) override;

private:
    ~Frame() override = default;
    void TakeOutMenus();

    const VLink<VForm> fForm;
    VLink<VOleObject> fOwner;
    HMENU fSharedMenu = nullptr;  // the object's bar, as long as menus of the form are in it
    std::vector<HMENU> fTakenIn;  // these menus
    bool fIsShared = false;       // the form shows the bar
    bool fNegotiatesMenus = true;
    ULONG fReferences = 0;
};
