// Files that other programs drop on windows, and dropping some on theirs.
#include <string>
#include <strings.h>
#include <vector>

#include "shellapi.h"
#include "vmodule/blocks.h"
#include "vwindow/details.h"
#include "vwindowevent.h"
#include "winbase.h"
#include "winuser.h"

bool VWindow::GetAcceptDropFile() const {
    return GetExtendedStyle() & WS_EX_ACCEPTFILES;
}

bool VWindow::SetAcceptDropFile(bool accept) {
    if (!fHandle)
        return ChangeExtendedStyle(WS_EX_ACCEPTFILES, accept);
    ::DragAcceptFiles(fHandle, accept);
    return true;
}

bool VWindow::LocalProcessDropFiles(const VMessage& message, long&) {
    const auto drop = reinterpret_cast<HDROP>(message.wParam);
    constexpr UINT kCount = 0xFFFFFFFF;
    VDropFileEventData data;
    POINT point = {};
    ::DragQueryPoint(drop, &point);
    data.point = point;
    data.count = static_cast<int>(::DragQueryFile(drop, kCount, nullptr, 0));
    data.files.SetCount(data.count);
    std::vector<const char*> names(data.count);
    for (int i = 0; i < data.count; i++) {
        const UINT length = ::DragQueryFile(drop, i, nullptr, 0);
        std::string name(length + 1, '\0');
        ::DragQueryFile(drop, i, name.data(), length + 1);
        data.files[i] = name.c_str();
        names[i] = data.files[i].GetAnsiText();
    }
    data.names = names.data();
    ::DragFinish(drop);
    return CallEventHandler(DropFileEvent, this, &data);
}

HWND VWindow::AcceptsDropFile(HWND handle) {
    char name[100];
    while (handle && !(::GetWindowLong(handle, GWL_EXSTYLE) & WS_EX_ACCEPTFILES) &&
           !(::GetClassName(handle, name, sizeof name) && !strcasecmp(name, "SHELLDLL_DefView")))
        handle = ::GetParent(handle);
    return handle;
}

VHitTestCode VWindow::HitTest(HWND handle, const VPoint& screenPoint) {
    return static_cast<VHitTestCode>(
        ::SendMessage(handle, WM_NCHITTEST, 0, MAKELONG(screenPoint.x, screenPoint.y)));
}

bool VWindow::DropFile(HWND handle, const VArray<VString>& files) {
    POINT point;
    ::GetCursorPos(&point);
    const bool isInside = HitTest(handle, point) == HTCLIENT;
    if (isInside)
        ::ScreenToClient(handle, &point);
    return DropFile(handle, files, point, !isInside, false);
}

bool VWindow::DropFile(HWND handle, const VArray<VString>& files, const VPoint& point,
                       bool nonClient, bool wide) {
    if (!::IsWindow(handle) || files.GetCount() == 0)
        return false;
    // A header, and then the names with a terminator each and one more.
    const DROPFILES header = {sizeof(DROPFILES), point.GetPOINT(), nonClient, wide};
    std::string block(reinterpret_cast<const char*>(&header), sizeof header);
    const size_t terminator = wide ? sizeof(char16_t) : sizeof(char);
    for (int i = 0; i < files.GetCount(); i++) {
        const VString& name = files[i];
        if (wide)
            block.append(reinterpret_cast<const char*>(name.GetUnicodeText()),
                         name.GetUnicodeSize());
        else
            block.append(name.GetAnsiText(), name.GetAnsiSize());
        block.append(terminator, '\0');
    }
    block.append(terminator, '\0');

    const HGLOBAL memory = MakeBlock(block);
    if (memory && ::PostMessage(handle, WM_DROPFILES, reinterpret_cast<WPARAM>(memory), 0))
        return true;
    ::GlobalFree(memory);
    return false;
}
