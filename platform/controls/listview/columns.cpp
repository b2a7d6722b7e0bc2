// The columns of a list view. They are the headings of its header control, which it makes when it
// needs one.
#include <algorithm>

#include "kernel/text.h"
#include "listview.h"

namespace platform {

// Makes the header on first need, and again if its window is gone. The headings move into the
// header's own object, which fColumns then shares, so what header messages change is seen here at
// once.
HWND ListView::NeedHeader() {
    if (fHeader && IsWindow(fHeader))
        return fHeader;
    fHeader = CreateWindowEx(0, "SysHeader32", "", WS_CHILD | (GetStyle() & WS_DISABLED), 0, 0, 0,
                             0, window, nullptr, nullptr, nullptr);
    SendMessage(fHeader, WM_SETFONT, reinterpret_cast<WPARAM>(font), false);
    if (const std::shared_ptr<Headings> headings = GetHeadings(fHeader)) {
        *headings = std::move(*fColumns);
        fColumns = headings;
    }
    return fHeader;
}

// The header is as wide as the columns at least, and scrolls with them.
void ListView::PlaceHeader() {
    const DWORD style = GetStyle();
    const bool isShown = IsReport() && !(style & LVS_NOCOLUMNHEADER);
    fHeaderHeight = 0;
    if (!isShown) {
        if (fHeader)
            ShowWindow(fHeader, SW_HIDE);
        return;
    }
    const HWND header = NeedHeader();
    const DWORD buttons = (style & LVS_NOSORTHEADER ? 0 : HDS_BUTTONS) |
                          (fExtended & LVS_EX_HEADERDRAGDROP ? HDS_DRAGDROP : 0);
    const auto before = static_cast<DWORD>(GetWindowLong(header, GWL_STYLE));
    const DWORD wanted = (before & ~(HDS_BUTTONS | HDS_DRAGDROP)) | buttons;
    if (wanted != before)
        SetWindowLong(header, GWL_STYLE, static_cast<LONG_PTR>(wanted));

    RECT area;
    GetClientRect(window, &area);
    // Scrolled by 50, with columns of 400 in a window of 300, the header goes from -50 to 350 and
    // so keeps its full 400.
    area.left = -fOrigin.x;
    area.right = std::max<int>(area.right, fColumns->GetWidth() - fOrigin.x);
    WINDOWPOS place{};
    HDLAYOUT layout{&area, &place};
    SendMessage(header, HDM_LAYOUT, 0, reinterpret_cast<LPARAM>(&layout));
    fHeaderHeight = place.cy;
    SetWindowPos(header, HWND_TOP, place.x, place.y, place.cx, place.cy,
                 place.flags | SWP_SHOWWINDOW);
}

int ListView::InsertColumn(int index, const LVCOLUMN& column) {
    if (index < 0)
        return kNoItem;
    NeedHeader();
    const int count = fColumns->GetCount();
    index = std::min(index, count);
    HDITEM heading{};
    heading.mask = HDI_FORMAT | HDI_WIDTH | HDI_TEXT;
    heading.fmt = HDF_STRING | (column.mask & LVCF_FMT ? column.fmt & LVCFMT_JUSTIFYMASK : 0);
    constexpr int kUsualWidth = 80;
    heading.cxy = column.mask & LVCF_WIDTH ? column.cx : kUsualWidth;
    heading.pszText = column.mask & LVCF_TEXT ? column.pszText : nullptr;
    // The header adds the heading to the object that fColumns shares, so the new entry exists once
    // this succeeds. On failure the items must stay untouched.
    if (SendMessage(fHeader, HDM_INSERTITEM, index, reinterpret_cast<LPARAM>(&heading)) < 0)
        return kNoItem;
    (*fColumns)[index].subItem = column.mask & LVCF_SUBITEM ? column.iSubItem : index;
    // The texts behind it stay with their columns.
    for (int i = 0; index < count && i < fItems.GetCount(); i++) {
        // Column 0 is the label and column n is cells[n - 1]: a new column 2 gets an empty cell at
        // cells[1], a new column 0 pushes the label into the cells. As count is from before the
        // insertion, the very first column leaves the labels alone and shows them.
        ViewItem& item = fItems[i];
        if (!index)
            item.cells.insert(item.cells.begin(), std::exchange(item.label, {}));
        else if (index <= static_cast<int>(item.cells.size()))
            item.cells.insert(item.cells.begin() + index - 1, ViewCell());
    }
    Change();
    return index;
}

bool ListView::DeleteColumn(int index) {
    if (!fColumns->Has(index) || !SendMessage(NeedHeader(), HDM_DELETEITEM, index, 0))
        return false;
    // The other views show the label also without any column.
    for (int i = 0; fColumns->GetCount() && i < fItems.GetCount(); i++) {
        ViewItem& item = fItems[i];
        // Without column 0 the first cell becomes the label, and its old place is erased below.
        // For column 3 the erased cell is cells[2].
        if (!index && !item.cells.empty())
            item.label = std::move(item.cells.front());
        const int place = std::max(index - 1, 0);
        if (place < static_cast<int>(item.cells.size()))
            item.cells.erase(item.cells.begin() + place);
    }
    Change();
    return true;
}

bool ListView::GetColumn(int index, LVCOLUMN& column) const {
    if (!fColumns->Has(index))
        return false;
    const Heading& heading = (*fColumns)[index];
    if (column.mask & LVCF_FMT)
        column.fmt = heading.format & LVCFMT_JUSTIFYMASK;
    if (column.mask & LVCF_WIDTH)
        column.cx = heading.width;
    if (column.mask & LVCF_TEXT && column.pszText && column.cchTextMax > 0)
        CopyWhatFits(heading.title, column.pszText, column.cchTextMax);
    if (column.mask & LVCF_SUBITEM)
        column.iSubItem = heading.subItem;
    return true;
}

bool ListView::SetColumn(int index, const LVCOLUMN& column) {
    if (!fColumns->Has(index))
        return false;
    HDITEM heading{};
    if (column.mask & LVCF_FMT) {
        heading.mask |= HDI_FORMAT;
        // The header replaces the whole format, so its other bits are carried over.
        heading.fmt =
            ((*fColumns)[index].format & ~HDF_JUSTIFYMASK) | (column.fmt & LVCFMT_JUSTIFYMASK);
    }
    if (column.mask & LVCF_WIDTH) {
        heading.mask |= HDI_WIDTH;
        heading.cxy = column.cx;
    }
    if (column.mask & LVCF_TEXT) {
        heading.mask |= HDI_TEXT;
        heading.pszText = column.pszText;
    }
    // HDITEM has no field for this, so it goes straight into the shared headings.
    if (column.mask & LVCF_SUBITEM)
        (*fColumns)[index].subItem = column.iSubItem;
    // The header tells of the change with HDN_ITEMCHANGED, on which HearHeader calls Change, so
    // there is no call of it here.
    return SendMessage(NeedHeader(), HDM_SETITEM, index, reinterpret_cast<LPARAM>(&heading));
}

// What the widest text needs, in the first column with its pictures.
int ListView::MeasureColumn(int index) {
    int widest = 0;
    for (int i = 0; i < fItems.GetCount(); i++) {
        const int before = index ? 0 : GetPicturesWidth(i);
        widest = std::max(widest, before + MeasureText(Show(i, index, LVIF_TEXT).text));
    }
    return widest + 2 * kMargin + 1;  // a pixel stays free beside the next column
}

bool ListView::SetColumnWidth(int index, int width) {
    // Outside the report view one width serves the whole list, and the index isn't looked at.
    if (!IsReport()) {
        fCellWidth = std::max(width, 0);
        Change();
        return true;
    }
    if (!fColumns->Has(index))
        return false;
    constexpr int kRoomBesideTitle = 14;
    // Negative widths ask for a fitting one. LVSCW_AUTOSIZE_USEHEADER also counts the title:
    // contents of 60, margins included, and a title of 50 + 14 give 64. Other negative values go
    // by the contents alone.
    if (width < 0) {
        const int title = MeasureText((*fColumns)[index].title) + kRoomBesideTitle;
        width = std::max(MeasureColumn(index), width == LVSCW_AUTOSIZE_USEHEADER ? title : 0);
    }
    LVCOLUMN column{};
    column.mask = LVCF_WIDTH;
    column.cx = width;
    return SetColumn(index, column);
}

LRESULT ListView::HearHeader(const NMHEADER& record) {
    switch (record.hdr.code) {
    // HDN_TRACK comes while a divider is being dragged, so the list follows at once; returning 0
    // lets the dragging go on.
    case HDN_TRACK:
    case HDN_ENDTRACK:
    case HDN_ITEMCHANGED: Change(); return 0;
    case HDN_ITEMCLICK: return Tell(LVN_COLUMNCLICK, kNoItem, record.iItem), 0;
    case HDN_DIVIDERDBLCLICK: return SetColumnWidth(record.iItem, LVSCW_AUTOSIZE), 0;
    default: return 0;
    }
}

}  // namespace platform
