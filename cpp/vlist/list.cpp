#include "vlist.h"

constinit thread_local VListenerWalk* VListenerWalk::innermost = nullptr;

static vllist_node* NodeOf(void* record) {
    return static_cast<vllist_node*>(record);
}

void VLListNew(vllist_header* list) {
    *list = {};
}

void VLListPrefix(vllist_header* list, void* node) {
    VLListInsert(list, list->head, node);
}

void VLListSuffix(vllist_header* list, void* node) {
    VLListInsert(list, nullptr, node);
}

void VLListInsert(vllist_header* list, void* before, void* node) {
    vllist_node* added = NodeOf(node);
    added->next = list->head ? NodeOf(before) : nullptr;
    added->prev = added->next ? added->next->prev : list->tail;
    (added->prev ? added->prev->next : list->head) = added;
    (added->next ? added->next->prev : list->tail) = added;
}

void* VLListDelete(vllist_header* list, void* node) {
    vllist_node* removed = NodeOf(node);
    if (!removed)
        return nullptr;
    if (removed->next)
        removed->next->prev = removed->prev;
    if (removed->prev)
        removed->prev->next = removed->next;
    if (list->head == removed)
        list->head = removed->next;
    if (list->tail == removed)
        list->tail = removed->prev;
    removed->prev = removed->next = nullptr;
    return removed;
}

void VLListKill(vllist_header* list, void (*function)(void*)) {
    VLListFree(list->head, function);
    VLListNew(list);
}

void VLListFree(void* first, void (*function)(void*)) {
    for (vllist_node* node = NodeOf(first); node;) {
        vllist_node* next = node->next;
        function(node);
        node = next;
    }
}
