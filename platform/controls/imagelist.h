#pragma once

#include <array>
#include <vector>

#include "commctrl.h"
#include "gdi/icon.h"

namespace platform {

// Pictures of one size. Each is kept as an icon that never changes, so that lists, icons and drags
// can share it.
class ImageList : public Object {
public:
    static constexpr Kind kKind = Kind::ImageList;
    using Images = std::vector<Ref<Icon>>;

    ImageList(SIZE size, bool hasMasks) : Object(kKind), hasMasks(hasMasks), fSize(size) {}
    ~ImageList() override { DropBitmaps(); }

    SIZE GetSize() const { return fSize; }
    int GetCount() const { return static_cast<int>(fImages.size()); }

    // Null with ERROR_INVALID_PARAMETER when there is no such image.
    Ref<Icon> Get(int index) const;

    // The upper left part of an image, with what a style adds to it, and on a background unless
    // that is CLR_NONE.
    Ref<Icon> Render(int index, SIZE part, UINT style, COLORREF blend, COLORREF background) const;

    // As many images as lie side by side in a picture; none, with an error code, on failure.
    Images Cut(const Surface& picture, const Surface* mask) const;

    // Both return the index of the first image; -1 when there are none, or none to replace.
    int Add(const Images& images);
    int Replace(int index, const Ref<Icon>& image);

    bool Remove(int index);
    void Clear(SIZE size);
    bool SetOverlay(int index, int overlay);

    bool GetInfo(int index, IMAGEINFO& info);

    const bool hasMasks;
    COLORREF backColor = CLR_NONE;

private:
    void DropBitmaps();

    SIZE fSize;
    Images fImages;
    std::array<int, 4> fOverlays{-1, -1, -1, -1};
    HBITMAP fPictures = nullptr;  // all in one, made when somebody asks for them
    HBITMAP fMasks = nullptr;
};

}  // namespace platform
