// Sliders. Their position is a number of a range, which people set by a knob.
#include <algorithm>
#include <vector>

#include "commctrl.h"
#include "controls/control.h"

namespace platform {
namespace {

// Shows a number of a range as a knob on a track, and reports what a person does with it as scroll
// messages. GetPlace and FindPosition convert between numbers and pixels along the track, and
// MakeRect swaps the axes for upright sliders, so most code needs no second case. Keys and the
// wheel go through Step, a press on the knob drags it, and a press elsewhere pages towards the
// pointer by a timer. These paths change the number with MoveTo and then call Tell, while changes
// that a program makes by messages are not reported.
constexpr int kKnob = look::kBoxSize;
constexpr int kTrack = 3;
// The wait before paging repeats, and then the time between pages, in milliseconds.
constexpr UINT kDelay = 300, kRepeat = 50;

class Trackbar : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    void DrawTicks(HDC dc) const;
    void DrawTick(HDC dc, int position) const;

    // --- Along the track, which lies across or upright ---
    bool IsUpright() const { return GetStyle() & TBS_VERT; }
    int Along(POINT place) const { return IsUpright() ? place.y : place.x; }
    RECT MakeRect(int from, int to, int above, int below) const;  // from the track's middle
    int GetLength() const;
    int GetPlace(int position) const;
    int FindPosition(int place) const;
    RECT GetTrackRect() const;
    RECT GetKnobRect() const;

    // --- Its numbers ---
    void SetRange(int least, int greatest, bool redraw);
    void Select(int start, int end, bool redraw);
    void MoveTo(int position);
    int CountAutomaticTicks() const;
    int CountTicks() const { return CountAutomaticTicks() + static_cast<int>(fTicks.size()); }
    int GetTick(int index) const;
    // In 64 bits, as the distance between two ints may not fit into one.
    int64_t GetRange() const { return int64_t{fGreatest} - fLeast; }
    int GetPageSize() const {
        // At least 1, so that paging gets on in a small range too: 0 to 100 gives 20, and 0 to 3
        // gives 1.
        return fPage > 0 ? fPage : static_cast<int>(std::max<int64_t>(GetRange() / 5, 1));
    }

    // --- The person ---
    void Tell(int code, int position = 0) const;
    void Step(int code);
    void PressKey(WPARAM key);
    void Press(POINT place);
    void DragTo(POINT place);
    void Release();
    void PageToPointer();
    void PointAt(bool isPointedAt);
    LRESULT HandleNumbers(UINT message, WPARAM wParam, LPARAM lParam);

    int fLeast = 0, fGreatest = 100;
    int fPosition = 0;
    int fSelectionStart = 0, fSelectionEnd = 0;
    int fLine = 1, fPage = 0;  // 0: a fifth of the range
    int fFrequency = 1;        // of automatic ticks; 0 for none
    std::vector<int> fTicks;
    int fPointer = 0, fGrip = 0;  // where the mouse is, and where it holds the knob
    // Just kHeld makes use of fGrip, and just kPaging runs the timer.
    enum { kFree, kHeld, kPaging } fPress = kFree;
    bool fIsPointedAt = false;
};

// --- Place ---

RECT Trackbar::MakeRect(int from, int to, int above, int below) const {
    RECT area;
    GetClientRect(window, &area);
    // Distances from the middle may be negative, which gives a rectangle that lies wholly on one
    // side of the track, as for ticks.
    const int middle = (IsUpright() ? area.right : area.bottom) / 2;
    return IsUpright() ? RECT{middle - above, from, middle + below, to}
                       : RECT{from, middle - above, to, middle + below};
}

// How far the knob's middle can go.
int Trackbar::GetLength() const {
    RECT area;
    GetClientRect(window, &area);
    return std::max<int>((IsUpright() ? area.bottom : area.right) - kKnob, 0);
}

int Trackbar::GetPlace(int position) const {
    const int64_t distance = int64_t{position} - fLeast;
    // Multiplies first, in 64 bits, to keep the precision without an overflow. In a range of 0 to
    // 100 on a length of 200, position 25 lies 50 pixels behind the start. An empty range divides
    // by 1 and gives the start.
    return kKnob / 2 + static_cast<int>(distance * GetLength() / std::max<int64_t>(GetRange(), 1));
}

int Trackbar::FindPosition(int place) const {
    const int64_t length = std::max(GetLength(), 1);
    const int64_t at = std::clamp<int64_t>(place - kKnob / 2, 0, length);
    // Adding half the length rounds to the nearest position. On a length of 200 with a range of 0
    // to 10, pixel 87 gives 970 / 200 = 4, and pixel 95 gives 1050 / 200 = 5. Places beyond the
    // track were clamped to its ends before.
    return static_cast<int>(fLeast + (at * GetRange() + length / 2) / length);
}

RECT Trackbar::GetTrackRect() const {
    // The additional pixel is the one where the knob's middle lies at the greatest position.
    return MakeRect(kKnob / 2, kKnob / 2 + GetLength() + 1, kTrack / 2, kTrack - kTrack / 2);
}

RECT Trackbar::GetKnobRect() const {
    const int start = GetPlace(fPosition) - kKnob / 2;
    return MakeRect(start, start + kKnob, kKnob / 2, kKnob - kKnob / 2);
}

// --- Numbers ---

void Trackbar::SetRange(int least, int greatest, bool redraw) {
    fLeast = least;
    // A greatest value below the least collapses the range onto the least. The clamps here and in
    // Select and MoveTo rely on this order of the two.
    fGreatest = std::max(least, greatest);
    fPosition = std::clamp(fPosition, fLeast, fGreatest);
    Select(fSelectionStart, fSelectionEnd, redraw);
}

void Trackbar::Select(int start, int end, bool redraw) {
    fSelectionStart = std::clamp(start, fLeast, fGreatest);
    // Clamped against the new start, so the selection cannot end before it begins.
    fSelectionEnd = std::clamp(end, fSelectionStart, fGreatest);
    if (redraw)
        Redraw();
}

void Trackbar::MoveTo(int position) {
    position = std::clamp(position, fLeast, fGreatest);
    if (std::exchange(fPosition, position) != position)
        Redraw();
}

int Trackbar::CountAutomaticTicks() const {
    constexpr int64_t kMost = 1 << 30;
    if (!(GetStyle() & TBS_AUTOTICKS) || fFrequency <= 0 || fGreatest == fLeast)
        return 0;
    // Counts ticks strictly between the ends: 0 to 100 by 10 gives 99 / 10 = 9 of them, from 10 to
    // 90. The limit leaves room in an int for the ticks that were set one by one and for the two
    // ends.
    return static_cast<int>(std::min((GetRange() - 1) / fFrequency, kMost));
}

int Trackbar::GetTick(int index) const {
    const int automatic = CountAutomaticTicks();
    if (index < 0 || index >= CountTicks())
        return -1;
    // Automatic ticks come first, and the ones that were set follow in the order of their arrival.
    return index < automatic ? static_cast<int>(fLeast + (int64_t{index} + 1) * fFrequency)
                             : fTicks[index - automatic];
}

// --- Painting ---

void Trackbar::DrawTick(HDC dc, int position) const {
    constexpr int kDistance = 9, kEnd = 13;
    const int place = GetPlace(position);
    const DWORD style = GetStyle();
    // Upright sliders have this side on the left, where TBS_LEFT has the same value as TBS_TOP.
    if (style & (TBS_BOTH | TBS_TOP))
        look::Fill(dc, MakeRect(place, place + 1, kEnd, -kDistance), look::kThumb);
    if (!(style & TBS_TOP) || style & TBS_BOTH)
        look::Fill(dc, MakeRect(place, place + 1, -kDistance, kEnd), look::kThumb);
}

void Trackbar::DrawTicks(HDC dc) const {
    constexpr int kNearest = 5;  // automatic ticks that are closer tell nothing
    if (GetStyle() & TBS_NOTICKS)
        return;
    const int automatic = CountAutomaticTicks();
    const bool showsAll = automatic < GetLength() / kNearest;
    // Starting behind the automatic ticks also keeps the loop short when a huge range has very
    // many of them. On a length of 200, they are left out from 40 on.
    for (int i = showsAll ? 0 : automatic; i < CountTicks(); i++)
        DrawTick(dc, GetTick(i));
    if (showsAll || !fTicks.empty()) {
        DrawTick(dc, fLeast);
        DrawTick(dc, fGreatest);
    }
}

void Trackbar::Draw(HDC dc, const RECT& area) {
    // Read before anything is painted over that pixel.
    const COLORREF background = GetPixel(dc, area.left, area.top);
    const COLORREF color = IsDisabled() ? look::kThumb : look::kAccent;
    const RECT track = GetTrackRect();
    DrawTicks(dc);
    look::Fill(dc, track, look::kQuiet);
    const bool hasSelection = GetStyle() & TBS_ENABLESELRANGE;
    // The coloured part is the selection if the style allows one, and otherwise runs from the
    // least value to the knob.
    const int from = GetPlace(hasSelection ? fSelectionStart : fLeast);
    const int to = GetPlace(hasSelection ? fSelectionEnd : fPosition);
    look::Fill(dc, MakeRect(from, to, kTrack / 2, kTrack - kTrack / 2), color);
    if (!(GetStyle() & TBS_NOTHUMB))
        look::DrawKnob(dc, GetKnobRect(),
                       (fPress == kHeld ? look::kPressed : 0) |
                           (fIsPointedAt ? look::kPointedAt : 0) |
                           (IsDisabled() ? look::kDisabled : 0),
                       background);
    if (HasFocus())
        DrawFocusRect(dc, &area);
}

// --- The person ---

void Trackbar::Tell(int code, int position) const {
    // Just 16 bits are left for the position in the message, while TBM_GETPOS returns all of it.
    // The cast to DWORD keeps a negative LONG from filling the upper half of a 64-bit WPARAM.
    SendMessage(GetListener(), IsUpright() ? WM_VSCROLL : WM_HSCROLL,
                static_cast<DWORD>(MAKELONG(code, position)), reinterpret_cast<LPARAM>(window));
}

void Trackbar::Step(int code) {
    const int64_t position = fPosition;
    // The SB_ codes have the same values as the TB_ codes that a slider is expected to send. The
    // sums are in 64 bits because position and step together may exceed an int. Any code not
    // listed goes to the greatest value.
    const int64_t next = code == SB_LINEUP     ? position - fLine
                         : code == SB_LINEDOWN ? position + fLine
                         : code == SB_PAGEUP   ? position - GetPageSize()
                         : code == SB_PAGEDOWN ? position + GetPageSize()
                         : code == SB_TOP      ? fLeast
                                               : fGreatest;
    MoveTo(static_cast<int>(std::clamp<int64_t>(next, fLeast, fGreatest)));
    // Told even when the knob was already at the end and did not move.
    Tell(code);
}

void Trackbar::PressKey(WPARAM key) {
    switch (key) {
    case VK_LEFT:
    case VK_UP: return Step(SB_LINEUP);
    case VK_RIGHT:
    case VK_DOWN: return Step(SB_LINEDOWN);
    case VK_PRIOR: return Step(SB_PAGEUP);
    case VK_NEXT: return Step(SB_PAGEDOWN);
    case VK_HOME: return Step(SB_TOP);
    case VK_END: return Step(SB_BOTTOM);
    default: return;
    }
}

void Trackbar::Press(POINT place) {
    SetFocus(window);
    SetCapture(window);
    fPointer = Along(place);
    const RECT knob = GetKnobRect();
    if (PtInRect(&knob, place)) {
        fPress = kHeld;
        // The distance between the pointer and the knob's middle is kept during the drag, so the
        // knob does not jump. Gripped at 60 with its middle at 56, a pointer at 80 puts the middle
        // near 76.
        fGrip = fPointer - GetPlace(fPosition);
        Redraw();
        return;
    }
    fPress = kPaging;
    // Runs before the first page is told: should a handler take the capture away, Release then
    // finds the timer and stops it.
    SetTimer(window, 1, kDelay, nullptr);
    PageToPointer();
}

// Until the knob is where the pointer is.
void Trackbar::PageToPointer() {
    const int64_t wanted = FindPosition(fPointer), position = fPosition, page = GetPageSize();
    if (wanted == position)
        return;
    // Goes one page at most and not past the pointer. From 20 with pages of 20, a pointer at 75
    // leads to 40, 60 and 75, after which ticks change and tell nothing.
    MoveTo(static_cast<int>(std::clamp(wanted, position - page, position + page)));
    Tell(wanted < position ? SB_PAGEUP : SB_PAGEDOWN);
}

void Trackbar::DragTo(POINT place) {
    // Kept up to date while paging too, since PageToPointer reads it on the next tick.
    fPointer = Along(place);
    if (fPress != kHeld)
        return;
    const int position = FindPosition(fPointer - fGrip);
    if (position == fPosition)
        return;
    MoveTo(position);
    Tell(SB_THUMBTRACK, position);
}

void Trackbar::Release() {
    // Cleared first, because ReleaseCapture sends WM_CAPTURECHANGED, which calls this method
    // again. The nested call finds kFree and returns, so the end is told once.
    const auto press = std::exchange(fPress, kFree);
    if (press == kFree)
        return;
    KillTimer(window, 1);
    Redraw();
    if (GetCapture() == window)
        ReleaseCapture();
    if (press == kHeld)
        Tell(SB_THUMBPOSITION, fPosition);
    Tell(SB_ENDSCROLL);
}

void Trackbar::PointAt(bool isPointedAt) {
    if (std::exchange(fIsPointedAt, isPointedAt) == isPointedAt)
        return;
    Redraw();
    if (isPointedAt)
        WatchPointer();
}

// --- Messages ---

LRESULT Trackbar::HandleNumbers(UINT message, WPARAM wParam, LPARAM lParam) {
    const int value = static_cast<int>(lParam);
    const bool redraw = wParam != 0;
    switch (message) {
    case TBM_GETPOS: return fPosition;
    case TBM_SETPOS: return MoveTo(value), 0;
    case TBM_GETRANGEMIN: return fLeast;
    case TBM_GETRANGEMAX: return fGreatest;
    case TBM_SETRANGE:
        // Both ends are packed as signed 16-bit numbers here. Larger ranges need the two messages
        // below, which carry a whole int each.
        SetRange(static_cast<SHORT>(LOWORD(lParam)), static_cast<SHORT>(HIWORD(lParam)), redraw);
        return 0;
    case TBM_SETRANGEMIN: return SetRange(value, fGreatest, redraw), 0;
    case TBM_SETRANGEMAX: return SetRange(fLeast, value, redraw), 0;

    case TBM_GETNUMTICS: return GetStyle() & TBS_NOTICKS ? 0 : CountTicks() + 2;  // and the ends
    case TBM_GETTIC: return GetTick(static_cast<int>(wParam));
    case TBM_GETTICPOS: {
        const int index = static_cast<int>(wParam);
        return index >= 0 && index < CountTicks() ? GetPlace(GetTick(index)) : -1;
    }
    case TBM_SETTIC:
        if (value < fLeast || value > fGreatest)
            return FALSE;
        fTicks.push_back(value);
        Redraw();
        return TRUE;
    case TBM_SETTICFREQ:
        fFrequency = static_cast<int>(wParam);
        Redraw();
        return 0;
    case TBM_CLEARTICS:
        fTicks.clear();
        // Automatic ticks are not stored, so a frequency of 0 is what removes them.
        fFrequency = 0;
        if (redraw)
            Redraw();
        return 0;

    case TBM_GETSELSTART: return fSelectionStart;
    case TBM_GETSELEND: return fSelectionEnd;
    case TBM_SETSEL: return Select(LOWORD(lParam), HIWORD(lParam), redraw), 0;
    // A start beyond the end takes the end along: 70 set on a selection of 30 to 50 gives 70 to
    // 70. The next message does the same the other way round.
    case TBM_SETSELSTART: return Select(value, std::max(value, fSelectionEnd), redraw), 0;
    case TBM_SETSELEND: return Select(std::min(value, fSelectionStart), value, redraw), 0;
    case TBM_CLEARSEL: return Select(fLeast, fLeast, redraw), 0;

    case TBM_GETPAGESIZE: return GetPageSize();
    case TBM_SETPAGESIZE: {
        // The size in effect, so a fifth of the range is returned when none was set.
        const int before = GetPageSize();
        fPage = value;
        return before;
    }
    case TBM_GETLINESIZE: return fLine;
    case TBM_SETLINESIZE: return std::exchange(fLine, value);
    case TBM_GETTHUMBRECT: *reinterpret_cast<RECT*>(lParam) = GetKnobRect(); return 0;
    case TBM_GETCHANNELRECT: *reinterpret_cast<RECT*>(lParam) = GetTrackRect(); return 0;
    default: return Control::Handle(message, wParam, lParam);
    }
}

LRESULT Trackbar::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT place = PlaceFrom(lParam);
    switch (message) {
    // Without this, a dialog would use the arrow keys to move the focus.
    case WM_GETDLGCODE: return DLGC_WANTARROWS;
    case WM_SIZE:
    case WM_STYLECHANGED:
    case WM_SETFOCUS:
    case WM_KILLFOCUS: Redraw(); return 0;
    case WM_KEYDOWN: PressKey(wParam); return 0;
    case WM_KEYUP:
        // The codes from VK_PRIOR to VK_DOWN are contiguous and are exactly the keys that PressKey
        // handles.
        if (wParam >= VK_PRIOR && wParam <= VK_DOWN)
            Tell(SB_ENDSCROLL);
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: Press(place); return 0;
    case WM_MOUSEMOVE: {
        const RECT knob = GetKnobRect();
        PointAt(PtInRect(&knob, place));
        DragTo(place);
        return 0;
    }
    case WM_MOUSELEAVE: PointAt(false); return 0;
    case WM_LBUTTONUP:
    // Losing the capture to another window ends a drag just as letting the button go does.
    case WM_CAPTURECHANGED: Release(); return 0;
    // A value should not change because somebody scrolls the form.
    case WM_MOUSEWHEEL:
        if (!HasFocus())
            break;
        Step(static_cast<SHORT>(HIWORD(wParam)) > 0 ? SB_LINEUP : SB_LINEDOWN);
        Tell(SB_ENDSCROLL);
        return 0;
    case WM_TIMER:
        // Replaces the first, longer wait by the shorter interval, as it has the same timer
        // number.
        SetTimer(window, 1, kRepeat, nullptr);
        PageToPointer();
        return 0;
    // What the library passes on after it has told its handlers.
    case WM_HSCROLL:
    case WM_VSCROLL: return 0;
    default: break;
    }
    return HandleNumbers(message, wParam, lParam);
}

}  // namespace

void RegisterTrackbar() {
    RegisterControl("msctls_trackbar32", HandleControl<Trackbar>);
}

}  // namespace platform
