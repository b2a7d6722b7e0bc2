// What a masked field makes of keys, characters and the clipboard.
#include <algorithm>
#include <string>

#include "mask.h"
#include "vapplication.h"
#include "vmaskedtextbox.h"
#include "vmessage.h"
#include "vwindow/dispatch.h"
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

// Changes only what differs, since the field scrolls to that. What isn't typed is what typing goes
// on from.
void VMaskedTextBox::Change(const Letters& shown, int caret, std::unique_ptr<Typing> typing) {
    const Letters before = GetMasked();
    const auto from = std::ranges::mismatch(before, shown).in1 - before.begin();
    auto to = static_cast<long>(before.size());
    while (to > from && before[to - 1] == shown[to - 1])
        --to;
    const Guard self(*this);
    fUnfitting = VString();
    fTyping = typing ? std::move(typing)
                     : std::make_unique<Typing>(
                           Typing{shown, VRange(caret, caret), caret, {}, {.shown = shown}});
    SetModified(true);
    if (fShowsFormatted) {
        Show(ToText(shown));
        return;
    }
    SetEditSelectionWithDBCS(VRange(static_cast<int>(from), static_cast<int>(to)));
    InsertText(ToText(shown.substr(from, to - from)));
    if (!self)
        return;
    SetEditSelectionWithDBCS(VRange(caret, caret));
    ScrollCaret();
}

void VMaskedTextBox::Empty(const VRange& places) {
    Change(fMask->Clear(GetMasked(), places), places.min, nullptr);
}

void VMaskedTextBox::Erase(int position, bool backwards) {
    while (backwards && PositionIsLiteral(position))
        --position;
    if (position >= 0 && position < fMask->GetLength() && !PositionIsLiteral(position))
        Empty(VRange(position, position + 1));
}

void VMaskedTextBox::CheckAutoTab() const {
    if (!fAutoTab || fMask->GetEntered(GetMasked()) != fMask->GetEntered(GetMasked(), true))
        return;
    const auto enter = [](HWND control) {
        if (VWindow* window = VGetWindow(control))
            window->SetFocus(true);
        else if (control)
            ::SetFocus(control);
    };
    const HWND around = ::GetParent(GetHandle());
    const HWND next = ::GetNextDlgTabItem(around, GetHandle(), FALSE);
    enter(next);
    // Handlers that hear of what was typed here may have disabled or hidden it.
    if (!::GetFocus() && !(::IsWindowEnabled(next) && ::IsWindowVisible(next)))
        enter(::GetNextDlgTabItem(around, next, FALSE));
}

// --- Characters ---

bool VMaskedTextBox::IsTyping() const {
    const VRange selection = GetEditSelectionWithDBCS();
    return fTyping && selection.min == fTyping->selection.min &&
           selection.max == fTyping->selection.max;
}

// Puts a character into the first place that takes it from the selection on, or goes behind a
// literal, and empties what else was selected.
void VMaskedTextBox::Type(char32_t character) {
    const VRange selection = GetEditSelectionWithDBCS();
    const Letters shown = GetMasked();
    Typing typing =
        IsTyping() ? *fTyping : Typing{fMask->Clear(shown, selection), selection, selection.min};
    typing.text += character;
    Mask::Filling& filling = typing.filling;
    const Mask::Filling before = std::exchange(
        filling, fMask->Type(typing.before, typing.start, typing.text, fAcceptLiterals));
    if (filling.left.size() > before.left.size()) {
        filling.shown = shown;
        filling.isOther |= before.isOther || (before.isConverted && IsDigit(character));
        fTyping = std::make_unique<Typing>(typing);
        Reject();
        if (IsOther()) {  // than what may have been stored meanwhile
            long result;
            ProcessCommand(GetWindowID(), EN_CHANGE, 0, result);
        }
        return;
    }
    typing.hasChanged = true;
    typing.selection = VRange(filling.next, filling.next);
    const Guard self(*this);
    Change(filling.shown, filling.next, std::make_unique<Typing>(typing));
    if (self)
        CheckAutoTab();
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
    const char32_t character = ToLetters(typed)[0];
    if (!GetReadOnly() && (character > 0x7F || (character >= ' ' && !isCommand)))
        Type(character);
    return true;
}

// Behind the place that was clicked there isn't room for all that is typed.
void VMaskedTextBox::BeginEmptyText() {
    if (!GetReadOnly() && GetText().GetEmpty())
        SetEditSelection(VRange(0, 0));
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
    case WM_LBUTTONUP: {
        const Guard self(*this);
        const bool isProcessed = VTextBox::ProcessMessage(message, result);
        if (self)
            BeginEmptyText();
        return isProcessed;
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
    const Mask::Filling filling = fMask->Fill(GetMasked(), range, ToLetters(text));
    if (!filling.filled && !text.GetEmpty())
        Reject();
    else
        Change(filling.shown, range.max, nullptr);
    return VRange(filling.next, range.max - 1);
}

// A number is pasted whole or not at all, since a part of it would be another one.
void VMaskedTextBox::PasteText() {
    const Letters text = ToLetters(VApplication::GetClipboardText());
    const VRange selection = GetEditSelectionWithDBCS();
    const Mask::Filling filling =
        fMask->Paste(fMask->Clear(GetMasked(), selection), selection.min, text);
    if (filling.filled && !filling.isOther) {
        const Guard self(*this);
        Change(filling.shown, fMask->GetLength(), nullptr);
        if (self)
            CheckAutoTab();
    } else if (!text.empty()) {
        Reject();
    }
}
