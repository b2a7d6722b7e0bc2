// A page with rows of a list, in the columns that it has on the screen.
#pragma once

#include <vector>

#include "paper.h"
#include "table.h"

class ListPage : public Paper {
public:
    // The area on the canvas is in points.
    ListPage(VCanvas& canvas, const VRect& area) : Paper(canvas, area.x, area.y), fArea(area) {}

    // How many rows an area has room for.
    static int GetRowCount(const VRect& area);

    // The first row that doesn't fit begins the next page.
    void Draw(const Table& list, int first, const VString& company, const VString& place);

private:
    void DrawRow(const Table& list, double top, const std::vector<VString>& texts);

    const VRect fArea;
};
