#include "vapplication/system.h"
#include "vbutton.h"
#include "vdebug.h"
#include "vdialog/creation.h"
#include "vdialog/template.h"
#include "vmessage.h"
#include "vpropertysheet.h"
#include "vthread.h"
#include "vwindow/dispatch.h"
#include "vwindowevent.h"
#include "winnls.h"
#include "winuser.h"

// The help IDs of the controls, where the system doesn't keep them.
struct VModelessDialog::HelpIDs {
    std::vector<Template::HelpID> ids;

    void Give(VControl& control) const {
        for (const auto& [controlID, helpID] : ids)
            if (controlID == control.GetWindowID()) {
                control.SetHelpID(helpID);
                return;
            }
    }
};

VModelessDialog::VModelessDialog(VWindow* parent) {
    if (parent)
        VWindow::SetParent(parent);
    VCurrentThread::InstallFilter(this, &VModelessDialog::DialogFilter);
    EventInit();
}

VModelessDialog::~VModelessDialog() {
    VCurrentThread::RemoveFilter(this, &VModelessDialog::DialogFilter);
    RemoveOwnEventHandlers();
    VModelessDialog::Dismiss(0);
}

void VModelessDialog::EventInit() {
    SetEventHandler(CloseEvent, this, &VModelessDialog::DialogCloseEventHandler);
}

VStyle VModelessDialog::GetDefaultStyle() const {
    return WS_POPUP | WS_VISIBLE | WS_CAPTION | WS_SYSMENU | WS_MINIMIZEBOX;
}

VCallbackProc VModelessDialog::GetTargetWindowProc() const {
    return DialogProcedure;
}

int VModelessDialog::GetTargetOffset() const {
    return DWL_DLGPROC;
}

// --- Creating and ending ---

VModelessDialog::Template VModelessDialog::FindTemplate(VWindow* parent,
                                                        const VResourceID& resource,
                                                        HINSTANCE module, const char* function,
                                                        unsigned long line) {
    SetParent(parent);
    Template found(resource, module ? module : VApplication::GetExecutableModule().GetHandle());
    if (!found.Exists())
        VDebug::Assert(nullptr, "hdl != 0", "Unable to find dialog resource", function,
                       "cpp/vdialog", line);
    fHelpIDs.reset();
    if (!System::KeepsHelpIDs() && !found.GetHelpIDs().empty())
        fHelpIDs = std::make_unique<HelpIDs>(HelpIDs{found.GetHelpIDs()});
    return found;
}

bool VModelessDialog::LoadWindow(VWindow* parent, const VResourceID& resource, HINSTANCE module) {
    if (GetHandle()) {
        VError::SetLastError(VError::kWindowExists);
        return false;
    }
    return CreateFrom(FindTemplate(parent, resource, module, "VModelessDialog::LoadWindow", 852));
}

static constexpr int kAnywhere = CW_USEDEFAULT;

bool VModelessDialog::MakeWindow(VWindow* parent, unsigned int, const char*, const char* text,
                                 const VRect& rectangle, VStyle style, VStyle extendedStyle,
                                 void*) {
    if (GetHandle()) {
        VError::SetLastError(VError::kWindowExists);
        return false;
    }
    SetParent(parent);
    const DWORD units = ::GetDialogBaseUnits();
    auto toUnits = [](int pixels, int unitsPerCharacter, int character) {
        return pixels == kAnywhere ? 0 : pixels * unitsPerCharacter / character;
    };
    const VRect box(
        rectangle.x == kAnywhere ? 0 : rectangle.x, rectangle.y == kAnywhere ? 0 : rectangle.y,
        toUnits(rectangle.width, 4, LOWORD(units)), toUnits(rectangle.height, 8, HIWORD(units)));
    return CreateFrom(Template(box, text, style, extendedStyle));
}

bool VModelessDialog::CreateFrom(const Template& found) {
    fHasEnded = false;
    const Guard self(*this);
    HWND handle;
    {
        const Creation creation(*this);
        handle = found.Create(this);
    }
    if (!self)
        return false;
    if (handle != GetHandle())
        SetHandle(handle);
    if (handle)
        BeginWindow();
    return handle;
}

void VModelessDialog::Dismiss(unsigned long) {
    if (!GetHandle())
        return;
    const Guard self(*this);
    Destroy();
    if (self)
        SetHandle(nullptr);
}

bool VModelessDialog::Destroy() {
    return VWindow::Destroy();
}

bool VModelessDialog::DialogCloseEventHandler(VModelessDialog*, VEventData*) {
    Dismiss(0);
    return false;
}

// --- Its controls ---

VCommandButton* VModelessDialog::SetOKButton(VCommandButton* button) {
    VCommandButton* former = fOKButton;
    fOKButton = button;
    return former;
}

VCommandButton* VModelessDialog::SetCancelButton(VCommandButton* button) {
    VCommandButton* former = fCancelButton;
    fCancelButton = button;
    return former;
}

bool VModelessDialog::OKButtonCallback(VWindow*, VEventData*) {
    return CallEventHandler(CloseEvent, this);
}

bool VModelessDialog::CancelButtonCallback(VWindow*, VEventData*) {
    return CallEventHandler(CloseEvent, this);
}

void VModelessDialog::AddControl(VControl* control) {
    if (control && control->GetParent() != this) {
        control->SetParent(this);  // which comes back here
        return;
    }
    VForm::AddControl(control);
    if (fHelpIDs && control && control->GetWindowID())
        fHelpIDs->Give(*control);
}

bool VModelessDialog::PrepareChildHelpIDs() {
    if (!fHelpIDs)
        return true;
    const std::unique_ptr<HelpIDs> ids = std::move(fHelpIDs);
    for (VControl* control : GetControls())
        if (control)
            ids->Give(*control);
    return true;
}

// --- Keys ---

// The keys lead through a page together with the dialog that it lies in, and choose that one's
// buttons unless the page has its own.
bool VModelessDialog::LeavesKey(const VMessage& message) const {
    if (!(GetStyle() & WS_CHILD) || !(GetExtendedStyle() & WS_EX_CONTROLPARENT) ||
        !FindDialog(::GetParent(GetHandle())))
        return false;
    if (message.message != WM_KEYDOWN)
        return true;
    if (message.wParam == VK_RETURN)
        return !fOKButton;
    return message.wParam != VK_ESCAPE || !fCancelButton;
}

// The innermost dialog around a window. One that only owns the window keeps its buttons to itself.
VModelessDialog* VModelessDialog::FindDialog(HWND window) {
    for (; window; window = GetParentOfChild(window))
        if (VWindow* object = FindWindow(window); object && object->IsDerivedFrom(ClassID()))
            return static_cast<VModelessDialog*>(object);
    return nullptr;
}

// The one that a message leads through, or whose buttons it chooses.
VModelessDialog* VModelessDialog::FindDialogFor(const VMessage& message) {
    VModelessDialog* dialog = FindDialog(message.window);
    while (dialog && dialog->LeavesKey(message))
        dialog = FindDialog(::GetParent(dialog->GetHandle()));
    return dialog;
}

// The dialog's own window leaves it all keys. The sheet around a page is the system's.
bool VModelessDialog::HandleKey(const VWindow& control, unsigned int key) {
    VMessage message(WM_KEYDOWN, key, 0);
    message.window = control.GetHandle();
    const VModelessDialog* dialog = FindDialogFor(message);
    if (!dialog)
        return false;
    message.window = dialog->IsDerivedFrom(VPropertySheetItem::ClassID())
                         ? ::GetParent(dialog->GetHandle())
                         : dialog->GetHandle();
    MSG offered = message.GetMSG();
    return ::IsDialogMessage(offered.hwnd, &offered);
}

// Characters of two bytes come in two messages, and neither may be taken for a shortcut.
bool VModelessDialog::DialogFilter(VMessageFilterData* message) {
    const UINT number = message->message;
    if (!IsInput(number) || !GetHandle() || ::GetCapture())
        return false;
    if (FindDialogFor(*message) != this)
        return false;
    if (number == WM_CHAR) {
        if (std::exchange(fExpectsTrailByte, false))
            return false;
        fExpectsTrailByte = ::IsDBCSLeadByte(LOBYTE(message->wParam));
    }
    MSG offered = message->GetMSG();
    const Guard self(*this);
    const bool isTaken = ::IsDialogMessage(GetHandle(), &offered);
    if (isTaken && self && number == WM_CHAR)
        fExpectsTrailByte = false;
    return isTaken;
}
