// What the objects of a class share: see defaults.cpp.
#pragma once

#include <vector>

#include "vevent.h"

inline uint32_t MaskOf(VEventID id) {
    return 1u << (id & 31);
}

// The records of a class and its base classes, in the order of a generator's own. Their target is
// null. They are never freed: objects may outlive all that is static.
struct VEventGenerator::Defaults {
    static const Defaults* Find(const Defaults* base, const VEventHandlerList* table);
    Defaults(const Defaults* base, const VEventHandlerList* table);

    const Defaults* const base;
    const VEventHandlerList* const table;
    const Defaults* next = nullptr;
    std::vector<event_data> records;
    uint32_t mask = 0;
};
