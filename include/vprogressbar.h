// Bars that show how far a task has come.
//
//     VProgressBar progress;
//     progress.Create(this, VRect(10, 10, 200, 16));
//     progress.SetRange(VRange(0, files.GetCount()));
//     progress.SetPosition(copied);
#pragma once

#include "vcontrol.h"

#pragma GCC visibility push(default)

// The system's plain bar, or one as high as the control with a text on it. Other values draw that
// bar without a text.
enum class VProgressBarStyle : int { Standard, Percent, Position, Text };

// The application's variables for a progress bar.
struct VProgressBarFDXDataStruct {
    unsigned short position = 0;
    VRange range;
};

class VProgressBar : public VControl {
    VCLASS(VProgressBar, VControl)
public:
    // From 0 to 100 at first. The ends may come in any order; they have 16 bits.
    VRange GetRange() const { return {fMinimum, fMaximum}; }
    bool SetRange(const VRange& range);
    unsigned short GetMinimum() const { return fMinimum; }
    bool SetMinimum(unsigned short minimum);
    unsigned short GetMaximum() const { return fMaximum; }
    bool SetMaximum(unsigned short maximum);

    // Goes as far as the range allows; false when that isn't the position asked for.
    bool SetPosition(unsigned short position);
    unsigned short GetPosition() const { return fPosition; }
    // Goes on by an amount, or by the step, which is 10 at first. Answers the previous position.
    unsigned short Increment(unsigned short amount = 0);
    unsigned short GetStep() const { return fStep; }
    bool SetStep(unsigned short step);

    VProgressBarStyle GetBarStyle() const { return fBarStyle; }
    bool SetBarStyle(VProgressBarStyle style);

    bool SetFDXDataSource(VProgressBarFDXDataStruct* data);
    bool SetFDXDataSource(unsigned short* position);

    VStyle GetDefaultStyle() const override;
    const char* InitializeClass() override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool FDXIn() override;
    bool FDXOut() override;

    bool PaintHandler(VProgressBar* source, VPaintEventData* data);

private:
    VString GetLabel() const;

    unsigned short fPosition = 0;
    unsigned short fStep = 10;
    unsigned short fMinimum = 0;
    unsigned short fMaximum = 100;
    unsigned short* fPositionVariable = nullptr;
    VProgressBarFDXDataStruct* fVariables = nullptr;
    VProgressBarStyle fBarStyle = VProgressBarStyle::Standard;
};

#pragma GCC visibility pop
