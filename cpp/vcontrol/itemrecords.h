// What is kept beside each item of lists and grids that show data.
#pragma once

#include "vcontrol.h"
#include "vdatasource/sourcerow.h"
#include "vdatavalue.h"
#include "vlist.h"

// Stands in the place of the value that the program gives an item, and holds it.
struct ItemRecord : vllist_node {
    SourceRow row;
    VDataValue value;  // what choosing the item stores, if it isn't the text
    bool hasValue = false;
    bool isLookup = false;  // it came from a source of choices
    void* userData = nullptr;
};

// What a control keeps for an item is its record, or else the program's value itself.
class ItemRecords {
public:
    ItemRecords() = default;
    ItemRecords(const ItemRecords&) = delete;
    ~ItemRecords();

    ItemRecord* Add();
    void Delete(ItemRecord* record);
    void DeleteAll();

    // Both by what is kept for an item. Null without a record, also for the -1 that lists answer
    // where there is no item.
    ItemRecord* Get(void* kept) const;
    void* GetUserData(void* kept) const;

    bool areKept = false;

private:
    vllist_header fRecords;
};

// Tells a control or its parent that an item with user data is being deleted: whether that is dealt
// with. The type is an ODT_ code.
bool FireDeletion(VWindow& listener, const VControl& control, unsigned int type, unsigned long item,
                  void* userData);
