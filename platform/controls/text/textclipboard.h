// Text on the clipboard, for controls.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "winuser.h"

namespace platform {

bool HasText();

// The same text may be offered in another format, too.
void CopyText(HWND owner, std::string_view text, UINT otherFormat = 0, std::string_view other = {});

// Nothing when there is no text, or one that the code page can't hold.
std::optional<std::string> PasteText(HWND owner, UINT format = CF_TEXT);

}  // namespace platform
