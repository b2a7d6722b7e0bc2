// Styles, and giving an object a new window.
#include <strings.h>
#include <utility>
#include <vector>

#include "vapplication/system.h"
#include "vcontrol.h"
#include "vform.h"
#include "vwindow/details.h"
#include "winuser.h"

static VStyle WithoutSystemBit(VStyle extendedStyle) {
    constexpr VStyle kSystemBit = 0x80000000;
    return System::OwnsTopStyleBit() ? extendedStyle & ~kSystemBit : extendedStyle;
}

static VStyle With(VStyle style, VStyle bits, bool on) {
    return on ? style | bits : style & ~bits;
}

void VWindow::ResetWindowStyles() {
    fStylesKnown = false;
}

VStyle VWindow::GetStyle() const {
    if (fHandle)
        return static_cast<VStyle>(::GetWindowLong(fHandle, GWL_STYLE));
    if (!std::exchange(fStylesKnown, true)) {
        fStyle = GetDefaultStyle();
        fExtendedStyle = WithoutSystemBit(GetDefaultExtendedStyle());
    }
    return fStyle;
}

VStyle VWindow::GetExtendedStyle() const {
    if (fHandle)
        return WithoutSystemBit(static_cast<VStyle>(::GetWindowLong(fHandle, GWL_EXSTYLE)));
    GetStyle();
    return fExtendedStyle;
}

bool VWindow::SetStyle(VStyle style) {
    if (fHandle) {
        ::SetWindowLong(fHandle, GWL_STYLE, style);
    } else {
        GetStyle();
        fStyle = style;
    }
    return true;
}

bool VWindow::SetStyle(VStyle style, bool recreate) {
    return fHandle && recreate ? CloneWindow(style, GetExtendedStyle()) : VWindow::SetStyle(style);
}

bool VWindow::ChangeStyle(VStyle bits, bool on, bool recreate) {
    const VStyle style = With(GetStyle(), bits, on);
    return fHandle && recreate ? CloneWindow(style, GetExtendedStyle()) : VWindow::SetStyle(style);
}

bool VWindow::SetExtendedStyle(VStyle style, bool recreate) {
    if (fHandle && recreate)
        return CloneWindow(GetStyle(), style);
    if (fHandle) {
        ::SetWindowLong(fHandle, GWL_EXSTYLE, WithoutSystemBit(style));
    } else {
        GetStyle();
        fExtendedStyle = WithoutSystemBit(style);
    }
    return true;
}

bool VWindow::ChangeExtendedStyle(VStyle bits, bool on, bool recreate) {
    return SetExtendedStyle(With(GetExtendedStyle(), bits, on), recreate);
}

bool VWindow::ChangeStylesInPlace(VStyle style, VStyle extendedStyle) {
    const Guard self(*this);
    VWindow::SetStyle(style);
    if (self)
        SetExtendedStyle(extendedStyle);
    return self && ::SetWindowPos(fHandle, nullptr, 0, 0, 0, 0,
                                  SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE |
                                      SWP_FRAMECHANGED);
}

// --- A new window ---

void VWindow::CopyWindowData(HWND, HWND) {}

namespace {

// What lives in a window and not in its object.
struct Contents {
    explicit Contents(VWindow& window)
        : acceptsFiles(window.GetAcceptDropFile()), isTopmost(window.GetTopmost()),
          isEnabled(window.GetEnabled()), isPainting(window.GetPainting()), text(window.GetText()),
          font(window.GetFont()), backColor(window.GetBackColor()),
          foreColor(window.GetForeColor()), helpID(window.GetHelpID()) {}

    // Handlers hear of much of it, and may delete the window's object.
    void Restore(VWindow& window, bool hasText) const {
        const VEventGenerator::Guard lives(window);
        auto inTurn = [&](auto... setters) {
            (void)((setters(), static_cast<bool>(lives)) && ...);
        };
        inTurn([&] { window.SetAcceptDropFile(acceptsFiles); },
               [&] { isTopmost&& window.SetTopmost(true); },
               [&] { IsSet(backColor) && window.SetBackColor(backColor); },
               [&] { window.SetEnabled(isEnabled); }, [&] { hasText || window.SetText(text); },
               [&] { (font.GetValid() || font.GetStock()) && window.SetFont(font, true); },
               [&] { IsSet(foreColor) && window.SetForeColor(foreColor); },
               [&] { window.SetHelpID(helpID); },
               [&] { window.SetPainting(isPainting, true, false); });
    }

    static bool IsSet(const VColor& color) { return color.GetColorValue() != VColorValue::None; }

    const bool acceptsFiles, isTopmost, isEnabled, isPainting;
    const VString text;
    const VFont font;
    const VColor backColor, foreColor;
    const unsigned long helpID;
};

void MoveMenu(HWND from, HWND to) {
    const HMENU menu = ::GetMenu(from);
    ::SetMenu(from, nullptr);
    if (menu)
        ::SetMenu(to, menu);
}

void MoveChildren(HWND from, HWND to) {
    std::vector<HWND> children;
    for (HWND child = ::GetWindow(from, GW_CHILD); child; child = ::GetWindow(child, GW_HWNDNEXT))
        children.push_back(child);
    for (const HWND child : children) {
        if (::GetParent(child) != from || !::IsWindow(to))
            continue;
        if (VWindow* object = VGetWindow(child))
            object->CloneWindow(object->GetStyle(), object->GetExtendedStyle());
        // Dialogs and windows of others stay the same ones.
        if (::GetParent(child) == from && ::IsWindow(to)) {
            ::SetParent(child, to);
            ::SetWindowPos(child, HWND_BOTTOM, 0, 0, 0, 0,
                           SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        }
    }
}

// Dialogs and other windows that belong to the window would be destroyed with it.
void MoveOwnedWindows(HWND from, HWND to) {
    for (HWND each = ::GetWindow(from, GW_HWNDFIRST); each; each = ::GetWindow(each, GW_HWNDNEXT))
        if (::GetWindow(each, GW_OWNER) == from)
            ::SetWindowLong(each, GWL_HWNDPARENT, reinterpret_cast<LONG_PTR>(to));
}

bool HasClass(HWND window, const char* className) {
    char name[100];
    return ::GetClassName(window, name, sizeof name) && !strcasecmp(name, className);
}

}  // namespace

bool VWindow::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    if (!fHandle)
        return false;
    // Dialogs, windows of others that the object was attached to, and new ones that are being made
    // here, whose first events make handlers ask for another one. And those that a modal dialog
    // disables, since it knows them by their handles in the end.
    const bool isHeld = !((GetStyle() | style) & WS_CHILD) && !GetEnabled();
    if (!HasClass(fHandle, GetRegisteredClass()) || GetDetails().isBeingCloned || isHeld)
        return ChangeStylesInPlace(style, extendedStyle);

    const Contents contents(*this);
    // Where it is now, or will be when it is restored.
    const VRect rectangle = GetWindowPlacement().normalPosition;
    const HWND parentWindow = fParent ? nullptr : ::GetParent(fHandle);
    VWindow* focused = GetFocusWindow();
    const Guard focusedLives(focused ? *focused : *this);
    const bool ownsWindow = fOwnsWindow;
    const bool isForm = IsDerivedFrom(VForm::ClassID());
    const Guard self(*this);
    const HWND old = DetachFromWindow();
    fDetails->isBeingCloned = true;  // which detaching would end

    // The application has seen the object's window being created already.
    SetEventHandler(CreateEvent, this, &VWindow::DummyEventHandler);
    const bool isMade =
        MakeWindow(fParent, GetWindowID(), GetRegisteredClass(), contents.text.GetAnsiText(),
                   rectangle, style & ~WS_VISIBLE, extendedStyle, data);
    if (!self) {
        ::DestroyWindow(old);
        return false;
    }
    RemoveEventHandler(CreateEvent, this, &VWindow::DummyEventHandler);
    if (!isMade) {
        // Handlers that have destroyed the new window mean the object's window, whichever it is.
        if (std::exchange(fDetails->isBeingCloned, false))
            AttachToWindow(old, ownsWindow, true);
        else
            ::DestroyWindow(old);
        return false;
    }

    const HWND made = fHandle;
    if (parentWindow && style & WS_CHILD)
        ::SetParent(made, parentWindow);
    if (!(::GetWindowLong(old, GWL_STYLE) & WS_CHILD)) {
        MoveMenu(old, made);
        MoveOwnedWindows(old, made);
    }
    if (isForm)
        MoveChildren(old, made);
    ::SetWindowPos(made, old, rectangle.x, rectangle.y, rectangle.width, rectangle.height,
                   SWP_NOACTIVATE | (style & WS_VISIBLE ? SWP_SHOWWINDOW : 0) |
                       (style & (WS_MINIMIZE | WS_MAXIMIZE) ? SWP_NOMOVE | SWP_NOSIZE : 0));
    const bool isMoved = self && ::MoveControl(old, made);
    if (self)
        contents.Restore(*this, isMoved);
    if (self)
        CopyWindowData(old, made);
    if (self && GetValid() && style & WS_VISIBLE && !GetVisible())
        SetVisible(true);
    ::DestroyWindow(old);
    if (focused && focusedLives && focused->GetValid() && !focused->GetFocus())
        focused->SetFocus();
    if (!self)
        return false;
    fDetails->isBeingCloned = false;
    return GetValid();
}
