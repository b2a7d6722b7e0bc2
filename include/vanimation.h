// Silent clips that play in a form.
//
//     VAnimation copying;
//     copying.Create(this, VRect(10, 10, 272, 60));
//     copying.Open(VResourceID(IDA_COPYING));  // an AVI file among the program's resources
//     copying.Play();
#pragma once

#include "vcontrol.h"
#include "vresourceid.h"
#include "vstring.h"

#pragma GCC visibility push(default)

// Takes AVI files without sound whose pictures are plain or run-length encoded. Everything else is
// refused when it is opened. AnimationStartEvent and AnimationStopEvent tell when it plays.
class VAnimation : public VControl {
    VCLASS(VAnimation, VControl)
public:
    ~VAnimation() override;

    bool Open(const VString& fileName);
    bool Open(const char* fileName) { return Open(VString(fileName)); }
    bool Open(const VResourceID& resource);  // by its number
    bool Close();

    // Plays some of the pictures so many times, -1 without end; the last one is -1 as well.
    bool Play(int repeat = -1, int from = 0, int to = -1);
    bool Stop();

    // Whether it begins to play when it is opened, lies in the middle of the control in place of
    // giving it its size, and shows the control's background where it has the colour of its first
    // pixel.
    bool GetAutoPlay() const;
    bool SetAutoPlay(bool on);
    bool GetCentered() const;
    bool SetCentered(bool on);
    bool GetTransparent() const;
    bool SetTransparent(bool on);

    VStyle GetDefaultStyle() const override;
    const char* InitializeClass() override;
    bool ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;

private:
    VString fFileName;
    VResourceID fResource = 0;
    bool fIsFile = false;
    bool fIsResource = false;
};

#pragma GCC visibility pop
