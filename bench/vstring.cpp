/*
 * Times the copying, appending, formatting, measuring, reading and comparing of VString beside the
 * standard library. Apart from formatting, each job is a template over the type, so both types run
 * through the same source, and LengthOf evens out the different names for the length. Results go
 * through DoNotOptimize, since the compiler could otherwise drop the work. The registrations at
 * the end choose the types, the sizes in bytes and the number of threads.
 */
#include "vstring.h"

#include <benchmark/benchmark.h>
#include <cstdio>
#include <memory>
#include <string>

namespace {

// The copy ends with each round, so the time includes giving it up again.
template <class Original>
void Copy(benchmark::State& state, const Original& original) {
    for (auto _ : state) {
        Original copy = original;
        benchmark::DoNotOptimize(copy);
    }
}

void CopySharedPointer(benchmark::State& state) {
    // Copying a shared pointer changes a count and leaves the characters alone. With two threads
    // each one makes its own original, so they don't compete for one count.
    Copy(state, std::make_shared<std::string>("Customer"));
}

void CopyVString(benchmark::State& state) {
    Copy(state, VString("Customer"));
}

// Puts a text of about so many bytes together from words, which may be texts of the same kind.
template <class Text, class Word = const char*>
void AppendWords(benchmark::State& state) {
    // The eight words have 54 bytes, nearly 7 each, hence the division below: for 64 bytes it
    // appends 9 words with 63 bytes.
    const Word words[] = {"Customer ", "and ",    "order, ", "with ",
                          "delivery ", "within ", "May. ",   "Thanks! "};
    for (auto _ : state) {
        Text text;
        for (long i = 0; i < state.range(0) / 7; ++i)
            text += words[i % std::size(words)];
        benchmark::DoNotOptimize(text);
    }
}

template <class Text>
void AppendCharacters(benchmark::State& state) {
    for (auto _ : state) {
        Text text;
        for (long i = 0; i < state.range(0); ++i)
            text += static_cast<char>('a' + i % 16);
        benchmark::DoNotOptimize(text);
    }
}

void FormatWithSnprintf(benchmark::State& state) {
    int number = 0;
    for (auto _ : state) {
        char text[32];
        // The number changes in each round, so no result can be reused. The longest int takes 11
        // characters and the zero.
        std::snprintf(text, sizeof text, "%d", ++number);
        benchmark::DoNotOptimize(text);
    }
}

void FormatWithVString(benchmark::State& state) {
    int number = 0;
    VString text;
    for (auto _ : state) {
        text.Sprintf("%d", ++number);
        benchmark::DoNotOptimize(text);
    }
}

unsigned long LengthOf(const std::string& text) {
    return text.size();
}
unsigned long LengthOf(const VString& text) {
    return text.GetLength();
}

// Asks for the length of a text after each change.
template <class Text>
void MeasureGrowingText(benchmark::State& state) {
    for (auto _ : state) {
        Text text;
        // For 64 bytes this appends 13 times, up to 65 bytes, and asks for the length 14 times. A
        // type that counted its characters each time would slow down with the square of the size.
        while (LengthOf(text) < static_cast<unsigned long>(state.range(0)))
            text += "word ";
        benchmark::DoNotOptimize(text);
    }
}

template <class Text>
void ReadCharacters(benchmark::State& state) {
    Text text;
    while (LengthOf(text) < static_cast<unsigned long>(state.range(0)))
        text += "word ";
    for (auto _ : state) {
        unsigned long blanks = 0;
        // The length is asked for again at each character on purpose of the loop's form, so its
        // cost is part of the reading.
        for (unsigned long i = 0; i < LengthOf(text); ++i)
            blanks += text[i] == ' ';
        benchmark::DoNotOptimize(blanks);
    }
}

template <class Text>
void Compare(benchmark::State& state) {
    // Equally long and different only in the last of 17 characters, so neither the length nor an
    // early character settles it.
    const Text a = "Customer number 5", b = "Customer number 6";
    for (auto _ : state)
        benchmark::DoNotOptimize(a == b);
}
BENCHMARK(CopySharedPointer);
BENCHMARK(CopyVString);
BENCHMARK(CopySharedPointer)->Threads(2);
BENCHMARK(CopyVString)->Threads(2);
// Range multiplies by 8 by default, which gives 64, 512 and 1024 bytes.
BENCHMARK(AppendWords<std::string>)->Range(64, 1024);
BENCHMARK(AppendWords<VString>)->Range(64, 1024);
BENCHMARK(AppendWords<std::string, std::string>)->Range(64, 1024);
BENCHMARK(AppendWords<VString, VString>)->Range(64, 1024);
BENCHMARK(AppendCharacters<std::string>)->Range(64, 1024);
BENCHMARK(AppendCharacters<VString>)->Range(64, 1024);
BENCHMARK(MeasureGrowingText<std::string>)->Range(64, 4096);
BENCHMARK(MeasureGrowingText<VString>)->Range(64, 4096);
BENCHMARK(ReadCharacters<std::string>)->Range(64, 4096);
BENCHMARK(ReadCharacters<VString>)->Range(64, 4096);
BENCHMARK(FormatWithSnprintf);
BENCHMARK(FormatWithVString);
BENCHMARK(Compare<std::string>);
BENCHMARK(Compare<VString>);

}  // namespace
