#include <mutex>

#include "gdi/font.h"
#include "winuser.h"

namespace platform {
namespace {

constexpr int kStockObjects = DEFAULT_GUI_FONT + 1;

HGDIOBJ MakePermanent(const Ref<GdiObject>& object) {
    object->isPermanent = true;
    return MakeHandle(object);
}

HGDIOBJ MakeBrush(BYTE gray) {
    return MakePermanent(new Brush({BS_SOLID, RGB(gray, gray, gray), 0}));
}

HGDIOBJ MakePen(UINT style, COLORREF color) {
    return MakePermanent(new Pen({style, {}, color}));
}

HGDIOBJ MakeFont(int height, int weight, BYTE pitchAndFamily, const char* face) {
    LOGFONT font{};
    font.lfHeight = height;
    font.lfWeight = weight;
    font.lfPitchAndFamily = pitchAndFamily;
    std::strcpy(font.lfFaceName, face);
    return MakePermanent(new Font(font));
}

// The 20 colours that a display with few of them always has.
std::vector<PALETTEENTRY> StandardColors() {
    return {{0, 0, 0, 0},       {128, 0, 0, 0},     {0, 128, 0, 0},     {128, 128, 0, 0},
            {0, 0, 128, 0},     {128, 0, 128, 0},   {0, 128, 128, 0},   {192, 192, 192, 0},
            {192, 220, 192, 0}, {166, 202, 240, 0}, {255, 251, 240, 0}, {160, 160, 164, 0},
            {128, 128, 128, 0}, {255, 0, 0, 0},     {0, 255, 0, 0},     {255, 255, 0, 0},
            {0, 0, 255, 0},     {255, 0, 255, 0},   {0, 255, 255, 0},   {255, 255, 255, 0}};
}

HGDIOBJ MakeStockObject(int index) {
    constexpr BYTE kVariable = VARIABLE_PITCH | FF_SWISS;
    constexpr BYTE kFixed = FIXED_PITCH | FF_MODERN;
    switch (index) {
    case WHITE_BRUSH: return MakeBrush(255);
    case LTGRAY_BRUSH: return MakeBrush(192);
    case GRAY_BRUSH: return MakeBrush(128);
    case DKGRAY_BRUSH: return MakeBrush(64);
    case BLACK_BRUSH: return MakeBrush(0);
    case NULL_BRUSH: return MakePermanent(new Brush({BS_NULL, 0, 0}));
    case WHITE_PEN: return MakePen(PS_SOLID, RGB(255, 255, 255));
    case BLACK_PEN: return MakePen(PS_SOLID, RGB(0, 0, 0));
    case NULL_PEN: return MakePen(PS_NULL, RGB(0, 0, 0));
    case OEM_FIXED_FONT: return MakeFont(12, FW_NORMAL, kFixed, "Terminal");
    case ANSI_FIXED_FONT: return MakeFont(12, FW_NORMAL, kFixed, "Courier");
    case ANSI_VAR_FONT: return MakeFont(-11, FW_NORMAL, kVariable, "MS Sans Serif");
    case SYSTEM_FIXED_FONT: return MakeFont(15, FW_NORMAL, kFixed, "Fixedsys");
    // Controls that nobody has given a font get it from their contexts.
    case SYSTEM_FONT:
    case DEVICE_DEFAULT_FONT:
    case DEFAULT_GUI_FONT: return MakeFont(-11, FW_NORMAL, kVariable, "MS Shell Dlg");
    case DEFAULT_PALETTE: return MakePermanent(new Palette(StandardColors()));
    default: return nullptr;
    }
}

// Made when it is first asked for: a font opens its file.
struct StockObject {
    std::once_flag once;
    HGDIOBJ handle = nullptr;
};

class SystemColorBrush : public Brush {
public:
    explicit SystemColorBrush(int color) : Brush({BS_SOLID, 0, 0}), fColor(color) {}
    COLORREF GetColor() const override { return ::GetSysColor(fColor); }

private:
    const int fColor;
};

struct SystemColorBrushes {
    HGDIOBJ handles[COLOR_COUNT];

    SystemColorBrushes() {
        for (int i = 0; i < COLOR_COUNT; ++i)
            handles[i] = MakePermanent(new SystemColorBrush(i));
    }
};

}  // namespace
}  // namespace platform

HGDIOBJ GetStockObject(int index) {
    static constinit platform::StockObject objects[platform::kStockObjects];
    if (index < 0 || index >= platform::kStockObjects)
        return nullptr;
    platform::StockObject& object = objects[index];
    std::call_once(object.once, [&] { object.handle = platform::MakeStockObject(index); });
    return object.handle;
}

HBRUSH GetSysColorBrush(int index) {
    static const auto& brushes = *new platform::SystemColorBrushes;
    return index >= 0 && index < COLOR_COUNT ? static_cast<HBRUSH>(brushes.handles[index])
                                             : nullptr;
}
