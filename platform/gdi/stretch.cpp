#include "gdi/stretch.h"

#include <algorithm>
#include <array>
#include <vector>

#include "wingdi.h"

namespace platform {
namespace {

// The pixels of the source, from first up to end, that make one pixel of the result. None do where
// the source has ended.
struct Range {
    int first;
    int end;
};

std::vector<Range> GetRanges(int from, int fromEnd, int to, int toEnd, int wanted, int wantedEnd,
                             int sourceSize) {
    const bool isTurned = (from > fromEnd) != (to > toEnd);
    const int64_t start = std::min(from, fromEnd), length = std::abs(fromEnd - from);
    const int64_t size = std::abs(toEnd - to);
    std::vector<Range> ranges;
    for (int place = wanted; place < wantedEnd; ++place) {
        int64_t step = place - std::min(to, toEnd);
        if (isTurned)
            step = size - 1 - step;
        const int64_t first = start + step * length / size;
        const int64_t end = std::max(start + (step + 1) * length / size, first + 1);
        ranges.push_back({static_cast<int>(std::clamp<int64_t>(first, 0, sourceSize)),
                          static_cast<int>(std::clamp<int64_t>(end, 0, sourceSize))});
    }
    return ranges;
}

uint32_t Combine(const Surface& source, Range x, Range y, int mode) {
    if (x.first == x.end || y.first == y.end)
        return kBlack;
    uint32_t result = source.GetRow(y.first)[x.first];
    if (mode == COLORONCOLOR || (x.end - x.first == 1 && y.end - y.first == 1))
        return result;

    std::array<uint64_t, 3> sums{};
    for (int row = y.first; row < y.end; ++row)
        for (int column = x.first; column < x.end; ++column) {
            const uint32_t pixel = source.GetRow(row)[column];
            if (mode == BLACKONWHITE)
                result &= pixel;
            else if (mode == WHITEONBLACK)
                result |= pixel;
            for (int i = 0; i < 3; ++i)
                sums[i] += pixel >> 8 * i & 0xFF;
        }
    if (mode != HALFTONE)
        return result;
    const uint64_t count = uint64_t(x.end - x.first) * (y.end - y.first);
    auto average = [&](int i) { return static_cast<uint32_t>((sums[i] + count / 2) / count); };
    result = average(0) | average(1) << 8 | average(2) << 16;
    return source.IsMonochrome() ? MonochromePixel(result) : result;
}

}  // namespace

Surface Stretch(const Surface& source, const RECT& from, const RECT& to, const RECT& wanted,
                int mode) {
    Surface result(wanted.right - wanted.left, wanted.bottom - wanted.top, source.IsMonochrome());
    if (!result)
        return result;
    const auto columns = GetRanges(from.left, from.right, to.left, to.right, wanted.left,
                                   wanted.right, source.GetWidth());
    const auto rows = GetRanges(from.top, from.bottom, to.top, to.bottom, wanted.top, wanted.bottom,
                                source.GetHeight());
    for (int y = 0; y < result.GetHeight(); ++y)
        for (int x = 0; x < result.GetWidth(); ++x)
            result.GetRow(y)[x] = Combine(source, columns[x], rows[y], mode);
    return result;
}

Surface Resized(const Surface& source, SIZE size) {
    const RECT all{0, 0, size.cx, size.cy};
    return Stretch(source, source.GetBounds(), all, all, COLORONCOLOR);
}

Surface Coarse(const Surface& source) {
    const int scale = source.GetScale();
    const RECT all{0, 0, source.GetWidth() / scale, source.GetHeight() / scale};
    return Stretch(source, source.GetBounds(), all, all, HALFTONE);
}

}  // namespace platform
