// The dialogs for searching a text. They stay open, and tell their owner what the person wants.
#include <memory>

#include "dialogs/commondialog.h"
#include "kernel/text.h"
#include "res/commondialogs.h"
#include "res/texts.h"
#include "winctl.h"

namespace platform {
namespace {

class FindDialog : public CommonDialog {
public:
    FindDialog(FINDREPLACE& structure, bool replaces)
        : CommonDialog({structure.hwndOwner, structure.hInstance,
                        structure.Flags & FR_ENABLETEMPLATE ? structure.lpTemplateName : nullptr,
                        structure.Flags & FR_ENABLEHOOK ? structure.lpfnHook : nullptr,
                        reinterpret_cast<LPARAM>(&structure)}),
          fStructure(structure), fReplaces(replaces) {}

    static HWND Show(FINDREPLACE* structure, bool replaces);

private:
    struct Option {
        int part;
        DWORD flag, disables, hides;
    };
    static constexpr Option kOptions[] = {
        {kWholeWord, FR_WHOLEWORD, FR_NOWHOLEWORD, FR_HIDEWHOLEWORD},
        {kMatchCase, FR_MATCHCASE, FR_NOMATCHCASE, FR_HIDEMATCHCASE},
        {kSearchDown, FR_DOWN, FR_NOUPDOWN, FR_HIDEUPDOWN},
        {kSearchUp, 0, FR_NOUPDOWN, FR_HIDEUPDOWN},
        {kDirection, 0, 0, FR_HIDEUPDOWN},
    };

    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
    void Forget() override { Tell(FR_DIALOGTERM); }

    bool Has(DWORD flag) const { return fStructure.Flags & flag; }
    void EnableButtons() const;
    void Request(DWORD what);
    void Tell(DWORD what) const;

    FINDREPLACE& fStructure;
    const bool fReplaces;
};

void FindDialog::Begin() {
    SetWindowText(GetPart(kFindWhat), fStructure.lpstrFindWhat);
    Ask(kFindWhat, EM_LIMITTEXT, fStructure.wFindWhatLen - 1);
    if (fReplaces) {
        SetWindowText(GetPart(kReplaceWith), fStructure.lpstrReplaceWith);
        Ask(kReplaceWith, EM_LIMITTEXT, fStructure.wReplaceWithLen - 1);
    }
    Ask(Has(FR_DOWN) ? kSearchDown : kSearchUp, BM_SETCHECK, BST_CHECKED);
    for (const Option& option : kOptions) {
        if (option.flag && option.part != kSearchDown)
            Ask(option.part, BM_SETCHECK, Has(option.flag));
        EnableWindow(GetPart(option.part), !Has(option.disables));
        if (Has(option.hides))
            ShowWindow(GetPart(option.part), SW_HIDE);
    }
    ShowWindow(GetPart(IDHELP), Has(FR_SHOWHELP) ? SW_SHOW : SW_HIDE);
    EnableButtons();
}

void FindDialog::EnableButtons() const {
    const bool hasText = GetWindowTextLength(GetPart(kFindWhat)) > 0;
    for (const int button : {IDOK, kReplace, kReplaceAll})
        EnableWindow(GetPart(button), hasText);
}

void FindDialog::Request(DWORD what) {
    CopyToCaller(GetTextOf(kFindWhat), fStructure.lpstrFindWhat, fStructure.wFindWhatLen);
    if (fReplaces)
        CopyToCaller(GetTextOf(kReplaceWith), fStructure.lpstrReplaceWith,
                     fStructure.wReplaceWithLen);
    DWORD& flags = fStructure.Flags;
    for (const Option& option : kOptions)
        if (option.flag && GetPart(option.part))
            flags = Ask(option.part, BM_GETCHECK) ? flags | option.flag : flags & ~option.flag;
    Tell(what);
}

void FindDialog::Tell(DWORD what) const {
    constexpr DWORD kRequests = FR_FINDNEXT | FR_REPLACE | FR_REPLACEALL | FR_DIALOGTERM;
    fStructure.Flags = (fStructure.Flags & ~kRequests) | what;
    static const UINT message = RegisterWindowMessage("commdlg_FindReplace");
    SendMessage(fStructure.hwndOwner, message, 0, reinterpret_cast<LPARAM>(&fStructure));
}

INT_PTR FindDialog::Handle(UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND)
        return false;
    switch (LOWORD(wParam)) {
    case IDOK: Request(FR_FINDNEXT); return true;
    case kReplace: Request(FR_REPLACE); return true;
    case kReplaceAll: Request(FR_REPLACEALL); return true;
    case kFindWhat:
        if (HIWORD(wParam) == EN_CHANGE)
            EnableButtons();
        return true;
    default: return false;
    }
}

HWND FindDialog::Show(FINDREPLACE* structure, bool replaces) {
    if (!IsWindow(structure->hwndOwner)) {  // nobody would hear of it
        SetDialogError(CDERR_DIALOGFAILURE);
        return nullptr;
    }
    if (!structure->lpstrFindWhat || !structure->wFindWhatLen ||
        (replaces && (!structure->lpstrReplaceWith || !structure->wReplaceWithLen))) {
        SetDialogError(FRERR_BUFFERLENGTHZERO);
        return nullptr;
    }
    const auto dialog = std::make_shared<FindDialog>(*structure, replaces);
    return replaces ? dialog->Open("ReplaceDialog", kReplaceText)
                    : dialog->Open("FindDialog", kFindText);
}

}  // namespace
}  // namespace platform

HWND FindText(FINDREPLACE* structure) {
    return platform::FindDialog::Show(structure, false);
}

HWND ReplaceText(FINDREPLACE* structure) {
    return platform::FindDialog::Show(structure, true);
}
