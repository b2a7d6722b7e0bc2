#include <algorithm>
#include <utility>

#include "voleapplication.h"
#include "voleapplication/messagefilter.h"
#include "vperthread.h"

static constexpr unsigned int kLeastTimeout = 100;  // milliseconds

// --- The thread's object ---

VOleApplicationObject* VOleApplicationObject::GetOleApplicationObject() {
    const VClassPerThreadData* thread = VGetClassPerThreadData(false);
    return thread ? thread->oleApplication : nullptr;
}

bool VOleApplicationObject::OleApplicationInitialize() {
    VClassPerThreadData* thread = VGetClassPerThreadData(true);
    if (!thread)
        return false;
    if (thread->oleApplicationInitializations++)
        return true;
    auto* application = new VOleApplicationObject;
    if (application && !application->Initialize()) {
        delete application;
        application = nullptr;
    }
    thread->oleApplication = application;
    return true;
}

bool VOleApplicationObject::OleApplicationUnInitialize() {
    VClassPerThreadData* thread = VGetClassPerThreadData(false);
    if (!thread || !thread->oleApplicationInitializations)
        return false;
    // Its filter is revoked once the thread has no object any more.
    if (!--thread->oleApplicationInitializations)
        delete std::exchange(thread->oleApplication, nullptr);
    return true;
}

// --- The message filter ---

bool VOleApplicationObject::Uninitialize() {
    FiniMessageFilter();
    return true;
}

// The thread has one filter, which all its objects share.
bool VOleApplicationObject::InitMessageFilter() {
    if (fFilter)
        return true;
    VOleApplicationObject* first = GetOleApplicationObject();
    if (first && first != this) {
        if (!first->InitMessageFilter())
            return false;
        fFilter = first->fFilter;
        fFilter->AddRef();
        return true;
    }
    fFilter = new VIMessageFilter;
    fFilter->AddRef();
    ::CoRegisterMessageFilter(fFilter, nullptr);
    return true;
}

void VOleApplicationObject::FiniMessageFilter() {
    if (!fFilter)
        return;
    if (!GetOleApplicationObject())
        ::CoRegisterMessageFilter(nullptr, nullptr);
    std::exchange(fFilter, nullptr)->Release();
}

// --- Settings ---

bool VOleApplicationObject::SetShowAutomationErrors(bool show) {
    fShowsErrors = show;
    if (VOleApplicationObject* first = GetOleApplicationObject())
        first->fShowsErrors = show;
    return true;
}

bool VOleApplicationObject::GetShowAutomationErrors() const {
    const VOleApplicationObject* first = GetOleApplicationObject();
    return (first ? first : this)->fShowsErrors;
}

bool VOleApplicationObject::SetUseServerBusyDialog(bool use) {
    return fFilter && (fFilter->usesServerBusyDialog = use, true);
}

bool VOleApplicationObject::GetUseServerBusyDialog() const {
    return fFilter && fFilter->usesServerBusyDialog;
}

bool VOleApplicationObject::SetUseNotRespondingDialog(bool use) {
    return fFilter && (fFilter->usesNotRespondingDialog = use, true);
}

bool VOleApplicationObject::GetUseNotRespondingDialog() const {
    return fFilter && fFilter->usesNotRespondingDialog;
}

bool VOleApplicationObject::SetServerBusyTimeout(unsigned int milliseconds) {
    return fFilter && (fFilter->serverBusyTimeout = std::max(milliseconds, kLeastTimeout), true);
}

unsigned int VOleApplicationObject::GetServerBusyTimeout() const {
    return fFilter ? fFilter->serverBusyTimeout : UINT32_MAX;
}

bool VOleApplicationObject::SetNotRespondingTimeout(unsigned int milliseconds) {
    return fFilter && (fFilter->notRespondingTimeout = std::max(milliseconds, kLeastTimeout), true);
}

unsigned int VOleApplicationObject::GetNotRespondingTimeout() const {
    return fFilter ? fFilter->notRespondingTimeout : UINT32_MAX;
}

bool VOleApplicationObject::SetApplicationWindow(VWindow* window) {
    return fFilter && (fFilter->applicationWindow = window, true);
}

VWindow* VOleApplicationObject::GetApplicationWindow() const {
    return fFilter ? fFilter->applicationWindow : nullptr;
}

bool VOleApplicationObject::SetApplicationTitle(const VString& title) {
    return fFilter && (fFilter->applicationTitle = title, true);
}

HWND VOleApplicationObject::GetBusyDialogHandle() const {
    return fFilter ? fFilter->GetDialog() : nullptr;
}
