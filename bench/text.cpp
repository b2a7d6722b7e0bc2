// Short texts as lists and tables are full of, beside what cairo takes for the same.
#include <benchmark/benchmark.h>
#include <cairo.h>

#include "windows.h"

namespace {

constexpr const char* kText = "Customer 12345";
// Without the terminating zero: 9 characters for "Customer " and 5 digits. It must change together
// with kText.
constexpr int kLength = 14;

// A context with a bitmap, and the font of 8 points that dialogs have.
class Page {
public:
    explicit Page(int backMode) {
        HDC screen = GetDC(nullptr);
        // Made to match the screen, since a new memory context holds a monochrome bitmap and one
        // compatible with it would have no colors.
        bitmap = CreateCompatibleBitmap(screen, 300, 40);
        ReleaseDC(nullptr, screen);
        SelectObject(dc, bitmap);
        PatBlt(dc, 0, 0, 300, 40, WHITENESS);
        SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
        SetBkMode(dc, backMode);
    }
    ~Page() {
        // The context goes first, because a bitmap can't be deleted while it is selected into one.
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    operator HDC() const { return dc; }

private:
    // This initializer runs before the constructor's body, which already selects objects into the
    // context.
    HDC dc = CreateCompatibleDC(nullptr);
    HBITMAP bitmap;
};

void BM_TextOut(benchmark::State& state) {
    Page page(static_cast<int>(state.range(0)));
    for (auto _ : state)
        TextOut(page, 10, 10, kText, kLength);
}
BENCHMARK(BM_TextOut)->ArgName("opaque")->Arg(TRANSPARENT)->Arg(OPAQUE);

void BM_Cairo(benchmark::State& state) {
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 300, 40);
    cairo_t* cairo = cairo_create(surface);
    cairo_set_source_rgb(cairo, 1, 1, 1);
    cairo_paint(cairo);
    cairo_select_font_face(cairo, "Liberation Sans", CAIRO_FONT_SLANT_NORMAL,
                           CAIRO_FONT_WEIGHT_NORMAL);
    // Eight points are 8 * 96 / 72 = 10.67 pixels at 96 dots per inch, close to the 11 here.
    cairo_set_font_size(cairo, 11);
    for (auto _ : state) {
        // Stands in for the background that TextOut fills behind the characters in opaque mode.
        if (state.range(0) == OPAQUE) {
            cairo_set_source_rgb(cairo, 1, 1, 1);
            cairo_rectangle(cairo, 10, 10, 75, 13);
            cairo_fill(cairo);
        }
        cairo_set_source_rgb(cairo, 0, 0, 0);
        // The position is that of the baseline, where TextOut by default takes the top. Showing
        // text moves it on, so each round sets it anew.
        cairo_move_to(cairo, 10, 20);
        cairo_show_text(cairo, kText);
    }
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
}
BENCHMARK(BM_Cairo)->ArgName("opaque")->Arg(TRANSPARENT)->Arg(OPAQUE);

void BM_DrawText(benchmark::State& state) {
    Page page(TRANSPARENT);
    RECT cell = {10, 10, 110, 30};
    for (auto _ : state)
        DrawText(page, kText, kLength, &cell, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
}
BENCHMARK(BM_DrawText);

}  // namespace
