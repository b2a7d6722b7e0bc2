#pragma once

#include <functional>
#include <system_error>
#include <thread>

namespace platform {

// Runs a function on a thread of the layer's own; false when the system has no more threads.
inline bool StartThread(std::function<void()> function) {
    try {
        std::thread(std::move(function)).detach();
        return true;
    } catch (const std::system_error&) {
        return false;
    }
}

}  // namespace platform
