/*
 * Times drawing on memory bitmaps of 256 by 256 pixels through GDI calls, with memset, memcpy and
 * cairo as yardsticks for fills, copies and lines. Target supplies a device context with its
 * bitmap selected, and Rows supplies bare memory of a like shape. The operators new and delete are
 * replaced for the whole program, so that MakeSelectAndDropObjects can read the shared counter
 * before and after its loop and report the difference. Arguments of the benchmarks choose the
 * operation of a blit or the direction of a line.
 */
#include <benchmark/benchmark.h>
#include <cairo.h>

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>

#include "windows.h"

// Every allocation of the program is counted.
static std::atomic<long> allocations;

// The standard array and nothrow forms call this one by default, so they are counted too; direct
// calls of malloc are not.
[[gnu::noinline]] void* operator new(std::size_t size) {
    ++allocations;
    if (void* memory = std::malloc(size))
        return memory;
    throw std::bad_alloc();
}
// Memory from the operator new above comes from malloc and so has to go back through free.
[[gnu::noinline]] void operator delete(void* memory) noexcept {
    std::free(memory);
}
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}

namespace {

constexpr int kSize = 256;
// Rows start 272 pixels, or 1,088 bytes, apart, of which 1,024 bytes are used.
constexpr int kPitch = kSize + 16;

class Target {
public:
    Target() {
        HDC screen = GetDC(nullptr);
        // Made for the screen, since a bitmap compatible with a new memory context would be
        // monochrome. fContext already exists here, as its initializer runs before this body.
        fBitmap = CreateCompatibleBitmap(screen, kSize, kSize);
        ReleaseDC(nullptr, screen);
        SelectObject(fContext, fBitmap);
    }
    ~Target() {
        // The context goes first, so that the bitmap is no longer selected when it is deleted.
        DeleteDC(fContext);
        DeleteObject(fBitmap);
    }
    operator HDC() const { return fContext; }

private:
    HDC fContext = CreateCompatibleDC(nullptr);
    HBITMAP fBitmap;
};

// Rows of the length and distance that those of a bitmap have.
struct Rows {
    std::unique_ptr<uint32_t[]> pixels{new uint32_t[kSize * kPitch]()};
    uint32_t* operator[](int y) const { return &pixels[y * kPitch]; }
};

// The bytes of a row. Unknown to the compiler, which would otherwise put slower instructions in the
// place of the C library's functions.
volatile size_t rowSize = kSize * sizeof(uint32_t);

void FillWithMemset(benchmark::State& state) {
    Rows to;
    for (auto _ : state) {
        for (int y = 0; y < kSize; ++y)
            std::memset(to[y], 7, rowSize);
        benchmark::ClobberMemory();
    }
}

void FillRectangle(benchmark::State& state) {
    Target target;
    SelectObject(target, GetStockObject(LTGRAY_BRUSH));
    for (auto _ : state)
        PatBlt(target, 0, 0, kSize, kSize, PATCOPY);
}

void CopyWithMemcpy(benchmark::State& state) {
    Rows from, to;
    for (auto _ : state) {
        for (int y = 0; y < kSize; ++y)
            std::memcpy(to[y], from[y], rowSize);
        benchmark::ClobberMemory();
    }
}

// By the operation's truth table.
void Blit(benchmark::State& state) {
    // The argument is shifted to bits 16 to 23, where a raster operation has its truth table: 0xCC
    // becomes 0x00CC0000, the upper half of SRCCOPY.
    Target from, to;
    for (auto _ : state)
        BitBlt(to, 0, 0, kSize, kSize, from, 0, 0, static_cast<DWORD>(state.range(0)) << 16);
}

// Lines to the right, down, or to the lower right.
POINT EndOfLine(long kind) {
    // Kind 0 ends at (240, 10), kind 1 at (10, 200) and kind 2 at (240, 200); the lines start at
    // (10, 10).
    return {kind == 1 ? 10 : 240, kind == 0 ? 10 : 200};
}

void LineWithCairo(benchmark::State& state) {
    const POINT end = EndOfLine(state.range(0));
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kSize, kSize);
    cairo_t* cairo = cairo_create(surface);
    cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
    cairo_set_line_width(cairo, 1);
    for (auto _ : state) {
        // The halves put the path through the centres of pixels, so that a width of 1 covers one
        // row instead of parts of two. A stroke clears the path, which is why each pass begins it
        // anew.
        cairo_move_to(cairo, 10.5, 10.5);
        cairo_line_to(cairo, end.x + 0.5, end.y + 0.5);
        cairo_stroke(cairo);
    }
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
}

void Line(benchmark::State& state) {
    const POINT end = EndOfLine(state.range(0));
    Target target;
    for (auto _ : state) {
        // LineTo leaves the position at its end, so without this the second pass would draw a line
        // of no length.
        MoveToEx(target, 10, 10, nullptr);
        LineTo(target, end.x, end.y);
    }
}

// The same pixels as an area, which a level or upright line should come near to.
void FillLine(benchmark::State& state) {
    const POINT end = EndOfLine(state.range(0));
    Target target;
    SelectObject(target, GetStockObject(BLACK_BRUSH));
    // The max keeps the narrow side at one pixel: 230 by 1 for kind 0, 1 by 190 for kind 1.
    for (auto _ : state)
        PatBlt(target, 10, 10, std::max<int>(end.x - 10, 1), std::max<int>(end.y - 10, 1), PATCOPY);
}

void DrawRectangle(benchmark::State& state) {
    Target target;
    for (auto _ : state)
        Rectangle(target, 10, 10, 40, 30);
}

// Allocates nothing from the second time on.
void MakeSelectAndDropObjects(benchmark::State& state) {
    Target target;
    LOGFONT font{};
    font.lfHeight = -13;
    std::strcpy(font.lfFaceName, "Arial");
    auto makeAll = [&] {
        for (HGDIOBJ object :
             {HGDIOBJ(CreatePen(PS_SOLID, 1, RGB(1, 2, 3))),
              HGDIOBJ(CreateSolidBrush(RGB(1, 2, 3))), HGDIOBJ(CreateFontIndirect(&font))}) {
            // A selected object must not be deleted, so the former one is put back first.
            HGDIOBJ before = SelectObject(target, object);
            SelectObject(target, before);
            DeleteObject(object);
        }
    };
    // One round before counting takes up whatever is allocated on first use.
    makeAll();
    const long before = allocations;
    for (auto _ : state)
        makeAll();
    state.counters["allocations"] = static_cast<double>(allocations - before);
}

BENCHMARK(FillWithMemset);
BENCHMARK(FillRectangle);
BENCHMARK(CopyWithMemcpy);
// In such tables the pattern is 0xF0, the source 0xCC and the destination 0xAA. So 0xCC copies,
// 0xCC ^ 0xAA = 0x66 is exclusive or, and 0xCC & 0xAA = 0x88 is and; the last two tables depend on
// the pattern as well.
BENCHMARK(Blit)->Arg(0xCC)->Arg(0x66)->Arg(0x88)->Arg(0xE2)->Arg(0x52);
BENCHMARK(LineWithCairo)->DenseRange(0, 2);
BENCHMARK(Line)->DenseRange(0, 2);
// Kind 2 is left out, as it would fill an area of 230 by 190 pixels.
BENCHMARK(FillLine)->DenseRange(0, 1);
BENCHMARK(DrawRectangle);
BENCHMARK(MakeSelectAndDropObjects);

}  // namespace
