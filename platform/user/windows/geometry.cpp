#include "geometry.h"

#include <algorithm>

#include "mdi.h"
#include "toplevel.h"
#include "user/desktop/monitors.h"
#include "user/input/focus.h"
#include "user/messages/sending.h"

namespace platform {
namespace {

constexpr UINT kNothingChanges = SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER;
constexpr UINT kStateChanged = 0x8000;  // between minimised, maximised and restored
constexpr LONG kAway = -32000;          // where minimised windows are

RECT Moved(const RECT& r, LONG dx, LONG dy) {
    return {r.left + dx, r.top + dy, r.right + dx, r.bottom + dy};
}

LONG Width(const RECT& r) {
    return r.right - r.left;
}
LONG Height(const RECT& r) {
    return r.bottom - r.top;
}

POINT OriginAround(const Window& window) {
    return window.parent ? POINT{window.parent->client.left, window.parent->client.top} : POINT{};
}

void MoveInside(Window& window, LONG dx, LONG dy) {
    for (const Ref<Window>& child : window.children) {
        child->frame = Moved(child->frame, dx, dy);
        child->client = Moved(child->client, dx, dy);
        MoveInside(*child, dx, dy);
    }
}

bool IsAboveAll(const Window& window) {
    return window.extendedStyle & WS_EX_TOPMOST;
}

// Puts a window behind another one, or at an end. Windows above all others stay above, and what a
// top-level window owns stays above it. False when nothing has changed.
bool Reorder(Window& window, HWND after) {
    auto& siblings = window.parent->children;
    const auto before = siblings;
    if (window.IsTopLevel()) {
        if (after == HWND_TOPMOST)
            window.extendedStyle |= WS_EX_TOPMOST;
        else if (after == HWND_NOTOPMOST || after == HWND_BOTTOM)
            window.extendedStyle &= ~WS_EX_TOPMOST;
    }
    const Ref<Window> kept = &window;
    std::erase(siblings, kept);
    auto place = siblings.begin();
    if (after == HWND_BOTTOM)
        place = siblings.end();
    else if (after != HWND_TOP && after != HWND_TOPMOST && after != HWND_NOTOPMOST)
        place = std::ranges::find(siblings, after, [](auto& each) { return each->handle; }) + 1;
    if (window.IsTopLevel()) {
        auto firstOther =
            std::ranges::find_if_not(siblings, [](auto& each) { return IsAboveAll(*each); });
        place = IsAboveAll(window) ? std::min(place, firstOther) : std::max(place, firstOther);
    }
    siblings.insert(place, kept);
    for (size_t i = 0; window.IsTopLevel() && i < before.size(); i++)
        if (before[i]->owner == kept)
            Reorder(*before[i], HWND_TOP);
    return siblings != before;
}

bool IsSibling(const Window& window, HWND after) {
    if (after == HWND_TOP || after == HWND_BOTTOM || after == HWND_TOPMOST ||
        after == HWND_NOTOPMOST)
        return true;
    TreeLock lock;
    Ref<Window> other = FindWindowOf(after);
    return other && other.Get() != &window && other->parent == window.parent;
}

// The program's visible top-level windows above one, the next one first. Desktops don't know how
// those that they arrange lie among the others.
std::vector<Ref<TopLevel>> FindAllAbove(const Window& window) {
    TreeLock lock;
    std::vector<Ref<TopLevel>> above;
    for (const Ref<Window>& each : GetDesktop().children) {
        if (each.Get() == &window)
            break;
        if (each->style & WS_VISIBLE && IsPassing(*each) == IsPassing(window))
            above.insert(above.begin(), each->top);
    }
    return above;
}

void TellHost(Window& window, const WINDOWPOS& position) {
    const Ref<TopLevel> top = window.top;
    if (!top)
        return;
    top->Follow();
    if (!(position.flags & SWP_NOZORDER) && window.style & WS_VISIBLE) {
        const std::vector<Ref<TopLevel>> above = FindAllAbove(window);
        top->PlaceBelow(above.empty() ? nullptr : above.front().Get());
    }
}

}  // namespace

RECT FromScreen(const Window& window, RECT area) {
    TreeLock lock;
    const POINT origin = OriginAround(window);
    return Moved(area, -origin.x, -origin.y);
}

RECT ToScreen(const Window& window, RECT area) {
    TreeLock lock;
    const POINT origin = OriginAround(window);
    return Moved(area, origin.x, origin.y);
}

RECT AskForClient(Window& window, const RECT& frame) {
    const RECT inside = FromScreen(window, frame);
    NCCALCSIZE_PARAMS parameters{};
    parameters.rgrc[0] = inside;
    parameters.rgrc[1] = FromScreen(window, window.frame);
    parameters.rgrc[2] = FromScreen(window, window.client);
    WINDOWPOS position{};
    parameters.lppos = &position;
    Send(window, WM_NCCALCSIZE, TRUE, &parameters);
    // What is around the window may have moved meanwhile.
    const RECT client = Moved(Intersection(parameters.rgrc[0], inside), frame.left - inside.left,
                              frame.top - inside.top);
    return IsEmpty(client) ? RECT{client.left, client.top, client.left, client.top} : client;
}

MINMAXINFO AskForLimits(Window& window) {
    const RECT area = window.IsTopLevel() || !window.parent ? GetWorkAreaAt(window.frame) : [&] {
        TreeLock lock;
        const RECT& around = window.parent->client;
        return RECT{0, 0, Width(around), Height(around)};
    }();
    MINMAXINFO limits{};
    limits.ptMaxPosition = {area.left, area.top};
    limits.ptMaxSize = {Width(area), Height(area)};
    limits.ptMinTrackSize = {GetSystemMetrics(SM_CXMINTRACK), GetSystemMetrics(SM_CYMINTRACK)};
    limits.ptMaxTrackSize = {GetSystemMetrics(SM_CXMAXTRACK), GetSystemMetrics(SM_CYMAXTRACK)};
    Send(window, WM_GETMINMAXINFO, 0, &limits);
    if (const Ref<TopLevel> top = window.top) {
        // What fills the screen is no limit: the screen may get larger.
        const RECT all = GetDesktopBounds();
        auto limit = [](LONG size, int whole) { return size < whole ? size : 0; };
        top->SetLimits({limits.ptMinTrackSize.x, limits.ptMinTrackSize.y},
                       {limit(limits.ptMaxTrackSize.x, Width(all)),
                        limit(limits.ptMaxTrackSize.y, Height(all))});
    }
    return limits;
}

bool Place(Window& window, WINDOWPOS position) {
    const Ref<Window> kept = &window;
    if (!IsSibling(window, position.hwndInsertAfter))
        position.flags |= SWP_NOZORDER;
    position.hwnd = window.handle;
    if (!(position.flags & SWP_NOSENDCHANGING))
        Send(window, WM_WINDOWPOSCHANGING, 0, &position);
    if (!window.parent)
        return Fail(ERROR_INVALID_WINDOW_HANDLE);

    const bool isActivated = !(position.flags & (SWP_NOACTIVATE | SWP_NOZORDER | SWP_HIDEWINDOW));
    const RECT before = FromScreen(window, window.frame);
    RECT wanted = before;
    if (!(position.flags & SWP_NOMOVE))
        wanted = Moved(wanted, position.x - wanted.left, position.y - wanted.top);
    if (!(position.flags & SWP_NOSIZE)) {
        wanted.right = wanted.left + std::max(position.cx, 0);
        wanted.bottom = wanted.top + std::max(position.cy, 0);
    }
    const bool isSized = Width(wanted) != Width(before) || Height(wanted) != Height(before);
    const RECT asked = ToScreen(window, wanted);
    RECT client =
        isSized || position.flags & SWP_FRAMECHANGED
            ? AskForClient(window, asked)
            : Moved(window.client, asked.left - window.frame.left, asked.top - window.frame.top);
    if (!window.parent)
        return Fail(ERROR_INVALID_WINDOW_HANDLE);
    // What is around the window may have moved since.
    const RECT frame = ToScreen(window, wanted);
    client = Moved(client, frame.left - asked.left, frame.top - asked.top);

    const bool wasVisible = window.style & WS_VISIBLE;
    const RECT oldClient = window.client, insideBefore = FromScreen(window, oldClient);
    {
        Change change(window);
        const UINT redraws = (Width(client) != Width(oldClient) ? CS_HREDRAW : 0) |
                             (Height(client) != Height(oldClient) ? CS_VREDRAW : 0);
        if (position.flags & SWP_NOCOPYBITS || window.type->style & redraws)
            change.KeepNothing();
        if (position.flags & SWP_NOREDRAW)
            change.KeepQuiet();
        // The other window may have gone since the window was asked.
        if (!(position.flags & SWP_NOZORDER) && !(IsSibling(window, position.hwndInsertAfter) &&
                                                  Reorder(window, position.hwndInsertAfter)))
            position.flags |= SWP_NOZORDER;
        window.frame = frame;
        window.client = client;
        MoveInside(window, client.left - oldClient.left, client.top - oldClient.top);
        if (position.flags & SWP_SHOWWINDOW)
            window.style |= WS_VISIBLE;
        else if (position.flags & SWP_HIDEWINDOW)
            window.style &= ~WS_VISIBLE;
        if (!(window.style & (WS_MINIMIZE | WS_MAXIMIZE)))
            window.restored = frame;
    }
    if (wasVisible == static_cast<bool>(window.style & WS_VISIBLE))
        position.flags &= ~(SWP_SHOWWINDOW | SWP_HIDEWINDOW);
    TellHost(window, position);

    if (position.flags & SWP_HIDEWINDOW)
        GiveUpInput(window);
    else if (isActivated && window.IsTopLevel() && window.style & WS_VISIBLE)
        Activate(window);
    else if (position.flags & SWP_SHOWWINDOW)
        GiveFocusBack(window);
    if (!window.parent)
        return true;

    position.flags |= (isSized ? 0 : SWP_NOSIZE) |
                      (wanted.left == before.left && wanted.top == before.top ? SWP_NOMOVE : 0);
    const RECT inside = FromScreen(window, client);
    if (inside.left == insideBefore.left && inside.top == insideBefore.top)
        position.flags |= SWP_NOCLIENTMOVE;
    if (Width(client) == Width(oldClient) && Height(client) == Height(oldClient))
        position.flags |= SWP_NOCLIENTSIZE;
    const bool hasChanged =
        (position.flags & kNothingChanges) != kNothingChanges ||
        position.flags & (SWP_SHOWWINDOW | SWP_HIDEWINDOW | SWP_FRAMECHANGED | kStateChanged);
    position.x = wanted.left;
    position.y = wanted.top;
    position.cx = Width(wanted);
    position.cy = Height(wanted);
    if (hasChanged)
        Send(window, WM_WINDOWPOSCHANGED, 0, &position);
    return true;
}

void Raise(Window& window, bool isDoneByDesktop) {
    auto isOwned = [&](const Window& other) {
        const Window* owner = other.owner.Get();
        while (owner && owner != &window)
            owner = owner->owner.Get();
        return owner != nullptr;
    };
    {
        TreeLock lock;
        const auto& all = GetDesktop().children;
        auto first = std::ranges::find_if(all, [&](const Ref<Window>& each) {
            return each.Get() == &window ||
                   (each->style & WS_VISIBLE && IsAboveAll(*each) == IsAboveAll(window) &&
                    !isOwned(*each));
        });
        if (first == all.end() || first->Get() == &window)
            return;
    }
    constexpr UINT kOrderOnly = SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE;
    WINDOWPOS wanted{window.handle, HWND_TOP, 0, 0, 0, 0, kOrderOnly};
    Send(window, WM_WINDOWPOSCHANGING, 0, &wanted);
    if (!isDoneByDesktop)
        Place(window, {nullptr, HWND_TOP, 0, 0, 0, 0, kOrderOnly | SWP_NOSENDCHANGING});
    {
        Change change(window);
        if (window.parent && IsSibling(window, wanted.hwndInsertAfter))
            Reorder(window, wanted.hwndInsertAfter);
    }
    // Not every desktop can put a window below another one: those that stay above come after it.
    if (window.parent && wanted.hwndInsertAfter != HWND_TOP)
        for (const Ref<TopLevel>& each : FindAllAbove(window))
            each->PlaceBelow(nullptr);
}

// Gives a window a state and the place that goes with it.
static void Arrange(Window& window, DWORD state, const RECT& place) {
    const DWORD before = window.style & (WS_MINIMIZE | WS_MAXIMIZE);
    UINT flags = SWP_NOZORDER | SWP_NOACTIVATE;
    if (state != before) {
        window.wasMaximised = before == WS_MAXIMIZE;
        window.style = (window.style & ~(WS_MINIMIZE | WS_MAXIMIZE)) | state;
        flags |= SWP_FRAMECHANGED | SWP_NOCOPYBITS | kStateChanged;
        // Some desktops only tell the place after the state. Handlers that want another one would
        // keep the window as large as it still is.
        if (before == WS_MAXIMIZE && !state && AreEqual(place, window.frame))
            flags |= SWP_NOSENDCHANGING;
    } else if (state == WS_MAXIMIZE) {
        flags |= SWP_NOSENDCHANGING;  // handlers that want another place have been refused it
    }
    Place(window, {nullptr, nullptr, place.left, place.top, Width(place), Height(place), flags});
}

void Arrange(Window& window, int command) {
    const DWORD state =
        command == SW_SHOWMAXIMIZED ? WS_MAXIMIZE
        : command == SW_SHOWMINIMIZED || command == SW_MINIMIZE || command == SW_SHOWMINNOACTIVE
            ? WS_MINIMIZE
        // What was maximised before it was minimised is so again.
        : command == SW_RESTORE && window.style & WS_MINIMIZE && window.wasMaximised ? WS_MAXIMIZE
                                                                                     : 0;
    if (state == (window.style & (WS_MINIMIZE | WS_MAXIMIZE)))
        return;

    RECT place = FromScreen(window, window.restored);
    if (state == WS_MAXIMIZE) {
        const MINMAXINFO limits = AskForLimits(window);
        place = {limits.ptMaxPosition.x, limits.ptMaxPosition.y,
                 limits.ptMaxPosition.x + limits.ptMaxSize.x,
                 limits.ptMaxPosition.y + limits.ptMaxSize.y};
    } else if (state == WS_MINIMIZE && !window.IsTopLevel()) {
        // It keeps its corner, unless whoever holds it places it elsewhere.
        place.right = place.left + GetSystemMetrics(SM_CXMINIMIZED);
        place.bottom = place.top + GetSystemMetrics(SM_CYMINIMIZED);
    } else if (state == WS_MINIMIZE) {
        place = {kAway, kAway, kAway + GetSystemMetrics(SM_CXMINIMIZED),
                 kAway + GetSystemMetrics(SM_CYMINIMIZED)};
    }
    Arrange(window, state, place);
}

void MoveAllInside(Window& window, POINT distance) {
    {
        TreeLock lock;
        MoveInside(window, distance.x, distance.y);
        CountTreeChange();
    }
    for (HWND handle : GetChildren(window))
        if (Ref<Window> child = FindWindowOf(handle)) {
            const RECT client = FromScreen(*child, child->client);
            Send(*child, WM_MOVE, 0, MAKELONG(client.left, client.top));
        }
}

bool Show(Window& window, int command) {
    const Ref<Window> kept = &window;
    const bool wasVisible = window.style & WS_VISIBLE;
    const bool isShown = command != SW_HIDE;
    if (isShown && command != SW_SHOW && command != SW_SHOWNA)
        Arrange(window, command);
    else if (isShown && !wasVisible && window.style & WS_MINIMIZE && window.owner &&
             !(window.owner->style & WS_MINIMIZE))
        Arrange(window, SW_RESTORE);  // minimised with its owner, it would take that along now
    if (isShown != wasVisible)
        Send(window, WM_SHOWWINDOW, isShown);
    if (!window.parent)
        return wasVisible;

    const bool isActivated = isShown && window.IsTopLevel() && command != SW_SHOWNA &&
                             command != SW_SHOWNOACTIVATE && command != SW_SHOWMINNOACTIVE &&
                             command != SW_MINIMIZE && command != SW_SHOWMINIMIZED;
    if (isShown != wasVisible || isActivated)
        Place(window, {nullptr, HWND_TOP, 0, 0, 0, 0,
                       SWP_NOMOVE | SWP_NOSIZE | (isShown ? SWP_SHOWWINDOW : SWP_HIDEWINDOW) |
                           (isActivated ? 0 : SWP_NOACTIVATE) |
                           (window.IsTopLevel() && isShown ? 0 : SWP_NOZORDER)});
    if (window.extendedStyle & WS_EX_MDICHILD && command != SW_SHOWNA &&
        command != SW_SHOWNOACTIVATE)
        DocumentChanged(window);  // which may remember who has the focus
    if (window.style & WS_MINIMIZE && command != SW_SHOWMINNOACTIVE)
        GiveUpInput(window);
    return wasVisible;
}

void ArrangedByDesktop(HWND handle) {
    const Ref<Window> window = FindWindowOf(handle);
    const std::optional<HostPlacement> now =
        window && window->top ? window->top->TakePlacement() : std::nullopt;
    if (!now)
        return;
    if (now->state == HostWindowState::Minimised)
        Arrange(*window, SW_SHOWMINIMIZED);
    else
        Arrange(*window, now->state == HostWindowState::Maximised ? WS_MAXIMIZE : 0, now->bounds);
}

// Where the window goes when it is neither minimised nor maximised.
static void SetRestored(Window& window, RECT place) {
    // The place may have been on a monitor that is gone.
    if (window.IsTopLevel() && !AreEqual(Intersection(place, GetDesktopBounds()), place))
        place = MovedInto(place, GetWorkAreaAt(place));
    if (window.style & (WS_MINIMIZE | WS_MAXIMIZE)) {
        TreeLock lock;
        window.restored = ToScreen(window, place);
    } else {
        Place(window, {nullptr, nullptr, place.left, place.top, Width(place), Height(place),
                       SWP_NOZORDER | SWP_NOACTIVATE});
    }
}

void KeepInView(HWND handle) {
    if (const Ref<Window> window = FindWindowOf(handle))
        SetRestored(*window, window->restored);
}

void ScreenResized(SIZE size) {
    {
        TreeLock lock;
        GetDesktop().frame = GetDesktop().client = {0, 0, size.cx, size.cy};
    }
    PostMessage(HWND_BROADCAST, WM_DISPLAYCHANGE, 32, MAKELONG(size.cx, size.cy));
}

}  // namespace platform

using namespace platform;

namespace {

// Moves that are made together.
class DeferredMoves : public Object {
public:
    static constexpr Kind kKind = Kind::DeferredMoves;
    DeferredMoves() : Object(kKind) {}

    std::vector<WINDOWPOS> moves;
};

}  // namespace

HDWP BeginDeferWindowPos(int) {
    return static_cast<HDWP>(MakeHandle(new DeferredMoves));
}

HDWP DeferWindowPos(HDWP handle, HWND window, HWND after, int x, int y, int width, int height,
                    UINT flags) {
    Ref<DeferredMoves> deferred = FromHandle<DeferredMoves>(handle);
    if (!deferred || !FindWindowOf(window))
        return nullptr;
    deferred->moves.push_back({window, after, x, y, width, height, flags});
    return handle;
}

BOOL EndDeferWindowPos(HDWP handle) {
    Ref<DeferredMoves> deferred = FromHandle<DeferredMoves>(handle);
    if (!deferred)
        return FALSE;
    TakeHandle(handle);
    bool hasSucceeded = true;
    for (const WINDOWPOS& move : deferred->moves) {
        Ref<Window> window = FindWindowOf(move.hwnd);
        hasSucceeded &= window && Place(*window, move);
    }
    return hasSucceeded;
}

BOOL SetWindowPos(HWND handle, HWND after, int x, int y, int width, int height, UINT flags) {
    Ref<Window> window = FindWindowOf(handle);
    return window && !window->IsDesktop() &&
           Place(*window, {handle, after, x, y, width, height, flags});
}

BOOL MoveWindow(HWND handle, int x, int y, int width, int height, BOOL repaint) {
    return SetWindowPos(handle, nullptr, x, y, width, height,
                        SWP_NOZORDER | SWP_NOACTIVATE | (repaint ? 0 : SWP_NOREDRAW));
}

BOOL ShowWindow(HWND handle, int command) {
    Ref<Window> window = FindWindowOf(handle);
    return window && !window->IsDesktop() && Show(*window, command);
}

BOOL BringWindowToTop(HWND window) {
    return SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE);
}

BOOL IsIconic(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    return window && window->style & WS_MINIMIZE;
}

BOOL IsZoomed(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    return window && window->style & WS_MAXIMIZE;
}

BOOL IsWindowVisible(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    return window && IsShown(*window);
}

BOOL GetWindowRect(HWND handle, RECT* area) {
    *area = {};
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    TreeLock lock;
    *area = window->frame;
    return TRUE;
}

BOOL GetClientRect(HWND handle, RECT* area) {
    *area = {};
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    TreeLock lock;
    *area = {0, 0, Width(window->client), Height(window->client)};
    return TRUE;
}

int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count) {
    auto originOf = [](HWND handle) {
        Ref<Window> window = handle ? FindWindowOf(handle) : Ref(&GetDesktop());
        TreeLock lock;
        return window ? std::optional(POINT{window->client.left, window->client.top})
                      : std::nullopt;
    };
    const auto start = originOf(from), end = originOf(to);
    if (!start || !end)
        return 0;
    const LONG dx = start->x - end->x, dy = start->y - end->y;
    for (UINT i = 0; i < count; i++) {
        points[i].x += dx;
        points[i].y += dy;
    }
    return static_cast<int>(MAKELONG(dx, dy));
}

BOOL ClientToScreen(HWND window, POINT* point) {
    if (!FindWindowOf(window))
        return FALSE;
    MapWindowPoints(window, nullptr, point, 1);
    return TRUE;
}

BOOL ScreenToClient(HWND window, POINT* point) {
    if (!FindWindowOf(window))
        return FALSE;
    MapWindowPoints(nullptr, window, point, 1);
    return TRUE;
}

BOOL GetWindowPlacement(HWND handle, WINDOWPLACEMENT* placement) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    placement->length = sizeof *placement;
    placement->flags =
        window->style & WS_MINIMIZE && window->wasMaximised ? WPF_RESTORETOMAXIMIZED : 0;
    placement->showCmd = window->style & WS_MINIMIZE   ? SW_SHOWMINIMIZED
                         : window->style & WS_MAXIMIZE ? SW_SHOWMAXIMIZED
                                                       : SW_SHOWNORMAL;
    placement->ptMinPosition = placement->ptMaxPosition = {-1, -1};
    placement->rcNormalPosition = FromScreen(*window, window->restored);
    return TRUE;
}

BOOL SetWindowPlacement(HWND handle, const WINDOWPLACEMENT* placement) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    SetRestored(*window, placement->rcNormalPosition);
    Show(*window, static_cast<int>(placement->showCmd));
    if (placement->flags & WPF_RESTORETOMAXIMIZED && window->style & WS_MINIMIZE)
        window->wasMaximised = true;
    return TRUE;
}
