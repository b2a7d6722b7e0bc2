#include "orderlist.h"

OrderList::OrderList(VQuery& orders)
    : RecordList(orders, "orders",
                 {{"Number", "Order", Kind::Number, 60},
                  {"Customer", "Customer", Kind::Text, 0},
                  {"Day", "Date", Kind::Day, 90},
                  {"Amount", "Amount", Kind::Amount, 100},
                  {"Paid", "Paid", Kind::Tick, 60}},
                 0) {}

void OrderList::SetUnpaidColor(const VColor& color) {
    fUnpaidColor = color;
    Invalidate();
}

VColor OrderList::GetTextColor(uint32_t row) const {
    constexpr uint32_t kPaid = 4;
    return GetText(row, kPaid) == "1" ? RecordGrid::GetTextColor(row) : fUnpaidColor;
}
