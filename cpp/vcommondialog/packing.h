#pragma once

#include "commdlg.h"
#include "vcommondialog.h"

// The window of the dialog by that of its hook, which for files is only the program's part of it.
inline HWND FindDialogOf(const void*, HWND hook) {
    return hook;
}
inline HWND FindDialogOf(const OPENFILENAME* structure, HWND hook) {
    return structure->Flags & OFN_EXPLORER ? ::GetParent(hook) : hook;
}

template <class Structure>
uintptr_t VCommonDialog::Hook(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG && lParam) {
        auto* structure = reinterpret_cast<const Structure*>(lParam);
        ::SetWindowLong(window, DWL_USER, structure->lCustData);
        if (auto* dialog = reinterpret_cast<VCommonDialog*>(structure->lCustData)) {
            dialog->fHookWindow = window;
            dialog->OnDialogInitialize(FindDialogOf(structure, window),
                                       reinterpret_cast<HWND>(wParam));
        }
    }
    auto* dialog = reinterpret_cast<VCommonDialog*>(::GetWindowLong(window, DWL_USER));
    return dialog ? dialog->HookMessage(message, wParam, lParam) : 0;
}

template <class Structure>
void VCommonDialog::Pack(Structure& structure, unsigned long hookFlag, unsigned long templateFlag) {
    structure.lStructSize = sizeof structure;
    structure.hwndOwner = fOwner ? fOwner->GetHandle() : nullptr;
    structure.Flags |= static_cast<DWORD>(hookFlag);
    structure.lpfnHook = Hook<Structure>;
    structure.lCustData = reinterpret_cast<LPARAM>(this);
    structure.Flags &= ~static_cast<DWORD>(templateFlag);
    if (!fTemplateID.GetName())
        return;
    structure.Flags |= static_cast<DWORD>(templateFlag);
    structure.lpTemplateName = fTemplateID.GetName();
    structure.hInstance = GetTemplateInstance();
}
