// What is kept beside each item of lists and grids that show data.
#pragma once

#include "vdatavalue.h"
#include "vlist.h"

// Stands in the place of the value that the program gives an item, and holds it.
struct ItemRecord : vllist_node {
    int32_t row = 0;   // of the source; 0 for one that is being added
    VDataValue value;  // what choosing the item stores, if it isn't the text
    bool hasValue = false;
    bool isLookup = false;  // it came from a source of choices
    void* userData = nullptr;
};

class ItemRecords {
public:
    ItemRecords() = default;
    ItemRecords(const ItemRecords&) = delete;
    ~ItemRecords();

    ItemRecord* Add();
    void Delete(ItemRecord* record);

private:
    vllist_header fRecords;
};
