#include <cstring>

#include "winuser.h"

BOOL GetKeyboardLayoutName(char* name) {
    std::strcpy(name, "00000409");
    return TRUE;
}
