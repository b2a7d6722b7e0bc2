#include "creating.h"

#include <algorithm>

#include "geometry.h"
#include "mdi.h"
#include "toplevel.h"
#include "user/input/focus.h"
#include "user/messages/sending.h"
#include "user/messages/timers.h"
#include "user/painting/painting.h"

namespace platform {
namespace {

constexpr int kDefault = CW_USEDEFAULT;

// Where a window goes that leaves that to the system: each one a little further down.
void ChooseDefaults(CREATESTRUCT& record, bool isOverlapped) {
    constexpr int kStep = 24, kSteps = 8;
    static std::atomic<int> count;
    RECT area{};
    if (isOverlapped)
        SystemParametersInfo(SPI_GETWORKAREA, 0, &area, 0);
    if (record.x == kDefault) {
        const int offset = isOverlapped ? kStep * (1 + count++ % kSteps) : 0;
        record.x = area.left + offset;
        record.y = area.top + offset;
    }
    if (record.y == kDefault)
        record.y = area.top;
    if (record.cx == kDefault) {
        record.cx = (area.right - area.left) * 3 / 4;
        record.cy = (area.bottom - area.top) * 3 / 4;
    }
    if (record.cy == kDefault)
        record.cy = (area.bottom - area.top) * 3 / 4;
}

DWORD CompleteStyle(DWORD style) {
    if (!(style & WS_CHILD))
        style |= WS_CLIPSIBLINGS;
    if (!(style & (WS_CHILD | WS_POPUP)))
        style |= WS_CAPTION;
    return style & ~WS_VISIBLE;
}

// Windows with a frame to drag have limits from the beginning.
void Limit(Window& window, CREATESTRUCT& record) {
    const DWORD style = window.style;
    if (!(style & WS_THICKFRAME) && (style & WS_CAPTION) != WS_CAPTION)
        return;
    const MINMAXINFO limits = AskForLimits(window);
    record.cx = std::clamp(record.cx, static_cast<int>(limits.ptMinTrackSize.x),
                           std::max<int>(limits.ptMinTrackSize.x, limits.ptMaxTrackSize.x));
    record.cy = std::clamp(record.cy, static_cast<int>(limits.ptMinTrackSize.y),
                           std::max<int>(limits.ptMinTrackSize.y, limits.ptMaxTrackSize.y));
}

void TellParent(Window& window, UINT event) {
    if (!window.IsChild() || window.extendedStyle & WS_EX_NOPARENTNOTIFY)
        return;
    Ref<Window> parent;
    {
        TreeLock lock;
        parent = window.parent;
    }
    if (parent)
        Send(*parent, WM_PARENTNOTIFY, MAKELONG(event, window.id.load()),
             reinterpret_cast<LPARAM>(window.handle));
}

// Finds out where the contents of a new window are.
void LayOut(Window& window) {
    const RECT frame = window.frame;
    const RECT client = AskForClient(window, frame);
    {
        TreeLock lock;
        const bool isAsItWas = !(window.style & WS_VISIBLE) && window.children.empty() &&
                               AreEqual(window.frame, frame);
        if (isAsItWas || !window.parent) {
            window.client = client;
            return;
        }
    }
    // The window's procedure has shown, moved or filled it when it was asked.
    Place(window, {nullptr, nullptr, 0, 0, 0, 0,
                   SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED});
}

void SendSizeAndPlace(Window& window) {
    RECT client;
    {
        TreeLock lock;
        client = FromScreen(window, window.client);
    }
    Send(window, WM_SIZE, SIZE_RESTORED,
         MAKELONG(client.right - client.left, client.bottom - client.top));
    Send(window, WM_MOVE, 0, MAKELONG(client.left, client.top));
}

// A child by its handle; null when it has gone or been moved away since.
Ref<Window> FindChild(const Window& window, HWND handle) {
    TreeLock lock;
    Ref<Window> child = FindWindowOf(handle);
    return child && child->parent == &window ? child : nullptr;
}

// First a window hears of its end, then those inside.
void TellOfEnd(Window& window) {
    if (window.isDestroyed.exchange(true))
        return;
    Send(window, WM_DESTROY);
    for (HWND handle : GetChildren(window))
        if (Ref<Window> child = FindChild(window, handle); child && child->IsOwn())
            TellOfEnd(*child);
}

// What is still inside a window that goes belongs to other threads, or was made while it ended. It
// stands out of sight until its own thread destroys it, which may be using the parent just now.
void LetGoOfChildren(Window& window) {
    std::vector<Ref<Window>> left;
    {
        TreeLock lock;
        left = window.children;
        for (const Ref<Window>& child : left) {
            child->style &= ~WS_VISIBLE;
            ForgetUpdates(*child);
            Unlink(*child);
            Link(*child, GetDesktop());
        }
    }
    for (const Ref<Window>& child : left) {
        if (child->IsOwn())
            Destroy(*child);
        else
            child->queue->Call([child, parent = Ref(&window)] { Destroy(*child); });
    }
}

// Takes away all that the layer keeps of a window. Its handle ends last, so that nobody finds half
// a window.
void Forget(Window& window) {
    window.isGone = true;
    EndTimers(window.handle);
    {
        Change change(window);  // which its thread's end leaves visible, or a handler made so again
        window.style &= ~WS_VISIBLE;
    }
    Unlink(window);
    LetGoOfChildren(window);
    {
        TreeLock lock;
        for (const Ref<Window>& other : GetDesktop().children)
            if (other->owner.Get() == &window)
                other->owner = nullptr;
    }
    window.top = nullptr;
    if (!window.IsChild() && window.id)
        DestroyMenu(reinterpret_cast<HMENU>(window.id.exchange(0)));
    TakeHandle(window.handle);
}

void DestroyOnItsThread(Window& window) {
    if (window.IsOwn())
        Destroy(window);
    else if (window.queue)
        window.queue->Send([window = Ref(&window)] {
            Destroy(*window);
            return 0;
        });
}

void End(Window& window) {
    for (HWND handle : GetChildren(window))
        if (Ref<Window> child = FindChild(window, handle)) {
            if (child->IsOwn() && child->isDestroyed)
                End(*child);
            else
                DestroyOnItsThread(*child);
        }
    if (!IsWindow(window.handle))
        return;
    GiveUpInput(window);
    Send(window, WM_NCDESTROY);
    Forget(window);
}

std::vector<HWND> GetOwned(const Window& window) {
    TreeLock lock;
    std::vector<HWND> owned;
    for (const Ref<Window>& other : GetDesktop().children)
        if (other->owner.Get() == &window)
            owned.push_back(other->handle);
    return owned;
}

}  // namespace

Ref<Window> CreateWindowFrom(Creation creation) {
    CREATESTRUCT& record = creation.record;
    Ref<WindowClass> type = FindWindowClass(record.lpszClass, record.hInstance);
    if (!type)
        return {};
    const bool isChild = (record.style & (WS_CHILD | WS_POPUP)) == WS_CHILD;
    Ref<Window> parent = record.hwndParent ? FindWindowOf(record.hwndParent) : nullptr;
    if (record.hwndParent && !parent)
        return {};
    if (isChild && !parent)
        return Fail<Ref<Window>>(ERROR_TLW_WITH_WSCHILD);

    const DWORD style = record.style;
    const bool isOverlapped = !(style & (WS_CHILD | WS_POPUP));
    ChooseDefaults(record, isOverlapped);
    Ref window = new Window(std::move(type), &CurrentQueue(), GetCurrentThreadId());
    window->handle = static_cast<HWND>(MakeHandle(window));
    if (!window->handle)
        return {};
    record.style = window->style = CompleteStyle(style);
    window->extendedStyle = record.dwExStyle;
    window->module = record.hInstance;
    window->id = reinterpret_cast<LONG_PTR>(record.hMenu);
    window->dialog = std::move(creation.dialog);
    window->words = std::move(creation.words);
    const WindowClass& made = *window->type;
    if (const char* menu = made.menu.empty() ? made.menuId : made.menu.c_str();
        menu && !isChild && !window->id)
        window->id = reinterpret_cast<LONG_PTR>(LoadMenu(made.module, menu));
    if (!isChild && parent && !parent->IsDesktop())
        window->owner = GetRoot(*parent);

    if (!isChild)
        window->top = new TopLevel(window->handle);
    Limit(*window, record);
    if (!FindWindowOf(window->handle))
        return {};
    {
        TreeLock lock;
        if (isChild && !parent->parent && !parent->IsDesktop()) {
            TakeHandle(window->handle);
            return Fail<Ref<Window>>(ERROR_INVALID_WINDOW_HANDLE);
        }
        Link(*window, isChild ? *parent : GetDesktop());
        window->frame = ToScreen(*window, {record.x, record.y, record.x + std::max(record.cx, 0),
                                           record.y + std::max(record.cy, 0)});
        window->client = window->restored = window->frame;
    }
    if (!isChild)
        window->top->Resize(record.cx, record.cy);

    bool isMade = Send(*window, WM_NCCREATE, 0, &record) != 0;
    if (isMade && FindWindowOf(window->handle)) {
        LayOut(*window);
        isMade = Send(*window, WM_CREATE, 0, &record) != -1;
    }
    if (!FindWindowOf(window->handle))
        return {};
    if (!isMade) {
        Destroy(*window);
        return {};
    }
    SendSizeAndPlace(*window);
    TellParent(*window, WM_CREATE);

    const int command = style & WS_MAXIMIZE   ? SW_SHOWMAXIMIZED
                        : style & WS_MINIMIZE ? SW_SHOWMINIMIZED
                                              : SW_SHOW;
    if (!isChild && command != SW_SHOW) {
        window->style &= ~(WS_MAXIMIZE | WS_MINIMIZE);
        Arrange(*window, command);
    }
    if (style & WS_VISIBLE && FindWindowOf(window->handle))
        Show(*window, isChild ? SW_SHOWNA : command);
    return FindWindowOf(window->handle);
}

void Destroy(Window& window) {
    const Ref<Window> kept = &window;
    if (window.isDestroyed)
        return;
    TellParent(window, WM_DESTROY);
    // A handler that is asked about its hiding may destroy it once more, and isn't asked again
    // then.
    const UINT asks = std::exchange(window.isEnding, true) ? SWP_NOSENDCHANGING : 0;
    if (window.style & WS_VISIBLE)
        Place(window,
              {nullptr, nullptr, 0, 0, 0, 0,
               SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_HIDEWINDOW | asks});
    if (window.isDestroyed)
        return;
    if (!window.IsChild())
        for (HWND handle : GetOwned(window))
            if (Ref<Window> owned = FindWindowOf(handle))
                DestroyOnItsThread(*owned);
    TellOfEnd(window);
    End(window);
}

void DropWindowsOf(const Queue& queue) {
    std::vector<Ref<Window>> windows;
    std::vector<Window*> open{&GetDesktop()};
    {
        TreeLock lock;
        while (!open.empty()) {
            Window* each = open.back();
            open.pop_back();
            for (const Ref<Window>& child : each->children) {
                open.push_back(child.Get());
                if (child->queue.Get() == &queue)
                    windows.push_back(child);
            }
        }
    }
    for (auto window = windows.rbegin(); window != windows.rend(); ++window)
        Forget(**window);
}

}  // namespace platform

using namespace platform;

HWND CreateWindowEx(DWORD extendedStyle, const char* type, const char* text, DWORD style, int x,
                    int y, int width, int height, HWND parent, HMENU menu, HINSTANCE module,
                    void* data) {
    auto* create = extendedStyle & WS_EX_MDICHILD ? CreateDocument : CreateWindowFrom;
    Ref<Window> window = create({{data, module, menu, parent, height, width, y, x,
                                  static_cast<LONG>(style), text, type, extendedStyle},
                                 nullptr,
                                 {}});
    return window ? window->handle : nullptr;
}

BOOL DestroyWindow(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    if (window->IsDesktop() || !window->IsOwn())
        return Fail(ERROR_ACCESS_DENIED);
    Destroy(*window);
    return TRUE;
}
