#include "vcommondialog/packing.h"
#include "winnls.h"
#include "winuser.h"

namespace {

VPageMargins MarginsOf(const RECT& rect) {
    return {static_cast<unsigned int>(rect.left), static_cast<unsigned int>(rect.top),
            static_cast<unsigned int>(rect.right), static_cast<unsigned int>(rect.bottom)};
}

RECT RectOf(const VPageMargins& margins) {
    return {static_cast<LONG>(margins.left), static_cast<LONG>(margins.top),
            static_cast<LONG>(margins.right), static_cast<LONG>(margins.bottom)};
}

}  // namespace

struct VPageSetupDialog::Request : PrinterRequest<PAGESETUPDLG> {};

VPageSetupDialog::VPageSetupDialog() : fRequest(std::make_shared<Request>()) {
    UseFlags(fRequest->Flags, PSD_ENABLEPAGESETUPHOOK, PSD_MARGINS);
    char system[10] = "1";
    ::GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_IMEASURE, system, sizeof system);
    SetMetricUnits(system[0] == '0');
}

VPageSetupDialog::~VPageSetupDialog() = default;

VPageMargins VPageSetupDialog::GetPageMargins() const {
    return MarginsOf(fRequest->rtMargin);
}

bool VPageSetupDialog::SetPageMargins(const VPageMargins& margins) {
    fRequest->rtMargin = RectOf(margins);
    return true;
}

VPageMargins VPageSetupDialog::GetPageMinMargins() const {
    return MarginsOf(fRequest->rtMinMargin);
}

bool VPageSetupDialog::SetPageMinMargins(const VPageMargins& margins) {
    fRequest->rtMinMargin = RectOf(margins);
    return true;
}

VRect VPageSetupDialog::GetPageSize() const {
    return {0, 0, fRequest->ptPaperSize.x, fRequest->ptPaperSize.y};
}

bool VPageSetupDialog::GetMetricUnits() const {
    return fRequest->Flags & PSD_INHUNDREDTHSOFMILLIMETERS;
}

bool VPageSetupDialog::SetMetricUnits(bool on) {
    ChangeStyle(PSD_INTHOUSANDTHSOFINCHES, !on);
    return ChangeStyle(PSD_INHUNDREDTHSOFMILLIMETERS, on);
}

bool VPageSetupDialog::Prompt() {
    return Run(
        fRequest, ::PageSetupDlg, [this] { return PackPD(); },
        [this](bool success) { return UnpackPD(success); });
}

bool VPageSetupDialog::Prompt(VWindow* owner, const char* title) {
    SetOwner(owner);
    SetTitle(title);
    return Prompt();
}

void* VPageSetupDialog::PackPD() {
    PAGESETUPDLG& structure = *fRequest;
    Pack(structure, PSD_ENABLEPAGESETUPTEMPLATE);
    fRequest->Lend(fPrinter);
    if (structure.Flags & PSD_MINMARGINS)
        for (const auto side : {&RECT::left, &RECT::top, &RECT::right, &RECT::bottom})
            if (structure.rtMinMargin.*side >= structure.rtMargin.*side)
                structure.rtMinMargin.*side = 0;
    FirePrompt(&structure, true, false);
    return &structure;
}

bool VPageSetupDialog::UnpackPD(bool success) {
    Request& request = *fRequest;
    const Guard self(*this);
    success = FirePrompt(static_cast<PAGESETUPDLG*>(&request), false, success);
    const VPrinterData printer = request.TakeBack();
    if (!self)
        return success;
    fPrinter = printer;
    OnDialogDestroy();
    return success;
}
