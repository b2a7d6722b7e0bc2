// Image lists: pictures of one size, which controls show beside their items, and which follow the
// pointer while something is dragged.
//
//     VImageList icons(16, 16, ILC_MASK, 0, 10);
//     const int folder = icons.Add(VBitmap(VResourceID("FOLDER")), VColorValue::Magenta);
//     icons.Draw(folder, canvas, VPoint(4, 4), ILD_SELECTED);
#pragma once

#include <concepts>

#include "vbitmap.h"
#include "vforward.h"
#include "vvalues.h"

#pragma GCC visibility push(default)

class VImageListReference;

using VILDrawingStyle = unsigned int;  // ILD_ flags of the system

// Where an image lies in the bitmaps that hold all images of a list. Those belong to the list, and
// last until it changes.
struct VImageInformation {
    VBitmap image;
    VBitmap mask;
    VRect rect;
};

// Copies share the list. Each Create replaces what it was. Images are known by their numbers from 0
// on; what adds some returns the number of the first one, or -1. Without a list, the operations
// answer -1, false or 0.
class VImageList : public VObject {
    VCLASS(VImageList, VObject)
public:
    VImageList() = default;
    // An owned list is destroyed with the last copy.
    explicit VImageList(HIMAGELIST handle, bool owns = true) { Create(handle, owns); }
    // With ILC_ flags of the system: ILC_MASK for images with transparent parts.
    VImageList(int width, int height, unsigned long flags, int initial, int grow) {
        Create(width, height, flags, initial, grow);
    }
    // The images of a bitmap resource, from the program when there is no module. They are
    // transparent where they have the mask's colour.
    VImageList(const VResourceID& id, int width, int grow, const VColor& mask,
               HINSTANCE module = nullptr) {
        Create(id, width, grow, mask, module);
    }
    // A duplicate has the same images, but neither the background colour nor the overlays.
    VImageList(const VImageList& other, bool duplicate = false) : VObject(other) {
        Create(other, duplicate);
    }
    ~VImageList() override { Take(nullptr); }
    VImageList& operator=(const VImageList& other) {
        Create(other, false);
        return *this;
    }

    // True even if the system could not make the list; GetHandle tells.
    bool Create(HIMAGELIST handle, bool owns);
    bool Create(int width, int height, unsigned long flags, int initial, int grow);
    bool Create(const VResourceID& id, int width, int grow, const VColor& mask, HINSTANCE module);
    bool Create(const VImageList& other, bool duplicate);

    // Decides whether the last copy destroys the list, whoever owned it before.
    bool Clear(bool destroy);

    HIMAGELIST GetHandle() const;
    bool operator==(const VImageList& other) const { return GetHandle() == other.GetHandle(); }

    // A bitmap holds as many images as lie side by side in it. They are transparent where the mask
    // is white, or where they have a colour.
    int Add(const VBitmap& image, const VBitmap& mask = VBitmap::GetNullBitmap());
    int Add(const VBitmap& image, const VColor& mask);
    int Add(const VIcon& icon);
    int AddBitmap(const VBitmap& image, const VBitmap& mask = VBitmap::GetNullBitmap()) {
        return Add(image, mask);
    }
    int AddMaskedBitmap(const VBitmap& image, const VColor& mask) { return Add(image, mask); }
    int AddIcon(const VIcon& icon) { return Add(icon); }

    bool Replace(int index, const VBitmap& image, const VBitmap& mask);
    bool Replace(int index, const VIcon& icon);
    bool Delete(int index);
    bool DeleteAll();

    // Makes an image one of the overlays 1 to 4, which others can be drawn with.
    bool Overlay(int image, int overlay);

    // A new list with a single image: the first one, with the second over it at a distance.
    VImageList Merge(const VImageList& first, int firstIndex, const VImageList& second,
                     int secondIndex, int dx, int dy) const;

    int GetCount() const;
    int GetWidth() const { return GetSize().width; }
    int GetHeight() const { return GetSize().height; }
    // These remove all images.
    bool SetWidth(int width);
    bool SetHeight(int height);

    // What shows where images are transparent: a colour, or what is there already when its value is
    // 0xFFFFFFFF. Setting also answers false when there was no colour before.
    VColor GetBackColor() const;
    bool SetBackColor(const VColor& color);

    VIcon ExtractIcon(int index, VILDrawingStyle style) const;
    bool ExtractImageInformation(int index, VImageInformation* information) const;

    bool Draw(int index, const VCanvas& canvas, const VPoint& point, VILDrawingStyle style) const;
    // Draws only a part of that size, over a colour, and mixed with another one if the style asks
    // for that.
    bool Draw(int index, const VCanvas& canvas, const VPoint& point, const VSize& size,
              const VColor& back, const VColor& fore, VILDrawingStyle style) const;

    // Drags an image, whose hot spot, the upper left corner when null, follows the pointer. One can
    // be dragged at a time. It shows between DragEnter and DragLeave, over a window or, without
    // one, the whole screen. Points count from the screen's corner or from that of the window's
    // contents; null is where the pointer is.
    bool BeginDrag(int index, const VPoint* hotSpot = nullptr) const;
    bool DragEnter(HWND window, const VPoint* point, bool screen) const;
    bool DragMove(const VPoint* point, bool screen) const;
    // Hides the image before something is painted under it, and shows it again.
    bool DragShow(bool show) const;
    bool DragLeave(HWND window) const;  // null for the one that was entered
    // The same for windows of the library.
    template <class Window>
    requires std::convertible_to<Window*, const VWindow*>
    bool DragEnter(Window* window, const VPoint* point, bool screen) const {
        return DragEnter(window ? window->GetHandle() : nullptr, point, screen);
    }
    template <class Window>
    requires std::convertible_to<Window*, const VWindow*>
    bool DragLeave(Window* window) const {
        return DragLeave(window ? window->GetHandle() : nullptr);
    }
    bool EndDrag() const;

    // The image that is dragged, whichever list it came from.
    VImageList GetDragImageList() const;
    VPoint GetDragPosition() const;
    VPoint GetDragOffset() const;

private:
    VSize GetSize() const;
    bool Take(VImageListReference* reference);
    bool Take(HIMAGELIST handle, bool owns, unsigned int flags, int grow);

    VImageListReference* fReference = nullptr;
};

#pragma GCC visibility pop
