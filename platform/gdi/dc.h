// Device contexts. Drawing has two levels:
//
// The upper one takes calls as they were made. The platform's functions look up the handles that
// they are given, make a value of the call (calls.h) and pass it to DeviceContext::Do. That is the
// one way into a context, so a recording that is attached there sees everything: metafiles and
// printed pages are such recordings. Playing one passes its calls to Do of another context, under a
// transform that leads from the recording's device coordinates to that context's.
//
// The lower one starts in the calls' Perform, which works out device coordinates and draws through
// the Painters (painter.h) that DeviceContext::Paint provides: one for each surface that shows a
// part of the picture.
//
// A new call is a struct with a Perform in calls.h, listed in DrawingCall there, and a platform
// function that reads
//
//     BOOL RoundRect(HDC dc, int left, int top, int right, int bottom, int width, int height) {
//         return Do(dc, call::RoundRectangle{{left, top, right, bottom}, {width, height}});
//     }
#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "gdi/calls.h"
#include "gdi/font.h"
#include "gdi/painter.h"
#include "gdi/path.h"

namespace platform {

// What GetDeviceCaps tells about a device.
struct Device {
    int technology = DT_RASDISPLAY;
    SIZE pixels{};
    SIZE pixelsPerInch{};
    SIZE paper{};         // in pixels, with the part that can't be printed on
    POINT paperOrigin{};  // of the printable part
    int fineness = 1;     // of its surfaces (surface.h)
};

// Where a context draws when that isn't a bitmap: the screen or a window. It is asked at every
// call, since what shows of a window changes all the time.
class DrawingTarget {
public:
    virtual ~DrawingTarget() = default;

    // Calls paint for each surface that shows a part of the area, and keeps it in place meanwhile.
    virtual void Paint(const RECT& area, const Region* clip,
                       const std::function<void(Painter&)>& paint) = 0;

    // All that shows at the moment, in device coordinates.
    virtual Region GetVisibleRegion() = 0;

    // Devices such as printers draw lines and shapes themselves, with the context's pen and, when
    // they are filled, its brush. For all others their pixels are painted.
    virtual bool DrawsFigures() const { return false; }
    virtual void Draw(Path, bool /*filled*/) {}

    // The screen shows outlines above everything, and takes away those that are there. Elsewhere
    // they are drawn like all else, and this is false.
    virtual bool ToggleOutline(const RECT&) { return false; }
};

// Takes the calls on a context as they are made.
class Recording {
public:
    virtual ~Recording() = default;
    virtual void Add(const DrawingCall& call) = 0;
};

class DeviceContext : public Object {
public:
    static constexpr Kind kKind = Kind::DeviceContext;

    // A context with the default objects selected. Without a target it only remembers and measures,
    // as information contexts and those of recordings do.
    explicit DeviceContext(const Device& device, std::unique_ptr<DrawingTarget> target = {});

    const Device& GetDevice() const { return fDevice; }

    // From now on every call goes to the recording, which the context owns; null ends that. Returns
    // the recording so far.
    std::unique_ptr<Recording> SetRecording(std::unique_ptr<Recording> recording) {
        return std::exchange(fRecording, std::move(recording));
    }

    Recording* GetRecording() const { return fRecording.get(); }

    // Performs a call and has it recorded.
    template <class AnyCall>
    auto Do(const AnyCall& call) {
        auto result = call.Perform(*this);
        if (fRecording)
            fRecording->Add(call);
        return result;
    }

    // Lets paint(Painter&) draw within an area of the device: once for each surface that shows a
    // part of it, and not at all on a recording. False when the context can't be drawn on.
    template <class PaintPart>
    bool Paint(const RECT& area, PaintPart paint);

    // Whether figures go to Draw instead.
    bool DrawsFigures() const {
        return !fRecording && fTarget && fTarget->DrawsFigures() && state.mixMode == R2_COPYPEN;
    }
    bool Draw(Path path, bool filled) {
        fTarget->Draw(path, filled);
        return true;
    }

    bool ToggleOutline(const RECT& outline) {
        return !fRecording && fTarget && fTarget->ToggleOutline(ToDevice().Apply(outline));
    }

    // A copy of what an area of the device shows, which is cut to what there is; empty when there
    // is nothing to read.
    Surface Read(RECT& area) const;

    // How many pixels there are in each direction for one of the device's (surface.h).
    int GetFineness() const {
        if (auto* bitmap = static_cast<const Bitmap*>(state.bitmap.object.Get()))
            return bitmap->surface.GetScale();
        return fTarget ? fDevice.fineness : 1;
    }

    // Where drawing shows at the moment.
    Region GetVisibleRegion() const;

    // The smallest rectangle around all that was drawn while a recording was attached.
    const RECT& GetPaintedBounds() const { return fPainted; }

    // From logical to device coordinates.
    Transform ToDevice() const { return state.mapping.ToDevice().Then(playback); }

    const Pen& GetPen() const { return static_cast<const Pen&>(*state.pen.object); }
    const Brush& GetBrush() const { return static_cast<const Brush&>(*state.brush.object); }
    const Font& GetFont() const { return static_cast<const Font&>(*state.font.object); }
    Ink InkOf(const Brush& brush) const;

    // For the calls' Perform; everybody else changes it through Do.
    ContextState state;
    std::vector<ContextState> saved;

    // While a recording is played: from its device coordinates to this context's, and the region
    // that its own clip regions stay within.
    Transform playback;
    std::optional<Region> playbackClip;
    int playbackDepth = 0;  // how many recordings are being played, each within the one before

private:
    const Device& fDevice;
    std::unique_ptr<DrawingTarget> fTarget;
    std::unique_ptr<Recording> fRecording;
    RECT fPainted{};
};

template <class PaintPart>
bool DeviceContext::Paint(const RECT& area, PaintPart paint) {
    if (fRecording) {
        RECT visible = state.clip ? Intersection(area, state.clip->GetBounds()) : area;
        fPainted = Union(fPainted, visible);
        return true;
    }
    const Region* clip = state.clip ? &*state.clip : nullptr;
    if (state.bitmap.object) {
        auto& bitmap = static_cast<Bitmap&>(*state.bitmap.object);
        Painter painter(bitmap.surface, {}, bitmap.area, clip);
        paint(painter);
        return true;
    }
    if (!fTarget)
        return Fail(ERROR_INVALID_HANDLE);
    fTarget->Paint(area, clip, std::ref(paint));
    return true;
}

// A context that draws on the bitmap selected into it, at first a monochrome one of one pixel.
Ref<DeviceContext> MakeMemoryContext(const Device& device);

// Looks up a context and lets it do a call. Without one the result is `failure`, with
// ERROR_INVALID_HANDLE.
template <class AnyCall,
          class Result = decltype(std::declval<AnyCall>().Perform(std::declval<DeviceContext&>()))>
Result Do(HDC handle, const AnyCall& call, Result failure = {}) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(handle);
    return context ? context->Do(call) : failure;
}

}  // namespace platform
