#pragma once

#include "vapplication.h"

// The system as it was when the library started, for the choice between functions that not every
// system has.
extern VOSVersionInfo recordedSystem;

// Whether it has what came with Windows 95, and to Windows NT with version 4.
inline bool HasVersion4() {
    return recordedSystem.type == VOSType::Windows95 ||
           (recordedSystem.type == VOSType::WindowsNT && recordedSystem.majorVersion >= 4);
}
