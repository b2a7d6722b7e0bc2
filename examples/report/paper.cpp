#include "paper.h"

#include <cmath>

#include "vbrush.h"
#include "wingdi.h"

int Paper::GetPixels(double points) const {
    return static_cast<int>(std::lround(points * fCanvas.QueryCapability(LOGPIXELSY) / 72));
}

VRect Paper::GetArea(double left, double top, double right, double bottom) const {
    const VPoint corner(GetPixels(fLeft + left), GetPixels(fTop + top));
    return VRect(corner.x, corner.y, GetPixels(fLeft + right) - corner.x,
                 GetPixels(fTop + bottom) - corner.y);
}

void Paper::Fill(double left, double top, double right, double bottom, const VColor& color) {
    const VBrush brush(color);
    fCanvas.FillRectangle(GetArea(left, top, right, bottom), &brush);
}

void Paper::Write(double x, double top, const VString& text, unsigned long alignment) {
    fCanvas.SetTextAlignment(alignment);
    fCanvas.DrawText(VPoint(GetPixels(fLeft + x), GetPixels(fTop + top)), text.GetAnsiText());
}
