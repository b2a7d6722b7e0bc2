// Pairs of arrows that count a number up and down, mostly that of a field beside them: the buddy.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "commctrl.h"
#include "controls/control.h"
#include "winnls.h"

namespace platform {
namespace {

// Together these are the 17 pixels by which a buddy gets narrower.
constexpr int kWidth = 16, kGap = 1;
// Milliseconds: from the press to the first repeat, and then from one repeat to the next.
constexpr UINT kDelay = 400, kRepeat = 50;

// What a buddy with arrow keys of ours knows: its own procedure, and the buttons.
constexpr char kProcedure[] = "updown procedure", kButtons[] = "updown buttons";

// Mouse, keys and timer all end in Step, which asks the listener first and then lets MoveTo clamp,
// keep and write the number. fPosition holds the number, but a person may have typed another into
// the buddy, so Step, UDM_GETPOS and UDM_SETBASE first read the text back with ReadBuddy.
class UpDown : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
    void Adapt(DWORD formerStyle, Control& replaced) override;

private:
    void Draw(HDC dc, const RECT& area) override;

    bool IsLevel() const { return GetStyle() & UDS_HORZ; }
    bool HasBuddy() const { return IsWindow(fBuddy); }
    HWND SetBuddy(HWND buddy);
    void MakeRoom(DWORD style, bool isMine) const;
    void TakeKeys(bool takes) const;

    // --- The number ---
    int GetLeast() const { return std::min(fLower, fUpper); }
    int GetGreatest() const { return std::max(fLower, fUpper); }
    bool ReadBuddy();
    void WriteBuddy() const;
    SHORT MoveTo(int position);
    void Step(int steps);

    // --- The person ---
    RECT GetButton(bool isUp) const;
    int Find(POINT place) const;
    int GetIncrement() const;
    void Press(int direction);
    void Release();
    void PointAt(int direction);
    LRESULT HandleNumbers(UINT message, WPARAM wParam, LPARAM lParam);

    // Not owned, and it may be destroyed before the buttons are, so the methods ask HasBuddy
    // before they touch it.
    HWND fBuddy = nullptr;
    // fLower may be the greater of the two; up then counts towards smaller numbers.
    SHORT fLower = 0, fUpper = 100, fPosition = 0;
    int fBase = 10;
    // Seconds held, and the step from then on: 1 at first, 5 after two seconds, 20 after five.
    std::vector<UDACCEL> fIncrements = {{0, 1}, {2, 5}, {5, 20}};
    int fPressed = 0, fPointedAt = 0;  // 1 for up, -1 for down
    DWORD fPressTime = 0;
};

// --- The buddy ---

// The rest of what such a window does is its own matter.
LRESULT HandleBuddy(HWND buddy, UINT message, WPARAM wParam, LPARAM lParam) {
    // Both are kept as properties of the window, since this one procedure serves all such buddies
    // and has no object to ask.
    const auto own = reinterpret_cast<WNDPROC>(GetProp(buddy, kProcedure));
    const auto buttons = static_cast<HWND>(GetProp(buddy, kButtons));
    // The buddy's own procedure doesn't see these two keys while the buttons exist. Once they are
    // gone, the keys go the usual way again.
    if (message == WM_KEYDOWN && (wParam == VK_UP || wParam == VK_DOWN) && IsWindow(buttons))
        return SendMessage(buttons, message, wParam, lParam);
    return own ? CallWindowProc(own, buddy, message, wParam, lParam)
               : DefWindowProc(buddy, message, wParam, lParam);
}

// Puts HandleBuddy in front of the buddy's own procedure, or takes it away. It works on the
// present fBuddy, so SetBuddy calls it once before and once after the change.
void UpDown::TakeKeys(bool takes) const {
    if (!HasBuddy() || !(GetStyle() & UDS_ARROWKEYS))
        return;
    // HandleBuddy may still be in place from before. Storing the current procedure again could
    // then make HandleBuddy its own predecessor, and it would call itself without end; so only the
    // buttons are replaced.
    const bool isHeard = GetProp(fBuddy, kProcedure);
    if (takes) {
        SetProp(fBuddy, kButtons, window);
        if (!isHeard)
            SetProp(fBuddy, kProcedure,
                    reinterpret_cast<HANDLE>(SetWindowLong(
                        fBuddy, GWL_WNDPROC, reinterpret_cast<LONG_PTR>(HandleBuddy))));
        return;
    }
    // Another pair of arrows may have taken over this buddy since; its claim on the keys stays.
    if (GetProp(fBuddy, kButtons) != window)
        return;
    RemoveProp(fBuddy, kButtons);
    // A procedure that others have put on top of ours still calls it.
    if (GetWindowLong(fBuddy, GWL_WNDPROC) == reinterpret_cast<LONG_PTR>(HandleBuddy))
        SetWindowLong(fBuddy, GWL_WNDPROC,
                      reinterpret_cast<LONG_PTR>(RemoveProp(fBuddy, kProcedure)));
}

// The buttons stand beside the buddy, in room that they take from it and give back.
void UpDown::MakeRoom(DWORD style, bool isMine) const {
    // With isMine the room is taken, otherwise given back. Where both alignments are set, right
    // wins; where neither is, nothing moves.
    const bool isRight = style & UDS_ALIGNRIGHT;
    if (!HasBuddy() || !(isRight || style & UDS_ALIGNLEFT))
        return;
    RECT place;
    GetWindowRect(fBuddy, &place);
    // GetWindowRect gives screen coordinates, but SetWindowPos places a child in those of its
    // parent. The rectangle is converted as two points.
    MapWindowPoints(nullptr, GetParent(fBuddy), reinterpret_cast<POINT*>(&place), 2);
    // A buddy from 10 to 110, aligned right: change is -17, the width becomes 83, and the arrows
    // stand from 94 to 110. Aligned left, the buddy starts at 27 and the arrows stand from 10 to
    // 26. Giving back adds the same 17 on the same side.
    const int change = isMine ? -(kWidth + kGap) : kWidth + kGap;
    const int left = isRight ? place.left : place.left - change;
    const int width = place.right - place.left + change, height = place.bottom - place.top;
    SetWindowPos(fBuddy, nullptr, left, place.top, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
    if (isMine)
        SetWindowPos(window, nullptr, isRight ? left + width + kGap : place.left, place.top, kWidth,
                     height, SWP_NOZORDER | SWP_NOACTIVATE);
}

// TakeKeys and MakeRoom both work on fBuddy, so the old buddy must be restored before the field
// changes and the new one fitted after it. A null buddy simply detaches, as both then do nothing.
HWND UpDown::SetBuddy(HWND buddy) {
    const HWND before = fBuddy;
    TakeKeys(false);
    MakeRoom(GetStyle(), false);
    fBuddy = buddy;
    TakeKeys(true);
    MakeRoom(GetStyle(), true);
    return before;
}

void UpDown::Adapt(DWORD formerStyle, Control& replaced) {
    static_cast<UpDown&>(replaced).SetBuddy(nullptr);
    // Room has to be given back under the alignment it was taken under. With the present style, a
    // change from right to left would widen the buddy on the wrong side.
    MakeRoom(formerStyle, false);
    TakeKeys(true);
    MakeRoom(GetStyle(), true);
    Control::Adapt(formerStyle, replaced);
}

// --- The number ---

char GetSeparator() {
    // Stays empty if the locale can't be read; the result is then 0, which WriteBuddy takes as no
    // separator. Of a longer one, just the first char counts.
    char separator[8] = "";
    GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_STHOUSAND, separator, sizeof separator);
    return separator[0];
}

// What was typed there counts; false when it is no number of the range.
bool UpDown::ReadBuddy() {
    // Without a buddy that shows the number, fPosition is all there is, and it holds.
    if (!HasBuddy() || !(GetStyle() & UDS_SETBUDDYINT))
        return true;
    char text[40];
    GetWindowText(fBuddy, text, sizeof text);
    // "1,234" must become "1234", since strtol would stop at the separator. std::remove only moves
    // the kept chars forward, so the text is ended anew where they end.
    if (fBase == 10)
        *std::remove(text, text + std::strlen(text), GetSeparator()) = 0;
    char* end;
    const long number = std::strtol(text, &end, fBase);
    // Refuses text without digits, text with something after them, and numbers out of range;
    // fPosition then keeps its last value. The range is checked on the long, before the cast to
    // SHORT could cut a large number down to one that fits.
    if (end == text || *end || number < GetLeast() || number > GetGreatest())
        return false;
    fPosition = static_cast<SHORT>(number);
    return true;
}

void UpDown::WriteBuddy() const {
    if (!HasBuddy() || !(GetStyle() & UDS_SETBUDDYINT))
        return;
    char text[20];
    const char separator = GetSeparator();
    // A SHORT has five digits at most, so one separator is enough. -1234 gives -1 and -234: the
    // sign stays with the thousands, and std::abs keeps it out of the rest, for "-1,234". The
    // three places keep the zeros of "1,005". Below a thousand the plain form is used, which keeps
    // the sign of -500.
    const int thousands = fPosition / 1000;
    if (fBase == 16)
        std::snprintf(text, sizeof text, "0x%04X", static_cast<WORD>(fPosition));
    else if (thousands && separator && !(GetStyle() & UDS_NOTHOUSANDS))
        std::snprintf(text, sizeof text, "%d%c%03d", thousands, separator,
                      std::abs(fPosition % 1000));
    else
        std::snprintf(text, sizeof text, "%d", fPosition);
    SetWindowText(fBuddy, text);
}

// Out of range goes to the nearest end. Returns the position from before, which is what UDM_SETPOS
// answers.
SHORT UpDown::MoveTo(int position) {
    const SHORT before = fPosition;
    fPosition = static_cast<SHORT>(std::clamp(position, GetLeast(), GetGreatest()));
    WriteBuddy();
    return before;
}

// As a person does it: what is typed next replaces the number.
void UpDown::Step(int steps) {
    // The result doesn't matter here: if the text is no valid number, the step starts from the
    // last position that was.
    ReadBuddy();
    // In a reversed range, from 100 down to 0, the sign turns, so that up still leads to fUpper.
    NMUPDOWN record{{}, fPosition, fUpper < fLower ? -steps : steps};
    // The listener can forbid the step, or change record.iDelta, which is why the sum below uses
    // the record and not steps.
    if (Report(UDN_DELTAPOS, record.hdr))
        return;
    // In 64 bits, because a listener may put any int into iDelta and the sum could overflow.
    const int64_t least = GetLeast(), greatest = GetGreatest();
    const int64_t next = fPosition + int64_t{record.iDelta};
    const bool wraps = GetStyle() & UDS_WRAP;
    // Wrapping goes to the opposite end itself and drops the rest: in 0 to 100, a step of 5 from
    // 98 gives 0. Without UDS_WRAP it gives 100.
    const int64_t allowed = next > greatest && wraps ? least
                            : next < least && wraps  ? greatest
                                                     : std::clamp(next, least, greatest);
    MoveTo(static_cast<int>(allowed));
    if (HasBuddy() && GetStyle() & UDS_SETBUDDYINT)
        SendMessage(fBuddy, EM_SETSEL, 0, -1);
    // Sent after the buddy has its new text. The cast to DWORD keeps a negative position from
    // filling the upper half of a 64-bit wParam.
    SendMessage(GetListener(), IsLevel() ? WM_HSCROLL : WM_VSCROLL,
                static_cast<DWORD>(MAKELONG(SB_THUMBPOSITION, fPosition)),
                reinterpret_cast<LPARAM>(window));
}

// --- Painting ---

RECT UpDown::GetButton(bool isUp) const {
    // Each button is the inside of the frame with one edge moved to the middle. At 16 by 20
    // pixels, up reaches from 1 to 10 and down from 10 to 19; when level, up is the right half.
    RECT area;
    GetClientRect(window, &area);
    InflateRect(&area, -1, -1);
    if (IsLevel())
        (isUp ? area.left : area.right) = (area.left + area.right) / 2;
    else
        (isUp ? area.bottom : area.top) = (area.top + area.bottom) / 2;
    return area;
}

void UpDown::Draw(HDC dc, const RECT& area) {
    look::DrawFieldFrame(dc, area, IsDisabled() ? look::kDisabled : 0);
    for (int direction : {1, -1}) {
        const RECT button = GetButton(direction > 0);
        const bool isPressed = fPressed == direction, isPointedAt = fPointedAt == direction;
        // Disabled goes before pressed, and pressed before pointed at.
        const COLORREF face = IsDisabled()  ? GetSysColor(COLOR_BTNFACE)
                              : isPressed   ? look::kPressedFace
                              : isPointedAt ? look::kPointed
                                            : GetSysColor(COLOR_BTNHIGHLIGHT);
        const COLORREF color = IsDisabled()               ? look::kThumb
                               : isPressed || isPointedAt ? look::kSecondaryText
                                                          : GetSysColor(COLOR_3DDKSHADOW);
        const look::Mark mark = IsLevel() ? direction > 0 ? look::Mark::Right : look::Mark::Left
                                : direction > 0 ? look::Mark::Up
                                                : look::Mark::Down;
        look::Fill(dc, button, face);
        look::DrawMark(dc, button, mark, color, face);
    }
}

// --- The person ---

int UpDown::Find(POINT place) const {
    // The result is a direction as in fPressed and fPointedAt; 0 is the frame around the buttons.
    // PtInRect leaves out the right and bottom edges, so the shared middle line belongs to one
    // button alone.
    const RECT up = GetButton(true), down = GetButton(false);
    return PtInRect(&up, place) ? 1 : PtInRect(&down, place) ? -1 : 0;
}

// The step grows while a button is held.
int UpDown::GetIncrement() const {
    // Unsigned, so the difference stays right when the message time wraps around. Arrow keys come
    // without a pressed button and count as 0 seconds.
    const DWORD seconds = fPressed ? (GetMessageTime() - fPressTime) / 1000 : 0;
    UINT increment = 1;
    // The last entry that fits wins, so the list must rise by seconds. Held for 3.2 seconds, the
    // default list gives 5.
    for (const UDACCEL& each : fIncrements)
        if (each.nSec <= seconds)
            increment = each.nInc;
    constexpr int kMost = 0xFFFF;  // from one end of any range to the other
    // The increments come from the program. The limits also make sure that the callers can negate
    // the result without overflow.
    return std::clamp(static_cast<int>(increment), -kMost, kMost);
}

void UpDown::Press(int direction) {
    if (!direction)
        return;
    if (HasBuddy())
        SetFocus(fBuddy);
    fPressed = direction;
    fPressTime = GetMessageTime();
    // The release then arrives here even if the pointer has left the buttons by that time.
    SetCapture(window);
    SetTimer(window, 1, kDelay, nullptr);
    Redraw();
    // The first step comes at once; the timer only brings the later ones.
    Step(direction * GetIncrement());
}

void UpDown::Release() {
    // Cleared first, because ReleaseCapture sends WM_CAPTURECHANGED, which leads back here. The
    // second call ends at this line, and SB_ENDSCROLL is sent once for each press.
    if (!std::exchange(fPressed, 0))
        return;
    KillTimer(window, 1);
    Redraw();
    // After WM_CAPTURECHANGED the capture may belong to another window, which must keep it.
    if (GetCapture() == window)
        ReleaseCapture();
    SendMessage(GetListener(), IsLevel() ? WM_HSCROLL : WM_VSCROLL, SB_ENDSCROLL,
                reinterpret_cast<LPARAM>(window));
}

void UpDown::PointAt(int direction) {
    // The pointer sends many moves within one button; only a change of button is worth a redraw.
    if (std::exchange(fPointedAt, direction) == direction)
        return;
    Redraw();
    if (direction)
        WatchPointer();
}

// --- Messages ---

LRESULT UpDown::HandleNumbers(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case UDM_SETRANGE:
        // The upper end is in the low word, the lower one in the high word, both signed. The
        // position isn't moved into the new range until the next MoveTo.
        fUpper = static_cast<SHORT>(LOWORD(lParam));
        fLower = static_cast<SHORT>(HIWORD(lParam));
        return 0;
    case UDM_GETRANGE: return static_cast<DWORD>(MAKELONG(fUpper, fLower));
    case UDM_SETPOS: return MoveTo(static_cast<SHORT>(LOWORD(lParam)));
    case UDM_GETPOS: {
        // A high word of 1 says that the text is no valid number; the low word then holds the last
        // valid position.
        const bool isNumber = ReadBuddy();
        return static_cast<DWORD>(MAKELONG(fPosition, !isNumber));
    }
    case UDM_SETBUDDY: return reinterpret_cast<LRESULT>(SetBuddy(reinterpret_cast<HWND>(wParam)));
    case UDM_GETBUDDY: return reinterpret_cast<LRESULT>(HasBuddy() ? fBuddy : nullptr);
    case UDM_SETACCEL: {
        auto* increments = reinterpret_cast<const UDACCEL*>(lParam);
        // An empty list is refused, so there is at least one increment at all times.
        if (!wParam || !increments)
            return FALSE;
        fIncrements.assign(increments, increments + wParam);
        return TRUE;
    }
    case UDM_GETACCEL:
        // Copies no more than the caller has room for but returns the full count, so a wParam of 0
        // just asks for the size.
        std::copy_n(fIncrements.begin(), std::min<size_t>(wParam, fIncrements.size()),
                    reinterpret_cast<UDACCEL*>(lParam));
        return static_cast<LRESULT>(fIncrements.size());
    case UDM_GETBASE: return fBase;
    case UDM_SETBASE: {
        if (wParam != 10 && wParam != 16)
            return 0;
        // Must be read in the old base: a typed "12" is twelve, but would be eighteen once fBase
        // is 16. WriteBuddy then shows it as 0x000C.
        ReadBuddy();
        const int before = std::exchange(fBase, static_cast<int>(wParam));
        WriteBuddy();
        return before;
    }
    default: return Control::Handle(message, wParam, lParam);
    }
}

LRESULT UpDown::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT place = PlaceFrom(lParam);
    switch (message) {
    case WM_CREATE:
        // The window before this one in the z-order becomes the buddy.
        if (GetStyle() & UDS_AUTOBUDDY)
            SetBuddy(GetWindow(window, GW_HWNDPREV));
        return 0;
    // Gives the buddy its width and its procedure back while this window still exists.
    case WM_DESTROY: SetBuddy(nullptr); return 0;
    case WM_KEYDOWN:
        if (wParam == VK_UP || wParam == VK_DOWN)
            Step(wParam == VK_UP ? GetIncrement() : -GetIncrement());
        return 0;
    case WM_LBUTTONDOWN:
    // A quick second click arrives as a double click; without this case it wouldn't count.
    case WM_LBUTTONDBLCLK: Press(Find(place)); return 0;
    case WM_LBUTTONUP:
    case WM_CAPTURECHANGED: Release(); return 0;
    case WM_MOUSEMOVE: PointAt(Find(place)); return 0;
    case WM_MOUSELEAVE: PointAt(0); return 0;
    case WM_TIMER:
        // The same timer number, so this replaces the longer first delay by the short one.
        SetTimer(window, 1, kRepeat, nullptr);
        // Only while the pointer is on the button that it holds.
        if (fPointedAt == fPressed)
            Step(fPressed * GetIncrement());
        return 0;
    default: return HandleNumbers(message, wParam, lParam);
    }
}

}  // namespace

void RegisterUpDown() {
    RegisterControl("msctls_updown32", HandleControl<UpDown>);
}

}  // namespace platform

HWND CreateUpDownControl(DWORD style, int x, int y, int width, int height, HWND parent, int id,
                         HINSTANCE module, HWND buddy, int upper, int lower, int position) {
    const HWND made =
        CreateWindowEx(0, "msctls_updown32", nullptr, style, x, y, width, height, parent,
                       reinterpret_cast<HMENU>(static_cast<UINT_PTR>(id)), module, nullptr);
    if (!made)
        return nullptr;
    // The order matters. MoveTo clamps, so with the default range a position of 150 would end at
    // 100; and the buddy has to be known before the position is written into it.
    SendMessage(made, UDM_SETRANGE, 0, MAKELONG(upper, lower));
    if (buddy)
        SendMessage(made, UDM_SETBUDDY, reinterpret_cast<WPARAM>(buddy), 0);
    SendMessage(made, UDM_SETPOS, 0, MAKELONG(position, 0));
    return made;
}
