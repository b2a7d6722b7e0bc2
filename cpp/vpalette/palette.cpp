#include "vpalette.h"

#include <cstddef>
#include <memory>
#include <new>

#include "varray.h"
#include "vcolor.h"
#include "winbase.h"
#include "wingdi.h"

static HPALETTE MakePalette(const VArray<VColor>& colors) {
    constexpr int kVersion = 0x300;
    constexpr int kMostEntries = 0xFFFF;
    const int count = colors.GetCount();
    if (count < 1 || count > kMostEntries)
        return nullptr;
    const size_t size = offsetof(LOGPALETTE, palPalEntry) + count * sizeof(PALETTEENTRY);
    std::unique_ptr<std::byte[]> block(new (std::nothrow) std::byte[size]);
    if (!block)
        return nullptr;
    auto* description = new (block.get())
        LOGPALETTE{.palVersion = kVersion, .palNumEntries = static_cast<WORD>(count)};
    PALETTEENTRY* entry = description->palPalEntry;
    for (const VColor& color : colors)
        *entry++ = {color.GetRed(), color.GetGreen(), color.GetBlue(), 0};
    return ::CreatePalette(description);
}

bool VPalette::Create(const VPalette& other) {
    *this = other;
    return GetHandle();
}

bool VPalette::Create(const VArray<VColor>& colors) {
    return Create(MakePalette(colors), true);
}

bool VPalette::Create(VPaletteHandle handle, bool owns) {
    fHandle = VGDIHandle(handle, owns);
    return GetHandle();
}

void VPalette::Clear() {
    fHandle = {};
}

bool VPalette::IsValidHandle(VPaletteHandle handle, bool nullAllowed) {
    if (!handle)
        return nullAllowed;
    const HDC memory = ::CreateCompatibleDC(nullptr);
    const bool isSelectable = !memory || ::SelectPalette(memory, handle, false);
    ::DeleteDC(memory);
    ::SetLastError(0);
    return isSelectable;
}

const VPalette& VPalette::GetNullPalette() {
    static const VPalette& palette = *new VPalette;
    return palette;
}
