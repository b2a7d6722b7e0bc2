// Doubly linked lists whose links live inside the listed records, and lists of listeners, which
// survive whatever the listeners do while they are called.
#pragma once

#include <type_traits>

#pragma GCC visibility push(default)

// The links of a record: its base class, or its first member.
struct vllist_node {
    vllist_node* prev = nullptr;
    vllist_node* next = nullptr;
};

struct vllist_header {
    vllist_node* head = nullptr;
    vllist_node* tail = nullptr;
};

// These take and return records by the address of their links. A record is in one list at most and
// is deleted from the list that it is in; nothing checks either.

// Makes the list empty; the records are not touched.
void VLListNew(vllist_header* list);

void VLListPrefix(vllist_header* list, void* node);
void VLListSuffix(vllist_header* list, void* node);

// Links a record in before another one; at the end when that is null.
void VLListInsert(vllist_header* list, void* before, void* node);

// Unlinks a record and returns it.
void* VLListDelete(vllist_header* list, void* node);

// Calls a function, which may free the record, for each record, and makes the list empty.
void VLListKill(vllist_header* list, void (*function)(void*));

// Does the same for a record and all that follow it, without a header.
void VLListFree(void* first, void (*function)(void*));

// The base of the records in a VListenerList.
struct VListener : vllist_node {
    bool removed = false;  // stays in its place until the outermost walk has ended
};

// A walk through a list of listeners that is under way.
struct VListenerWalk {
    void* list;  // null once it is destroyed
    VListenerWalk* outer;

    // The calling thread's latest one.
    [[gnu::tls_model("initial-exec")]] static constinit thread_local VListenerWalk* innermost;
};

// A list of records that stand for somebody who wants to be called. Those that are called may add
// records, remove any of them, walk the list again or destroy it. The list owns its records: when
// one is no longer needed it goes to Record::Dispose(record).
//
// Several threads may walk a list at the same time, as long as none changes it.
template <class Record>
class VListenerList {
public:
    VListenerList() = default;
    VListenerList(const VListenerList&) = delete;
    VListenerList& operator=(const VListenerList&) = delete;
    ~VListenerList() {
        for (VListenerWalk* walk = VListenerWalk::innermost; walk; walk = walk->outer)
            if (walk->list == this)
                walk->list = nullptr;
        while (fRecords.head)
            DisposeOf(static_cast<Record*>(fRecords.head));
    }

    // The first record that was not removed, and the one after another.
    Record* First() const { return SkipRemoved(fRecords.head); }
    static Record* After(const Record* record) { return SkipRemoved(record->next); }

    // Puts a record before another one; at the end when that is null.
    void Insert(Record* before, Record* record) { VLListInsert(&fRecords, before, record); }

    void Remove(Record* record) {
        if (!IsBeingWalked())
            return DisposeOf(record);
        record->removed = true;
        fSweep = true;
    }

    vllist_header& GetHeader() { return fRecords; }

    bool IsBeingWalked() const {
        const VListenerWalk* walk = VListenerWalk::innermost;
        while (walk && walk->list != this)
            walk = walk->outer;
        return walk;
    }

    // Is there while listeners are called:
    //     Walk walk(list);
    //     for (Record* record = list.First(); record; record = walk.After(record))
    //         record->Call();
    class Walk : VListenerWalk {
    public:
        explicit Walk(VListenerList& list) : VListenerWalk{&list, innermost} { innermost = this; }
        Walk(const Walk&) = delete;
        Walk& operator=(const Walk&) = delete;
        ~Walk() {
            innermost = outer;
            auto* walked = static_cast<VListenerList*>(list);
            if (walked && walked->fSweep && !walked->IsBeingWalked())
                walked->Sweep();
        }

        // The record after another one, removed or not; null at the end, and as soon as the list is
        // destroyed.
        Record* After(const Record* record) const {
            return IsAlive() ? VListenerList::After(record) : nullptr;
        }

        // Whether the list still exists.
        bool IsAlive() const { return list; }
    };

private:
    static Record* SkipRemoved(vllist_node* node) {
        static_assert(std::is_base_of_v<VListener, Record>);
        while (node && static_cast<Record*>(node)->removed)
            [[unlikely]] node = node->next;
        return static_cast<Record*>(node);
    }

    void DisposeOf(Record* record) {
        VLListDelete(&fRecords, record);
        Record::Dispose(record);
    }

    void Sweep() {
        fSweep = false;
        for (vllist_node* node = fRecords.head; node;) {
            auto* record = static_cast<Record*>(node);
            node = node->next;
            if (record->removed)
                DisposeOf(record);
        }
    }

    vllist_header fRecords;
    bool fSweep = false;  // whether records wait for the end of the outermost walk
};

#pragma GCC visibility pop
