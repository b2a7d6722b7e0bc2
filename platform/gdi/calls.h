// Calls as values: what was passed to the platform's drawing functions, in logical coordinates,
// with objects in the place of handles. They refer to their caller's arrays and objects, so they
// last as long as the call does; a recording copies what it keeps.
#pragma once

#include <span>
#include <string_view>
#include <variant>

#include "gdi/contextstate.h"
#include "gdi/rop.h"

namespace platform {

class DeviceContext;
struct Metafile;

namespace call {

// Changes a field of the state: a mode, a colour, the position, a selected object. It returns the
// previous value.
template <class Value>
struct Set {
    Value ContextState::*field;
    Value value;

    Value Perform(DeviceContext& context) const;
};
template <class Value>
Set(Value ContextState::*, Value) -> Set<Value>;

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

// Lines from point to point, or from the current position, which then moves to the last point.
struct Lines {
    std::span<const POINT> points;
    bool fromPosition;

    bool Perform(DeviceContext& context) const;
};

// The same with curves, each of which has two more points that it only bends towards.
struct Beziers {
    std::span<const POINT> points;
    bool fromPosition;

    bool Perform(DeviceContext& context) const;
};

// `counts` tells how many points belong to each polygon. They are filled as one figure.
struct Polygons {
    std::span<const POINT> points;
    std::span<const int> counts;

    bool Perform(DeviceContext& context) const;
};

// A rectangle whose corners are quarters of an ellipse: a plain one when that has no size, an
// ellipse when it fills the rectangle.
struct RoundRectangle {
    RECT box;
    SIZE corner;

    bool Perform(DeviceContext& context) const;
};

// A part of an ellipse between two directions from its centre.
struct Arc {
    enum Kind : int { kOpen, kFromPosition, kChord, kPie };

    Kind kind;
    RECT box;
    POINT start;
    POINT end;

    bool Perform(DeviceContext& context) const;
};

// Fills a rectangle or a region with a brush; null means the selected one.
struct Fill {
    RECT area;
    const Brush* brush;
    Rop rop;

    bool Perform(DeviceContext& context) const;
};

struct FillRegion {
    const Region* region;
    const Brush* brush;
    Rop rop;

    bool Perform(DeviceContext& context) const;
};

// Copies pixels, stretched to the size of the area. Rectangles whose edges are not in order are
// turned over.
struct Blit {
    RECT to;
    const Surface* source;
    RECT from;  // in pixels of the source
    COLORREF sourceBackground;
    Rop rop;

    bool Perform(DeviceContext& context) const;
};

// Fills around a place: up to a colour, or as far as there is nothing but that colour.
struct FloodFill {
    POINT start;
    COLORREF color;
    bool toBorder;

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

// A metafile. Its frame fills the destination; the older kind has neither.
struct Play {
    const Metafile* metafile;
    RECT destination;

    bool Perform(DeviceContext& context) const;
};

}  // namespace call

// Every kind of call. Metafiles hold their numbers and fields (calllog.h), and documents hold
// metafiles: so those that are here stay as they are, and new ones go to the end. That makes
// another format, whose number is in metafile.cpp.
using DrawingCall =
    std::variant<call::Set<int>, call::Set<COLORREF>, call::Set<POINT>, call::Set<Mapping>,
                 call::Set<Selection>, call::Save, call::Restore, call::Clip, call::SetPixel,
                 call::Lines, call::Beziers, call::Polygons, call::RoundRectangle, call::Arc,
                 call::Fill, call::FillRegion, call::Blit, call::FloodFill, call::Text, call::Play>;

}  // namespace platform
