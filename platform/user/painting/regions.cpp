// What shows of each window, and what becomes of the pixels when that changes.
#include <algorithm>

#include "painting.h"
#include "user/windows/toplevel.h"

namespace platform {
namespace {

std::atomic<uint32_t> version;
std::atomic<HWND> lockedWindow;

// Takes away what the visible windows above one cover.
void CutSiblings(const Window& window, Region& region) {
    for (const Ref<Window>& sibling : window.parent->children) {
        if (sibling.Get() == &window)
            return;
        if (sibling->style & WS_VISIBLE && !sibling->isSeeThrough)
            region -= Region(sibling->frame);
    }
}

// The pixels that are the window's own: what lies above it, or outside of those around it, isn't.
// Top-level windows have pixels for themselves.
Region GetOwnPixels(const Window& window) {
    if (!IsShown(window))
        return {};
    Region region(window.frame);
    for (const Window* each = &window; !each->IsTopLevel() && !each->IsDesktop();
         each = each->parent) {
        CutSiblings(*each, region);
        region &= Region(each->parent->client);
    }
    return region;
}

void MovePixels(TopLevel& top, const Window& root, Region target, POINT distance) {
    target.Move(-root.frame.left, -root.frame.top);
    top.MovePixels(target, distance);
}

std::unique_lock<std::recursive_mutex> Lock(const Ref<TopLevel>& top) {
    return top ? std::unique_lock(top->mutex) : std::unique_lock<std::recursive_mutex>();
}

}  // namespace

uint32_t GetTreeVersion() {
    return version;
}

void CountTreeChange() {
    ++version;
}

Region GetVisibleRegion(Window& window, DWORD flags) {
    TreeLock lock;
    if (!IsShown(window))
        return {};
    // A context of the parent's that a child borrows.
    const bool isParents = flags & DCX_PARENTCLIP && window.parent && !window.IsTopLevel();
    const Window& area = isParents ? *window.parent : window;
    Region region(flags & DCX_WINDOW ? area.frame : area.client);
    if (flags & DCX_CLIPCHILDREN && !isParents)
        for (const Ref<Window>& child : window.children)
            if (child->style & WS_VISIBLE && !child->isSeeThrough)
                region -= Region(Intersection(child->frame, window.client));
    for (const Window* each = &area; each->parent && !each->IsTopLevel(); each = each->parent) {
        if (each->style & WS_CLIPSIBLINGS)
            CutSiblings(*each, region);
        region &= Region(each->parent->client);
    }
    const HWND held = flags & DCX_LOCKWINDOWUPDATE ? nullptr : lockedWindow.load();
    for (const Window* each = &area; each; each = each->parent)
        if (each->isRedrawOff || (held && each->handle == held))
            return {};
    return region;
}

Change::Change(Window& window)
    : fWindow(window), fTop(GetPixels(window)), fPixels(Lock(fTop)), fParent(window.parent),
      fShown(GetOwnPixels(window)), fFrame(window.frame), fClient(window.client) {}

Change::~Change() {
    CountTreeChange();
    const RECT &frame = fWindow.frame, &client = fWindow.client;
    auto sizeOf = [](const RECT& r) { return std::pair(r.right - r.left, r.bottom - r.top); };
    if (fWindow.IsTopLevel() && fWindow.top && sizeOf(frame) != sizeOf(fFrame))
        fWindow.top->Resize(frame.right - frame.left, frame.bottom - frame.top);
    const Region shown = GetOwnPixels(fWindow);
    if (shown.IsEmpty())
        ForgetUpdates(fWindow);
    if (fIsQuiet)
        return;

    // Contents that lie elsewhere within their frame come too seldom to be moved.
    const POINT distance{frame.left - fFrame.left, frame.top - fFrame.top};
    const bool isSameCorner =
        client.left - fClient.left == distance.x && client.top - fClient.top == distance.y;
    const bool stays = fTop && fWindow.parent == fParent.Get();
    Region kept;
    if (stays && fKeepsPixels && isSameCorner) {
        kept = fShown;
        kept.Move(distance.x, distance.y);
        kept &= shown;
        // A frame of another size is painted anew.
        if (sizeOf(frame) != sizeOf(fFrame) || sizeOf(client) != sizeOf(fClient)) {
            RECT contents = fClient;
            contents.left += distance.x;
            contents.right += distance.x;
            contents.top += distance.y;
            contents.bottom += distance.y;
            kept &= Region(Intersection(contents, client));
        }
        if (!fWindow.IsTopLevel())
            MovePixels(*fTop, *GetRoot(fWindow), kept, distance);
    }
    if (!shown.IsEmpty()) {
        Region wrong(frame);
        wrong -= kept;
        Invalidate(fWindow, wrong, RDW_ERASE | RDW_FRAME | RDW_ALLCHILDREN);
    }
    if (fParent && !fParent->IsDesktop()) {
        Region uncovered = fShown;
        if (stays && fKeepsPixels)
            uncovered -= shown;
        Invalidate(*fParent, uncovered, RDW_ERASE | RDW_ALLCHILDREN);
    }
}

}  // namespace platform

using namespace platform;

BOOL LockWindowUpdate(HWND window) {
    if (window) {
        HWND none = nullptr;
        if (!IsWindow(window) || !lockedWindow.compare_exchange_strong(none, window))
            return FALSE;
        CountTreeChange();
        return TRUE;
    }
    const HWND locked = lockedWindow.exchange(nullptr);
    CountTreeChange();
    if (locked)
        RedrawWindow(locked == GetDesktopWindow() ? nullptr : locked, nullptr, nullptr,
                     RDW_INVALIDATE | RDW_ERASE | RDW_FRAME | RDW_ALLCHILDREN);
    return TRUE;
}
