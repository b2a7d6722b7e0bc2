#pragma once

#include <algorithm>
#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "odbc/column.h"
#include "odbc/diagnostics.h"
#include "odbc/result.h"
#include "odbc/rows.h"
#include "odbc/sqltext.h"

namespace platform::odbc {

class Manager;

// For whom a database works: who may be cancelled, and how long it has.
struct Work {
    using Clock = std::chrono::steady_clock;

    // The deadline of what has so many seconds from now on, 0 for any time.
    static Clock::time_point In(uint64_t seconds) {
        return seconds ? Clock::now() + std::chrono::seconds(seconds) : Clock::time_point();
    }

    bool IsCancelled() const { return isCancelled && *isCancelled; }
    bool IsOver() const {
        return IsCancelled() || (deadline != Clock::time_point() && Clock::now() > deadline);
    }

    // The seconds that are left, at least 1; 0 for any time.
    uint64_t GetSeconds() const {
        if (deadline == Clock::time_point())
            return 0;
        const auto left = std::chrono::ceil<std::chrono::seconds>(deadline - Clock::now());
        return std::max<int64_t>(left.count(), 1);
    }

    const std::atomic<bool>* isCancelled = nullptr;
    Clock::time_point deadline;  // 0 for none
};

// A statement of a program, made ready to run again and again.
class Command {
public:
    virtual ~Command() = default;

    // What a result has; nothing for a statement without one.
    virtual std::vector<Column> Describe() = 0;
    // Whether running it may change the database.
    virtual bool IsChange() const = 0;

    struct Outcome {
        SDWORD changed = 0;  // rows
        // What a procedure has returned, which nobody could describe before.
        std::unique_ptr<Result> result;
        std::vector<Column> columns;
    };
    // Runs a statement without a result.
    virtual bool Run(const Rows& parameters, Outcome& outcome, Diagnostics& diagnostics) = 0;

    struct Wish {
        bool isStatic;      // rather than one that shows what others change
        uint32_t mostRows;  // 0 for all
        bool isReadOnly;
    };
    // Runs a statement with a result, whose columns get the types of their values where they have
    // none. Null, with a record, after an error.
    virtual std::unique_ptr<Result> Open(const Rows& parameters, const Wish& wish,
                                         std::vector<Column>& columns,
                                         Diagnostics& diagnostics) = 0;
};

// A list of what there is in a database: for a file as a statement with texts for its parameters,
// for a server as the call that makes it.
struct Listing {
    std::string sql;
    std::vector<std::string> parameters;
    std::function<short(const Manager&, void* statement)> call;
};

// What a connection works on. It isn't used by two threads at a time.
class Database {
public:
    virtual ~Database() = default;

    // Null, with a record, when the text is not one statement that the database understands.
    virtual std::unique_ptr<Command> Prepare(const SqlText& text, Diagnostics& diagnostics) = 0;

    virtual std::unique_ptr<Command> Prepare(const Listing& listing, Diagnostics& diagnostics) = 0;

    virtual bool IsFile() const = 0;
    // What the program calls it.
    virtual std::string GetName() const = 0;
    // Of the database system; the version as "03.40.0001".
    virtual std::string GetProduct() const = 0;
    virtual std::string GetVersion() const = 0;
    virtual bool IsReadOnly() const = 0;
    virtual bool SetReadOnly(bool isReadOnly, Diagnostics& diagnostics) = 0;

    // Stops what is under way, if that takes somebody to do so. Called by other threads.
    virtual void Interrupt() {}

    // Begins to read one state of the database; false when that has no use. See Snapshot.
    virtual bool BeginReading() { return false; }
    virtual void EndReading() {}

    // --- Transactions ---

    virtual bool Begin(Diagnostics& diagnostics) = 0;
    virtual bool End(bool commits, Diagnostics& diagnostics) = 0;
    // The database may end one by itself after an error.
    virtual bool IsInTransaction() const = 0;
    // One has begun, perhaps by a statement of the program's.
    virtual void NoteBegin() {}
    // Whether the last one was rolled back.
    virtual bool WasRolledBack() const = 0;
};

// Several reads see the same state of the database, and pay once for its lock.
class Snapshot {
public:
    explicit Snapshot(Database& database, bool isWanted = true)
        : fDatabase(database), fIsOpen(isWanted && database.BeginReading()) {}
    Snapshot(const Snapshot&) = delete;
    Snapshot& operator=(const Snapshot&) = delete;
    ~Snapshot() {
        if (fIsOpen)
            fDatabase.EndReading();
    }

private:
    Database& fDatabase;
    const bool fIsOpen;
};

}  // namespace platform::odbc
