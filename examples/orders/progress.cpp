#include "progress.h"

#include "taskids.h"
#include "vthread.h"
#include "winerror.h"

Progress::Progress(int count, std::function<bool(int number)> doPiece)
    : fCount(count), fDoPiece(std::move(doPiece)), fError(ERROR_CANCELLED) {
    fBar.SetWindowID(kProgressControls);
    AddControl(&fBar);
    SetEventHandler(CreateEvent, this, &Progress::Created);
    SetEventHandler(CancelEvent, this, &Progress::CancelButtonCallback);
    fTimer.SetEventHandler(TimerEvent, this, &Progress::GoOn);
}

// Most tasks are done before anybody wonders.
bool Progress::Run(VWindow* owner, const char* title) {
    constexpr unsigned long kPatience = 500;
    fTitle = title;
    if (WorkFor(kPatience)) {
        Create(owner, VResourceID("Progress"));
        fTimer.Stop();
    }
    if (fDone < fCount)
        VCurrentThread::SetErrorCode(fError);
    return fDone == fCount;
}

// Whether there is more to do.
bool Progress::WorkFor(unsigned long milliseconds) {
    const unsigned long start = VTimer::GetTickCount();
    for (; fDone < fCount && VTimer::GetTickCount() - start < milliseconds; ++fDone)
        if (!fDoPiece(fDone)) {
            fError = VCurrentThread::GetErrorCode();
            return false;
        }
    return fDone < fCount;
}

bool Progress::Created(VWindow*, VEventData*) {
    SetText(fTitle);
    fTimer.Start(1);
    return false;
}

// Timers tick when the person has nothing else to be answered.
bool Progress::GoOn(VObject*, VEventData*) {
    constexpr unsigned long kSlice = 100;
    const bool goesOn = WorkFor(kSlice);
    fBar.SetPosition(static_cast<unsigned short>(100.0 * fDone / fCount));
    if (!goesOn)
        Dismiss(0);
    return true;
}
