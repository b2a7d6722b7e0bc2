// Tree views: items that hold others.
//
//     VTreeView folders;
//     folders.Create(this, VRect(10, 10, 150, 200));
//     const VTreeViewItemHandle customers = folders.Add("Customers");
//     for (const Customer& customer : GetCustomers())
//         folders.Add(customer.name, customers);
//     folders.Expand(customers);
//
// SelectEvent tells that another item was chosen, and ExpandEvent that one is about to open.
#pragma once

#include <memory>

#include "vcontrol.h"

#pragma GCC visibility push(default)

class VTreeViewTextBox;

// An item; null for none. No other item ever gets the handle of one that was deleted. Items have
// new handles after the window was created anew.
using VTreeViewItemHandle = struct TreeItemHandle*;

enum class VTVImageListType : int { Normal, State };

// Whether an item shows that it can be opened: if it holds others, or always, or never, or as
// NeedItemTextEvent tells each time.
enum class VTreeViewCChildren : int { Ask = -1, None = 0, Some = 1, Automatic = 2 };

// ClickEvent, DoubleClickEvent, RightClickEvent: the item under the pointer. Enter in an item is a
// double click, too. SelectChangingEvent, ExpandEvent, CollapseEvent: what is about to happen; a
// result other than 0 prevents it. SelectEvent: what has happened.
struct VTreeViewEventData : VEventData {
    VTreeViewItemHandle item = nullptr;
    VTreeViewItemHandle previousItem = nullptr;  // which was selected
};

// BeginLabelEditEvent: the person wants to change an item's text; a handler that returns true with
// a result other than 0 refuses. EndLabelEditEvent: the new text, null when the person gave up. It
// becomes the item's, unless a handler returns true.
// NeedItemTextEvent: a handler fills in what the mask asks for and returns true.
struct VTreeViewItemEventData : VEventData {
    unsigned int mask = 0;  // TVIF_ flags
    VTreeViewItemHandle item = nullptr;
    unsigned int state = 0;  // TVIS_ flags
    unsigned int stateMask = 0;
    char* text = nullptr;
    int textCapacity = 0;  // of the text, its end included
    int image = 0;
    int selectedImage = 0;
    int children = 0;
    long parameter = 0;  // the view's own
};

// Without such an item, getters answer 0, null or an empty value, and setters false.
class VTreeView : public VControl {
    VCLASS(VTreeView, VControl)
public:
    // Is called with the view, an item and the caller's data.
    using Function = VMemberFunction<bool(VTreeView*, VTreeViewItemHandle, void*)>;

    VTreeView();
    ~VTreeView() override;

    // --- Its items ---

    // Adds an item, at the top unless it has a parent. It goes behind another child of the parent,
    // TVI_FIRST, TVI_LAST, or TVI_SORT for the order of the alphabet. Without an image it has the
    // first one; without an image for when it is selected it keeps its own. State images count from
    // 1. Null when it isn't there.
    VTreeViewItemHandle Add(const VString& text, VTreeViewItemHandle parent = nullptr,
                            int image = -1, int selectedImage = -1, int stateImage = 0,
                            VTreeViewItemHandle insertAfter = nullptr, void* userData = nullptr,
                            VTreeViewCChildren children = VTreeViewCChildren::Automatic);
    // With all that it holds; null for all items. DeleteItemEvent tells of those with user data.
    bool Delete(VTreeViewItemHandle item);
    bool DeleteAll() { return Delete(nullptr); }
    unsigned long GetCount() const;

    using VControl::GetText;
    using VControl::SetText;
    VString GetText(VTreeViewItemHandle item) const;
    bool GetText(VTreeViewItemHandle item, VString& text) const;
    bool SetText(VTreeViewItemHandle item, const VString& text);
    using VControl::GetUserData;
    using VControl::SetUserData;
    void* GetUserData(VTreeViewItemHandle item) const;
    bool SetUserData(VTreeViewItemHandle item, void* data);

    int GetImageIndex(VTreeViewItemHandle item) const;
    bool SetImageIndex(VTreeViewItemHandle item, int image);
    int GetSelectedImageIndex(VTreeViewItemHandle item) const;
    // A negative one is always that of the item.
    bool SetSelectedImageIndex(VTreeViewItemHandle item, int image);
    int GetStateImageIndex(VTreeViewItemHandle item) const;  // 0 for none
    bool SetStateImageIndex(VTreeViewItemHandle item, int image);

    // TVIS_ flags.
    unsigned int GetState(VTreeViewItemHandle item, unsigned int mask) const;
    bool SetState(VTreeViewItemHandle item, unsigned int state, unsigned int mask);

    // --- Open and closed ---

    // These tell the handlers. An item without others doesn't open.
    bool Expand(VTreeViewItemHandle item);
    bool Collapse(VTreeViewItemHandle item, bool reset = false);  // `reset` deletes what it holds
    bool Toggle(VTreeViewItemHandle item);
    // The same with all items in an item, or everywhere.
    bool ExpandAll(VTreeViewItemHandle item = nullptr, bool includeItem = true);
    bool CollapseAll(VTreeViewItemHandle item = nullptr);
    // These don't tell anybody.
    bool GetExpanded(VTreeViewItemHandle item) const;
    bool SetExpanded(VTreeViewItemHandle item, bool expanded);

    // --- Which one is selected ---

    // While the context menu of an item is asked for, it is that item.
    VTreeViewItemHandle GetSelectedItem() const;
    bool SetSelectedItem(VTreeViewItemHandle item);
    // Whether an item looks selected. With `caret` it becomes the selected one.
    bool GetSelected(VTreeViewItemHandle item) const;
    bool SetSelected(VTreeViewItemHandle item, bool selected, bool caret = true);

    // --- Finding items ---

    // The one that stands to an item as a TVGN_ code says; and the one at a point of the client
    // area.
    VTreeViewItemHandle Retrieve(VTreeViewItemHandle item, unsigned int code) const;
    VTreeViewItemHandle Retrieve(const VPoint& point) const;

    // Call a member function of an object for all items, or for those in an item, each before what
    // it holds. They stop when it returns false, which is the result.
    bool Enumerate(VObject* object, Function function, void* data = nullptr);
    bool EnumerateChildren(VTreeViewItemHandle item, VObject* object, Function function,
                           void* data = nullptr);

    // --- Place and look ---

    // In the client area; all fields are -1 when the item is hidden in a closed one.
    using VControl::GetRectangle;
    VRect GetRectangle(VTreeViewItemHandle item, bool textOnly) const;
    // These open what hides the item.
    bool EnsureIsVisible(VTreeViewItemHandle item);
    bool EnsureIsFirstVisible(VTreeViewItemHandle item);

    // Lets the person change the item's text, and returns the field for that.
    HWND EditLabel(VTreeViewItemHandle item);

    // The list stays the application's. One without a background colour gets that of the view.
    VImageList* GetImageList(VTVImageListType type) const;
    bool SetImageList(VImageList* images, VTVImageListType type);

    VImageList CreateDragImage(VTreeViewItemHandle item) const;

    // --- The control itself ---

    VColor GetBackColor(bool resolve = false) const override;
    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    bool Destroy() override;
    const char* InitializeClass() override;
    bool ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool WantsDragMessage(unsigned long button) const override;
    bool FillDragEventData(VDragEventData& data) const override;

    // What a drop would land on becomes the selected item.
    bool DragEnterHandler(VTreeView* source, VDragEventData* data);
    bool DragOverHandler(VTreeView* source, VDragEventData* data);
    bool DragLeaveHandler(VTreeView* source, VDragEventData* data);
    bool RightClickEventHandler(VTreeView* source, VTreeViewEventData* data);
    bool ContextMenuEventHandler(VWindow* source, VContextMenuEventData* data);
    bool DestroyEventHandler(VTreeView* source, VEventData* data);

private:
    struct Item;

    Item* FindRecord(VTreeViewItemHandle item) const;
    void Highlight(VTreeViewItemHandle item, const VDragEventData& data);
    template <class Visit>
    bool Walk(VTreeViewItemHandle branch, Visit visit);

    void ReleaseRecord(VTreeViewItemHandle item, Item* record);
    void ReleaseRecords();
    bool FireForPointer(VEventID event);
    bool BeginLabelEdit(unsigned long lParam, long& result);
    void EndLabelEdit(unsigned long lParam);
    bool AskForContents(unsigned long lParam);

    VImageList* fImages = nullptr;
    VImageList* fStateImages = nullptr;
    unsigned int fTextCapacity = 100;  // for the longest text so far
    bool fContextMenuShown = false;    // for a click, before the parent is asked for it
    VTreeViewItemHandle fRightClicked = nullptr;
    VTreeViewItemHandle fHighlighted = nullptr;  // what a drop would land on
    std::unique_ptr<VTreeViewTextBox> fLabelEditBox;
};

#pragma GCC visibility pop
