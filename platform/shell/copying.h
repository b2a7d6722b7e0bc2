#pragma once

#include <filesystem>
#include <functional>

#include "windef.h"

namespace platform {

// Copies a file with its rights and times. A target that exists is replaced when all has been
// written, and stays as it was otherwise. The function is asked again and again whether to go on.
// The result is an error code.
DWORD CopyWholeFile(const std::filesystem::path& source, const std::filesystem::path& target,
                    const std::function<bool()>& goesOn);

}  // namespace platform
