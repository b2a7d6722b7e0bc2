// Where a window is, and how it is shown.
#include "vregion.h"
#include "vwindow/details.h"
#include "winuser.h"

static HWND HandleOf(const VWindow* window) {
    return window ? window->GetHandle() : nullptr;
}

VRect VWindow::GetRectangle(bool screen) const {
    RECT rect = {};
    ::GetWindowRect(fHandle, &rect);
    if (!screen && GetStyle() & WS_CHILD)
        ::MapWindowPoints(nullptr, ::GetParent(fHandle), reinterpret_cast<POINT*>(&rect), 2);
    return rect;
}

bool VWindow::SetRectangle(const VRect& rectangle, bool repaint) {
    return Move(rectangle, repaint);
}

VRect VWindow::GetClientRectangle(bool screen) const {
    RECT rect = {};
    ::GetClientRect(fHandle, &rect);
    if (screen)
        ::MapWindowPoints(fHandle, nullptr, reinterpret_cast<POINT*>(&rect), 2);
    return rect;
}

bool VWindow::MapWindowPoint(const VWindow* from, const VWindow* to, VPoint& point) {
    POINT mapped = point.GetPOINT();
    ::MapWindowPoints(HandleOf(from), HandleOf(to), &mapped, 1);
    point = mapped;
    return true;
}

// --- Moving ---

bool VWindow::Move(const VRect& rectangle, bool repaint) {
    return ::MoveWindow(fHandle, rectangle.x, rectangle.y, rectangle.width, rectangle.height,
                        repaint);
}

bool VWindow::Move(const VPoint& corner, bool repaint) {
    const VRect rectangle = GetRectangle();
    const HWND handle = fHandle;
    const bool isMoved =
        ::MoveWindow(handle, corner.x, corner.y, rectangle.width, rectangle.height, repaint);
    if (repaint)
        ::UpdateWindow(handle);
    return isMoved;
}

static bool Defer(void*& moves, HWND handle, const VRect& rectangle, UINT flags) {
    moves = ::DeferWindowPos(static_cast<HDWP>(moves), handle, nullptr, rectangle.x, rectangle.y,
                             rectangle.width, rectangle.height, SWP_NOZORDER | flags);
    return moves;
}

bool VWindow::Move(const VRect& rectangle, void*& moves) {
    return Defer(moves, fHandle, rectangle, 0);
}

bool VWindow::Move(const VPoint& corner, void*& moves) {
    return Defer(moves, fHandle, {corner.x, corner.y, 0, 0}, SWP_NOSIZE);
}

void* VWindow::BeginDeferMove(int count) {
    return ::BeginDeferWindowPos(count);
}

bool VWindow::EndDeferMove(void* moves) {
    return ::EndDeferWindowPos(static_cast<HDWP>(moves));
}

int VWindow::GetLeft() const {
    return GetRectangle().x;
}

int VWindow::GetTop() const {
    return GetRectangle().y;
}

int VWindow::GetWidth() const {
    return GetRectangle().width;
}

int VWindow::GetHeight() const {
    return GetRectangle().height;
}

bool VWindow::SetLeft(int left, bool repaint) {
    return Move(VPoint(left, GetRectangle().y), repaint);
}

bool VWindow::SetTop(int top, bool repaint) {
    return Move(VPoint(GetRectangle().x, top), repaint);
}

bool VWindow::SetWidth(int width, bool repaint) {
    VRect rectangle = GetRectangle();
    rectangle.width = width;
    return Move(rectangle, repaint);
}

bool VWindow::SetHeight(int height, bool repaint) {
    VRect rectangle = GetRectangle();
    rectangle.height = height;
    return Move(rectangle, repaint);
}

// --- The order of siblings ---

static bool PlaceBehind(HWND handle, HWND sibling) {
    return ::SetWindowPos(handle, sibling, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE);
}

bool VWindow::SetZOrder(unsigned int position) {
    if (!fHandle)
        return false;
    if (position == 0)
        return PlaceBehind(fHandle, HWND_TOP);
    HWND sibling = ::GetWindow(fHandle, GW_HWNDFIRST);
    for (unsigned int i = 1; sibling && i < position; i++)
        sibling = ::GetWindow(sibling, GW_HWNDNEXT);
    return sibling && (sibling == fHandle || PlaceBehind(fHandle, sibling));
}

unsigned int VWindow::GetZOrder() const {
    unsigned int position = 0;
    for (HWND sibling = ::GetWindow(fHandle, GW_HWNDFIRST); sibling && sibling != fHandle;
         sibling = ::GetWindow(sibling, GW_HWNDNEXT))
        position++;
    return position;
}

bool VWindow::BringToTop() {
    return ::BringWindowToTop(fHandle);
}

bool VWindow::BringWindowToTop(HWND handle) {
    return ::BringWindowToTop(handle);
}

// --- States ---

VWindowPlacement VWindow::GetWindowPlacement() const {
    WINDOWPLACEMENT found = {};
    found.length = sizeof found;
    if (!::GetWindowPlacement(fHandle, &found))
        return {-1, {-1, -1}, {-1, -1}, {-1, -1, -1, -1}};
    return {static_cast<VShowStyle>(found.showCmd), found.ptMinPosition, found.ptMaxPosition,
            found.rcNormalPosition};
}

bool VWindow::SetWindowPlacement(const VWindowPlacement& placement, bool restoreMaximized,
                                 bool setMinimizedPosition) {
    WINDOWPLACEMENT wanted = {};
    wanted.length = sizeof wanted;
    wanted.flags = (restoreMaximized ? WPF_RESTORETOMAXIMIZED : 0) |
                   (setMinimizedPosition ? WPF_SETMINPOSITION : 0);
    wanted.showCmd = placement.showCommand;
    wanted.ptMinPosition = placement.minimizedPosition.GetPOINT();
    wanted.ptMaxPosition = placement.maximizedPosition.GetPOINT();
    wanted.rcNormalPosition = placement.normalPosition.GetRECT();
    return ::SetWindowPlacement(fHandle, &wanted);
}

bool VWindow::IsVisible() const {
    return ::IsWindowVisible(fHandle);
}

bool VWindow::IsMinimized(HWND handle) {
    return ::IsIconic(handle);
}

bool VWindow::IsMaximized(HWND handle) {
    return ::IsZoomed(handle);
}

bool VWindow::ShowWindow(HWND handle, VShowStyle style) {
    return ::ShowWindow(handle, style);
}

HWND VWindow::GetLastActivePopupWindow(HWND handle) {
    return ::GetLastActivePopup(handle);
}

bool VWindow::ActivatePreviousInstance(HWND handle, bool foreground) {
    const HWND popup = ::GetLastActivePopup(handle);
    const bool isOnTop = ::BringWindowToTop(handle);
    if (::IsIconic(popup))
        ::ShowWindow(popup, SW_RESTORE);
    else if (foreground)
        SetForegroundWindowHandle(popup);
    else if (popup != handle)
        ::BringWindowToTop(popup);
    return isOnTop;
}

// --- What is to be painted ---

bool VWindow::Invalidate(bool erase) {
    return ::InvalidateRect(fHandle, nullptr, erase);
}

bool VWindow::Invalidate(const VRect& area, bool erase) {
    const RECT rect = area.GetRECT();
    return ::InvalidateRect(fHandle, &rect, erase);
}

bool VWindow::Invalidate(const VRegion& area, bool erase) {
    return ::InvalidateRgn(fHandle, area.GetHandle(), erase);
}

bool VWindow::Validate() {
    return ::ValidateRect(fHandle, nullptr);
}

bool VWindow::Validate(const VRect& area) {
    const RECT rect = area.GetRECT();
    return ::ValidateRect(fHandle, &rect);
}

bool VWindow::Validate(const VRegion& area) {
    return ::ValidateRgn(fHandle, area.GetHandle());
}

bool VWindow::Update(bool erase) {
    if (!fHandle)
        return false;
    if (erase)
        Invalidate(true);
    ::UpdateWindow(fHandle);
    return true;
}

bool VWindow::GetPainting() const {
    return !fPaintingOff;
}

bool VWindow::SetPainting(bool paint, bool invalidate, bool update) {
    if (!fHandle)
        return false;
    fPaintingOff = !paint;
    ::SendMessage(fHandle, WM_SETREDRAW, paint, 0);
    if (paint && update)
        Update(true);
    else if (paint && invalidate)
        Invalidate(true);
    return true;
}
