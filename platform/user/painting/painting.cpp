#include "painting.h"

#include <algorithm>

#include "gdi/objects.h"
#include "user/messages/sending.h"
#include "user/windows/defaults.h"
#include "user/windows/geometry.h"
#include "user/windows/toplevel.h"

namespace platform {
namespace {

constexpr UINT kWhole = RDW_ERASE | RDW_FRAME | RDW_ALLCHILDREN;

Region OnScreen(const Window& window) {
    Region area = window.update;
    area.Move(window.frame.left, window.frame.top);
    return area;
}

// Paints the frame when it waits for that.
void PaintFrame(Window& window) {
    bool isFrame = false;
    {
        TreeLock lock;
        Region contents = OnScreen(window);
        contents &= Region(window.client);
        contents.Move(-window.frame.left, -window.frame.top);
        isFrame = !(contents == window.update);
        SetUpdate(window, std::move(contents));
    }
    if (isFrame)
        Send(window, WM_NCPAINT, 1);
}

bool IsToPaint(const Window& window, const Queue& queue) {
    return window.queue.Get() == &queue && !window.update.IsEmpty() && !window.isRedrawOff;
}

// Windows come before those that lie inside them or above them.
Ref<Window> FindWaiting(Window& window, const Queue& queue) {
    if (!window.waiting)
        return {};
    if (IsToPaint(window, queue))
        return &window;
    for (auto child = window.children.rbegin(); child != window.children.rend(); ++child)
        if (Ref<Window> found = FindWaiting(**child, queue))
            return found;
    return {};
}

Region RegionFrom(HWND handle, const RECT* rectangle, HRGN region) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return {};
    Ref<RegionObject> object = region ? FromHandle<RegionObject>(region) : nullptr;
    TreeLock lock;
    const RECT& client = window->client;
    Region area = object ? object->region
                  : rectangle
                      ? Region(*rectangle)
                      : Region(RECT{0, 0, client.right - client.left, client.bottom - client.top});
    area.Move(client.left, client.top);
    return area;
}

}  // namespace

void SetUpdate(Window& window, Region update) {
    TreeLock lock;
    const int change = window.update.IsEmpty() - update.IsEmpty();
    window.update = std::move(update);
    for (Window* each = &window; change && each; each = each->parent)
        each->waiting += change;
}

void ForgetUpdates(Window& window) {
    TreeLock lock;
    if (!window.waiting)
        return;
    SetUpdate(window, {});
    window.isToErase = false;
    for (const Ref<Window>& child : window.children)
        ForgetUpdates(*child);
}

void Invalidate(Window& window, const Region& area, UINT flags) {
    TreeLock lock;
    if (window.IsDesktop() || area.IsEmpty())
        return;
    const bool cutsChildren = window.style & WS_CLIPCHILDREN || flags & RDW_ALLCHILDREN;
    Region own = GetVisibleRegion(window, (flags & RDW_FRAME ? DCX_WINDOW : 0) |
                                              (cutsChildren ? DCX_CLIPCHILDREN : 0));
    own &= area;
    if (!own.IsEmpty()) {
        own.Move(-window.frame.left, -window.frame.top);
        own |= window.update;
        SetUpdate(window, std::move(own));
        window.isToErase |= static_cast<bool>(flags & RDW_ERASE);
        window.queue->Signal(QS_PAINT);
    }
    if (flags & RDW_ALLCHILDREN)
        for (const Ref<Window>& child : window.children)
            if (child->style & WS_VISIBLE && area.Intersects(child->frame))
                Invalidate(*child, area, kWhole);
}

void InvalidateCovered(Window& window, const Region& area) {
    TreeLock lock;
    auto cover = [&](Window& other, bool isCutOut) {
        if (other.style & WS_VISIBLE && (!isCutOut || other.isSeeThrough) &&
            area.Intersects(other.frame))
            Invalidate(other, area, kWhole);
    };
    for (const Ref<Window>& child : window.children)
        cover(*child, window.style & WS_CLIPCHILDREN);
    for (Window* each = &window; each->parent && !each->IsTopLevel(); each = each->parent)
        for (const Ref<Window>& sibling : each->parent->children) {
            if (sibling.Get() == each)
                break;
            cover(*sibling, each->style & WS_CLIPSIBLINGS);
        }
}

void Validate(Window& window, const Region& area, UINT flags) {
    TreeLock lock;
    Region rest = OnScreen(window);
    rest -= area;
    rest.Move(-window.frame.left, -window.frame.top);
    SetUpdate(window, std::move(rest));
    if (window.update.IsEmpty() || flags & RDW_NOERASE)
        window.isToErase = false;
    if (!(flags & RDW_NOCHILDREN) && (flags & RDW_ALLCHILDREN || !(window.style & WS_CLIPCHILDREN)))
        for (const Ref<Window>& child : window.children)
            Validate(*child, area, flags);
}

Ref<Window> FindWindowToPaint(Queue& queue, HWND within) {
    Ref<Window> start = within ? FindWindowOf(within) : Ref(&GetDesktop());
    while (start) {
        Ref<Window> found;
        {
            TreeLock lock;
            found = FindWaiting(*start, queue);
        }
        if (!found)
            return {};
        PaintFrame(*found);
        TreeLock lock;
        if (IsToPaint(*found, queue))
            return found;
    }
    return {};
}

void PaintNow(Window& window, UINT flags) {
    const Ref<Window> kept = &window;
    if (window.IsOwn() && !window.isRedrawOff && IsShown(window)) {
        PaintFrame(window);
        if (!window.update.IsEmpty())
            Send(window, WM_PAINT);
    }
    if (!(flags & RDW_NOCHILDREN)) {
        std::vector<HWND> children = GetChildren(window);
        for (auto child = children.rbegin(); child != children.rend(); ++child)
            if (Ref<Window> inside = FindWindowOf(*child); inside && inside->waiting)
                PaintNow(*inside, flags);
    }
}

Region ScrollPixels(Window& window, POINT distance, const RECT& area, const RECT& clip,
                    bool withChildren) {
    const Ref<TopLevel> top = GetPixels(window);
    if (!top)
        return {};
    std::lock_guard pixels(top->mutex);
    TreeLock lock;
    const Ref<Window> root = GetRoot(window);
    const Region visible = GetVisibleRegion(
        window, !withChildren && window.style & WS_CLIPCHILDREN ? DCX_CLIPCHILDREN : 0);
    Region scrolled(area);
    scrolled &= visible;

    Region moved = scrolled;
    moved.Move(distance.x, distance.y);
    moved &= visible;
    moved &= Region(clip);
    Region onPixels = moved;
    onPixels.Move(-root->frame.left, -root->frame.top);
    top->MovePixels(onPixels, distance);

    // What was wrong there is wrong where it has gone.
    Region wrong = OnScreen(window);
    Region still = wrong;
    wrong &= scrolled;
    wrong.Move(distance.x, distance.y);
    wrong &= moved;
    scrolled &= Region(clip);
    still -= moved;
    still -= scrolled;
    scrolled -= moved;
    wrong |= scrolled;
    still |= wrong;
    still.Move(-window.frame.left, -window.frame.top);
    SetUpdate(window, std::move(still));
    return wrong;
}

Answer AnswerForPainting(Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_PAINT: {
        PAINTSTRUCT paint;
        BeginPaint(window.handle, &paint);
        EndPaint(window.handle, &paint);
        return 0;
    }
    case WM_ERASEBKGND: {
        if (!window.type->background)
            return 0;
        RECT area;
        GetClientRect(window.handle, &area);
        FillRect(reinterpret_cast<HDC>(wParam), &area, window.type->background);
        return 1;
    }
    case WM_SETREDRAW:
        window.isRedrawOff = !wParam;
        CountTreeChange();
        return 0;
    case WM_CTLCOLORMSGBOX:
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSCROLLBAR:
    case WM_CTLCOLORSTATIC: {
        const bool isField = message == WM_CTLCOLOREDIT || message == WM_CTLCOLORLISTBOX;
        const int color = isField ? COLOR_WINDOW : COLOR_BTNFACE;
        const HDC dc = reinterpret_cast<HDC>(wParam);
        SetTextColor(dc, GetSysColor(COLOR_WINDOWTEXT));
        SetBkColor(dc, GetSysColor(color));
        return reinterpret_cast<LRESULT>(GetSysColorBrush(color));
    }
    default: return (void)lParam, std::nullopt;
    }
}

}  // namespace platform

using namespace platform;

HDC BeginPaint(HWND handle, PAINTSTRUCT* paint) {
    *paint = {};
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return nullptr;
    PaintFrame(*window);
    Region area;
    bool isToErase;
    POINT corner;
    {
        TreeLock lock;
        area = OnScreen(*window);
        SetUpdate(*window, {});
        isToErase = std::exchange(window->isToErase, false);
        corner = {window->client.left, window->client.top};
    }
    const RECT bounds = area.GetBounds();
    paint->rcPaint = {bounds.left - corner.x, bounds.top - corner.y, bounds.right - corner.x,
                      bounds.bottom - corner.y};
    area.Move(-corner.x, -corner.y);
    paint->hdc = MakePaintContext(*window, std::move(area));
    if (isToErase)
        paint->fErase = !Send(*window, WM_ERASEBKGND, reinterpret_cast<WPARAM>(paint->hdc));
    return paint->hdc;
}

BOOL EndPaint(HWND window, const PAINTSTRUCT* paint) {
    ReleaseDC(window, paint->hdc);
    return TRUE;
}

BOOL RedrawWindow(HWND handle, const RECT* rectangle, HRGN region, UINT flags) {
    Ref<Window> window = handle ? FindWindowOf(handle) : Ref(&GetDesktop());
    if (!window)
        return FALSE;
    const HWND place = window->handle;
    Region area = RegionFrom(place, rectangle, region);
    if (flags & RDW_FRAME && !rectangle && !region) {
        TreeLock lock;
        area = Region(window->frame);
    }
    if (flags & RDW_INVALIDATE && window->IsDesktop()) {
        for (HWND each : GetChildren(*window))
            if (Ref<Window> top = FindWindowOf(each))
                Invalidate(*top, area, flags | RDW_ERASE | RDW_FRAME | RDW_ALLCHILDREN);
    } else if (flags & RDW_INVALIDATE) {
        Invalidate(*window, area, flags);
    } else if (flags & RDW_VALIDATE) {
        Validate(*window, area, flags);
    }
    if (flags & (RDW_UPDATENOW | RDW_ERASENOW))
        PaintNow(*window, flags);
    return TRUE;
}

BOOL InvalidateRect(HWND window, const RECT* rectangle, BOOL erase) {
    return RedrawWindow(window, rectangle, nullptr, RDW_INVALIDATE | (erase ? RDW_ERASE : 0));
}

BOOL InvalidateRgn(HWND window, HRGN region, BOOL erase) {
    return RedrawWindow(window, nullptr, region, RDW_INVALIDATE | (erase ? RDW_ERASE : 0));
}

BOOL ValidateRect(HWND window, const RECT* rectangle) {
    return RedrawWindow(window, rectangle, nullptr, RDW_VALIDATE);
}

BOOL ValidateRgn(HWND window, HRGN region) {
    return RedrawWindow(window, nullptr, region, RDW_VALIDATE);
}

BOOL UpdateWindow(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    PaintNow(*window, 0);
    return TRUE;
}

BOOL ScrollWindow(HWND handle, int dx, int dy, const RECT* rectangle, const RECT* clip) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    auto onScreen = [&](const RECT* part) {
        TreeLock lock;
        const RECT& client = window->client;
        return part ? Intersection({part->left + client.left, part->top + client.top,
                                    part->right + client.left, part->bottom + client.top},
                                   client)
                    : client;
    };
    // Without a rectangle the windows inside move as well, and hear of it.
    Region wrong = ScrollPixels(*window, {dx, dy}, onScreen(rectangle), onScreen(clip), !rectangle);
    if (!rectangle)
        MoveAllInside(*window, {dx, dy});
    Invalidate(*window, wrong, RDW_ERASE | (rectangle ? 0 : RDW_ALLCHILDREN));
    return TRUE;
}
