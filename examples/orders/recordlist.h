// The records that a query has. A click on a heading gives the query's statement another order, and
// one more turns that round. ColumnClickEvent then asks for the same records again.
#pragma once

#include "recordgrid.h"

class RecordList : public RecordGrid {
    VCLASS(RecordList, RecordGrid)
public:
    bool Create(VWindow* parent);

    void SelectNumber(long number);
    void SelectNext(int distance);
    void SelectFirst() { SetSelectedRowNumber(0); }
    void SelectLast() { SetSelectedRowNumber(GetRowCount()); }

protected:
    // The first column has the records' numbers. The statement sorts them by one of the columns.
    RecordList(VQuery& records, std::vector<Column> columns, uint32_t sortedColumn)
        : RecordGrid(records, std::move(columns)), fSortedColumn(sortedColumn) {}

private:
    void HeadingPressed(uint32_t column) override;

    uint32_t fSortedColumn;
    bool fIsDescending = false;
};
