#include "vcanvas/reference.h"

#include "vapplication/system.h"

bool VCanvasReference::StoreDefaults() {
    if (!dc || !System::DescribesObjects())
        return false;
    if (fDefaults.brush)
        return true;
    fDefaults = {static_cast<HBRUSH>(::GetCurrentObject(dc, OBJ_BRUSH)),
                 static_cast<HPEN>(::GetCurrentObject(dc, OBJ_PEN)),
                 static_cast<HFONT>(::GetCurrentObject(dc, OBJ_FONT)),
                 static_cast<HPALETTE>(::GetCurrentObject(dc, OBJ_PAL)),
                 static_cast<HBITMAP>(::GetCurrentObject(dc, OBJ_BITMAP))};
    fSelected.fillMode = ::GetPolyFillMode(dc);
    return true;
}

bool VCanvasReference::SetPalette(const VPalette& palette, bool forceBackground) {
    if (!dc)
        return false;
    if (!palette.GetHandle())
        return ResetPalette();
    const HPALETTE previous = ::SelectPalette(dc, palette.GetHandle(), forceBackground);
    if (!fDefaults.palette)
        fDefaults.palette = previous;
    fSelected.palette = palette;
    return true;
}

bool VCanvasReference::ResetPalette() {
    if (dc && fDefaults.palette)
        ::SelectPalette(dc, fDefaults.palette, false);
    fSelected.palette.Clear();
    return true;
}

bool VCanvasReference::SetPolygonFillMode(VPolygonFillMode mode) {
    fSelected.fillMode = mode;
    return dc && ::SetPolyFillMode(dc, mode);
}

int VCanvasReference::Save() {
    const int level = dc ? ::SaveDC(dc) : 0;
    if (level)
        fSaved.push_back({fSelected, level});
    return level;
}

// A negative level counts from the latest state, and means the first one when there are fewer. A
// positive one may lie between those saved here, since others can save the context's state, too.
bool VCanvasReference::Restore(int level) {
    if (!dc || !level || fSaved.empty() || level > fSaved.back().level)
        return false;
    size_t index = fSaved.size();
    do
        index--;
    while (index && (level < 0 ? fSaved.size() - index < -static_cast<size_t>(level)
                               : level <= fSaved[index - 1].level));
    const bool isRestored = ::RestoreDC(dc, level);
    fSelected = std::move(fSaved[index]);
    fSaved.resize(index);
    return isRestored;
}

bool VCanvasReference::Reset(bool restoreSaved) {
    if (restoreSaved && !fSaved.empty()) {
        if (dc)
            ::RestoreDC(dc, fSaved.front().level);
        fSelected.fillMode = fSaved.front().fillMode;
        fSaved.clear();
    }
    Deselect(fSelected.brush, fDefaults.brush);
    ResetPalette();
    Deselect(fSelected.pen, fDefaults.pen);
    Deselect(fSelected.font, fDefaults.font);
    return Deselect(fSelected.bitmap, fDefaults.bitmap);
}

void VCanvasReference::Release() {
    if (fJob.id)
        EndDocument();
    if (automaticReset)
        Reset(true);
    if (dc && owns)
        GiveBack();
    dc = nullptr;
    window = nullptr;
    isPainting = false;
    owns = automaticReset = true;
    fSelected = {};
    fDefaults = {};
    fSaved.clear();
}

void VCanvasReference::GiveBack() {
    if (isPainting)
        ::EndPaint(window, &paint);
    else if (window)
        ::ReleaseDC(window, dc);
    else
        ::DeleteDC(dc);
}

void VCanvasReference::DeleteSelf() {
    Release();
    VGDICache::Store(kKind, this);
}
