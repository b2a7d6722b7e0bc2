// Labels: texts that fit their window to them, or show data.
//
//     VLabel customer;
//     customer.Create(this, VRect(10, 10, 100, 16));
//     customer.SetDataColumns("Name");
//     customer.SetDataSource(&orders);  // shows the customer of the current row from now on
#pragma once

#include <memory>

#include "vstatic.h"

#pragma GCC visibility push(default)

class ValueBinding;

class VLabel : public VStatic {
    VCLASS(VLabel, VStatic)
public:
    VLabel();
    ~VLabel() override;

    // Without a source null, and without columns the null string.
    using VControl::GetDataColumns, VControl::SetDataColumns;
    using VControl::GetDataSource, VControl::SetDataSource;

    // Makes the control's data target when there is none yet.
    bool AllocDTCell();

    VStyle GetDefaultStyle() const override;
    bool SetFont(const VFont& font, bool redraw = true) override;
    bool SetText(const VString& text) override;
    using VStatic::Move;
    // With `repaint` a new size paints all of the text anew, since it may stand elsewhere then.
    bool Move(const VRect& rectangle, bool repaint = true) override;

    // Whether the label always has the size of its text. Where the style wraps lines, the width
    // stays and the height follows.
    virtual bool SetAutoSize(bool on);
    virtual bool GetAutoSize() const;
    // Whether every new size, also one that comes from elsewhere, paints it anew.
    virtual bool SetAutoInvalidateOnResize(bool on);
    virtual bool GetAutoInvalidateOnResize() const;
    // Takes the size of its text now.
    virtual bool AutoSize();

    bool ResizeHandler(VLabel* source, VResizeEventData* data);

private:
    class Binding;

    bool MakeBinding() override { return AllocDTCell(); }
    bool FitText(bool isChanged);

    std::unique_ptr<ValueBinding> fBinding;
    bool fAutoSize = false;
    bool fAutoInvalidateOnResize = false;
};

#pragma GCC visibility pop
