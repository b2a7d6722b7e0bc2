// Bitmaps: pictures that are drawn on canvases and shown by controls. They are passed by value.
//
//     VBitmap photograph("C:\\pictures\\house.bmp", false);  // a BMP file, in its colours
//     VBitmap logo(VResourceID("LOGO"));                    // LOGO BITMAP "logo.bmp" in resources
//     canvas.DrawBitmap(logo, VRect(10, 10, 0, 0), false, SRCCOPY);
#pragma once

#include "vforward.h"
#include "vresourceid.h"
#include "vvalues.h"

#pragma GCC visibility push(default)

class VBitmapReference;
class VDIB;

// The pictures that the system has for its own controls.
enum class VStockBitmap : int {
    Close,
    UpArrow,
    DownArrow,
    LeftArrow,
    RightArrow,
    Reduce,
    Zoom,
    Restore,
    Combo,
    MenuArrow,
    Size,
    Check,
    CheckBoxes,
    ButtonCorners,
    ButtonSize,
    UpArrowPressed,
    DownArrowPressed,
    LeftArrowPressed,
    RightArrowPressed,
    ReducePressed,
    ZoomPressed,
    RestorePressed,
    UpArrowInactive,
    DownArrowInactive,
    LeftArrowInactive,
    RightArrowInactive,
};

// Copies share the pixels. Each Create replaces what the bitmap was and answers whether there is a
// picture now. Images and icons get the format of a context when one is given, otherwise that of
// the screen.
class VBitmap : public VObject {
    VCLASS(VBitmap, VObject)
public:
    VBitmap() = default;
    VBitmap(const VBitmap& source, unsigned int width = 0, unsigned int height = 0,
            bool copy = false)
        : VObject(source) {
        Create(source, width, height, copy);
    }
    explicit VBitmap(const VResourceID& id, HINSTANCE module = nullptr) {
        Create(id, module, nullptr);
    }
    explicit VBitmap(VStockBitmap stock) { Create(stock); }
    VBitmap(const char* moduleFile, const VResourceID& id, bool asDataFile) {
        Create(moduleFile, id, asDataFile, nullptr);
    }
    VBitmap(const char* path, bool monochrome) { Create(path, monochrome, nullptr); }
    explicit VBitmap(const VBuffer& image) { Create(image); }
    VBitmap(HBITMAP handle, bool owns) { Create(handle, owns); }
    VBitmap(HDC dc, unsigned int width, unsigned int height) { Create(dc, width, height); }
    VBitmap(unsigned int width, unsigned int height, unsigned int planes,
            unsigned int bitsPerPixel) {
        Create(width, height, planes, bitsPerPixel);
    }
    VBitmap(const VIcon& icon, VCanvas* canvas, const VPoint& point = {}) {
        Create(icon, canvas, point);
    }
    VBitmap(const VIcon& icon, const VColor* background) { Create(icon, background, nullptr); }
    ~VBitmap() override { Clear(); }

    // Shares the other bitmap's picture. It is copied when that is asked for, or when both sides of
    // another size are given; the copy is stretched to what is given.
    bool Create(const VBitmap& source, unsigned int width, unsigned int height, bool copy);

    // From the program's resources when there is no module, or from those of another file.
    bool Create(const VResourceID& id, HINSTANCE module, HDC dc);
    bool Create(const char* moduleFile, const VResourceID& id, bool asDataFile, HDC dc);
    bool Create(VStockBitmap stock);

    // From a BMP file or its bytes; the context has no effect. Those with newer headers than
    // BITMAPINFOHEADER, as for colour spaces, or with rows from the top can't be read. The resource
    // compiler shortens such headers.
    bool Create(const char* path, bool monochrome, HDC dc);
    bool Create(const VBuffer& image);

    // An owned handle is deleted with the last copy of the bitmap.
    bool Create(HBITMAP handle, bool owns);

    // Without a picture yet: in the format of the context, which can't be null, or in one of its
    // own.
    bool Create(HDC dc, unsigned int width, unsigned int height);
    bool Create(unsigned int width, unsigned int height, unsigned int planes,
                unsigned int bitsPerPixel);

    // An icon, over that part of the canvas that starts at the point, or over a colour. Without a
    // canvas there is no picture; without a colour the background is light gray.
    bool Create(const VIcon& icon, VCanvas* canvas, const VPoint& point = {});
    bool Create(const VIcon& icon, const VColor* background, HDC dc);

    VBitmap& operator=(const VBitmap& other) {
        Create(other, 0, 0, false);
        return *this;
    }
    VBitmap& operator=(VStockBitmap stock) {
        Create(stock);
        return *this;
    }
    bool Clear();

    HBITMAP GetHandle() const;
    bool GetValid() const { return GetHandle(); }
    bool operator==(const VBitmap& other) const { return GetHandle() == other.GetHandle(); }

    // The size as it was when the bitmap was made, or when GetWidthHeight read it again.
    unsigned int GetWidth() const;
    unsigned int GetHeight() const;
    bool GetWidthHeight();

    // Replaces one colour by another, for all copies. False for black and white bitmaps.
    bool MapColor(const VColor& from, const VColor& to);

    // Write a BMP image with so many bits for each pixel; 0 stands for those it was loaded with, or
    // more if its colours need them. With fewer than they need, it gets the nearest ones.
    bool Save(const VFilePath& path, unsigned int bitCount, HDC dc = nullptr) const;
    bool Save(VBuffer& image, unsigned int bitCount, HDC dc = nullptr) const;

    // The colours that the bitmap was loaded with, if there were between 17 and 256, or those that
    // MakePalette found in it.
    VPalette GetPalette() const;
    bool MakePalette(HDC dc = nullptr);

    // The bits for each pixel of the image that it was loaded from, otherwise 0.
    unsigned int GetOriginalBitCount() const;

    // Leaves the handle to the caller, who deletes it; a shared picture is copied first.
    bool DetachHandle();
    bool GetHandleDetached() const;

    static bool IsValidHandle(HBITMAP handle, bool nullAllowed);
    static const VBitmap& GetNullBitmap();

private:
    // Makes the bitmap one of a new handle. Null when there is no memory.
    VBitmapReference* Renew(HBITMAP handle, bool owns);
    // Makes it one of an image; without an image there is no picture.
    bool Take(const VDIB* image, HDC dc, bool monochrome);
    bool Read(const VBuffer& file, bool monochrome);

    VBitmapReference* fReference = nullptr;
};

#pragma GCC visibility pop
