#include "voleapplication/messagefilter.h"

#include <algorithm>
#include <iterator>

#include "oledlg.h"
#include "winuser.h"

namespace {

constexpr DWORD kGiveUp = UINT32_MAX;
constexpr DWORD kRetryAtOnce = 0;
constexpr DWORD kRetryDelay = 500;

// Whether the person clicks or types. The messages stay in the queue.
bool IsInputWaiting() {
    constexpr UINT kInput[] = {WM_LBUTTONDOWN,     WM_LBUTTONDBLCLK, WM_NCLBUTTONDOWN,
                               WM_NCLBUTTONDBLCLK, WM_KEYDOWN,       WM_SYSKEYDOWN};
    return std::any_of(std::begin(kInput), std::end(kInput), [](UINT id) {
        MSG message;
        return ::PeekMessage(&message, nullptr, id, id, PM_NOREMOVE);
    });
}

// The active window, if the application's own is on the same thread.
HWND FindOwner(const VWindow* window) {
    if (!window)
        return nullptr;
    const HWND handle = window->GetHandle(), active = ::GetActiveWindow();
    const bool isSameThread = active && ::GetWindowThreadProcessId(active, nullptr) ==
                                            ::GetWindowThreadProcessId(handle, nullptr);
    return isSameThread ? active : handle;
}

}  // namespace

DWORD VIMessageFilter::HandleInComingCall(DWORD, HTASK, DWORD, INTERFACEINFO*) {
    return SERVERCALL_ISHANDLED;
}

DWORD VIMessageFilter::RetryRejectedCall(HTASK callee, DWORD time, DWORD reason) {
    if (reason != SERVERCALL_RETRYLATER || !usesServerBusyDialog)
        return kGiveUp;
    if (time <= serverBusyTimeout)
        return kRetryDelay;
    switch (ShowDialog(callee, 0, nullptr)) {
    case OLEUI_BZERR_HTASKINVALID: return serverBusyTimeout;
    case OLEUI_BZ_RETRYSELECTED: return kRetryAtOnce;
    default: return kGiveUp;
    }
}

DWORD VIMessageFilter::MessagePending(HTASK callee, DWORD time, DWORD) {
    if (time <= notRespondingTimeout || fIsShowing || !usesNotRespondingDialog || !IsInputWaiting())
        return PENDINGMSG_WAITDEFPROCESS;
    fIsShowing = true;
    // A window that was told to close meanwhile would go from under the dialog.
    MSG message;
    while (::PeekMessage(&message, nullptr, WM_CLOSE, WM_CLOSE, PM_REMOVE)) {
    }
    ShowDialog(callee, BZ_NOTRESPONDINGDIALOG, &fDialog);
    fDialog = nullptr;
    fIsShowing = false;
    return PENDINGMSG_WAITNOPROCESS;
}

UINT VIMessageFilter::ShowDialog(HTASK callee, DWORD flags, HWND* dialog) {
    const VString title = applicationTitle;  // which may change while the dialog is up
    OLEUIBUSY busy = {};
    busy.cbStruct = sizeof busy;
    busy.dwFlags = flags;
    busy.hWndOwner = FindOwner(applicationWindow);
    busy.lpszCaption = title.GetEmpty() ? nullptr : title.GetAnsiText();
    busy.hTask = callee;
    busy.lphWndDialog = dialog;
    return ::OleUIBusy(&busy);
}
