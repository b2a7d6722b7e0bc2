#include <vector>

#include "vdebug.h"
#include "vdialog/creation.h"
#include "vdialog/template.h"
#include "vmessage.h"
#include "vthread.h"
#include "winbase.h"
#include "winuser.h"

// The windows that the person can't use while the dialog is open.
class VDialog::DisabledWindows {
public:
    DisabledWindows() {
        ::EnumThreadWindows(
            ::GetCurrentThreadId(),
            [](HWND window, LPARAM lParam) -> BOOL {
                if (::IsWindowEnabled(window))
                    reinterpret_cast<DisabledWindows*>(lParam)->fWindows.push_back(window);
                return true;
            },
            reinterpret_cast<LPARAM>(this));
        for (HWND window : fWindows)
            ::EnableWindow(window, false);
    }
    DisabledWindows(const DisabledWindows&) = delete;
    DisabledWindows& operator=(const DisabledWindows&) = delete;
    ~DisabledWindows() { Enable(); }

    void Enable() {
        for (HWND window : std::exchange(fWindows, {}))
            ::EnableWindow(window, true);
    }

private:
    std::vector<HWND> fWindows;
};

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
