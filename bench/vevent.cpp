// Firing an event beside the calls that it is made of: to one handler beside std::function, without
// a handler beside a virtual call.
#include <benchmark/benchmark.h>
#include <functional>

#include "vevent.h"

namespace {

struct Counter : VObject {
    bool Count(VObject*, VEventData*) {
        ++count;
        return true;
    }
    long count = 0;
};

struct Called : VObject {
    // Not inlined, and with a result that depends on the argument, so that a real call remains to
    // be timed.
    [[gnu::noinline]] virtual bool Call(VEventID id) const { return id > 100; }
};

void CallFunction(benchmark::State& state) {
    Counter counter;
    // Binds the address of the counter and not a copy, which leaves the two parameters that a
    // handler takes.
    std::function<bool(VObject*, VEventData*)> function =
        std::bind_front(&Counter::Count, &counter);
    benchmark::DoNotOptimize(function);
    for (auto _ : state)
        benchmark::DoNotOptimize(function(&counter, nullptr));
}

void FireToOneHandler(benchmark::State& state) {
    Counter counter;
    VEventGenerator generator;
    // Set before the loop, so that the time is that of firing alone.
    generator.SetEventHandler(ClickEvent, &counter, &Counter::Count);
    for (auto _ : state)
        benchmark::DoNotOptimize(generator.CallEventHandler(ClickEvent, &generator));
}

void CallVirtual(benchmark::State& state) {
    Called own;
    // The pointer itself is volatile: it is read again in each round, and the compiler can't
    // conclude that it points to own and call the function directly.
    const Called* volatile called = &own;
    for (auto _ : state) {
        benchmark::DoNotOptimize(called->Call(ClickEvent));
    }
}

void FireWithoutHandler(benchmark::State& state) {
    VEventGenerator own;
    // Read anew in each round as in CallVirtual, so that both loops bear the same cost for it.
    const VEventGenerator* volatile generator = &own;
    for (auto _ : state) {
        benchmark::DoNotOptimize(generator->CallEventHandler(ClickEvent, nullptr));
    }
}

BENCHMARK(CallFunction);
BENCHMARK(FireToOneHandler);
BENCHMARK(CallVirtual);
BENCHMARK(FireWithoutHandler);

}  // namespace
