// The dialog in which people choose a colour: one of those that are offered, one of their own, or
// one that they mix.
#include <algorithm>
#include <cstdlib>

#include "dialogs/colorparts.h"
#include "dialogs/commondialog.h"
#include "res/commondialogs.h"
#include "res/texts.h"
#include "winctl.h"

namespace platform {
namespace {

// Six rows and two rows, at eight cells a row. GetBasic is made for just these 48.
constexpr int kBasicCount = 48, kCustomCount = 16;

// Fields report by WM_COMMAND to Handle, which works out the new colour and passes it to Show, and
// Show brings the other fields in line. The caller's structure is used in place: own colours are
// written as soon as they are kept, the result only on OK.
class ColorDialog : public CommonDialog {
public:
    explicit ColorDialog(CHOOSECOLOR& structure)
        : CommonDialog({structure.hwndOwner, structure.hInstance,
                        structure.Flags & CC_ENABLETEMPLATE ? structure.lpTemplateName : nullptr,
                        structure.Flags & CC_ENABLEHOOK ? structure.lpfnHook : nullptr,
                        reinterpret_cast<LPARAM>(&structure)}),
          fStructure(structure) {}

    bool Run() {
        // The window classes of the fields must exist before the dialog creates them.
        RegisterColorParts();
        return CommonDialog::Run("ColorDialog", kColorText);
    }

private:
    // In the order of PartOf, so that an index here is also the number of the part.
    static constexpr int kParts[] = {kRed, kGreen, kBlue};

    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
    void Show(COLORREF color, int source);
    int FindFree(int start) const;
    void Keep();

    CHOOSECOLOR& fStructure;
    COLORREF fColor = 0;
    // Kept beside fColor, since a grey, black or white colour can't tell which hue was chosen.
    Shade fShade;
    int fKept = 0;            // where the next own colour goes
    bool fIsShowing = false;  // so that what changes isn't the person's doing
};

// Seven hues in six lightnesses, and greys.
COLORREF GetBasic(int index) {
    constexpr double kHues[] = {0,           30 / 360.0,  55 / 360.0, 120 / 360.0,
                                185 / 360.0, 215 / 360.0, 285 / 360.0};
    constexpr double kLightnesses[] = {0.9, 0.75, 0.6, 0.45, 0.32, 0.18};
    // Index 9 is row 1, column 1: the hue of 30 degrees at lightness 0.75. The last column runs
    // from white in row 0 to black in row 5.
    const int row = index / 8, column = index % 8;
    return column < 7 ? ColorOf({kHues[column], 0.85, kLightnesses[row]})
                      : ColorOf({0, 0, 1 - row / 5.0});
}

void ColorDialog::Begin() {
    // The count comes first, because kSetCell writes to a cell that must already exist.
    Ask(kBasicColors, kSetCellCount, kBasicCount);
    for (int i = 0; i < kBasicCount; ++i)
        Ask(kBasicColors, kSetCell, i, GetBasic(i));
    Ask(kCustomColors, kSetCellCount, kCustomCount);
    // Without an array from the caller, the own cells stay black and Handle keeps nothing.
    for (int i = 0; i < kCustomCount && fStructure.lpCustColors; ++i)
        Ask(kCustomColors, kSetCell, i, fStructure.lpCustColors[i]);
    if (fStructure.lpCustColors)
        fKept = FindFree(0);
    for (const int part : kParts)
        Ask(part, EM_LIMITTEXT, 3);
    ShowWindow(GetPart(IDHELP), fStructure.Flags & CC_SHOWHELP ? SW_SHOW : SW_HIDE);
    // These are the parts for mixing; the cells can still be chosen from.
    for (const int part : {kHues, kLightness, kRed, kGreen, kBlue, kKeepColor})
        EnableWindow(GetPart(part), !(fStructure.Flags & CC_PREVENTFULLOPEN));
    // Source 0 is none of the fields, so all are filled.
    Show(fStructure.Flags & CC_RGBINIT ? fStructure.rgbResult : 0, 0);
    // Needs fColor from Show. A colour that isn't among the basic ones leaves the mark on the
    // first cell.
    Ask(kBasicColors, kMarkColor, 0, fColor);
}

// In all parts but the one that it comes from.
void ColorDialog::Show(COLORREF color, int source) {
    fColor = color;
    // SetWindowText makes the fields send EN_CHANGE, which Handle would take for typing and answer
    // with another Show.
    fIsShowing = true;
    // When the shade itself was changed, it is kept as it is: working it out again from a grey
    // would set hue and saturation to 0, and the marks would jump.
    if (source != kHues && source != kLightness)
        fShade = ShadeOf(color);
    // Both get it, even the one it comes from, because Handle may have changed the lightness.
    for (const int part : {kHues, kLightness})
        Ask(part, kSetShade, 0, reinterpret_cast<LPARAM>(&fShade));
    const int values[] = {PartOf(color, 0), PartOf(color, 1), PartOf(color, 2)};
    for (int i = 0; i < 3; ++i)
        if (source != kParts[i])
            SetWindowText(GetPart(kParts[i]), std::to_string(values[i]).c_str());
    Ask(kShownColor, kSetCell, 0, color);
    fIsShowing = false;
}

// The next own cell that is still white; where none is, the first one loses its colour.
int ColorDialog::FindFree(int start) const {
    // Goes once around: from 14 it looks at 14, 15, 0 and so on to 13. Start may be 16, as after
    // keeping in the last cell, and then means 0.
    for (int i = start; i < start + kCustomCount; ++i)
        if (fStructure.lpCustColors[i % kCustomCount] == RGB(255, 255, 255))
            return i % kCustomCount;
    return start % kCustomCount;
}

void ColorDialog::Keep() {
    // The caller must have made sure that there is an array. The colour stays in it even if the
    // dialog is cancelled.
    fStructure.lpCustColors[fKept] = fColor;
    Ask(kCustomColors, kSetCell, fKept, fColor);
    fKept = FindFree(fKept + 1);
}

INT_PTR ColorDialog::Handle(UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND || fIsShowing)
        return false;
    const int id = LOWORD(wParam);
    switch (id) {
    case IDOK:
        fStructure.rgbResult = fColor;
        End(true);
        return true;
    case kKeepColor:
        if (fStructure.lpCustColors)
            Keep();
        return true;
    // A chosen own cell is also the next to be overwritten by Keep. The fallthrough then shows its
    // colour.
    case kCustomColors: fKept = static_cast<int>(Ask(id, kGetChosenCell)); [[fallthrough]];
    case kBasicColors: Show(static_cast<COLORREF>(Ask(id, kGetCell, -1)), id); return true;
    case kHues:
    case kLightness:
        // Read straight into fShade, since Show doesn't work the shade out anew for these two
        // sources.
        Ask(id, kGetShade, 0, reinterpret_cast<LPARAM>(&fShade));
        // Black and white have no hue that one could see.
        if (id == kHues && (fShade.lightness < 0.02 || fShade.lightness > 0.98))
            fShade.lightness = 0.5;
        Show(ColorOf(fShade), id);
        return true;
    case kRed:
    case kGreen:
    case kBlue:
        if (HIWORD(wParam) == EN_CHANGE) {
            // The message tells of one field, but a colour needs all three. Empty text counts as
            // 0, and 999 becomes 255.
            int values[3];
            for (int i = 0; i < 3; ++i)
                values[i] = std::min(std::atoi(GetTextOf(kParts[i]).c_str()), 255);
            Show(RGB(values[0], values[1], values[2]), id);
        }
        return true;
    default: return false;
    }
}

}  // namespace
}  // namespace platform

BOOL ChooseColor(CHOOSECOLOR* structure) {
    // False when cancelled and also when the dialog couldn't be shown; CommDlgExtendedError is 0
    // in the first case.
    return platform::ColorDialog(*structure).Run();
}
