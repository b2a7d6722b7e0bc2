#include "runs.h"

#include <algorithm>
#include <climits>

namespace platform {

size_t Runs::Find(int place) const {
    return std::ranges::upper_bound(fRuns, std::max(place, 0), {}, &Run::start) - fRuns.begin() - 1;
}

int Runs::GetEnd(int place) const {
    const size_t next = Find(place) + 1;
    return next < fRuns.size() ? fRuns[next].start : INT_MAX;
}

void Runs::Add(std::vector<Run>& runs, Run run) {
    if (!runs.empty() && runs.back().start == run.start)
        runs.pop_back();
    if (runs.empty() || runs.back().number != run.number)
        runs.push_back(run);
}

Runs Runs::Cut(int start, int end) const {
    Runs part(At(start));
    for (size_t i = Find(start) + 1; i < fRuns.size() && fRuns[i].start <= end; i++)
        part.fRuns.push_back({fRuns[i].start - start, fRuns[i].number});
    return part;
}

void Runs::Replace(int start, int end, int length, const Runs& numbers, bool wereLast) {
    const int change = length - (end - start);
    const size_t first = Find(start), last = wereLast ? fRuns.size() - 1 : Find(end);
    std::vector<Run> middle{fRuns[first]};
    if (length)
        for (const Run& run : numbers.fRuns)
            if (run.start < length)
                Add(middle, {run.start + start, run.number});
    Add(middle, {start + length, wereLast ? numbers.At(length) : fRuns[last].number});
    for (size_t i = last + 1; i < fRuns.size(); i++)
        fRuns[i].start += change;
    // The neighbours differ from the outermost ones, but for the first when its run has gone.
    if (first > 0 && fRuns[first - 1].number == middle.front().number)
        middle.erase(middle.begin());
    fRuns.erase(fRuns.begin() + first, fRuns.begin() + last + 1);
    fRuns.insert(fRuns.begin() + first, middle.begin(), middle.end());
}

}  // namespace platform
