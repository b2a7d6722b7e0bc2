// Files that are read or written as a whole, by the file system's name for them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform {

// Nothing, with an error code, when the file can't be read.
std::optional<std::string> ReadWholeFile(const std::string& hostPath);

// Replaces the file, or makes it, as a Replacement does. False, with an error code, when not all
// could be written; the old file is then still there.
bool WriteWholeFile(const std::string& hostPath, std::string_view bytes);

}  // namespace platform
