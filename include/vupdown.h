// Pairs of arrows that count up and down, mostly with a field for the number.
//
//     VUpDown copies(true);
//     copies.Create(this, VRect(80, 10, 60, 21));
//     copies.SetRange(VRange(1, 99));
//     copies.SetValue(1);  // the field is empty before
#pragma once

#include <memory>

#include "vcontrol.h"

#pragma GCC visibility push(default)

// Styles of a field that the control makes itself, beside those of the system.
enum VUpDownStyle : VStyle {
    kUpDownEditRight = 0x1000,
    kUpDownEditCenter = 0x2000,
    kUpDownEditLeft = 0x4000,  // whatever the other two say
    kUpDownEditReadOnly = 0x8000,
};

// DeltaPositionEvent: a step of the person's. Handlers may change it, or refuse it by a result
// other than 0, and return true.
struct VDeltaPositionEventData : VEventData {
    long position = 0;  // before the step
    long delta = 0;
};

// Numbers have 16 bits.
class VUpDown : public VControl {
    VCLASS(VUpDown, VControl)
public:
    // With `automaticEdit` it makes a field for itself, in the left part of its rectangle. From
    // then on the rectangle is that of the arrows, and the field goes along when they are moved,
    // hidden or disabled.
    explicit VUpDown(bool automaticEdit = false);
    ~VUpDown() override;

    // From 0 to 9 at first.
    short GetValue() const;
    bool SetValue(short value);
    VRange GetRange() const;
    bool SetRange(const VRange& range);
    // How far a click goes: 1 at first, and more while a button is held, until it is set.
    int GetIncrement() const { return fIncrement; }
    bool SetIncrement(int increment);
    // How the field shows it: 10 or 16.
    int GetBase() const;
    bool SetBase(int base);

    // The window that shows the number. It stays the application's.
    VWindow* GetBuddy() const;
    bool SetBuddy(VWindow* window);
    // Makes the field, in the control's colours and place; null when there is one already.
    VTextBox* CreateAutoEdit();

    VStyle GetDefaultStyle() const override;
    const char* InitializeClass() override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;

private:
    bool LocalMakeWindow(unsigned int id, const VRect& rectangle, VStyle style, void* buddy);
    void TakeEditAlong(unsigned int change) const;

    bool fAutomaticEdit;
    std::unique_ptr<VTextBox> fEdit;
    int fIncrement = 1;
};

#pragma GCC visibility pop
