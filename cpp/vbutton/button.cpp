#include "vbutton.h"

#include "vapplication.h"
#include "vcanvas.h"
#include "vdialog.h"
#include "vfont.h"
#include "vstring.h"
#include "winuser.h"

// --- All buttons ---

const char* VButton::InitializeClass() {
    return "BUTTON";
}

VStyle VButton::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE;
}

bool VButton::ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) {
    const VEventID event = code == BN_CLICKED         ? ClickEvent
                           : code == BN_DOUBLECLICKED ? DoubleClickEvent
                                                      : NullEvent;
    if (event == NullEvent || !CallEventHandler(event, this))
        return VControl::ProcessCommand(id, code, lParam, result);
    result = 0;
    return true;
}

bool VButton::WantsDragMessage(unsigned long button) const {
    constexpr unsigned long kLeftButton = 1;
    return button != kLeftButton && VControl::WantsDragMessage(button);
}

bool VButton::SetText(const VString& text) {
    const Guard self(*this);
    const bool isSet = VControl::SetText(text);
    if (self && fAutoSize)
        AutoSize();
    return isSet;
}

bool VButton::SetFont(const VFont& font, bool redraw) {
    const Guard self(*this);
    const bool isSet = VControl::SetFont(font, redraw);
    if (self && fAutoSize)
        AutoSize();
    return isSet;
}

bool VButton::GetAutoSize() const {
    return fAutoSize;
}

bool VButton::SetAutoSize(bool on) {
    if (on && !std::exchange(fAutoSize, on))
        AutoSize();
    fAutoSize = on;
    return true;
}

bool VButton::AutoSize() {
    return false;
}

// --- Command buttons ---

VStyle VCommandButton::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | WS_TABSTOP;
}

bool VCommandButton::GetPressed() const {
    return ::SendMessage(GetHandle(), BM_GETSTATE, 0, 0) & BST_PUSHED;
}

bool VCommandButton::SetPressed(bool pressed) {
    ::SendMessage(GetHandle(), BM_SETSTATE, pressed, 0);
    return true;
}

// The dialog that the button lies in; null when it lies elsewhere.
static VModelessDialog* FindDialog(const VWindow& button) {
    VWindow* parent = button.GetParent();
    return parent && parent->IsDerivedFrom(VModelessDialog::ClassID())
               ? static_cast<VModelessDialog*>(parent)
               : nullptr;
}

bool VCommandButton::GetDefault() const {
    return GetStyle() & BS_DEFPUSHBUTTON;
}

bool VCommandButton::SetDefault(bool on) {
    ::SendMessage(GetHandle(), BM_SETSTYLE, on ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON, true);
    if (const VWindow* parent = GetParent())
        ::SendMessage(parent->GetHandle(), DM_SETDEFID, on ? GetWindowID() : IDOK, 0);
    if (VModelessDialog* dialog = FindDialog(*this))
        dialog->SetOKButton(on ? this : nullptr);
    return true;
}

bool VCommandButton::GetCancel() {
    VModelessDialog* dialog = FindDialog(*this);
    VCommandButton* cancel = dialog ? dialog->SetCancelButton(nullptr) : nullptr;
    if (cancel) {
        dialog->SetCancelButton(cancel);
        fCancel = cancel == this;
    }
    return fCancel;
}

bool VCommandButton::SetCancel(bool on) {
    fCancel = on;
    if (VModelessDialog* dialog = FindDialog(*this)) {
        VCommandButton* former = dialog->SetCancelButton(on ? this : nullptr);
        if (!on && former != this)
            dialog->SetCancelButton(former);
    }
    return true;
}

bool VCommandButton::SetFDXDataSource(bool* pressed) {
    fPressed = pressed;
    return true;
}

bool VCommandButton::FDXIn() {
    return !fPressed || SetPressed(*fPressed);
}

bool VCommandButton::FDXOut() {
    if (!fPressed)
        return true;
    const bool pressed = GetPressed();
    if (pressed != *fPressed)
        SetFDXModified(true);
    *fPressed = pressed;
    return true;
}

bool VCommandButton::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    if (!GetHandle())
        return false;
    const LRESULT check = ::SendMessage(GetHandle(), BM_GETCHECK, 0, 0);
    const bool pressed = GetPressed();
    if (!VButton::CloneWindow(style, extendedStyle, data))
        return false;
    ::SendMessage(GetHandle(), BM_SETCHECK, check, 0);
    SetPressed(pressed);
    return true;
}

bool VCommandButton::AutoSize() {
    const VFont font = GetFont(true);
    const VRect place = GetRectangle();
    VRect text;
    {
        VDisplayCanvas canvas(this);
        canvas.SetFont(font);
        canvas.DrawText(place, GetText().GetAnsiText(), -1, DT_CALCRECT, &text);
    }
    const auto width = static_cast<int>(text.width + 8 * VApplication::GetDialogBaseWidth(font));
    const auto height = static_cast<int>(text.height + 4 * VApplication::GetDialogBaseHeight(font));
    const bool isVisible = GetVisible();
    SetVisible(false);
    Move(VRect(place.x, place.y, width, height));
    VWindow::SetFont(font, true);
    SetVisible(isVisible);
    return true;
}
