// What the operations of queries use.
#pragma once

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
        : fQuery(query), fKind(kind), fRow(row), fProxy(query.VBaseQuery::GetICursorProxy()) {
        if (fProxy)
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
    VValidateDataEventData GetData() const;
    void Begin();
    void End();

    VODBCQuery& fQuery;
    const int fKind;
    const int32_t fRow;
    VICursorProxyBase* fProxy;  // null when nobody is to be told
    bool fIsRefused = false;
    bool fIsDone = false;
};

struct VODBCQuery::SavedState {
    int32_t row;
    uint32_t bookmark;
    bool isBefore;
    bool isAfter;
};

// What is put aside while other rows are read in passing.
struct VODBCQuery::Reading {
    struct Column {
        VDataValue newValue;
        bool isChanged;
        std::optional<VDataValue> seen;  // the stored value, if anybody has been given it
    };
    int32_t row;
    bool isBefore;
    bool isAfter;
    bool isRowDeleted;
    bool isRowOutdated;
    bool hasValues;
    int fetchesBefore;
    VDSEditMode editMode;
    bool isRowChanged;
    bool isTargetChanged;
    std::vector<Column> columns;
};

// A function of the driver that didn't do all that it was asked for, and what was to be learnt
// of it.
struct VODBCQuery::Failure {
    VDatabaseErrorEventData data;
    VODBCErrors errors;
};

// What became of a change that a handler was asked about.
enum class VODBCQuery::Consent { Given, Refused, GivenUp };

// A value to be written.
struct VODBCQuery::Change {
    VODBCQueryColumnInfo* column;
    VDataValue value;
    std::vector<int32_t> lengths;
};
