#pragma once

#include "ole/documents/keptobject.h"

namespace platform {

inline constexpr CLSID kLinkClass = OleGuid(0x00000300);

// An object whose contents are those of a file, or of an item in one. It shows the picture that it
// took of them last; to be loaded, or told its source.
Held<KeptObject> MakeObjectLink();

}  // namespace platform
