// Drawings to look at, and to compare with what is stored as tests/pictures/NAME.png. One that
// differs is saved as NAME.png in the folder where the test runs: look at it, and store it if it is
// right.
#pragma once

#include <gtest/gtest.h>
#include <png.h>

#include <filesystem>
#include <string>
#include <vector>

#include "stored.h"
#include "windows.h"

// A memory context that draws on a bitmap of its own, white at first.
class Drawing {
public:
    Drawing(int width, int height, bool monochrome = false)
        : fWidth(width), fHeight(height),
          fBitmap(CreateBitmap(width, height, 1, monochrome ? 1 : 32, nullptr)),
          fContext(CreateCompatibleDC(nullptr)), fFirst(SelectObject(fContext, fBitmap)) {
        PatBlt(fContext, 0, 0, width, height, WHITENESS);
    }
    Drawing(const Drawing&) = delete;
    Drawing& operator=(const Drawing&) = delete;
    ~Drawing() {
        SelectObject(fContext, fFirst);
        DeleteDC(fContext);
        DeleteObject(fBitmap);
    }

    operator HDC() const { return fContext; }
    HBITMAP GetBitmap() const { return fBitmap; }

    // All pixels as 0xRRGGBB, row by row.
    std::vector<uint32_t> GetPixels() const {
        std::vector<uint32_t> pixels(size_t(fWidth) * fHeight);
        BITMAPINFO info{{sizeof(BITMAPINFOHEADER), fWidth, -fHeight, 1, 32}, {}};
        GetDIBits(fContext, fBitmap, 0, fHeight, pixels.data(), &info, DIB_RGB_COLORS);
        return pixels;
    }

    // A line for each row: '.' is white, '#' black and '+' any other colour.
    std::string GetText() const {
        std::string text;
        for (uint32_t pixel : GetPixels()) {
            text += pixel == 0xFFFFFF ? '.' : pixel ? '+' : '#';
            if (text.size() % (fWidth + 1) == size_t(fWidth))
                text += '\n';
        }
        return text;
    }

    bool IsStoredAs(const std::string& name) const {
        const auto stored = std::filesystem::path(PICTURES) / (name + ".png");
        if (Load(stored, fWidth, fHeight) == GetPixels())
            return true;
        const auto drawn = std::filesystem::absolute(name + ".png");
        Save(drawn);
        ADD_FAILURE() << drawn << " differs from " << stored;
        return false;
    }

    void Save(const std::filesystem::path& path) const {
        std::vector<png_byte> components;
        for (uint32_t pixel : GetPixels())
            for (int shift : {16, 8, 0})
                components.push_back(static_cast<png_byte>(pixel >> shift));
        png_image image{.version = PNG_IMAGE_VERSION,
                        .width = png_uint_32(fWidth),
                        .height = png_uint_32(fHeight),
                        .format = PNG_FORMAT_RGB};
        png_image_write_to_file(&image, path.c_str(), 0, components.data(), 0, nullptr);
    }

    // The pixels of a file, if it has that size.
    static std::vector<uint32_t> Load(const std::filesystem::path& path, int width, int height) {
        png_image image{.version = PNG_IMAGE_VERSION};
        if (!png_image_begin_read_from_file(&image, path.c_str()))
            return {};
        image.format = PNG_FORMAT_RGB;
        std::vector<png_byte> components(PNG_IMAGE_SIZE(image));
        png_image_finish_read(&image, nullptr, components.data(), 0, nullptr);
        std::vector<uint32_t> pixels;
        if (image.width == png_uint_32(width) && image.height == png_uint_32(height))
            for (size_t i = 0; i < components.size(); i += 3)
                pixels.push_back(components[i] << 16 | components[i + 1] << 8 | components[i + 2]);
        return pixels;
    }

private:
    const int fWidth;
    const int fHeight;
    const HBITMAP fBitmap;
    const HDC fContext;
    const HGDIOBJ fFirst;
};
