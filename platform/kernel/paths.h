// Paths have one outward form, "C:\dir\name" in the ANSI code page, with drive C as the root of the
// file system.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// The file system's name for a path as callers write it: drive letters, both slashes, relative
// paths. Where no such name exists, one that differs in letter case only is taken. Empty for what
// cannot exist here, such as other drives.
std::string HostPath(std::string_view path);
std::string HostPath(std::u16string_view path);

// The outward form of a name of the file system.
std::string OutwardPath(std::string_view hostPath);

// The file system's name of the folder where the running program is.
std::string ProgramFolder();

// The file system's name of the user's home folder; empty when the user has none.
std::string HomeFolder();

// The file system's name of the folder where the user's settings live. It is made when missing.
std::string SettingsFolder();

// The file system's name of the folder where the user's programs meet, which nobody else can enter
// and the system empties. Empty where there is none.
std::string MeetingFolder();

}  // namespace platform
