#include "vprimitive.h"

#include "vapplication.h"
#include "vbrush.h"
#include "vcolor.h"
#include "vfont.h"
#include "vpalette.h"
#include "vwindow.h"
#include "vwindowevent.h"
#include "wingdi.h"
#include "winuser.h"

VDrawPrimitive::VDrawPrimitive() {
    const HDC screen = ::GetDC(nullptr);
    Create(VCanvas(screen, false), true);
    ::ReleaseDC(nullptr, screen);
    SetBackMode(OPAQUE);
}

bool VDrawPrimitive::Draw(VCanvas*) {
    return false;
}

// --- Shapes ---

bool VDrawRectangle::SetRectangle(const VRect& rectangle) {
    fRectangle = rectangle;
    return true;
}

bool VDrawRectangle::SetFill(bool fill) {
    fFill = fill;
    return true;
}

bool VDrawRectangle::Draw(VCanvas* canvas) {
    canvas->DrawRectangle(fRectangle, fFill);
    return true;
}

bool VDrawEllipse::SetRectangle(const VRect& rectangle) {
    fRectangle = rectangle;
    return true;
}

bool VDrawEllipse::SetFill(bool fill) {
    fFill = fill;
    return true;
}

bool VDrawEllipse::Draw(VCanvas* canvas) {
    canvas->DrawEllipse(fRectangle, fFill);
    return true;
}

bool VDrawLine::SetStartPoint(const VPoint& start) {
    fStart = start;
    return true;
}

bool VDrawLine::SetEndPoint(const VPoint& end) {
    fEnd = end;
    return true;
}

bool VDrawLine::SetUseStartPoint(bool use) {
    fUseStartPoint = use;
    return true;
}

bool VDrawLine::Draw(VCanvas* canvas) {
    if (fUseStartPoint)
        canvas->DrawLine(fStart, fEnd);
    else
        canvas->DrawLine(fEnd);
    return true;
}

// --- Texts ---

VDrawText::VDrawText(const char* text, int count) : fText(text), fCount(count) {}

VDrawText::VDrawText(const VPoint& position, const char* text, int count)
    : fText(text), fCount(count), fPosition(position), fPlace(Place::Position) {}

VDrawText::VDrawText(const VRect& rectangle, const char* text, int count, unsigned long flags)
    : fText(text), fCount(count), fFlags(flags), fRectangle(rectangle), fPlace(Place::Rectangle) {}

bool VDrawText::SetText(const char* text) {
    fText = text;
    return true;
}

bool VDrawText::SetNumCharacters(int count) {
    fCount = count;
    return true;
}

bool VDrawText::SetFlags(unsigned long flags) {
    fFlags = flags;
    return true;
}

bool VDrawText::SetDrawPosition(const VPoint& position) {
    fPosition = position;
    fPlace = Place::Position;
    return true;
}

bool VDrawText::SetDrawRectangle(const VRect& rectangle) {
    fRectangle = rectangle;
    fPlace = Place::Rectangle;
    return true;
}

bool VDrawText::Draw(VCanvas* canvas) {
    switch (fPlace) {
    case Place::OwnPosition: canvas->DrawText(fText, fCount); break;
    case Place::Position: canvas->DrawText(fPosition, fText, fCount); break;
    case Place::Rectangle: canvas->DrawText(fRectangle, fText, fCount, fFlags); break;
    }
    return true;
}
