// What handles of drawing objects stand for. Apart from bitmaps and regions, objects never change
// once they are made.
#pragma once

#include <cstring>
#include <vector>

#include "gdi/region.h"
#include "gdi/surface.h"
#include "kernel/handles.h"
#include "wingdi.h"

namespace platform {

// The base of everything that can be selected into a device context, or passed to a single call.
class GdiObject : public Object {
public:
    using Object::Object;

    // What GetObject answers: fills the caller's buffer as far as it reaches and returns the number
    // of bytes; without a buffer, the size that one needs.
    virtual int Describe(void* buffer, int size) const = 0;

    // Stock objects and the brushes of system colours survive DeleteObject.
    bool isPermanent = false;

protected:
    template <class Description>
    static int Answer(const Description& description, void* buffer, int size) {
        if (!buffer)
            return sizeof description;
        if (size < static_cast<int>(sizeof description))
            return Fail<int>(ERROR_INVALID_PARAMETER);
        std::memcpy(buffer, &description, sizeof description);
        return sizeof description;
    }
};

class Pen : public GdiObject {
public:
    static constexpr Kind kKind = Kind::Pen;
    explicit Pen(const LOGPEN& description) : GdiObject(kKind), fDescription(description) {}
    int Describe(void* buffer, int size) const override;

    int GetStyle() const { return static_cast<int>(fDescription.lopnStyle); }
    int GetWidth() const { return fDescription.lopnWidth.x; }
    COLORREF GetColor() const { return fDescription.lopnColor; }

private:
    const LOGPEN fDescription;
};

class Brush : public GdiObject {
public:
    static constexpr Kind kKind = Kind::Brush;
    struct Description {
        UINT style;
        COLORREF color;
        int hatch;
    };
    explicit Brush(const Description& description, Surface pattern = {})
        : GdiObject(kKind), fDescription(description), fPattern(std::move(pattern)) {}
    int Describe(void* buffer, int size) const override;

    UINT GetStyle() const { return fDescription.style; }
    bool IsNull() const { return GetStyle() == BS_NULL; }
    int GetHatch() const { return fDescription.hatch; }
    const Surface& GetPattern() const { return fPattern; }

    // The brushes of system colours follow the user's choice.
    virtual COLORREF GetColor() const { return fDescription.color; }

private:
    const Description fDescription;
    const Surface fPattern;
};

class Palette : public GdiObject {
public:
    static constexpr Kind kKind = Kind::Palette;
    explicit Palette(std::vector<PALETTEENTRY> entries)
        : GdiObject(kKind), fEntries(std::move(entries)) {}
    int Describe(void* buffer, int size) const override;

    const std::vector<PALETTEENTRY>& GetEntries() const { return fEntries; }

private:
    const std::vector<PALETTEENTRY> fEntries;
};

class Bitmap : public GdiObject {
public:
    static constexpr Kind kKind = Kind::Bitmap;
    Bitmap(Surface pixels, int depth)
        : GdiObject(kKind), surface(std::move(pixels)),
          area(RECT{0, 0, surface.GetWidth() / surface.GetScale(),
                    surface.GetHeight() / surface.GetScale()}),
          depth(depth) {}
    int Describe(void* buffer, int size) const override;

    // The pixels as callers count them. Where there are finer ones, which only drawing knows, these
    // are put together in `room`.
    const Surface& GetPlain(Surface& room) const;

    Surface surface;
    const Region area;  // all of it
    const int depth;    // bits per pixel, as callers see them
};

class RegionObject : public GdiObject {
public:
    static constexpr Kind kKind = Kind::Region;
    explicit RegionObject(Region pixels) : GdiObject(kKind), region(std::move(pixels)) {}
    int Describe(void*, int) const override { return 0; }

    Region region;
};

}  // namespace platform
