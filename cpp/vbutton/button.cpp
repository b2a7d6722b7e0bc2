#include <algorithm>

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
    const Guard self(*this);
    if (event == NullEvent || !CallEventHandler(event, this))
        return self && VControl::ProcessCommand(id, code, lParam, result);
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
    const bool wasOn = std::exchange(fAutoSize, on);
    if (on && !wasOn)
        AutoSize();
    return true;
}

bool VButton::AutoSize() {
    return false;
}

bool VButton::FitText(float room, int leastHeight) {
    const VFont font = GetFont(true);
    const VRect place = GetRectangle();
    VRect text;
    {
        VDisplayCanvas canvas(this);
        canvas.SetFont(font);
        canvas.DrawText(place, GetText().GetAnsiText(), -1, DT_CALCRECT, &text);
    }
    const auto width = static_cast<int>(text.width + room);
    const auto height = static_cast<int>(std::max(text.height, leastHeight) +
                                         4 * VApplication::GetDialogBaseHeight(font));
    // The button isn't seen while it moves. But a hidden window loses the focus.
    const bool isHidden = GetVisible() && !GetFocus();
    const Guard self(*this);
    if (isHidden)
        SetVisible(false);
    if (self)
        Move(VRect(place.x, place.y, width, height));
    if (self && isHidden)
        SetVisible(true);
    return true;
}

// --- Command buttons ---

VStyle VCommandButton::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | WS_TABSTOP;
}

bool VCommandButton::GetPressed() const {
    return SendMessage(BM_GETSTATE) & BST_PUSHED;
}

bool VCommandButton::SetPressed(bool pressed) {
    SendMessage(BM_SETSTATE, pressed);
    return true;
}

// The dialog that the button lies in; null when it lies elsewhere.
static VModelessDialog* FindDialog(const VWindow& button) {
    VWindow* parent = button.GetParent();
    return parent && parent->IsDerivedFrom(VModelessDialog::ClassID())
               ? static_cast<VModelessDialog*>(parent)
               : nullptr;
}

// Buttons that are drawn by the program don't show it.
static bool IsPushButton(VStyle style) {
    return (style & BS_TYPEMASK) <= BS_DEFPUSHBUTTON;
}

bool VCommandButton::GetDefault() const {
    return IsPushButton(GetStyle()) && GetStyle() & BS_DEFPUSHBUTTON;
}

bool VCommandButton::SetDefault(bool on) {
    // The rest of the style tells whether there is a picture, and where.
    const VStyle rest = GetStyle() & 0xFFFF & ~BS_TYPEMASK;
    if (IsPushButton(GetStyle()))
        SendMessage(BM_SETSTYLE, rest | (on ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON), true);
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

bool VCommandButton::AutoSize() {
    return FitText(8 * VApplication::GetDialogBaseWidth(GetFont(true)));
}
