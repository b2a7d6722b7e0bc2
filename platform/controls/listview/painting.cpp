#include <algorithm>

#include "listview.h"

namespace platform {

HBRUSH ListView::AskForColors(HDC dc) const {
    const HBRUSH brush = Control::AskForColors(dc);
    if (IsDisabled())
        return brush;
    if (fText != CLR_DEFAULT)
        SetTextColor(dc, fText);
    return fBrush ? fBrush : brush;
}

void ListView::Draw(HDC dc, const RECT& area) {
    RECT clip;
    GetClipBox(dc, &clip);
    clip.top = std::max<LONG>(clip.top, fHeaderHeight);
    const HRGN rows = CreateRectRgn(area.left, fHeaderHeight, area.right,
                                    std::max<int>(area.bottom, fHeaderHeight));
    SelectClipRgn(dc, rows);
    DeleteObject(rows);
    RECT sheet = clip;
    OffsetRect(&sheet, fOrigin.x, fOrigin.y - fHeaderHeight);
    const auto [first, last] = GetRange(sheet);
    for (int i = first; i <= last && Has(i); i++) {
        RECT place = GetCell(i);
        if (IsReport())
            place.right = std::max(place.right, sheet.right);
        else if (i == fFocus)
            continue;
        if (!IsEmpty(Intersection(place, sheet)))
            DrawItem(dc, i);
    }
    // The whole label of the item with the focus covers others.
    if (!IsReport() && Has(fFocus))
        DrawItem(dc, fFocus);
    if (!fHasFrame)
        return;
    look::Frame(dc, ToWindow(GetFrame()), look::kAccent);
}

void ListView::DrawState(HDC dc, const RECT& place, UINT state) const {
    const int image = static_cast<int>(state >> 12 & 0xF);
    if (fImages[LVSIL_STATE]) {
        int width, height;
        if (image && ImageList_GetIconSize(fImages[LVSIL_STATE], &width, &height))
            ImageList_Draw(fImages[LVSIL_STATE], image - 1, dc, place.left,
                           (place.top + place.bottom - height) / 2, ILD_TRANSPARENT);
    } else if (fExtended & LVS_EX_CHECKBOXES && image) {
        look::DrawCheckBox(dc, place,
                           (image == 2 ? look::kChecked : 0) | (IsDisabled() ? look::kDisabled : 0),
                           GetPixel(dc, place.left, place.top));
    }
}

// What is cut, or can't be used, is pale.
void ListView::DrawImage(HDC dc, const RECT& place, const Shown& shown) const {
    const HIMAGELIST images = GetImages();
    if (!images || shown.image < 0 || place.left >= place.right)
        return;
    const bool isPale = shown.state & LVIS_CUT || IsDisabled();
    const COLORREF back = IsDisabled()                                ? GetSysColor(COLOR_BTNFACE)
                          : fBack == CLR_DEFAULT || fBack == CLR_NONE ? GetSysColor(COLOR_WINDOW)
                                                                      : fBack;
    ImageList_DrawEx(
        images, shown.image, dc, place.left, (place.top + place.bottom - fImage.cy) / 2,
        place.right - place.left, 0, CLR_NONE, back,
        ILD_TRANSPARENT | (shown.state & LVIS_OVERLAYMASK) | (isPale ? ILD_BLEND50 : 0));
}

void ListView::DrawLabel(HDC dc, const std::string& text, RECT place, bool isWhole) {
    const bool isIcon = GetView() == LVS_ICON;
    InflateRect(&place, isIcon ? -2 : -kMargin, isIcon ? -1 : 0);
    if (place.left < place.right)
        DrawText(dc, isIcon ? BreakLabel(text, isWhole).c_str() : text.c_str(), -1, &place,
                 DT_NOPREFIX | DT_END_ELLIPSIS | (isIcon ? DT_CENTER : DT_SINGLELINE | DT_VCENTER));
}

void ListView::DrawCells(HDC dc, int index, const RECT& row) {
    RECT area;
    GetClipBox(dc, &area);
    int left = row.left;
    for (int column : std::vector(fColumns->GetOrder())) {
        if (!Has(index) || !fColumns->Has(column))
            break;
        const Heading& heading = (*fColumns)[column];
        RECT cell{left, row.top, left + heading.width - 1, row.bottom};
        left += heading.width;
        if (!column || IsEmpty(Intersection(cell, area)))
            continue;
        const int side = heading.format & HDF_JUSTIFYMASK;
        const bool hasImages = fExtended & LVS_EX_SUBITEMIMAGES;
        const Shown shown = Show(index, column, hasImages ? LVIF_TEXT | LVIF_IMAGE : LVIF_TEXT);
        if (hasImages && shown.image >= 0 && fImage.cx) {
            DrawImage(dc,
                      {cell.left + 2, cell.top, std::min(cell.left + 2 + fImage.cx, cell.right),
                       cell.bottom},
                      shown);
            cell.left += fImage.cx + 2;
        }
        InflateRect(&cell, -kMargin, 0);
        if (shown.text.empty() || cell.left >= cell.right)
            continue;
        DrawText(dc, shown.text.c_str(), -1, &cell,
                 DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS |
                     (side == HDF_RIGHT   ? DT_RIGHT
                      : side & HDF_CENTER ? DT_CENTER
                                          : 0));
    }
}

void ListView::DrawItem(HDC dc, int index) {
    if (IsDrawnByProgram()) {
        const UINT own = GetState(index);
        const UINT state = (own & LVIS_SELECTED ? ODS_SELECTED : 0) |
                           (own & LVIS_FOCUSED && HasFocus() ? ODS_FOCUS : 0);
        return HaveDrawn(dc, ODT_LISTVIEW, index, state, ToWindow(GetCell(index)),
                         static_cast<ULONG_PTR>(fItems[index].data));
    }
    const Shown shown = Show(index, 0);
    if (!Has(index))
        return;
    Parts parts = GetParts(index);
    if (IsReport()) {
        parts.bounds.right = std::max<LONG>(parts.bounds.right, GetRoom().cx);
        if (fExtended & LVS_EX_GRIDLINES) {
            for (RECT* each : {&parts.bounds, &parts.label, &parts.text})
                each->bottom--;
            RECT line = parts.bounds;
            line.top = line.bottom++;
            look::Fill(dc, line, look::kSeparator);
        }
    }

    const bool hasFocus = HasFocus(), isTarget = shown.state & LVIS_DROPHILITED;
    const bool isSelected =
        isTarget || (shown.state & LVIS_SELECTED && (hasFocus || GetStyle() & LVS_SHOWSELALWAYS));
    const bool isLit = isSelected && (hasFocus || isTarget) && !IsDisabled();
    const bool isEdited = index == fEdited && fLabel.GetField();
    const RECT& mark = HasFullRows() ? parts.bounds : parts.text;
    const COLORREF under = isSelected ? isLit ? GetSysColor(COLOR_HIGHLIGHT) : look::kQuiet
                           : index == fPointedAt ? look::kPointed
                           : fTextBack != fBack  ? fTextBack
                                                 : CLR_NONE;
    // The field of an edited label stands alone.
    if (under != CLR_NONE && under != CLR_DEFAULT && (!isEdited || HasFullRows()))
        look::Fill(dc, mark, under);

    const COLORREF plain = GetTextColor(dc);
    const COLORREF color = IsDisabled() ? GetSysColor(COLOR_GRAYTEXT) : plain;
    SetTextColor(dc, isLit ? GetSysColor(COLOR_HIGHLIGHTTEXT) : color);
    DrawState(dc, parts.state, shown.state);
    DrawImage(dc, parts.icon, shown);
    if (!isEdited)
        DrawLabel(dc, shown.text, parts.label, index == fFocus);
    if (!HasFullRows())
        SetTextColor(dc, color);
    if (IsReport())
        DrawCells(dc, index, parts.bounds);
    SetTextColor(dc, plain);
    // A single selection shows the place of the keys by itself.
    if (hasFocus && index == fFocus && (!isSelected || fSelected > 1))
        DrawFocusRect(dc, &mark);
}

// --- Dragging ---

// The picture and the label, as they are seen without a selection.
HIMAGELIST ListView::CreateDragImage(int index, POINT* corner) {
    if (!Has(index))
        return nullptr;
    Refresh();
    const Parts parts = GetParts(index);
    const Shown shown = Show(index, 0);
    const RECT all = Union(parts.icon, parts.text);
    if (corner)
        *corner = {all.left, all.top};
    return MakePicture({all.right - all.left, all.bottom - all.top}, [&](HDC dc) {
        RECT icon = parts.icon, text = parts.label;
        OffsetRect(&icon, -all.left, -all.top);
        OffsetRect(&text, -all.left, -all.top);
        DrawImage(dc, icon, {"", shown.image, 0});
        DrawLabel(dc, shown.text, text, index == fFocus);
    });
}

}  // namespace platform
