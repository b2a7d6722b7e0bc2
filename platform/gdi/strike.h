// A typeface at one size: its measures, and the pictures of its characters, drawn once and kept.
#pragma once

#include <atomic>
#include <memory>

#include "gdi/typeface.h"
#include "kernel/handles.h"

using FT_Size = struct FT_SizeRec_*;

namespace platform {

// The picture of a character, placed by the pen's position on the base line.
struct Glyph {
    // What a pixel holds that is covered whole.
    static constexpr int kFull = 128;

    int advance = 0;    // to the pen's position for the next character
    float natural = 0;  // the same before it was fitted to pixels
    int left = 0;
    int top = 0;  // counts upwards
    int width = 0;
    int height = 0;
    int pitch = 0;  // of the rows: whole groups of four, the spare ones uncovered
    std::unique_ptr<uint8_t[]> coverage;
};

enum class GlyphPictures : uint16_t {
    None,    // for measuring alone
    Sharp,   // covered whole or not at all
    Smooth,  // with grey edges
};

// Beyond this many pixels fonts don't grow.
constexpr int kLargestEm = 4000;

// How far a slanted typeface leans to the right for its height.
constexpr double kSlant = 0.2126;

// All that tells a strike from others.
struct StrikeDescription {
    const Typeface* typeface = nullptr;
    int width = 0;  // of the em square in pixels
    int height = 0;
    int angle = 0;  // of the base line, in tenths of a degree, counter-clockwise
    bool embolden = false;
    bool slant = false;
    GlyphPictures pictures = GlyphPictures::Smooth;

    // Whether letters that come from another typeface have to be made bold.
    bool Emboldens(const Typeface& other) const {
        return (embolden || typeface->bold) && !other.bold;
    }

    bool operator==(const StrikeDescription&) const = default;
};

// In pixels. Heights count upwards from the base line.
struct StrikeMeasures {
    int ascent;
    int descent;
    int externalLeading;
    int averageWidth;
    int maximumWidth;
    int underline;  // the top edge
    int underlineThickness;
    int strikeOut;
    int strikeOutThickness;
};

class Strike : public Object {
public:
    static Ref<const Strike> Get(const StrikeDescription& description);

    explicit Strike(const StrikeDescription& description);
    ~Strike() override;

    const StrikeMeasures& GetMeasures() const { return fMeasures; }

    const Glyph& GetGlyph(char32_t character) const {
        if (character >> 8 >= kPages)
            character = 0xFFFD;
        if (Page* page = fPages[character >> 8].load(std::memory_order_acquire))
            if (const Glyph* glyph = page->glyphs[character & 0xFF].load(std::memory_order_acquire))
                return *glyph;
        return MakeGlyph(character);
    }

private:
    static constexpr size_t kPages = 0x300;  // up to rare Chinese characters

    struct Page {
        ~Page();
        std::atomic<const Glyph*> glyphs[256] = {};
    };

    const Glyph& MakeGlyph(char32_t character) const;
    std::unique_ptr<Glyph> Draw(char32_t character) const;

    const StrikeDescription fDescription;
    const StrikeMeasures fMeasures;
    FT_Size fSize = nullptr;  // stays null without a font or memory
    mutable std::atomic<Page*> fPages[kPages] = {};
};

// The size of the em square for which lines are as high as asked, or a little less, and for which
// the average character has a width.
int EmFromLineHeight(const Typeface& typeface, int height);
int EmFromAverageWidth(const Typeface& typeface, double width);

}  // namespace platform
