#pragma once

#include "vgdi/cache.h"
#include "vpalette.h"

// What copies of a bitmap share.
class VBitmapReference final : public VReferenceObject {
public:
    static constexpr VGDICache::Kind kKind = VGDICache::kBitmap;
    ~VBitmapReference() override { Release(); }

    HBITMAP handle = nullptr;
    bool owns = false;
    unsigned int width = 0;
    unsigned int height = 0;
    unsigned int originalBitCount = 0;
    VPalette palette;

private:
    void Release();
    void DeleteSelf() override;
};
