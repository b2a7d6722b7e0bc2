// The pixels of windows on an X display. The display keeps them itself, and so can show them again
// without the program.
#pragma once

#include <xcb/shm.h>

#include <mutex>

#include "screen/screen.h"
#include "screen/xcb_connection.h"

namespace platform {

// The way of all pixels to the display: a little memory that it shares with this process, or that
// is sent to it where it is another machine's.
class XcbChannel {
public:
    explicit XcbChannel(XcbConnection& connection);
    XcbChannel(const XcbChannel&) = delete;
    XcbChannel& operator=(const XcbChannel&) = delete;
    ~XcbChannel();

    // Copies a part of the rows to the same place of a pixmap. They may change as soon as it
    // returns.
    void Send(const PixelRows& rows, RECT part, xcb_pixmap_t target);

private:
    void Share();

    XcbConnection& fConnection;
    std::mutex fMutex;  // guards the fields below
    uint32_t* fBuffer = nullptr;
    xcb_shm_seg_t fSegment = 0;
    xcb_void_cookie_t fLast{};  // the request that reads the buffer
};

class XcbPixels {
public:
    XcbPixels(XcbConnection& connection, int width, int height);
    XcbPixels(const XcbPixels&) = delete;
    XcbPixels& operator=(const XcbPixels&) = delete;
    ~XcbPixels();

    int Width() const { return fWidth; }
    int Height() const { return fHeight; }
    xcb_pixmap_t GetID() const { return fID; }

    // Copies a part to the same place of a window, which has it when this returns.
    void Show(xcb_window_t window, RECT part);

private:
    XcbConnection& fConnection;
    const int fWidth;
    const int fHeight;
    const xcb_pixmap_t fID;
};

// The upper left pixels of a window or a pixmap; black when they can't be read.
Picture ReadPixels(XcbConnection& connection, xcb_drawable_t source, SIZE size);

}  // namespace platform
