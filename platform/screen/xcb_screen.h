#pragma once

#include <atomic>
#include <thread>

#include "screen/screen.h"
#include "screen/xcb_clipboard.h"
#include "screen/xcb_connection.h"
#include "screen/xcb_dragging.h"
#include "screen/xcb_dropping.h"
#include "screen/xcb_inputmethod.h"
#include "screen/xcb_keyboard.h"
#include "screen/xcb_pixels.h"

namespace platform {

class XcbWindow;

// The person's X display. Calls of the program send requests from any thread; one thread waits for
// the display's events.
class XcbScreen : public Screen {
public:
    explicit XcbScreen(std::unique_ptr<XcbConnection> connection);
    ~XcbScreen() override;

    void SetListener(ScreenListener* listener) override { fListener = listener; }
    double GetWantedFactor() const override;
    SIZE GetSize() const override;
    RECT GetWorkArea() const override;
    std::vector<Monitor> GetMonitors() const override;
    std::unique_ptr<HostWindow> MakeWindow(const HostWindowOptions& options) override;

    POINT GetPointer() const override;
    void MovePointer(POINT position) override;
    void SetPointerShape(const PointerShape& shape) override;
    void ConfinePointer(const RECT* bounds) override;
    bool CapturePointer(HostWindow& window) override;
    void ReleasePointer() override;
    void Ring() override;

    void OfferClipboard(std::shared_ptr<ClipboardSource> source) override;
    std::vector<std::string> GetClipboardTypes() override;
    std::optional<std::string> ReadClipboard(const std::string& type,
                                             uint32_t milliseconds) override;
    void LeaveClipboard() override { fClipboard.Leave(); }
    std::vector<std::string> GetDraggedTypes() override { return fDropping.GetTypes(); }
    std::optional<std::string> ReadDragged(const std::string& type,
                                           uint32_t milliseconds) override {
        return fDragged.Read(type, milliseconds);
    }
    std::optional<DragAction> DragTo(POINT position, DragAction proposed,
                                     const std::shared_ptr<ClipboardSource>& source) override {
        return fDragging.Move(position, proposed, source);
    }
    DragAction EndDrag(bool drops) override { return fDragging.End(drops); }
    Picture GetPicture() override;

    XcbConnection& GetConnection() { return *fConnection; }
    XcbChannel& GetChannel() { return fChannel; }
    XcbClipboard& GetDragged() { return fDragged; }
    xcb_cursor_t GetCursor();
    // Events reach the window from its first one here until it is removed.
    void Add(xcb_window_t id, XcbWindow* window);
    void Remove(xcb_window_t id);
    // Its name for the listener; null for none of the program's.
    HWND GetWindow(xcb_window_t id);
    bool IsOwn(xcb_window_t id) const {
        std::lock_guard lock(fMutex);
        return fWindows.contains(id);
    }
    template <class Use>
    void ForEachWindow(Use use) {
        std::lock_guard lock(fMutex);
        for (auto& [id, window] : fWindows)
            use(*window);
    }
    // Leaves the pointer to the window manager, which moves the window with it.
    void BeginMove(xcb_window_t id, POINT pointer);

    void TellKeys(const std::vector<KeyInput>& keys);

    std::vector<KeyInput> Compose(const KeyInput& key, POINT place) override {
        return fInputMethod.Compose(key, place);
    }
    std::u16string EndComposing() override { return fInputMethod.End(); }

    template <class Call>
    void Tell(Call call) {
        if (ScreenListener* listener = fListener)
            call(*listener);
    }

private:
    std::vector<Monitor> ReadMonitors() const;
    void ForgetMonitors();
    void ReadEvents();
    void HandleEvent(xcb_generic_event_t& event);
    void UpdatePlacement(xcb_window_t id);
    void CompareWithPointer(const xcb_motion_notify_event_t& event);
    void HandleButton(const xcb_button_press_event_t& event, bool pressed);
    void HandleFocusLoss();
    void LookForRelease();
    bool Grab();

    // Calls `use` with the window, which can't go away meanwhile, and returns its name for the
    // listener.
    template <class Use>
    HWND WithWindow(xcb_window_t id, Use use);

    const std::unique_ptr<XcbConnection> fConnection;
    uint8_t fMonitorEvent = 0;  // the number of the first kind; 0 without the extension
    XcbChannel fChannel{*fConnection};
    XcbKeyboard fKeyboard;
    XcbClipboard fClipboard;
    XcbClipboard fDragged{*fConnection, "XdndSelection"};
    XcbDragging fDragging{*this};
    XcbDropping fDropping{*this};
    XcbInputMethod fInputMethod{*this, *fConnection, fKeyboard};
    std::atomic<ScreenListener*> fListener = nullptr;
    std::atomic<xcb_timestamp_t> fPressed = XCB_CURRENT_TIME;  // when a button was, last
    std::atomic<xcb_window_t> fMoving = XCB_NONE;              // by the window manager

    mutable std::recursive_mutex fMutex;     // guards the fields below
    mutable std::vector<Monitor> fMonitors;  // none when they have to be read anew
    int fMonitorChanges = 0;
    SIZE fSize;
    std::map<xcb_window_t, XcbWindow*> fWindows;
    xcb_cursor_t fCursor = XCB_NONE;
    xcb_window_t fCapturing = XCB_NONE;
    xcb_window_t fConfining = XCB_NONE;  // an invisible window where the pointer must stay

    const xcb_window_t fEnding;  // an invisible window whose only message ends the thread
    std::thread fThread;
};

}  // namespace platform
