// Where the form stands on the screen, and how it looks there.
#include <algorithm>

#include "multimon.h"
#include "vapplication.h"
#include "vcanvas.h"
#include "vform.h"
#include "vform/center.h"
#include "vicon.h"
#include "vwindowevent.h"
#include "wingdi.h"
#include "winuser.h"

VWindowState VForm::GetWindowState() const {
    return IsMinimized(GetHandle())   ? VWindowState::Minimized
           : IsMaximized(GetHandle()) ? VWindowState::Maximized
                                      : VWindowState::Normal;
}

bool VForm::SetWindowState(VWindowState state) {
    switch (state) {
    case VWindowState::Normal: return ::ShowWindow(GetHandle(), SW_SHOWNORMAL);
    case VWindowState::Minimized: return ::ShowWindow(GetHandle(), SW_SHOWMINIMIZED);
    case VWindowState::Maximized: return ::ShowWindow(GetHandle(), SW_SHOWMAXIMIZED);
    }
    return false;
}

bool VForm::Show(VShowStyle style) {
    ::ShowWindow(GetHandle(), style);
    return true;
}

bool VForm::GetActive() const {
    return GetHandle() && ::GetActiveWindow() == GetHandle();
}

// Handlers may destroy the form, or delete it.
bool VForm::Activate() const {
    const HWND handle = GetHandle();
    if (handle)
        ::SetActiveWindow(handle);
    return ::IsWindow(handle);
}

bool VForm::RedrawFrame() {
    return ::RedrawWindow(GetHandle(), nullptr, nullptr,
                          RDW_INVALIDATE | RDW_NOCHILDREN | RDW_UPDATENOW | RDW_FRAME);
}

// --- Place ---

bool VForm::Center() {
    return Center(GetParent());
}

// Where something of a length begins when it is put into the middle of something else, but between
// the ends of the screen.
static int CenterOn(int begin, int length, int own, int first, int end) {
    const int centred = begin + (length - own) / 2;
    return std::max(std::min(centred, end - own), first);
}

void CenterWindow(VWindow& window, const VWindow* reference) {
    const VRect around =
        reference ? reference->GetClientRectangle(true) : VApplication::GetWorkArea();
    const RECT area = around.GetRECT();
    MONITORINFO monitor{.cbSize = sizeof monitor};
    ::GetMonitorInfo(::MonitorFromRect(&area, MONITOR_DEFAULTTONEAREST), &monitor);
    const RECT &screen = monitor.rcMonitor, &work = monitor.rcWork;
    VRect place = window.GetRectangle(true);
    place.x = CenterOn(around.x, around.width, place.width, screen.left, work.right);
    place.y = CenterOn(around.y, around.height, place.height, screen.top, work.bottom);
    window.SetRectangle(place);
}

bool VForm::Center(const VWindow* reference) {
    if (GetWindowState() == VWindowState::Normal)
        CenterWindow(*this, reference);
    return true;
}

bool VForm::SetMaximizedSize(const VSize& size) {
    fLimits.maximized = size;
    return true;
}

bool VForm::SetMaximizedPosition(const VPoint& position) {
    fLimits.corner = position;
    return true;
}

bool VForm::SetMinimumTrackingSize(const VSize& size) {
    fLimits.least = size;
    return true;
}

bool VForm::SetMaximumTrackingSize(const VSize& size) {
    fLimits.greatest = size;
    return true;
}

// The form's own number, or else what the system proposes now: the screen may have changed.
static void Limit(int& own, int& before, LONG& proposed) {
    if (own == -1 || own == before)
        own = before = proposed;
    proposed = own;
}

bool VForm::LimitSize(const VMessage& message, long& result) {
    const Guard self(*this);
    VWindow::ProcessMessage(message, result);
    if (!self)
        return true;
    auto& limits = *reinterpret_cast<MINMAXINFO*>(message.lParam);
    Limit(fLimits.maximized.width, fProposed.maximized.width, limits.ptMaxSize.x);
    Limit(fLimits.maximized.height, fProposed.maximized.height, limits.ptMaxSize.y);
    Limit(fLimits.corner.x, fProposed.corner.x, limits.ptMaxPosition.x);
    Limit(fLimits.corner.y, fProposed.corner.y, limits.ptMaxPosition.y);
    Limit(fLimits.least.width, fProposed.least.width, limits.ptMinTrackSize.x);
    Limit(fLimits.least.height, fProposed.least.height, limits.ptMinTrackSize.y);
    Limit(fLimits.greatest.width, fProposed.greatest.width, limits.ptMaxTrackSize.x);
    Limit(fLimits.greatest.height, fProposed.greatest.height, limits.ptMaxTrackSize.y);
    result = 0;
    return true;
}

// --- Windows that move along ---

bool VForm::AddPinnedWindow(VWindow* window) {
    fPinnedWindows.push_back(window);
    if (fPinnedWindows.size() == 1)
        SetEventHandler(PositionChangedEvent, this, &VForm::PositionChangedEventHandler);
    return true;
}

bool VForm::RemovePinnedWindow(VWindow* window) {
    const auto found = std::find(fPinnedWindows.begin(), fPinnedWindows.end(), window);
    if (found != fPinnedWindows.end())
        fPinnedWindows.erase(found);
    return true;
}

bool VForm::PositionChangedEventHandler(VForm*, VResizeEventData* data) {
    if (IsMinimized(GetHandle()))
        return false;
    const VPoint distance(data->newRectangle.x - GetLastRectangle().x,
                          data->newRectangle.y - GetLastRectangle().y);
    HDWP moves = ::BeginDeferWindowPos(static_cast<int>(fPinnedWindows.size()));
    for (VWindow* window : fPinnedWindows) {
        if (!window || !window->GetHandle())
            continue;
        const VRect place = window->GetRectangle(true);
        moves = ::DeferWindowPos(moves, window->GetHandle(), nullptr, place.x + distance.x,
                                 place.y + distance.y, 0, 0,
                                 SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
        if (!moves)
            return false;
    }
    ::EndDeferWindowPos(moves);
    return false;
}

// --- Looks ---

VIcon VForm::SetIcon(const VIcon& icon, bool big) {
    const LRESULT former =
        ::SendMessage(GetHandle(), WM_SETICON, big, reinterpret_cast<LPARAM>(icon.GetHandle()));
    return VIcon(reinterpret_cast<HICON>(former), false);
}

VIcon VForm::GetIcon(bool big) const {
    return VIcon(reinterpret_cast<HICON>(::SendMessage(GetHandle(), WM_GETICON, big, 0)), false);
}

bool VForm::EraseBackgroundHandler(VWindow*, VPaintEventData* data) {
    const HDC dc = data->canvas->GetHandle();
    HBRUSH brush = nullptr;
    RECT area = {};
    ::GetClientRect(GetHandle(), &area);
    SelectControlColors(dc, &brush, true, true, nullptr, nullptr, false);
    ::FillRect(dc, &area, brush);
    return true;
}
