// The items of a list view: their contents, states, order, and how they are found.
#include <algorithm>
#include <numeric>

#include "kernel/text.h"
#include "listview.h"

namespace platform {

// Holds the items in fItems and keeps in step the indices that point into them: focus, anchor, and
// the pointed, edited and pressed items. Insert, Delete and Reorder move these along, while
// SetState guards the count of selected items and the single focus. Show fetches what the program
// keeps itself, and searches and reads go through it. Parents are told of changes and may alter
// the items meanwhile, so indices are tested again after a report. Change redraws only when the
// view was not already marked old, so many changes in a row ask for it once.
void ListView::Change() {
    if (!std::exchange(fIsOld, true))
        Redraw();
}

// --- Coming and going ---

void ListView::Follow(int index, int by) {
    // On removal only indices beyond the place move; the removed one is left to Delete. After an
    // insertion at 3, 3 becomes 4; after a removal at 3, 5 becomes 4 and 3 stays.
    const int first = by < 0 ? index + 1 : index;
    for (int* each : {&fFocus, &fAnchor, &fPointedAt, &fEdited, &fPress.item})
        if (*each >= first)
            *each += by;
    // A view that was scrolled goes on to show the same rows.
    const int row = fOrigin.y / fRowHeight;
    // With rows 20 high and an origin of 100, row 5 is on top. An item inserted at 2 makes it row
    // 6, so the origin goes to 120.
    if (IsReport() && index < row)
        fOrigin.y = std::max(row + by, 0) * fRowHeight;
}

int ListView::Insert(const LVITEM& given) {
    // Only whole items can be inserted. Cells of other columns are filled later through Set.
    if (given.iItem < 0 || given.iSubItem)
        return kNoItem;
    ViewItem item;
    if (given.mask & LVIF_TEXT)
        SetText(item.label, given.pszText);
    if (given.mask & LVIF_IMAGE)
        item.label.image = given.iImage;
    if (given.mask & LVIF_PARAM)
        item.data = given.lParam;
    if (given.mask & LVIF_INDENT)
        item.indent = std::max(given.iIndent, 0);
    // Focus and selection are held back from the stored state and go through SetState at the end,
    // which counts them, takes them from others and reports them.
    constexpr UINT kTold = LVIS_FOCUSED | LVIS_SELECTED;
    const UINT state = given.mask & LVIF_STATE ? given.state & given.stateMask : 0;
    item.state = state & ~kTold;
    if (fExtended & LVS_EX_CHECKBOXES && !(item.state & LVIS_STATEIMAGEMASK))
        item.state |= kUnchecked;

    // A place past the end means append: 99 in a view of 10 items becomes 10.
    int index = std::min(given.iItem, fItems.GetCount());
    const DWORD order = GetStyle() & (LVS_SORTASCENDING | LVS_SORTDESCENDING);
    // In a sorted view the text decides the place and the given index is ignored, unless the
    // program keeps the text itself. The comparison is strict, so items with an equal key do not
    // count as coming after the new one.
    if (order && !item.label.asksForText) {
        item.key = MakeSortKey(item.label.text);
        index = fItems.FindPlace([&](const ViewItem& other) {
            return order == LVS_SORTASCENDING ? other.key > item.key : other.key < item.key;
        });
    }
    if (fWidest)
        fWidest = std::max(fWidest, MeasureText(item.label.text));
    fItems.Insert(index, std::move(item));
    // The indices are moved before the parent is told, so that its handler finds focus and anchor
    // on the right items.
    Follow(index, 1);
    Change();
    Tell(LVN_INSERTITEM, index);
    // The handler of LVN_INSERTITEM may have deleted items, hence the test.
    if (state & kTold && Has(index))
        SetState(index, state & kTold, kTold);
    return index;
}

bool ListView::Delete(int index) {
    if (!Has(index))
        return false;
    // Told while the item still exists, so a handler can read its data. The handler may delete
    // items itself, so the index is tested again.
    Tell(LVN_DELETEITEM, index);
    if (!Has(index))
        return false;
    if (index == fEdited)
        fLabel.Drop();
    fSelected -= fItems[index].state & LVIS_SELECTED ? 1 : 0;
    fItems.Remove(index);
    const int focus = fFocus;
    // Focus is left out here, because it passes to a neighbour instead of being cleared. This
    // comes before Follow, after which another item's index may equal this one.
    for (int* each : {&fAnchor, &fPointedAt, &fEdited, &fPress.item})
        if (*each == index)
            *each = kNoItem;
    Follow(index, -1);
    // The keys go on from where they were.
    if (focus == index)
        fFocus = std::min(index, fItems.GetCount() - 1);
    Change();
    return true;
}

// Handlers may put in others meanwhile, which stay.
void ListView::DeleteAll() {
    fLabel.Drop();
    // Nonzero means that the program wants no report for single items, and all are cleared
    // together. Otherwise they go one by one from the end, which leaves the indices still to come
    // unchanged.
    if (!Tell(LVN_DELETEALLITEMS, kNoItem)) {
        for (int index = fItems.GetCount(); index-- > 0;)
            Delete(index);
        return;
    }
    fItems.Clear();
    fSelected = 0;
    fFocus = fAnchor = fPointedAt = fEdited = fPress.item = kNoItem;
    Change();
}

// --- Contents ---

void ListView::SetText(ViewCell& cell, const char* text) {
    // LPSTR_TEXTCALLBACK is a marker and not a string: it is compared as a pointer and must not be
    // read.
    cell.asksForText = text == LPSTR_TEXTCALLBACK;
    cell.text = cell.asksForText || !text ? "" : text;
}

// Column 0 is the label and column n lies at cells[n - 1]. Cells are made only when set, so null
// is a usual answer. The index must be valid.
ViewCell* ListView::FindCell(int index, int column) {
    ViewItem& item = fItems[index];
    if (column <= 0)
        return column ? nullptr : &item.label;
    return column <= static_cast<int>(item.cells.size()) ? &item.cells[column - 1] : nullptr;
}

ViewCell& ListView::MakeCell(int index, int column) {
    ViewItem& item = fItems[index];
    if (!column)
        return item.label;
    // Programs set one after the other.
    if (item.cells.empty())
        item.cells.reserve(std::max(column, fColumns->GetCount() - 1));
    // Setting column 3 first also makes empty cells for 1 and 2. Growing may move the cells, so a
    // reference from an earlier call must not be kept.
    if (static_cast<int>(item.cells.size()) < column)
        item.cells.resize(column);
    return item.cells[column - 1];
}

// What the program keeps itself it is asked for at once.
ListView::Shown ListView::Show(int index, int column, UINT parts) {
    const ViewCell* cell = FindCell(index, column);
    Shown shown{"", cell ? cell->image : kNoImage, GetState(index)};
    UINT asked = 0;
    if (cell && cell->asksForText)
        asked |= LVIF_TEXT;
    else if (cell && parts & LVIF_TEXT)
        shown.text = cell->text;
    if (shown.image == I_IMAGECALLBACK)
        asked |= LVIF_IMAGE;
    // fAsked holds the state bits the program keeps itself. They belong to the item as a whole, so
    // they are asked for with column 0 only.
    if (fAsked && !column)
        asked |= LVIF_STATE;
    asked &= parts;
    if (!asked)
        return shown;

    char text[1024] = "";
    NMLVDISPINFO record{};
    LVITEM& item = record.item;
    item.mask = asked;
    item.iItem = index;
    item.iSubItem = column;
    item.stateMask = asked & LVIF_STATE ? fAsked : 0;
    item.pszText = asked & LVIF_TEXT ? text : nullptr;
    item.cchTextMax = asked & LVIF_TEXT ? sizeof text : 0;
    item.iImage = I_IMAGECALLBACK;
    item.lParam = fItems[index].data;
    Report(LVN_GETDISPINFO, record.hdr);
    // A handler may fill the buffer or point pszText at a string of its own, so the text is read
    // through the record and copied.
    if (asked & LVIF_TEXT && item.pszText && item.pszText != LPSTR_TEXTCALLBACK)
        shown.text = item.pszText;
    if (asked & LVIF_IMAGE)
        shown.image = item.iImage;
    if (asked & LVIF_STATE)
        shown.state = (shown.state & ~fAsked) | (item.state & fAsked);
    return shown;
}

// The buffer is ended before the index is tested, so a caller gets an empty text even for an item
// that does not exist.
int ListView::CopyText(int index, LVITEM& item) {
    if (!item.pszText || item.cchTextMax <= 0)
        return 0;
    *item.pszText = 0;
    if (!Has(index))
        return 0;
    return static_cast<int>(
        CopyWhatFits(Show(index, item.iSubItem, LVIF_TEXT).text, item.pszText, item.cchTextMax));
}

bool ListView::Get(LVITEM& item) {
    const int index = item.iItem;
    if (!Has(index) || item.iSubItem < 0)
        return false;
    if (item.mask & LVIF_PARAM)
        item.lParam = fItems[index].data;
    if (item.mask & LVIF_INDENT)
        item.iIndent = fItems[index].indent;
    // Image and state are fetched by one call, so the parent is asked once for both. Text goes
    // through CopyText, which respects the caller's buffer.
    const UINT asked = item.mask & (LVIF_IMAGE | LVIF_STATE);
    if (asked) {
        const Shown shown = Show(index, item.iSubItem, asked);
        if (item.mask & LVIF_IMAGE)
            item.iImage = shown.image;
        if (item.mask & LVIF_STATE)
            item.state = shown.state & item.stateMask;
    }
    if (item.mask & LVIF_TEXT)
        CopyText(index, item);
    return true;
}

bool ListView::Set(const LVITEM& item) {
    const int index = item.iItem;
    if (!Has(index) || item.iSubItem < 0)
        return false;
    if (item.mask & (LVIF_TEXT | LVIF_IMAGE)) {
        ViewCell& cell = MakeCell(index, item.iSubItem);
        if (item.mask & LVIF_TEXT)
            SetText(cell, item.pszText);
        if (item.mask & LVIF_IMAGE)
            cell.image = item.iImage;
        // The widest label is kept up only once it has been measured, and only grows here: a
        // shorter text does not narrow it.
        if (fWidest && !item.iSubItem)
            if (const int width = MeasureText(cell.text); width > fWidest) {
                fWidest = width;
                Change();
            }
    }
    if (item.mask & LVIF_PARAM)
        fItems[index].data = item.lParam;
    if (item.mask & LVIF_INDENT)
        fItems[index].indent = std::max(item.iIndent, 0);
    // The program's own value is not drawn, so a change of it alone needs no redraw.
    if (item.mask & ~LVIF_PARAM)
        RedrawItem(index);
    // State comes last and goes through SetState, so the result is false if the parent refuses it,
    // although the other parts are already stored.
    return !(item.mask & LVIF_STATE) || SetState(index, item.state, item.stateMask);
}

// --- Order ---

// Compares may be of any kind, and may ask for items: these stay in place until the order is known.
bool ListView::Sort(PFNLVCOMPARE compare, LPARAM value) {
    const int count = fItems.GetCount();
    if (!compare)
        return false;
    // The compare function gets the program's values, not indices. Copies are used, so it can ask
    // for items or even change them without disturbing the merge.
    std::vector<LPARAM> data(count);
    std::vector<int> order(count), merged(count);
    std::iota(order.begin(), order.end(), 0);
    for (int i = 0; i < count; i++)
        data[i] = fItems[i].data;
    // Merges runs of 1, 2, 4 and so on from the bottom up. Each step takes exactly one entry from
    // a run that still has some, so even a compare that contradicts itself yields every index
    // once.
    for (int width = 1; width < count; width *= 2) {
        for (int start = 0; start < count; start += 2 * width) {
            int left = start, right = std::min(start + width, count);
            const int middle = right, end = std::min(middle + width, count);
            for (int i = start; i < end; i++) {
                // On a tie the left entry goes first, so equal items keep their order. A run
                // without a partner is copied as it stands.
                const bool isLeft =
                    right == end ||
                    (left < middle && compare(data[order[left]], data[order[right]], value) <= 0);
                merged[i] = order[isLeft ? left++ : right++];
            }
        }
        order.swap(merged);
    }
    // If items came or went meanwhile, the order no longer fits them and is thrown away.
    if (fItems.GetCount() != count)
        return false;
    Reorder(order);
    return true;
}

// The order lists old indices by new place and must name each once, since items are moved out of
// the old store. With {2, 0, 1}, old item 2 comes first, so places[2] is 0 and a focus at 2
// becomes 0.
void ListView::Reorder(const std::vector<int>& order) {
    const int count = fItems.GetCount();
    Blocks<ViewItem> sorted;
    std::vector<int> places(count);
    for (int i = 0; i < count; i++) {
        sorted.Insert(i, std::move(fItems[order[i]]));
        places[order[i]] = i;
    }
    fItems = std::move(sorted);
    for (int* each : {&fFocus, &fAnchor, &fPointedAt, &fEdited, &fPress.item})
        if (Has(*each))
            *each = places[*each];
    fIsMoved = false;
    fIsArranging = true;
    Change();
}

// --- Finding ---

int ListView::FindText(int start, const std::string& text, bool isWhole, bool goesRound) {
    const std::u16string wanted = Folded(text);
    const int count = fItems.GetCount();
    // Without going round, the search covers only the items from start to the end: 3 of 10 if
    // start is 7. In an empty view the loop does not run, so the remainder is never taken by zero.
    for (int i = 0; i < (goesRound ? count : count - start); i++) {
        const int index = (start + i) % count;
        const std::u16string found = Folded(Show(index, 0, LVIF_TEXT).text);
        if (isWhole ? found == wanted : found.starts_with(wanted))
            return index;
        // Show may ask the parent, which can add or delete items. The search then stops, because
        // its count and places no longer hold.
        if (fItems.GetCount() != count)
            break;
    }
    return kNoItem;
}

int ListView::Find(int start, const LVFINDINFO& wanted) {
    // The given start is the item before the first one looked at, so -1 searches from the top.
    start = std::max(start + 1, 0);
    if (wanted.flags & LVFI_PARAM) {
        for (int i = start; i < fItems.GetCount(); i++)
            if (fItems[i].data == wanted.lParam)
                return i;
        return kNoItem;
    }
    if (wanted.flags & LVFI_NEARESTXY)
        return FindNearest(wanted.pt, wanted.vkDirection, kNoItem);
    if (!wanted.psz)
        return kNoItem;
    return FindText(start, wanted.psz, !(wanted.flags & LVFI_PARTIAL), wanted.flags & LVFI_WRAP);
}

int ListView::FindNext(int start, UINT flags) {
    // These search flags have the same values as the matching item states, so they can be compared
    // with a state directly. With none given, every item fits.
    const UINT states = flags & (LVNI_FOCUSED | LVNI_SELECTED | LVNI_CUT | LVNI_DROPHILITED);
    auto fits = [&](int index) { return (GetState(index) & states) == states; };
    if (const UINT direction = flags & (LVNI_ABOVE | LVNI_BELOW | LVNI_TOLEFT | LVNI_TORIGHT)) {
        for (int index = FindBeside(start, direction); Has(index);
             index = FindBeside(index, direction))
            if (fits(index))
                return index;
        return kNoItem;
    }
    start = std::max(start + 1, 0);
    // At most one item has the focus, so only that one needs to be looked at.
    if (states & LVNI_FOCUSED)
        return fFocus >= start && Has(fFocus) && fits(fFocus) ? fFocus : kNoItem;
    if (states & LVNI_SELECTED && !fSelected)
        return kNoItem;
    for (int i = start; i < fItems.GetCount(); i++)
        if (fits(i))
            return i;
    return kNoItem;
}

// --- States ---

bool ListView::SetState(int index, UINT state, UINT mask) {
    if (!Has(index))
        return false;
    const UINT before = GetState(index);
    // Only bits in the mask change: from 3, state 0 with mask 2 gives 1. If nothing changes, the
    // call succeeds and the parent is not told.
    UINT after = (before & ~mask) | (state & mask);
    if (after == before)
        return true;
    auto tell = [&](UINT code) {
        NMLISTVIEW record{{},     index,      0,       after,
                          before, LVIF_STATE, POINT{}, Has(index) ? fItems[index].data : 0};
        return Report(code, record.hdr);
    };
    // A nonzero answer refuses the change, before anything has been touched.
    if (tell(LVN_ITEMCHANGING))
        return false;
    // Others lose what only one can have.
    if (after & ~before & LVIS_FOCUSED && fFocus != index)
        SetState(fFocus, 0, LVIS_FOCUSED);
    const bool isOnly = after & ~before & LVIS_SELECTED && IsSingle();
    if (isOnly)
        for (int other = FindSelected(0); other != kNoItem; other = FindSelected(other + 1))
            SetState(other, 0, LVIS_SELECTED);
    // When the parent has selected another one meanwhile, that stands.
    if (!Has(index) || (isOnly && FindSelected(0) != kNoItem))
        return false;
    UINT& own = fItems[index].state;
    const bool wereMany = fSelected > 1;
    // Counted against the stored bits and not against the state read at the start, since handlers
    // may have changed the item in between.
    fSelected += (after & LVIS_SELECTED ? 1 : 0) - (own & LVIS_SELECTED ? 1 : 0);
    // The focus is kept in fFocus alone and never in the stored bits, so two items cannot both
    // claim it.
    own = after & ~LVIS_FOCUSED;
    if (after & LVIS_FOCUSED)
        fFocus = index;
    else if (fFocus == index)
        fFocus = kNoItem;
    RedrawItem(index);
    // Only among several the focus has to be seen by itself.
    if (wereMany != (fSelected > 1))
        RedrawItem(fFocus);
    // Sent last, when the count, state and focus already agree, because a handler may read or
    // change any of them.
    tell(LVN_ITEMCHANGED);
    return true;
}

bool ListView::SetAllStates(UINT state, UINT mask) {
    if (state & mask & LVIS_SELECTED && IsSingle())
        return false;
    bool isDone = true;
    // The call stands in the loop without a shortcut, so one refusal does not keep the remaining
    // items from being changed.
    for (int i = 0; i < fItems.GetCount(); i++)
        isDone &= SetState(i, state, mask);
    return isDone;
}

int ListView::FindSelected(int start) {
    // Mostly it is the one with the focus.
    if (fSelected == 1 && Has(fFocus) && fItems[fFocus].state & LVIS_SELECTED)
        return fFocus >= start ? fFocus : kNoItem;
    return FindNext(start - 1, LVNI_SELECTED);
}

// Selects these and no others, and gives the focus to one. Each item is told of once.
void ListView::SelectOnly(int first, int last, int focus) {
    if (first > last)
        std::swap(first, last);
    // Kept because handlers may move the focus during the loop. The old focus goes off together
    // with the selection, which makes one report for that item instead of two.
    const int oldFocus = fFocus;
    for (int i = FindSelected(0); i != kNoItem && fSelected; i = FindSelected(i + 1))
        if (i < first || i > last)
            SetState(i, 0, LVIS_SELECTED | (i == oldFocus && i != focus ? LVIS_FOCUSED : 0));
    // The item to be focused is left for the end, where it gets selection and focus in a single
    // change.
    for (int i = std::max(first, 0); i <= last && Has(i); i++)
        if (i != focus)
            SetState(i, LVIS_SELECTED, LVIS_SELECTED);
    if (focus >= first && focus <= last)
        SetState(focus, LVIS_FOCUSED | LVIS_SELECTED, LVIS_FOCUSED | LVIS_SELECTED);
}

}  // namespace platform
