// Buttons.
//
//     VCommandButton save;
//     save.SetEventHandler(ClickEvent, this, &OrderForm::Save);
//     save.Create(this, VRect(10, 10, 75, 23), "&Save");
#pragma once

#include "vcontrol.h"

#pragma GCC visibility push(default)

// What all kinds of buttons have in common: ClickEvent, and DoubleClickEvent where the style asks
// for it.
class VButton : public VControl {
    VCLASS(VButton, VControl)
public:
    VStyle GetDefaultStyle() const override;
    bool SetFont(const VFont& font, bool redraw = true) override;
    bool SetText(const VString& text) override;
    const char* InitializeClass() override;
    bool ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool WantsDragMessage(unsigned long button) const override;

    // Whether the button always has the size that its text wants.
    virtual bool SetAutoSize(bool on);
    virtual bool GetAutoSize() const;
    // Takes that size now; false for kinds that have none.
    virtual bool AutoSize();

protected:
    // Takes the size of the text in its font, with half a line around it, so much room beside it,
    // and at least the height of what stands there.
    bool FitText(float room, int leastHeight = 0);

private:
    bool fAutoSize = false;
};

class VCommandButton : public VButton {
    VCLASS(VCommandButton, VButton)
public:
    bool GetPressed() const;
    bool SetPressed(bool pressed);

    // Whether Enter clicks it in its dialog, and whether Escape does.
    bool GetDefault() const;
    bool SetDefault(bool on);
    bool GetCancel();
    bool SetCancel(bool on);

    // The application's variable for whether it is pressed.
    bool SetFDXDataSource(bool* pressed);

    VStyle GetDefaultStyle() const override;
    bool FDXIn() override;
    bool FDXOut() override;
    bool AutoSize() override;

private:
    bool* fPressed = nullptr;
    bool fCancel = false;
};

#pragma GCC visibility pop
