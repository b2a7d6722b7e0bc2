#include "vapplication/system.h"
#include "vbrush.h"
#include "vcanvas.h"
#include "vicon.h"
#include "wingdi.h"
#include "winuser.h"

static bool Draw(HDC dc, HICON icon, const VPoint& point, const VSize& size, unsigned long flags,
                 const VBrush* flickerBrush, unsigned long step) {
    if (!System::StretchesIcons())
        return ::DrawIcon(dc, point.x, point.y, icon);
    return ::DrawIconEx(dc, point.x, point.y, icon, size.width, size.height, step,
                        flickerBrush ? flickerBrush->GetHandle() : nullptr, flags);
}

bool VCanvas::DrawIcon(const VIcon& icon, const VPoint& point) {
    return ::DrawIcon(GetHandle(), point.x, point.y, icon.GetHandle());
}

bool VCanvas::DrawIcon(const VIcon& icon, const VPoint& point, const VSize& size,
                       unsigned long flags, const VBrush* flickerBrush, unsigned long step) {
    return Draw(GetHandle(), icon.GetHandle(), point, size, flags, flickerBrush, step);
}

bool VCanvas::DrawCursor(const VCursor& cursor, const VPoint& point) {
    const VSize size(::GetSystemMetrics(SM_CXCURSOR), ::GetSystemMetrics(SM_CYCURSOR));
    return DrawCursor(cursor, point, size, DI_NORMAL);
}

bool VCanvas::DrawCursor(const VCursor& cursor, const VPoint& point, const VSize& size,
                         unsigned long flags, const VBrush* flickerBrush, unsigned long step) {
    return Draw(GetHandle(), cursor.GetHandle(), point, size, flags, flickerBrush, step);
}
