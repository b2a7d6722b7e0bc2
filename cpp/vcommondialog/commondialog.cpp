#include "vapplication.h"
#include "vcommondialog/packing.h"
#include "vdialog.h"
#include "winuser.h"

VCommonDialog::VCommonDialog() {
    SetEventHandler(MessageHookEvent, this, &VCommonDialog::MessageHookEventHandler);
}

// A dialog that is still open has nobody left to talk to.
VCommonDialog::~VCommonDialog() {
    if (fHookWindow)
        ::SetWindowLong(fHookWindow, DWL_USER, 0);
    Abort();
    DropWrappers();
}

bool VCommonDialog::SetOwner(VWindow* owner) {
    if (fDialog || fModelessDialog)
        return false;
    fOwner = owner;
    return true;
}

bool VCommonDialog::SetTitle(const char* title) {
    fTitle = title;
    return true;
}

bool VCommonDialog::SetTemplateID(const VResourceID& id) {
    fTemplateID = id;
    return true;
}

bool VCommonDialog::SetTemplateModule(const VModule& module) {
    fTemplateModule = module;
    return true;
}

HINSTANCE VCommonDialog::GetTemplateInstance() const {
    const HINSTANCE own = fTemplateModule.GetHandle();
    return own ? own : VApplication::GetExecutableModule().GetHandle();
}

void VCommonDialog::UseFlags(DWORD& flags, unsigned long hookFlag, unsigned long style) {
    fFlags = &flags;
    fHookFlag = hookFlag;
    SetStyle(style);
}

bool VCommonDialog::SetStyle(unsigned long style) {
    if (fFlags)
        *fFlags = static_cast<DWORD>(style | fHookFlag);
    return fFlags;
}

bool VCommonDialog::ChangeStyle(unsigned long style, bool on) {
    const unsigned long others = GetStyle() & ~style;
    return SetStyle(on ? others | style : others);
}

VCommonDialogError VCommonDialog::GetError() const {
    return ::CommDlgExtendedError();
}

bool VCommonDialog::Abort() {
    if (!fDialogWindow)
        return false;
    return fIsModal ? ::PostMessage(fDialogWindow, WM_COMMAND, IDABORT, 0)
                    : ::PostMessage(fDialogWindow, WM_CLOSE, 0, 0);
}

// --- The window's life ---

bool VCommonDialog::FirePrompt(void* structure, bool before, bool success) {
    VCommonDialogPromptEventData data;
    data.before = before;
    data.success = success;
    data.structure = structure;
    return CallEventHandler(CommonDialogPromptEvent, this, &data) ? data.success != 0 : success;
}

void VCommonDialog::OnDialogInitialize(HWND dialog, HWND focus, bool modal) {
    fDialogWindow = dialog;
    fIsModal = modal;
    if (!fTitle.GetEmpty())
        ::SetWindowText(dialog, fTitle.GetAnsiText());
    VCreateEventData created;
    created.dialog = true;
    created.focusWindow = focus;
    const Guard self(*this);
    CallEventHandler(CreateEvent, this, &created);
    // Once the dialog has given it to the control that comes first.
    if (created.focusWindow && created.focusWindow != focus)
        ::PostMessage(dialog, WM_NEXTDLGCTL, reinterpret_cast<WPARAM>(created.focusWindow), TRUE);
    if (self)
        fHasHookEvents = HasEventHandler(MessageHookEvent);
}

void VCommonDialog::OnDialogDestroy() {
    const Guard self(*this);
    if (fDialogWindow)
        CallEventHandler(DestroyEvent, this);
    if (!self)
        return;
    DropWrappers();
    fDialogWindow = fHookWindow = nullptr;
    fHasHookEvents = false;
    fIsModal = true;
}

void VCommonDialog::DropWrappers() {
    for (VModelessDialog* dialog : {static_cast<VModelessDialog*>(fDialog), fModelessDialog})
        if (dialog) {
            dialog->DetachFromWindow();
            VApplication::RegisterDeleteObject(dialog);
        }
    fDialog = nullptr;
    fModelessDialog = nullptr;
}

// The dialog ends as its own buttons say, not as those of the library's dialogs do.
void VCommonDialog::Wrap(VModelessDialog& dialog, bool owns) {
    dialog.RemoveEventHandler(CloseEvent, true);
    dialog.AttachToWindow(fDialogWindow, owns, owns);
}

VDialog* VCommonDialog::GetDialog() {
    if (!fIsModal || fDialog || !fDialogWindow)
        return fDialog;
    fOwner = VGetWindow(::GetWindow(fDialogWindow, GW_OWNER));
    fDialog = new VDialog(fOwner);
    Wrap(*fDialog, false);
    return fDialog;
}

VModelessDialog* VCommonDialog::GetModelessDialog() {
    if (fIsModal || fModelessDialog || !fDialogWindow)
        return fModelessDialog;
    fOwner = VGetWindow(::GetWindow(fDialogWindow, GW_OWNER));
    fModelessDialog = new VModelessDialog(fOwner);
    Wrap(*fModelessDialog, true);
    return fModelessDialog;
}

// --- Its messages ---

uintptr_t VCommonDialog::HookMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    const Guard self(*this);
    if (OnOwnMessage(message, lParam) || !self)
        return 1;
    if (!fHasHookEvents)
        return 0;
    VMessageHookEventData data;
    data.window = fDialogWindow;
    data.message = message;
    data.wParam = wParam;
    data.lParam = lParam;
    data.result = 0;
    return CallEventHandler(MessageHookEvent, this, &data) && data.result;
}

bool VCommonDialog::MessageHookEventHandler(VCommonDialog*, VMessageHookEventData* data) {
    if (data->message != WM_NOTIFY)
        return false;
    const auto& notice = *reinterpret_cast<const OFNOTIFY*>(data->lParam);
    const HWND asking = fHookWindow;
    const auto answer = [&](VEventID event, VEventData& record, auto answerOf) {
        record.result = 0;
        CallEventHandler(event, this, &record);
        ::SetWindowLong(asking, DWL_MSGRESULT, answerOf(record.result));
        // Only an answer that is taken reaches the dialog.
        data->result = 1;
        return true;
    };
    switch (notice.hdr.code) {
    case CDN_TYPECHANGE: {
        VNewFileTypeEventData type;
        type.filterIndex = notice.lpOFN->nFilterIndex;
        CallEventHandler(NewFileTypeEvent, this, &type);
        return false;
    }
    case CDN_FILEOK: {
        VEventData closing;
        return answer(CloseEvent, closing, [](long result) { return result ? -1L : 0L; });
    }
    case CDN_SHAREVIOLATION: {
        VSharingViolationEventData violation;
        violation.fileName = notice.pszFile;
        return answer(SharingViolationEvent, violation, [](long result) { return result; });
    }
    case CDN_HELP: CallEventHandler(HelpEvent, this); return false;
    case CDN_FOLDERCHANGE: CallEventHandler(FolderChangeEvent, this); return false;
    case CDN_SELCHANGE: CallEventHandler(ChangeEvent, this); return false;
    case CDN_INITDONE: CallEventHandler(InitializationDoneEvent, this); return false;
    default: return false;
    }
}
