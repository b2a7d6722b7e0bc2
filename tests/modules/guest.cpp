// A module that notes when its static objects and its DllMain run, in a string of its host's. It
// doesn't start when the string says so.
#include <string>

#include "winbase.h"

extern "C" std::string* guestDiary;

// Objects of inline functions are shared by all modules; even so, this one can be unloaded.
inline int& SharedNumber() {
    static int number = 42;
    return number;
}

extern "C" [[gnu::visibility("default")]] int Answer() {
    return SharedNumber();
}

static struct Resident {
    Resident() { *guestDiary += "built "; }
    ~Resident() { *guestDiary += "destroyed "; }
} resident;

BOOL DllMain(HINSTANCE, DWORD reason, void* reserved) {
    constexpr const char* kReasons[] = {"detach ", "attach ", "thread+ ", "thread- "};
    *guestDiary += reserved ? "with the program: " : "";
    *guestDiary += kReasons[reason];
    return !guestDiary->starts_with("refuse ");
}
