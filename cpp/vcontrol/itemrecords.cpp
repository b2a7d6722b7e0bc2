#include "vcontrol/itemrecords.h"

ItemRecords::~ItemRecords() {
    VLListKill(&fRecords, [](void* record) { delete static_cast<ItemRecord*>(record); });
}

ItemRecord* ItemRecords::Add() {
    auto* record = new ItemRecord;
    VLListSuffix(&fRecords, record);
    return record;
}

void ItemRecords::Delete(ItemRecord* record) {
    if (!record)
        return;
    VLListDelete(&fRecords, record);
    delete record;
}
