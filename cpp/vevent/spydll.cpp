#include <atomic>

#include "vmodule.h"
#include "vspydll.h"
#include "vstring.h"
#include "vwindow/dispatch.h"
#include "winbase.h"
#include "winuser.h"

static std::atomic<bool> isAllowed = false;

bool VSpyDLL::GetAllowSpyDLLLoad() {
    return isAllowed;
}

bool VSpyDLL::SetAllowSpyDLLLoad(bool allow) {
    isAllowed = allow;
    return true;
}

long VSpyDLL::SendSpyLoadDLLMessage(HWND window, const VString& name) {
    const ATOM atom = ::AddAtom(name.GetAnsiText());
    return ::SendMessage(window, GetPrivateMessage(), kLoadSpyDLL, atom);
}

long VSpyDLL::BroadcastSpyLoadDLLMessage(const VString& name) {
    return SendSpyLoadDLLMessage(HWND_BROADCAST, name);
}

long VSpyDLL::ExecuteSpyMessage(VWindow* window, const VMessage& message) {
    char name[256];
    if (!isAllowed || !::GetAtomName(LOWORD(message.lParam), name, sizeof name))
        return 0;
    VModule spy;  // stays loaded
    if (!spy.Load(name))
        return 0;
    const auto enter =
        reinterpret_cast<long (*)(VSpyDLLParameters*)>(spy.FindProcedure("_VSpyDLLEntryPoint@4"));
    VSpyDLLParameters parameters{window, message};
    return enter ? enter(&parameters) : 0;
}
