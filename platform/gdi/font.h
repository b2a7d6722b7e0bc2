#pragma once

#include "gdi/objects.h"
#include "gdi/strike.h"

namespace platform {

// What a font's handle stands for: its description, and the typeface that it led to.
class Font : public GdiObject {
public:
    static constexpr Kind kKind = Kind::Font;

    static Ref<Font> Get(LOGFONT description);

    explicit Font(const LOGFONT& description)
        : GdiObject(kKind), fDescription(description), fMatch(MatchFont(description)) {}
    int Describe(void* buffer, int size) const override {
        return Answer(fDescription, buffer, size);
    }

    const LOGFONT& GetDescription() const { return fDescription; }
    const Typeface& GetTypeface() const { return *fMatch.typeface; }
    bool IsBold() const { return GetTypeface().bold || fMatch.embolden; }

    // The font on a device of so many pixels for a logical unit and for an inch.
    StrikeDescription At(double scaleX, double scaleY, int pixelsPerInch) const;

private:
    const LOGFONT fDescription;
    const FontMatch fMatch;
};

}  // namespace platform
