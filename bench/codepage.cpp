// Conversions of short texts between the ANSI code page and UTF-16, beside iconv.
#include <benchmark/benchmark.h>
#include <iconv.h>
#include <string>

#include "winnls.h"

namespace {

// "Größe in Köln" has 13 characters but 16 bytes in UTF-8; the other two texts are plain ASCII.
// Each fits the 200-unit buffers below, so a longer text would need larger ones.
const std::string kTexts[] = {
    "Customer",
    "Größe in Köln",
    "Delivery within two weeks, to the address that is given in the order.",
};

// Owns one conversion descriptor, which the benchmarks open before their loops so that iconv_open
// is not timed.
class Iconv {
public:
    Iconv(const char* to, const char* from) : fState(iconv_open(to, from)) {}
    ~Iconv() { iconv_close(fState); }

    // iconv moves both pointers on and counts size and room down, on local copies here. The
    // distance that the output pointer has moved is thus the number of bytes written, not of
    // characters: "Customer" gives 16 in UTF-16LE.
    size_t Convert(const void* text, size_t size, void* buffer, size_t room) {
        auto* from = const_cast<char*>(static_cast<const char*>(text));
        auto* to = static_cast<char*>(buffer);
        iconv(fState, &from, &size, &to, &room);
        return to - static_cast<char*>(buffer);
    }

private:
    iconv_t fState;
};

void ToWideWithIconv(benchmark::State& state) {
    const std::string& text = kTexts[state.range(0)];
    // The byte order is part of the name, so iconv puts no byte order mark before the text.
    Iconv iconv("UTF-16LE", "UTF-8");
    char16_t wide[200];
    for (auto _ : state) {
        benchmark::DoNotOptimize(text.data());
        benchmark::DoNotOptimize(iconv.Convert(text.data(), text.size(), wide, sizeof wide));
    }
}

void ToWide(benchmark::State& state) {
    const std::string& text = kTexts[state.range(0)];
    char16_t wide[200];
    for (auto _ : state)
        benchmark::DoNotOptimize(
            MultiByteToWideChar(CP_ACP, 0, text.data(), text.size(), wide, std::size(wide)));
}

void ToAnsiWithIconv(benchmark::State& state) {
    const std::string& text = kTexts[state.range(0)];
    Iconv iconv("UTF-8", "UTF-16LE");
    char16_t wide[200];
    // Counts UTF-16 units. The wide text is made once before the loop, so that the way back alone
    // is timed.
    const int length = MultiByteToWideChar(CP_ACP, 0, text.data(), text.size(), wide, 200);
    char ansi[200];
    // Convert wants bytes, hence twice the length: 8 units are 16 bytes.
    for (auto _ : state)
        benchmark::DoNotOptimize(iconv.Convert(wide, 2 * length, ansi, sizeof ansi));
}

void ToAnsi(benchmark::State& state) {
    const std::string& text = kTexts[state.range(0)];
    char16_t wide[200];
    const int length = MultiByteToWideChar(CP_ACP, 0, text.data(), text.size(), wide, 200);
    char ansi[200];
    for (auto _ : state)
        benchmark::DoNotOptimize(
            WideCharToMultiByte(CP_ACP, 0, wide, length, ansi, sizeof ansi, nullptr, nullptr));
}

// DenseRange includes both ends, so 0 to 2 runs each text; a fourth text would need a new upper
// end in the four lines.
BENCHMARK(ToWideWithIconv)->DenseRange(0, 2);
BENCHMARK(ToWide)->DenseRange(0, 2);
BENCHMARK(ToAnsiWithIconv)->DenseRange(0, 2);
BENCHMARK(ToAnsi)->DenseRange(0, 2);

}  // namespace
