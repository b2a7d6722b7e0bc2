// Where the items of a list stand, and how they look.
#include "listbox.h"

namespace platform {

// --- Place ---

void ListBox::Measure() {
    constexpr int kRoom = 5;
    fTextHeight = MeasureLine();
    if (!IsDrawnByProgram())
        fItemHeight = fTextHeight + kRoom;
}

SIZE ListBox::GetSize() const {
    RECT area;
    GetClientRect(window, &area);
    return {area.right, area.bottom};
}

// Gives the smallest top with which the item is still seen whole. ScrollTo takes that of the last
// item as its limit, Show that of the wanted item as its goal.
int ListBox::GetTopFor(int last) {
    if (HasColumns()) {
        const int columns = std::max(1, static_cast<int>(GetSize().cx) / GetColumnWidth());
        // With 4 rows and 3 visible columns, item 21 is in column 5, so column 3 must come first
        // and the result is 3 * 4 = 12.
        return std::max(0, last / GetRows() - columns + 1) * GetRows();
    }
    if (!HasHeights())
        return std::max(0, last - GetRows() + 1);
    int top = last;
    // Takes heights off the room going upwards until one no longer fits. An item taller than the
    // list is its own top. For an empty list last is -1, which has no height and ends as 0.
    for (int room = GetSize().cy - (IsItem(last) ? GetHeight(last) : 0); top > 0; top--) {
        room -= GetHeight(top - 1);
        if (room < 0)
            break;
    }
    return std::max(top, 0);
}

int ListBox::GetLastTop() {
    return GetTopFor(fItems.GetCount() - 1);
}

int ListBox::GetPage() {
    if (HasColumns())
        return GetRows() * std::max(1, static_cast<int>(GetSize().cx) / GetColumnWidth());
    if (!HasHeights())
        return GetRows();
    int count = 0;
    for (int room = GetSize().cy; fTop + count < fItems.GetCount(); count++) {
        room -= GetHeight(fTop + count);
        if (room < 0)
            break;
    }
    return std::max(count, 1);
}

RECT ListBox::GetPlace(int index) {
    const SIZE size = GetSize();
    if (HasColumns()) {
        // Counted in columns from the one at the top: with 4 rows, a width of 90, a height of 18
        // and fTop 8, item 13 stands at x = 90, y = 18.
        const int x = (index / GetRows() - fTop / GetRows()) * GetColumnWidth();
        const int y = index % GetRows() * fItemHeight;
        return {x, y, x + GetColumnWidth(), y + fItemHeight};
    }
    int y = 0;
    if (HasHeights()) {
        for (int i = fTop; i < index; i++)
            y += GetHeight(i);
        for (int i = index; i < fTop; i++)
            y -= GetHeight(i);
    } else {
        y = (index - fTop) * fItemHeight;
    }
    // Reaches over the whole extent, not just the window: scrolled by 50 in a window of 200 with
    // an extent of 300, an item spans -50 to 250.
    return {-fLeft, y, std::max<int>(size.cx, fExtent - fLeft), y + GetHeight(index)};
}

int ListBox::FindItem(POINT place, bool& isOutside) {
    const SIZE size = GetSize();
    const int count = fItems.GetCount();
    isOutside = place.x < 0 || place.y < 0 || place.x >= size.cx || place.y >= size.cy;
    place.y = std::clamp<int>(place.y, 0, std::max<int>(size.cy - 1, 0));
    int index = fTop;
    if (HasColumns()) {
        const int x = std::clamp<int>(place.x, 0, std::max<int>(size.cx - 1, 0));
        // A strip below the last whole row counts as part of that row. With 4 rows of 18 pixels in
        // a height of 80, y = 75 would otherwise give row 4, which is the first item of the next
        // column.
        index +=
            x / GetColumnWidth() * GetRows() + std::min<int>(place.y / fItemHeight, GetRows() - 1);
    } else if (HasHeights()) {
        for (int y = place.y; index < count && y >= GetHeight(index); index++)
            y -= GetHeight(index);
    } else {
        index += place.y / fItemHeight;
    }
    // Below the last item the last one is nearest, and that alone doesn't set isOutside. An empty
    // list gives -1.
    return std::min(index, count - 1);
}

void ListBox::ScrollTo(int top, int left) {
    top = std::clamp(top, 0, GetLastTop());
    if (HasColumns())
        top -= top % GetRows();
    left = std::clamp(left, 0, std::max(0, fExtent - static_cast<int>(GetSize().cx)));
    if (top == fTop && left == fLeft)
        return;
    fTop = top;
    fLeft = left;
    UpdateBars();
    Redraw();
}

void ListBox::Show(int index) {
    // Scrolls no further than needed: with 10 rows and fTop 5, item 20 brings the top to 11 and
    // item 3 brings it to 3. An item already seen whole leaves it.
    const int last = GetTopFor(index);
    if (index < fTop)
        ScrollTo(index, fLeft);
    else if (fTop < last)
        ScrollTo(last, fLeft);
}

void ListBox::UpdateBars() {
    fAreBarsOld = false;
    if (fIsFitting)
        return;
    // SetScrollInfo can show or hide a bar, which changes the client area and brings a WM_SIZE
    // back here; the flag ends that circle.
    fIsFitting = true;
    fTop = std::clamp(fTop, 0, GetLastTop());
    const UINT stays = GetStyle() & LBS_DISABLENOSCROLL ? SIF_DISABLENOSCROLL : 0;
    auto set = [&](int bar, int size, int page, int position) {
        SCROLLINFO info{sizeof info,
                        SIF_RANGE | SIF_PAGE | SIF_POS | stays,
                        0,
                        std::max(size - 1, 0),
                        static_cast<UINT>(std::max(page, 1)),
                        position,
                        0};
        SetScrollInfo(window, bar, &info, true);
    };
    const int count = fItems.GetCount();
    if (HasColumns()) {
        if (fBars & WS_HSCROLL)
            set(SB_HORZ, (count + GetRows() - 1) / GetRows(), GetPage() / GetRows(),
                fTop / GetRows());
    } else {
        if (fBars & WS_HSCROLL)
            set(SB_HORZ, fExtent, GetSize().cx, fLeft);
        // A bar ends at count less page, which has to reach GetLastTop. With different heights
        // more items may fit at the current top than at the end: of 100 items with a last top of
        // 95, a page of 8 would end the bar at 92, so it is cut to 5.
        if (fBars & WS_VSCROLL)
            set(SB_VERT, count, std::min(GetPage(), count - GetLastTop()), fTop);
    }
    fIsFitting = false;
}

// A list of whole rows, unless the program wants its very height.
void ListBox::FitHeight() {
    // A client height of 100 with items of 18 has a rest of 10 and shrinks to 90. A list lower
    // than one item stays as it is, since taking off the rest would leave nothing.
    const int rest = GetSize().cy % fItemHeight;
    if (GetStyle() & LBS_NOINTEGRALHEIGHT || HasHeights() || fIsFitting || !rest ||
        GetSize().cy < fItemHeight)
        return;
    RECT frame;
    GetWindowRect(window, &frame);
    fIsFitting = true;
    SetWindowPos(window, nullptr, 0, 0, frame.right - frame.left, frame.bottom - frame.top - rest,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    fIsFitting = false;
}

void ListBox::Scroll(int bar, int code) {
    // Positions count items, columns or, for the horizontal bar of a list without columns, pixels.
    // With 4 rows in each column, fTop 8 is position 2.
    const bool byItems = bar == SB_VERT || HasColumns();
    const int rows = HasColumns() ? GetRows() : 1;
    const std::optional<int> position =
        FindScrolled(bar, code, byItems ? fTop / rows : fLeft, byItems ? 1 : fTextHeight);
    if (!position)
        return;
    if (byItems)
        ScrollTo(*position * rows, fLeft);
    else
        ScrollTo(fTop, *position);
}

// --- Painting ---

void ListBox::DrawContents(HDC dc, const std::string& text, const RECT& place) const {
    constexpr int kMargin = 4;
    const int y = (place.top + place.bottom - fTextHeight) / 2;
    int x = place.left + kMargin;
    size_t start = 0;
    while (GetStyle() & LBS_USETABSTOPS) {
        const size_t tab = text.find('\t', start);
        if (tab == std::string::npos)
            break;
        const int length = static_cast<int>(tab - start);
        TextOut(dc, x, y, text.data() + start, length);
        SIZE size{};
        GetTextExtentPoint32(dc, text.data() + start, length, &size);
        const int end = x - place.left - kMargin + size.cx;
        // Behind the last stop, and without any, they come in equal distances.
        const int distance = fTabs.size() == 1 ? fTabs[0] : 8 * LOWORD(GetDialogBaseUnits());
        // Takes the first stop behind the end of the text, which is the nearest only if the stops
        // rise. With a single stop of 40, text ending at 95 goes on at (95 / 40 + 1) * 40 = 120.
        auto next = std::ranges::find_if(fTabs, [&](int stop) { return stop > end; });
        const int stop = next != fTabs.end() ? *next : (end / distance + 1) * distance;
        x = place.left + kMargin + stop;
        start = tab + 1;
    }
    TextOut(dc, x, y, text.data() + start, static_cast<int>(text.size() - start));
}

void ListBox::HaveDrawn(HDC dc, int index, const RECT& place) {
    const HWND whole = GetWhole();
    const UINT id = GetDlgCtrlID(whole);
    const UINT state = (IsSelected(index) ? ODS_SELECTED : 0) |
                       (IsUsed() && index == fCaret ? ODS_FOCUS : 0) |
                       (IsDisabled() ? ODS_DISABLED : 0);
    DRAWITEMSTRUCT draw{GetKind(), id,    static_cast<UINT>(index), ODA_DRAWENTIRE, state, whole,
                        dc,        place, fItems[index].data};
    // What the program changes in the dc must not carry over to the next item.
    const int saved = SaveDC(dc);
    SendMessage(GetParent(whole), WM_DRAWITEM, id, reinterpret_cast<LPARAM>(&draw));
    RestoreDC(dc, saved);
}

void ListBox::DrawItem(HDC dc, int index, const RECT& place) {
    const bool isSelected = IsSelected(index) && !(GetStyle() & LBS_NOSEL);
    const bool isUsed = IsUsed();
    const COLORREF color = GetTextColor(dc);
    if (isSelected)
        look::Fill(dc, place, isUsed ? GetSysColor(COLOR_HIGHLIGHT) : look::kQuiet);
    SetTextColor(dc, IsDisabled()           ? GetSysColor(COLOR_GRAYTEXT)
                     : isSelected && isUsed ? GetSysColor(COLOR_HIGHLIGHTTEXT)
                                            : color);
    DrawContents(dc, fItems[index].text, place);
    SetTextColor(dc, color);
    // A single selection shows the place of the keys by itself.
    if (HasFocus() && index == fCaret && (IsMultiple() || !isSelected))
        DrawFocusRect(dc, &place);
}

void ListBox::Draw(HDC dc, const RECT& area) {
    RECT clip, shown;
    GetClipBox(dc, &clip);
    for (int index = fTop; IsItem(index); index++) {
        const RECT place = GetPlace(index);
        // Items come in order of place, so the first one beyond the edge ends the loop.
        if (HasColumns() ? place.left >= area.right : place.top >= area.bottom)
            break;
        if (!IntersectRect(&shown, &place, &clip))
            continue;
        if (IsDrawnByProgram())
            HaveDrawn(dc, index, place);
        else
            DrawItem(dc, index, place);
    }
}

}  // namespace platform
