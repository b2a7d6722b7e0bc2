// What the desktop knows of files: their types, and the programs that open them. All names are the
// file system's.
#pragma once

#include <optional>
#include <string>
#include <vector>

namespace platform {

// Whether the file is run itself, which its name must not deny.
bool IsProgram(const std::string& path);

// The type of files of a name, such as "text/plain"; empty for an unknown one.
std::string GetTypeOf(std::string name);

// What persons call a type; empty when it has no name.
std::string DescribeType(const std::string& type);

struct Opener {
    std::string program;
    std::vector<std::string> words;  // what starts it, with the file among them
};

// How a file is opened; nothing when no program does that.
std::optional<Opener> FindOpener(const std::string& path);

}  // namespace platform
