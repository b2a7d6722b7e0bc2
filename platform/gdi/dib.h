// Images as files and resources hold them: a header with the colours, and rows of pixels.
#pragma once

#include <optional>

#include "gdi/surface.h"
#include "kernel/reader.h"
#include "wingdi.h"

namespace platform {

// A BITMAPINFO with room for all colours.
struct ImageInfo {
    BITMAPINFOHEADER header{};
    RGBQUAD colors[256]{};

    const BITMAPINFO& Get() const { return reinterpret_cast<const BITMAPINFO&>(*this); }

    // Whether it has no other colours than black and white.
    bool IsBlackAndWhite() const;
};

// Reads what comes before the rows. Nothing when it makes no sense, or the rows are compressed.
std::optional<ImageInfo> ReadImageInfo(Reader& reader);

// Reads the rows; empty when they aren't all there.
Surface ReadImageRows(Reader& reader, const ImageInfo& info);

}  // namespace platform
