// The windows that cells are edited in.

#include <algorithm>
#include <cstring>
#include <string>

#include "sqlext.h"
#include "vcolor.h"
#include "vcontrol/lookupbinding.h"
#include "vdialog.h"
#include "vfont.h"
#include "vgrid/axis.h"
#include "vgrid/celledit.h"
#include "vgrid/data.h"
#include "vmessage.h"
#include "vwindowevent.h"
#include "winuser.h"

static unsigned long GetEditorDialogCode(const VGrid* grid) {
    return DLGC_WANTARROWS | DLGC_WANTALLKEYS | DLGC_WANTCHARS |
           (grid && grid->GetUseTabs() ? DLGC_WANTTAB : 0);
}

unsigned long VGridTextBox::GetDialogCode(unsigned int, long) {
    return GetEditorDialogCode(fGrid);
}

bool VGridTextBox::ProcessMessage(const VMessage& message, long& result) {
    return message.message == WM_CONTEXTMENU && !GetPopup()
               ? DefaultProcess(message, result)
               : VTextBox::ProcessMessage(message, result);
}

// --- Masks ---

bool VGridMaskedTextBox::ProcessMessage(const VMessage& message, long& result) {
    return message.message == WM_CONTEXTMENU && !GetPopup()
               ? DefaultProcess(message, result)
               : VMaskedTextBox::ProcessMessage(message, result);
}

unsigned long VGridMaskedTextBox::GetDialogCode(unsigned int, long) {
    return GetEditorDialogCode(fGrid);
}

// What is no date, time or number stays as it is, with its empty places.
VString VGridMaskedTextBox::GetCellText(int type) const {
    if (VMaskedTextBox::GetText().GetEmpty() && !IsOther())
        return "";
    if (const VString value = GetValue(); !value.GetEmpty())
        return value;
    const bool isNone = IsOther() || (type >= SQL_NUMERIC && type <= SQL_TIMESTAMP);
    return isNone ? GetRefusedText() : GetColumnText(true);
}

bool VGridMaskedTextBox::SetCellText(const VString& text, int type) {
    SetColumnType(type);
    return SetValue(text) || SetText(text);
}

// --- Lists ---

unsigned long VGridComboBox::GetDialogCode(unsigned int, long) {
    return GetEditorDialogCode(fGrid);
}

VString VGridComboBox::GetText() const {
    return fLookup ? fLookup->GetValue(GetSelected()).GetCHAR() : VComboBox::GetText();
}

bool VGridComboBox::SetText(const VString& text) {
    const int choice = fLookup ? fLookup->Find(text) : -1;
    SetSelected(choice >= 0 ? choice : Find(text, -1, true));
    return true;
}

bool VGridComboBox::Move(const VRect& rectangle, bool repaint) {
    return VComboBox::Move(VRect(rectangle.x, rectangle.y, rectangle.width, GetHeight()), repaint);
}

bool VGridComboBox::Move(const VRect& rectangle, void*& moves) {
    return VComboBox::Move(VRect(rectangle.x, rectangle.y, rectangle.width, GetHeight()), moves);
}

bool VGridComboBox::Move(const VPoint& corner, bool repaint) {
    return VComboBox::Move(corner, repaint);
}

bool VGridComboBox::Move(const VPoint& corner, void*& moves) {
    return VComboBox::Move(corner, moves);
}

// --- Making editors ---

template <class Editor>
Editor* VGrid::MakeEditor(const VRect& place, VStyle style) {
    auto* editor = new Editor(this);
    const VStyle own = editor->GetDefaultStyle() & ~(WS_VISIBLE | WS_BORDER);
    if (!editor->Create(this, place, nullptr, own | style, editor->GetDefaultExtendedStyle())) {
        delete editor;
        return nullptr;
    }
    editor->SetFont(VFont::GetInheritedFont());
    editor->SetBackColor(VColorValue::Inherited);
    editor->SetForeColor(VColorValue::Inherited);
    editor->SetEventHandler(::KeyDownEvent, this, &VGrid::TextBoxKeyDownEvent);
    editor->SetEventHandler(::CharacterPressEvent, this, &VGrid::TextBoxCharacterPressEvent);
    editor->SetEventHandler(::LeftButtonUpEvent, this, &VGrid::TextBoxLeftButtonUpEvent);
    editor->SetEventHandler(::ChangeEvent, this, &VGrid::TextBoxChangeEvent);
    editor->SetEventHandler(::GotFocusEvent, this, &VGrid::GotFocusEvent);
    editor->SetEventHandler(::LostFocusEvent, this, &VGrid::LostFocusEvent);
    return editor;
}

// Handlers may have set another one already.
template <class Editor>
Editor* VGrid::InstallEditor(Editor* editor) {
    const Guard lives(*editor);
    SetEditor(editor);
    return lives ? editor : nullptr;
}

VGridTextBox* VGrid::CreateTextBoxEditor(bool install) {
    auto* editor = MakeEditor<VGridTextBox>(VRect(0, 0, 25, 25), 0);
    return editor && install ? InstallEditor(editor) : editor;
}

VGridMaskedTextBox* VGrid::CreateMaskedTextBoxEditor(bool install) {
    auto* editor = MakeEditor<VGridMaskedTextBox>(VRect(0, 0, 25, 25), 0);
    return editor && install ? InstallEditor(editor) : editor;
}

VGridComboBox* VGrid::CreateComboBoxEditor(bool install) {
    constexpr int kListedCells = 5;
    const VRect cell = GetRectangle(fRows->selected, fColumns->selected);
    auto* editor = MakeEditor<VGridComboBox>(
        VRect(cell.x + 1, cell.y + 1, cell.width - 2, kListedCells * cell.height),
        CBS_DROPDOWNLIST);
    if (!editor)
        return nullptr;
    editor->SetEventHandler(::DropDownSelectEvent, this, &VGrid::TextBoxChangeEvent);
    SetResizableRows(false);
    const Guard self(*this), lives(*editor);
    if (const int height = editor->GetHeight() + 2; height != GetDefaultRowHeight())
        SetDefaultRowHeight(height);  // paints the cells
    if (!self && lives)
        delete editor;
    if (!self || !lives)
        return nullptr;
    return install ? InstallEditor(editor) : editor;
}

// Handlers may choose one when a cell is about to be edited.
bool VGrid::SetEditor(VWindow* editor, bool deleteOld) {
    const Guard self(*this);
    const bool wasOpen = fEdit != nullptr;
    if (editor != fEditor) {
        HideEditor();
        if (!self)
            return true;
        VWindow* old = std::exchange(fEditor, editor);
        if (deleteOld)
            delete old;
    }
    if (self && wasOpen)
        ShowEditor();
    else if (self)
        RefreshEditor();
    return true;
}

// --- Its text ---

bool VGrid::IsEditorVisible() const {
    return fEdit && fEditor && fEditor->GetVisible();
}

// Whether the person has changed what the editor showed. A list may not have what is in the cell.
bool VGrid::HasEdit() const {
    return fEdit && fEdit->shown && fEditor && fEditor->GetHandle() &&
           GetEditorText() != *fEdit->shown;
}

VGridMaskedTextBox* VGrid::GetMaskedEditor() const {
    const bool isMasked = fEditor && fEditor->IsDerivedFrom(VGridMaskedTextBox::ClassID());
    return isMasked ? static_cast<VGridMaskedTextBox*>(GetEditor()) : nullptr;
}

int VGrid::GetCellType() const {
    return fSource ? fSource->GetColumnType(fColumns->selected) : 0;
}

VString VGrid::GetEditorText() const {
    const VGridMaskedTextBox* masked = GetMaskedEditor();
    return masked ? masked->GetCellText(GetCellType()) : fEditor->GetText();
}

// What was typed before is gone, and the edit begins anew.
void VGrid::SetEditorText(const VString& text) {
    if (!fEditor || !fEditor->GetHandle())
        return;
    const Guard self(*this);
    const bool isOpening = !fEdit->shown;
    const bool isOther = isOpening || GetEditorText() != text;
    if (isOther && !isOpening)
        fPlace->NotePlace();
    *fEdit = {.givesUpRow = fLiveEditMode};
    if (VGridMaskedTextBox* masked = GetMaskedEditor(); isOther && masked)
        masked->SetCellText(text, GetCellType());
    else if (isOther)
        fEditor->SetText(isOpening ? text : fPlace->KeepTyped(text, GetCellType()));
    if (self && fEdit && fEditor && isOther && !isOpening)
        fPlace->GoOn();
    if (self && fEdit && fEditor)
        fEdit->shown = GetEditorText();
}

// Whether the editor shows only a part of the text, so that the rest would be lost with the first
// change.
bool VGrid::IsCut(const VString& text) const {
    if (const VGridMaskedTextBox* masked = GetMaskedEditor())
        return !masked->HasAllOf(text);
    return fEditor->IsDerivedFrom(VGridTextBox::ClassID()) &&
           !(fEditor->GetStyle() & ES_MULTILINE) && std::strpbrk(text.GetAnsiText(), "\r\n");
}

VRange VGrid::GetEditorSelection() const {
    if (fEditor->IsDerivedFrom(VTextBox::ClassID()))
        return static_cast<VTextBox*>(GetEditor())->GetEditSelection();
    if (fEditor->IsDerivedFrom(VComboBox::ClassID()))
        return static_cast<VComboBox*>(GetEditor())->GetEditSelection();
    return {0, -1};
}

void VGrid::SelectEditorText(const VRange& characters) {
    if (fEditor->IsDerivedFrom(VTextBox::ClassID()))
        static_cast<VTextBox*>(GetEditor())->SetEditSelection(characters);
    else if (fEditor->IsDerivedFrom(VComboBox::ClassID()))
        static_cast<VComboBox*>(GetEditor())->SetEditSelection(characters);
}

// To be called when the source has shown the row again that is being edited. What is being typed
// isn't stored yet, and goes on.
void VGrid::NoteStoredText() {
    const VString text = fData.GetText(fRows->selected, fColumns->selected);
    if (fEdit && fEditor && !fEdit->isNoted && !fEdit->isBeingNoted && GetEditorText() != text)
        SetEditorText(text);
}

// The editor comes back over the same cell: what was typed stands there until it may be left.
void VGrid::StoreEdit() {
    if (!HasEdit() || fRows->selected == kNone)  // the source has what was typed in a row far away
        return;
    const uint32_t row = fRows->selected, column = fColumns->selected;
    const VString text = GetEditorText();
    const Guard self(*this);
    if (fSource && !fEdit->isNoted)  // otherwise it would count as typed just now
        fSource->NoteEdit(column);
    if (self)
        HideEditor();
    if (self)
        SetText(row, column, text, true, false);
    if (self)
        ShowEditor();
}

// --- Opening and closing ---

void VGrid::RefreshEditor() {
    if (IsEditing())
        ShowEditor();
    else
        HideEditor();
}

VRect VGrid::GetEditorRectangle() const {
    const VRect cell = GetRectangle(fRows->selected, fColumns->selected);
    VPoint corner(cell.x + 1, cell.y + 1);
    if (fEditor && fEditor->GetParent() != this)
        MapWindowPoint(this, fEditor->GetParent(), corner);
    return {corner.x, corner.y, std::max(cell.width - 3, 0), std::max(cell.height - 3, 0)};
}

bool VGrid::ShowEditor() {
    const uint32_t row = fRows->selected, column = fColumns->selected;
    if (!fRows->Has(row) || !fColumns->Has(column) || GetReadOnly(row, column))
        return HideEditor();
    if (!fEditor || !fEditor->GetHandle())
        return true;
    const Guard self(*this);
    const bool wasOpen = fEdit != nullptr;
    if (!wasOpen && !OpenEdit())
        return true;
    PlaceEditor();
    if (!self || !fEdit || !fEditor)
        return true;
    if (!wasOpen)
        SelectEditorText(VRange(0, -1));
    // Somebody who works in another control goes on there while the source brings other rows.
    const bool isShowing = fSource && fSource->IsShowing();
    if (GetVisible() && (!isShowing || HasFocusInside()))
        fEditor->SetFocus(true);
    if (wasOpen || !self || !fEdit || !fEditor)
        return true;
    if (isShowing)
        fPlace->GoOn();
    else
        fPlace->BeginPlace();
    return true;
}

// False when the cell can't be edited, or not with this editor.
bool VGrid::OpenEdit() {
    const Guard self(*this);
    const bool canEdit = !fSource || fSource->PrepareEdit();
    if (!self || !canEdit || !fEditor)
        return false;
    const auto getText = [this] { return fData.GetText(fRows->selected, fColumns->selected); };
    const auto isCut = [&] { return self && fEdit && (!fEditor || IsCut(getText())); };
    fEdit = std::make_unique<CellEdit>();
    SetEditorText(getText());
    if (isCut())
        TellOfEditor(true);  // handlers may have an editor that shows all
    if (isCut())
        TellOfEditor(false);
    if (isCut())
        fEdit.reset();
    return self && fEdit;
}

// Handlers may choose another editor, or another cell. They don't hear of the same again meanwhile.
void VGrid::TellOfEditor(bool isOpening) {
    bool& isTelling = isOpening ? fIsTellingOfBegin : fIsTellingOfEnd;
    if (isTelling)
        return;
    const Guard self(*this);
    isTelling = true;
    FireCellEvent(isOpening ? ::BeginLabelEditEvent : ::EndLabelEditEvent, fRows->selected,
                  fColumns->selected);
    if (self)
        isTelling = false;
}

// While its cell can't be seen, the editor is hidden with what was typed, and keeps the focus.
void VGrid::PlaceEditor() {
    if (!fEdit || !fEditor || !fEditor->GetHandle())
        return;
    const auto isCellInView = [this] {
        return fRows->IsVisible(fRows->selected) && fColumns->IsVisible(fColumns->selected);
    };
    const bool isInView = isCellInView();
    const VRect place = GetEditorRectangle();
    const Guard self(*this);
    if (fEditor->GetRectangle() != place)
        fEditor->Move(place, true);
    if (!self || isInView == fEditor->GetVisible())
        return;
    TellOfEditor(isInView);
    if (!self || !fEditor || !fEdit)
        return;
    const bool hasFocus = HasFocusInside() && !GetFocus();
    fEdit->keepsFocus = hasFocus;
    fEditor->SetVisible(isCellInView());
    if (self && fEditor && hasFocus && !fEditor->GetFocus())
        fEditor->SetFocus(true);
    if (self && fEdit)
        fEdit->keepsFocus = false;
    if (self)
        InvalidateSelection();
}

bool VGrid::HideEditor() {
    if (!fEdit)
        return true;
    const Guard self(*this);
    if (fEdit->shown && fEditor && fEditor->GetHandle())
        fPlace->NotePlace();
    if (IsEditorVisible())
        TellOfEditor(false);
    if (!self)
        return true;
    fEdit.reset();
    if (HasFocusInside() && !GetFocus())
        SetFocus(true);
    if (self && fEditor)
        fEditor->SetVisible(false);
    if (self)
        InvalidateSelection();
    return true;
}

bool VGrid::BeginEdit() {
    if (fEdit || !fRows->Has(fRows->selected) || GetReadOnly(fRows->selected, fColumns->selected))
        return false;
    const Guard self(*this);
    ShowEditor();
    if (self)
        fIsEditing = IsEditorVisible();
    return true;
}

// What Enter has stored stays, and Escape gives it up once the editor is closed. False when there
// is nothing, and the editor never closes.
bool VGrid::GiveUpEdit() {
    if (fLiveEditMode && !HasEdit() && !(fSource && fSource->IsEdited()))
        return false;
    const Guard self(*this);
    if (fSource && fEdit->givesUpRow)
        fSource->CancelEdit();
    else if (fSource && fEdit->isNoted && !fEdit->wasChanged)
        fSource->ForgetEdit(fColumns->selected);
    if (self)
        HideEditor();
    if (!self)
        return true;
    fIsEditing = false;
    SetSelected(fRows->selected, fColumns->selected);
    return true;
}

// --- What happens in the editor ---

bool VGrid::TextBoxKeyDownEvent(VWindow*, VKeyPressEventData* data) {
    switch (data->key) {
    case VK_PRIOR:
    case VK_NEXT:
    case VK_UP:
    case VK_DOWN: return !HasOpenList() && KeyDownEvent(this, data);
    case VK_TAB: return KeyDownEvent(this, data);
    case VK_ESCAPE:
        if (fEdit)
            fEdit->isListsKey = HasOpenList();
        return false;
    default: return false;
    }
}

// What is typed into a row far away brings it back.
bool VGrid::TextBoxCharacterPressEvent(VWindow*, VCharacterPressEventData* data) {
    const Guard self(*this);
    if (fEdit && fSource && fRows->selected == kNone)
        fSource->FetchAround(kNone, 0);
    if (!self)
        return true;
    if (data->character == VK_ESCAPE && fEdit && std::exchange(fEdit->isListsKey, false))
        return false;
    const bool isEnd = data->character == VK_RETURN || data->character == VK_ESCAPE;
    if (data->character != VK_TAB && !(isEnd && fEdit))
        return false;
    data->result = 0;
    if (data->character == VK_RETURN)
        SetSelected(fRows->selected, fColumns->selected);
    if (data->character == VK_ESCAPE && !GiveUpEdit())
        VModelessDialog::HandleKey(*this, VK_ESCAPE);
    return true;
}

bool VGrid::TextBoxLeftButtonUpEvent(VWindow*, VMouseEventData*) {
    if (std::exchange(fIsSelecting, false))
        SetSelected(fRows->selected, fColumns->selected);
    return false;
}

// The program's changes aren't the person's.
bool VGrid::TextBoxChangeEvent(VWindow*, VEventData*) {
    if (!fEdit || !fEdit->shown)
        return true;
    const Guard self(*this);
    if (fSource && !fEdit->isNoted) {
        fEdit->givesUpRow = !fSource->IsEdited();
        fEdit->wasChanged = fSource->IsChanged(fColumns->selected);
    }
    fEdit->isBeingNoted = true;
    const bool isTaken = !fSource || fSource->NoteEdit(fColumns->selected);
    if (self && fEdit) {
        fEdit->isBeingNoted = false;
        fEdit->isNoted = isTaken;
    }
    if (self && !isTaken)
        HideEditor();
    else if (self && !IsEditorVisible())
        ScrollToSelected();
    return true;
}

// --- Focus ---

bool VGrid::HasFocusInside() const {
    const HWND focused = GetFocusWindowHandle();
    return focused && (focused == GetHandle() || ::IsChild(GetHandle(), focused));
}

// Dialogs and documents give the focus back to the window that had it: that may be an editor which
// is closed by now.
bool VGrid::GotFocusEvent(VWindow* source, VEventData*) {
    const Guard self(*this);
    InvalidateSelection();
    if (source != this && !fEdit)
        SetFocus(true);
    else if (source == this && IsEditorVisible())
        fEditor->SetFocus(true);
    return self && fEdit && fEdit->keepsFocus;
}

bool VGrid::LostFocusEvent(VWindow*, VEventData*) {
    const Guard self(*this);
    InvalidateSelection();
    if (!HasFocusInside() && !fLiveEditMode && fCancelsOnLostFocus && fEdit && !fEdit->keepsFocus) {
        fIsEditing = false;
        HideEditor();
    }
    return self && fEdit && fEdit->keepsFocus;
}

bool VGrid::SetCancelEdittingOnLostFocus(bool cancel) {
    fCancelsOnLostFocus = cancel;
    return true;
}

// --- What can be edited ---

bool VGrid::SetReadOnly(bool readOnly) {
    fReadOnly = readOnly;
    return !readOnly || SetLiveEditMode(false);
}

bool VGrid::GetReadOnly(uint32_t column) const {
    return fReadOnly || fData.GetReadOnly(column);
}

bool VGrid::SetReadOnly(uint32_t column, bool readOnly) {
    return fData.SetReadOnly(column, readOnly);
}

bool VGrid::GetReadOnly(uint32_t row, uint32_t column) const {
    return GetReadOnly(column) || fData.GetReadOnly(row, column);
}

bool VGrid::SetReadOnly(uint32_t row, uint32_t column, bool readOnly) {
    return fData.SetReadOnly(row, column, readOnly);
}

bool VGrid::SetLiveEditMode(bool live) {
    fLiveEditMode = live && !fReadOnly;
    if (!fLiveEditMode)
        fIsEditing = false;
    RefreshEditor();
    return true;
}
