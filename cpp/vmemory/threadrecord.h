// What the memory module keeps for each thread.
#pragma once

#include "vlist.h"
#include "vmemory.h"

struct VMemoryThreadRecord {
    VMemoryHeap* heap = nullptr;  // null for the default one
    VMemoryHeap* arrayHeap = nullptr;
    vllist_header traces;
    vllist_header debugObjects;
};

// The calling thread's record. Null when it has none and `create` is false. Exported for tests.
[[gnu::visibility("default")]] VMemoryThreadRecord* VGetMemoryThreadRecord(bool create);
