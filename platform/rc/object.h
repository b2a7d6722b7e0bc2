#pragma once

#include <string>
#include <string_view>

namespace rc {

// An ELF object file with nothing but resources, in the section where the start-up object of a
// module finds them: see startup.cpp.
std::string MakeObjectFile(std::string_view resources);

}  // namespace rc
