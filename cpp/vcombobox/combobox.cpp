#include "vcombobox.h"

#include "vcombobox/data.h"
#include "vcontrol/fields.h"
#include "vlocale.h"
#include "vmessage.h"
#include "vwindowevent.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {DestroyEvent, &VComboBox::DestroyEventHandler},
        {},
    };
    return handlers;
}

VComboBox::VComboBox() : fItems(std::make_unique<ItemList>(*this, ItemList::kComboBox)) {
    SetBackColor(VColorValue::None);
    SetForeColor(VColorValue::None);
    SetEventHandlerList(GetDefaultHandlers());
}

VComboBox::~VComboBox() {
    RemoveOwnEventHandlers();
    fItems->DeleteAll();
    ReleaseChildren();
}

const char* VComboBox::InitializeClass() {
    return "COMBOBOX";
}

VStyle VComboBox::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | WS_VSCROLL | CBS_HASSTRINGS | CBS_SIMPLE;
}

VStyle VComboBox::GetDefaultExtendedStyle() const {
    return GetFieldEdge();
}

VColor VComboBox::GetBackColor(bool resolve) const {
    return GetFieldColor(VControl::GetBackColor(), resolve);
}

bool VComboBox::SetFont(const VFont& font, bool) {
    return VControl::SetFont(font, false);
}

bool VComboBox::FillDragEventData(VDragEventData&) const {
    return true;
}

bool VComboBox::DestroyEventHandler(VComboBox*, VEventData*) {
    fItems->DeleteAll();
    return false;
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
    if (fBinding && code == CBN_SELCHANGE)
        fBinding->NoteChoice();
    if (fBinding && code == CBN_EDITCHANGE)
        fBinding->NoteEdit();
    if (!self)
        return true;
    const VEventID event = GetEvent(code);
    const bool isHandled = event != NullEvent && CallEventHandler(event, this);
    const bool isFocus = code == CBN_SETFOCUS || code == CBN_KILLFOCUS;
    if (self && (!isHandled || isFocus))
        return VControl::ProcessCommand(id, code, lParam, result);
    result = 0;
    return true;
}

bool VComboBox::ProcessMessage(const VMessage& message, long& result) {
    const bool isPainting =
        message.message == WM_PAINT && GetStyle() & (CBS_OWNERDRAWFIXED | CBS_OWNERDRAWVARIABLE);
    const Guard self(*this);
    if (isPainting)
        CallEventHandler(BeginOwnerDrawEvent, this);
    if (!self)
        return true;
    const bool isProcessed = VControl::ProcessMessage(message, result);
    if (isPainting && self)
        CallEventHandler(EndOwnerDrawEvent, this);
    return isProcessed;
}

// --- Items ---

int VComboBox::GetCount() const {
    return fItems->GetCount();
}

int VComboBox::Add(const VString& text, int index, void* userData, bool sorted) {
    const int added = fItems->Add(text, index, sorted);
    return added < 0 || SetUserData(added, userData) ? added : -1;
}

int VComboBox::Delete(int index) {
    return fItems->Delete(index);
}

bool VComboBox::DeleteAll() {
    Reset();
    return true;
}

void VComboBox::Reset() {
    fItems->DeleteAll();
}

int VComboBox::Find(const VString& text, int start, bool exact) const {
    return fItems->Find(text, start, exact);
}

int VComboBox::Select(const VString& text, int start) {
    const int found = static_cast<int>(
        fItems->Send(CB_SELECTSTRING, start, reinterpret_cast<LPARAM>(text.GetAnsiText())));
    if (VApplication::OSType() == VOSType::WindowsNT) {
        const Guard self(*this);
        fItems->Select(found);
        if (self)
            SetText(text);
    }
    return found;
}

VString VComboBox::GetText(int index) const {
    return fItems->GetText(index);
}

int VComboBox::GetTextLength(int index) const {
    return fItems->GetTextLength(index);
}

int VComboBox::GetHeight(int index) const {
    return fItems->GetHeight(index);
}

bool VComboBox::SetHeight(int index, int height) {
    return fItems->SetHeight(index, height);
}

void* VComboBox::GetUserData(int index) const {
    return fItems->GetUserData(index);
}

bool VComboBox::SetUserData(int index, void* data) {
    return fItems->SetUserData(index, data);
}

void* VComboBox::GetRealUserData(int index) const {
    return fItems->GetRealUserData(index);
}

bool VComboBox::SetRealUserData(int index, void* data) {
    return fItems->SetRealUserData(index, data);
}

bool VComboBox::IndirectUserData(bool records) {
    fItems->KeepRecords(records);
    return true;
}

bool VComboBox::IgnoreDeleteItem() const {
    return fItems->IsDeleting();
}

unsigned long VComboBox::GetItemUserData(unsigned long itemData) const {
    return fItems->GetItemUserData(itemData);
}

int VComboBox::GetSelected() const {
    return fItems->GetSelected();
}

bool VComboBox::SetSelected(int index) {
    const bool isSelected = fItems->Select(index);
    if (fBinding)
        fBinding->NoteChoice();
    return isSelected;
}

bool VComboBox::GetSort() const {
    return GetStyle() & CBS_SORT;
}

bool VComboBox::SetSort(bool sort, bool recreate) {
    ChangeStyle(CBS_SORT, sort, recreate);
    return true;
}

VLocaleID VComboBox::GetLocale() const {
    return VLocaleID(fItems->GetLocale());
}

bool VComboBox::SetLocale(const VLocaleID& locale) {
    return fItems->SetLocale(locale.GetID());
}

// --- The field and the list ---

VString VComboBox::GetText() const {
    return VControl::GetText();
}

unsigned int VComboBox::GetTextLength() const {
    return VControl::GetTextLength();
}

bool VComboBox::SetText(const VString& text) {
    const Guard self(*this);
    if (fBinding)
        fBinding->NoteEdit();
    return self && VControl::SetText(text);
}

VRange VComboBox::GetEditSelection() const {
    DWORD start = 0, end = 0;
    fItems->Send(CB_GETEDITSEL, reinterpret_cast<WPARAM>(&start), reinterpret_cast<LPARAM>(&end));
    return {static_cast<int>(start), static_cast<int>(end)};
}

bool VComboBox::SetEditSelection(const VRange& selection) {
    return fItems->Send(CB_SETEDITSEL, 0, MAKELONG(selection.min, selection.max)) > 0;
}

bool VComboBox::SetTextLimit(int limit) {
    constexpr int kNoLimit = 0x7FFFFFFE;
    fTextLimit = limit < 1 ? kNoLimit : limit;
    fItems->Send(CB_LIMITTEXT, limit);
    return true;
}

void VComboBox::Clear() {
    fItems->Send(WM_CLEAR);
}

bool VComboBox::Copy() {
    return fItems->Send(WM_COPY);
}

void VComboBox::Cut() {
    fItems->Send(WM_CUT);
}

void VComboBox::Paste() {
    fItems->Send(WM_PASTE);
}

bool VComboBox::Undo() {
    return fItems->Send(WM_UNDO);
}

bool VComboBox::GetDroppedDown() const {
    return fItems->Send(CB_GETDROPPEDSTATE);
}

bool VComboBox::SetDroppedDown(bool open) {
    return fItems->Send(CB_SHOWDROPDOWN, open);
}

bool VComboBox::GetExtendedUI() const {
    return fItems->Send(CB_GETEXTENDEDUI);
}

bool VComboBox::SetExtendedUI(bool extended) {
    return fItems->Send(CB_SETEXTENDEDUI, extended) == CB_OKAY;
}

// --- The window's own, which share their names with those of items ---

int VComboBox::GetHeight() const {
    return VControl::GetHeight();
}

bool VComboBox::SetHeight(int height, bool repaint) {
    return VControl::SetHeight(height, repaint);
}

void* VComboBox::GetUserData() const {
    return VControl::GetUserData();
}

bool VComboBox::SetUserData(void* data) {
    return VControl::SetUserData(data);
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
    return (!fTexts || fItems->Fill(*fTexts)) && (!fSelected || SetSelected(*fSelected));
}

bool VComboBox::FDXOut() {
    if (fSelected) {
        const int selected = GetSelected();
        if (std::exchange(*fSelected, selected) != selected)
            SetFDXModified(true);
    }
    if (fTexts)
        *fTexts = fItems->GetTexts();
    return true;
}
