#include "vmemory/threadrecord.h"

#include "vperthread.h"

VMemoryThreadRecord* VGetMemoryThreadRecord(bool create) {
    static const int slot = VPerThreadData::AllocateID(
        [](int, unsigned long) -> void* { return new VMemoryThreadRecord; },
        [](int, unsigned long, void* record) { delete static_cast<VMemoryThreadRecord*>(record); });
    return static_cast<VMemoryThreadRecord*>(VPerThreadData::Find(slot, create));
}

VTrace::VTrace(const VTraceMarker& marker) : fMarker(marker) {
    if (VMemoryThreadRecord* record = VGetMemoryThreadRecord(true))
        VLListPrefix(&record->traces, static_cast<vllist_node*>(this));
}

VTrace::~VTrace() {
    if (VMemoryThreadRecord* record = VGetMemoryThreadRecord(false))
        VLListDelete(&record->traces, static_cast<vllist_node*>(this));
}
