#include "vcommondialog/packing.h"
#include "winuser.h"

static constexpr int kCustomColors = 16;

struct VColorDialog::Request : CHOOSECOLOR {
    COLORREF custom[kCustomColors];
};

VColorDialog::VColorDialog() : fRequest(std::make_shared<Request>()) {
    UseFlags(fRequest->Flags, CC_ENABLEHOOK);
}

VColorDialog::~VColorDialog() = default;

bool VColorDialog::SetColor(const VColor& color) {
    fColor = color;
    return true;
}

bool VColorDialog::SetCustomColorList(const VArray<VColor>& colors) {
    fCustomColors = colors;
    return true;
}

bool VColorDialog::Prompt() {
    return Run(
        fRequest, ::ChooseColor, [this] { return PackCC(); },
        [this](bool success) { return UnpackCC(success); });
}

bool VColorDialog::Prompt(VWindow* owner, const char* title) {
    SetOwner(owner);
    SetTitle(title);
    return Prompt();
}

void* VColorDialog::PackCC() {
    CHOOSECOLOR& structure = *fRequest;
    Pack(structure, CC_ENABLETEMPLATE);
    const int count = static_cast<int>(fCustomColors.GetCount());
    for (int i = 0; i < kCustomColors; ++i) {
        const int grey = 255 - 16 * i;
        fRequest->custom[i] = i < count ? fCustomColors[i].GetRGB() : RGB(grey, grey, grey);
    }
    structure.lpCustColors = fRequest->custom;
    const bool hasColor = fColor.GetColorValue() != VColorValue::None;
    structure.Flags = (structure.Flags & ~CC_RGBINIT) | (hasColor ? CC_RGBINIT : 0);
    if (hasColor)
        structure.rgbResult = fColor.GetRGB();
    FirePrompt(&structure, true, false);
    return &structure;
}

// The person's own colours are kept even if the dialog was cancelled.
bool VColorDialog::UnpackCC(bool success) {
    CHOOSECOLOR& structure = *fRequest;
    const Guard self(*this);
    success = FirePrompt(&structure, false, success);
    if (!self)
        return success;
    if (success)
        fColor.SetRGB(structure.rgbResult);
    const int count = std::min<int>(static_cast<int>(fCustomColors.GetCount()), kCustomColors);
    for (int i = 0; i < count; ++i)
        fCustomColors[i].SetRGB(fRequest->custom[i]);
    OnDialogDestroy();
    return success;
}
