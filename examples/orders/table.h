// What a list shows, for files and for paper.
#pragma once

#include <functional>
#include <vector>

#include "vstring.h"

struct Table {
    struct Column {
        VString Title;
        int Width;  // on the screen
        bool IsRight;
    };
    VString Title;
    std::vector<Column> Columns;
    int RowCount;
    std::function<std::vector<VString>(int row)> ReadRow;
};
