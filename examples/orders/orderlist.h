// The orders of an order document.
#pragma once

#include "recordlist.h"
#include "vcolor.h"

class OrderList : public RecordList {
    VCLASS(OrderList, RecordList)
public:
    explicit OrderList(VQuery& orders);

    // Of the orders that aren't paid.
    void SetUnpaidColor(const VColor& color);

private:
    VColor GetTextColor(uint32_t row) const override;

    VColor fUnpaidColor;
};
