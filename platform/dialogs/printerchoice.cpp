#include "dialogs/printerchoice.h"

#include <algorithm>
#include <cstring>

#include "gdi/printing.h"
#include "kernel/blocks.h"
#include "winbase.h"
#include "winctl.h"

namespace platform {
namespace {

constexpr char kDriver[] = "WINSPOOL";

// The block keeps its handle, and what it has behind the bytes.
bool Reserve(HGLOBAL& block, size_t size) {
    if (!block)
        block = GlobalAlloc(GHND, size);
    return block && (GlobalSize(block) >= size ||
                     GlobalReAlloc(block, size, GMEM_MOVEABLE | GMEM_ZEROINIT) == block);
}

bool WriteBlock(HGLOBAL block, const std::string& bytes) {
    auto* data = static_cast<char*>(GlobalLock(block));
    if (!data)
        return false;
    bytes.copy(data, bytes.size());
    GlobalUnlock(block);
    return true;
}

}  // namespace

PrinterChoice ReadPrinter(HGLOBAL mode, HGLOBAL names, const std::vector<std::string>& printers) {
    PrinterChoice choice;
    const std::string settings = ReadBlock(mode), texts = ReadBlock(names);
    std::memcpy(&choice.mode, settings.data(), std::min(settings.size(), sizeof choice.mode));
    DEVNAMES places{};
    if (texts.size() >= sizeof places)
        std::memcpy(&places, texts.data(), sizeof places);
    if (places.wDeviceOffset && places.wDeviceOffset < texts.size())
        choice.device = texts.substr(places.wDeviceOffset).c_str();
    if (choice.device.empty())
        choice.device = printers[0];
    return choice;
}

bool WritePrinter(const PrinterChoice& choice, HGLOBAL& mode, HGLOBAL& names) {
    DEVMODE settings = choice.mode;
    settings.dmSize = sizeof settings;
    std::ranges::fill(settings.dmDeviceName, BYTE{0});
    std::copy_n(choice.device.begin(),
                std::min(choice.device.size(), sizeof settings.dmDeviceName - 1),
                settings.dmDeviceName);
    DEVNAMES places{};
    places.wDriverOffset = sizeof places;
    places.wDeviceOffset = sizeof places + sizeof kDriver;
    places.wOutputOffset = static_cast<WORD>(places.wDeviceOffset + choice.device.size() + 1);
    std::string texts(reinterpret_cast<const char*>(&places), sizeof places);
    texts.append(kDriver, sizeof kDriver);
    texts.append(choice.device).append(2, '\0');  // the printer decides where its output goes
    return Reserve(mode, sizeof settings) && Reserve(names, texts.size()) &&
           WriteBlock(mode, {reinterpret_cast<const char*>(&settings), sizeof settings}) &&
           WriteBlock(names, texts);
}

void ShowPrinters(HWND list, const std::vector<std::string>& printers, const std::string& chosen) {
    for (const std::string& printer : printers)
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(printer.c_str()));
    SendMessage(list, CB_SETCURSEL, std::ranges::find(printers, chosen) - printers.begin(), 0);
}

}  // namespace platform
