// Identifiers as text, and what the registry knows of classes.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "objbase.h"

namespace platform {

// In braces and upper case.
std::string TextOfGuid(REFGUID guid);

// The same form in any letter case; nothing for other text.
std::optional<GUID> GuidFromText(std::string_view text);

// The text of a key under HKEY_CLASSES_ROOT, in the ANSI code page; nothing when there is none.
std::optional<std::string> ClassesText(const std::string& key);

// Makes the key when it is missing.
bool SetClassesText(const std::string& key, const std::string& text);

// Something that the registry says of a class, such as "InprocServer32".
std::optional<std::string> ClassText(REFCLSID clsid, const std::string& subkey);

// A copy for the caller, who frees it with CoTaskMemFree; null without memory.
OLECHAR* NewTaskText(std::u16string_view text);

}  // namespace platform
