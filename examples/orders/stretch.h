// Gives a column of a list the room that the others leave.
#pragma once

#include <algorithm>

#include "vlistview.h"

inline void StretchColumn(VListView& list, int column) {
    constexpr int kLeast = 80;
    int rest = list.GetClientRectangle().width;
    for (int other = 0; other < list.GetColumnCount(); ++other)
        rest -= other == column ? 0 : list.GetColumnWidth(other);
    list.SetColumnWidth(column, std::max(rest, kLeast));
}
