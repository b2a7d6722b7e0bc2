#include "vlistbox.h"

#include <algorithm>

#include "commctrl.h"
#include "vcanvas.h"
#include "vdragdrop.h"
#include "vfont.h"
#include "vlistbox/data.h"
#include "vwindowevent.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {DragEndEvent, &VListBox::DragEndHandler},
        {DragDropEvent, &VListBox::DragDropHandler},
        {},
    };
    return handlers;
}

VListBox::VListBox() : VItemBox(kListBox) {
    SetEventHandlerList(GetDefaultHandlers());
}

VListBox::~VListBox() {
    EndEdit();
}

const char* VListBox::InitializeClass() {
    return "LISTBOX";
}

VStyle VListBox::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | WS_BORDER | WS_VSCROLL | LBS_NOINTEGRALHEIGHT | LBS_HASSTRINGS |
           LBS_NOTIFY;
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
        return VItemBox::ProcessCommand(id, code, lParam, result);
    result = 0;
    return true;
}

bool VListBox::ProcessMessage(const VMessage& message, long& result) {
    static const UINT dragList = ::RegisterWindowMessage("commctrl_DragListMsg");
    if (message.message == dragList && DragItem(message)) {
        result = 0;
        return true;
    }
    return VItemBox::ProcessMessage(message, result);
}

// --- Items ---

int VListBox::Select(const VString& text, int start) {
    const int found = static_cast<int>(
        Send(LB_SELECTSTRING, start, reinterpret_cast<LPARAM>(text.GetAnsiText())));
    NoteChoice();
    return found;
}

// --- Selection ---

bool VListBox::SetSelected(int index) {
    if (!SelectItem(index))
        return false;
    NoteChoice();
    return true;
}

bool VListBox::GetSelected(int index) const {
    return Send(LB_GETSEL, index) > 0;
}

bool VListBox::SetSelected(int index, bool selected) {
    return Send(LB_SETSEL, selected, index) >= 0;
}

int VListBox::GetSelectedCount() const {
    return static_cast<int>(Send(LB_GETSELCOUNT));
}

VArray<int> VListBox::GetSelectedList() const {
    if (!HasMultipleSelection())
        return GetSelected() < 0 ? VArray<int>() : VArray<int>(GetSelected());
    VArray<int> selected;
    const int count = std::max(GetSelectedCount(), 0);
    selected.SetCount(count);
    Send(LB_GETSELITEMS, count, reinterpret_cast<LPARAM>(selected.Lock(count)));
    return selected;
}

// --- How they are shown ---

int VListBox::GetTopIndex() const {
    return static_cast<int>(Send(LB_GETTOPINDEX));
}

bool VListBox::SetTopIndex(int index) {
    return Send(LB_SETTOPINDEX, index) >= 0;
}

int VListBox::GetHorizontalExtent() const {
    return static_cast<int>(Send(LB_GETHORIZONTALEXTENT));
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
    Send(LB_SETHORIZONTALEXTENT, extent);
    return true;
}

bool VListBox::SetColumnWidth(int width) {
    fColumnWidth = width;
    Send(LB_SETCOLUMNWIDTH, width);
    return true;
}

int VListBox::Retrieve(const VPoint& point) const {
    const long found = Send(LB_ITEMFROMPOINT, 0, MAKELONG(point.x, point.y));
    if (HIWORD(found))
        return -1;
    // Only 16 bits of the index come back; it lies not far behind the first one that is seen.
    const int top = GetTopIndex();
    return top + static_cast<uint16_t>(LOWORD(found) - top);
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
    bool isDone = !texts || SetTexts(*texts);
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
        *texts = GetTexts();
    return true;
}
