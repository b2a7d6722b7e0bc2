// Tabs, and the pages behind them.
//
//     VTabControl tabs;
//     tabs.Create(this, VRect(10, 10, 300, 200));
//     tabs.Add(0, "General");
//     tabs.Add(1, "Printing");
//     tabs.SetWindow(0, &general, true, true, false);  // windows of the same form
//     tabs.SetWindow(1, &printing, true, true, false);
#pragma once

#include "vcontrol.h"
#include "vstring.h"

#pragma GCC visibility push(default)

// SelectChangingEvent: another tab is about to be selected; a result other than 0 keeps the present
// one, unless the program itself selects. SelectEvent: another one was selected; when a handler
// returns true, the pages stay as they are.
struct VTabControlEventData : VEventData {
    int selected = 0;  // now
    int previous = 0;  // after the last of these events
};

// What belongs to a tab. It is made by the tab control, and ends with the tab.
class VTabControlItem : public VObject {
    VCLASS(VTabControlItem, VObject)
public:
    VTabControlItem(const char* text, int image, void* data)
        : text(text ? text : ""), imageIndex(image), userData(data) {}

    VString text;
    int imageIndex = 0;
    int position = 0;
    void* userData = nullptr;  // the application's
    VLink<VWindow> window;     // the page
    bool moveWithControl = false;
    bool sizeWithControl = false;
    bool ownsWindow = false;
};

// Tabs are known by their index. Without such a tab, getters answer null, -1 or an empty value, and
// most setters false.
class VTabControl : public VControl {
    VCLASS(VTabControl, VControl)
public:
    VTabControl();
    ~VTabControl() override;

    // --- Its tabs ---

    // The new tab's index, or -1. The flag is not used.
    long Add(long index, const char* text, int image, bool flag = false, void* data = nullptr);
    long Add(long index, const char* text, bool flag = false, void* data = nullptr);
    long Add(long index, int image, bool flag = false, void* data = nullptr);
    // Pages that belong to their tab are deleted with it; others that lie in the tab control stay,
    // without a parent.
    bool Delete(long index);
    bool DeleteAll();

    short GetCount() const;
    long GetSelected() const;  // -1 for none
    // Fires the same events as when the person does it.
    bool SetSelected(long index);
    // The tab at a point of the client area, and what lies there: TCHT_ flags.
    long Retrieve(const VPoint& point, long* flags = nullptr) const;

    VString GetText(long index) const;
    bool SetText(long index, const VString& text);
    int GetImageIndex(long index) const;
    bool SetImageIndex(long index, int image);
    void* GetUserData(long index) const;
    bool SetUserData(long index, void* data);
    void* GetRealUserData(long index) const;  // its VTabControlItem

    // The page of a tab. With `move` it lies over the display area and is shown while its tab is
    // selected, with `size` it also fills that area. Otherwise it is only hidden when its tab is
    // left. With `owns` it is deleted with the tab. True also when there is no such tab.
    VWindow* GetWindow(long index) const;
    bool SetWindow(long index, VWindow* window, bool move, bool size, bool owns);

    // --- How they look ---

    // In the client area; -1 in all fields when there is no such tab.
    VRect GetRectangle(long index) const;
    VRect GetRectangle(int index) const { return GetRectangle(long{index}); }
    // Makes the rectangle of a tab control that of its display area, or the other way round.
    void AdjustRect(bool toDisplay, VRect& rectangle) const;

    // The width counts for tabs of one width, as some styles have them.
    VSize GetTabSize() const;
    bool SetTabSize(const VSize& size);
    int GetTabWidth() const;
    bool SetTabWidth(long width);
    int GetTabHeight() const;
    bool SetTabHeight(long height);

    // The list stays the application's. Null is refused.
    VImageList* GetImageList() const { return fImageList; }
    bool SetImageList(VImageList* images);

    // --- The control itself ---

    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    VRect GetRectangle(bool screen = false) const override;
    VString GetText() const override;
    bool SetText(const VString& text) override;
    void* GetUserData() const override;
    bool SetUserData(void* data) override;
    // With the style TCS_TOOLTIPS it has one of its own, which asks by NeedToolTipTextEvent for the
    // text of each tab: the tab control first, then its parent.
    bool SetToolTip(VToolTip* toolTip) override;
    const char* InitializeClass() override;
    bool ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;
    void CopyWindowData(HWND from, HWND to) override;
    void BeginWindow() override;

    bool DestroyEventHandler(VTabControl* source, VEventData* data);
    bool MoveEventHandler(VTabControl* source, VMoveEventData* data);
    bool ResizeEventHandler(VTabControl* source, VResizeEventData* data);
    bool NeedToolTipTextEventHandler(VTabControl* source, VToolTipTextEventData* data);

private:
    void AdoptToolTip();
    VTabControlItem* FindItem(long index) const;
    bool PlacePage(const VTabControlItem& item) const;
    void ShowPage(long index) const;
    void ReleaseItem(long index);
    void SwitchPages(long previous, long selected);

    int fLastSelected = 0;
    VImageList* fImageList = nullptr;
};

#pragma GCC visibility pop
