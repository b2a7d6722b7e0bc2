// What attaches a control to a data source. A control makes the target that suits it, names the
// columns and the source, and handles the data events that the target fires on it:
//
//     fTarget.SetDataColumns("Customer");
//     fTarget.SetDataSource(&orders);
//     SetEventHandler(DataAvailableEvent, this, &CustomerBox::ShowValue);
//
//     bool CustomerBox::ShowValue(VObject*, VDataAvailableEventData*) {
//         SetText(fTarget.GetSourceValue().GetCHAR());
//         return true;
//     }
//
// Columns are listed by name or number, with blanks, tabs, commas or semicolons between them;
// quotes hold a name together that has such characters.
#pragma once

#include "vdatasource.h"
#include "vvalues.h"

#pragma GCC visibility push(default)

class VDataTarget : public VObject {
public:
    // The owner is the control that gets the events; without one there are none.
    VDataTarget(VEventGenerator* owner, VDataTargetType type) : fOwner(owner), fType(type) {}
    VDataTarget(const VDataTarget&) = delete;
    VDataTarget& operator=(const VDataTarget&) = delete;
    ~VDataTarget() override;

    VDataTargetType GetType() const { return fType; }

    // The numbers of the first columns in a list, -1 where there are no more or a name is unknown.
    // Whether the first one is known.
    static bool ColumnsToIndexes(VDataSource* source, const VString& columns, short* indexes,
                                 short count);
    // The same for all of them.
    static bool ColumnsToIndexesEx(VDataSource* source, const VString& columns,
                                   VArray<short>& indexes);

    // Whether the value was edited and has to be written back. Setting it marks the row as well.
    // What is put into the control while rows are shown is no edit, so that handlers may show them
    // in their own way; only a new row takes such values as its own. Once the source has asked for
    // an edited value, it counts as changed until a row is shown again.
    virtual bool GetDataChanged() const { return fDataChanged; }
    virtual bool SetDataChanged(bool changed);

    virtual VString GetDataColumns() const { return fDataColumns; }
    virtual bool SetDataColumns(const VString& columns);

    // Attaches the target, or detaches it with null.
    virtual VDataSource* GetDataSource() const { return fDataSource; }
    virtual bool SetDataSource(VDataSource* source);

    // Whether the control can show anything, as it can't without a window. Sources don't read their
    // many rows for others; a control that gets a window is attached anew.
    bool GetDataVisible() const { return fDataVisible; }
    void SetDataVisible(bool visible) { fDataVisible = visible; }

    // Whether the user has given the value, so that a search can look for it.
    virtual bool GetDataTouched() const { return fDataTouched; }
    virtual bool SetDataTouched(bool touched);

    // Called by the source; whether the owner handled the event.
    virtual bool DataAvailable(VDataAvailableEventData* data);
    virtual bool DataClose(VDataCloseEventData* data);
    virtual bool DataOpen(VDataOpenEventData* data);
    virtual bool DataRequest(VDataRequestEventData* data);

    // To be called before the control loses what was edited, as it does with its window: the source
    // takes the value now. One that it refuses keeps the row from being stored until it is shown
    // again.
    void GiveEdit();
    // To be called when the row is shown again, and the control goes on with what was typed.
    void KeepEdit() { fDataChanged = fDataTouched = true; }

protected:
    // Called when the list or the source has changed, or has opened.
    virtual void ForgetColumns() {}

    bool FireEvent(VEventID id, VDataEventData* data) const;
    // Typings are numbered, so that where several targets show a column the last one counts. 0
    // stands for the last one into this target.
    static long CountTyping();
    bool StoreValue(short column, const VDataValue& value, long typing = 0) const;

private:
    friend class VDataSource;

    bool IsOnlyShown() const;

    bool fDataChanged = false;
    bool fDataTouched = false;
    bool fDataVisible = true;
    bool fIsRequested = false;  // since a row was shown
    bool fIsLost = false;       // the control no longer has what was edited, and was no value
    long fTyping = 0;           // the last one
    VDataSource* fDataSource = nullptr;
    VEventGenerator* const fOwner;
    VString fDataColumns;
    const VDataTargetType fType;
};

// A column of the current row.
class VDataTargetCell : public VDataTarget {
public:
    explicit VDataTargetCell(VEventGenerator* owner) : VDataTarget(owner, VDataTargetType::Cell) {}

    // Looks the column up, once for each opening; in the target's own source for null.
    bool ParseColumns(VDataSource* source = nullptr) const;
    // Looks it up again; -1 when it isn't there.
    short GetIndex() const;

    // Null, and false, while there is no such column.
    VDataValue GetSourceValue() const;
    bool SetSourceValue(const VDataValue& value);
    bool GetNullable() const;
    bool GetReadOnly() const;

protected:
    void ForgetColumns() override;
    // The empty column while there is none.
    const VDataColumn& GetColumn() const;

private:
    mutable short fIndex = -1;
    mutable bool fParsed = false;
};

// A column that knows two values, for check boxes.
class VDataTargetBoolCell : public VDataTargetCell {
public:
    using VDataTargetCell::VDataTargetCell;

    VString GetDataValueChecked() const { return fChecked; }
    bool SetDataValueChecked(const VString& text);
    VString GetDataValueUnchecked() const { return fUnchecked; }
    bool SetDataValueUnchecked(const VString& text);

    bool GetDataChecked() const { return IsSourceText(fChecked); }
    bool SetDataChecked(bool checked);
    // Whether the value is neither of the two.
    bool GetDataIndeterminate() const;

private:
    bool IsSourceText(const VString& text) const;

    VString fChecked = "1";
    VString fUnchecked = "0";
};

// One column of all rows, with another one beside it if two are listed.
class VDataTargetColumn : public VDataTarget {
public:
    explicit VDataTargetColumn(VEventGenerator* owner)
        : VDataTarget(owner, VDataTargetType::Column) {}

    // Whether the control goes along with the source's current row.
    bool GetDataTrackRow() const { return fTrackRow; }
    bool SetDataTrackRow(bool trackRow);

    bool ParseColumns() const;
    // To be called whenever the source opens.
    bool BindToSource();
    // The values in the current row. Either pointer may be null.
    bool GetSourceValues(VDataValue* first, VDataValue* second) const;

protected:
    void ForgetColumns() override;

private:
    bool fTrackRow = false;
    mutable short fColumns[2] = {-1, -1};
};

// Several columns of the rows that a table shows: a window of rows that are kept, and some more
// beyond its edges that are fetched before they are needed. The control moves the window when it
// has taken them in.
class VDataTargetTable : public VDataTarget {
public:
    explicit VDataTargetTable(VEventGenerator* owner)
        : VDataTarget(owner, VDataTargetType::Table) {}

    // The window. A last row of 0 or -1 stands for the end of the result.
    int32_t GetTopRow() const { return fTopRow; }
    bool SetTopRow(int32_t row);
    int32_t GetBottomRow() const { return fBottomRow; }
    bool SetBottomRow(int32_t row);

    // Whether rows are fetched when the source's current row comes near an edge.
    bool GetDataTrackRow() const { return fTrackRow; }
    bool SetDataTrackRow(bool trackRow);

    // How many rows the control keeps, 0 for all, and how many are fetched beyond them: at most a
    // third. A number that doesn't fit the other one changes nothing; only the second call says so.
    int32_t GetDataKeptRows() const { return fKeptRows; }
    bool SetDataKeptRows(int32_t rows);
    int32_t GetDataGuardRows() const { return fGuardRows; }
    bool SetDataGuardRows(int32_t rows);

    bool ParseColumns() const;
    // To be called whenever the source opens.
    bool BindToSource();

    // The listed columns, counted from 0.
    short GetColumnCount() const;
    const VDataColumn& GetColumn(short position) const;
    VString GetColumnName(short position) const { return GetColumn(position).GetName(); }

    // Whether the control has a changed value of the column for the current row.
    bool GetColumnChanged(short position) const;
    bool SetColumnChanged(short position, bool changed);

    // The value in the current row. Once it is written, the column isn't changed any more.
    VDataValue GetSourceValue(short position) const;
    bool SetSourceValue(short position, const VDataValue& value);

    bool DataAvailable(VDataAvailableEventData* data) override;

    // Fetches rows beyond the window if a row lies near its edge or outside, and fires a
    // DataGuardRowEvent for each one. The source then goes to that row, unless one is being edited,
    // or with `useCurrentRow` stays where it stood. The result is the number of rows.
    int32_t FetchGuardRows(int32_t row, bool useCurrentRow);
    // Between which rows the last fetch has looked for some.
    const VRange& GetFetchedRows() const { return fFetchedRows; }
    bool SendGuardRowEvent(VDataSource* source, int32_t row, int32_t index, VDataSeries kind,
                           bool backward) const;

protected:
    void ForgetColumns() override;

private:
    struct Batch {
        int32_t first = 0;
        int32_t count = 0;
        bool isBackward = false;
        bool isRebuild = false;  // of the whole window
    };

    bool HasColumn(short position) const;
    Batch ChooseBatch(int32_t row) const;

    bool fTrackRow = false;
    int32_t fGuardRows = 0;
    int32_t fKeptRows = 0;
    int32_t fTopRow = 0;
    int32_t fBottomRow = 0;
    int32_t fInserted = 0;  // since the last load of many rows
    int32_t fDeleted = 0;
    bool fAtTop = false;  // whether the window reaches the edges of the result
    bool fAtEnd = false;
    VRange fFetchedRows;
    mutable VArray<short> fColumns;
    mutable VArray<long> fTypings;  // that changed the columns; 0 for those that aren't changed
};

// The choices of a list: a column of values and, if a second one is listed, one with their texts.
// They are read whenever the source opens, and come to the control as a series of
// DataLookupItemEvents.
class VDataLookup : public VDataTarget {
public:
    explicit VDataLookup(VEventGenerator* owner) : VDataTarget(owner, VDataTargetType::Lookup) {}

    bool GetDataChanged() const override { return false; }
    bool SetDataChanged(bool) override { return false; }
    bool DataAvailable(VDataAvailableEventData*) override { return false; }
    bool DataClose(VDataCloseEventData*) override { return false; }
    bool DataOpen(VDataOpenEventData* data) override;
    bool DataRequest(VDataRequestEventData*) override { return false; }

    virtual bool GetHasDisplayColumn() const { return fColumns[1] >= 0; }
    // Reads them at once, and opens the source for that long if it is closed.
    virtual bool FetchLookupItems();

    bool ParseColumns() const;
    // Reads them from an open source, which returns to its row unless it was only opened for this.
    // Whether the columns are known.
    bool DoFetch(VDataSource* source, bool openedHere);
    bool SendLookupItemEvent(VDataSource* source, VDataValue* value, VDataValue* displayValue,
                             VDataSeries kind) const;

protected:
    void ForgetColumns() override;

private:
    mutable short fColumns[2] = {-1, -1};
    bool fIsFetching = false;
};

#pragma GCC visibility pop
