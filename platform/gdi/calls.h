// Calls as values: what was passed to the platform's drawing functions, in logical coordinates,
// with objects in the place of handles. They refer to their caller's arrays and objects, so they
// last as long as the call does; a recording copies what it keeps.
#pragma once

#include <span>
#include <string_view>
#include <variant>

#include "gdi/rop.h"
#include "gdi/state.h"

namespace platform {

class DeviceContext;

namespace call {

// Changes a field of the state: a mode, a colour, the position, a selected object. It returns the
// previous value.
template <class Value>
struct Set {
    Value State::*field;
    Value value;

    Value Perform(DeviceContext& context) const;
};
template <class Value>
Set(Value State::*, Value) -> Set<Value>;

struct Save {
    int Perform(DeviceContext& context) const;
};

struct Restore {
    int back;  // 1 for the state that was saved last

    bool Perform(DeviceContext& context) const;
};

// Cuts all further drawing to a region, in device coordinates; null lifts that.
struct Clip {
    const Region* region;

    int Perform(DeviceContext& context) const;  // as SelectClipRgn
};

struct SetPixel {
    POINT at;
    COLORREF color;

    COLORREF Perform(DeviceContext& context) const;  // as the function
};

// Fills with a brush; null means the selected one.
struct Fill {
    RECT area;
    const Brush* brush;
    Rop rop;

    bool Perform(DeviceContext& context) const;
};

// A line of text. Options ask for an opaque rectangle, or clip to it.
struct Text {
    POINT position;
    UINT options;
    RECT rectangle;
    std::u16string_view text;
    std::span<const int> distances;  // empty, or one for each character

    bool Perform(DeviceContext& context) const;
};

}  // namespace call

// Every kind of call.
using Call = std::variant<call::Set<int>, call::Set<COLORREF>, call::Set<POINT>, call::Set<Mapping>,
                          call::Set<Selection>, call::Save, call::Restore, call::Clip,
                          call::SetPixel, call::Fill, call::Text>;

}  // namespace platform
