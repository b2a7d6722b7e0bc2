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

// Fields that the dialogs for printing name in their own way.
auto& HookOf(auto& structure) {
    return structure.lpfnHook;
}
inline auto& HookOf(PRINTDLG& structure) {
    return structure.lpfnPrintHook;
}
inline auto& HookOf(PAGESETUPDLG& structure) {
    return structure.lpfnPageSetupHook;
}
auto& TemplateOf(auto& structure) {
    return structure.lpTemplateName;
}
inline auto& TemplateOf(PRINTDLG& structure) {
    return structure.lpPrintTemplateName;
}
inline auto& TemplateOf(PAGESETUPDLG& structure) {
    return structure.lpPageSetupTemplateName;
}

// What the dialogs for printing get of the printer's data, and may change.
inline HGLOBAL HandleOf(const VGlobalMemory* block) {
    return block ? block->GetHandle() : nullptr;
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
void VCommonDialog::Pack(Structure& structure, unsigned long templateFlag) {
    structure.lStructSize = sizeof structure;
    structure.hwndOwner = fOwner ? fOwner->GetHandle() : nullptr;
    structure.Flags |= static_cast<DWORD>(fHookFlag);
    HookOf(structure) = Hook<Structure>;
    structure.lCustData = reinterpret_cast<LPARAM>(this);
    structure.Flags &= ~static_cast<DWORD>(templateFlag);
    if (!fTemplateID.GetName())
        return;
    structure.Flags |= static_cast<DWORD>(templateFlag);
    TemplateOf(structure) = fTemplateID.GetName();
    structure.hInstance = GetTemplateInstance();
}
