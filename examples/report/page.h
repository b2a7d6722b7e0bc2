// The report as it is drawn: on a bitmap, on paper or into a metafile.
#pragma once

#include "paper.h"
#include "sales.h"

class Page : public Paper {
public:
    // In points, as all measures here.
    static constexpr int kWidth = 480;
    static constexpr int kHeight = 350;

    // The top left corner is a margin away from the canvas's.
    Page(VCanvas& canvas, int margin, int height = kHeight)
        : Paper(canvas, margin, margin), fHeight(height) {}

    // All on one page. The last customers are summed up when there are too many for it.
    void Draw(const Sales& sales, const VString& company);

    // One of several pages: the first has the months, and the last the total. The result is the
    // number of customers on this one and those before.
    size_t DrawPart(const Sales& sales, const VString& company, size_t first);

private:
    // For customers below a place.
    size_t CountRows(double top) const;
    void DrawMonths(const Sales& sales, double top, double height);
    void DrawCustomers(const Sales& sales, size_t first, size_t end, double top);

    const int fHeight;
};
