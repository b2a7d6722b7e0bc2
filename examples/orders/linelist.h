// The articles of an order, with their quantities and prices. An article that is chosen brings its
// price. UserEvent tells that a line has another value.
#pragma once

#include "recordgrid.h"

class LineList : public RecordGrid {
    VCLASS(LineList, RecordGrid)
public:
    explicit LineList(VQuery& lines);

    void Bind();

    // Begins a line, whose article is to be chosen.
    void Add(long order);
    // Lets the person go on in a new line that was stored: behind the article comes the quantity.
    void GoOn();

private:
    void CellStored(uint32_t column) override;

    VQuery fArticles{fRecords.GetTransactionObject()};
};
