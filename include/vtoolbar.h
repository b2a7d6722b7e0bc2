// Rows of buttons with pictures.
//
//     VArray<VToolbarItemInfo> items;
//     items.SetCount(2);
//     items[0].imageIndex = 6;  // a new page, of the system's pictures
//     items[0].toolTipText = "New order";
//     ...
//     const VStyle style = toolbar.GetDefaultStyle() | TBSTYLE_TOOLTIPS;  // of commctrl.h
//     toolbar.Create(&form, VRect(0, 0, 200, 28), nullptr, style, 0);
//     toolbar.AddBitmap(true, false);
//     toolbar.Add(items);  // each item now has its handle
#pragma once

#include <vector>

#include "varray.h"
#include "vcontrol.h"
#include "vstring.h"
#include "vwindowevent.h"

struct TBBUTTON;

class ToolbarBacking;

#pragma GCC visibility push(default)

enum VToolbarItemHandle : int32_t { VToolbarNoItem = -1 };  // numbers buttons from 1 on
using VToolbarItemStyle = uint32_t;                         // TBSTYLE_ values of the system

// What a button is like.
struct VToolbarItemInfo {
    void Init() { *this = VToolbarItemInfo(); }

    VToolbarItemStyle style = 0;  // 1 is a separator
    int32_t imageIndex = 0;
    int32_t stringIndex = 0;
    bool enabled = true;
    bool checked = false;
    bool pressed = false;
    bool indeterminate = false;
    bool hidden = false;
    bool lineBreak = false;  // the next button begins a row; this one is enabled then
    void* userData = nullptr;
    VToolbarItemHandle handle = VToolbarNoItem;  // which has the toolbar choose one
    bool onToolbar = true;                       // otherwise people can put it there
    VString text;                                // its name in the dialog in which people do that
    VString toolTipText;
};

// ClickEvent, ToolbarDragBeginEvent and ToolbarDragEndEvent of a toolbar.
struct VToolbarEventData : VEventData {
    VToolbarItemHandle handle = VToolbarNoItem;
    VWindow* window = nullptr;  // where a button is dragged
};

// The toolbar lies in a form of its own, which moves and shows with it: to others both are one
// control. People may arrange its buttons, by dragging them with Shift and in a dialog. A docked
// one (see vdocking.h) is dragged by any place; a button that is held comes along when the pointer
// leaves the toolbar.
class VToolbar : public VControl {
    VCLASS(VToolbar, VControl)
public:
    VToolbar();
    ~VToolbar() override;

    // --- Buttons ---

    // Adds buttons at the end or at an index, and tells their handles in the descriptions. The
    // toolbar keeps a copy of these, also when a button is deleted.
    bool Add(VArray<VToolbarItemInfo>& items);
    VToolbarItemHandle Add(VToolbarItemInfo& item, int index);
    bool Delete(int index);
    bool Delete(VToolbarItemHandle handle);

    int GetCount() const;
    VToolbarItemHandle Retrieve(int index) const;  // 0 when there is none
    // What the button is like now, without its texts. The handle is -1 when there is none.
    VToolbarItemInfo GetItemInfo(VToolbarItemHandle handle) const;
    VToolbarItemStyle GetButtonStyle(VToolbarItemHandle handle) const;
    void* GetUserData(VToolbarItemHandle handle) const;
    VRect GetRectangle(VToolbarItemHandle handle) const;  // all -1 when there is none

    bool SetEnabled(VToolbarItemHandle handle, bool enabled);
    bool GetEnabled(VToolbarItemHandle handle) const;
    bool SetChecked(VToolbarItemHandle handle, bool checked);
    bool GetChecked(VToolbarItemHandle handle) const;
    bool SetPressed(VToolbarItemHandle handle, bool pressed);
    bool GetPressed(VToolbarItemHandle handle) const;
    bool SetIndeterminate(VToolbarItemHandle handle, bool indeterminate);
    bool GetIndeterminate(VToolbarItemHandle handle) const;
    bool Hide(VToolbarItemHandle handle);
    bool Show(VToolbarItemHandle handle);
    bool ChangeBitmap(VToolbarItemHandle handle, int image);
    bool SetLineBreak(VToolbarItemHandle handle, bool on);
    bool GetLineBreak(VToolbarItemHandle handle) const;
    bool GetLineBreakByIndex(int index) const;

    // --- Pictures and texts ---

    // Add pictures and tell the index of the first one. Those of the system are, in this order,
    // cut, copy, paste, undo, redo, delete, new, open, save, preview, properties, help, find,
    // replace and print; or 12 for views of lists.
    bool AddBitmap(bool standard, bool large, int* first = nullptr);
    bool AddBitmap(const VResourceID& id, int count, int* first = nullptr);
    bool AddBitmap(const VBitmap& bitmap, int count, int* first = nullptr);
    bool AddBitmaps(const VArray<VBitmap>& bitmaps, VArray<int>* firsts = nullptr);
    bool AddBitmaps(const VArray<VResourceID>& ids, VArray<int>* firsts = nullptr);
    bool AddString(const VString& text, int* index = nullptr);

    // The size of pictures is set before the first one is added.
    bool SetBitmapSize(const VSize& size);
    VSize GetBitmapSize() const { return fBitmapSize; }
    bool SetButtonSize(const VSize& size);
    // With `measured` that of the largest button.
    VSize GetButtonSize(bool measured = false) const;

    // --- Arranging by the person ---

    // Opens the dialog, and returns when it is closed.
    void Customize();
    // Puts the descriptions in the order in which the dialog offers them, which also does that.
    void PrepareForCustomization();

    // --- The toolbar itself ---

    using VControl::GetEnabled;
    using VControl::GetUserData;
    using VControl::SetEnabled;
    VRect GetRectangle(bool screen = false) const override;
    bool SetVisible(bool visible) override;
    VWindow* GetParent() const override;
    bool SetParent(VWindow* parent) override;
    VToolTip* GetToolTip() const override;
    // The tool tip belongs to the toolbar from then on.
    bool SetToolTip(VToolTip* toolTip) override;

    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    // The size that the buttons need in a rectangle.
    VRect CalculateSize(const VRect& request, bool apply) override;
    const char* InitializeClass() override;
    bool Move(const VRect& rectangle, bool repaint = true) override;
    bool Move(const VRect& rectangle, void*& moves) override;
    bool Move(const VPoint& corner, bool repaint = true) override;
    bool Move(const VPoint& corner, void*& moves) override;
    bool Update(bool erase = false) override;
    bool ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;
    bool OnMouseMessage(const VMessage& message) override;
    bool WantsDragMessage(unsigned long button) const override;
    bool FillDragEventData(VDragEventData& data) const override;

    // Whether the buttons are wrapped to the width while the size is calculated.
    virtual bool SetAutoSize(bool autoSize);
    virtual bool GetAutoSize() const;
    virtual void AutoSize();

    bool PositionChangingEventHandler(VWindow* source, VMoveEventData* data);
    bool NotifyEventHandler(VWindow* source, VMessageEventData* data);
    bool NeedToolTipTextEventHandler(VWindow* source, VToolTipTextEventData* data);
    bool BackingNeedToolTipTextEventHandler(VWindow* source, VToolTipTextEventData* data);

private:
    int FindIndex(VToolbarItemHandle handle) const;
    bool IsUsableAt(const VPoint& point) const;
    void ForgetLayout();
    void RenewLayout();
    void FollowMove(const VRect& rectangle);
    VRect Measure(const VRect& request, bool apply);
    VSize MeasureButtons() const;
    void Keep(VToolbarItemInfo& item);
    VToolbarItemInfo* FindSaved(VToolbarItemHandle handle);

    // Arranging by the person.
    void EndCustomization();
    bool DescribeButton(int index, TBBUTTON& button, char* text, int size);
    void Reset();
    void FitButtons(const VSize& room);
    bool TellClick(VEventID event, int index, long& result);
    void TellDrag(VEventID event, int index);

    int32_t fLastHandle = 0;
    bool fAutoSize = true;
    VSize fBitmapSize{16, 15};
    VSize fButtonSize{24, 22};
    std::vector<VToolbarItemInfo> fItems;  // all that were ever added
    int fPrepared = -1;                    // so many are in the order of the dialog, if any
    ToolbarBacking* fBacking = nullptr;
    bool fIsButtonHeld = false;

    VRect fLastRequest{-1, -1, -1, -1};
    VRect fLastResult{-1, -1, -1, -1};
    bool fLayoutValid = false;
};

#pragma GCC visibility pop
