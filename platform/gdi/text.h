// Text as the drawing calls see it: characters of UTF-16, in lines.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "gdi/dc.h"
#include "gdi/font.h"
#include "gdi/rectangle.h"

namespace platform {

// Distances on a line are as limited as coordinates are, whatever a damaged metafile says.
inline int Round(double distance) {
    return static_cast<int>(std::lround(std::clamp<double>(distance, -kFarthest, kFarthest)));
}

// Text as the font of a context understands it, in UTF-16. Short text takes no memory.
class WideText {
public:
    WideText(const DeviceContext& context, const char* text, size_t length);
    WideText(const WideText&) = delete;
    WideText& operator=(const WideText&) = delete;

    operator std::u16string_view() const { return fText; }

private:
    char16_t fShort[240];
    std::u16string fLong;
    std::u16string_view fText;
};

// A line of text in a context's font and spacing. It is measured in the device coordinates that the
// context's user knows: playback (dc.h) comes on top.
class TextLine {
public:
    // The distances, when there are any, tell in logical units how far each next character starts.
    TextLine(const DeviceContext& context, std::u16string_view text,
             std::span<const int> distances = {});

    const StrikeDescription& GetDescription() const { return fDescription; }
    const Ref<const Strike>& GetStrike() const { return fStrike; }
    const StrikeMeasures& GetMeasures() const { return fStrike->GetMeasures(); }
    bool HasDistances() const { return !fDistances.empty(); }
    int GetSpacing() const { return fSpacing; }

    // Calls visit(character, offset) with the place of each character on the base line, and returns
    // the width of them all.
    template <class Visit>
    int Walk(Visit visit) const {
        int offset = 0;
        double given = 0;
        for (size_t i = 0; i < fText.size(); ++i) {
            char32_t character = fText[i];
            const size_t first = i;
            if (IsFirstHalf(character) && i + 1 < fText.size() && IsSecondHalf(fText[i + 1]))
                character = 0x10000 + ((character & 0x3FF) << 10 | (fText[++i] & 0x3FF));
            visit(character, offset);
            if (first < fDistances.size())
                offset = Round((given += fDistances[first]) * fScaleX);
            else
                offset = std::clamp(offset + fStrike->GetGlyph(character).advance + fSpacing,
                                    -kFarthest, kFarthest);
        }
        return offset;
    }
    int GetWidth() const {
        return Walk([](char32_t, int) {});
    }

    int ToLogical(int width) const { return static_cast<int>(std::lround(width / fScaleX)); }
    int ToLogicalHeight(int height) const {
        return static_cast<int>(std::lround(height / fScaleY));
    }
    int GetLogicalWidth() const { return ToLogical(GetWidth()); }
    int GetLogicalHeight() const {
        return ToLogicalHeight(GetMeasures().ascent + GetMeasures().descent);
    }

private:
    static bool IsFirstHalf(char32_t unit) { return unit >> 10 == 0xD800 >> 10; }
    static bool IsSecondHalf(char32_t unit) { return unit >> 10 == 0xDC00 >> 10; }

    StrikeDescription fDescription;
    Ref<const Strike> fStrike;
    std::u16string_view fText;
    std::span<const int> fDistances;
    double fScaleX;
    double fScaleY;
    int fSpacing;
};

// A call's text in its place on the real device, with all that is drawn for it.
class PlacedText {
public:
    // A stripe along the line, by its heights above the base line.
    struct Stripe {
        int bottom;
        int top;
    };

    PlacedText(const DeviceContext& context, const call::Text& text);

    // A point by its way along the base line from the first character on, and its height above it.
    POINT At(int along, int above) const {
        if (fPlain)
            return {fOrigin.x + along, fOrigin.y - above};
        return fPlayback.Apply(Locate(along, above));
    }
    std::array<POINT, 4> GetCorners(Stripe stripe, int overhang = 0) const;
    bool IsLevel() const { return !line.GetDescription().angle; }

    const TextLine line;
    POINT next;  // the current position after the call, in logical coordinates

    // From the bottom up, with the characters below the last two:
    std::optional<RECT> rectangle;
    std::optional<Stripe> background;
    std::optional<Stripe> underline;
    std::optional<Stripe> strikeOut;
    // Nothing but the rectangle shows outside of it.
    std::optional<RECT> clip;

private:
    POINT Locate(int along, int above) const;

    const int fWidth;
    const Transform fPlayback;
    const bool fPlain;  // neither turned nor played back: by far the most common
    double fCosine = 1;
    double fSine = 0;
    POINT fOrigin;
};

}  // namespace platform
