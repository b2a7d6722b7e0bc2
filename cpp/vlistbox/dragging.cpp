// Lists whose items a person brings into another order.

#include "commctrl.h"
#include "vdragdrop.h"
#include "vlistbox.h"
#include "vmessage.h"
#include "winuser.h"

bool VListBox::MakeDraggable() {
    if (fIsDragList)
        return true;
    fIsDragList = ::MakeDragList(GetHandle());
    if (fIsDragList) {
        SetEventHandler(DragEnterEvent, this, &VListBox::DragEnterHandler);
        SetEventHandler(DragOverEvent, this, &VListBox::DragOverHandler);
        SetEventHandler(DragLeaveEvent, this, &VListBox::DragLeaveHandler);
    }
    return fIsDragList;
}

void VListBox::CopyWindowData(HWND, HWND to) {
    if (fIsDragList)
        ::MakeDragList(to);
}

// The system's own way of dragging doesn't begin: this one can also leave the list.
bool VListBox::DragItem(const VMessage& message) {
    const auto* report = reinterpret_cast<const DRAGLISTINFO*>(message.lParam);
    if (report->uNotification != DL_BEGINDRAG)
        return false;
    VDragInfo info;
    info.Initialize(this);
    fDraggedItem = ::LBItemFromPt(GetHandle(), report->ptCursor, false);
    if (fDraggedItem < 0)
        return true;
    info.item = fDraggedItem;

    const Guard self(*this);
    const VString sourceTag = GetDragSourceTag();
    const VString targetTag = GetDragTargetTag();
    if (fIsDragList) {  // it takes its own items
        const VString tag = sourceTag.GetEmpty() ? "__ListBoxDummyDragTag" : sourceTag;
        SetDragSourceTag(tag);
        SetDragTargetTag(tag);
    }
    VDragEventData data;
    data.info = &info;
    constexpr unsigned long kLeftButton = 1;
    if (VWindow* source = FindDragSource(data, &info))
        source->StartDrag(data, kLeftButton, &info);
    if (self && fIsDragList) {
        SetDragSourceTag(sourceTag);
        SetDragTargetTag(targetTag);
    }
    if (self)
        fDraggedItem = -1;
    return true;
}

bool VListBox::WantsDragMessage(unsigned long) const {
    return !fIsDragList;
}

bool VListBox::FillDragEventData(VDragEventData& data) const {
    if (::GetCapture() || !data.info)
        return false;
    data.texts.SetCount(1);
    data.texts[0] = GetText(static_cast<int>(data.info->item));
    data.info->userData = reinterpret_cast<long>(GetUserData());
    return true;
}

int VListBox::FindDropIndex(const VPoint& screenPoint) const {
    return ::LBItemFromPt(GetHandle(), POINT{screenPoint.x, screenPoint.y}, true);
}

static void Mark(const VListBox& box, int item) {
    ::DrawInsert(::GetParent(box.GetHandle()), box.GetHandle(), item);
}

bool VListBox::DragEnterHandler(VListBox*, VDragEventData* data) {
    VItemBox::DragEnterHandler(this, data);
    return true;
}

bool VListBox::DragOverHandler(VListBox*, VDragEventData* data) {
    VItemBox::DragOverHandler(this, data);
    data->image.DragShow(false);
    Mark(*this, FindDropIndex(data->point));
    data->image.DragShow(true);
    return true;
}

bool VListBox::DragLeaveHandler(VListBox*, VDragEventData*) {
    Mark(*this, -1);
    return true;
}

// What comes from elsewhere is the application's to take.
bool VListBox::DragDropHandler(VListBox*, VDragEventData* data) {
    if (!fIsDragList)
        return false;
    Mark(*this, -1);
    if (!data->info || data->info->source != this || fDraggedItem < 0)
        return true;
    const int place = FindDropIndex(data->point);
    if (place >= 0 && place != fDraggedItem)
        MoveItem(fDraggedItem, place, GetText(fDraggedItem));
    return true;
}

bool VListBox::DragEndHandler(VListBox*, VDragEventData*) {
    if (GetCapture())
        SetCapture(false);
    return false;
}
