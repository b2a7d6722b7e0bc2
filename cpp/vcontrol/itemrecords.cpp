#include "vcontrol/itemrecords.h"

#include "vwindowevent.h"

ItemRecords::~ItemRecords() {
    DeleteAll();
}

void ItemRecords::DeleteAll() {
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

ItemRecord* ItemRecords::Get(void* kept) const {
    return areKept && kept != reinterpret_cast<void*>(-1) ? static_cast<ItemRecord*>(kept)
                                                          : nullptr;
}

void* ItemRecords::GetUserData(void* kept) const {
    const ItemRecord* record = Get(kept);
    return record ? record->userData : areKept ? nullptr : kept;
}

bool FireDeletion(VWindow& listener, const VControl& control, unsigned int type, unsigned long item,
                  void* userData) {
    VDeleteItemEventData data;
    data.controlType = type;
    data.control = control.GetHandle();
    data.controlID = control.GetWindowID();
    data.itemID = item;
    data.itemData = reinterpret_cast<unsigned long>(userData);
    return userData && listener.CallEventHandler(DeleteItemEvent, &listener, &data);
}
