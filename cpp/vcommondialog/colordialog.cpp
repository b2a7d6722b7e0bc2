#include "vcommondialog/packing.h"
#include "winuser.h"

VColorDialog::VColorDialog() : fStructure(std::make_unique<CHOOSECOLOR>()) {
    UseFlags(fStructure->Flags, CC_ENABLEHOOK);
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
    auto* structure = static_cast<CHOOSECOLOR*>(PackCC());
    return UnpackCC(structure && ::ChooseColor(structure));
}

bool VColorDialog::Prompt(VWindow* owner, const char* title) {
    SetOwner(owner);
    SetTitle(title);
    return Prompt();
}

void* VColorDialog::PackCC() {
    Pack(*fStructure, CC_ENABLETEMPLATE);
    const int count = static_cast<int>(fCustomColors.GetCount());
    for (int i = 0; i < kCustomColors; ++i) {
        const int grey = 255 - 16 * i;
        fCustom[i] = i < count ? fCustomColors[i].GetRGB() : RGB(grey, grey, grey);
    }
    fStructure->lpCustColors = fCustom;
    const bool hasColor = fColor.GetColorValue() != VColorValue::None;
    fStructure->Flags = (fStructure->Flags & ~CC_RGBINIT) | (hasColor ? CC_RGBINIT : 0);
    if (hasColor)
        fStructure->rgbResult = fColor.GetRGB();
    FirePrompt(fStructure.get(), true, false);
    return fStructure.get();
}

// The person's own colours are kept even if the dialog was cancelled.
bool VColorDialog::UnpackCC(bool success) {
    success = FirePrompt(fStructure.get(), false, success);
    if (success)
        fColor.SetRGB(fStructure->rgbResult);
    const int count = std::min<int>(static_cast<int>(fCustomColors.GetCount()), kCustomColors);
    for (int i = 0; i < count; ++i)
        fCustomColors[i].SetRGB(fCustom[i]);
    OnDialogDestroy();
    return success;
}
