// What the rows and the columns of a grid have in common: their number, their headings, the
// selection, and where they lie.
#pragma once

#include <algorithm>
#include <vector>

#include "vgrid.h"

class VGrid::Axis {
public:
    // One that can be seen, or the headings, with its place in the client area.
    struct Shown {
        uint32_t index;
        int place;
        int size;
    };

    Axis(const VGrid& grid, VScrollDir direction, VGridLines& lines, short headerSize,
         bool showsHeader)
        : lines(lines), headerSize(headerSize), showsHeader(showsHeader), fGrid(grid),
          fDirection(direction) {}

    // Of the client area.
    int GetEnd() const {
        const VRect client = fGrid.GetClientRectangle();
        return fDirection == VScrollDir::Vertical ? client.height : client.width;
    }

    uint32_t GetFirst() const { return lines.first; }
    int GetHeaderSize() const { return showsHeader ? headerSize : 0; }
    bool IsBounded() const { return count != kNone; }
    bool Has(uint32_t index) const { return index < count; }
    // Whether that is the number which stands for the headings.
    bool IsHeader(uint32_t index) const { return index == lines.first - 1; }
    uint32_t Limit(uint32_t index) const;  // to the last one; kNone stays

    // Where one begins, from the edge of the client area. Its size ends there.
    int GetPlace(uint32_t index) const;
    int GetSize(uint32_t index) const { return std::max(lines.GetSize(index), 0); }
    // The first one that can be seen from a certain one on; kNone when there is none.
    uint32_t FindNext(uint32_t index) const;

    // The one that is so far from another one, or as far as there are any; kNone when there is
    // none.
    uint32_t FindFrom(uint32_t index, int64_t distance) const;

    // How many can be seen, from the first one on.
    uint32_t CountVisible() const;
    bool IsVisible(uint32_t index) const;
    // Those that can be seen from one place to another, and the headings if these are among them.
    std::vector<Shown> FindShown(int from, int to) const;
    // What lies at a place: kOutside for nothing.
    uint32_t Find(int place) const;
    // The one that ends at a place or very near to it, the headings included; kOutside for none.
    uint32_t FindEdge(int place) const;

    // The last one that may be the first to be seen, so that the room is used to the end.
    uint32_t GetLastFirst() const;
    // Makes another one the first to be seen if one can't be seen entirely; it changes no more than
    // it has to.
    void ScrollTo(uint32_t index);

    // Makes one the current and only selected one.
    void Select(uint32_t index) { selected = selectedEnd = index; }
    // Whether one is between the current and the last selected one.
    bool IsSelected(uint32_t index) const { return IsBetween(index, selectedEnd); }
    bool IsBetween(uint32_t index, uint32_t end) const {
        return index >= std::min(selected, end) && index <= std::max(selected, end);
    }

    VGridLines& lines;
    uint32_t count = kNone;
    uint32_t selected = 0;
    uint32_t selectedEnd = 0;
    short headerSize;
    bool showsHeader;
    bool isResizable = true;
    bool showsLines = true;

private:
    uint32_t FindFirstFor(uint32_t index) const;

    const VGrid& fGrid;
    const VScrollDir fDirection;
};
