// What the control reports to its parent, and the events that come of it.

#include <string>

#include "commctrl.h"
#include "vapplication.h"
#include "vlistview/data.h"
#include "vwindow/dragging.h"
#include "vwindowevent.h"

static VListViewEventData MakeRecord(const NMLISTVIEW& report) {
    VListViewEventData data;
    data.item = report.iItem;
    data.subItem = report.iSubItem;
    data.newState = report.uNewState;
    data.oldState = report.uOldState;
    data.changed = report.uChanged;
    data.point = VPoint(report.ptAction.x, report.ptAction.y);
    return data;
}

bool VListView::ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) {
    const Guard self(*this);
    const auto& report = *reinterpret_cast<const NMLISTVIEW*>(lParam);
    VListViewEventData data;
    VEventID event = NullEvent;
    switch (code) {
    case NM_CLICK:
        if (fRows)
            fRows->KeepChoice();
        [[fallthrough]];
    case NM_DBLCLK:
        event = code == NM_CLICK ? ClickEvent : DoubleClickEvent;
        if (self)
            FindClickedItem(event, data);
        break;
    case LVN_KEYDOWN:
        if (reinterpret_cast<const NMLVKEYDOWN*>(lParam)->wVKey == VK_RETURN) {
            event = DoubleClickEvent;
            data.item = Retrieve(-1, LVNI_FOCUSED);
        }
        break;
    case LVN_COLUMNCLICK:
        event = ColumnClickEvent;
        data = MakeRecord(report);
        break;
    case LVN_ITEMCHANGED:
        event = ChangeEvent;
        data = MakeRecord(report);
        if (fRows && report.uNewState & ~report.uOldState & LVIS_SELECTED)
            fRows->NoteChoice(report.iItem);
        break;
    case LVN_INSERTITEM:
        data = MakeRecord(report);
        CallEventHandler(InsertItemEvent, this, &data);
        break;
    case LVN_DELETEITEM:
        if (!fIsEmptied)
            FireDeletion(*this, *this, ODT_LISTVIEW, report.iItem, GetUserData(report.iItem));
        if (ItemRecord* record = self ? fRecords->Get(GetRealUserData(report.iItem)) : nullptr) {
            SetRealUserData(report.iItem, nullptr);
            fRecords->Delete(record);
        }
        break;
    case LVN_BEGINLABELEDIT: return BeginLabelEdit(lParam, result);
    case LVN_ENDLABELEDIT: return EndLabelEdit(lParam, result);
    case LVN_GETDISPINFO:
        if (AskForItem(lParam)) {
            result = 0;
            return true;
        }
        break;
    case LVN_BEGINDRAG: DragFrom(*this, 1, report.iItem); break;
    case LVN_BEGINRDRAG: DragFrom(*this, 2, report.iItem); break;
    default: break;
    }
    if (!self)
        return true;
    if (event == NullEvent || (!CallEventHandler(event, this, &data) && self))
        return VControl::ProcessNotify(id, code, lParam, result);
    result = 0;
    return true;
}

// However far the columns have been scrolled.
int VListView::FindRow(int y) const {
    const int top = GetTopIndex(), count = GetCount();
    const VRect first = GetRectangle(top, VLVRectType::Item);
    if (top >= count || y < first.y)
        return -1;
    const int row = top + (y - first.y) / first.height;
    return row < count ? row : -1;
}

// A click beside an item's text counts for its row.
void VListView::FindClickedItem(VEventID event, VListViewEventData& data) const {
    POINT place = {};
    ::GetCursorPos(&place);
    ::ScreenToClient(GetHandle(), &place);
    data.item = Retrieve(VPoint(place.x, place.y));
    if (GetView() != VLVViewType::Report)
        return;
    if (data.item < 0)
        data.item = FindRow(place.y);
    if (data.item < 0 || !HasEventHandler(event))
        return;
    int edge = GetRectangle(data.item, VLVRectType::Item).x;
    const int count = GetColumnCount();
    for (int i = 0; i < count; ++i) {
        edge += GetColumnWidth(i);
        if (edge >= place.x) {
            data.subItem = i;
            return;
        }
    }
}

// --- Items that are edited, or that have to be asked for ---

static VListViewItemEventData MakeRecord(const LVITEM& item, void* userData) {
    VListViewItemEventData data;
    data.mask = item.mask;
    data.item = item.iItem;
    data.subItem = item.iSubItem;
    data.state = item.state;
    data.stateMask = item.stateMask;
    data.text = item.pszText;
    data.textCapacity = item.cchTextMax;
    data.image = item.iImage;
    data.userData = userData;
    return data;
}

bool VListView::AskForItem(unsigned long lParam) {
    LVITEM& item = reinterpret_cast<NMLVDISPINFO*>(lParam)->item;
    VListViewItemEventData data = MakeRecord(item, GetUserData(item.iItem));
    void* const userData = data.userData;
    const Guard self(*this);
    if (!CallEventHandler(NeedItemTextEvent, this, &data) || !self)
        return !self;
    item.mask = data.mask;
    item.state = data.state;
    item.stateMask = data.stateMask;
    item.pszText = data.text;
    item.cchTextMax = data.textCapacity;
    item.iImage = data.image;
    if (data.userData != userData)
        SetUserData(data.item, data.userData);
    return true;
}

bool VListView::BeginLabelEdit(unsigned long lParam, long& result) {
    const LVITEM& item = reinterpret_cast<const NMLVDISPINFO*>(lParam)->item;
    const auto field = reinterpret_cast<HWND>(Send(LVM_GETEDITCONTROL));
    if (field)
        AssociateInputContext(field);
    const Guard self(*this);
    VListViewItemEventData data = MakeRecord(item, GetUserData(item.iItem));
    std::string text = GetText(item.iItem, item.iSubItem).GetAnsiText();
    data.text = text.data();
    data.textCapacity = 0;
    data.image = GetImageIndex(item.iItem);
    if (self)
        CallEventHandler(BeginLabelEditEvent, this, &data);
    result = data.result;
    if (!self || !fRows || fRows->IsShowing() || result)
        return true;
    result = fRows->OpenEdit(item.iItem, static_cast<short>(item.iSubItem)) != item.iItem;
    if (const VString now = self ? GetText(item.iItem) : VString(); self && now != text.c_str())
        ::SetWindowText(field, now.GetAnsiText());
    return true;
}

// The control keeps its text; the new one is set here, unless a handler has dealt with it.
bool VListView::EndLabelEdit(unsigned long lParam, long& result) {
    const LVITEM& item = reinterpret_cast<const NMLVDISPINFO*>(lParam)->item;
    const VString text = item.pszText;
    const int subItem = item.iSubItem;
    int index = item.iItem;
    result = 0;
    if (fRows && fRows->KeepLabel(index, text))
        return true;
    VListViewItemEventData data = MakeRecord(item, GetUserData(index));
    const Guard self(*this);
    if (CallEventHandler(EndLabelEditEvent, this, &data) || !self || !data.text || index < 0)
        return true;
    const VString before = GetText(index, subItem);
    if (text == before)
        return true;
    if (fRows)
        index = fRows->OpenEdit(index, static_cast<short>(subItem));
    if (self && index >= 0 && GetText(index, subItem) == before)
        SetText(index, text, subItem, true);
    else if (self)
        VApplication::Beep();  // what others have stored there meanwhile stays
    return true;
}
