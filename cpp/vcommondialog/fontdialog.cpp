#include "vcanvas.h"
#include "vcommondialog/packing.h"
#include "winuser.h"

VFontDialog::VFontDialog()
    : fStructure(std::make_unique<CHOOSEFONT>()), fDescription(std::make_unique<LOGFONT>()) {
    UseFlags(fStructure->Flags, CF_ENABLEHOOK, CF_SCREENFONTS);
}

VFontDialog::~VFontDialog() = default;

VColor VFontDialog::GetColor() const {
    VColor color;
    color.SetRGB(fStructure->rgbColors);
    return color;
}

bool VFontDialog::SetColor(const VColor& color) {
    fStructure->rgbColors = color.GetRGB();
    return true;
}

int VFontDialog::GetMinimumPointSize() const {
    return fStructure->nSizeMin;
}

int VFontDialog::GetMaximumPointSize() const {
    return fStructure->nSizeMax;
}

bool VFontDialog::SetMinimumPointSize(int size) {
    fStructure->nSizeMin = size;
    fStructure->nSizeMax = std::max(fStructure->nSizeMax, size);
    return true;
}

bool VFontDialog::SetMaximumPointSize(int size) {
    fStructure->nSizeMax = size;
    fStructure->nSizeMin = std::min(fStructure->nSizeMin, size);
    return true;
}

bool VFontDialog::Prompt(const VInfoCanvas* device) {
    auto* structure = static_cast<CHOOSEFONT*>(PackCF(device ? device->GetHandle() : nullptr));
    return UnpackCF(structure && ::ChooseFont(structure), device);
}

bool VFontDialog::Prompt(VWindow* owner, const char* title, const VFont& font,
                         const VInfoCanvas* device) {
    SetOwner(owner);
    SetTitle(title);
    SetFont(font);
    return Prompt(device);
}

void* VFontDialog::PackCF(HDC device) {
    CHOOSEFONT& structure = *fStructure;
    Pack(structure, CF_ENABLETEMPLATE);
    structure.hDC = device;
    structure.nFontType = 0;
    structure.lpLogFont = fDescription.get();
    structure.Flags &= ~(CF_INITTOLOGFONTSTRUCT | (device ? 0 : CF_PRINTERFONTS));
    if (fFont.GetValid() && !fFont.GetStock() && fFont.CopyToLogicalFont(fDescription.get()))
        structure.Flags |= CF_INITTOLOGFONTSTRUCT;
    FirePrompt(&structure, true, false);
    return &structure;
}

bool VFontDialog::UnpackCF(bool success, const VInfoCanvas* device) {
    constexpr int kUnitsPerPoint = 10;
    success = FirePrompt(fStructure.get(), false, success);
    if (success)
        fFont.Create(fDescription.get(), fStructure->iPointSize / kUnitsPerPoint, device);
    OnDialogDestroy();
    return success;
}
