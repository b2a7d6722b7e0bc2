#include "dialogs/commondialog.h"

#include "user/dialogs/dialogs.h"

namespace platform {
namespace {

thread_local DWORD lastDialogError = 0;

}  // namespace

void SetDialogError(DWORD error) {
    lastDialogError = error;
}

std::optional<DialogTemplate> CommonDialog::FindPattern(const char* name, UINT title) const {
    return fProgram.pattern ? LoadPattern(fProgram.module, fProgram.pattern)
                            : LoadSystemPattern(name, title);
}

bool CommonDialog::Run(const char* name, UINT title) {
    const auto pattern = FindPattern(name, title);
    SetDialogError(pattern ? 0 : CDERR_FINDRESFAILURE);
    if (!pattern)
        return false;
    const INT_PTR result = RunDialog(
        {*pattern, fProgram.module, fProgram.owner, Follow, reinterpret_cast<LPARAM>(this)});
    if (result == -1)
        SetDialogError(CDERR_DIALOGFAILURE);
    return result == TRUE;
}

HWND CommonDialog::Open(const char* name, UINT title) {
    const auto pattern = FindPattern(name, title);
    SetDialogError(pattern ? 0 : CDERR_FINDRESFAILURE);
    if (!pattern)
        return nullptr;
    fIsModal = false;
    const HWND window = MakeDialog(
        {*pattern, fProgram.module, fProgram.owner, Follow, reinterpret_cast<LPARAM>(this)});
    ShowWindow(window, SW_SHOW);
    return window;
}

void CommonDialog::End(bool success) {
    if (fIsModal)
        EndDialog(fWindow, success);
    else
        DestroyWindow(fWindow);
}

std::string CommonDialog::GetTextOf(int id) const {
    const HWND part = GetPart(id);
    std::string text(GetWindowTextLength(part) + 1, '\0');
    text.resize(GetWindowText(part, text.data(), static_cast<int>(text.size())));
    return text;
}

bool CommonDialog::Refuse(int part, const std::string& reason) const {
    char title[100] = "";
    GetWindowText(fWindow, title, sizeof title);
    MessageBox(fWindow, reason.c_str(), title, MB_OK | MB_ICONEXCLAMATION);
    SendMessage(fWindow, WM_NEXTDLGCTL, reinterpret_cast<WPARAM>(GetPart(part)), TRUE);
    return false;
}

INT_PTR CommonDialog::Follow(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(window, GWL_USERDATA, lParam);
        auto* self = reinterpret_cast<CommonDialog*>(lParam);
        self->fWindow = window;
        const HWND focus = GetFocus();
        self->Begin();
        const COMMDLGHOOK hook = self->fProgram.hook;
        const bool goesOn = !hook || !hook(window, message, wParam, self->fProgram.structure);
        return goesOn && !self->fHasFocus && GetFocus() == focus;
    }
    auto* self = reinterpret_cast<CommonDialog*>(GetWindowLong(window, GWL_USERDATA));
    if (!self)
        return FALSE;
    const COMMDLGHOOK hook = self->fProgram.hook;
    if (hook && hook(window, message, wParam, lParam))
        return TRUE;
    // The hook may have ended it.
    if (reinterpret_cast<CommonDialog*>(GetWindowLong(window, GWL_USERDATA)) != self)
        return FALSE;
    // The last message, which also comes when others follow the window up to its end.
    if (message == WM_NCDESTROY) {
        SetWindowLong(window, GWL_USERDATA, 0);
        self->Forget();
        return FALSE;
    }
    if (message == WM_COMMAND && (LOWORD(wParam) == IDCANCEL || LOWORD(wParam) == IDABORT)) {
        self->End(false);
        return TRUE;
    }
    return self->Handle(message, wParam, lParam);
}

}  // namespace platform

DWORD CommDlgExtendedError() {
    return platform::lastDialogError;
}
