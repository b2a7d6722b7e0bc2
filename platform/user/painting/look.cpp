#include "look.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <tuple>
#include <vector>

#include "screen/screen.h"
#include "user/painting/dots.h"

namespace platform::look {
namespace {

// How far a point lies outside of a shape; inside it is below 0.
using Distance = double (*)(Dot);

template <size_t N>
double ToStroke(Dot p, const Dot (&dots)[N], double width) {
    double nearest = 100;
    for (size_t i = 1; i < N; i++)
        nearest = std::min(nearest, ToLine(p, dots[i - 1], dots[i]));
    return nearest - width / 2;
}

double ToBox(Dot p, Dot center, double halfWidth, double halfHeight, double radius) {
    const double dx = std::abs(p.x - center.x) - halfWidth + radius;
    const double dy = std::abs(p.y - center.y) - halfHeight + radius;
    return std::hypot(std::max(dx, 0.), std::max(dy, 0.)) + std::min(std::max(dx, dy), 0.) - radius;
}

// All marks are drawn in a square of 13 pixels.
constexpr int kSide = kBoxSize;
constexpr double kMiddle = kSide / 2.;

double ToMark(Mark mark, Dot p) {
    constexpr double kArrow = 1.5, kThin = 1.15;
    switch (mark) {
    case Mark::Check: return ToStroke(p, {{3.1, 6.7}, {5.6, 9.2}, {10, 4.1}}, 1.7);
    case Mark::Dash: return ToStroke(p, {{3.7, 6.5}, {9.3, 6.5}}, 1.7);
    case Mark::Dot: return std::hypot(p.x - kMiddle, p.y - kMiddle) - 2.6;
    case Mark::Up: return ToStroke(p, {{2.6, 8.3}, {6.5, 4.6}, {10.4, 8.3}}, kArrow);
    case Mark::Down: return ToStroke(p, {{2.6, 4.8}, {6.5, 8.5}, {10.4, 4.8}}, kArrow);
    case Mark::Left: return ToStroke(p, {{8.3, 2.6}, {4.6, 6.5}, {8.3, 10.4}}, kArrow);
    case Mark::Right: return ToStroke(p, {{4.8, 2.6}, {8.5, 6.5}, {4.8, 10.4}}, kArrow);
    case Mark::Close:
        return std::min(ToStroke(p, {{2.4, 2.4}, {10.6, 10.6}}, kThin),
                        ToStroke(p, {{10.6, 2.4}, {2.4, 10.6}}, kThin));
    case Mark::Help:
        return std::min(ToStroke(p,
                                 {{4.1, 4.4},
                                  {4.6, 3.1},
                                  {5.8, 2.4},
                                  {7.2, 2.4},
                                  {8.4, 3.1},
                                  {8.8, 4.3},
                                  {8.3, 5.5},
                                  {6.9, 6.6},
                                  {6.5, 7.4},
                                  {6.5, 8.4}},
                                 1.4),
                        std::hypot(p.x - kMiddle, p.y - 10.5) - 0.9);
    // These three consist of whole pixels.
    case Mark::Minimise: return ToBox(p, {kMiddle, 6.5}, 4.5, 0.5, 0);
    case Mark::Maximise: return std::abs(ToBox(p, {kMiddle, kMiddle}, 4, 4, 0)) - 0.5;
    case Mark::Restore:
        return std::min(std::abs(ToBox(p, {5.5, 7.5}, 3, 3, 0)) - 0.5,
                        std::max(std::abs(ToBox(p, {7.5, 5.5}, 3, 3, 0)) - 0.5,
                                 -ToBox(p, {5.5, 7.5}, 3.5, 3.5, 0)));
    }
    return 1;
}

double ToRoundedBox(Dot p) {
    return ToBox(p, {kMiddle, kMiddle}, kMiddle, kMiddle, 1.6);
}
double ToCircle(Dot p) {
    return std::hypot(p.x - kMiddle, p.y - kMiddle) - kMiddle;
}

struct Pixels {
    explicit Pixels(COLORREF background) : colors(side * side, background) {}

    // Covers with a colour what lies inside of a shape, and its edge in part.
    template <class Shape>
    void Add(Shape distance, COLORREF color) {
        constexpr int kParts = 4;
        for (int i = 0; i < side * side; i++) {
            const double middle = distance(Dot{(i % side + 0.5) / scale, (i / side + 0.5) / scale});
            if (middle * scale > 1)
                continue;  // the whole pixel lies outside
            int covered = 0;
            for (int part = 0; part < kParts * kParts; part++)
                covered += distance(Dot{(i % side + (part % kParts + 0.5) / kParts) / scale,
                                        (i / side + (part / kParts + 0.5) / kParts) / scale}) <= 0;
            colors[i] = Mix(colors[i], color, covered, kParts * kParts);
        }
    }

    static COLORREF Mix(COLORREF under, COLORREF over, int share, int whole) {
        auto channel = [&](int shift) {
            const int a = under >> shift & 0xFF, b = over >> shift & 0xFF;
            return static_cast<COLORREF>(a + (b - a) * share / whole) << shift;
        };
        return channel(0) | channel(8) | channel(16);
    }

    // As many as the screen shows.
    const int scale = Screen::Get().GetFineness();
    const int side = kSide * scale;
    std::vector<COLORREF> colors;
};

// What has been drawn once is kept as a bitmap.
enum class Kind { Mark, CheckBox, Option, Knob };
using Key = std::tuple<Kind, int, COLORREF, COLORREF>;

template <class Draw>
HBITMAP FindPicture(const Key& key, Draw draw) {
    static auto& mutex = *new std::mutex;
    static auto& pictures = *new std::map<Key, HBITMAP>;
    std::lock_guard lock(mutex);
    HBITMAP& picture = pictures[key];
    if (!picture) {
        Pixels pixels(std::get<3>(key));
        draw(pixels);
        // Bitmaps have blue in the lowest byte.
        for (COLORREF& color : pixels.colors)
            color = (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
        picture = ::CreateBitmap(pixels.side, pixels.side, 1, 32, pixels.colors.data());
    }
    return picture;
}

// Where a picture begins in the middle between two edges. It must not depend on the sign of their
// places, since windows move over the edges of the screen.
int Center(int from, int to) {
    return from + (to - from - kSide) / 2;
}

// What an area hasn't got room for is left out.
void Show(HDC dc, int x, int y, HBITMAP picture, const RECT& area) {
    const RECT place{x, y, x + kSide, y + kSide};
    RECT shown;
    if (!::IntersectRect(&shown, &place, &area))
        return;
    const HDC memory = ::CreateCompatibleDC(dc);
    const HGDIOBJ before = ::SelectObject(memory, picture);
    const int scale = Screen::Get().GetFineness();
    const int width = shown.right - shown.left, height = shown.bottom - shown.top;
    const int mode = ::SetStretchBltMode(dc, HALFTONE);  // for bitmaps with coarser pixels
    ::StretchBlt(dc, shown.left, shown.top, width, height, memory, (shown.left - x) * scale,
                 (shown.top - y) * scale, width * scale, height * scale, SRCCOPY);
    ::SetStretchBltMode(dc, mode);
    ::SelectObject(memory, before);
    ::DeleteDC(memory);
}

struct BoxColors {
    COLORREF line, face, mark;
};

BoxColors ColorsOfBox(State state) {
    const bool isOn = state & (kChecked | kMixed);
    if (state & kDisabled)
        return {kQuiet, ::GetSysColor(COLOR_BTNFACE), ::GetSysColor(COLOR_GRAYTEXT)};
    if (isOn)
        return {kAccent, kAccent, RGB(255, 255, 255)};
    return {state & (kPointedAt | kPressed) ? kAccent : RGB(0x8A, 0x91, 0x9C),
            state & kPressed     ? kPressedFace
            : state & kPointedAt ? kPointed
                                 : RGB(255, 255, 255),
            0};
}

// Focus and the like don't show in a box.
constexpr State kShownInBox = kPointedAt | kPressed | kDisabled | kChecked | kMixed;

}  // namespace

void Fill(HDC dc, const RECT& area, COLORREF color) {
    const HBRUSH brush = ::CreateSolidBrush(color);
    ::FillRect(dc, &area, brush);
    ::DeleteObject(brush);
}

void Frame(HDC dc, const RECT& area, COLORREF color) {
    const HBRUSH brush = ::CreateSolidBrush(color);
    ::FrameRect(dc, &area, brush);
    ::DeleteObject(brush);
}

void DrawMark(HDC dc, const RECT& area, Mark mark, COLORREF color, COLORREF background) {
    const HBITMAP picture =
        FindPicture({Kind::Mark, static_cast<int>(mark), color, background}, [&](Pixels& pixels) {
            pixels.Add([&](Dot p) { return ToMark(mark, p); }, color);
        });
    Show(dc, Center(area.left, area.right), Center(area.top, area.bottom), picture, area);
}

void DrawButton(HDC dc, const RECT& area, State state, COLORREF background) {
    const bool isDisabled = state & kDisabled;
    const COLORREF face = isDisabled           ? ::GetSysColor(COLOR_BTNFACE)
                          : state & kPressed   ? kPressedFace
                          : state & kPointedAt ? kPointed
                                               : ::GetSysColor(COLOR_BTNHIGHLIGHT);
    const bool isMarked = !isDisabled && state & (kDefault | kFocused);
    const COLORREF line = isDisabled                        ? kQuiet
                          : isMarked                        ? kAccent
                          : state & (kPointedAt | kPressed) ? kPointedLine
                                                            : kFieldLine;
    RECT inside = area;
    Fill(dc, inside, face);
    for (int width = isMarked ? 2 : 1; width; --width) {
        Frame(dc, inside, line);
        ::InflateRect(&inside, -1, -1);
    }
    for (int x : {area.left, area.right - 1})
        for (int y : {area.top, area.bottom - 1})
            ::SetPixel(dc, x, y, background);
}

COLORREF ButtonText(State state) {
    return ::GetSysColor(state & kDisabled ? COLOR_GRAYTEXT : COLOR_BTNTEXT);
}

void DrawCheckBox(HDC dc, const RECT& area, State state, COLORREF background) {
    const HBITMAP picture =
        FindPicture({Kind::CheckBox, state & kShownInBox, 0, background}, [&](Pixels& pixels) {
            const BoxColors colors = ColorsOfBox(state);
            pixels.Add(ToRoundedBox, colors.line);
            pixels.Add([](Dot p) { return ToRoundedBox(p) + 1; }, colors.face);
            if (state & (kChecked | kMixed))
                pixels.Add(
                    [&](Dot p) { return ToMark(state & kMixed ? Mark::Dash : Mark::Check, p); },
                    colors.mark);
        });
    Show(dc, area.left, Center(area.top, area.bottom), picture, area);
}

void DrawOption(HDC dc, const RECT& area, State state, COLORREF background) {
    const HBITMAP picture =
        FindPicture({Kind::Option, state & kShownInBox, 0, background}, [&](Pixels& pixels) {
            const BoxColors colors = ColorsOfBox(state);
            pixels.Add(ToCircle, colors.line);
            pixels.Add([](Dot p) { return ToCircle(p) + 1; }, colors.face);
            if (state & kChecked)
                pixels.Add([](Dot p) { return ToCircle(p) + 4; }, colors.mark);
        });
    Show(dc, area.left, Center(area.top, area.bottom), picture, area);
}

void DrawKnob(HDC dc, const RECT& area, State state, COLORREF background) {
    const HBITMAP picture =
        FindPicture({Kind::Knob, state & kShownInBox, 0, background}, [&](Pixels& pixels) {
            const COLORREF face = ColorsOfBox(state & ~kChecked).face;
            pixels.Add(ToCircle, state & kDisabled ? kThumb : kAccent);
            pixels.Add([](Dot p) { return ToCircle(p) + 1.2; }, face);
        });
    Show(dc, Center(area.left, area.right), Center(area.top, area.bottom), picture, area);
}

void DrawFieldFrame(HDC dc, const RECT& area, State state) {
    Frame(dc, area, state & kDisabled ? kQuiet : state & kFocused ? kAccent : kFieldLine);
}

void DrawThumb(HDC dc, const RECT& area, bool isUpright, State state) {
    constexpr int kMargin = 4;
    const COLORREF color = state & kPressed     ? RGB(0x8A, 0x91, 0x9C)
                           : state & kFocused   ? kAccent
                           : state & kPointedAt ? RGB(0xA0, 0xA8, 0xB3)
                                                : kThumb;
    RECT thumb = area;
    ::InflateRect(&thumb, isUpright ? -kMargin : 0, isUpright ? 0 : -kMargin);
    RECT longer = thumb, wider = thumb;
    ::InflateRect(&longer, -1, 0);
    ::InflateRect(&wider, 0, -1);
    Fill(dc, longer, color);
    Fill(dc, wider, color);
}

void DrawSizeGrip(HDC dc, const RECT& area) {
    constexpr int kDots = 3, kStep = 4, kSize = 2;
    for (int i = 0; i < kDots; i++)
        for (int j = 0; i + j < kDots; j++) {
            const LONG right = area.right - 2 - i * kStep, bottom = area.bottom - 2 - j * kStep;
            Fill(dc, {right - kSize, bottom - kSize, right, bottom}, kThumb);
        }
}

void DrawLabel(HDC dc, const char* text, RECT area, UINT format, State state) {
    const COLORREF before =
        state & kDisabled ? ::SetTextColor(dc, ::GetSysColor(COLOR_GRAYTEXT)) : ::GetTextColor(dc);
    const int mode = ::SetBkMode(dc, TRANSPARENT);
    ::DrawText(dc, text, -1, &area, format);
    ::SetBkMode(dc, mode);
    ::SetTextColor(dc, before);
}

HFONT GetFont() {
    return static_cast<HFONT>(::GetStockObject(DEFAULT_GUI_FONT));
}

HFONT GetBoldFont() {
    static const HFONT font = [] {
        LOGFONT bold;
        ::GetObject(GetFont(), sizeof bold, &bold);
        bold.lfWeight = FW_BOLD;
        return ::CreateFontIndirect(&bold);
    }();
    return font;
}

}  // namespace platform::look
