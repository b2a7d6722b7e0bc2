// The printers that the system has, reached through its own programs. Names are in UTF-8.
#pragma once

#include <string>
#include <vector>

namespace platform {

struct SystemPrinters {
    std::vector<std::string> names;
    std::string usual;  // that the person prints on without a choice; empty for none
};
SystemPrinters ListSystemPrinters();

struct PrintJob {
    std::string printer;
    std::string title;
    int copies = 1;
    bool isCollated = false;
    std::string paper;  // "A4" and the like; empty for what the printer has
};

// Hands over a finished document. The file isn't needed afterwards.
bool SendToPrinter(const PrintJob& job, const std::string& path);

}  // namespace platform
