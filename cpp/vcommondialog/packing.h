#pragma once

#include <utility>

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

// The dialogs for printing get the printer's data, which they may change or replace.
template <class Structure>
struct PrinterRequest : Structure {
    void Lend(const VPrinterData& data) {
        const auto handleOf = [](const VGlobalMemory* block) {
            return block ? block->GetHandle() : nullptr;
        };
        fPrinter = data;
        this->hDevMode = handleOf(data.GetRawDeviceData());
        this->hDevNames = handleOf(data.GetRawDeviceName());
    }
    VPrinterData TakeBack() {
        fPrinter.Create(std::exchange(this->hDevMode, nullptr),
                        std::exchange(this->hDevNames, nullptr), true);
        return std::exchange(fPrinter, {});
    }

private:
    VPrinterData fPrinter;
};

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

// Handlers of all events may delete the dialog's object, but what the system works with stays until
// it is done.
template <class Structure, class Answer>
bool VCommonDialog::Run(std::shared_ptr<void>, Answer (*show)(Structure*), auto pack, auto unpack) {
    if (fDialogWindow)  // one after the other
        return false;
    const Guard self(*this);
    auto* const structure = static_cast<Structure*>(pack());
    const bool success = self && structure && show(structure);
    return self && unpack(success);
}
