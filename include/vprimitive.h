// Drawings that a window repeats at every paint.
//
//     auto* frame = new VDrawRectangle({10, 10, 80, 40}, false);
//     frame->SetPen(VPen(VColor(VColorValue::Red)));  // of vbrush.h
//     form.AddDrawPrimitive(frame);
#pragma once

#include "vcanvas.h"
#include "vevent.h"
#include "vvector.h"

#pragma GCC visibility push(default)

// A canvas that draws nothing itself: it keeps the pen, brush, font, colours and modes that a
// drawing is made with.
class VDrawPrimitive : public VCanvas {
    VCLASS(VDrawPrimitive, VCanvas)
public:
    VDrawPrimitive();
    VDrawPrimitive(const VDrawPrimitive&) = delete;
    VDrawPrimitive& operator=(const VDrawPrimitive&) = delete;

    // Draws on a canvas that has all of that already; whether there was something to draw.
    virtual bool Draw(VCanvas* canvas);
};

class VDrawRectangle : public VDrawPrimitive {
    VCLASS(VDrawRectangle, VDrawPrimitive)
public:
    VDrawRectangle() = default;
    VDrawRectangle(const VRect& rectangle, bool fill) : fRectangle(rectangle), fFill(fill) {}

    VRect GetRectangle() const { return fRectangle; }
    bool SetRectangle(const VRect& rectangle);
    bool GetFill() const { return fFill; }
    bool SetFill(bool fill);

    bool Draw(VCanvas* canvas) override;

private:
    VRect fRectangle;
    bool fFill = false;
};

class VDrawEllipse : public VDrawPrimitive {
    VCLASS(VDrawEllipse, VDrawPrimitive)
public:
    VDrawEllipse() = default;
    VDrawEllipse(const VRect& rectangle, bool fill) : fRectangle(rectangle), fFill(fill) {}

    VRect GetRectangle() const { return fRectangle; }
    bool SetRectangle(const VRect& rectangle);
    bool GetFill() const { return fFill; }
    bool SetFill(bool fill);

    bool Draw(VCanvas* canvas) override;

private:
    VRect fRectangle;
    bool fFill = false;
};

// Without a start point the line begins at the primitive's own draw position.
class VDrawLine : public VDrawPrimitive {
    VCLASS(VDrawLine, VDrawPrimitive)
public:
    VDrawLine() = default;
    explicit VDrawLine(const VPoint& end) : fEnd(end) {}
    VDrawLine(const VPoint& start, const VPoint& end)
        : fStart(start), fEnd(end), fUseStartPoint(true) {}

    VPoint GetStartPoint() const { return fStart; }
    bool SetStartPoint(const VPoint& start);
    VPoint GetEndPoint() const { return fEnd; }
    bool SetEndPoint(const VPoint& end);
    bool GetUseStartPoint() const { return fUseStartPoint; }
    bool SetUseStartPoint(bool use);

    bool Draw(VCanvas* canvas) override;

private:
    VPoint fStart;
    VPoint fEnd;
    bool fUseStartPoint = false;
};

// The text isn't copied. It is drawn at a place, in a rectangle by DT_ flags, or at the primitive's
// own draw position.
class VDrawText : public VDrawPrimitive {
    VCLASS(VDrawText, VDrawPrimitive)
public:
    explicit VDrawText(const char* text = nullptr, int count = -1);
    VDrawText(const VPoint& position, const char* text, int count = -1);
    VDrawText(const VRect& rectangle, const char* text, int count, unsigned long flags);

    const char* GetText() const { return fText; }
    bool SetText(const char* text);
    int GetNumCharacters() const { return fCount; }  // bytes; -1 reaches to the terminator
    bool SetNumCharacters(int count);
    unsigned long GetFlags() const { return fFlags; }
    bool SetFlags(unsigned long flags);

    VPoint GetDrawPosition() const { return fPosition; }
    bool SetDrawPosition(const VPoint& position);
    VRect GetDrawRectangle() const { return fRectangle; }
    bool SetDrawRectangle(const VRect& rectangle);

    bool Draw(VCanvas* canvas) override;

private:
    enum class Place { OwnPosition, Position, Rectangle };

    const char* fText = nullptr;
    int fCount = -1;
    unsigned long fFlags = 0x800;  // DT_NOPREFIX
    VPoint fPosition;
    VRect fRectangle;
    Place fPlace = Place::OwnPosition;
};

// Draws its primitives, one after the other, whenever a window is painted. They are deleted with
// it, unless they were removed.
class VDrawPrimitiveGroup : public VObject {
    VCLASS(VDrawPrimitiveGroup, VObject)
public:
    explicit VDrawPrimitiveGroup(VWindow* window = nullptr);
    ~VDrawPrimitiveGroup() override;
    VDrawPrimitiveGroup(const VDrawPrimitiveGroup&) = delete;
    VDrawPrimitiveGroup& operator=(const VDrawPrimitiveGroup&) = delete;

    VWindow* GetDrawWindow() const;
    bool SetDrawWindow(VWindow* window);

    void AddDrawPrimitive(VDrawPrimitive* primitive);
    void RemoveDrawPrimitive(VDrawPrimitive* primitive);

    bool PaintEventHandler(VWindow* source, VPaintEventData* data);

private:
    void Watch();

    VLink<VWindow> fWindow;
    VLink<VWindow> fWatched;
    VVector<VDrawPrimitive> fPrimitives;
};

#pragma GCC visibility pop
