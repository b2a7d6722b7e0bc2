#include "vapplication.h"
#include "vcanvas.h"
#include "vfont.h"
#include "vmessage.h"
#include "vwindow.h"
#include "wingdi.h"
#include "winuser.h"

static HWND HandleOf(const VWindow* window) {
    return window ? window->GetHandle() : nullptr;
}

static HWND OrAll(HWND window) {
    return window ? window : HWND_BROADCAST;
}

long VApplication::SendMessage(VWindow* window, const VMessage& message) {
    return ::SendMessage(OrAll(HandleOf(window)), message.message, message.wParam, message.lParam);
}

long VApplication::SendMessage(const VMessage& message) {
    return ::SendMessage(OrAll(message.window), message.message, message.wParam, message.lParam);
}

long VApplication::PostMessage(VWindow* window, const VMessage& message) {
    return ::PostMessage(OrAll(HandleOf(window)), message.message, message.wParam, message.lParam);
}

long VApplication::PostMessage(const VMessage& message) {
    return ::PostMessage(OrAll(message.window), message.message, message.wParam, message.lParam);
}

VWindow* VApplication::GetForegroundWindow() {
    return VGetWindow(::GetForegroundWindow());
}

bool VApplication::SetForegroundWindow(VWindow* window) {
    return ::SetForegroundWindow(HandleOf(window));
}

VWindow* VApplication::GetActiveWindow() {
    return VGetWindow(::GetActiveWindow());
}

bool VApplication::SetActiveWindow(VWindow* window) {
    ::SetActiveWindow(HandleOf(window));
    return true;
}

VWindow* VApplication::GetFocusWindow() {
    return VGetWindow(::GetFocus());
}

HWND VApplication::GetDesktopWindowHandle() {
    return ::GetDesktopWindow();
}

HWND VApplication::GetForegroundWindowHandle() {
    return ::GetForegroundWindow();
}

float VApplication::GetDialogBaseWidth(const VFont& font) {
    if (!font.GetValid())
        return LOWORD(::GetDialogBaseUnits()) * 0.25f;
    return font.GetWidth() * 0.25f;
}

float VApplication::GetDialogBaseHeight(const VFont& font) {
    if (!font.GetValid())
        return HIWORD(::GetDialogBaseUnits()) * 0.125f;
    return font.GetHeight() * 0.125f;
}
