// The dialog in which people choose a printer, pages and copies.
#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>

#include "dialogs/commondialog.h"
#include "dialogs/printerchoice.h"
#include "gdi/printing.h"
#include "kernel/resources.h"
#include "res/commondialogs.h"
#include "res/texts.h"
#include "winctl.h"

namespace platform {
namespace {

class PrintDialog : public CommonDialog {
public:
    explicit PrintDialog(PRINTDLG& structure)
        : CommonDialog(
              {structure.hwndOwner, structure.hInstance,
               structure.Flags & PD_ENABLEPRINTTEMPLATE ? structure.lpPrintTemplateName : nullptr,
               structure.Flags & PD_ENABLEPRINTHOOK ? structure.lpfnPrintHook : nullptr,
               reinterpret_cast<LPARAM>(&structure)}),
          fStructure(structure),
          fChoice(ReadPrinter(structure.hDevMode, structure.hDevNames, fPrinters)) {}

    bool Run();

private:
    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    bool Has(DWORD flag) const { return fStructure.Flags & flag; }
    bool IsChecked(int part) const { return Ask(part, BM_GETCHECK) == BST_CHECKED; }
    // A program's own dialog may lack the field.
    int GetNumber(int part, int usual) const {
        return GetPart(part) ? std::atoi(GetTextOf(part).c_str()) : usual;
    }
    int GetCopies() const { return GetNumber(kCopies, std::max<int>(fStructure.nCopies, 1)); }
    int GetFrom() const { return GetNumber(kFromPage, fStructure.nFromPage); }
    int GetTo() const { return GetNumber(kToPage, fStructure.nToPage); }
    bool HasPrinter() const { return std::ranges::count(fPrinters, fChoice.device) > 0; }
    void ShowPrinter();
    std::string GetLoss() const;
    bool Check();
    void TakeAnswers();
    bool Finish();

    PRINTDLG& fStructure;
    const std::vector<std::string> fPrinters = ListPrinters();
    PrinterChoice fChoice;
};

bool PrintDialog::Run() {
    if (Has(PD_PRINTSETUP)) {  // PageSetupDlg has taken its place
        SetDialogError(PDERR_SETUPFAILURE);
        return false;
    }
    if (!Has(PD_RETURNDEFAULT))
        return CommonDialog::Run("PrintDialog", kPrintText);
    SetDialogError(fStructure.hDevMode || fStructure.hDevNames ? PDERR_RETDEFFAILURE : 0);
    return !fStructure.hDevMode && !fStructure.hDevNames && Finish();
}

void PrintDialog::Begin() {
    ShowPrinters(GetPart(kPrinters), fPrinters, fChoice.device);
    const bool hasPages = !Has(PD_NOPAGENUMS) && fStructure.nMinPage < fStructure.nMaxPage;
    const bool hasSelection = !Has(PD_NOSELECTION);
    for (const int part : {kSomePages, kFromPage, kToPage})
        EnableWindow(GetPart(part), hasPages);
    EnableWindow(GetPart(kSelectedPart), hasSelection);
    Ask(Has(PD_PAGENUMS) && hasPages        ? kSomePages
        : Has(PD_SELECTION) && hasSelection ? kSelectedPart
                                            : kAllPages,
        BM_SETCHECK, BST_CHECKED);
    const auto show = [this](int part, int number) {
        Ask(part, EM_LIMITTEXT, 5);
        SetWindowText(GetPart(part), std::to_string(number).c_str());
    };
    if (hasPages) {
        show(kFromPage, fStructure.nFromPage);
        show(kToPage, fStructure.nToPage);
    }
    show(kCopies, std::max<int>(fStructure.nCopies, 1));
    Ask(kCollate, BM_SETCHECK, Has(PD_COLLATE) ? BST_CHECKED : BST_UNCHECKED);
    ShowWindow(GetPart(IDHELP), Has(PD_SHOWHELP) ? SW_SHOW : SW_HIDE);
    ShowPrinter();
}

// A program that leaves the copies to the printer gets one from a printer of files.
void PrintDialog::ShowPrinter() {
    const UINT kind = fChoice.device == kFilePrinter ? kWritesPdfText : kPrintsOnPaperText;
    SetWindowText(GetPart(kPrinterPlace), (HasPrinter() ? SystemText(kind) : GetLoss()).c_str());
    const bool hasCopies = !Has(PD_USEDEVMODECOPIES) || fChoice.device != kFilePrinter;
    for (const int part : {kCopies, kCollate})
        EnableWindow(GetPart(part), hasCopies);
    if (!hasCopies)
        SetWindowText(GetPart(kCopies), "1");
}

std::string PrintDialog::GetLoss() const {
    return SystemText(kNoSuchPrinterText, {fChoice.device});
}

bool PrintDialog::Check() {
    if (!HasPrinter())
        return Refuse(kPrinters, GetLoss());
    const int copies = GetCopies();
    if (copies < 1 || copies > 9999)
        return Refuse(kCopies, SystemText(kBadCopiesText));
    if (!IsChecked(kSomePages))
        return true;
    const int from = GetFrom(), to = GetTo();
    if (from >= fStructure.nMinPage && from <= to && to <= fStructure.nMaxPage)
        return true;
    return Refuse(from < fStructure.nMinPage || from > fStructure.nMaxPage ? kFromPage : kToPage,
                  SystemText(kBadPagesText, {std::to_string(fStructure.nMinPage),
                                             std::to_string(fStructure.nMaxPage)}));
}

// Either the program makes the copies, or the printer does: the other number is 1.
void PrintDialog::TakeAnswers() {
    fStructure.Flags &= ~(PD_SELECTION | PD_PAGENUMS | PD_COLLATE | PD_PRINTTOFILE);
    if (IsChecked(kSelectedPart))
        fStructure.Flags |= PD_SELECTION;
    if (IsChecked(kSomePages)) {
        fStructure.Flags |= PD_PAGENUMS;
        fStructure.nFromPage = static_cast<WORD>(GetFrom());
        fStructure.nToPage = static_cast<WORD>(GetTo());
    }
    const auto copies = static_cast<SHORT>(GetCopies());
    const bool isCollated = IsChecked(kCollate);
    const bool isPrinters = Has(PD_USEDEVMODECOPIES);
    constexpr DWORD kFields = DM_COPIES | DM_COLLATE;
    DEVMODE& mode = fChoice.mode;
    mode.dmFields = (mode.dmFields & ~kFields) | (isPrinters ? kFields : 0);
    mode.dmCopies = isPrinters ? copies : 1;
    mode.dmCollate = isPrinters && isCollated;
    fStructure.nCopies = isPrinters ? 1 : copies;
    if (isCollated && !isPrinters)
        fStructure.Flags |= PD_COLLATE;
}

bool PrintDialog::Finish() {
    if (Has(PD_RETURNDC | PD_RETURNIC)) {
        const auto open = Has(PD_RETURNDC) ? CreateDC : CreateIC;
        fStructure.hDC = open("WINSPOOL", fChoice.device.c_str(), nullptr, &fChoice.mode);
        if (!fStructure.hDC) {
            SetDialogError(PDERR_CREATEICFAILURE);
            return false;
        }
    }
    if (WritePrinter(fChoice, fStructure.hDevMode, fStructure.hDevNames))
        return true;
    DeleteDC(std::exchange(fStructure.hDC, nullptr));
    SetDialogError(CDERR_MEMALLOCFAILURE);
    return false;
}

INT_PTR PrintDialog::Handle(UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND)
        return false;
    const int id = LOWORD(wParam), notice = HIWORD(wParam);
    switch (id) {
    case IDOK:
        if (Check()) {
            TakeAnswers();
            End(Finish());
        }
        return true;
    case kPrinters:
        if (notice == CBN_SELCHANGE) {
            fChoice.device = fPrinters[Ask(kPrinters, CB_GETCURSEL)];
            ShowPrinter();
        }
        return true;
    // Typing pages chooses them.
    case kFromPage:
    case kToPage:
        if (notice == EN_CHANGE && GetFocus() == GetPart(id))
            CheckRadioButton(fWindow, kAllPages, kSomePages, kSomePages);
        return true;
    default: return false;
    }
}

}  // namespace
}  // namespace platform

BOOL PrintDlg(PRINTDLG* structure) {
    return platform::PrintDialog(*structure).Run();
}
