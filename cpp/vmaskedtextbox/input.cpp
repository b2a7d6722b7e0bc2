// What a masked field makes of keys, characters and the clipboard.
#include <string>

#include "mask.h"
#include "separators.h"
#include "vapplication.h"
#include "vmaskedtextbox.h"
#include "vmessage.h"
#include "vwindow/dispatch.h"
#include "vwindow/keys.h"
#include "winnls.h"
#include "winuser.h"

static bool IsDown(int key) {
    return ::GetKeyState(key) < 0;
}

void VMaskedTextBox::Reject() const {
    if (fBeepOnInvalidInput)
        VApplication::Beep();
}

// --- The selection, in characters ---

static int CountBytes(const VString& text, int characters) {
    return characters < 0 ? characters : static_cast<int>(text.Left(characters).GetAnsiSize());
}

static int CountCharacters(const VString& text, int bytes) {
    const std::string first(text.GetAnsiText(), bytes);
    return static_cast<int>(VString(first.c_str()).GetLength());
}

VRange VMaskedTextBox::GetEditSelectionWithDBCS() const {
    const VRange bytes = GetEditSelection();
    if (!VString::OSIsMultiByte())
        return bytes;
    const VString text = GetShownText();
    return {CountCharacters(text, bytes.min), CountCharacters(text, bytes.max)};
}

bool VMaskedTextBox::SetEditSelectionWithDBCS(const VRange& selection) {
    if (!VString::OSIsMultiByte())
        return SetEditSelection(selection);
    const VString text = GetShownText();
    return SetEditSelection(
        VRange(CountBytes(text, selection.min), CountBytes(text, selection.max)));
}

// --- Places ---

bool VMaskedTextBox::PositionIsLiteral(int position) const {
    return fMask->IsLiteral(position);
}

int VMaskedTextBox::GetNumLiterals(VRange range) const {
    int count = 0;
    for (int i = std::max(range.min, 0); i <= std::min(range.max, fMask->GetLength() - 1); ++i)
        count += fMask->IsLiteral(i);
    return count;
}

bool VMaskedTextBox::ProcessCharacter(int* position, int character, int step, const VRange* range) {
    const VRange places = range ? *range : VRange(*position, fMask->GetLength());
    const std::optional<int> found = fMask->FindPlace(*position, static_cast<char32_t>(character),
                                                      step, places, fAcceptLiterals);
    if (!found) {
        Reject();
        return false;
    }
    *position = *found;
    SetEditSelectionWithDBCS(VRange(*found, *found + 1));
    return true;
}

// Leaves the caret behind the text.
void VMaskedTextBox::Replace(const VRange& range, const VString& text) {
    SetEditSelectionWithDBCS(range);
    fUnfitting = VString();
    fHasTypedLiterals = false;
    SetModified(true);
    InsertText(text);
}

void VMaskedTextBox::Empty(const VRange& range) {
    Replace(range, fMask->GetEmpty(range));
}

void VMaskedTextBox::Erase(int position, bool backwards) {
    while (backwards && PositionIsLiteral(position))
        --position;
    if (position < 0 || position >= fMask->GetLength() || PositionIsLiteral(position))
        return;
    const Guard self(*this);
    Empty(VRange(position, position + 1));
    if (self)
        SetEditSelectionWithDBCS(VRange(position, position));
}

void VMaskedTextBox::CheckAutoTab() const {
    if (!fAutoTab || static_cast<int>(GetText().GetLength()) != CountPlaces())
        return;
    const HWND next = ::GetNextDlgTabItem(::GetParent(GetHandle()), GetHandle(), FALSE);
    if (VWindow* window = VGetWindow(next))
        window->SetFocus(true);
    else if (next)
        ::SetFocus(next);
}

// --- Characters ---

// Puts a character into the first place that takes it from the selection on, or goes behind a
// literal, and empties what else was selected.
bool VMaskedTextBox::Type(char32_t character) {
    if (GetReadOnly())
        return false;
    const VRange selection = GetEditSelectionWithDBCS();
    int place = selection.min;
    if (!ProcessCharacter(&place, character, 1))
        return false;
    const Guard self(*this);
    const bool isGoingOn = fHasTypedLiterals && selection.min == selection.max;
    if (!PositionIsLiteral(place)) {
        Letters text = "";
        text += character;
        text += fMask->GetEmpty(VRange(place + 1, selection.max));
        Replace(VRange(place, std::max(place + 1, selection.max)), text);
    } else {
        if (selection.min < selection.max)
            Empty(selection);
        if (self)
            Replace(VRange(0, fMask->GetLength()), fMask->CloseUp(GetShownText(), place));
    }
    if (!self)
        return true;
    fHasTypedLiterals = isGoingOn || PositionIsLiteral(place);
    SetEditSelectionWithDBCS(VRange(place + 1, place + 1));
    ScrollCaret();
    CheckAutoTab();
    return true;
}

bool VMaskedTextBox::ProcessTyped(const VMessage& message, long& result) {
    constexpr BYTE kSelectAll = 1;
    VCharacterPressEventData data;
    FillKeyPressEventData(message, data);
    data.character = LOBYTE(message.wParam);
    if (FireEvent(this, CharacterPressEvent, &data))
        return true;
    if (data.character == kSelectAll)
        return VControl::DefaultProcess(message, result);
    fTypedBytes += static_cast<char>(data.character);
    if (fTypedBytes.GetAnsiSize() <
        static_cast<unsigned long>(::GetCharSize(fTypedBytes.GetAnsiText()[0])))
        return true;
    const VString typed = std::exchange(fTypedBytes, VString());
    // Some keyboards have their third characters on Ctrl and Alt.
    const bool isCommand = IsDown(VK_CONTROL) && !IsDown(VK_MENU);
    const char32_t character = Letters(typed)[0];
    if (character > 0x7F || (character >= ' ' && !isCommand))
        Type(character);
    return true;
}

// --- Keys ---

bool VMaskedTextBox::ProcessKeyPress(int key) {
    const VRange selection = GetEditSelectionWithDBCS();
    const bool isReadOnly = GetReadOnly(), hasSelection = selection.min != selection.max;
    // Some keyboards have their third characters on Ctrl and Alt.
    const bool withControl = IsDown(VK_CONTROL) && !IsDown(VK_MENU), withShift = IsDown(VK_SHIFT);
    switch (key) {
    case VK_INSERT:
        if (withShift && !isReadOnly)
            PasteText();
        else if (withControl)
            Copy();
        return false;
    case 'C':
        if (withControl)
            Copy();
        return false;
    case 'V':
        if (withControl && !isReadOnly)
            Paste();
        return false;
    case 'X':
        if (withControl)
            Cut();
        return false;
    case VK_DELETE:
        if (withShift)
            Cut();
        else if (!isReadOnly && hasSelection)
            Clear();
        else if (!isReadOnly)
            Erase(selection.min, false);
        return false;
    case VK_BACK:
        if (!isReadOnly && hasSelection)
            Clear();
        else if (!isReadOnly)
            Erase(selection.min - 1, true);
        return false;
    case VK_UP:
    case VK_DOWN:
    case VK_PRIOR:
    case VK_NEXT: return false;
    // The rest moves the caret, or means nothing to a text.
    default: return true;
    }
}

bool VMaskedTextBox::ProcessMessage(const VMessage& message, long& result) {
    result = 0;
    switch (message.message) {
    case WM_CHAR: return ProcessTyped(message, result);
    case WM_KEYDOWN: {
        VKeyPressEventData data;
        FillKeyPressEventData(message, data);
        data.key = static_cast<unsigned int>(message.wParam);
        return FireEvent(this, KeyDownEvent, &data) ||
               !ProcessKeyPress(static_cast<int>(data.key)) || DefaultProcess(message, result);
    }
    case WM_CUT: Cut(); return true;
    case WM_PASTE:
        if (!GetReadOnly())
            PasteText();
        return true;
    case WM_CLEAR:
        if (!GetReadOnly())
            Clear();
        return true;
    case EM_SETREADONLY: {
        const Guard self(*this);
        const bool isProcessed = VTextBox::ProcessMessage(message, result);
        if (self)
            ShowForFocus();
        return isProcessed;
    }
    // Steps back would shift the text through the mask.
    case WM_UNDO:
    case EM_UNDO:
    case EM_CANUNDO: return true;
    default: return VTextBox::ProcessMessage(message, result);
    }
}

// --- The clipboard ---

void VMaskedTextBox::Clear() {
    const VRange selection = GetEditSelectionWithDBCS();
    if (selection.min != selection.max)
        Empty(selection);
}

bool VMaskedTextBox::Copy() {
    return VTextBox::Copy();
}

void VMaskedTextBox::Cut() {
    Copy();
    if (!GetReadOnly())
        Clear();
}

void VMaskedTextBox::Paste() {
    PasteText();
}

VRange VMaskedTextBox::FilterAndInsert(VRange range, VString text) {
    const Mask::Filling filling = fMask->Fill(GetShownText(), range, text);
    if (!filling.filled && !text.GetEmpty())
        Reject();
    else
        Replace(VRange(0, fMask->GetLength()), filling.shown);
    return VRange(filling.next, range.max - 1);
}

// An amount without decimals ends at the point.
VRange VMaskedTextBox::GetPastePlaces(int from, const VString& text) const {
    const int point = fMask->GetPoint();
    const bool isWhole = text.Position(Separators::GetDecimal()) == VString::kNotFound &&
                         text.Position(".") == VString::kNotFound;
    return {from, point > from && isWhole ? point : fMask->GetLength()};
}

// Whole numbers have no places for decimals, whose digits would make them greater. Those that are
// 0 may be left out.
static bool DropDecimals(VString& text) {
    const VString separator = Separators::GetDecimal();
    const unsigned long point = text.Position(separator);
    if (point == VString::kNotFound || text.Position(separator, point + 1) != VString::kNotFound)
        return true;
    const std::string decimals = text.Substring(point + 1).GetAnsiText();
    text = text.Left(point);
    return decimals.find_first_of("123456789") == decimals.npos;
}

void VMaskedTextBox::PasteText() {
    VString text = VApplication::GetClipboardText();
    if (text.GetEmpty())
        return;
    if (fMask->IsWholeNumber() && !DropDecimals(text)) {
        Reject();
        return;
    }
    const VRange selection = GetEditSelectionWithDBCS();
    const Guard self(*this);
    Clear();
    if (!self)
        return;
    FilterAndInsert(GetPastePlaces(selection.min, text), text);
    if (!self)
        return;
    fHasTypedLiterals = text.Position(Separators::GetThousands()) != VString::kNotFound;
    CheckAutoTab();
}
