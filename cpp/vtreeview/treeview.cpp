#include "vtreeview.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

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
}

VTreeView::~VTreeView() {
    RemoveOwnEventHandlers();
    Destroy();
    if (VWindow* parent = GetParent())
        parent->RemoveEventHandler(ContextMenuEvent, this, &VTreeView::ContextMenuEventHandler);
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

// The parent is asked for context menus, also for that of the view.
bool VTreeView::SetParent(VWindow* parent) {
    const VWindow* former = GetParent();
    if (former == parent)
        return VControl::SetParent(parent);
    const VEventHandler handler = &VTreeView::ContextMenuEventHandler;
    auto leave = [&] {
        if (VWindow* present = GetParent())
            present->RemoveEventHandler(ContextMenuEvent, this, handler);
    };
    leave();
    const Guard self(*this);
    const bool isSet = VControl::SetParent(parent);
    if (!self)
        return false;
    leave();
    if (VWindow* present = GetParent())
        present->SetEventHandler(ContextMenuEvent, this, handler);
    return isSet;
}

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

bool VTreeView::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    if (!GetHandle())
        return false;
    const Guard self(*this);
    FastSendMessage(TVM_ENDEDITLABELNOW, false, 0);
    if (!self)
        return false;
    fContextMenuShown = false;
    fRightClicked = fHighlighted = nullptr;
    return VControl::CloneWindow(style, extendedStyle, data);
}

// The records of the items belong to the new ones then.
void VTreeView::CopyWindowData(HWND from, HWND to) {
    VControl::CopyWindowData(from, to);
    SetImageList(fImages, VTVImageListType::Normal);
    SetImageList(fStateImages, VTVImageListType::State);
    auto next = [from](WPARAM relation, HTREEITEM item = nullptr) {
        return reinterpret_cast<HTREEITEM>(
            ::SendMessage(from, TVM_GETNEXTITEM, relation, reinterpret_cast<LPARAM>(item)));
    };
    const HTREEITEM caret = next(TVGN_CARET), top = next(TVGN_FIRSTVISIBLE);
    HTREEITEM newTop = nullptr;
    std::string text(fTextCapacity, '\0');
    std::vector<HTREEITEM> parents{TVI_ROOT};
    HTREEITEM item = next(TVGN_ROOT);
    while (item) {
        TVINSERTSTRUCT copy{parents.back(), TVI_LAST, MakeRecord(item, kAllParts)};
        copy.item.stateMask = ~0U;
        copy.item.pszText = text.data();
        copy.item.cchTextMax = static_cast<int>(text.size());
        ::SendMessage(from, TVM_GETITEM, 0, reinterpret_cast<LPARAM>(&copy.item));
        if (const auto* record = reinterpret_cast<const Item*>(copy.item.lParam))
            copy.item.cChildren = static_cast<int>(record->children);
        if (copy.item.cChildren == static_cast<int>(VTreeViewCChildren::Automatic))
            copy.item.mask &= ~TVIF_CHILDREN;
        // The one that comes selected is the selected one, whatever others look like.
        const UINT state = std::exchange(copy.item.state, (copy.item.state & ~TVIS_SELECTED) |
                                                              (item == caret ? TVIS_SELECTED : 0));
        const auto made = reinterpret_cast<HTREEITEM>(Send(*this, TVM_INSERTITEM, copy));
        if (state != copy.item.state)
            SetState(made, state, TVIS_SELECTED);
        if (item == top)
            newTop = made;

        if (const HTREEITEM child = next(TVGN_CHILD, item)) {
            parents.push_back(made);
            item = child;
            continue;
        }
        HTREEITEM behind = next(TVGN_NEXT, item);
        while (!behind && (item = next(TVGN_PARENT, item))) {
            parents.pop_back();
            behind = next(TVGN_NEXT, item);
        }
        item = behind;
    }
    FastSendMessage(TVM_SELECTITEM, TVGN_FIRSTVISIBLE, reinterpret_cast<long>(newTop));
}
