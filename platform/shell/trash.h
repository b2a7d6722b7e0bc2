#pragma once

#include <filesystem>

#include "windef.h"

namespace platform {

// Moves a file or folder to the trash of the disk that it is on, from where the desktop's programs
// bring it back. The result is an error code.
DWORD MoveToTrash(const std::filesystem::path& file);

}  // namespace platform
