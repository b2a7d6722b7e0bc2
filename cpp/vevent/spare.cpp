#include "vevent.h"
#include "vmemory.h"
#include "vsemaphore.h"

namespace {

struct SpareRecords {
    VInlineCriticalSection lock;
    vllist_header list;
    unsigned long count = 0;
    unsigned long most = 50;

    void ShrinkTo(unsigned long size) {
        for (; count > size; --count)
            VMemory::Deallocate(VLListDelete(&list, list.head), false);
    }
};

SpareRecords& GetSpareRecords() {
    // Generators may end after all static objects of the library.
    static SpareRecords& records = *new SpareRecords;
    return records;
}

}  // namespace

void* VEventGenerator::event_data::operator new(std::size_t size) noexcept {
    SpareRecords& spare = GetSpareRecords();
    VSemaphoreLock lock(spare.lock);
    if (spare.count == 0)
        return VMemory::Allocate(size, false);
    --spare.count;
    return VLListDelete(&spare.list, spare.list.head);
}

void VEventGenerator::event_data::operator delete(void* record) noexcept {
    SpareRecords& spare = GetSpareRecords();
    VSemaphoreLock lock(spare.lock);
    if (spare.count >= spare.most) {
        VMemory::Deallocate(record, false);
        return;
    }
    ++spare.count;
    VLListPrefix(&spare.list, new (record) vllist_node);
}

unsigned long VEventGenerator::GetCacheSize() {
    return GetSpareRecords().most;
}

bool VEventGenerator::SetCacheSize(unsigned long size) {
    SpareRecords& spare = GetSpareRecords();
    VSemaphoreLock lock(spare.lock);
    spare.most = size;
    spare.ShrinkTo(size);
    return true;
}

void VEventGenerator::FlushCache() {
    SpareRecords& spare = GetSpareRecords();
    VSemaphoreLock lock(spare.lock);
    spare.ShrinkTo(0);
}
