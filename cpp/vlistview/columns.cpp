#include "vlistview.h"

#include <string>

#include "commctrl.h"
#include "vstring/characters.h"

static LVCOLUMN MakeColumn(UINT mask) {
    LVCOLUMN column = {};
    column.mask = mask;
    return column;
}

int VListView::AddColumn(const VString& text, int index, int width, VLVColumnAlignment alignment,
                         int subItem) {
    if (!GetHandle())
        return -1;
    constexpr int kMargin = 14;
    LVCOLUMN column = MakeColumn(LVCF_FMT | LVCF_TEXT | LVCF_SUBITEM);
    const int place = index < 0 ? GetColumnCount() : index;
    column.fmt = static_cast<int>(alignment);
    column.pszText = const_cast<char*>(text.GetAnsiText());
    column.iSubItem = subItem < 0 ? place : subItem;
    column.cx = width == -2 ? static_cast<int>(Send(LVM_GETSTRINGWIDTH, 0,
                                                    reinterpret_cast<LPARAM>(text.GetAnsiText()))) +
                                  kMargin
                            : width;
    if (column.cx >= 0)
        column.mask |= LVCF_WIDTH;
    return static_cast<int>(Send(LVM_INSERTCOLUMN, place, reinterpret_cast<LPARAM>(&column)));
}

bool VListView::DeleteColumn(int index) {
    return Send(LVM_DELETECOLUMN, index);
}

bool VListView::DeleteAllColumns() {
    const int count = GetColumnCount();
    const Guard self(*this);
    const bool wasPainting = count && GetPainting();
    if (wasPainting)
        SetPainting(false, true, false);
    for (int i = count; self && --i >= 0;)
        DeleteColumn(i);
    if (self && wasPainting)
        SetPainting(true, true, true);
    return self && GetColumnCount() == 0;
}

int VListView::GetColumnCount() const {
    LVCOLUMN column = MakeColumn(LVCF_FMT);
    int count = 0;
    while (Send(LVM_GETCOLUMN, count, reinterpret_cast<LPARAM>(&column)))
        ++count;
    return count;
}

VLVColumnAlignment VListView::GetColumnAlignment(int index) const {
    LVCOLUMN column = MakeColumn(LVCF_FMT);
    return Send(LVM_GETCOLUMN, index, reinterpret_cast<LPARAM>(&column))
               ? static_cast<VLVColumnAlignment>(column.fmt & LVCFMT_JUSTIFYMASK)
               : VLVColumnAlignment::Left;
}

bool VListView::SetColumnAlignment(int index, VLVColumnAlignment alignment) {
    LVCOLUMN column = MakeColumn(LVCF_FMT);
    column.fmt = static_cast<int>(alignment);
    return Send(LVM_SETCOLUMN, index, reinterpret_cast<LPARAM>(&column));
}

int VListView::GetColumnWidth(int index) const {
    return static_cast<int>(Send(LVM_GETCOLUMNWIDTH, index));
}

bool VListView::SetColumnWidth(int index, int width) {
    return width >= LVSCW_AUTOSIZE_USEHEADER && Send(LVM_SETCOLUMNWIDTH, index, width);
}

VString VListView::GetColumnText(int index) const {
    for (std::string text(100, '\0');; text.resize(2 * text.size())) {
        LVCOLUMN column = MakeColumn(LVCF_TEXT);
        column.pszText = text.data();
        column.cchTextMax = static_cast<int>(text.size());
        if (!Send(LVM_GETCOLUMN, index, reinterpret_cast<LPARAM>(&column)))
            return "";
        const VString title = text.c_str();
        if (!MayBeCut(title.GetAnsiSize(), text.size()))
            return title;
    }
}

bool VListView::SetColumnText(int index, const VString& text) {
    LVCOLUMN column = MakeColumn(LVCF_TEXT);
    column.pszText = const_cast<char*>(text.GetAnsiText());
    return Send(LVM_SETCOLUMN, index, reinterpret_cast<LPARAM>(&column));
}
