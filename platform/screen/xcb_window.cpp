#include "screen/xcb_window.h"

#include <unistd.h>
#include <xcb/xcb_icccm.h>
#include <xcb/xfixes.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <utility>

#include "gdi/region.h"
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

// The clipboard has agreed with the display on the extension's version.
void LetPointerPass(xcb_connection_t* display, xcb_window_t window) {
    const auto* extension = xcb_get_extension_data(display, &xcb_xfixes_id);
    if (!extension || !extension->present)
        return;
    const xcb_xfixes_region_t nothing = xcb_generate_id(display);
    xcb_xfixes_create_region(display, nothing, 0, nullptr);
    xcb_xfixes_set_window_shape_region(display, window, XCB_SHAPE_SK_INPUT, 0, 0, nothing);
    xcb_xfixes_destroy_region(display, nothing);
}

}  // namespace

XcbWindow::XcbWindow(XcbScreen& screen, const HostWindowOptions& options)
    : fScreen(screen), fConnection(screen.GetConnection()), fOptions(options),
      fID(xcb_generate_id(fConnection.Get())), fPlacement{.bounds = options.bounds},
      fRead(fPlacement), fNormal(options.bounds) {
    const uint32_t attributes[] = {
        XCB_GRAVITY_NORTH_WEST,
        options.popup,
        XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE | XCB_EVENT_MASK_BUTTON_PRESS |
            XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION |
            XCB_EVENT_MASK_ENTER_WINDOW | XCB_EVENT_MASK_LEAVE_WINDOW |
            XCB_EVENT_MASK_FOCUS_CHANGE | XCB_EVENT_MASK_KEYMAP_STATE | XCB_EVENT_MASK_EXPOSURE |
            XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_PROPERTY_CHANGE,
        screen.GetCursor(),
    };
    xcb_create_window(
        fConnection.Get(), 24, fID, fConnection.Root(), fNormal.left, fNormal.top, Width(fNormal),
        Height(fNormal), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, fConnection.Screen().root_visual,
        XCB_CW_BIT_GRAVITY | XCB_CW_OVERRIDE_REDIRECT | XCB_CW_EVENT_MASK | XCB_CW_CURSOR,
        attributes);
    SetProperties();
    SetHints();
    if (options.passed)
        LetPointerPass(fConnection.Get(), fID);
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

// Desktops find the program's icon and starter by them, and end it when it hangs.
void XcbWindow::TellProgram() {
    const auto setText = [this](xcb_atom_t property, const std::string& text) {
        xcb_change_property(fConnection.Get(), XCB_PROP_MODE_REPLACE, fID, property,
                            XCB_ATOM_STRING, 8, text.size(), text.data());
    };
    const std::string name = program_invocation_short_name;
    setText(XCB_ATOM_WM_CLASS, name + '\0' + name + '\0');
    char machine[HOST_NAME_MAX + 1] = "";
    ::gethostname(machine, sizeof machine);
    setText(XCB_ATOM_WM_CLIENT_MACHINE, machine);
    const uint32_t process = ::getpid();
    xcb_change_property(fConnection.Get(), XCB_PROP_MODE_REPLACE, fID,
                        fConnection.Atom("_NET_WM_PID"), XCB_ATOM_CARDINAL, 32, 1, &process);
}

void XcbWindow::SetProperties() {
    TellProgram();
    SetAtoms("WM_PROTOCOLS", {"WM_DELETE_WINDOW"});
    SetAtoms("_NET_WM_WINDOW_TYPE", {fOptions.popup    ? "_NET_WM_WINDOW_TYPE_POPUP_MENU"
                                     : fOptions.dialog ? "_NET_WM_WINDOW_TYPE_DIALOG"
                                     : fOptions.tool   ? "_NET_WM_WINDOW_TYPE_UTILITY"
                                                       : "_NET_WM_WINDOW_TYPE_NORMAL"});
    if (!fOptions.popup)
        XcbDropping::Announce(fConnection, fID);
    SetOwner(fOptions.owner);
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

// Whether a window manager arranges the window.
bool XcbWindow::IsManaged() const {
    return !fOptions.popup && fConnection.HasWindowManager();
}

// Window managers place windows themselves, unless the place counts as the person's own choice.
void XcbWindow::SetHints() {
    xcb_size_hints_t hints = {};
    xcb_icccm_size_hints_set_position(&hints, true, fNormal.left, fNormal.top);
    // The place is that of the pixels, wherever a frame would put them.
    xcb_icccm_size_hints_set_win_gravity(&hints, XCB_GRAVITY_STATIC);
    xcb_icccm_size_hints_set_min_size(&hints, fLeast.cx, fLeast.cy);
    constexpr int kEndless = INT16_MAX;
    xcb_icccm_size_hints_set_max_size(&hints, fGreatest.cx ? fGreatest.cx : kEndless,
                                      fGreatest.cy ? fGreatest.cy : kEndless);
    xcb_icccm_set_wm_normal_hints(fConnection.Get(), fID, &hints);
}

void XcbWindow::Move(const RECT& bounds) {
    std::lock_guard lock(fMutex);
    if (AreEqual(fNormal, bounds))
        return;
    fNormal = bounds;
    fMoves.push_back(bounds);
    SetHints();
    const uint32_t values[] = {uint32_t(bounds.left), uint32_t(bounds.top), uint32_t(Width(bounds)),
                               uint32_t(Height(bounds))};
    xcb_configure_window(fConnection.Get(), fID,
                         XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_WIDTH |
                             XCB_CONFIG_WINDOW_HEIGHT,
                         values);
}

void XcbWindow::SetPlacement(const HostPlacement& wanted, const RECT& restored) {
    HostWindowState before;
    {
        std::lock_guard lock(fMutex);
        before = std::exchange(fPlacement.state, wanted.state);
        if (wanted.state != HostWindowState::Minimised)
            fPlacement.bounds = wanted.bounds;
    }
    const bool isChanged = wanted.state != before;
    if (wanted.state == HostWindowState::Hidden) {
        if (isChanged)
            Hide();
    } else if (!IsManaged()) {
        Move(wanted.bounds);
        if (isChanged)
            ShowAlone(true);
    } else {
        if (before == HostWindowState::Hidden) {
            Move(restored);
            SetStates();
        }
        if (isChanged)
            AskForState(wanted.state);
        // After the window manager has put the window back itself.
        if (wanted.state == HostWindowState::Normal)
            Move(restored);
        // What is maximised can't be moved. The program hears where it still is.
        if (wanted.state == HostWindowState::Maximised && !isChanged) {
            StayWhereItIs();
            fScreen.Tell([&](ScreenListener& each) { each.Arranged(fOptions.window); });
        }
    }
    xcb_flush(fConnection.Get());
}

HostPlacement XcbWindow::GetPlacement() const {
    std::lock_guard lock(fMutex);
    return fPlacement;
}

void XcbWindow::SetLimits(SIZE least, SIZE greatest) {
    std::lock_guard lock(fMutex);
    fLeast = least;
    fGreatest = greatest;
    SetHints();
    xcb_flush(fConnection.Get());
}

// Nothing while the window isn't there: window managers put a frame around it first and place both
// later.
std::optional<RECT> XcbWindow::ReadBounds() const {
    xcb_connection_t* display = fConnection.Get();
    const auto look = xcb_get_window_attributes(display, fID);
    const auto size = xcb_get_geometry(display, fID);
    const auto corner = xcb_translate_coordinates(display, fID, fConnection.Root(), 0, 0);
    XcbOwned<xcb_get_window_attributes_reply_t> window(
        xcb_get_window_attributes_reply(display, look, nullptr));
    XcbOwned<xcb_get_geometry_reply_t> inside(xcb_get_geometry_reply(display, size, nullptr));
    XcbOwned<xcb_translate_coordinates_reply_t> at(
        xcb_translate_coordinates_reply(display, corner, nullptr));
    if (!window || !inside || !at || window->map_state == XCB_MAP_STATE_UNMAPPED)
        return {};
    return RECT{at->dst_x, at->dst_y, at->dst_x + inside->width, at->dst_y + inside->height};
}

std::optional<HostWindowState> XcbWindow::ReadState() const {
    if (!IsManaged())
        return {};
    auto has = [&](const char* name) { return fConnection.HasAtom(fID, "_NET_WM_STATE", name); };
    return has("_NET_WM_STATE_HIDDEN") ? HostWindowState::Minimised
           : has("_NET_WM_STATE_MAXIMIZED_VERT") && has("_NET_WM_STATE_MAXIMIZED_HORZ")
               ? HostWindowState::Maximised
               : HostWindowState::Normal;
}

bool XcbWindow::IsAt(POINT corner) const {
    std::lock_guard lock(fMutex);
    return fRead.bounds.left == corner.x && fRead.bounds.top == corner.y;
}

bool XcbWindow::AcceptRefusal() {
    const bool isManaged = IsManaged();
    {
        std::lock_guard lock(fMutex);
        const bool isDone =
            fPlacement.state == fRead.state && AreEqual(fPlacement.bounds, fRead.bounds);
        const bool isHidden = fPlacement.state == HostWindowState::Hidden;
        if (!isManaged || isDone || isHidden || !fMoves.empty())
            return false;
        fPlacement.state = fRead.state;
    }
    StayWhereItIs();
    return true;
}

bool XcbWindow::UpdatePlacement() {
    const std::optional<RECT> bounds = ReadBounds();
    const std::optional<HostWindowState> state = ReadState();
    std::lock_guard lock(fMutex);
    const HostPlacement before = fPlacement;
    // What has been there before says nothing new: what was asked for may be on its way.
    if (state && std::exchange(fRead.state, *state) != *state &&
        fPlacement.state != HostWindowState::Hidden)
        fPlacement.state = *state;
    if (bounds && !AreEqual(std::exchange(fRead.bounds, *bounds), *bounds)) {
        const auto answered =
            std::ranges::find_if(fMoves, [&](const RECT& each) { return AreEqual(each, *bounds); });
        if (answered == fMoves.end()) {
            fPlacement.bounds = *bounds;
            fMoves.clear();
        } else {
            fMoves.erase(fMoves.begin(), answered + 1);
        }
        if (fPlacement.state == HostWindowState::Normal)
            fNormal = fPlacement.bounds;
    }
    return fPlacement.state != before.state || !AreEqual(fPlacement.bounds, before.bounds);
}

void XcbWindow::StayWhereItIs() {
    std::lock_guard lock(fMutex);
    fMoves.clear();
    fPlacement.bounds = fRead.bounds;
    if (fPlacement.state == HostWindowState::Normal)
        fNormal = fRead.bounds;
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

template <class Use>
void XcbWindow::ForEachOwned(Use use) {
    fScreen.ForEachWindow([&](XcbWindow& each) {
        std::unique_lock lock(each.fMutex);
        const bool isOwned = each.fOwner == this;
        lock.unlock();
        if (isOwned)
            use(each);
    });
}

void XcbWindow::ShowAlone(bool isOwnerShown) {
    const HostWindowState state = GetPlacement().state;
    const bool isShown = isOwnerShown && state != HostWindowState::Minimised;
    if (isShown && state != HostWindowState::Hidden)
        xcb_map_window(fConnection.Get(), fID);
    else
        xcb_unmap_window(fConnection.Get(), fID);
    ForEachOwned([&](XcbWindow& each) { each.ShowAlone(isShown); });
}

void XcbWindow::RaiseAlone() {
    const uint32_t mode = XCB_STACK_MODE_ABOVE;
    xcb_configure_window(fConnection.Get(), fID, XCB_CONFIG_WINDOW_STACK_MODE, &mode);
    ForEachOwned([](XcbWindow& each) { each.RaiseAlone(); });
}

// What the window manager reads when the window appears.
void XcbWindow::SetStates() {
    std::lock_guard lock(fMutex);
    std::vector<const char*> states;
    if (fOptions.dialog)
        states.push_back("_NET_WM_STATE_MODAL");
    if (fOptions.tool)
        states.push_back("_NET_WM_STATE_SKIP_TASKBAR");
    if (fIsAboveAll)
        states.push_back("_NET_WM_STATE_ABOVE");
    if (fPlacement.state == HostWindowState::Maximised)
        states.insert(states.end(),
                      {"_NET_WM_STATE_MAXIMIZED_VERT", "_NET_WM_STATE_MAXIMIZED_HORZ"});
    SetAtoms("_NET_WM_STATE", states);
    xcb_icccm_wm_hints_t hints = {};
    if (fPlacement.state == HostWindowState::Minimised)
        xcb_icccm_wm_hints_set_iconic(&hints);
    else
        xcb_icccm_wm_hints_set_normal(&hints);
    // Toolbars appear without the keys, and take them from then on.
    xcb_icccm_wm_hints_set_input(&hints, !fOptions.tool);
    xcb_icccm_set_wm_hints(fConnection.Get(), fID, &hints);
}

void XcbWindow::Appeared() {
    if (!fOptions.tool)
        return;
    xcb_icccm_wm_hints_t hints = {};
    xcb_icccm_wm_hints_set_normal(&hints);
    xcb_icccm_wm_hints_set_input(&hints, true);
    xcb_icccm_set_wm_hints(fConnection.Get(), fID, &hints);
    xcb_flush(fConnection.Get());
}

void XcbWindow::AskForState(HostWindowState state) {
    xcb_map_window(fConnection.Get(), fID);
    if (state == HostWindowState::Minimised)
        return fConnection.AskRoot(fID, "WM_CHANGE_STATE", {XCB_ICCCM_WM_STATE_ICONIC});
    const bool fills = state == HostWindowState::Maximised;
    fConnection.AskRoot(fID, "_NET_WM_STATE",
                        {fills ? kAddState : kRemoveState,
                         fConnection.Atom("_NET_WM_STATE_MAXIMIZED_VERT"),
                         fConnection.Atom("_NET_WM_STATE_MAXIMIZED_HORZ"), kFromApplication});
}

void XcbWindow::SetOwner(HostWindow* owner) {
    {
        std::lock_guard lock(fMutex);
        fOwner = static_cast<XcbWindow*>(owner);
    }
    if (owner)
        xcb_icccm_set_wm_transient_for(fConnection.Get(), fID, static_cast<XcbWindow*>(owner)->fID);
    else
        xcb_delete_property(fConnection.Get(), fID, XCB_ATOM_WM_TRANSIENT_FOR);
    xcb_flush(fConnection.Get());
}

void XcbWindow::SetAboveAll(bool isAbove) {
    {
        std::lock_guard lock(fMutex);
        fIsAboveAll = isAbove;
    }
    if (GetPlacement().state != HostWindowState::Hidden && IsManaged())
        fConnection.AskRoot(fID, "_NET_WM_STATE",
                            {isAbove ? kAddState : kRemoveState,
                             fConnection.Atom("_NET_WM_STATE_ABOVE"), 0, kFromApplication});
    else if (isAbove)
        RaiseAlone();
    xcb_flush(fConnection.Get());
}

void XcbWindow::PlaceBelow(HostWindow* other) {
    // Some window managers crash when they don't know it.
    if (other && other->GetPlacement().state == HostWindowState::Hidden)
        other = nullptr;
    const xcb_window_t sibling = other ? static_cast<XcbWindow*>(other)->fID : xcb_window_t{};
    const uint32_t mode = other ? XCB_STACK_MODE_BELOW : XCB_STACK_MODE_ABOVE;
    if (IsManaged()) {
        // Frames are siblings there, not the windows in them.
        fConnection.AskRoot(fID, "_NET_RESTACK_WINDOW", {kFromPager, sibling, mode});
    } else if (other) {
        const uint32_t values[] = {sibling, mode};
        xcb_configure_window(fConnection.Get(), fID,
                             XCB_CONFIG_WINDOW_SIBLING | XCB_CONFIG_WINDOW_STACK_MODE, values);
    } else {
        RaiseAlone();
        fScreen.ForEachWindow([](XcbWindow& each) {
            std::unique_lock lock(each.fMutex);
            const bool isAboveAll = each.fIsAboveAll;
            lock.unlock();
            if (isAboveAll)
                each.RaiseAlone();
        });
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

bool XcbWindow::BeginMove(POINT pointer) {
    if (!IsManaged() ||
        !fConnection.HasAtom(fConnection.Root(), "_NET_SUPPORTED", "_NET_WM_MOVERESIZE"))
        return false;
    fScreen.BeginMove(fID, pointer);
    return true;
}

// --- Pixels ---

// Limits the window to its opaque pixels.
void XcbWindow::SetShape(const PixelRows& rows) {
    std::vector<RECT> opaque;
    for (int y = 0; y < rows.height; y++)
        for (int x = 0; x < rows.width; x++)
            if (rows.pixels[size_t(y) * rows.stride + x] >> 24)
                opaque.push_back({x, y, x + 1, y + 1});
    std::vector<xcb_rectangle_t> parts;
    const Region shape(opaque);
    for (const RECT& r : shape.GetRectangles())
        parts.push_back({int16_t(r.left), int16_t(r.top), uint16_t(r.right - r.left),
                         uint16_t(r.bottom - r.top)});
    const xcb_xfixes_region_t region = xcb_generate_id(fConnection.Get());
    xcb_xfixes_create_region(fConnection.Get(), region, parts.size(), parts.data());
    xcb_xfixes_set_window_shape_region(fConnection.Get(), fID, XCB_SHAPE_SK_BOUNDING, 0, 0, region);
    xcb_xfixes_destroy_region(fConnection.Get(), region);
}

void XcbWindow::Present(const PixelRows& rows, RECT changed) {
    std::lock_guard lock(fMutex);
    if (fShown.cx != rows.width || fShown.cy != rows.height) {
        fShown = {rows.width, rows.height};
        changed = {0, 0, rows.width, rows.height};
        // A window that gets larger is often being sized: there is some room, and it is kept.
        constexpr int kRoom = 128;
        if (!fPixels)
            fPixels = std::make_unique<XcbPixels>(fConnection, rows.width, rows.height);
        else if (fPixels->Width() < rows.width || fPixels->Height() < rows.height)
            fPixels = std::make_unique<XcbPixels>(
                fConnection, std::max<int>(fPixels->Width(), rows.width + kRoom),
                std::max<int>(fPixels->Height(), rows.height + kRoom));
    }
    changed = Clipped(changed, rows);
    if (IsEmpty(changed))
        return;
    if (fOptions.shaped)
        SetShape(rows);
    fScreen.GetChannel().Send(rows, changed, fPixels->GetID());
    fPixels->Show(fID, changed);
}

// What is shown before a window first appears is lost, so each appearance shows it again.
void XcbWindow::ShowAgain(const xcb_expose_event_t& event) {
    std::lock_guard lock(fMutex);
    if (!fPixels || event.count)
        return;
    fPixels->Show(fID, {0, 0, fShown.cx, fShown.cy});
}

Picture XcbWindow::GetPicture() const {
    std::lock_guard lock(fMutex);
    return fPixels ? ReadPixels(fConnection, fPixels->GetID(), fShown) : Picture();
}

}  // namespace platform
