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

}  // namespace platform
