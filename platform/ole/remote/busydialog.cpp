#include <fstream>
#include <string>

#include "kernel/resources.h"
#include "kernel/text.h"
#include "ole/remote/apartment.h"
#include "ole/remote/link.h"
#include "oledlg.h"
#include "res/busydialog.h"
#include "res/texts.h"
#include "user/dialogs/systemdialog.h"
#include "winuser.h"

using namespace platform;

// The name of a process's program; empty when it has ended.
static std::string NameOf(HTASK task) {
    std::string name;
    const uintptr_t process = reinterpret_cast<uintptr_t>(task);
    std::getline(std::ifstream("/proc/" + std::to_string(process) + "/comm"), name);
    return AnsiFromUtf8(name);
}

namespace {

class BusyDialog final : public SystemDialog {
public:
    explicit BusyDialog(const OLEUIBUSY& structure) : fStructure(structure) {}

private:
    void Begin() override;

    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM) override {
        if (message != WM_COMMAND || LOWORD(wParam) != IDRETRY)
            return FALSE;
        End(OLEUI_BZ_RETRYSELECTED);
        return TRUE;
    }

    const OLEUIBUSY& fStructure;
};

void BusyDialog::Begin() {
    const std::string name = fStructure.hTask ? NameOf(fStructure.hTask) : "";
    const bool isSilent = fStructure.dwFlags & BZ_NOTRESPONDINGDIALOG;
    const UINT text = name.empty() ? isSilent ? kOtherNotRespondingText : kOtherBusyWithElseText
                      : isSilent   ? kNotRespondingText
                                   : kBusyWithElseText;
    SetWindowText(GetPart(kBusyText), SystemText(text, {name}).c_str());
    if (fStructure.lpszCaption)
        SetWindowText(fWindow, fStructure.lpszCaption);
    EnableWindow(GetPart(IDCANCEL), !isSilent && !(fStructure.dwFlags & BZ_DISABLECANCELBUTTON));
    EnableWindow(GetPart(IDRETRY), !(fStructure.dwFlags & BZ_DISABLERETRYBUTTON));
    if (fStructure.lphWndDialog)
        *fStructure.lphWndDialog = fWindow;
    if (Awaited* const wait = CurrentApartment().questioned)
        wait->SetDialog(fWindow);
}

}  // namespace

UINT OleUIBusy(OLEUIBUSY* busy) {
    if (busy->hTask && NameOf(busy->hTask).empty())
        return OLEUI_BZERR_HTASKINVALID;
    const INT_PTR answer = BusyDialog(*busy).Run(
        {LoadSystemTemplate("BusyDialog", kBusyProgramText), nullptr, busy->hWndOwner});
    if (Awaited* const wait = CurrentApartment().questioned)
        wait->SetDialog(nullptr);
    return answer > 0 ? static_cast<UINT>(answer) : OLEUI_CANCEL;
}
