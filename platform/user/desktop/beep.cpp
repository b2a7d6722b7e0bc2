#include <atomic>

#include "screen/screen.h"
#include "testing.h"

static std::atomic<int> beeps;

BOOL MessageBeep(UINT) {
    ++beeps;
    platform::Screen::Get().Ring();
    return TRUE;
}

int testing_platform::CountBeeps() {
    return beeps;
}
