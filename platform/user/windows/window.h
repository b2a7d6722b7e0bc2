// What a window is and where it stands among the others.
//
// The tree has one lock. It guards what any thread may read: places, order and rectangles; what is
// read all the time is atomic. All else in a window belongs to the window's thread. Nobody holds
// the lock while a window procedure, a hook or a function of Screen runs. Code that also needs the
// pixels of a top-level window locks them first (toplevel.h).
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "gdi/rectangle.h"
#include "gdi/region.h"
#include "kernel/handles.h"
#include "user/messages/queue.h"
#include "winuser.h"

namespace platform {

class TopLevel;

class TreeLock {
public:
    TreeLock();
    ~TreeLock();
    TreeLock(const TreeLock&) = delete;
    TreeLock& operator=(const TreeLock&) = delete;

    // Whether the calling thread has it, for assertions.
    static bool IsHeld();
};

struct WindowClass : Object {
    WindowClass() : Object(Kind::WindowClass) {}

    ATOM atom = 0;
    std::string name;
    UINT style = 0;
    WNDPROC procedure = nullptr;
    int windowBytes = 0;
    HINSTANCE module = nullptr;
    HICON icon = nullptr;
    HCURSOR cursor = nullptr;
    HBRUSH background = nullptr;
    std::string menu;              // the name of its template,
    const char* menuId = nullptr;  // or its number
    bool isGlobal = false;         // whether templates and windows of every module find it
};

// What other sources keep with a window: scroll bars, the state of a dialog or a control. It ends
// with the last reference to the window, so that its functions may destroy the window.
struct WindowPart {
    virtual ~WindowPart() = default;
};

class Window final : public Object {
public:
    static constexpr Kind kKind = Kind::Window;

    Window(Ref<WindowClass> type, Ref<Queue> queue, DWORD thread);
    ~Window() override;

    bool IsDesktop() const { return !queue; }
    bool IsTopLevel() const { return parent && parent->IsDesktop(); }
    bool IsChild() const { return style & WS_CHILD && !(style & WS_POPUP); }

    // Whether it belongs to the calling thread.
    bool IsOwn() const { return queue.Get() == &CurrentQueue(); }

    const Ref<WindowClass> type;
    const Ref<Queue> queue;  // null for the desktop
    const DWORD thread;
    HWND handle = nullptr;
    HINSTANCE module = nullptr;

    std::atomic<WNDPROC> procedure;
    std::atomic<DWORD> style = 0;
    std::atomic<DWORD> extendedStyle = 0;
    std::atomic<LONG_PTR> id = 0;  // of a child; otherwise its menu
    std::atomic<LONG_PTR> userData = 0;
    std::atomic<bool> isDestroyed = false;  // from before WM_DESTROY
    std::atomic<bool> isGone = false;       // after WM_NCDESTROY; it hears nothing any more

    // The modal dialogs that are open for it, of its thread and of others, and whether it can be
    // used again after the last one.
    std::atomic<int> ownDialogs = 0;
    std::atomic<int> otherDialogs = 0;
    std::atomic<bool> isToEnable = false;

    // --- Under the tree's lock ---

    Window* parent = nullptr;  // the desktop for top-level windows; null once it is taken out
    std::vector<Ref<Window>> children;  // the topmost first
    Ref<Window> owner;                  // of a top-level window

    std::string text;
    RECT frame{};   // all of it, on the screen
    RECT client{};  // its contents, on the screen

    std::vector<std::pair<ATOM, HANDLE>> properties;
    std::vector<std::pair<int, LONG_PTR>> words;  // by the numbers of GetWindowLong

    // What waits to be painted, frame included, counted from the frame's corner; and how many
    // windows have such a region: this one and those inside.
    Region update;
    int waiting = 0;
    bool isToErase = false;

    std::atomic<bool> isRedrawOff = false;  // by WM_SETREDRAW
    bool isSeeThrough = false;              // what it doesn't draw on is its parent's
    Ref<TopLevel> top;                      // of a top-level window; see GetPixels
    RECT restored{};                        // its frame when it is neither minimised nor maximised
    bool wasMaximised = false;              // before it was minimised

    // --- Of its own thread ---

    bool isEnding = false;  // since DestroyWindow was called
    HICON icon = nullptr, smallIcon = nullptr;
    DWORD hotKey = 0;
    bool isFrameActive = false;  // as WM_NCACTIVATE has said
    HWND wantedFocus = nullptr;  // what is to have the focus when this one is active again
    HWND leftFocus = nullptr;    // what had it when this one was left
    DWORD helpId = 0;
    Ref<Object> systemMenu;  // a copy of its own, once somebody has asked for it

    std::unique_ptr<WindowPart> scrollBars;
    std::unique_ptr<WindowPart> dialog;
    std::shared_ptr<WindowPart> control;  // a handler may move it while it works
};

// Null with ERROR_INVALID_WINDOW_HANDLE when there is none.
Ref<Window> FindWindowOf(HWND handle);

// The root of the tree, as large as the screen.
Window& GetDesktop();

// --- What follows wants the tree's lock, and takes it for itself when the caller hasn't ---

// The pixels that a top-level window and all inside it are drawn on; null for what isn't in the
// tree.
Ref<TopLevel> GetPixels(Window& window);

// The top-level window that a window stands in, which may be itself; null for the desktop and for
// what is no longer in the tree.
Ref<Window> GetRoot(Window& window);

// Whether the window and all around it have WS_VISIBLE.
bool IsShown(const Window& window);

bool IsInside(const Window& window, const Window& other);  // false for itself

// The handles of the children as they are now, for walks that call procedures. The topmost is
// first.
std::vector<HWND> GetChildren(Window& window);

// The pixels, on the screen, that drawing in a window changes now. The flags are those of GetDCEx.
Region GetVisibleRegion(Window& window, DWORD flags);

// Counts the changes of the tree that change visible regions, so that contexts can keep theirs.
uint32_t GetTreeVersion();
void CountTreeChange();

// Goes around every change of a window's place, size, order, parent or visibility. It locks the
// tree. At its end pixels that are still right have moved with the window, and all that is wrong
// waits to be painted, in other windows as well.
class Change {
public:
    explicit Change(Window& window);
    ~Change();
    Change(const Change&) = delete;
    Change& operator=(const Change&) = delete;

    // The window has to be painted anew.
    void KeepNothing() { fKeepsPixels = false; }

    // The caller paints what has changed.
    void KeepQuiet() { fIsQuiet = true; }

private:
    Window& fWindow;
    const Ref<TopLevel> fTop;  // where the window stands before; null when that is nowhere
    const std::unique_lock<std::recursive_mutex> fPixels;
    const TreeLock fTree;
    const Ref<Window> fParent;
    const Region fShown;  // the pixels that are the window's own
    const RECT fFrame, fClient;
    bool fKeepsPixels = true;
    bool fIsQuiet = false;
};

}  // namespace platform
