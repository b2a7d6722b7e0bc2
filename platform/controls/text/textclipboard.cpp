#include "textclipboard.h"

#include <cstring>

#include "winbase.h"

namespace platform {

bool HasText() {
    return IsClipboardFormatAvailable(CF_TEXT);
}

static void Offer(UINT format, std::string_view text) {
    const HGLOBAL block = GlobalAlloc(GHND, text.size() + (format == CF_TEXT));
    if (!block)
        return;
    text.copy(static_cast<char*>(GlobalLock(block)), text.size());
    GlobalUnlock(block);
    if (!SetClipboardData(format, block))
        GlobalFree(block);
}

void CopyText(HWND owner, std::string_view text, UINT otherFormat, std::string_view other) {
    if (!OpenClipboard(owner))
        return;
    EmptyClipboard();
    Offer(CF_TEXT, text);
    if (otherFormat)
        Offer(otherFormat, other);
    CloseClipboard();
}

std::optional<std::string> PasteText(HWND owner, UINT format) {
    if (!OpenClipboard(owner))
        return {};
    std::optional<std::string> text;
    if (const HGLOBAL block = GetClipboardData(format)) {
        // Damaged blocks may lack their terminator.
        auto* start = static_cast<const char*>(GlobalLock(block));
        text.emplace(start, strnlen(start, GlobalSize(block)));
        GlobalUnlock(block);
    }
    CloseClipboard();
    return text;
}

}  // namespace platform
