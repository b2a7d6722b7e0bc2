#include "voleapplication.h"
#include "voleserver.h"

// --- Shared objects ---

VOleDLLApplication::VOleDLLApplication() : fManager(new VOleClassManager(false)) {
    VOleInitialize();
}

VOleDLLApplication::~VOleDLLApplication() {
    fManager.reset();
    VOleUnInitialize();
}

unsigned int VOleDLLApplication::DllRegisterServer() {
    return fManager->RegisterServer(this);
}

unsigned int VOleDLLApplication::DllUnregisterServer() {
    return fManager->UnregisterServer(this);
}

unsigned int VOleDLLApplication::DllGetClassObject(const GUID& classID, const GUID& id,
                                                   void** object) {
    return fManager->GetClassObject(classID, id, object);
}

unsigned int VOleDLLApplication::DllCanUnloadNow() {
    return fManager->CanUnloadNow();
}

// --- Programs ---

VOleExeApplication::VOleExeApplication() : fManager(new VOleClassManager(true)) {
    VOleInitialize();
}

VOleExeApplication::~VOleExeApplication() {
    fManager.reset();
    VOleUnInitialize();
}

unsigned int VOleExeApplication::ExeRegisterServer() {
    return fManager->RegisterServer(this);
}

unsigned int VOleExeApplication::ExeUnregisterServer() {
    return fManager->UnregisterServer(this);
}

unsigned int VOleExeApplication::ExeRegisterClassObjects() {
    return fManager->RegisterClassObjects();
}

unsigned int VOleExeApplication::ExeRevokeClassObjects() {
    return fManager->RevokeClassObjects();
}

bool VOleExeApplication::SetUserMode(bool on) {
    return (!on || fAllowsUserMode) && fManager->SetUserMode(on);
}

bool VOleExeApplication::GetUserMode() const {
    return fManager->GetUserMode();
}

bool VOleExeApplication::SetAllowUserMode(bool allow) {
    fAllowsUserMode = allow;
    return fManager->SetUserMode(false);
}

// Whether the command line begins with a switch, in any letter case; its name may go on. What has a
// second slash is the path of a document.
static bool HasSwitch(const VString& commandLine, const VString& name) {
    const VString first = commandLine.Left(commandLine.Position(' '));
    const char16_t mark = first[0];
    return (mark == '-' || (mark == '/' && first.Position('/', 1) == VString::kNotFound)) &&
           VString::Compare(first.Substring(1, name.GetLength()), name, false) == 0;
}

int VOleExeApplication::EntryPoint(HINSTANCE instance, HINSTANCE previous, char* commandLine,
                                   int show) {
    const VString line = commandLine ? VString(commandLine) : GetCommandLine();
    if (HasSwitch(line, "RegServer"))
        return ExeRegisterServer();
    if (HasSwitch(line, "UnregServer"))
        return ExeUnregisterServer();
    if (fAllowsUserMode || !HasSwitch(line, "Embedding"))
        return VExeApplication::EntryPoint(instance, previous, commandLine, show);

    // Without its classes nobody would ever use it, nor end it.
    const bool isOffered = ExeRegisterClassObjects();
    if (isOffered)
        VExeApplication::EntryPoint(instance, previous, commandLine, show);
    ExeRevokeClassObjects();
    return isOffered ? 0 : 1;
}
