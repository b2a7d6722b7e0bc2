// Fields for text, of one line or several.
#include <algorithm>
#include <array>
#include <cstring>
#include <memory>

#include "controls/control.h"
#include "controls/edittext.h"
#include "controls/textclipboard.h"
#include "winnls.h"

namespace platform {
namespace {

constexpr int kMostText = 0x7FFFFFFE;

// The sizes of a font's characters.
struct Sizes {
    LOGFONT font;
    TEXTMETRIC metrics;
    std::array<int, 256> widths;
};

// The fields of a form mostly have the same font, and then share its sizes.
std::shared_ptr<const Sizes> GetSizes(HFONT font) {
    thread_local std::shared_ptr<const Sizes> latest;
    LOGFONT wanted{};
    GetObject(font, sizeof wanted, &wanted);
    if (latest && !std::memcmp(&latest->font, &wanted, sizeof wanted))
        return latest;
    auto sizes = std::make_shared<Sizes>();
    sizes->font = wanted;
    const HDC dc = GetDC(nullptr);
    const HGDIOBJ before = SelectObject(dc, font);
    GetTextMetrics(dc, &sizes->metrics);
    for (int i = 0; i < 256; i++) {
        const char character = static_cast<char>(i);
        SIZE size{};
        GetTextExtentPoint32(dc, &character, 1, &size);
        sizes->widths[i] = size.cx;
    }
    SelectObject(dc, before);
    ReleaseDC(nullptr, dc);
    return latest = sizes;
}

class Edit : public Control {
public:
    explicit Edit(HWND window);
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    void DrawLine(HDC dc, int line, int y);
    UINT GetColorMessage() const override {
        return GetStyle() & ES_READONLY || IsDisabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT;
    }

    // --- Text ---
    void SetText(const char* text);
    void Insert(std::string_view text, bool canUndo, bool isTyped = false);
    void Delete(int start, int end);
    void Repeat(bool isUndo);
    void Type(char character);
    void Change();
    bool IsMultiline() const { return GetStyle() & ES_MULTILINE; }
    bool IsReadOnly() const { return GetStyle() & ES_READONLY; }
    std::string Prepare(std::string_view text) const;

    // --- Selection ---
    int GetStart() const { return std::min(fAnchor, fCaret); }
    int GetEnd() const { return std::max(fAnchor, fCaret); }
    void Select(int anchor, int caret, bool shows = true);
    void MoveTo(int place) { Select(GetKeyState(VK_SHIFT) < 0 ? fAnchor : place, place); }
    void PressKey(WPARAM key);
    void MoveLines(int count);
    void DragTo(POINT place);
    void CopySelection() const;

    // --- Place ---
    void Measure();
    RECT GetTextArea() const;
    int GetVisibleLines() const;
    POINT GetPointOf(int place) const;
    int GetPlaceAt(POINT point) const;
    void ScrollTo(int firstLine, int left);
    void ShowCaretPlace();
    void PlaceCaret();
    void UpdateBars();
    void Scroll(int bar, int code);
    LRESULT TellPlace(int place) const;
    LRESULT FindPlace(LPARAM point) const;

    LRESULT HandleEditing(UINT message, WPARAM wParam, LPARAM lParam);
    void OpenContextMenu(LPARAM where);

    EditText fText;
    int fAnchor = 0, fCaret = 0;
    int fLimit = kMostText;
    bool fIsModified = false;
    char fPassword = 0;
    int fFirstLine = 0, fLeft = 0;
    int fLineHeight = 13;
    int fLeftMargin = 3, fRightMargin = 3;
    int fWantedX = -1;  // where the caret was before it went through shorter lines
    bool fIsDragging = false;
    bool fDragsWords = false;
    bool fBreaksShown = false;  // EM_FMTLINES
};

Edit::Edit(HWND window) : Control(window) {}

// --- Place ---

void Edit::Measure() {
    const std::shared_ptr<const Sizes> sizes = GetSizes(font ? font : look::GetFont());
    fLineHeight = sizes->metrics.tmHeight;
    const RECT area = GetTextArea();
    const bool wraps = IsMultiline() && !(GetStyle() & (ES_AUTOHSCROLL | WS_HSCROLL));
    const char password = fPassword;
    fText.SetMeasure(
        [sizes, password](std::string_view character) -> int {
            return password               ? sizes->widths[static_cast<BYTE>(password)]
                   : character.size() > 1 ? 2 * sizes->metrics.tmAveCharWidth
                                          : sizes->widths[static_cast<BYTE>(character[0])];
        },
        8 * sizes->metrics.tmAveCharWidth, wraps ? std::max<int>(area.right - area.left, 1) : 0);
    UpdateBars();
}

RECT Edit::GetTextArea() const {
    RECT area;
    GetClientRect(window, &area);
    area.left += fLeftMargin;
    area.right = std::max(area.left, area.right - fRightMargin);
    if (IsMultiline())
        area.top += 1;
    else
        area.top = std::max<int>(0, (area.bottom - fLineHeight) / 2);
    return area;
}

int Edit::GetVisibleLines() const {
    const RECT area = GetTextArea();
    return std::max<int>(1, (area.bottom - area.top) / fLineHeight);
}

POINT Edit::GetPointOf(int place) const {
    const RECT area = GetTextArea();
    const int line = fText.GetLineOf(place);
    int x = area.left + fText.GetX(place) - fLeft;
    const DWORD alignment = GetStyle() & (ES_CENTER | ES_RIGHT);
    const int rest = area.right - area.left - fText.GetWidth(line);
    if (alignment && rest > 0)
        x += alignment == ES_RIGHT ? rest - 1 : rest / 2;
    return {x, area.top + (line - fFirstLine) * fLineHeight};
}

int Edit::GetPlaceAt(POINT point) const {
    const RECT area = GetTextArea();
    const int line =
        std::clamp(fFirstLine + (point.y - area.top - (point.y < area.top ? fLineHeight - 1 : 0)) /
                                    fLineHeight,
                   0, fText.GetLineCount() - 1);
    return fText.GetPlaceAt(line, point.x - GetPointOf(fText.GetLineStart(line)).x);
}

void Edit::ScrollTo(int firstLine, int left) {
    firstLine = std::clamp(firstLine, 0, std::max(0, fText.GetLineCount() - GetVisibleLines()));
    left = std::max(left, 0);
    if (firstLine == fFirstLine && left == fLeft)
        return;
    const bool isUpright = firstLine != fFirstLine;
    fFirstLine = firstLine;
    fLeft = left;
    UpdateBars();
    Redraw();
    PlaceCaret();
    Notify(isUpright ? EN_VSCROLL : EN_HSCROLL);
}

void Edit::ShowCaretPlace() {
    const RECT area = GetTextArea();
    const int line = fText.GetLineOf(fCaret), visible = GetVisibleLines();
    const int first = line < fFirstLine              ? line
                      : line >= fFirstLine + visible ? line - visible + 1
                                                     : fFirstLine;
    const int x = fText.GetX(fCaret), width = area.right - area.left - 1;
    int left = fLeft;
    const bool scrolls = !IsMultiline() || GetStyle() & (ES_AUTOHSCROLL | WS_HSCROLL);
    // A little of the text beyond the caret is seen, too.
    if (!scrolls || fText.GetWidth(line) <= width)
        left = 0;
    else if (x < left)
        left = x - width / 4;
    else if (x > left + width)
        left = std::min(x - width + width / 4, fText.GetWidth(line) - width);
    ScrollTo(first, left);
}

void Edit::PlaceCaret() {
    if (!HasFocus())
        return;
    const POINT place = GetPointOf(fCaret);
    SetCaretPos(place.x, place.y);
}

void Edit::UpdateBars() {
    const DWORD style = GetStyle();
    if (!IsMultiline())
        return;
    const int lines = fText.GetLineCount();
    if (style & WS_VSCROLL) {
        SCROLLINFO info{sizeof info,
                        SIF_RANGE | SIF_PAGE | SIF_POS | SIF_DISABLENOSCROLL,
                        0,
                        lines - 1,
                        static_cast<UINT>(GetVisibleLines()),
                        fFirstLine,
                        0};
        SetScrollInfo(window, SB_VERT, &info, true);
    }
    if (style & WS_HSCROLL) {
        const RECT area = GetTextArea();
        int widest = 0;
        // Lines that can be seen are enough: the bar follows them.
        for (int i = fFirstLine; i < std::min(lines, fFirstLine + GetVisibleLines() + 1); i++)
            widest = std::max(widest, fText.GetWidth(i));
        SCROLLINFO info{sizeof info,
                        SIF_RANGE | SIF_PAGE | SIF_POS | SIF_DISABLENOSCROLL,
                        0,
                        std::max(widest, fLeft + 1),
                        static_cast<UINT>(area.right - area.left),
                        fLeft,
                        0};
        SetScrollInfo(window, SB_HORZ, &info, true);
    }
}

void Edit::Scroll(int bar, int code) {
    constexpr int kStep = 20;
    SCROLLINFO info{sizeof info, SIF_ALL, 0, 0, 0, 0, 0};
    GetScrollInfo(window, bar, &info);
    const int line = bar == SB_VERT ? 1 : kStep;
    const int page = std::max<int>(static_cast<int>(info.nPage) - line, line);
    int position = bar == SB_VERT ? fFirstLine : fLeft;
    switch (code) {
    case SB_LINEUP: position -= line; break;
    case SB_LINEDOWN: position += line; break;
    case SB_PAGEUP: position -= page; break;
    case SB_PAGEDOWN: position += page; break;
    case SB_TOP: position = 0; break;
    case SB_BOTTOM: position = info.nMax; break;
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION: position = info.nTrackPos; break;
    default: return;
    }
    if (bar == SB_VERT)
        ScrollTo(position, fLeft);
    else
        ScrollTo(fFirstLine, std::min(position, info.nMax));
}

// --- Text ---

// A field of one line takes the first line of what comes; letters may have to be large or small.
std::string Edit::Prepare(std::string_view text) const {
    std::string prepared(IsMultiline() ? text : text.substr(0, text.find_first_of("\r\n")));
    const DWORD style = GetStyle();
    if (style & ES_UPPERCASE)
        CharUpperBuff(prepared.data(), static_cast<DWORD>(prepared.size()));
    else if (style & ES_LOWERCASE)
        CharLowerBuff(prepared.data(), static_cast<DWORD>(prepared.size()));
    return prepared;
}

void Edit::Change() {
    fWantedX = -1;
    UpdateBars();
    ShowCaretPlace();
    Notify(EN_UPDATE);
    Redraw();
    PlaceCaret();
    Notify(EN_CHANGE);
}

void Edit::SetText(const char* text) {
    fText.Replace(0, fText.GetLength(), Prepare(text ? text : ""));
    fText.ForgetSteps();
    fAnchor = fCaret = 0;
    fIsModified = false;
    ScrollTo(0, 0);
    Change();
}

void Edit::Insert(std::string_view text, bool canUndo, bool isTyped) {
    const int start = GetStart(), end = GetEnd();
    if (canUndo) {
        fText.Edit(start, end, text, isTyped);
    } else {
        fText.Replace(start, end, text);
        fText.ForgetSteps();
    }
    fAnchor = fCaret = start + static_cast<int>(text.size());
    fIsModified = true;
    Change();
}

void Edit::Delete(int start, int end) {
    if (IsReadOnly() || start == end)
        return;
    fAnchor = start;
    fCaret = end;
    Insert({}, true);
}

void Edit::Repeat(bool isUndo) {
    if (IsReadOnly() || !(isUndo ? fText.CanUndo() : fText.CanRedo()))
        return;
    fAnchor = fCaret = isUndo ? fText.Undo() : fText.Redo();
    fIsModified = true;
    Change();
}

void Edit::Type(char character) {
    enum { kAll = 1, kCopy = 3, kPaste = 22, kCut = 24, kRedo = 25, kUndo = 26, kWordBack = 127 };
    switch (character) {
    case kAll: return Select(0, fText.GetLength());
    case kCopy: return CopySelection();
    case kPaste: SendMessage(window, WM_PASTE, 0, 0); return;
    case kCut: SendMessage(window, WM_CUT, 0, 0); return;
    case kUndo: return Repeat(true);
    case kRedo: return Repeat(false);
    case '\b':
        return fAnchor != fCaret ? Delete(GetStart(), GetEnd())
                                 : Delete(fText.GetPrevious(fCaret), fCaret);
    case kWordBack: return Delete(fText.GetPreviousWord(fCaret), fCaret);
    default: break;
    }
    const bool isLineEnd = character == '\r' || character == '\n';
    const DWORD style = GetStyle();
    const bool isControl = static_cast<BYTE>(character) < ' ' && character != '\t' && !isLineEnd;
    if (isControl || ((isLineEnd || character == '\t') && !IsMultiline()))
        return;
    const bool isRefused =
        IsReadOnly() || (style & ES_NUMBER && (character < '0' || character > '9'));
    const std::string text = isLineEnd ? "\r\n" : Prepare({&character, 1});
    const int length = fText.GetLength() - (GetEnd() - GetStart()) + static_cast<int>(text.size());
    if (isRefused || length > fLimit) {
        MessageBeep(0);
        if (!isRefused)
            Notify(EN_MAXTEXT);
        return;
    }
    Insert(text, true, true);
}

// --- Selection ---

void Edit::Select(int anchor, int caret, bool shows) {
    const int length = fText.GetLength();
    anchor = std::clamp(anchor, 0, length);
    caret = std::clamp(caret, 0, length);
    const bool hasChanged = anchor != fAnchor || caret != fCaret;
    const bool wasMarked = fAnchor != fCaret;
    fAnchor = anchor;
    fCaret = caret;
    fWantedX = -1;
    if (hasChanged && (wasMarked || anchor != caret))
        Redraw();
    if (shows)
        ShowCaretPlace();
    PlaceCaret();
}

void Edit::MoveLines(int count) {
    const int line = fText.GetLineOf(fCaret);
    const int x = fWantedX >= 0 ? fWantedX : fText.GetX(fCaret);
    const int wanted = std::clamp(line + count, 0, fText.GetLineCount() - 1);
    if (wanted != line)
        MoveTo(fText.GetPlaceAt(wanted, x));
    fWantedX = x;
}

void Edit::PressKey(WPARAM key) {
    const bool withControl = GetKeyState(VK_CONTROL) < 0, withShift = GetKeyState(VK_SHIFT) < 0;
    const bool isMarked = fAnchor != fCaret && !withShift;
    const int line = fText.GetLineOf(fCaret);
    switch (key) {
    case VK_LEFT:
        return MoveTo(withControl ? fText.GetPreviousWord(fCaret)
                      : isMarked  ? GetStart()
                                  : fText.GetPrevious(fCaret));
    case VK_RIGHT:
        return MoveTo(withControl ? fText.GetNextWord(fCaret)
                      : isMarked  ? GetEnd()
                                  : fText.GetNext(fCaret));
    case VK_HOME: return MoveTo(withControl ? 0 : fText.GetLineStart(line));
    case VK_END:
        return MoveTo(withControl ? fText.GetLength() : fText.GetPlaceAt(line, 0x7FFFFFFF));
    case VK_UP: return IsMultiline() ? MoveLines(-1) : MoveTo(fText.GetPrevious(fCaret));
    case VK_DOWN: return IsMultiline() ? MoveLines(1) : MoveTo(fText.GetNext(fCaret));
    case VK_PRIOR:
    case VK_NEXT:
        if (IsMultiline())
            MoveLines(key == VK_NEXT ? GetVisibleLines() : -GetVisibleLines());
        return;
    case VK_DELETE:
        if (withShift && fAnchor != fCaret)
            SendMessage(window, WM_CUT, 0, 0);
        else if (fAnchor != fCaret)
            Delete(GetStart(), GetEnd());
        else
            Delete(fCaret, withControl ? fText.GetNextWord(fCaret) : fText.GetNext(fCaret));
        return;
    case VK_INSERT:
        if (withShift || withControl)
            SendMessage(window, withShift ? WM_PASTE : WM_COPY, 0, 0);
        return;
    default: return;
    }
}

void Edit::DragTo(POINT place) {
    int caret = GetPlaceAt(place);
    if (fDragsWords)
        caret = caret < fAnchor ? fText.GetPreviousWord(fText.GetNext(caret))
                                : fText.GetNextWord(caret);
    if (caret != fCaret)
        Select(fAnchor, caret);
}

void Edit::CopySelection() const {
    if (fAnchor != fCaret && !fPassword)
        CopyText(window, std::string_view(fText.Get()).substr(GetStart(), GetEnd() - GetStart()));
}

// --- Painting ---

void Edit::DrawLine(HDC dc, int line, int y) {
    const bool isMarked =
        fAnchor != fCaret && (HasFocus() || GetStyle() & ES_NOHIDESEL) && !IsDisabled();
    const int start = fText.GetLineStart(line), end = fText.GetLineEnd(line);
    const int from = isMarked ? std::clamp(GetStart(), start, end) : end;
    const int to = isMarked ? std::clamp(GetEnd(), start, end) : end;
    const COLORREF color = IsDisabled() ? GetSysColor(COLOR_GRAYTEXT) : GetTextColor(dc);
    const bool hasFocus = HasFocus();
    auto draw = [&](int first, int last, COLORREF text, const COLORREF* background) {
        for (int place = first; place < last;) {
            // Tabulators are room, nothing else.
            int next = place;
            while (next < last && fText.Get()[next] != '\t')
                ++next;
            const int stop = std::max(next, place + (next == place));
            const POINT left = GetPointOf(place);
            if (background) {
                const int right = stop < end || stop == last
                                      ? GetPointOf(place).x + fText.GetX(stop) - fText.GetX(place)
                                      : left.x;
                look::Fill(dc, {left.x, y, right, y + fLineHeight}, *background);
            }
            std::string piece = fText.Get().substr(place, next - place);
            if (fPassword)
                piece.assign(piece.size(), fPassword);
            SetTextColor(dc, text);
            TextOut(dc, left.x, y, piece.data(), static_cast<int>(piece.size()));
            place = stop;
        }
    };
    draw(start, from, color, nullptr);
    const COLORREF marked = hasFocus ? GetSysColor(COLOR_HIGHLIGHT) : look::kQuiet;
    draw(from, to, hasFocus ? GetSysColor(COLOR_HIGHLIGHTTEXT) : color, &marked);
    draw(to, end, color, nullptr);
    SetTextColor(dc, color);
}

void Edit::Draw(HDC dc, const RECT&) {
    const RECT area = GetTextArea();
    const HRGN shown = CreateRectRgn(area.left - 1, 0, area.right + 1, area.bottom);
    SelectClipRgn(dc, shown);
    DeleteObject(shown);
    RECT clip;
    GetClipBox(dc, &clip);
    for (int line = fFirstLine; line < fText.GetLineCount(); line++) {
        const int y = area.top + (line - fFirstLine) * fLineHeight;
        if (y >= clip.bottom)
            break;
        if (y + fLineHeight > clip.top)
            DrawLine(dc, line, y);
    }
}

// --- Messages ---

LRESULT Edit::TellPlace(int place) const {
    if (place < 0 || place > fText.GetLength())
        return -1;
    const POINT point = GetPointOf(place);
    return static_cast<LRESULT>(static_cast<DWORD>(MAKELONG(point.x, point.y)));
}

LRESULT Edit::FindPlace(LPARAM where) const {
    const POINT point{static_cast<SHORT>(LOWORD(where)), static_cast<SHORT>(HIWORD(where))};
    RECT client;
    GetClientRect(window, &client);
    if (!PtInRect(&client, point))
        return -1;
    const int place = GetPlaceAt(point);
    return static_cast<LRESULT>(static_cast<DWORD>(MAKELONG(place, fText.GetLineOf(place))));
}

void Edit::OpenContextMenu(LPARAM where) {
    enum { kUndo = 1, kCut, kCopy, kPaste, kDelete, kSelectAll };
    const bool isMarked = fAnchor != fCaret, canWrite = !IsReadOnly();
    struct {
        int id;
        const char* text;
        bool isPossible;
    } const items[] = {
        {kUndo, "&Undo\tCtrl+Z", canWrite && fText.CanUndo()},
        {0, nullptr, false},
        {kCut, "Cu&t\tCtrl+X", canWrite && isMarked && !fPassword},
        {kCopy, "&Copy\tCtrl+C", isMarked && !fPassword},
        {kPaste, "&Paste\tCtrl+V", canWrite && HasText()},
        {kDelete, "&Delete\tDel", canWrite && isMarked},
        {0, nullptr, false},
        {kSelectAll, "Select &All\tCtrl+A", fText.GetLength() > 0},
    };
    const HMENU menu = CreatePopupMenu();
    for (auto& item : items)
        AppendMenu(menu, item.text ? item.isPossible ? MF_ENABLED : MF_GRAYED : MF_SEPARATOR,
                   item.id, item.text);
    POINT place{static_cast<SHORT>(LOWORD(where)), static_cast<SHORT>(HIWORD(where))};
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
        Select(0, fText.GetLength());
    else if (choice)
        SendMessage(window, kMessages[choice], 0, 0);
}

LRESULT Edit::HandleEditing(UINT message, WPARAM wParam, LPARAM lParam) {
    const int length = fText.GetLength();
    const int number = static_cast<int>(wParam);
    switch (message) {
    case EM_GETSEL:
        if (wParam)
            *reinterpret_cast<DWORD*>(wParam) = GetStart();
        if (lParam)
            *reinterpret_cast<DWORD*>(lParam) = GetEnd();
        return static_cast<LRESULT>(
            static_cast<DWORD>(GetEnd() > 0xFFFF ? -1 : MAKELONG(GetStart(), GetEnd())));
    case EM_SETSEL: {
        const int end = static_cast<int>(lParam);
        if (number == -1)
            Select(fCaret, fCaret, false);
        else
            Select(number, end < 0 ? length : end, false);
        return 0;
    }
    case EM_REPLACESEL: {
        const std::string text = Prepare(reinterpret_cast<const char*>(lParam));
        Insert(text, wParam != 0);
        return 0;
    }
    case EM_GETMODIFY: return fIsModified;
    case EM_SETMODIFY: return fIsModified = wParam, 0;
    case EM_GETLINECOUNT: return fText.GetLineCount();
    case EM_LINEINDEX: {
        const int line = number == -1 ? fText.GetLineOf(fCaret) : number;
        return line >= 0 && line < fText.GetLineCount() ? fText.GetLineStart(line) : -1;
    }
    case EM_LINEFROMCHAR:
        return fText.GetLineOf(number == -1 ? GetStart() : std::clamp(number, 0, length));
    case EM_LINELENGTH: {
        if (number == -1) {
            // What isn't selected of the lines that the selection touches.
            const int first = fText.GetLineOf(GetStart()), last = fText.GetLineOf(GetEnd());
            return GetStart() - fText.GetLineStart(first) + fText.GetLineEnd(last) - GetEnd();
        }
        if (number > length)
            return 0;
        const int line = fText.GetLineOf(number);
        return fText.GetLineEnd(line) - fText.GetLineStart(line);
    }
    case EM_GETLINE: {
        if (number < 0 || number >= fText.GetLineCount())
            return 0;
        WORD size;
        std::memcpy(&size, reinterpret_cast<const void*>(lParam), sizeof size);
        const int start = fText.GetLineStart(number);
        return static_cast<LRESULT>(
            fText.Get().copy(reinterpret_cast<char*>(lParam),
                             std::min<size_t>(size, fText.GetLineEnd(number) - start), start));
    }
    case EM_LIMITTEXT: return fLimit = wParam && wParam < kMostText ? number : kMostText, 0;
    case EM_GETLIMITTEXT: return fLimit;
    case EM_CANUNDO: return fText.CanUndo();
    case EM_UNDO:
    case WM_UNDO: {
        const bool canUndo = fText.CanUndo();
        Repeat(true);
        return canUndo;
    }
    case EM_EMPTYUNDOBUFFER: return fText.ForgetSteps(), 0;
    case EM_FMTLINES: return fBreaksShown = wParam, wParam != 0;
    case EM_SETPASSWORDCHAR:
        fPassword = static_cast<char>(wParam);
        Measure();
        Redraw();
        return 0;
    case EM_GETPASSWORDCHAR: return static_cast<BYTE>(fPassword);
    case EM_SETREADONLY:
        SetWindowLong(
            window, GWL_STYLE,
            static_cast<LONG_PTR>(wParam ? GetStyle() | ES_READONLY : GetStyle() & ~ES_READONLY));
        Redraw();
        return TRUE;
    case EM_GETFIRSTVISIBLELINE: return IsMultiline() ? fFirstLine : fText.GetPlaceAt(0, fLeft);
    case EM_SETMARGINS: {
        constexpr int kFromFont = 3;
        auto margin = [&](WORD value) { return value == EC_USEFONTINFO ? kFromFont : int{value}; };
        if (wParam & EC_LEFTMARGIN || wParam == EC_USEFONTINFO)
            fLeftMargin = margin(wParam == EC_USEFONTINFO ? EC_USEFONTINFO : LOWORD(lParam));
        if (wParam & EC_RIGHTMARGIN || wParam == EC_USEFONTINFO)
            fRightMargin = margin(wParam == EC_USEFONTINFO ? EC_USEFONTINFO : HIWORD(lParam));
        Measure();
        Redraw();
        return 0;
    }
    case EM_GETMARGINS: return MAKELONG(fLeftMargin, fRightMargin);
    case EM_POSFROMCHAR: return TellPlace(number);
    case EM_CHARFROMPOS: return FindPlace(lParam);
    case EM_GETRECT: return *reinterpret_cast<RECT*>(lParam) = GetTextArea(), 0;
    case EM_SCROLLCARET: return ShowCaretPlace(), TRUE;
    case EM_LINESCROLL:
        if (!IsMultiline())
            return FALSE;
        ScrollTo(fFirstLine + static_cast<int>(lParam), fLeft + number * (fLineHeight / 2));
        return TRUE;
    case EM_SCROLL: {
        const int before = fFirstLine;
        Scroll(SB_VERT, number);
        return MAKELONG(fFirstLine - before, fFirstLine != before);
    }
    case WM_COPY: return CopySelection(), 0;
    case WM_CUT:
        if (!fPassword) {
            CopySelection();
            Delete(GetStart(), GetEnd());
        }
        return 0;
    case WM_CLEAR: return Delete(GetStart(), GetEnd()), 0;
    case WM_PASTE: {
        const std::optional<std::string> pasted = PasteText(window);
        if (IsReadOnly() || !pasted) {
            MessageBeep(0);
            return 0;
        }
        std::string text = Prepare(*pasted);
        const int room = fLimit - (length - (GetEnd() - GetStart()));
        if (static_cast<int>(text.size()) > room) {
            text.resize(std::max(room, 0));
            Notify(EN_MAXTEXT);
        }
        Insert(text, true);
        return 0;
    }
    default: return Control::Handle(message, wParam, lParam);
    }
}

LRESULT Edit::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT place{static_cast<SHORT>(LOWORD(lParam)), static_cast<SHORT>(HIWORD(lParam))};
    switch (message) {
    case WM_CREATE: {
        if (GetStyle() & ES_PASSWORD)
            fPassword = '*';
        Measure();
        auto* text = reinterpret_cast<const CREATESTRUCT*>(lParam)->lpszName;
        if (reinterpret_cast<uintptr_t>(text) >= 0x10000)
            fText.Replace(0, 0, Prepare(text));
        return 0;
    }
    case WM_GETDLGCODE: {
        const LRESULT wanted = DLGC_WANTCHARS | DLGC_HASSETSEL | DLGC_WANTARROWS;
        auto* key = reinterpret_cast<const MSG*>(lParam);
        const bool isReturn = key && key->message == WM_KEYDOWN && key->wParam == VK_RETURN;
        const bool wantsReturn = GetStyle() & ES_WANTRETURN || GetKeyState(VK_CONTROL) < 0;
        return isReturn && IsMultiline() && wantsReturn ? wanted | DLGC_WANTALLKEYS : wanted;
    }
    case WM_SIZE:
        Measure();
        ShowCaretPlace();
        Redraw();
        return 0;
    case WM_SETFONT:
        Control::Handle(message, wParam, lParam);
        Measure();
        if (HasFocus()) {
            CreateCaret(window, nullptr, 1, fLineHeight);
            ShowCaret(window);
            PlaceCaret();
        }
        return 0;
    case WM_SETTEXT: return SetText(reinterpret_cast<const char*>(lParam)), TRUE;
    case WM_GETTEXTLENGTH: return fText.GetLength();
    case WM_GETTEXT: {
        if (!wParam)
            return 0;
        char* buffer = reinterpret_cast<char*>(lParam);
        const size_t copied = fText.Get().copy(buffer, wParam - 1);
        buffer[copied] = 0;
        return static_cast<LRESULT>(copied);
    }
    case WM_SETFOCUS:
        CreateCaret(window, nullptr, 1, fLineHeight);
        PlaceCaret();
        ShowCaret(window);
        RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
        Notify(EN_SETFOCUS);
        return 0;
    case WM_KILLFOCUS:
        DestroyCaret();
        RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
        Notify(EN_KILLFOCUS);
        return 0;
    case WM_CHAR: return Type(static_cast<char>(wParam)), 0;
    case WM_KEYDOWN: PressKey(wParam); return DefWindowProc(window, message, wParam, lParam);
    case WM_LBUTTONDOWN:
        if (!HasFocus())
            SetFocus(window);
        SetCapture(window);
        fIsDragging = true;
        fDragsWords = false;
        MoveTo(GetPlaceAt(place));
        return 0;
    case WM_LBUTTONDBLCLK: {
        const int at = GetPlaceAt(place);
        const int start = fText.GetPreviousWord(fText.GetNext(at));
        Select(start, fText.GetNextWord(start));
        SetCapture(window);
        fIsDragging = fDragsWords = true;
        return 0;
    }
    case WM_MOUSEMOVE:
        if (fIsDragging)
            DragTo(place);
        return 0;
    case WM_LBUTTONUP:
        if (std::exchange(fIsDragging, false) && GetCapture() == window)
            ReleaseCapture();
        return 0;
    case WM_CAPTURECHANGED: return fIsDragging = false, 0;
    case WM_CONTEXTMENU: return OpenContextMenu(lParam), 0;
    case WM_HSCROLL:
    case WM_VSCROLL: return Scroll(message == WM_VSCROLL ? SB_VERT : SB_HORZ, LOWORD(wParam)), 0;
    default: return HandleEditing(message, wParam, lParam);
    }
}

}  // namespace

void RegisterEdit() {
    RegisterControl("EDIT", HandleControl<Edit>, IDC_IBEAM);
}

}  // namespace platform
