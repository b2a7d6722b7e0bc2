#include "vsemaphore.h"

VSemaphoreLock::VSemaphoreLock(VBaseSemaphore* semaphore) : fSemaphore(semaphore) {
    if (fSemaphore)
        fSemaphore->Lock(kForever);
}

bool VSemaphoreLock::Unlock() {
    if (!fSemaphore)
        return false;
    fSemaphore->Unlock();
    fSemaphore = nullptr;
    return true;
}
