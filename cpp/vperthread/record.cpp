#include "vmemory/threadrecord.h"
#include "voleapplication.h"
#include "vperthread.h"
#include "winuser.h"

constinit thread_local VClassPerThreadData* VClassPerThreadData::current = nullptr;
constinit thread_local unsigned int VClassPerThreadData::eventNesting = 0;
constinit thread_local bool VClassPerThreadData::deletesPending = false;

VClassPerThreadData::~VClassPerThreadData() {
    while (deferredDeletions.GetCount() > 0)
        delete deferredDeletions.RemoveAt(0);
    // Static objects that use those of others end later, when they find nothing to end here.
    while (oleApplicationInitializations > 0)
        VOleApplicationObject::OleApplicationUnInitialize();
    while (oleInitializations > 0)
        VOleUnInitialize();
    if (messageHook)
        ::UnhookWindowsHookEx(messageHook);
}

VClassPerThreadData* VClassPerThreadData::Create() {
    // The memory module's record takes its slot first, so that it is released last.
    VGetMemoryThreadRecord(true);
    static const int slot = VPerThreadData::AllocateID(
        [](int, unsigned long) -> void* { return current = new VClassPerThreadData; },
        [](int, unsigned long, void* record) {
            delete static_cast<VClassPerThreadData*>(record);
            current = nullptr;
        });
    return static_cast<VClassPerThreadData*>(VPerThreadData::Find(slot, true));
}
