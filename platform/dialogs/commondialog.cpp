/*
 * Runs or opens the system dialogs from the program's own template or a built-in one, and keeps
 * the error code that CommDlgExtendedError returns. The code belongs to the thread, and each
 * search for a template sets it anew.
 */
#include "dialogs/commondialog.h"

namespace platform {
namespace {

thread_local DWORD lastDialogError = 0;

}  // namespace

void SetDialogError(DWORD error) {
    lastDialogError = error;
}

std::optional<DialogTemplate> CommonDialog::FindTemplate(const char* name, UINT title) const {
    // A pattern from the program replaces the built-in template.
    const auto found = fProgram.pattern ? LoadTemplate(fProgram.module, fProgram.pattern)
                                        : LoadSystemTemplate(name, title);
    SetDialogError(found ? 0 : CDERR_FINDRESFAILURE);
    return found;
}

bool CommonDialog::Run(const char* name, UINT title) {
    const auto pattern = FindTemplate(name, title);
    if (!pattern)
        return false;
    const INT_PTR result = SystemDialog::Run({*pattern, fProgram.module, fProgram.owner});
    // Cancelling also returns false but leaves the code at 0.
    if (result == -1)
        SetDialogError(CDERR_DIALOGFAILURE);
    return result == TRUE;
}

HWND CommonDialog::Open(const char* name, UINT title) {
    const auto pattern = FindTemplate(name, title);
    return pattern ? SystemDialog::Open({*pattern, fProgram.module, fProgram.owner}) : nullptr;
}

bool CommonDialog::Refuse(int part, const std::string& reason) const {
    char title[100] = "";
    GetWindowText(fWindow, title, sizeof title);
    MessageBox(fWindow, reason.c_str(), title, MB_OK | MB_ICONEXCLAMATION);
    // Moves the focus to the part at fault.
    SendMessage(fWindow, WM_NEXTDLGCTL, reinterpret_cast<WPARAM>(GetPart(part)), TRUE);
    return false;
}

bool CommonDialog::IsTaken(UINT message, WPARAM wParam, LPARAM lParam) {
    // At WM_INITDIALOG the hook gets the caller's structure as lParam. A result other than 0 means
    // that it took the message.
    return fProgram.hook && fProgram.hook(fWindow, message, wParam,
                                          message == WM_INITDIALOG ? fProgram.structure : lParam);
}

}  // namespace platform

DWORD CommDlgExtendedError() {
    return platform::lastDialogError;
}
