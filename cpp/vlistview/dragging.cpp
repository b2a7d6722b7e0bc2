// Items that are dragged, and those that others are dropped on.

#include "commctrl.h"
#include "vdragdrop.h"
#include "vimagelist.h"
#include "vlistview.h"

VImageList VListView::CreateDragImage(int index, VPoint* origin) const {
    POINT corner = {};
    const auto images = reinterpret_cast<HIMAGELIST>(
        Send(LVM_CREATEDRAGIMAGE, index, reinterpret_cast<LPARAM>(&corner)));
    if (origin)
        *origin = VPoint(corner.x, corner.y);
    return images ? VImageList(images) : VImageList();
}

// Drags of items begin with a report of the control.
bool VListView::WantsDragMessage(unsigned long) const {
    return false;
}

bool VListView::FillDragEventData(VDragEventData& data) const {
    if (::GetCapture() || !data.info)
        return false;
    const int item = static_cast<int>(data.info->item);
    if (VImageList image = CreateDragImage(item); image.GetHandle())
        data.image = image;
    data.texts = GetText(item);
    return true;
}

// Selects the item that something would be dropped on; -1 for none.
void VListView::HighlightDrop(int item, VDragEventData& data) {
    if (item == fDropItem)
        return;
    const Guard self(*this);
    data.image.DragShow(false);
    if (fDropItem >= 0)
        SetState(fDropItem, 0, LVIS_SELECTED | LVIS_FOCUSED);
    if (!self)
        return;
    fDropItem = -1;
    if (item >= 0 && !GetState(item, LVIS_SELECTED)) {
        fDropItem = item;
        SetState(item, LVIS_SELECTED, LVIS_SELECTED);
    }
    if (self)
        Update(false);
    data.image.DragShow(true);
}

// A drop that follows at once means the item under the pointer, too.
bool VListView::DragEnterHandler(VListView*, VDragEventData* data) {
    fDropItem = -1;
    return DragOverHandler(this, data);
}

bool VListView::DragOverHandler(VListView*, VDragEventData* data) {
    VControl::DragOverHandler(this, data);
    if (data->effect == kDragNone)
        return true;
    VPoint place = data->point;
    MapWindowPoint(nullptr, this, place);
    HighlightDrop(Retrieve(place), *data);
    return true;
}

bool VListView::DragLeaveHandler(VListView*, VDragEventData* data) {
    HighlightDrop(-1, *data);
    return true;
}
