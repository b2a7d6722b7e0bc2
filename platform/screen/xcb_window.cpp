#include "screen/xcb_window.h"

#include <xcb/xcb_icccm.h>

#include <algorithm>

#include "screen/picture.h"

namespace platform {
namespace {

constexpr uint32_t kRemoveState = 0;
constexpr uint32_t kAddState = 1;
constexpr uint32_t kFromApplication = 1;
constexpr uint32_t kFromPager = 2;

int Width(RECT bounds) {
    return std::max(bounds.right - bounds.left, 1);
}
int Height(RECT bounds) {
    return std::max(bounds.bottom - bounds.top, 1);
}

}  // namespace

XcbWindow::XcbWindow(XcbScreen& screen, const HostWindowOptions& options)
    : fScreen(screen), fConnection(screen.GetConnection()), fOptions(options),
      fID(xcb_generate_id(fConnection.Get())), fBounds(options.bounds),
      fNormalBounds(options.bounds) {
    const uint32_t attributes[] = {
        XCB_GRAVITY_NORTH_WEST,
        options.popup,
        XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE | XCB_EVENT_MASK_BUTTON_PRESS |
            XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION |
            XCB_EVENT_MASK_ENTER_WINDOW | XCB_EVENT_MASK_LEAVE_WINDOW |
            XCB_EVENT_MASK_FOCUS_CHANGE | XCB_EVENT_MASK_EXPOSURE |
            XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_PROPERTY_CHANGE,
        screen.GetCursor(),
    };
    xcb_create_window(
        fConnection.Get(), 24, fID, fConnection.Root(), fBounds.left, fBounds.top, Width(fBounds),
        Height(fBounds), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, fConnection.Screen().root_visual,
        XCB_CW_BIT_GRAVITY | XCB_CW_OVERRIDE_REDIRECT | XCB_CW_EVENT_MASK | XCB_CW_CURSOR,
        attributes);
    SetProperties();
    SetHints(fBounds);
    screen.Add(fID, this);
}

XcbWindow::~XcbWindow() {
    fScreen.Remove(fID);
    xcb_destroy_window(fConnection.Get(), fID);
    xcb_flush(fConnection.Get());
}

void XcbWindow::SetAtoms(const char* property, std::vector<const char*> names) {
    std::vector<xcb_atom_t> atoms;
    for (const char* name : names)
        atoms.push_back(fConnection.Atom(name));
    xcb_change_property(fConnection.Get(), XCB_PROP_MODE_REPLACE, fID, fConnection.Atom(property),
                        XCB_ATOM_ATOM, 32, atoms.size(), atoms.data());
}

void XcbWindow::SetProperties() {
    SetAtoms("WM_PROTOCOLS", {"WM_DELETE_WINDOW"});
    SetAtoms("_NET_WM_WINDOW_TYPE", {fOptions.popup    ? "_NET_WM_WINDOW_TYPE_POPUP_MENU"
                                     : fOptions.dialog ? "_NET_WM_WINDOW_TYPE_DIALOG"
                                                       : "_NET_WM_WINDOW_TYPE_NORMAL"});
    if (!fOptions.popup)
        XcbDropping::Announce(fConnection, fID);
    if (fOptions.dialog)
        SetAtoms("_NET_WM_STATE", {"_NET_WM_STATE_MODAL"});
    if (fOptions.owner)
        xcb_icccm_set_wm_transient_for(fConnection.Get(), fID,
                                       static_cast<XcbWindow*>(fOptions.owner)->fID);
    if (!fOptions.framed) {
        // The field of this property that speaks of decorations, and none of them.
        const uint32_t hints[] = {2, 0, 0, 0, 0};
        const xcb_atom_t name = fConnection.Atom("_MOTIF_WM_HINTS");
        xcb_change_property(fConnection.Get(), XCB_PROP_MODE_REPLACE, fID, name, name, 32, 5,
                            hints);
    }
}

void XcbWindow::SetTitle(const std::string& title) {
    const xcb_atom_t text = fConnection.Atom("UTF8_STRING");
    for (const char* property : {"_NET_WM_NAME", "WM_NAME"})
        xcb_change_property(fConnection.Get(), XCB_PROP_MODE_REPLACE, fID,
                            fConnection.Atom(property), text, 8, title.size(), title.data());
    xcb_flush(fConnection.Get());
}

void XcbWindow::SetIcon(const PixelRows& icon) {
    std::vector<uint32_t> data = {uint32_t(icon.width), uint32_t(icon.height)};
    for (int y = 0; y < icon.height; y++) {
        const uint32_t* row = icon.pixels + size_t(y) * icon.stride;
        data.insert(data.end(), row, row + icon.width);
    }
    xcb_change_property(fConnection.Get(), XCB_PROP_MODE_REPLACE, fID,
                        fConnection.Atom("_NET_WM_ICON"), XCB_ATOM_CARDINAL, 32, data.size(),
                        data.data());
    xcb_flush(fConnection.Get());
}

// --- Place and state ---

// Window managers place windows themselves, unless the place counts as the person's own choice.
void XcbWindow::SetHints(RECT bounds) {
    xcb_size_hints_t hints = {};
    xcb_icccm_size_hints_set_position(&hints, true, bounds.left, bounds.top);
    // The place is that of the pixels, wherever a frame would put them.
    xcb_icccm_size_hints_set_win_gravity(&hints, XCB_GRAVITY_STATIC);
    if (!fOptions.resizable) {
        xcb_icccm_size_hints_set_min_size(&hints, Width(bounds), Height(bounds));
        xcb_icccm_size_hints_set_max_size(&hints, Width(bounds), Height(bounds));
    }
    xcb_icccm_set_wm_normal_hints(fConnection.Get(), fID, &hints);
}

void XcbWindow::Configure(RECT bounds) {
    SetHints(bounds);
    const uint32_t values[] = {uint32_t(bounds.left), uint32_t(bounds.top), uint32_t(Width(bounds)),
                               uint32_t(Height(bounds))};
    xcb_configure_window(fConnection.Get(), fID,
                         XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_WIDTH |
                             XCB_CONFIG_WINDOW_HEIGHT,
                         values);
    xcb_flush(fConnection.Get());
}

void XcbWindow::SetBounds(RECT bounds) {
    Configure(bounds);
    std::lock_guard lock(fMutex);
    fNormalBounds = bounds;
}

RECT XcbWindow::GetBounds() const {
    std::lock_guard lock(fMutex);
    return fBounds;
}

std::optional<RECT> XcbWindow::UpdateBounds(const xcb_configure_notify_event_t& event) {
    // The event may count from the frame that the window manager has put around the window.
    XcbOwned<xcb_translate_coordinates_reply_t> reply(xcb_translate_coordinates_reply(
        fConnection.Get(),
        xcb_translate_coordinates(fConnection.Get(), fID, fConnection.Root(), 0, 0), nullptr));
    if (!reply)
        return {};
    const RECT bounds = {reply->dst_x, reply->dst_y, reply->dst_x + event.width,
                         reply->dst_y + event.height};
    std::lock_guard lock(fMutex);
    if (AreEqual(bounds, fBounds))
        return {};
    return fBounds = bounds;
}

void XcbWindow::Hide() {
    xcb_unmap_window(fConnection.Get(), fID);
    // Tells the window manager, which may have unmapped the window itself.
    xcb_unmap_notify_event_t event = {};
    event.response_type = XCB_UNMAP_NOTIFY;
    event.event = fConnection.Root();
    event.window = fID;
    xcb_send_event(fConnection.Get(), false, fConnection.Root(),
                   XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   reinterpret_cast<const char*>(&event));
}

// Does what a window manager would do.
void XcbWindow::ChangeStateAlone(HostWindowState state) {
    const SIZE screen = fScreen.GetSize();
    {
        std::lock_guard lock(fMutex);
        Configure(state == HostWindowState::Maximised ? RECT{0, 0, screen.cx, screen.cy}
                                                      : fNormalBounds);
    }
    if (state == HostWindowState::Minimised)
        xcb_unmap_window(fConnection.Get(), fID);
    else
        xcb_map_window(fConnection.Get(), fID);
}

void XcbWindow::SetState(HostWindowState state) {
    {
        std::lock_guard lock(fMutex);
        if (state == fState)
            return;
        fState = state;
    }

    if (state == HostWindowState::Hidden) {
        Hide();
    } else if (fOptions.popup || !fConnection.HasWindowManager()) {
        ChangeStateAlone(state);
    } else {
        xcb_map_window(fConnection.Get(), fID);
        if (state == HostWindowState::Minimised) {
            fConnection.AskRoot(fID, "WM_CHANGE_STATE", {XCB_ICCCM_WM_STATE_ICONIC});
        } else {
            const bool fills = state == HostWindowState::Maximised;
            fConnection.AskRoot(
                fID, "_NET_WM_STATE",
                {fills ? kAddState : kRemoveState, fConnection.Atom("_NET_WM_STATE_MAXIMIZED_VERT"),
                 fConnection.Atom("_NET_WM_STATE_MAXIMIZED_HORZ"), kFromApplication});
        }
    }
    xcb_flush(fConnection.Get());
    fScreen.Tell([&](ScreenListener& listener) { listener.StateChanged(fOptions.window, state); });
}

HostWindowState XcbWindow::GetState() const {
    std::lock_guard lock(fMutex);
    return fState;
}

bool XcbWindow::HasAtom(const char* property, const char* name) {
    XcbOwned<xcb_get_property_reply_t> reply(
        xcb_get_property_reply(fConnection.Get(),
                               xcb_get_property(fConnection.Get(), false, fID,
                                                fConnection.Atom(property), XCB_ATOM_ATOM, 0, 64),
                               nullptr));
    if (!reply)
        return false;
    auto* atoms = static_cast<const xcb_atom_t*>(xcb_get_property_value(reply.get()));
    auto* end = atoms + xcb_get_property_value_length(reply.get()) / sizeof(xcb_atom_t);
    return std::find(atoms, end, fConnection.Atom(name)) != end;
}

std::optional<HostWindowState> XcbWindow::UpdateState() {
    if (fOptions.popup || !fConnection.HasWindowManager())
        return {};
    const HostWindowState state =
        HasAtom("_NET_WM_STATE", "_NET_WM_STATE_HIDDEN")           ? HostWindowState::Minimised
        : HasAtom("_NET_WM_STATE", "_NET_WM_STATE_MAXIMIZED_VERT") ? HostWindowState::Maximised
                                                                   : HostWindowState::Normal;
    std::lock_guard lock(fMutex);
    if (fState == HostWindowState::Hidden || fState == state)
        return {};
    return fState = state;
}

void XcbWindow::PlaceBelow(HostWindow* other) {
    const xcb_window_t sibling = other ? static_cast<XcbWindow*>(other)->fID : xcb_window_t{};
    const uint32_t mode = other ? XCB_STACK_MODE_BELOW : XCB_STACK_MODE_ABOVE;
    if (!fOptions.popup && fConnection.HasWindowManager()) {
        // Frames are siblings there, not the windows in them.
        fConnection.AskRoot(fID, "_NET_RESTACK_WINDOW", {kFromPager, sibling, mode});
    } else if (other) {
        const uint32_t values[] = {sibling, mode};
        xcb_configure_window(fConnection.Get(), fID,
                             XCB_CONFIG_WINDOW_SIBLING | XCB_CONFIG_WINDOW_STACK_MODE, values);
    } else {
        xcb_configure_window(fConnection.Get(), fID, XCB_CONFIG_WINDOW_STACK_MODE, &mode);
    }
    xcb_flush(fConnection.Get());
}

void XcbWindow::TakeFocus() {
    if (fConnection.HasWindowManager())
        fConnection.AskRoot(fID, "_NET_ACTIVE_WINDOW", {kFromApplication, XCB_CURRENT_TIME});
    else
        xcb_set_input_focus(fConnection.Get(), XCB_INPUT_FOCUS_POINTER_ROOT, fID, XCB_CURRENT_TIME);
    xcb_flush(fConnection.Get());
}

// --- Pixels ---

void XcbWindow::Present(const PixelRows& rows, RECT changed) {
    std::lock_guard lock(fMutex);
    if (!fPixels || fPixels->Width() != rows.width || fPixels->Height() != rows.height) {
        fPixels = std::make_unique<XcbPixels>(fConnection, rows.width, rows.height);
        changed = {0, 0, rows.width, rows.height};
    }
    changed = Clipped(changed, rows);
    if (IsEmpty(changed))
        return;
    for (int y = changed.top; y < changed.bottom; y++) {
        const uint32_t* row = rows.pixels + size_t(y) * rows.stride;
        std::copy(row + changed.left, row + changed.right, fPixels->Row(y) + changed.left);
    }
    fPixels->Put(fID, changed.left, changed.top, Width(changed), Height(changed));
}

// Pixels that are sent before a window first appears are lost, so each appearance sends them again.
void XcbWindow::ShowAgain(const xcb_expose_event_t& event) {
    std::lock_guard lock(fMutex);
    if (!fPixels || event.count)
        return;
    fPixels->Put(fID, 0, 0, fPixels->Width(), fPixels->Height());
}

Picture XcbWindow::GetPicture() const {
    std::lock_guard lock(fMutex);
    if (!fPixels)
        return {};
    Picture picture(fPixels->Width(), fPixels->Height());
    for (int y = 0; y < picture.height; y++)
        std::copy_n(fPixels->Row(y), picture.width, &picture.At(0, y));
    return picture;
}

}  // namespace platform
