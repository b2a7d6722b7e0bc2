#include "focus.h"

#include <utility>

#include "aiming.h"
#include "caret.h"
#include "input.h"
#include "kernel/threads.h"
#include "user/messages/sending.h"
#include "user/windows/frame.h"
#include "user/windows/geometry.h"
#include "user/windows/toplevel.h"

namespace platform {
namespace {

// Whether one of the program's windows has the keys, as far as the desktop has told. A program that
// has just started counts as chosen by the person.
std::atomic<bool> isForeground = true;

// While another program has the keys: which window is to have them when the person comes back.
std::atomic<HWND> wanted;

// The window for which the program has last asked the desktop for the keys. Until the desktop tells
// of it, all other news is older, and would take the keys away for a moment.
std::atomic<HWND> asked;
std::atomic<DWORD> askedAt;

std::shared_ptr<InputState> InputOf(const Window& window) {
    return window.queue->GetInput();
}

bool IsUsable(const Window& window) {
    return !(window.style & WS_DISABLED) && !(window.extendedStyle & WS_EX_TRANSPARENT) &&
           IsShown(window) && !window.isDestroyed;
}

// All threads of the program hear that it gets or loses the keys.
void TellApplication(bool isActive) {
    for (HWND handle : GetChildren(GetDesktop()))
        if (Ref<Window> window = FindWindowOf(handle)) {
            if (window->IsOwn())
                Send(*window, WM_ACTIVATEAPP, isActive, GetCurrentThreadId());
            else
                Post(*window, WM_ACTIVATEAPP, isActive, GetCurrentThreadId());
        }
}

void Deactivate(InputState& input, HWND next) {
    const HWND before = input.active.exchange(nullptr);
    if (Ref<Window> window = before ? FindWindowOf(before) : nullptr) {
        if (const HWND abandoned = input.abandoned.exchange(nullptr); IsChild(before, abandoned))
            window->wantedFocus = abandoned;
        window->leftFocus = input.focus;
        Send(*window, WM_NCACTIVATE, FALSE, reinterpret_cast<LPARAM>(next));
        Send(*window, WM_ACTIVATE,
             MAKELONG(WA_INACTIVE, static_cast<bool>(window->style & WS_MINIMIZE)),
             reinterpret_cast<LPARAM>(next));
    }
}

void ReleaseCaptureFor(InputState& input, HWND next) {
    const HWND before = input.capture.exchange(next);
    if (before && !next)
        TopLevel::ReleasePointer();
    if (Ref<Window> window = before ? FindWindowOf(before) : nullptr)
        Send(*window, WM_CAPTURECHANGED, 0, reinterpret_cast<LPARAM>(next));
}

// The page that is shown in the place of one that has gone with a control, if any is.
Ref<Window> FindNextPage(const Window& gone) {
    const auto isPage = [](const Window& window) {
        return window.IsChild() && window.extendedStyle & WS_EX_CONTROLPARENT;
    };
    TreeLock lock;
    for (const Window* page = &gone; page && !IsShown(*page); page = page->parent)
        if (isPage(*page))
            for (const Ref<Window>& other : page->parent->children)
                if (RECT common; isPage(*other) && IsUsable(*other) &&
                                 IntersectRect(&common, &page->frame, &other->frame))
                    return other;
    return {};
}

// Notes who has to lose the focus, to have it back. Where the person is leaving the window around
// it that is noted already, and the next window gives the focus to somebody of its own.
void KeepPlace(InputState& input, HWND place) {
    if (IsInActive(input, place))
        input.abandoned = place;
}

// A field of that page gets the focus. A button doesn't: who presses "Next" once more must not
// press "Delete".
void GoToNextPage() {
    const HWND gone = CurrentQueue().GetInput()->abandoned;
    const Ref<Window> control = gone ? FindWindowOf(gone) : nullptr;
    const Ref<Window> page = control ? FindNextPage(*control) : nullptr;
    const HWND next = page ? GetNextDlgTabItem(page->handle, nullptr, false) : nullptr;
    if (next && IsChild(GetActiveWindow(), gone) &&
        !(SendMessage(next, WM_GETDLGCODE, 0, 0) & (DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON)))
        SetFocus(next);
}

}  // namespace

Ref<Window> FindLastPopup(Window& window) {
    TreeLock lock;
    for (const Ref<Window>& other : GetDesktop().children) {
        if (!IsUsable(*other))
            continue;
        for (const Window* owner = other->owner.Get(); owner; owner = owner->owner.Get())
            if (owner == &window)
                return other;
    }
    return {};
}

bool Activate(Window& window, Cause cause) {
    const Ref<Window> kept = &window;
    if (!window.IsOwn())
        return window.queue && window.queue->Call([kept, cause] { Activate(*kept, cause); });
    const std::shared_ptr<InputState> input = InputOf(window);
    if (!window.IsTopLevel() || !IsUsable(window) || window.IsChild())
        return false;
    if (!isForeground) {
        wanted = window.handle;
        return false;
    }
    const HWND before = input->active;
    if (before != window.handle) {
        Deactivate(*input, window.handle);
        input->active = window.handle;
        // Forms and dialogs go back to where the person was, unless that can't be used any more.
        HWND place = std::exchange(window.wantedFocus, nullptr);
        if (!place && FindKeyListener(window.leftFocus) != window.leftFocus)
            place = window.leftFocus;
        input->abandoned = IsChild(window.handle, place) ? place : nullptr;
        Send(window, WM_NCACTIVATE, TRUE, reinterpret_cast<LPARAM>(before));
        Send(window, WM_ACTIVATE,
             MAKELONG(cause == Cause::Click ? WA_CLICKACTIVE : WA_ACTIVE,
                      static_cast<bool>(window.style & WS_MINIMIZE)),
             reinterpret_cast<LPARAM>(before));
        GiveFocusBack(window);
        if (input->abandoned && input->active == window.handle) {
            Focus(nullptr);  // which the former window still has
            CurrentQueue().Call(GoToNextPage);
        }
    }
    // What the desktop has done isn't asked of it again, since its answers come late.
    if (input->active == window.handle && window.top && cause != Cause::Desktop) {
        askedAt = GetTickCount();
        asked = window.handle;
        window.top->TakeFocus();
    }
    // Desktops raise what gets the keys, above windows that want to stay on top as well.
    if (before != window.handle && input->active == window.handle)
        Raise(window, cause == Cause::Desktop);
    return input->active == window.handle;
}

void ActivateAnother(Window& window) {
    std::vector<HWND> candidates;
    {
        TreeLock lock;
        if (window.owner)
            candidates.push_back(window.owner->handle);
        for (const Ref<Window>& other : GetDesktop().children)
            if (!(other->extendedStyle & WS_EX_TOOLWINDOW) && other->queue == window.queue)
                candidates.push_back(other->handle);
    }
    for (HWND handle : candidates) {
        Ref<Window> other = FindWindowOf(handle);
        if (other && other.Get() != &window && !(other->style & WS_MINIMIZE) && Activate(*other))
            return;
    }
    Deactivate(*InputOf(window), nullptr);
}

bool IsInActive(const InputState& input, HWND window) {
    return window && (window == input.active || IsChild(input.active, window));
}

bool HoldsFocus(Window& window) {
    const HWND focus = GetFocus();
    return focus == window.handle || (focus && IsChild(window.handle, focus));
}

void RedrawBordersAround(Window& window) {
    TreeLock lock;
    for (Window* each = &window; each; each = each->parent)
        if (each->IsChild() && (each->style & WS_CAPTION) != WS_CAPTION)
            RedrawFrame(*each);
}

void Focus(Window* window) {
    const Ref<Window> kept = window;
    InputState& input = *CurrentQueue().GetInput();
    const HWND next = window ? window->handle : nullptr;
    if (const HWND holder = input.focus; holder && holder != next)
        EndComposingIn(holder);
    const HWND before = input.focus.exchange(next);
    if (before == next)
        return;
    ++input.interruptions;
    if (window)
        RedrawBordersAround(*window);
    if (Ref<Window> loser = before ? FindWindowOf(before) : nullptr) {
        RedrawBordersAround(*loser);
        Send(*loser, WM_KILLFOCUS, reinterpret_cast<WPARAM>(next));
    }
    if (window && input.focus == next)
        Send(*window, WM_SETFOCUS, reinterpret_cast<WPARAM>(before));
}

bool CanTakeFocus(const Window& window) {
    for (const Window* each = &window; each && !each->IsDesktop(); each = each->parent)
        if (each->style & (WS_DISABLED | WS_MINIMIZE))
            return false;
    return true;
}

void GiveFocusBack(Window& usable) {
    if (!usable.IsOwn()) {
        if (usable.queue)
            usable.queue->Call([kept = Ref(&usable)] { GiveFocusBack(*kept); });
        return;
    }
    const InputState& input = *CurrentQueue().GetInput();
    const HWND place = input.abandoned;
    if (IsInActive(input, place) && FindKeyListener(place) == place)
        SetFocus(place);
}

HWND FindKeyListener(HWND unusable) {
    Ref<Window> window = FindWindowOf(unusable);
    TreeLock lock;
    while (window && !(IsUsable(*window) && CanTakeFocus(*window)))
        window = window->IsChild() ? window->parent : nullptr;
    return window ? window->handle : nullptr;
}

void GiveUpInput(Window& window) {
    const Ref<Window> kept = &window;
    if (!window.IsOwn()) {
        if (window.queue)
            window.queue->Call([kept] {
                if (!IsShown(*kept))
                    GiveUpInput(*kept);
            });
        return;
    }
    InputState& input = *InputOf(window);
    auto has = [&](HWND handle) {
        Ref<Window> holder = handle ? FindWindowOf(handle) : nullptr;
        return holder && (holder == kept || IsInside(*holder, window));
    };
    if (has(input.capture))
        ReleaseCaptureFor(input, nullptr);
    EndCaretIn(window);
    if (input.active == window.handle)
        ActivateAnother(window);
    // Handlers may disable what they delete.
    const HWND holder = input.focus ? input.focus : input.abandoned;
    if (!has(holder))
        return;
    Ref<Window> parent;
    {
        TreeLock lock;
        parent = window.IsTopLevel() ? nullptr : Ref(window.parent);
    }
    const bool keepsPlace = !window.isEnding && !(window.style & WS_MINIMIZE);
    if (keepsPlace)
        KeepPlace(input, holder);  // before handlers, which may show a message
    else if (has(input.abandoned))
        input.abandoned = nullptr;
    Focus(nullptr);
    if (input.focus)
        return;  // a handler has chosen who gets it
    if (keepsPlace)
        CurrentQueue().Call(GoToNextPage);  // once the handlers have shown it
    else
        Focus(parent && IsUsable(*parent) ? parent.Get() : nullptr);
}

void MovePlace(HWND from, HWND to) {
    InputState& input = *CurrentQueue().GetInput();
    const HWND place = input.focus ? input.focus : input.abandoned;
    if ((place != from && !IsChild(from, place)) || FindKeyListener(place) == place)
        return;
    input.abandoned = to;
    Focus(nullptr);
}

// There may be no news of the window that was asked for: it had the keys already, or the person has
// chosen another one at the same time. So what seems to be old is looked at again a little later.
static bool IsOldNews(HWND told) {
    constexpr DWORD kPatience = 250;
    if (told != GetKeyWindow())
        return true;
    const HWND expected = asked;
    if (!expected || told == expected || !isForeground || GetTickCount() - askedAt >= kPatience) {
        asked = nullptr;
        return false;
    }
    SetTimer(nullptr, 0, kPatience, [](HWND, UINT, UINT_PTR timer, DWORD) {
        KillTimer(nullptr, timer);
        if (asked && GetTickCount() - askedAt >= kPatience)
            FocusedByDesktop(GetKeyWindow());
    });
    return true;
}

void FocusedByDesktop(HWND handle) {
    if (IsOldNews(handle))
        return;
    Ref<Window> window = handle ? FindWindowOf(handle) : nullptr;
    if (handle && !window)
        return;  // it has ended since, and there will be news of whoever comes next
    const std::shared_ptr<InputState> input = CurrentQueue().GetInput();
    if (!window) {
        if (!isForeground.exchange(false))
            return;
        wanted = input->active.load();
        Deactivate(*input, nullptr);
        Focus(nullptr);
        ReleaseCaptureFor(*input, nullptr);
        TellApplication(false);
        return;
    }
    if (!window->IsOwn()) {
        Deactivate(*input, handle);
        Focus(nullptr);
        ReleaseCaptureFor(*input, nullptr);
        return;
    }
    const bool comesBack = !isForeground.exchange(true);
    if (comesBack)
        TellApplication(true);
    // A dialog takes part for the window that it disables.
    Ref<Window> next = comesBack ? FindWindowOf(wanted.exchange(nullptr)) : nullptr;
    if (!next)
        next = window;
    if (next->style & WS_DISABLED)
        next = FindLastPopup(*next);
    if (next && (input->active != next->handle || next != window))
        Activate(*next, next == window ? Cause::Desktop : Cause::Program);
}

}  // namespace platform

using namespace platform;

static InputState& OwnInput() {
    return *CurrentQueue().GetInput();
}

HWND GetFocus() {
    return OwnInput().focus;
}

HWND GetActiveWindow() {
    return OwnInput().active;
}

HWND GetCapture() {
    return OwnInput().capture;
}

HWND SetFocus(HWND handle) {
    const HWND before = GetFocus();
    Ref<Window> window = handle ? FindWindowOf(handle) : nullptr;
    if (handle && (!window || window->queue->GetInput().get() != &OwnInput()))
        return nullptr;
    if (window) {
        if (!CanTakeFocus(*window))
            return nullptr;
        const Ref<Window> root = GetRoot(*window);
        if (root && GetActiveWindow() != root->handle && !Activate(*root)) {
            if (root != window)
                root->wantedFocus = handle;
            return nullptr;
        }
        if (!window->parent)
            return nullptr;
    }
    OwnInput().abandoned = nullptr;
    Focus(window.Get());
    return before;
}

HWND SetActiveWindow(HWND handle) {
    const HWND before = GetActiveWindow();
    Ref<Window> window = handle ? FindWindowOf(handle) : nullptr;
    return window && window->IsOwn() && Activate(*window) ? before : nullptr;
}

HWND GetForegroundWindow() {
    if (!isForeground)
        return nullptr;
    for (HWND handle : GetChildren(GetDesktop()))
        if (Ref<Window> window = FindWindowOf(handle);
            window && window->queue->GetInput()->active == handle)
            return handle;
    return nullptr;
}

BOOL SetForegroundWindow(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    const Ref<Window> root = window ? GetRoot(*window) : nullptr;
    return root && Activate(*root);
}

HWND SetCapture(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    InputState& input = OwnInput();
    if (!window || !window->IsOwn())
        return nullptr;
    const HWND before = input.capture;
    if (before == handle)
        return before;
    if (const Ref<TopLevel> top = GetPixels(*window))
        top->CapturePointer();
    ReleaseCaptureFor(input, handle);
    return before;
}

BOOL ReleaseCapture() {
    ReleaseCaptureFor(OwnInput(), nullptr);
    return TRUE;
}

BOOL EnableWindow(HWND handle, BOOL enable) {
    Ref<Window> window = FindWindowOf(handle);
    if (!window)
        return FALSE;
    const bool wasDisabled = window->style & WS_DISABLED;
    if (wasDisabled == !enable)
        return wasDisabled;
    // The thread that ends a dialog doesn't know of those that others have open.
    if (enable && window->otherDialogs) {
        window->isToEnable = true;
        return wasDisabled;
    }
    if (enable)
        window->style &= ~WS_DISABLED;
    else
        window->style |= WS_DISABLED;
    if (!enable) {
        Send(*window, WM_CANCELMODE);
        const HWND focus = GetFocus();
        const bool isAround = window->IsChild() && IsChild(handle, focus);
        if (window->IsOwn() && (focus == handle || isAround)) {
            KeepPlace(OwnInput(), focus);  // before handlers, which may show a message
            Focus(nullptr);
        }
        if (window->IsOwn())
            LeaveWithPointer(*window);
    }
    // Unless a handler has decided otherwise: combo boxes do the same to their field.
    if (static_cast<bool>(window->style & WS_DISABLED) == !enable)
        Send(*window, WM_ENABLE, static_cast<WPARAM>(enable != 0));
    if (enable)
        GiveFocusBack(*window);
    return wasDisabled;
}

BOOL IsWindowEnabled(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    return window && !(window->style & WS_DISABLED);
}

HWND GetLastActivePopup(HWND handle) {
    Ref<Window> window = FindWindowOf(handle);
    Ref<Window> popup = window ? FindLastPopup(*window) : nullptr;
    return popup ? popup->handle : handle;
}
