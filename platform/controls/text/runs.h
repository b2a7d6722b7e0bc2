// A number for each character of a text, such as that of its format. Neighbours mostly share it.
#pragma once

#include <cstddef>
#include <vector>

namespace platform {

class Runs {
public:
    Runs() : Runs(0) {}
    explicit Runs(int number) : fRuns{{0, number}} {}

    int At(int place) const { return fRuns[Find(place)].number; }
    int GetEnd(int place) const;  // where the next other number begins, or the greatest place

    // All from a place on, which lies behind those that were added before.
    void Add(int start, int number) { Add(fRuns, {start, number}); }

    // The numbers between two places, counted from the first, and the one behind them.
    Runs Cut(int start, int end) const;

    // Puts so many characters in the place of others. When those were the last, what comes behind
    // them, such as a character that is typed there, gets its number as well.
    void Replace(int start, int end, int length, const Runs& numbers, bool wereLast);

private:
    struct Run {
        int start;
        int number;
    };

    size_t Find(int place) const;
    static void Add(std::vector<Run>& runs, Run run);

    std::vector<Run> fRuns;  // the last has no end
};

}  // namespace platform
