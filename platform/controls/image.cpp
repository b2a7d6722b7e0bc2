#include "controls/image.h"

#include "commctrl.h"
#include "wingdi.h"

namespace platform {
namespace {

// Half way to the colour of disabled faces.
void DrawFaded(HDC dc, const RECT& place, const Image& image) {
    const SIZE size = image.GetSize();
    const HIMAGELIST list = ImageList_Create(size.cx, size.cy, ILC_COLOR32 | ILC_MASK, 1, 0);
    if (image.kind == IMAGE_BITMAP)
        ImageList_Add(list, static_cast<HBITMAP>(image.handle), nullptr);
    else
        ImageList_ReplaceIcon(list, -1, static_cast<HICON>(image.handle));
    ImageList_DrawEx(list, 0, dc, place.left, place.top, 0, 0, CLR_NONE, GetSysColor(COLOR_BTNFACE),
                     ILD_BLEND50);
    ImageList_Destroy(list);
}

}  // namespace

SIZE Image::GetSize() const {
    if (!handle || kind == IMAGE_ENHMETAFILE)
        return {};
    if (kind != IMAGE_BITMAP)
        return {GetSystemMetrics(SM_CXICON), GetSystemMetrics(SM_CYICON)};
    BITMAP bitmap{};
    GetObject(handle, sizeof bitmap, &bitmap);
    return {bitmap.bmWidth, bitmap.bmHeight};
}

void Image::Draw(HDC dc, const RECT& place, bool isDisabled) const {
    if (!handle)
        return;
    if (kind == IMAGE_ENHMETAFILE) {
        PlayEnhMetaFile(dc, static_cast<HENHMETAFILE>(handle), &place);
    } else if (isDisabled) {
        DrawFaded(dc, place, *this);
    } else if (kind != IMAGE_BITMAP) {
        DrawIcon(dc, place.left, place.top, static_cast<HICON>(handle));
    } else {
        const HDC memory = CreateCompatibleDC(dc);
        if (const HGDIOBJ before = SelectObject(memory, handle)) {
            BitBlt(dc, place.left, place.top, place.right - place.left, place.bottom - place.top,
                   memory, 0, 0, SRCCOPY);
            SelectObject(memory, before);
        }
        DeleteDC(memory);
    }
}

}  // namespace platform
