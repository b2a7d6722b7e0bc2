#include <algorithm>
#include <vector>

#include "vapplication.h"
#include "vcolor.h"
#include "vmdi.h"
#include "vmenu.h"
#include "vmessage.h"
#include "vmodule.h"
#include "vwindowevent.h"
#include "winuser.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {QueryCloseEvent, &VMDIParent::DefaultEventHandler},
        {ResizeEvent, &VMDIParent::DefaultEventHandler},
        {},
    };
    return handlers;
}

VMDIParent::VMDIParent() : VMDIParent(nullptr, nullptr) {}

VMDIParent::VMDIParent(VWindow* parent, HWND handle) : VForm(parent, handle) {
    SetBackColor(VColorValue::Workspace);
    ShareEventHandlerList(GetDefaultHandlers());
}

VMDIParent::~VMDIParent() {
    RemoveOwnEventHandlers();
    // A document that minds can't stay without its frame.
    if (!VMDIParent::Destroy() && GetClientHandle())
        DestroyWindows();
}

long VMDIParent::AskClient(unsigned int message, unsigned long wParam, long lParam) const {
    return ::SendMessage(GetClientHandle(), message, wParam, lParam);
}

// --- Its windows ---

// The application's handlers of CreateEvent wait until there is a client window.
bool VMDIParent::MakeWindow(VWindow* parent, unsigned int id, const char* className,
                            const char* text, const VRect& rectangle, VStyle style,
                            VStyle extendedStyle, void* data) {
    const Guard self(*this);
    SetEventHandler(CreateEvent, this, &VMDIParent::DefaultEventHandler);
    const bool isMade = VForm::MakeWindow(parent, id, className, text, rectangle,
                                          style & ~WS_VISIBLE, extendedStyle, data);
    const bool hasClient = self && isMade && MakeClient(rectangle);
    if (!self)
        return false;
    RemoveEventHandler(CreateEvent, this, &VMDIParent::DefaultEventHandler);
    if (!isMade)
        return false;
    VCreateEventData created;
    CallEventHandler(CreateEvent, this, &created);
    if (self && style & WS_VISIBLE)
        SetVisible(true);
    return self && hasClient;
}

bool VMDIParent::MakeClient(const VRect& rectangle) {
    constexpr UINT kFirstDocument = 5000;
    constexpr int kAnywhere = CW_USEDEFAULT;
    const bool isSized = rectangle.width != kAnywhere && rectangle.height != kAnywhere;
    const VRect size = isSized ? rectangle : GetRectangle();
    CLIENTCREATESTRUCT record = {nullptr, kFirstDocument};
    const HWND handle = ::CreateWindowEx(0, "MDICLIENT", nullptr,
                                         WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN | WS_VSCROLL |
                                             WS_HSCROLL | MDIS_ALLCHILDSTYLES,
                                         0, 0, size.width, size.height, GetHandle(), nullptr,
                                         VApplication::GetLibraryModule().GetHandle(), &record);
    if (!handle)
        return false;
    fInitialClientSize = VSize(size.width, size.height);
    fClient = std::make_unique<VWindow>();
    fClient->SetBackColor(VColorValue::Inherited);
    fClient->AttachToWindow(handle, false, true);
    fClient->SetEventHandler(EraseBackgroundEvent, this, &VForm::EraseBackgroundHandler);
    fClient->RemoveEventHandler(ScrollEvent, true);  // the system scrolls the documents itself
    return SetClientWindow(fClient.get());
}

// What would be made anew is another kind of window, without the documents.
bool VMDIParent::CloneWindow(VStyle style, VStyle extendedStyle, void*) {
    return GetHandle() && ChangeStylesInPlace(style, extendedStyle);
}

bool VMDIParent::DefaultProcess(const VMessage& message, long& result) {
    // The system would destroy the frame although a document minds.
    if (message.message == WM_CLOSE && GetClientHandle()) {
        result = 0;
        return true;
    }
    result = ::DefFrameProc(GetHandle(), GetClientHandle(), message.message, message.wParam,
                            message.lParam);
    return true;
}

bool VMDIParent::FilterMessage(VMessage& message, bool& swallow) {
    MSG translated = message.GetMSG();
    if (!GetClientHandle() || !::TranslateMDISysAccel(GetClientHandle(), &translated))
        return VForm::FilterMessage(message, swallow);
    swallow = true;
    return true;
}

bool VMDIParent::DefaultEventHandler(VWindow* source, VEventData* data) {
    switch (data->eventID) {
    case QueryCloseEvent: return GetClientHandle() && IsRefused(QueryCloseEvent);
    case ResizeEvent:
        // The form leaves the documents the room that they have; the system would give them all.
        CallEventHandler(ResizeEvent, source, data, nullptr, data->position + 1);
        return true;
    default: return true;
    }
}

// --- Closing ---

// Asks the documents one after the other, each as the active one, so that the person sees which one
// it is about. What closes a document unless somebody minds has to wait for the answers of all.
bool VMDIParent::IsRefused(VEventID question) {
    std::vector<HWND> documents;
    for (HWND each = ::GetWindow(GetClientHandle(), GW_CHILD); each;
         each = ::GetWindow(each, GW_HWNDNEXT))
        if (::GetWindowLong(each, GWL_STYLE) & WS_VISIBLE && ::IsWindowEnabled(each))
            documents.push_back(each);
    if (!documents.empty())
        std::reverse(documents.begin() + 1, documents.end());

    const Guard self(*this);
    for (const HWND handle : documents) {
        if (self)
            AskClient(WM_MDIACTIVATE, reinterpret_cast<uintptr_t>(handle));
        VWindow* document = self ? FindWindow(handle) : nullptr;
        if (!document)
            continue;
        const Guard lives(*document);
        const bool closes =
            document->RemoveEventHandler(CloseEvent, document, &VForm::FormCloseEventHandler);
        const bool minds = document->CallEventHandler(question, this);
        constexpr int kLast = -1;
        if (lives && closes)
            document->SetEventHandler(CloseEvent, document, &VForm::FormCloseEventHandler, nullptr,
                                      &kLast);
        if (minds && lives && document->GetValid())
            return true;
    }
    if (self && !documents.empty())
        AskClient(WM_MDIACTIVATE, reinterpret_cast<uintptr_t>(documents.front()));
    return !self;
}

bool VMDIParent::Destroy() {
    return GetClientHandle() && !IsRefused(CloseEvent) && DestroyWindows();
}

bool VMDIParent::DestroyWindows() {
    const Guard self(*this);
    SetClientWindow(nullptr);
    return self && ::DestroyWindow(GetClientHandle()) && self && VForm::Destroy();
}

// --- Documents ---

VMDIChild* VMDIParent::GetActiveChild(bool* maximized) const {
    BOOL isMaximized = false;
    const long active = AskClient(WM_MDIGETACTIVE, 0, reinterpret_cast<long>(&isMaximized));
    if (maximized)
        *maximized = isMaximized;
    VWindow* found = FindWindow(reinterpret_cast<HWND>(active));
    return found && found->IsDerivedFrom(VMDIChild::ClassID()) ? static_cast<VMDIChild*>(found)
                                                               : nullptr;
}

static unsigned long HandleOf(const VMDIChild* child) {
    return child ? reinterpret_cast<uintptr_t>(child->GetHandle()) : 0;
}

bool VMDIParent::ActivateNext(VMDIChild* child) {
    AskClient(WM_MDINEXT, HandleOf(child), false);
    return true;
}

bool VMDIParent::ActivatePrevious(VMDIChild* child) {
    AskClient(WM_MDINEXT, HandleOf(child), true);
    return true;
}

bool VMDIParent::Cascade(bool skipDisabled) {
    return AskClient(WM_MDICASCADE, skipDisabled ? MDITILE_SKIPDISABLED : 0);
}

bool VMDIParent::Tile(bool horizontal, bool skipDisabled) {
    return AskClient(WM_MDITILE, (horizontal ? MDITILE_HORIZONTAL : MDITILE_VERTICAL) |
                                     (skipDisabled ? MDITILE_SKIPDISABLED : 0));
}

bool VMDIParent::ArrangeMinimized() {
    AskClient(WM_MDIICONARRANGE);
    return true;
}

// --- Menus ---

// A menu that isn't given stays as it is.
static long PackMenu(const VMenu* menu) {
    return menu ? reinterpret_cast<long>(menu->GetHandle()) : 0;
}

bool VMDIParent::SetMenu(VMenu* menu) {
    const Guard self(*this);
    if (VForm::SetMenu(menu) && self)
        AskClient(WM_MDISETMENU, PackMenu(GetMenu()));
    if (self)
        UpdateMenu();
    return true;
}

VMenu* VMDIParent::GetWindowMenu() const {
    return fWindowMenu;
}

bool VMDIParent::SetWindowMenu(VMenu* menu) {
    fWindowMenu = menu;
    AskClient(WM_MDISETMENU, 0, PackMenu(menu));
    UpdateMenu();
    return true;
}

bool VMDIParent::UpdateWindowMenu() {
    if (!fWindowMenu)
        return false;
    AskClient(WM_MDIREFRESHMENU);
    UpdateMenu();
    return true;
}
