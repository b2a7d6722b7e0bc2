// A static library with texts of its own.
#include <string>

#include "winuser.h"

std::string GetFarewell() {
    char text[20];
    return {text, size_t(LoadString(nullptr, 18, text, sizeof text))};
}
