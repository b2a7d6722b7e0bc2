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

struct VPrintDialog::Request : PrinterRequest<PRINTDLG> {};

VPrintDialog::VPrintDialog() : fRequest(std::make_shared<Request>()) {
    UseFlags(fRequest->Flags, PD_ENABLEPRINTHOOK, PD_RETURNDC);
    fRequest->nCopies = 1;
}

VPrintDialog::~VPrintDialog() = default;

// --- Pages and copies ---

unsigned short VPrintDialog::GetFromPage() const {
    return fRequest->nFromPage;
}

bool VPrintDialog::SetFromPage(unsigned short page) {
    fRequest->nFromPage = page;
    return true;
}

unsigned short VPrintDialog::GetToPage() const {
    return fRequest->nToPage;
}

bool VPrintDialog::SetToPage(unsigned short page) {
    fRequest->nToPage = page;
    return true;
}

unsigned short VPrintDialog::GetFirstPage() const {
    return fRequest->nMinPage;
}

bool VPrintDialog::SetFirstPage(unsigned short page) {
    fRequest->nMinPage = page;
    for (WORD* other : {&fRequest->nMaxPage, &fRequest->nFromPage, &fRequest->nToPage})
        *other = std::max(*other, page);
    return true;
}

unsigned short VPrintDialog::GetLastPage() const {
    return fRequest->nMaxPage;
}

bool VPrintDialog::SetLastPage(unsigned short page) {
    fRequest->nMaxPage = page;
    for (WORD* other : {&fRequest->nMinPage, &fRequest->nFromPage, &fRequest->nToPage})
        *other = std::min(*other, page);
    return true;
}

unsigned short VPrintDialog::GetCopies() const {
    return fRequest->nCopies;
}

bool VPrintDialog::SetCopies(unsigned short copies) {
    fRequest->nCopies = copies;
    return true;
}

bool VPrintDialog::GetCollate() const {
    return fRequest->Flags & PD_COLLATE;
}

bool VPrintDialog::SetCollate(bool on) {
    return ChangeStyle(PD_COLLATE, on);
}

// --- The prompt ---

bool VPrintDialog::Prompt() {
    return Run(
        fRequest, ::PrintDlg, [this] { return PackPD(); },
        [this](bool success) { return UnpackPD(success); });
}

bool VPrintDialog::Prompt(VWindow* owner, const char* title) {
    SetOwner(owner);
    SetTitle(title);
    return Prompt();
}

void* VPrintDialog::PackPD() {
    PRINTDLG& structure = *fRequest;
    Pack(structure, PD_ENABLEPRINTTEMPLATE);
    fPrinterCanvas.Clear();
    fInfoCanvas.Clear();
    fRequest->Lend(fPrinter);
    Use(fPrinter.GetRawDeviceData(),
        [&](DEVMODE& each) { each.dmCopies = static_cast<SHORT>(structure.nCopies); });
    if (!(structure.Flags & (PD_RETURNDC | PD_RETURNIC)))
        structure.Flags |= PD_RETURNDC;
    structure.hDC = nullptr;
    FirePrompt(&structure, true, false);
    return &structure;
}

// The copies are those of the program times those of the printer.
void VPrintDialog::CountCopies() {
    fSoftwareCopies = fRequest->nCopies;
    fSoftwareCollate = GetCollate();
    Use(fPrinter.GetRawDeviceData(), [this](const DEVMODE& mode) {
        fRequest->nCopies = static_cast<WORD>(fRequest->nCopies * mode.dmCopies);
        if (mode.dmFields & DM_COLLATE)
            SetCollate(mode.dmCollate);
    });
}

bool VPrintDialog::UnpackPD(bool success) {
    // A dialog that was cancelled leaves the same number in both places.
    const bool isAnswered = success;
    Request& request = *fRequest;
    const Guard self(*this);
    success = FirePrompt(static_cast<PRINTDLG*>(&request), false, success);
    const HDC dc = std::exchange(request.hDC, nullptr);
    const VPrinterData printer = request.TakeBack();
    if (!self) {
        ::DeleteDC(dc);
        return success;
    }
    if (dc && request.Flags & PD_RETURNDC)
        fPrinterCanvas.Create(dc, true);
    else if (dc)
        fInfoCanvas.Create(dc, true);
    fPrinter = printer;
    if (isAnswered)
        CountCopies();
    OnDialogDestroy();
    return success;
}
