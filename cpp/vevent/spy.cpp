#include "vevent.h"

constinit std::atomic<bool> VEventGeneratorSpy::_canSpy = false;

VEventGeneratorSpy* VEventGeneratorSpy::GetSpy() {
    // Events are fired until the process has ended.
    static VEventGeneratorSpy& spy = *new VEventGeneratorSpy;
    return &spy;
}

void VEventGeneratorSpy::EventNotice(VEventID id, VEventNotice notice) {
    if (id == NotifyEvent || notice == NoticeAllRemoved)
        _canSpy = HasEventHandler(NotifyEvent);
}
