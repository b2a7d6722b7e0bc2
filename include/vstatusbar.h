// The bar along the bottom of a form.
#pragma once

#include "varray.h"
#include "vcontrol.h"

#pragma GCC visibility push(default)

using VStatusBarItemType = unsigned int;  // how a part is drawn: SBT_ flags of the system

// Is divided into parts, counted from 0, by their right edges. In simple mode it shows one text in
// place of them all, which is part 255.
class VStatusBar : public VControl {
    VCLASS(VStatusBar, VControl)
public:
    VStatusBar();
    ~VStatusBar() override;

    bool GetSimpleMode() const { return fSimpleMode; }
    bool SetSimpleMode(bool simple);

    // In the client area; -1 reaches to the end.
    VArray<long> GetItemEdges() const;
    bool SetItemEdges(const VArray<long>& edges);

    // Of a part. The rectangle is -1 in all fields when there is none.
    VRect GetRectangle(unsigned long part) const;
    VRect GetRectangle(int part) const { return GetRectangle(static_cast<unsigned long>(part)); }
    VString GetText(int part) const;
    bool SetText(int part, const VString& text, VStatusBarItemType type = 0);
    unsigned long GetLength(int part) const;
    VStatusBarItemType GetType(int part) const;

    bool SetMinimumHeight(unsigned long height);

    // The same for the bar itself, whose text is that of part 0.
    VRect GetRectangle(bool screen = false) const override;
    VString GetText() const override;
    bool SetText(const VString& text) override;

    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    VRect CalculateSize(const VRect& proposed, bool apply) override;
    const char* InitializeClass() override;

private:
    bool fSimpleMode = false;
};

#pragma GCC visibility pop
