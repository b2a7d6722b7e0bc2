#include <algorithm>
#include <optional>
#include <vector>

#include "vapplication/system.h"
#include "vfont.h"
#include "vform.h"
#include "vicon.h"
#include "vresourceid/reader.h"
#include "vselkan.h"
#include "winuser.h"

namespace {

struct Layout {
    int32_t x, y, width, height;
    VStyle style, extendedStyle;
    VString text;
};

std::optional<Layout> FindLayout(std::span<const uint8_t> records, uint32_t id) {
    constexpr size_t kLeast = 32;
    while (!records.empty()) {
        ResourceReader reader(records);
        const uint32_t length = reader.ReadDword();
        if (length == 0 || length > records.size())
            break;
        if (length >= kLeast && reader.ReadDword() == id) {
            Layout found = {};
            for (int32_t* field : {&found.x, &found.y, &found.width, &found.height}) {
                *field = static_cast<int32_t>(reader.ReadDword());
                if (*field != static_cast<int16_t>(*field))  // larger than any screen
                    return std::nullopt;
            }
            found.style = reader.ReadDword();
            found.extendedStyle = reader.ReadDword();
            const auto text = records.first(length).subspan(kLeast);
            const auto end = std::find(text.begin(), text.end(), 0);
            found.text = VString(reinterpret_cast<const char*>(text.data()), end - text.begin());
            return found;
        }
        records = records.subspan(length);
    }
    return std::nullopt;
}

}  // namespace

bool VSelkan::CreateControl(VWindow* parent, const VResourceID& layout, VWindow* control, long id,
                            const VFont* font, HINSTANCE module) {
    const auto found =
        FindLayout(FindResourceBytes(module, layout, RT_RCDATA), static_cast<uint32_t>(id));
    if (!found)
        return false;
    const VFont units = font ? *font : parent ? parent->GetFont(true) : VFont("8.MS Sans Serif");
    const VRect place(units.HorizDUToPixel(found->x), units.VertDUToPixel(found->y),
                      units.HorizDUToPixel(found->width), units.VertDUToPixel(found->height));
    return control->Create(parent, place, found->text.GetAnsiText(), found->style,
                           found->extendedStyle);
}

// The form's own child that a window is or lies in: toolbars have a window around them.
static HWND FindChild(HWND form, HWND window) {
    while (::GetParent(window) && ::GetParent(window) != form)
        window = ::GetParent(window);
    return window;
}

bool VSelkan::SetInitialControlZOrder(VForm* form, unsigned int count, const HWND* order) {
    std::vector<HWND> listed(order, order + count), windows;
    if (form) {
        for (HWND& window : listed)
            window = FindChild(form->GetHandle(), window);
        for (HWND child = ::GetWindow(form->GetHandle(), GW_CHILD); child;
             child = ::GetWindow(child, GW_HWNDNEXT))
            if (std::find(listed.begin(), listed.end(), child) == listed.end())
                windows.push_back(child);
    }
    windows.insert(windows.end(), listed.begin(), listed.end());

    HDWP moves = ::BeginDeferWindowPos(static_cast<int>(windows.size()));
    HWND above = HWND_TOP;
    for (const HWND window : windows) {
        moves = ::DeferWindowPos(moves, window, above, 0, 0, 0, 0,
                                 SWP_NOSIZE | SWP_NOMOVE | SWP_NOACTIVATE | SWP_FRAMECHANGED |
                                     SWP_NOCOPYBITS | SWP_NOOWNERZORDER);
        if (!moves)
            return false;
        above = window;
    }
    return ::EndDeferWindowPos(moves);
}

void VSelkan::SetFormIcon(VForm* form, bool setClassIcon, const VResourceID& icon,
                          HINSTANCE module) {
    if (!module)
        module = VApplication::GetExecutableModule().GetHandle();
    if (System::LoadsImages()) {
        for (const bool big : {true, false}) {
            const HANDLE image =
                ::LoadImage(module, icon.GetName(), IMAGE_ICON,
                            ::GetSystemMetrics(big ? SM_CXICON : SM_CXSMICON),
                            ::GetSystemMetrics(big ? SM_CYICON : SM_CYSMICON), LR_SHARED);
            if (image)
                form->SetIcon(VIcon(static_cast<HICON>(image), false), big);
        }
    } else if (setClassIcon) {
        const HICON image = ::LoadIcon(module, icon.GetName());
        ::SetClassLong(form->GetHandle(), GCL_HICON, reinterpret_cast<LONG_PTR>(image));
    }
}
