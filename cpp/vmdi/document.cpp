#include <algorithm>
#include <utility>

#include "vapplication.h"
#include "vapplication/system.h"
#include "vcolor.h"
#include "vdebug.h"
#include "vmdi.h"
#include "vmessage.h"
#include "vmodule.h"
#include "vperthread.h"
#include "vwindowevent.h"
#include "winuser.h"

VMDIChild::VMDIChild() : VMDIChild(nullptr, nullptr) {}

VMDIChild::VMDIChild(VMDIParent* frame, HWND handle) : VForm(frame, handle), fFrame(frame) {
    SetBackColor(VColorValue::Window);
}

// --- Its window ---

bool VMDIChild::MakeWindow(VWindow* parent, unsigned int, const char* className, const char* text,
                           const VRect& rectangle, VStyle style, VStyle extendedStyle, void* data) {
    if (parent)
        fFrame = parent->IsDerivedFrom(VMDIParent::ClassID()) ? static_cast<VMDIParent*>(parent)
                                                              : nullptr;
    if (!GetClientHandle()) {
        VError::SetLastError(VError::kWindowNotCreated);
        return false;
    }
    fIsShown = style & WS_VISIBLE;
    const Guard self(*this);
    SetEventHandler(CreateEvent, this, &VMDIChild::CreateHandler);
    const HWND handle =
        MakeDocument(className, text, rectangle, style & ~WS_VISIBLE, extendedStyle, data);
    if (!self)
        return false;
    RemoveEventHandler(CreateEvent, this, &VMDIChild::CreateHandler);
    if (!handle) {
        VError::SetLastError(VError::kWindowNotCreated);
        return false;
    }
    BeginWindow();
    SetVirtualClientRectangle(GetClientRectangle());
    ::ShowWindow(handle, !fIsShown             ? SW_HIDE
                         : style & WS_MAXIMIZE ? SW_SHOWMAXIMIZED
                         : style & WS_MINIMIZE ? SW_SHOWMINIMIZED
                                               : SW_SHOW);
    if (self && fFrame)
        fFrame->UpdateWindowMenu();
    return self && GetValid();
}

HWND VMDIChild::MakeDocument(const char* className, const char* text, const VRect& rectangle,
                             VStyle style, VStyle extendedStyle, void* data) {
    VClassPerThreadData* thread = VGetClassPerThreadData(true);
    if (!thread)
        return nullptr;
    const HINSTANCE module = VApplication::GetLibraryModule().GetHandle();
    VWindow* outer = std::exchange(thread->windowUnderCreation, this);
    const HWND handle =
        System::MakesDocuments()
            ? ::CreateWindowEx(extendedStyle | WS_EX_MDICHILD, className, text, style, rectangle.x,
                               rectangle.y, rectangle.width, rectangle.height, GetClientHandle(),
                               nullptr, module, data)
            : ::CreateMDIWindow(className, text, style, rectangle.x, rectangle.y, rectangle.width,
                                rectangle.height, GetClientHandle(), module,
                                reinterpret_cast<LPARAM>(data));
    thread->windowUnderCreation = outer;
    return handle;
}

// Handlers see the document as it is going to be, shown or not, and may change that.
bool VMDIChild::CreateHandler(VWindow* source, VEventData* data) {
    const Guard self(*this);
    ChangeStyle(WS_VISIBLE, fIsShown);
    CallEventHandler(CreateEvent, source, data, nullptr, data->position + 1);
    if (!self)
        return true;
    fIsShown = GetVisible();
    ChangeStyle(WS_VISIBLE, false);
    return true;
}

// The frame would take a new window for another document.
bool VMDIChild::CloneWindow(VStyle style, VStyle extendedStyle, void*) {
    return GetHandle() && ChangeStylesInPlace(style, extendedStyle);
}

bool VMDIChild::Destroy() {
    return GetValid() && GetClientHandle() ? AskClient(WM_MDIDESTROY) : VForm::Destroy();
}

// --- What its frame does with it ---

bool VMDIChild::AskClient(unsigned int message) const {
    const HWND handle = GetHandle();
    if (handle)
        ::SendMessage(GetClientHandle(), message, reinterpret_cast<uintptr_t>(handle), 0);
    return handle;
}

bool VMDIChild::Maximize() {
    return AskClient(WM_MDIMAXIMIZE);
}

bool VMDIChild::Restore() {
    return AskClient(WM_MDIRESTORE);
}

bool VMDIChild::Activate() const {
    return AskClient(WM_MDIACTIVATE);
}

bool VMDIChild::GetActive() const {
    return GetHandle() && fFrame && fFrame->GetActiveChild() == this;
}

bool VMDIChild::FilterMessage(VMessage& message, bool& swallow) {
    return VWindow::FilterMessage(message, swallow) ||
           (fFrame && fFrame->FilterMessage(message, swallow));
}

// --- Messages ---

// A document may be as much larger than the system allows as the room has grown, unless it has
// limits of its own.
void VMDIChild::RaiseLimits(MINMAXINFO& limits) const {
    RECT client = {};
    ::GetWindowRect(GetClientHandle(), &client);
    const VSize initial = fFrame ? fFrame->fInitialClientSize : VSize();
    limits.ptMaxTrackSize.x += client.right - client.left - initial.width;
    limits.ptMaxTrackSize.y += client.bottom - client.top - initial.height;

    const VSize least = GetMinimumTrackingSize(), most = GetMaximumTrackingSize();
    limits.ptMinTrackSize.x = std::max<LONG>(limits.ptMinTrackSize.x, least.width);
    limits.ptMinTrackSize.y = std::max<LONG>(limits.ptMinTrackSize.y, least.height);
    if (most.width != -1)
        limits.ptMaxTrackSize.x = std::min<LONG>(limits.ptMaxTrackSize.x, most.width);
    if (most.height != -1)
        limits.ptMaxTrackSize.y = std::min<LONG>(limits.ptMaxTrackSize.y, most.height);
}

void VMDIChild::TellActivation(HWND loser, HWND winner) {
    const bool isActive = winner == GetHandle();
    VActivateEventData data;
    data.otherHandle = isActive ? loser : winner;
    data.otherWindow = FindWindow(data.otherHandle);
    data.clicked = true;
    CallEventHandler(isActive ? ActivateEvent : DeactivateEvent, this, &data);
}

// Gives it to where it was in the document.
bool VMDIChild::TakeFocus(const VMessage& message, long& result) {
    const Guard self(*this);
    const HWND focus = std::exchange(fFocusWindow, nullptr);
    const bool isProcessed = VForm::ProcessMessage(message, result);
    if (!self || !GetFocus())
        return isProcessed;
    if (::IsChild(GetHandle(), focus) && ::IsWindowVisible(focus))
        ::SetFocus(focus);
    else if (VWindow* client = GetClientWindow())
        client->SetFocus();
    return isProcessed;
}

bool VMDIChild::ProcessMessage(const VMessage& message, long& result) {
    const Guard self(*this);
    switch (message.message) {
    case WM_GETMINMAXINFO:
        DefaultProcess(message, result);
        RaiseLimits(*reinterpret_cast<MINMAXINFO*>(message.lParam));
        result = 0;
        return true;
    case WM_MDIACTIVATE:
        TellActivation(reinterpret_cast<HWND>(message.wParam),
                       reinterpret_cast<HWND>(message.lParam));
        break;
    case WM_NCACTIVATE:
        if (const HWND focus = ::GetFocus();
            !message.wParam && (focus == GetHandle() || ::IsChild(GetHandle(), focus)))
            fFocusWindow = focus;
        break;
    case WM_SETFOCUS: return TakeFocus(message, result);
    default: break;
    }
    return !self || VForm::ProcessMessage(message, result);
}

bool VMDIChild::DefaultProcess(const VMessage& message, long& result) {
    result = ::DefMDIChildProc(GetHandle(), message.message, message.wParam, message.lParam);
    return true;
}
