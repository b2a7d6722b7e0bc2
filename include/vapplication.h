// The application, and the system that it runs on.
#pragma once

#include "vforward.h"

#pragma GCC visibility push(default)

enum class VOSType { Unknown, WindowsNT, Windows95, Win32s };

struct VOSVersionInfo {
    VOSType type = VOSType::Unknown;
    unsigned int majorVersion = 0;
    unsigned int minorVersion = 0;
    unsigned int buildNumber = 0;
    char servicePack[128] = "";
};

class VApplication {
public:
    // The kind of system. With a record the system is asked anew and the record filled in.
    static VOSType OSType(VOSVersionInfo* info = nullptr);

    // The program, and this library.
    static const VModule& GetExecutableModule();
    static const VModule& GetLibraryModule();
};

#pragma GCC visibility pop
