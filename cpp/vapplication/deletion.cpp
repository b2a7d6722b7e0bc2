#include "vapplication.h"
#include "vperthread.h"
#include "vthread.h"

bool VApplication::RegisterDeleteObject(VObject* object) {
    VClassPerThreadData* thread = VGetClassPerThreadData(true);
    if (!thread || !object || thread->deferredDeletions.Index(object) >= 0)
        return false;
    if (VClassPerThreadData::eventNesting > 0)
        VClassPerThreadData::deletesPending = true;
    return thread->deferredDeletions.Append(object) >= 0;
}

static bool IsNeeded(const VObject* object) {
    return object->IsDerivedFrom(VEventGenerator::ClassID()) &&
           static_cast<const VEventGenerator*>(object)->IsInUse();
}

void VApplication::ForceDelete(bool force, VObject* keep) {
    VClassPerThreadData* thread = VGetClassPerThreadData(false);
    if (!thread || thread->deferredDeletions.GetCount() == 0 ||
        (!force && VClassPerThreadData::eventNesting > 1 && VClassPerThreadData::deletesPending))
        return;
    // What stays, and what is registered meanwhile, comes to stand behind the null. Deleted objects
    // may delete others that wait here, which then leave the queue by themselves.
    VVector<VObject>& queue = thread->deferredDeletions;
    queue.Append(nullptr);
    while (VObject* object = queue.RemoveAt(0)) {
        if (object == keep || (!force && IsNeeded(object)))
            queue.Append(object);
        else
            delete object;
    }
}

long VApplication::Uninitialize() {
    Fire(EndEvent);
    ForceDelete(true, this);
    // The thread's record would delete the application as well.
    VClassPerThreadData* thread = VGetClassPerThreadData(false);
    const bool isWaiting = thread && thread->deferredDeletions.Remove(this);
    VCurrentThread::FreeThreadData();
    if (isWaiting)
        RegisterDeleteObject(this);
    return fRecord.exitCode;
}
