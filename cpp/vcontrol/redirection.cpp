// Letting a control have the input of its child windows.
#include "vapplication.h"
#include "vcontrol.h"
#include "vstring.h"
#include "vwindow/dispatch.h"
#include "winbase.h"
#include "winuser.h"

namespace {

// The property of a child window that keeps its own procedure.
const char* GetPropertyName() {
    static const VString& name = *new VString([] {
        VString made;
        made.Sprintf("VRTCHILD%08X%08X", ::GetCurrentProcessId(),
                     static_cast<uint32_t>(reinterpret_cast<uintptr_t>(
                         VApplication::GetLibraryModule().GetHandle())));
        return made;
    }());
    return name.GetAnsiText();
}

LRESULT RedirectedProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (IsInput(message))
        return ::SendMessage(::GetParent(window), message, wParam, lParam);
    if (message == WM_NCHITTEST)
        return HTTRANSPARENT;
    const auto own =
        reinterpret_cast<VCallbackProc>(VWindow::FindWindowProperty(window, GetPropertyName()));
    return own ? ::CallWindowProc(own, window, message, wParam, lParam)
               : ::DefWindowProc(window, message, wParam, lParam);
}

LRESULT TransparentProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return message == WM_NCHITTEST ? HTTRANSPARENT
                                   : VWindow::WindowProcedure(window, message, wParam, lParam);
}

VCallbackProc GetProcedure(HWND window) {
    return reinterpret_cast<VCallbackProc>(::GetWindowLong(window, GWL_WNDPROC));
}

void SetProcedure(HWND window, VCallbackProc procedure) {
    ::SetWindowLong(window, GWL_WNDPROC, reinterpret_cast<long>(procedure));
}

}  // namespace

bool VControl::RedirectChildInput() {
    if (GetProcedure(GetHandle()) == WindowProcedure)
        SetProcedure(GetHandle(), TransparentProcedure);
    for (HWND child = ::GetWindow(GetHandle(), GW_CHILD); child;
         child = ::GetWindow(child, GW_HWNDNEXT)) {
        const VCallbackProc own = GetProcedure(child);
        if (own == RedirectedProcedure)
            continue;
        AddWindowProperty(child, GetPropertyName(), reinterpret_cast<long>(own));
        SetProcedure(child, RedirectedProcedure);
    }
    return true;
}
