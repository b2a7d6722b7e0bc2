#include "vmemory/threadrecord.h"
#include "vperthread.h"
#include "winuser.h"

VClassPerThreadData::~VClassPerThreadData() {
    while (deferredDeletions.GetCount() > 0)
        delete deferredDeletions.RemoveAt(0);
    if (messageHook)
        ::UnhookWindowsHookEx(messageHook);
}

static int AllocateSlot() {
    // Its slot comes first, so that it is released last.
    VGetMemoryThreadRecord(true);
    return VPerThreadData::AllocateID(
        [](int, unsigned long) -> void* { return new VClassPerThreadData; },
        [](int, unsigned long, void* record) { delete static_cast<VClassPerThreadData*>(record); });
}

VClassPerThreadData* VGetClassPerThreadData(bool create) {
    static const int slot = AllocateSlot();
    return static_cast<VClassPerThreadData*>(VPerThreadData::Find(slot, create));
}
