// Sources of rows, such as queries, and what passes between them and the controls that show and
// edit their values.
//
// A control has a VDataTarget that is attached to the source. The source tells its targets when it
// opens and closes, which row is to be shown, and when it wants changed values back; each target
// makes an event of that for its control, whose handlers read and write the values.
#pragma once

#include <map>
#include <vector>

#include "varray.h"
#include "vdatacolumn.h"
#include "vdatavalue.h"
#include "vevent.h"
#include "vlist.h"

#pragma GCC visibility push(default)

// What a target shows. Column and table targets show many rows.
enum class VDataTargetType {
    Cell,       // a column of the current row
    Column,     // one or two columns of all rows
    Table,      // several columns of a window of rows
    Lookup,     // pairs of values to choose from, read once
    Navigator,  // the state of the source
};

// How a move finds its row; numbered as drivers number their fetches.
enum class VDSMoveType {
    Next = 1,
    First = 2,
    Last = 3,
    Previous = 4,
    Absolute = 5,  // by its number, from 1
    Relative = 6,  // by its distance from the current one
    Bookmark = 8,
};

enum class VDSEditMode {
    None,
    Editing,
    Adding,
};

// What DataAvailable tells.
enum class VDataReason : uint32_t {
    None = 0,  // as RowAvailable
    RowAvailable = 1,
    LoadBegins = 2,  // many rows follow, each as RowAvailable
    LoadEnds = 3,
    NoRow = 4,            // there is nothing to show
    RowsRenumbered = 5,   // rows were added or deleted elsewhere
    EditModeChanged = 6,  // for navigators only
    TargetsEnabled = 7,
    TargetsDisabled = 8,
    TargetsWritable = 9,       // whether or not the source is
    TargetsFollowSource = 10,  // writable as the source and the column are
};

// What brought it about.
enum class VDataAction : uint32_t {
    None = 0,
    Moved = 1,
    Updated = 2,
    Deleted = 3,
    Adding = 4,    // the values of a new row are to be given
    Inserted = 5,  // a new row was stored
    Loaded = 6,    // one of many rows
    Canceled = 7,
    Cleared = 8,
    Enabling = 9,
    Disabling = 10,
    Unlocking = 11,
    Locking = 12,
};

// Where a series of rows or items stands.
enum class VDataSeries : uint32_t {
    Begin = 1,
    End = 2,
    Item = 3,
};

// The records of the data events. They exist only while the event is handled.
struct VDataEventData : VEventData {
    VDataSource* Source = nullptr;
    VDataTarget* Target = nullptr;
};

// DataAvailableEvent: a row or the state of the source is to be shown.
struct VDataAvailableEventData : VDataEventData {
    int32_t Row = 0;
    VDataAction Action = VDataAction::None;
    VDataReason Reason = VDataReason::RowAvailable;
};

// DataRequestEvent: the value is to be written to the source.
struct VDataRequestEventData : VDataEventData {
    int32_t Row = 0;
    VDataAction Action = VDataAction::None;
    VDataReason Reason = VDataReason::None;
};

// DataOpenEvent and DataCloseEvent. With the flag the same statement runs again, so that the
// columns stay the same.
struct VDataOpenEventData : VDataEventData {
    bool Flag = false;
};
struct VDataCloseEventData : VDataEventData {
    bool Flag = false;
};

// DataLookupItemEvent: an item to choose from, with its text if the lookup has a column for it.
struct VDataLookupItemEventData : VDataEventData {
    VDataValue* Value = nullptr;
    VDataValue* DisplayValue = nullptr;
    VDataSeries Kind = VDataSeries::Item;
};

// DataGuardRowEvent: a row beyond the window of rows that a table shows, before or behind it.
struct VDataGuardRowEventData : VDataEventData {
    int32_t Row = 0;
    int32_t Index = 0;  // in the series
    VDataSeries Kind = VDataSeries::Item;
    bool Backward = false;
};

// The base of all sources. It looks after the targets; the rows are those of the classes derived
// from it, which override most of the virtual operations. What a source doesn't override is
// refused.
//
// Rows are numbered from 1, and 0 is none. Those that were reached from the end while their number
// wasn't known count back from -1, the last one. Columns are numbered from 1, too; column 0 is the
// bookmark of the row.
//
// A row is changed by Edit, SetValue for its new values, and Update; a new one begins with Add
// instead. CancelUpdate gives them up. Add is false while a row is being edited, and Update while
// none is.
//
// Handlers and targets that are told of something may attach and detach targets, destroy them, move
// the source or destroy it. All that happens on one thread.
class VDataSource : public VEventGenerator {
    VCLASS(VDataSource, VEventGenerator)
public:
    // An attached target.
    struct VTargetEntry : VListener {
        static void Dispose(VTargetEntry* entry) { delete entry; }

        VDataTarget* target;  // null once it is detached
        VDataTargetType type;
        short firstColumn = -1;  // the lowest that was bound for it
    };
    using VTargetList = VListenerList<VTargetEntry>;

    // A column that a target needs, as the source binds it when it opens.
    struct VBindEntry : vllist_node {
        short column;
        VDataTarget* target;
        int valueType;  // a VDataType
    };

    VDataSource() = default;
    ~VDataSource() override;

    const VDataColumn& operator[](short index) const { return GetColumn(index); }
    const VDataColumn& operator[](const VString& name) const { return GetColumn(name); }

    // Move as Move does.
    bool MoveFirst(bool notify = true, bool events = true) {
        return Move(0, notify, VDSMoveType::First, events);
    }
    bool MoveLast(bool notify = true, bool events = true) {
        return Move(0, notify, VDSMoveType::Last, events);
    }
    bool MoveNext(bool notify = true, bool events = true) {
        return Move(0, notify, VDSMoveType::Next, events);
    }
    bool MovePrevious(bool notify = true, bool events = true) {
        return Move(0, notify, VDSMoveType::Previous, events);
    }
    bool MoveRelative(int32_t offset, bool notify = true, bool events = true) {
        return Move(offset, notify, VDSMoveType::Relative, events);
    }
    bool MoveBookmark(uint32_t bookmark, bool notify = true, bool events = true) {
        return Move(static_cast<int32_t>(bookmark), notify, VDSMoveType::Bookmark, events);
    }

    // The entry of a target; null when it isn't attached.
    VTargetEntry* FindTarget(const VDataTarget* target) const;
    // Code that tells the targets something itself walks this list.
    VTargetList& GetTargetListHeader() { return fTargets; }

    // The columns that the targets need, those of the same number together.
    vllist_header& GetBindListHeader() { return fBindings; }
    void ClearBindList() { RemoveBindings(nullptr); }

    // The rows that column and table targets show, from the first to the last one; a last one of 0
    // stands for all that follow. False when there are no such targets. One of them can be asked
    // for alone.
    bool GetTargetRowExtents(int32_t& top, int32_t& bottom,
                             const VDataTarget* only = nullptr) const;

    // Whether controls can be edited even where the source can't.
    virtual bool GetAlwaysReadWriteTargets() const { return fAlwaysReadWriteTargets; }
    virtual bool SetAlwaysReadWriteTargets(bool always);

    // Whether SetValue starts to edit the row by itself.
    virtual bool GetAutoEdit() const { return false; }
    virtual bool SetAutoEdit(bool autoEdit);
    // Whether a changed source reads its rows again by itself, and has its targets show them.
    virtual bool GetAutoRefresh() const { return false; }
    virtual bool SetAutoRefresh(bool autoRefresh);

    // Whether the source stands before its first row.
    virtual bool GetBOF() const { return true; }
    virtual uint32_t GetBookmark() const;

    // The empty column when there is none.
    virtual const VDataColumn& GetColumn(short index) const;
    virtual const VDataColumn& GetColumn(const VString& name) const;
    virtual short GetColumnCount() const { return 0; }
    // The number of a column by its name, in any letter case, or by the number as a text; otherwise
    // -1.
    virtual short GetColumnIndex(const VString& name) const;

    virtual int32_t GetCurrentRow() const { return fCurrentRow; }
    virtual VDSEditMode GetEditMode() const { return VDSEditMode::None; }
    // Whether the source stands behind its last row, and whether it has none. A source that was
    // just opened may go to its first row to find out.
    virtual bool GetEOF() const { return true; }
    virtual bool GetEmpty() const { return true; }

    // What the driver's last function returned, 0 if all went well, and the function's number.
    virtual long GetErrorCode(long* function = nullptr) const;
    virtual VArray<VDataError> GetErrorList() const;

    virtual bool GetForwardOnly() const { return false; }
    // Whether there are no columns.
    virtual bool GetNull() const { return true; }
    virtual bool GetOpened() const { return false; }
    virtual bool GetRawData(short column, int type, void* buffer, int32_t size,
                            int32_t* length) const;
    virtual bool GetReadOnly() const { return true; }

    // Whether a target has a changed value for the row that is being edited.
    virtual bool GetRowChanged() const { return fRowChanged; }
    virtual bool SetRowChanged(bool changed);
    // -1 when it isn't known. With `count` the source finds out, at whatever cost.
    virtual int32_t GetRowCount(bool count = false) const;
    // Whether a target has a value that a search can use.
    virtual bool GetRowTargetChanged() const { return fRowTargetChanged; }
    virtual bool SetRowTargetChanged(bool changed);

    // Targets that aren't enabled are told of nothing. Afterwards they show the current row.
    virtual bool GetTargetsEnabled() const { return fTargetsEnabled; }
    virtual bool SetTargetsEnabled(bool enabled);
    virtual bool GetThreadSafe() const { return false; }
    virtual bool SetThreadSafe(bool threadSafe);

    // A value of the current row, in the column's own type unless told otherwise.
    virtual VDataValue GetValue(short column, int type = VDataType::Default) const = 0;
    virtual bool SetValue(short column, const VDataValue& value) = 0;

    // The new row begins empty or with the current one's values, but for the number that the
    // database gives each row. Targets show it behind the current row or, with `append`, at the
    // end. `fillBuffers` also puts the values into bound memory. Once the row is stored or
    // cancelled, the source is back on the one where it stood.
    virtual bool Add(bool copyCurrent = false, bool append = false, bool fillBuffers = false);
    virtual bool CancelUpdate(bool notify = true);
    // Makes the targets show nothing.
    virtual bool ClearTargets();
    // Gives up what is being edited. `sameColumns` tells the targets that the next result will look
    // the same.
    virtual bool Close(bool closeCursor = true, bool sameColumns = false);
    // Then the row that followed is the current one, or the last one. True also where the row is
    // known to be gone.
    virtual bool Delete(bool events = true, bool notify = true);
    virtual bool Edit();
    // Closes the current result and opens the next one.
    virtual bool MoreResults();
    // With `notify` the targets are told of the new row, with `events` the source fires its own
    // events. The offset counts for moves by number, distance or bookmark. What was changed in the
    // row is written first; if that fails, the source stays there. False when there is no such row.
    // Where others have deleted it, a number leads on to the next one, but a bookmark to the empty
    // place: nothing can be edited there.
    virtual bool Move(int32_t offset, bool notify, VDSMoveType type, bool events);
    // An open source is closed first.
    virtual bool Open(bool execute = true, bool sameColumns = false);
    // Reads the rows again, and goes back to the same one. What was changed is written first, as by
    // a move. While a new row is being added it isn't written, and goes on. Where others have
    // deleted the row, the next one follows, but whoever has just changed it finds an empty place:
    // what is still being typed isn't meant for the next one.
    virtual bool Refresh();
    // Makes the targets show the current row again, with what was typed and what the program has
    // set since; with `requery` after a refresh. False while something typed is no value for its
    // column.
    virtual bool RefreshTargets(bool requery = false);

    // Go back to a position that was saved. The state belongs to the source. Targets aren't told:
    // after showing them other rows, call RefreshTargets.
    virtual bool RestoreState(const void* state, bool reposition);
    virtual bool SaveState(void*& state);

    // Between these two somebody reads other rows in passing, to fill a list for example. Nothing
    // is written then, rows have the values that are stored, and none can be edited. At the end the
    // source returns to its row, where what was being edited goes on. No target is told of it, and
    // no handler.
    virtual bool BeginReading();
    virtual bool EndReading();

    virtual bool SearchUsingTargets();
    virtual bool ThreadLock(bool wait, unsigned long timeout);
    virtual bool ThreadUnlock();
    virtual bool Update(bool events = true, bool notify = true);

    // These four tell the targets. The result is whether all of them did their part. While targets
    // aren't enabled they are told nothing, and the result is false.
    //
    // Only targets that show many rows, if wanted:
    virtual bool DataAvailable(int32_t row, VDataAction action, VDataReason reason,
                               bool multiRowOnly);
    virtual bool DataClose(bool sameColumns);
    virtual bool DataOpen(bool sameColumns);
    // Only targets with a changed value, or with a touched one. Where several show the same column,
    // it gets what was typed last:
    virtual bool DataRequest(VDataAction action, VDataReason reason, bool touchedOnly);
    // The column of a target that then had no value to give, and whose edit is to be kept for that;
    // -1 when all had. Its handler sets the record's result to 0.
    short GetRefusedColumn() const { return fRefusedColumn; }
    // Whether the value that is being set comes from a target, and not from the program.
    bool IsTakingValue() const { return fIsTaking || fIsRequesting; }

    virtual bool RemoveAllTargets();
    // Targets call this themselves, and RemoveTarget, when their source is set.
    virtual bool AddTarget(VDataTarget* target);
    // Asks for a column in a certain type, on behalf of a target that handles the opening; -1 asks
    // for none. False when the target isn't attached.
    virtual bool BindTarget(VDataTarget* target, short column, int valueType);
    virtual bool RemoveTarget(VDataTarget* target);

protected:
    // To be called for each value that is set: where the program has set one since somebody typed
    // into the column, the program's counts.
    void NoteValue(short column);

    int32_t fCurrentRow = 0;

private:
    friend class VDataTarget;

    struct Place {
        uint32_t bookmark;
        int32_t row;
    };

    void RemoveBindings(const VDataTarget* target);  // all of them for null
    // Asks one target for its value; whether a handler has taken that up.
    bool Request(const VTargetEntry& entry, VDataAction action, VDataReason reason);
    // Sets a value that a target has got by that typing.
    bool TakeValue(short column, const VDataValue& value, long typing);

    VTargetList fTargets;
    vllist_header fBindings;
    bool fRowChanged = false;
    bool fRowTargetChanged = false;
    bool fTargetsEnabled = true;
    bool fAlwaysReadWriteTargets = false;
    bool fIsShowing = false;     // targets are being told of a row
    bool fIsRequesting = false;  // targets are being asked for their values
    bool fIsTaking = false;      // the value that is set now comes from one
    short fRefusedColumn = -1;
    unsigned fOpenings = 0;        // and closings, counted when targets are told of them
    unsigned fShowings = 0;        // the same of rows
    std::map<short, long> fTaken;  // the typing by which each column got its value
    std::vector<Place> fReadings;  // where the source stood when they began
};

#pragma GCC visibility pop
