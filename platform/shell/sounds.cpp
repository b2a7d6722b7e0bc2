#include "kernel/error.h"
#include "mmsystem.h"

using platform::Fail;

UINT waveOutGetNumDevs() {
    return 0;
}

UINT midiOutGetNumDevs() {
    return 0;
}

BOOL PlaySound(const char*, HMODULE, DWORD) {
    return Fail(ERROR_NOT_SUPPORTED);
}

DWORD mciSendCommand(UINT, UINT, DWORD_PTR, DWORD_PTR) {
    return MCIERR_INVALID_DEVICE_NAME;
}
