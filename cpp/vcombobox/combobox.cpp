#include "vcombobox.h"

#include "vapplication/system.h"
#include "vcombobox/data.h"
#include "vmessage.h"
#include "vwindowevent.h"
#include "winuser.h"

VComboBox::VComboBox() : VItemBox(kComboBox) {}

VComboBox::~VComboBox() {
    EndEdit();
    ReleaseChildren();
}

const char* VComboBox::InitializeClass() {
    return "COMBOBOX";
}

VStyle VComboBox::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | WS_VSCROLL | CBS_HASSTRINGS | CBS_SIMPLE;
}

bool VComboBox::SetFont(const VFont& font, bool) {
    return VItemBox::SetFont(font, false);
}

bool VComboBox::FillDragEventData(VDragEventData&) const {
    return true;
}

static VEventID GetEvent(VNotify code) {
    switch (code) {
    case CBN_SELCHANGE: return DropDownSelectEvent;
    case CBN_DBLCLK: return DoubleClickEvent;
    case CBN_SETFOCUS: return GotFocusEvent;
    case CBN_KILLFOCUS: return LostFocusEvent;
    case CBN_EDITCHANGE: return ChangeEvent;
    case CBN_DROPDOWN: return DropDownEvent;
    case CBN_SELENDOK: return SelectEvent;
    default: return NullEvent;
    }
}

bool VComboBox::ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) {
    const Guard self(*this);
    // Handlers of both may have the row shown again.
    if (fLookup && (code == CBN_SELENDOK || code == CBN_SELCHANGE))
        fLookup->NoteChoice();
    if (fLookup && code == CBN_EDITCHANGE)
        fLookup->NoteEdit();
    if (!self)
        return true;
    const VEventID event = GetEvent(code);
    const bool isFocus = code == CBN_SETFOCUS || code == CBN_KILLFOCUS;
    VFocusEventData focus;
    if (isFocus) {
        const HWND former = std::exchange(fFormerFocus, nullptr);
        focus.otherHandle = code == CBN_SETFOCUS ? former : GetFocusWindowHandle();
        focus.otherWindow = FindWindow(focus.otherHandle);
    }
    const bool isHandled =
        event != NullEvent && CallEventHandler(event, this, isFocus ? &focus : nullptr);
    if (self && (!isHandled || isFocus))
        return VItemBox::ProcessCommand(id, code, lParam, result);
    result = 0;
    return true;
}

// The focus goes on to the field, if there is one, and the reports tell of both as a whole.
bool VComboBox::LocalProcessFocus(const VMessage& message, long& result) {
    if (message.message == WM_SETFOCUS)
        fFormerFocus = reinterpret_cast<HWND>(message.wParam);
    return DefaultProcess(message, result);
}

// --- Items ---

int VComboBox::Select(const VString& text, int start) {
    const int found = static_cast<int>(
        Send(CB_SELECTSTRING, start, reinterpret_cast<LPARAM>(text.GetAnsiText())));
    if (!System::ShowsSoughtText()) {
        const Guard self(*this);
        SelectItem(found);
        if (self)
            SetText(text);
    }
    return found;
}

bool VComboBox::SetSelected(int index) {
    const bool isSelected = SelectItem(index);
    if (fLookup)
        fLookup->NoteChoice();
    return isSelected;
}

// --- The field and the list ---

bool VComboBox::SetText(const VString& text) {
    const Guard self(*this);
    if (fLookup)
        fLookup->NoteEdit();
    return self && VItemBox::SetText(text);
}

VRange VComboBox::GetEditSelection() const {
    DWORD start = 0, end = 0;
    Send(CB_GETEDITSEL, reinterpret_cast<WPARAM>(&start), reinterpret_cast<LPARAM>(&end));
    return {static_cast<int>(start), static_cast<int>(end)};
}

bool VComboBox::SetEditSelection(const VRange& selection) {
    return Send(CB_SETEDITSEL, 0, MAKELONG(selection.min, selection.max)) > 0;
}

bool VComboBox::SetTextLimit(int limit) {
    constexpr int kNoLimit = 0x7FFFFFFE;
    fTextLimit = limit < 1 ? kNoLimit : limit;
    Send(CB_LIMITTEXT, limit, LIMIT_CHARACTERS);
    return true;
}

void VComboBox::Clear() {
    Send(WM_CLEAR);
}

bool VComboBox::Copy() {
    return Send(WM_COPY);
}

void VComboBox::Cut() {
    Send(WM_CUT);
}

void VComboBox::Paste() {
    Send(WM_PASTE);
}

bool VComboBox::Undo() {
    return Send(WM_UNDO);
}

bool VComboBox::GetDroppedDown() const {
    return Send(CB_GETDROPPEDSTATE);
}

bool VComboBox::SetDroppedDown(bool open) {
    return Send(CB_SHOWDROPDOWN, open);
}

bool VComboBox::GetExtendedUI() const {
    return Send(CB_GETEXTENDEDUI);
}

bool VComboBox::SetExtendedUI(bool extended) {
    return Send(CB_SETEXTENDEDUI, extended) == CB_OKAY;
}

// --- The application's variables ---

bool VComboBox::SetFDXDataSource(VArray<VString>* texts) {
    fTexts = texts;
    return true;
}

bool VComboBox::SetFDXDataSource(int* selected) {
    fSelected = selected;
    return true;
}

bool VComboBox::FDXIn() {
    return (!fTexts || SetTexts(*fTexts)) && (!fSelected || SetSelected(*fSelected));
}

bool VComboBox::FDXOut() {
    if (fSelected) {
        const int selected = GetSelected();
        if (std::exchange(*fSelected, selected) != selected)
            SetFDXModified(true);
    }
    if (fTexts)
        *fTexts = GetTexts();
    return true;
}
