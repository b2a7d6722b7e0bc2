// How lists and tables show many rows of a source, an item for each.
#pragma once

#include "vcontrol/databinding.h"
#include "vcontrol/itemrecords.h"

// Items are counted from 0, and -1 is none. They stand in the order of their rows, unless the
// application has sorted them.
class RowsBinding : public DataBinding {
public:
    using DataBinding::DataBinding;

    // Also while rows of the former one are coming.
    bool SetDataSource(VDataSource* source) override;

    // To be told when the person has chosen an item: the source goes to its row, if the control
    // follows the current one. What was changed in the former row is stored first; if that is
    // refused, the former item is chosen again.
    void NoteChoice(int item);

    // To be told when the application has sorted the items.
    void NoteSort();

    // Whether an item stands for the row where the source is, or for the one that is being added.
    bool IsCurrent(int item);
    // The item of a row; -1 when it has none.
    int FindRow(const SourceRow& row) const;
    // The same by a number that the source tells. One that counts from the end leads nowhere in a
    // list of only some rows, so the source's own row is found by its bookmark then.
    int FindNumber(int32_t number);
    // Puts the source's current row into the list; at the end for -1.
    bool AddRow(int32_t row, int item);
    // Shows what has happened to a row of the source.
    bool ShowRow(VDataAction action, int32_t row);
    // Selects the item of the source's row, if the control follows it.
    void FollowSource();
    // Numbers the items anew in the order of their rows.
    void Renumber();

protected:
    // The columns, whenever the source opens.
    virtual bool Bind(const VDataOpenEventData& data) = 0;
    bool TracksRow() const override = 0;
    // The row of the first item.
    virtual int32_t GetTopRow() const { return 1; }

    virtual int GetCount() const = 0;
    virtual ItemRecord* GetRecord(int item) const = 0;
    SourceRow GetRowAt(int item) const;
    // Puts the values of the source's current row into a new item, and returns its place, or into
    // one that there is.
    virtual int Insert(int item) = 0;
    virtual void Replace(int item) = 0;
    virtual void Delete(int item) = 0;
    virtual void DeleteAll() = 0;

    virtual int GetSelected() const = 0;
    virtual void Select(int item) = 0;
    // The first item that can be seen.
    virtual int GetTopItem() const = 0;
    virtual void SetTopItem(int item) = 0;

    // Called when many rows have come, and when no more of them will.
    virtual void EndLoading() {}
    virtual void GiveUpSeries();

    // The control leads while it takes the source to a row that the person has chosen; false when
    // that can't be reached. At all other times it selects what belongs to the source's row.
    bool MoveSource(SourceRow row);
    void Follow(int item);
    bool IsLeading() const { return fIsMoving; }

    // Whether all rows are coming.
    bool AreMany() const { return fAreMany; }

    // Stands for a row that is being added; -1 for none.
    int GetNewItem() const { return fNewItem; }

    bool Open(VDataOpenEventData& data) override;
    bool ShowData(VDataAvailableEventData& data) override;
    bool Request(VDataRequestEventData&) override { return true; }
    bool Close(VDataCloseEventData& data) override;

private:
    void ShowChange(VDataAction action, int32_t row);
    bool IsAdding();  // whether the source is, also while no item stands for the new row
    void BeginNewRow(int32_t current);
    void BeginLoad();
    void EndLoad();

    int fNewItem = -1;
    bool fIsNewLast = false;  // and not behind the current one
    bool fIsMoving = false;   // the source
    bool fAreMany = false;    // rows are coming in a series
    int fTopItem = 0;
    SourceRow fSelectedRow;
};
