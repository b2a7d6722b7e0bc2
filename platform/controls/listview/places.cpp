// Where the items of a list view are. They lie on a sheet, of which the window shows a part. Rows
// and lists are counted out; icons have places of their own.
#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <set>
#include <tuple>

#include "listview.h"

namespace platform {
namespace {

constexpr int kGap = 3;  // between the pictures and the text
constexpr int kAboveIcon = 4;

}  // namespace

// --- Sizes ---

void ListView::Measure() {
    if (!fRuler)
        fRuler = CreateCompatibleDC(nullptr);
    SelectObject(fRuler, font ? font : look::GetFont());
    TEXTMETRIC metrics{};
    GetTextMetrics(fRuler, &metrics);
    constexpr int kRoom = 5, kRoomAtImage = 2;
    const int row = fOrigin.y / fRowHeight;
    fTextHeight = metrics.tmHeight;
    int width = 0, height = 0;
    if (HIMAGELIST images = GetImages())
        ImageList_GetIconSize(images, &width, &height);
    else if (GetView() == LVS_ICON)
        width = height = GetSystemMetrics(SM_CXICON);
    fImage = {width, height};
    fRowHeight = fTextHeight + kRoom;
    if (GetView() != LVS_ICON)
        fRowHeight = std::max(fRowHeight, height + kRoomAtImage);
    if (IsDrawnByProgram()) {
        const UINT id = GetDlgCtrlID(window);
        MEASUREITEMSTRUCT measure{ODT_LISTVIEW, id, 0, 0, static_cast<UINT>(fRowHeight), 0};
        SendMessage(GetListener(), WM_MEASUREITEM, id, reinterpret_cast<LPARAM>(&measure));
        fRowHeight = std::max(1, static_cast<int>(measure.itemHeight));
    }
    // The line between two rows is room of its own.
    if (IsReport() && fExtended & LVS_EX_GRIDLINES)
        fRowHeight++;
    if (IsReport())
        fOrigin.y = row * fRowHeight;
    fWidest = 0;
    Change();
}

int ListView::MeasureText(const std::string& text) {
    SIZE size{};
    GetTextExtentPoint32(fRuler, text.data(), static_cast<int>(text.size()), &size);
    return size.cx;
}

int ListView::GetPicturesWidth(int index) {
    const int image = fImage.cx;
    int width = fItems[index].indent * image + (image ? image + kGap : 0);
    if (fExtended & LVS_EX_CHECKBOXES) {
        width += look::kBoxSize + kGap;
    } else if (fImages[LVSIL_STATE]) {
        int state = 0, height;
        ImageList_GetIconSize(fImages[LVSIL_STATE], &state, &height);
        width += state + kGap;
    }
    return width;
}

// The room that an item has for itself. Lists show their whole labels if the window is wide enough.
void ListView::MeasureCells() {
    if (GetView() == LVS_ICON) {
        fCell = {fImage.cx + 52, fImage.cy + 2 * fTextHeight + 16};
        return;
    }
    constexpr int kLeast = 60;
    if (!fWidest && !fCellWidth && !IsReport()) {
        fWidest = 1;
        for (int i = 0; i < fItems.GetCount(); i++)
            fWidest = std::max(fWidest, MeasureText(fItems[i].label.text));
    }
    const int pictures = fItems.GetCount() ? GetPicturesWidth(0) : 0;
    const int wanted = std::clamp(fWidest + pictures + 3 * kMargin, kLeast,
                                  std::max<int>(GetRoom(true).cx, kLeast));
    fCell = {fCellWidth ? fCellWidth : wanted, fRowHeight};
}

SIZE ListView::GetRoom(bool withBars) const {
    RECT area;
    GetClientRect(window, &area);
    if (withBars && GetStyle() & WS_VSCROLL)
        area.right += GetSystemMetrics(SM_CXVSCROLL);
    if (withBars && GetStyle() & WS_HSCROLL)
        area.bottom += GetSystemMetrics(SM_CYHSCROLL);
    return {area.right, std::max<int>(area.bottom - fHeaderHeight, 0)};
}

bool ListView::FillsColumns() const {
    return GetView() == LVS_LIST || (IsPlaced() && (GetStyle() & LVS_ALIGNMASK) == LVS_ALIGNLEFT);
}

int ListView::GetLine() const {
    return IsReport()   ? 1
           : IsPlaced() ? fAcross
                        : std::max(1, static_cast<int>(GetRoom().cy) / fRowHeight);
}

RECT ListView::GetSheet() {
    const int count = fItems.GetCount();
    if (IsReport())
        return {0, 0, fColumns->GetWidth(), count * fRowHeight};
    if (GetView() != LVS_LIST)
        return fSheet;
    const int rows = GetLine();
    return {0, 0, (count + rows - 1) / rows * fCell.cx, std::min(rows, count) * fRowHeight};
}

RECT ListView::ToWindow(RECT sheet) const {
    OffsetRect(&sheet, -fOrigin.x, fHeaderHeight - fOrigin.y);
    return sheet;
}

POINT ListView::ToSheet(POINT window) const {
    return {window.x + fOrigin.x, window.y + fOrigin.y - fHeaderHeight};
}

// --- Icons ---

// The icons as they stand now, if somebody has moved any. New ones come last.
std::vector<int> ListView::GetIconOrder() {
    std::vector<int> order(fItems.GetCount());
    std::iota(order.begin(), order.end(), 0);
    const bool isUpright = FillsColumns();
    if (fIsMoved)
        std::ranges::stable_sort(order, {}, [&](int index) {
            const ViewItem& item = fItems[index];
            const RECT cell = GetCell(index);
            const int row = (cell.top + fCell.cy / 2) / fCell.cy;
            const int column = (cell.left + fCell.cx / 2) / fCell.cx;
            return isUpright ? std::tuple(!item.isPlaced, column, cell.top)
                             : std::tuple(!item.isPlaced, row, cell.left);
        });
    return order;
}

// Gives places to those that have none. Where the view arranges them, all stand in one row after
// the other, or in columns.
void ListView::PlaceIcons(int width, int height) {
    const bool isUpright = FillsColumns();
    const bool isArranged = fIsArranging || GetStyle() & LVS_AUTOARRANGE;
    const SIZE step = fCell;
    const POINT inset =
        GetView() == LVS_ICON ? POINT{(step.cx - fImage.cx) / 2, kAboveIcon} : POINT{};
    fAcross = std::max<int>(1, isUpright ? height / step.cy : width / step.cx);
    std::set<std::pair<int, int>> taken;
    for (int i = 0; !isArranged && i < fItems.GetCount(); i++)
        if (const ViewItem& item = fItems[i]; item.isPlaced)
            taken.emplace((item.place.x - inset.x + step.cx / 2) / step.cx,
                          (item.place.y - inset.y + step.cy / 2) / step.cy);
    int slot = 0;
    RECT all{};
    for (int index : GetIconOrder()) {
        ViewItem& item = fItems[index];
        while (isArranged || !item.isPlaced) {
            const int first = slot % fAcross, second = slot / fAcross;
            const int column = isUpright ? second : first, row = isUpright ? first : second;
            slot++;
            if (taken.contains({column, row}))
                continue;
            item.place = {column * step.cx + inset.x, row * step.cy + inset.y};
            item.isPlaced = true;
            break;
        }
        const RECT cell = GetCell(index);
        all = Union(all, cell);
    }
    fSheet = {std::min<LONG>(all.left, 0), std::min<LONG>(all.top, 0), all.right, all.bottom};
}

// Puts all icons in their order, or each one into the nearest place.
void ListView::Arrange(WPARAM how) {
    Refresh();
    fIsArranging = how != LVA_SNAPTOGRID;
    auto snap = [](LONG at, LONG size) {
        return (std::max<LONG>(at, 0) + size / 2) / size * size - at;
    };
    for (int i = 0; !fIsArranging && i < fItems.GetCount(); i++) {
        const RECT cell = GetCell(i);
        fItems[i].place.x += snap(cell.left, fCell.cx);
        fItems[i].place.y += snap(cell.top, fCell.cy);
    }
    Change();
}

// In an arranged view it goes to the nearest place, and the others make room.
void ListView::Move(int index, POINT place) {
    fItems[index].place = place;
    fIsMoved = true;
    Change();
}

// --- Layout ---

void ListView::Refresh() {
    if (!fIsOld || fIsFitting)
        return;
    fIsFitting = true;
    PlaceHeader();
    MeasureCells();
    FitBars();
    PlaceHeader();
    // Bars that have come change the size, which is known by now.
    fIsFitting = fIsArranging = fIsOld = false;
    if (fLabel.GetField() && Has(fEdited))
        fLabel.Move(GetEditedPlace());
}

// Bars come and go with what there is to scroll. Each takes room that the other may need then.
void ListView::FitBars() {
    SIZE room = GetRoom(true);
    const int bar = GetSystemMetrics(SM_CXVSCROLL);
    const bool canScroll = !(GetStyle() & LVS_NOSCROLL);
    if (IsPlaced())
        PlaceIcons(room.cx, room.cy);
    bool isUpright = false, isAcross = false;
    for (int i = 0; i < 2; i++) {
        const RECT sheet = GetSheet();
        const int height = room.cy - (isAcross ? bar : 0), width = room.cx - (isUpright ? bar : 0);
        const int shown = IsReport() ? height / fRowHeight * fRowHeight : height;
        if (GetView() != LVS_LIST && canScroll && sheet.bottom - sheet.top > shown)
            isUpright = true;
        if (canScroll && sheet.right - sheet.left > width)
            isAcross = true;
        if (IsPlaced() && (isUpright || isAcross))
            PlaceIcons(room.cx - (isUpright ? bar : 0), room.cy - (isAcross ? bar : 0));
    }
    ShowScrollBar(window, SB_VERT, isUpright);
    ShowScrollBar(window, SB_HORZ, isAcross);
    UpdateBars();
}

void ListView::UpdateBars() {
    const SIZE room = GetRoom();
    const RECT sheet = GetSheet();
    const int row = IsReport() ? fRowHeight : 1;
    const int column = GetView() == LVS_LIST ? fCell.cx : 1;
    // The last row is seen whole at the end.
    const int shownHeight = std::max<int>(room.cy / row, 1) * row;
    const int shownWidth = std::max<int>(room.cx / column, 1) * column;
    fOrigin.y =
        std::clamp<int>(fOrigin.y, sheet.top, std::max<int>(sheet.bottom - shownHeight, sheet.top));
    fOrigin.x =
        std::clamp<int>(fOrigin.x, sheet.left, std::max<int>(sheet.right - shownWidth, sheet.left));
    auto set = [&](int bar, DWORD style, LONG start, LONG end, int page, LONG position, int unit) {
        if (!(GetStyle() & style))
            return;
        SCROLLINFO info{sizeof info,
                        SIF_RANGE | SIF_PAGE | SIF_POS,
                        start / unit,
                        static_cast<int>(std::max(end / unit - 1, start / unit)),
                        static_cast<UINT>(page / unit),
                        position / unit,
                        0};
        SetScrollInfo(window, bar, &info, true);
    };
    set(SB_VERT, WS_VSCROLL, sheet.top, sheet.bottom, shownHeight, fOrigin.y, row);
    set(SB_HORZ, WS_HSCROLL, sheet.left, sheet.right, shownWidth, fOrigin.x, column);
}

// --- Places of items ---

RECT ListView::GetCell(int index) {
    if (IsReport())
        return {0, index * fRowHeight, fColumns->GetWidth(), (index + 1) * fRowHeight};
    const SIZE step = fCell;
    POINT corner = fItems[index].place;
    if (GetView() == LVS_ICON) {
        corner.x -= (step.cx - fImage.cx) / 2;
        corner.y -= kAboveIcon;
    } else if (GetView() == LVS_LIST) {
        const int rows = GetLine();
        corner = {index / rows * step.cx, index % rows * step.cy};
    }
    return {corner.x, corner.y, corner.x + step.cx, corner.y + step.cy};
}

// The labels of icons have two lines at most, unless they are wanted whole.
std::string ListView::BreakLabel(const std::string& text, bool isWhole) {
    const int width = fCell.cx - 8;
    std::string broken;
    size_t start = 0;
    for (int lines = 1; isWhole || lines < 2; lines++) {
        size_t end = text.size();
        while (end != std::string::npos && MeasureText(text.substr(start, end - start)) > width)
            end = end > start ? text.rfind(' ', end - 1) : std::string::npos;
        if (end == text.size() || end == std::string::npos || end <= start ||
            GetStyle() & LVS_NOLABELWRAP)
            break;
        broken += text.substr(start, end - start) + "\n";
        start = end + 1;
    }
    return broken + text.substr(start);
}

// Centred beneath the icon.
void ListView::PlaceLabel(Parts& parts, const std::string& text, bool isWhole) {
    RECT needed{};
    DrawText(fRuler, text.empty() ? " " : BreakLabel(text, isWhole).c_str(), -1, &needed,
             DT_CALCRECT | DT_NOPREFIX);
    const int width = isWhole ? needed.right + 4 : std::min<int>(needed.right + 4, fCell.cx - 4);
    const int left = (parts.bounds.left + parts.bounds.right - width) / 2;
    const int top = parts.icon.bottom + 3;
    parts.label = parts.text = {left, top, left + width, top + needed.bottom + 2};
}

ListView::Parts ListView::GetParts(int index, bool isWhole) {
    Parts parts{};
    parts.bounds = ToWindow(GetCell(index));
    const RECT& cell = parts.bounds;
    const std::string text = Show(index, 0, LVIF_TEXT).text;
    if (!Has(index))
        return parts;
    if (GetView() == LVS_ICON) {
        const int left = cell.left + (cell.right - cell.left - fImage.cx) / 2;
        parts.icon = {left, cell.top + kAboveIcon, left + fImage.cx,
                      cell.top + kAboveIcon + fImage.cy};
        parts.state = {left - look::kBoxSize - kGap, parts.icon.bottom - look::kBoxSize,
                       left - kGap, parts.icon.bottom};
        if (!(fExtended & LVS_EX_CHECKBOXES) && !fImages[LVSIL_STATE])
            parts.state.right = parts.state.left;
        PlaceLabel(parts, text, isWhole || index == fFocus);
        return parts;
    }
    const int start = cell.left + (IsReport() && fColumns->GetCount() ? fColumns->GetLeft(0) : 0);
    const int end =
        IsReport() ? start + (fColumns->GetCount() ? (*fColumns)[0].width : 0) : cell.right;
    const int pictures = GetPicturesWidth(index);
    const int label = start + pictures;
    const int icon = label - (fImage.cx ? fImage.cx + kGap : 0);
    const int indent = start + fItems[index].indent * fImage.cx;
    auto put = [&](int left, int right) {
        return RECT{std::min(left, end), cell.top, std::min(right, end), cell.bottom};
    };
    parts.state = put(indent + 2, icon);
    parts.icon = put(icon + 2, icon + 2 + fImage.cx);
    parts.label = put(label, end);
    parts.text = put(label, label + MeasureText(text) + 2 * kMargin);
    return parts;
}

bool ListView::GetRect(int index, RECT& rect) {
    if (!Has(index))
        return false;
    const int part = rect.left;
    const Parts parts = GetParts(index);
    switch (part) {
    case LVIR_BOUNDS:
        rect = IsReport() ? parts.bounds : Union(parts.icon, Union(parts.state, parts.text));
        return true;
    case LVIR_ICON: rect = parts.icon; return true;
    case LVIR_LABEL: rect = IsReport() ? parts.label : parts.text; return true;
    case LVIR_SELECTBOUNDS:
        rect = Union(parts.icon, IsReport() ? parts.label : parts.text);
        return true;
    default: return false;
    }
}

std::pair<int, int> ListView::GetRange(const RECT& area) {
    const int last = fItems.GetCount() - 1;
    if (!IsCounted())
        return {0, last};
    const bool isSideways = FillsColumns();
    const int size = isSideways ? fCell.cx : IsReport() ? fRowHeight : fCell.cy;
    const int start = std::max<int>(isSideways ? area.left : area.top, 0);
    const int end = std::max<int>(isSideways ? area.right : area.bottom, 0);
    const int line = GetLine();
    return {start / size * line, std::min((end + size - 1) / size * line - 1, last)};
}

UINT ListView::HitItem(int index, POINT place) {
    const Parts parts = GetParts(index);
    const bool hasState = fExtended & LVS_EX_CHECKBOXES || fImages[LVSIL_STATE];
    return hasState && PtInRect(&parts.state, place) ? LVHT_ONITEMSTATEICON
           : PtInRect(&parts.icon, place)            ? LVHT_ONITEMICON
           : PtInRect(&parts.text, place)            ? LVHT_ONITEMLABEL
           : HasFullRows()                           ? LVHT_ONITEM  // also behind the last column
                                                     : LVHT_NOWHERE;
}

int ListView::HitTest(POINT place, UINT& flags) {
    Refresh();
    RECT area;
    GetClientRect(window, &area);
    flags = (place.x < 0 ? LVHT_TOLEFT : 0) | (place.x >= area.right ? LVHT_TORIGHT : 0) |
            (place.y < 0 ? LVHT_ABOVE : 0) | (place.y >= area.bottom ? LVHT_BELOW : 0);
    if (flags)
        return kNoItem;
    flags = LVHT_NOWHERE;
    if (place.y < fHeaderHeight)
        return kNoItem;
    // The whole label of the one with the focus covers others.
    if (GetView() == LVS_ICON && Has(fFocus))
        if (flags = HitItem(fFocus, place); flags != LVHT_NOWHERE)
            return fFocus;
    const POINT sheet = ToSheet(place);
    const auto [first, last] = GetRange({sheet.x, sheet.y, sheet.x + 1, sheet.y + 1});
    // Of icons that cover each other the last one is on top.
    for (int i = last; i >= first && Has(i); i--) {
        const RECT cell = GetCell(i);
        if (!IsReport() && !PtInRect(&cell, sheet))
            continue;
        if (flags = HitItem(i, place); flags != LVHT_NOWHERE)
            return i;
    }
    return kNoItem;
}

// --- Neighbours ---

int ListView::FindBeside(int index, UINT direction) {
    if (!Has(index))
        return fItems.GetCount() ? 0 : kNoItem;
    const bool isSideways = direction & (LVNI_TOLEFT | LVNI_TORIGHT);
    const bool isBack = direction & (LVNI_ABOVE | LVNI_TOLEFT);
    if (!IsCounted()) {
        const RECT cell = GetCell(index);
        const UINT key = isSideways ? isBack ? VK_LEFT : VK_RIGHT : isBack ? VK_UP : VK_DOWN;
        return FindNearest({cell.left, cell.top}, key, index);
    }
    if (isSideways && IsReport())
        return kNoItem;
    const int step = isSideways == FillsColumns() ? GetLine() : 1;
    const int found = isBack ? index - step : index + step;
    return Has(found) ? found : kNoItem;
}

// The nearest one in a direction; what lies straight ahead counts as nearer.
int ListView::FindNearest(POINT place, UINT direction, int except) {
    Refresh();
    int64_t least = INT64_MAX;
    int nearest = kNoItem;
    for (int i = 0; i < fItems.GetCount(); i++) {
        if (i == except)
            continue;
        const RECT cell = GetCell(i);
        const int64_t x = cell.left - place.x, y = cell.top - place.y;
        const int64_t ahead = direction == VK_UP     ? -y
                              : direction == VK_DOWN ? y
                              : direction == VK_LEFT ? -x
                                                     : x;
        const int64_t aside = direction == VK_UP || direction == VK_DOWN ? x : y;
        if (ahead <= 0 || std::abs(aside) > 2 * ahead)
            continue;
        const int64_t distance = ahead * ahead + 4 * aside * aside;
        if (distance < least) {
            least = distance;
            nearest = i;
        }
    }
    return nearest;
}

// --- Scrolling ---

int ListView::GetTop() const {
    if (IsReport())
        return fOrigin.y / fRowHeight;
    return GetView() == LVS_LIST ? fOrigin.x / fCell.cx * GetLine() : 0;
}

// The items that are seen whole.
int ListView::GetPage() {
    const SIZE room = GetRoom();
    if (IsPlaced())
        return fItems.GetCount();
    return IsReport() ? std::max<int>(room.cy / fRowHeight, 1)
                      : GetLine() * std::max<int>(room.cx / fCell.cx, 1);
}

void ListView::ScrollTo(POINT origin) {
    Refresh();
    const POINT before = fOrigin;
    fOrigin = origin;
    UpdateBars();
    const int dx = before.x - fOrigin.x, dy = before.y - fOrigin.y;
    if (!dx && !dy)
        return;
    const SIZE room = GetRoom();
    const RECT area{0, fHeaderHeight, room.cx, fHeaderHeight + room.cy};
    ScrollWindow(window, dx, dy, &area, &area);
    RedrawItem(fFocus);  // dots around it are counted from the window's corner
    if (dx)
        PlaceHeader();
    if (!fLabel.GetField() || !Has(fEdited))
        return;
    const RECT place = GetEditedPlace();
    if (place.top >= area.top && place.bottom <= area.bottom)
        fLabel.Move(place);
    else
        fLabel.Close(true);
}

void ListView::ScrollBy(int bar, int code) {
    Refresh();
    const bool isUpright = bar == SB_VERT;
    const int unit = isUpright ? IsReport() ? fRowHeight : 1 : GetView() == LVS_LIST ? fCell.cx : 1;
    constexpr int kPixels = 20;
    const long origin = isUpright ? fOrigin.y : fOrigin.x;
    const std::optional<int> position =
        FindScrolled(bar, code, static_cast<int>(origin / unit), unit > 1 ? 1 : kPixels);
    if (!position)
        return;
    ScrollTo(isUpright ? POINT{fOrigin.x, *position * unit} : POINT{*position * unit, fOrigin.y});
}

bool ListView::EnsureVisible(int index, bool isPartEnough) {
    if (!Has(index))
        return false;
    Refresh();
    const SIZE room = GetRoom();
    RECT cell = GetCell(index);
    if (IsReport())
        cell.left = cell.right = fOrigin.x;
    auto fit = [&](int origin, int size, int start, int end) {
        if (isPartEnough && start < origin + size && end > origin)
            return origin;
        if (end > origin + size)
            origin = end - size;
        return std::min(origin, start);
    };
    // Rows and lists begin with a whole one.
    const int height = IsReport() ? GetPage() * fRowHeight : room.cy;
    const int width = GetView() == LVS_LIST ? GetPage() / GetLine() * fCell.cx : room.cx;
    ScrollTo({fit(fOrigin.x, width, cell.left, cell.right),
              fit(fOrigin.y, height, cell.top, cell.bottom)});
    return true;
}

void ListView::RedrawItem(int index) {
    if (fIsOld || !Has(index))
        return;
    RECT area = ToWindow(GetCell(index));
    const SIZE room = GetRoom();
    if (IsReport())
        area.right = room.cx;
    // A whole label covers others.
    constexpr int kMostLines = 20;
    const RECT shown{0, fHeaderHeight, room.cx, fHeaderHeight + room.cy};
    RECT reach = area;
    reach.bottom += GetView() == LVS_ICON ? kMostLines * fTextHeight : 0;
    if (IsEmpty(Intersection(reach, shown)))
        return;
    if (GetView() == LVS_ICON)
        area = Union(area, GetParts(index, true).label);
    InvalidateRect(window, &area, false);
}

}  // namespace platform
