#include "watching.h"

#include <mutex>
#include <utility>

namespace platform {
namespace {

struct Watcher {
    std::mutex mutex;
    std::function<void(const MSG&)> tell;
};

Watcher& GetWatcher() {
    static Watcher& watcher = *new Watcher;
    return watcher;
}

}  // namespace

constinit std::atomic<bool> isWatched = false;

void SetWatcher(std::function<void(const MSG&)> watcher) {
    std::lock_guard lock(GetWatcher().mutex);
    isWatched = static_cast<bool>(watcher);
    GetWatcher().tell = std::move(watcher);
}

// Without the lock, since the test may send messages itself.
void TellWatcher(const MSG& message) {
    std::unique_lock lock(GetWatcher().mutex);
    auto tell = GetWatcher().tell;
    lock.unlock();
    if (tell)
        tell(message);
}

}  // namespace platform
