#include "gdi/strike.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ft2build.h>
#include <numbers>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_SIZES_H

#include "gdi/recent.h"

namespace platform {
namespace {

// The pictures that all strikes have together, and how many there may be before those that nobody
// uses any more are given up.
std::atomic<size_t> pictureBytes;
constexpr size_t kMostPictureBytes = 16 << 20;

// Edges are drawn a little darker than they cover their pixels, or thin strokes would look pale.
constexpr double kContrast = 1.2;

std::array<uint8_t, 256> MakeCoverageTable() {
    std::array<uint8_t, 256> table;
    for (int i = 0; i < 256; ++i)
        table[i] = std::lround(std::pow(i / 255.0, 1 / kContrast) * Glyph::kFull);
    return table;
}

double Scaled(const Typeface& typeface, int length, int em) {
    return static_cast<double>(length) * em / typeface.unitsPerEm;
}

int Rounded(const Typeface& typeface, int length, int em) {
    return static_cast<int>(std::lround(Scaled(typeface, length, em)));
}

// What hangs below the base line is never cut off; the tallest capitals of some sizes touch the
// line above them by less than half a pixel, as dialogs need it.
int LineHeight(const Typeface& typeface, int em) {
    return Rounded(typeface, typeface.ascent, em) +
           static_cast<int>(std::ceil(Scaled(typeface, typeface.descent, em)));
}

StrikeMeasures Measure(const StrikeDescription& description) {
    const Typeface& typeface = *description.typeface;
    int em = description.height;
    StrikeMeasures measures;
    measures.ascent = Rounded(typeface, typeface.ascent, em);
    measures.descent = LineHeight(typeface, em) - measures.ascent;
    measures.externalLeading = Rounded(typeface, typeface.lineGap, em);
    measures.averageWidth =
        std::max(1, Rounded(typeface, typeface.averageWidth, description.width));
    measures.maximumWidth = Rounded(typeface, typeface.maximumWidth, description.width);
    // Below the letters there is always some air.
    measures.underline = std::min(-1, Rounded(typeface, typeface.underline, em));
    measures.underlineThickness = std::max(1, Rounded(typeface, typeface.underlineThickness, em));
    measures.strikeOut = Rounded(typeface, typeface.strikeOut, em);
    measures.strikeOutThickness = std::max(1, Rounded(typeface, typeface.strikeOutThickness, em));
    return measures;
}

// How much wider a missing bold is made.
int BoldWidth(const StrikeDescription& description) {
    return description.embolden ? std::max(1, description.height / 24) : 0;
}

void Reshape(FT_Outline& outline, const StrikeDescription& description) {
    if (description.embolden)
        FT_Outline_EmboldenXY(&outline, BoldWidth(description) * 64, 0);
    if (description.slant) {
        FT_Matrix slant = {0x10000, static_cast<FT_Fixed>(kSlant * 0x10000), 0, 0x10000};
        FT_Outline_Transform(&outline, &slant);
    }
    if (description.angle) {
        double angle = description.angle * std::numbers::pi / 1800;
        auto sine = static_cast<FT_Fixed>(std::sin(angle) * 0x10000);
        auto cosine = static_cast<FT_Fixed>(std::cos(angle) * 0x10000);
        FT_Matrix turn = {cosine, -sine, sine, cosine};
        FT_Outline_Transform(&outline, &turn);
    }
}

void CopyPicture(const FT_Bitmap& bitmap, Glyph& glyph) {
    static const std::array<uint8_t, 256> coverage = MakeCoverageTable();
    glyph.width = static_cast<int>(bitmap.width);
    glyph.height = static_cast<int>(bitmap.rows);
    glyph.pitch = (glyph.width + 3) & ~3;
    glyph.coverage = std::make_unique<uint8_t[]>(glyph.pitch * glyph.height);
    pictureBytes += glyph.pitch * glyph.height;
    for (int y = 0; y < glyph.height; ++y) {
        const uint8_t* from = bitmap.buffer + y * bitmap.pitch;
        uint8_t* to = glyph.coverage.get() + y * glyph.pitch;
        for (int x = 0; x < glyph.width; ++x)
            to[x] = bitmap.pixel_mode == FT_PIXEL_MODE_MONO
                        ? (from[x / 8] << x % 8 & 0x80 ? Glyph::kFull : 0)
                        : coverage[from[x]];
    }
}

}  // namespace

Ref<const Strike> Strike::Get(const StrikeDescription& description) {
    static auto& strikes = *new RecentObjects<const Strike, StrikeDescription>(
        [] { return pictureBytes > kMostPictureBytes; });
    return strikes.Get(description);
}

Strike::Strike(const StrikeDescription& description)
    : Object(Kind::Font), fDescription(description), fMeasures(Measure(description)) {
    std::lock_guard lock(GetFaceMutex());
    if (FT_New_Size(description.typeface->face, &fSize))
        return;
    FT_Activate_Size(fSize);
    FT_Set_Pixel_Sizes(fSize->face, std::clamp(description.width, 1, kLargestEm),
                       std::clamp(description.height, 1, kLargestEm));
}

Strike::Page::~Page() {
    for (auto& each : glyphs)
        if (const Glyph* glyph = each.load(std::memory_order_relaxed)) {
            pictureBytes -= glyph->pitch * glyph->height;
            delete glyph;
        }
}

Strike::~Strike() {
    std::lock_guard lock(GetFaceMutex());
    if (fSize)
        FT_Done_Size(fSize);
    for (auto& page : fPages)
        delete page.load(std::memory_order_relaxed);
}

const Glyph& Strike::MakeGlyph(char32_t character) const {
    std::lock_guard lock(GetFaceMutex());
    auto& page = fPages[character >> 8];
    if (!page.load(std::memory_order_relaxed))
        page.store(new Page, std::memory_order_release);
    auto& glyph = page.load(std::memory_order_relaxed)->glyphs[character & 0xFF];
    if (!glyph.load(std::memory_order_relaxed))  // another thread may have been faster
        glyph.store(Draw(character).release(), std::memory_order_release);
    return *glyph.load(std::memory_order_relaxed);
}

std::unique_ptr<Glyph> Strike::Draw(char32_t character) const {
    auto glyph = std::make_unique<Glyph>();
    if (!fSize) {
        glyph->advance = fMeasures.averageWidth;
        return glyph;
    }
    FT_Face face = fSize->face;
    FT_Activate_Size(fSize);
    FT_UInt index = FT_Get_Char_Index(face, character);
    // What the typeface lacks comes from another one, in the same size.
    FT_Size other = nullptr;
    const Typeface& found = FindTypefaceFor(*fDescription.typeface, character);
    if (&found != fDescription.typeface && !FT_New_Size(found.face, &other)) {
        face = found.face;
        FT_Activate_Size(other);
        FT_Set_Pixel_Sizes(face, std::clamp(fDescription.width, 1, kLargestEm),
                           std::clamp(fDescription.height, 1, kLargestEm));
        index = FT_Get_Char_Index(face, character);
    }
    StrikeDescription shape = fDescription;
    shape.embolden = fDescription.Emboldens(found);
    const std::unique_ptr<FT_SizeRec_, void (*)(FT_Size)> holder(
        other, [](FT_Size size) { FT_Done_Size(size); });
    FT_GlyphSlot slot = face->glyph;

    // Text takes the same room on every surface, whatever its edges are like.
    FT_Int32 fitting = FT_LOAD_NO_BITMAP;
    if (!found.fitted)
        fitting |= FT_LOAD_TARGET_LIGHT;
    if (FT_Load_Glyph(face, index, fitting))
        return glyph;
    glyph->advance = static_cast<int>((slot->advance.x + 32) >> 6) + BoldWidth(shape);
    glyph->natural = slot->linearHoriAdvance / 65536.f + BoldWidth(shape);
    if (fDescription.pictures == GlyphPictures::None)
        return glyph;

    bool sharp = fDescription.pictures == GlyphPictures::Sharp;
    if (fDescription.angle)
        FT_Load_Glyph(face, index, FT_LOAD_NO_BITMAP | FT_LOAD_NO_HINTING);
    else if (sharp)
        FT_Load_Glyph(face, index, FT_LOAD_NO_BITMAP | FT_LOAD_TARGET_MONO);
    Reshape(slot->outline, shape);
    if (FT_Render_Glyph(slot, sharp ? FT_RENDER_MODE_MONO : FT_RENDER_MODE_NORMAL))
        return glyph;
    glyph->left = slot->bitmap_left;
    glyph->top = slot->bitmap_top;
    CopyPicture(slot->bitmap, *glyph);
    return glyph;
}

int EmFromLineHeight(const Typeface& typeface, int height) {
    int em = height * typeface.unitsPerEm / (typeface.ascent + typeface.descent);
    while (LineHeight(typeface, em + 1) <= height)
        ++em;
    return em;
}

int EmFromAverageWidth(const Typeface& typeface, double width) {
    return static_cast<int>(std::lround(width * typeface.unitsPerEm / typeface.averageWidth));
}

}  // namespace platform
