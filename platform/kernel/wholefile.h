// Files that are read or written as a whole, by the file system's name for them.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "windef.h"

namespace platform {

// Nothing, with an error code, when the file can't be read.
std::optional<std::string> ReadWholeFile(const std::string& hostPath);

// Replaces the file, or makes it, as a Replacement does. False, with an error code, when not all
// could be written; the old file is then still there, unless it could only be written in place.
bool WriteWholeFile(const std::string& hostPath, std::string_view bytes);

// Copies a file with its rights and times. A target that exists is replaced when all has been
// written, and stays as it was otherwise. The function is asked again and again whether to go on.
// The result is an error code.
DWORD CopyWholeFile(const std::filesystem::path& source, const std::filesystem::path& target,
                    const std::function<bool()>& goesOn);

}  // namespace platform
