/*
 * Converts colours to hue, saturation and lightness and back, and provides the fields in which the
 * colour dialog shows and changes them. The parent sets values by messages, which only redraw.
 * Mouse and keys lead to Choose or Take, which change the state, redraw and then notify the
 * parent, and the parent asks for the new value by another message. The bar is a plane that
 * replaces just the mapping between place and shade. RegisterColorParts has to run before a window
 * of these classes is created.
 */
#include "dialogs/colorparts.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "controls/control.h"

namespace platform {

Shade ShadeOf(COLORREF color) {
    const double red = PartOf(color, 0) / 255.0, green = PartOf(color, 1) / 255.0,
                 blue = PartOf(color, 2) / 255.0;
    // From a braced list, std::minmax returns values and not references, so they outlive the list.
    const auto [least, most] = std::minmax({red, green, blue});
    const double range = most - least, lightness = (most + least) / 2;
    // Greys, black and white have no hue. Leaving here also avoids a division by 0, both for the
    // hue and for the saturation.
    if (range == 0)
        return {0, 0, lightness};
    // The place on a circle of six parts: red at 0, green at 2, blue at 4, moved by the other two
    // colours. For 255, 0, 128 it is about -0.5, which becomes 5.5 and so a hue of about 0.92.
    const double sixth = most == red     ? (green - blue) / range
                         : most == green ? (blue - red) / range + 2
                                         : (red - green) / range + 4;
    return {(sixth < 0 ? sixth + 6 : sixth) / 6,
            range / (lightness > 0.5 ? 2 - most - least : most + least), lightness};
}

COLORREF ColorOf(const Shade& shade) {
    // How far a part can get from the lightness. It is 0 at lightness 0 and 1, which are thus
    // black and white at any hue.
    const double reach = shade.saturation * std::min(shade.lightness, 1 - shade.lightness);
    const auto part = [&](int start) {
        // The three parts follow one curve around a circle of twelve, each from its own start.
        // Pure red has hue 0 and reach 0.5: start 0 gives -1 and so 255, starts 8 and 4 give 1 and
        // so 0. Through fmod, hue 1 is the same as hue 0.
        const double place = std::fmod(start + shade.hue * 12, 12);
        const double value =
            shade.lightness - reach * std::max(-1.0, std::min({place - 3, 9 - place, 1.0}));
        return static_cast<int>(std::lround(value * 255));
    };
    return RGB(part(0), part(8), part(4));
}

namespace {

// Also how far the up and down keys move.
constexpr int kColumns = 8;

LONG ToPixel(double place) {
    return static_cast<LONG>(std::lround(place));
}

// A palette with one chosen cell, or with a count of 1 a plain sample that fills its window and
// shows no mark.
class ColorCells : public Control {
public:
    using Control::Control;

    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
        case kSetCellCount: fColors.resize(wParam); return 0;
        // The number must be below the count that was set; it isn't checked here.
        case kSetCell: fColors[wParam] = static_cast<COLORREF>(lParam); return Redraw(), 0;
        // The cast is needed to see -1, as wParam is unsigned.
        case kGetCell: return fColors[static_cast<int>(wParam) < 0 ? fChosen : wParam];
        case kGetChosenCell: return fChosen;
        case kMarkColor: {
            // The first of equal colours is taken; if there is none, the chosen cell stays. The
            // parent isn't notified, as it asked for this itself.
            const auto found = std::ranges::find(fColors, static_cast<COLORREF>(lParam));
            if (found != fColors.end())
                fChosen = static_cast<int>(found - fColors.begin());
            return Redraw(), 0;
        }
        // Otherwise the dialog would use the arrow keys to move between its fields.
        case WM_GETDLGCODE: return DLGC_WANTARROWS;
        case WM_LBUTTONDOWN: {
            SetFocus(window);
            const POINT place{static_cast<short>(LOWORD(lParam)),
                              static_cast<short>(HIWORD(lParam))};
            for (int i = 0; i < GetCount(); ++i)
                if (const RECT cell = GetPlace(i); PtInRect(&cell, place))
                    Choose(i);
            return 0;
        }
        case WM_KEYDOWN:
            switch (wParam) {
            // Choose ignores places beyond the ends, so the arrows stop there. Left from the first
            // cell of a row leads to the last of the row above.
            case VK_LEFT: return Choose(fChosen - 1), 0;
            case VK_RIGHT: return Choose(fChosen + 1), 0;
            case VK_UP: return Choose(fChosen - kColumns), 0;
            case VK_DOWN: return Choose(fChosen + kColumns), 0;
            // Reports the chosen cell again, so that its colour can be taken by key without
            // moving.
            case VK_SPACE: return Choose(fChosen), 0;
            }
            return 0;
        case WM_SETFOCUS:
        case WM_KILLFOCUS: Redraw(); return 0;
        default: return Control::Handle(message, wParam, lParam);
        }
    }

private:
    int GetCount() const { return static_cast<int>(fColors.size()); }

    RECT GetPlace(int index) const {
        RECT area;
        GetClientRect(window, &area);
        if (GetCount() == 1)
            return area;
        // Rounded up: 9 cells need 2 rows. With no cells the height is divided by 1 and not by 0.
        const int rows = (GetCount() + kColumns - 1) / kColumns;
        const int width = area.right / kColumns, height = area.bottom / std::max(rows, 1);
        const int x = index % kColumns * width, y = index / kColumns * height;
        // Leaves three pixels between cells: at a width of 20, one ends at 38 and the next starts
        // at 41. Draw needs them for the second frame around the marked cell, and a click there
        // chooses nothing.
        return {x + 1, y + 1, x + width - 2, y + height - 2};
    }

    void Choose(int index) {
        if (index < 0 || index >= GetCount())
            return;
        fChosen = index;
        Redraw();
        // Comes last, because the parent reads the chosen cell while it handles this.
        Notify(0);
    }

    void Draw(HDC dc, const RECT& area) override {
        const bool isOne = GetCount() == 1;
        if (!isOne)
            FillRect(dc, &area, GetSysColorBrush(COLOR_BTNFACE));
        for (int i = 0; i < GetCount(); ++i) {
            RECT cell = GetPlace(i);
            look::Fill(dc, cell, fColors[i]);
            const bool isMarked = i == fChosen && HasFocus() && !isOne;
            look::Frame(dc, cell, isMarked ? look::kAccent : look::kFieldLine);
            InflateRect(&cell, 1, 1);
            if (isMarked)
                look::Frame(dc, cell, look::kAccent);
        }
    }

    // One cell from the start, so a single sample works without kSetCellCount.
    std::vector<COLORREF> fColors{0};
    int fChosen = 0;
};

// A surface on which a place stands for a shade. GetShade, GetMark and Set must agree on that
// mapping: GetMark has to lead back to the place that Set was given, or the mark would not be
// under the pointer.
class ColorPlane : public Control {
public:
    using Control::Control;

    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
        // Copied, so the caller's shade need only last for the call. There is no Notify, or the
        // dialog would answer its own message.
        case kSetShade: fShade = *reinterpret_cast<const Shade*>(lParam); return Redraw(), 0;
        case kGetShade: *reinterpret_cast<Shade*>(lParam) = fShade; return 0;
        case WM_GETDLGCODE: return DLGC_WANTARROWS;
        case WM_LBUTTONDOWN:
            SetFocus(window);
            // Lets a drag go on outside the window; moves without the capture are ignored.
            SetCapture(window);
            [[fallthrough]];
        case WM_MOUSEMOVE:
            // Signed, since places left of or above the window are negative; Take brings them back
            // to the edge.
            if (GetCapture() == window)
                Take(static_cast<short>(LOWORD(lParam)), static_cast<short>(HIWORD(lParam)));
            return 0;
        case WM_LBUTTONUP: ReleaseCapture(); return 0;
        case WM_KEYDOWN: Step(wParam); return 0;
        case WM_SETFOCUS:
        case WM_KILLFOCUS: Redraw(); return 0;
        default: return Control::Handle(message, wParam, lParam);
        }
    }

protected:
    // The shade at a place, as parts of the width and the height from above.
    virtual Shade GetShade(double x, double y) const { return {x, 1 - y, 0.5}; }
    virtual POINT GetMark(const RECT& area) const {
        return {ToPixel(fShade.hue * area.right), ToPixel((1 - fShade.saturation) * area.bottom)};
    }
    // The lightness is left as it was, though GetShade paints the plane at 0.5.
    virtual void Set(double x, double y) {
        fShade.hue = x;
        fShade.saturation = 1 - y;
    }
    virtual int GetBlockWidth(const RECT&) const { return kBlock; }

    Shade fShade;

private:
    static constexpr int kBlock = 2;

    // Turns pixels into parts of the size: 50 of 200 pixels across is a hue of 0.25. Beyond the
    // edges the nearest one counts.
    void Take(int x, int y) {
        RECT area;
        GetClientRect(window, &area);
        Set(std::clamp(static_cast<double>(x) / area.right, 0.0, 1.0),
            std::clamp(static_cast<double>(y) / area.bottom, 0.0, 1.0));
        Redraw();
        Notify(0);
    }

    void Step(WPARAM key) {
        constexpr int kStep = 4;
        RECT area;
        GetClientRect(window, &area);
        // Keys move the mark by pixels and go through Take, so they are limited and reported just
        // like the mouse.
        const POINT mark = GetMark(area);
        const int across = key == VK_LEFT ? -kStep : key == VK_RIGHT ? kStep : 0;
        const int down = key == VK_UP ? -kStep : key == VK_DOWN ? kStep : 0;
        if (across || down)
            Take(mark.x + across, mark.y + down);
    }

    void Draw(HDC dc, const RECT& area) override {
        // One colour is worked out for each block rather than for each pixel.
        const int width = GetBlockWidth(area);
        for (int y = 0; y < area.bottom; y += kBlock)
            for (int x = 0; x < area.right; x += width)
                look::Fill(dc, {x, y, x + width, y + kBlock},
                           ColorOf(GetShade(static_cast<double>(x) / area.right,
                                            static_cast<double>(y) / area.bottom)));
        const POINT mark = GetMark(area);
        // A black frame of 7 by 7 pixels with a white one inside, so that one of them stands out
        // on any colour.
        RECT around{mark.x - 3, mark.y - 3, mark.x + 4, mark.y + 4};
        look::Frame(dc, around, RGB(0, 0, 0));
        InflateRect(&around, -1, -1);
        look::Frame(dc, around, RGB(255, 255, 255));
    }
};

// Hue and saturation come from the shade that was set and stay as they are; only the height
// counts, with white at the top.
class ColorBar : public ColorPlane {
public:
    using ColorPlane::ColorPlane;

private:
    Shade GetShade(double, double y) const override {
        return {fShade.hue, fShade.saturation, 1 - y};
    }
    POINT GetMark(const RECT& area) const override {
        return {area.right / 2, ToPixel((1 - fShade.lightness) * area.bottom)};
    }
    void Set(double, double y) override { fShade.lightness = 1 - y; }
    // All places in a row have the same colour, so one block covers the whole width.
    int GetBlockWidth(const RECT& area) const override { return area.right; }
};

}  // namespace

void RegisterColorParts() {
    // The static is set up at the first call only, so each class is registered once however often
    // a dialog is run.
    static const bool isRegistered = [] {
        RegisterControl("ColorCells", HandleControl<ColorCells>);
        RegisterControl("ColorPlane", HandleControl<ColorPlane>, IDC_CROSS);
        RegisterControl("ColorBar", HandleControl<ColorBar>, IDC_CROSS);
        return true;
    }();
    (void)isRegistered;
}

}  // namespace platform
