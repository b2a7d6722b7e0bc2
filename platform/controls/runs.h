// A number for each character of a text, such as that of its format. Neighbours mostly share it.
#pragma once

#include <cstddef>
#include <vector>

namespace platform {

class Runs {
public:
    explicit Runs(int number = 0) : fRuns{{0, number}} {}

    int At(int place) const { return fRuns[Find(place)].number; }
    int GetEnd(int place) const;  // where the next other number begins, or the greatest place

    void Set(int start, int end, int number);

    // The numbers between two places, counted from the first.
    Runs Cut(int start, int end) const;

    // Puts so many characters in the place of others.
    void Replace(int start, int end, int length, const Runs& numbers);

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
