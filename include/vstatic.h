// Texts, frames, and boxes around groups of controls.
#pragma once

#include "vcontrol.h"

#pragma GCC visibility push(default)

// A text that stays as it is; VLabel can do more.
class VStatic : public VControl {
    VCLASS(VStatic, VControl)
public:
    VStatic();

    VStyle GetDefaultStyle() const override;
    const char* InitializeClass() override;

    // On systems whose statics leave the mouse to their parent: takes it when somebody wants to
    // hear of it here.
    bool HitTestEventHandler(VWindow* source, VHitTestEventData* data);
};

class VFrame : public VStatic {
    VCLASS(VFrame, VStatic)
public:
    VStyle GetDefaultStyle() const override;
};

// A frame with a title. The controls in it are its neighbours, not its children.
class VGroupBox : public VControl {
    VCLASS(VGroupBox, VControl)
public:
    VStyle GetDefaultStyle() const override;
    const char* InitializeClass() override;
};

#pragma GCC visibility pop
