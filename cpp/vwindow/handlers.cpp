// How handlers of a window's events are registered, and those that it has by itself.
#include "vapplication/watchers.h"
#include "vwindow.h"

bool VWindow::SetEventHandler(VEventID id, VObject* target, VEventHandler handler, void* userData,
                              const int* position) {
    if (id == BeforeProcessingEvent)
        messageWatchers |= kWindowsBefore;
    if (id == AfterProcessingEvent)
        messageWatchers |= kWindowsAfter;
    return VEventGenerator::SetEventHandler(id, target, handler, userData, position);
}

void VWindow::EventNotice(VEventID id, VEventNotice notice) {
    constexpr struct {
        VEventID id;
        WatchedEvent bit;
    } kWatched[] = {{PaintEvent, kWatchesPaint},
                    {HitTestEvent, kWatchesHitTest},
                    {NonClientPaintEvent, kWatchesNonClientPaint},
                    {EraseBackgroundEvent, kWatchesEraseBackground}};
    VEventGenerator::EventNotice(id, notice);
    if (notice == NoticeAllRemoved)
        fWatchedEvents = 0;
    for (const auto& watched : kWatched)
        if (watched.id == id)
            fWatchedEvents =
                FindEvent(id) ? fWatchedEvents | watched.bit : fWatchedEvents & ~watched.bit;
}

bool VWindow::LeftButtonDownHandler(VWindow*, VMouseEventData*) {
    return false;
}

bool VWindow::RightButtonDownHandler(VWindow*, VMouseEventData*) {
    return false;
}

bool VWindow::RightButtonUpHandler(VWindow*, VMouseEventData*) {
    return false;
}

bool VWindow::DummyEventHandler(VWindow*, VEventData*) {
    return true;
}
