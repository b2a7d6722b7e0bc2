// Palettes: the colours that bitmaps of 256 or fewer were made with.
#pragma once

#include "vforward.h"
#include "vgdi.h"

#pragma GCC visibility push(default)

using VPaletteHandle = HPALETTE;

// Each Create replaces what the palette was and answers whether it has a handle now.
class VPalette : public VObject {
    VCLASS(VPalette, VObject)
public:
    VPalette() = default;
    explicit VPalette(const VArray<VColor>& colors) { Create(colors); }
    explicit VPalette(VPaletteHandle handle, bool owns) { Create(handle, owns); }

    bool Create(const VPalette& other);
    // Keeps the colours as they are now.
    bool Create(const VArray<VColor>& colors);
    // An owned handle is deleted with the last copy of the palette.
    bool Create(VPaletteHandle handle, bool owns);
    void Clear();

    VPaletteHandle GetHandle() const { return static_cast<VPaletteHandle>(fHandle.Get()); }
    bool operator==(const VPalette& other) const { return fHandle == other.fHandle; }

    static bool IsValidHandle(VPaletteHandle handle, bool nullAllowed);

    static const VPalette& GetNullPalette();

private:
    VGDIHandle fHandle;
};

#pragma GCC visibility pop
