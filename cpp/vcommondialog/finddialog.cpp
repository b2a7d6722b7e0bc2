#include <cstring>

#include "vapplication.h"
#include "vcommondialog/packing.h"
#include "vdialog.h"
#include "vwindow/dispatch.h"
#include "winuser.h"

// Searches go down, unless the person chooses otherwise.
VFindReplaceDialog::VFindReplaceDialog() : fStructure(std::make_shared<FINDREPLACE>()) {
    UseFlags(fStructure->Flags, FR_ENABLEHOOK, FR_DOWN);
}

// A window that is just coming to its end tells its owner with the structure once more.
VFindReplaceDialog::~VFindReplaceDialog() {
    struct Remains : VObject {
        std::shared_ptr<FINDREPLACE> structure;
    };
    ::DestroyWindow(fDialogWindow);
    if (!::IsWindow(fDialogWindow))
        return;
    auto* remains = new Remains;
    remains->structure = fStructure;
    VApplication::RegisterDeleteObject(remains);
}

// --- Its texts ---

void VFindReplaceDialog::Allocate(std::vector<char>& buffer) const {
    if (buffer.size() <= fBufferSize)
        buffer.resize(fBufferSize + 1);
}

// The dialog writes into the buffers while it is open, so they stay where they are.
bool VFindReplaceDialog::SetText(std::vector<char>& buffer, const VString& text) {
    constexpr unsigned long kMost = 0xFFFE;
    const unsigned long size = text.GetAnsiSize();
    if (size > kMost || (fDialogWindow && size >= buffer.size()))
        return false;
    if (!fDialogWindow) {
        buffer.resize(size + 1);
        Allocate(buffer);
    }
    std::memcpy(buffer.data(), text.GetAnsiText(), size + 1);
    if (fDialogWindow) {
        HWND field = ::FindWindowEx(fDialogWindow, nullptr, "EDIT", nullptr);
        if (&buffer == &fReplaceText)
            field = ::FindWindowEx(fDialogWindow, field, "EDIT", nullptr);
        ::SetWindowText(field, text.GetAnsiText());
    }
    return true;
}

VString VFindReplaceDialog::GetFindText() const {
    return fFindText.empty() ? "" : fFindText.data();
}

bool VFindReplaceDialog::SetFindText(const VString& text) {
    return SetText(fFindText, text);
}

VString VFindReplaceDialog::GetReplaceText() const {
    return fReplaceText.empty() ? "" : fReplaceText.data();
}

bool VFindReplaceDialog::SetReplaceText(const VString& text) {
    return SetText(fReplaceText, text);
}

bool VFindReplaceDialog::SetBufferSize(unsigned short size) {
    constexpr unsigned short kLeast = 100, kMost = 0xFFFE;
    fBufferSize = std::clamp(size, kLeast, kMost);
    return size >= kLeast;
}

// --- Prompts ---

bool VFindReplaceDialog::Prompt(HWND (*show)(FINDREPLACE*)) {
    if (fDialogWindow && !::IsWindow(fDialogWindow))
        OnDialogDestroy();
    if (fDialogWindow) {
        ::ShowWindow(fDialogWindow, SW_SHOW);
        return true;
    }
    return Run(
        fStructure, show, [this] { return PackFR(); },
        [this](bool success) { return UnpackFR(success); });
}

bool VFindReplaceDialog::PromptForFind() {
    return Prompt(::FindText);
}

bool VFindReplaceDialog::PromptForReplace() {
    return Prompt(::ReplaceText);
}

bool VFindReplaceDialog::PromptForFind(VWindow* owner, const char* title, const char* findText) {
    SetOwner(owner);
    SetTitle(title);
    SetFindText(findText);
    return PromptForFind();
}

bool VFindReplaceDialog::PromptForReplace(VWindow* owner, const char* title, const char* findText,
                                          const char* replaceText) {
    SetOwner(owner);
    SetTitle(title);
    SetFindText(findText);
    SetReplaceText(replaceText);
    return PromptForReplace();
}

void* VFindReplaceDialog::PackFR() {
    FINDREPLACE& structure = *fStructure;
    Pack(structure, FR_ENABLETEMPLATE);
    Allocate(fFindText);
    Allocate(fReplaceText);
    structure.lpstrFindWhat = fFindText.data();
    structure.wFindWhatLen = static_cast<WORD>(fFindText.size());
    structure.lpstrReplaceWith = fReplaceText.data();
    structure.wReplaceWithLen = static_cast<WORD>(fReplaceText.size());
    structure.Flags &= ~FR_DIALOGTERM;
    FirePrompt(&structure, true, false);
    return &structure;
}

bool VFindReplaceDialog::UnpackFR(bool success) {
    return FirePrompt(fStructure.get(), false, success);
}

// --- While it is open ---

static VString GetPropertyOf(const FINDREPLACE* structure) {
    return GetFindDialogProperty(reinterpret_cast<long>(structure));
}

void VFindReplaceDialog::OnDialogInitialize(HWND dialog, HWND focus, bool) {
    const Guard self(*this);
    VCommonDialog::OnDialogInitialize(dialog, focus, false);
    if (!self)
        return;
    ::SetProp(fStructure->hwndOwner, GetPropertyOf(fStructure.get()).GetAnsiText(), dialog);
    if (VModelessDialog* wrapper = GetModelessDialog())
        wrapper->SetEventHandler(DestroyEvent, this, &VFindReplaceDialog::OnFRDestroy);
}

bool VFindReplaceDialog::OnFRDestroy(VObject*, VEventData*) {
    ::RemoveProp(fStructure->hwndOwner, GetPropertyOf(fStructure.get()).GetAnsiText());
    OnDialogDestroy();
    return true;
}

bool VFindReplaceDialog::OnOwnMessage(unsigned int message, long lParam) {
    static const UINT request = ::RegisterWindowMessage("commdlg_FindReplace");
    if (message == request)
        ProcessOwnerMessage(reinterpret_cast<const void*>(lParam));
    return message == request;
}

void VFindReplaceDialog::ProcessOwnerMessage(const void* structure) {
    const DWORD flags = fStructure->Flags;
    if (structure != fStructure.get() || flags & FR_DIALOGTERM)
        return;
    VFindReplaceEventData data;
    data.findNext = flags & FR_FINDNEXT;
    data.searchDown = flags & FR_DOWN;
    data.matchCase = flags & FR_MATCHCASE;
    data.wholeWord = flags & FR_WHOLEWORD;
    data.replaceAll = flags & FR_REPLACEALL;
    data.replace = flags & FR_REPLACE;
    CallEventHandler(FindReplaceEvent, this, &data);
}
