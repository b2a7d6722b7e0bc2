#include "vtextbox.h"

#include <string>

#include "vcontrol/fields.h"
#include "vdialog.h"
#include "vdragdrop.h"
#include "vmessage.h"
#include "vtextbox/textbinding.h"
#include "vwindowevent.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {DragStartEvent, &VTextBox::DragStartHandler},
        {DragDropEvent, &VTextBox::DragDropHandler},
        {},
    };
    return handlers;
}

VTextBox::VTextBox() {
    SetBackColor(VColorValue::None);
    SetForeColor(VColorValue::None);
    SetEventHandlerList(GetDefaultHandlers());
}

VTextBox::~VTextBox() {
    EndEdit();
}

const char* VTextBox::InitializeClass() {
    return "EDIT";
}

VStyle VTextBox::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | WS_BORDER | ES_AUTOHSCROLL;
}

VStyle VTextBox::GetDefaultExtendedStyle() const {
    return GetFieldEdge();
}

VColor VTextBox::GetBackColor(bool resolve) const {
    return GetFieldColor(VControl::GetBackColor(), resolve);
}

bool VTextBox::ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) {
    const Guard self(*this);
    if (code == EN_CHANGE && fBinding)
        fBinding->NoteEdit();
    if (!self)
        return true;
    const VEventID event = code == EN_CHANGE   ? ChangeEvent
                           : code == EN_UPDATE ? UpdateEvent
                                               : NullEvent;
    if (event == NullEvent || (!CallEventHandler(event, this) && self))
        return VControl::ProcessCommand(id, code, lParam, result);
    result = 0;
    return true;
}

// --- The text ---

VString VTextBox::GetText() const {
    return VControl::GetText();
}

unsigned int VTextBox::GetTextLength() const {
    return VControl::GetTextLength();
}

static int FindLine(HWND box, int line) {
    return static_cast<int>(::SendMessage(box, EM_LINEINDEX, line, 0));
}

VString VTextBox::GetText(int line) const {
    if (FindLine(GetHandle(), line) < 0)
        return VString::GetNullString();
    std::string text(GetTextLength(line) + sizeof(uint16_t), '\0');
    // The buffer begins with its size, so that longer lines are taken from the whole text.
    if (text.size() > 0xFFFF)
        return GetText().Substring(FindLine(GetHandle(), line), GetTextLength(line));
    *reinterpret_cast<uint16_t*>(text.data()) = static_cast<uint16_t>(text.size());
    text.resize(SendMessage(EM_GETLINE, line, text.data()));
    return text.c_str();
}

unsigned int VTextBox::GetTextLength(int line) const {
    const int start = FindLine(GetHandle(), line);
    return start < 0 ? 0 : static_cast<unsigned>(SendMessage(EM_LINELENGTH, start));
}

int VTextBox::GetLineCount() const {
    return GetStyle() & ES_MULTILINE ? static_cast<int>(SendMessage(EM_GETLINECOUNT)) : 1;
}

int VTextBox::GetFirstLineIndex() const {
    return GetStyle() & ES_MULTILINE ? static_cast<int>(SendMessage(EM_GETFIRSTVISIBLELINE)) : 0;
}

int VTextBox::GetFirstCharacterIndex() const {
    const auto first = static_cast<int>(SendMessage(EM_GETFIRSTVISIBLELINE));
    return GetStyle() & ES_MULTILINE ? std::max(FindLine(GetHandle(), first), 0) : first;
}

int VTextBox::LineIndex(int character) const {
    return static_cast<int>(SendMessage(EM_LINEFROMCHAR, character));
}

bool VTextBox::CharacterIndex(const VPoint& point, int& character) const {
    int line;
    return CharacterIndex(point, character, line);
}

bool VTextBox::CharacterIndex(const VPoint& point, int& character, int& line) const {
    const LRESULT found = SendMessage(EM_CHARFROMPOS, 0, MAKELONG(point.x, point.y));
    if (!GetHandle() || found == -1)
        return false;
    line = HIWORD(found);
    // Only 16 bits of the index come back; the rest is that of its line.
    const int start = GetStyle() & ES_MULTILINE ? std::max(FindLine(GetHandle(), line), 0) : 0;
    character = start + static_cast<uint16_t>(LOWORD(found) - start);
    return true;
}

bool VTextBox::CharacterPosition(VPoint& point, int character) const {
    const LRESULT found = SendMessage(EM_POSFROMCHAR, character);
    point = VPoint(static_cast<int16_t>(LOWORD(found)), static_cast<int16_t>(HIWORD(found)));
    return true;
}

bool VTextBox::InsertText(const VString& text, bool canUndo) {
    SendMessage(EM_REPLACESEL, canUndo, text.GetAnsiText());
    return true;
}

bool VTextBox::AppendText(const VString& text, bool scrollToEnd) {
    const VRange selection = GetEditSelection();
    const int end = static_cast<int>(GetTextLength());
    SetCaretPosition(end, false);
    const Guard self(*this);
    InsertText(text);
    if (!self)
        return true;
    if (scrollToEnd)
        ScrollCaret();
    else
        SetEditSelection(selection);
    return true;
}

unsigned long VTextBox::GetTextLimit() const {
    return SendMessage(EM_GETLIMITTEXT);
}

bool VTextBox::SetTextLimit(unsigned long limit) {
    SendMessage(EM_LIMITTEXT, std::min(limit, 0xFFFFul), LIMIT_CHARACTERS);
    return true;
}

bool VTextBox::GetModified() const {
    return SendMessage(EM_GETMODIFY);
}

bool VTextBox::SetModified(bool modified) {
    SendMessage(EM_SETMODIFY, modified);
    return true;
}

bool VTextBox::GetReadOnly() const {
    return GetStyle() & ES_READONLY;
}

bool VTextBox::SetReadOnly(bool readOnly) {
    return SendMessage(EM_SETREADONLY, readOnly);
}

char16_t VTextBox::GetPasswordCharacter() const {
    return static_cast<char16_t>(SendMessage(EM_GETPASSWORDCHAR));
}

bool VTextBox::SetPasswordCharacter(char16_t character) {
    SendMessage(EM_SETPASSWORDCHAR, character);
    return true;
}

bool VTextBox::SetSoftLineBreaks(bool on) {
    fSoftLineBreaks = on;
    SendMessage(EM_FMTLINES, on);
    return true;
}

// --- Selection and place ---

int VTextBox::GetCaretPosition() const {
    return GetEditSelection().max;
}

bool VTextBox::SetCaretPosition(int position, bool scroll) {
    SetEditSelection(VRange(position, position));
    if (scroll)
        ScrollCaret();
    return true;
}

VRange VTextBox::GetEditSelection() const {
    DWORD start = 0, end = 0;
    SendMessage(EM_GETSEL, reinterpret_cast<WPARAM>(&start), &end);
    return {static_cast<int>(start), static_cast<int>(end)};
}

bool VTextBox::SetEditSelection(const VRange& selection) {
    SendMessage(EM_SETSEL, selection.min, selection.max);
    return true;
}

bool VTextBox::ScrollCaret() {
    return SendMessage(EM_SCROLLCARET);
}

bool VTextBox::Scroll(VTextBoxScroll action) {
    return SendMessage(EM_SCROLL, static_cast<WPARAM>(action));
}

bool VTextBox::Scroll(int characters, int lines) {
    return SendMessage(EM_LINESCROLL, characters, lines);
}

bool VTextBox::Scroll(const VPoint& distance, const VRect* area, const VRect* clip) {
    return VControl::Scroll(distance, area, clip);
}

VRange VTextBox::GetMargins() const {
    const LRESULT margins = SendMessage(EM_GETMARGINS);
    return {LOWORD(margins), HIWORD(margins)};
}

bool VTextBox::SetMargins() {
    SendMessage(EM_SETMARGINS, EC_USEFONTINFO);
    return true;
}

bool VTextBox::SetMargins(const VRange& margins) {
    SendMessage(EM_SETMARGINS, EC_LEFTMARGIN | EC_RIGHTMARGIN, MAKELONG(margins.min, margins.max));
    return true;
}

// --- Undo and the clipboard ---

bool VTextBox::GetCanUndo() const {
    return SendMessage(EM_CANUNDO);
}

bool VTextBox::ClearUndoBuffer() {
    SendMessage(EM_EMPTYUNDOBUFFER);
    return true;
}

void VTextBox::Clear() {
    SendMessage(WM_CLEAR);
}

bool VTextBox::Copy() {
    return SendMessage(WM_COPY);
}

void VTextBox::Cut() {
    SendMessage(WM_CUT);
}

void VTextBox::Paste() {
    SendMessage(WM_PASTE);
}

bool VTextBox::Undo() {
    return SendMessage(WM_UNDO);
}

// --- Handlers of its own ---

bool VTextBox::SetAutomaticEscapeHandling(bool on) {
    fAutomaticEscapeHandling = on;
    const VWindow* parent = GetParent();
    if (!parent || !parent->IsDerivedFrom(VModelessDialog::ClassID()) ||
        !(GetStyle() & ES_MULTILINE))
        return true;
    const VEventHandler handler(&VTextBox::KeyDownHandler);
    RemoveEventHandler(KeyDownEvent, this, handler);
    if (on)
        SetEventHandler(KeyDownEvent, this, handler);
    return true;
}

bool VTextBox::KeyDownHandler(VTextBox*, VKeyPressEventData* data) {
    const VWindow* parent = GetParent();
    if (!parent || data->key != VK_ESCAPE || !fAutomaticEscapeHandling)
        return false;
    parent->SendMessage(VMessage(WM_COMMAND, IDCANCEL));
    return true;
}

// With the left button the person selects text.
bool VTextBox::DragStartHandler(VTextBox*, VDragEventData* data) {
    constexpr unsigned int kLeftButton = 1;
    if (!data->info || !(data->info->keyState & kLeftButton))
        return false;
    data->result = kDragCancelled;
    return true;
}

bool VTextBox::DragDropHandler(VTextBox*, VDragEventData*) {
    return false;
}

// --- Data ---

bool VTextBox::AllocDTCell() {
    if (!fBinding)
        fBinding = std::make_unique<TextBinding>(*this);
    return true;
}

bool VTextBox::SetFDXDataSource(VString* text) {
    fVariable = text;
    return true;
}

bool VTextBox::FDXIn() {
    return !fVariable || SetText(*fVariable);
}

bool VTextBox::FDXOut() {
    if (!fVariable)
        return true;
    const VString text = GetText();
    if (*fVariable != text)
        SetFDXModified(true);
    *fVariable = text;
    return true;
}
