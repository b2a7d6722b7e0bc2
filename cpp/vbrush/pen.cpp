#include "vbrush.h"
#include "wingdi.h"

bool VPen::Create(const VPen& other) {
    const bool isSame = *this == other;
    *this = other;
    return isSame || GetHandle();
}

bool VPen::Create(VPStockPen stock) {
    const bool isKnown = stock >= VPStockPen::White && stock <= VPStockPen::Invisible;
    const HGDIOBJ pen = isKnown ? ::GetStockObject(static_cast<int>(stock)) : nullptr;
    return Create(static_cast<HPEN>(pen), false);
}

bool VPen::Create(HPEN handle, bool owns) {
    fHandle = VGDIHandle(handle, owns);
    return GetHandle();
}

bool VPen::Create(const VColor& color, int width, VPStyle style) {
    const bool isKnown = style >= VPStyle::Solid && style <= VPStyle::DashDotDot;
    const int systemStyle = isKnown ? static_cast<int>(style) : PS_SOLID;
    return Create(::CreatePen(systemStyle, width, color.GetRGB()), true);
}

void VPen::Clear() {
    fHandle = {};
}

const VPen& VPen::GetNullPen() {
    static const VPen& pen = *new VPen;
    return pen;
}

const VPen& VPen::GetInvisiblePen() {
    static const VPen& pen = *new VPen(VPStockPen::Invisible);
    return pen;
}

const VPen& VPen::GetBlackPen() {
    static const VPen& pen = *new VPen(VPStockPen::Black);
    return pen;
}

const VPen& VPen::GetWhitePen() {
    static const VPen& pen = *new VPen(VPStockPen::White);
    return pen;
}
