// Windows that the person arranges: rows of docked windows along the edges of a form, the small
// frames in which they float, and bars that divide a form.
//
//     toolbar.Create(this);  // in a form
//     toolbar.SetDockWrappable(true);
//     toolbar.SetDockedParent(this);
//     toolbar.SetDockedPosition(VDockTop);  // the person can drag it elsewhere
//     LayOut();                             // places it, as each new size of the form does
//     toolbar.SetEventHandler(CloseEvent, this, &Frame::ToolbarClosed);
//
//     // Where it floats, the person can close it, which would end it with all its buttons.
//     bool Frame::ToolbarClosed(VWindow* toolbar, VEventData*) {
//         toolbar->SetVisible(false);
//         return true;
//     }
//
//     VVSplitBar splitter;  // moves the edges of the windows to its left and right
//     splitter.Create(this, VRect(200, 0, 5, 300));
//
// What the program itself lets float is in its frame then, which waits to be placed and shown:
//
//     toolbar.SetDockedPosition(VDockFloating);
//     VDockFloatingForm* frame = toolbar.GetDockedFrame();
//     frame->Move(frame->CalculateSize(VRect(600, 200, 10000, 0), true));  // in one row
//     frame->Show(SW_SHOWNA);
//     LayOut();
//
// GetDockedPosition, GetDockedIndex and GetDockedOffset tell where the person has put a window. A
// program that stores them brings it back there, whatever size the form has by then:
//
//     toolbar.SetDockedOffset(offset);  // first
//     toolbar.SetDockedPosition(position, index);
#pragma once

#include <optional>

#include "vcontrol.h"
#include "vform.h"

#pragma GCC visibility push(default)

// Where a dragged window goes when it is dropped on a row of docked windows.
enum VDockInsertPosition : int {
    VDockInsertBefore,  // into a new row above it, or to the left
    VDockInsertInto,
    VDockInsertAfter,
};

// A row of docked windows. Their form makes it and decides where it lies.
class VDockFixedForm : public VForm {
    VCLASS(VDockFixedForm, VForm)
public:
    VDockFixedForm();
    VDockFixedForm(VWindow* parent, HWND handle);

    // The edge, and the number of the row there.
    VDockPosition GetFixedDockPosition() const { return fPosition; }
    bool SetFixedDockPosition(VDockPosition position);
    int GetFixedDockedIndex() const { return fIndex; }
    bool SetFixedDockedIndex(int index);

    bool PaintEventHandler(VForm* source, VPaintEventData* data);
    bool ThicknessEventHandler(VForm* source, VResizeEventData* data);
    // The form that the row belongs to is asked and told of this instead.
    bool NeedToolTipTextEventHandler(VWindow* source, VToolTipTextEventData* data);
    bool DockingChangeEventHandler(VWindow* source, VDockingChangeEventData* data);

private:
    VDockPosition fPosition = VDockFloating;
    int fIndex = -1;
};

// The frame in which a docked window floats. A click in it takes the focus, as in any window. It
// has the size that the window wants, and closing it closes the window. While the window is
// dragged, the frame knows where it would land; it is hidden when the window is docked at an edge.
//
// Widths and heights of -1 stand for sizes that nobody has asked for yet.
class VDockFloatingForm : public VForm {
    VCLASS(VDockFloatingForm, VForm)
public:
    VDockFloatingForm();
    VDockFloatingForm(VWindow* parent, HWND handle);

    // The docked window, which owns the frame.
    VWindow* GetClient() const { return fClient; }
    bool SetClient(VWindow* client);

    // --- While the window is dragged; places are those of the screen ---

    // The outline that follows the pointer, and where the pointer was last.
    VRect GetCurrTrackPos() const { return fTrackPosition; }
    bool SetCurrTrackPos(const VRect& rectangle);
    VPoint GetStartingMousePos() const { return fMousePosition; }
    bool SetStartingMousePos(const VPoint& point);
    // What the window takes when it floats, in a level row and in an upright one.
    VRect GetFloatingPos() const { return fFloatingPosition; }
    bool SetFloatingPos(const VRect& rectangle);
    VRect GetFixedHorzPos() const { return fLevelPosition; }
    bool SetFixedHorzPos(const VRect& rectangle);
    VRect GetFixedVertPos() const { return fUprightPosition; }
    bool SetFixedVertPos(const VRect& rectangle);
    // Where it would land, and whether that is in its form.
    VDockPosition GetCurrDockPos() const { return fDockPosition; }
    bool SetCurrDockPos(VDockPosition position);
    bool GetOverDockForm() const { return fIsOverForm; }
    bool SetOverDockForm(bool over);

    // What the frame adds to the size of its contents.
    VSize GetFrameSize() const;

    // Whether the person holds the button that drags.
    static bool GetButtonDown();

    VRect CalculateSize(const VRect& proposed, bool apply) override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool DefaultProcess(const VMessage& message, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;

    // Shows where the window would land if it was dropped now: as a thin outline of its size there,
    // or a thick one when it would float. With `erase` the outline goes away. The outputs tell the
    // row or the form beneath, null for neither, and the place in that row; they may be null.
    virtual void DrawFocusRect(const VRect& rectangle, const VPoint& mouse, bool erase,
                               VWindow** hit = nullptr, VDockInsertPosition* insert = nullptr);

    bool LeftButtonUpHandler(VWindow* source, VMouseEventData* data);
    bool MouseMoveHandler(VWindow* source, VMouseEventData* data);
    bool KeyDownEventHandler(VWindow* source, VKeyPressEventData* data);
    bool SizeChangingEventHandler(VWindow* source, VResizeEventData* data);
    bool ResizeEventHandler(VWindow* source, VResizeEventData* data);
    bool NeedToolTipTextEventHandler(VWindow* source, VToolTipTextEventData* data);
    bool CloseEventHandler(VWindow* source, VEventData* data);
    bool DockingChangeEventHandler(VWindow* source, VDockingChangeEventData* data);

private:
    void FitToClient(unsigned long edge, RECT& frame);
    bool StartDrag(const VMessage& press);
    void ToggleOutline() const;
    void MeasureClient(const VRect& form);
    VDockPosition FindPlace(VForm& form, VRect& outline, const VPoint& mouse);
    VDockFixedForm* FindRow(const VForm& form, const VRect& level, const VRect& upright);
    VDockPosition FindEdge(const VRect& form, const VRect& level, const VRect& upright,
                           const VPoint& mouse) const;

    VLink<VWindow> fClient;
    VRect fClientRectangle;  // in the frame, when that gets its next size
    bool fIsSizing = false;

    VRect fTrackPosition;
    VPoint fMousePosition;
    VRect fFloatingPosition{-1, -1, -1, -1};
    VRect fLevelPosition{-1, -1, -1, -1};
    VRect fUprightPosition{-1, -1, -1, -1};

    VDockPosition fDockPosition = VDockFloating;
    bool fIsOverForm = false;
    VLink<VWindow> fHitWindow;
    VDockInsertPosition fInsertPosition = VDockInsertBefore;
    VRect fOutline;  // that the person sees
    bool fIsOutlineShown = false;
    bool fIsOutlineThick = false;
};

// --- Split bars ---

enum VSplitDir : int {
    VSplitHorizontal,  // lies between an upper and a lower window
    VSplitVertical,    // stands between a left and a right one
};

// What a move of the bar does to the windows on both sides.
enum VSplitTrackingMode : int {
    VSplitResizePanes,  // their near edges follow it
    VSplitMovePanes,    // they move along
    VSplitMoveBarOnly,
    VSplitNoTracking,  // and the person can't drag the bar
};

struct VSplitRect {
    int32_t left = 0, top = 0, right = 0, bottom = 0;
};

// A bar between other windows of its parent, its panes. The person drags it, but not into the
// margins along the parent's edges. Moving it by Move does the same to the panes; when their form
// gets another size, all of them follow as other controls do.
class VSplitBar : public VControl {
    VCLASS(VSplitBar, VControl)
public:
    VSplitBar(VSplitDir direction, VSplitTrackingMode mode);

    VSplitTrackingMode GetTrackingMode() const { return fMode; }
    bool SetTrackingMode(VSplitTrackingMode mode);

    // The margins.
    unsigned int GetTopOffset() const { return fTopOffset; }
    bool SetTopOffset(unsigned int offset);
    unsigned int GetBottomOffset() const { return fBottomOffset; }
    bool SetBottomOffset(unsigned int offset);
    unsigned int GetLeftOffset() const { return fLeftOffset; }
    bool SetLeftOffset(unsigned int offset);
    unsigned int GetRightOffset() const { return fRightOffset; }
    bool SetRightOffset(unsigned int offset);

    // Stronger lines around the bar, and lines at its ends, too.
    bool GetBorder() const;
    bool SetBorder(bool border);
    bool GetDrawEnds() const;
    bool SetDrawEnds(bool draw);

    // Where a window lies, seen from the bar.
    bool IsLeftPane(const VSplitRect& bar, const VSplitRect& pane) const;
    bool IsRightPane(const VSplitRect& bar, const VSplitRect& pane) const;
    bool IsTopPane(const VSplitRect& bar, const VSplitRect& pane) const;
    bool IsBottomPane(const VSplitRect& bar, const VSplitRect& pane) const;

    // Has the panes follow a move of the bar that has just happened.
    void MovePanes(const VPoint& distance, bool resize);

    const char* InitializeClass() override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool LoadWindow(VWindow* parent, const VResourceID& resource, HINSTANCE module) override;

    virtual VSplitDir GetDirection() const;

    bool PaintHandler(VWindow* source, VPaintEventData* data);
    bool OnDragFeedback(VWindow* source, VDragEventData* data);
    bool OnDragEnd(VWindow* source, VDragEventData* data);
    bool MoveEventHandler(VWindow* source, VMoveEventData* data);

private:
    bool IsVertical() const { return GetDirection() == VSplitVertical; }
    VWindow* FindDragged(VDragEventData& data);
    void BeginDrag(const VMessage& press);
    VRect GetArea() const;
    VRect GetRoom() const;
    VRect FindSection(const VRect& place) const;
    void ToggleOutline() const;

    const VSplitDir fDirection;
    VSplitTrackingMode fMode;
    std::optional<VPoint> fPlace;  // that the panes have followed it to

    // While it is dragged, in its parent.
    VRect fRoom;
    VPoint fTarget;
    bool fIsOutlineShown = false;

    unsigned int fTopOffset = 0;
    unsigned int fBottomOffset = 0;
    unsigned int fLeftOffset = 0;
    unsigned int fRightOffset = 0;
};

// Bars with margins of 20 pixels, whose panes are resized.
class VHSplitBar : public VSplitBar {
    VCLASS(VHSplitBar, VSplitBar)
public:
    VHSplitBar();
    VStyle GetDefaultStyle() const override;
};

class VVSplitBar : public VSplitBar {
    VCLASS(VVSplitBar, VSplitBar)
public:
    VVSplitBar();
    VStyle GetDefaultStyle() const override;
};

#pragma GCC visibility pop
