#include "user/dialogs/systemdialog.h"

namespace platform {

INT_PTR SystemDialog::Run(DialogPlan plan) {
    plan.procedure = Follow;
    plan.value = reinterpret_cast<LPARAM>(this);
    return RunDialog(plan);
}

HWND SystemDialog::Open(DialogPlan plan) {
    fIsModal = false;
    plan.procedure = Follow;
    plan.value = reinterpret_cast<LPARAM>(this);
    const HWND window = MakeDialog(plan);
    ShowWindow(window, SW_SHOW);
    return window;
}

void SystemDialog::End(INT_PTR result) {
    if (fIsModal)
        EndDialog(fWindow, result);
    else
        DestroyWindow(fWindow);
}

std::string SystemDialog::GetTextOf(int id) const {
    const HWND part = GetPart(id);
    std::string text(GetWindowTextLength(part) + 1, '\0');
    text.resize(GetWindowText(part, text.data(), static_cast<int>(text.size())));
    return text;
}

SystemDialog* SystemDialog::Find(HWND window) {
    return reinterpret_cast<SystemDialog*>(GetWindowLong(window, GWL_USERDATA));
}

INT_PTR SystemDialog::Follow(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(window, GWL_USERDATA, lParam);
        SystemDialog* const self = Find(window);
        self->fWindow = window;
        self->fSelf = self->weak_from_this().lock();
        self->Begin();
        return !self->IsTaken(message, wParam, lParam) && !self->fHasFocus &&
               !IsChild(window, GetFocus());
    }
    SystemDialog* const self = Find(window);
    if (!self)
        return FALSE;
    // Handlers may destroy the window.
    const std::shared_ptr<SystemDialog> held = self->fSelf;
    if (self->IsTaken(message, wParam, lParam))
        return TRUE;
    if (Find(window) != self)
        return FALSE;
    // The last message, which also comes when others follow the window up to its end.
    if (message == WM_NCDESTROY) {
        SetWindowLong(window, GWL_USERDATA, 0);
        self->fSelf.reset();
        self->Forget();
        return FALSE;
    }
    if (message == WM_COMMAND && (LOWORD(wParam) == IDCANCEL || LOWORD(wParam) == IDABORT)) {
        self->Cancel();
        return TRUE;
    }
    return self->Handle(message, wParam, lParam);
}

}  // namespace platform
