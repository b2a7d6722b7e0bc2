#pragma once

#include <string>

#include "windef.h"

namespace platform::odbc {

// Has the person name the file of a database, after a text that tells why; false when they cancel.
// The file is at first what the dialog proposes.
bool AskForFile(HWND owner, const std::string& reason, std::string& file);

}  // namespace platform::odbc
