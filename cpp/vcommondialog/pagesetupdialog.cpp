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

VPageSetupDialog::VPageSetupDialog() : fStructure(std::make_unique<PAGESETUPDLG>()) {
    UseFlags(fStructure->Flags, PSD_ENABLEPAGESETUPHOOK, PSD_MARGINS);
    char system[10] = "1";
    ::GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_IMEASURE, system, sizeof system);
    SetMetricUnits(system[0] == '0');
}

VPageSetupDialog::~VPageSetupDialog() = default;

VPageMargins VPageSetupDialog::GetPageMargins() const {
    return MarginsOf(fStructure->rtMargin);
}

bool VPageSetupDialog::SetPageMargins(const VPageMargins& margins) {
    fStructure->rtMargin = RectOf(margins);
    return true;
}

VPageMargins VPageSetupDialog::GetPageMinMargins() const {
    return MarginsOf(fStructure->rtMinMargin);
}

bool VPageSetupDialog::SetPageMinMargins(const VPageMargins& margins) {
    fStructure->rtMinMargin = RectOf(margins);
    return true;
}

VRect VPageSetupDialog::GetPageSize() const {
    return {0, 0, fStructure->ptPaperSize.x, fStructure->ptPaperSize.y};
}

bool VPageSetupDialog::GetMetricUnits() const {
    return fStructure->Flags & PSD_INHUNDREDTHSOFMILLIMETERS;
}

bool VPageSetupDialog::SetMetricUnits(bool on) {
    ChangeStyle(PSD_INTHOUSANDTHSOFINCHES, !on);
    return ChangeStyle(PSD_INHUNDREDTHSOFMILLIMETERS, on);
}

bool VPageSetupDialog::Prompt() {
    auto* structure = static_cast<PAGESETUPDLG*>(PackPD());
    return UnpackPD(structure && ::PageSetupDlg(structure));
}

bool VPageSetupDialog::Prompt(VWindow* owner, const char* title) {
    SetOwner(owner);
    SetTitle(title);
    return Prompt();
}

void* VPageSetupDialog::PackPD() {
    PAGESETUPDLG& structure = *fStructure;
    Pack(structure, PSD_ENABLEPAGESETUPTEMPLATE);
    structure.hDevMode = HandleOf(fPrinter.GetRawDeviceData());
    structure.hDevNames = HandleOf(fPrinter.GetRawDeviceName());
    if (structure.Flags & PSD_MINMARGINS)
        for (const auto side : {&RECT::left, &RECT::top, &RECT::right, &RECT::bottom})
            if (structure.rtMinMargin.*side >= structure.rtMargin.*side)
                structure.rtMinMargin.*side = 0;
    FirePrompt(&structure, true, false);
    return &structure;
}

bool VPageSetupDialog::UnpackPD(bool success) {
    success = FirePrompt(fStructure.get(), false, success);
    fPrinter.Create(std::exchange(fStructure->hDevMode, nullptr),
                    std::exchange(fStructure->hDevNames, nullptr), true);
    OnDialogDestroy();
    return success;
}
