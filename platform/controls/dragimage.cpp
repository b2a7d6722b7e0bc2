#include "controls/imagelist.h"
#include "winuser.h"

namespace platform {
namespace {

struct Drag {
    // Takes the image from where it shows to where it belongs, in a single step, so that nothing
    // flickers.
    bool Update();
    bool Float(const RECT& place);

    HIMAGELIST list = nullptr;  // holds the image alone
    Ref<Icon> image;            // null while nothing is dragged
    POINT hotSpot{};
    POINT position{};
    HWND window = nullptr;  // that was entered
    bool isShown = false;   // there

    RECT covered{};  // the visible part of where the image shows
    Surface under;   // what was there before
};

bool Drag::Update() {
    if (!window || !isShown)
        return Float({});
    const SIZE size = image->GetSize();
    const POINT corner{position.x - hotSpot.x, position.y - hotSpot.y};
    return Float({corner.x, corner.y, corner.x + size.cx, corner.y + size.cy});
}

bool Drag::Float(const RECT& place) {
    if (!IsEmpty(covered) && !IsEmpty(place) && IsEmpty(Intersection(covered, place)))
        return Float({}) && Float(place);
    RECT area = Union(covered, place);
    if (IsEmpty(area))
        return true;
    const RECT left = std::exchange(covered, {});
    const Surface restored = std::exchange(under, {});
    const HDC dc = ::GetDC(window);
    const Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return false;

    const Ref<Bitmap> picture = new Bitmap(context->Read(area), 32);
    if (picture->surface) {
        const RECT all = picture->surface.GetBounds();
        const Ref<DeviceContext> memory = MakeMemoryContext(context->GetDevice());
        memory->state.bitmap.object = picture;
        memory->state.mapping.windowOrigin = {area.left, area.top};
        if (restored)
            memory->Do(call::Blit{left, &restored, restored.GetBounds(), {}, kCopySource});
        covered = Intersection(place, area);
        if (!IsEmpty(covered)) {
            RECT part{covered.left - area.left, covered.top - area.top, covered.right - area.left,
                      covered.bottom - area.top};
            under = memory->Read(part);
            image->Draw(*memory, place, DI_NORMAL);
        }
        context->Do(call::Blit{area, &picture->surface, all, {}, kCopySource});
    }
    ::ReleaseDC(window, dc);
    return true;
}

Drag& GetDrag() {
    static Drag& drag = *new Drag;
    return drag;
}

}  // namespace
}  // namespace platform

using namespace platform;

BOOL ImageList_BeginDrag(HIMAGELIST handle, int index, int hotSpotX, int hotSpotY) {
    Drag& drag = GetDrag();
    if (drag.image)
        return Fail(ERROR_BUSY);
    const Ref<ImageList> source = FromHandle<ImageList>(handle);
    const Ref<Icon> image = source ? source->Get(index) : Ref<Icon>();
    if (!image)
        return FALSE;
    const Ref<ImageList> list = new ImageList(source->GetSize(), source->hasMasks);
    list->Add({image});
    drag.list = static_cast<HIMAGELIST>(MakeHandle(list));
    drag.image = image;
    drag.hotSpot = {hotSpotX, hotSpotY};
    return TRUE;
}

void ImageList_EndDrag() {
    Drag& drag = GetDrag();
    drag.Float({});
    if (drag.list)
        ImageList_Destroy(drag.list);
    drag = {};
}

BOOL ImageList_DragEnter(HWND window, int x, int y) {
    Drag& drag = GetDrag();
    if (!drag.image)
        return FALSE;
    drag.Float({});
    drag.window = window ? window : ::GetDesktopWindow();
    drag.position = {x, y};
    drag.isShown = true;
    if (drag.Update())
        return TRUE;
    drag.window = nullptr;
    return FALSE;
}

BOOL ImageList_DragMove(int x, int y) {
    Drag& drag = GetDrag();
    drag.position = {x, y};
    return drag.window && drag.Update();
}

BOOL ImageList_DragLeave(HWND window) {
    Drag& drag = GetDrag();
    if (!drag.window || drag.window != (window ? window : ::GetDesktopWindow()))
        return FALSE;
    drag.Float({});
    drag.window = nullptr;
    return TRUE;
}

BOOL ImageList_DragShowNolock(BOOL show) {
    Drag& drag = GetDrag();
    drag.isShown = show;
    return drag.window && drag.Update();
}

HIMAGELIST ImageList_GetDragImage(POINT* position, POINT* hotSpot) {
    const Drag& drag = GetDrag();
    if (position)
        *position = drag.position;
    if (hotSpot)
        *hotSpot = drag.hotSpot;
    return drag.list;
}
