#include "vform.h"

#include "vcolor.h"
#include "vcontrol.h"
#include "vdocking.h"
#include "vicon.h"
#include "vmenu.h"
#include "volecontainer/formwindow.h"
#include "vprimitive.h"
#include "vstatusbar.h"
#include "vwindow/dispatch.h"
#include "vwindowevent.h"
#include "winuser.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {HelpEvent, &VForm::HelpEventHandler},
        {CloseEvent, &VForm::FormCloseEventHandler},
        {DestroyEvent, &VForm::DestroyEventHandler},
        {EraseBackgroundEvent, &VForm::EraseBackgroundHandler},
        {MenuSelectEvent, &VForm::MenuSelectEventHandler},
        {SystemCommandEvent, &VForm::SystemCommandEventHandler},
        {CommandEvent, &VForm::CommandEventHandler},
        {InitPopupMenuEvent, &VForm::InitPopupMenuEventHandler},
        {InitMenuEvent, &VForm::InitMenuEventHandler},
        {ResizeEvent, &VForm::ResizeEventHandler},
        {ScrollEvent, &VForm::ScrollEventHandler},
        {},
    };
    return handlers;
}

VForm::VForm() : VForm(nullptr, nullptr) {}

VForm::VForm(VWindow* parent, HWND handle) : VWindow(parent, handle) {
    SetBackColor(VColorValue::DialogBackground);
    SetForeColor(VColorValue::WindowText);
    ShareEventHandlerList(GetDefaultHandlers());
}

VForm::~VForm() {
    RemoveOwnEventHandlers();
    SetVisible(false);
    while (const int count = fDockedWindows.GetCount())
        VForm::RemoveDockedWindow(fDockedWindows[count - 1]);
    ReleaseContents();
    VWindow::Destroy();
}

VStyle VForm::GetDefaultStyle() const {
    return WS_VISIBLE | WS_OVERLAPPEDWINDOW;
}

VStyle VForm::GetDefaultExtendedStyle() const {
    return 0;
}

// --- The window ---

bool VForm::MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                       const VRect& rectangle, VStyle style, VStyle extendedStyle, void* data) {
    const Guard self(*this);
    const bool isMade =
        VWindow::MakeWindow(parent, id, className, text, rectangle, style, extendedStyle, data);
    if (self && GetHandle())
        SetVirtualClientRectangle(GetClientRectangle());
    return isMade;
}

bool VForm::LoadWindow(VWindow* parent, const VResourceID& resource, HINSTANCE module) {
    const bool isLoaded = VWindow::LoadWindow(parent, resource, module);
    if (GetHandle())
        SetVirtualClientRectangle(GetClientRectangle());
    return isLoaded;
}

bool VForm::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    if (!GetHandle())
        return false;
    const Guard self(*this);
    const VIcon icon = GetIcon(false);
    LeaveFormWindow(*this);
    if (!self || !VWindow::CloneWindow(style, extendedStyle, data))
        return false;
    SetIcon(icon, false);
    if (self)
        EnterFormWindow(*this);
    if (!self)
        return false;
    VRect area = GetClientRectangle();
    AdjustClientRectangle(area, true);
    return true;
}

bool VForm::ProcessMessage(const VMessage& message, long& result) {
    switch (message.message) {
    case WM_CREATE: fPreviousClientRectangle = GetClientRectangle(); break;
    case WM_ACTIVATE: {
        const HWND focus = ::GetFocus();
        if (LOWORD(message.wParam) == WA_INACTIVE) {
            fFocusWindow = ::IsChild(GetHandle(), focus) ? focus : nullptr;
            break;
        }
        const Guard self(*this);
        // A handler may show a message, for which the form is left before it has the focus again.
        const HWND place = fFocusWindow;
        const bool isProcessed = VWindow::ProcessMessage(message, result);
        if (self && !fFocusWindow)
            fFocusWindow = place;
        // The system has given it to the form itself.
        if (self && GetFocus() && ::IsChild(GetHandle(), fFocusWindow) &&
            ::IsWindowVisible(fFocusWindow))
            ::SetFocus(fFocusWindow);
        return isProcessed;
    }
    case WM_CLOSE: {
        const Guard self(*this);
        if (FireEvent(this, QueryCloseEvent) || !GetValid() || FireEvent(this, CloseEvent) ||
            !GetValid()) {
            result = 0;
            return true;
        }
        break;
    }
    case WM_GETMINMAXINFO: return LimitSize(message, result);
    case WM_INITMENU: {
        VMessageEventData data(message);
        if (FireEvent(this, InitMenuEvent, &data))
            return true;
        break;
    }
    }
    return VWindow::ProcessMessage(message, result);
}

bool VForm::Close() {
    return GetHandle() && ::PostMessage(GetHandle(), WM_CLOSE, 0, 0);
}

bool VForm::FormCloseEventHandler(VForm*, VEventData*) {
    Destroy();
    return false;
}

bool VForm::DestroyEventHandler(VWindow*, VEventData*) {
    ReleaseContents();
    return false;
}

void VForm::ReleaseContents() {
    ResetSystemMenu();
    // The window isn't told, since it would get another size at its end.
    if (VMenu* menu = fMenu) {
        fMenu = nullptr;
        menu->SetParent(nullptr);
        menu->Destroy();
    }
    delete std::exchange(fStatusBar, nullptr);
    fClientWindow = nullptr;
    fObjects.Clear(false);
    fObjectNames.Clear(true);
}

// --- Its controls ---

int VForm::GetControlCount() const {
    return GetControls().GetCount();
}

VControl* VForm::GetControl(int index) const {
    return GetControls()[index];
}

bool VForm::FDXInitializeControls() {
    for (VControl* control : GetControls())
        if (control)
            control->FDXIn();
    return true;
}

// Without a window nobody has changed anything: the page of a sheet that was never shown would give
// its empty fields back.
bool VForm::FDXUpdateControls() {
    if (!GetHandle())
        return true;
    for (VControl* control : GetControls())
        if (control)
            control->FDXOut();
    return true;
}

unsigned int VForm::GetWindowID() const {
    return 0;
}

bool VForm::SetWindowID(unsigned int id) {
    return id == 0;
}

unsigned int VForm::AssignWindowID() {
    while (GetHandle() && ::GetDlgItem(GetHandle(), fNextWindowID))
        fNextWindowID++;
    return fNextWindowID++;
}

// --- Named objects ---

bool VForm::AddObject(VObject* object, const VString& name) {
    if (!object)
        return false;
    RemoveObject(object);
    fObjects.Append(object);
    fObjectNames.Append(new VString(name));
    return true;
}

// The form that this one lies in.
static VForm* FindOuterForm(const VForm& form) {
    VWindow* parent = form.GetParent();
    while (parent && !parent->IsDerivedFrom(VForm::ClassID()))
        parent = parent->GetParent();
    return static_cast<VForm*>(parent);
}

int VForm::FindIndex(const VString& name, unsigned long classID) const {
    for (int i = 0; i < fObjects.GetCount(); i++)
        if (*fObjectNames[i] == name && (!classID || fObjects[i]->IsDerivedFrom(classID)))
            return i;
    return -1;
}

bool VForm::RemoveObjectAt(int index) {
    if (index < 0)
        return false;
    fObjects.RemoveAt(index);
    delete fObjectNames.RemoveAt(index);
    return true;
}

VObject* VForm::FindObject(const VString& name, bool searchParents, unsigned long classID) const {
    if (const int index = FindIndex(name, classID); index >= 0)
        return fObjects[index];
    const VForm* outer = searchParents ? FindOuterForm(*this) : nullptr;
    return outer ? outer->FindObject(name, true, classID) : nullptr;
}

bool VForm::RemoveObject(VObject* object, bool searchParents) {
    if (!object)
        return false;
    if (RemoveObjectAt(fObjects.Index(object)))
        return true;
    VForm* outer = searchParents ? FindOuterForm(*this) : nullptr;
    return outer && outer->RemoveObject(object, true);
}

bool VForm::RemoveObject(const VString& name, bool searchParents, unsigned long classID) {
    if (RemoveObjectAt(FindIndex(name, classID)))
        return true;
    VForm* outer = searchParents ? FindOuterForm(*this) : nullptr;
    return outer && outer->RemoveObject(name, true, classID);
}

// --- Drawings ---

void VForm::AddDrawPrimitive(VDrawPrimitive* primitive) {
    if (!primitive)
        return;
    if (!fDrawPrimitives)
        fDrawPrimitives = std::make_unique<VDrawPrimitiveGroup>(this);
    fDrawPrimitives->AddDrawPrimitive(primitive);
}

void VForm::RemoveDrawPrimitive(VDrawPrimitive* primitive) {
    if (fDrawPrimitives)
        fDrawPrimitives->RemoveDrawPrimitive(primitive);
}
