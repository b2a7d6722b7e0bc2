// A row of buttons that take a data source through its rows and edit them.
//
//     VDataNavigator navigator;
//     navigator.Create(this, VRect(10, 10, 300, 24));
//     navigator.SetDataSource(&orders);
//
// The arrow keys choose a button, and Space presses it. ClickEvent tells of each click before it
// takes effect; a handler that returns true prevents that.
#pragma once

#include <memory>

#include "vbitmap.h"
#include "vcontrol.h"

#pragma GCC visibility push(default)

// What happens when a move has left the first or the last row behind.
enum class VDNAction : int {
    None,
    MoveFirst,
    MoveLast,
};

// ClickEvent
struct VDataNavigatorEventData : VEventData {
    int x = 0;
    int y = 0;
    int keyState = 0;  // MK_ flags
    int button = -1;
};

class VDataNavigator : public VControl {
    VCLASS(VDataNavigator, VControl)
public:
    enum Button {
        kMoveFirst,
        kMovePrevious,
        kMoveNext,
        kMoveLast,
        kAdd,
        kDelete,
        kEdit,
        kUpdate,
        kCancel,
        kRefresh,
        kSearch,
        kButtonCount
    };

    VDataNavigator();
    ~VDataNavigator() override;

    VDataSource* GetDataSource() const;
    bool SetDataSource(VDataSource* source);

    // Which buttons there are: all but that for searching. The navigator grows or shrinks by one.
    bool GetShowState(int button) const;
    bool SetShowState(int button, bool show);
    bool GetShowMoveFirst() const { return GetShowState(kMoveFirst); }
    bool SetShowMoveFirst(bool show) { return SetShowState(kMoveFirst, show); }
    bool GetShowMovePrevious() const { return GetShowState(kMovePrevious); }
    bool SetShowMovePrevious(bool show) { return SetShowState(kMovePrevious, show); }
    bool GetShowMoveNext() const { return GetShowState(kMoveNext); }
    bool SetShowMoveNext(bool show) { return SetShowState(kMoveNext, show); }
    bool GetShowMoveLast() const { return GetShowState(kMoveLast); }
    bool SetShowMoveLast(bool show) { return SetShowState(kMoveLast, show); }
    bool GetShowAdd() const { return GetShowState(kAdd); }
    bool SetShowAdd(bool show) { return SetShowState(kAdd, show); }
    bool GetShowDelete() const { return GetShowState(kDelete); }
    bool SetShowDelete(bool show) { return SetShowState(kDelete, show); }
    bool GetShowEdit() const { return GetShowState(kEdit); }
    bool SetShowEdit(bool show) { return SetShowState(kEdit, show); }
    bool GetShowUpdate() const { return GetShowState(kUpdate); }
    bool SetShowUpdate(bool show) { return SetShowState(kUpdate, show); }
    bool GetShowCancel() const { return GetShowState(kCancel); }
    bool SetShowCancel(bool show) { return SetShowState(kCancel, show); }
    bool GetShowRefresh() const { return GetShowState(kRefresh); }
    bool SetShowRefresh(bool show) { return SetShowState(kRefresh, show); }
    bool GetShowSearch() const { return GetShowState(kSearch); }
    bool SetShowSearch(bool show) { return SetShowState(kSearch, show); }
    bool GetShowTooltips() const { return fShowsToolTips; }
    bool SetShowTooltips(bool show);

    VDNAction GetBOFAction() const { return fBOFAction; }
    bool SetBOFAction(VDNAction action);
    VDNAction GetEOFAction() const { return fEOFAction; }
    bool SetEOFAction(VDNAction action);

    // Whether the navigator has the focus after a click. Otherwise the control that had it gets it
    // back, and in another row as by Tab: what is typed takes the place of the text.
    bool GetKeepFocus() const { return fKeepsFocus; }
    bool SetKeepFocus(bool keep);

    // The button at a point, and its place unless that is null; -1 for none.
    int WhichButton(const VPoint& point, VRect* cell = nullptr) const;
    void RedrawButton(int button);

    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    const char* InitializeClass() override;
    unsigned long GetDialogCode(unsigned int key, long message) override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;

    bool SizeChangingHandler(VDataNavigator* source, VResizeEventData* data);
    bool ResizeHandler(VDataNavigator* source, VResizeEventData* data);
    bool EraseBackgroundHandler(VDataNavigator* source, VPaintEventData* data);
    bool PaintHandler(VDataNavigator* source, VPaintEventData* data);
    bool LeftButtonDownHandler(VDataNavigator* source, VMouseEventData* data);
    bool LeftButtonUpHandler(VDataNavigator* source, VMouseEventData* data);
    bool MouseMoveHandler(VDataNavigator* source, VMouseEventData* data);
    bool KeyDownHandler(VDataNavigator* source, VKeyPressEventData* data);
    bool FocusHandler(VDataNavigator* source, VFocusEventData* data);
    bool DestroyEventHandler(VDataNavigator* source, VEventData* data);
    bool ClickEventHandler(VDataNavigator* source, VDataNavigatorEventData* data);
    bool AdjustCursorHandler(VDataSource* source, VEventData* data);

private:
    class Binding;

    struct ButtonState {
        bool isShown = true;
        bool isEnabled = false;
    };

    int CountShown() const;
    VRect GetCell(int button) const;
    void EnableButtons(bool isClosed);
    void DrawButton(int button, VCanvas& canvas) const;
    void MakeToolTips();
    void DeleteToolTip();
    void ChooseButton(int button);
    void Click(VDataNavigatorEventData& data);

    ButtonState fButtons[kButtonCount];
    VBitmap fGlyphs;
    std::unique_ptr<Binding> fBinding;
    HWND fFormerFocus = nullptr;  // the field within a combo box, too
    VDNAction fBOFAction = VDNAction::MoveFirst;
    VDNAction fEOFAction = VDNAction::MoveLast;
    int fChosen = 0;       // by the keys
    int fPressed = -1;     // by the mouse,
    bool fIsOver = false;  // which is still there
    bool fMayBeDragged = false;
    bool fIsVertical = false;
    bool fKeepsFocus = false;
    bool fShowsToolTips = true;
    bool fAreToolTipsOld = true;
};

#pragma GCC visibility pop
