#include "gdi/metafile.h"

#include <cstring>

#include "gdi/bytes.h"
#include "gdi/calllog.h"
#include "gdi/desktop.h"
#include "kernel/paths.h"
#include "kernel/replacement.h"
#include "kernel/wholefile.h"

namespace platform {
namespace {

// "VMF" and the number of the format, which grows with every call that is added to DrawingCall
// (calls.h). Files with the numbers before it stay readable.
constexpr uint32_t kMagic = 'V' | 'M' << 8 | 'F' << 16;
constexpr uint32_t kFormat = 1;

constexpr double kPerInch = 2540;  // hundredths of a millimetre

// Metafiles may be parts of others, but a damaged file must not use up the stack with them.
constexpr int kDeepest = 100;

double Inches(int from, int to) {
    return (static_cast<double>(to) - from) / kPerInch;
}

// An older metafile was drawn as if a unit of its window were a pixel. Its player's viewport shows
// the whole window, unless the units have a size of their own.
Mapping PlaceOf(const Mapping& window, Mapping player) {
    const SIZE extent = window.windowExtent, pixels = window.viewportExtent;
    player.windowOrigin = {};
    if (extent.cx != pixels.cx || extent.cy != pixels.cy)
        player.windowExtent = player.viewportExtent = {1, 1};
    else if (player.HasFreeExtents() && (extent.cx != 1 || extent.cy != 1))
        player.windowExtent = extent;
    return player;
}

// What the context of a metafile notes down, and where it goes.
class MetafileLog : public CallLog {
public:
    MetafileLog(Ref<Metafile> metafile, std::unique_ptr<Replacement> file)
        : fMetafile(std::move(metafile)), fFile(std::move(file)) {}

    bool IsEnhanced() const { return fMetafile->enhanced; }

    // The finished metafile, of which so much was drawn on; null when its file can't be written.
    Ref<Metafile> Close(const RECT& painted) {
        if (platform::IsEmpty(fMetafile->frame)) {
            const SIZE scale = fMetafile->pixelsPerInch;
            fMetafile->frame = Transform{kPerInch / scale.cx, kPerInch / scale.cy}.Apply(painted);
        }
        fMetafile->calls = GetBytes();
        if (fFile && !(fFile->Write(fMetafile->ToBytes()) && fFile->Finish()))
            return {};
        return fMetafile;
    }

private:
    const Ref<Metafile> fMetafile;
    const std::unique_ptr<Replacement> fFile;
};

}  // namespace

std::string Metafile::ToBytes() const {
    ByteWriter writer;
    writer.Put(kMagic | kFormat << 24);
    writer.Put(enhanced);
    for (LONG value :
         {frame.left, frame.top, frame.right, frame.bottom, pixelsPerInch.cx, pixelsPerInch.cy})
        writer.Put(value);
    writer.Put(description);
    writer.Put(calls);
    return writer.GetBytes();
}

Ref<Metafile> Metafile::FromBytes(std::string_view bytes) {
    ByteReader reader(bytes);
    Ref<Metafile> metafile(new Metafile);
    uint32_t magic;
    reader.Get(magic);
    reader.Get(metafile->enhanced);
    for (LONG* value :
         {&metafile->frame.left, &metafile->frame.top, &metafile->frame.right,
          &metafile->frame.bottom, &metafile->pixelsPerInch.cx, &metafile->pixelsPerInch.cy})
        reader.Get(*value);
    std::string_view description, calls;
    reader.Get(description);
    reader.Get(calls);
    const uint32_t format = magic >> 24;
    if (magic << 8 != kMagic << 8 || !format || format > kFormat || reader.HasFailed())
        return Fail<Ref<Metafile>>(ERROR_INVALID_DATA);
    metafile->description = description;
    metafile->calls = calls;
    return metafile;
}

bool IsOlderMetafile(const DeviceContext& context) {
    const auto* log = dynamic_cast<const MetafileLog*>(context.GetRecording());
    return log && !log->IsEnhanced();
}

bool PlayCalls(DeviceContext& context, const call::Play& play,
               const std::function<void(const DrawingCall&)>& perform) {
    const Metafile& metafile = *play.metafile;
    const double width =
        Inches(metafile.frame.left, metafile.frame.right) * metafile.pixelsPerInch.cx;
    const double height =
        Inches(metafile.frame.top, metafile.frame.bottom) * metafile.pixelsPerInch.cy;
    if (metafile.enhanced && (width <= 0 || height <= 0))
        return true;  // nothing was drawn
    if (context.playbackDepth == kDeepest)
        return Fail<bool>(ERROR_INVALID_DATA);
    ++context.playbackDepth;
    ContextState before = context.state;
    std::vector<ContextState> saved = std::exchange(context.saved, {});
    const Transform playback = context.playback;
    std::optional<Region> clip = std::exchange(context.playbackClip, before.clip);

    if (metafile.enhanced) {
        const RECT place = context.ToDevice().Apply(play.destination);
        Transform& fit = context.playback;
        fit.scaleX = (place.right - place.left) / width;
        fit.scaleY = (place.bottom - place.top) / height;
        fit.shiftX =
            place.left - Inches(0, metafile.frame.left) * metafile.pixelsPerInch.cx * fit.scaleX;
        fit.shiftY =
            place.top - Inches(0, metafile.frame.top) * metafile.pixelsPerInch.cy * fit.scaleY;
        context.state = DeviceContext(context.GetDevice()).state;
        context.state.bitmap = before.bitmap;
        context.state.clip = before.clip;
    }

    const auto place = [&] {
        if (!metafile.enhanced)
            context.playback =
                PlaceOf(context.state.mapping, before.mapping).ToDevice().Then(playback);
    };
    if (!metafile.enhanced)
        context.state.mapping = {.windowOrigin = before.mapping.windowOrigin};
    place();
    const bool isWhole = ReadCalls(metafile.calls, [&](const DrawingCall& call) {
        perform(call);
        place();  // it may have changed the window
    });

    context.state = std::move(before);
    context.saved = std::move(saved);
    context.playback = playback;
    context.playbackClip = std::move(clip);
    --context.playbackDepth;
    return isWhole || Fail<bool>(ERROR_INVALID_DATA);
}

bool call::Play::Perform(DeviceContext& context) const {
    return PlayCalls(context, *this,
                     [&](const DrawingCall& call) { platform::Perform(call, context); });
}

}  // namespace platform

using namespace platform;

template <class Handle>
static Handle HandleOf(const Ref<Metafile>& metafile) {
    return metafile ? static_cast<Handle>(MakeHandle(metafile)) : nullptr;
}

static HDC StartMetafile(Ref<Metafile> metafile, HDC reference, const char* file) {
    const Device* device = &GetScreenDevice();
    if (reference) {
        Ref<DeviceContext> context = FromHandle<DeviceContext>(reference);
        if (!context)
            return nullptr;
        device = &context->GetDevice();
    }
    metafile->pixelsPerInch = device->pixelsPerInch;
    auto written = file ? std::make_unique<Replacement>(HostPath(file)) : nullptr;
    if (written && !written->IsOpen())
        return nullptr;
    Ref<DeviceContext> context = new DeviceContext(*device);
    context->SetRecording(std::make_unique<MetafileLog>(std::move(metafile), std::move(written)));
    return static_cast<HDC>(MakeHandle(context));
}

static Ref<Metafile> CloseMetafile(HDC dc, bool enhanced) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    auto* log = context ? dynamic_cast<MetafileLog*>(context->GetRecording()) : nullptr;
    if (!log || log->IsEnhanced() != enhanced)
        return Fail<Ref<Metafile>>(ERROR_INVALID_HANDLE);
    TakeHandle(dc);
    return log->Close(context->GetPaintedBounds());
}

HDC CreateEnhMetaFile(HDC reference, const char* file, const RECT* frame, const char* description) {
    Ref<Metafile> metafile(new Metafile);
    metafile->enhanced = true;
    if (frame)
        metafile->frame = *frame;
    if (description) {
        const char* picture = description + std::strlen(description) + 1;
        metafile->description.assign(description, picture + std::strlen(picture) + 2);
    }
    return StartMetafile(metafile, reference, file);
}

HENHMETAFILE CloseEnhMetaFile(HDC dc) {
    return HandleOf<HENHMETAFILE>(CloseMetafile(dc, true));
}

HENHMETAFILE GetEnhMetaFile(const char* name) {
    if (!name)
        return Fail<HENHMETAFILE>(ERROR_INVALID_PARAMETER);
    const std::optional<std::string> file = ReadWholeFile(HostPath(name));
    return file ? HandleOf<HENHMETAFILE>(Metafile::FromBytes(*file)) : nullptr;
}

HENHMETAFILE CopyEnhMetaFile(HENHMETAFILE source, const char* file) {
    Ref<Metafile> metafile = FromHandle<Metafile>(source);
    if (!metafile || (file && !WriteWholeFile(HostPath(file), metafile->ToBytes())))
        return nullptr;
    return HandleOf<HENHMETAFILE>(metafile);
}

BOOL DeleteEnhMetaFile(HENHMETAFILE metafile) {
    return FromHandle<Metafile>(metafile) && TakeHandle(metafile);
}

BOOL PlayEnhMetaFile(HDC dc, HENHMETAFILE handle, const RECT* destination) {
    Ref<Metafile> metafile = FromHandle<Metafile>(handle);
    return metafile && destination && Do(dc, call::Play{metafile.Get(), *destination});
}

HDC CreateMetaFile(const char* file) {
    return StartMetafile(new Metafile, nullptr, file);
}

HMETAFILE CloseMetaFile(HDC dc) {
    return HandleOf<HMETAFILE>(CloseMetafile(dc, false));
}

BOOL DeleteMetaFile(HMETAFILE metafile) {
    return FromHandle<Metafile>(metafile) && TakeHandle(metafile);
}

BOOL PlayMetaFile(HDC dc, HMETAFILE handle) {
    Ref<Metafile> metafile = FromHandle<Metafile>(handle);
    return metafile && Do(dc, call::Play{metafile.Get(), {}});
}
