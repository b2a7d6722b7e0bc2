// Styles, and giving an object a new window.
#include <strings.h>

#include "vapplication.h"
#include "vcontrol.h"
#include "vform.h"
#include "vwindow/details.h"
#include "winuser.h"

// Windows NT has the uppermost bit of extended styles for itself.
static VStyle WithoutSystemBit(VStyle extendedStyle) {
    constexpr VStyle kSystemBit = 0x80000000;
    return VApplication::OSType() == VOSType::WindowsNT ? extendedStyle & ~kSystemBit
                                                        : extendedStyle;
}

static VStyle With(VStyle style, VStyle bits, bool on) {
    return on ? style | bits : style & ~bits;
}

void VWindow::ResetWindowStyles() {
    fStylesKnown = false;
    GetStyle();
}

VStyle VWindow::GetStyle() const {
    if (fHandle) {
        fStyle = static_cast<VStyle>(::GetWindowLong(fHandle, GWL_STYLE));
        fExtendedStyle =
            WithoutSystemBit(static_cast<VStyle>(::GetWindowLong(fHandle, GWL_EXSTYLE)));
    } else if (!fStylesKnown) {
        fStyle = GetDefaultStyle();
        fExtendedStyle = WithoutSystemBit(GetDefaultExtendedStyle());
    }
    fStylesKnown = true;
    return fStyle;
}

VStyle VWindow::GetExtendedStyle() const {
    GetStyle();
    return fExtendedStyle;
}

bool VWindow::SetStyle(VStyle style) {
    GetStyle();
    fStyle = style;
    if (fHandle)
        ::SetWindowLong(fHandle, GWL_STYLE, style);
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
    GetStyle();
    if (fHandle && recreate)
        return CloneWindow(fStyle, style);
    fExtendedStyle = WithoutSystemBit(style);
    if (fHandle)
        ::SetWindowLong(fHandle, GWL_EXSTYLE, fExtendedStyle);
    return true;
}

bool VWindow::ChangeExtendedStyle(VStyle bits, bool on, bool recreate) {
    return SetExtendedStyle(With(GetExtendedStyle(), bits, on), recreate);
}

bool VWindow::ChangeStylesInPlace(VStyle style, VStyle extendedStyle) {
    VWindow::SetStyle(style);
    SetExtendedStyle(extendedStyle);
    return ::SetWindowPos(fHandle, nullptr, 0, 0, 0, 0,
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

    void Restore(VWindow& window) const {
        window.SetAcceptDropFile(acceptsFiles);
        if (isTopmost)
            window.SetTopmost(true);
        if (backColor.GetColorValue() != VColorValue::None)
            window.SetBackColor(backColor);
        window.SetEnabled(isEnabled);
        window.SetText(text);
        if (font.GetValid() || font.GetStock())
            window.SetFont(font, true);
        if (foreColor.GetColorValue() != VColorValue::None)
            window.SetForeColor(foreColor);
        window.SetHelpID(helpID);
        window.SetPainting(isPainting, true, false);
    }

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
    for (HWND child = ::GetWindow(from, GW_CHILD); child;) {
        const HWND next = ::GetWindow(child, GW_HWNDNEXT);
        VWindow* object = VGetWindow(child);
        if (!object || !object->CloneWindow(object->GetStyle(), object->GetExtendedStyle())) {
            ::SetParent(child, to);
            ::SetWindowPos(child, HWND_BOTTOM, 0, 0, 0, 0,
                           SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        }
        child = next;
    }
}

bool HasClass(HWND window, const char* className) {
    char name[100];
    return ::GetClassName(window, name, sizeof name) && !strcasecmp(name, className);
}

}  // namespace

bool VWindow::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    if (!fHandle)
        return false;
    // Dialogs, and windows of others that the object was attached to.
    if (!HasClass(fHandle, GetRegisteredClass()))
        return ChangeStylesInPlace(style, extendedStyle);

    const Contents contents(*this);
    const VRect rectangle = GetRectangle();
    const HWND parentWindow = fParent ? nullptr : ::GetParent(fHandle);
    VWindow* focused = GetFocusWindow();
    const Guard focusedLives(focused ? *focused : *this);
    const bool ownsWindow = fOwnsWindow;
    const HWND old = DetachFromWindow();

    // The application has seen the object's window being created already.
    SetEventHandler(CreateEvent, this, &VWindow::DummyEventHandler);
    const bool isMade =
        MakeWindow(fParent, GetWindowID(), GetRegisteredClass(), contents.text.GetAnsiText(),
                   rectangle, style & ~WS_VISIBLE, extendedStyle, data);
    RemoveEventHandler(CreateEvent, this, &VWindow::DummyEventHandler);
    if (!isMade) {
        AttachToWindow(old, ownsWindow, true);
        return false;
    }

    if (parentWindow && style & WS_CHILD)
        ::SetParent(fHandle, parentWindow);
    if (!(::GetWindowLong(old, GWL_STYLE) & WS_CHILD))
        MoveMenu(old, fHandle);
    if (IsDerivedFrom(VForm::ClassID()))
        MoveChildren(old, fHandle);
    ::SetWindowPos(fHandle, old, rectangle.x, rectangle.y, rectangle.width, rectangle.height,
                   SWP_NOACTIVATE | (style & WS_VISIBLE ? SWP_SHOWWINDOW : 0));
    contents.Restore(*this);
    CopyWindowData(old, fHandle);
    if (style & WS_VISIBLE && !GetVisible())
        SetVisible(true);
    ::DestroyWindow(old);
    if (focused && focusedLives && !focused->GetFocus())
        focused->SetFocus();
    ResetWindowStyles();
    return true;
}
