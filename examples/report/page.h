// The report as it is drawn: on a bitmap, on paper or into a metafile.
#pragma once

#include "sales.h"
#include "vcanvas.h"

class Page {
public:
    // In points, as all measures here.
    static constexpr int kWidth = 480;
    static constexpr int kHeight = 330;

    // The top left corner is a margin away from the canvas's.
    Page(VCanvas& canvas, int margin) : fCanvas(canvas), fMargin(margin) {}

    void Draw(const Sales& sales, const VString& company);

    // How many pixels a length takes on the canvas.
    int GetPixels(double points) const;

private:
    void DrawMonths(const Sales& sales, double top, double height);
    void DrawCustomers(const Sales& sales, double top);
    void Fill(double left, double top, double right, double bottom, const VColor& color);
    // The alignment is one of TA_LEFT, TA_CENTER and TA_RIGHT.
    void Write(double x, double top, const VString& text, unsigned long alignment = 0);

    VCanvas& fCanvas;
    const int fMargin;
};
