// How a grid shows the rows of a source.
#pragma once

#include <optional>
#include <vector>

#include "vcontrol/tablebinding.h"
#include "vgrid.h"

class VGrid::Rows : public TableBinding {
public:
    explicit Rows(VGrid& grid) : TableBinding(grid), fGrid(grid) {}

    // Takes the source along to a row that is about to become the current one, as far as it goes
    // along. The row gets its new place if that changes. False when the source has to stay.
    bool GoTo(uint32_t& row);
    // Before the current cell is edited: takes the source to its row. False if it can't be edited.
    bool PrepareEdit();
    // The person has changed the current cell; false when that can't be stored.
    bool NoteEdit(uint32_t column);
    // Whether a cell of the current row is still to be stored. Once that is forgotten, what another
    // control shows of the column counts.
    bool IsChanged(uint32_t column);
    void ForgetEdit(uint32_t column);
    // Whether something was changed in the current row.
    bool IsEdited();
    // Whether the source may have other values for that than are stored. A new row isn't stored
    // yet.
    bool IsTyped();
    // Gives it up; false when it is nothing.
    bool CancelEdit();
    int GetColumnType(uint32_t column) const;
    // Whether rows come from the source, and not from the person.
    bool IsShowing() const { return fIsLoading; }

    // Bring rows that are needed to scroll the view so far, or to go so far from a row. The first
    // one tells how far there is to scroll then.
    int64_t FetchView(int64_t distance);
    void FetchAround(uint32_t row, int64_t distance);
    // Makes a place among the rows that are kept and the last one of one among all of the source.
    void CountAllRows(int64_t& place, int64_t& last);
    // What a row is counted as, which stays the same while others come and go.
    uint32_t GetNumber(uint32_t row) const;
    // What the source calls a column; null where it has none. Titles that the program has set go
    // with the column.
    VString GetColumnName(uint32_t column) const;
    void ForgetColumns();

private:
    bool Bind(const VDataOpenEventData& data) override;
    void EndLoading() override;
    bool ShowData(VDataAvailableEventData& data) override;
    // Begins, ends or resumes the grid's edit when something has happened to a row of the source.
    void FollowEdit(VDataAction action);

    int GetCount() const override;
    ItemRecord* GetRecord(int item) const override;
    int Insert(int item) override;
    void Replace(int item) override;
    void Delete(int item) override;
    void DeleteAll() override;
    VString GetText(int item, short column) const override;

    int GetSelected() const override;
    void Select(int item) override;
    int GetTopItem() const override;
    void SetTopItem(int item) override;
    int GetVisibleCount() const override;

    // The cell that was open when the source has closed. It opens again when that brings a row with
    // the same texts.
    struct OpenCell {
        uint32_t column;
        std::vector<VString> texts;
    };
    std::vector<VString> GetTexts(int item) const;
    bool IsUsed() const;
    void NoteOpenCell();
    void OpenCellAgain();

    void Fill(int item);
    int64_t FindLastRow(bool countsAll);

    VGrid& fGrid;
    std::vector<uint32_t> fLockedColumns;  // that the source can't write
    std::vector<VString> fNames;
    std::optional<OpenCell> fOpenCell;
    SourceRow fFarRow;  // of the current cell, while it isn't kept
};
