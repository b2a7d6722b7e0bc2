// Each window keeps its own way of composing characters while the focus is elsewhere.
#include "vinputcontext/methods.h"
#include "vmessage.h"
#include "vwindow/details.h"
#include "winuser.h"

static constexpr WPARAM kConversionModeSet = 6;  // IMN_SETCONVERSIONMODE

VInputContext VWindow::GetInputContext() const {
    return fDetails ? fDetails->inputContext : VInputContext();
}

unsigned long VWindow::GetInputMode() const {
    return GetInputContext().GetInputMode();
}

bool VWindow::SetInputMode(unsigned long mode) {
    return InputMethods::Get() && GetDetails().inputContext.SetInputMode(mode);
}

bool VWindow::CreateInputContext(HWND handle) {
    const InputMethods* methods = InputMethods::Get();
    if (!methods)
        return false;
    // A new window of the object keeps the mode of the old one.
    VInputContext& context = GetDetails().inputContext;
    if (!context.GetHandle() && !context.Create())
        return false;
    fDetails->previousInputContext = methods->associateContext(handle, context.GetHandle());
    return true;
}

bool VWindow::AssociateInputContext(HWND handle) {
    if (const InputMethods* methods = InputMethods::Get())
        methods->associateContext(handle, GetInputContext().GetHandle());
    return true;
}

bool VWindow::DestroyInputContext(HWND handle) {
    const InputMethods* methods = InputMethods::Get();
    if (methods && fDetails && fDetails->inputContext.GetHandle()) {
        methods->associateContext(handle, fDetails->previousInputContext);
        methods->destroyContext(fDetails->inputContext.GetHandle());
        fDetails->inputContext = {};
    }
    return true;
}

void VWindow::KeepInputMode(const VMessage& message) {
    if (message.message == WM_IME_NOTIFY && message.wParam == kConversionModeSet)
        GetDetails().inputContext.SetStoredInputMode(GetInputMode());
    if (message.message != WM_SETFOCUS || !fDetails)
        return;
    const InputMethods* methods = InputMethods::Get();
    const HIMC context = fDetails->inputContext.GetHandle();
    const bool wasOpen = methods->getOpenStatus(context);
    SetInputMode(fDetails->inputContext.GetStoredInputMode());
    if (!wasOpen)
        methods->setOpenStatus(context, false);
}
