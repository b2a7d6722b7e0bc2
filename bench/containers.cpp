// Element access of arrays and vectors beside std::vector: a walk over all of them, and access in
// random order.
#include <benchmark/benchmark.h>
#include <numeric>
#include <random>
#include <vector>

#include "varray.h"
#include "vvector.h"

namespace {

constexpr int kCount = 4096;

struct Item : VObject {
    long number = 1;
};

// The engine has its default seed, so each call returns the same order and the containers compared
// are walked alike.
std::vector<int> AllInRandomOrder() {
    std::vector<int> order(kCount);
    std::iota(order.begin(), order.end(), 0);
    std::shuffle(order.begin(), order.end(), std::minstd_rand());
    return order;
}

template <class Array>
int CountOf(const Array& array) {
    // The test is made at compile time and the other branch is discarded, so a container needs
    // just one of the two ways to tell its count.
    if constexpr (requires { array.GetCount(); })
        return array.GetCount();
    else
        return array.size();
}

template <class Array>
Array MakeNumbers() {
    Array array;
    if constexpr (requires { array.SetCount(1); })
        array.SetCount(kCount);
    else
        array.resize(kCount);
    // Element i holds i, so the sum over all 4,096 elements is 4095 * 4096 / 2 = 8,386,560, in
    // whichever order they are read.
    for (int i = 0; i < kCount; ++i)
        array[i] = i;
    return array;
}

template <class Array>
void ReadNumbers(benchmark::State& state) {
    const auto numbers = MakeNumbers<Array>();
    for (auto _ : state) {
        long sum = 0;
        for (int i = 0; i < CountOf(numbers); ++i)
            sum += numbers[i];
        // Without a use of the sum the compiler could drop the loop that makes it.
        benchmark::DoNotOptimize(sum);
    }
}

template <class Array>
void ReadNumbersInRandomOrder(benchmark::State& state) {
    const auto numbers = MakeNumbers<Array>();
    const std::vector<int> order = AllInRandomOrder();
    for (auto _ : state) {
        long sum = 0;
        for (int i : order)
            sum += numbers[i];
        benchmark::DoNotOptimize(sum);
    }
}

template <class Array>
void WriteNumbers(benchmark::State& state) {
    auto numbers = MakeNumbers<Array>();
    for (auto _ : state) {
        for (int i = 0; i < CountOf(numbers); ++i)
            numbers[i] = i;
        // A compiler barrier between the passes, so that stores to memory visible elsewhere are
        // not put off or merged.
        benchmark::ClobberMemory();
    }
}

template <class Vector>
void VisitObjects(benchmark::State& state) {
    // Both kinds of vector get pointers into this one, which must therefore not grow once the
    // first address is taken. It is declared before them and so destroyed after them.
    std::vector<Item> items(kCount);
    Vector vector;
    for (Item& item : items) {
        if constexpr (requires { vector.Append(&item); })
            vector.Append(&item);
        else
            vector.push_back(&item);
    }
    const std::vector<int> order = AllInRandomOrder();
    for (auto _ : state) {
        // Each step loads a pointer and then the object behind it, unlike the walks over numbers.
        // Every number is 1, so the sum is 4,096.
        long sum = 0;
        for (int i : order)
            sum += vector[i]->number;
        benchmark::DoNotOptimize(sum);
    }
}

BENCHMARK(ReadNumbers<std::vector<int>>);
BENCHMARK(ReadNumbers<VArray<int>>);
BENCHMARK(ReadNumbersInRandomOrder<std::vector<int>>);
BENCHMARK(ReadNumbersInRandomOrder<VArray<int>>);
BENCHMARK(WriteNumbers<std::vector<int>>);
BENCHMARK(WriteNumbers<VArray<int>>);
BENCHMARK(VisitObjects<std::vector<Item*>>);
BENCHMARK(VisitObjects<VVector<Item>>);

}  // namespace
