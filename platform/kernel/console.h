#pragma once

namespace platform {

// A new descriptor of the console's input or output, for the caller to close; -1 without a console.
int OpenConsole(bool input);

}  // namespace platform
