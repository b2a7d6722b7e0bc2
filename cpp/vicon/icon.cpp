#include "vicon.h"

#include <algorithm>
#include <iterator>

#include "vapplication/system.h"
#include "vicon/handle.h"
#include "vmodule.h"
#include "winbase.h"

bool VIcon::Create(const VIcon& other) {
    *this = other;
    return GetValid();
}

bool VIcon::Create(HICON handle, bool owns) {
    fHandle = HoldIcon(handle, owns);
    return GetValid();
}

bool VIcon::Create(const VResourceID& id, HINSTANCE module) {
    if (!module)
        module = VApplication::GetExecutableModule().GetHandle();
    return Create(::LoadIcon(module, id.GetName()), false);
}

bool VIcon::Create(const char* file, const VResourceID& index) {
    const bool isNumber = index.GetNumber() || !index.GetName();
    return Create(isNumber && file ? ::ExtractIcon(nullptr, file, index.GetNumber()) : nullptr,
                  false);
}

bool VIcon::Create(const char* file, bool monochrome, const VSize& size) {
    if (!file)
        return Create(nullptr, false);
    if (!System::LoadsImages())
        return Create(ReadIconFile(file), true);
    UINT flags = LR_LOADFROMFILE;
    if (size.width <= 0 || size.height <= 0)
        flags |= LR_DEFAULTSIZE;
    if (monochrome)
        flags |= LR_MONOCHROME;
    const HANDLE icon = ::LoadImage(nullptr, file, IMAGE_ICON, std::max(size.width, 0),
                                    std::max(size.height, 0), flags);
    return Create(static_cast<HICON>(icon), true);
}

bool VIcon::Create(VStockIcon stock) {
    const char* const names[] = {IDI_APPLICATION, IDI_ASTERISK, IDI_EXCLAMATION, IDI_HAND,
                                 IDI_QUESTION};
    const auto index = static_cast<size_t>(stock);
    return Create(index < std::size(names) ? ::LoadIcon(nullptr, names[index]) : nullptr, false);
}

bool VIcon::Create(const VBitmap& bitmap, VPoint hotSpot, bool color) {
    const VSize size(::GetSystemMetrics(SM_CXICON), ::GetSystemMetrics(SM_CYICON));
    return Create(
        MakeIcon(bitmap, size, hotSpot, color ? VCursorColor::Full : VCursorColor::Black, true),
        true);
}

unsigned int VIcon::GetIconCount(const char* file) {
    constexpr UINT kCount = -1;
    return file ? reinterpret_cast<uintptr_t>(::ExtractIcon(nullptr, file, kCount)) : 0;
}

bool VIcon::IsValidHandle(HICON handle, bool nullAllowed) {
    if (!System::DescribesObjects())
        return true;
    return handle ? static_cast<bool>(VIconInfo(handle)) : nullAllowed;
}

const VIcon& VIcon::GetNullIcon() {
    static const VIcon& icon = *new VIcon;
    return icon;
}
