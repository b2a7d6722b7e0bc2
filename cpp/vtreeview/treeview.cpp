#include "vtreeview.h"

#include "vcontrol/fields.h"
#include "vdragdrop.h"
#include "vimagelist.h"
#include "vtreeview/items.h"
#include "vwindowevent.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {DragEnterEvent, &VTreeView::DragEnterHandler},
        {DragOverEvent, &VTreeView::DragOverHandler},
        {DragLeaveEvent, &VTreeView::DragLeaveHandler},
        {RightClickEvent, &VTreeView::RightClickEventHandler},
        {DestroyEvent, &VTreeView::DestroyEventHandler},
        {},
    };
    return handlers;
}

VTreeView::VTreeView() {
    SetBackColor(VColorValue::Window);
    SetForeColor(VColorValue::WindowText);
    SetDragMode(VDragMode::Window);
    ShareEventHandlerList(GetDefaultHandlers());
    SetParentMenuHandler(&VTreeView::ContextMenuEventHandler);
}

VTreeView::~VTreeView() {
    RemoveOwnEventHandlers();
    Destroy();
}

const char* VTreeView::InitializeClass() {
    InitializeCommonControls();
    return "SysTreeView32";
}

VStyle VTreeView::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT;
}

VStyle VTreeView::GetDefaultExtendedStyle() const {
    return VControl::GetDefaultExtendedStyle() | GetFieldEdge();
}

VColor VTreeView::GetBackColor(bool resolve) const {
    return GetFieldColor(VControl::GetBackColor(resolve), resolve);
}

// --- Its window ---

// Items tell their end to a parent that may not have an object any more, so the view tells it
// first.
void VTreeView::ReleaseRecords() {
    Walk(nullptr, [this](VTreeViewItemHandle item) {
        const Guard self(*this);
        ReleaseRecord(item, FindRecord(item));
        if (self) {
            TVITEM record = MakeRecord(item, TVIF_PARAM);
            Send(*this, TVM_SETITEM, record);
        }
        return true;
    });
}

bool VTreeView::DestroyEventHandler(VTreeView*, VEventData*) {
    const Guard self(*this);
    if (GetHandle())
        ReleaseRecords();
    if (self)
        DeleteAll();
    return false;
}

bool VTreeView::Destroy() {
    fLabelEditBox.reset();
    if (GetHandle()) {
        FastSendMessage(TVM_SETIMAGELIST, TVSIL_STATE, 0);
        FastSendMessage(TVM_SETIMAGELIST, TVSIL_NORMAL, 0);
        const Guard self(*this);
        DestroyEventHandler(this, nullptr);
        if (!self)
            return true;
    }
    return VControl::Destroy();
}
