#include "gdi/dc.h"

namespace platform {

int call::Clip::Perform(DeviceContext& context) const {
    std::optional<Region>& clip = context.state.clip;
    if (region)
        clip = context.playback.Apply(*region);
    else
        clip.reset();
    if (context.playbackClip)
        clip = clip ? * clip &= *context.playbackClip : *context.playbackClip;
    return clip ? clip->GetComplexity() : SIMPLEREGION;
}

}  // namespace platform

using namespace platform;

int SelectClipRgn(HDC dc, HRGN handle) {
    if (!handle)
        return Do(dc, call::Clip{nullptr}, int{ERROR});
    Ref<RegionObject> object = FromHandle<RegionObject>(handle);
    return object ? Do(dc, call::Clip{&object->region}, int{ERROR}) : ERROR;
}

int GetClipBox(HDC dc, RECT* box) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return ERROR;
    const Region visible = context->GetVisibleRegion();
    *box = context->ToDevice().Inverted().Apply(visible.GetBounds());
    return visible.GetComplexity();
}
