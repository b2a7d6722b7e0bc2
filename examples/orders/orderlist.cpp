#include "orderlist.h"

#include <algorithm>

#include "vsql.h"
#include "winuser.h"

OrderList::OrderList(VQuery& orders)
    : RecordGrid(orders, {{"Number", "Order", Kind::Number, 60},
                          {"Customer", "Customer", Kind::Text, 0},
                          {"Day", "Date", Kind::Day, 90},
                          {"Amount", "Amount", Kind::Amount, 100},
                          {"Paid", "Paid", Kind::Tick, 60}}) {}

bool OrderList::Create(VWindow* parent) {
    if (!VGrid::Create(parent, VRect(), "", GetDefaultStyle() & ~WS_HSCROLL,
                       GetDefaultExtendedStyle()))
        return false;
    Bind();
    ShowOrder(fSortedColumn, fIsDescending);
    return true;
}

VString OrderList::GetPlace() const {
    VString place("No orders");
    if (GetRowCount())
        place.Sprintf("Order %u of %u", GetSelectedRowNumber() + 1, GetRowCount());
    return place;
}

void OrderList::SelectNumber(long number) {
    for (uint32_t row = 0; row < GetRowCount(); ++row)
        if (GetText(row, 0).GetLong() == number)
            SetSelectedRowNumber(row);
}

void OrderList::SelectNext(int distance) {
    SetSelectedRowNumber(std::max<int>(GetSelectedRowNumber() + distance, 0));
}

void OrderList::SetUnpaidColor(const VColor& color) {
    fUnpaidColor = color;
    Invalidate();
}

VColor OrderList::GetTextColor(uint32_t row) const {
    constexpr uint32_t kPaid = 4;
    return GetText(row, kPaid) == "1" ? RecordGrid::GetTextColor(row) : fUnpaidColor;
}

void OrderList::HeadingPressed(uint32_t column) {
    if (fRecords.GetRowChanged() && !fRecords.Update())
        return;
    const long number = fRecords["Number"].GetValue().GetSLONG();
    fIsDescending = column == fSortedColumn && !fIsDescending;
    fSortedColumn = column;
    VSQLStatement statement;
    statement.Parse(fRecords.GetSQL());
    statement.DeleteOrders();
    statement.AddOrder(GetColumnName(column), !fIsDescending);
    statement.AddOrder("number");
    fRecords.SetSQL(statement.Compose());
    ShowOrder(column, fIsDescending);
    CallEventHandler(ColumnClickEvent, this);
    SelectNumber(number);
}
