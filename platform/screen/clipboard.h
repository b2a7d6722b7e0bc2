#pragma once

#include "screen/screen.h"

namespace platform {

constexpr const char* kTextType = "text/plain;charset=utf-8";

// Asks a source of this process for its data and waits for the answer.
std::optional<std::string> WaitForSupply(ClipboardSource& source, const std::string& type,
                                         uint32_t milliseconds);

}  // namespace platform
