#include "orderlist.h"

#include <algorithm>

#include "vbrush.h"
#include "vcanvas.h"
#include "vfont.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

constexpr int kHeading = 22, kRow = 18;
constexpr int kMargin = 6;

constexpr struct {
    const char* Title;
    int Width;  // 0: what the others leave
    unsigned long Alignment;
} kColumns[] = {{"Order", 60, DT_LEFT},
                {"Customer", 0, DT_LEFT},
                {"Day", 90, DT_LEFT},
                {"Amount", 90, DT_RIGHT}};

const VColor kLine(0xE4, 0xE6, 0xEA);
const VColor kQuiet(0xD9, 0xDD, 0xE3);  // the selection without the focus

void Fill(VCanvas& canvas, const VRect& area, const VColor& color) {
    const VBrush brush(color);
    canvas.FillRectangle(area, &brush);
}

void Write(VCanvas& canvas, VRect area, const VString& text, unsigned long alignment) {
    area.x += kMargin;
    area.width -= 2 * kMargin;
    canvas.DrawText(area, text.GetAnsiText(), -1,
                    alignment | DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}

// One text for each column.
void WriteRow(VCanvas& canvas, VRect area, const VString (&texts)[std::size(kColumns)]) {
    int others = 0;
    for (const auto& column : kColumns)
        others += column.Width;
    const int right = area.x + area.width;
    for (size_t index = 0; index < std::size(kColumns); ++index) {
        area.width = kColumns[index].Width ? kColumns[index].Width : right - others;
        Write(canvas, area, texts[index], kColumns[index].Alignment);
        area.x += area.width;
    }
}

}  // namespace

OrderList::OrderList() {
    SetStyle(WS_CHILD | WS_VISIBLE | WS_VSCROLL);
    SetEventHandler(PaintEvent, this, &OrderList::Paint);
    SetEventHandler(ResizeEvent, this, &OrderList::Resized);
    SetEventHandler(ScrollEvent, this, &OrderList::Scrolled);
    SetEventHandler(LeftButtonDownEvent, this, &OrderList::Pressed);
    SetEventHandler(RightButtonDownEvent, this, &OrderList::Pressed);
    SetEventHandler(KeyDownEvent, this, &OrderList::KeyDown);
    SetEventHandler(GotFocusEvent, this, &OrderList::FocusChanged);
    SetEventHandler(LostFocusEvent, this, &OrderList::FocusChanged);
}

void OrderList::SetOrders(std::vector<Order> orders) {
    fOrders = std::move(orders);
    Select(fSelected);
}

const Order* OrderList::GetSelected() const {
    return fOrders.empty() ? nullptr : &fOrders[fSelected];
}

void OrderList::Select(int row) {
    fSelected = std::max(0, std::min(row, GetCount() - 1));
    ScrollTo(std::clamp(fTop, fSelected - GetRowsInView() + 1, fSelected));
    CallEventHandler(SelectEvent, this);
}

VString OrderList::GetPlace() const {
    VString place;
    place.Sprintf("Order %d of %d", GetCount() ? fSelected + 1 : 0, GetCount());
    return place;
}

void OrderList::SelectNumber(long number) {
    const auto found = std::ranges::find(fOrders, number, &Order::Number);
    if (found != fOrders.end())
        Select(static_cast<int>(found - fOrders.begin()));
}

int OrderList::GetRowsInView() const {
    return std::max(1, (GetClientRectangle().height - kHeading) / kRow);
}

void OrderList::ScrollTo(int row) {
    fTop = std::max(0, std::min(row, GetCount() - GetRowsInView()));
    SetScrollRange(VScrollDir::Vertical, VRange(0, std::max(0, GetCount() - 1)));
    SetScrollPageSize(VScrollDir::Vertical, std::min(GetRowsInView(), GetCount()));
    SetScrollPosition(VScrollDir::Vertical, fTop);
    Invalidate();
}

bool OrderList::Paint(VWindow*, VPaintEventData* data) {
    VCanvas& canvas = *data->canvas;
    const VRect client = GetClientRectangle();
    canvas.SetFont(GetFont(true));
    canvas.SetBackMode(TRANSPARENT);
    Fill(canvas, client, VColorValue::Window);

    VRect row(0, kHeading, client.width, kRow);
    for (int index = fTop; index < GetCount() && row.y < client.height; ++index) {
        const Order& order = fOrders[index];
        const bool isSelected = index == fSelected, isActive = isSelected && GetFocus();
        if (isSelected)
            Fill(canvas, row, isActive ? VColor(VColorValue::Highlight) : kQuiet);
        else
            Fill(canvas, VRect(0, row.y + kRow - 1, client.width, 1), kLine);
        canvas.SetTextColor(isActive ? VColorValue::HighlightText : VColorValue::WindowText);
        VString number, amount;
        number.Sprintf("%ld", order.Number);
        amount.Sprintf("%.2f", order.Amount);
        WriteRow(canvas, row, {number, order.Customer, order.Day, amount});
        row.y += kRow;
    }

    const VRect heading(0, 0, client.width, kHeading);
    Fill(canvas, heading, VColorValue::ButtonFace);
    Fill(canvas, VRect(0, kHeading - 1, client.width, 1), kLine);
    canvas.SetTextColor(VColorValue::WindowText);
    WriteRow(canvas, heading,
             {kColumns[0].Title, kColumns[1].Title, kColumns[2].Title, kColumns[3].Title});
    return true;
}

bool OrderList::Resized(VWindow*, VResizeEventData*) {
    ScrollTo(fTop);
    return false;
}

bool OrderList::Scrolled(VWindow*, VScrollBarEventData* data) {
    switch (data->code) {
    case SB_LINEUP: ScrollTo(fTop - 1); break;
    case SB_LINEDOWN: ScrollTo(fTop + 1); break;
    case SB_PAGEUP: ScrollTo(fTop - GetRowsInView()); break;
    case SB_PAGEDOWN: ScrollTo(fTop + GetRowsInView()); break;
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION: ScrollTo(data->scrollPosition); break;
    }
    return true;
}

bool OrderList::Pressed(VWindow*, VMouseEventData* data) {
    SetFocus();
    const int row = fTop + (data->y - kHeading) / kRow;
    if (data->y >= kHeading && row < GetCount())
        Select(row);
    return false;
}

bool OrderList::KeyDown(VWindow*, VKeyPressEventData* data) {
    switch (data->key) {
    case VK_UP: Select(fSelected - 1); return true;
    case VK_DOWN: Select(fSelected + 1); return true;
    case VK_PRIOR: Select(fSelected - GetRowsInView()); return true;
    case VK_NEXT: Select(fSelected + GetRowsInView()); return true;
    case VK_HOME: Select(0); return true;
    case VK_END: Select(GetCount() - 1); return true;
    default: return false;
    }
}

bool OrderList::FocusChanged(VWindow*, VFocusEventData*) {
    Invalidate();
    return false;
}
