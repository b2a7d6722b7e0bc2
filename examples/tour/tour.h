// Shows a program where there is nobody to see it: works with it by itself, and leaves a picture of
// each step beside it.
#pragma once

#include <functional>
#include <vector>

#include "vobject.h"
#include "vstring.h"

class Tour : public VObject {
    VCLASS(Tour, VObject)
public:
    struct Step {
        VString Picture;
        std::function<void()> Action;  // what a person would do, by testing.h
    };
    explicit Tour(std::vector<Step> steps) : fSteps(std::move(steps)) {}

    // Whether there is nobody to see it.
    static bool IsWanted();

    // Handles the messages of the program until it ends, and returns its exit code.
    int Run();

private:
    unsigned long Go(void*);
    bool Save(const VString& name) const;

    const std::vector<Step> fSteps;
};
