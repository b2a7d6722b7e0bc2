#include <functional>

#include "vcommondialog/packing.h"
#include "winuser.h"

// Calls a function with the settings, if there are any.
static void Use(VGlobalMemory* block, const std::function<void(DEVMODE&)>& function) {
    if (!block || block->GetSize() < sizeof(DEVMODE) || !block->Lock())
        return;
    function(*static_cast<DEVMODE*>(block->GetData()));
    block->Unlock();
}

VPrintDialog::VPrintDialog() : fStructure(std::make_unique<PRINTDLG>()) {
    UseFlags(fStructure->Flags, PD_ENABLEPRINTHOOK, PD_RETURNDC);
    fStructure->nCopies = 1;
}

VPrintDialog::~VPrintDialog() = default;

// --- Pages and copies ---

unsigned short VPrintDialog::GetFromPage() const {
    return fStructure->nFromPage;
}

bool VPrintDialog::SetFromPage(unsigned short page) {
    fStructure->nFromPage = page;
    return true;
}

unsigned short VPrintDialog::GetToPage() const {
    return fStructure->nToPage;
}

bool VPrintDialog::SetToPage(unsigned short page) {
    fStructure->nToPage = page;
    return true;
}

unsigned short VPrintDialog::GetFirstPage() const {
    return fStructure->nMinPage;
}

bool VPrintDialog::SetFirstPage(unsigned short page) {
    fStructure->nMinPage = page;
    for (WORD* other : {&fStructure->nMaxPage, &fStructure->nFromPage, &fStructure->nToPage})
        *other = std::max(*other, page);
    return true;
}

unsigned short VPrintDialog::GetLastPage() const {
    return fStructure->nMaxPage;
}

bool VPrintDialog::SetLastPage(unsigned short page) {
    fStructure->nMaxPage = page;
    for (WORD* other : {&fStructure->nMinPage, &fStructure->nFromPage, &fStructure->nToPage})
        *other = std::min(*other, page);
    return true;
}

unsigned short VPrintDialog::GetCopies() const {
    return fStructure->nCopies;
}

bool VPrintDialog::SetCopies(unsigned short copies) {
    fStructure->nCopies = copies;
    return true;
}

bool VPrintDialog::GetCollate() const {
    return fStructure->Flags & PD_COLLATE;
}

bool VPrintDialog::SetCollate(bool on) {
    return ChangeStyle(PD_COLLATE, on);
}

// --- The prompt ---

bool VPrintDialog::Prompt() {
    auto* structure = static_cast<PRINTDLG*>(PackPD());
    return UnpackPD(structure && ::PrintDlg(structure));
}

bool VPrintDialog::Prompt(VWindow* owner, const char* title) {
    SetOwner(owner);
    SetTitle(title);
    return Prompt();
}

void* VPrintDialog::PackPD() {
    PRINTDLG& structure = *fStructure;
    Pack(structure, PD_ENABLEPRINTTEMPLATE);
    fPrinterCanvas.Clear();
    fInfoCanvas.Clear();
    VGlobalMemory* const mode = fPrinter.GetRawDeviceData();
    structure.hDevMode = HandleOf(mode);
    structure.hDevNames = HandleOf(fPrinter.GetRawDeviceName());
    Use(mode, [&](DEVMODE& each) { each.dmCopies = static_cast<SHORT>(structure.nCopies); });
    if (!(structure.Flags & (PD_RETURNDC | PD_RETURNIC)))
        structure.Flags |= PD_RETURNDC;
    structure.hDC = nullptr;
    FirePrompt(&structure, true, false);
    return &structure;
}

// The copies are those of the program times those of the printer.
void VPrintDialog::CountCopies() {
    fSoftwareCopies = fStructure->nCopies;
    fSoftwareCollate = GetCollate();
    Use(fPrinter.GetRawDeviceData(), [this](const DEVMODE& mode) {
        fStructure->nCopies = static_cast<WORD>(fStructure->nCopies * mode.dmCopies);
        if (mode.dmFields & DM_COLLATE)
            SetCollate(mode.dmCollate);
    });
}

bool VPrintDialog::UnpackPD(bool success) {
    // A dialog that was cancelled leaves the same number in both places.
    const bool isAnswered = success;
    success = FirePrompt(fStructure.get(), false, success);
    if (const HDC dc = std::exchange(fStructure->hDC, nullptr)) {
        if (fStructure->Flags & PD_RETURNDC)
            fPrinterCanvas.Create(dc, true);
        else
            fInfoCanvas.Create(dc, true);
    }
    fPrinter.Create(std::exchange(fStructure->hDevMode, nullptr),
                    std::exchange(fStructure->hDevNames, nullptr), true);
    if (isAnswered)
        CountCopies();
    OnDialogDestroy();
    return success;
}
