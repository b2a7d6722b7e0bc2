#include "textfield.h"

#include <algorithm>
#include <cstring>

#include "kernel/resources.h"
#include "kernel/text.h"
#include "res/texts.h"
#include "textclipboard.h"
#include "winbase.h"
#include "winnls.h"

namespace platform {
namespace {

constexpr UINT_PTR kDragTimer = 0x7465;  // programs have their own on the same window

}  // namespace

// --- Text ---

// A field of one line takes the first line of what comes. Others don't keep line ends that were
// only made by wrapping.
std::string TextField::Prepare(std::string_view text) const {
    if (!IsMultiline())
        return std::string(text.substr(0, text.find_first_of("\r\n")));
    std::string prepared(text);
    for (size_t at = 0; (at = prepared.find(kSoftBreak, at)) != std::string::npos;)
        prepared.erase(at, kSoftBreak.size());
    return prepared;
}

// Another style may take less of the text, which nobody has changed.
void TextField::Adapt(DWORD formerStyle, Control& replaced) {
    if (std::string text = Prepare(fText.Get()); text != fText.Get()) {
        Follow(fText.Replace(0, fText.GetLength(), Format(std::move(text), 0)));
        fAnchor = std::min(fAnchor, fText.GetLength());
        fCaret = std::min(fCaret, fText.GetLength());
    }
    Control::Adapt(formerStyle, replaced);
}

void TextField::Follow(const TextChange& change) {
    const int height = fLayout.GetHeight();
    const TextLayout::Lines lines = fLayout.Follow(change);
    RedrawLines(lines.first, height == fLayout.GetHeight() ? lines.end : kMostText);
}

void TextField::HaveChanged() {
    fWantedX = -1;
    fIsAtLineEnd = false;
    UpdateBars();
    ShowCaretPlace();
    Tell(EN_UPDATE);
    PlaceCaret();
    Tell(EN_CHANGE);
}

void TextField::SetContents(const Passage& contents) {
    Follow(fText.Replace(0, fText.GetLength(), contents));
    fAnchor = fCaret = 0;
    fIsModified = false;
    ScrollTo(0, 0);
    HaveChanged();
}

void TextField::Insert(Passage passage, bool canUndo, EditText::By by) {
    const int start = GetStart();
    int end = GetEnd();
    fAnchor = fCaret = start + passage.GetLength();
    Fit(start, end, passage);
    const TextChange change =
        canUndo ? fText.Edit(start, end, passage, by) : fText.Replace(start, end, passage);
    fIsModified = true;
    Follow(change);
    HaveChanged();
}

void TextField::Delete(int start, int end, EditText::By by) {
    if (start == end || !CanChange(start, end))
        return;
    fAnchor = start;
    fCaret = end;
    Insert(Format({}, start), true, by);
}

void TextField::Repeat(bool isUndo) {
    if (IsReadOnly() || !(isUndo ? fText.CanUndo() : fText.CanRedo()))
        return;
    const TextChange change = isUndo ? fText.Undo() : fText.Redo();
    RedrawLines(fLayout.GetLineOf(GetStart()), fLayout.GetLineOf(GetEnd()) + 1);
    fAnchor = fCaret = change.GetEnd();
    fIsModified = true;
    Follow(change);
    HaveChanged();
}

void TextField::Type(char byte) {
    enum { kAll = 1, kCopy = 3, kPaste = 22, kCut = 24, kRedo = 25, kUndo = 26, kWordBack = 127 };
    const std::string character = fTyped.Add(byte);
    if (character.size() != 1)
        return character.empty() ? void() : TypeCharacter(character);
    const bool withControl = GetKeyState(VK_CONTROL) < 0;
    switch (byte) {
    case kAll: return Select(0, fText.GetLength(), false);
    case kCopy: SendMessage(window, WM_COPY, 0, 0); return;
    case kPaste: SendMessage(window, WM_PASTE, 0, 0); return;
    case kCut: SendMessage(window, WM_CUT, 0, 0); return;
    case kUndo: return Repeat(true);
    case kRedo: return Repeat(false);
    case '\b':
    case kWordBack:
        if (HasSelection())
            return Delete(GetStart(), GetEnd());
        return withControl || byte == kWordBack
                   ? Delete(FindWord(fCaret, true), fCaret)
                   : Delete(fText.GetPrevious(fCaret), fCaret, EditText::By::Deleting);
    case '\r':
    case '\n': return IsMultiline() ? TypeCharacter("\r\n") : void();
    case '\t': return IsMultiline() ? TypeCharacter("\t") : void();
    default:
        if (static_cast<BYTE>(byte) >= ' ')
            TypeCharacter({byte});
    }
}

// What the limit counts: bytes or characters.
int TextField::Count(std::string_view text) const {
    if (!fLimitsCharacters)
        return static_cast<int>(text.size());
    int count = 0;
    for (; !text.empty(); ++count)
        NextCharacter(text);
    return count;
}

// How much there is room for in the place of the selection.
int TextField::GetRoom() const {
    const std::string_view text = fText.Get();
    return fLimit - Count(text.substr(0, GetStart())) - Count(text.substr(GetEnd()));
}

void TextField::TypeCharacter(const std::string& character) {
    if (!Accepts(character) || !CanChange(GetStart(), GetEnd())) {
        MessageBeep(0);
    } else if (GetRoom() < Count(character)) {
        MessageBeep(0);
        Notify(EN_MAXTEXT);
    } else {
        Insert(Format(Prepare(character), GetStart()), true, EditText::By::Typing);
    }
}

// --- The clipboard ---

void TextField::CopySelection() const {
    CopyText(window, std::string_view(fText.Get()).substr(GetStart(), GetEnd() - GetStart()));
}

std::optional<Passage> TextField::GetPasted() {
    const std::optional<std::string> pasted = PasteText(window);
    return pasted ? std::optional(Format(Prepare(*pasted), GetStart())) : std::nullopt;
}

bool TextField::Paste() {
    std::optional<Passage> pasted = GetPasted();
    if (!pasted)
        return false;
    Passage& passage = *pasted;
    int room = GetRoom();
    if (Count(passage.text) > room) {
        EditText text;
        text.Replace(0, 0, passage);
        // The last character that fits does so whole.
        int end = 0;
        for (int next;; end = next) {
            next = text.GetNext(end);
            room -= Count(std::string_view(text.Get()).substr(end, next - end));
            if (room < 0)
                break;
        }
        passage = text.Cut(0, end);
        Notify(EN_MAXTEXT);
    }
    Insert(passage, true);
    return true;
}

// --- Selection ---

void TextField::Select(int anchor, int caret, bool shows, int caretLine) {
    const int length = fText.GetLength();
    anchor = fText.GetStartOf(std::clamp(anchor, 0, length));
    caret = fText.GetStartOf(std::clamp(caret, 0, length));
    const bool hasChanged = anchor != fAnchor || caret != fCaret;
    if (hasChanged && (HasSelection() || anchor != caret)) {
        const auto [first, last] = std::minmax({fAnchor, fCaret, anchor, caret});
        RedrawLines(fLayout.GetLineOf(first), fLayout.GetLineOf(last) + 1);
    }
    fAnchor = anchor;
    fCaret = caret;
    fIsAtLineEnd = caretLine >= 0 && fLayout.EndsBrokenLine(caret, caretLine);
    fWantedX = -1;
    if (shows)
        ShowCaretPlace();
    PlaceCaret();
    if (hasChanged)
        TellSelection();
}

void TextField::MoveLines(int count) {
    const int line = GetCaretLine();
    const int x = fWantedX >= 0 ? fWantedX : GetCaretX();
    const int wanted = std::clamp(line + count, 0, fLayout.GetLineCount() - 1);
    if (wanted != line)
        MoveTo(fLayout.GetPlaceAt(wanted, x), wanted);
    fWantedX = x;
}

// Where the words of a password are is a secret, too.
int TextField::FindWord(int place, bool isBackwards) const {
    if (!GetMask().empty())
        return isBackwards ? 0 : fText.GetLength();
    return isBackwards ? fText.GetPreviousWord(place) : fText.GetNextWord(place);
}

void TextField::PressKey(WPARAM key) {
    const bool withControl = GetKeyState(VK_CONTROL) < 0, withShift = GetKeyState(VK_SHIFT) < 0;
    const bool leavesSelection = HasSelection() && !withShift;
    const int line = GetCaretLine();
    switch (key) {
    case VK_LEFT:
        return MoveTo(withControl       ? FindWord(fCaret, true)
                      : leavesSelection ? GetStart()
                                        : fText.GetPrevious(fCaret));
    case VK_RIGHT:
        return MoveTo(withControl       ? FindWord(fCaret, false)
                      : leavesSelection ? GetEnd()
                                        : fText.GetNext(fCaret));
    case VK_HOME: return MoveTo(withControl ? 0 : fLayout.GetLineStart(line));
    case VK_END:
        return withControl ? MoveTo(fText.GetLength())
                           : MoveTo(fLayout.GetPlaceAt(line, kMostText), line);
    case VK_UP: return IsMultiline() ? MoveLines(-1) : MoveTo(fText.GetPrevious(fCaret));
    case VK_DOWN: return IsMultiline() ? MoveLines(1) : MoveTo(fText.GetNext(fCaret));
    case VK_PRIOR:
    case VK_NEXT:
        if (IsMultiline()) {
            const int page = std::max(GetVisibleLines() - 1, 1) * (key == VK_NEXT ? 1 : -1);
            ScrollTo(fFirstLine + page, fLeft);
            MoveLines(page);
        }
        return;
    case VK_DELETE:
        if (withShift && HasSelection())
            SendMessage(window, WM_CUT, 0, 0);
        else if (HasSelection())
            Delete(GetStart(), GetEnd());
        else if (withControl)
            Delete(fCaret, FindWord(fCaret, false));
        else
            Delete(fCaret, fText.GetNext(fCaret), EditText::By::Deleting);
        return;
    case VK_INSERT:
        if (withShift || withControl)
            SendMessage(window, withShift ? WM_PASTE : WM_COPY, 0, 0);
        return;
    default: return;
    }
}

// --- The mouse ---

TextRange TextField::GetUnitAt(int place) const {
    const bool isWhole = !GetMask().empty() && *fDrag != Unit::Character;
    if (isWhole)
        return {0, fText.GetLength()};
    switch (*fDrag) {
    case Unit::Word: return fText.GetWordAt(place);
    case Unit::Paragraph: return {fText.GetParagraphStart(place), fText.GetParagraphEnd(place)};
    default: return {place, place};
    }
}

void TextField::PressButton(POINT point, Unit unit) {
    if (!HasFocus())
        SetFocus(window);
    const bool extends = GetKeyState(VK_SHIFT) < 0 && unit == Unit::Character;
    fDrag = unit;
    fDragStart = extends ? TextRange{fAnchor, fAnchor} : GetUnitAt(GetPlaceAt(point));
    SetCapture(window);
    SetTimer(window, kDragTimer, 50, nullptr);
    DragTo(point);
}

void TextField::DragTo(POINT point) {
    const TextRange unit = GetUnitAt(GetPlaceAt(point));
    const bool isBefore = unit.start < fDragStart.start;
    const int anchor = isBefore ? fDragStart.end : fDragStart.start;
    const int caret = isBefore ? unit.start : std::max(unit.end, fDragStart.end);
    Select(anchor, caret, true, FindLineNear(point.y));
}

void TextField::EndDragging() {
    if (!fDrag)
        return;
    fDrag.reset();
    KillTimer(window, kDragTimer);
    if (GetCapture() == window)
        ReleaseCapture();
}

void TextField::OpenContextMenu(LPARAM where) {
    enum { kUndo = 1, kCut, kCopy, kPaste, kDelete, kSelectAll };
    const bool canWrite = !IsReadOnly(), canCopy = HasSelection() && GetMask().empty();
    struct {
        int id;
        UINT text;
        bool isPossible;
    } const items[] = {
        {kUndo, kUndoText, canWrite && fText.CanUndo()},
        {0, 0, false},
        {kCut, kCutText, canWrite && canCopy},
        {kCopy, kCopyText, canCopy},
        {kPaste, kPasteText, canWrite && HasText()},
        {kDelete, kDeleteText, canWrite && HasSelection()},
        {0, 0, false},
        {kSelectAll, kSelectAllText, fText.GetLength() > 0},
    };
    const HMENU menu = CreatePopupMenu();
    for (auto& item : items)
        AppendMenu(menu, item.text ? item.isPossible ? MF_ENABLED : MF_GRAYED : MF_SEPARATOR,
                   item.id, item.text ? SystemText(item.text).c_str() : nullptr);
    POINT place = PlaceFrom(where);
    if (place.x == -1 && place.y == -1) {
        place = GetPointOf(fCaret);
        ClientToScreen(window, &place);
    }
    SetFocus(window);
    const int choice =
        TrackPopupMenu(menu, TPM_RETURNCMD | TPM_RIGHTBUTTON, place.x, place.y, 0, window, nullptr);
    DestroyMenu(menu);
    constexpr UINT kMessages[] = {0, WM_UNDO, WM_CUT, WM_COPY, WM_PASTE, WM_CLEAR};
    if (choice == kSelectAll)
        Select(0, fText.GetLength(), false);
    else if (choice)
        SendMessage(window, kMessages[choice], 0, 0);
}

// --- Messages ---

LRESULT TextField::HandleLines(UINT message, WPARAM wParam, LPARAM lParam) {
    const int length = fText.GetLength(), number = static_cast<int>(wParam);
    const int lines = fLayout.GetLineCount();
    switch (message) {
    case EM_GETLINECOUNT: return lines;
    case EM_LINEINDEX: {
        const int line = number == -1 ? fLayout.GetLineOf(fCaret) : number;
        return line >= 0 && line < lines ? fLayout.GetLineStart(line) : -1;
    }
    case EM_LINEFROMCHAR:
        return fLayout.GetLineOf(number == -1 ? GetStart() : std::clamp(number, 0, length));
    case EM_LINELENGTH: {
        if (number == -1) {
            // What isn't selected of the lines that the selection touches.
            const int first = fLayout.GetLineOf(GetStart()), last = fLayout.GetLineOf(GetEnd());
            return GetStart() - fLayout.GetLineStart(first) + fLayout.GetLineEnd(last) - GetEnd();
        }
        if (number < 0 || number > length)
            return 0;
        const int line = fLayout.GetLineOf(number);
        return fLayout.GetLineEnd(line) - fLayout.GetLineStart(line);
    }
    case EM_GETLINE: {
        if (number < 0 || number >= lines)
            return 0;
        WORD size;
        std::memcpy(&size, reinterpret_cast<const void*>(lParam), sizeof size);
        const int start = fLayout.GetLineStart(number);
        const std::string_view line =
            std::string_view(fText.Get()).substr(start, fLayout.GetLineEnd(number) - start);
        return static_cast<LRESULT>(
            WhatFits(line, size).copy(reinterpret_cast<char*>(lParam), line.size()));
    }
    default: return HandlePlaces(message, wParam, lParam);
    }
}

LRESULT TextField::HandleEditing(UINT message, WPARAM wParam, LPARAM lParam) {
    const int number = static_cast<int>(wParam);
    switch (message) {
    case EM_GETSEL:
        if (wParam)
            *reinterpret_cast<DWORD*>(wParam) = GetStart();
        if (lParam)
            *reinterpret_cast<DWORD*>(lParam) = GetEnd();
        return GetEnd() > 0xFFFF ? -1 : Pack(GetStart(), GetEnd());
    case EM_SETSEL: {
        const int end = static_cast<int>(lParam);
        if (number == -1)
            Select(fCaret, fCaret, false);
        else
            Select(number, end < 0 ? fText.GetLength() : end, false);
        return 0;
    }
    case EM_REPLACESEL: {
        auto* text = reinterpret_cast<const char*>(lParam);
        Insert(Format(Prepare(text ? text : ""), GetStart()), wParam != 0);
        return 0;
    }
    case EM_GETMODIFY: return fIsModified;
    case EM_SETMODIFY: return fIsModified = wParam, 0;
    case EM_LIMITTEXT:
        fLimit = wParam && wParam < kMostText ? number : kMostText;
        fLimitsCharacters = lParam == LIMIT_CHARACTERS && GetACP() == CP_UTF8;
        return 0;
    case EM_GETLIMITTEXT: return fLimit;
    case EM_CANUNDO: return fText.CanUndo();
    case EM_UNDO:
    case WM_UNDO: {
        const bool canUndo = fText.CanUndo() && !IsReadOnly();
        Repeat(true);
        return canUndo;
    }
    case EM_EMPTYUNDOBUFFER: return fText.ForgetSteps(), 0;
    case EM_SETREADONLY:
        SetWindowLong(
            window, GWL_STYLE,
            static_cast<LONG_PTR>(wParam ? GetStyle() | ES_READONLY : GetStyle() & ~ES_READONLY));
        RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
        return TRUE;
    case WM_COPY:
    case WM_CUT: {
        if (!HasSelection() || !GetMask().empty())
            return FALSE;
        CopySelection();
        if (message == WM_CUT)
            Delete(GetStart(), GetEnd());
        return TRUE;
    }
    case WM_CLEAR: return Delete(GetStart(), GetEnd()), 0;
    case WM_PASTE:
        if (!CanChange(GetStart(), GetEnd()) || !Paste())
            MessageBeep(0);
        return 0;
    case WM_SETTEXT: {
        auto* text = reinterpret_cast<const char*>(lParam);
        SetContents({Prepare(text ? text : ""), {}, {}});
        return TRUE;
    }
    case WM_GETTEXTLENGTH: return fText.GetLength();
    case WM_GETTEXT:
        return static_cast<LRESULT>(
            CopyWhatFits(fText.Get(), reinterpret_cast<char*>(lParam), wParam));
    default: return HandleLines(message, wParam, lParam);
    }
}

LRESULT TextField::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_CREATE: {
        auto* text = reinterpret_cast<const CREATESTRUCT*>(lParam)->lpszName;
        if (reinterpret_cast<uintptr_t>(text) >= 0x10000)
            fText.Replace(0, 0, {Prepare(text), {}, {}});
        Measure();
        return 0;
    }
    case WM_GETDLGCODE: {
        // Behind Tab the next key would replace all lines.
        const LRESULT selection = IsMultiline() ? 0 : DLGC_HASSETSEL;
        const LRESULT wanted = DLGC_WANTCHARS | DLGC_WANTARROWS | selection;
        auto* typed = reinterpret_cast<const MSG*>(lParam);
        const WPARAM key = typed && typed->message == WM_KEYDOWN ? typed->wParam : 0;
        const bool wantsReturn = GetStyle() & ES_WANTRETURN || GetKeyState(VK_CONTROL) < 0;
        // Whoever has written several lines shouldn't lose them with the dialog.
        const bool wantsKey = key == VK_ESCAPE || (key == VK_RETURN && wantsReturn);
        return wantsKey && IsMultiline() ? wanted | DLGC_WANTALLKEYS : wanted;
    }
    case WM_SIZE: Measure(); return 0;
    case WM_SETFONT:
        Control::Handle(message, wParam, lParam);
        Measure();
        return 0;
    case WM_SETFOCUS:
        fCaretHeight = 0;
        PlaceCaret();
        RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
        Notify(EN_SETFOCUS);
        return 0;
    case WM_KILLFOCUS:
        fTyped.Clear();
        DestroyCaret();
        RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
        Notify(EN_KILLFOCUS);
        return 0;
    case WM_CHAR: return Type(static_cast<char>(wParam)), 0;
    case WM_KEYDOWN: PressKey(wParam); return DefWindowProc(window, message, wParam, lParam);
    case WM_SYSKEYDOWN:
        if (wParam != VK_BACK)
            break;
        Repeat(true);
        return 0;
    case WM_LBUTTONDOWN: {
        // The third click after a double one.
        const bool isThird = GetMessageTime() - fDoubleClickTime < GetDoubleClickTime();
        PressButton(PlaceFrom(lParam), isThird ? Unit::Paragraph : Unit::Character);
        fDoubleClickTime = 0;
        return 0;
    }
    case WM_LBUTTONDBLCLK:
        fDoubleClickTime = GetMessageTime();
        PressButton(PlaceFrom(lParam), Unit::Word);
        return 0;
    case WM_MOUSEMOVE:
        if (fDrag)
            DragTo(PlaceFrom(lParam));
        return 0;
    case WM_TIMER:
        // What is outside comes into view while the pointer stays there.
        if (wParam != kDragTimer)
            break;
        if (fDrag) {
            POINT place;
            GetCursorPos(&place);
            ScreenToClient(window, &place);
            DragTo(place);
        }
        return 0;
    case WM_LBUTTONUP:
    case WM_CAPTURECHANGED: return EndDragging(), 0;
    case WM_CONTEXTMENU: return OpenContextMenu(lParam), 0;
    case WM_HSCROLL:
    case WM_VSCROLL: return Scroll(message == WM_VSCROLL ? SB_VERT : SB_HORZ, LOWORD(wParam)), 0;
    case WM_MOUSEWHEEL:
        // Bars are turned by the system.
        if (GetStyle() & WS_VSCROLL || FindFirstLineFor(fLayout.GetLineCount() - 1) == 0)
            break;
        ScrollTo(fFirstLine - 3 * static_cast<SHORT>(HIWORD(wParam)) / WHEEL_DELTA, fLeft);
        return 0;
    default: break;
    }
    return HandleEditing(message, wParam, lParam);
}

}  // namespace platform
