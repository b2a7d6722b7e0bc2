#include <algorithm>

#include "vbrush.h"
#include "vcanvas.h"
#include "vwell.h"
#include "vwindowevent.h"

VColorWell::VColorWell(unsigned int columns, unsigned int rows) : VWell(columns, rows) {
    ResetColors(false);
    SetEventHandler(DrawItemEvent, this, &VColorWell::DrawItemEventHandler);
}

VColor VColorWell::GetColor(unsigned int index) const {
    return index < fColors.size() ? fColors[index] : VColor();
}

bool VColorWell::SetColor(unsigned int index, const VColor& color, bool redraw) {
    if (index >= fColors.size())
        return false;
    fColors[index] = color;
    if (redraw && GetHandle())
        InvalidateCell(index);
    return true;
}

void VColorWell::AddGreys(size_t count) {
    for (size_t i = 0; i < count; i++) {
        const auto grey = static_cast<unsigned char>(255 - 256 * i / count);
        fColors.emplace_back(grey, grey, grey);
    }
}

bool VColorWell::ResetColors(bool redraw) {
    using enum VColorValue;
    constexpr VColorValue kNamed[] = {
        White, Black,     LightGray, Gray,     Red,  DarkRed,  Yellow,  DarkYellow,
        Green, DarkGreen, Cyan,      DarkCyan, Blue, DarkBlue, Magenta, DarkMagenta,
    };
    const size_t cells = size_t{GetColumnCount()} * GetRowCount();
    const size_t named = std::min(cells, std::size(kNamed));
    fColors.assign(kNamed, kNamed + named);
    AddGreys(cells - named);
    if (redraw)
        Invalidate(true);
    return true;
}

bool VColorWell::ResetMonochromeColors(bool redraw) {
    fColors.clear();
    AddGreys(size_t{GetColumnCount()} * GetRowCount());
    if (redraw)
        Invalidate(true);
    return true;
}

bool VColorWell::SetResetColorsOnSizeChange(bool reset) {
    fResetsColors = reset;
    return true;
}

void VColorWell::AdaptColors(size_t kept) {
    if (fResetsColors) {
        ResetColors(true);
        return;
    }
    fColors.resize(kept);
    AddGreys(size_t{GetColumnCount()} * GetRowCount() - kept);
}

bool VColorWell::SetColumnCount(unsigned int count) {
    const unsigned int before = GetColumnCount();
    count = std::max(count, 1u);
    if (count == before)
        return true;
    const bool isSet = VWell::SetColumnCount(count);
    AdaptColors(size_t{GetRowCount()} * std::min(count, before));
    return isSet;
}

bool VColorWell::SetRowCount(unsigned int count) {
    const unsigned int before = GetRowCount();
    count = std::max(count, 1u);
    if (count == before)
        return true;
    const bool isSet = VWell::SetRowCount(count);
    AdaptColors(size_t{GetColumnCount()} * std::min(count, before));
    return isSet;
}

bool VColorWell::DrawItemEventHandler(VColorWell*, VDrawItemEventData* data) {
    const VBrush brush(GetColor(static_cast<unsigned int>(data->itemID)));
    data->canvas->FillRectangle(data->rectangle, &brush);
    return true;
}
