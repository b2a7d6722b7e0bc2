#include "vwindow/dispatch.h"

#include "vapplication.h"
#include "vwindowevent.h"

// What the records of both events have in common.
template <class Record>
static Record Describe(const VMessage& message, long result, const bool* isProcessed) {
    Record data;
    data.message = message;
    data.result = result;
    data.dialogAnswer = isProcessed && *isProcessed;
    return data;
}

template <class Record>
static void TakeBack(const Record& data, VMessage& message, long& result, bool* isProcessed) {
    message = data.message;
    result = data.result;
    if (isProcessed)
        *isProcessed = data.dialogAnswer;
}

void ProcessWatched(VWindow* window, VMessage& message, long& result, bool* isProcessed) {
    const unsigned int watchers = messageWatchers;
    const VEventGenerator::Guard self(*window);
    bool process = true;
    if (watchers & (kApplicationBefore | kWindowsBefore)) {
        auto data = Describe<VBeforeProcessingEventData>(message, result, isProcessed);
        VApplication* application = VApplication::GetApplicationObject();
        if (watchers & kApplicationBefore && application)
            application->CallEventHandler(BeforeProcessingEvent, window, &data);
        if (watchers & kWindowsBefore && self)
            window->CallEventHandler(BeforeProcessingEvent, window, &data);
        TakeBack(data, message, result, isProcessed);
        process = data.process;
    }
    if (process && self) {
        const bool processed = window->ProcessMessage(message, result);
        if (isProcessed)
            *isProcessed = processed;
    }
    if (watchers & (kApplicationAfter | kWindowsAfter) && self) {
        auto data = Describe<VAfterProcessingEventData>(message, result, isProcessed);
        if (watchers & kWindowsAfter)
            window->CallEventHandler(AfterProcessingEvent, window, &data);
        VApplication* application = VApplication::GetApplicationObject();
        if (watchers & kApplicationAfter && application && self)
            application->CallEventHandler(AfterProcessingEvent, window, &data);
        TakeBack(data, message, result, isProcessed);
    }
}
