// Lists of texts or of what their program draws. A combo box has one too, in a window of the
// desktop that never gets the focus.
#include <cstring>

#include "controls/blocks.h"
#include "controls/control.h"
#include "controls/itemtexts.h"
#include "kernel/localedata.h"
#include "kernel/text.h"
#include "user/messages/queue.h"

namespace platform {
namespace {

constexpr int kNone = -1;

struct ListItem {
    std::string text;
    SortKey key;
    ULONG_PTR data = 0;
    int height = 0;  // of its own, in lists of different heights
    bool isSelected = false;
};

class ListBox : public Control {
public:
    explicit ListBox(HWND window, bool isOfCombo = false)
        : Control(window), fIsOfCombo(isOfCombo) {}
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
    void Adapt(DWORD formerStyle, Control& replaced) override;

private:
    void Draw(HDC dc, const RECT& area) override;
    void DrawItem(HDC dc, int index, const RECT& place);
    void DrawContents(HDC dc, const std::string& text, const RECT& place) const;
    void HaveDrawn(HDC dc, int index, const RECT& place);
    UINT GetColorMessage() const override {
        return IsDisabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLORLISTBOX;
    }

    // --- What it is ---
    // To programs the items of a combo box are those of the whole.
    HWND GetWhole() const { return fCombo ? fCombo : window; }
    UINT GetKind() const { return fCombo ? ODT_COMBOBOX : ODT_LISTBOX; }
    HWND GetListener() const override { return fCombo ? fCombo : GetParent(window); }
    bool IsPopup() const { return GetStyle() & WS_POPUP; }
    bool IsMultiple() const { return GetStyle() & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL); }
    bool IsExtended() const { return GetStyle() & LBS_EXTENDEDSEL; }
    bool HasColumns() const { return GetStyle() & LBS_MULTICOLUMN; }
    bool IsDrawnByProgram() const {
        return GetStyle() & (LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE);
    }
    bool HasHeights() const { return GetStyle() & LBS_OWNERDRAWVARIABLE && !HasColumns(); }
    bool HasTexts() const { return !IsDrawnByProgram() || GetStyle() & LBS_HASSTRINGS; }

    // --- Items ---
    bool IsItem(int index) const { return index >= 0 && index < fItems.GetCount(); }
    void Create(const CREATESTRUCT& record);
    int AskForHeight(int index, ULONG_PTR data) const;
    LRESULT Add(LPARAM content);
    LRESULT Insert(int index, LPARAM content, SortKey key = {});
    bool ComesAfter(const ListItem& item, int index, ULONG_PTR data) const;
    LRESULT Delete(int index);
    void TellDeletion(int index);
    void Reset();
    LRESULT CopyText(int index, char* buffer);
    int Find(int after, LPARAM content, bool isExact);
    void Change();

    // --- Selection ---
    bool IsSelected(int index) {
        return IsMultiple() ? fItems[index].isSelected : index == fSelected;
    }
    void Select(int index);  // only this one, or none
    void SelectRange(int first, int last, bool isSelected, bool onlyThese);
    void SetCaret(int index);
    LRESULT CopySelection(int most, int* indexes);
    void Tell(int code) const {
        if (fCombo || GetStyle() & LBS_NOTIFY)
            Notify(code);
    }

    // --- Place ---
    void Measure();
    int GetHeight(int index) { return HasHeights() ? fItems[index].height : fItemHeight; }
    SIZE GetSize() const;
    int GetRows() const { return std::max(1, static_cast<int>(GetSize().cy) / fItemHeight); }
    int GetColumnWidth() const { return fColumnWidth ? fColumnWidth : 90; }
    int GetPage();  // the items that are seen whole
    int GetLastTop();
    int GetTopFor(int last);  // where a page begins that ends with an item
    RECT GetPlace(int index);
    int FindItem(POINT place, bool& isOutside);
    void ScrollTo(int top, int left);
    void Show(int index);
    void UpdateBars();
    void FitHeight();
    void Scroll(int bar, int code);

    // --- The person ---
    void PressKey(WPARAM key);
    void MoveTo(int index, bool withShift = false, bool withControl = false);
    void PressSpace();
    void Type(char character);
    bool AskForItem(UINT message, WPARAM key);
    void Press(POINT place, bool isSecond);
    void DragTo(POINT place);
    void Release(POINT place);
    bool HandlePopup(UINT message, POINT place);
    void PressBeside(UINT message, POINT place);

    LRESULT HandleItems(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandleSelection(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandlePlaces(UINT message, WPARAM wParam, LPARAM lParam);

    const bool fIsOfCombo;
    HWND fCombo = nullptr;
    Blocks<ListItem> fItems;
    int fSelected = kNone;  // where only one can be
    int fCaret = kNone;     // what the keys move
    int fAnchor = kNone;    // where a range began
    LCID fOrder = GetSystemDefaultLCID();

    int fTextHeight = 13, fItemHeight = 18;
    int fTop = 0, fLeft = 0;  // the first visible item, and pixels
    int fExtent = 0, fColumnWidth = 0;
    std::vector<int> fTabs;  // in pixels
    DWORD fBars = 0;         // those that hide while there is nothing to scroll, too
    bool fAreBarsOld = false;
    bool fIsFitting = false;

    TypedLetters fTyped;
    bool fIsHeld = false;    // by the pointer
    bool fIsSecond = false;  // the second press of a double click
    bool fSelects = true;    // what dragging does to the items on its way
    bool fIsScrolling = false;
};

// --- Items ---

void ListBox::Create(const CREATESTRUCT& record) {
    if (fIsOfCombo)
        fCombo = static_cast<HWND>(record.lpCreateParams);
    fBars = GetStyle() & (WS_VSCROLL | WS_HSCROLL);
    Measure();
    if (GetStyle() & LBS_OWNERDRAWFIXED)
        fItemHeight = AskForHeight(0, 0);
    UpdateBars();
}

void ListBox::Adapt(DWORD formerStyle, Control& replaced) {
    const auto& made = static_cast<const ListBox&>(replaced);
    const DWORD added = GetStyle() & ~formerStyle, changed = GetStyle() ^ formerStyle;
    // Bars that hid aren't in the former style.
    fBars = made.fBars | (fBars & ~formerStyle);
    if (changed & (LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE))
        fItemHeight = made.fItemHeight;
    if (added & LBS_SORT)
        for (int i = 0; i < fItems.GetCount(); i++)
            fItems[i].key = MakeSortKey(fItems[i].text, fOrder);
    const bool wasMultiple = formerStyle & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL);
    if (IsMultiple() && !wasMultiple && IsItem(fSelected))
        fItems[fSelected].isSelected = true;
    Control::Adapt(formerStyle, replaced);
}

int ListBox::AskForHeight(int index, ULONG_PTR data) const {
    const HWND whole = GetWhole();
    const UINT id = GetDlgCtrlID(whole);
    MEASUREITEMSTRUCT measure{
        GetKind(), id, static_cast<UINT>(index), 0, static_cast<UINT>(fItemHeight), data};
    SendMessage(GetParent(whole), WM_MEASUREITEM, id, reinterpret_cast<LPARAM>(&measure));
    return std::max(1, static_cast<int>(measure.itemHeight));
}

void ListBox::Change() {
    if (!std::exchange(fAreBarsOld, true))
        Redraw();
}

bool ListBox::ComesAfter(const ListItem& item, int index, ULONG_PTR data) const {
    const HWND whole = GetWhole();
    const UINT id = GetDlgCtrlID(whole);
    COMPAREITEMSTRUCT compare{
        GetKind(), id,    whole, static_cast<UINT>(kNone), data, static_cast<UINT>(index),
        item.data, fOrder};
    return SendMessage(GetParent(whole), WM_COMPAREITEM, id, reinterpret_cast<LPARAM>(&compare)) <
           0;
}

LRESULT ListBox::Add(LPARAM content) {
    if (!(GetStyle() & LBS_SORT))
        return Insert(fItems.GetCount(), content);
    if (!HasTexts())
        return Insert(fItems.FindPlace([&](const ListItem& item) {
            return ComesAfter(item, kNone, static_cast<ULONG_PTR>(content));
        }),
                      content);
    auto* text = reinterpret_cast<const char*>(content);
    SortKey key = MakeSortKey(text ? text : "", fOrder);
    const int place = fItems.FindPlace([&](const ListItem& item) { return item.key > key; });
    return Insert(place, content, std::move(key));
}

LRESULT ListBox::Insert(int index, LPARAM content, SortKey key) {
    if (index == kNone)
        index = fItems.GetCount();
    if (index < 0 || index > fItems.GetCount())
        return LB_ERR;
    ListItem item;
    if (HasTexts()) {
        if (auto* text = reinterpret_cast<const char*>(content))
            item.text = text;
        // A program may put items anywhere and have others sorted in.
        item.key = key.IsEmpty() && GetStyle() & LBS_SORT ? MakeSortKey(item.text, fOrder)
                                                          : std::move(key);
    } else {
        item.data = static_cast<ULONG_PTR>(content);
    }
    const ULONG_PTR data = item.data;
    item.height = fItemHeight;
    fItems.Insert(index, std::move(item));
    for (int* each : {&fSelected, &fCaret, &fAnchor})
        *each += *each >= index;
    if (HasHeights()) {
        const int height = AskForHeight(index, data);
        if (IsItem(index))
            fItems[index].height = height;
    }
    Change();
    return index;
}

// Programs keep records behind the items that they draw.
void ListBox::TellDeletion(int index) {
    if (!IsDrawnByProgram())
        return;
    const HWND whole = GetWhole();
    const UINT id = GetDlgCtrlID(whole);
    DELETEITEMSTRUCT deleted{GetKind(), id, static_cast<UINT>(index), whole, fItems[index].data};
    SendMessage(GetParent(whole), WM_DELETEITEM, id, reinterpret_cast<LPARAM>(&deleted));
}

LRESULT ListBox::Delete(int index) {
    if (!IsItem(index))
        return LB_ERR;
    TellDeletion(index);
    if (!IsItem(index))
        return LB_ERR;
    fItems.Remove(index);
    if (fSelected == index)
        fSelected = kNone;
    for (int* each : {&fSelected, &fCaret, &fAnchor})
        *each -= *each > index;
    const int last = fItems.GetCount() - 1;
    fCaret = std::min(fCaret, last);
    fAnchor = std::min(fAnchor, last);
    Change();
    return fItems.GetCount();
}

void ListBox::Reset() {
    for (int i = fItems.GetCount(); i-- > 0;)
        if (IsItem(i))
            TellDeletion(i);
    fItems.Clear();
    fSelected = fCaret = fAnchor = kNone;
    fTop = fLeft = 0;
    Change();
}

LRESULT ListBox::CopyText(int index, char* buffer) {
    if (!IsItem(index))
        return LB_ERR;
    const ListItem& item = fItems[index];
    if (!HasTexts()) {
        if (buffer)
            std::memcpy(buffer, &item.data, sizeof item.data);
        return sizeof item.data;
    }
    if (buffer)
        std::memcpy(buffer, item.text.c_str(), item.text.size() + 1);
    return static_cast<LRESULT>(item.text.size());
}

// Goes round from behind an item, to that item itself at last.
int ListBox::Find(int after, LPARAM content, bool isExact) {
    const int count = fItems.GetCount();
    const bool hasTexts = HasTexts();
    auto* text = reinterpret_cast<const char*>(content);
    const std::u16string wanted = hasTexts && text ? Folded(text) : std::u16string();
    const int start = after >= 0 && after < count ? after + 1 : 0;
    for (int i = 0; i < count; i++) {
        const int index = (start + i) % count;
        const ListItem& item = fItems[index];
        if (!hasTexts) {
            if (item.data == static_cast<ULONG_PTR>(content))
                return index;
            continue;
        }
        const std::u16string found = Folded(item.text);
        if (isExact ? found == wanted : found.starts_with(wanted))
            return index;
    }
    return LB_ERR;
}

// --- Selection ---

void ListBox::Select(int index) {
    if (IsMultiple())
        return SelectRange(index, index, true, true);
    if (std::exchange(fSelected, index) != index)
        Redraw();
    fAnchor = index;
    SetCaret(index);
}

void ListBox::SelectRange(int first, int last, bool isSelected, bool onlyThese) {
    if (first > last)
        std::swap(first, last);
    const int start = onlyThese ? 0 : std::max(first, 0);
    const int end = onlyThese ? fItems.GetCount() - 1 : std::min(last, fItems.GetCount() - 1);
    for (int i = start; i <= end; i++)
        fItems[i].isSelected = (i >= first && i <= last) == isSelected;
    Redraw();
}

void ListBox::SetCaret(int index) {
    if (std::exchange(fCaret, index) != index)
        Redraw();
    if (IsItem(index))
        Show(index);
}

LRESULT ListBox::CopySelection(int most, int* indexes) {
    if (!IsMultiple())
        return LB_ERR;
    int found = 0;
    for (int i = 0; i < fItems.GetCount() && found < most; i++)
        if (fItems[i].isSelected) {
            if (indexes)
                indexes[found] = i;
            found++;
        }
    return found;
}

// --- Place ---

void ListBox::Measure() {
    constexpr int kRoom = 5;
    fTextHeight = MeasureLine();
    if (!IsDrawnByProgram())
        fItemHeight = fTextHeight + kRoom;
}

SIZE ListBox::GetSize() const {
    RECT area;
    GetClientRect(window, &area);
    return {area.right, area.bottom};
}

int ListBox::GetTopFor(int last) {
    if (HasColumns()) {
        const int columns = std::max(1, static_cast<int>(GetSize().cx) / GetColumnWidth());
        return std::max(0, last / GetRows() - columns + 1) * GetRows();
    }
    if (!HasHeights())
        return std::max(0, last - GetRows() + 1);
    int top = last;
    for (int room = GetSize().cy - (IsItem(last) ? GetHeight(last) : 0); top > 0; top--) {
        room -= GetHeight(top - 1);
        if (room < 0)
            break;
    }
    return std::max(top, 0);
}

int ListBox::GetLastTop() {
    return GetTopFor(fItems.GetCount() - 1);
}

int ListBox::GetPage() {
    if (HasColumns())
        return GetRows() * std::max(1, static_cast<int>(GetSize().cx) / GetColumnWidth());
    if (!HasHeights())
        return GetRows();
    int count = 0;
    for (int room = GetSize().cy; fTop + count < fItems.GetCount(); count++) {
        room -= GetHeight(fTop + count);
        if (room < 0)
            break;
    }
    return std::max(count, 1);
}

RECT ListBox::GetPlace(int index) {
    const SIZE size = GetSize();
    if (HasColumns()) {
        const int x = (index / GetRows() - fTop / GetRows()) * GetColumnWidth();
        const int y = index % GetRows() * fItemHeight;
        return {x, y, x + GetColumnWidth(), y + fItemHeight};
    }
    int y = 0;
    if (HasHeights()) {
        for (int i = fTop; i < index; i++)
            y += GetHeight(i);
        for (int i = index; i < fTop; i++)
            y -= GetHeight(i);
    } else {
        y = (index - fTop) * fItemHeight;
    }
    return {-fLeft, y, std::max<int>(size.cx, fExtent - fLeft), y + GetHeight(index)};
}

// The nearest item.
int ListBox::FindItem(POINT place, bool& isOutside) {
    const SIZE size = GetSize();
    const int count = fItems.GetCount();
    isOutside = place.x < 0 || place.y < 0 || place.x >= size.cx || place.y >= size.cy;
    place.y = std::clamp<int>(place.y, 0, std::max<int>(size.cy - 1, 0));
    int index = fTop;
    if (HasColumns()) {
        const int x = std::clamp<int>(place.x, 0, std::max<int>(size.cx - 1, 0));
        index +=
            x / GetColumnWidth() * GetRows() + std::min<int>(place.y / fItemHeight, GetRows() - 1);
    } else if (HasHeights()) {
        for (int y = place.y; index < count && y >= GetHeight(index); index++)
            y -= GetHeight(index);
    } else {
        index += place.y / fItemHeight;
    }
    return std::min(index, count - 1);
}

void ListBox::ScrollTo(int top, int left) {
    top = std::clamp(top, 0, GetLastTop());
    if (HasColumns())
        top -= top % GetRows();
    left = std::clamp(left, 0, std::max(0, fExtent - static_cast<int>(GetSize().cx)));
    if (top == fTop && left == fLeft)
        return;
    fTop = top;
    fLeft = left;
    UpdateBars();
    Redraw();
}

void ListBox::Show(int index) {
    const int last = GetTopFor(index);
    if (index < fTop)
        ScrollTo(index, fLeft);
    else if (fTop < last)
        ScrollTo(last, fLeft);
}

void ListBox::UpdateBars() {
    fAreBarsOld = false;
    if (fIsFitting)
        return;
    fIsFitting = true;
    fTop = std::clamp(fTop, 0, GetLastTop());
    const UINT stays = GetStyle() & LBS_DISABLENOSCROLL ? SIF_DISABLENOSCROLL : 0;
    auto set = [&](int bar, int size, int page, int position) {
        SCROLLINFO info{sizeof info,
                        SIF_RANGE | SIF_PAGE | SIF_POS | stays,
                        0,
                        std::max(size - 1, 0),
                        static_cast<UINT>(std::max(page, 1)),
                        position,
                        0};
        SetScrollInfo(window, bar, &info, true);
    };
    const int count = fItems.GetCount();
    if (HasColumns()) {
        if (fBars & WS_HSCROLL)
            set(SB_HORZ, (count + GetRows() - 1) / GetRows(), GetPage() / GetRows(),
                fTop / GetRows());
    } else {
        if (fBars & WS_HSCROLL)
            set(SB_HORZ, fExtent, GetSize().cx, fLeft);
        if (fBars & WS_VSCROLL)
            set(SB_VERT, count, std::min(GetPage(), count - GetLastTop()), fTop);
    }
    fIsFitting = false;
}

// A list of whole rows, unless the program wants its very height.
void ListBox::FitHeight() {
    const int rest = GetSize().cy % fItemHeight;
    if (GetStyle() & LBS_NOINTEGRALHEIGHT || HasHeights() || fIsFitting || !rest ||
        GetSize().cy < fItemHeight)
        return;
    RECT frame;
    GetWindowRect(window, &frame);
    fIsFitting = true;
    SetWindowPos(window, nullptr, 0, 0, frame.right - frame.left, frame.bottom - frame.top - rest,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    fIsFitting = false;
}

void ListBox::Scroll(int bar, int code) {
    const bool byItems = bar == SB_VERT || HasColumns();
    const int rows = HasColumns() ? GetRows() : 1;
    const std::optional<int> position =
        FindScrolled(bar, code, byItems ? fTop / rows : fLeft, byItems ? 1 : fTextHeight);
    if (!position)
        return;
    if (byItems)
        ScrollTo(*position * rows, fLeft);
    else
        ScrollTo(fTop, *position);
}

// --- Painting ---

void ListBox::DrawContents(HDC dc, const std::string& text, const RECT& place) const {
    constexpr int kMargin = 4;
    const int y = (place.top + place.bottom - fTextHeight) / 2;
    int x = place.left + kMargin;
    size_t start = 0;
    while (GetStyle() & LBS_USETABSTOPS) {
        const size_t tab = text.find('\t', start);
        if (tab == std::string::npos)
            break;
        const int length = static_cast<int>(tab - start);
        TextOut(dc, x, y, text.data() + start, length);
        SIZE size{};
        GetTextExtentPoint32(dc, text.data() + start, length, &size);
        const int end = x - place.left - kMargin + size.cx;
        // Behind the last stop, and without any, they come in equal distances.
        const int distance = fTabs.size() == 1 ? fTabs[0] : 8 * LOWORD(GetDialogBaseUnits());
        auto next = std::ranges::find_if(fTabs, [&](int stop) { return stop > end; });
        const int stop = next != fTabs.end() ? *next : (end / distance + 1) * distance;
        x = place.left + kMargin + stop;
        start = tab + 1;
    }
    TextOut(dc, x, y, text.data() + start, static_cast<int>(text.size() - start));
}

void ListBox::HaveDrawn(HDC dc, int index, const RECT& place) {
    const HWND whole = GetWhole();
    const UINT id = GetDlgCtrlID(whole);
    const bool hasFocus = HasFocus() || IsPopup();
    const UINT state = (IsSelected(index) ? ODS_SELECTED : 0) |
                       (hasFocus && index == fCaret ? ODS_FOCUS : 0) |
                       (IsDisabled() ? ODS_DISABLED : 0);
    DRAWITEMSTRUCT draw{GetKind(), id,    static_cast<UINT>(index), ODA_DRAWENTIRE, state, whole,
                        dc,        place, fItems[index].data};
    const int saved = SaveDC(dc);
    SendMessage(GetParent(whole), WM_DRAWITEM, id, reinterpret_cast<LPARAM>(&draw));
    RestoreDC(dc, saved);
}

void ListBox::DrawItem(HDC dc, int index, const RECT& place) {
    const bool isSelected = IsSelected(index) && !(GetStyle() & LBS_NOSEL);
    // The list of a combo box is used while the focus is in its field.
    const bool hasFocus = HasFocus() || IsPopup() || (fCombo && IsChild(fCombo, GetFocus()));
    const COLORREF color = GetTextColor(dc);
    if (isSelected)
        look::Fill(dc, place, hasFocus ? GetSysColor(COLOR_HIGHLIGHT) : look::kQuiet);
    SetTextColor(dc, IsDisabled()             ? GetSysColor(COLOR_GRAYTEXT)
                     : isSelected && hasFocus ? GetSysColor(COLOR_HIGHLIGHTTEXT)
                                              : color);
    DrawContents(dc, fItems[index].text, place);
    SetTextColor(dc, color);
    // A single selection shows the place of the keys by itself.
    if (HasFocus() && index == fCaret && (IsMultiple() || !isSelected))
        DrawFocusRect(dc, &place);
}

void ListBox::Draw(HDC dc, const RECT& area) {
    RECT clip, shown;
    GetClipBox(dc, &clip);
    for (int index = fTop; IsItem(index); index++) {
        const RECT place = GetPlace(index);
        if (HasColumns() ? place.left >= area.right : place.top >= area.bottom)
            break;
        if (!IntersectRect(&shown, &place, &clip))
            continue;
        if (IsDrawnByProgram())
            HaveDrawn(dc, index, place);
        else
            DrawItem(dc, index, place);
    }
}

// --- The person ---

// Programs may choose the item for a key.
bool ListBox::AskForItem(UINT message, WPARAM key) {
    if (!(GetStyle() & LBS_WANTKEYBOARDINPUT))
        return false;
    const LRESULT answer =
        SendMessage(GetListener(), message, static_cast<DWORD>(MAKELONG(key, fCaret)),
                    reinterpret_cast<LPARAM>(window));
    if (answer >= 0 && IsItem(static_cast<int>(answer)))
        MoveTo(static_cast<int>(answer));
    return answer != -1;
}

// Moves the caret as a key does, and the selection with it.
void ListBox::MoveTo(int index, bool withShift, bool withControl) {
    if (!fItems.GetCount())
        return;
    index = std::clamp(index, 0, fItems.GetCount() - 1);
    if (!IsMultiple()) {
        const bool isNew = index != fSelected;
        Select(index);
        if (isNew)
            Tell(LBN_SELCHANGE);
        return;
    }
    if (!IsExtended() || (withControl && !withShift))
        return SetCaret(index);
    if (!withShift || fAnchor == kNone)
        fAnchor = withShift && fCaret != kNone ? fCaret : index;
    SelectRange(fAnchor, index, true, true);
    SetCaret(index);
    Tell(LBN_SELCHANGE);
}

void ListBox::PressSpace() {
    if (!IsMultiple() || !IsItem(fCaret))
        return;
    const bool isSelected =
        IsExtended() && GetKeyState(VK_CONTROL) >= 0 ? true : !fItems[fCaret].isSelected;
    SelectRange(fCaret, fCaret, isSelected, IsExtended() && GetKeyState(VK_CONTROL) >= 0);
    fAnchor = fCaret;
    Tell(LBN_SELCHANGE);
}

void ListBox::PressKey(WPARAM key) {
    if (AskForItem(WM_VKEYTOITEM, key))
        return;
    const int caret = fCaret, page = std::max(GetPage() - 1, 1);
    const bool isSideways = key == VK_LEFT || key == VK_RIGHT;
    if (isSideways && !HasColumns() && GetStyle() & WS_HSCROLL)
        return Scroll(SB_HORZ, key == VK_LEFT ? SB_LINEUP : SB_LINEDOWN);
    const int step = isSideways && HasColumns() ? GetRows() : 1;
    auto moveTo = [&](int index) {
        MoveTo(index, GetKeyState(VK_SHIFT) < 0, GetKeyState(VK_CONTROL) < 0);
    };
    switch (key) {
    case VK_UP:
    case VK_LEFT: return caret - step >= 0 || step == 1 ? moveTo(caret - step) : void();
    case VK_DOWN:
    case VK_RIGHT:
        return caret + step < fItems.GetCount() || step == 1 ? moveTo(caret + step) : void();
    // To the end of the page first, then by pages.
    case VK_PRIOR: return moveTo(caret > fTop ? fTop : caret - page);
    case VK_NEXT: {
        const int last = fTop + GetPage() - 1;
        return moveTo(caret < last ? last : caret + page);
    }
    case VK_HOME: return moveTo(0);
    case VK_END: return moveTo(fItems.GetCount() - 1);
    case VK_SPACE: return PressSpace();
    default: return;
    }
}

void ListBox::Type(char character) {
    constexpr char kAll = 1;
    if (character == kAll && IsMultiple()) {
        SelectRange(0, fItems.GetCount() - 1, true, true);
        return Tell(LBN_SELCHANGE);
    }
    if (!HasTexts()) {
        if (static_cast<BYTE>(character) >= ' ')
            AskForItem(WM_CHARTOITEM, static_cast<BYTE>(character));
        return;
    }
    fTyped.Add(character, [&](const std::string& beginning, bool goesOn) {
        const int after = goesOn ? fCaret : fCaret - 1;
        const int found = Find(after, reinterpret_cast<LPARAM>(beginning.c_str()), false);
        if (found != LB_ERR)
            MoveTo(found);
        return found != LB_ERR;
    });
}

void ListBox::Press(POINT place, bool isSecond) {
    const HWND wanted = GetWhole();
    if (!IsPopup() && GetFocus() != wanted && !IsChild(wanted, GetFocus()))
        SetFocus(wanted);
    bool isOutside;
    const int index = FindItem(place, isOutside);
    if (!IsItem(index) || GetStyle() & LBS_NOSEL)
        return;
    // Beneath the last item there is nothing.
    if (const RECT area = GetPlace(index); !PtInRect(&area, place))
        return;
    fIsHeld = true;
    // The first one counts for nothing when the program has chosen another item since.
    fIsSecond = isSecond && (IsMultiple() || index == fSelected);
    SetCapture(window);
    const bool withShift = GetKeyState(VK_SHIFT) < 0, withControl = GetKeyState(VK_CONTROL) < 0;
    fSelects = true;
    if (!IsMultiple())
        return Select(index);
    if (IsExtended() && withShift && IsItem(fAnchor)) {
        SelectRange(fAnchor, index, true, !withControl);
    } else {
        fAnchor = index;
        const bool toggles = withControl || !IsExtended();
        fSelects = !toggles || !fItems[index].isSelected;
        SelectRange(index, index, fSelects, !toggles);
    }
    SetCaret(index);
}

void ListBox::DragTo(POINT place) {
    constexpr UINT kPace = 50;
    bool isOutside;
    int index = FindItem(place, isOutside);
    const SIZE size = GetSize();
    const int step = HasColumns() ? 0 : place.y < 0 ? -1 : place.y >= size.cy;
    // The list goes on while the pointer is held above or below it.
    if (step) {
        SetTimer(window, 1, kPace, nullptr);
        index = step < 0 ? fTop - 1 : fTop + GetPage();
    } else {
        KillTimer(window, 1);
    }
    if (!fItems.GetCount())
        return;
    index = std::clamp(index, 0, fItems.GetCount() - 1);
    if (index == fCaret)
        return;
    if (!IsMultiple())
        return Select(index);
    if (IsExtended()) {
        SelectRange(fAnchor, index, fSelects, fSelects && GetKeyState(VK_CONTROL) >= 0);
        SetCaret(index);
    }
}

void ListBox::Release(POINT) {
    if (!std::exchange(fIsHeld, false))
        return;
    KillTimer(window, 1);
    if (GetCapture() == window)
        ReleaseCapture();
    Tell(fIsSecond ? LBN_DBLCLK : LBN_SELCHANGE);
}

// A press beside an open list closes it, and is for whatever lies there.
void ListBox::PressBeside(UINT message, POINT place) {
    const LPARAM where = MAKELONG(place.x, place.y);
    const LRESULT part = SendMessage(window, WM_NCHITTEST, 0, where);
    if (part == HTVSCROLL || part == HTHSCROLL) {
        fIsScrolling = true;
        SendMessage(window, WM_NCLBUTTONDOWN, part, where);
        fIsScrolling = false;
        if (IsWindowVisible(window))
            SetCapture(window);
        return;
    }
    RECT frame, field;
    GetWindowRect(window, &frame);
    GetWindowRect(fCombo, &field);
    if (PtInRect(&frame, place))
        return;
    Notify(LBN_SELCANCEL);
    if (PtInRect(&field, place))
        return;
    const PointerButton button = message == WM_RBUTTONDOWN   ? PointerButton::Right
                                 : message == WM_MBUTTONDOWN ? PointerButton::Middle
                                                             : PointerButton::Left;
    CurrentQueue().GetInput()->PutBack(
        {ButtonChange{button, true}, place, static_cast<DWORD>(GetMessageTime())});
}

// While a combo box is open its list gets all that the pointer does.
bool ListBox::HandlePopup(UINT message, POINT place) {
    bool isOutside;
    const int index = FindItem(place, isOutside);
    switch (message) {
    case WM_MOUSEMOVE:
        if (!isOutside && IsItem(index))
            Select(index);
        return true;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_MBUTTONDOWN:
        if (isOutside) {
            ClientToScreen(window, &place);
            PressBeside(message, place);
        } else if (IsItem(index)) {
            Select(index);
        }
        return true;
    case WM_LBUTTONUP:
        if (!isOutside && IsItem(index))
            Notify(LBN_SELCHANGE);
        return true;
    case WM_CAPTURECHANGED:
        if (!fIsScrolling)
            Notify(LBN_SELCANCEL);
        return true;
    default: return false;
    }
}

// --- Messages ---

LRESULT ListBox::HandleItems(UINT message, WPARAM wParam, LPARAM lParam) {
    const int index = static_cast<int>(wParam);
    switch (message) {
    case LB_ADDSTRING: return Add(lParam);
    case LB_INSERTSTRING: return Insert(index, lParam);
    case LB_DELETESTRING: return Delete(index);
    case LB_RESETCONTENT: return Reset(), 0;
    case LB_GETCOUNT: return fItems.GetCount();
    case LB_GETTEXT: return CopyText(index, reinterpret_cast<char*>(lParam));
    case LB_GETTEXTLEN: return CopyText(index, nullptr);
    case LB_FINDSTRING:
    case LB_FINDSTRINGEXACT: return Find(index, lParam, message == LB_FINDSTRINGEXACT);
    case LB_GETITEMDATA: return IsItem(index) ? static_cast<LRESULT>(fItems[index].data) : LB_ERR;
    case LB_SETITEMDATA:
        if (!IsItem(index))
            return LB_ERR;
        fItems[index].data = static_cast<ULONG_PTR>(lParam);
        return LB_OKAY;
    case LB_GETLOCALE: return fOrder;
    case LB_SETLOCALE: {
        const auto order = static_cast<LCID>(wParam);
        if (LOWORD(order) != GetSystemDefaultLCID() && NameOfLocale(order).empty())
            return LB_ERR;
        return std::exchange(fOrder, order);
    }
    default: return HandleSelection(message, wParam, lParam);
    }
}

LRESULT ListBox::HandleSelection(UINT message, WPARAM wParam, LPARAM lParam) {
    const int index = static_cast<int>(wParam), count = fItems.GetCount();
    switch (message) {
    case LB_GETCURSEL: return IsMultiple() ? fCaret : fSelected;
    case LB_SETCURSEL:
        if (IsMultiple() || (index != kNone && !IsItem(index)))
            return LB_ERR;
        if (index != fSelected)
            fTyped.End();
        Select(index);
        return index;
    case LB_SELECTSTRING: {
        const int found = Find(index, lParam, false);
        if (found != LB_ERR)
            Select(found);
        return found;
    }
    case LB_GETSEL: return IsItem(index) ? IsSelected(index) : LB_ERR;
    case LB_SETSEL: {
        const int item = static_cast<int>(lParam);
        if (!IsMultiple() || (item != kNone && !IsItem(item)))
            return LB_ERR;
        SelectRange(item == kNone ? 0 : item, item == kNone ? count - 1 : item, wParam, false);
        if (item != kNone) {
            fAnchor = item;
            SetCaret(item);
        }
        return LB_OKAY;
    }
    case LB_SELITEMRANGE:
    case LB_SELITEMRANGEEX: {
        if (!IsMultiple())
            return LB_ERR;
        const bool isShort = message == LB_SELITEMRANGE;
        const int first = isShort ? LOWORD(lParam) : index;
        const int last = isShort ? HIWORD(lParam) : static_cast<int>(lParam);
        SelectRange(first, last, isShort ? wParam != 0 : first <= last, false);
        return LB_OKAY;
    }
    case LB_GETSELCOUNT: return CopySelection(count, nullptr);
    case LB_GETSELITEMS: return CopySelection(index, reinterpret_cast<int*>(lParam));
    case LB_GETANCHORINDEX: return fAnchor;
    case LB_SETANCHORINDEX: return fAnchor = IsItem(index) ? index : kNone, LB_OKAY;
    case LB_GETCARETINDEX: return fCaret;
    case LB_SETCARETINDEX:
        if (!IsItem(index))
            return LB_ERR;
        SetCaret(index);
        return LB_OKAY;
    default: return HandlePlaces(message, wParam, lParam);
    }
}

LRESULT ListBox::HandlePlaces(UINT message, WPARAM wParam, LPARAM lParam) {
    const int index = static_cast<int>(wParam);
    if (message >= LB_GETTOPINDEX && message <= LB_ITEMFROMPOINT && fAreBarsOld)
        UpdateBars();
    switch (message) {
    case LB_GETTOPINDEX: return fTop;
    case LB_SETTOPINDEX:
        if (!IsItem(index))
            return LB_ERR;
        ScrollTo(index, fLeft);
        return LB_OKAY;
    case LB_GETITEMRECT:
        if (!IsItem(index))
            return LB_ERR;
        *reinterpret_cast<RECT*>(lParam) = GetPlace(index);
        return LB_OKAY;
    case LB_ITEMFROMPOINT: {
        bool isOutside;
        const int item = FindItem(PlaceFrom(lParam), isOutside);
        return static_cast<LRESULT>(static_cast<DWORD>(MAKELONG(item, isOutside || item < 0)));
    }
    case LB_GETITEMHEIGHT:
        return !HasHeights() ? fItemHeight : IsItem(index) ? fItems[index].height : LB_ERR;
    case LB_SETITEMHEIGHT: {
        const int height = static_cast<int>(lParam);
        if (height < 1 || (HasHeights() && !IsItem(index)))
            return LB_ERR;
        (HasHeights() ? fItems[index].height : fItemHeight) = height;
        FitHeight();
        UpdateBars();
        Redraw();
        return LB_OKAY;
    }
    case LB_GETHORIZONTALEXTENT: return fExtent;
    case LB_SETHORIZONTALEXTENT:
        fExtent = std::max(index, 0);
        ScrollTo(fTop, fLeft);
        UpdateBars();
        return 0;
    case LB_SETCOLUMNWIDTH:
        fColumnWidth = std::max(index, 0);
        UpdateBars();
        Redraw();
        return 0;
    case LB_SETTABSTOPS: {
        auto* stops = reinterpret_cast<const int*>(lParam);
        fTabs.assign(stops, stops + (stops ? wParam : 0));
        for (int& stop : fTabs)
            stop = std::max(1, stop * LOWORD(GetDialogBaseUnits()) / 4);
        Redraw();
        return TRUE;
    }
    default: return Control::Handle(message, wParam, lParam);
    }
}

LRESULT ListBox::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT place = PlaceFrom(lParam);
    if (message >= LB_ADDSTRING && message <= LB_ITEMFROMPOINT)
        return HandleItems(message, wParam, lParam);
    if (IsPopup() && HandlePopup(message, place))
        return 0;
    switch (message) {
    case WM_CREATE: return Create(*reinterpret_cast<const CREATESTRUCT*>(lParam)), 0;
    case WM_DESTROY: return Reset(), 0;
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_MOUSEACTIVATE:
        if (IsPopup())
            return MA_NOACTIVATE;
        break;
    case WM_SIZE:
        FitHeight();
        UpdateBars();
        Redraw();
        return 0;
    case WM_SHOWWINDOW: fTyped.End(); break;
    case WM_SETFONT:
        Control::Handle(message, wParam, lParam);
        Measure();
        FitHeight();
        UpdateBars();
        return 0;
    case WM_SETREDRAW:
        DefWindowProc(window, message, wParam, lParam);
        if (wParam && fAreBarsOld)
            Redraw();
        return 0;
    case WM_PAINT:
        if (fAreBarsOld)
            UpdateBars();
        break;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        if (message == WM_SETFOCUS && fCaret == kNone && fItems.GetCount())
            fCaret = 0;
        RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
        Tell(message == WM_SETFOCUS ? LBN_SETFOCUS : LBN_KILLFOCUS);
        return 0;
    case WM_KEYDOWN: PressKey(wParam); break;
    case WM_CHAR: return Type(static_cast<char>(wParam)), 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: return Press(place, message == WM_LBUTTONDBLCLK), 0;
    case WM_MOUSEMOVE:
        if (fIsHeld)
            DragTo(place);
        return 0;
    case WM_LBUTTONUP: return Release(place), 0;
    case WM_CAPTURECHANGED:
        fIsHeld = false;
        KillTimer(window, 1);
        return 0;
    case WM_TIMER: {
        POINT pointer;
        GetCursorPos(&pointer);
        ScreenToClient(window, &pointer);
        if (fIsHeld)
            DragTo(pointer);
        return 0;
    }
    case WM_HSCROLL:
    case WM_VSCROLL: return Scroll(message == WM_VSCROLL ? SB_VERT : SB_HORZ, LOWORD(wParam)), 0;
    default: break;
    }
    return Control::Handle(message, wParam, lParam);
}

struct ComboList : ListBox {
    explicit ComboList(HWND window) : ListBox(window, true) {}
};

}  // namespace

void RegisterListBox() {
    RegisterControl("LISTBOX", HandleControl<ListBox>);
    RegisterControl("COMBOLBOX", HandleControl<ComboList>, IDC_ARROW, CS_DBLCLKS | CS_SAVEBITS);
}

}  // namespace platform
