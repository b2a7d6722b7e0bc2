// What a thread does while other programs are busy with its calls.
#pragma once

#include "oleobject.h"
#include "vevent.h"
#include "vstring.h"
#include "vwindow.h"

class VIMessageFilter : public platform::Implements<IMessageFilter> {
public:
    DWORD HandleInComingCall(DWORD callType, HTASK caller, DWORD time,
                             INTERFACEINFO* interface) override;
    DWORD RetryRejectedCall(HTASK callee, DWORD time, DWORD reason) override;
    DWORD MessagePending(HTASK callee, DWORD time, DWORD pendingType) override;

    // The settings of VOleApplicationObject. A time-out has 100 ms at least.
    bool usesServerBusyDialog = true;
    bool usesNotRespondingDialog = true;
    unsigned int serverBusyTimeout = 5000;
    unsigned int notRespondingTimeout = 5000;
    VLink<VWindow> applicationWindow;
    VString applicationTitle;

    HWND GetDialog() const { return fDialog; }

private:
    UINT ShowDialog(HTASK callee, DWORD flags, HWND* dialog);

    bool fIsShowing = false;  // the not-responding dialog
    HWND fDialog = nullptr;
};
