#include <vector>

#include "gdi/dc.h"

namespace platform {
namespace {

// Finds the pixels that hang together with one of them, row by row: the surface's own ones, as
// slanted lines and curves have them.
class Flood {
public:
    Flood(const Painter& painter, uint32_t color, bool toBorder)
        : fPainter(painter), fBounds(Finer(painter.GetBounds(), painter.GetScale())), fColor(color),
          fToBorder(toBorder), fOpen(size_t(GetWidth()) * (fBounds.bottom - fBounds.top)) {
        painter.ForEachVisible(painter.GetBounds(), [&](const RECT& part) {
            MarkOpen(Finer(part, painter.GetScale()));
        });
    }

    std::vector<RECT> From(POINT start) {
        std::vector<RECT> filled;
        std::vector<POINT> waiting{start};
        while (!waiting.empty()) {
            const POINT place = waiting.back();
            waiting.pop_back();
            if (!IsOpen(place.x, place.y))
                continue;
            int left = place.x, right = place.x + 1;
            while (IsOpen(left - 1, place.y))
                --left;
            while (IsOpen(right, place.y))
                ++right;
            for (int x = left; x < right; ++x)
                At(x, place.y) = false;
            filled.push_back({left, place.y, right, place.y + 1});
            for (int y : {place.y - 1, place.y + 1})
                for (int x = left; x < right; ++x)
                    if (IsOpen(x, y) && (x == left || !IsOpen(x - 1, y)))
                        waiting.push_back({x, y});
        }
        return filled;
    }

private:
    int GetWidth() const { return fBounds.right - fBounds.left; }

    std::vector<bool>::reference At(int x, int y) {
        return fOpen[size_t(y - fBounds.top) * GetWidth() + (x - fBounds.left)];
    }

    bool IsOpen(int x, int y) {
        return x >= fBounds.left && x < fBounds.right && y >= fBounds.top && y < fBounds.bottom &&
               At(x, y);
    }

    void MarkOpen(const RECT& part) {
        for (int y = part.top; y < part.bottom; ++y)
            for (int x = part.left; x < part.right; ++x) {
                const bool hasColor = (*fPainter.FineAt(x, y) & kColorMask) == fColor;
                At(x, y) = hasColor != fToBorder;
            }
    }

    const Painter& fPainter;
    const RECT fBounds;
    const uint32_t fColor;
    const bool fToBorder;
    std::vector<bool> fOpen;  // what can still be filled
};

}  // namespace

bool call::FloodFill::Perform(DeviceContext& context) const {
    if (context.GetRecording())
        return true;  // it stays within what was drawn before
    const POINT place = context.ToDevice().Apply(start);
    bool isFilled = false;
    const RECT everything = context.GetVisibleRegion().GetBounds();
    const bool canPaint = context.Paint(everything, [&](Painter& painter) {
        if (IsEmpty(painter.GetBounds()))
            return;
        const std::vector<RECT> pixels =
            Flood(painter, PixelFromColor(color), toBorder).From(Finer(place, painter.GetScale()));
        isFilled |= !pixels.empty();
        if (const Brush& brush = context.GetBrush(); !brush.IsNull())
            painter.FillFine(pixels, context.InkOf(brush), RopFromMixMode(context.state.mixMode));
    });
    return canPaint && isFilled;
}

}  // namespace platform

using namespace platform;

BOOL ExtFloodFill(HDC dc, int x, int y, COLORREF color, UINT type) {
    if (type > FLOODFILLSURFACE)
        return Fail(ERROR_INVALID_PARAMETER);
    return Do(dc, call::FloodFill{{x, y}, color, type == FLOODFILLBORDER});
}
