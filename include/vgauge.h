// Gauges: a share of a range as a bar or a disc, with its percentage.
//
//     VGauge full;
//     full.Create(this, VRect(10, 10, 120, 60));
//     full.SetPosition(42);
#pragma once

#include "vcolor.h"
#include "vcontrol.h"

#pragma GCC visibility push(default)

enum class VGaugeType : int {
    HorizontalBar,  // grows from the left
    VerticalBar,    // grows from the bottom
    HalfDisc,  // fills clockwise from the left, with an outline in the colour of what is filled
    OutlinedHalfDisc,  // the same, with one in the text colour
    FullDisc,          // fills clockwise from the top
    Percent,           // the percentage alone
};

enum class VGBorderType : int { None, Line };

// ChangeEvent
struct VGaugeChangeEventData : VEventData {
    unsigned short oldPosition = 0;
    unsigned short newPosition = 0;
};

// Begins as an outlined half disc that is empty.
class VGauge : public VControl {
public:
    VGauge();

    // The position goes no further than the range, which is 0 to 100 at first. When it changes,
    // ChangeEvent tells.
    unsigned short GetPosition() const { return fPosition; }
    bool SetPosition(unsigned short position);

    // These show when the gauge is painted next, and leave the position alone.
    unsigned short GetMinimum() const { return fMinimum; }
    bool SetMinimum(unsigned short minimum);
    unsigned short GetMaximum() const { return fMaximum; }
    bool SetMaximum(unsigned short maximum);
    VGaugeType GetType() const { return fType; }
    bool SetType(VGaugeType type);
    // How many pixels stay free beside a bar: 5 at first.
    unsigned short GetHorizontalMargin() const { return fHorizontalMargin; }
    bool SetHorizontalMargin(unsigned short margin);
    unsigned short GetVerticalMargin() const { return fVerticalMargin; }
    bool SetVerticalMargin(unsigned short margin);

    bool GetShowPercent() const { return fShowPercent; }
    bool SetShowPercent(bool show, bool redraw = true);
    VColor GetFillColor() const { return fFillColor; }
    bool SetFillColor(const VColor& color, bool redraw = true);
    VGBorderType GetBorderType() const { return fBorderType; }
    bool SetBorderType(VGBorderType type, bool redraw = true);

    // Draw a share from 0 to 1 with the canvas's pen and brush.
    void DrawSemiCircle(double fraction, VCanvas& canvas, const VRect& rectangle,
                        const VFont& font) const;
    void DrawFullCircle(double fraction, VCanvas& canvas, const VRect& rectangle,
                        const VFont& font) const;

    VStyle GetDefaultStyle() const override;

    bool PaintEventHandler(VGauge* source, VPaintEventData* data);
    bool ResizeEventHandler(VGauge* source, VResizeEventData* data);

private:
    int GetShare(int whole) const;
    void DrawShare(VCanvas& canvas, const VRect& area, const VFont& font) const;
    void DrawPercentage(VCanvas& canvas, const VRect& area, const VFont& font) const;

    unsigned short fMinimum = 0;
    unsigned short fMaximum = 100;
    unsigned short fPosition = 0;
    unsigned short fHorizontalMargin = 5;
    unsigned short fVerticalMargin = 5;
    VGaugeType fType = VGaugeType::OutlinedHalfDisc;
    VGBorderType fBorderType = VGBorderType::Line;
    bool fShowPercent = true;
    VColor fFillColor = VColorValue::Highlight;
};

#pragma GCC visibility pop
