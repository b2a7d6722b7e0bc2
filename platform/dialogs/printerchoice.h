// The printer that the dialogs for printing begin with, and the one that they leave.
#pragma once

#include <string>
#include <vector>

#include "commdlg.h"

namespace platform {

struct PrinterChoice {
    std::string device;
    DEVMODE mode{};
};

// Without a choice of the program it is the first one. That of the program may not be there any
// more.
PrinterChoice ReadPrinter(HGLOBAL mode, HGLOBAL names, const std::vector<std::string>& printers);

// Changes the program's blocks where they are, since it frees them by their handles, and makes
// those that it hasn't got. False without memory.
bool WritePrinter(const PrinterChoice& choice, HGLOBAL& mode, HGLOBAL& names);

// Fills a combo box with the printers and selects the chosen one, if it is there.
void ShowPrinters(HWND list, const std::vector<std::string>& printers, const std::string& chosen);

// What becomes of the pages, in words for the person.

}  // namespace platform
