// A module that notes when its static objects and its DllMain run, in a string of its host's.
#include <string>

#include "winbase.h"

extern "C" std::string* guestDiary;
extern "C" [[gnu::visibility("default")]] int Answer() {
    return 42;
}

static struct Resident {
    Resident() { *guestDiary += "built "; }
    ~Resident() { *guestDiary += "destroyed "; }
} resident;

BOOL DllMain(HINSTANCE module, DWORD reason, void*) {
    constexpr const char* kReasons[] = {"detach ", "attach ", "thread+ ", "thread- "};
    *guestDiary += kReasons[reason];
    return module != nullptr;
}
