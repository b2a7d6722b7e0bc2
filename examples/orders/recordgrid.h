// A grid of a query's records. Each of its columns has a kind, which tells how the cells look and
// what they are edited with.
//
// Enter, F2 or a double click begins to edit a cell. Tab then goes on to the next one, Enter ends
// it, and Escape gives up what was typed. Boxes are ticked by a click or by the space bar. The
// records' other controls show at once what was typed here, and it is stored with what was typed
// there.
#pragma once

#include <memory>
#include <vector>

#include "table.h"
#include "vgrid.h"
#include "vquery.h"

class RecordGrid : public VGrid {
    VCLASS(RecordGrid, VGrid)
public:
    enum class Kind { Number, Text, Choice, Count, Day, Amount, Tick };  // Numbers aren't edited

    // Takes what was typed into the records' other controls.
    void ShowTyped();
    // Ends the edit of a cell, as Enter does.
    void EndEdit();

protected:
    struct Column {
        const char* Name;  // in the query
        const char* Title;
        Kind Content;
        int Width;  // 0 for the one that gets what the others leave, which isn't the last
    };
    RecordGrid(VQuery& records, std::vector<Column> columns);
    ~RecordGrid() override;

    // To be called once the window is there.
    void Bind();

    // Records as they look in the grid, of a query that nobody else moves.
    Table Describe(std::shared_ptr<VQuery> records) const;

    const Column& GetColumn(uint32_t column) const { return fColumns[column]; }

    // The editor of choices.
    VGridComboBox& GetChoices() { return *fChoices; }

    // The arrow in a heading.
    void ShowOrder(uint32_t column, bool isDescending);

    virtual VColor GetTextColor(uint32_t row) const;
    // The query has got what was typed into a cell.
    virtual void CellStored(uint32_t) {}
    virtual void HeadingPressed(uint32_t) {}

    VQuery& fRecords;

private:
    bool Resized(VWindow*, VEventData*);
    bool CellChosen(VGrid*, VGridEventData* data);
    bool CellChanged(VGrid*, VGridEventData* data);
    bool CellClicked(VGrid*, VGridEventData* data);
    bool Pressed(VGrid*, VMouseEventData* data);
    bool FocusLeft(VWindow*, VFocusEventData* data);
    bool KeyPressed(VWindow*, VKeyPressEventData* data);
    bool DrawCell(VGrid*, VDrawItemEventData* data);

    void FitColumns();
    VWindow* PrepareEditor(Kind content);
    bool EditNext(int step);
    void Tick();
    void DrawHeading(VCanvas& canvas, const VRect& place, uint32_t column) const;

    const std::vector<Column> fColumns;
    const uint32_t fWidest;
    int fRest = 0;  // its width
    std::unique_ptr<VGridTextBox> fText;
    std::unique_ptr<VGridMaskedTextBox> fDay;
    std::unique_ptr<VGridMaskedTextBox> fNumber;
    std::unique_ptr<VGridComboBox> fChoices;
    uint32_t fOrderColumn = kNone;
    bool fIsDescending = false;
};
