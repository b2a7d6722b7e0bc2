// Where the buttons of a toolbar lie, and how they look.
#include <algorithm>

#include "controls/toolbar.h"

namespace platform {

// Computes a rectangle for each button, row by row, and both finds buttons under a point and
// paints them by these rectangles. Change marks the layout as stale, and LayOut does its work just
// when it is stale, so FindAt and Draw can call it first at little cost. FitParent goes the other
// way round: it lays out for the width that the window is about to get, and derives the height
// from the result. LayOut also hands the rectangles on to the tool tip.
static constexpr int kGapWidth = 8;               // of a separator
static constexpr int kRowGap = 5;                 // below a row that ends with one
static constexpr SIZE kRoom{8, 7}, kLeast{4, 4};  // around a picture
static constexpr int kAbove = 2, kBelow = 1;      // the rows
static constexpr int kDivider = 3;                // the line at the top, and its distance

HWND Toolbar::GetListener() const {
    return IsWindow(fListener) ? fListener : GetParent(window);
}

// --- Places ---

void Toolbar::Change() {
    fIsLaidOut = false;
    fPointedAt = kNone;
    Redraw();
    // With a tool tip the new places are needed at once, because it was given copies of the
    // rectangles. Otherwise the next FindAt or Draw lays out.
    if (fTips)
        LayOut();
}

int Toolbar::GetClientWidth() const {
    RECT area{};
    GetClientRect(window, &area);
    return area.right;
}

SIZE Toolbar::GetButtonSize() const {
    // A width set by the program leaves less room around the picture. Without one, a picture of 16
    // by 15 gives a button of 24 by 22; with a set size of 20 by 20, the same picture gives 20 by
    // 20.
    const SIZE least = fButtonSize.cx ? kLeast : kRoom;
    SIZE size{std::max(fButtonSize.cx, fImageSize.cx + least.cx),
              std::max(fButtonSize.cy, fImageSize.cy + least.cy)};
    if (fTexts.empty())
        return size;
    const HDC dc = GetDC(window);
    const HGDIOBJ before = SelectObject(dc, font ? font : look::GetFont());
    int height = 0;
    for (const std::string& text : fTexts) {
        RECT place{};
        // DT_CALCRECT measures without drawing, and the result is the height of the line. The
        // widest text sets the width of all buttons, as they share one size.
        height = DrawText(dc, text.c_str(), -1, &place, DT_SINGLELINE | DT_CALCRECT);
        size.cx = std::max(size.cx, place.right + kRoom.cx);
    }
    SelectObject(dc, before);
    ReleaseDC(window, dc);
    size.cy = std::max<LONG>(size.cy, fImageSize.cy + height + kRoom.cy);
    return size;
}

// What ends a row has the state for it, whether the program or the width wants it.
void Toolbar::LayOut(int width) {
    // While the layout is current, even a call with another width does nothing. Whoever needs a
    // new width must clear the flag first, as FitParent does.
    if (std::exchange(fIsLaidOut, true))
        return;
    const DWORD style = GetStyle();
    const SIZE size = GetButtonSize();
    int x = 0, y = kAbove + (style & CCS_NODIVIDER ? 0 : kDivider);
    for (size_t i = 0; i < fButtons.size(); i++) {
        Button& button = fButtons[i];
        const int extent = !IsShown(button) ? 0 : IsGap(button) ? kGapWidth : size.cx;
        Button* last = i ? &fButtons[i - 1] : nullptr;
        // A nonzero x means that the row already has something in it, so last is set, and a button
        // wider than the whole toolbar still gets a row instead of wrapping forever. At a width of
        // 60, with buttons of 23, the third would end at 69: the second gets the state, and the
        // third starts at 0.
        if (x && x + extent > width && style & TBSTYLE_WRAPABLE && !IsGap(button))
            last->data.fsState |= TBSTATE_WRAP;
        if (last && last->data.fsState & TBSTATE_WRAP) {
            x = 0;
            y += size.cy + (IsGap(*last) ? kRowGap : 0);
        }
        button.place = {x, y, x + extent, y + size.cy};
        // Forgets a row end that an earlier, narrower layout put here, and keeps the one that the
        // program asked for. The next button may set it again.
        button.data.fsState &= ~TBSTATE_WRAP;
        if (button.endsRow)
            button.data.fsState |= TBSTATE_WRAP;
        x += extent;
    }
    UpdateTips();
}

int Toolbar::GetHeight() const {
    const LONG bottom =
        fButtons.empty() ? kAbove + GetButtonSize().cy : fButtons.back().place.bottom;
    return bottom + kBelow;
}

// Takes the width of its parent, unless its style says otherwise, and the height that it needs.
void Toolbar::FitParent() {
    const DWORD style = GetStyle();
    const HWND parent = GetParent(window);
    RECT area, place;
    if (style & CCS_NORESIZE || !GetClientRect(parent, &area) || !GetWindowRect(window, &place))
        return LayOut();
    MapWindowPoints(nullptr, parent, reinterpret_cast<POINT*>(&place), 2);
    if (!(style & CCS_NOPARENTALIGN)) {
        place.left = 0;
        place.right = area.right;
    }
    fIsLaidOut = false;
    LayOut(place.right - place.left);
    const int height = GetHeight();
    // CCS_BOTTOM consists of the bits of CCS_TOP and CCS_NOMOVEY, so it serves as the mask and the
    // result is compared as a whole. With CCS_BOTTOM, a parent 400 high and a toolbar of 28 give a
    // top of 372.
    const DWORD edge = style & CCS_NOPARENTALIGN ? CCS_NOMOVEY : style & CCS_BOTTOM;
    if (edge != CCS_NOMOVEY)
        place.top = edge == CCS_BOTTOM ? area.bottom - height : 0;
    SetWindowPos(window, nullptr, place.left, place.top, place.right - place.left, height,
                 SWP_NOZORDER | SWP_NOACTIVATE);
}

int Toolbar::FindAt(POINT place) {
    LayOut();
    for (int i = 0; i < GetCount(); i++)
        if (PtInRect(&fButtons[i].place, place))
            return i;
    return kNone;
}

void Toolbar::UpdateTips() {
    if (!fTips)
        return;
    TOOLINFO tool{};
    tool.cbSize = sizeof tool;
    tool.hwnd = window;
    tool.lpszText = LPSTR_TEXTCALLBACK;
    auto send = [&](UINT message, int command) {
        tool.uId = command;
        SendMessage(fTips, message, 0, reinterpret_cast<LPARAM>(&tool));
    };
    // The tool tip may tell that it hides, and handlers of that may change the buttons.
    const std::vector<Button> buttons = fButtons;
    // The list is emptied before the first message goes out, so a nested update does not delete
    // the same tools again.
    for (int command : std::exchange(fTools, {}))
        send(TTM_DELTOOL, command);
    for (const Button& button : buttons) {
        if (IsGap(button) || !IsShown(button))
            continue;
        fTools.push_back(button.data.idCommand);
        tool.rect = button.place;
        send(TTM_ADDTOOL, button.data.idCommand);
    }
}

// --- Painting ---

void Toolbar::DrawPicture(HDC dc, const TBBUTTON& button, int x, int y, bool isDisabled) const {
    if (isDisabled)
        ImageList_DrawEx(fImages, button.iBitmap, dc, x, y, 0, 0, CLR_NONE,
                         GetSysColor(COLOR_BTNFACE), ILD_TRANSPARENT | ILD_BLEND50);
    else
        ImageList_Draw(fImages, button.iBitmap, dc, x, y, ILD_TRANSPARENT);
}

void Toolbar::DrawButton(HDC dc, int index) const {
    const auto& [data, endsRow, place] = fButtons[index];
    const BYTE state = data.fsState;
    const bool isDisabled = IsDisabled() || !(state & TBSTATE_ENABLED);
    const bool isDown = state & (TBSTATE_PRESSED | TBSTATE_CHECKED);
    const bool isMixed = state & TBSTATE_INDETERMINATE;
    if (isDown || isMixed || (index == fPointedAt && !isDisabled))
        look::DrawButton(dc, place,
                         isDisabled || (isMixed && !isDown) ? look::kDisabled
                         : isDown                           ? look::kPressed
                                                            : look::kPointedAt,
                         GetPixel(dc, place.left, place.top));
    // A negative number becomes a huge one here, so the single comparison below also catches
    // buttons without a text.
    const auto text = static_cast<size_t>(data.iString);
    const int top = fTexts.empty() ? (place.top + place.bottom - fImageSize.cy) / 2
                                   : static_cast<int>(place.top) + kLeast.cy;
    DrawPicture(dc, data, (place.left + place.right - fImageSize.cx) / 2, top, isDisabled);
    if (text >= fTexts.size())
        return;
    look::DrawLabel(dc, fTexts[text].c_str(),
                    {place.left, top + fImageSize.cy, place.right, place.bottom},
                    DT_SINGLELINE | DT_CENTER | DT_VCENTER, isDisabled ? look::kDisabled : 0);
}

void Toolbar::Draw(HDC dc, const RECT& area) {
    constexpr int kShorter = 3, kMark = 2;
    LayOut();
    if (!(GetStyle() & CCS_NODIVIDER))
        look::Fill(dc, {0, 0, area.right, 1}, look::kFieldLine);
    for (int i = 0; i < GetCount(); i++) {
        const RECT& place = fButtons[i].place;
        if (!IsShown(fButtons[i]))
            continue;
        if (!IsGap(fButtons[i])) {
            DrawButton(dc, i);
        } else if (Get(i).fsState & TBSTATE_WRAP) {
            const LONG y = place.bottom + kRowGap / 2;
            look::Fill(dc, {kShorter, y, area.right - kShorter, y + 1}, look::kFieldLine);
        } else {
            const LONG x = (place.left + place.right) / 2;
            look::Fill(dc, {x, place.top + kShorter, x + 1, place.bottom - kShorter},
                       look::kFieldLine);
        }
    }
    if (fDragged == kNone || fTarget == kNone)
        return;
    const bool isBehind = fTarget == GetCount();
    const RECT& place = fButtons[isBehind ? fTarget - 1 : fTarget].place;
    // The mark is centred on the edge between two buttons, which at the left end of a row would
    // put half of it outside. There it starts at 0 instead.
    const LONG x = std::max<LONG>((isBehind ? place.right : place.left) - kMark / 2, 0);
    look::Fill(dc, {x, place.top, x + kMark, place.bottom}, look::kAccent);
}

}  // namespace platform
