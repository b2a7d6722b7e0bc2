// What the library asks its own windows for, by a message of its own.
#include "vdebug.h"
#include "vspydll.h"
#include "vwindow/dispatch.h"
#include "vwindow/itemdrags.h"
#include "vwindowevent.h"
#include "winuser.h"

bool VWindow::PostUserEvent(VWindow* target, unsigned long value) {
    if (target && target->fHandle &&
        ::PostMessage(target->fHandle, GetPrivateMessage(), kFireUserEvent, value))
        return true;
    VError::SetLastError(VError::kUserEventNotPosted);
    return false;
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
    case kStartDrag: return DragFrom(*this, message.lParam);
    case kLoadSpyDLL: data->result = VSpyDLL::ExecuteSpyMessage(this, message); return true;
    }
    return false;
}
