// Does a long task piece by piece. If that takes a while, a window tells how far it is, and lets
// the person cancel it:
//
//     Progress task(files.GetCount(), [&](int number) { return Copy(files[number]); });
//     if (task.Run(this, "Copying")) ...
#pragma once

#include <functional>

#include "vdialog.h"
#include "vprogressbar.h"
#include "vtimer.h"

class Progress : public VDialog {
    VCLASS(Progress, VDialog)
public:
    // The pieces are counted from 0. One that answers false ends the task.
    Progress(int count, std::function<bool(int number)> doPiece);

    // Whether all pieces are done. If not, the thread's error code is what the last one has left,
    // or ERROR_CANCELLED.
    bool Run(VWindow* owner, const char* title);

private:
    bool WorkFor(unsigned long milliseconds);
    bool Created(VWindow*, VEventData*);
    bool GoOn(VObject*, VEventData*);

    const int fCount;
    const std::function<bool(int number)> fDoPiece;
    int fDone = 0;
    unsigned long fError;
    VString fTitle;
    VProgressBar fBar;
    VTimer fTimer;
};
