#include "screen/clipboard.h"

#include <chrono>
#include <condition_variable>
#include <mutex>

namespace platform {

std::optional<std::string> WaitForSupply(ClipboardSource& source, const std::string& type,
                                         uint32_t milliseconds) {
    // The answer may come after the wait has been given up.
    struct Answer {
        std::mutex mutex;
        std::condition_variable arrived;
        bool isThere = false;
        std::optional<std::string> data;
    };
    auto answer = std::make_shared<Answer>();
    source.Supply(type, [answer](std::optional<std::string> data) {
        std::lock_guard lock(answer->mutex);
        answer->data = std::move(data);
        answer->isThere = true;
        answer->arrived.notify_one();
    });

    std::unique_lock lock(answer->mutex);
    answer->arrived.wait_for(lock, std::chrono::milliseconds(milliseconds),
                             [&] { return answer->isThere; });
    return std::move(answer->data);
}

}  // namespace platform
