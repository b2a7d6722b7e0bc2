#include <iterator>

#include "vapplication.h"
#include "vicon.h"
#include "vicon/handle.h"
#include "vmodule.h"
#include "winbase.h"
#include "winuser.h"

bool VCursor::Create(const VCursor& other) {
    *this = other;
    return GetValid();
}

bool VCursor::Create(const VResourceID& id, HINSTANCE module) {
    if (!module)
        module = VApplication::GetExecutableModule().GetHandle();
    return Create(::LoadCursor(module, id.GetName()), false);
}

bool VCursor::Create(HICON handle, bool owns) {
    fHandle = HoldIcon(handle, owns);
    return GetValid();
}

bool VCursor::Create(VStockCursor stock) {
    const char* const names[] = {IDC_ARROW,    IDC_CROSS,  IDC_IBEAM,       IDC_SIZEALL,
                                 IDC_SIZENESW, IDC_SIZENS, IDC_SIZENWSE,    IDC_SIZEWE,
                                 IDC_WAIT,     IDC_NO,     IDC_APPSTARTING, IDC_HELP};
    const auto index = static_cast<size_t>(stock);
    return Create(index < std::size(names) ? ::LoadCursor(nullptr, names[index]) : nullptr, false);
}

bool VCursor::Create(const char* file, bool monochrome) {
    const UINT flags = LR_LOADFROMFILE | LR_DEFAULTSIZE | (monochrome ? LR_MONOCHROME : 0);
    const HANDLE cursor = file ? ::LoadImage(nullptr, file, IMAGE_CURSOR, 0, 0, flags) : nullptr;
    return Create(static_cast<HCURSOR>(cursor), false);
}

bool VCursor::Create(const VBitmap& bitmap, VPoint hotSpot, VCursorColor color) {
    const VSize size(::GetSystemMetrics(SM_CXCURSOR), ::GetSystemMetrics(SM_CYCURSOR));
    return Create(MakeIcon(bitmap, size, hotSpot, color, false), true);
}

VPoint VCursor::GetPosition() {
    POINT position{};
    ::GetCursorPos(&position);
    return position;
}

bool VCursor::SetPosition(const VPoint& position) {
    return ::SetCursorPos(position.x, position.y);
}

VRect VCursor::GetClipArea() {
    RECT area{};
    ::GetClipCursor(&area);
    return area;
}

bool VCursor::SetClipArea(const VRect& area) {
    const RECT bounds = area.GetRECT();
    return ::ClipCursor(area.width && area.height ? &bounds : nullptr);
}

int VCursor::Hide() {
    return ::ShowCursor(false);
}

int VCursor::Show() {
    return ::ShowCursor(true);
}
