// Fields for plain text, of one line or several.
#include <algorithm>

#include "kernel/text.h"
#include "textfield.h"
#include "winnls.h"

namespace platform {
namespace {

constexpr int kTabDistance = 32;

class Edit : public TextField {
public:
    using TextField::TextField;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    // --- Text ---
    std::string Prepare(std::string_view text) const override;
    bool Accepts(std::string_view character) const override {
        return !(GetStyle() & ES_NUMBER) || (character[0] >= '0' && character[0] <= '9');
    }
    std::string AddBreaks() const;

    // --- Looks ---
    void Measure() override;
    CharacterLook GetLook(int) const override {
        return {fSizes.get(), font ? font : look::GetFont(), kFieldColor, 0, kMostText};
    }
    const ParagraphLook& GetParagraphLook(int) const override { return fParagraph; }
    std::string_view GetMask() const override { return fMask; }

    std::shared_ptr<const FontSizes> fSizes;
    ParagraphLook fParagraph;
    std::vector<int> fTabs{kTabDistance};  // in dialog units: their distance, or all of them
    std::string fMask;
    bool fTellsBreaks = false;
};

// Letters may have to be large or small.
std::string Edit::Prepare(std::string_view text) const {
    std::string prepared = TextField::Prepare(text);
    const DWORD style = GetStyle();
    if (style & ES_UPPERCASE)
        CharUpperBuff(prepared.data(), static_cast<DWORD>(prepared.size()));
    else if (style & ES_LOWERCASE)
        CharLowerBuff(prepared.data(), static_cast<DWORD>(prepared.size()));
    return prepared;
}

// The text with the breaks that only wrapping has made.
std::string Edit::AddBreaks() const {
    std::string contents;
    for (int line = 0; line < fLayout.GetLineCount(); line++) {
        const int start = fLayout.GetLineStart(line), next = fLayout.GetLineStart(line + 1);
        if (!fLayout.BeginsParagraph(line))
            contents += kSoftBreak;
        contents.append(fText.Get(), start, next - start);
    }
    return contents;
}

void Edit::Measure() {
    fSizes = FontSizes::Of(font);
    const DWORD alignment = GetStyle() & (ES_CENTER | ES_RIGHT);
    fParagraph.alignment = alignment == ES_RIGHT    ? Alignment::Right
                           : alignment == ES_CENTER ? Alignment::Center
                                                    : Alignment::Left;
    // A dialog unit is a quarter of a character.
    auto toPixels = [&](int units) { return units * fSizes->GetAverageWidth() / 4; };
    fParagraph.tabs.clear();
    if (fTabs.size() > 1)
        for (int tab : fTabs)
            fParagraph.tabs.push_back(toPixels(tab));
    fParagraph.tabDistance = toPixels(fTabs.size() > 1 ? kTabDistance : fTabs[0]);
    TextField::Measure();
}

LRESULT Edit::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    if (fTellsBreaks && message == WM_GETTEXT)
        return static_cast<LRESULT>(
            CopyWhatFits(AddBreaks(), reinterpret_cast<char*>(lParam), wParam));
    if (fTellsBreaks && message == WM_GETTEXTLENGTH)
        return static_cast<LRESULT>(AddBreaks().size());
    switch (message) {
    case WM_CREATE:
        if (GetStyle() & ES_PASSWORD)
            fMask = '*';
        break;
    case EM_FMTLINES: return fTellsBreaks = wParam, wParam != 0;
    case EM_SETPASSWORDCHAR:
        fMask.clear();
        if (const char16_t character = static_cast<char16_t>(wParam))
            fMask = AnsiFromWide({&character, 1});
        Measure();
        return 0;
    case EM_GETPASSWORDCHAR: return fMask.empty() ? 0 : WideFromAnsi(fMask).front();
    case EM_SETTABSTOPS: {
        auto* tabs = reinterpret_cast<const int*>(lParam);
        fTabs.assign(tabs, tabs + wParam);
        std::ranges::sort(fTabs);
        if (fTabs.empty())
            fTabs = {kTabDistance};
        Measure();
        return TRUE;
    }
    default: break;
    }
    return TextField::Handle(message, wParam, lParam);
}

}  // namespace

void RegisterEdit() {
    RegisterControl("EDIT", HandleControl<Edit>, IDC_IBEAM);
}

}  // namespace platform
