// The items of a tree view.
#include "vtreeview/items.h"

#include <algorithm>
#include <string>

#include "vcolor.h"
#include "vimagelist.h"
#include "vstring.h"

namespace {

constexpr int kStateImageShift = 12;

// A value that the control knows of an item; 0 without one.
template <class Value>
Value Read(const VTreeView& view, VTreeViewItemHandle item, UINT part, Value TVITEM::*value) {
    TVITEM record = MakeRecord(item, part);
    record.stateMask = ~0U;
    return Send(view, TVM_GETITEM, record) ? record.*value : Value();
}

template <class Value>
bool Write(const VTreeView& view, VTreeViewItemHandle item, UINT part, Value TVITEM::*value,
           Value written) {
    TVITEM record = MakeRecord(item, part);
    record.*value = written;
    return Send(view, TVM_SETITEM, record);
}

void SetRecordText(TVITEM& record, const VString& text) {
    record.pszText = const_cast<char*>(text.GetAnsiText());
    record.cchTextMax = static_cast<int>(text.GetAnsiSize()) + 1;
}

}  // namespace

VTreeView::Item* VTreeView::FindRecord(VTreeViewItemHandle item) const {
    return reinterpret_cast<Item*>(Read(*this, item, TVIF_PARAM, &TVITEM::lParam));
}

// --- Coming and going ---

VTreeViewItemHandle VTreeView::Add(const VString& text, VTreeViewItemHandle parent, int image,
                                   int selectedImage, int stateImage,
                                   VTreeViewItemHandle insertAfter, void* userData,
                                   VTreeViewCChildren children) {
    auto record = std::make_unique<Item>(Item{selectedImage < 0, userData});
    TVINSERTSTRUCT added = {parent, insertAfter ? insertAfter : TVI_LAST};
    added.item = MakeRecord(nullptr, TVIF_TEXT | TVIF_IMAGE | TVIF_PARAM | TVIF_SELECTEDIMAGE);
    SetRecordText(added.item, text);
    fTextCapacity = std::max(fTextCapacity, static_cast<unsigned>(added.item.cchTextMax));
    added.item.iImage = std::max(image, 0);
    added.item.iSelectedImage = selectedImage < 0 ? added.item.iImage : selectedImage;
    added.item.lParam = reinterpret_cast<LPARAM>(record.get());
    if (children != VTreeViewCChildren::Automatic) {
        added.item.mask |= TVIF_CHILDREN;
        added.item.cChildren = static_cast<int>(children);
    }
    if (stateImage > 0) {
        added.item.mask |= TVIF_STATE;
        added.item.state = stateImage << kStateImageShift;
        added.item.stateMask = TVIS_STATEIMAGEMASK;
    }
    const long item = Send(*this, TVM_INSERTITEM, added);
    if (item)
        record.release();
    return reinterpret_cast<VTreeViewItemHandle>(item);
}

bool VTreeView::Delete(VTreeViewItemHandle item) {
    return Send(*this, TVM_DELETEITEM, item);
}

unsigned long VTreeView::GetCount() const {
    return FastSendMessage(TVM_GETCOUNT, 0, 0);
}

// --- What an item is ---

bool VTreeView::GetText(VTreeViewItemHandle item, VString& text) const {
    std::string buffer(fTextCapacity, '\0');
    TVITEM record = MakeRecord(item, TVIF_TEXT);
    record.pszText = buffer.data();
    record.cchTextMax = static_cast<int>(buffer.size());
    const bool isRead = Send(*this, TVM_GETITEM, record);
    text = isRead ? buffer.c_str() : "";
    return isRead;
}

VString VTreeView::GetText(VTreeViewItemHandle item) const {
    VString text;
    GetText(item, text);
    return text;
}

bool VTreeView::SetText(VTreeViewItemHandle item, const VString& text) {
    TVITEM record = MakeRecord(item, TVIF_TEXT);
    SetRecordText(record, text);
    fTextCapacity = std::max(fTextCapacity, static_cast<unsigned>(record.cchTextMax));
    return Send(*this, TVM_SETITEM, record);
}

void* VTreeView::GetUserData(VTreeViewItemHandle item) const {
    const Item* record = FindRecord(item);
    return record ? record->data : nullptr;
}

bool VTreeView::SetUserData(VTreeViewItemHandle item, void* data) {
    Item* record = FindRecord(item);
    if (record)
        record->data = data;
    return record;
}

int VTreeView::GetImageIndex(VTreeViewItemHandle item) const {
    return Read(*this, item, TVIF_IMAGE, &TVITEM::iImage);
}

bool VTreeView::SetImageIndex(VTreeViewItemHandle item, int image) {
    if (!Write(*this, item, TVIF_IMAGE, &TVITEM::iImage, image))
        return false;
    const Item* record = FindRecord(item);
    return !record || !record->followsImage || SetSelectedImageIndex(item, -1);
}

int VTreeView::GetSelectedImageIndex(VTreeViewItemHandle item) const {
    return Read(*this, item, TVIF_SELECTEDIMAGE, &TVITEM::iSelectedImage);
}

bool VTreeView::SetSelectedImageIndex(VTreeViewItemHandle item, int image) {
    if (Item* record = FindRecord(item))
        record->followsImage = image < 0;
    return Write(*this, item, TVIF_SELECTEDIMAGE, &TVITEM::iSelectedImage,
                 image < 0 ? GetImageIndex(item) : image);
}

int VTreeView::GetStateImageIndex(VTreeViewItemHandle item) const {
    return static_cast<int>(GetState(item, TVIS_STATEIMAGEMASK) >> kStateImageShift);
}

bool VTreeView::SetStateImageIndex(VTreeViewItemHandle item, int image) {
    return SetState(item, image << kStateImageShift, TVIS_STATEIMAGEMASK);
}

unsigned int VTreeView::GetState(VTreeViewItemHandle item, unsigned int mask) const {
    return Read(*this, item, TVIF_STATE, &TVITEM::state) & mask;
}

bool VTreeView::SetState(VTreeViewItemHandle item, unsigned int state, unsigned int mask) {
    TVITEM record = MakeRecord(item, TVIF_STATE);
    record.state = state;
    record.stateMask = mask;
    return Send(*this, TVM_SETITEM, record);
}

// --- Open and closed ---

bool VTreeView::Expand(VTreeViewItemHandle item) {
    return Send(*this, TVM_EXPAND, item, TVE_EXPAND);
}

bool VTreeView::Collapse(VTreeViewItemHandle item, bool reset) {
    return Send(*this, TVM_EXPAND, item, TVE_COLLAPSE | (reset ? TVE_COLLAPSERESET : 0));
}

bool VTreeView::Toggle(VTreeViewItemHandle item) {
    return Send(*this, TVM_EXPAND, item, TVE_TOGGLE);
}

// Items may get what they hold only when they open.
bool VTreeView::ExpandAll(VTreeViewItemHandle item, bool includeItem) {
    const Guard self(*this);
    const bool isOpen = !item || !includeItem || Expand(item);
    return self &&
           Walk(item,
                [this](VTreeViewItemHandle each) {
                    Expand(each);
                    return true;
                }) &&
           isOpen;
}

bool VTreeView::CollapseAll(VTreeViewItemHandle item) {
    return Walk(item, [this](VTreeViewItemHandle each) {
        Collapse(each);
        return true;
    });
}

bool VTreeView::GetExpanded(VTreeViewItemHandle item) const {
    return GetState(item, TVIS_EXPANDED);
}

bool VTreeView::SetExpanded(VTreeViewItemHandle item, bool expanded) {
    return SetState(item, expanded ? TVIS_EXPANDED : 0, TVIS_EXPANDED);
}

// --- Selection ---

VTreeViewItemHandle VTreeView::GetSelectedItem() const {
    return Retrieve(nullptr, TVGN_CARET);
}

bool VTreeView::SetSelectedItem(VTreeViewItemHandle item) {
    return Send(*this, TVM_SELECTITEM, item, TVGN_CARET);
}

bool VTreeView::GetSelected(VTreeViewItemHandle item) const {
    return GetState(item, TVIS_SELECTED);
}

bool VTreeView::SetSelected(VTreeViewItemHandle item, bool selected, bool caret) {
    return caret ? SetSelectedItem(item)
                 : SetState(item, selected ? TVIS_SELECTED : 0, TVIS_SELECTED);
}

// --- Finding ---

VTreeViewItemHandle VTreeView::Retrieve(VTreeViewItemHandle item, unsigned int code) const {
    return !item && code == TVGN_CARET && fRightClicked ? fRightClicked
                                                        : FindItem(*this, code, item);
}

VTreeViewItemHandle VTreeView::Retrieve(const VPoint& point) const {
    TVHITTESTINFO hit = {point.GetPOINT()};
    Send(*this, TVM_HITTEST, hit);
    return hit.hItem;
}

bool VTreeView::EnumerateChildren(VTreeViewItemHandle item, VObject* object, Function function,
                                  void* data) {
    return Walk(item, [&](VTreeViewItemHandle each) { return function(object, this, each, data); });
}

bool VTreeView::Enumerate(VObject* object, Function function, void* data) {
    return EnumerateChildren(nullptr, object, function, data);
}

// --- Place and look ---

VRect VTreeView::GetRectangle(VTreeViewItemHandle item, bool textOnly) const {
    // The item's handle goes in where its place comes out.
    union {
        VTreeViewItemHandle item;
        RECT place;
    } record = {item};
    return item && Send(*this, TVM_GETITEMRECT, record, textOnly) ? VRect(record.place)
                                                                  : VRect(-1, -1, -1, -1);
}

bool VTreeView::EnsureIsVisible(VTreeViewItemHandle item) {
    return Send(*this, TVM_ENSUREVISIBLE, item);
}

bool VTreeView::EnsureIsFirstVisible(VTreeViewItemHandle item) {
    return EnsureIsVisible(item) && Send(*this, TVM_SELECTITEM, item, TVGN_FIRSTVISIBLE);
}

HWND VTreeView::EditLabel(VTreeViewItemHandle item) {
    return reinterpret_cast<HWND>(Send(*this, TVM_EDITLABEL, item));
}

VImageList* VTreeView::GetImageList(VTVImageListType type) const {
    return type == VTVImageListType::State ? fStateImages : fImages;
}

bool VTreeView::SetImageList(VImageList* images, VTVImageListType type) {
    if (images && ::ImageList_GetBkColor(images->GetHandle()) == CLR_NONE)
        images->SetBackColor(GetBackColor(true));
    const bool isState = type == VTVImageListType::State;
    (isState ? fStateImages : fImages) = images;
    FastSendMessage(TVM_SETIMAGELIST, isState ? TVSIL_STATE : TVSIL_NORMAL,
                    reinterpret_cast<long>(images ? images->GetHandle() : nullptr));
    return true;
}

VImageList VTreeView::CreateDragImage(VTreeViewItemHandle item) const {
    const auto images = reinterpret_cast<HIMAGELIST>(Send(*this, TVM_CREATEDRAGIMAGE, item));
    return images ? VImageList(images) : VImageList();
}
