// Where the items of a tree view lie, and how they look.
#include <algorithm>
#include <cstring>
#include <utility>

#include "treeview.h"

namespace platform {
namespace {

constexpr int kMargin = 2;      // left of everything
constexpr int kTextMargin = 2;  // on both sides of a label
constexpr UINT kAllParts = TVIF_TEXT | TVIF_IMAGE | TVIF_SELECTEDIMAGE | TVIF_CHILDREN;

// No list counts as 0 by 0, so callers need not ask whether there is one.
SIZE GetImageSize(HIMAGELIST images) {
    int width = 0, height = 0;
    if (images)
        ImageList_GetIconSize(images, &width, &height);
    return {width, height};
}

int GetStateImage(const TreeItem& item) {
    // The number is in bits 12 to 15, and 0 means no image: a state of 0x2000 gives 2.
    return item.state >> 12 & 0xF;
}

// A context of the view with its font.
class Ruler {
public:
    Ruler(HWND window, HFONT font)
        : dc(GetDC(window)), fWindow(window),
          fBefore(SelectObject(dc, font ? font : look::GetFont())) {}
    ~Ruler() {
        SelectObject(dc, fBefore);
        ReleaseDC(fWindow, dc);
    }
    // Must stay declared before fBefore: members are initialized in the order of their
    // declaration, and fBefore comes from selecting a font into this context.
    const HDC dc;

private:
    const HWND fWindow;
    const HGDIOBJ fBefore;
};

}  // namespace

// --- Measures ---

SIZE TreeView::GetSize() const {
    RECT area;
    GetClientRect(window, &area);
    return {area.right, area.bottom};
}

void TreeView::Measure() {
    constexpr int kRoom = 5, kImageRoom = 2;
    // The bold font is derived from the plain one, which may have changed. GetItemFont makes it
    // again when it is next needed.
    if (fBold)
        DeleteObject(std::exchange(fBold, nullptr));
    fTextHeight = MeasureLine();
    const int imageHeight =
        std::max(GetImageSize(fImages).cy, GetImageSize(fStateImages).cy) + kImageRoom;
    // A text height of 15 and images of 16 give max(15 + 5, 16 + 2) = 20. The room that is added
    // also keeps the height above zero, and other methods divide by it.
    fRowHeight = std::max(fTextHeight + kRoom, imageHeight);
    TreeItem& root = fItems.GetRoot();
    // Goes through closed branches too, since hidden items keep a measured width as well.
    for (TreeItem* item = root.first; item; item = TreeItems::GetNext(*item, root))
        item->width = -1;
    fMeasured = 0;
    Change();
}

HFONT TreeView::GetItemFont(const TreeItem& item) {
    const HFONT plain = font ? font : look::GetFont();
    if (!(item.state & TVIS_BOLD))
        return plain;
    if (!fBold) {
        LOGFONT bold{};
        GetObject(plain, sizeof bold, &bold);
        bold.lfWeight = FW_BOLD;
        fBold = CreateFontIndirect(&bold);
    }
    return fBold;
}

// Texts that the parent is asked for are measured when they show.
int TreeView::GetTextWidth(TreeItem& item, HDC dc) {
    if (item.width >= 0)
        return item.width;
    // The inner call has a context and so goes no deeper. The temporary Ruler lives until that
    // call has returned.
    if (!dc)
        return GetTextWidth(item, Ruler(window, font).dc);
    const HGDIOBJ before = SelectObject(dc, GetItemFont(item));
    SIZE size{};
    GetTextExtentPoint32(dc, item.text.c_str(), static_cast<int>(item.text.size()), &size);
    SelectObject(dc, before);
    return item.width = size.cx;
}

void TreeView::Arrange() {
    // A bar that comes or goes resizes the client area, which can lead back here while UpdateBars
    // is still at work. The nested call must do nothing.
    if (fIsArranging || !fIsOld)
        return;
    const int count = fItems.CountRows();
    // While the version stays the same, rows have only been added at the end, and the loop below
    // measures just those from fMeasured on.
    if (fRowsVersion != fItems.GetRowsVersion()) {
        fRowsVersion = fItems.GetRowsVersion();
        fMeasured = 0;
        // What the person looks at stays where it is.
        const TreeItem* top = fTop ? fItems.Find(fTopItem) : nullptr;
        // If the top item was in row 12 and three rows came in above it, fTop becomes 15. A view
        // at row 0 is left there, so that it shows what is put in at the top.
        if (top && top->row != TreeItem::kHidden)
            fTop = top->row;
    }
    if (!fMeasured)
        fExtent = 0;
    if (fMeasured < count) {
        const Ruler ruler(window, font);
        for (; fMeasured < count; fMeasured++) {
            TreeItem& item = *fItems.GetRow(fMeasured);
            // GetTextStart has fLeft taken off. Adding it again makes the extent the same however
            // far the view is scrolled.
            const int end = fLeft + GetTextStart(item) + GetTextWidth(item, ruler.dc) + kTextMargin;
            fExtent = std::max(fExtent, end);
        }
    }
    UpdateBars();
    FollowEdited();
}

// Bars come and go with what there is to scroll, and each takes room from the other direction.
void TreeView::UpdateBars() {
    fIsArranging = true;
    const int count = fItems.CountRows();
    const DWORD style = GetStyle();
    const int barWidth = GetSystemMetrics(SM_CXVSCROLL), barHeight = GetSystemMetrics(SM_CYHSCROLL);
    SIZE size = GetSize();
    // The client area leaves out the bars that are there now. Their room is given back first, so
    // that the choice doesn't depend on the present bars.
    size.cx += style & WS_VSCROLL ? barWidth : 0;
    size.cy += style & WS_HSCROLL ? barHeight : 0;
    const bool isWide = fExtent > size.cx;
    // Take a view of 200 by 100 with bars of 17, six rows of 20 and an extent of 190. It isn't
    // wide at first, but 120 > 100 calls for the upright bar. That leaves a width of 183, so the
    // other bar is needed too, and the height of 83 holds 4 whole rows.
    if (count * int64_t{fRowHeight} > size.cy - (isWide ? barHeight : 0))
        size.cx -= barWidth;
    if (fExtent > size.cx)
        size.cy -= barHeight;

    const int page = std::max(1, static_cast<int>(size.cy) / fRowHeight);
    // The last page is as far as it goes: with 30 rows and 8 on a page, fTop ends at 22. With
    // fewer rows than a page it is 0.
    fTop = std::clamp(fTop, 0, std::max(0, count - page));
    fLeft = std::clamp(fLeft, 0, std::max(0, fExtent - static_cast<int>(size.cx)));
    const TreeItem* top = fItems.GetRow(fTop);
    // Arrange finds the same item again by this handle after the rows have changed.
    fTopItem = top ? top->handle : nullptr;
    auto set = [&](int bar, int length, int shown, int position) {
        // Windows hides a bar whose page covers the whole range, so this call also decides which
        // bars there are. The range includes both its ends, hence length - 1.
        SCROLLINFO info{sizeof info,
                        SIF_RANGE | SIF_PAGE | SIF_POS,
                        0,
                        std::max(length - 1, 0),
                        static_cast<UINT>(std::max(shown, 1)),
                        position,
                        0};
        SetScrollInfo(window, bar, &info, true);
    };
    set(SB_VERT, count, page, fTop);
    set(SB_HORZ, fExtent, size.cx, fLeft);
    fIsArranging = false;
    fIsOld = false;
}

// --- Places of items ---

bool TreeView::HasCellsAtTop() const {
    return GetStyle() & TVS_LINESATROOT && GetStyle() & (TVS_HASBUTTONS | TVS_HASLINES);
}

int TreeView::GetStart(const TreeItem& item) const {
    // The start is behind the item's own cell for a button or lines. With an indent of 19 and
    // cells at the top, an unscrolled item of level 1 starts at 2 + 2 * 19 = 40, and its cell goes
    // from 21 to 40.
    return kMargin + (item.level + HasCellsAtTop()) * fIndent - fLeft;
}

int TreeView::GetIconStart(const TreeItem& item) const {
    return GetStart(item) + (GetStateImage(item) ? GetImageSize(fStateImages).cx : 0);
}

int TreeView::GetTextStart(const TreeItem& item) const {
    constexpr int kImageMargin = 3;
    // With images 16 wide and no state image, a start of 40 puts the text at 40 + 2 + 16 + 3 = 61.
    return GetIconStart(item) + kTextMargin +
           (fImages ? GetImageSize(fImages).cx + kImageMargin : 0);
}

RECT TreeView::GetRowPlace(const TreeItem& item) const {
    // The item must have a row. One that is scrolled out above gets a negative place.
    const int y = (item.row - fTop) * fRowHeight;
    return {0, y, GetSize().cx, y + fRowHeight};
}

RECT TreeView::GetTextPlace(TreeItem& item) {
    const RECT row = GetRowPlace(item);
    const int x = GetTextStart(item);
    return {x, row.top, x + GetTextWidth(item), row.bottom};
}

bool TreeView::GetPlace(RECT& record, bool onlyText) {
    HTREEITEM handle;
    // The caller passes the handle in the first bytes of the rectangle that takes the answer, so
    // it must be read before the record is written.
    std::memcpy(&handle, &record, sizeof handle);
    Arrange();
    TreeItem* item = fItems.Find(handle);
    if (!item || item->row == TreeItem::kHidden)
        return false;
    record = onlyText ? GetTextPlace(*item) : GetRowPlace(*item);
    if (onlyText)
        InflateRect(&record, kTextMargin, 0);
    return true;
}

HTREEITEM TreeView::FindItem(POINT place, UINT& flags) {
    Arrange();
    const SIZE size = GetSize();
    flags = (place.y < 0          ? TVHT_ABOVE
             : place.y >= size.cy ? TVHT_BELOW
                                  : 0) |
            (place.x < 0          ? TVHT_TOLEFT
             : place.x >= size.cx ? TVHT_TORIGHT
                                  : 0);
    if (flags)
        return nullptr;
    // With fTop at 10 and rows of 20, a place at 45 is in row 12. Below the last row GetRow gives
    // null, and the place is nowhere.
    TreeItem* item = fItems.GetRow(fTop + place.y / fRowHeight);
    flags = TVHT_NOWHERE;
    if (!item)
        return nullptr;
    const HTREEITEM handle = item->handle;
    const RECT text = GetTextPlace(*item);
    const int start = GetStart(*item);
    // The parts are tried from right to left, so each test needs only the left edge of its part.
    // The margins on both sides of the text belong to the label.
    if (place.x >= text.right + kTextMargin)
        flags = TVHT_ONITEMRIGHT;
    else if (place.x >= text.left - kTextMargin)
        flags = TVHT_ONITEMLABEL;
    else if (place.x >= GetIconStart(*item))
        flags = TVHT_ONITEMICON;
    else if (place.x >= start)
        flags = TVHT_ONITEMSTATEICON;
    else if (place.x >= start - fIndent && HasButton(*item) && HasChildren(*item))
        flags = TVHT_ONITEMBUTTON;
    else
        flags = TVHT_ONITEMINDENT;
    return handle;
}

// --- Scrolling ---

void TreeView::ScrollTo(int top, int left) {
    Arrange();
    const std::pair before(fTop, fLeft);
    fTop = top;
    fLeft = left;
    // Brings both values into range, so callers may ask for places beyond the ends. The comparison
    // comes after it, and a scroll that leads nowhere paints nothing.
    UpdateBars();
    if (before == std::pair(fTop, fLeft))
        return;
    Redraw();
    FollowEdited();
}

void TreeView::Scroll(int bar, int code) {
    Arrange();
    const bool isUpright = bar == SB_VERT;
    // Upright, positions count rows and a line is one row. Sideways they count pixels, and a line
    // is one indent.
    if (const std::optional<int> position =
            FindScrolled(bar, code, isUpright ? fTop : fLeft, isUpright ? 1 : fIndent))
        isUpright ? ScrollTo(*position, fLeft) : ScrollTo(fTop, *position);
}

bool TreeView::Show(HTREEITEM handle) {
    OpenAround(handle);
    Arrange();
    TreeItem* item = fItems.Find(handle);
    if (!item || item->row == TreeItem::kHidden)
        return false;
    // Sideways it is enough to see where the item begins.
    const int width = GetSize().cx, start = GetStart(*item) - fIndent;
    // At most three quarters of the width are asked for, from the item's cell on. In an unscrolled
    // view 200 wide, a cell at 120 and a text that ends at 400 give min(400, 270) = 270. The view
    // moves by 70, and the cell is then at 50.
    const int end = std::min<int>(GetTextPlace(*item).right, start + width * 3 / 4);
    const int aside = start < 0 ? start : std::max(end - width, 0);
    // Moves no further than it must: with 10 rows on a page, row 30 takes fTop from 5 to 21 or
    // from 40 to 30, and leaves a top of 25 alone.
    ScrollTo(std::clamp(fTop, item->row - GetPage() + 1, item->row), fLeft + aside);
    return true;
}

bool TreeView::ShowFirst(HTREEITEM handle) {
    OpenAround(handle);
    Arrange();
    const TreeItem* item = fItems.Find(handle);
    if (!item || item->row == TreeItem::kHidden)
        return false;
    ScrollTo(item->row, fLeft);
    return true;
}

// As many of an item's children as there is room for.
void TreeView::ShowBranch(HTREEITEM handle) {
    Arrange();
    const TreeItem* item = fItems.Find(handle);
    if (!item || item->row == TreeItem::kHidden)
        return;
    const TreeItem* next = TreeItems::GetNextBranch(*item, fItems.GetRoot());
    // The first row behind the branch. When nothing follows, the branch reaches down to the last
    // row.
    const int end = next ? next->row : fItems.CountRows();
    // An item in row 8 with three children ends at 12, so a page of 10 needs a top of 2. With
    // thirty children the end is 39, and the top stops at 8 to keep the item itself in sight. The
    // view never moves back up for this.
    ScrollTo(std::max(fTop, std::min(item->row, end - GetPage())), fLeft);
}

void TreeView::FollowEdited() {
    TreeItem* item = fLabelEdit.GetField() ? fItems.Find(fEdited) : nullptr;
    if (item && item->row != TreeItem::kHidden)
        fLabelEdit.Move(GetTextPlace(*item));
}

// --- Painting ---

void TreeView::DrawPicture(HDC dc, HIMAGELIST images, int image, int x, int y, UINT state) const {
    y += (fRowHeight - GetImageSize(images).cy) / 2;
    // The overlay number has the same bits in the state as in the drawing style, so it is passed
    // on unshifted.
    const UINT style =
        ILD_TRANSPARENT | (state & TVIS_OVERLAYMASK) | (state & TVIS_CUT ? ILD_BLEND50 : 0);
    ImageList_DrawEx(images, image, dc, x, y, 0, 0, CLR_NONE, CLR_NONE, style);
}

// The pictures and the text, the first of them at a place.
void TreeView::DrawContents(HDC dc, const TreeItem& item, const Contents& contents, int x, int y) {
    // The starts are those of the item in the scrolled view. The offset moves them all alike, so
    // one method serves both the view, where it is 0, and a drag image that begins at 0.
    const int offset = x - GetStart(item);
    if (const int image = GetStateImage(item))
        DrawPicture(dc, fStateImages, image, x, y, 0);
    const bool isSelected = item.handle == fCaret;
    DrawPicture(dc, fImages, isSelected ? contents.selectedImage : contents.image,
                GetIconStart(item) + offset, y, item.state);
    const HGDIOBJ before = SelectObject(dc, GetItemFont(item));
    TextOut(dc, GetTextStart(item) + offset, y + (fRowHeight - fTextHeight) / 2,
            contents.text.c_str(), static_cast<int>(contents.text.size()));
    SelectObject(dc, before);
}

// Without buttons lines tell what belongs together.
void TreeView::DrawLines(HDC dc, const TreeItem& item, const RECT& row) const {
    const int middle = (row.top + row.bottom) / 2;
    int x = GetStart(item) - fIndent / 2;
    look::Fill(dc, {x, middle, x + fIndent / 2, middle + 1}, look::kFieldLine);
    // The upright line ends at the middle of the row for a last child, which makes a corner.
    look::Fill(dc, {x, row.top, x + 1, item.next ? row.bottom : middle}, look::kFieldLine);
    // One cell further left for each item around this one. A line passes through the row only
    // where that item has a sibling still to come below. Cells left of the view are not worth
    // drawing.
    for (const TreeItem* around = item.parent; HasCell(*around) && x >= 0;
         around = around->parent) {
        x -= fIndent;
        if (around->next)
            look::Fill(dc, {x, row.top, x + 1, row.bottom}, look::kFieldLine);
    }
}

void TreeView::DrawItem(HDC dc, const TreeItem& item, const Contents& contents) {
    const RECT row = GetRowPlace(item);
    const bool isSelected = item.state & TVIS_SELECTED;
    const bool isLit = isSelected && HasFocus();
    const bool isMarked = item.state & TVIS_DROPHILITED || item.handle == fAsked;
    const COLORREF color = GetTextColor(dc);
    // The first that applies wins: the selection of a focused view covers a mark, and a mark
    // covers the quiet color of a selection without focus.
    const COLORREF face = isLit        ? GetSysColor(COLOR_HIGHLIGHT)
                          : isMarked   ? look::kPointed
                          : isSelected ? look::kQuiet
                                       : GetBkColor(dc);
    if (isLit || isMarked || isSelected)
        look::Fill(dc, row, face);
    if (isMarked)
        look::Frame(dc, row, look::kPointedLine);

    const COLORREF lit = GetSysColor(COLOR_HIGHLIGHTTEXT);
    const int start = GetStart(item);
    if (HasButton(item) && contents.hasChildren)
        look::DrawMark(dc, {start - fIndent, row.top, start, row.bottom},
                       item.first && item.IsExpanded() ? look::Mark::Down : look::Mark::Right,
                       isLit          ? lit
                       : IsDisabled() ? look::kThumb
                                      : look::kSecondaryText,
                       face);
    // Lines are drawn only when the style has them without buttons.
    if ((GetStyle() & (TVS_HASBUTTONS | TVS_HASLINES)) == TVS_HASLINES && HasCell(item))
        DrawLines(dc, item, row);
    SetTextColor(dc, IsDisabled() || (item.state & TVIS_CUT && !isLit) ? GetSysColor(COLOR_GRAYTEXT)
                     : isLit                                           ? lit
                                                                       : color);
    DrawContents(dc, item, contents, start, row.top);
    // Item after item is drawn in the same context, and the next reads its plain text color from
    // there.
    SetTextColor(dc, color);
}

void TreeView::Draw(HDC dc, const RECT&) {
    Arrange();
    RECT clip;
    GetClipBox(dc, &clip);
    const int extent = fExtent;
    // Starts at the first row that the clip touches: with fTop at 10, rows of 20 and a clip from
    // 45 on, that is row 12.
    for (int row = fTop + std::max<int>(clip.top, 0) / fRowHeight;; row++) {
        TreeItem* item = fItems.GetRow(row);
        if (!item || GetRowPlace(*item).top >= clip.bottom)
            break;
        const HTREEITEM handle = item->handle;
        const Contents contents = GetContents(*item, kAllParts);
        // The owner may have changed the tree when it was asked for the contents. It is painted
        // once more then.
        if (fIsOld || fItems.Find(handle) != item)
            return;
        // An item whose text comes from its program is measured anew here when the answer differs
        // from the text kept from before.
        if (item->asksForText && item->text != contents.text) {
            item->text = contents.text;
            item->width = -1;
            fExtent = std::max(fExtent, fLeft + GetTextStart(*item) + GetTextWidth(*item, dc));
        }
        DrawItem(dc, *item, contents);
    }
    // The extent has grown in the loop, so the sideways bar no longer fits. This is told once,
    // after the last row.
    if (extent < fExtent)
        Change();
}

HIMAGELIST TreeView::MakeDragImage(HTREEITEM handle) {
    TreeItem* item = fItems.Find(handle);
    if (!item)
        return nullptr;
    const Contents contents = GetContents(*item, kAllParts);
    // The item is looked up again, because asking for its contents may have removed it.
    item = fItems.Find(handle);
    if (!item)
        return nullptr;
    const Ruler ruler(window, font);
    // The difference of the two starts is the room for the pictures. Level and scrolling cancel
    // out in it.
    const int width = GetTextStart(*item) - GetStart(*item) + GetTextWidth(*item, ruler.dc);
    const RECT all{0, 0, width + kTextMargin, fRowHeight};
    return MakePicture({all.right, all.bottom}, [&](HDC dc) {
        SetTextColor(dc, GetSysColor(COLOR_WINDOWTEXT));
        DrawContents(dc, *item, contents, 0, 0);
    });
}

// --- Messages ---

LRESULT TreeView::HandlePlaces(UINT message, WPARAM wParam, LPARAM lParam) {
    // Only some of these messages carry a handle here. For the others the value is not used as
    // one.
    const auto item = reinterpret_cast<HTREEITEM>(lParam);
    switch (message) {
    case TVM_GETITEMRECT: return GetPlace(*reinterpret_cast<RECT*>(lParam), wParam);
    case TVM_HITTEST: {
        auto& hit = *reinterpret_cast<TVHITTESTINFO*>(lParam);
        hit.hItem = FindItem(hit.pt, hit.flags);
        return reinterpret_cast<LRESULT>(hit.hItem);
    }
    case TVM_ENSUREVISIBLE: return Show(item);
    case TVM_GETVISIBLECOUNT: return GetPage();
    case TVM_CREATEDRAGIMAGE: return reinterpret_cast<LRESULT>(MakeDragImage(item));
    case TVM_GETINDENT: return fIndent;
    case TVM_SETINDENT:
        fIndent = std::max(static_cast<int>(wParam), look::kBoxSize);
        // The extent depends on the indent, so all rows are gone through again. The widths of the
        // texts stay valid and aren't measured anew.
        fMeasured = 0;
        Change();
        return 0;
    case TVM_GETIMAGELIST:
        return reinterpret_cast<LRESULT>(wParam == TVSIL_STATE ? fStateImages : fImages);
    case TVM_SETIMAGELIST: {
        HIMAGELIST& images = wParam == TVSIL_STATE ? fStateImages : fImages;
        const HIMAGELIST before = std::exchange(images, reinterpret_cast<HIMAGELIST>(lParam));
        // The row height depends on both lists, so it is worked out again before the former list
        // goes back to the caller.
        Measure();
        return reinterpret_cast<LRESULT>(before);
    }
    default: return 0;
    }
}

}  // namespace platform
