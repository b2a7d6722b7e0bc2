#include "vdebug.h"
#include "vdialog/creation.h"
#include "vdialog/disabledwindows.h"
#include "vdialog/template.h"
#include "vmessage.h"
#include "vthread.h"
#include "winbase.h"
#include "winuser.h"

VDialog::VDialog(VWindow* parent) : VModelessDialog(parent) {
    // The dialog's own loop sees to the keys.
    VCurrentThread::RemoveFilter(this, &VModelessDialog::DialogFilter);
}

VDialog::~VDialog() {
    RemoveOwnEventHandlers();
    VDialog::Dismiss(0);
}

bool VDialog::LoadWindow(VWindow* parent, const VResourceID& resource, HINSTANCE module) {
    if (GetHandle()) {
        VError::SetLastError(VError::kWindowExists);
        return false;
    }
    return Run(FindTemplate(parent, resource, module, "VDialog::LoadWindow", 1202));
}

bool VDialog::MakeWindow(VWindow* parent, unsigned int, const char*, const char* text,
                         const VRect& rectangle, VStyle style, VStyle extendedStyle, void*) {
    if (GetHandle()) {
        VError::SetLastError(VError::kWindowExists);
        return false;
    }
    SetParent(parent);
    return Run(Template(rectangle, text, style, extendedStyle));
}

bool VDialog::Run(const Template& found) {
    const Guard self(*this);
    DisabledWindows windows;
    windows.DisableAll();
    fDisabledWindows = &windows;
    fHasEnded = false;
    long answer;
    {
        const Creation creation(*this);
        answer = found.Run(this);
    }
    if (self) {
        fDisabledWindows = nullptr;
        fReturnValue = answer;
    }
    return answer != -1;
}

bool VDialog::ProcessMessage(const VMessage& message, long& result) {
    // So that the system can activate the owner.
    if (message.message == WM_DESTROY && fDisabledWindows)
        fDisabledWindows->Enable();
    return VModelessDialog::ProcessMessage(message, result);
}

void VDialog::Dismiss(unsigned long value) {
    fReturnValue = value;
    if (!GetHandle())
        return;
    if (fDisabledWindows)
        fDisabledWindows->Enable();
    fHasEnded = true;
    ::EndDialog(GetHandle(), static_cast<INT_PTR>(value));
}

bool VDialog::Destroy() {
    Dismiss(0);
    return true;
}
