#include "screen/picture.h"

#include <png.h>

#include <algorithm>

namespace platform {

RECT Clipped(RECT rectangle, const PixelRows& rows) {
    return Intersection(rectangle, {0, 0, rows.width, rows.height});
}

namespace {

// The colours alone, and what the library wants to know of them.
struct Colors {
    explicit Colors(const PixelRows& rows) {
        bytes.reserve(size_t(rows.width) * rows.height * 3);
        for (int y = 0; y < rows.height; y++) {
            const uint32_t* row = rows.pixels + size_t(y) * rows.stride;
            for (int x = 0; x < rows.width; x++)
                bytes.insert(bytes.end(),
                             {uint8_t(row[x] >> 16), uint8_t(row[x] >> 8), uint8_t(row[x])});
        }
        image.version = PNG_IMAGE_VERSION;
        image.width = rows.width;
        image.height = rows.height;
        image.format = PNG_FORMAT_RGB;
    }

    std::vector<uint8_t> bytes;
    png_image image = {};
};

}  // namespace

bool SavePicture(const PixelRows& rows, const std::string& path) {
    Colors colors(rows);
    return png_image_write_to_file(&colors.image, path.c_str(), false, colors.bytes.data(), 0,
                                   nullptr);
}

std::string EncodePicture(const PixelRows& rows) {
    Colors colors(rows);
    colors.image.flags = PNG_IMAGE_FLAG_FAST;
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(colors.image);
    std::string file(size, '\0');
    const bool isDone = png_image_write_to_memory(&colors.image, file.data(), &size, false,
                                                  colors.bytes.data(), 0, nullptr);
    file.resize(isDone ? size : 0);
    return file;
}

Picture DecodePicture(std::string_view file) {
    constexpr uint64_t kMostPixels = 1 << 28;
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, file.data(), file.size()))
        return {};
    image.format = PNG_FORMAT_RGB;
    const png_color white = {255, 255, 255};
    if (uint64_t{image.width} * image.height > kMostPixels) {
        png_image_free(&image);
        return {};
    }
    std::vector<uint8_t> colors(PNG_IMAGE_SIZE(image));
    if (!png_image_finish_read(&image, &white, colors.data(), 0, nullptr))
        return {};
    Picture picture(static_cast<int>(image.width), static_cast<int>(image.height));
    const uint8_t* color = colors.data();
    for (uint32_t& pixel : picture.pixels) {
        pixel = color[0] << 16 | color[1] << 8 | color[2];
        color += 3;
    }
    return picture;
}

}  // namespace platform
