// Wells: grids of cells, of which one is selected.
//
//     VColorWell colors(8, 2);
//     colors.Create(this, VRect(10, 10, colors.CalculateIdealWidth(14),
//                               colors.CalculateIdealHeight(14)));
//     colors.SetEventHandler(ClickEvent, this, &Options::ColorChosen);
#pragma once

#include <vector>

#include "vcolor.h"
#include "vcontrol.h"

#pragma GCC visibility push(default)

// People select by pointing at a cell or by the arrow keys, which fires SelectEvent, and choose by
// a click or Enter, which fires ClickEvent. What a cell shows is drawn by the handlers of
// DrawItemEvent, whose item is the cell's index: cells are counted row by row.
class VWell : public VControl {
    VCLASS(VWell, VControl)
public:
    VWell() : VWell(4, 4) {}
    VWell(unsigned int columns, unsigned int rows);

    // There is at least one of each; 0 is taken as 1.
    unsigned int GetColumnCount() const { return fColumnCount; }
    virtual bool SetColumnCount(unsigned int count);
    unsigned int GetRowCount() const { return fRowCount; }
    virtual bool SetRowCount(unsigned int count);

    // The size that a well wants for cells whose contents have a size.
    int CalculateIdealWidth(int cellSize) const;
    int CalculateIdealHeight(int cellSize) const;

    // Column and row. A cell that doesn't exist is refused.
    VPoint GetSelected() const;
    bool SetSelected(const VPoint& cell, bool redraw = true);

    // Whether pointing at a cell selects it. Otherwise it takes a click.
    bool GetTrackMouse() const { return fTrackMouse; }
    bool SetTrackMouse(bool track);

    VStyle GetDefaultStyle() const override;
    unsigned long GetDialogCode(unsigned int key, long message) override;

    // Registers the well's own handlers, as every constructor does.
    void SetEvents();
    bool PaintHandler(VWell* source, VPaintEventData* data);
    bool MouseMoveEventHandler(VWell* source, VMouseEventData* data);
    bool LeftButtonDownEventHandler(VWell* source, VMouseEventData* data);
    bool KeyDownEventHandler(VWell* source, VKeyPressEventData* data);
    bool CharacterPressEventHandler(VWell* source, VCharacterPressEventData* data);
    bool PositionChangedEventHandler(VWell* source, VResizeEventData* data);
    bool FocusEventHandler(VWell* source, VFocusEventData* data);

protected:
    bool IsCell(unsigned int index) const { return index < size_t{fColumnCount} * fRowCount; }
    void InvalidateCell(unsigned int index);

private:
    bool AdaptToSize();
    VRect GetCellRectangle(unsigned int index) const;
    VPoint FindCell(const VMouseEventData& mouse) const;
    void DrawCell(VCanvas& canvas, unsigned int index);
    bool Choose(VEventData& input);

    unsigned int fColumnCount;
    unsigned int fRowCount;
    unsigned int fSelected = 0;
    bool fTrackMouse = true;
};

// Each cell has a colour. They begin as the sixteen that have names, and greys.
class VColorWell : public VWell {
    VCLASS(VColorWell, VWell)
public:
    VColorWell() : VColorWell(4, 4) {}
    VColorWell(unsigned int columns, unsigned int rows);

    VColor GetColor(unsigned int index) const;  // none when there is no such cell
    bool SetColor(unsigned int index, const VColor& color, bool redraw = true);

    // Give all cells the colours that they began with, or greys from white to black.
    bool ResetColors(bool redraw = true);
    bool ResetMonochromeColors(bool redraw = true);

    // Whether another size does the first of these. Otherwise the colours stay in their order, and
    // new cells are grey.
    bool GetResetColorsOnSizeChange() const { return fResetsColors; }
    bool SetResetColorsOnSizeChange(bool reset);

    bool SetColumnCount(unsigned int count) override;
    bool SetRowCount(unsigned int count) override;

    bool DrawItemEventHandler(VColorWell* source, VDrawItemEventData* data);

private:
    void AddGreys(size_t count);
    void AdaptColors(size_t kept);

    std::vector<VColor> fColors;
    bool fResetsColors = true;
};

#pragma GCC visibility pop
