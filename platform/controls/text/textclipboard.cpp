#include "textclipboard.h"

#include "kernel/blocks.h"
#include "winbase.h"

namespace platform {

bool HasText() {
    return IsClipboardFormatAvailable(CF_TEXT);
}

static void Offer(UINT format, std::string_view text) {
    const HGLOBAL block = format == CF_TEXT ? MakeBlock(std::string(text) + '\0') : MakeBlock(text);
    if (block && !SetClipboardData(format, block))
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
    if (const HGLOBAL block = GetClipboardData(format))
        text = ReadBlock(block).c_str();  // damaged ones may lack their terminator
    CloseClipboard();
    return text;
}

}  // namespace platform
