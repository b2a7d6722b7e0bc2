// Blocks of global memory, in which the clipboard, messages and objects hand over data.
#pragma once

#include <string>
#include <string_view>

#include "windef.h"

// A movable block for the caller; null without bytes or memory.
HGLOBAL MakeBlock(std::string_view bytes);

// Nothing for null.
std::string ReadBlock(HGLOBAL block);
