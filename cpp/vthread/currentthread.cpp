#include "vdebug/systemtext.h"
#include "vperthread.h"
#include "vthread.h"
#include "winbase.h"
#include "winnls.h"

VThreadHandle VCurrentThread::GetHandle() const {
    return ::GetCurrentThread();
}

unsigned long VCurrentThread::GetID() const {
    return ::GetCurrentThreadId();
}

VThread VCurrentThread::Create(VThread::Function function, void* parameter, bool suspended,
                               unsigned long stackSize) {
    VThread thread;
    thread.Create(function, parameter, suspended, stackSize);
    return thread;
}

VThread VCurrentThread::Create(VObject* target, VThread::Member function, void* parameter,
                               bool suspended, unsigned long stackSize) {
    VThread thread;
    thread.Create(target, function, parameter, suspended, stackSize);
    return thread;
}

void* VCurrentThread::GetUserData() {
    VClassPerThreadData* data = VGetClassPerThreadData(false);
    return data ? data->userData : nullptr;
}

bool VCurrentThread::SetUserData(void* userData) {
    VClassPerThreadData* data = VGetClassPerThreadData(true);
    if (data)
        data->userData = userData;
    return data;
}

VString VCurrentThread::GetName() {
    VClassPerThreadData* data = VGetClassPerThreadData(false);
    return data ? data->threadName : VString("");
}

bool VCurrentThread::SetName(const VString& name) {
    VClassPerThreadData* data = VGetClassPerThreadData(true);
    if (data)
        data->threadName = name;
    return data;
}

bool VCurrentThread::Sleep(unsigned long milliseconds) {
    ::Sleep(milliseconds);
    return true;
}

unsigned long VCurrentThread::GetErrorCode() {
    return ::GetLastError();
}

bool VCurrentThread::SetErrorCode(unsigned long code) {
    ::SetLastError(code);
    return true;
}

VString VCurrentThread::GetErrorMessage(unsigned long code) {
    VString text;
    GetErrorMessage(text, code);
    return text;
}

bool VCurrentThread::GetErrorMessage(VString& text, unsigned long code) {
    VString found = GetSystemText(code ? code : ::GetLastError(), ::GetSystemDefaultLangID());
    text = found.GetNull() ? "" : found;
    return true;
}

void VCurrentThread::FreeThreadData() {
    VPerThreadData::Release(-1);
}
