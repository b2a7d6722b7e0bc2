// Rows of buttons with pictures, as wide as the window around them. People can move the buttons and
// take them off.
#include "toolbar.h"

#include <algorithm>
#include <cstring>

#include "controls/control.h"
#include "images.h"

namespace platform {
namespace {

// Keeps a list of TBBUTTON records, shows them as rows of buttons and reports to a listener window
// what people do with them. Messages enter Handle, which deals with the window and the mouse, and
// pass on to HandleButtons, HandleSettings and at last Control. LayOut settles the rows and stores
// a rectangle in each button; painting and the search by place only read those rectangles. A press
// starts in Press and ends in Release, which leads to Click and a WM_COMMAND, or to Drop, where
// the listener may refuse the move. Indices are positions in the list, with kNone for no button.
constexpr int kNone = -1;
constexpr int kSeparator = 8;  // its usual width
constexpr int kRowGap = 5;     // between rows that a separator parts
constexpr SIZE kRoom{8, 7};    // around a picture

struct Button {
    TBBUTTON info;
    RECT place{};
    bool isWrapped = false;  // by the toolbar, not by its program

    bool Has(BYTE state) const { return info.fsState & state; }
    bool IsSeparator() const { return info.fsStyle & TBSTYLE_SEP; }
    // A row ends where the program asked for it or where Wrap put the end. The two are kept apart,
    // so that Wrap can take back its own ends without losing the program's.
    bool EndsRow() const { return isWrapped || Has(TBSTATE_WRAP); }
    bool IsUsable() const { return !IsSeparator() && Has(TBSTATE_ENABLED) && !Has(TBSTATE_HIDDEN); }
};

class Toolbar : public Control {
public:
    using Control::Control;
    ~Toolbar() override { ImageList_Destroy(fImages); }
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    void DrawButton(HDC dc, const Button& button, bool isPointedAt, bool isHeld) const;
    // The present parent is asked for at each call, unless TB_SETPARENT has named another window.
    HWND GetListener() const override { return fParent ? fParent : GetParent(window); }

    // --- Buttons ---
    bool IsButton(int index) const { return index >= 0 && index < GetCount(); }
    int GetCount() const { return static_cast<int>(fButtons.size()); }
    int Find(WPARAM command) const;
    bool Insert(int index, const TBBUTTON* buttons, size_t count);
    bool Delete(int index);
    LRESULT AddImages(int count, const TBADDBITMAP& source);
    LRESULT AddStrings(const char* texts);
    const char* GetLabel(const Button& button) const;
    bool SetState(WPARAM command, BYTE state, bool isOn);
    void ClearGroup(int index);

    // --- Place ---
    SIZE GetButtonSize() const;
    int GetWidth(const Button& button, SIZE size) const;
    // Without CCS_NODIVIDER, Draw fills the topmost pixel row with a line, so the buttons start at
    // 3 and leave two rows clear below it.
    int GetTop() const { return GetStyle() & CCS_NODIVIDER ? 1 : 3; }
    int LayOut();  // returns the height that is needed
    void Wrap(int width);
    void FitParent();
    void TellToolTip();
    int FindAt(POINT place) const;
    int FindGap(POINT place) const;  // where a button would go that is dropped there

    // --- The person ---
    void PointAt(int index);
    void Press(POINT place);
    void Release(POINT place);
    void Click(int index);
    void Drop(POINT place);
    void EndPress();
    bool WantsToMove() const;

    LRESULT HandleButtons(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandleSettings(UINT message, WPARAM wParam, LPARAM lParam);

    std::vector<Button> fButtons;
    std::vector<std::string> fStrings;
    HIMAGELIST fImages = nullptr;
    // The wanted size is a lower bound: GetButtonSize goes beyond it when pictures or labels need
    // more.
    SIZE fImageSize{16, 15}, fWantedSize{24, 22};
    HWND fParent = nullptr;  // who hears of the toolbar, if not its own parent
    // The second handle is set only for the tool tip that WM_CREATE makes. WM_DESTROY destroys
    // that one, and never one that a program brought with TB_SETTOOLTIPS.
    HWND fToolTip = nullptr, fOwnToolTip = nullptr;
    // A press sets either fPressed or fDragged, and EndPress clears both together with fGap. All
    // four are indices or kNone, so a change to the list can make them point at another button.
    int fPointedAt = kNone, fPressed = kNone;
    int fDragged = kNone, fGap = kNone;
};

// --- Buttons ---

int Toolbar::Find(WPARAM command) const {
    // The first button with the command wins, so a later one with the same command can't be
    // reached this way.
    auto found = std::ranges::find(fButtons, static_cast<int>(command),
                                   [](const Button& button) { return button.info.idCommand; });
    return found == fButtons.end() ? kNone : static_cast<int>(found - fButtons.begin());
}

bool Toolbar::Insert(int index, const TBBUTTON* buttons, size_t count) {
    // An index out of range is moved to the nearer end, so -1 inserts at the front and a large one
    // appends.
    index = std::clamp(index, 0, GetCount());
    std::vector<Button> added;
    for (size_t i = 0; i < count; i++)
        added.push_back({buttons[i]});
    // A press is given up first, because the indices that it holds would no longer fit after the
    // insertion.
    EndPress();
    fButtons.insert(fButtons.begin() + index, added.begin(), added.end());
    LayOut();
    return true;
}

bool Toolbar::Delete(int index) {
    if (!IsButton(index))
        return false;
    EndPress();
    // The tool is named by window and command, the same pair under which TellToolTip adds it. This
    // has to happen while the button is still in the list to give its command.
    TOOLINFO tool{sizeof tool, 0, window, static_cast<UINT_PTR>(fButtons[index].info.idCommand)};
    SendMessage(fToolTip, TTM_DELTOOL, 0, reinterpret_cast<LPARAM>(&tool));
    // The index is checked again, since EndPress and SendMessage can run other code that changes
    // the list.
    if (IsButton(index))
        fButtons.erase(fButtons.begin() + index);
    fPointedAt = kNone;
    LayOut();
    return true;
}

// Pictures stand on the gray that buttons once had.
LRESULT Toolbar::AddImages(int count, const TBADDBITMAP& source) {
    const bool isOwn = source.hInst == HINST_COMMCTRL;
    // There are three sources: the strips of the system, a bitmap in the resources of a module,
    // and, without a module, a bitmap handle that stands in nID itself.
    const HBITMAP bitmap = isOwn ? MakeToolbarImages(source.nID, fImageSize)
                           : source.hInst
                               ? LoadBitmap(source.hInst, reinterpret_cast<const char*>(source.nID))
                               : reinterpret_cast<HBITMAP>(source.nID);
    if (!bitmap)
        return kNone;
    if (!fImages)
        fImages = ImageList_Create(fImageSize.cx, fImageSize.cy, ILC_COLOR32 | ILC_MASK, 0, 1);
    const COLORREF background = isOwn ? GetSysColor(COLOR_BTNFACE) : RGB(0xC0, 0xC0, 0xC0);
    const int first = ImageList_AddMasked(fImages, bitmap, background);
    // Bitmaps that were made or loaded here are deleted, as the image list has its own copy. A
    // handle from the program stays the program's.
    if (isOwn || source.hInst)
        DeleteObject(bitmap);
    // A strip may be longer than its program says.
    for (int i = ImageList_GetImageCount(fImages); !isOwn && first >= 0 && i-- > first + count;)
        ImageList_Remove(fImages, i);
    Redraw();
    return first;
}

// The texts end one after the other, and the last one twice.
LRESULT Toolbar::AddStrings(const char* texts) {
    if (!texts || !*texts)
        return kNone;
    const auto first = static_cast<LRESULT>(fStrings.size());
    // Each step skips one text and its terminating zero. The empty text behind the last one ends
    // the loop, which is why the list needs two zeros at its end.
    for (; *texts; texts += std::strlen(texts) + 1)
        fStrings.emplace_back(texts);
    LayOut();
    return first;
}

// An iString that isn't an index into fStrings gives an empty text, so callers needn't check for
// null. The pointer holds only until fStrings changes.
const char* Toolbar::GetLabel(const Button& button) const {
    const INT_PTR index = button.info.iString;
    return index >= 0 && index < static_cast<INT_PTR>(fStrings.size()) ? fStrings[index].c_str()
                                                                       : "";
}

// Walks from the button to both sides and stops at the first separator, button without
// TBSTYLE_GROUP or end of the list. The button at the index itself is left as it is.
void Toolbar::ClearGroup(int index) {
    auto isInGroup = [&](int i) {
        return IsButton(i) && !fButtons[i].IsSeparator() &&
               fButtons[i].info.fsStyle & TBSTYLE_GROUP;
    };
    for (int step : {-1, 1})
        for (int i = index + step; isInGroup(i); i += step)
            fButtons[i].info.fsState &= ~TBSTATE_CHECKED;
}

bool Toolbar::SetState(WPARAM command, BYTE state, bool isOn) {
    const int index = Find(command);
    if (index == kNone)
        return false;
    BYTE& current = fButtons[index].info.fsState;
    // Nothing is drawn again if the bit is already as wanted. Past this point the bit is known to
    // differ, so flipping it sets the right value.
    if (static_cast<bool>(current & state) == isOn)
        return true;
    current ^= state;
    if (state == TBSTATE_CHECKED && isOn)
        ClearGroup(index);
    // Of the states that arrive here, only the hidden one changes widths, so the others need no
    // new layout.
    if (state == TBSTATE_HIDDEN)
        LayOut();
    Redraw();
    return true;
}

// --- Place ---

// All buttons are as large as the largest one.
SIZE Toolbar::GetButtonSize() const {
    // With the initial values this is 16 + 8 = 24 by 15 + 7 = 22, which is just the wanted size.
    SIZE size{std::max(fWantedSize.cx, fImageSize.cx + kRoom.cx),
              std::max(fWantedSize.cy, fImageSize.cy + kRoom.cy)};
    // Without texts there is nothing to measure, so no device context is needed.
    if (fStrings.empty())
        return size;
    const HDC dc = GetDC(window);
    const HGDIOBJ before = SelectObject(dc, font ? font : look::GetFont());
    LONG height = 0;
    for (const Button& button : fButtons) {
        RECT text{};
        DrawText(dc, GetLabel(button), -1, &text, DT_SINGLELINE | DT_CALCRECT);
        size.cx = std::max(size.cx, text.right + kRoom.cx);
        height = std::max(height, text.bottom);
    }
    SelectObject(dc, before);
    ReleaseDC(window, dc);
    // The text stands below the picture, so its height is added: a text 13 high makes the button
    // 15 + 7 + 13 = 35 high.
    size.cy = std::max(size.cy, fImageSize.cy + kRoom.cy + height);
    return size;
}

// A separator has no picture and uses iBitmap for its width instead. Hidden buttons get no width,
// which also keeps FindAt from ever finding them, as their rectangles are empty.
int Toolbar::GetWidth(const Button& button, SIZE size) const {
    if (button.Has(TBSTATE_HIDDEN))
        return 0;
    if (!button.IsSeparator())
        return size.cx;
    return button.info.iBitmap > 0 ? button.info.iBitmap : kSeparator;
}

// Ends rows where they are full: behind a separator, so that groups stay together, or else before
// the button that has no room.
void Toolbar::Wrap(int width) {
    const SIZE size = GetButtonSize();
    for (Button& button : fButtons)
        button.isWrapped = false;
    if (!(GetStyle() & TBSTYLE_WRAPABLE))
        return;
    int start = 0, x = 0;
    for (int i = 0; i < GetCount(); i++) {
        x += GetWidth(fButtons[i], size);
        // The first button of a row stays even if it is too wide. Separators and hidden buttons
        // never cause a break, as they show nothing that would be cut off.
        if (x > width && i > start && !fButtons[i].IsSeparator() &&
            !fButtons[i].Has(TBSTATE_HIDDEN)) {
            int last = i - 1;
            // A separator at the very start isn't considered, because breaking there would leave
            // it in a row of its own.
            for (int j = i - 1; j > start; j--)
                if (fButtons[j].IsSeparator() && !fButtons[j].Has(TBSTATE_HIDDEN)) {
                    last = j;
                    break;
                }
            fButtons[last].isWrapped = true;
            // Goes back to the end of the row, so that the buttons behind it are measured again in
            // the new one. As last is never before start, each break moves start forward and the
            // loop ends.
            i = last;
        }
        if (fButtons[i].EndsRow()) {
            start = i + 1;
            x = 0;
        }
    }
}

// Wrap must come first, because EndsRow decides below where x and y start again. The height
// returned is for the present client width.
int Toolbar::LayOut() {
    RECT area;
    GetClientRect(window, &area);
    Wrap(area.right);
    const SIZE size = GetButtonSize();
    int x = 0, y = GetTop(), height = 0;
    for (Button& button : fButtons) {
        const int width = GetWidth(button, size);
        if (!button.IsSeparator())
            height = size.cy;
        // A separator that is alone in its row only makes the gap.
        const bool isAlone = !height && button.EndsRow();
        button.place = {x, y, x + width, y + (isAlone ? 0 : static_cast<int>(size.cy))};
        x += width;
        if (button.EndsRow()) {
            // A row 22 high that starts at 3 and ends with a separator puts the next one at 3 + 22
            // + 5 = 30. With a button at its end it would be 25.
            y += height + (button.IsSeparator() ? kRowGap : 0);
            x = height = 0;
        }
    }
    TellToolTip();
    Redraw();
    // One row with the initial sizes needs 3 + 22 + 2 = 27 with the divider.
    return y + size.cy + 2;
}

void Toolbar::FitParent() {
    RECT area;
    if (GetStyle() & CCS_NORESIZE || !GetClientRect(GetParent(window), &area))
        return;
    // A toolbar's height depends on its width.
    for (int tries = 0; tries < 2; tries++)
        SetWindowPos(window, nullptr, 0, 0, area.right, LayOut(), SWP_NOZORDER | SWP_NOACTIVATE);
}

void Toolbar::TellToolTip() {
    if (!fToolTip)
        return;
    for (const Button& button : fButtons) {
        if (button.IsSeparator())
            continue;
        // The text is left as a callback: the tool tip asks this window with WM_NOTIFY when it
        // needs one, and Handle passes that on to the listener.
        TOOLINFO tool{sizeof tool,
                      0,
                      window,
                      static_cast<UINT_PTR>(button.info.idCommand),
                      button.place,
                      nullptr,
                      LPSTR_TEXTCALLBACK};
        if (!SendMessage(fToolTip, TTM_ADDTOOL, 0, reinterpret_cast<LPARAM>(&tool)))
            SendMessage(fToolTip, TTM_NEWTOOLRECT, 0, reinterpret_cast<LPARAM>(&tool));
    }
}

int Toolbar::FindAt(POINT place) const {
    for (int i = 0; i < GetCount(); i++)
        if (PtInRect(&fButtons[i].place, place))
            return i;
    return kNone;
}

// Gives the index before which a button would be inserted, from 0 to the count, or kNone outside
// the window, which Drop takes as removal. With two buttons at 0 to 24 and 24 to 48, x = 10 gives
// 0, x = 12 gives 1 and x = 40 gives 2. Buttons in rows above the place always count as passed.
int Toolbar::FindGap(POINT place) const {
    RECT area;
    GetClientRect(window, &area);
    if (!PtInRect(&area, place))
        return kNone;
    int gap = 0;
    for (int i = 0; i < GetCount(); i++) {
        const RECT& button = fButtons[i].place;
        if (place.y >= button.bottom ||
            (place.y >= button.top && place.x >= (button.left + button.right) / 2))
            gap = i + 1;
    }
    return gap;
}

// --- Painting ---

void Toolbar::DrawButton(HDC dc, const Button& button, bool isPointedAt, bool isHeld) const {
    const RECT& place = button.place;
    const bool isDisabled = !button.IsUsable() || IsDisabled();
    const bool isPressed = isHeld || button.Has(TBSTATE_PRESSED);
    const bool isOn = button.Has(TBSTATE_CHECKED);
    // Buttons at rest have no face of their own. For the fill, pressed goes before indeterminate,
    // and that before checked or pointed at.
    if (isPressed || isOn || (isPointedAt && !isDisabled) || button.Has(TBSTATE_INDETERMINATE)) {
        RECT face = place;
        InflateRect(&face, -1, -1);
        look::Fill(dc, face,
                   isPressed                           ? look::kPressedFace
                   : button.Has(TBSTATE_INDETERMINATE) ? look::kQuiet
                                                       : look::kPointed);
        look::Frame(dc, face, isDisabled ? look::kFieldLine : look::kPointedLine);
    }
    const char* label = GetLabel(button);
    const int height = place.bottom - place.top;
    RECT text = place;
    // With a label the picture moves to the top and the text gets what is left below it; without
    // one the picture is centred.
    text.top += *label ? fImageSize.cy + kRoom.cy / 2 : 0;
    const int x = (place.left + place.right - fImageSize.cx) / 2;
    const int y = place.top + (*label ? kRoom.cy / 2 : (height - fImageSize.cy) / 2);
    if (fImages)
        ImageList_DrawEx(fImages, button.info.iBitmap, dc, x, y, 0, 0, CLR_NONE,
                         GetSysColor(COLOR_BTNFACE),
                         ILD_TRANSPARENT | (isDisabled ? ILD_BLEND50 : 0));
    if (*label)
        look::DrawLabel(dc, label, text, DT_SINGLELINE | DT_CENTER | DT_VCENTER,
                        isDisabled ? look::kDisabled : 0);
}

void Toolbar::Draw(HDC dc, const RECT& area) {
    if (!(GetStyle() & CCS_NODIVIDER))
        look::Fill(dc, {0, 0, area.right, 1}, look::kFieldLine);
    for (int i = 0; i < GetCount(); i++) {
        const Button& button = fButtons[i];
        const RECT& place = button.place;
        if (button.Has(TBSTATE_HIDDEN))
            continue;
        // A separator that ends its row becomes a line across, in the middle of the kRowGap pixels
        // below it. Others become an upright line in the middle of their width. A held button
        // looks pressed only while the mouse is over it.
        if (!button.IsSeparator())
            DrawButton(dc, button, i == fPointedAt, i == fPressed && i == fPointedAt);
        else if (button.EndsRow())
            look::Fill(dc, {4, place.bottom + 2, area.right - 4, place.bottom + 3},
                       look::kFieldLine);
        else
            look::Fill(dc,
                       {(place.left + place.right) / 2, place.top + 3,
                        (place.left + place.right) / 2 + 1, place.bottom - 3},
                       look::kFieldLine);
    }
    if (fGap == kNone || fButtons.empty())
        return;
    // The mark for a drop stands at the left edge of the button that would follow. Behind the last
    // button there is none, so the right edge of the last one is used.
    const RECT& place = fButtons[std::min(fGap, GetCount() - 1)].place;
    const int x = fGap < GetCount() ? place.left : place.right - 2;
    look::Fill(dc, {x, place.top, x + 2, place.bottom}, look::kAccent);
}

// --- The person ---

void Toolbar::PointAt(int index) {
    if (std::exchange(fPointedAt, index) == index)
        return;
    if (index != kNone) {
        // WM_MOUSELEAVE comes only once for each request, so it is asked for anew whenever another
        // button is pointed at.
        TRACKMOUSEEVENT event{sizeof event, TME_LEAVE, window, 0};
        TrackMouseEvent(&event);
    }
    Redraw();
}

bool Toolbar::WantsToMove() const {
    const DWORD style = GetStyle();
    // GetKeyState is negative while the key is down. TBSTYLE_ALTDRAG picks Alt in place of Shift.
    return style & CCS_ADJUSTABLE && GetKeyState(style & TBSTYLE_ALTDRAG ? VK_MENU : VK_SHIFT) < 0;
}

void Toolbar::Press(POINT place) {
    const int index = FindAt(place);
    if (index == kNone)
        return;
    // The answer to TBN_BEGINDRAG isn't looked at; a program refuses the move when Drop asks it.
    // Disabled buttons and separators can be dragged too, though not clicked.
    if (WantsToMove()) {
        AskAboutButton(window, GetListener(), TBN_BEGINDRAG, index);
        if (!IsButton(index) || !IsWindow(window))
            return;
        fDragged = index;
    } else if (fButtons[index].IsUsable()) {
        fPressed = fPointedAt = index;
    } else {
        return;
    }
    // With the capture, the release arrives here even if the mouse has left the window, which a
    // drag off the toolbar depends on.
    SetCapture(window);
    Redraw();
}

void Toolbar::EndPress() {
    const bool isHeld = fPressed != kNone || fDragged != kNone;
    // The fields are cleared before the capture is released. ReleaseCapture brings
    // WM_CAPTURECHANGED, which calls this method again, and then it must find nothing held.
    fPressed = fDragged = fGap = kNone;
    if (isHeld && GetCapture() == window)
        ReleaseCapture();
    if (isHeld)
        Redraw();
}

void Toolbar::Release(POINT place) {
    // Kept here because EndPress clears the field. The click counts only if the mouse is let go
    // over the same button.
    const int pressed = fPressed;
    if (fDragged != kNone)
        return Drop(place);
    EndPress();
    if (IsButton(pressed) && FindAt(place) == pressed)
        Click(pressed);
}

void Toolbar::Click(int index) {
    Button& button = fButtons[index];
    // The state changes before WM_COMMAND goes out, so a program that asks for it while handling
    // the command gets the new one. A click turns a button in a group on but never off; other
    // check buttons toggle.
    if (button.info.fsStyle & TBSTYLE_CHECK) {
        const bool isInGroup = button.info.fsStyle & TBSTYLE_GROUP;
        SetState(button.info.idCommand, TBSTATE_CHECKED, isInGroup || !button.Has(TBSTATE_CHECKED));
    }
    SendMessage(GetListener(), WM_COMMAND, MAKELONG(button.info.idCommand, BN_CLICKED),
                reinterpret_cast<LPARAM>(window));
}

// A button that is dropped beside the toolbar is taken off.
void Toolbar::Drop(POINT place) {
    const int from = fDragged;
    int to = FindGap(place);
    EndPress();
    const HWND parent = GetListener();
    const bool isRemoved = to == kNone;
    // Gaps are counted with the dragged button still in place, so both the gap before it and the
    // one behind it mean that it stays.
    const bool isMoved = isRemoved || (to != from && to != from + 1);
    // The listener must agree to the removal and, for a move, to the new place as well. The index
    // is checked last, because the program may change the buttons while it answers.
    if (isMoved && AskAboutButton(window, parent, TBN_QUERYDELETE, from) &&
        (isRemoved || AskAboutButton(window, parent, TBN_QUERYINSERT, to)) && IsButton(from)) {
        const TBBUTTON moved = fButtons[from].info;
        Delete(from);
        // Taking the button out moves the gaps behind it down by one: from 1 to gap 3 becomes an
        // insertion at 2, while from 3 to gap 1 stays 1.
        to = isRemoved ? kNone : to > from ? to - 1 : to;
        if (!isRemoved)
            Insert(to, &moved, 1);
        AskAboutButton(window, parent, TBN_TOOLBARCHANGE, to);
    } else {
        to = from;
    }
    // Sent after refused and needless moves too, so each drag that gets here is closed for the
    // program.
    AskAboutButton(window, parent, TBN_ENDDRAG, to);
}

// --- Messages ---

LRESULT Toolbar::HandleButtons(UINT message, WPARAM wParam, LPARAM lParam) {
    constexpr std::pair<UINT, BYTE> kSetters[] = {{TB_ENABLEBUTTON, TBSTATE_ENABLED},
                                                  {TB_CHECKBUTTON, TBSTATE_CHECKED},
                                                  {TB_PRESSBUTTON, TBSTATE_PRESSED},
                                                  {TB_HIDEBUTTON, TBSTATE_HIDDEN},
                                                  {TB_INDETERMINATE, TBSTATE_INDETERMINATE}};
    // Each getter lies at the same distance from its setter, so one table serves both:
    // TB_HIDEBUTTON is WM_USER + 4 and TB_ISBUTTONHIDDEN is WM_USER + 12.
    constexpr UINT kToGetter = TB_ISBUTTONENABLED - TB_ENABLEBUTTON;
    const int index = Find(wParam);
    for (auto [setter, state] : kSetters) {
        if (message == setter)
            return SetState(wParam, state, LOWORD(lParam));
        if (message == setter + kToGetter)
            return index != kNone && fButtons[index].Has(state);
    }
    // The same wParam read the other way: the state messages give a command, which Find turned
    // into index, while those about the list give a position.
    const int place = static_cast<int>(wParam);
    switch (message) {
    case TB_GETSTATE:
        return index == kNone
                   ? kNone
                   : fButtons[index].info.fsState | (fButtons[index].isWrapped ? TBSTATE_WRAP : 0);
    case TB_SETSTATE:
        if (index == kNone)
            return FALSE;
        fButtons[index].info.fsState = LOBYTE(lParam);
        // The whole byte is replaced, so hiding and row ends may have changed along with the
        // looks.
        LayOut();
        return TRUE;
    case TB_CHANGEBITMAP:
        if (index == kNone)
            return FALSE;
        fButtons[index].info.iBitmap = LOWORD(lParam);
        Redraw();
        return TRUE;
    case TB_COMMANDTOINDEX: return index;
    case TB_BUTTONCOUNT: return GetCount();
    case TB_ADDBUTTONS:
        return Insert(GetCount(), reinterpret_cast<const TBBUTTON*>(lParam), wParam);
    case TB_INSERTBUTTON: return Insert(place, reinterpret_cast<const TBBUTTON*>(lParam), 1);
    case TB_DELETEBUTTON: return Delete(place);
    case TB_GETBUTTON: {
        // A failed request leaves the caller's record untouched. AskAboutButton relies on this for
        // positions that have no button yet.
        if (!IsButton(place))
            return FALSE;
        auto& info = *reinterpret_cast<TBBUTTON*>(lParam);
        info = fButtons[place].info;
        info.fsState |= fButtons[place].isWrapped ? TBSTATE_WRAP : 0;
        return TRUE;
    }
    case TB_GETITEMRECT:
        if (!IsButton(place) || fButtons[place].Has(TBSTATE_HIDDEN))
            return FALSE;
        *reinterpret_cast<RECT*>(lParam) = fButtons[place].place;
        return TRUE;
    default: return HandleSettings(message, wParam, lParam);
    }
}

LRESULT Toolbar::HandleSettings(UINT message, WPARAM wParam, LPARAM lParam) {
    const SIZE size{LOWORD(lParam), HIWORD(lParam)};
    switch (message) {
    // The size isn't kept, as arrays of buttons are always read in steps of the TBBUTTON known
    // here.
    case TB_BUTTONSTRUCTSIZE: return 0;
    case TB_ADDBITMAP:
        return AddImages(static_cast<int>(wParam), *reinterpret_cast<const TBADDBITMAP*>(lParam));
    case TB_ADDSTRING: return AddStrings(reinterpret_cast<const char*>(lParam));
    // Pictures that are there already would no longer fit.
    case TB_SETBITMAPSIZE:
        if (fImages || !size.cx || !size.cy)
            return FALSE;
        fImageSize = size;
        LayOut();
        return TRUE;
    case TB_SETBUTTONSIZE:
        fWantedSize = size;
        LayOut();
        return TRUE;
    case TB_AUTOSIZE: return FitParent(), 0;
    case TB_SETPARENT: return fParent = reinterpret_cast<HWND>(wParam), 0;
    case TB_GETTOOLTIPS: return reinterpret_cast<LRESULT>(fToolTip);
    case TB_SETTOOLTIPS:
        fToolTip = reinterpret_cast<HWND>(wParam);
        TellToolTip();
        return 0;
    case TB_CUSTOMIZE: return CustomizeToolbar(window, GetListener()), 0;
    default: return Control::Handle(message, wParam, lParam);
    }
}

LRESULT Toolbar::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT place = PlaceFrom(lParam);
    // The tool tip sees mouse messages before they are handled, since handling them can move or
    // remove buttons.
    if (message >= WM_MOUSEFIRST && message <= WM_MBUTTONDBLCLK && fToolTip) {
        const MSG relayed{window, message, wParam, lParam, 0, {}};
        SendMessage(fToolTip, TTM_RELAYEVENT, 0, reinterpret_cast<LPARAM>(&relayed));
    }
    switch (message) {
    case WM_CREATE:
        if (GetStyle() & TBSTYLE_TOOLTIPS)
            fToolTip = fOwnToolTip = CreateWindowEx(0, "tooltips_class32", "", TTS_ALWAYSTIP, 0, 0,
                                                    0, 0, window, nullptr, nullptr, nullptr);
        return 0;
    case WM_DESTROY: return DestroyWindow(fOwnToolTip), 0;
    case WM_SIZE: return LayOut(), 0;
    case WM_SETFONT:
        // The base class gets the font first, because LayOut measures the labels with it.
        Control::Handle(message, wParam, lParam);
        LayOut();
        return 0;
    case WM_MOUSEMOVE:
        // During a drag only the mark for the gap follows the mouse; no button lights up.
        if (fDragged != kNone) {
            if (const int gap = FindGap(place); std::exchange(fGap, gap) != gap)
                Redraw();
        } else {
            PointAt(FindAt(place));
        }
        return 0;
    case WM_MOUSELEAVE: return PointAt(kNone), 0;
    case WM_LBUTTONDBLCLK:
        // On an adjustable toolbar, a double click beside the buttons or on a separator opens the
        // dialog. Anywhere else it counts as a second press, so that fast clicking loses none.
        if (const int index = FindAt(place);
            GetStyle() & CCS_ADJUSTABLE && (index == kNone || fButtons[index].IsSeparator()))
            return CustomizeToolbar(window, GetListener()), 0;
        [[fallthrough]];
    case WM_LBUTTONDOWN: return Press(place), 0;
    case WM_LBUTTONUP: return Release(place), 0;
    // If another window takes the capture, the press or drag ends without a click or a move.
    case WM_CAPTURECHANGED: return EndPress(), 0;
    // The tool tip's requests for texts.
    case WM_NOTIFY: return SendMessage(GetListener(), message, wParam, lParam);
    default: return HandleButtons(message, wParam, lParam);
    }
}

}  // namespace

// Returns the listener's answer, which Drop reads as consent unless it is zero. The record starts
// zeroed, so for an index without a button, such as the gap behind the last one, tbButton stays
// empty.
LRESULT AskAboutButton(HWND toolbar, HWND parent, UINT code, int index) {
    NMTOOLBAR record{};
    const int id = GetDlgCtrlID(toolbar);
    record.hdr = {toolbar, static_cast<UINT_PTR>(id), code};
    record.iItem = index;
    SendMessage(toolbar, TB_GETBUTTON, index, reinterpret_cast<LPARAM>(&record.tbButton));
    return SendMessage(parent, WM_NOTIFY, id, reinterpret_cast<LPARAM>(&record));
}

void RegisterToolbar() {
    RegisterControl("ToolbarWindow32", HandleControl<Toolbar>);
}

}  // namespace platform
