#include "vapplication.h"

#include "vapplication/watchers.h"
#include "vfilepath.h"
#include "vthread.h"
#include "winbase.h"
#include "winuser.h"

constinit VApplication* VApplication::_globalObject = nullptr;
constinit std::atomic<unsigned int> messageWatchers = 0;

VApplication::VApplication() {
    if (!_globalObject)
        _globalObject = this;
}

VApplication::~VApplication() {
    if (_globalObject == this)
        _globalObject = nullptr;
}

bool VApplication::SetApplicationObject(VApplication* application) {
    _globalObject = application;
    return true;
}

const VModule& VApplication::GetLocalModule() {
    if (!fLocalModule.GetHandle()) {
        HMODULE own = nullptr;
        ::GetModuleHandleEx(GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT |
                                GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS,
                            reinterpret_cast<const char*>(this), &own);
        fLocalModule.Load(own ? own : GetExecutableModule().GetHandle());
    }
    return fLocalModule;
}

void VApplication::Enter(HINSTANCE instance) {
    fLocalModule.Load(instance);
    fThread = ::GetCurrentThreadId();
}

long VApplication::Fire(VEventID id) {
    CallEventHandler(id, this, &fRecord);
    return fRecord.exitCode;
}

bool VApplication::Initialize(HINSTANCE, HINSTANCE, char*, int) {
    fRecord.abort = false;
    fRecord.exitCode = 0;
    Fire(StartEvent);
    return !fRecord.abort;
}

long VApplication::Run() {
    fThread = ::GetCurrentThreadId();
    return Fire(RunEvent);
}

void VApplication::Quit(unsigned long exitCode) {
    ::PostThreadMessage(fThread, WM_QUIT, exitCode, 0);
}

bool VApplication::SetAutomaticContextHelpHandling(bool on) {
    return fAutomaticContextHelp = on;
}

bool VApplication::SetMultiOSWarnings(bool on) {
    fMultiOSWarnings = on;
    return true;
}

VReadingDirection VApplication::GetReadingDirection() const {
    if (fReadingDirection != VReadingDirection::System)
        return fReadingDirection;
    return ::GetSystemMetrics(SM_MIDEASTENABLED) ? VReadingDirection::RightToLeft
                                                 : VReadingDirection::LeftToRight;
}

bool VApplication::SetEventHandler(VEventID id, VObject* target, VEventHandler handler,
                                   void* userData, const int* position) {
    if (id == BeforeProcessingEvent)
        messageWatchers |= kApplicationBefore;
    if (id == AfterProcessingEvent)
        messageWatchers |= kApplicationAfter;
    return VEventGenerator::SetEventHandler(id, target, handler, userData, position);
}

VExeApplication::VExeApplication() {
    SetApplicationObject(this);
}

int VExeApplication::EntryPoint(HINSTANCE instance, HINSTANCE previous, char* commandLine,
                                int show) {
    Enter(instance ? instance : GetExecutableModule().GetHandle());
    if (Initialize(instance, previous, commandLine, show))
        Run();
    return static_cast<int>(Uninitialize());
}

bool VDLLApplication::EntryPoint(HINSTANCE instance, DWORD reason, void* reserved) {
    if (reason == DLL_PROCESS_ATTACH)
        Enter(instance);
    VProcessEventData data;
    data.dynamic = !reserved;
    switch (reason) {
    case DLL_PROCESS_ATTACH: CallEventHandler(ProcessAttachEvent, this, &data); break;
    case DLL_PROCESS_DETACH: CallEventHandler(ProcessDetachEvent, this, &data); break;
    case DLL_THREAD_ATTACH: CallEventHandler(ThreadAttachEvent, this); break;
    case DLL_THREAD_DETACH: CallEventHandler(ThreadDetachEvent, this); break;
    }
    return data.result;
}
