#include "gdi/dc.h"
#include "gdi/stretch.h"

namespace platform {
namespace {

// As Transform::Apply, but edges that are not in order stay so.
RECT ApplyToEdges(const Transform& transform, const RECT& r) {
    const POINT a = transform.Apply(POINT{r.left, r.top});
    const POINT b = transform.Apply(POINT{r.right, r.bottom});
    return {a.x, a.y, b.x, b.y};
}

bool HaveEqualSizes(const RECT& a, const RECT& b) {
    return a.right - a.left == b.right - b.left && a.bottom - a.top == b.bottom - b.top;
}

}  // namespace

bool call::Blit::Perform(DeviceContext& context) const {
    const RECT place = ApplyToEdges(context.ToDevice(), to);
    const RECT area = Ordered(place);
    const Ink ink = context.InkOf(context.GetBrush());
    const uint32_t color = PixelFromColor(context.state.textColor);
    return context.Paint(area, [&](Painter& painter) {
        const RECT wanted = Intersection(area, painter.GetBounds());
        if (IsEmpty(wanted))
            return;
        const uint32_t background =
            PixelFromColor(source->IsMonochrome() ? context.state.backColor : sourceBackground);
        // Either side may have finer pixels than its device.
        const int scale = painter.GetScale();
        const RECT fine = Finer(place, scale), fineFrom = Finer(from, source->GetScale());
        const RECT fineWanted = Finer(wanted, scale);
        if (HaveEqualSizes(fine, fineFrom)) {
            const RECT to = Ordered(fine), first = Ordered(fineFrom);
            const POINT origin{to.left - first.left, to.top - first.top};
            painter.Copy(wanted, {*source, origin, color, background}, ink, rop);
        } else if (Surface stretched =
                       Stretch(*source, fineFrom, fine, fineWanted, context.state.stretchMode)) {
            const POINT origin{fineWanted.left, fineWanted.top};
            painter.Copy(wanted, {stretched, origin, color, background}, ink, rop);
        }
    });
}

}  // namespace platform

using namespace platform;

static BOOL Copy(HDC dc, const RECT& to, HDC sourceDC, const RECT& from, DWORD operation) {
    const Rop rop = RopFromCode(operation);
    if (!NeedsSource(rop))
        return Do(dc, call::Fill{to, nullptr, rop});
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    Ref<DeviceContext> source = FromHandle<DeviceContext>(sourceDC);
    if (!context || !source)
        return FALSE;

    RECT pixels = ApplyToEdges(source->ToDevice(), from);
    const COLORREF background = source->state.backColor;
    auto* bitmap = static_cast<Bitmap*>(source->state.bitmap.object.Get());
    // Recordings know nothing of finer pixels.
    const bool isPlain = context->GetRecording() || context->GetFineness() == 1;
    if (bitmap && bitmap != context->state.bitmap.object.Get()) {
        Surface room;
        const Surface& surface = isPlain ? bitmap->GetPlain(room) : bitmap->surface;
        return context->Do(call::Blit{to, &surface, pixels, background, rop});
    }

    // The pixels of windows can't be held while others are drawn on, and those of the same bitmap
    // may change before they are read.
    RECT area = Ordered(pixels);
    Surface copy = source->Read(area);
    if (isPlain && copy.GetScale() > 1)
        copy = Coarse(copy);
    if (!copy)
        return IsEmpty(area) || Fail(ERROR_INVALID_HANDLE);
    pixels = {pixels.left - area.left, pixels.top - area.top, pixels.right - area.left,
              pixels.bottom - area.top};
    return context->Do(call::Blit{to, &copy, pixels, background, rop});
}

BOOL BitBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
            DWORD operation) {
    return Copy(dc, {x, y, x + width, y + height}, source,
                {sourceX, sourceY, sourceX + width, sourceY + height}, operation);
}

BOOL StretchBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
                int sourceWidth, int sourceHeight, DWORD operation) {
    return Copy(dc, {x, y, x + width, y + height}, source,
                {sourceX, sourceY, sourceX + sourceWidth, sourceY + sourceHeight}, operation);
}
