// What goes along with an object that is copied or dragged, for another container of this library:
// where it was, how it was held, and its settings.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "volecontainer/objectlist.h"

struct Placement {
    POINT position{};  // in the form's client area
    POINT grab{};      // where in the object the drag began
    SIZE size{};
    FORMATETC format{0, nullptr, DVASPECT_CONTENT, -1, TYMED_NULL};
    ObjectKind kind = ObjectKind::None;
    unsigned int flags = kDefaultFlags;
};

// The clipboard format "VOLEDIHClipFormat".
CLIPFORMAT GetPlacementFormat();

std::string WritePlacement(const Placement& placement);

// Nothing for bytes that aren't sound.
std::optional<Placement> ReadPlacement(std::string_view bytes);
