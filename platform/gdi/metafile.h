#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "gdi/dc.h"

namespace platform {

// Calls on a context that can be played on others. It doesn't change once it is made.
struct Metafile : Object {
    static constexpr Kind kKind = Kind::Metafile;
    Metafile() : Object(kKind) {}

    // What files hold of it, and back; null for anything else.
    std::string ToBytes() const;
    static Ref<Metafile> FromBytes(std::string_view bytes);

    // The enhanced kind fills whatever rectangle it is played into with its frame. The older kind
    // has no frame: it is played in the coordinates that its player has set up.
    bool enhanced = false;
    RECT frame{};  // in hundredths of a millimetre
    SIZE pixelsPerInch{};
    std::string description;
    std::string calls;  // as calllog.h writes them
};

// Whether a context records one of the older kind.
bool IsOlderMetafile(const DeviceContext& context);

// Hands a metafile's calls to `perform`, with the context made ready for them, and afterwards as it
// was.
bool PlayCalls(DeviceContext& context, const call::Play& play,
               const std::function<void(const DrawingCall&)>& perform);

}  // namespace platform
