#include "gdi/text.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstring>
#include <emmintrin.h>
#include <numbers>
#include <numeric>
#include <vector>

#include "gdi/path.h"
#include "kernel/codepage.h"
#include "kernel/localename.h"
#include "kernel/text.h"

using namespace platform;

namespace platform {
namespace {

// Mixes a colour into pixels by how far each is covered.
class Blender {
public:
    explicit Blender(uint32_t color)
        : fColor(color), fWideColor(_mm_unpacklo_epi8(_mm_set1_epi32(static_cast<int>(color)),
                                                      _mm_setzero_si128())) {}

    void Blend(uint32_t* pixel, int coverage) const {
        uint32_t mixed = 0;
        for (int shift = 0; shift < 24; shift += 8) {
            int from = *pixel >> shift & 0xFF;
            int to = fColor >> shift & 0xFF;
            mixed |= static_cast<uint32_t>(from + ((to - from) * coverage >> 7)) << shift;
        }
        *pixel = mixed;
    }

    // The same for four pixels.
    void BlendFour(uint32_t* pixels, const uint8_t* coverage) const {
        int four;
        memcpy(&four, coverage, sizeof four);
        if (!four)
            return;
        const __m128i zero = _mm_setzero_si128();
        __m128i cover = _mm_cvtsi32_si128(four);
        cover = _mm_unpacklo_epi8(cover, cover);
        cover = _mm_unpacklo_epi16(cover, cover);
        auto* place = reinterpret_cast<__m128i*>(pixels);
        __m128i there = _mm_loadu_si128(place);
        __m128i first = Mix(_mm_unpacklo_epi8(there, zero), _mm_unpacklo_epi8(cover, zero));
        __m128i second = Mix(_mm_unpackhi_epi8(there, zero), _mm_unpackhi_epi8(cover, zero));
        _mm_storeu_si128(place, _mm_packus_epi16(first, second));
    }

private:
    static_assert(Glyph::kFull == 1 << 7);

    __m128i Mix(__m128i from, __m128i coverage) const {
        __m128i difference = _mm_sub_epi16(fWideColor, from);
        return _mm_add_epi16(from, _mm_srai_epi16(_mm_mullo_epi16(difference, coverage), 7));
    }

    uint32_t fColor;
    __m128i fWideColor;
};

void DrawGlyph(const Painter& painter, const Glyph& glyph, POINT pen, const RECT& part,
               Blender blender) {
    int left = pen.x + glyph.left;
    int top = pen.y - glyph.top;
    RECT shown = Intersection(part, {left, top, left + glyph.width, top + glyph.height});
    if (IsEmpty(shown))
        return;
    const uint8_t* coverage = glyph.coverage.get() + (shown.top - top) * glyph.pitch;
    if (left >= part.left && left + glyph.pitch <= part.right) {
        uint32_t* row = painter.FineAt(left, shown.top);
        const ptrdiff_t pitch = painter.FineAt(left, shown.top + 1) - row;
        for (int y = shown.top; y < shown.bottom; ++y, row += pitch)
            for (uint32_t* pixels = row; pixels < row + glyph.pitch; pixels += 4, coverage += 4)
                blender.BlendFour(pixels, coverage);
        return;
    }
    for (int y = shown.top; y < shown.bottom; ++y, coverage += glyph.pitch)
        for (int x = shown.left; x < shown.right; ++x)
            blender.Blend(painter.FineAt(x, y), coverage[x - left]);
}

RECT BoundsOf(std::span<const POINT> corners) {
    RECT bounds = {corners[0].x, corners[0].y, corners[0].x, corners[0].y};
    for (POINT corner : corners) {
        bounds.left = std::min(bounds.left, corner.x);
        bounds.top = std::min(bounds.top, corner.y);
        bounds.right = std::max(bounds.right, corner.x);
        bounds.bottom = std::max(bounds.bottom, corner.y);
    }
    return bounds;
}

uint32_t PixelOn(const Painter& painter, COLORREF color) {
    uint32_t pixel = PixelFromColor(color);
    return painter.IsMonochrome() ? MonochromePixel(pixel) : pixel;
}

void FillStripe(Painter& painter, const PlacedText& text, std::optional<PlacedText::Stripe> stripe,
                const RECT& area, COLORREF color) {
    if (!stripe)
        return;
    const Ink ink = {PixelOn(painter, color)};
    const std::array<POINT, 4> corners = text.GetCorners(*stripe);
    if (text.IsLevel())
        return painter.Fill(Intersection(BoundsOf(corners), area), ink, kPaintPattern);
    Figure figure;
    figure.Add(corners);
    for (const RECT& row : FillPath({&figure, 1}, WINDING, area))
        painter.Fill(Intersection(row, area), ink, kPaintPattern);
}

// The pictures for a surface: grey edges need a colour surface, and a recording may be played at
// another size than its text was measured for.
Ref<const Strike> PicturesFor(const Painter& painter, const DeviceContext& context,
                              const TextLine& line) {
    StrikeDescription description = line.GetDescription();
    bool sharp = painter.IsMonochrome() ||
                 context.GetFont().GetDescription().lfQuality == NONANTIALIASED_QUALITY;
    description.pictures = sharp ? GlyphPictures::Sharp : GlyphPictures::Smooth;
    const int finer = painter.GetScale();
    description.width = Round(description.width * std::abs(context.playback.scaleX) * finer);
    description.height = Round(description.height * std::abs(context.playback.scaleY) * finer);
    return description == line.GetDescription() ? line.GetStrike() : Strike::Get(description);
}

// Where characters go that are played larger than they were measured. Their widths were rounded to
// coarser pixels then, which would show as uneven gaps: so the line keeps its ends, and all
// characters share the room between them. Empty when they go where they were measured.
std::vector<POINT> ShareRoom(const PlacedText& text, const Strike& strike, double scale,
                             int finer) {
    std::vector<POINT> places;
    if (scale <= 1 || text.line.HasDistances())
        return places;
    std::vector<double> starts;
    double end = 0;
    const int width = text.line.Walk([&](char32_t character, int) {
        starts.push_back(end);
        const Glyph& glyph = strike.GetGlyph(character);
        end += (finer > 1 ? glyph.natural : glyph.advance) + text.line.GetSpacing() * scale;
    });
    const POINT first = Finer(text.At(0, 0), finer);
    const POINT last = Finer(text.At(width, 0), finer);
    for (double start : starts) {
        const double part = end > 0 ? start / end : 0;
        places.push_back({first.x + Round((last.x - first.x) * part),
                          first.y + Round((last.y - first.y) * part)});
    }
    return places;
}

void DrawGlyphs(const Painter& painter, const DeviceContext& context, const PlacedText& text,
                const RECT& area) {
    Ref<const Strike> strike = PicturesFor(painter, context, text.line);
    const int finer = painter.GetScale();
    const std::vector<POINT> places =
        ShareRoom(text, *strike.Get(), std::abs(context.playback.scaleX) * finer, finer);
    Blender blender(PixelOn(painter, context.state.textColor));
    painter.ForEachVisible(area, [&](const RECT& visible) {
        const RECT part = Finer(visible, finer);
        size_t index = 0;
        text.line.Walk([&](char32_t character, int offset) {
            const POINT place = places.empty() ? Finer(text.At(offset, 0), finer) : places[index++];
            DrawGlyph(painter, strike->GetGlyph(character), place, part, blender);
        });
    });
}

// Fonts for certain letters, and the code page that has these. All others, and those for western
// ones, which fonts are unless somebody says more, take the ANSI code page.
constexpr struct CharSet {
    BYTE charSet;
    UINT codePage;
} kCharSets[] = {
    {ANSI_CHARSET, 1252},       {SHIFTJIS_CHARSET, 932},    {GREEK_CHARSET, 1253},
    {TURKISH_CHARSET, 1254},    {VIETNAMESE_CHARSET, 1258}, {HEBREW_CHARSET, 1255},
    {ARABIC_CHARSET, 1256},     {BALTIC_CHARSET, 1257},     {RUSSIAN_CHARSET, 1251},
    {EASTEUROPE_CHARSET, 1250}, {THAI_CHARSET, 874},
};

const CodePage& PageOf(const DeviceContext& context) {
    // All letters are in UTF-8, whichever a font was made for.
    if (CodePage::Ansi().IsUtf8())
        return CodePage::Ansi();
    const BYTE charSet = context.GetFont().GetDescription().lfCharSet;
    for (const auto& known : kCharSets)
        if (charSet != ANSI_CHARSET && charSet == known.charSet)
            return *CodePage::Find(known.codePage);
    return CodePage::Ansi();
}

}  // namespace

WideText::WideText(const DeviceContext& context, const char* text, size_t length) {
    char16_t* out = fShort;
    if (length > std::size(fShort)) {
        fLong.resize(length);
        out = fLong.data();
    }
    fText = {out, PageOf(context).ToWide(text, length, out)};
}

TextLine::TextLine(const DeviceContext& context, std::u16string_view text,
                   std::span<const int> distances)
    : fText(text), fDistances(distances) {
    Transform mapping = context.state.mapping.ToDevice();
    fScaleX = std::abs(mapping.scaleX);
    fScaleY = std::abs(mapping.scaleY);
    fSpacing = Round(context.state.textSpacing * fScaleX);
    fDescription = context.GetFont().At(fScaleX, fScaleY, context.GetDevice().pixelsPerInch.cy);
    if (context.GetDevice().technology != DT_RASDISPLAY)
        fDescription.pictures = GlyphPictures::None;
    fStrike = Strike::Get(fDescription);
}

PlacedText::PlacedText(const DeviceContext& context, const call::Text& text)
    : line(context, text.text, text.distances), fWidth(line.GetWidth()),
      fPlayback(context.playback), fPlain(IsLevel() && fPlayback == Transform()) {
    if (!IsLevel()) {
        double angle = line.GetDescription().angle * std::numbers::pi / 1800;
        fCosine = std::cos(angle);
        fSine = std::sin(angle);
    }

    const ContextState& state = context.state;
    const StrikeMeasures& measures = line.GetMeasures();
    const Transform mapping = state.mapping.ToDevice();
    const UINT align = state.textAlign;
    // The alignment tells where on the line the caller's point lies, and where the next text goes.
    fOrigin = mapping.Apply(align & TA_UPDATECP ? state.position : text.position);
    int along = 0;
    POINT end = fOrigin;
    if ((align & TA_CENTER) == TA_CENTER) {
        along = fWidth / 2;
    } else if (align & TA_RIGHT) {
        along = fWidth;
        end = Locate(-fWidth, 0);
    } else {
        end = Locate(fWidth, 0);
    }
    next = mapping.Inverted().Apply(end);
    int above = measures.ascent;
    if ((align & TA_BASELINE) == TA_BASELINE)
        above = 0;
    else if (align & TA_BOTTOM)
        above = -measures.descent;
    fOrigin = Locate(-along, -above);

    const LOGFONT& font = context.GetFont().GetDescription();
    const RECT given = context.ToDevice().Apply(text.rectangle);
    if (text.options & ETO_OPAQUE)
        rectangle = given;
    if (text.options & ETO_CLIPPED)
        clip = given;
    if (state.backMode == OPAQUE)
        background = {-measures.descent, measures.ascent};
    if (font.lfUnderline)
        underline = {measures.underline - measures.underlineThickness, measures.underline};
    if (font.lfStrikeOut)
        strikeOut = {measures.strikeOut - measures.strikeOutThickness, measures.strikeOut};
}

POINT PlacedText::Locate(int along, int above) const {
    return {fOrigin.x + Round(along * fCosine - above * fSine),
            fOrigin.y - Round(along * fSine + above * fCosine)};
}

std::array<POINT, 4> PlacedText::GetCorners(Stripe stripe, int overhang) const {
    return {At(-overhang, stripe.top), At(fWidth + overhang, stripe.top),
            At(fWidth + overhang, stripe.bottom), At(-overhang, stripe.bottom)};
}

bool call::Text::Perform(DeviceContext& context) const {
    const PlacedText placed(context, *this);
    ContextState& state = context.state;
    if (state.textAlign & TA_UPDATECP)
        state.position = placed.next;

    const StrikeMeasures& measures = placed.line.GetMeasures();
    // Some characters reach a little beyond their line.
    const int margin = measures.ascent / 4 + 1;
    const PlacedText::Stripe all = {-measures.descent - margin, measures.ascent + margin};
    const RECT area = placed.clip ? *placed.clip : BoundsOf(placed.GetCorners(all, margin));
    return context.Paint(
        placed.rectangle ? Union(area, *placed.rectangle) : area, [&](Painter& painter) {
            if (placed.rectangle)
                painter.Fill(*placed.rectangle, {PixelOn(painter, state.backColor)}, kPaintPattern);
            FillStripe(painter, placed, placed.background, area, state.backColor);
            DrawGlyphs(painter, context, placed, area);
            FillStripe(painter, placed, placed.underline, area, state.textColor);
            FillStripe(painter, placed, placed.strikeOut, area, state.textColor);
        });
}

}  // namespace platform

BOOL TextOut(HDC dc, int x, int y, const char* text, int length) {
    return ExtTextOut(dc, x, y, 0, nullptr, text, length, nullptr);
}

BOOL ExtTextOut(HDC dc, int x, int y, UINT options, const RECT* rectangle, const char* text,
                UINT length, const int* distances) {
    if ((!text && length) || length > INT_MAX)
        return Fail(ERROR_INVALID_PARAMETER);
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return FALSE;
    WideText wide(*context, text, length);
    std::u16string_view characters = wide;
    std::span<const int> each;
    std::vector<int> joined;
    if (distances && characters.size() == length) {
        each = {distances, length};
    } else if (distances) {
        // The bytes of a character have a distance each.
        const char* end = text + length;
        for (const char* next = text; next < end;) {
            const char* first = next;
            PageOf(*context).Next(next, end);
            joined.push_back(
                std::accumulate(distances + (first - text), distances + (next - text), 0));
            if (next - first == 4)
                joined.push_back(0);  // for the second half of a pair
        }
        each = joined;
    }
    if (!rectangle)
        options &= ~(ETO_OPAQUE | ETO_CLIPPED);
    return Do(dc, call::Text{{x, y}, options, rectangle ? *rectangle : RECT{}, characters, each});
}

BOOL GetTextExtentPoint32(HDC dc, const char* text, int length, SIZE* size) {
    return GetTextExtentExPoint(dc, text, length, 0, nullptr, nullptr, size);
}

BOOL GetTextExtentPoint(HDC dc, const char* text, int length, SIZE* size) {
    return GetTextExtentPoint32(dc, text, length, size);
}

BOOL GetTextExtentExPoint(HDC dc, const char* text, int length, int width, int* fit, int* ends,
                          SIZE* size) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return FALSE;
    if (!size || length < 0 || (!text && length))
        return Fail(ERROR_INVALID_PARAMETER);

    WideText wide(*context, text, length);
    TextLine line(*context, wide);
    int fitting = 0;
    const char* byte = text;  // the first one whose end isn't known
    const char* next = text;
    const CodePage& page = PageOf(*context);
    auto end = [&](int offset) {
        int logical = line.ToLogical(offset);
        for (; byte < next; ++byte) {
            if (ends)
                ends[byte - text] = logical;
            if (logical <= width)
                ++fitting;
        }
    };
    int whole = line.Walk([&](char32_t, int offset) {
        end(offset);
        page.Next(next, text + length);
    });
    end(whole);

    if (fit)
        *fit = fitting;
    *size = {line.ToLogical(whole), line.GetLogicalHeight()};
    return TRUE;
}

BOOL GetTextMetrics(HDC dc, TEXTMETRIC* metrics) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return FALSE;
    if (!metrics)
        return Fail(ERROR_INVALID_PARAMETER);
    TextLine line(*context, {});
    const StrikeMeasures& measures = line.GetMeasures();
    const Font& font = context->GetFont();
    const LOGFONT& description = font.GetDescription();

    *metrics = {};
    metrics->tmAscent = line.ToLogicalHeight(measures.ascent);
    metrics->tmDescent = line.ToLogicalHeight(measures.descent);
    metrics->tmHeight = line.GetLogicalHeight();
    metrics->tmInternalLeading =
        metrics->tmHeight - line.ToLogicalHeight(line.GetDescription().height);
    metrics->tmExternalLeading = line.ToLogicalHeight(measures.externalLeading);
    metrics->tmAveCharWidth = line.ToLogical(measures.averageWidth);
    metrics->tmMaxCharWidth = line.ToLogical(measures.maximumWidth);
    metrics->tmWeight = font.IsBold() ? FW_BOLD : FW_NORMAL;
    metrics->tmDigitizedAspectX = context->GetDevice().pixelsPerInch.cx;
    metrics->tmDigitizedAspectY = context->GetDevice().pixelsPerInch.cy;
    metrics->tmFirstChar = ' ';
    metrics->tmLastChar = 0xFF;
    metrics->tmDefaultChar = CodePage::kUnknown;
    metrics->tmBreakChar = ' ';
    metrics->tmItalic = description.lfItalic != 0;
    metrics->tmUnderlined = description.lfUnderline != 0;
    metrics->tmStruckOut = description.lfStrikeOut != 0;
    metrics->tmPitchAndFamily = TMPF_VECTOR | TMPF_TRUETYPE | font.GetTypeface().style;
    if (!font.GetTypeface().fixedPitch)
        metrics->tmPitchAndFamily |= TMPF_FIXED_PITCH;
    metrics->tmCharSet = description.lfCharSet;
    if (description.lfCharSet == DEFAULT_CHARSET)
        for (const auto& known : kCharSets)
            if (known.codePage == GetPages(GetSystemLocale()).ansi)
                metrics->tmCharSet = known.charSet;
    return TRUE;
}

int GetTextFace(HDC dc, int size, char* face) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return 0;
    const std::string& name = context->GetFont().GetTypeface().family;
    if (!face)
        return static_cast<int>(name.size()) + 1;
    if (size < 1)
        return Fail<int>(ERROR_INVALID_PARAMETER);
    return static_cast<int>(CopyWhatFits(name, face, size)) + 1;
}
