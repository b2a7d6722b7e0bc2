// Fields with a list: one that is always seen, or one that opens beneath the field in a window of
// the desktop. The list is a control of its own (combolist.cpp) and holds the items; it has the
// pointer while it is open, and the field keeps the focus.
#include <algorithm>

#include "controls/control.h"
#include "kernel/text.h"
#include "user/desktop/monitors.h"

namespace platform {
namespace {

constexpr int kNone = -1;
constexpr int kListId = 1000, kEditId = 1001;
constexpr int kArrowWidth = 20;
constexpr int kFrame = 2;  // a line and its distance to the contents

class ComboBox : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
    bool CanMove() const override { return false; }

private:
    void Draw(HDC dc, const RECT& area) override;
    UINT GetColorMessage() const override {
        return IsDisabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT;
    }

    DWORD GetType() const { return GetStyle() & CBS_DROPDOWNLIST; }
    bool IsSimple() const { return GetType() == CBS_SIMPLE; }
    bool IsDrawnByProgram() const {
        return GetStyle() & (CBS_OWNERDRAWFIXED | CBS_OWNERDRAWVARIABLE);
    }
    bool HoldsFocus() const { return HasFocus() || (fEdit && GetFocus() == fEdit); }

    // --- Parts ---
    void Create(const CREATESTRUCT& record);
    static LRESULT HandleEdit(HWND edit, UINT message, WPARAM wParam, LPARAM lParam);
    void Measure();
    void FitHeight();
    void LayOut() const;
    LRESULT Ask(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
        return SendMessage(fList, message, wParam, lParam);
    }

    // --- The list ---
    enum class End { Chosen, GivenUp, Left };
    void Open();
    void Close(End end, bool byPointer = false);
    RECT PlaceList();

    // --- The choice ---
    int GetChoice() const { return fIsOpen ? fChoice : static_cast<int>(Ask(LB_GETCURSEL)); }
    LRESULT Choose(int index);
    std::string GetTextOf(int index) const;
    void TakeText(const std::string& text);
    LRESULT FindMatch() const;
    void ShowMatch() const;

    // --- The person ---
    bool TakeKey(UINT message, WPARAM key);
    void PassToList(UINT message, WPARAM key);
    bool WantsKey(LPARAM message) const;
    void HearList(int code);
    void HearEdit(int code);

    LRESULT HandleItems(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandleText(UINT message, WPARAM wParam, LPARAM lParam);

    HWND fEdit = nullptr, fList = nullptr;
    WNDPROC fEditProcedure = nullptr;
    int fFieldHeight = 21;
    int fFullHeight = 0;  // with the open list
    int fWidth = 0;       // the least one of the open list
    bool fIsOpen = false;
    int fBefore = kNone;      // what was chosen when the list opened,
    int fChoice = kNone;      // and is now, wherever the pointer is
    std::string fTextBefore;  // of the field, when the list opened
    bool fIsByKey = false;    // what the list tells now
    bool fIsOwnText = false;
    bool fHadFocus = false;
    bool fOpensByArrow = false;  // CB_SETEXTENDEDUI
};

// --- Parts ---

void ComboBox::Create(const CREATESTRUCT& record) {
    fFullHeight = record.cy;
    const DWORD style = GetStyle();
    const std::pair<DWORD, DWORD> kinds[] = {
        {CBS_SORT, LBS_SORT},
        {CBS_HASSTRINGS, LBS_HASSTRINGS},
        {CBS_OWNERDRAWFIXED, LBS_OWNERDRAWFIXED},
        {CBS_OWNERDRAWVARIABLE, LBS_OWNERDRAWVARIABLE},
        {CBS_DISABLENOSCROLL, LBS_DISABLENOSCROLL},
        {WS_HSCROLL, WS_HSCROLL},
    };
    DWORD listStyle = WS_VSCROLL | LBS_NOTIFY | LBS_NOINTEGRALHEIGHT |
                      (IsSimple() ? WS_CHILD | WS_VISIBLE : WS_POPUP | WS_BORDER);
    for (auto [own, list] : kinds)
        listStyle |= style & own ? list : 0;
    if (GetType() != CBS_DROPDOWNLIST) {
        fEdit = CreateWindowEx(
            0, "EDIT", "",
            WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL | (style & CBS_UPPERCASE ? ES_UPPERCASE : 0) |
                (style & CBS_LOWERCASE ? ES_LOWERCASE : 0),
            0, 0, 0, 0, window, reinterpret_cast<HMENU>(kEditId), nullptr, nullptr);
        fEditProcedure = reinterpret_cast<WNDPROC>(
            SetWindowLong(fEdit, GWL_WNDPROC, reinterpret_cast<LONG_PTR>(HandleEdit)));
    }
    // No window owns the list: its items have to be there as long as the combo box.
    fList =
        CreateWindowEx(IsSimple() ? 0 : WS_EX_TOOLWINDOW | WS_EX_TOPMOST, "COMBOLBOX", "",
                       listStyle, 0, 0, 0, 0, IsSimple() ? window : nullptr,
                       IsSimple() ? reinterpret_cast<HMENU>(kListId) : nullptr, nullptr, window);
    if (style & WS_DISABLED)
        EnableWindow(fEdit, false);
    Measure();
    FitHeight();
    LayOut();
}

void ComboBox::Measure() {
    constexpr int kRoom = 2;
    int height = MeasureLine() + kRoom;
    if (IsDrawnByProgram()) {
        const UINT id = GetDlgCtrlID(window);
        MEASUREITEMSTRUCT measure{
            ODT_COMBOBOX, id, static_cast<UINT>(kNone), 0, static_cast<UINT>(height), 0};
        SendMessage(GetParent(window), WM_MEASUREITEM, id, reinterpret_cast<LPARAM>(&measure));
        height = std::max<int>(height, measure.itemHeight);
    }
    fFieldHeight = height + 2 * (kFrame + 1);
}

// Without its list it has the height of the field.
void ComboBox::FitHeight() {
    RECT frame;
    GetWindowRect(window, &frame);
    SetWindowPos(window, nullptr, 0, 0, frame.right - frame.left,
                 IsSimple() ? frame.bottom - frame.top : fFieldHeight,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void ComboBox::LayOut() const {
    RECT area;
    GetClientRect(window, &area);
    const int right = area.right - (IsSimple() ? kFrame : kArrowWidth);
    if (fEdit)
        MoveWindow(fEdit, kFrame, kFrame, std::max(right - kFrame, 0), fFieldHeight - 2 * kFrame,
                   true);
    // One frame goes around field and list.
    if (IsSimple())
        MoveWindow(fList, 1, fFieldHeight, std::max<int>(area.right - 2, 0),
                   std::max<int>(area.bottom - fFieldHeight - 1, 0), true);
}

// --- Painting ---

void ComboBox::Draw(HDC dc, const RECT& area) {
    const look::State state =
        (IsDisabled() ? look::kDisabled : 0) | (HoldsFocus() ? look::kFocused : 0);
    const RECT field{0, 0, area.right, fFieldHeight};
    const COLORREF face = GetPixel(dc, field.right - kFrame, kFrame);
    if (IsSimple())
        look::Fill(dc, {1, field.bottom - 1, area.right - 1, field.bottom}, look::kQuiet);
    look::DrawFieldFrame(dc, IsSimple() ? area : field, state);
    if (!IsSimple())
        look::DrawMark(dc, {field.right - kArrowWidth, 1, field.right - kFrame, field.bottom - 1},
                       look::Mark::Down, IsDisabled() ? look::kThumb : look::kGlyph, face);
    if (fEdit)
        return;
    RECT text{kFrame + 1, kFrame + 1, field.right - kArrowWidth, field.bottom - kFrame - 1};
    if (IsDrawnByProgram()) {
        const int index = GetChoice();
        return HaveDrawn(dc, ODT_COMBOBOX, index, ODS_COMBOBOXEDIT | (HasFocus() ? ODS_FOCUS : 0),
                         text,
                         index == kNone ? 0 : static_cast<ULONG_PTR>(Ask(LB_GETITEMDATA, index)));
    }
    text.left += 2;
    look::DrawLabel(dc, GetTextOf(GetChoice()).c_str(), text,
                    DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX, state);
}

// --- The choice ---

std::string ComboBox::GetTextOf(int index) const {
    const bool hasTexts = !IsDrawnByProgram() || GetStyle() & CBS_HASSTRINGS;
    const LRESULT length = hasTexts ? Ask(LB_GETTEXTLEN, index) : 0;
    std::string text(std::max<LRESULT>(length, 0), 0);
    if (length > 0)
        Ask(LB_GETTEXT, index, reinterpret_cast<LPARAM>(text.data()));
    return text;
}

void ComboBox::TakeText(const std::string& text) {
    if (!fEdit)
        return Redraw();
    fIsOwnText = true;
    SetWindowText(fEdit, text.c_str());
    fIsOwnText = false;
    if (GetFocus() == fEdit)
        SendMessage(fEdit, EM_SETSEL, 0, -1);
}

// On behalf of the program. When the list is open, Escape leads back to this choice.
LRESULT ComboBox::Choose(int index) {
    const LRESULT chosen = Ask(LB_SETCURSEL, index);
    if (chosen == LB_ERR && index != kNone)
        return CB_ERR;
    fBefore = fChoice = index;
    TakeText(fTextBefore = GetTextOf(index));
    return chosen;
}

// The first item that begins with what was typed.
LRESULT ComboBox::FindMatch() const {
    const std::string text = GetText();
    return text.empty() ? LB_ERR
                        : Ask(LB_FINDSTRING, kNone, reinterpret_cast<LPARAM>(text.c_str()));
}

// The list follows what is typed.
void ComboBox::ShowMatch() const {
    const LRESULT found = FindMatch();
    if (fIsOpen)
        Ask(LB_SETCURSEL, found);
    if (found != LB_ERR)
        Ask(LB_SETTOPINDEX, found);
}

// --- The list ---

// As high as its items need and the program allows; above the field where there is more room.
RECT ComboBox::PlaceList() {
    constexpr int kUsualRows = 8;
    RECT field;
    GetWindowRect(window, &field);
    const RECT screen = GetWorkAreaAt(field);
    const int row = static_cast<int>(Ask(LB_GETITEMHEIGHT, 0));
    const int count = static_cast<int>(Ask(LB_GETCOUNT));
    int room = fFullHeight - fFieldHeight - 2;
    // Templates often leave no room for a list at all.
    if (room < row)
        room = kUsualRows * row;
    const int below = screen.bottom - field.bottom - 2, above = field.top - screen.top - 2;
    const bool isAbove = below < std::min(room, count * row) && above > below;
    room = std::min(room, isAbove ? above : below);
    int height = 0;
    for (int i = 0; i < count; i++) {
        const int next = static_cast<int>(Ask(LB_GETITEMHEIGHT, i));
        if (height + next > room && height)
            break;
        height += next;
    }
    height = std::max(height, row) + 2;
    const int width = std::max<int>(fWidth, field.right - field.left);
    const LONG left = std::max(std::min(field.left, screen.right - width), screen.left);
    const LONG top = isAbove ? field.top - height : field.bottom;
    return {left, top, left + width, top + height};
}

void ComboBox::Open() {
    const auto canOpen = [this] {
        return !fIsOpen && IsWindowVisible(window) && IsWindowEnabled(window);
    };
    if (IsSimple() || !canOpen())
        return;
    // Many programs fill the list now, or find that there is nothing to choose.
    Notify(CBN_DROPDOWN);
    if (!canOpen())
        return;
    fBefore = fChoice = GetChoice();
    fTextBefore = GetText();
    fIsOpen = true;
    const RECT place = PlaceList();
    SetWindowPos(fList, HWND_TOPMOST, place.left, place.top, place.right - place.left,
                 place.bottom - place.top, SWP_NOACTIVATE);
    // What is chosen has its neighbours on both sides.
    const int rows = static_cast<int>((place.bottom - place.top) / Ask(LB_GETITEMHEIGHT, 0));
    Ask(LB_SETTOPINDEX, std::max(0, fChoice - rows / 2));
    Ask(LB_SETCURSEL, fChoice);
    if (fEdit && fChoice == kNone)
        ShowMatch();
    ShowWindow(fList, SW_SHOWNOACTIVATE);
    SetCapture(fList);
    Redraw();
}

// Escape gives up also what the keys have chosen; other ways to leave keep that.
void ComboBox::Close(End end, bool byPointer) {
    if (!fIsOpen)
        return;
    const int told = fChoice;
    const int choice = end == End::Chosen    ? static_cast<int>(Ask(LB_GETCURSEL))
                       : end == End::GivenUp ? fBefore
                                             : fChoice;
    fIsOpen = false;
    if (GetCapture() == fList)
        ReleaseCapture();
    ShowWindow(fList, SW_HIDE);
    Ask(LB_SETCURSEL, choice);
    const bool isNew = choice != told || byPointer;
    if (isNew)
        TakeText(choice == kNone ? fTextBefore : GetTextOf(choice));
    Redraw();
    const bool isKept = end == End::Left && choice != kNone && choice != fBefore;
    Notify(end == End::Chosen || isKept ? CBN_SELENDOK : CBN_SELENDCANCEL);
    Notify(CBN_CLOSEUP);
    if (isNew)
        Notify(CBN_SELCHANGE);
}

// --- The person ---

void ComboBox::PassToList(UINT message, WPARAM key) {
    fIsByKey = true;
    Ask(message, key);
    fIsByKey = false;
}

// Whether a dialog has to leave the key of a WM_GETDLGCODE to the open list.
bool ComboBox::WantsKey(LPARAM message) const {
    auto* key = reinterpret_cast<const MSG*>(message);
    return fIsOpen && key && key->message == WM_KEYDOWN &&
           (key->wParam == VK_RETURN || key->wParam == VK_ESCAPE);
}

bool ComboBox::TakeKey(UINT message, WPARAM key) {
    const bool isUpOrDown = key == VK_UP || key == VK_DOWN;
    const bool isToggle = message == WM_SYSKEYDOWN ? isUpOrDown : key == VK_F4 && !fOpensByArrow;
    if (isToggle && !IsSimple()) {
        if (fIsOpen)
            Close(End::Chosen);
        else
            Open();
        return true;
    }
    if (message == WM_SYSKEYDOWN)
        return false;
    if (fIsOpen && (key == VK_RETURN || key == VK_ESCAPE)) {
        Close(key == VK_RETURN ? End::Chosen : End::GivenUp);
        return true;
    }
    // Programs leave all keys to the open list. Without it, this one goes to the next control.
    if (fIsOpen && key == VK_TAB) {
        Close(End::Left);
        PostMessage(GetFocus(), message, key, 0);
        return true;
    }
    if (key == VK_DOWN && fOpensByArrow && !fIsOpen && !IsSimple()) {
        Open();
        return true;
    }
    const bool isSideways = key == VK_LEFT || key == VK_RIGHT || key == VK_HOME || key == VK_END;
    if (!isUpOrDown && key != VK_PRIOR && key != VK_NEXT && (!isSideways || fEdit))
        return false;
    const bool isTyped =
        isUpOrDown && fEdit && !fIsOpen && GetChoice() == kNone && !GetText().empty();
    if (const LRESULT match = isTyped ? FindMatch() : LB_ERR; match != LB_ERR) {
        Ask(LB_SETCURSEL, match);
        HearList(LBN_SELCHANGE);
    } else if (isTyped && !IsSimple()) {
        Open();  // the first item isn't what was meant
    } else {
        PassToList(WM_KEYDOWN, key);
    }
    return true;
}

void ComboBox::HearList(int code) {
    switch (code) {
    case LBN_SELCHANGE:
        if (fIsOpen && !fIsByKey)
            return Close(End::Chosen, true);
        fChoice = static_cast<int>(Ask(LB_GETCURSEL));
        TakeText(GetTextOf(fChoice));
        if (!fIsOpen)
            Notify(CBN_SELENDOK);
        Notify(CBN_SELCHANGE);
        return;
    case LBN_SELCANCEL: return Close(End::Left);
    case LBN_DBLCLK: Notify(CBN_DBLCLK); return;
    default: return;
    }
}

void ComboBox::HearEdit(int code) {
    switch (code) {
    case EN_SETFOCUS:
        if (std::exchange(fHadFocus, true))
            return;
        Redraw();
        Notify(CBN_SETFOCUS);
        return;
    case EN_KILLFOCUS:
        // The focus comes back at once.
        if (GetFocus() == window)
            return;
        fHadFocus = false;
        Close(End::Left);
        Redraw();
        Notify(CBN_KILLFOCUS);
        return;
    case EN_UPDATE:
        if (!fIsOwnText)
            Notify(CBN_EDITUPDATE);
        return;
    case EN_CHANGE:
        if (fIsOwnText)
            return;
        // What is typed is no item's text any more.
        fChoice = kNone;
        Ask(LB_SETCURSEL, kNone);
        ShowMatch();
        Notify(CBN_EDITCHANGE);
        return;
    default: return;
    }
}

LRESULT ComboBox::HandleEdit(HWND edit, UINT message, WPARAM wParam, LPARAM lParam) {
    const Ref<Window> parent = FindWindowOf(GetParent(edit));
    auto* combo = parent ? dynamic_cast<ComboBox*>(FindControl(*parent)) : nullptr;
    if (!combo)
        return DefWindowProc(edit, message, wParam, lParam);
    if ((message == WM_KEYDOWN || message == WM_SYSKEYDOWN) && combo->TakeKey(message, wParam))
        return 0;
    const LRESULT result = CallWindowProc(combo->fEditProcedure, edit, message, wParam, lParam);
    return message == WM_GETDLGCODE && combo->WantsKey(lParam) ? result | DLGC_WANTALLKEYS : result;
}

// --- Messages ---

LRESULT ComboBox::HandleItems(UINT message, WPARAM wParam, LPARAM lParam) {
    constexpr std::pair<UINT, UINT> kSame[] = {
        {CB_ADDSTRING, LB_ADDSTRING},
        {CB_INSERTSTRING, LB_INSERTSTRING},
        {CB_GETCOUNT, LB_GETCOUNT},
        {CB_GETLBTEXT, LB_GETTEXT},
        {CB_GETLBTEXTLEN, LB_GETTEXTLEN},
        {CB_FINDSTRING, LB_FINDSTRING},
        {CB_FINDSTRINGEXACT, LB_FINDSTRINGEXACT},
        {CB_GETITEMDATA, LB_GETITEMDATA},
        {CB_SETITEMDATA, LB_SETITEMDATA},
        {CB_GETTOPINDEX, LB_GETTOPINDEX},
        {CB_SETTOPINDEX, LB_SETTOPINDEX},
        {CB_GETHORIZONTALEXTENT, LB_GETHORIZONTALEXTENT},
        {CB_SETHORIZONTALEXTENT, LB_SETHORIZONTALEXTENT},
        {CB_GETLOCALE, LB_GETLOCALE},
        {CB_SETLOCALE, LB_SETLOCALE},
    };
    for (auto [own, list] : kSame)
        if (own == message)
            return Ask(list, wParam, lParam);
    const int index = static_cast<int>(wParam);
    switch (message) {
    case CB_DELETESTRING: {
        const LRESULT left = Ask(LB_DELETESTRING, wParam);
        for (int* each : {&fBefore, &fChoice})
            if (left != LB_ERR && *each >= index)
                *each = *each == index ? kNone : *each - 1;
        if (!fEdit)
            Redraw();
        return left;
    }
    case CB_RESETCONTENT:
        Ask(LB_RESETCONTENT);
        fChoice = kNone;
        TakeText("");
        return CB_OKAY;
    case CB_GETCURSEL: return GetChoice();
    case CB_SETCURSEL: return Choose(index);
    case CB_SELECTSTRING: {
        const LRESULT found = Ask(LB_FINDSTRING, wParam, lParam);
        return found == LB_ERR ? CB_ERR : Choose(static_cast<int>(found));
    }
    case CB_GETITEMHEIGHT:
        return index == kNone ? fFieldHeight - 2 * (kFrame + 1) : Ask(LB_GETITEMHEIGHT, wParam);
    case CB_SETITEMHEIGHT:
        if (index != kNone)
            return Ask(LB_SETITEMHEIGHT, wParam, lParam);
        if (lParam < 1)
            return CB_ERR;
        fFieldHeight = static_cast<int>(lParam) + 2 * (kFrame + 1);
        FitHeight();
        LayOut();
        Redraw();
        return CB_OKAY;
    case CB_SHOWDROPDOWN:
        if (wParam)
            Open();
        else
            Close(End::Left);
        return TRUE;
    case CB_GETDROPPEDSTATE: return fIsOpen || IsSimple();
    case CB_GETDROPPEDCONTROLRECT: {
        RECT& place = *reinterpret_cast<RECT*>(lParam);
        GetWindowRect(window, &place);
        place.bottom = std::max<LONG>(place.bottom, place.top + fFullHeight);
        return TRUE;
    }
    case CB_GETDROPPEDWIDTH: {
        RECT frame;
        GetWindowRect(window, &frame);
        return std::max<int>(fWidth, frame.right - frame.left);
    }
    case CB_SETDROPPEDWIDTH: fWidth = index; return HandleItems(CB_GETDROPPEDWIDTH, 0, 0);
    case CB_GETEXTENDEDUI: return fOpensByArrow;
    case CB_SETEXTENDEDUI: return fOpensByArrow = wParam, CB_OKAY;
    default: return HandleText(message, wParam, lParam);
    }
}

LRESULT ComboBox::HandleText(UINT message, WPARAM wParam, LPARAM lParam) {
    if (!fEdit && message >= CB_GETEDITSEL && message <= CB_SETEDITSEL)
        return CB_ERR;
    switch (message) {
    case CB_GETEDITSEL: return SendMessage(fEdit, EM_GETSEL, wParam, lParam);
    case CB_SETEDITSEL:
        SendMessage(fEdit, EM_SETSEL, static_cast<SHORT>(LOWORD(lParam)),
                    static_cast<SHORT>(HIWORD(lParam)));
        return TRUE;
    case CB_LIMITTEXT: return SendMessage(fEdit, EM_LIMITTEXT, wParam, lParam), TRUE;
    case WM_SETTEXT: {
        if (!fEdit)
            return CB_ERR;
        fIsOwnText = true;
        const LRESULT result = SendMessage(fEdit, message, wParam, lParam);
        fIsOwnText = false;
        fTextBefore = GetText();
        return result;
    }
    case WM_GETTEXTLENGTH:
        return fEdit ? SendMessage(fEdit, message, 0, 0)
                     : static_cast<LRESULT>(GetTextOf(GetChoice()).size());
    case WM_GETTEXT: {
        if (fEdit)
            return SendMessage(fEdit, message, wParam, lParam);
        return static_cast<LRESULT>(
            CopyWhatFits(GetTextOf(GetChoice()), reinterpret_cast<char*>(lParam), wParam));
    }
    case WM_CUT:
    case WM_COPY:
    case WM_PASTE:
    case WM_CLEAR:
    case WM_UNDO: return fEdit ? SendMessage(fEdit, message, wParam, lParam) : 0;
    default: return Control::Handle(message, wParam, lParam);
    }
}

LRESULT ComboBox::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND parent = GetParent(window);
    switch (message) {
    case WM_CREATE: return Create(*reinterpret_cast<const CREATESTRUCT*>(lParam)), 0;
    case WM_DESTROY:
        Close(End::Left);
        DestroyWindow(fList);
        return 0;
    // The field's frame is drawn with it, and the styles of bars are meant for the list.
    case WM_NCCALCSIZE:
    case WM_NCPAINT: return 0;
    case WM_NCHITTEST: return HTCLIENT;
    case WM_WINDOWPOSCHANGING: {
        auto& place = *reinterpret_cast<WINDOWPOS*>(lParam);
        if (place.flags & SWP_NOSIZE || IsSimple())
            break;
        if (place.cy > fFieldHeight)
            fFullHeight = place.cy;
        place.cy = fFieldHeight;
        return 0;
    }
    case WM_SIZE:
        LayOut();
        Redraw();
        return 0;
    case WM_SETFONT:
        Control::Handle(message, wParam, lParam);
        for (HWND part : {fEdit, fList})
            SendMessage(part, message, wParam, lParam);
        Measure();
        FitHeight();
        LayOut();
        return 0;
    case WM_ENABLE:
        Close(End::Left);
        EnableWindow(fEdit, wParam != 0);
        if (IsSimple())
            EnableWindow(fList, wParam != 0);
        break;
    case WM_SHOWWINDOW:
        if (!wParam)
            Close(End::Left);
        break;
    // To the parent all parts are the combo box.
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORSTATIC:
        return SendMessage(parent, message, wParam, reinterpret_cast<LPARAM>(window));
    case WM_GETDLGCODE:
        return DLGC_WANTARROWS | DLGC_WANTCHARS | (WantsKey(lParam) ? DLGC_WANTALLKEYS : 0);
    case WM_SETFOCUS:
        if (fEdit) {
            SetFocus(fEdit);
            SendMessage(fEdit, EM_SETSEL, 0, -1);
            return 0;
        }
        Redraw();
        Notify(CBN_SETFOCUS);
        return 0;
    case WM_KILLFOCUS:
        if (fEdit)
            return 0;
        Close(End::Left);
        Redraw();
        Notify(CBN_KILLFOCUS);
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        if (!HoldsFocus())
            SetFocus(window);
        Open();
        return 0;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        if (TakeKey(message, wParam))
            return 0;
        break;
    case WM_CHAR: return PassToList(message, wParam), 0;
    // A choice should not change because somebody scrolls the form.
    case WM_MOUSEWHEEL: return SendMessage(parent, message, wParam, lParam);
    case WM_COMMAND:
        if (reinterpret_cast<HWND>(lParam) == fList)
            HearList(static_cast<SHORT>(HIWORD(wParam)));
        else if (fEdit && reinterpret_cast<HWND>(lParam) == fEdit)
            HearEdit(HIWORD(wParam));
        return 0;
    default: break;
    }
    return HandleItems(message, wParam, lParam);
}

}  // namespace

void RegisterComboBox() {
    RegisterControl("COMBOBOX", HandleControl<ComboBox>);
}

}  // namespace platform
