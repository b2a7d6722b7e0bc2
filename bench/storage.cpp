// A stream of 100 MB in a document, beside a plain file of that size.
#include <benchmark/benchmark.h>

#include <cstdio>
#include <vector>

#include "volestorage.h"
#include "windows.h"

namespace {

constexpr unsigned long kMode = 0x1012;  // new, for reading and writing, for nobody else
constexpr size_t kStep = 1 << 16;
// 1600 steps of 65,536 bytes make 104,857,600 bytes.
constexpr size_t kSteps = 1600;

// Both halves run inside the timed loop and share one buffer. What read leaves in it is what write
// stored, so each round writes the same bytes. They count twice, once for each direction.
void Measure(benchmark::State& state, auto write, auto read) {
    std::vector<char> part(kStep, 'x');
    for (auto _ : state) {
        write(part);
        read(part);
    }
    state.SetBytesProcessed(state.iterations() * kStep * kSteps * 2);
}

void InADocument(benchmark::State& state) {
    Measure(
        state,
        [](std::vector<char>& part) {
            // Both objects end with this lambda, the stream before its storage, and so before the
            // other lambda opens the document again.
            VOleStorage file;
            VOleStream stream;
            VOleStorage::StgCreateDocfile("bench.doc", kMode, file);
            file.CreateStream("Picture", kMode, stream);
            for (size_t i = 0; i < kSteps; ++i)
                stream.Write(part.data(), part.size(), nullptr);
        },
        [&state](std::vector<char>& part) {
            VOleStorage file;
            VOleStream stream;
            unsigned long read = 0, all = 0;
            VOleStorage::StgOpenStorage("bench.doc", 0x10, file);
            file.OpenStream("Picture", 0x10, stream);
            // A failed read ends the loop just as the end of the stream does; only the total below
            // tells them apart.
            while (stream.Read(part.data(), part.size(), &read) && read)
                all += read;
            if (all != kStep * kSteps)
                state.SkipWithError("The document isn't whole");
        });
    // Removed after Measure has returned, so that deleting isn't in the time.
    remove("bench.doc");
}
BENCHMARK(InADocument)->Unit(benchmark::kMillisecond);

void InAFile(benchmark::State& state) {
    Measure(
        state,
        [](std::vector<char>& part) {
            // Mode "w" empties the file that the round before left, so it doesn't grow from round
            // to round.
            FILE* file = fopen("bench.txt", "w");
            for (size_t i = 0; i < kSteps; ++i)
                fwrite(part.data(), 1, part.size(), file);
            fclose(file);
        },
        [](std::vector<char>& part) {
            FILE* file = fopen("bench.txt", "r");
            while (fread(part.data(), 1, part.size(), file))
                ;
            fclose(file);
        });
    remove("bench.txt");
}
BENCHMARK(InAFile)->Unit(benchmark::kMillisecond);

}  // namespace
