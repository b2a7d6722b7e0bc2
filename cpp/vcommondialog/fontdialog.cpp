#include "vcanvas.h"
#include "vcommondialog/packing.h"
#include "winuser.h"

struct VFontDialog::Request : CHOOSEFONT {
    LOGFONT font;
};

VFontDialog::VFontDialog() : fRequest(std::make_shared<Request>()) {
    UseFlags(fRequest->Flags, CF_ENABLEHOOK, CF_SCREENFONTS);
}

VFontDialog::~VFontDialog() = default;

VColor VFontDialog::GetColor() const {
    VColor color;
    color.SetRGB(fRequest->rgbColors);
    return color;
}

bool VFontDialog::SetColor(const VColor& color) {
    fRequest->rgbColors = color.GetRGB();
    return true;
}

int VFontDialog::GetMinimumPointSize() const {
    return fRequest->nSizeMin;
}

int VFontDialog::GetMaximumPointSize() const {
    return fRequest->nSizeMax;
}

bool VFontDialog::SetMinimumPointSize(int size) {
    fRequest->nSizeMin = size;
    fRequest->nSizeMax = std::max(fRequest->nSizeMax, size);
    return true;
}

bool VFontDialog::SetMaximumPointSize(int size) {
    fRequest->nSizeMax = size;
    fRequest->nSizeMin = std::min(fRequest->nSizeMin, size);
    return true;
}

bool VFontDialog::Prompt(const VInfoCanvas* device) {
    return Run(
        fRequest, ::ChooseFont, [&] { return PackCF(device ? device->GetHandle() : nullptr); },
        [&](bool success) { return UnpackCF(success, device); });
}

bool VFontDialog::Prompt(VWindow* owner, const char* title, const VFont& font,
                         const VInfoCanvas* device) {
    SetOwner(owner);
    SetTitle(title);
    SetFont(font);
    return Prompt(device);
}

void* VFontDialog::PackCF(HDC device) {
    CHOOSEFONT& structure = *fRequest;
    Pack(structure, CF_ENABLETEMPLATE);
    structure.hDC = device;
    structure.nFontType = 0;
    structure.lpLogFont = &fRequest->font;
    structure.Flags &= ~(CF_INITTOLOGFONTSTRUCT | (device ? 0 : CF_PRINTERFONTS));
    if (fFont.GetValid() && !fFont.GetStock() && fFont.CopyToLogicalFont(&fRequest->font))
        structure.Flags |= CF_INITTOLOGFONTSTRUCT;
    FirePrompt(&structure, true, false);
    return &structure;
}

bool VFontDialog::UnpackCF(bool success, const VInfoCanvas* device) {
    constexpr int kUnitsPerPoint = 10;
    CHOOSEFONT& structure = *fRequest;
    const Guard self(*this);
    success = FirePrompt(&structure, false, success);
    if (!self)
        return success;
    if (success)
        fFont.Create(&fRequest->font, structure.iPointSize / kUnitsPerPoint, device);
    OnDialogDestroy();
    return success;
}
