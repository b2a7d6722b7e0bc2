// Brushes and pens: what canvases fill areas and draw lines with. They are passed by value.
#pragma once

#include "vcolor.h"
#include "vforward.h"
#include "vgdi.h"

#pragma GCC visibility push(default)

enum class VBStockBrush : int { White, LightGray, Gray, DarkGray, Black, Invisible };

enum class VBrushPattern : int {
    Solid = -1,
    Horizontal,
    Vertical,
    DiagonalDown,  // to the right
    DiagonalUp,
    Cross,
    DiagonalCross,
};

enum class VPStockPen : int { White = 6, Black, Invisible };

enum class VPStyle : int { Solid, Dash, Dot, DashDot, DashDotDot };

// Each Create replaces what the brush was and answers whether it has a handle now.
class VBrush : public VObject {
    VCLASS(VBrush, VObject)
public:
    VBrush() = default;
    explicit VBrush(VBStockBrush stock) { Create(stock); }
    explicit VBrush(HBRUSH handle, bool owns) { Create(handle, owns); }
    explicit VBrush(const VColor& color, VBrushPattern pattern = VBrushPattern::Solid) {
        Create(color, pattern);
    }
    explicit VBrush(const VBitmap& bitmap) { Create(bitmap); }

    bool Create(const VBrush& other);
    bool Create(VBStockBrush stock);
    // An owned handle is deleted with the last copy of the brush.
    bool Create(HBRUSH handle, bool owns);
    // Solid brushes of one name share a handle, and those of the system's colours follow the user's
    // choice. What is no colour makes the invisible brush.
    bool Create(const VColor& color, VBrushPattern pattern = VBrushPattern::Solid);
    // Repeats a copy of the bitmap.
    bool Create(const VBitmap& bitmap);
    VBrush& operator=(VBStockBrush stock) {
        Create(stock);
        return *this;
    }
    bool Clear();

    HBRUSH GetHandle() const { return static_cast<HBRUSH>(fHandle.Get()); }
    bool operator==(const VBrush& other) const { return fHandle == other.fHandle; }

    static bool IsValidHandle(HBRUSH handle, bool nullAllowed) {
        return VGDIHandle::IsSelectable(handle, nullAllowed);
    }

    // A brush without a handle; the invisible one has a handle and paints nothing.
    static const VBrush& GetNullBrush();
    static const VBrush& GetInvisibleBrush();
    static const VBrush& GetWhiteBrush();
    static const VBrush& GetBlackBrush();

    // Called when the user has chosen other system colours.
    static void ResetSystemBrushes() {}

private:
    VGDIHandle fHandle;
};

// Each Create replaces what the pen was and answers whether it has a handle now.
class VPen : public VObject {
    VCLASS(VPen, VObject)
public:
    VPen() = default;
    explicit VPen(VPStockPen stock) { Create(stock); }
    explicit VPen(HPEN handle, bool owns) { Create(handle, owns); }
    explicit VPen(const VColor& color, int width = 1, VPStyle style = VPStyle::Solid) {
        Create(color, width, style);
    }

    // True also when both are null.
    bool Create(const VPen& other);
    bool Create(VPStockPen stock);
    // An owned handle is deleted with the last copy of the pen.
    bool Create(HPEN handle, bool owns);
    // Keeps the colour as it is now. Unknown styles are solid.
    bool Create(const VColor& color, int width = 1, VPStyle style = VPStyle::Solid);
    VPen& operator=(VPStockPen stock) {
        Create(stock);
        return *this;
    }
    void Clear();

    HPEN GetHandle() const { return static_cast<HPEN>(fHandle.Get()); }
    bool operator==(const VPen& other) const { return fHandle == other.fHandle; }

    static bool IsValidHandle(HPEN handle, bool nullAllowed) {
        return VGDIHandle::IsSelectable(handle, nullAllowed);
    }

    // A pen without a handle; the invisible one has a handle and draws nothing.
    static const VPen& GetNullPen();
    static const VPen& GetInvisiblePen();
    static const VPen& GetBlackPen();
    static const VPen& GetWhitePen();

private:
    VGDIHandle fHandle;
};

#pragma GCC visibility pop
