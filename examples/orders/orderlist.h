// The orders that a query has. A click on a heading gives the query's statement another order, and
// one more turns that round. ColumnClickEvent then asks for the same orders again.
#pragma once

#include "recordgrid.h"
#include "vcolor.h"

class OrderList : public RecordGrid {
    VCLASS(OrderList, RecordGrid)
public:
    explicit OrderList(VQuery& orders);

    bool Create(VWindow* parent);

    // "Order 3 of 46"
    VString GetPlace() const;

    void SelectNumber(long number);
    void SelectNext(int distance);
    void SelectFirst() { SetSelectedRowNumber(0); }
    void SelectLast() { SetSelectedRowNumber(GetRowCount()); }

    // Of the orders that aren't paid.
    void SetUnpaidColor(const VColor& color);

private:
    VColor GetTextColor(uint32_t row) const override;
    void HeadingPressed(uint32_t column) override;

    VColor fUnpaidColor;
    uint32_t fSortedColumn = 0;
    bool fIsDescending = false;
};
