// The records that a list view keeps of its items when it shows data.
#pragma once

#include "vcontrol/itemrecords.h"
#include "vlistview.h"

class VListView::Items : public ItemRecords {
public:
    bool areKept = false;

    ItemRecord* Get(const VListView& view, int index) const {
        return areKept ? static_cast<ItemRecord*>(view.GetRealUserData(index)) : nullptr;
    }
    // The program's value, by what the system keeps for an item.
    void* GetUserData(long itemData) const {
        auto* data = reinterpret_cast<void*>(itemData);
        return areKept && data ? static_cast<ItemRecord*>(data)->userData : data;
    }
};
