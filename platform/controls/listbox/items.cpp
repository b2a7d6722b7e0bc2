// What a list holds, and which of it is selected.
#include <cstring>

#include "kernel/text.h"
#include "listbox.h"

namespace platform {

// --- Items ---

void ListBox::Create() {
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

}  // namespace platform
