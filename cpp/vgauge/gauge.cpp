#include "vgauge.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "vbitmap.h"
#include "vbrush.h"
#include "vcanvas.h"
#include "vfont.h"
#include "vstring.h"
#include "vwindowevent.h"
#include "wingdi.h"
#include "winuser.h"

VGauge::VGauge() {
    SetBackColor(VColorValue::Window);
    SetForeColor(VColorValue::ButtonShadow);
    SetEventHandler(PaintEvent, this, &VGauge::PaintEventHandler);
    SetEventHandler(ResizeEvent, this, &VGauge::ResizeEventHandler);
}

VStyle VGauge::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | WS_BORDER;
}

bool VGauge::SetPosition(unsigned short position) {
    VGaugeChangeEventData data;
    data.oldPosition = fPosition;
    data.newPosition = position > fMaximum ? fMaximum : std::max(position, fMinimum);
    fPosition = data.newPosition;
    const Guard self(*this);
    if (data.newPosition != data.oldPosition)
        CallEventHandler(ChangeEvent, this, &data);
    if (self)
        Invalidate(true);
    return true;
}

bool VGauge::SetMinimum(unsigned short minimum) {
    fMinimum = minimum;
    return true;
}

bool VGauge::SetMaximum(unsigned short maximum) {
    fMaximum = maximum;
    return true;
}

bool VGauge::SetType(VGaugeType type) {
    fType = type;
    return true;
}

bool VGauge::SetHorizontalMargin(unsigned short margin) {
    fHorizontalMargin = margin;
    return true;
}

bool VGauge::SetVerticalMargin(unsigned short margin) {
    fVerticalMargin = margin;
    return true;
}

bool VGauge::SetShowPercent(bool show, bool redraw) {
    fShowPercent = show;
    return !redraw || !GetHandle() || Update(true);
}

bool VGauge::SetFillColor(const VColor& color, bool redraw) {
    fFillColor = color;
    return !redraw || !GetHandle() || Update(true);
}

bool VGauge::SetBorderType(VGBorderType type, bool redraw) {
    fBorderType = type;
    return !redraw || !GetHandle() || Update(true);
}

bool VGauge::ResizeEventHandler(VGauge*, VResizeEventData*) {
    Invalidate(true);
    return false;
}

// --- Painting ---

// Rounded down, but never by the error of a fraction.
int VGauge::GetShare(int whole) const {
    const int range = fMaximum - fMinimum;
    return range <= 0 ? 0 : std::clamp(fPosition - fMinimum, 0, range) * whole / range;
}

bool VGauge::PaintEventHandler(VGauge*, VPaintEventData* data) {
    VCanvas& canvas = *data->canvas;
    const VFont font = GetFont(true);
    const VRect area = GetClientRectangle();
    const VBrush background(GetBackColor(true));
    canvas.FillRectangle(area, &background);
    if (fBorderType != VGBorderType::None && !(GetStyle() & WS_BORDER)) {
        RECT edge = area.GetRECT();
        ::DrawEdge(canvas.GetHandle(), &edge, BDR_SUNKENOUTER, BF_RECT);
    }
    canvas.SetBrush(VBrush(fFillColor));
    canvas.SetPen(VPen(fType == VGaugeType::OutlinedHalfDisc ? GetForeColor(true) : fFillColor));
    DrawShare(canvas, area, font);
    canvas.SetBrush(background);
    if (fShowPercent || fType == VGaugeType::Percent)
        DrawPercentage(canvas, area, font);
    return false;
}

void VGauge::DrawShare(VCanvas& canvas, const VRect& area, const VFont& font) const {
    constexpr int kFine = 10000;
    const int width = std::max(area.width - 2 * fHorizontalMargin, 0);
    const int height = std::max(area.height - 2 * fVerticalMargin, 0);
    const double fraction = GetShare(kFine) / static_cast<double>(kFine);
    switch (fType) {
    case VGaugeType::HorizontalBar:
        canvas.FillRectangle(VRect(fHorizontalMargin, fVerticalMargin, GetShare(width), height));
        break;
    case VGaugeType::VerticalBar: {
        const int filled = GetShare(height);
        canvas.FillRectangle(
            VRect(fHorizontalMargin, area.height - fVerticalMargin - filled, width, filled));
        break;
    }
    case VGaugeType::HalfDisc:
    case VGaugeType::OutlinedHalfDisc: DrawSemiCircle(fraction, canvas, area, font); break;
    case VGaugeType::FullDisc: DrawFullCircle(fraction, canvas, area, font); break;
    default: break;
    }
}

// A point in the direction of an angle, which counts from the right and against the clock. It is so
// far away that small shares don't become none, or all.
static VPoint FindNeedle(const VPoint& center, double angle, const VRect& area, const VFont& font) {
    const double distance =
        100. * std::max(font.PixelToHorizDU(area.width), font.PixelToVertDU(area.height));
    const auto dx = static_cast<long>(distance * std::cos(angle));
    const auto dy = static_cast<long>(distance * std::sin(angle));
    return center + VPoint(static_cast<int>(font.HorizDUToPixel(dx)),
                           -static_cast<int>(font.VertDUToPixel(dy)));
}

void VGauge::DrawSemiCircle(double fraction, VCanvas& canvas, const VRect& area,
                            const VFont& font) const {
    // The lower half lies outside of the window.
    const VRect ellipse(area.x, area.y, area.width, 2 * area.height);
    const VPoint center(area.x + area.width / 2, area.y + area.height);
    const VPoint left = FindNeedle(center, std::numbers::pi, area, font);
    canvas.DrawArc(ellipse, FindNeedle(center, 0, area, font), left, false);
    if (fraction > 0)
        canvas.DrawPie(ellipse, FindNeedle(center, std::numbers::pi * (1 - fraction), area, font),
                       left);
}

void VGauge::DrawFullCircle(double fraction, VCanvas& canvas, const VRect& area,
                            const VFont& font) const {
    canvas.SetPen(VPen(GetBackColor(true)));
    const VPoint center(area.x + area.width / 2, area.y + area.height / 2);
    canvas.DrawEllipse(area, false);
    if (fraction > 0)
        canvas.DrawPie(area,
                       FindNeedle(center, std::numbers::pi * (0.5 - 2 * fraction), area, font),
                       FindNeedle(center, std::numbers::pi * 0.5, area, font));
}

// The text takes the colour of what is filled where it isn't, and that of the background where it
// is.
void VGauge::DrawPercentage(VCanvas& canvas, const VRect& area, const VFont& font) const {
    VString text;
    text.Sprintf("%d%%", GetShare(100));
    VCanvas letters(canvas, true);
    letters.SetFont(font);
    VRect size;
    letters.CalculateTextRectangle(size, text.GetAnsiText());
    letters.SetBitmap(VBitmap(letters.GetHandle(), size.width, size.height));  // in black and white
    const VRect whole(0, 0, size.width, size.height);
    letters.FillRectangle(whole, &VBrush::GetWhiteBrush());
    letters.DrawText(whole, text.GetAnsiText(), -1, DT_NOPREFIX);

    VColor difference;
    difference.SetRGB(GetBackColor(true).GetRGB() ^ fFillColor.GetRGB());
    canvas.SetTextColor(difference);
    canvas.SetBackColor(VColorValue::Black);
    canvas.DrawFromCanvas(VRect((area.width - size.width) / 2, (area.height - size.height) / 2,
                                size.width, size.height),
                          letters, SRCINVERT);
}
