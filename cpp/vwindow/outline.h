#pragma once

#include <optional>

#include "vvalues.h"

// Shows a dotted outline on the screen, above all windows, or takes it away again.
void ToggleScreenOutline(const VRect& outline);

// One that follows the pointer.
class Outline {
public:
    Outline() = default;
    Outline(const Outline&) = delete;
    ~Outline() { Hide(); }

    void Show(const VRect& place) {
        Hide();
        fShown = place;
        ToggleScreenOutline(place);
    }
    void Hide() {
        if (fShown)
            ToggleScreenOutline(*fShown);
        fShown.reset();
    }

private:
    std::optional<VRect> fShown;
};
