// Records of a table: those that meet a condition, sorted by one of the columns. A click on a
// heading sorts them by that, and one more turns their order round. Who types letters gets to the
// first record that begins with them there. The database does all of it, and the list keeps only
// the rows around those in sight, so that there can be millions. The order and the columns' widths
// are the same the next time.
#pragma once

#include "recordgrid.h"

class RecordList : public RecordGrid {
    VCLASS(RecordList, RecordGrid)
public:
    bool Create(VWindow* parent);

    // The condition has a "?" for each value. The result is the number of records.
    int Choose(const VString& condition, std::vector<VDataValue> values = {});
    // Reads them again, and selects the same one.
    void Refresh();
    // Selects the record of that number, or the one before its place.
    void MoveTo(const VDataValue& number);
    // Scrolls as far as the selected one needs to be seen.
    void ShowSelected();

    // All of them, also those that the list doesn't keep.
    Table Read() const;

protected:
    // The first column has the records' numbers.
    RecordList(VQuery& records, const char* table, std::vector<Column> columns,
               uint32_t sortedColumn)
        : RecordGrid(records, std::move(columns)), fTable(table), fSortedColumn(sortedColumn) {}

private:
    void HeadingPressed(uint32_t column) override;
    bool LetterTyped(VWindow*, VCharacterPressEventData* data);
    bool KeepLook(VWindow*, VEventData*);
    void ReadLook();
    bool Open(VQuery& records) const;
    VString GetSortKey() const;
    int FindRow(const VDataValue& number) const;

    const VString fTable;
    VString fCondition;
    std::vector<VDataValue> fValues;
    uint32_t fSortedColumn;
    bool fIsDescending = false;
    VString fTyped;
    unsigned long fTypedAt = 0;
};
