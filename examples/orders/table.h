// What a list shows, for files and for paper.
#pragma once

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
    std::vector<std::vector<VString>> Rows;
};
