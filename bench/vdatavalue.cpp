// What a grid does with each value that it shows: reading it from the fetched row as text, and
// turning text that was typed into a value.

#include <benchmark/benchmark.h>

#include <charconv>
#include <cstdio>
#include <ctime>

#include "vdatavaluereference.h"

namespace {

// The type is set before the callback fills the value. The callbacks take their parameter as
// auto&, so they work on this value and not on a copy.
template <class Set>
VDataValue ValueOf(int type, Set set) {
    VDataValue value;
    value.SetType(type);
    set(value);
    return value;
}

void ValueToText(benchmark::State& state, const VDataValue& value) {
    // One text serves all rounds, so each conversion writes over the result of the last.
    VString text;
    for (auto _ : state) {
        value.GetCHAR(text);
        benchmark::DoNotOptimize(text);
    }
}

// The value is taken by copy, because SetCHAR changes it and the constants below must stay as they
// are.
void ValueFromText(benchmark::State& state, VDataValue value, const VString& text) {
    for (auto _ : state) {
        value.SetCHAR(text);
        benchmark::DoNotOptimize(value);
    }
}

const VDataValue number = ValueOf(VDataType::SLONG, [](auto& value) { value.SetSLONG(-1234567); });
const VDataValue amount = ValueOf(VDataType::DOUBLE, [](auto& value) { value.SetDOUBLE(1234.5); });
const VDataValue date = ValueOf(VDataType::DATE, [](auto& v) { v.SetDATE({2001, 2, 3}); });

// The first "number" is only the label in the report; the second is the constant that is passed.
BENCHMARK_CAPTURE(ValueToText, number, number);
// to_chars writes no terminating zero but returns the end of what it wrote. For -1234567 that is
// text + 8, where the zero is put.
void StandardNumberToText(benchmark::State& state) {
    int32_t value = -1234567;
    char text[32];
    for (auto _ : state) {
        // Makes the compiler assume that the value may have changed; otherwise it could convert
        // the constant once, or not at all.
        benchmark::DoNotOptimize(value);
        *std::to_chars(text, text + sizeof text, value).ptr = 0;
        benchmark::DoNotOptimize(text);
    }
}
BENCHMARK(StandardNumberToText);

BENCHMARK_CAPTURE(ValueToText, amount, amount);
// Six fixed decimals turn 1234.5 into "1234.500000", which is 11 characters and the zero.
void StandardAmountToText(benchmark::State& state) {
    double value = 1234.5;
    char text[64];
    for (auto _ : state) {
        benchmark::DoNotOptimize(value);
        *std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, 6).ptr = 0;
        benchmark::DoNotOptimize(text);
    }
}
BENCHMARK(StandardAmountToText);

BENCHMARK_CAPTURE(ValueToText, date, date);
void StandardDateToText(benchmark::State& state) {
    // Months count from 0 and years from 1900, so this is 2001-02-03, the same day as the constant
    // date.
    std::tm value = {.tm_mday = 3, .tm_mon = 1, .tm_year = 101};
    char text[32];
    for (auto _ : state) {
        benchmark::DoNotOptimize(value);
        std::strftime(text, sizeof text, "%Y-%m-%d", &value);
        benchmark::DoNotOptimize(text);
    }
}
BENCHMARK(StandardDateToText);

BENCHMARK_CAPTURE(ValueFromText, number, number, "-1234567");
void StandardNumberFromText(benchmark::State& state) {
    const char* text = "-1234567";
    int32_t value = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(text);
        // from_chars stops at the given end and needs no zero: the 8 covers the sign and seven
        // digits, and must follow the text.
        std::from_chars(text, text + 8, value);
        benchmark::DoNotOptimize(value);
    }
}
BENCHMARK(StandardNumberFromText);

BENCHMARK_CAPTURE(ValueFromText, amount, amount, "1234.5");
void StandardAmountFromText(benchmark::State& state) {
    const char* text = "1234.5";
    double value = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(text);
        std::from_chars(text, text + 6, value);
        benchmark::DoNotOptimize(value);
    }
}
BENCHMARK(StandardAmountFromText);

BENCHMARK_CAPTURE(ValueFromText, date, date, "2001-02-03");
void StandardDateFromText(benchmark::State& state) {
    const char* text = "2001-02-03";
    std::tm value = {};
    for (auto _ : state) {
        benchmark::DoNotOptimize(text);
        // Writes the fields that the format names, here tm_year = 101, tm_mon = 1 and tm_mday = 3,
        // and the same ones again in each round.
        strptime(text, "%Y-%m-%d", &value);
        benchmark::DoNotOptimize(value);
    }
}
BENCHMARK(StandardDateFromText);

}  // namespace
