// A dialog that can be smaller than its template: what has no room is scrolled to.
#pragma once

#include "vdialog.h"

class ScrollingDialog : public VModelessDialog {
    VCLASS(ScrollingDialog, VModelessDialog)
public:
    // The size of all that is in it, or as much of that as there is room for.
    VSize GetSizeWithin(const VSize& room) const;

protected:
    ScrollingDialog();

    void ScrollTo(const VWindow& control);

private:
    bool Created(VWindow*, VEventData*);
    bool Resized(VWindow*, VResizeEventData*);
};
