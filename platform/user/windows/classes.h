#pragma once

#include "window.h"

namespace platform {

// A class by its name or atom, as a module's programs and templates find it: the module's own, then
// those for all, the system's among them. Null with ERROR_CLASS_DOES_NOT_EXIST.
Ref<WindowClass> FindWindowClass(const char* name, HINSTANCE module);

}  // namespace platform
