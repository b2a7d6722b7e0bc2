// What few windows have.
#pragma once

#include <optional>

#include "vbrush.h"
#include "vcolor.h"
#include "vdocking.h"
#include "vdragdrop.h"
#include "vfont.h"
#include "vicon.h"
#include "vinputcontext.h"
#include "vstring.h"
#include "vtooltip.h"
#include "vvector.h"
#include "vwindow.h"

struct VWindow::Details {
    VVector<VControl> controls;

    std::optional<VFont> font;
    bool borrowsFont = false;  // it is the one that the window had itself, and ends with that
    std::optional<VColor> backColor;
    VBrush backBrush;
    std::optional<VColor> foreColor;
    VCursor cursor;

    VString name{""};
    VString toolTipText{""};
    VLink<VToolTip> toolTip;
    bool ownsToolTip = false;
    bool toolTipFits = false;    // its only tool is the client area
    bool isBeingCloned = false;  // and the new window hasn't been destroyed since
    unsigned int helpID = 0;

    VString dragSourceTag{""};
    VString dragTargetTag{""};

    long scrollIncrements[2] = {};
    long scrollSteps[2] = {};

    VInputContext inputContext;
    unsigned long previousInputContext = 0;
};

struct VWindow::Docking {
    VForm* parent = nullptr;
    VLink<VDockFloatingForm> frame;
    VDockPosition position = VDockNone;
    int index = 0;
    int offset = 0;
    bool isDockable = false;
    bool isWrappable = false;
    bool isDragging = false;
    bool isDragStarting = false;
    bool isForbiddenAt[6] = {};
};
