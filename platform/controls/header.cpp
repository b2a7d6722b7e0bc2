#include "controls/header.h"

#include <algorithm>
#include <cstdlib>

#include "commctrl.h"
#include "controls/control.h"
#include "kernel/text.h"

namespace platform {

void Headings::Insert(int index, Heading heading) {
    // A new heading stands before the one whose number it takes.
    const auto before = std::ranges::find(fOrder, index);
    const auto place = before - fOrder.begin();
    for (int& each : fOrder)
        each += each >= index;
    fOrder.insert(fOrder.begin() + place, index);
    fHeadings.insert(fHeadings.begin() + index, std::move(heading));
}

void Headings::Remove(int index) {
    std::erase(fOrder, index);
    for (int& each : fOrder)
        each -= each > index;
    fHeadings.erase(fHeadings.begin() + index);
}

void Headings::Move(int index, int place) {
    std::erase(fOrder, index);
    fOrder.insert(fOrder.begin() + place, index);
}

int Headings::GetLeft(int index) const {
    int left = 0;
    for (int each : fOrder) {
        if (each == index)
            break;
        left += fHeadings[each].width;
    }
    return left;
}

int Headings::GetWidth() const {
    int width = 0;
    for (const Heading& heading : fHeadings)
        width += heading.width;
    return width;
}

int Headings::Find(int x) const {
    if (x < 0)
        return -1;
    for (int each : fOrder) {
        x -= fHeadings[each].width;
        if (x < 0)
            return each;
    }
    return -1;
}

namespace {

constexpr int kNone = -1;
constexpr int kMargin = 5;
constexpr int kLeastHeight = 22;

class Header : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    const std::shared_ptr<Headings> headings = std::make_shared<Headings>();

private:
    void Draw(HDC dc, const RECT& area) override;
    void DrawHeading(HDC dc, int index, RECT place);
    void DrawTitle(HDC dc, const Heading& heading, RECT place, COLORREF face) const;

    int Insert(int index, const HDITEM& item);
    bool Delete(int index);
    bool Get(int index, HDITEM& item) const;
    bool Set(int index, const HDITEM& item);
    static void Fill(Heading& heading, const HDITEM& item);
    LRESULT Tell(UINT code, int index, HDITEM* item = nullptr) const;
    LRESULT TellWidth(UINT code, int index) const;

    int FindDivider(int x) const;
    int Find(POINT place, UINT& flags) const;
    void Press(int x);
    void Move(POINT place);
    void Size(int x);
    void Release();
    void GiveUp();  // an action, and leaves things as they were
    int FindGap(int x) const;
    bool HasButtons() const { return GetStyle() & HDS_BUTTONS; }

    // What the pointer does with a heading.
    enum class Action { None, Press, Size, Move };
    std::pair<Action, int> LetGo();  // what was done, and the heading
    Action fAction = Action::None;
    int fHeld = kNone;
    int fStart = 0;  // where the pointer was, and the width then
    int fWidth = 0;
    bool fIsInside = false;  // whether a release would be a click
    int fGap = 0;            // where a moved heading would go
    int fPointedAt = kNone;
};

// --- Items ---

void Header::Fill(Heading& heading, const HDITEM& item) {
    if (item.mask & HDI_WIDTH)
        heading.width = std::max(item.cxy, 0);
    if (item.mask & HDI_TEXT)
        heading.title = item.pszText ? item.pszText : "";
    if (item.mask & HDI_FORMAT)
        heading.format = item.fmt;
    if (item.mask & HDI_BITMAP)
        heading.bitmap = item.hbm;
    if (item.mask & HDI_LPARAM)
        heading.data = item.lParam;
}

int Header::Insert(int index, const HDITEM& item) {
    if (index < 0)
        return kNone;
    index = std::min(index, headings->GetCount());
    Heading heading;
    if (item.mask & HDI_TEXT)
        heading.format |= HDF_STRING;
    if (item.mask & HDI_BITMAP && item.hbm)
        heading.format |= HDF_BITMAP;
    Fill(heading, item);
    GiveUp();
    headings->Insert(index, std::move(heading));
    Redraw();
    return index;
}

bool Header::Delete(int index) {
    if (!headings->Has(index))
        return false;
    GiveUp();
    fPointedAt = kNone;
    headings->Remove(index);
    Redraw();
    return true;
}

bool Header::Get(int index, HDITEM& item) const {
    if (!headings->Has(index))
        return false;
    const Heading& heading = (*headings)[index];
    if (item.mask & HDI_WIDTH)
        item.cxy = heading.width;
    if (item.mask & HDI_TEXT && item.pszText && item.cchTextMax > 0)
        CopyWhatFits(heading.title, item.pszText, item.cchTextMax);
    if (item.mask & HDI_FORMAT)
        item.fmt = heading.format;
    if (item.mask & HDI_BITMAP)
        item.hbm = heading.bitmap;
    if (item.mask & HDI_LPARAM)
        item.lParam = heading.data;
    return true;
}

bool Header::Set(int index, const HDITEM& item) {
    HDITEM change = item;
    if (!headings->Has(index) || Tell(HDN_ITEMCHANGING, index, &change) || !headings->Has(index))
        return false;
    Fill((*headings)[index], change);
    Redraw();
    Tell(HDN_ITEMCHANGED, index, &change);
    return true;
}

LRESULT Header::Tell(UINT code, int index, HDITEM* item) const {
    NMHEADER record{{}, index, 0, item};
    return Report(code, record.hdr);
}

LRESULT Header::TellWidth(UINT code, int index) const {
    HDITEM item{};
    item.mask = HDI_WIDTH;
    item.cxy = (*headings)[index].width;
    return Tell(code, index, &item);
}

// --- Place ---

// Right beside a divider the hidden headings behind it can be widened again.
int Header::FindDivider(int x) const {
    constexpr int kReach = 4;
    int found = kNone, right = 0;
    for (int index : headings->GetOrder()) {
        const int width = (*headings)[index].width;
        right += width;
        const bool isLeft = x < right && right - x <= std::min(kReach, std::max(width / 3, 1));
        if ((isLeft && width) || (x >= right && x - right < kReach))
            found = index;
    }
    return found;
}

int Header::Find(POINT place, UINT& flags) const {
    RECT area;
    GetClientRect(window, &area);
    flags = (place.x < 0 ? HHT_TOLEFT : 0) | (place.x >= area.right ? HHT_TORIGHT : 0) |
            (place.y < 0 ? HHT_ABOVE : 0) | (place.y >= area.bottom ? HHT_BELOW : 0);
    if (flags)
        return kNone;
    if (const int divider = FindDivider(place.x); divider != kNone) {
        flags = (*headings)[divider].width ? HHT_ONDIVIDER : HHT_ONDIVOPEN;
        return divider;
    }
    const int found = headings->Find(place.x);
    flags = found == kNone ? HHT_NOWHERE : HHT_ONHEADER;
    return found;
}

// Where in the order a heading would stand that is dropped at a place.
int Header::FindGap(int x) const {
    int gap = 0, left = 0;
    for (int index : headings->GetOrder()) {
        const int width = (*headings)[index].width;
        if (x < left + width / 2)
            break;
        left += width;
        gap++;
    }
    return gap;
}

// --- Painting ---

void Header::DrawTitle(HDC dc, const Heading& heading, RECT place, COLORREF face) const {
    InflateRect(&place, -kMargin, 0);
    const int side = heading.format & HDF_JUSTIFYMASK;
    constexpr int kArrow = 12;
    if (heading.format & (HDF_SORTUP | HDF_SORTDOWN) && place.right - place.left > kArrow) {
        RECT arrow = place;
        if (side == HDF_RIGHT)
            place.left = arrow.right = arrow.left + kArrow;
        else
            place.right = arrow.left = arrow.right - kArrow;
        const look::Mark mark = heading.format & HDF_SORTUP ? look::Mark::Up : look::Mark::Down;
        look::DrawMark(dc, arrow, mark, look::kGlyph, face);
    }
    if (heading.format & HDF_BITMAP && heading.bitmap) {
        BITMAP bitmap{};
        GetObject(heading.bitmap, sizeof bitmap, &bitmap);
        const int rest = place.right - place.left - bitmap.bmWidth;
        const int x = heading.format & HDF_STRING || rest < 0 ? place.left
                      : side & HDF_CENTER                     ? place.left + rest / 2
                      : side == HDF_RIGHT                     ? place.left + rest
                                                              : place.left;
        const HDC memory = CreateCompatibleDC(dc);
        const HGDIOBJ before = SelectObject(memory, heading.bitmap);
        BitBlt(dc, x, (place.top + place.bottom - bitmap.bmHeight) / 2,
               std::min<int>(bitmap.bmWidth, place.right - x), bitmap.bmHeight, memory, 0, 0,
               SRCCOPY);
        SelectObject(memory, before);
        DeleteDC(memory);
        place.left += bitmap.bmWidth + kMargin;
    }
    if (heading.format & HDF_STRING && place.left < place.right)
        look::DrawLabel(dc, heading.title.c_str(), place,
                        DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS |
                            (side & HDF_CENTER   ? DT_CENTER
                             : side == HDF_RIGHT ? DT_RIGHT
                                                 : 0),
                        IsDisabled() ? look::kDisabled : 0);
}

void Header::DrawHeading(HDC dc, int index, RECT place) {
    const bool isHeld = fHeld == index && (fAction == Action::Move || fIsInside);
    COLORREF face = GetSysColor(COLOR_BTNFACE);
    if (HasButtons() && !IsDisabled()) {
        if (isHeld && fAction != Action::Size)
            face = look::kPressedFace;
        else if (fPointedAt == index && fAction == Action::None)
            face = look::kPointed;
        look::Fill(dc, place, face);
    }
    const RECT divider{place.right - 1, place.top + 4, place.right, place.bottom - 4};
    look::Fill(dc, divider, look::kFieldLine);
    place.right--;
    const Heading& heading = (*headings)[index];
    const bool isPressed = isHeld && fAction == Action::Press;
    if (heading.format & HDF_OWNERDRAW)
        HaveDrawn(dc, ODT_HEADER, index, isPressed ? ODS_SELECTED : 0, place,
                  static_cast<ULONG_PTR>(heading.data));
    else
        DrawTitle(dc, heading, place, face);
}

// A header looks the same everywhere, above white lists as on dark forms.
void Header::Draw(HDC dc, const RECT& area) {
    look::Fill(dc, area, GetSysColor(COLOR_BTNFACE));
    SetTextColor(dc, look::kSecondaryText);
    look::Fill(dc, {area.left, area.bottom - 1, area.right, area.bottom}, look::kFieldLine);
    const std::vector<int> order = headings->GetOrder();
    int left = 0;
    for (int index : order) {
        // An owner that draws a heading may change them all.
        if (!headings->Has(index))
            break;
        const int width = (*headings)[index].width;
        if (width && left < area.right)
            DrawHeading(dc, index, {left, area.top, left + width, area.bottom - 1});
        left += width;
    }
    if (fAction != Action::Move)
        return;
    int gap = 0;
    for (int i = 0; i < fGap && i < static_cast<int>(order.size()); i++)
        gap += (*headings)[order[i]].width;
    const int x = std::max(gap - 1, 0);
    look::Fill(dc, {x, area.top, x + 2, area.bottom}, look::kAccent);
}

// --- The pointer ---

void Header::Press(int x) {
    GiveUp();
    fStart = x;
    const int divider = FindDivider(x);
    if (divider != kNone) {
        if (TellWidth(HDN_BEGINTRACK, divider) || !headings->Has(divider))
            return;
        fAction = Action::Size;
        fWidth = (*headings)[divider].width;
    } else {
        fAction = Action::Press;
    }
    fHeld = divider != kNone ? divider : headings->Find(x);
    fIsInside = true;
    SetCapture(window);
    Redraw();
}

void Header::Size(int x) {
    Heading& heading = (*headings)[fHeld];
    const int width = std::max(fWidth + x - fStart, 0);
    if (std::exchange(heading.width, width) == width)
        return;
    Redraw();
    if (TellWidth(HDN_TRACK, fHeld))
        Release();
}

void Header::Move(POINT place) {
    RECT area;
    GetClientRect(window, &area);
    switch (fAction) {
    case Action::Size: return Size(place.x);
    case Action::Press:
        if (GetStyle() & HDS_DRAGDROP && fHeld != kNone &&
            std::abs(place.x - fStart) >= GetSystemMetrics(SM_CXDRAG)) {
            fAction = Action::Move;
            return Move(place);
        }
        if (const bool isInside = PtInRect(&area, place) && headings->Find(place.x) == fHeld;
            std::exchange(fIsInside, isInside) != isInside)
            Redraw();
        return;
    case Action::Move:
        if (const int gap = FindGap(place.x); std::exchange(fGap, gap) != gap)
            Redraw();
        return;
    case Action::None: break;
    }
    UINT flags;
    const int found = Find(place, flags);
    const int pointedAt = flags == HHT_ONHEADER ? found : kNone;
    if (std::exchange(fPointedAt, pointedAt) == pointedAt)
        return;
    WatchPointer();
    Redraw();
}

std::pair<Header::Action, int> Header::LetGo() {
    const std::pair done(std::exchange(fAction, Action::None), std::exchange(fHeld, kNone));
    if (done.first == Action::None)
        return done;
    if (GetCapture() == window)
        ReleaseCapture();
    Redraw();
    return done;
}

void Header::Release() {
    const auto [action, held] = LetGo();
    if (action == Action::Press && fIsInside) {
        if (held == kNone)
            Report(NM_CLICK);
        else if (HasButtons())
            Tell(HDN_ITEMCLICK, held);
    } else if (action == Action::Size) {
        // To the outside the width changes once, and may be refused.
        HDITEM item{};
        item.mask = HDI_WIDTH;
        item.cxy = std::exchange((*headings)[held].width, fWidth);
        Tell(HDN_ENDTRACK, held, &item);
        if (item.cxy != fWidth)
            Set(held, item);
    } else if (action == Action::Move) {
        const auto& order = headings->GetOrder();
        const auto from = static_cast<int>(std::ranges::find(order, held) - order.begin());
        const int to = fGap > from ? fGap - 1 : fGap;
        if (to == from)
            return;
        headings->Move(held, to);
        HDITEM item{};  // none of its fields is another one
        Tell(HDN_ITEMCHANGED, held, &item);
    }
}

void Header::GiveUp() {
    const auto [action, held] = LetGo();
    if (action == Action::Size) {
        (*headings)[held].width = fWidth;
        TellWidth(HDN_ENDTRACK, held);
    }
}

// --- Messages ---

LRESULT Header::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT place = PlaceFrom(lParam);
    const int index = static_cast<int>(wParam);
    switch (message) {
    case HDM_GETITEMCOUNT: return headings->GetCount();
    case HDM_INSERTITEM: return Insert(index, *reinterpret_cast<const HDITEM*>(lParam));
    case HDM_DELETEITEM: return Delete(index);
    case HDM_GETITEM: return Get(index, *reinterpret_cast<HDITEM*>(lParam));
    case HDM_SETITEM: return Set(index, *reinterpret_cast<const HDITEM*>(lParam));
    case HDM_HITTEST: {
        auto& test = *reinterpret_cast<HDHITTESTINFO*>(lParam);
        return test.iItem = Find(test.pt, test.flags);
    }
    case HDM_LAYOUT: {
        auto& layout = *reinterpret_cast<HDLAYOUT*>(lParam);
        RECT& area = *layout.prc;
        constexpr int kRoom = 9;
        const int height =
            GetStyle() & HDS_HIDDEN ? 0 : std::max(MeasureLine() + kRoom, kLeastHeight);
        *layout.pwpos = {window,
                         nullptr,
                         area.left,
                         area.top,
                         area.right - area.left,
                         height,
                         SWP_NOZORDER | SWP_NOACTIVATE};
        area.top += height;
        return TRUE;
    }
    case WM_SETCURSOR: {
        if (LOWORD(lParam) != HTCLIENT)
            break;
        POINT pointer;
        GetCursorPos(&pointer);
        ScreenToClient(window, &pointer);
        if (FindDivider(pointer.x) == kNone)
            break;
        SetCursor(LoadCursor(nullptr, IDC_SIZEWE));
        return TRUE;
    }
    case WM_LBUTTONDBLCLK: {
        UINT flags;
        const int found = Find(place, flags);
        if (flags & (HHT_ONDIVIDER | HHT_ONDIVOPEN))
            return Tell(HDN_DIVIDERDBLCLICK, found), 0;
        if (found == kNone)
            Report(NM_DBLCLK);
        else if (HasButtons())
            Tell(HDN_ITEMDBLCLICK, found);
        // A double click is also two clicks.
        return IsWindow(window) ? (Press(place.x), 0) : 0;
    }
    case WM_LBUTTONDOWN: return Press(place.x), 0;
    case WM_MOUSEMOVE: return Move(place), 0;
    case WM_LBUTTONUP:
        // Filters may have taken the last move.
        Move(place);
        return Release(), 0;
    case WM_CAPTURECHANGED: return GiveUp(), 0;
    case WM_MOUSELEAVE:
        fPointedAt = kNone;
        Redraw();
        return 0;
    case WM_RBUTTONUP: Report(NM_RCLICK); break;
    default: break;
    }
    return Control::Handle(message, wParam, lParam);
}

}  // namespace

std::shared_ptr<Headings> GetHeadings(HWND header) {
    const Ref<Window> window = FindWindowOf(header);
    auto* control = window ? dynamic_cast<Header*>(FindControl(*window)) : nullptr;
    return control ? control->headings : nullptr;
}

void RegisterHeader() {
    RegisterControl("SysHeader32", HandleControl<Header>);
}

}  // namespace platform
