// What the layer itself wants to know of the user's registry.
#pragma once

#include <cstdint>
#include <utility>

namespace platform {

// The connection, and a number that changes with all that is written to the registry. What other
// programs write counts with the next tick of the clock, some milliseconds later: to ask for that
// takes longer than to show a number. Null when the registry can't be opened.
using RegistryState = std::pair<const void*, int64_t>;
RegistryState GetRegistryState();

}  // namespace platform
