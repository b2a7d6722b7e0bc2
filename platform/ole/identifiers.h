// What the registry knows of classes, and the IDs that it knows them by.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "ole/guidtext.h"

namespace platform {

// The text of a key under HKEY_CLASSES_ROOT, in the ANSI code page; nothing when there is none.
std::optional<std::string> ClassesText(const std::string& key);

// Makes the key when it is missing.
bool SetClassesText(const std::string& key, const std::string& text);

// Something that the registry says of a class, such as "InprocServer32".
std::optional<std::string> ClassText(REFCLSID clsid, const std::string& subkey);

// A copy for the caller, who frees it with CoTaskMemFree; null without memory.
OLECHAR* NewTaskText(std::u16string_view text);

}  // namespace platform
