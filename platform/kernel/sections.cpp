#include <memory>
#include <mutex>

#include "winbase.h"

static_assert(sizeof(std::recursive_mutex) <= sizeof(CRITICAL_SECTION));
static_assert(alignof(std::recursive_mutex) <= alignof(CRITICAL_SECTION));

static std::recursive_mutex* MutexOf(CRITICAL_SECTION* section) {
    return reinterpret_cast<std::recursive_mutex*>(section->state);
}

void InitializeCriticalSection(CRITICAL_SECTION* section) {
    std::construct_at(MutexOf(section));
}

void DeleteCriticalSection(CRITICAL_SECTION* section) {
    std::destroy_at(MutexOf(section));
}

void EnterCriticalSection(CRITICAL_SECTION* section) {
    MutexOf(section)->lock();
}

void LeaveCriticalSection(CRITICAL_SECTION* section) {
    MutexOf(section)->unlock();
}
