#pragma once

namespace platform {

// From now on the layer hears what the person and the desktop do.
void ListenToScreen();

}  // namespace platform
