// The order of people's languages.
#pragma once

#include <string>
#include <string_view>

#include "winnls.h"

namespace platform {

// What a text is sorted by in a language, regardless of letter case.
std::string MakeSortKey(std::string_view text, LCID order = GetSystemDefaultLCID());

}  // namespace platform
