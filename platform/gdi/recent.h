#pragma once

#include <cstring>
#include <functional>
#include <mutex>
#include <string_view>
#include <type_traits>

#include "kernel/handles.h"

namespace platform {

// The objects of a kind that were made last, by what describes them. Programs make the same few
// pens and fonts over and over; from the second time on that takes no memory and hardly any time.
// The objects never change, so several handles may stand for one.
template <class T, class Description>
class RecentObjects {
    static_assert(std::has_unique_object_representations_v<Description>);

public:
    // When it is told that the objects have grown too large, all go before another one is made.
    explicit RecentObjects(bool (*areTooLarge)() = nullptr) : fAreTooLarge(areTooLarge) {}

    // The object for a description; made from it when it isn't here.
    Ref<T> Get(const Description& description) {
        std::string_view bytes(reinterpret_cast<const char*>(&description), sizeof description);
        Slot& slot = fSlots[std::hash<std::string_view>()(bytes) % kSlots];
        std::lock_guard lock(fMutex);
        if (!slot.object || std::memcmp(&slot.description, &description, sizeof description)) {
            if (fAreTooLarge && fAreTooLarge())
                for (Slot& each : fSlots)
                    each.object = {};
            slot.object = new T(description);
            slot.description = description;
        }
        return slot.object;
    }

private:
    static constexpr size_t kSlots = 256;

    struct Slot {
        Description description;
        Ref<T> object;
    };

    bool (*const fAreTooLarge)();
    std::mutex fMutex;
    Slot fSlots[kSlots];
};

}  // namespace platform
