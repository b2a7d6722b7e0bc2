// What the control reports, and what becomes of it.
#include "vcontrol/itemrecords.h"
#include "vdragdrop.h"
#include "vimagelist.h"
#include "vstring.h"
#include "vtreeview/items.h"
#include "vwindow/dragging.h"
#include "vwindowevent.h"
#include "winuser.h"

namespace {

VPoint GetPointer() {
    POINT place = {};
    ::GetCursorPos(&place);
    return VPoint(place);
}

VTreeViewItemEventData Describe(const TVITEM& item) {
    VTreeViewItemEventData data;
    data.mask = item.mask;
    data.item = item.hItem;
    data.state = item.state;
    data.stateMask = item.stateMask;
    data.text = item.pszText;
    data.textCapacity = item.cchTextMax;
    data.image = item.iImage;
    data.selectedImage = item.iSelectedImage;
    data.children = item.cChildren;
    data.parameter = item.lParam;
    return data;
}

VTreeViewEventData Describe(const NMTREEVIEW& report) {
    VTreeViewEventData data;
    data.item = report.itemNew.hItem;
    data.previousItem = report.itemOld.hItem;
    return data;
}

}  // namespace

bool VTreeView::ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) {
    const auto& report = *reinterpret_cast<const NMTREEVIEW*>(lParam);
    const Guard self(*this);
    auto fire = [&](VEventID event) {
        VTreeViewEventData data = Describe(report);
        CallEventHandler(event, this, &data);
        return data.result;
    };
    bool isTaken = false;
    switch (code) {
    case NM_CLICK: isTaken = FireForPointer(ClickEvent); break;
    case NM_DBLCLK: isTaken = FireForPointer(DoubleClickEvent); break;
    case NM_RCLICK: isTaken = FireForPointer(RightClickEvent); break;
    case TVN_SELCHANGING: result = fire(SelectChangingEvent); return true;
    case TVN_SELCHANGED: fire(SelectEvent); break;
    case TVN_ITEMEXPANDING:
        result = fire(report.action & TVE_COLLAPSE ? CollapseEvent : ExpandEvent);
        return true;
    case TVN_KEYDOWN:
        if (reinterpret_cast<const NMTVKEYDOWN&>(report).wVKey == VK_RETURN) {
            VTreeViewEventData data;
            data.item = GetSelectedItem();
            CallEventHandler(DoubleClickEvent, this, &data);
        }
        break;
    case TVN_GETDISPINFO: isTaken = AskForContents(lParam); break;
    case TVN_DELETEITEM:
        ReleaseRecord(report.itemOld.hItem, reinterpret_cast<Item*>(report.itemOld.lParam));
        result = 0;
        return true;
    case TVN_BEGINLABELEDIT:
        if (BeginLabelEdit(lParam, result))
            return true;
        break;
    case TVN_ENDLABELEDIT:
        EndLabelEdit(lParam);
        result = 0;
        return true;
    case TVN_BEGINDRAG:
    case TVN_BEGINRDRAG:
        DragFrom(*this, code == TVN_BEGINDRAG ? 1 : 2,
                 reinterpret_cast<long>(report.itemNew.hItem));
        break;
    default: break;
    }
    if (self && !isTaken)
        return VControl::ProcessNotify(id, code, lParam, result);
    result = 0;
    return true;
}

// --- Items ---

bool VTreeView::AskForContents(unsigned long lParam) {
    TVITEM& item = reinterpret_cast<NMTVDISPINFO*>(lParam)->item;
    VTreeViewItemEventData data = Describe(item);
    if (!CallEventHandler(NeedItemTextEvent, this, &data))
        return false;
    item = {data.mask,         data.item,  data.state,         data.stateMask, data.text,
            data.textCapacity, data.image, data.selectedImage, data.children,  data.parameter};
    return true;
}

// The handlers may delete the item once more, or the view.
void VTreeView::ReleaseRecord(VTreeViewItemHandle item, Item* record) {
    for (VTreeViewItemHandle* kept : {&fRightClicked, &fHighlighted})
        if (*kept == item)
            *kept = nullptr;
    if (!record || std::exchange(record->isLeaving, true))
        return;
    const std::unique_ptr<Item> released(record);
    FireDeletion(*this, *this, 0, reinterpret_cast<unsigned long>(item), record->data);
}

// --- Clicks and context menus ---

bool VTreeView::FireForPointer(VEventID event) {
    VPoint place = GetPointer();
    MapWindowPoint(nullptr, this, place);
    VTreeViewEventData data;
    data.item = Retrieve(place);
    if (!FindRecord(data.item))
        data.item = nullptr;
    if (event != RightClickEvent)
        return CallEventHandler(event, this, &data);
    const Guard self(*this);
    fRightClicked = data.item;
    const bool isTaken = CallEventHandler(event, this, &data);
    if (self)
        fRightClicked = nullptr;
    return isTaken;
}

bool VTreeView::RightClickEventHandler(VTreeView*, VTreeViewEventData*) {
    const VPoint place = GetPointer();
    VContextMenuEventData data;
    data.window = this;
    data.clickedWindow = GetHandle();
    data.x = place.x;
    data.y = place.y;
    fContextMenuShown = true;
    CallEventHandler(ContextMenuEvent, this, &data);
    return true;
}

bool VTreeView::ContextMenuEventHandler(VWindow*, VContextMenuEventData* data) {
    if (data->clickedWindow != GetHandle())
        return false;
    if (!std::exchange(fContextMenuShown, false))
        return CallEventHandler(ContextMenuEvent, this, data);
    data->result = 0;
    return true;
}

// --- Changing a text ---

bool VTreeView::BeginLabelEdit(unsigned long lParam, long& result) {
    const auto field = reinterpret_cast<HWND>(FastSendMessage(TVM_GETEDITCONTROL, 0, 0));
    fLabelEditBox = std::make_unique<VTreeViewTextBox>();
    if (field) {
        AssociateInputContext(field);
        fLabelEditBox->AttachToWindow(field, false, true);
    }
    VTreeViewItemEventData data = Describe(reinterpret_cast<const NMTVDISPINFO*>(lParam)->item);
    if (!CallEventHandler(BeginLabelEditEvent, this, &data))
        return false;
    result = data.result;
    return true;
}

void VTreeView::EndLabelEdit(unsigned long lParam) {
    VTreeViewItemEventData data = Describe(reinterpret_cast<const NMTVDISPINFO*>(lParam)->item);
    const VTreeViewItemHandle item = data.item;
    const bool isGivenUp = !data.text;
    const VString text = data.text;
    const Guard self(*this);
    if (!CallEventHandler(EndLabelEditEvent, this, &data) && self && !isGivenUp)
        SetText(item, text);
}

// --- Dragging ---

bool VTreeView::WantsDragMessage(unsigned long) const {
    return false;
}

bool VTreeView::FillDragEventData(VDragEventData& data) const {
    if (::GetCapture() || !data.info)
        return false;
    const auto item = reinterpret_cast<VTreeViewItemHandle>(data.info->item);
    const VImageList image = CreateDragImage(item);
    if (image.GetHandle())
        data.image = image;
    data.texts.SetCount(1);
    data.texts[0] = GetText(item);
    return true;
}

// A drop that follows at once means the item under the pointer, too.
bool VTreeView::DragEnterHandler(VTreeView*, VDragEventData* data) {
    if (!VWindow::DragEnterHandler(this, data) || data->effect == kDragNone)
        return true;
    const Guard self(*this);
    data->image.DragShow(false);
    BringToTop();
    if (self)
        Update();
    data->image.DragShow(true);
    if (!self)
        return true;
    fHighlighted = nullptr;
    return DragOverHandler(this, data);
}

bool VTreeView::DragOverHandler(VTreeView*, VDragEventData* data) {
    if (!VWindow::DragOverHandler(this, data) || data->effect == kDragNone)
        return true;
    VPoint place = data->point;
    MapWindowPoint(nullptr, this, place);
    const VTreeViewItemHandle item = Retrieve(place);
    Highlight(GetRectangle(item, true).Contains(place) ? item : nullptr, *data);
    return true;
}

bool VTreeView::DragLeaveHandler(VTreeView*, VDragEventData* data) {
    Highlight(nullptr, *data);
    return true;
}

// An item that was selected already stays as it is.
void VTreeView::Highlight(VTreeViewItemHandle item, const VDragEventData& data) {
    const VTreeViewItemHandle next = item == fHighlighted || !GetSelected(item) ? item : nullptr;
    if (next == fHighlighted)
        return;
    const Guard self(*this);
    data.image.DragShow(false);
    if (fHighlighted)
        SetSelected(fHighlighted, false, false);
    fHighlighted = next;
    if (next)
        SetSelectedItem(next);
    if (self)
        Update();
    data.image.DragShow(true);
}
