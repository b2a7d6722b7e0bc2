// What a dialog does with its messages.
#include "vbutton.h"
#include "vdialog/creation.h"
#include "vmessage.h"
#include "vwindow/dispatch.h"
#include "vwindowevent.h"
#include "winuser.h"

static bool AsksForColors(UINT message) {
    return message >= WM_CTLCOLORMSGBOX && message <= WM_CTLCOLORSTATIC;
}

long VModelessDialog::DialogProcedure(HWND handle, UINT number, WPARAM wParam, LPARAM lParam) {
    auto* dialog = static_cast<VWindow*>(VGetWindow(handle));
    if (number == WM_INITDIALOG) {
        dialog = reinterpret_cast<VModelessDialog*>(lParam);
        if (dialog && !dialog->GetHandle())
            dialog->AttachToWindow(handle, true, false);
    } else if (!dialog && number == WM_MEASUREITEM) {
        if (VModelessDialog* created = Creation::GetOnlyOne()) {
            created->AttachToWindow(handle, true, true);
            Creation::End(*created);
            dialog = created;
        }
    }
    if (!dialog)
        return false;

    VMessage message(number, wParam, lParam);
    message.window = handle;
    long result = 0;
    bool isProcessed = false;
    const Guard lives(*dialog);
    Process(dialog, message, result, &isProcessed);
    if (message.message == WM_DESTROY)
        if (VWindow* destroyed = VGetWindow(handle))
            destroyed->DetachFromWindow();
    if (!isProcessed && lives)
        isProcessed = dialog->CallNextWindowProcedure(message, result);
    if (AsksForColors(message.message))
        return result;
    ::SetWindowLong(handle, DWL_MSGRESULT, result);
    return isProcessed;
}

// The dialog manager does what is usual for dialogs.
bool VModelessDialog::DefaultProcess(const VMessage&, long&) {
    return false;
}

bool VModelessDialog::CallNextWindowProcedure(const VMessage& message, long& result) {
    return GetHandle() && IsSubclassed() && VForm::CallNextWindowProcedure(message, result) &&
           result;
}

bool VModelessDialog::ProcessMessage(const VMessage& message, long& result) {
    result = 0;
    switch (message.message) {
    case WM_CLOSE: {
        const Guard self(*this);
        if (FireEvent(this, QueryCloseEvent) || !GetValid() || FireEvent(this, CloseEvent) ||
            !GetValid() || fHasEnded)
            return true;
        break;
    }
    case WM_INITDIALOG: return ProcessInitDialog();
    case WM_COMMAND: return ProcessDialogCommand(message, result);
    }
    return VForm::ProcessMessage(message, result);
}

// A window lets its controls go when it ends, but a dialog that is opened again has the same ones.
void VModelessDialog::FindControls() {
    for (VControl* control : fTemplateControls)
        if (control && !control->GetParent() && !control->GetHandle())
            AddControl(control);
    fTemplateControls.clear();
    for (VControl* control : GetControls())
        if (control) {
            fTemplateControls.emplace_back(control);
            control->TakeWindow(::GetDlgItem(GetHandle(), control->GetWindowID()), false);
        }
}

bool VModelessDialog::ProcessInitDialog() {
    FindControls();
    const Guard self(*this);
    for (VControl* control : GetControls()) {
        if (control && control->GetHandle())
            control->BeginWindow();
        if (!self)
            return true;
    }
    fPreviousClientRectangle = GetClientRectangle();
    SetVirtualClientRectangle(fPreviousClientRectangle);

    VCreateEventData created;
    created.dialog = true;
    created.result = true;  // the system gives the focus to the first control
    CallEventHandler(CreateEvent, this, &created);
    if (!self)
        return true;
    VResizeEventData resized;
    resized.newRectangle = GetClientRectangle();
    resized.oldRectangle = fPreviousClientRectangle;
    if (resized.newRectangle != resized.oldRectangle && !FireEvent(this, ResizeEvent, &resized))
        fPreviousClientRectangle = resized.newRectangle;
    return created.result;
}

bool VModelessDialog::ProcessDialogCommand(const VMessage& message, long& result) {
    const unsigned int id = message.GetControlID();
    if (message.wParam == IDOK) {
        const Guard self(*this);
        const bool isTaken = Choose(fOKButton, OKEvent, message, result);
        if (!isTaken && self)
            FDXUpdateControls();
        return isTaken;
    }
    if (message.wParam == IDCANCEL)
        return Choose(fCancelButton, CancelEvent, message, result);
    VWindow* control =
        message.GetControlHandle() ? FindWindow(::GetDlgItem(GetHandle(), id)) : nullptr;
    if (!control || !control->IsDerivedFrom(VControl::ClassID()))
        return VForm::ProcessMessage(message, result);
    return control->ProcessCommand(id, message.GetCommandCode(), message.lParam, result);
}

// Enter and Escape click a button, and are an event if that isn't there or doesn't take it.
bool VModelessDialog::Choose(VCommandButton* button, VEventID event, const VMessage& message,
                             long& result) {
    if (button && !button->GetEnabled())
        return true;  // as the system does with one that has the ID
    const Guard self(*this);
    const unsigned int id = message.GetControlID();
    auto isTakenBy = [&](VWindow* clicked) {
        return clicked &&
               clicked->ProcessCommand(id, message.GetCommandCode(), message.lParam, result);
    };
    return isTakenBy(button) || !self || isTakenBy(FindWindow(::GetDlgItem(GetHandle(), id))) ||
           !self || CallEventHandler(event, this);
}
