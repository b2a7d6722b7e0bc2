#pragma once

#include <string>

#include "odbc/connecttext.h"
#include "windef.h"

namespace platform::odbc {

// Has the person name the file of a database, after a text that tells why; false when they cancel.
// The file is at first what the dialog proposes.
bool AskForFile(HWND owner, const std::string& reason, std::string& file);

// The same for the name and the password that a server wants.
bool AskForLogin(HWND owner, const std::string& reason, ConnectText& items);

}  // namespace platform::odbc
