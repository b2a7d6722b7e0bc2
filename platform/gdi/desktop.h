#pragma once

#include <memory>

#include "gdi/dc.h"

namespace platform {

const Device& GetScreenDevice();

// The whole screen.
std::unique_ptr<Target> MakeScreenTarget();

}  // namespace platform
