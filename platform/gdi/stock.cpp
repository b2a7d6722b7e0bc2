#include "gdi/font.h"
#include "winuser.h"

namespace platform {
namespace {

constexpr int kStockObjects = DEFAULT_GUI_FONT + 1;
constexpr int kSystemColors = COLOR_INFOBK + 1;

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

struct StockObjects {
    HGDIOBJ handles[kStockObjects] = {};

    StockObjects() {
        handles[WHITE_BRUSH] = MakeBrush(255);
        handles[LTGRAY_BRUSH] = MakeBrush(192);
        handles[GRAY_BRUSH] = MakeBrush(128);
        handles[DKGRAY_BRUSH] = MakeBrush(64);
        handles[BLACK_BRUSH] = MakeBrush(0);
        handles[NULL_BRUSH] = MakePermanent(new Brush({BS_NULL, 0, 0}));
        handles[WHITE_PEN] = MakePen(PS_SOLID, RGB(255, 255, 255));
        handles[BLACK_PEN] = MakePen(PS_SOLID, RGB(0, 0, 0));
        handles[NULL_PEN] = MakePen(PS_NULL, RGB(0, 0, 0));
        constexpr BYTE kVariable = VARIABLE_PITCH | FF_SWISS;
        constexpr BYTE kFixed = FIXED_PITCH | FF_MODERN;
        handles[OEM_FIXED_FONT] = MakeFont(12, FW_NORMAL, kFixed, "Terminal");
        handles[ANSI_FIXED_FONT] = MakeFont(12, FW_NORMAL, kFixed, "Courier");
        handles[ANSI_VAR_FONT] = MakeFont(-11, FW_NORMAL, kVariable, "MS Sans Serif");
        handles[SYSTEM_FIXED_FONT] = MakeFont(15, FW_NORMAL, kFixed, "Fixedsys");
        // Controls that nobody has given a font get it from their contexts.
        for (int index : {SYSTEM_FONT, DEVICE_DEFAULT_FONT, DEFAULT_GUI_FONT})
            handles[index] = MakeFont(-11, FW_NORMAL, kVariable, "MS Shell Dlg");
        handles[DEFAULT_PALETTE] = MakePermanent(new Palette(StandardColors()));
    }
};

class SystemColorBrush : public Brush {
public:
    explicit SystemColorBrush(int color) : Brush({BS_SOLID, 0, 0}), fColor(color) {}
    COLORREF GetColor() const override { return ::GetSysColor(fColor); }

private:
    const int fColor;
};

struct SystemColorBrushes {
    HGDIOBJ handles[kSystemColors];

    SystemColorBrushes() {
        for (int i = 0; i < kSystemColors; ++i)
            handles[i] = MakePermanent(new SystemColorBrush(i));
    }
};

}  // namespace
}  // namespace platform

HGDIOBJ GetStockObject(int index) {
    static const auto& stock = *new platform::StockObjects;
    return index >= 0 && index < platform::kStockObjects ? stock.handles[index] : nullptr;
}

HBRUSH GetSysColorBrush(int index) {
    static const auto& brushes = *new platform::SystemColorBrushes;
    return index >= 0 && index < platform::kSystemColors
               ? static_cast<HBRUSH>(brushes.handles[index])
               : nullptr;
}
