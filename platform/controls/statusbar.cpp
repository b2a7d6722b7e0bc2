// The bar along the bottom of a window, which sizes itself to it. Its parts show short texts; in
// simple mode one text stands in place of them all.
#include <algorithm>

#include "commctrl.h"
#include "controls/control.h"
#include "kernel/text.h"

namespace platform {
namespace {

constexpr int kMargin = 9;  // from the left end of a part to its text
// Side of the square in the lower right corner where the mouse sizes the parent.
constexpr int kGripSize = 16;

// Parts live in a vector and the simple text beside it, so switching the mode loses neither.
// FitParent sets place and height whenever the parent's size, the font or the least height may
// have changed.
class StatusBar : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    struct Part {
        std::string text;
        // The SBT_ flags, kept in the high byte of the word as they arrive.
        WPARAM type = 0;
        int right = -1;  // to the end
    };

    void Draw(HDC dc, const RECT& area) override;
    void DrawPart(HDC dc, RECT area, int number);

    // SB_SIMPLEID names the simple part, and a number past the last gives null. The pointer holds
    // only until SetParts resizes the vector.
    Part* Find(WPARAM number) {
        return number == SB_SIMPLEID    ? &fSimple
               : number < fParts.size() ? &fParts[number]
                                        : nullptr;
    }
    RECT GetPlace(size_t number) const;
    bool SetParts(size_t count, const int* edges);
    bool SetText(WPARAM wanted, const char* text);
    void FitParent();
    bool HasGrip() const;

    // Never empty, as SetParts refuses a count of 0; the window text messages rely on it when they
    // read fParts[0].
    std::vector<Part> fParts{1};
    Part fSimple;
    bool fIsSimple = false;
    int fLeastHeight = 0;
};

// A part begins where the one before it ends. In a width of 300, edges of 100 and -1 give 0 to 100
// and 100 to 300. An edge left of its predecessor gives an empty part, not a reversed one. The top
// row is left to the line that Draw puts there.
RECT StatusBar::GetPlace(size_t number) const {
    RECT area;
    GetClientRect(window, &area);
    auto edge = [&](size_t part) -> LONG {
        const int right = fParts[part].right;
        return right < 0 ? area.right : std::min<LONG>(right, area.right);
    };
    const LONG left = number ? edge(number - 1) : 0;
    return {left, 1, std::max(edge(number), left), area.bottom};
}

bool StatusBar::SetParts(size_t count, const int* edges) {
    // Part numbers must stay below SB_SIMPLEID, or Find would return the simple part for one of
    // them.
    if (!count || count >= SB_SIMPLEID)
        return false;
    // Parts that remain keep their text and type; new ones start empty.
    fParts.resize(count);
    for (size_t i = 0; i < count; i++)
        fParts[i].right = edges[i];
    Redraw();
    return true;
}

bool StatusBar::SetText(WPARAM wanted, const char* text) {
    // The low byte is the part and the high byte its type: 0x0201 sets part 1 with type 0x0200.
    Part* part = Find(LOBYTE(wanted));
    if (!part)
        return false;
    part->text = text ? text : "";
    part->type = wanted & 0xFF00;
    // Redraws only if the changed part is on show: the simple one in simple mode, any other
    // outside it.
    if (fIsSimple == (part == &fSimple))
        Redraw();
    return true;
}

void StatusBar::FitParent() {
    constexpr int kRoom = 9;  // around a line of text, the line above included
    RECT area;
    if (GetStyle() & CCS_NORESIZE || !GetClientRect(GetParent(window), &area))
        return;
    // A line of 14 gives 23, and a least height of 30 raises that to 30.
    const int height = std::max(MeasureLine() + kRoom, fLeastHeight);
    SetWindowPos(window, nullptr, 0, area.bottom - height, area.right, height,
                 SWP_NOZORDER | SWP_NOACTIVATE);
}

// Whether the window around it can be sized in its corner.
bool StatusBar::HasGrip() const {
    const auto style = static_cast<DWORD>(GetWindowLong(GetParent(window), GWL_STYLE));
    return GetStyle() & SBARS_SIZEGRIP && style & WS_THICKFRAME && !(style & WS_MAXIMIZE);
}

// --- Painting ---

void StatusBar::DrawPart(HDC dc, RECT area, int number) {
    // Find must not give null here; Draw passes SB_SIMPLEID or a number it has just checked
    // against the size.
    const Part& part = *Find(number);
    if (part.type & SBT_POPOUT) {
        look::Fill(dc, area, GetSysColor(COLOR_BTNHIGHLIGHT));
        look::Frame(dc, area, look::kFieldLine);
    }
    if (part.type & SBT_OWNERDRAW) {
        // The handler may set new texts or parts while it draws, so it gets a copy that outlasts
        // such a change.
        const std::string own = part.text;
        return HaveDrawn(dc, 0, number, 0, area, reinterpret_cast<ULONG_PTR>(own.c_str()));
    }
    area.left += kMargin;
    area.right -= kMargin;
    std::string_view text = part.text;
    // Tabs split the text into left, middle and right: "a\tb\tc" shows one letter at each place,
    // and a single leading tab centres the rest. The last piece keeps any further tabs.
    for (UINT place : {DT_LEFT, DT_CENTER, DT_RIGHT}) {
        const size_t end = place == DT_RIGHT ? text.npos : text.find('\t');
        const std::string shown(text.substr(0, end));
        look::DrawLabel(dc, shown.c_str(), area, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | place,
                        0);
        if (end == text.npos)
            return;
        text.remove_prefix(end + 1);
    }
}

void StatusBar::Draw(HDC dc, const RECT& area) {
    look::Fill(dc, {0, 0, area.right, 1}, look::kFieldLine);
    if (fIsSimple) {
        DrawPart(dc, {0, 1, area.right, area.bottom}, SB_SIMPLEID);
    } else {
        for (size_t i = 0; i < fParts.size(); i++) {
            const RECT place = GetPlace(i);
            // The place is worked out before the handler runs, and the size is compared again
            // before fParts[i] is read, as the part may be gone by then.
            DrawPart(dc, place, static_cast<int>(i));
            // Handlers that draw a part may have changed them all.
            if (i + 1 < fParts.size() && !(fParts[i].type & (SBT_NOBORDERS | SBT_POPOUT)))
                look::Fill(dc, {place.right - 1, 5, place.right, area.bottom - 4},
                           look::kFieldLine);
        }
    }
    if (HasGrip())
        look::DrawSizeGrip(dc, area);
}

// --- Messages ---

LRESULT StatusBar::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_CREATE:
        // The window's name becomes the text of the first part, just as WM_SETTEXT does later.
        SetText(0, reinterpret_cast<const CREATESTRUCT*>(lParam)->lpszName);
        FitParent();
        return 0;
    case WM_SIZE:
        // The size in the message is ignored and the parent measured instead. If this changes the
        // bar's own size, the message comes once more, and then the size already fits.
        FitParent();
        Redraw();
        return 0;
    case WM_SETFONT:
        // The new font has to be in place before FitParent measures a line of it.
        Control::Handle(message, wParam, lParam);
        FitParent();
        return 0;
    case WM_NCHITTEST: {
        POINT place = PlaceFrom(lParam);
        RECT area;
        GetClientRect(window, &area);
        ScreenToClient(window, &place);
        const bool isOnGrip =
            place.x >= area.right - kGripSize && place.y >= area.bottom - kGripSize;
        return isOnGrip && HasGrip() ? HTBOTTOMRIGHT : HTCLIENT;
    }
    case WM_NCLBUTTONDOWN:
        if (wParam != HTBOTTOMRIGHT)
            break;
        // The parent gets the press as if on its own corner, so its default handling starts the
        // sizing.
        SendMessage(GetParent(window), message, wParam, lParam);
        return 0;
    case WM_SETTEXT: return SetText(0, reinterpret_cast<const char*>(lParam));
    case WM_GETTEXTLENGTH: return static_cast<LRESULT>(fParts[0].text.size());
    case WM_GETTEXT:
        return static_cast<LRESULT>(
            CopyWhatFits(fParts[0].text, reinterpret_cast<char*>(lParam), wParam));
    case SB_SETTEXT: return SetText(wParam, reinterpret_cast<const char*>(lParam));
    case SB_GETTEXT:
    case SB_GETTEXTLENGTH: {
        const Part* part = Find(wParam);
        if (!part)
            return 0;
        // Copies the closing zero too, so the buffer needs one character more than
        // SB_GETTEXTLENGTH reports.
        if (message == SB_GETTEXT)
            std::copy_n(part->text.c_str(), part->text.size() + 1, reinterpret_cast<char*>(lParam));
        // Length in the low word, type in the high one: 5 characters of type 0x0200 give
        // 0x02000005.
        return MAKELONG(part->text.size(), part->type);
    }
    case SB_SETPARTS: return SetParts(wParam, reinterpret_cast<const int*>(lParam));
    case SB_GETPARTS:
        // Fills no more than the caller has room for but returns the full count, so a wParam of 0
        // just asks how many parts there are.
        for (size_t i = 0; i < std::min(wParam, fParts.size()); i++)
            reinterpret_cast<int*>(lParam)[i] = fParts[i].right;
        return static_cast<LRESULT>(fParts.size());
    case SB_SETMINHEIGHT:
        fLeastHeight = static_cast<int>(wParam);
        FitParent();
        return 0;
    case SB_SIMPLE:
        fIsSimple = wParam;
        Redraw();
        return TRUE;
    case SB_GETRECT:
        // This also refuses SB_SIMPLEID, which is greater than any count SetParts accepts.
        if (wParam >= fParts.size())
            return FALSE;
        *reinterpret_cast<RECT*>(lParam) = GetPlace(wParam);
        return TRUE;
    default: break;
    }
    return Control::Handle(message, wParam, lParam);
}

}  // namespace

void RegisterStatusBar() {
    RegisterControl("msctls_statusbar32", HandleControl<StatusBar>);
}

}  // namespace platform
