#include "vlistbox.h"

#include <algorithm>

#include "commctrl.h"
#include "vcanvas.h"
#include "vcontrol/fields.h"
#include "vcontrol/itemlist.h"
#include "vdragdrop.h"
#include "vfont.h"
#include "vlistbox/data.h"
#include "vlocale.h"
#include "vwindowevent.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {DragEndEvent, &VListBox::DragEndHandler},
        {DragDropEvent, &VListBox::DragDropHandler},
        {DestroyEvent, &VListBox::DestroyEventHandler},
        {},
    };
    return handlers;
}

VListBox::VListBox() : fItems(std::make_unique<ItemList>(*this, ItemList::kListBox)) {
    SetBackColor(VColorValue::None);
    SetForeColor(VColorValue::None);
    SetEventHandlerList(GetDefaultHandlers());
}

VListBox::~VListBox() {
    RemoveOwnEventHandlers();
    fItems->DeleteAll();
}

const char* VListBox::InitializeClass() {
    return "LISTBOX";
}

VStyle VListBox::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | WS_BORDER | WS_VSCROLL | LBS_NOINTEGRALHEIGHT | LBS_HASSTRINGS |
           LBS_NOTIFY;
}

VStyle VListBox::GetDefaultExtendedStyle() const {
    return GetFieldEdge();
}

VColor VListBox::GetBackColor(bool resolve) const {
    return GetFieldColor(VControl::GetBackColor(), resolve);
}

bool VListBox::HasMultipleSelection() const {
    return GetStyle() & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL);
}

bool VListBox::ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) {
    const Guard self(*this);
    if (code == LBN_SELCHANGE)
        NoteChoice();
    if (!self)
        return true;
    const VEventID event = code == LBN_SELCHANGE ? SelectEvent
                           : code == LBN_DBLCLK  ? DoubleClickEvent
                                                 : NullEvent;
    if (event == NullEvent || (!CallEventHandler(event, this) && self))
        return VControl::ProcessCommand(id, code, lParam, result);
    result = 0;
    return true;
}

bool VListBox::ProcessMessage(const VMessage& message, long& result) {
    static const UINT dragList = ::RegisterWindowMessage("commctrl_DragListMsg");
    if (message.message == dragList && DragItem(message)) {
        result = 0;
        return true;
    }
    const bool isPainting =
        message.message == WM_PAINT && GetStyle() & (LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE);
    const Guard self(*this);
    if (isPainting)
        CallEventHandler(BeginOwnerDrawEvent, this);
    if (!self)
        return true;
    const bool isProcessed = VControl::ProcessMessage(message, result);
    if (isPainting && self)
        CallEventHandler(EndOwnerDrawEvent, this);
    return isProcessed;
}

bool VListBox::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    if (!GetHandle())
        return false;
    const int top = GetTopIndex();
    const VArray<int> selected = GetSelectedList();
    const auto items = fItems->Take();
    const Guard self(*this);
    const bool isCloned = VControl::CloneWindow(style, extendedStyle, data);
    if (!self || !GetHandle())
        return isCloned;
    fItems->PutBack(items);
    for (int i = 0; i < selected.GetCount(); ++i)
        if (HasMultipleSelection())
            SetSelected(selected[i], true);
        else
            fItems->Select(selected[i]);
    SetTopIndex(top);
    if (isCloned && fIsDragList)
        ::MakeDragList(GetHandle());
    return isCloned;
}

bool VListBox::DestroyEventHandler(VListBox*, VEventData*) {
    fItems->DeleteAll();
    return false;
}

// --- Items ---

int VListBox::GetCount() const {
    return fItems->GetCount();
}

int VListBox::Add(const VString& text, int index, void* userData, bool sorted) {
    const int added = fItems->Add(text, index, sorted);
    return added < 0 || SetUserData(added, userData) ? added : -1;
}

int VListBox::Delete(int index) {
    return fItems->Delete(index);
}

bool VListBox::DeleteAll() {
    Reset();
    return true;
}

void VListBox::Reset() {
    fItems->DeleteAll();
}

int VListBox::Find(const VString& text, int start, bool exact) const {
    return fItems->Find(text, start, exact);
}

int VListBox::Select(const VString& text, int start) {
    const int found = static_cast<int>(
        fItems->Send(LB_SELECTSTRING, start, reinterpret_cast<LPARAM>(text.GetAnsiText())));
    NoteChoice();
    return found;
}

VString VListBox::GetText(int index) const {
    return fItems->GetText(index);
}

int VListBox::GetTextLength(int index) const {
    return fItems->GetTextLength(index);
}

int VListBox::GetHeight(int index) const {
    return fItems->GetHeight(index);
}

bool VListBox::SetHeight(int index, int height) {
    return fItems->SetHeight(index, height);
}

void* VListBox::GetUserData(int index) const {
    return fItems->GetUserData(index);
}

bool VListBox::SetUserData(int index, void* data) {
    return fItems->SetUserData(index, data);
}

void* VListBox::GetRealUserData(int index) const {
    return fItems->GetRealUserData(index);
}

bool VListBox::SetRealUserData(int index, void* data) {
    return fItems->SetRealUserData(index, data);
}

bool VListBox::IndirectUserData(bool records) {
    fItems->KeepRecords(records);
    return true;
}

bool VListBox::IgnoreDeleteItem() const {
    return fItems->IsDeleting();
}

unsigned long VListBox::GetItemUserData(unsigned long itemData) const {
    return fItems->GetItemUserData(itemData);
}

// --- Selection ---

int VListBox::GetSelected() const {
    return fItems->GetSelected();
}

bool VListBox::SetSelected(int index) {
    if (!fItems->Select(index))
        return false;
    NoteChoice();
    return true;
}

bool VListBox::GetSelected(int index) const {
    return fItems->Send(LB_GETSEL, index) > 0;
}

bool VListBox::SetSelected(int index, bool selected) {
    return fItems->Send(LB_SETSEL, selected, index) >= 0;
}

int VListBox::GetSelectedCount() const {
    return static_cast<int>(fItems->Send(LB_GETSELCOUNT));
}

VArray<int> VListBox::GetSelectedList() const {
    if (!HasMultipleSelection())
        return GetSelected() < 0 ? VArray<int>() : VArray<int>(GetSelected());
    VArray<int> selected;
    const int count = std::max(GetSelectedCount(), 0);
    selected.SetCount(count);
    fItems->Send(LB_GETSELITEMS, count, reinterpret_cast<LPARAM>(selected.Lock(count)));
    return selected;
}

// --- How they are shown ---

bool VListBox::GetSort() const {
    return GetStyle() & LBS_SORT;
}

bool VListBox::SetSort(bool sort, bool recreate) {
    ChangeStyle(LBS_SORT, sort, recreate);
    return true;
}

int VListBox::GetTopIndex() const {
    return static_cast<int>(fItems->Send(LB_GETTOPINDEX));
}

bool VListBox::SetTopIndex(int index) {
    return fItems->Send(LB_SETTOPINDEX, index) >= 0;
}

int VListBox::GetHorizontalExtent() const {
    return static_cast<int>(fItems->Send(LB_GETHORIZONTALEXTENT));
}

bool VListBox::SetHorizontalExtent(int extent) {
    if (extent == -1) {
        extent = GetHorizontalExtent();
        VDisplayCanvas canvas(this);
        canvas.SetFont(GetFont(true));
        const int count = GetCount();
        for (int i = 0; i < count; ++i) {
            VRect size;
            canvas.CalculateTextRectangle(size, GetText(i).GetAnsiText());
            extent = std::max(extent, size.width);
        }
    }
    fItems->Send(LB_SETHORIZONTALEXTENT, extent);
    return true;
}

bool VListBox::SetColumnWidth(int width) {
    fColumnWidth = width;
    fItems->Send(LB_SETCOLUMNWIDTH, width);
    return true;
}

VLocaleID VListBox::GetLocale() const {
    return VLocaleID(fItems->GetLocale());
}

bool VListBox::SetLocale(const VLocaleID& locale) {
    return fItems->SetLocale(locale.GetID());
}

int VListBox::Retrieve(const VPoint& point) const {
    const long found = fItems->Send(LB_ITEMFROMPOINT, 0, MAKELONG(point.x, point.y));
    return HIWORD(found) ? -1 : LOWORD(found);
}

// --- The window's own, which share their names with those of items ---

int VListBox::GetHeight() const {
    return VControl::GetHeight();
}

bool VListBox::SetHeight(int height, bool repaint) {
    return VControl::SetHeight(height, repaint);
}

VString VListBox::GetText() const {
    return VControl::GetText();
}

bool VListBox::SetText(const VString& text) {
    return VControl::SetText(text);
}

unsigned int VListBox::GetTextLength() const {
    return VControl::GetTextLength();
}

void* VListBox::GetUserData() const {
    return VControl::GetUserData();
}

bool VListBox::SetUserData(void* data) {
    return VControl::SetUserData(data);
}

// --- The application's variables ---

struct VListBox::Variables {
    VArray<VString>* texts = nullptr;
    VArray<int>* selection = nullptr;
    int* selected = nullptr;
    bool* hasColumns = nullptr;
};

VListBox::Variables& VListBox::GetVariables() {
    if (!fVariables)
        fVariables = std::make_unique<Variables>();
    return *fVariables;
}

bool VListBox::SetFDXDataSource(VArray<VString>* texts) {
    GetVariables().texts = texts;
    return true;
}

bool VListBox::SetFDXDataSource(VArray<int>* selected) {
    GetVariables().selection = selected;
    return true;
}

bool VListBox::SetFDXDataSource(int* selected) {
    GetVariables().selected = selected;
    return true;
}

bool VListBox::SetFDXDataSource(bool* hasColumns) {
    GetVariables().hasColumns = hasColumns;
    return true;
}

static int FirstOf(const VArray<int>& list) {
    return list.GetCount() ? list[0] : 0;
}

bool VListBox::FDXIn() {
    if (!fVariables)
        return true;
    const auto& [texts, selection, selected, hasColumns] = *fVariables;
    bool isDone = !texts || fItems->Fill(*texts);
    if (hasColumns)
        *hasColumns = GetStyle() & LBS_MULTICOLUMN;
    if (!HasMultipleSelection())
        return isDone && (!selected || SetSelected(*selected));
    if (selection) {
        for (int i = 0; i < selection->GetCount(); ++i)
            isDone &= SetSelected((*selection)[i], true);
        if (selected)
            *selected = FirstOf(*selection);
    }
    return isDone;
}

bool VListBox::FDXOut() {
    if (!fVariables)
        return true;
    const auto& [texts, selection, selected, hasColumns] = *fVariables;
    const auto store = [&](auto* variable, auto value) {
        if (variable && std::exchange(*variable, value) != value)
            SetFDXModified(true);
    };
    if (!HasMultipleSelection()) {
        store(selected, GetSelected());
    } else if (selection) {
        *selection = GetSelectedList();
        if (selected)
            *selected = FirstOf(*selection);
    }
    store(hasColumns, static_cast<bool>(GetStyle() & LBS_MULTICOLUMN));
    if (texts)
        *texts = fItems->GetTexts();
    return true;
}
