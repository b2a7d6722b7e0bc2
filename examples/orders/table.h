// What a list shows, for files and for paper.
#pragma once

#include <vector>

#include "vlistview.h"
#include "vstring.h"

struct Table {
    struct Column {
        VString Title;
        int Width;  // on the screen
        bool IsRight;
    };
    std::vector<Column> Columns;
    std::vector<std::vector<VString>> Rows;
};

inline Table ReadTable(const VListView& list) {
    Table table;
    const int columns = list.GetColumnCount();
    for (int column = 0; column < columns; ++column)
        table.Columns.push_back({list.GetColumnText(column), list.GetColumnWidth(column),
                                 list.GetColumnAlignment(column) == VLVColumnAlignment::Right});
    table.Rows.resize(list.GetCount());
    for (int row = 0; row < list.GetCount(); ++row)
        for (int column = 0; column < columns; ++column)
            table.Rows[row].push_back(list.GetText(row, column));
    return table;
}
