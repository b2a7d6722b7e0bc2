// The part of a field's text that is seen, and how it is drawn.
#include <algorithm>

#include "textfield.h"

namespace platform {

void TextField::Measure() {
    const RECT area = GetTextArea();
    const bool wraps = IsMultiline() && !(GetStyle() & (ES_AUTOHSCROLL | WS_HSCROLL));
    fLayout.BreakAll(std::max<int>(area.right - area.left, 1), wraps);
    UpdateBars();
    ShowCaretPlace();
    PlaceCaret();
    Redraw();
}

RECT TextField::GetTextArea() const {
    RECT area;
    GetClientRect(window, &area);
    area.left += fMargins.left;
    area.right = std::max(area.left, area.right - fMargins.right);
    if (IsMultiline()) {
        area.top += fMargins.top;
        area.bottom = std::max(area.top, area.bottom - fMargins.bottom);
    } else {
        area.top = std::max<int>(0, (area.bottom - fLayout.GetHeight()) / 2);
    }
    return area;
}

int TextField::GetAreaHeight() const {
    const RECT area = GetTextArea();
    return area.bottom - area.top;
}

// The first line with which another one is still seen whole.
int TextField::FindFirstLineFor(int lastLine) const {
    const int top = fLayout.GetTop(lastLine + 1) - GetAreaHeight();
    const int first = fLayout.GetLineAt(top);
    return std::min(first + (fLayout.GetTop(first) < top), lastLine);
}

int TextField::GetVisibleLines() const {
    const int bottom = fLayout.GetTop(fFirstLine) + GetAreaHeight();
    const int last = fLayout.GetLineAt(bottom);
    return std::max(1, last + (bottom >= fLayout.GetTop(last + 1)) - fFirstLine);
}

POINT TextField::GetPointOf(int place) const {
    const RECT area = GetTextArea();
    const int line = fLayout.GetLineOf(place);
    return {area.left + fLayout.GetX(place) - fLeft,
            area.top + fLayout.GetTop(line) - fLayout.GetTop(fFirstLine)};
}

int TextField::FindLineNear(int y) const {
    y -= GetTextArea().top;
    return y < 0 ? std::max(fFirstLine - 1, 0) : fLayout.GetLineAt(fLayout.GetTop(fFirstLine) + y);
}

int TextField::GetPlaceAt(POINT point) const {
    return fLayout.GetPlaceAt(FindLineNear(point.y), point.x - GetTextArea().left + fLeft);
}

int TextField::FindPlaceIn(POINT point) const {
    RECT client;
    GetClientRect(window, &client);
    return PtInRect(&client, point) ? GetPlaceAt(point) : -1;
}

void TextField::RedrawLines(int first, int end) const {
    const int top = GetTextArea().top - fLayout.GetTop(fFirstLine);
    RECT area;
    GetClientRect(window, &area);
    area.top = std::max<LONG>(area.top, top + fLayout.GetTop(first));
    if (end < fLayout.GetLineCount())
        area.bottom = std::min<LONG>(area.bottom, top + fLayout.GetTop(end));
    if (area.top < area.bottom)
        InvalidateRect(window, &area, false);
}

// --- Scrolling ---

void TextField::ScrollTo(int firstLine, int left) {
    firstLine = std::clamp(firstLine, 0, FindFirstLineFor(fLayout.GetLineCount() - 1));
    left = std::max(left, 0);
    if (firstLine == fFirstLine && left == fLeft)
        return;
    const bool isUpright = firstLine != fFirstLine;
    fFirstLine = firstLine;
    fLeft = left;
    UpdateBars();
    Redraw();
    PlaceCaret();
    Tell(isUpright ? EN_VSCROLL : EN_HSCROLL);
}

void TextField::ShowCaretPlace() {
    const RECT area = GetTextArea();
    const int line = GetCaretLine();
    const int first = std::clamp(fFirstLine, FindFirstLineFor(line), line);
    const int x = GetCaretX(), width = area.right - area.left - 1;
    int left = fLeft;
    const bool scrolls = !IsMultiline() || GetStyle() & (ES_AUTOHSCROLL | WS_HSCROLL);
    // Typing and moving the caret bring a little of the text beyond into sight, too; a drag decides
    // itself how far it goes.
    const int beyond = fDrag ? 0 : width / 4;
    if (!scrolls || (x <= width && fLayout.GetRight(line) <= width))
        left = 0;
    else if (x < left)
        left = x - beyond;
    else if (x > left + width)
        left = std::min(x - width + beyond, std::max(fLayout.GetRight(line), x) - width);
    ScrollTo(first, left);
}

// As high as the characters before it.
void TextField::PlaceCaret() {
    if (!HasFocus())
        return;
    const int line = GetCaretLine();
    const bool isFirst = fCaret == fLayout.GetLineStart(line);
    const CharacterLook look = GetLook(isFirst ? fCaret : fText.GetPrevious(fCaret));
    const RECT area = GetTextArea();
    const int top = area.top + fLayout.GetTop(line) - fLayout.GetTop(fFirstLine);
    const int height = look.sizes->GetHeight();
    if (height != fCaretHeight) {
        CreateCaret(window, nullptr, 1, height);
        ShowCaret(window);
        fCaretHeight = height;
    }
    SetCaretPos(area.left + GetCaretX() - fLeft,
                top + fLayout.GetAscent(line) - look.raise - look.sizes->GetAscent());
}

void TextField::UpdateBars() {
    const DWORD style = GetStyle();
    if (!IsMultiline())
        return;
    const UINT mask = SIF_RANGE | SIF_PAGE | SIF_POS | (KeepsBars() ? SIF_DISABLENOSCROLL : 0);
    const int lines = fLayout.GetLineCount(), visible = GetVisibleLines();
    if (style & WS_VSCROLL) {
        const SCROLLINFO info{sizeof info, mask, 0, lines - 1, static_cast<UINT>(visible),
                              fFirstLine,  0};
        SetScrollInfo(window, SB_VERT, &info, true);
    }
    if (style & WS_HSCROLL) {
        const RECT area = GetTextArea();
        int widest = 0;
        // Lines that can be seen are enough: the bar follows them.
        for (int i = fFirstLine; i < std::min(lines, fFirstLine + visible + 1); i++)
            widest = std::max(widest, fLayout.GetRight(i));
        const SCROLLINFO info{sizeof info,
                              mask,
                              0,
                              std::max(widest, fLeft + 1),
                              static_cast<UINT>(area.right - area.left),
                              fLeft,
                              0};
        SetScrollInfo(window, SB_HORZ, &info, true);
    }
}

void TextField::Scroll(int bar, int code) {
    constexpr int kStep = 20;
    SCROLLINFO info{sizeof info, SIF_ALL, 0, 0, 0, 0, 0};
    GetScrollInfo(window, bar, &info);
    const int line = bar == SB_VERT ? 1 : kStep;
    const int page = std::max<int>(static_cast<int>(info.nPage) - line, line);
    const std::optional<int> position =
        FindScrolled(bar, code, bar == SB_VERT ? fFirstLine : fLeft, line, page);
    if (position && bar == SB_VERT)
        ScrollTo(*position, fLeft);
    else if (position)
        ScrollTo(fFirstLine,
                 std::min<int>(*position, info.nMax - static_cast<int>(info.nPage) + 1));
}

LRESULT TextField::HandlePlaces(UINT message, WPARAM wParam, LPARAM lParam) {
    const int number = static_cast<int>(wParam);
    switch (message) {
    case EM_GETFIRSTVISIBLELINE: return IsMultiline() ? fFirstLine : fLayout.GetPlaceAt(0, fLeft);
    case EM_SETMARGINS: {
        auto margin = [&](WORD value) {
            return value == EC_USEFONTINFO ? kUsualMargins.left : LONG{value};
        };
        if (wParam & EC_LEFTMARGIN)
            fMargins.left = margin(wParam == EC_USEFONTINFO ? EC_USEFONTINFO : LOWORD(lParam));
        if (wParam & EC_RIGHTMARGIN)
            fMargins.right = margin(wParam == EC_USEFONTINFO ? EC_USEFONTINFO : HIWORD(lParam));
        Measure();
        return 0;
    }
    case EM_GETMARGINS: return Pack(fMargins.left, fMargins.right);
    case EM_POSFROMCHAR: {
        if (number < 0 || number > fText.GetLength())
            return -1;
        const POINT point = GetPointOf(number);
        return Pack(point.x, point.y);
    }
    case EM_CHARFROMPOS: {
        const int place = FindPlaceIn(PlaceFrom(lParam));
        return place < 0 ? -1 : Pack(place, fLayout.GetLineOf(place));
    }
    case EM_GETRECT: return *reinterpret_cast<RECT*>(lParam) = GetTextArea(), 0;
    case EM_SETRECT:
    case EM_SETRECTNP:
        if (!IsMultiline())
            return 0;
        fMargins = kUsualMargins;
        if (auto* area = reinterpret_cast<const RECT*>(lParam)) {
            RECT client;
            GetClientRect(window, &client);
            fMargins = {area->left, area->top, client.right - area->right,
                        client.bottom - area->bottom};
        }
        Measure();
        return 0;
    case EM_SCROLLCARET: return ShowCaretPlace(), TRUE;
    case EM_LINESCROLL:
        if (!IsMultiline())
            return FALSE;
        ScrollTo(fFirstLine + static_cast<int>(lParam),
                 fLeft + number * GetLook(0).sizes->GetAverageWidth());
        return TRUE;
    case EM_SCROLL: {
        const int before = fFirstLine;
        Scroll(SB_VERT, number);
        return Pack(fFirstLine - before, fFirstLine != before);
    }
    default: return Control::Handle(message, wParam, lParam);
    }
}

// --- Drawing ---

void TextField::DrawLine(HDC dc, int line, const RECT& area) const {
    const bool isMarked =
        HasSelection() && (HasFocus() || GetStyle() & ES_NOHIDESEL) && !IsDisabled();
    const int start = fLayout.GetLineStart(line), end = fLayout.GetLineEnd(line);
    const int from = isMarked ? GetStart() : 0, to = isMarked ? GetEnd() : 0;
    const COLORREF color = GetTextColor(dc);
    const COLORREF marked = HasFocus() ? GetSysColor(COLOR_HIGHLIGHT) : look::kQuiet;
    const std::string& text = fText.Get();
    const std::string_view mask = GetMask();
    const int top = area.top, base = top + fLayout.GetAscent(line);
    const int bottom = top + fLayout.GetTop(line + 1) - fLayout.GetTop(line);
    const int origin = area.left - fLeft;

    const ParagraphLook& paragraph = GetParagraphLook(start);
    if (paragraph.bullet >= 0 && fLayout.BeginsParagraph(line)) {
        const int height = GetLook(start).sizes->GetAscent() * 2 / 3;  // of small letters
        const RECT place{origin + paragraph.bullet, base - height, origin + paragraph.firstIndent,
                         base};
        look::DrawMark(dc, place, look::Mark::Dot, color, GetPixel(dc, place.left, place.top));
    }

    // Very long lines are drawn only where they are seen.
    const int first = std::max(start, fText.GetPrevious(fLayout.GetPlaceAt(line, fLeft)));
    const int right = fLayout.GetPlaceAt(line, fLeft + area.right - area.left);
    const int last = std::min(end, fText.GetNext(fText.GetNext(right)));
    int x = origin + fLayout.GetX(first, line);
    for (int place = first; place < last;) {
        const CharacterLook look = GetLook(place);
        const bool isWithin = place >= from && place < to;
        int next = std::min({last, look.end, isWithin ? to : place < from ? from : last});
        // Tabulators are room, nothing else.
        const bool isTab = mask.empty() && text[place] == '\t';
        if (isTab)
            next = place + 1;
        else if (mask.empty())
            next = static_cast<int>(std::find(&text[place], &text[next], '\t') - text.data());
        SelectObject(dc, look.font);
        const int nextX = origin + fLayout.GetX(next, line);
        if (isWithin)
            look::Fill(dc, {x, top, nextX, bottom}, marked);
        if (!isTab) {
            SetTextColor(dc, isWithin && HasFocus()      ? GetSysColor(COLOR_HIGHLIGHTTEXT)
                             : look.color == kFieldColor ? color
                                                         : look.color);
            std::string piece;
            if (mask.empty())
                piece = text.substr(place, next - place);
            else
                for (int at = place; at < next; at = fText.GetNext(at))
                    piece += mask;
            TextOut(dc, x, base - look.raise - look.sizes->GetAscent(), piece.data(),
                    static_cast<int>(piece.size()));
        }
        x = nextX;
        place = next;
    }
    // A line end shows that it is selected as well.
    if (last == end && fText.IsLineEnd(end) && end >= from && end < to)
        look::Fill(dc, {x, top, x + GetLook(end).sizes->GetAverageWidth(), bottom}, marked);
    SetTextColor(dc, color);
}

void TextField::Draw(HDC dc, const RECT&) {
    RECT area = GetTextArea();
    if (IsDisabled())
        SetTextColor(dc, GetSysColor(COLOR_GRAYTEXT));
    const HRGN shown = CreateRectRgn(area.left - 1, 0, area.right + 1, area.bottom);
    SelectClipRgn(dc, shown);
    DeleteObject(shown);
    RECT clip;
    GetClipBox(dc, &clip);
    for (int line = fFirstLine; line < fLayout.GetLineCount() && area.top < clip.bottom; line++) {
        const int next = area.top + fLayout.GetTop(line + 1) - fLayout.GetTop(line);
        if (next > clip.top)
            DrawLine(dc, line, area);
        area.top = next;
    }
}

}  // namespace platform
