#include <fstream>
#include <string>

#include "kernel/resources.h"
#include "kernel/text.h"
#include "ole/apartment.h"
#include "ole/link.h"
#include "oledlg.h"
#include "res/busydialog.h"
#include "res/texts.h"
#include "user/dialogs/dialogs.h"
#include "winuser.h"

using namespace platform;

// The name of a process's program; empty when it has ended.
static std::string NameOf(HTASK task) {
    std::string name;
    const uintptr_t process = reinterpret_cast<uintptr_t>(task);
    std::getline(std::ifstream("/proc/" + std::to_string(process) + "/comm"), name);
    return AnsiFromUtf8(name);
}

static INT_PTR HandleBusyDialog(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_COMMAND)
        return EndDialog(dialog, LOWORD(wParam) == IDRETRY ? OLEUI_BZ_RETRYSELECTED : OLEUI_CANCEL);
    if (message != WM_INITDIALOG)
        return FALSE;
    const OLEUIBUSY& busy = *reinterpret_cast<const OLEUIBUSY*>(lParam);
    const std::string name = busy.hTask ? NameOf(busy.hTask) : "";
    const bool isSilent = busy.dwFlags & BZ_NOTRESPONDINGDIALOG;
    const UINT text = name.empty() ? isSilent ? kOtherNotRespondingText : kOtherBusyWithElseText
                      : isSilent   ? kNotRespondingText
                                   : kBusyWithElseText;
    SetDlgItemText(dialog, kBusyText, SystemText(text, {name}).c_str());
    if (busy.lpszCaption)
        SetWindowText(dialog, busy.lpszCaption);
    EnableWindow(GetDlgItem(dialog, IDCANCEL),
                 !isSilent && !(busy.dwFlags & BZ_DISABLECANCELBUTTON));
    EnableWindow(GetDlgItem(dialog, IDRETRY), !(busy.dwFlags & BZ_DISABLERETRYBUTTON));
    if (busy.lphWndDialog)
        *busy.lphWndDialog = dialog;
    if (Awaited* const wait = CurrentApartment().questioned)
        wait->SetDialog(dialog);
    return TRUE;
}

UINT OleUIBusy(OLEUIBUSY* busy) {
    if (busy->hTask && NameOf(busy->hTask).empty())
        return OLEUI_BZERR_HTASKINVALID;
    const INT_PTR answer =
        RunDialog({LoadSystemPattern("BusyDialog", kBusyProgramText), nullptr, busy->hWndOwner,
                   HandleBusyDialog, reinterpret_cast<LPARAM>(busy)});
    if (Awaited* const wait = CurrentApartment().questioned)
        wait->SetDialog(nullptr);
    return answer > 0 ? static_cast<UINT>(answer) : OLEUI_CANCEL;
}
