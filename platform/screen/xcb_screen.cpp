#include "screen/xcb_screen.h"

#include <xcb/randr.h>
#include <xcb/render.h>

#include <algorithm>
#include <cmath>

#include "gdi/rectangle.h"
#include "screen/xcb_window.h"
#include "winbase.h"

namespace platform {
namespace {

POINT RootPosition(const auto& event) {
    return {event.root_x, event.root_y};
}

// The number of the display's format of pixels with opacity.
xcb_render_pictformat_t FindOpacityFormat(xcb_connection_t* connection) {
    XcbOwned<xcb_render_query_pict_formats_reply_t> reply(xcb_render_query_pict_formats_reply(
        connection, xcb_render_query_pict_formats(connection), nullptr));
    if (!reply)
        return XCB_NONE;
    for (auto format = xcb_render_query_pict_formats_formats_iterator(reply.get()); format.rem;
         xcb_render_pictforminfo_next(&format)) {
        const auto& direct = format.data->direct;
        if (format.data->depth == 32 && direct.alpha_shift == 24 && direct.red_shift == 16 &&
            direct.green_shift == 8 && direct.blue_shift == 0 && direct.alpha_mask == 0xFF)
            return format.data->id;
    }
    return XCB_NONE;
}

// The protocol wants colours multiplied by their opacity.
std::vector<uint32_t> Multiplied(const Picture& picture) {
    std::vector<uint32_t> pixels = picture.pixels;
    for (uint32_t& pixel : pixels) {
        const uint32_t opacity = pixel >> 24;
        auto part = [&](int shift) { return ((pixel >> shift & 0xFF) * opacity / 255) << shift; };
        pixel = opacity << 24 | part(16) | part(8) | part(0);
    }
    return pixels;
}

}  // namespace

std::unique_ptr<Screen> Screen::OpenDisplay() {
    auto connection = XcbConnection::Open();
    return connection ? std::make_unique<XcbScreen>(std::move(connection)) : nullptr;
}

XcbScreen::XcbScreen(std::unique_ptr<XcbConnection> connection)
    : fConnection(std::move(connection)), fKeyboard(fConnection->Get()),
      fClipboard(*fConnection), fSize{fConnection->Screen().width_in_pixels,
                                      fConnection->Screen().height_in_pixels},
      fEnding(xcb_generate_id(fConnection->Get())) {
    const uint32_t events = XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_change_window_attributes(fConnection->Get(), fConnection->Root(), XCB_CW_EVENT_MASK,
                                 &events);
    const auto* monitors = xcb_get_extension_data(fConnection->Get(), &xcb_randr_id);
    if (monitors && monitors->present) {
        fMonitorEvent = monitors->first_event;
        xcb_randr_select_input(fConnection->Get(), fConnection->Root(),
                               XCB_RANDR_NOTIFY_MASK_SCREEN_CHANGE |
                                   XCB_RANDR_NOTIFY_MASK_CRTC_CHANGE |
                                   XCB_RANDR_NOTIFY_MASK_OUTPUT_CHANGE);
    }
    xcb_create_window(fConnection->Get(), XCB_COPY_FROM_PARENT, fEnding, fConnection->Root(), 0, 0,
                      1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
    xcb_flush(fConnection->Get());
    fThread = std::thread([this] { ReadEvents(); });
}

XcbScreen::~XcbScreen() {
    xcb_client_message_event_t event = {};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = fEnding;
    xcb_send_event(fConnection->Get(), false, fEnding, 0, reinterpret_cast<const char*>(&event));
    xcb_flush(fConnection->Get());
    fThread.join();
}

SIZE XcbScreen::GetSize() const {
    std::lock_guard lock(fMutex);
    return fSize;
}

// What desktops and people tell all programs. Steps of a quarter, as desktops offer them.
double XcbScreen::GetWantedFactor() const {
    constexpr uint32_t kMostWords = 1 << 16;
    XcbOwned<xcb_get_property_reply_t> reply(xcb_get_property_reply(
        fConnection->Get(),
        xcb_get_property(fConnection->Get(), false, fConnection->Root(), XCB_ATOM_RESOURCE_MANAGER,
                         XCB_ATOM_STRING, 0, kMostWords),
        nullptr));
    if (!reply)
        return 1;
    const std::string resources(static_cast<char*>(xcb_get_property_value(reply.get())),
                                xcb_get_property_value_length(reply.get()));
    constexpr std::string_view kName = "Xft.dpi:";
    const size_t found = ("\n" + resources).find("\n" + std::string(kName));
    if (found == std::string::npos)
        return 1;
    const double dpi = std::strtod(resources.c_str() + found + kName.size(), nullptr);
    return std::clamp(std::round(dpi / 96 * 4) / 4, 1.0, 4.0);
}

RECT XcbScreen::GetWorkArea() const {
    const SIZE size = GetSize();
    const xcb_atom_t name = fConnection->Atom("_NET_WORKAREA");
    XcbOwned<xcb_get_property_reply_t> reply(
        xcb_get_property_reply(fConnection->Get(),
                               xcb_get_property(fConnection->Get(), false, fConnection->Root(),
                                                name, XCB_ATOM_CARDINAL, 0, 4),
                               nullptr));
    if (!reply || xcb_get_property_value_length(reply.get()) != 4 * sizeof(int32_t))
        return {0, 0, size.cx, size.cy};
    auto* area = static_cast<const int32_t*>(xcb_get_property_value(reply.get()));
    return {area[0], area[1], area[0] + area[2], area[1] + area[3]};
}

std::vector<Monitor> XcbScreen::GetMonitors() const {
    int change;
    {
        std::lock_guard lock(fMutex);
        if (!fMonitors.empty())
            return fMonitors;
        change = fMonitorChanges;
    }
    std::vector<Monitor> monitors = ReadMonitors();
    std::lock_guard lock(fMutex);
    if (change == fMonitorChanges)
        fMonitors = monitors;
    return monitors;
}

void XcbScreen::ForgetMonitors() {
    std::lock_guard lock(fMutex);
    fMonitors.clear();
    fMonitorChanges++;
}

std::vector<Monitor> XcbScreen::ReadMonitors() const {
    xcb_connection_t* connection = fConnection->Get();
    if (!fMonitorEvent)
        return Screen::GetMonitors();
    XcbOwned<xcb_randr_get_monitors_reply_t> reply(xcb_randr_get_monitors_reply(
        connection, xcb_randr_get_monitors(connection, fConnection->Root(), true), nullptr));
    const RECT workArea = GetWorkArea();
    std::vector<Monitor> monitors;
    for (auto each = reply ? xcb_randr_get_monitors_monitors_iterator(reply.get())
                           : xcb_randr_monitor_info_iterator_t();
         each.rem; xcb_randr_monitor_info_next(&each)) {
        const xcb_randr_monitor_info_t& info = *each.data;
        const RECT bounds{info.x, info.y, info.x + info.width, info.y + info.height};
        const RECT free = Intersection(bounds, workArea);
        monitors.insert(info.primary ? monitors.begin() : monitors.end(),
                        {bounds, IsEmpty(free) ? bounds : free});
    }
    return monitors.empty() ? Screen::GetMonitors() : monitors;
}

std::unique_ptr<HostWindow> XcbScreen::MakeWindow(const HostWindowOptions& options) {
    return std::make_unique<XcbWindow>(*this, options);
}

void XcbScreen::Add(xcb_window_t id, XcbWindow* window) {
    std::lock_guard lock(fMutex);
    fWindows[id] = window;
}

void XcbScreen::Remove(xcb_window_t id) {
    std::lock_guard lock(fMutex);
    fWindows.erase(id);
    if (fCapturing == id)
        ReleasePointer();
}

template <class Use>
HWND XcbScreen::WithWindow(xcb_window_t id, Use use) {
    std::lock_guard lock(fMutex);
    auto found = fWindows.find(id);
    if (found == fWindows.end())
        return nullptr;
    use(*found->second);
    return found->second->GetWindow();
}

HWND XcbScreen::GetWindow(xcb_window_t id) {
    return WithWindow(id, [](XcbWindow&) {});
}

// --- The pointer ---

POINT XcbScreen::GetPointer() const {
    XcbOwned<xcb_query_pointer_reply_t> reply(xcb_query_pointer_reply(
        fConnection->Get(), xcb_query_pointer(fConnection->Get(), fConnection->Root()), nullptr));
    return reply ? RootPosition(*reply) : POINT{};
}

void XcbScreen::MovePointer(POINT position) {
    xcb_warp_pointer(fConnection->Get(), XCB_NONE, fConnection->Root(), 0, 0, 0, 0, position.x,
                     position.y);
    xcb_flush(fConnection->Get());
}

xcb_cursor_t XcbScreen::GetCursor() {
    std::lock_guard lock(fMutex);
    return fCursor;
}

void XcbScreen::SetPointerShape(const PointerShape& shape) {
    xcb_connection_t* connection = fConnection->Get();
    const Picture& picture = shape.picture.pixels.empty() ? Picture(1, 1) : shape.picture;
    const std::vector<uint32_t> pixels = Multiplied(picture);

    const xcb_pixmap_t pixmap = xcb_generate_id(connection);
    xcb_create_pixmap(connection, 32, pixmap, fConnection->Root(), picture.width, picture.height);
    const xcb_gcontext_t context = xcb_generate_id(connection);
    xcb_create_gc(connection, context, pixmap, 0, nullptr);
    xcb_put_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, pixmap, context, picture.width,
                  picture.height, 0, 0, 0, 32, pixels.size() * sizeof(uint32_t),
                  reinterpret_cast<const uint8_t*>(pixels.data()));
    const xcb_render_picture_t source = xcb_generate_id(connection);
    xcb_render_create_picture(connection, source, pixmap, FindOpacityFormat(connection), 0,
                              nullptr);
    const xcb_cursor_t cursor = xcb_generate_id(connection);
    xcb_render_create_cursor(connection, cursor, source, shape.hotSpot.x, shape.hotSpot.y);
    xcb_render_free_picture(connection, source);
    xcb_free_gc(connection, context);
    xcb_free_pixmap(connection, pixmap);

    std::lock_guard lock(fMutex);
    for (auto& [id, window] : fWindows)
        xcb_change_window_attributes(connection, id, XCB_CW_CURSOR, &cursor);
    if (fCursor)
        xcb_free_cursor(connection, fCursor);
    fCursor = cursor;
    xcb_flush(connection);
}

void XcbScreen::ConfinePointer(const RECT* bounds) {
    xcb_connection_t* connection = fConnection->Get();
    std::lock_guard lock(fMutex);
    if (fConfining)
        xcb_destroy_window(connection, fConfining);
    fConfining = XCB_NONE;
    if (bounds) {
        fConfining = xcb_generate_id(connection);
        const uint32_t unmanaged = 1;
        xcb_create_window(connection, XCB_COPY_FROM_PARENT, fConfining, fConnection->Root(),
                          bounds->left, bounds->top, bounds->right - bounds->left,
                          bounds->bottom - bounds->top, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                          XCB_COPY_FROM_PARENT, XCB_CW_OVERRIDE_REDIRECT, &unmanaged);
        // Below all others, so that it takes no input from them.
        const uint32_t below = XCB_STACK_MODE_BELOW;
        xcb_configure_window(connection, fConfining, XCB_CONFIG_WINDOW_STACK_MODE, &below);
        xcb_map_window(connection, fConfining);
    }
    Grab();
}

bool XcbScreen::CapturePointer(HostWindow& window) {
    std::lock_guard lock(fMutex);
    fCapturing = static_cast<XcbWindow&>(window).GetID();
    return Grab();
}

void XcbScreen::ReleasePointer() {
    std::lock_guard lock(fMutex);
    fCapturing = XCB_NONE;
    Grab();
}

void XcbScreen::Ring() {
    xcb_bell(fConnection->Get(), 0);
    xcb_flush(fConnection->Get());
}

// Makes the display do what capturing and confinement ask for together.
bool XcbScreen::Grab() {
    xcb_connection_t* connection = fConnection->Get();
    const xcb_window_t window = fCapturing ? fCapturing : fConfining;
    if (!window) {
        xcb_ungrab_pointer(connection, XCB_CURRENT_TIME);
        xcb_flush(connection);
        return true;
    }
    constexpr uint16_t kEvents =
        XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION;
    // Some window managers can't take the pointer over when it was grabbed after the press.
    for (const xcb_timestamp_t time : {fPressed.load(), xcb_timestamp_t{XCB_CURRENT_TIME}}) {
        XcbOwned<xcb_grab_pointer_reply_t> reply(xcb_grab_pointer_reply(
            connection,
            xcb_grab_pointer(connection, true, window, kEvents, XCB_GRAB_MODE_ASYNC,
                             XCB_GRAB_MODE_ASYNC, fConfining, XCB_NONE, time),
            nullptr));
        if (!reply || reply->status != XCB_GRAB_STATUS_INVALID_TIME)
            return reply && reply->status == XCB_GRAB_STATUS_SUCCESS;
    }
    return false;
}

namespace {

// What the window manager is asked to do with a window and the pointer.
constexpr uint32_t kMove = 8;
constexpr uint32_t kMoveNoLonger = 11;
constexpr uint32_t kFromApplication = 1;

}  // namespace

void XcbScreen::BeginMove(xcb_window_t id, POINT pointer) {
    xcb_ungrab_pointer(fConnection->Get(), XCB_CURRENT_TIME);
    fConnection->AskRoot(id, "_NET_WM_MOVERESIZE",
                         {uint32_t(pointer.x), uint32_t(pointer.y), kMove, 1, kFromApplication});
    fMoving = id;
    xcb_flush(fConnection->Get());
}

// The window manager keeps the release of the button that ends a move. It shows in the events that
// come when its grabs end.
void XcbScreen::LookForRelease() {
    XcbOwned<xcb_query_pointer_reply_t> reply(xcb_query_pointer_reply(
        fConnection->Get(), xcb_query_pointer(fConnection->Get(), fConnection->Root()), nullptr));
    if (!reply || reply->mask & XCB_BUTTON_MASK_1)
        return;
    // The window manager may have ignored what the program asked for meanwhile.
    const HWND window =
        WithWindow(fMoving.exchange(XCB_NONE), [](XcbWindow& each) { each.StayWhereItIs(); });
    Tell([&](ScreenListener& listener) {
        listener.Arranged(window);
        listener.ButtonChanged(window, PointerButton::Left, false, RootPosition(*reply),
                               ::GetTickCount());
    });
}

// --- Clipboard and pictures ---

void XcbScreen::OfferClipboard(std::shared_ptr<ClipboardSource> source) {
    fClipboard.Offer(std::move(source));
}

std::vector<std::string> XcbScreen::GetClipboardTypes() {
    return fClipboard.GetTypes();
}

std::optional<std::string> XcbScreen::ReadClipboard(const std::string& type,
                                                    uint32_t milliseconds) {
    return fClipboard.Read(type, milliseconds);
}

Picture XcbScreen::GetPicture() {
    return ReadPixels(*fConnection, fConnection->Root(), GetSize());
}

// --- Events ---

void XcbScreen::ReadEvents() {
    // Waiting, not polling: another thread's reply may have read events already, and only a waiting
    // thread is woken for them.
    while (XcbOwned<xcb_generic_event_t> event{xcb_wait_for_event(fConnection->Get())}) {
        auto& message = reinterpret_cast<const xcb_client_message_event_t&>(*event);
        if ((event->response_type & 0x7F) == XCB_CLIENT_MESSAGE && message.window == fEnding)
            return;
        HandleEvent(*event);
    }
    Tell([](ScreenListener& listener) { listener.ScreenLost(); });
}

void XcbScreen::HandleEvent(xcb_generic_event_t& event) {
    const uint8_t type = event.response_type & 0x7F;
    if (type == fKeyboard.GetEventType())
        return fKeyboard.HandleEvent(event);
    if (fMonitorEvent && (type == fMonitorEvent || type == fMonitorEvent + XCB_RANDR_NOTIFY))
        return ForgetMonitors();

    bool wasTaken;
    if (fInputMethod.HandleEvent(event) || fDropping.HandleEvent(event) ||
        fDragging.HandleEvent(event) || fDragged.HandleEvent(event, wasTaken))
        return;
    if (fClipboard.HandleEvent(event, wasTaken)) {
        if (wasTaken)
            Tell([](ScreenListener& listener) { listener.ClipboardTaken(); });
        return;
    }

    if (fMoving && (type == XCB_ENTER_NOTIFY || type == XCB_MOTION_NOTIFY || type == XCB_FOCUS_IN))
        LookForRelease();

    // All that tell of the pointer begin in the same way.
    if (type >= XCB_BUTTON_PRESS && type <= XCB_ENTER_NOTIFY)
        CompareWithPointer(reinterpret_cast<const xcb_motion_notify_event_t&>(event));

    switch (type) {
    case XCB_KEY_PRESS:
    case XCB_KEY_RELEASE: {
        auto& key = reinterpret_cast<const xcb_key_press_event_t&>(event);
        std::vector<KeyInput> keys = fKeyboard.Translate(key, type == XCB_KEY_PRESS);
        if (fInputMethod.IsOpen())
            keys.back().raw = XcbInputMethod::RawOf(key);
        TellKeys(keys);
        break;
    }
    case XCB_KEYMAP_NOTIFY: {
        auto& keymap = reinterpret_cast<const xcb_keymap_notify_event_t&>(event);
        TellKeys(fKeyboard.FindReleased(keymap));
        break;
    }
    case XCB_BUTTON_PRESS:
    case XCB_BUTTON_RELEASE:
        HandleButton(reinterpret_cast<const xcb_button_press_event_t&>(event),
                     type == XCB_BUTTON_PRESS);
        break;
    case XCB_MOTION_NOTIFY:
    case XCB_ENTER_NOTIFY: {
        auto& motion = reinterpret_cast<const xcb_motion_notify_event_t&>(event);
        const HWND window = GetWindow(motion.event);
        Tell([&](ScreenListener& listener) {
            listener.PointerMoved(window, RootPosition(motion), ::GetTickCount());
        });
        break;
    }
    case XCB_LEAVE_NOTIFY: {
        auto& leaving = reinterpret_cast<const xcb_leave_notify_event_t&>(event);
        if (leaving.mode == XCB_NOTIFY_MODE_NORMAL)
            Tell([&](ScreenListener& listener) {
                listener.PointerMoved(nullptr, RootPosition(leaving), ::GetTickCount());
            });
        break;
    }
    case XCB_FOCUS_IN:
    case XCB_FOCUS_OUT: {
        auto& focus = reinterpret_cast<const xcb_focus_in_event_t&>(event);
        // Grabs of menus and window managers are no changes of the focus.
        if (focus.mode == XCB_NOTIFY_MODE_GRAB || focus.mode == XCB_NOTIFY_MODE_UNGRAB ||
            focus.detail == XCB_NOTIFY_DETAIL_POINTER)
            break;
        fInputMethod.SetFocus(type == XCB_FOCUS_IN);
        if (type == XCB_FOCUS_OUT)
            return HandleFocusLoss();
        const HWND window = GetWindow(focus.event);
        Tell([&](ScreenListener& listener) { listener.FocusChanged(window); });
        break;
    }
    case XCB_EXPOSE: {
        auto& expose = reinterpret_cast<const xcb_expose_event_t&>(event);
        WithWindow(expose.window, [&](XcbWindow& window) { window.ShowAgain(expose); });
        break;
    }
    case XCB_CONFIGURE_NOTIFY: {
        auto& configure = reinterpret_cast<const xcb_configure_notify_event_t&>(event);
        if (configure.window == fConnection->Root()) {
            const SIZE size = {configure.width, configure.height};
            {
                std::lock_guard lock(fMutex);
                fSize = size;
            }
            ForgetMonitors();
            Tell([&](ScreenListener& listener) { listener.ScreenResized(size); });
            break;
        }
        UpdatePlacement(configure.window);
        break;
    }
    // Window managers put a frame around a window first and place both later, which they needn't
    // tell of.
    case XCB_MAP_NOTIFY: {
        const xcb_window_t id = reinterpret_cast<const xcb_map_notify_event_t&>(event).window;
        WithWindow(id, [](XcbWindow& each) { each.Appeared(); });
        UpdatePlacement(id);
        break;
    }
    case XCB_PROPERTY_NOTIFY: {
        auto& property = reinterpret_cast<const xcb_property_notify_event_t&>(event);
        if (property.atom == fConnection->Atom("_NET_WORKAREA"))
            ForgetMonitors();
        if (property.atom == fConnection->Atom("_NET_WM_STATE"))
            UpdatePlacement(property.window);
        break;
    }
    case XCB_CLIENT_MESSAGE: {
        auto& message = reinterpret_cast<const xcb_client_message_event_t&>(event);
        if (message.data.data32[0] != fConnection->Atom("WM_DELETE_WINDOW"))
            break;
        const HWND window = GetWindow(message.window);
        Tell([&](ScreenListener& listener) { listener.CloseRequested(window); });
        break;
    }
    }
}

void XcbScreen::TellKeys(const std::vector<KeyInput>& keys) {
    for (const KeyInput& key : keys)
        Tell([&](ScreenListener& listener) { listener.KeyChanged(key, ::GetTickCount()); });
}

void XcbScreen::UpdatePlacement(xcb_window_t id) {
    bool isNew = false;
    const HWND window = WithWindow(id, [&](XcbWindow& each) { isNew = each.UpdatePlacement(); });
    if (isNew)
        Tell([&](ScreenListener& listener) { listener.Arranged(window); });
}

// Some window managers move windows without a word when the screen gets another size, or don't
// maximise those that have a greatest size.
void XcbScreen::CompareWithPointer(const xcb_motion_notify_event_t& event) {
    const POINT corner{event.root_x - event.event_x, event.root_y - event.event_y};
    const bool isPress = (event.response_type & 0x7F) == XCB_BUTTON_PRESS;
    bool isElsewhere = false, isRefused = false;
    const HWND window = WithWindow(event.event, [&](XcbWindow& each) {
        isElsewhere = !each.IsAt(corner);
        isRefused = isPress && each.AcceptRefusal();
    });
    if (isElsewhere)
        UpdatePlacement(event.event);
    if (isRefused)
        Tell([&](ScreenListener& listener) { listener.Arranged(window); });
}

void XcbScreen::HandleButton(const xcb_button_press_event_t& event, bool pressed) {
    const HWND window = GetWindow(event.event);
    const POINT position = RootPosition(event);
    const DWORD time = ::GetTickCount();
    if (pressed)
        fPressed = event.time;
    // The button was released before the window manager could take the pointer.
    if (const xcb_window_t moving = pressed ? xcb_window_t{} : fMoving.exchange(XCB_NONE)) {
        fConnection->AskRoot(
            moving, "_NET_WM_MOVERESIZE",
            {uint32_t(position.x), uint32_t(position.y), kMoveNoLonger, 1, kFromApplication});
        xcb_flush(fConnection->Get());
    }
    Tell([&](ScreenListener& listener) {
        switch (event.detail) {
        case 1: return listener.ButtonChanged(window, PointerButton::Left, pressed, position, time);
        case 2:
            return listener.ButtonChanged(window, PointerButton::Middle, pressed, position, time);
        case 3:
            return listener.ButtonChanged(window, PointerButton::Right, pressed, position, time);
        // The display has buttons for each direction of a wheel.
        case 4: return pressed ? listener.WheelTurned(window, 1, false, position, time) : void();
        case 5: return pressed ? listener.WheelTurned(window, -1, false, position, time) : void();
        case 6: return pressed ? listener.WheelTurned(window, -1, true, position, time) : void();
        case 7: return pressed ? listener.WheelTurned(window, 1, true, position, time) : void();
        }
    });
}

// The focus may have gone to another window of the program, which then tells of it itself.
void XcbScreen::HandleFocusLoss() {
    XcbOwned<xcb_get_input_focus_reply_t> reply(xcb_get_input_focus_reply(
        fConnection->Get(), xcb_get_input_focus(fConnection->Get()), nullptr));
    if (reply && GetWindow(reply->focus))
        return;
    // When the window that had the keys is gone, nobody may have them. Without a manager nobody
    // would give them back either: the program's next window asks for them.
    const bool hasNobody = reply && reply->focus <= XCB_INPUT_FOCUS_POINTER_ROOT;
    if (hasNobody && !fConnection->HasWindowManager())
        return;
    Tell([](ScreenListener& listener) { listener.FocusChanged(nullptr); });
}

}  // namespace platform
