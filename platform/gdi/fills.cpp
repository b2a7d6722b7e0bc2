#include "gdi/dc.h"

namespace platform {
namespace {

// The rows of each hatch, with a bit for each pixel of a line.
constexpr uint8_t kHatches[][8] = {
    {0x00, 0x00, 0x00, 0x00, 0xFF, 0x00, 0x00, 0x00},
    {0x08, 0x08, 0x08, 0x08, 0x08, 0x08, 0x08, 0x08},
    {0x80, 0x40, 0x20, 0x10, 0x08, 0x04, 0x02, 0x01},
    {0x80, 0x01, 0x02, 0x04, 0x08, 0x10, 0x20, 0x40},
    {0x08, 0x08, 0x08, 0x08, 0xFF, 0x08, 0x08, 0x08},
    {0x80, 0x41, 0x22, 0x14, 0x08, 0x14, 0x22, 0x41},
};

const Surface& HatchPattern(int hatch) {
    static const auto& patterns = *[] {
        auto* made = new std::vector<Surface>;
        for (auto& rows : kHatches) {
            Surface& pattern = made->emplace_back(8, 8, true);
            for (int y = 0; y < 8; ++y)
                for (int x = 0; x < 8; ++x)
                    pattern.GetRow(y)[x] = rows[y] & 0x80 >> x ? kBlack : kWhite;
        }
        return made;
    }();
    return patterns[hatch];
}

}  // namespace

Ink DeviceContext::InkOf(const Brush& brush) const {
    Ink ink;
    ink.color = PixelFromColor(brush.GetColor());
    ink.background = PixelFromColor(state.backColor);
    if (brush.GetStyle() == BS_HATCHED) {
        ink.pattern = &HatchPattern(brush.GetHatch());
        ink.transparent = state.backMode == TRANSPARENT;
    } else if (brush.GetStyle() == BS_PATTERN) {
        ink.pattern = &brush.GetPattern();
        ink.color = PixelFromColor(state.textColor);
    }
    return ink;
}

bool call::Fill::Perform(DeviceContext& context) const {
    const Brush& used = brush ? *brush : context.GetBrush();
    if (used.IsNull() && NeedsPattern(rop))
        return true;
    const RECT pixels = context.ToDevice().Apply(area);
    return context.Paint(pixels,
                         [&](Painter& painter) { painter.Fill(pixels, context.InkOf(used), rop); });
}

bool call::FillRegion::Perform(DeviceContext& context) const {
    const Brush& used = brush ? *brush : context.GetBrush();
    if (used.IsNull() && NeedsPattern(rop))
        return true;
    const Region pixels = context.ToDevice().Apply(*region);
    return context.Paint(pixels.GetBounds(), [&](Painter& painter) {
        painter.Fill(pixels.GetRectangles(), context.InkOf(used), rop);
    });
}

COLORREF call::SetPixel::Perform(DeviceContext& context) const {
    const POINT place = context.ToDevice().Apply(at);
    const RECT area{place.x, place.y, place.x + 1, place.y + 1};
    COLORREF result = context.GetRecording() ? color : CLR_INVALID;
    context.Paint(area, [&](Painter& painter) {
        painter.Fill(area, {PixelFromColor(color)}, kPaintPattern);
        painter.ForEachVisible(area, [&](const RECT&) {
            result = ColorFromPixel(*painter.At(place.x, place.y) & kColorMask);
        });
    });
    return result;
}

}  // namespace platform

using namespace platform;

BOOL PatBlt(HDC dc, int x, int y, int width, int height, DWORD operation) {
    const Rop rop = RopFromCode(operation);
    if (NeedsSource(rop))
        return Fail(ERROR_INVALID_PARAMETER);
    return Do(dc, call::Fill{{x, y, x + width, y + height}, nullptr, rop});
}

COLORREF SetPixel(HDC dc, int x, int y, COLORREF color) {
    return Do(dc, call::SetPixel{{x, y}, color}, CLR_INVALID);
}

BOOL SetPixelV(HDC dc, int x, int y, COLORREF color) {
    return SetPixel(dc, x, y, color) != CLR_INVALID;
}

COLORREF GetPixel(HDC dc, int x, int y) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context || context->GetRecording())
        return CLR_INVALID;
    const POINT place = context->ToDevice().Apply(POINT{x, y});
    const RECT area{place.x, place.y, place.x + 1, place.y + 1};
    COLORREF result = CLR_INVALID;
    context->Paint(area, [&](Painter& painter) {
        painter.ForEachVisible(area, [&](const RECT&) {
            result = ColorFromPixel(*painter.At(place.x, place.y) & kColorMask);
        });
    });
    return result;
}
