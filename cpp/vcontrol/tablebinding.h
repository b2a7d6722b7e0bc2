// How tables show several columns of many rows: of long results a window that moves along with the
// person. What is typed into their cells goes back to the source.
#pragma once

#include "vcontrol/rowsbinding.h"

class TableBinding : public RowsBinding {
public:
    explicit TableBinding(VControl& control);

    VDataTargetTable& GetTarget() override { return fTable; }

    // Tells the target which rows the table has.
    void NoteExtents();
    // To be told after the table was scrolled. Whether that has brought rows.
    bool NoteScroll();
    // Brings the rows near to one of the source into the window, and that one itself.
    bool Fetch(int32_t row);

    // Takes the source to the row of an item. The result is where the item is then; -1 when the row
    // can't be reached, or the source has to stay where it is.
    int GoTo(int item);
    // The same for an item that is to be edited; -1 also when its column can't be written.
    int PrepareEdit(int item, short column);
    // The same before an editor opens, and for one whose row the source may have left since. The
    // item shows the row as it is now: others may have changed it since it was read.
    int OpenEdit(int item, short column);
    // To be told when the person has changed a cell of the current row.
    void NoteEdit(short column);

protected:
    virtual VString GetText(int item, short column) const = 0;
    virtual int GetVisibleCount() const = 0;

    bool Bind(const VDataOpenEventData& data) override;
    bool TracksRow() const override { return fTable.GetDataTrackRow(); }
    int32_t GetTopRow() const override;
    void EndLoading() override { NoteExtents(); }
    // Whether rows come and go because the window moves.
    bool IsFetching() const { return fIsFetching; }
    bool ShowData(VDataAvailableEventData& data) override;
    bool Request(VDataRequestEventData& data) override;
    void GiveUpSeries() override;

private:
    bool HandleGuardRow(VObject*, VDataGuardRowEventData* data);
    bool IsApart(const VRange& rows) const;
    bool StoreEdits(int item);

    VDataTargetTable fTable;
    bool fIsFetching = false;
    SourceRow fTopVisibleRow;  // while rows come and go
    int fLastTopItem = 0;
};
