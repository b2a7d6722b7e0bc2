// What the library asks its own windows for, by a message of its own.
#include "vapplication.h"
#include "vdebug.h"
#include "vicon.h"
#include "vmessage.h"
#include "vspydll.h"
#include "vwindow/dispatch.h"
#include "vwindow/dragging.h"
#include "vwindowevent.h"
#include "winuser.h"

bool VWindow::PostUserEvent(VWindow* target, unsigned long value) {
    if (target && target->fHandle &&
        ::PostMessage(target->fHandle, GetPrivateMessage(), kFireUserEvent, value))
        return true;
    VError::SetLastError(VError::kUserEventNotPosted);
    return false;
}

// Where nothing can be dragged, the move that has asked for it is one like others.
static bool BeginDrag(VWindow& window, unsigned long button) {
    const VEventGenerator::Guard lives(window);
    if (DragFrom(window, button) || !lives)
        return true;
    constexpr unsigned long kAlt = 32;
    VPoint place = VCursor::GetPosition();
    VWindow::MapWindowPoint(nullptr, &window, place);
    window.SendMessage(VMessage(WM_MOUSEMOVE, VApplication::GetKeyboardState() & ~kAlt,
                                MAKELONG(place.x, place.y)));
    return true;
}

bool VWindow::PrivateMessageEventHandler(VWindow*, VMessageEventData* data) {
    const VMessage& message = data->message;
    data->result = 0;
    switch (message.wParam) {
    case kForgetPopup: return SetCurrentPopupMenu(nullptr);
    case kFireUserEvent: {
        VUserEventData event;
        event.value = message.lParam;
        CallEventHandler(UserEvent, this, &event);
        data->result = event.result;
        return true;
    }
    case kStartDrag: return BeginDrag(*this, message.lParam);
    case kLoadSpyDLL: data->result = VSpyDLL::ExecuteSpyMessage(this, message); return true;
    }
    return false;
}
