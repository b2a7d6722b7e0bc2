// Rows of tabs above the place of a page. The page itself is a window of the program's.
#include <algorithm>
#include <string>
#include <vector>

#include "commctrl.h"
#include "controls/control.h"
#include "kernel/text.h"

namespace platform {
namespace {

constexpr int kNone = -1;
constexpr int kLine = 1;    // around the page
constexpr int kArrow = 18;  // the width of each of the two that scroll a single row
constexpr int kImageGap = 6;

struct Tab {
    std::string text;
    int image = kNone;
    LPARAM data = 0;
    int row = 0;  // from the page up, while the first row is next to it
    int start = 0, width = 0;
};

class TabControl : public Control {
public:
    using Control::Control;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
    bool CanMove() const override { return false; }

private:
    void Draw(HDC dc, const RECT& area) override;
    void DrawTab(HDC dc, int index);
    void DrawContents(HDC dc, int index, RECT place) const;
    void DrawArrows(HDC dc);

    // --- Tabs ---
    int GetCount() const { return static_cast<int>(fTabs.size()); }
    bool IsTab(int index) const { return index >= 0 && index < GetCount(); }
    bool HasButtons() const { return GetStyle() & TCS_BUTTONS; }
    bool HasOneWidth() const { return GetStyle() & (TCS_FIXEDWIDTH | TCS_OWNERDRAWFIXED); }
    int Insert(int index, const TCITEM& item);
    static void Write(Tab& tab, const TCITEM& item);
    static void Read(const Tab& tab, TCITEM& item);
    LRESULT Delete(int index);
    void Select(int index);
    void Choose(int index);  // as the person does

    // --- Place ---
    void Change();
    void LayOut();
    int MeasureTab(HDC dc, const Tab& tab) const;
    SIZE GetImageSize() const;
    void Fill(size_t first, size_t end, int room);
    int GetAutomaticHeight() const;
    int GetRowHeight() const { return fHeight ? fHeight : GetAutomaticHeight(); }
    int GetStripHeight();
    RECT GetPlace(int index);
    RECT GetArrow(bool isForward) const;
    int Find(POINT place);
    void Scroll(int first);
    void Show(int index);
    void UpdateTips();
    LRESULT SetSize(int width, int height);
    LRESULT AdjustRectangle(bool isLarger, RECT& place);

    // --- The person ---
    void Press(POINT place);
    void Release(POINT place);
    void PointAt(int index);
    void PressKey(WPARAM key);
    void Relay(UINT message, WPARAM wParam, LPARAM lParam) const;
    LRESULT HandleTabs(UINT message, WPARAM wParam, LPARAM lParam);

    std::vector<Tab> fTabs;
    int fSelected = kNone;
    int fPressed = kNone;  // a button that is held
    int fPointedAt = kNone;
    bool fIsLaidOut = false;
    int fRows = 1;
    int fFirst = 0;  // of a single row that is too long
    bool fHasArrows = false;
    int fWidth = 96;  // of all tabs, where they have one width
    int fHeight = 0;  // 0: as the font wants it
    SIZE fPadding{14, 4};
    HIMAGELIST fImages = nullptr;  // not owned
    HWND fTips = nullptr;
    int fTools = 0;  // of ours, which it has: one for each tab
};

// --- Tabs ---

void TabControl::Write(Tab& tab, const TCITEM& item) {
    if (item.mask & TCIF_TEXT)
        tab.text = item.pszText ? item.pszText : "";
    if (item.mask & TCIF_IMAGE)
        tab.image = item.iImage;
    if (item.mask & TCIF_PARAM)
        tab.data = item.lParam;
}

void TabControl::Read(const Tab& tab, TCITEM& item) {
    if (item.mask & TCIF_TEXT && item.pszText && item.cchTextMax > 0)
        CopyWhatFits(tab.text, item.pszText, item.cchTextMax);
    if (item.mask & TCIF_IMAGE)
        item.iImage = tab.image;
    if (item.mask & TCIF_PARAM)
        item.lParam = tab.data;
}

int TabControl::Insert(int index, const TCITEM& item) {
    if (index < 0)
        return kNone;
    index = std::min(index, GetCount());
    Write(*fTabs.emplace(fTabs.begin() + index), item);
    if (fSelected >= index || GetCount() == 1)
        fSelected++;
    Change();
    return index;
}

LRESULT TabControl::Delete(int index) {
    if (!IsTab(index))
        return FALSE;
    fTabs.erase(fTabs.begin() + index);
    if (fSelected == index)
        fSelected = kNone;
    fSelected -= fSelected > index;
    Change();
    return TRUE;
}

void TabControl::Select(int index) {
    const int before = std::exchange(fSelected, index);
    if (before == index)
        return;
    Show(index);
    Redraw();
    if (fRows > 1)
        UpdateTips();
}

void TabControl::Choose(int index) {
    if (!IsTab(index) || index == fSelected || Report(TCN_SELCHANGING) || !IsTab(index))
        return;
    Select(index);
    Report(TCN_SELCHANGE);
}

// --- Place ---

void TabControl::Change() {
    fIsLaidOut = false;
    fPressed = fPointedAt = kNone;
    Redraw();
    if (fTips)
        LayOut();
}

int TabControl::GetAutomaticHeight() const {
    return std::max<int>(MeasureLine(), GetImageSize().cy) + 2 * fPadding.cy + kLine;
}

SIZE TabControl::GetImageSize() const {
    int width = 0, height = 0;
    if (fImages)
        ImageList_GetIconSize(fImages, &width, &height);
    return {width, height};
}

int TabControl::MeasureTab(HDC dc, const Tab& tab) const {
    if (HasOneWidth())
        return fWidth;
    RECT text{};
    if (!tab.text.empty())
        DrawText(dc, tab.text.c_str(), -1, &text, DT_SINGLELINE | DT_CALCRECT);
    int width = 2 * fPadding.cx + text.right;
    if (fImages && tab.image >= 0)
        width += GetImageSize().cx + (tab.text.empty() ? 0 : kImageGap);
    return width;
}

// Gives the tabs of a row the room that is left.
void TabControl::Fill(size_t first, size_t end, int room) {
    const int count = static_cast<int>(end - first);
    for (int i = 0, start = 0; i < count; i++) {
        Tab& tab = fTabs[first + i];
        tab.width += room * (i + 1) / count - room * i / count;
        tab.start = start;
        start += tab.width;
    }
}

void TabControl::LayOut() {
    if (std::exchange(fIsLaidOut, true))
        return;
    RECT area;
    GetClientRect(window, &area);
    const bool mayWrap = GetStyle() & TCS_MULTILINE;
    const HDC dc = GetDC(window);
    const HGDIOBJ before = SelectObject(dc, font ? font : look::GetFont());
    int end = 0;
    size_t first = 0;
    fRows = 1;
    std::vector<std::pair<size_t, int>> rows;  // their first tabs, and the room that is left
    for (size_t i = 0; i < fTabs.size(); i++) {
        Tab& tab = fTabs[i];
        tab.width = MeasureTab(dc, tab);
        if (mayWrap && i > first && end + tab.width > area.right) {
            rows.emplace_back(first, area.right - end);
            first = i;
            end = 0;
            fRows++;
        }
        tab.row = fRows - 1;
        tab.start = end;
        end += tab.width;
    }
    SelectObject(dc, before);
    ReleaseDC(window, dc);

    rows.emplace_back(first, area.right - end);
    if (fRows > 1 && !HasOneWidth() && !(GetStyle() & TCS_RAGGEDRIGHT))
        for (size_t i = 0; i < rows.size(); i++)
            Fill(rows[i].first, i + 1 < rows.size() ? rows[i + 1].first : fTabs.size(),
                 std::max(rows[i].second, 0));
    fHasArrows = !mayWrap && end > area.right;
    fFirst = fHasArrows ? std::min(fFirst, GetCount() - 1) : 0;
    UpdateTips();
}

int TabControl::GetStripHeight() {
    LayOut();
    return fTabs.empty() ? 0 : fRows * GetRowHeight();
}

// The row of the selected tab always lies next to the page.
RECT TabControl::GetPlace(int index) {
    LayOut();
    const Tab& tab = fTabs[index];
    const int front = IsTab(fSelected) ? fTabs[fSelected].row : 0;
    const int above = (tab.row - front + fRows) % fRows;
    const int bottom = (fRows - above) * GetRowHeight();
    const int start = tab.start - fTabs[fFirst].start;
    return {start, bottom - GetRowHeight(), start + tab.width, bottom};
}

RECT TabControl::GetArrow(bool isForward) const {
    RECT area;
    GetClientRect(window, &area);
    const int left = area.right - (isForward ? kArrow : 2 * kArrow);
    return {left, 0, left + kArrow, GetRowHeight() - kLine};
}

int TabControl::Find(POINT place) {
    LayOut();
    if (fHasArrows && place.x >= GetArrow(false).left)
        return kNone;
    for (int i = 0; i < GetCount(); i++)
        if (const RECT tab = GetPlace(i); PtInRect(&tab, place))
            return i;
    return kNone;
}

void TabControl::Scroll(int first) {
    first = std::clamp(first, 0, std::max(GetCount() - 1, 0));
    if (std::exchange(fFirst, first) == first)
        return;
    Redraw();
    UpdateTips();
}

void TabControl::Show(int index) {
    LayOut();
    if (!fHasArrows || !IsTab(index))
        return;
    if (index < fFirst)
        return Scroll(index);
    const int end = GetArrow(false).left;
    int first = fFirst;
    while (first < index && fTabs[index].start + fTabs[index].width - fTabs[first].start > end)
        first++;
    Scroll(first);
}

// A tool tip for the whole control has no tools of ours.
void TabControl::UpdateTips() {
    if (!fTips || !(GetStyle() & TCS_TOOLTIPS))
        return;
    TOOLINFO tool{};
    tool.cbSize = sizeof tool;
    tool.hwnd = window;
    tool.lpszText = LPSTR_TEXTCALLBACK;
    auto send = [&](UINT message) {
        return SendMessage(fTips, message, 0, reinterpret_cast<LPARAM>(&tool));
    };
    for (int i = 0; i < std::max(fTools, GetCount()); i++) {
        tool.uId = i;
        tool.rect = IsTab(i) ? GetPlace(i) : RECT{};
        send(!IsTab(i) ? TTM_DELTOOL : i < fTools ? TTM_NEWTOOLRECT : TTM_ADDTOOL);
    }
    fTools = GetCount();
}

LRESULT TabControl::SetSize(int width, int height) {
    const LRESULT before = static_cast<DWORD>(MAKELONG(fWidth, GetRowHeight()));
    fWidth = width;
    // Putting back the height that was there leaves it to the font.
    fHeight = height == GetAutomaticHeight() ? 0 : height;
    Change();
    return before;
}

LRESULT TabControl::AdjustRectangle(bool isLarger, RECT& place) {
    const int sign = isLarger ? 1 : -1;
    InflateRect(&place, sign * kLine, sign * kLine);
    place.top -= sign * GetStripHeight();
    return 0;
}

// --- Painting ---

void TabControl::DrawContents(HDC dc, int index, RECT place) const {
    const Tab& tab = fTabs[index];
    const look::State state = IsDisabled() ? look::kDisabled : 0;
    RECT text{};
    if (!tab.text.empty())
        DrawText(dc, tab.text.c_str(), -1, &text, DT_SINGLELINE | DT_CALCRECT);
    const bool hasImage = fImages && tab.image >= 0;
    const SIZE image = hasImage ? GetImageSize() : SIZE{};
    const int gap = hasImage && text.right ? kImageGap : 0;
    const bool isLeft = GetStyle() & (TCS_FORCEICONLEFT | TCS_FORCELABELLEFT);
    const LONG width = image.cx + gap + text.right;
    const LONG room = place.right - place.left;
    place.left +=
        isLeft ? std::min<LONG>(fPadding.cx, room) : std::max<LONG>((room - width) / 2, 0);
    if (hasImage)
        ImageList_Draw(fImages, tab.image, dc, place.left,
                       (place.top + place.bottom - image.cy) / 2, ILD_TRANSPARENT);
    place.left += image.cx + gap;
    look::DrawLabel(dc, tab.text.c_str(), place, DT_SINGLELINE | DT_VCENTER, state);
}

void TabControl::DrawTab(HDC dc, int index) {
    const bool isSelected = index == fSelected, isPointedAt = index == fPointedAt;
    RECT place = GetPlace(index);
    if (HasButtons()) {
        InflateRect(&place, -1, -1);
        look::DrawButton(dc, place,
                         (isSelected || index == fPressed ? look::kPressed : 0) |
                             (isPointedAt ? look::kPointedAt : 0) |
                             (IsDisabled() ? look::kDisabled : 0),
                         GetPixel(dc, place.left, place.top));
    } else if (isSelected) {
        // The tab's sides go on in the line around the page.
        look::Fill(dc, {place.left, place.top, place.left + kLine, place.bottom}, look::kFieldLine);
        look::Fill(dc, {place.right - kLine, place.top, place.right, place.bottom},
                   look::kFieldLine);
        look::Fill(dc, {place.left, place.top, place.right, place.top + 2},
                   IsDisabled() ? look::kFieldLine : look::kAccent);
    } else if (isPointedAt) {
        look::Fill(dc, {place.left + 1, place.top + 2, place.right - 1, place.bottom},
                   look::kPointed);
    }
    if (GetStyle() & TCS_OWNERDRAWFIXED)
        return HaveDrawn(dc, ODT_TAB, index, index == fSelected ? ODS_SELECTED : 0, place,
                         static_cast<ULONG_PTR>(fTabs[index].data));
    const COLORREF color = GetTextColor(dc);
    if (isPointedAt || HasButtons())
        SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
    else if (!isSelected && color == GetSysColor(COLOR_BTNTEXT))
        SetTextColor(dc, look::kSecondaryText);
    DrawContents(dc, index, place);
    SetTextColor(dc, color);
    if (isSelected && HasFocus()) {
        InflateRect(&place, -4, -3);
        place.top += HasButtons() ? 0 : 1;
        DrawFocusRect(dc, &place);
    }
}

void TabControl::DrawArrows(HDC dc) {
    for (bool isForward : {false, true}) {
        const RECT arrow = GetArrow(isForward);
        const bool isOff = IsDisabled() || (isForward ? fFirst == GetCount() - 1 : fFirst == 0);
        look::Fill(dc, arrow, GetSysColor(COLOR_BTNFACE));
        look::DrawMark(dc, arrow, isForward ? look::Mark::Right : look::Mark::Left,
                       isOff ? look::kThumb : look::kSecondaryText, GetSysColor(COLOR_BTNFACE));
    }
}

// The page has the control's own colours, the strip of tabs shows what is around it.
void TabControl::Draw(HDC dc, const RECT& area) {
    const int height = GetStripHeight();
    const COLORREF own = GetTextColor(dc), background = GetBkColor(dc);
    const RECT strip{area.left, area.top, area.right, area.top + height};
    const HWND parent = GetParent(window);
    const auto around = reinterpret_cast<HBRUSH>(SendMessage(
        parent, WM_CTLCOLORDLG, reinterpret_cast<WPARAM>(dc), reinterpret_cast<LPARAM>(parent)));
    FillRect(dc, &strip, around ? around : GetSysColorBrush(COLOR_BTNFACE));
    SetBkMode(dc, TRANSPARENT);
    if (!HasButtons())
        look::Frame(dc, {area.left, strip.bottom, area.right, area.bottom}, look::kFieldLine);
    for (int i = fFirst; i < GetCount(); i++)
        if (i != fSelected)
            DrawTab(dc, i);
    if (IsTab(fSelected) && fSelected >= fFirst) {
        RECT tab = GetPlace(fSelected);
        if (!HasButtons()) {
            tab.bottom += kLine;
            const HBRUSH page = CreateSolidBrush(background);
            InflateRect(&tab, -kLine, 0);
            FillRect(dc, &tab, page);
            DeleteObject(page);
        }
        SetTextColor(dc, own);
        DrawTab(dc, fSelected);
    }
    if (fHasArrows)
        DrawArrows(dc);
}

// --- The person ---

void TabControl::Press(POINT place) {
    LayOut();
    if (fHasArrows && place.y < GetStripHeight() && place.x >= GetArrow(false).left)
        return Scroll(fFirst + (place.x >= GetArrow(true).left ? 1 : -1));
    const int index = Find(place);
    if (index == kNone)
        return;
    const DWORD style = GetStyle();
    if (!(style & TCS_FOCUSNEVER) && (style & TCS_FOCUSONBUTTONDOWN || index == fSelected))
        SetFocus(window);
    if (!HasButtons())
        return Choose(index);
    fPressed = index;
    SetCapture(window);
    Redraw();
}

void TabControl::Release(POINT place) {
    const int pressed = std::exchange(fPressed, kNone);
    if (pressed == kNone)
        return;
    Redraw();
    if (GetCapture() == window)
        ReleaseCapture();
    if (Find(place) == pressed)
        Choose(pressed);
}

void TabControl::PointAt(int index) {
    if (std::exchange(fPointedAt, index) == index)
        return;
    Redraw();
    if (index != kNone)
        WatchPointer();
}

void TabControl::PressKey(WPARAM key) {
    auto findInRow = [&](int step) {
        if (!IsTab(fSelected))
            return kNone;
        const RECT place = GetPlace(fSelected);
        return Find({(place.left + place.right) / 2, place.top + step * GetRowHeight()});
    };
    switch (key) {
    case VK_LEFT: return Choose(fSelected - 1);
    case VK_RIGHT: return Choose(fSelected + 1);
    case VK_UP: return Choose(findInRow(-1));
    case VK_DOWN: return Choose(findInRow(1));
    case VK_HOME: return Choose(0);
    case VK_END: return Choose(GetCount() - 1);
    default: return;
    }
}

void TabControl::Relay(UINT message, WPARAM wParam, LPARAM lParam) const {
    if (!fTips || message < WM_MOUSEFIRST || message > WM_MOUSELAST)
        return;
    MSG relayed{};
    relayed.hwnd = window;
    relayed.message = message;
    relayed.wParam = wParam;
    relayed.lParam = lParam;
    SendMessage(fTips, TTM_RELAYEVENT, 0, reinterpret_cast<LPARAM>(&relayed));
}

// --- Messages ---

LRESULT TabControl::HandleTabs(UINT message, WPARAM wParam, LPARAM lParam) {
    const int index = static_cast<int>(wParam);
    switch (message) {
    case TCM_GETITEMCOUNT: return GetCount();
    case TCM_INSERTITEM: return Insert(index, *reinterpret_cast<const TCITEM*>(lParam));
    case TCM_DELETEITEM: return Delete(index);
    case TCM_DELETEALLITEMS:
        fTabs.clear();
        fSelected = kNone;
        fFirst = 0;
        Change();
        return TRUE;
    case TCM_GETITEM:
        if (!IsTab(index))
            return FALSE;
        Read(fTabs[index], *reinterpret_cast<TCITEM*>(lParam));
        return TRUE;
    case TCM_SETITEM:
        if (!IsTab(index))
            return FALSE;
        Write(fTabs[index], *reinterpret_cast<const TCITEM*>(lParam));
        Change();
        return TRUE;
    case TCM_GETCURSEL: return fSelected;
    case TCM_SETCURSEL: {
        const int before = fSelected;
        if (!IsTab(index))
            return kNone;
        Select(index);
        return before;
    }
    case TCM_GETITEMRECT:
        if (!IsTab(index))
            return FALSE;
        *reinterpret_cast<RECT*>(lParam) = GetPlace(index);
        return TRUE;
    case TCM_HITTEST: {
        auto& hit = *reinterpret_cast<TCHITTESTINFO*>(lParam);
        const int found = Find(hit.pt);
        hit.flags = found == kNone ? TCHT_NOWHERE : TCHT_ONITEM;
        return found;
    }
    case TCM_ADJUSTRECT: return AdjustRectangle(wParam, *reinterpret_cast<RECT*>(lParam));
    case TCM_SETITEMSIZE: return SetSize(LOWORD(lParam), HIWORD(lParam));
    case TCM_SETPADDING:
        fPadding = {LOWORD(lParam), HIWORD(lParam)};
        Change();
        return 0;
    case TCM_GETROWCOUNT: return LayOut(), fRows;
    case TCM_GETIMAGELIST: return reinterpret_cast<LRESULT>(fImages);
    case TCM_SETIMAGELIST: {
        const HIMAGELIST before = std::exchange(fImages, reinterpret_cast<HIMAGELIST>(lParam));
        Change();
        return reinterpret_cast<LRESULT>(before);
    }
    case TCM_GETTOOLTIPS: return reinterpret_cast<LRESULT>(fTips);
    case TCM_SETTOOLTIPS:
        fTips = reinterpret_cast<HWND>(wParam);
        fTools = 0;
        UpdateTips();
        return 0;
    default: return Control::Handle(message, wParam, lParam);
    }
}

LRESULT TabControl::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT place = PlaceFrom(lParam);
    Relay(message, wParam, lParam);
    switch (message) {
    case WM_CREATE:
        if (GetStyle() & TCS_TOOLTIPS)
            fTips = CreateWindowEx(0, "tooltips_class32", nullptr, TTS_ALWAYSTIP, 0, 0, 0, 0,
                                   window, nullptr, nullptr, nullptr);
        return 0;
    case WM_GETDLGCODE: return DLGC_WANTARROWS;
    case WM_NCHITTEST: {
        // Controls beside this one may lie on its page, beneath it in their order.
        POINT inside = place;
        ScreenToClient(window, &inside);
        if (inside.y >= GetStripHeight())
            return HTTRANSPARENT;
        break;
    }
    case WM_SIZE:
    case WM_STYLECHANGED: Change(); return 0;
    case WM_SETFONT:
        Control::Handle(message, wParam, lParam);
        Change();
        return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS: Redraw(); return 0;
    case WM_KEYDOWN: PressKey(wParam); return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: Press(place); return 0;
    case WM_LBUTTONUP: Release(place); return 0;
    case WM_CAPTURECHANGED:
        fPressed = kNone;
        Redraw();
        return 0;
    case WM_MOUSEMOVE: PointAt(Find(place)); return 0;
    case WM_MOUSELEAVE: PointAt(kNone); return 0;
    default: break;
    }
    return HandleTabs(message, wParam, lParam);
}

}  // namespace

void RegisterTabControl() {
    RegisterControl("SysTabControl32", HandleControl<TabControl>);
}

}  // namespace platform
