// Bitmaps from icons.
#include "vbitmap.h"
#include "vbrush.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vicon.h"
#include "vicon/handle.h"
#include "winbase.h"

// Without an icon there is only the background, in the size of the system's icons.
template <class PaintBackground>
static bool Draw(VBitmap& bitmap, const VIcon& icon, const VCanvas& device, PaintBackground paint) {
    const VIconInfo info(icon.GetHandle());
    const VSize size =
        info ? info.GetSize() : VSize(::GetSystemMetrics(SM_CXICON), ::GetSystemMetrics(SM_CYICON));
    VCanvas memory(device, true);
    const bool isPainted = bitmap.Create(device.GetHandle(), size.width, size.height) &&
                           memory.SetBitmap(bitmap) &&
                           paint(memory, VRect(0, 0, size.width, size.height));
    if (isPainted)
        memory.DrawIcon(icon, VPoint(), size, DI_NORMAL);
    else
        bitmap.Create(nullptr, false);
    ::SetLastError(0);
    return isPainted;
}

bool VBitmap::Create(const VIcon& icon, VCanvas* canvas, const VPoint& point) {
    return Draw(*this, icon, canvas ? *canvas : VCanvas(), [&](VCanvas& memory, const VRect& all) {
        return memory.DrawFromCanvas(all, point, *canvas, SRCCOPY);
    });
}

bool VBitmap::Create(const VIcon& icon, const VColor* background, HDC dc) {
    constexpr unsigned char kLightGray = 192;
    const VBrush brush(background ? *background : VColor(kLightGray, kLightGray, kLightGray));
    const VCanvas device = dc ? VCanvas(dc, false) : VCanvas("DISPLAY", nullptr, nullptr);
    return Draw(*this, icon, device, [&](VCanvas& memory, const VRect& all) {
        return memory.FillRectangle(all, &brush);
    });
}
