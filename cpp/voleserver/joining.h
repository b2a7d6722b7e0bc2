// Lists that static objects join, of other modules, too. The head is a constant to begin with, so
// that it is there before them; the latest one comes first.
#pragma once

#include <utility>

#include "windef.h"

template <class Record>
void VOleJoin(Record*& head, Record* record) {
    record->next = std::exchange(head, record);
}

template <class Record>
void VOleLeave(Record*& head, const Record* record) {
    Record** link = &head;
    while (*link && *link != record)
        link = &(*link)->next;
    if (*link)
        *link = record->next;
}

// Whether a record is for the server in a module: one of its own, or of a library that it uses. The
// program and other shared objects with servers see to theirs themselves.
bool VOleIsFor(HMODULE module, const void* record);
