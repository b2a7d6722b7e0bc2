// What the operations of queries use.
#pragma once

#include <algorithm>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "sqlext.h"
#include "vdatasource/sourcerow.h"
#include "vodbcquery.h"

// Is there for the length of an operation: holds the query's lock, and the query, whose facade
// a handler may end.
class VODBCQuery::Operation {
public:
    explicit Operation(const VODBCQuery* query)
        : fQuery(const_cast<VODBCQuery&>(*query)), fLock(query->GetLock()) {
        Lock();
        ++fQuery.fOperations;
    }
    Operation(const Operation&) = delete;
    Operation& operator=(const Operation&) = delete;
    ~Operation() {
        if (fQuery.fOperations == 1 && !fQuery.fFailures.empty())
            TellFailures();
        Lock();
        if (--fQuery.fOperations == 0 && fQuery.fIsAbandoned)
            EndQuery();
        else
            Unlock();
    }

    // For the last steps, which call handlers.
    void Unlock() {
        if (std::exchange(fIsLocked, false))
            fLock->Unlock();
    }

private:
    void Lock() {
        if (fLock && !std::exchange(fIsLocked, true))
            fLock->Lock(kForever);
    }
    void TellFailures();
    void EndQuery();

    VODBCQuery& fQuery;
    VBaseSemaphore* const fLock;
    bool fIsLocked = false;
};

// A change that the cursors of others hear of: the row is about to be left or written. They may
// refuse it, and are told in the end whether it was done. Reading in passing tells nobody.
class VODBCQuery::Announcement {
public:
    Announcement(VODBCQuery& query, int kind, int32_t row = 0)
        : fQuery(query), fProxy(query.VBaseQuery::GetICursorProxy()) {
        if (!fProxy)
            return;
        fChange.emplace().Kind = kind;
        fChange->Row = row;
        Begin();
    }
    Announcement(const Announcement&) = delete;
    Announcement& operator=(const Announcement&) = delete;
    ~Announcement() {
        if (fProxy)
            End();
    }
    explicit operator bool() const { return !fIsRefused; }
    bool SetDone(bool isDone = true) { return fIsDone = isDone; }

private:
    void Begin();
    void End();

    VODBCQuery& fQuery;
    std::optional<VValidateDataEventData> fChange;
    VICursorProxyBase* fProxy;  // null when nobody is to be told
    bool fIsRefused = false;
    bool fIsDone = false;
};

// The rows that were fetched last, and where the query stands among all.
struct VODBCQuery::Rowset {
    // Rows are numbered from 1, or from the end, where the last one is -1, while their number isn't
    // known.
    int32_t first = 0;
    int32_t count = 0;  // 0 before the first and after the last row
    int32_t index = 0;  // of the current row
    int32_t last = -1;  // of all rows
    std::vector<UWORD> status;
    bool hasWarnings = false;  // of values that didn't fit into the bound memory
    bool isBefore = true;      // both when there are no rows
    bool isAfter = true;
    bool isRowDeleted = false;  // the current one, and the rows behind it have closed up
    bool isOld = false;         // rows were added or deleted since these were fetched

    bool IsOnRow() const { return count > 0; }
    UWORD& GetStatus() { return status[index]; }
    // Whether the current row has values to be read.
    bool HasValues() const {
        return IsOnRow() && !isRowDeleted && status[index] != SQL_ROW_DELETED &&
               status[index] != SQL_ROW_NOROW;
    }
    int32_t GetEnd() const { return first + count; }
    bool Has(int32_t row) const {
        return !isOld && (row > 0) == (first > 0) && row >= first && row < GetEnd();
    }

    // The number of a row that is given by its distance from the end, as far as that is known.
    int32_t CountFromEnd(int32_t offset) const {
        return last >= 0 ? std::max(last + offset + 1, 0) : offset;
    }
    // The number of the row that is so far from one of these; none when that leads nowhere.
    std::optional<int32_t> Find(int32_t from, int32_t offset) const;

    void Leave(bool toBefore, bool toAfter) {
        *this = {.last = last,
                 .status = std::move(status),  // the driver goes on writing there
                 .isBefore = toBefore,
                 .isAfter = toAfter};
    }
};

// What somebody is changing in the current row or a new one, or has typed to search for it.
struct VODBCQuery::RowEdit {
    VDSEditMode mode = VDSEditMode::None;
    bool isChanged = false;        // there is something to write
    bool isTargetChanged = false;  // there is something to search for
    bool isOutdated = false;       // others have changed the row
    short refusedColumn = -1;      // in which something stands that is no value for it
    // By column; none where the program has put it into the bound memory.
    std::map<short, std::optional<VDataValue>> newValues;

    bool IsOn() const { return mode != VDSEditMode::None; }
    bool IsOfNewRow() const { return mode == VDSEditMode::Adding; }
    // What ValidateDataEvent tells when it is written.
    int GetKind() const {
        return IsOfNewRow() ? VValidateDataEventData::kInsert : VValidateDataEventData::kUpdate;
    }
};

struct VODBCQuery::SavedState : SourceRow {
    bool isBefore;
    bool isAfter;
};

// What is put aside while other rows are read in passing.
struct VODBCQuery::Reading {
    Rowset rows;
    int fetchesBefore;
    RowEdit edit;
    // The stored values that anybody has been given, by column.
    std::vector<std::optional<VDataValue>> seen;
};

// A function of the driver that didn't do all that it was asked for, and what was to be learnt
// of it.
struct VODBCQuery::Failure {
    VDatabaseErrorEventData data;
    VODBCErrors errors;
};

// What became of an edit. Handlers may give it up, and there may have been nothing to write.
enum class VODBCQuery::Outcome { Written, Refused, GivenUp };

// A value to be written.
struct VODBCQuery::Change {
    VODBCQueryColumnInfo* column;
    VDataValue value;
    std::vector<int32_t> lengths;
};
