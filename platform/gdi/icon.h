#pragma once

#include <functional>
#include <mutex>

#include "gdi/dc.h"

namespace platform {

// An icon or a cursor; both can be used in the place of the other.
class Icon : public Object {
public:
    static constexpr Kind kKind = Kind::Icon;

    struct Description {
        bool isCursor = false;
        POINT hotSpot{};
        Surface mask;     // white where what lies under the icon shows through, or is inverted if
        Surface picture;  // the picture isn't black there; both have the same size
        int depth = 1;    // of the picture
    };
    explicit Icon(Description description) : Object(kKind), fDescription(std::move(description)) {}

    const Description& GetDescription() const { return fDescription; }
    SIZE GetSize() const { return {fDescription.mask.GetWidth(), fDescription.mask.GetHeight()}; }

    // Stretched to a rectangle. Flags ask for the mask, the picture or both.
    bool Draw(DeviceContext& context, const RECT& place, UINT flags) const;

    // The same icon with as many pixels as surfaces have whose scale is above 1 (surface.h); null
    // when there is none. It is made when it is first asked for, since programs load icons before
    // they need the screen: of a larger picture, if makeFiner has one.
    const Icon* GetFiner(int scale) const;
    std::function<Ref<Icon>(int scale)> makeFiner;

    // Those that belong to the system or a module survive DestroyIcon.
    bool isPermanent = false;

private:
    const Description fDescription;
    mutable std::once_flag fIsAsked;
    mutable Ref<Icon> fFiner;
};

// The same icon in another size. A smaller one has the average of the colours that it leaves out,
// unless it is black and white.
Icon::Description Resized(const Icon::Description& icon, SIZE size);

}  // namespace platform
