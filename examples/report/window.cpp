// The library has no windows yet, so this one is the platform layer's own.
#include "window.h"

#include <future>

#include "screen/screen.h"
#include "vcanvas.h"
#include "wingdi.h"

namespace {

class Closing : public platform::ScreenListener {
public:
    void Wait() { fClosed.get_future().wait(); }

    void CloseRequested(HWND) override { Close(); }
    void ScreenLost() override { Close(); }
    void KeyChanged(const platform::KeyInput& key, uint32_t) override {
        if (key.pressed)
            Close();
    }
    void PointerMoved(HWND, POINT, uint32_t) override {}
    void ButtonChanged(HWND, platform::PointerButton, bool, POINT, uint32_t) override {}
    void WheelTurned(HWND, int, bool, POINT, uint32_t) override {}
    void FocusChanged(HWND) override {}
    void BoundsChanged(HWND, RECT) override {}
    void StateChanged(HWND, platform::HostWindowState) override {}
    void ScreenResized(SIZE) override {}
    void ClipboardTaken() override {}

private:
    void Close() {
        if (!fIsClosed.exchange(true))
            fClosed.set_value();
    }

    std::promise<void> fClosed;
    std::atomic<bool> fIsClosed = false;
};

platform::Picture GetPixels(const VBitmap& bitmap) {
    platform::Picture picture(bitmap.GetWidth(), bitmap.GetHeight());
    // From the top row on.
    BITMAPINFO format{{sizeof(BITMAPINFOHEADER), picture.width, -picture.height, 1, 32}, {}};
    const VCanvas screen("DISPLAY", nullptr, nullptr);
    ::GetDIBits(screen.GetHandle(), bitmap.GetHandle(), 0, picture.height, picture.pixels.data(),
                &format, DIB_RGB_COLORS);
    return picture;
}

}  // namespace

bool ShowPicture(const VBitmap& bitmap, const char* title) {
    const std::unique_ptr<platform::Screen> screen = platform::Screen::OpenDisplay();
    if (!screen)
        return false;
    const platform::Picture picture = GetPixels(bitmap);
    const SIZE size = screen->GetSize();
    const RECT bounds = VRect((size.cx - picture.width) / 2, (size.cy - picture.height) / 2,
                              picture.width, picture.height)
                            .GetRECT();
    Closing closing;
    screen->SetListener(&closing);
    const std::unique_ptr<platform::HostWindow> window =
        screen->MakeWindow({.bounds = bounds, .framed = true, .resizable = false});
    window->SetTitle(title);
    window->SetState(platform::HostWindowState::Normal);
    window->Present(picture.Rows(), {0, 0, picture.width, picture.height});
    closing.Wait();
    screen->SetListener(nullptr);
    return true;
}
