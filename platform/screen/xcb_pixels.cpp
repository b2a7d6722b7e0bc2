#include "screen/xcb_pixels.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>

namespace platform {
namespace {

// As many pixels go at once as fit into a request to any display.
constexpr int kRoom = 60 * 1024;
constexpr size_t kBytes = kRoom * sizeof(uint32_t);

}  // namespace

XcbChannel::XcbChannel(XcbConnection& connection) : fConnection(connection) {
    Share();
    if (!fSegment)
        fBuffer = static_cast<uint32_t*>(std::malloc(kBytes));
}

XcbChannel::~XcbChannel() {
    if (!fSegment) {
        std::free(fBuffer);
        return;
    }
    xcb_shm_detach(fConnection.Get(), fSegment);
    munmap(fBuffer, kBytes);
}

void XcbChannel::Share() {
    xcb_connection_t* connection = fConnection.Get();
    const auto* extension = xcb_get_extension_data(connection, &xcb_shm_id);
    const int file = extension && extension->present ? memfd_create("pixels", MFD_CLOEXEC) : -1;
    if (file < 0)
        return;
    void* memory = ftruncate(file, kBytes) == 0
                       ? mmap(nullptr, kBytes, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0)
                       : MAP_FAILED;
    if (memory == MAP_FAILED) {
        close(file);
        return;
    }
    // Sending the request closes the file.
    const xcb_shm_seg_t segment = xcb_generate_id(connection);
    if (!fConnection.Succeeded(xcb_shm_attach_fd_checked(connection, segment, file, true))) {
        munmap(memory, kBytes);
        return;
    }
    fSegment = segment;
    fBuffer = static_cast<uint32_t*>(memory);
}

void XcbChannel::Send(const PixelRows& rows, RECT part, xcb_pixmap_t target) {
    std::lock_guard lock(fMutex);
    xcb_connection_t* connection = fConnection.Get();
    const int width = part.right - part.left;
    const int most = std::max(1, kRoom / width);
    for (int y = part.top; y < part.bottom; y += most) {
        const int height = std::min(most, part.bottom - y);
        if (fLast.sequence)
            fConnection.Succeeded(fLast);  // the buffer has been read
        for (int row = 0; row < height; row++)
            std::copy_n(rows.pixels + size_t(y + row) * rows.stride + part.left, width,
                        fBuffer + row * width);
        if (fSegment)
            fLast = xcb_shm_put_image_checked(connection, target, fConnection.Context(), width,
                                              height, 0, 0, width, height, part.left, y, 24,
                                              XCB_IMAGE_FORMAT_Z_PIXMAP, false, fSegment, 0);
        else
            xcb_put_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, target, fConnection.Context(),
                          width, height, part.left, y, 0, 24, width * height * sizeof(uint32_t),
                          reinterpret_cast<const uint8_t*>(fBuffer));
    }
}

XcbPixels::XcbPixels(XcbConnection& connection, int width, int height)
    : fConnection(connection), fWidth(width), fHeight(height),
      fID(xcb_generate_id(connection.Get())) {
    xcb_create_pixmap(connection.Get(), 24, fID, connection.Root(), width, height);
}

XcbPixels::~XcbPixels() {
    xcb_free_pixmap(fConnection.Get(), fID);
}

void XcbPixels::Show(xcb_window_t window, RECT part) {
    fConnection.Succeeded(xcb_copy_area_checked(
        fConnection.Get(), fID, window, fConnection.Context(), part.left, part.top, part.left,
        part.top, part.right - part.left, part.bottom - part.top));
}

Picture ReadPixels(XcbConnection& connection, xcb_drawable_t source, SIZE size) {
    Picture picture(size.cx, size.cy);
    XcbOwned<xcb_get_image_reply_t> reply(
        xcb_get_image_reply(connection.Get(),
                            xcb_get_image(connection.Get(), XCB_IMAGE_FORMAT_Z_PIXMAP, source, 0, 0,
                                          size.cx, size.cy, UINT32_MAX),
                            nullptr));
    if (!reply)
        return picture;
    auto* pixels = reinterpret_cast<const uint32_t*>(xcb_get_image_data(reply.get()));
    for (uint32_t& pixel : picture.pixels)
        pixel = *pixels++ & 0xFFFFFF;
    return picture;
}

}  // namespace platform
