// How a window finds its object.
#include <atomic>
#include <cstdio>
#include <utility>

#include "vapplication.h"
#include "vdebug.h"
#include "vperthread.h"
#include "vwindow/classes.h"
#include "vwindow/details.h"
#include "vwindow/dispatch.h"
#include "winbase.h"
#include "winuser.h"

namespace {

constexpr int kIdleMessagesToWait = 10;

// The property of a window that holds its object. The name tells it from those of other copies of
// the library; its atom stands for it, since every message looks the object up.
const char* GetPropertyName() {
    static const ATOM atom = [] {
        VString name;
        name.Sprintf("VRT%08X%08X", ::GetCurrentProcessId(),
                     static_cast<uint32_t>(reinterpret_cast<uintptr_t>(
                         VApplication::GetLibraryModule().GetHandle())));
        return ::AddAtom(name.GetAnsiText());
    }();
    return MAKEINTRESOURCE(atom);
}

bool HasLibraryClass(HWND window) {
    char name[100];
    return ::GetClassName(window, name, sizeof name) && IsLibraryClass(name);
}

// While a modal dialog is open, nobody else deletes what waits for it.
void CountIdleMessage() {
    static std::atomic<int> count = 0;
    if (++count <= kIdleMessagesToWait)
        return;
    count = 0;
    VApplication::ForceDelete();
}

}  // namespace

VWindow* VGetWindow(HWND handle) {
    return static_cast<VWindow*>(::GetProp(handle, GetPropertyName()));
}

VWindow* VWindow::FindWindow(HWND handle) {
    return VGetWindow(handle);
}

bool VWindow::GetValid() const {
    return fHandle && ::IsWindow(fHandle);
}

VCallbackProc VWindow::GetTargetWindowProc() const {
    return WindowProcedure;
}

int VWindow::GetTargetOffset() const {
    return GWL_WNDPROC;
}

bool VWindow::MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                         const VRect& rectangle, VStyle style, VStyle extendedStyle, void* data) {
    if (fHandle) {
        VError::SetLastError(VError::kWindowExists);
        return false;
    }
    VClassPerThreadData* thread = VGetClassPerThreadData(true);
    if (!thread)
        return false;
    fParent = parent;
    const uintptr_t menu = style & WS_CHILD ? id : 0;

    const Guard self(*this);
    VWindow* outer = std::exchange(thread->windowUnderCreation, this);
    HWND handle = ::CreateWindowEx(
        extendedStyle, className, text, style, rectangle.x, rectangle.y, rectangle.width,
        rectangle.height, parent ? parent->fHandle : nullptr, reinterpret_cast<HMENU>(menu),
        VApplication::GetLibraryModule().GetHandle(), data);
    thread->windowUnderCreation = outer;
    if (!self)
        return false;
    // Handlers may have given the object yet another window meanwhile.
    if (!handle && !GetValid()) {
        fCreatingThread = 0;
        VError::SetLastError(VError::kWindowNotCreated);
        return false;
    }
    // Windows of the system's classes don't come by our procedure when they are created.
    if (!fHandle)
        AttachToWindow(handle, true, true);
    fCreatingThread = ::GetCurrentThreadId();
    BeginWindow();
    return static_cast<bool>(self);
}

void VWindow::BeginWindow() {
    CreateInputContext(fHandle);
    SetToolTipText(GetToolTipText());
}

bool VWindow::AttachToWindow(HWND handle, bool ownsWindow, bool subclass) {
    if (!handle || !::IsWindow(handle))
        return false;
    if (fHandle && fHandle != handle)
        DetachFromWindow();
    fOwnsWindow = ownsWindow;
    fOwnsProperty =
        !::GetProp(handle, GetPropertyName()) && ::SetProp(handle, GetPropertyName(), this);

    const int offset = GetTargetOffset();
    const VCallbackProc installed = GetTargetWindowProc();
    const auto current = reinterpret_cast<VCallbackProc>(::GetWindowLong(handle, offset));
    if (subclass && current && current != installed && !HasLibraryClass(handle)) {
        fReplacedProcedure = current;
        fInstalledProcedure = installed;
        fInstalledOffset = offset;
        ::SetWindowLong(handle, offset, reinterpret_cast<long>(installed));
    }
    fHandle = handle;
    return true;
}

HWND VWindow::DetachFromWindow() {
    if (GetValid()) {
        if (fOwnsProperty)
            ::RemoveProp(fHandle, GetPropertyName());
        // A procedure that others have put on top of ours still calls it.
        if (fReplacedProcedure && ::GetWindowLong(fHandle, fInstalledOffset) ==
                                      reinterpret_cast<long>(fInstalledProcedure))
            ::SetWindowLong(fHandle, fInstalledOffset, reinterpret_cast<long>(fReplacedProcedure));
    }
    fReplacedProcedure = nullptr;
    fInstalledProcedure = nullptr;
    fOwnsProperty = false;
    if (fDetails) {
        fDetails->isBeingCloned = false;
        if (std::exchange(fDetails->borrowsFont, false))
            fDetails->font.reset();
    }
    return std::exchange(fHandle, nullptr);
}

long VWindow::WindowProcedure(HWND handle, UINT number, WPARAM wParam, LPARAM lParam) {
    if (number == WM_CREATE) {
        VClassPerThreadData* thread = VGetClassPerThreadData(true);
        if (VWindow* created =
                thread ? std::exchange(thread->windowUnderCreation, nullptr) : nullptr)
            created->AttachToWindow(handle, true, true);
    }
    VWindow* window = VGetWindow(handle);
    if (!window)
        return ::DefWindowProc(handle, number, wParam, lParam);

    VMessage message(number, wParam, lParam);
    message.window = handle;
    long result = 0;
    Process(window, message, result);

    switch (message.message) {
    case WM_DESTROY:
    case WM_NCDESTROY:  // comes first when handlers of the other fetch messages
        if (VWindow* destroyed = VGetWindow(handle))
            destroyed->DetachFromWindow();
        break;
    case WM_CREATE: VApplication::ForceDelete(); break;
    case WM_ENTERIDLE:
        if (wParam == MSGF_DIALOGBOX)
            CountIdleMessage();
        break;
    }
    return result;
}
