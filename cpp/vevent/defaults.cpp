// The handlers that all objects of a class have from the beginning. They stand once in memory; an
// object gets records of its own for those events whose handlers it changes.
#include <algorithm>

#include "vevent/defaults.h"

// Made when they are first asked for. Two threads at once may both do, which does no harm.
const VEventGenerator::Defaults* VEventGenerator::Defaults::Find(const Defaults* base,
                                                                 const VEventHandlerList* table) {
    static constinit std::atomic<const Defaults*> latest = nullptr;
    for (const Defaults* each = latest; each; each = each->next)
        if (each->base == base && each->table == table)
            return each;
    auto* made = new Defaults(base, table);
    made->next = latest;
    while (!latest.compare_exchange_weak(made->next, made))
        ;
    return made;
}

VEventGenerator::Defaults::Defaults(const Defaults* base, const VEventHandlerList* table)
    : base(base), table(table) {
    std::vector<VEventHandlerList> entries;
    if (base)
        for (const event_data& record : base->records)
            entries.push_back({record.eventID, record.handler, nullptr, record.userData});
    // As SetEventHandler does it: the latest of an event is called first.
    for (const VEventHandlerList* entry = table; entry->handler; ++entry)
        entries.insert(
            std::ranges::lower_bound(entries, entry->eventID, {}, &VEventHandlerList::eventID),
            *entry);
    records.reserve(entries.size());
    for (const VEventHandlerList& entry : entries) {
        event_data& record =
            records.emplace_back(entry.eventID, entry.target, entry.handler, entry.userData);
        mask |= MaskOf(entry.eventID);
        if (records.size() > 1) {
            record.prev = &record - 1;
            record.prev->next = &record;
        }
    }
}

void VEventGenerator::ShareEventHandlerList(const VEventHandlerList* table) {
    const Defaults* shared = Defaults::Find(fDefaults, table);
    if (fHandlers.First() || fReplacedDefaults || shared->records.size() > kMostDefaults) {
        SetEventHandlerList(table);
        return;
    }
    fDefaults = shared;
    fEventMask |= shared->mask;
    for (; table->handler; ++table)
        EventNotice(table->eventID, NoticeAdded);
}

VEventGenerator::event_data* VEventGenerator::FindDefault(VEventID id) const {
    auto& records = fDefaults->records;
    const auto found = std::ranges::lower_bound(records, id, {}, &event_data::eventID);
    if (found == records.end() || found->eventID != id ||
        fReplacedDefaults >> (found - records.begin()) & 1)
        return nullptr;
    return const_cast<event_data*>(&*found);
}

void VEventGenerator::ReplaceDefaults(VEventID id) {
    event_data* shared = fDefaults ? FindDefault(id) : nullptr;
    if (!shared)
        return;
    auto* next = static_cast<event_data*>(fHandlers.GetHeader().head);
    while (next && next->eventID < id)
        next = static_cast<event_data*>(next->next);
    for (; shared && shared->eventID == id; shared = static_cast<event_data*>(shared->next)) {
        if (auto* own = new event_data(id, this, shared->handler, shared->userData, shared))
            fHandlers.Insert(next, own);
        fReplacedDefaults |= uint64_t{1} << (shared - fDefaults->records.data());
    }
}

void VEventGenerator::ReplaceAllDefaults() {
    if (!fDefaults)
        return;
    // A handler that is being called needs its place among the others.
    if (IsInUse())
        for (const event_data& shared : fDefaults->records)
            ReplaceDefaults(shared.eventID);
    fReplacedDefaults = ~uint64_t{0};
}

VEventGenerator::event_data* VEventGenerator::FindReplacement(event_data* shared) const {
    if (!(fReplacedDefaults >> (shared - fDefaults->records.data()) & 1))
        return shared;
    auto* own = static_cast<event_data*>(fHandlers.GetHeader().head);
    while (own && own->replaced != shared)
        own = static_cast<event_data*>(own->next);
    return own;
}
