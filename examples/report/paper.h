// Draws on a canvas in points, of which an inch has 72, from a corner that isn't the canvas's own.
#pragma once

#include "vcanvas.h"
#include "vcolor.h"
#include "vstring.h"

class Paper {
public:
    Paper(VCanvas& canvas, double left, double top) : fCanvas(canvas), fLeft(left), fTop(top) {}

    // How many pixels a length takes on the canvas.
    int GetPixels(double points) const;

protected:
    VRect GetArea(double left, double top, double right, double bottom) const;
    void Fill(double left, double top, double right, double bottom, const VColor& color);
    // The alignment is one of TA_LEFT, TA_CENTER and TA_RIGHT.
    void Write(double x, double top, const VString& text, unsigned long alignment = 0);

    VCanvas& fCanvas;

private:
    const double fLeft, fTop;
};
