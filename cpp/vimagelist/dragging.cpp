#include "vimagelist.h"
#include "vimagelist/reference.h"
#include "winuser.h"

// Where the image belongs in the window that it is over.
static POINT FindPlace(HWND window, const VPoint* point, bool screen) {
    POINT place = point ? point->GetPOINT() : POINT();
    if (!point)
        ::GetCursorPos(&place);
    if (!point || screen)
        ::MapWindowPoints(nullptr, window, &place, 1);
    return place;
}

bool VImageList::BeginDrag(int index, const VPoint* hotSpot) const {
    const VPoint corner = hotSpot ? *hotSpot : VPoint();
    if (!fReference || fReference->isDragging)
        return false;
    fReference->isDragging = ::ImageList_BeginDrag(GetHandle(), index, corner.x, corner.y);
    return fReference->isDragging;
}

bool VImageList::DragEnter(HWND window, const VPoint* point, bool screen) const {
    if (!fReference || !fReference->isDragging)
        return false;
    fReference->dragWindow = window ? window : ::GetDesktopWindow();
    const POINT place = FindPlace(fReference->dragWindow, point, screen);
    return ::ImageList_DragEnter(fReference->dragWindow, place.x, place.y);
}

bool VImageList::DragMove(const VPoint* point, bool screen) const {
    if (!fReference || !fReference->dragWindow)
        return false;
    const POINT place = FindPlace(fReference->dragWindow, point, screen);
    return ::ImageList_DragMove(place.x, place.y);
}

bool VImageList::DragShow(bool show) const {
    return fReference && fReference->isDragging && ::ImageList_DragShowNolock(show);
}

bool VImageList::DragLeave(HWND window) const {
    if (!fReference || !fReference->dragWindow)
        return false;
    if (!window)
        window = fReference->dragWindow;
    if (window == fReference->dragWindow)
        fReference->dragWindow = nullptr;
    return ::ImageList_DragLeave(window);
}

bool VImageList::EndDrag() const {
    if (!fReference || !fReference->isDragging)
        return false;
    ::ImageList_EndDrag();
    fReference->dragWindow = nullptr;
    fReference->isDragging = false;
    return true;
}

VImageList VImageList::GetDragImageList() const {
    return VImageList(::ImageList_GetDragImage(nullptr, nullptr), false);
}

VPoint VImageList::GetDragPosition() const {
    POINT position;
    ::ImageList_GetDragImage(&position, nullptr);
    return position;
}

VPoint VImageList::GetDragOffset() const {
    POINT hotSpot;
    ::ImageList_GetDragImage(nullptr, &hotSpot);
    return hotSpot;
}
