// Blocks of global memory, in which programs hand over data.
#pragma once

#include <string>
#include <string_view>

#include "windef.h"

namespace platform {

// A movable block with these bytes; null when there is no memory.
HGLOBAL MakeBlock(std::string_view bytes);

// All that a block has; nothing of what is none.
std::string ReadBlock(HGLOBAL block);

}  // namespace platform
