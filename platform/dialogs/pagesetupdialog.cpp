// The dialog in which people choose paper, orientation and margins, with a picture of the page.
#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <string>

#include "dialogs/commondialog.h"
#include "dialogs/printerchoice.h"
#include "gdi/printing.h"
#include "kernel/resources.h"
#include "res/commondialogs.h"
#include "res/texts.h"
#include "user/painting/look.h"
#include "winbase.h"
#include "winctl.h"
#include "winnls.h"

namespace platform {
namespace {

struct Margin {
    int part;
    LONG RECT::*side;
};
constexpr Margin kMargins[] = {{kLeftMargin, &RECT::left},
                               {kTopMargin, &RECT::top},
                               {kRightMargin, &RECT::right},
                               {kBottomMargin, &RECT::bottom}};

class PageSetupDialog : public CommonDialog {
public:
    explicit PageSetupDialog(PAGESETUPDLG& structure)
        : CommonDialog(
              {structure.hwndOwner, structure.hInstance,
               structure.Flags & PSD_ENABLEPAGESETUPTEMPLATE ? structure.lpPageSetupTemplateName
                                                             : nullptr,
               structure.Flags & PSD_ENABLEPAGESETUPHOOK ? structure.lpfnPageSetupHook : nullptr,
               reinterpret_cast<LPARAM>(&structure)}),
          fStructure(structure),
          fChoice(ReadPrinter(structure.hDevMode, structure.hDevNames, fPrinters)),
          fOwnSize(fChoice.mode.dmFields & (DM_PAPERWIDTH | DM_PAPERLENGTH)) {}

    bool Run();

private:
    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    bool Has(DWORD flag) const { return fStructure.Flags & flag; }
    bool IsMetric() const { return Has(PSD_INHUNDREDTHSOFMILLIMETERS); }
    // How many of the structure's units the person's have.
    int GetFactor() const { return IsMetric() ? 100 : 1000; }
    SIZE GetPaper() const;
    std::string Format(LONG value) const;
    std::optional<LONG> Parse(int part) const;
    void ShowPapers();
    void ChoosePaper();
    void Draw(const DRAWITEMSTRUCT& item) const;
    bool Check();
    bool Finish();

    PAGESETUPDLG& fStructure;
    const std::vector<std::string> fPrinters = ListPrinters();
    PrinterChoice fChoice;
    const DWORD fOwnSize;  // the fields of a paper that the program made up
    RECT fMargins{};       // a distance from each edge
};

bool PageSetupDialog::Run() {
    if (!Has(PSD_INTHOUSANDTHSOFINCHES | PSD_INHUNDREDTHSOFMILLIMETERS)) {
        char system[4] = "1";
        GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_IMEASURE, system, sizeof system);
        fStructure.Flags |=
            system[0] == '0' ? PSD_INHUNDREDTHSOFMILLIMETERS : PSD_INTHOUSANDTHSOFINCHES;
    }
    const LONG usual = IsMetric() ? 2540 : 1000;
    fMargins = Has(PSD_MARGINS) ? fStructure.rtMargin : RECT{usual, usual, usual, usual};
    if (!Has(PSD_RETURNDEFAULT))
        return CommonDialog::Run("PageSetupDialog", kPageSetupText);
    SetDialogError(fStructure.hDevMode || fStructure.hDevNames ? PDERR_RETDEFFAILURE : 0);
    return !fStructure.hDevMode && !fStructure.hDevNames && Finish();
}

SIZE PageSetupDialog::GetPaper() const {
    const SIZE size = GetPaperSize(&fChoice.mode);
    return IsMetric() ? SIZE{size.cx * 10, size.cy * 10}
                      : SIZE{MulDiv(size.cx, 1000, 254), MulDiv(size.cy, 1000, 254)};
}

// --- Margins as texts ---

std::string PageSetupDialog::Format(LONG value) const {
    char point[4] = ".";
    GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_SDECIMAL, point, sizeof point);
    std::string digits = std::to_string(value % GetFactor() + GetFactor()).substr(1);
    digits.erase(digits.find_last_not_of('0') + 1);
    return std::to_string(value / GetFactor()) + (digits.empty() ? "" : point + digits);
}

std::optional<LONG> PageSetupDialog::Parse(int part) const {
    std::string text = GetTextOf(part);
    std::ranges::replace(text, ',', '.');
    const char* const end = text.data() + text.size();
    double value = 0;
    const auto read = std::from_chars(text.data(), end, value, std::chars_format::fixed);
    if (read.ec != std::errc() || read.ptr != end || !(value >= 0 && value < 10000))
        return std::nullopt;
    return static_cast<LONG>(std::lround(value * GetFactor()));
}

// --- The dialog ---

void PageSetupDialog::ShowPapers() {
    const auto papers = ListPapers();
    for (const Paper& paper : papers)
        Ask(kPapers, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(paper.name));
    if (fOwnSize)
        Ask(kPapers, CB_ADDSTRING, 0,
            reinterpret_cast<LPARAM>(SystemText(kAnotherSizeText).c_str()));
    const DEVMODE& mode = fChoice.mode;
    const auto known = std::ranges::find(papers, mode.dmPaperSize, &Paper::number);
    const bool isKnown = mode.dmFields & DM_PAPERSIZE && known != papers.end();
    Ask(kPapers, CB_SETCURSEL, fOwnSize ? papers.size() : isKnown ? known - papers.begin() : 0);
}

void PageSetupDialog::Begin() {
    ShowPrinters(GetPart(kPrinters), fPrinters, fChoice.device);
    ShowPapers();
    const bool isWide =
        fChoice.mode.dmFields & DM_ORIENTATION && fChoice.mode.dmOrientation == DMORIENT_LANDSCAPE;
    Ask(isWide ? kLandscape : kPortrait, BM_SETCHECK, BST_CHECKED);
    for (const Margin& margin : kMargins) {
        SetWindowText(GetPart(margin.part), Format(fMargins.*margin.side).c_str());
        EnableWindow(GetPart(margin.part), !Has(PSD_DISABLEMARGINS));
    }
    SetWindowText(
        GetPart(kMarginGroup),
        SystemText(IsMetric() ? kMarginsInMillimetersText : kMarginsInInchesText).c_str());
    EnableWindow(GetPart(kPapers), !Has(PSD_DISABLEPAPER));
    EnableWindow(GetPart(kPortrait), !Has(PSD_DISABLEORIENTATION));
    EnableWindow(GetPart(kLandscape), !Has(PSD_DISABLEORIENTATION));
    EnableWindow(GetPart(kPrinters), !Has(PSD_DISABLEPRINTER));
    ShowWindow(GetPart(IDHELP), Has(PSD_SHOWHELP) ? SW_SHOW : SW_HIDE);
}

void PageSetupDialog::ChoosePaper() {
    const auto papers = ListPapers();
    const auto index = static_cast<size_t>(Ask(kPapers, CB_GETCURSEL));
    DEVMODE& mode = fChoice.mode;
    if (index < papers.size()) {
        mode.dmFields = (mode.dmFields & ~(DM_PAPERWIDTH | DM_PAPERLENGTH)) | DM_PAPERSIZE;
        mode.dmPaperSize = papers[index].number;
    } else {
        mode.dmFields |= fOwnSize;
    }
}

// The page as it will be, with lines of text between the margins.
void PageSetupDialog::Draw(const DRAWITEMSTRUCT& item) const {
    constexpr int kShadow = 3, kLineStep = 5;
    const RECT& area = item.rcItem;
    FillRect(item.hDC, &area, GetSysColorBrush(COLOR_BTNFACE));
    const SIZE paper = GetPaper();
    // All papers have the same scale, so that one sees which is larger.
    const LONG longest = IsMetric() ? 42000 : 16535;
    const double scale = std::min(area.right, area.bottom) - kShadow;
    const double pixels = scale / std::max({paper.cx, paper.cy, longest});
    const auto toPixels = [&](LONG units) { return static_cast<int>(std::lround(units * pixels)); };
    const int width = toPixels(paper.cx), height = toPixels(paper.cy);
    const int x = (area.right - kShadow - width) / 2, y = (area.bottom - kShadow - height) / 2;
    look::Fill(item.hDC, {x + kShadow, y + kShadow, x + width + kShadow, y + height + kShadow},
               look::kQuiet);
    const RECT page{x, y, x + width, y + height};
    look::Fill(item.hDC, page, GetSysColor(COLOR_WINDOW));
    look::Frame(item.hDC, page, look::kFrameLine);
    const RECT text{x + toPixels(fMargins.left), y + toPixels(fMargins.top),
                    x + width - toPixels(fMargins.right), y + height - toPixels(fMargins.bottom)};
    if (text.left >= text.right || text.top >= text.bottom)
        return;
    for (int line = text.top + 2; line + 2 < text.bottom; line += kLineStep)
        look::Fill(item.hDC,
                   {text.left + 2, line, std::max(text.left + 2, text.right - 2), line + 2},
                   look::kFieldLine);
    look::Frame(item.hDC, text, look::kPointedLine);
}

bool PageSetupDialog::Check() {
    if (Has(PSD_DISABLEMARGINS))
        return true;
    for (const Margin& margin : kMargins) {
        if (!GetPart(margin.part))  // in a program's own dialog
            continue;
        const std::optional<LONG> value = Parse(margin.part);
        const LONG least = Has(PSD_MINMARGINS) ? fStructure.rtMinMargin.*margin.side : 0;
        if (!value)
            return Refuse(margin.part, SystemText(kMarginIsNoNumberText));
        if (*value < least)
            return Refuse(margin.part, SystemText(kMarginTooSmallText, {Format(least)}));
        fMargins.*margin.side = *value;
    }
    const SIZE paper = GetPaper();
    if (fMargins.left + fMargins.right >= paper.cx || fMargins.top + fMargins.bottom >= paper.cy)
        return Refuse(fMargins.left + fMargins.right >= paper.cx ? kLeftMargin : kTopMargin,
                      SystemText(kMarginsTooLargeText));
    return true;
}

bool PageSetupDialog::Finish() {
    if (!WritePrinter(fChoice, fStructure.hDevMode, fStructure.hDevNames)) {
        SetDialogError(CDERR_MEMALLOCFAILURE);
        return false;
    }
    const SIZE paper = GetPaper();
    fStructure.ptPaperSize = {paper.cx, paper.cy};
    fStructure.rtMargin = fMargins;
    return true;
}

INT_PTR PageSetupDialog::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_DRAWITEM && wParam == kPagePreview) {
        Draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
        return true;
    }
    if (message != WM_COMMAND)
        return false;
    const int id = LOWORD(wParam), notice = HIWORD(wParam);
    switch (id) {
    case IDOK:
        if (Check())
            End(Finish());
        return true;
    case kPrinters:
        if (notice == CBN_SELCHANGE)
            fChoice.device = fPrinters[Ask(kPrinters, CB_GETCURSEL)];
        return true;
    case kPapers:
        if (notice == CBN_SELCHANGE)
            ChoosePaper();
        break;
    case kPortrait:
    case kLandscape:
        fChoice.mode.dmFields |= DM_ORIENTATION;
        fChoice.mode.dmOrientation = id == kLandscape ? DMORIENT_LANDSCAPE : DMORIENT_PORTRAIT;
        break;
    default: {
        const auto margin = std::ranges::find(kMargins, id, &Margin::part);
        if (margin == std::end(kMargins) || notice != EN_CHANGE)
            return false;
        fMargins.*margin->side = Parse(id).value_or(fMargins.*margin->side);
    }
    }
    InvalidateRect(GetPart(kPagePreview), nullptr, false);
    return true;
}

}  // namespace
}  // namespace platform

BOOL PageSetupDlg(PAGESETUPDLG* structure) {
    return platform::PageSetupDialog(*structure).Run();
}
