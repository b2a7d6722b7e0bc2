// The cells of a grid, and the sizes and titles of its rows and columns. A VGrid has one of these
// and keeps it up to date; see vgrid.h.
//
// Rows and columns are counted from 0, and kNone stands for none.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "vobject.h"
#include "vstring.h"

#pragma GCC visibility push(default)

// A cell, which is passed and stored by value.
class VGridDataValue : public VObject {
public:
    VGridDataValue() = default;
    VGridDataValue(const VString& text) { SetText(text); }

    bool Create(const VGridDataValue& other) {
        *this = other;
        return true;
    }

    // Two empty cells are equal, whatever else they have.
    bool operator==(const VGridDataValue& other) const;

    uint32_t GetColumnNumber() const { return fColumn; }
    bool SetColumnNumber(uint32_t column);
    // The person can't edit it.
    bool GetReadOnly() const { return fReadOnly; }
    bool SetReadOnly(bool readOnly);
    void* GetUserData() const { return fUserData; }
    bool SetUserData(void* data);

    VString GetText() const { return fText; }
    // A text makes the cell one that isn't empty, and it stays so when it loses the text.
    bool SetText(const VString& text);
    bool GetEmpty() const { return fEmpty; }
    bool SetEmpty(bool empty);  // true clears the text as well

private:
    uint32_t fColumn = UINT32_MAX;
    bool fReadOnly = false;
    bool fEmpty = true;
    VString fText;
    void* fUserData = nullptr;
};

// A row that has cells. Rows of a VGridData belong to it, and stand in their order.
class VGridDataRow : public VObject {
public:
    explicit VGridDataRow(uint32_t number = UINT32_MAX) : fNumber(number) {}

    VGridDataRow* GetNextRow() const { return fNext; }
    VGridDataRow* GetPreviousRow() const { return fPrevious; }
    uint32_t GetRowNumber() const { return fNumber; }
    bool SetRowNumber(uint32_t number);

    // An empty one where there is none.
    VGridDataValue GetValue(uint32_t column) const;
    bool SetValue(uint32_t column, const VGridDataValue& value);

    // Puts a row behind this one, and takes this one out from between its neighbours.
    bool AppendRow(VGridDataRow* row);
    bool Delete();

private:
    friend class VGridData;

    VGridDataRow* fNext = nullptr;
    VGridDataRow* fPrevious = nullptr;
    uint32_t fNumber;
    std::vector<VGridDataValue> fValues;
};

// The rows of a grid, or its columns: how much room they take, and what their headings say. Both
// belong to a number, whatever stands there. Those without a size can't be seen.
class VGridLines {
public:
    static constexpr uint32_t kNone = UINT32_MAX;

    explicit VGridLines(int defaultSize) : fDefaultSize(defaultSize) {}

    int GetDefaultSize() const { return fDefaultSize; }
    void SetDefaultSize(int size) { fDefaultSize = size; }
    int GetSize(uint32_t index) const;
    void SetSize(uint32_t index, int size) { fSizes[index] = size; }
    // Make room for the size of another one there, and close up where one was.
    void InsertSize(uint32_t index);
    void DeleteSize(uint32_t index);
    // Of all from the first one to the one before the end.
    int64_t GetExtent(uint32_t first, uint32_t end) const;

    // The nearest one that can be seen, this one or a later or an earlier one; kNone for none.
    uint32_t FindNext(uint32_t index) const;
    uint32_t FindPrevious(uint32_t index) const;

    VString GetTitle(uint32_t index) const;  // the number where none was set
    bool HasTitle(uint32_t index) const { return fTitles.contains(index); }
    void SetTitle(uint32_t index, const VString& title) { fTitles[index] = title; }
    void DeleteTitle(uint32_t index) { fTitles.erase(index); }

    uint32_t first = 0;  // that is shown

private:
    int fDefaultSize;
    std::map<uint32_t, int> fSizes;
    std::map<uint32_t, VString> fTitles;
};

// Only cells that were given something take memory. With SetUseArray, which suits full tables,
// there is one for each row and column up to the greatest numbers, and none beyond.
class VGridData : public VObject {
public:
    VGridData() = default;
    VGridData(const VGridData&) = delete;
    VGridData& operator=(const VGridData&) = delete;
    ~VGridData() override { DeleteAllRows(); }

    VGridLines& GetRows() { return fRows; }
    const VGridLines& GetRows() const { return fRows; }
    VGridLines& GetColumns() { return fColumns; }
    const VGridLines& GetColumns() const { return fColumns; }

    uint32_t GetTopRowNumber() const { return fRows.first; }
    bool SetTopRowNumber(uint32_t row);
    uint32_t GetLeftColumnNumber() const { return fColumns.first; }
    bool SetLeftColumnNumber(uint32_t column);

    // The first and the last ones that have cells; -1 for none. Where cells have been, the columns
    // stay.
    int32_t GetMinimumRowNumber() const;
    int32_t GetMaximumRowNumber() const;
    int32_t GetMinimumColumnNumber() const { return fUseArray ? 0 : fMinimumColumn; }
    int32_t GetMaximumColumnNumber() const { return fMaximumColumn; }

    // With SetUseArray these make room, or delete what lies beyond; -1 deletes all. False without.
    bool SetMaximumRowNumber(int32_t row);
    bool SetMaximumColumnNumber(int32_t column);
    bool GetUseArray() const { return fUseArray; }
    bool SetUseArray(bool use);  // a change deletes all cells

    int GetDefaultColumnWidth() const { return fColumns.GetDefaultSize(); }
    bool SetDefaultColumnWidth(int width);
    int GetDefaultRowHeight() const { return fRows.GetDefaultSize(); }
    bool SetDefaultRowHeight(int height);
    int GetColumnWidth(uint32_t column) const { return fColumns.GetSize(column); }
    bool SetColumnWidth(uint32_t column, int width);
    int GetRowHeight(uint32_t row) const { return fRows.GetSize(row); }
    bool SetRowHeight(uint32_t row, int height);
    VString GetColumnTitle(uint32_t column) const { return fColumns.GetTitle(column); }
    bool SetColumnTitle(uint32_t column, const VString& title);
    VString GetRowTitle(uint32_t row) const { return fRows.GetTitle(row); }
    bool SetRowTitle(uint32_t row, const VString& title);
    bool GetReadOnly(uint32_t column) const;
    bool SetReadOnly(uint32_t column, bool readOnly);

    // Where there is no cell, what is read is that of an empty one, and what is set makes one;
    // false when there is no room for it.
    VGridDataValue GetValue(uint32_t row, uint32_t column) const;
    bool SetValue(uint32_t row, uint32_t column, const VGridDataValue& value);
    VString GetText(uint32_t row, uint32_t column) const;
    bool SetText(uint32_t row, uint32_t column, const VString& text);
    void* GetUserData(uint32_t row, uint32_t column) const;
    bool SetUserData(uint32_t row, uint32_t column, void* data);
    bool GetReadOnly(uint32_t row, uint32_t column) const;
    bool SetReadOnly(uint32_t row, uint32_t column, bool readOnly);

    // Null for a row without cells, and with SetUseArray for all.
    VGridDataRow* GetRow(uint32_t row) const;

    // Make room for a row, and close up where one was. The result of deleting tells whether the row
    // had cells. With SetUseArray a row of kNone is added at the end.
    bool AddRow(uint32_t row);
    bool DeleteRow(uint32_t row);
    bool DeleteAllRows();

private:
    using Cells = std::vector<VGridDataValue>;

    VGridDataRow* FindRowBefore(uint32_t row) const;  // the last one up to that number
    VGridDataRow* MakeRow(uint32_t row);
    Cells MakeCells() const;
    const VGridDataValue* FindInTable(uint32_t row, uint32_t column) const;

    VGridLines fRows{24};
    VGridLines fColumns{85};
    std::map<uint32_t, bool> fReadOnlyColumns;
    int32_t fMinimumColumn = -1;
    int32_t fMaximumColumn = -1;
    bool fUseArray = false;
    std::vector<Cells> fTable;  // with fUseArray

    VGridDataRow* fFirstRow = nullptr;
    VGridDataRow* fLastRow = nullptr;
    mutable VGridDataRow* fRecentRow = nullptr;  // near which the next one will be looked for
};

#pragma GCC visibility pop
