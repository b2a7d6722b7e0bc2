// Lists that static objects join, of other modules, too. The head is a constant to begin with, so
// that it is there before them; the latest one comes first.
#pragma once

#include <utility>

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
