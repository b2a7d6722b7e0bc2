// Where an object lies in the form, and how large it is.
#include <cstdlib>

#include "vole/tools.h"
#include "volecontainer/document.h"
#include "winuser.h"

using platform::Held;

// Both ways, since the axes of the device and of hundredths of a millimetre differ in direction.
static SIZE ConvertSize(SIZE size, bool toPixels) {
    RECT rect{0, 0, size.cx, size.cy};
    VOleConvertRectHimetric(&rect, nullptr, toPixels);
    return {rect.right, std::abs(rect.bottom)};
}

static SIZE GetExtentOf(const RECT& rect) {
    return {std::abs(rect.right - rect.left), std::abs(rect.bottom - rect.top)};
}

static void Resize(RECT& rect, SIZE size) {
    rect.right = rect.left + size.cx;
    rect.bottom = rect.top + size.cy;
}

// --- The object's own size ---

bool VOleEmbeddedObject::GetExtent(SIZE& pixels) const {
    const Held<IOleObject> object = fOleObject;
    SIZE size{};
    if (!object || FAILED(object->GetExtent(fFormat.dwAspect, &size)))
        return false;
    pixels = ConvertSize(size, true);
    return true;
}

void VOleEmbeddedObject::TellExtent() {
    const Held<IOleObject> object = fOleObject;
    if (!object)
        return;
    SIZE size = ConvertSize(GetExtentOf(fRect), false);
    const DWORD aspect = fFormat.dwAspect;
    if (!::OleIsRunning(object.Get()))
        ::OleRun(object.Get());
    object->SetExtent(aspect, &size);
}

void VOleEmbeddedObject::PlaceNew(const Placement* place) {
    const VEventGenerator::Guard self(fOwner);
    RECT rect = fRect;
    SIZE size{};
    if (place)
        size = place->size;
    if ((!size.cx || !size.cy) && HasFlag(kOwnExtent))
        GetExtent(size);
    if (!self)
        return;
    if (!size.cx || !size.cy)
        size = GetExtentOf(rect);
    if (place) {
        rect.left = place->position.x - place->grab.x;
        rect.top = place->position.y - place->grab.y;
    }
    Resize(rect, size);
    fRect = rect;
}

bool VOleEmbeddedObject::UpdateExtents() {
    const VEventGenerator::Guard self(fOwner);
    SIZE size;
    if (!HasFlag(kOwnExtent) || !GetExtent(size) || !self)
        return false;
    const SIZE present = GetExtentOf(fRect);
    if (size.cx == present.cx && size.cy == present.cy)
        return false;
    RECT rect = fRect;
    Resize(rect, size);
    SetRect(rect);
    if (self)
        TellExtent();
    if (!self)
        return false;
    VOleUpdateExtentsEventData data;
    data.width = size.cx;
    data.height = size.cy;
    fOwner.CallEventHandler(UpdateExtentsEvent, &fOwner, &data);
    return static_cast<bool>(self);
}

// --- The rectangle ---

void VOleEmbeddedObject::SetRect(const RECT& rect) {
    if (::EqualRect(&rect, &fRect))
        return;
    Invalidate();
    fRect = rect;
    Invalidate();
    if (!IsOpen())
        return;
    fDocument->SetDirty();
    fDocument->PostUpdate();
    constexpr RECT kAll{0, 0, INT32_MAX, INT32_MAX};
    const RECT place = fRect;
    if (const Held<IOleInPlaceObject> active = GetInplaceObject())
        active->SetObjectRects(&place, &kAll);
}

void VOleEmbeddedObject::ScrollBy(const VPoint& distance) {
    ::OffsetRect(&fRect, distance.x, distance.y);
}

void VOleEmbeddedObject::OnPosRectChange(const RECT* rect) {
    const VEventGenerator::Guard self(fOwner);
    RECT wanted = rect ? *rect : fRect;
    // Lists of that class forget their place when they open.
    const bool isLost = std::abs(fRect.left) > 10 || std::abs(fRect.top) > 10;
    if (IsControl() && !wanted.left && !wanted.top && isLost && !IsInDesignMode() &&
        fClassName.Position("MSDBCtls.DBList") != VString::kNotFound)
        ::OffsetRect(&wanted, fRect.left, fRect.top);
    VOlePosRectChangeEventData data;
    data.x = wanted.left;
    data.y = wanted.top;
    data.width = wanted.right - wanted.left;
    data.height = wanted.bottom - wanted.top;
    fOwner.CallEventHandler(PosRectChangeEvent, &fOwner, &data);
    if (!self || !IsOpen())
        return;
    SIZE size{data.width, data.height};
    if (HasFlag(kOwnExtent)) {
        size = GetExtentOf(fRect);
        GetExtent(size);
    }
    if (self)
        SetRect({data.x, data.y, data.x + size.cx, data.y + size.cy});
}

VRect VOleObject::GetRectangle(bool screen) const {
    VRect rect = fObject->fRect;
    POINT corner{rect.x, rect.y};
    if (screen && GetOpened() && ::ClientToScreen(fObject->GetFormWindow(), &corner)) {
        rect.x = corner.x;
        rect.y = corner.y;
    }
    return rect;
}

// The object hears of its size only when that changes.
static bool Place(VOleEmbeddedObject& object, const VRect& place) {
    const VEventGenerator::Guard self(object.GetOwner());
    const VRect former = object.GetRect();
    object.SetRect(place.GetRECT());
    if (self && (former.width != place.width || former.height != place.height))
        object.TellExtent();
    return true;
}

bool VOleObject::SetRectangle(const VRect& rectangle) {
    return GetUseObjectExtents() ? Move({rectangle.x, rectangle.y}) : Place(*fObject, rectangle);
}

bool VOleObject::Move(const VPoint& position) {
    const VRect place = fObject->fRect;
    return Place(*fObject, {position.x, position.y, place.width, place.height});
}

VPoint VOleObject::GetSize() const {
    const VRect place = fObject->fRect;
    return GetOpened() ? VPoint(place.width, place.height) : VPoint();
}

bool VOleObject::SetSize(const VPoint& size) {
    const VRect place = fObject->fRect;
    if (size == VPoint() || (GetOpened() && GetUseObjectExtents()))
        return false;
    return Place(*fObject, {place.x, place.y, size.x, size.y});
}

VPoint VOleObject::GetObjectExtent() const {
    SIZE size{};
    fObject->GetExtent(size);
    return {size.cx, size.cy};
}

bool VOleObject::GetUseObjectExtents() const {
    return fObject->HasFlag(kOwnExtent);
}

bool VOleObject::SetUseObjectExtents(bool use) {
    fObject->SetFlag(kOwnExtent, use);
    if (use)
        fObject->UpdateExtents();
    return true;
}
