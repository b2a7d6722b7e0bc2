// The report as it is drawn: on a bitmap, on paper or into a metafile.
#pragma once

#include "paper.h"
#include "sales.h"

class Page : public Paper {
public:
    // In points, as all measures here.
    static constexpr int kWidth = 480;
    static constexpr int kHeight = 330;

    // The top left corner is a margin away from the canvas's.
    Page(VCanvas& canvas, int margin) : Paper(canvas, margin, margin) {}

    void Draw(const Sales& sales, const VString& company);

private:
    void DrawMonths(const Sales& sales, double top, double height);
    void DrawCustomers(const Sales& sales, double top);
};
