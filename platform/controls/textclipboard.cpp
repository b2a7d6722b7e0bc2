#include "controls/textclipboard.h"

#include <cstring>

#include "winbase.h"

namespace platform {

bool HasText() {
    return IsClipboardFormatAvailable(CF_TEXT);
}

void CopyText(HWND owner, std::string_view text) {
    if (!OpenClipboard(owner))
        return;
    EmptyClipboard();
    if (const HGLOBAL block = GlobalAlloc(GHND, text.size() + 1)) {
        text.copy(static_cast<char*>(GlobalLock(block)), text.size());
        GlobalUnlock(block);
        if (!SetClipboardData(CF_TEXT, block))
            GlobalFree(block);
    }
    CloseClipboard();
}

std::optional<std::string> PasteText(HWND owner) {
    if (!OpenClipboard(owner))
        return {};
    std::optional<std::string> text;
    if (const HGLOBAL block = GetClipboardData(CF_TEXT)) {
        // Damaged blocks may lack their terminator.
        auto* start = static_cast<const char*>(GlobalLock(block));
        text.emplace(start, strnlen(start, GlobalSize(block)));
        GlobalUnlock(block);
    }
    CloseClipboard();
    return text;
}

}  // namespace platform
