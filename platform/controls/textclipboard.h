// Text on the clipboard, for controls.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "winuser.h"

namespace platform {

bool HasText();
void CopyText(HWND owner, std::string_view text);

// Nothing when there is no text, or one that the code page can't hold.
std::optional<std::string> PasteText(HWND owner);

}  // namespace platform
