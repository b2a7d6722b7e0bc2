#include "kernel/error.h"
#include "testing.h"

using platform::Fail;

BOOL GetVersionEx(OSVERSIONINFO* info) {
    if (!info || info->dwOSVersionInfoSize < sizeof *info)
        return Fail(ERROR_INSUFFICIENT_BUFFER);
    const testing_platform::System& system = testing_platform::GetSystem();
    *info = {};
    info->dwOSVersionInfoSize = sizeof *info;
    info->dwMajorVersion = system.majorVersion;
    info->dwMinorVersion = system.minorVersion;
    info->dwBuildNumber = 1381;
    info->dwPlatformId = system.platform;
    return TRUE;
}
