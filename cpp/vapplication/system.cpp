#include "vapplication/system.h"

#include <cstring>

#include "vapplication/startorder.h"
#include "winbase.h"

static VOSVersionInfo AskSystem() {
    OSVERSIONINFO version = {};
    version.dwOSVersionInfoSize = sizeof version;
    ::GetVersionEx(&version);
    VOSVersionInfo info;
    info.type = version.dwPlatformId == VER_PLATFORM_WIN32_NT ? VOSType::WindowsNT
                : version.dwPlatformId == VER_PLATFORM_WIN32s ? VOSType::Win32s
                                                              : VOSType::Windows95;
    info.majorVersion = version.dwMajorVersion;
    info.minorVersion = version.dwMinorVersion;
    info.buildNumber = version.dwBuildNumber;
    std::strcpy(info.servicePack, version.szCSDVersion);
    return info;
}

[[gnu::init_priority(kSystemStart)]] VOSVersionInfo recordedSystem = AskSystem();

VOSType VApplication::OSType(VOSVersionInfo* info) {
    if (!info && recordedSystem.type != VOSType::Unknown)
        return recordedSystem.type;
    VOSVersionInfo asked = AskSystem();
    if (info)
        *info = asked;
    return asked.type;
}
