#pragma once

#include <memory>

#include "gdi/dc.h"

namespace platform {

const Device& GetScreenDevice();

}  // namespace platform
