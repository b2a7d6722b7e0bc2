#include "vbrush.h"

#include <array>

#include "vbitmap.h"
#include "vcolor/systemcolor.h"
#include "wingdi.h"
#include "winuser.h"

namespace {

// Made together, on first use, and kept for good: windows hold on to them.
HBRUSH GetNamedBrush(VColorValue value) {
    constexpr int kFirst = static_cast<int>(VColorValue::Red);
    constexpr int kCount = static_cast<int>(VColorValue::DarkCyan) - kFirst + 1;
    static const std::array<HBRUSH, kCount> brushes = [] {
        std::array<HBRUSH, kCount> made;
        for (int i = 0; i < kCount; i++)
            made[i] = ::CreateSolidBrush(VColor(static_cast<VColorValue>(kFirst + i)).GetRGB());
        return made;
    }();
    return brushes[static_cast<int>(value) - kFirst];
}

HBRUSH GetStockBrush(VBStockBrush stock) {
    return static_cast<HBRUSH>(::GetStockObject(static_cast<int>(stock)));
}

HBRUSH GetSharedBrush(VColorValue value) {
    switch (value) {
    case VColorValue::Black: return GetStockBrush(VBStockBrush::Black);
    case VColorValue::White: return GetStockBrush(VBStockBrush::White);
    case VColorValue::Gray:  // darker than the colour; applications were drawn with it
        return GetStockBrush(VBStockBrush::DarkGray);
    case VColorValue::LightGray: return GetStockBrush(VBStockBrush::LightGray);
    case VColorValue::None:
    case VColorValue::Inherited: return GetStockBrush(VBStockBrush::Invisible);
    default:
        const int index = VGetSystemColorIndex(value);
        return index >= 0 ? ::GetSysColorBrush(index) : GetNamedBrush(value);
    }
}

}  // namespace

bool VBrush::Create(const VBrush& other) {
    *this = other;
    return GetHandle();
}

bool VBrush::Create(VBStockBrush stock) {
    const bool isKnown = stock >= VBStockBrush::White && stock <= VBStockBrush::Invisible;
    return Create(isKnown ? GetStockBrush(stock) : nullptr, false);
}

bool VBrush::Create(HBRUSH handle, bool owns) {
    fHandle = VGDIHandle(handle, owns);
    return GetHandle();
}

bool VBrush::Create(const VColor& color, VBrushPattern pattern) {
    if (pattern >= VBrushPattern::Horizontal)
        return Create(::CreateHatchBrush(static_cast<int>(pattern), color.GetRGB()), true);
    if (color.GetColorValue() == VColorValue::Explicit)
        return Create(::CreateSolidBrush(color.GetRGB()), true);
    return Create(GetSharedBrush(color.GetColorValue()), false);
}

bool VBrush::Create(const VBitmap& bitmap) {
    return Create(::CreatePatternBrush(bitmap.GetHandle()), true);
}

bool VBrush::Clear() {
    fHandle = {};
    return true;
}

const VBrush& VBrush::GetNullBrush() {
    static const VBrush& brush = *new VBrush;
    return brush;
}

const VBrush& VBrush::GetInvisibleBrush() {
    static const VBrush& brush = *new VBrush(VBStockBrush::Invisible);
    return brush;
}

const VBrush& VBrush::GetWhiteBrush() {
    static const VBrush& brush = *new VBrush(VBStockBrush::White);
    return brush;
}

const VBrush& VBrush::GetBlackBrush() {
    static const VBrush& brush = *new VBrush(VBStockBrush::Black);
    return brush;
}
