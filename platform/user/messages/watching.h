// Tests that want to know which messages windows get.
#pragma once

#include <atomic>
#include <functional>

#include "winuser.h"

namespace platform {

void SetWatcher(std::function<void(const MSG&)> watcher);

// Asked before every message, so it costs nothing while nobody watches.
extern std::atomic<bool> isWatched;
void TellWatcher(const MSG& message);

}  // namespace platform
