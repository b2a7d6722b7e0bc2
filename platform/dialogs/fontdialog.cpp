// The dialog in which people choose a font, with a sample of what they choose.
#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "dialogs/commondialog.h"
#include "gdi/typeface.h"
#include "kernel/resources.h"
#include "kernel/text.h"
#include "res/commondialogs.h"
#include "res/texts.h"
#include "winbase.h"
#include "winctl.h"
#include "winnls.h"

namespace platform {
namespace {

constexpr int kPointsPerInch = 72, kUnitsPerPoint = 10;

struct Style {
    UINT name;
    LONG weight;
    bool isItalic;
};
constexpr Style kStyles[] = {{kRegularText, FW_NORMAL, false},
                             {kItalicText, FW_NORMAL, true},
                             {kBoldText, FW_BOLD, false},
                             {kBoldItalicText, FW_BOLD, true}};

constexpr int kScreen = 96;  // pixels in an inch

// People type names without capitals.
std::string ToLower(std::string text) {
    CharLowerBuff(text.data(), static_cast<DWORD>(text.size()));
    return text;
}

class FontDialog : public CommonDialog {
public:
    explicit FontDialog(CHOOSEFONT& structure)
        : CommonDialog({structure.hwndOwner, structure.hInstance,
                        structure.Flags & CF_ENABLETEMPLATE ? structure.lpTemplateName : nullptr,
                        structure.Flags & CF_ENABLEHOOK ? structure.lpfnHook : nullptr,
                        reinterpret_cast<LPARAM>(&structure)}),
          fStructure(structure), fColor(structure.rgbColors) {}

    bool Run();

private:
    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    bool Has(DWORD flag) const { return fStructure.Flags & flag; }
    int GetResolution() const;
    void Fill();
    void Choose(int list, const char* text) const;
    std::string GetChosen(int list, int notice) const;
    const Style* FindStyle() const;
    LOGFONT Describe(int resolution) const;
    void WidenSample() const;
    void ShowSample(int list = 0, int notice = 0);
    bool Check() const;

    CHOOSEFONT& fStructure;
    std::vector<std::string> fFaces;
    std::string fFace, fStyle, fSize;
    COLORREF fColor;
    HFONT fSample = nullptr;
};

bool FontDialog::Run() {
    if (Has(CF_LIMITSIZE) && fStructure.nSizeMax < fStructure.nSizeMin) {
        SetDialogError(CFERR_MAXLESSTHANMIN);
        return false;
    }
    for (const FontFamily& family : ListFontFamilies())
        if (family.isFixedPitch || !Has(CF_FIXEDPITCHONLY))
            fFaces.push_back(family.name);
    if (fFaces.empty()) {
        SetDialogError(CFERR_NOFONTS);
        return false;
    }
    const bool isChosen = CommonDialog::Run("FontDialog", kFontText);
    DeleteObject(fSample);
    return isChosen;
}

int FontDialog::GetResolution() const {
    const HDC screen = GetDC(nullptr);
    const int resolution = GetDeviceCaps(fStructure.hDC ? fStructure.hDC : screen, LOGPIXELSY);
    ReleaseDC(nullptr, screen);
    return resolution;
}

void FontDialog::Choose(int list, const char* text) const {
    Ask(list, CB_SELECTSTRING, -1, reinterpret_cast<LPARAM>(text));
    SetWindowText(GetPart(list), text);
}

void FontDialog::Fill() {
    const auto add = [this](int list, const char* text) {
        Ask(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text));
    };
    for (const std::string& face : fFaces)
        add(kFontFaces, face.c_str());
    for (const Style& style : kStyles)
        add(kFontStyles, SystemText(style.name).c_str());
    for (const int size : {8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72})
        if (!Has(CF_LIMITSIZE) || (size >= fStructure.nSizeMin && size <= fStructure.nSizeMax))
            add(kFontSizes, std::to_string(size).c_str());
}

void FontDialog::Begin() {
    Fill();
    LOGFONT font = *fStructure.lpLogFont;
    int resolution = GetResolution();
    if (!Has(CF_INITTOLOGFONTSTRUCT)) {  // as texts are that have no font of their own
        GetObject(GetStockObject(DEFAULT_GUI_FONT), sizeof font, &font);
        resolution = kScreen;
    }
    const auto style = std::ranges::find_if(kStyles, [&](const Style& each) {
        return (each.weight == FW_BOLD) == (font.lfWeight >= FW_SEMIBOLD) &&
               each.isItalic == (font.lfItalic != 0);
    });
    int points = MulDiv(std::abs(font.lfHeight), kPointsPerInch, resolution);
    if (!Has(CF_INITTOLOGFONTSTRUCT) && Has(CF_LIMITSIZE))
        points = std::clamp<int>(points, fStructure.nSizeMin, fStructure.nSizeMax);
    fFace = font.lfFaceName;
    // The font that stands in for one that isn't there.
    if (std::ranges::find(fFaces, fFace) == fFaces.end())
        fFace = MatchFont(font).typeface->family;
    fStyle = SystemText(style->name);
    fSize = std::to_string(points);
    Ask(kFontStrikeOut, BM_SETCHECK, font.lfStrikeOut != 0);
    Ask(kFontUnderline, BM_SETCHECK, font.lfUnderline != 0);
    if (!Has(CF_NOFACESEL))
        Choose(kFontFaces, fFace.c_str());
    if (!Has(CF_NOSTYLESEL))
        Choose(kFontStyles, fStyle.c_str());
    if (!Has(CF_NOSIZESEL))
        Choose(kFontSizes, fSize.c_str());
    for (const int part : {kFontEffects, kFontStrikeOut, kFontUnderline, kFontColor})
        ShowWindow(GetPart(part), Has(CF_EFFECTS) ? SW_SHOW : SW_HIDE);
    if (!Has(CF_EFFECTS))
        WidenSample();
    ShowWindow(GetPart(IDHELP), Has(CF_SHOWHELP) ? SW_SHOW : SW_HIDE);
    ShowSample();
}

// The sample takes the place of the effects, unless the program has a template of its own.
void FontDialog::WidenSample() const {
    RECT effects, frame;
    if (!GetWindowRect(GetPart(kFontEffects), &effects) ||
        !GetWindowRect(GetPart(kFontSampleFrame), &frame))
        return;
    const LONG more = frame.left - effects.left;
    for (const int part : {kFontSampleFrame, kFontSample}) {
        RECT place;
        GetWindowRect(GetPart(part), &place);
        MapWindowPoints(nullptr, fWindow, reinterpret_cast<POINT*>(&place), 2);
        MoveWindow(GetPart(part), place.left - more, place.top, place.right - place.left + more,
                   place.bottom - place.top, false);
    }
}

// When a list tells that another item is chosen, its text isn't there yet.
std::string FontDialog::GetChosen(int list, int notice) const {
    const LRESULT item = Ask(list, CB_GETCURSEL);
    if (notice != CBN_SELCHANGE || item < 0)
        return GetTextOf(list);
    std::string text(Ask(list, CB_GETLBTEXTLEN, item) + 1, '\0');
    Ask(list, CB_GETLBTEXT, item, reinterpret_cast<LPARAM>(text.data()));
    return text.c_str();
}

const Style* FontDialog::FindStyle() const {
    const auto found = std::ranges::find(kStyles, ToLower(fStyle), [](const Style& style) {
        return ToLower(SystemText(style.name));
    });
    return found == std::end(kStyles) ? nullptr : found;
}

LOGFONT FontDialog::Describe(int resolution) const {
    LOGFONT font{};
    if (const Style* style = FindStyle()) {
        font.lfWeight = style->weight;
        font.lfItalic = style->isItalic;
    }
    const double points = std::atof(fSize.c_str());
    font.lfHeight = -static_cast<LONG>(points * resolution / kPointsPerInch + 0.5);
    font.lfStrikeOut = Ask(kFontStrikeOut, BM_GETCHECK) != 0;
    font.lfUnderline = Ask(kFontUnderline, BM_GETCHECK) != 0;
    font.lfCharSet = DEFAULT_CHARSET;
    CopyWhatFits(fFace, font.lfFaceName, LF_FACESIZE);
    return font;
}

void FontDialog::ShowSample(int list, int notice) {
    std::string* const texts[] = {&fFace, &fStyle, &fSize};
    for (int i = 0; i < 3; ++i)
        if (list == kFontFaces + i)
            *texts[i] = GetChosen(list, notice);
    const auto known = std::ranges::find(fFaces, ToLower(fFace), ToLower);
    if (known != fFaces.end())
        fFace = *known;
    const LOGFONT font = Describe(kScreen);
    const HFONT sample = CreateFontIndirect(&font);
    Ask(kFontSample, WM_SETFONT, reinterpret_cast<WPARAM>(sample), true);
    DeleteObject(std::exchange(fSample, sample));
}

bool FontDialog::Check() const {
    const double points = std::atof(fSize.c_str());
    if (Has(CF_FORCEFONTEXIST) && std::ranges::find(fFaces, fFace) == fFaces.end())
        return Refuse(kFontFaces, SystemText(kNoSuchFontText));
    if (!FindStyle())
        return Refuse(kFontStyles, SystemText(kNoSuchStyleText));
    if (!Has(CF_NOSIZESEL) && (points < 1 || points > 999))
        return Refuse(kFontSizes, SystemText(kNoFontSizeText));
    if (Has(CF_LIMITSIZE) && (points < fStructure.nSizeMin || points > fStructure.nSizeMax))
        return Refuse(kFontSizes,
                      SystemText(kBadFontSizeText, {std::to_string(fStructure.nSizeMin),
                                                    std::to_string(fStructure.nSizeMax)}));
    return true;
}

INT_PTR FontDialog::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_CTLCOLORSTATIC && reinterpret_cast<HWND>(lParam) == GetPart(kFontSample)) {
        const auto dc = reinterpret_cast<HDC>(wParam);
        SetTextColor(dc, fColor);
        SetBkColor(dc, GetSysColor(COLOR_BTNFACE));
        return reinterpret_cast<INT_PTR>(GetSysColorBrush(COLOR_BTNFACE));
    }
    if (message != WM_COMMAND)
        return false;
    const int id = LOWORD(wParam), notice = HIWORD(wParam);
    switch (id) {
    case IDOK:
        if (!Check())
            return true;
        *fStructure.lpLogFont = Describe(GetResolution());
        fStructure.iPointSize = static_cast<int>(std::atof(fSize.c_str()) * kUnitsPerPoint + 0.5);
        fStructure.rgbColors = fColor;
        End(true);
        return true;
    case kFontFaces:
    case kFontStyles:
    case kFontSizes:
        if (notice == CBN_SELCHANGE || notice == CBN_EDITCHANGE)
            ShowSample(id, notice);
        return true;
    case kFontStrikeOut:
    case kFontUnderline: ShowSample(); return true;
    case kFontColor: {
        thread_local std::vector<COLORREF> own(16, GetSysColor(COLOR_WINDOW));
        CHOOSECOLOR color{sizeof color, fWindow};
        color.rgbResult = fColor;
        color.lpCustColors = own.data();
        color.Flags = CC_RGBINIT;
        if (ChooseColor(&color)) {
            fColor = color.rgbResult;
            InvalidateRect(GetPart(kFontSample), nullptr, true);
        }
        return true;
    }
    default: return false;
    }
}

}  // namespace
}  // namespace platform

BOOL ChooseFont(CHOOSEFONT* structure) {
    return platform::FontDialog(*structure).Run();
}
