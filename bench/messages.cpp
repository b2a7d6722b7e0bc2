// A message on its way: posted, fetched through the hook and both filter lists, and dispatched. The
// yardstick is GLib's main context.
#include <benchmark/benchmark.h>
#include <thread>

#include "vthread.h"
#include "winuser.h"

#include <glib.h>  // last, since it defines TRUE and FALSE

namespace {

constexpr int kBatch = 100;

gboolean CountSource(void* count) {
    ++*static_cast<int*>(count);
    // Takes the source off its context, so that each one raises the count exactly once.
    return G_SOURCE_REMOVE;
}

void AddSource(GMainContext* context, int& count) {
    GSource* source = g_idle_source_new();
    g_source_set_callback(source, CountSource, &count, nullptr);
    g_source_attach(source, context);
    // Attaching gave the context a reference of its own. Dropping the creator's lets the source be
    // freed once it has run. The count it points to must live until then.
    g_source_unref(source);
}

void SourcesWithinAThread(benchmark::State& state) {
    GMainContext* context = g_main_context_new();
    for (auto _ : state) {
        int count = 0;
        for (int i = 0; i < kBatch; ++i)
            AddSource(context, count);
        // One iteration can dispatch several sources, so the loop goes by the count and not by the
        // number of iterations. TRUE lets an iteration wait if nothing is ready.
        while (count < kBatch)
            g_main_context_iteration(context, TRUE);
    }
    g_main_context_unref(context);
    state.SetItemsProcessed(state.iterations() * kBatch);
}

bool LetPass(VMessageFilterData*) {
    return false;
}

// Fetches and dispatches until WM_QUIT, as an application's loop does.
void ProcessMessages() {
    // Filters are installed and removed in the thread that runs the loop, once per call, so their
    // cost is spread over the whole batch. Each installation needs its removal, or the next call
    // would add to the lists.
    VCurrentThread::InstallFilter(LetPass, nullptr, 64, true);
    VCurrentThread::InstallFilter(LetPass, nullptr, 64, false);
    VCurrentThread::ProcessMessages();
    VCurrentThread::RemoveFilter(LetPass, true);
    VCurrentThread::RemoveFilter(LetPass, false);
}

void MessagesWithinAThread(benchmark::State& state) {
    for (auto _ : state) {
        // Starts at 1 because the quit message is the last of the batch: 99 + 1 = 100, the number
        // reported as processed.
        for (int i = 1; i < kBatch; ++i)
            VCurrentThread::PostMessage(VMessage(WM_APP));
        VCurrentThread::PostQuitMessage(0);
        ProcessMessages();
    }
    state.SetItemsProcessed(state.iterations() * kBatch);
}

constexpr int kStream = 10'000;

void SourcesAcrossThreads(benchmark::State& state) {
    GMainContext* context = g_main_context_new();
    for (auto _ : state) {
        // Needs no lock: CountSource runs in the thread that iterates the context, so after the
        // start just the receiver reads and changes it. The join below keeps it alive until the
        // last source has run.
        int count = 0;
        std::thread receiver([&] {
            g_main_context_push_thread_default(context);
            while (count < kStream)
                g_main_context_iteration(context, TRUE);
            g_main_context_pop_thread_default(context);
        });
        for (int i = 0; i < kStream; ++i)
            AddSource(context, count);
        receiver.join();
    }
    g_main_context_unref(context);
    state.SetItemsProcessed(state.iterations() * kStream);
}

void MessagesAcrossThreads(benchmark::State& state) {
    for (auto _ : state) {
        VThread receiver;
        receiver.Create([](void*) -> unsigned long {
            ProcessMessages();
            return 0;
        });
        for (int i = 1; i < kStream; ++i)
            receiver.PostMessage(VMessage(WM_APP));
        receiver.PostQuitMessage(0);
        // The receiver ends at the quit message; waiting here keeps the object alive for as long
        // as its thread works.
        receiver.Wait();
    }
    state.SetItemsProcessed(state.iterations() * kStream);
}

BENCHMARK(SourcesWithinAThread);
BENCHMARK(MessagesWithinAThread);
// The rate goes by elapsed time, since the CPU time of the calling thread would leave out the
// receiver's share.
BENCHMARK(SourcesAcrossThreads)->UseRealTime();
BENCHMARK(MessagesAcrossThreads)->UseRealTime();

}  // namespace
