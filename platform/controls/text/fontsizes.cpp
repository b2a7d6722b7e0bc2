#include "fontsizes.h"

#include <cstring>
#include <vector>

#include "user/painting/look.h"

namespace platform {
namespace {

// A context with a font, as long as it lasts.
class Ruler {
public:
    explicit Ruler(const LOGFONT& font) : fFont(CreateFontIndirect(&font)) {
        fBefore = SelectObject(fContext, fFont);
    }
    ~Ruler() {
        SelectObject(fContext, fBefore);
        DeleteObject(fFont);
        ReleaseDC(nullptr, fContext);
    }
    Ruler(const Ruler&) = delete;
    Ruler& operator=(const Ruler&) = delete;
    operator HDC() const { return fContext; }

    int Measure(std::string_view text) const {
        SIZE size{};
        GetTextExtentPoint32(fContext, text.data(), static_cast<int>(text.size()), &size);
        return size.cx;
    }

private:
    const HDC fContext = GetDC(nullptr);
    const HFONT fFont;
    HGDIOBJ fBefore;
};

}  // namespace

FontSizes::FontSizes(const LOGFONT& font) : fFont(font) {
    const Ruler ruler(font);
    TEXTMETRIC metrics{};
    GetTextMetrics(ruler, &metrics);
    fAscent = metrics.tmAscent;
    fDescent = metrics.tmDescent;
    fAverageWidth = metrics.tmAveCharWidth;
    fWidths.fill(kUnknown);
}

int FontSizes::Measure(std::string_view character) const {
    const BYTE first = static_cast<BYTE>(character[0]);
    if (character.size() == 1)
        return fWidths[first] = Ruler(fFont).Measure(character);
    uint32_t bytes = 0;
    character.copy(reinterpret_cast<char*>(&bytes), sizeof bytes);
    const auto [place, isNew] = fLongWidths.try_emplace(bytes);
    if (isNew)
        place->second = Ruler(fFont).Measure(character);
    return place->second;
}

std::shared_ptr<const FontSizes> FontSizes::Of(HFONT font) {
    // A form's fields mostly have one font; a text with formats has a few.
    constexpr size_t kMost = 16;
    thread_local std::vector<std::shared_ptr<const FontSizes>> latest;
    LOGFONT wanted{};
    GetObject(font ? font : look::GetFont(), sizeof wanted, &wanted);
    for (auto& known : latest)
        if (!std::memcmp(&known->fFont, &wanted, sizeof wanted))
            return known;
    if (latest.size() == kMost)
        latest.erase(latest.begin());
    return latest.emplace_back(std::make_shared<FontSizes>(wanted));
}

}  // namespace platform
