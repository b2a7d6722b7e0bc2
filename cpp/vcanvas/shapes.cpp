#include "vbrush.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vvalues/points.h"
#include "wingdi.h"
#include "winuser.h"

namespace {

// Draws without filling, and brings the brush back.
class Hollow {
public:
    Hollow(HDC dc, bool fill)
        : fContext(dc), fBrush(fill ? nullptr : ::SelectObject(dc, ::GetStockObject(NULL_BRUSH))) {}
    Hollow(const Hollow&) = delete;
    Hollow& operator=(const Hollow&) = delete;
    ~Hollow() {
        if (fBrush)
            ::SelectObject(fContext, fBrush);
    }

private:
    const HDC fContext;
    const HGDIOBJ fBrush;
};

}  // namespace

bool VCanvas::DrawLine(const VPoint& to) {
    return GetHandle() && ::LineTo(GetHandle(), to.x, to.y);
}

bool VCanvas::DrawLine(const VPoint& from, const VPoint& to) {
    SetDrawPosition(from);
    return DrawLine(to);
}

bool VCanvas::DrawLines(const VPoint* points, int count, bool fromCurrent) {
    if (!GetHandle())
        return false;
    return fromCurrent ? ::PolylineTo(GetHandle(), VGetPOINTs(points), count)
                       : ::Polyline(GetHandle(), VGetPOINTs(points), count);
}

bool VCanvas::DrawBezierCurves(const VPoint* points, int count, bool fromCurrent) {
    if (!GetHandle())
        return false;
    return fromCurrent ? ::PolyBezierTo(GetHandle(), VGetPOINTs(points), count)
                       : ::PolyBezier(GetHandle(), VGetPOINTs(points), count);
}

bool VCanvas::DrawArc(const VRect& rect, const VPoint& start, const VPoint& end,
                      bool updatePosition) {
    const RECT r = rect.GetRECT();
    const auto draw = updatePosition ? ::ArcTo : ::Arc;
    return GetHandle() &&
           draw(GetHandle(), r.left, r.top, r.right, r.bottom, start.x, start.y, end.x, end.y);
}

bool VCanvas::DrawPie(const VRect& rect, const VPoint& start, const VPoint& end) {
    const RECT r = rect.GetRECT();
    return GetHandle() &&
           ::Pie(GetHandle(), r.left, r.top, r.right, r.bottom, start.x, start.y, end.x, end.y);
}

bool VCanvas::DrawChord(const VRect& rect, const VPoint& start, const VPoint& end) {
    const RECT r = rect.GetRECT();
    return GetHandle() &&
           ::Chord(GetHandle(), r.left, r.top, r.right, r.bottom, start.x, start.y, end.x, end.y);
}

bool VCanvas::DrawRectangle(const VRect& rect, bool fill) {
    const RECT r = rect.GetRECT();
    const Hollow hollow(GetHandle(), fill);
    return GetHandle() && ::Rectangle(GetHandle(), r.left, r.top, r.right, r.bottom);
}

bool VCanvas::DrawEllipse(const VRect& rect, bool fill) {
    const RECT r = rect.GetRECT();
    const Hollow hollow(GetHandle(), fill);
    return GetHandle() && ::Ellipse(GetHandle(), r.left, r.top, r.right, r.bottom);
}

bool VCanvas::DrawRoundRectangle(const VRect& rect, int ellipseWidth, int ellipseHeight,
                                 bool fill) {
    const RECT r = rect.GetRECT();
    const Hollow hollow(GetHandle(), fill);
    return GetHandle() &&
           ::RoundRect(GetHandle(), r.left, r.top, r.right, r.bottom, ellipseWidth, ellipseHeight);
}

bool VCanvas::DrawPolygon(const VPoint* points, int count) {
    return GetHandle() && ::Polygon(GetHandle(), VGetPOINTs(points), count);
}

bool VCanvas::DrawPolygons(const VPoint* points, const int* counts, int polygons) {
    return GetHandle() && ::PolyPolygon(GetHandle(), VGetPOINTs(points), counts, polygons);
}

bool VCanvas::DrawFocusRectangle(const VRect& rect) {
    const RECT r = rect.GetRECT();
    return GetHandle() && ::DrawFocusRect(GetHandle(), &r);
}

bool VCanvas::FillRectangle(const VRect& rect, const VBrush* brush) {
    const RECT r = rect.GetRECT();
    return GetHandle() && ::FillRect(GetHandle(), &r, (brush ? *brush : GetBrush()).GetHandle());
}

bool VCanvas::FrameRectangle(const VRect& rect, const VBrush* brush) {
    const RECT r = rect.GetRECT();
    return GetHandle() && ::FrameRect(GetHandle(), &r, (brush ? *brush : GetBrush()).GetHandle());
}

bool VCanvas::InvertRectangle(const VRect& rect) {
    const RECT r = rect.GetRECT();
    return GetHandle() && ::InvertRect(GetHandle(), &r);
}

bool VCanvas::FillRegion(const VRegion& region, const VBrush* brush) {
    return GetHandle() &&
           ::FillRgn(GetHandle(), region.GetHandle(), (brush ? *brush : GetBrush()).GetHandle());
}

bool VCanvas::FrameRegion(const VRegion& region, const VBrush* brush, int width, int height) {
    return GetHandle() && ::FrameRgn(GetHandle(), region.GetHandle(),
                                     (brush ? *brush : GetBrush()).GetHandle(), width, height);
}

bool VCanvas::PaintRegion(const VRegion& region) {
    return GetHandle() && ::PaintRgn(GetHandle(), region.GetHandle());
}

bool VCanvas::InvertRegion(const VRegion& region) {
    return GetHandle() && ::InvertRgn(GetHandle(), region.GetHandle());
}

bool VCanvas::FloodFill(const VPoint& point, const VColor& color, VFloodFillTypes type) {
    return GetHandle() && ::ExtFloodFill(GetHandle(), point.x, point.y, color.GetRGB(), type);
}

VRect VCanvas::GetClippingRectangle() const {
    RECT box = {};
    if (GetHandle())
        ::GetClipBox(GetHandle(), &box);
    return box;
}

bool VCanvas::SetClippingRectangle(const VRect& rect) {
    const VRegion region(rect);
    return GetHandle() && region.GetHandle() &&
           ::SelectClipRgn(GetHandle(), region.GetHandle()) != ERROR;
}

bool VCanvas::SetPixel(VPoint point, VColor& color, bool fast) {
    if (!GetHandle())
        return false;
    if (fast)
        return ::SetPixelV(GetHandle(), point.x, point.y, color.GetRGB());
    const COLORREF drawn = ::SetPixel(GetHandle(), point.x, point.y, color.GetRGB());
    color.SetRGB(drawn);
    return drawn != CLR_INVALID;
}

VColor VCanvas::GetPixel(VPoint point) const {
    VColor color;
    const COLORREF pixel = GetHandle() ? ::GetPixel(GetHandle(), point.x, point.y) : CLR_INVALID;
    if (pixel != CLR_INVALID)
        color.SetRGB(pixel);
    return color;
}
