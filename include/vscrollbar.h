// Scroll bars that are controls of their own. Those of windows belong to VWindow.
//
//     VVScrollBar bar;
//     bar.Create(this, VRect(200, 0, 16, 100));
//     bar.SetScrollRange(VRange(0, 99));
//     bar.SetIncrement(1);
//     bar.SetStep(10);
//     bar.SetEventHandler(ScrollEvent, this, &Map::Scrolled);
#pragma once

#include "vcontrol.h"

#pragma GCC visibility push(default)

// The application's variables for a scroll bar.
struct VScrollBarFDXDataStruct {
    int position = 0;
    VRange range;
};

// Fires ScrollEvent when the person uses it, and then moves to the position that its handlers leave
// in the record, unless one of them returns true.
class VScrollBar : public VControl {
    VCLASS(VScrollBar, VControl)
public:
    explicit VScrollBar(VScrollDir direction);

    VScrollDir GetDirection() const { return fDirection; }

    VRange GetScrollRange() const;
    bool SetScrollRange(const VRange& range, bool redraw = true);  // the ends come in any order
    int GetScrollPosition() const;
    bool SetScrollPosition(int position);

    // How much of the range can be seen at once, which the thumb shows; -1 without a window.
    int GetPageSize() const;
    bool SetPageSize(int size);

    // How far it goes by a line and by a page: 0 at first.
    long GetIncrement() const { return fIncrement; }
    bool SetIncrement(long increment);
    long GetStep() const { return fStep; }
    bool SetStep(long step);

    bool SetFDXDataSource(VScrollBarFDXDataStruct* data);
    bool SetFDXDataSource(int* position);

    // The same for the bars at the edges of the control's window.
    using VControl::GetScrollPosition;
    using VControl::GetScrollRange;
    using VControl::SetScrollPosition;
    using VControl::SetScrollRange;

    const char* InitializeClass() override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool FDXIn() override;
    bool FDXOut() override;

    bool ScrollEventHandler(VScrollBar* source, VScrollBarEventData* data);

private:
    const VScrollDir fDirection;
    long fIncrement = 0;
    long fStep = 0;
    int* fPositionVariable = nullptr;
    VScrollBarFDXDataStruct* fVariables = nullptr;
};

class VHScrollBar : public VScrollBar {
    VCLASS(VHScrollBar, VScrollBar)
public:
    VHScrollBar() : VScrollBar(VScrollDir::Horizontal) {}
    VStyle GetDefaultStyle() const override;
};

class VVScrollBar : public VScrollBar {
    VCLASS(VVScrollBar, VScrollBar)
public:
    VVScrollBar() : VScrollBar(VScrollDir::Vertical) {}
    VStyle GetDefaultStyle() const override;
};

#pragma GCC visibility pop
