/*
 * Gives static texts, frames and group boxes their styles and window classes, and decides for
 * static texts whether the mouse is theirs. That is decided anew at each hit test, so a handler,
 * popup or tooltip that is added later counts at once.
 */
#include "vstatic.h"

#include <algorithm>

#include "vapplication/system.h"
#include "vstring.h"
#include "vwindowevent.h"
#include "winuser.h"

VStatic::VStatic() {
    if (!System::GivesStaticsMouse())
        SetEventHandler(HitTestEvent, this, &VStatic::HitTestEventHandler);
}

const char* VStatic::InitializeClass() {
    return "STATIC";
}

VStyle VStatic::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | SS_NOTIFY | SS_LEFTNOWORDWRAP;
}

bool VStatic::HitTestEventHandler(VWindow*, VHitTestEventData* data) {
    constexpr VEventID kMouseEvents[] = {
        LeftButtonDownEvent,   LeftButtonDoubleEvent,   LeftButtonUpEvent,
        MiddleButtonDownEvent, MiddleButtonDoubleEvent, MiddleButtonUpEvent,
        RightButtonDownEvent,  RightButtonDoubleEvent,  RightButtonUpEvent,
        MouseMoveEvent,
    };
    const bool isWanted =
        GetPopup() ||
        std::ranges::any_of(kMouseEvents, [this](VEventID id) { return HasEventHandler(id); }) ||
        !GetDragSourceTag().GetEmpty() || !GetToolTipText().GetEmpty();
    // With HTCLIENT Windows sends the mouse messages to this window; otherwise the result stays as
    // it was.
    if (isWanted)
        data->result = HTCLIENT;
    return isWanted;
}

VStyle VFrame::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | SS_ETCHEDFRAME;
}

const char* VGroupBox::InitializeClass() {
    // In Windows a group box is a button with the style BS_GROUPBOX.
    return "BUTTON";
}

VStyle VGroupBox::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | BS_GROUPBOX;
}
