#include "gdi/pdfpage.h"

#include <cmath>
#include <numbers>

#include "gdi/calllog.h"
#include "gdi/metafile.h"
#include "gdi/stroke.h"
#include "gdi/text.h"

namespace platform {
namespace {

constexpr double kPointsPerInch = 72;

// The pixels of patterns and dashes are as large as on the screen.
constexpr double kPatternPixelsPerInch = 96;

// A pixel in pictures of the page is as wide and high as so many of the device.
constexpr int kPicturePixel = 2;

// Puts calls into the words of a page, in the device's coordinates.
class PageWriter {
public:
    PageWriter(PdfDocument& document, const Device& device, std::string_view calls);

    void Write();

private:
    // What the calls' Perform gets to draw on.
    class Page : public DrawingTarget {
    public:
        explicit Page(PageWriter& writer) : fWriter(writer) {}
        void Paint(const RECT& area, const Region* clip,
                   const std::function<void(Painter&)>&) override {
            fWriter.WritePicture(clip ? Intersection(area, clip->GetBounds()) : area);
        }
        Region GetVisibleRegion() override { return Region(fWriter.fBounds); }
        bool DrawsFigures() const override { return true; }
        void Draw(Path path, bool filled) override { fWriter.WriteFigures(path, filled); }

    private:
        PageWriter& fWriter;
    };

    void Take(const DrawingCall& call);

    // These write a call at once; false leaves it to its Perform.
    template <class Any>
    bool Write(const Any&) {
        return false;
    }
    bool Write(const call::Fill& fill) {
        return WriteAreas(std::span(&fill.area, 1), fill.brush, fill.rop);
    }
    bool Write(const call::FillRegion& fill) {
        return WriteAreas(fill.region->GetRectangles(), fill.brush, fill.rop);
    }
    bool Write(const call::SetPixel& pixel);
    bool Write(const call::Blit& blit);
    bool Write(const call::Text& text);

    bool WriteAreas(std::span<const RECT> areas, const Brush* brush, Rop rop);
    void WriteFigures(Path path, bool filled);
    void WriteStripe(const PlacedText& text, std::optional<PlacedText::Stripe> stripe,
                     COLORREF color);
    void WriteCharacters(const PlacedText& text);

    // For what a page has no words: how an area looks after the current call.
    void WritePicture(const RECT& area);

    // What lies between these is clipped, and leaves no colours or widths behind.
    void Begin();
    void End() { fText << "Q"; }

    void SetInk(const Ink& ink);
    void Add(const RECT& rectangle) {
        fText << rectangle.left << rectangle.top << rectangle.right - rectangle.left
              << rectangle.bottom - rectangle.top << "re";
    }
    void Place(std::string_view picture, double left, double top, double right, double bottom) {
        fText << right - left << "0 0" << top - bottom << left << bottom << "cm" << picture << "Do";
    }

    PdfDocument& fDocument;
    const Device& fDevice;
    const RECT fBounds;
    const std::string_view fCalls;
    size_t fCount = 0;  // of the calls so far
    PdfText fText;
    DeviceContext fContext;
    Ref<DeviceContext> fPixels;  // follows the calls, too, once a picture was needed
};

PageWriter::PageWriter(PdfDocument& document, const Device& device, std::string_view calls)
    : fDocument(document), fDevice(device), fBounds{0, 0, device.pixels.cx, device.pixels.cy},
      fCalls(calls), fContext(device, std::make_unique<Page>(*this)) {}

void PageWriter::Write() {
    const double scaleX = kPointsPerInch / fDevice.pixelsPerInch.cx;
    const double scaleY = kPointsPerInch / fDevice.pixelsPerInch.cy;
    const double height = fDevice.paper.cy * scaleY;
    fText << scaleX << "0 0" << -scaleY << fDevice.paperOrigin.x * scaleX
          << height - fDevice.paperOrigin.y * scaleY << "cm";
    ReadCalls(fCalls, [&](const DrawingCall& call) {
        ++fCount;
        if (fPixels)
            Perform(call, *fPixels);
        Take(call);
    });
    fDocument.AddPage(fDevice.paper.cx * scaleX, height, fText);
}

void PageWriter::Take(const DrawingCall& call) {
    if (auto* play = std::get_if<call::Play>(&call))
        PlayCalls(fContext, *play, [&](const DrawingCall& part) { Take(part); });
    else if (!std::visit([&](const auto& any) { return Write(any); }, call))
        Perform(call, fContext);
}

void PageWriter::Begin() {
    fText << "q";
    if (!fContext.state.clip)
        return;
    Add(RECT{});
    for (const RECT& rectangle : fContext.state.clip->GetRectangles())
        Add(rectangle);
    fText << "W n";
}

void PageWriter::SetInk(const Ink& ink) {
    if (ink.pattern)
        fText << "/Pattern cs" << fDocument.AddPattern(ink, kPointsPerInch / kPatternPixelsPerInch)
              << "scn";
    else
        fText << PdfColor(ink.color) << "rg";
}

bool PageWriter::WriteAreas(std::span<const RECT> areas, const Brush* brush, Rop rop) {
    const Brush& used = brush ? *brush : fContext.GetBrush();
    Ink ink = fContext.InkOf(used);
    if (rop == RopFromCode(BLACKNESS) || rop == RopFromCode(WHITENESS))
        ink = {rop ? kWhite : kBlack};
    else if (rop != kPaintPattern)
        return false;
    else if (used.IsNull())
        return true;
    Begin();
    SetInk(ink);
    for (const RECT& area : areas)
        Add(fContext.ToDevice().Apply(area));
    fText << "f";
    End();
    return true;
}

bool PageWriter::Write(const call::SetPixel& pixel) {
    const POINT at = fContext.ToDevice().Apply(pixel.at);
    Begin();
    SetInk({PixelFromColor(pixel.color)});
    Add(RECT{at.x, at.y, at.x + 1, at.y + 1});
    fText << "f";
    End();
    return true;
}

void PageWriter::WriteFigures(Path path, bool filled) {
    // Lines go through the centres of pixels.
    PdfText figures;
    auto add = [&](FixedPoint point, const char* how) {
        figures << static_cast<double>(point.x) / FixedPoint::kPixel + 0.5
                << static_cast<double>(point.y) / FixedPoint::kPixel + 0.5 << how;
    };
    for (const Figure& figure : path) {
        for (size_t i = 0; i < figure.points.size(); ++i)
            add(figure.points[i], i ? "l" : "m");
        if (figure.isClosed)
            figures << "h";
    }

    const ContextState& state = fContext.state;
    Begin();
    if (const Brush& brush = fContext.GetBrush(); filled && !brush.IsNull()) {
        SetInk(fContext.InkOf(brush));
        fText << figures << (state.fillMode == WINDING ? "f" : "f*");
    }
    const Pen& pen = fContext.GetPen();
    if (pen.GetStyle() != PS_NULL) {
        const int width = std::max(GetPenWidth(fContext), 1);
        const std::span<const int> dashes = DashesOf(width > 1 ? PS_SOLID : pen.GetStyle());
        fText << width << "w 1 J 1 j";
        if (!dashes.empty() && state.backMode == OPAQUE)
            fText << PdfColor(PixelFromColor(state.backColor)) << "RG" << figures << "S";
        fText << "[";
        for (int dash : dashes)
            fText << dash * fDevice.pixelsPerInch.cx / kPatternPixelsPerInch;
        fText << "] 0 d" << PdfColor(PixelFromColor(pen.GetColor())) << "RG" << figures << "S";
    }
    End();
}

bool PageWriter::Write(const call::Blit& blit) {
    const RECT part = Ordered(blit.from);
    const bool isInside = part.left >= 0 && part.top >= 0 &&
                          part.right <= blit.source->GetWidth() &&
                          part.bottom <= blit.source->GetHeight();
    if (blit.rop != kCopySource || !isInside || IsEmpty(part))
        return false;
    const Transform toDevice = fContext.ToDevice();
    POINT start = toDevice.Apply(POINT{blit.to.left, blit.to.top});
    POINT end = toDevice.Apply(POINT{blit.to.right, blit.to.bottom});
    if (blit.from.left > blit.from.right)
        std::swap(start.x, end.x);
    if (blit.from.top > blit.from.bottom)
        std::swap(start.y, end.y);
    const ContextState& state = fContext.state;
    Begin();
    Place(fDocument.AddPicture(*blit.source, part, PixelFromColor(state.textColor),
                               PixelFromColor(state.backColor)),
          start.x, start.y, end.x, end.y);
    End();
    return true;
}

void PageWriter::WritePicture(const RECT& area) {
    auto toPicture = [](const RECT& r) {
        return RECT{r.left / kPicturePixel, r.top / kPicturePixel,
                    (r.right + kPicturePixel - 1) / kPicturePixel,
                    (r.bottom + kPicturePixel - 1) / kPicturePixel};
    };
    if (!fPixels) {
        const RECT size = toPicture(fBounds);
        fPixels = MakeMemoryContext(fDevice);
        fPixels->state.bitmap = {nullptr, new Bitmap(Surface(size.right, size.bottom), 32)};
        fPixels->playback = {1.0 / kPicturePixel, 1.0 / kPicturePixel, 0, 0};
        call::Fill{fBounds, nullptr, RopFromCode(WHITENESS)}.Perform(*fPixels);
        size_t count = 0;
        ReadCalls(fCalls, [&](const DrawingCall& call) {
            if (count++ < fCount)
                Perform(call, *fPixels);
        });
    }
    const Surface& pixels = static_cast<Bitmap&>(*fPixels->state.bitmap.object).surface;
    const RECT part = toPicture(Intersection(area, fBounds));
    if (!pixels || IsEmpty(part))
        return;
    fText << "q";
    Place(fDocument.AddPicture(pixels, part, kBlack, kWhite), part.left * kPicturePixel,
          part.top * kPicturePixel, part.right * kPicturePixel, part.bottom * kPicturePixel);
    End();
}

bool PageWriter::Write(const call::Text& text) {
    const PlacedText placed(fContext, text);
    ContextState& state = fContext.state;
    if (state.textAlign & TA_UPDATECP)
        state.position = placed.next;
    Begin();
    if (placed.rectangle) {
        SetInk({PixelFromColor(state.backColor)});
        Add(*placed.rectangle);
        fText << "f";
    }
    if (placed.clip) {
        Add(*placed.clip);
        fText << "W n";
    }
    WriteStripe(placed, placed.background, state.backColor);
    WriteCharacters(placed);
    WriteStripe(placed, placed.underline, state.textColor);
    WriteStripe(placed, placed.strikeOut, state.textColor);
    End();
    return true;
}

void PageWriter::WriteStripe(const PlacedText& text, std::optional<PlacedText::Stripe> stripe,
                             COLORREF color) {
    if (!stripe)
        return;
    SetInk({PixelFromColor(color)});
    const char* how = "m";
    for (POINT corner : text.GetCorners(*stripe)) {
        fText << corner.x << corner.y << how;
        how = "l";
    }
    fText << "f";
}

// Each character stands where it was measured, but the line stays one text.
void PageWriter::WriteCharacters(const PlacedText& text) {
    const StrikeDescription& strike = text.line.GetDescription();
    if (!strike.typeface->face)
        return;
    PdfDocument::Font& first = fDocument.GetFont(*strike.typeface);
    PdfDocument::Font* font = &first;
    const double size = strike.width;
    std::string characters = "[<";
    double drawn = 0;
    text.line.Walk([&](char32_t character, int offset) {
        // What the font lacks comes from others.
        const Typeface* typeface;
        {
            std::lock_guard lock(GetFaceMutex());
            typeface = &FindTypefaceFor(*strike.typeface, character);
        }
        if (PdfDocument::Font& own = fDocument.GetFont(*typeface); &own != font) {
            font = &own;
            characters += ">] TJ " + own.name + " " + std::to_string(strike.height) + " Tf " +
                          (strike.Emboldens(*typeface) ? "2" : "0") + " Tr [<";
        }
        const PdfFont::Character& used = font->font.Use(character);
        if (const long back = std::lround((drawn - offset) * 1000 / size)) {
            characters.append(">").append(std::to_string(back)).append("<");
            drawn -= back * size / 1000;
        }
        characters += PdfDigits(used.glyph);
        drawn += used.advance * size / 1000;
    });
    characters += ">]";

    // The directions of the text on the device: along the base line and upwards.
    const double angle = strike.angle * std::numbers::pi / 1800;
    const double alongX = std::cos(angle), alongY = -std::sin(angle);
    const double lean = strike.slant ? kSlant : 0;
    const double upX = alongY + lean * alongX, upY = -alongX + lean * alongY;
    const double stretch = size / strike.height;
    const Transform& scale = fContext.playback;
    const POINT start = text.At(0, 0);
    const PdfText color = PdfColor(PixelFromColor(fContext.state.textColor));
    // Bold that a typeface lacks is made with an outline.
    fText << "BT" << color << "rg" << first.name << strike.height << "Tf"
          << (strike.embolden ? 2 : 0) << "Tr" << color << "RG" << strike.height / 24.0 << "w";
    fText << alongX * stretch * scale.scaleX << alongY * stretch * scale.scaleY
          << upX * scale.scaleX << upY * scale.scaleY << start.x << start.y << "Tm" << characters
          << "TJ ET";
}

}  // namespace

void AddPdfPage(PdfDocument& document, const Device& device, std::string_view calls) {
    PageWriter(document, device, calls).Write();
}

}  // namespace platform
