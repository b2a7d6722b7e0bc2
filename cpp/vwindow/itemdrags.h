// Dragging of what lies in a window.
#pragma once

#include "vdragdrop.h"
#include "vwindow.h"

// Lets the person drag from a window, as far as it or a window around it wants that: all of it, or
// an item that the drag's state then names.
bool DragFrom(VWindow& window, unsigned long button, long item = 0);

// Takes the dragged image away while what lies under it is painted anew.
class WithoutDragImage {
public:
    explicit WithoutDragImage(const VDragEventData& data) : fImage(data.image) {
        fImage.DragLeave(nullptr);
    }
    ~WithoutDragImage() { fImage.DragEnter(nullptr, nullptr, true); }
    WithoutDragImage(const WithoutDragImage&) = delete;
    WithoutDragImage& operator=(const WithoutDragImage&) = delete;

private:
    const VImageList fImage;
};
