// How an object is drawn, which only happens when its form is painted.
#include "vole/tools.h"
#include "volecontainer/document.h"
#include "winuser.h"

using platform::Held;

bool VOleEmbeddedObject::IsBusy() const {
    return !fIsSetUp || fInplace;
}

void VOleEmbeddedObject::Draw(HDC dc) {
    if (IsBusy() || !HasFlag(kVisible) || (fOwner.GetInvisibleAtRuntime() && !IsInDesignMode()))
        return;
    const VEventGenerator::Guard self(fOwner);
    const RECT place = fRect;
    const int saved = ::SaveDC(dc);
    const HRGN region = ::CreateRectRgn(place.left, place.top, place.right, place.bottom);
    ::SelectClipRgn(dc, region);
    ::DeleteObject(region);
    ::FillRect(dc, &place, ::GetSysColorBrush(COLOR_WINDOW));
    RECT filled = place;
    SIZE size;
    if (fOwner.GetDrawMode() == VOleDrawMode::OwnSize && GetExtent(size))
        filled = {place.left, place.top, place.left + size.cx, place.top + size.cy};
    if (const Held<IViewObject> view = self ? fView : nullptr)
        view->Draw(fFormat.dwAspect, -1, nullptr, nullptr, nullptr, dc, &filled, nullptr, nullptr,
                   0);
    if (self) {
        if (IsSelected() && fOwner.GetDrawSelectHandles() && IsInDesignMode())
            VOleDrawHandles(place, dc);
        if (fIsOpenInServer)
            VOleDrawHatching(place, dc);
        if (fDocument && fDocument->GetOwner().GetShowObjectType())
            VOleDrawRectOutline(&place, dc, IsLinked());
    }
    ::RestoreDC(dc, saved);
}

void VOleEmbeddedObject::Invalidate(bool evenIfHidden) {
    const HWND window = fIsSetUp && (evenIfHidden || HasFlag(kVisible)) ? GetFormWindow() : nullptr;
    if (window)
        ::InvalidateRect(window, &fRect, true);
}

void VOleEmbeddedObject::SetOpenInServer(bool isOpen) {
    fIsOpenInServer = isOpen;
    Invalidate();
}

bool VOleObject::Invalidate(bool) {
    fObject->Invalidate();
    return true;
}

bool VOleObject::Repaint() {
    fObject->Invalidate();
    if (const HWND window = fObject->GetFormWindow())
        ::UpdateWindow(window);
    return true;
}

bool VOleObject::SetDrawMode(VOleDrawMode mode) {
    fDrawMode = mode;
    fObject->Invalidate();
    return true;
}

bool VOleObject::GetVisible() const {
    return fObject->HasFlag(kVisible);
}

bool VOleObject::SetVisible(bool visible) {
    if (GetVisible() == visible)
        return true;
    const Guard self(*this);
    fObject->SetFlag(kVisible, visible);
    fObject->Invalidate(true);
    if (visible)
        fObject->ActivateWhenVisible();
    else
        fObject->DeactivateInplace(true);
    return true;
}

bool VOleObject::GetDrawSelectHandles() const {
    return GetOpened() && GetVisible() && fObject->HasFlag(kHandlesDrawn);
}

bool VOleObject::SetDrawSelectHandles(bool draw) {
    fObject->SetFlag(kHandlesDrawn, draw);
    fObject->Invalidate();
    return true;
}
