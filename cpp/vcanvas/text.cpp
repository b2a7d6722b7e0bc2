#include <cstring>

#include "varray.h"
#include "vcanvas.h"
#include "wingdi.h"
#include "winuser.h"

static int LengthOf(const char* text, int length) {
    return length == -1 ? static_cast<int>(std::strlen(text)) : length;
}

bool VCanvas::DrawText(const VPoint& point, const char* text, int length, VRect* result,
                       int extraSpacing) {
    constexpr int kFailure = INT32_MIN;
    const HDC dc = GetHandle();
    if (!dc || !text)
        return false;
    const int previous = extraSpacing > 0 ? ::SetTextCharacterExtra(dc, extraSpacing) : 0;
    if (previous == kFailure)
        return false;
    length = LengthOf(text, length);
    bool isDone;
    if (result) {
        SIZE size = {};
        isDone = ::GetTextExtentPoint32(dc, text, length, &size);
        *result = {point.x, point.y, size.cx, size.cy};
    } else {
        isDone = ::TextOut(dc, point.x, point.y, text, length);
    }
    ::SetTextCharacterExtra(dc, previous);
    return isDone;
}

bool VCanvas::DrawText(const char* text, int length, VRect* result, int extraSpacing) {
    return DrawText(GetDrawPosition(), text, length, result, extraSpacing);
}

bool VCanvas::DrawText(const VRect& rect, const char* text, int length, unsigned long flags,
                       VRect* result) {
    if (!GetHandle() || !text)
        return false;
    RECT area = rect.GetRECT();
    if (!result)
        return ::DrawText(GetHandle(), text, length, &area, flags);
    // A distance of tab stops in the flags stands where DT_CALCRECT and others have to be.
    DRAWTEXTPARAMS parameters{sizeof parameters, HIBYTE(flags), 0, 0, 0};
    if (flags & DT_TABSTOP)
        flags &= ~0xFF00ul;
    const bool isDone =
        ::DrawTextEx(GetHandle(), text, length, &area, flags | DT_CALCRECT, &parameters);
    *result = area;
    return isDone;
}

bool VCanvas::DrawText(const VPoint& point, const char* text, int length, unsigned int options,
                       VRect clip, VArray<int>* spacing, VRect* result) {
    const HDC dc = GetHandle();
    if (!dc || !text)
        return false;
    length = LengthOf(text, length);
    SIZE size = {};
    if (result) {
        int* ends = spacing ? spacing->Lock(length) : nullptr;
        const bool isDone = ::GetTextExtentExPoint(dc, text, length, 0, nullptr, ends, &size);
        *result = {point.x, point.y, size.cx, size.cy};
        return isDone;
    }
    const RECT area = clip.GetRECT();
    if (!spacing)
        return ::ExtTextOut(dc, point.x, point.y, options, &area, text, length, nullptr);

    VArray<int> distances;
    int* distance = distances.Lock(length);
    if (!distance || !::GetTextExtentExPoint(dc, text, length, 0, nullptr, distance, &size))
        return false;
    for (int i = length - 1; i > 0; i--)
        distance[i] -= distance[i - 1];
    std::copy_n(spacing->begin(), std::min(length, spacing->GetCount()), distance);
    return ::ExtTextOut(dc, point.x, point.y, options, &area, text, length, distance);
}

bool VCanvas::CalculateTextRectangle(VRect& result, const char* text, int length) const {
    if (!GetHandle() || !text)
        return false;
    SIZE size = {};
    const bool isDone = ::GetTextExtentPoint32(GetHandle(), text, LengthOf(text, length), &size);
    result = {0, 0, size.cx, size.cy};
    return isDone;
}

int VCanvas::CalculateWrapLength(int maxExtent, const char* text, int length, int* extents) const {
    if (!GetHandle() || !text)
        return 0;
    int fit = 0;
    SIZE size;
    ::GetTextExtentExPoint(GetHandle(), text, LengthOf(text, length), maxExtent, &fit, extents,
                           &size);
    return fit;
}

VTextMetrics VCanvas::GetTextMetrics() const {
    TEXTMETRIC metrics = {};
    if (GetHandle())
        ::GetTextMetrics(GetHandle(), &metrics);
    return {metrics.tmHeight,          metrics.tmAscent,          metrics.tmDescent,
            metrics.tmInternalLeading, metrics.tmExternalLeading, metrics.tmAveCharWidth,
            metrics.tmMaxCharWidth};
}
