/*
 * Turns a Placement into 13 words of 32 bits and back, so that it can travel under a registered
 * clipboard format. WritePlacement lays the fields out in a fixed order, and ReadPlacement relies
 * on the same indexes, so both must change together. Reading checks length, ranges, aspect, kind
 * and flags before it builds anything.
 */
#include "volecontainer/placement.h"

#include <cstring>

#include "winuser.h"

// The format's 52 bytes: 13 numbers of 32 bits, of which some belong to a format that has pointers
// in memory.
using Words = uint32_t[13];

CLIPFORMAT GetPlacementFormat() {
    static const auto format =
        static_cast<CLIPFORMAT>(::RegisterClipboardFormat("VOLEDIHClipFormat"));
    return format;
}

std::string WritePlacement(const Placement& placement) {
    const auto word = [](auto value) { return static_cast<uint32_t>(value); };
    const FORMATETC& format = placement.format;
    // The zero stands where a FORMATETC has its pointer ptd, which would mean nothing in another
    // process. Negative coordinates wrap: -5 is written as 0xFFFFFFFB, and the cast to int in
    // ReadPlacement makes it -5 again.
    const Words words = {word(placement.position.x),
                         word(placement.position.y),
                         word(placement.grab.x),
                         word(placement.grab.y),
                         word(placement.size.cx),
                         word(placement.size.cy),
                         word(format.cfFormat),
                         0,
                         word(format.dwAspect),
                         word(format.lindex),
                         word(format.tymed),
                         word(placement.kind),
                         word(placement.flags & ~kInDialogUnits)};
    return {reinterpret_cast<const char*>(words), sizeof words};
}

// Other programs may have written it. Numbers of registered formats differ from process to process.
std::optional<Placement> ReadPlacement(std::string_view bytes) {
    constexpr int kFarthest = 0x7FFF;  // as far as windows reach
    Words words;
    if (bytes.size() < sizeof words)
        return std::nullopt;
    std::memcpy(words, bytes.data(), sizeof words);
    const auto number = [&](int i) { return static_cast<int>(words[i]); };
    // Words 0 to 3 are coordinates and may be negative, words 4 and 5 are a size and may not:
    // 0xFFFFFFFF passes as a position of -1 but is refused as a width.
    for (int i = 0; i < 6; ++i)
        if (number(i) > kFarthest || number(i) < (i < 4 ? -kFarthest : 0))
            return std::nullopt;
    const DWORD aspect = words[8];
    const auto kind = static_cast<ObjectKind>(words[11]);
    if ((aspect != DVASPECT_CONTENT && aspect != DVASPECT_ICON) || kind < ObjectKind::Picture ||
        kind > ObjectKind::LinkFromData || words[12] & ~kAllFlags)
        return std::nullopt;
    // Clipboard format, lindex and tymed keep their defaults, whatever the bytes say.
    Placement placement;
    placement.position = {number(0), number(1)};
    placement.grab = {number(2), number(3)};
    placement.size = {number(4), number(5)};
    placement.format.dwAspect = aspect;
    placement.kind = kind;
    placement.flags = words[12] & ~kInDialogUnits;
    return placement;
}
