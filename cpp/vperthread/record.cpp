#include "vmemory/threadrecord.h"
#include "vperthread.h"
#include "winuser.h"

constinit thread_local VClassPerThreadData* VClassPerThreadData::current = nullptr;
constinit thread_local unsigned int VClassPerThreadData::eventNesting = 0;
constinit thread_local bool VClassPerThreadData::deletesPending = false;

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
        [](int, unsigned long) -> void* {
            return VClassPerThreadData::current = new VClassPerThreadData;
        },
        [](int, unsigned long, void* record) {
            delete static_cast<VClassPerThreadData*>(record);
            VClassPerThreadData::current = nullptr;
        });
}

VClassPerThreadData* VClassPerThreadData::Create() {
    static const int slot = AllocateSlot();
    return static_cast<VClassPerThreadData*>(VPerThreadData::Find(slot, true));
}
