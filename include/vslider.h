// Sliders, by which people set a number.
//
//     VSlider quality;
//     quality.Create(this, VRect(80, 10, 150, 24));
//     quality.SetRange(VRange(0, 10));
#pragma once

#include "vcontrol.h"

#pragma GCC visibility push(default)

// The application's variables for a slider.
struct VSliderFDXDataStruct {
    long position = 0;
    VRange range;
};

// Fires ScrollEvent when the person has moved it. Handlers may change the position in the record;
// for the codes of the thumb it has 16 bits there.
class VSlider : public VControl {
    VCLASS(VSlider, VControl)
public:
    long GetPosition() const;
    bool SetPosition(long position);
    VRange GetRange() const;
    bool SetRange(const VRange& range, bool redraw = true);

    // A part of the range that is marked, which needs the style TBS_ENABLESELRANGE.
    VRange GetSelectedRange() const;
    bool SetSelectedRange(const VRange& range, bool redraw = true);
    bool ClearSelectedRange(bool redraw = true);

    // Ticks are counted without those at the ends, only GetNumTicks counts these as well. By the
    // style TBS_AUTOTICKS there is one at every `frequency` of the range.
    bool AddTick(long position);
    long GetTick(int index) const;
    int GetTickPosition(int index) const;  // in the client area; -1 when there is none
    short GetNumTicks() const;
    bool DeleteAllTicks(bool redraw = true);
    long GetTickFrequency() const { return fTickFrequency; }
    bool SetTickFrequency(long frequency);

    // How far the arrow keys and the page keys move it.
    long GetLineSize() const;
    bool SetLineSize(long size);
    long GetPageSize() const;
    bool SetPageSize(long size);

    VRect GetChannelRectangle() const;
    VRect GetThumbRectangle() const;

    bool SetFDXDataSource(VSliderFDXDataStruct* data);
    bool SetFDXDataSource(long* position);

    VStyle GetDefaultStyle() const override;
    const char* InitializeClass() override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;
    bool FDXIn() override;
    bool FDXOut() override;

private:
    long* fPositionVariable = nullptr;
    VSliderFDXDataStruct* fVariables = nullptr;
    long fTickFrequency = 1;
};

#pragma GCC visibility pop
