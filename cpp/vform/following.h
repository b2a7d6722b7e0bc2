// How controls and objects follow the size of their form.
#pragma once

#include "vvalues.h"

// One of the four numbers of a place, after the form has grown from one extent to another. What the
// division leaves over counts the next time.
inline bool FollowEdge(int& value, int percentage, int& rest, int from, int to, bool isExtent) {
    const int divisor = percentage > 0 ? 100 : from;
    if (percentage < -1 || percentage == 0 || (percentage == -1 && (!from || !to)))
        return false;
    const int factor = percentage > 0 ? percentage : value;
    const int change = (to - from) * factor + rest;
    value += change / divisor;
    rest = change % divisor;
    if (isExtent && value < 0) {
        rest += value * divisor;
        value = 0;
    }
    return true;
}

// All four of them, by their percentages; false when none applies.
inline bool FollowForm(VRect& place, const VRect& percentages, VRect& rest, const VRect& from,
                       const VRect& to) {
    bool isChanged = FollowEdge(place.x, percentages.x, rest.x, from.width, to.width, false);
    isChanged |= FollowEdge(place.y, percentages.y, rest.y, from.height, to.height, false);
    isChanged |= FollowEdge(place.width, percentages.width, rest.width, from.width, to.width, true);
    isChanged |=
        FollowEdge(place.height, percentages.height, rest.height, from.height, to.height, true);
    return isChanged;
}
