// Names, properties, focus, mouse and keys, and messages that are sent to windows.
#include "vapplication.h"
#include "vapplication/system.h"
#include "vicon.h"
#include "vmessage.h"
#include "vresourceid.h"
#include "vwindow/details.h"
#include "winbase.h"
#include "winuser.h"

long VWindow::SendMessage(const VMessage& message) const {
    return ::SendMessage(fHandle, message.message, message.wParam, message.lParam);
}

long VWindow::PostMessage(const VMessage& message) const {
    return ::PostMessage(fHandle, message.message, message.wParam, message.lParam);
}

long VWindow::FastSendMessage(unsigned int message, unsigned long wParam, long lParam) const {
    if (fFastSend && fHandle && fReplacedProcedure && fCreatingThread == ::GetCurrentThreadId())
        return ::CallWindowProc(fReplacedProcedure, fHandle, message, wParam, lParam);
    return ::SendMessage(fHandle, message, wParam, lParam);
}

HWND VWindow::FindWindowByName(const char* className, const char* windowName, HWND parent,
                               HWND childAfter) {
    if (System::FindsChildWindows())
        return ::FindWindowEx(parent, childAfter, className, windowName);
    return parent || childAfter ? nullptr : ::FindWindow(className, windowName);
}

VWindow* VWindow::GetOwner() const {
    return FindWindow(::GetWindow(fHandle, GW_OWNER));
}

// --- Text and names ---

VString VWindow::GetText() const {
    const unsigned int size = GetTextLength() + 1;
    VString text("");
    if (char* buffer = fHandle ? text.Lock(size) : nullptr) {
        ::GetWindowText(fHandle, buffer, size);
        text.Unlock();
    }
    return text;
}

bool VWindow::SetText(const VString& text) {
    return fHandle && ::SetWindowText(fHandle, text.GetAnsiText());
}

unsigned int VWindow::GetTextLength() const {
    return fHandle ? ::GetWindowTextLength(fHandle) : 0;
}

VString VWindow::GetName() const {
    return fDetails ? fDetails->name : VString("");
}

bool VWindow::SetName(const VString& name) {
    GetDetails().name = name;
    return true;
}

void* VWindow::GetUserData() const {
    return fUserData;
}

bool VWindow::SetUserData(void* data) {
    fUserData = data;
    return true;
}

bool VWindow::AddWindowProperty(HWND handle, const char* name, long value) {
    return ::SetProp(handle, name, reinterpret_cast<HANDLE>(value));
}

long VWindow::FindWindowProperty(HWND handle, const char* name) {
    return reinterpret_cast<long>(::GetProp(handle, name));
}

long VWindow::DeleteWindowProperty(HWND handle, const char* name) {
    return reinterpret_cast<long>(::RemoveProp(handle, name));
}

// --- Who may be used, and is ---

bool VWindow::GetEnabled() const {
    return !(GetStyle() & WS_DISABLED);
}

bool VWindow::SetEnabled(bool enabled) {
    if (!fHandle)
        return ChangeStyle(WS_DISABLED, !enabled);
    ::EnableWindow(fHandle, enabled);
    return true;
}

bool VWindow::IsEnabled() const {
    return ::IsWindowEnabled(fHandle);
}

VWindow* VWindow::GetFocusWindow() {
    return FindWindow(::GetFocus());
}

VWindow* VWindow::GetActiveWindow() {
    return FindWindow(::GetActiveWindow());
}

HWND VWindow::GetFocusWindowHandle() {
    return ::GetFocus();
}

HWND VWindow::SetFocusWindowHandle(HWND handle) {
    return ::SetFocus(handle);
}

HWND VWindow::GetActiveWindowHandle() {
    return ::GetActiveWindow();
}

HWND VWindow::SetActiveWindowHandle(HWND handle) {
    return ::SetActiveWindow(handle);
}

HWND VWindow::GetForegroundWindowHandle() {
    return System::HasForegroundWindow() ? ::GetForegroundWindow() : ::GetActiveWindow();
}

bool VWindow::SetForegroundWindowHandle(HWND handle) {
    return System::HasForegroundWindow() ? ::SetForegroundWindow(handle)
                                         : ::BringWindowToTop(handle);
}

bool VWindow::GetFocus() const {
    return GetFocusWindow() == this;
}

bool VWindow::SetFocus(bool focus) {
    // Whoever has it keeps it when the window has been closed.
    if (fHandle || !focus)
        ::SetFocus(focus ? fHandle : nullptr);
    return true;
}

bool VWindow::GetCapture() const {
    return FindWindow(::GetCapture()) == this;
}

bool VWindow::SetCapture(bool capture) {
    if (capture)
        ::SetCapture(fHandle);
    else
        ::ReleaseCapture();
    return true;
}

// --- The pointer ---

bool VWindow::ClipMouse(const VRect& area, bool screen) const {
    RECT rect = area.GetRECT();
    if (!screen)
        ::MapWindowPoints(fHandle, nullptr, reinterpret_cast<POINT*>(&rect), 2);
    return ::ClipCursor(&rect);
}

bool VWindow::UnClipMouse() {
    return ::ClipCursor(nullptr);
}

VCursor VWindow::SetCursor(const VCursor& cursor, bool remember) {
    if (remember)
        GetDetails().cursor.Create(cursor);
    const HCURSOR former = ::SetCursor(cursor.GetHandle());
    return former ? VCursor(former, false) : VCursor(VStockCursor::Arrow);
}

void VWindow::SetClassIcon(const VResourceID& resource) {
    const HICON icon =
        ::LoadIcon(VApplication::GetExecutableModule().GetHandle(), resource.GetName());
    ::SetClassLong(fHandle, GCL_HICON, reinterpret_cast<long>(icon));
}

// --- The key that brings the window to the front ---

static bool SendHotKey(HWND window, WPARAM key) {
    const LRESULT answer = ::SendMessage(window, WM_SETHOTKEY, key, 0);
    return answer == 1 || answer == 2;  // 2 when another window has it as well
}

bool VWindow::SetHotKey(const VHotKeyInfo& hotKey) {
    return SendHotKey(fHandle, (hotKey.modifiers & 7) << 8 | (hotKey.key & 0xFF));
}

VHotKeyInfo VWindow::GetHotKey() const {
    const LRESULT key = ::SendMessage(fHandle, WM_GETHOTKEY, 0, 0);
    return {HIBYTE(key) & 7u, LOBYTE(key)};
}
