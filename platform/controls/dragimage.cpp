#include "controls/imagelist.h"
#include "user/painting/presenting.h"
#include "winuser.h"

namespace platform {
namespace {

struct Drag {
    // Shows the image where it belongs, if anywhere.
    void Update() const {
        POINT corner{position.x - hotSpot.x, position.y - hotSpot.y};
        ::MapWindowPoints(window, nullptr, &corner, 1);
        FloatImage(window && isShown ? image.Get() : nullptr, corner);
    }

    HIMAGELIST list = nullptr;  // holds the image alone
    Ref<Icon> image;            // null while nothing is dragged
    POINT hotSpot{};
    POINT position{};
    HWND window = nullptr;  // that was entered
    bool isShown = false;   // there
};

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
    if (drag.list)
        ImageList_Destroy(drag.list);
    drag = {};
    drag.Update();
}

BOOL ImageList_DragEnter(HWND window, int x, int y) {
    Drag& drag = GetDrag();
    if (!drag.image)
        return FALSE;
    drag.window = !window ? ::GetDesktopWindow() : ::IsWindow(window) ? window : nullptr;
    drag.position = {x, y};
    drag.isShown = true;
    drag.Update();
    return drag.window != nullptr;
}

BOOL ImageList_DragMove(int x, int y) {
    Drag& drag = GetDrag();
    drag.position = {x, y};
    drag.Update();
    return drag.window != nullptr;
}

BOOL ImageList_DragLeave(HWND window) {
    Drag& drag = GetDrag();
    if (!drag.window || drag.window != (window ? window : ::GetDesktopWindow()))
        return FALSE;
    drag.window = nullptr;
    drag.Update();
    return TRUE;
}

BOOL ImageList_DragShowNolock(BOOL show) {
    Drag& drag = GetDrag();
    drag.isShown = show;
    drag.Update();
    return drag.window != nullptr;
}

HIMAGELIST ImageList_GetDragImage(POINT* position, POINT* hotSpot) {
    const Drag& drag = GetDrag();
    if (position)
        *position = drag.position;
    if (hotSpot)
        *hotSpot = drag.hotSpot;
    return drag.list;
}
