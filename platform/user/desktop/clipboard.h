#pragma once

namespace platform {

// Another program has put its data on the clipboard.
void ClipboardTaken();

}  // namespace platform
