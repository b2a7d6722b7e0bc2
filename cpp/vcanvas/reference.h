#pragma once

#include <vector>

#include "vbitmap.h"
#include "vbrush.h"
#include "vfont.h"
#include "vgdi/cache.h"
#include "vpalette.h"
#include "vregion.h"
#include "wingdi.h"
#include "winuser.h"

// What copies of a canvas share: the context, and what was selected through any of them.
class VCanvasReference final : public VReferenceObject {
public:
    static constexpr VGDICache::Kind kKind = VGDICache::kCanvas;
    ~VCanvasReference() override { Release(); }

    HDC dc = nullptr;
    bool owns = true;
    HWND window = nullptr;  // that the context was taken from
    bool isPainting = false;
    PAINTSTRUCT paint = {};
    bool automaticReset = true;

    // Remembers what is selected as what to come back to, unless that is known already.
    bool StoreDefaults();

    // Select an object and keep it alive; without a handle, these bring the default back.
    bool SetBrush(const VBrush& brush) { return Select(fSelected.brush, fDefaults.brush, brush); }
    bool SetPen(const VPen& pen) { return Select(fSelected.pen, fDefaults.pen, pen); }
    bool SetFont(const VFont& font) { return Select(fSelected.font, fDefaults.font, font); }
    bool SetBitmap(const VBitmap& bitmap) {
        return Select(fSelected.bitmap, fDefaults.bitmap, bitmap);
    }
    bool SetPalette(const VPalette& palette, bool forceBackground);

    VBrush GetBrush() const { return Get(fSelected.brush, fDefaults.brush); }
    VPen GetPen() const { return Get(fSelected.pen, fDefaults.pen); }
    VFont GetFont() const { return Get(fSelected.font, fDefaults.font); }
    VBitmap GetBitmap() const { return Get(fSelected.bitmap, fDefaults.bitmap); }
    VPalette GetPalette() const { return Get(fSelected.palette, fDefaults.palette); }

    bool SetPolygonFillMode(VPolygonFillMode mode);
    VPolygonFillMode GetPolygonFillMode() const { return fSelected.fillMode; }

    int Save();
    bool Restore(int level);
    bool Reset(bool restoreSaved);

    bool StartDocument(const char* name, const char* output);
    bool StartPage(bool keepState);
    bool EndPage();
    bool EndDocument();
    bool AbortDocument();
    int GetJobID() const { return fJob.id; }
    int GetPageNumber() const { return fJob.page; }

private:
    struct Selected {
        VBrush brush;
        VPen pen;
        VFont font;
        VPalette palette;
        VBitmap bitmap;
        VPolygonFillMode fillMode = WINDING;
    };

    struct Saved : Selected {
        int level;
    };

    // What is being printed.
    struct Job {
        int id = 0;  // 0 for nothing
        int page = 0;
        bool isPageOpen = false;
    };

    struct Defaults {
        HBRUSH brush = nullptr;
        HPEN pen = nullptr;
        HFONT font = nullptr;
        HPALETTE palette = nullptr;
        HBITMAP bitmap = nullptr;
    };

    template <class Wrapper, class Handle>
    bool Select(Wrapper& selected, Handle& standard, const Wrapper& wanted) {
        if (!dc)
            return false;
        if (!wanted.GetHandle())
            return Deselect(selected, standard);
        const HGDIOBJ previous = ::SelectObject(dc, wanted.GetHandle());
        if (!standard)
            standard = static_cast<Handle>(previous);
        selected = wanted;
        return true;
    }

    // The object leaves the context before it is let go.
    template <class Wrapper, class Handle>
    bool Deselect(Wrapper& selected, Handle standard) {
        if (dc && standard)
            ::SelectObject(dc, standard);
        selected.Clear();
        return true;
    }

    template <class Wrapper, class Handle>
    static Wrapper Get(const Wrapper& selected, Handle standard) {
        return selected.GetHandle() ? selected : Wrapper(standard, false);
    }

    bool ResetPalette();
    void Release();
    void GiveBack();
    void DeleteSelf() override;

    Selected fSelected;
    Defaults fDefaults;
    std::vector<Saved> fSaved;  // the latest at the end
    Job fJob;
};
