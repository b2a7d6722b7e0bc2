#include "screen/picture.h"

#include <png.h>

#include <algorithm>

namespace platform {

RECT Clipped(RECT rectangle, const PixelRows& rows) {
    return {std::max(rectangle.left, 0), std::max(rectangle.top, 0),
            std::min(rectangle.right, rows.width), std::min(rectangle.bottom, rows.height)};
}

bool SavePicture(const PixelRows& rows, const std::string& path) {
    std::vector<uint8_t> colors;
    colors.reserve(size_t(rows.width) * rows.height * 3);
    for (int y = 0; y < rows.height; y++) {
        const uint32_t* row = rows.pixels + size_t(y) * rows.stride;
        for (int x = 0; x < rows.width; x++)
            colors.insert(colors.end(),
                          {uint8_t(row[x] >> 16), uint8_t(row[x] >> 8), uint8_t(row[x])});
    }

    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    image.width = rows.width;
    image.height = rows.height;
    image.format = PNG_FORMAT_RGB;
    return png_image_write_to_file(&image, path.c_str(), false, colors.data(), 0, nullptr);
}

}  // namespace platform
