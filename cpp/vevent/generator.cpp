#include "vevent/defaults.h"
#include "vperthread.h"

namespace {

VEventGenerator::event_data* NextOf(const VEventGenerator::event_data* record) {
    return static_cast<VEventGenerator::event_data*>(record->next);
}

void Prepare(VEventData& data, VEventID id, const long* result) {
    data.eventID = id;
    if (result)
        data.result = *result;
}

// The next record if it is for the same event as the one before it, otherwise null.
VEventGenerator::event_data* SameEvent(const VEventGenerator::event_data* record,
                                       VEventGenerator::event_data* next) {
    return next && next->eventID == record->eventID ? next : nullptr;
}

// Counts the event that is being fired as long as it exists.
class EventNesting {
public:
    EventNesting() : fOuter(VClassPerThreadData::eventNesting) {
        VClassPerThreadData::eventNesting = fOuter + 1;
    }
    EventNesting(const EventNesting&) = delete;
    EventNesting& operator=(const EventNesting&) = delete;
    ~EventNesting() {
        VClassPerThreadData::eventNesting = fOuter;
        if (fOuter < 2)
            VClassPerThreadData::deletesPending = false;
    }

private:
    const unsigned int fOuter;
};

}  // namespace

VEventGenerator::~VEventGenerator() {
    while (fLinks)
        fLinks->LinkTo(nullptr);
    // One that waits to be deleted may be deleted by somebody else.
    if (VClassPerThreadData* thread = VGetClassPerThreadData(false))
        thread->deferredDeletions.Remove(this);
}

void VEventGenerator::RemoveOwnEventHandlers() {
    ReplaceAllDefaults();
    for (event_data* record = fHandlers.First(); record;) {
        event_data* next = Handlers::After(record);
        if (record->target == this)
            fHandlers.Remove(record);
        record = next;
    }
}

void VLinkBase::LinkTo(const VEventGenerator* target) {
    if (fTarget) {
        *fPrevious = fNext;
        if (fNext)
            fNext->fPrevious = fPrevious;
    }
    fTarget = target;
    if (!target)
        return;
    fNext = target->fLinks;
    fPrevious = &target->fLinks;
    if (fNext)
        fNext->fPrevious = &fNext;
    target->fLinks = this;
}

bool VEventGenerator::SetEventHandlerList(const VEventHandlerList* list, VObject* target) {
    for (; list->handler; ++list) {
        VObject* other = target ? target : this;
        SetEventHandler(list->eventID, list->target ? list->target : other, list->handler,
                        list->userData);
    }
    return true;
}

bool VEventGenerator::RemoveEventHandlerList(const VEventHandlerList* list, VObject* target) {
    for (; list->handler; ++list) {
        VObject* other = target ? target : this;
        RemoveEventHandler(list->eventID, list->target ? list->target : other, list->handler);
    }
    return true;
}

VEventGenerator::event_data* VEventGenerator::FindEvent(VEventID id) const {
    return FindFirst(id);
}

bool VEventGenerator::CallEventHandler(VEventID id, VObject* source, VEventData* data, long* result,
                                       int start) const {
    if (fEventMask & MaskOf(id) || VEventGeneratorSpy::CanSpy(this))
        return Fire(FindFirst(id), id, source, data, result, start);
    if (data)
        Prepare(*data, id, result);
    return false;
}

// A walk that is under way may have replaced or removed the handler.
VEventGenerator::event_data* VEventGenerator::Renew(event_data* first) const {
    if (first && !first->target)
        first = FindReplacement(first);
    return first && first->removed ? SameEvent(first, Handlers::After(first)) : first;
}

bool VEventGenerator::FastCallEventHandler(event_data* first, VObject* source, VEventData* data,
                                           long* result, int start) const {
    first = Renew(first);
    return first && Fire(first, first->eventID, source, data, result, start);
}

// This one and the next are part of their callers: a call costs a good part of what a whole event
// does.
[[gnu::always_inline]] inline bool VEventGenerator::Fire(event_data* first, VEventID id,
                                                         VObject* source, VEventData* data,
                                                         long* result, int start) const {
    VEventData ownData;
    if (!data)
        data = &ownData;
    Prepare(*data, id, result);
    bool isHandled = VEventGeneratorSpy::CanSpy(this) ? CallSpied(first, source, *data, start)
                                                      : CallHandlers(first, source, *data, start);
    if (result)
        *result = data->result;
    return isHandled;
}

[[gnu::always_inline]] inline bool VEventGenerator::CallHandlers(event_data* first, VObject* source,
                                                                 VEventData& data,
                                                                 int start) const {
    int position = 0;
    for (; position < start && first; ++position)
        first = SameEvent(first, Handlers::After(first));

    EventNesting nesting;
    Handlers::Walk walk(fHandlers);
    for (event_data* called = first; called; ++position) {
        data.source = source;
        data.handler = called->handler;
        data.eventID = called->eventID;
        data.userData = called->userData;
        data.position = position;
        const bool isShared = !called->target;
        VObject* target = isShared ? const_cast<VEventGenerator*>(this) : called->target;
        if (called->handler(target, source, &data))
            return true;
        if (isShared && walk.IsAlive() && !(called = FindReplacement(called)))
            return false;  // there was no memory for it
        called = SameEvent(called, walk.After(called));
    }
    return false;
}

bool VEventGenerator::CallSpied(event_data* first, VObject* source, VEventData& data,
                                int start) const {
    VEventGeneratorSpy* spy = VEventGeneratorSpy::GetSpy();
    VSpyEventData notice(&data);
    Guard self(*this);  // also keeps the first handler's record, which the spy may remove
    spy->CallEventHandler(NotifyEvent, source, &notice);
    if (self && !notice.skip) {
        notice.handled = CallHandlers(Renew(first), source, data, start);
    }
    notice.before = false;
    if (!self && source == this)
        data.source = source = nullptr;
    spy->CallEventHandler(NotifyEvent, source, &notice);
    return notice.handled;
}

bool VEventGenerator::HasEventHandler(VEventID id) const {
    return FindEvent(id);
}

bool VEventGenerator::GetEventHandler(VEventID id, VObject** target, VEventHandler* handler,
                                      void** userData, VEventHandler after) const {
    if (!target || !handler)
        return false;
    const event_data* found = FindEvent(id);
    if (after) {
        while (found && !(found->handler == after))
            found = SameEvent(found, Handlers::After(found));
        if (found)
            found = SameEvent(found, Handlers::After(found));
    }
    *target = !found ? nullptr : found->target ? found->target : const_cast<VEventGenerator*>(this);
    *handler = found ? found->handler : nullptr;
    if (userData)
        *userData = found ? found->userData : nullptr;
    return found;
}

bool VEventGenerator::SetEventHandler(VEventID id, VObject* target, VEventHandler handler,
                                      void* userData, const int* position) {
    if (!target || !handler)
        return false;
    auto* added = new event_data(id, target, handler, userData);
    if (!added)
        return false;
    ReplaceDefaults(id);

    // Removed handlers count as well: one that is running keeps its place before or behind the new
    // one, which is then called in the same walk or not.
    auto* next = static_cast<event_data*>(fHandlers.GetHeader().head);
    int before = 0;
    while (next &&
           (next->eventID < id || (next->eventID == id && position && before++ != *position)))
        next = NextOf(next);
    fHandlers.Insert(next, added);
    fEventMask |= MaskOf(id);
    EventNotice(id, NoticeAdded);
    return true;
}

bool VEventGenerator::RemoveEventHandler(VEventID id, bool all, int* position) {
    ReplaceDefaults(id);
    bool isFound = false;
    while (event_data* first = FindFirst(id)) {
        fHandlers.Remove(first);
        isFound = true;
        if (!all)
            break;
    }
    if (position)
        *position = isFound && !all ? 0 : -1;
    EventNotice(id, NoticeRemoved);
    return isFound;
}

bool VEventGenerator::RemoveEventHandler(VEventID id, VObject* target, VEventHandler handler,
                                         int* position) {
    ReplaceDefaults(id);
    int number = 0;
    auto* record = static_cast<event_data*>(fHandlers.GetHeader().head);
    while (record && (record->eventID < id || record->removed || record->target != target ||
                      !(record->handler == handler))) {
        number += record->eventID == id;
        record = NextOf(record);
    }
    bool isFound = record && record->eventID == id;
    if (isFound)
        fHandlers.Remove(record);
    if (position)
        *position = isFound ? number : -1;
    EventNotice(id, NoticeRemoved);
    return isFound;
}

bool VEventGenerator::RemoveAllEventHandlers() {
    ReplaceAllDefaults();
    while (event_data* first = fHandlers.First())
        fHandlers.Remove(first);
    EventNotice(NullEvent, NoticeAllRemoved);
    return true;
}

void VEventGenerator::EventNotice(VEventID, VEventNotice) {}
