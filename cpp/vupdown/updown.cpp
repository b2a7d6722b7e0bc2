#include "vupdown.h"

#include "commctrl.h"
#include "vapplication.h"
#include "vmessage.h"
#include "vstring.h"
#include "vtextbox.h"
#include "winuser.h"

VUpDown::VUpDown(bool automaticEdit) : fAutomaticEdit(automaticEdit) {}

VUpDown::~VUpDown() = default;

const char* VUpDown::InitializeClass() {
    InitializeCommonControls();
    return "msctls_updown32";
}

VStyle VUpDown::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | UDS_WRAP | UDS_SETBUDDYINT | UDS_ALIGNRIGHT | UDS_ARROWKEYS;
}

// --- Its windows ---

bool VUpDown::LocalMakeWindow(unsigned int id, const VRect& rectangle, VStyle style, void* buddy) {
    constexpr int kUpper = 9, kLower = 0;
    const VWindow* parent = GetParent();
    const HWND made = ::CreateUpDownControl(
        style, rectangle.x, rectangle.y, rectangle.width, rectangle.height,
        parent ? parent->GetHandle() : nullptr, static_cast<int>(id),
        VApplication::GetLibraryModule().GetHandle(), static_cast<HWND>(buddy), kUpper, kLower, 0);
    return made && AttachToWindow(made, true, true);
}

bool VUpDown::MakeWindow(VWindow* parent, unsigned int id, const char*, const char*,
                         const VRect& rectangle, VStyle style, VStyle, void* data) {
    const Guard self(*this);
    SetParent(parent);
    if (!self || !LocalMakeWindow(id, rectangle, style & ~WS_VISIBLE, data))
        return false;
    // A new window of the control's keeps the field, unless that has ended with its form.
    if (fEdit && !fEdit->GetHandle())
        fEdit = nullptr;
    const bool isComplete = !fAutomaticEdit || fEdit || CreateAutoEdit();
    if (self && style & WS_VISIBLE)
        SetVisible(true);
    if (!self)
        return false;
    BeginWindow();
    return isComplete;
}

VTextBox* VUpDown::CreateAutoEdit() {
    if (fEdit)
        return nullptr;
    const VStyle own = GetStyle();
    VStyle style = WS_CHILD | (own & (WS_VISIBLE | WS_DISABLED)) | WS_BORDER | ES_AUTOHSCROLL;
    if (own & kUpDownEditReadOnly)
        style |= ES_READONLY;
    if (!(own & kUpDownEditLeft))
        style |= own & kUpDownEditCenter ? ES_CENTER : own & kUpDownEditRight ? ES_RIGHT : 0;
    const Guard self(*this);
    auto edit = std::make_unique<VTextBox>();
    if (!edit->Create(GetParent(), GetRectangle(), "", style, 0) || !self)
        return nullptr;
    fEdit = std::move(edit);
    SetBuddy(fEdit.get());
    return self ? fEdit.get() : nullptr;
}

// Beside the arrows, where the system has placed it, unless only their state has changed.
void VUpDown::TakeEditAlong(unsigned int change) const {
    constexpr int kGap = 1;
    constexpr UINT kInPlace = SWP_NOMOVE | SWP_NOSIZE;
    const VStyle style = GetStyle();
    const bool isRight = style & UDS_ALIGNRIGHT, isBeside = isRight || style & UDS_ALIGNLEFT;
    const bool isMoved = isBeside && (change & kInPlace) != kInPlace;
    const VRect arrows = GetRectangle();
    const int width = fEdit->GetWidth();
    ::SetWindowPos(fEdit->GetHandle(), nullptr,
                   isRight ? arrows.x - kGap - width : arrows.x + arrows.width + kGap, arrows.y,
                   width, arrows.height,
                   SWP_NOZORDER | SWP_NOACTIVATE | (isMoved ? 0 : kInPlace) |
                       (change & (SWP_SHOWWINDOW | SWP_HIDEWINDOW)));
}

bool VUpDown::ProcessMessage(const VMessage& message, long& result) {
    const Guard self(*this);
    const bool isProcessed = VControl::ProcessMessage(message, result);
    const bool isPlaced = message.message == WM_WINDOWPOSCHANGED;
    if ((!isPlaced && message.message != WM_ENABLE) || !self || !fEdit || GetBuddy() != fEdit.get())
        return isProcessed;
    if (isPlaced)
        TakeEditAlong(reinterpret_cast<const WINDOWPOS*>(message.lParam)->flags);
    else
        fEdit->SetEnabled(message.wParam);
    return isProcessed;
}

// --- Its numbers ---

short VUpDown::GetValue() const {
    return static_cast<short>(LOWORD(SendMessage(UDM_GETPOS)));
}

bool VUpDown::SetValue(short value) {
    SendMessage(UDM_SETPOS, 0, static_cast<WORD>(value));
    return true;
}

VRange VUpDown::GetRange() const {
    const LRESULT range = SendMessage(UDM_GETRANGE);
    return {static_cast<short>(HIWORD(range)), static_cast<short>(LOWORD(range))};
}

bool VUpDown::SetRange(const VRange& range) {
    SendMessage(UDM_SETRANGE, 0, MAKELONG(range.max, range.min));
    return true;
}

bool VUpDown::SetIncrement(int increment) {
    fIncrement = increment;
    const UDACCEL always = {0, static_cast<UINT>(increment)};
    return SendMessage(UDM_SETACCEL, 1, &always);
}

int VUpDown::GetBase() const {
    return static_cast<int>(SendMessage(UDM_GETBASE));
}

bool VUpDown::SetBase(int base) {
    return SendMessage(UDM_SETBASE, base);
}

VWindow* VUpDown::GetBuddy() const {
    return FindWindow(reinterpret_cast<HWND>(SendMessage(UDM_GETBUDDY)));
}

bool VUpDown::SetBuddy(VWindow* window) {
    const HWND handle = window ? window->GetHandle() : nullptr;
    if (!handle || reinterpret_cast<HWND>(SendMessage(UDM_GETBUDDY)) != handle)
        SendMessage(UDM_SETBUDDY, reinterpret_cast<WPARAM>(handle));
    return true;
}

// --- What the person does ---

bool VUpDown::ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) {
    if (code != UDN_DELTAPOS)
        return VControl::ProcessNotify(id, code, lParam, result);
    auto& step = *reinterpret_cast<NMUPDOWN*>(lParam);
    VDeltaPositionEventData data;
    data.position = LOWORD(SendMessage(UDM_GETPOS));
    data.delta = step.iDelta;
    const Guard self(*this);
    const bool isHandled = CallEventHandler(DeltaPositionEvent, this, &data);
    step.iPos = static_cast<int>(data.position);
    step.iDelta = static_cast<int>(data.delta);
    result = data.result;
    return isHandled || result || !self || VControl::ProcessNotify(id, code, lParam, result);
}
