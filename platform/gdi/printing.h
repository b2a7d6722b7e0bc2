#pragma once

#include <string>
#include <vector>

#include "wingdi.h"

namespace platform {

// A context of the printer, as CreateDC is asked for it.
HDC OpenPrinter(const char* driver, const char* device, const char* output, const DEVMODE* mode);

// The devices that one can be opened for, the usual one first: that whose documents stay files, and
// those of the system, which also make copies.
constexpr char kFilePrinter[] = "PDF";
std::vector<std::string> ListPrinters();

// What can be printed on, the usual one first. Sizes are in tenths of a millimetre.
struct Paper {
    SHORT number;  // DMPAPER_
    const char* name;
    SIZE size;
};
std::vector<Paper> ListPapers();

// The size of a page with these settings, in its orientation.
SIZE GetPaperSize(const DEVMODE* mode);

}  // namespace platform
