#include "screen/xcb_dragging.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "screen/xcb_screen.h"
#include "winbase.h"

namespace platform {
namespace {

constexpr std::chrono::seconds kPatienceForAnswer(1), kPatienceForDrop(5);

}  // namespace

// The innermost window at the position that knows of dragging; the program's own as it is.
xcb_window_t XcbDragging::FindTarget(POINT position, uint32_t& version) const {
    XcbConnection& connection = fScreen.GetConnection();
    const xcb_window_t root = connection.Root();
    for (xcb_window_t window = root;;) {
        XcbOwned<xcb_translate_coordinates_reply_t> inside(xcb_translate_coordinates_reply(
            connection.Get(),
            xcb_translate_coordinates(connection.Get(), root, window, position.x, position.y),
            nullptr));
        if (!inside || !inside->child)
            return XCB_NONE;
        window = inside->child;
        XcbOwned<xcb_get_property_reply_t> aware(xcb_get_property_reply(
            connection.Get(),
            xcb_get_property(connection.Get(), false, window, connection.Atom("XdndAware"),
                             XCB_ATOM_ATOM, 0, 1),
            nullptr));
        const bool isAware = aware && xcb_get_property_value_length(aware.get()) == sizeof version;
        if (isAware)
            version = std::min(*static_cast<uint32_t*>(xcb_get_property_value(aware.get())),
                               XcbDropping::kVersion);
        if (isAware || fScreen.IsOwn(window))
            return window;
    }
}

std::optional<DragAction> XcbDragging::Move(POINT position, DragAction proposed,
                                            const std::shared_ptr<ClipboardSource>& source) {
    uint32_t version = 0;
    const xcb_window_t target = FindTarget(position, version);
    const bool isOwn = fScreen.IsOwn(target);
    std::vector<std::string> types;
    if (target && !isOwn)
        types = source->GetTypes();  // which may be made only now
    if (!types.empty() && !std::exchange(fIsOffered, true))
        fScreen.GetDragged().Offer(source);

    std::lock_guard lock(fMutex);
    if (target != fTarget || isOwn)
        Leave();
    if (isOwn)
        return {};
    if (types.empty())
        return DragAction::None;
    if (target != fTarget)
        Enter(target, version, types);
    fNext = {position, proposed};
    if (!fIsAsked)
        SendPosition();
    return fAnswer;
}

void XcbDragging::Enter(xcb_window_t target, uint32_t version,
                        const std::vector<std::string>& types) {
    XcbConnection& connection = fScreen.GetConnection();
    const xcb_window_t source = fScreen.GetDragged().GetWindow();
    std::vector<xcb_atom_t> atoms;
    for (const std::string& type : types)
        atoms.push_back(fScreen.GetDragged().AtomOf(type));
    xcb_change_property(connection.Get(), XCB_PROP_MODE_REPLACE, source,
                        connection.Atom("XdndTypeList"), XCB_ATOM_ATOM, 32, atoms.size(),
                        atoms.data());
    const uint32_t hasMoreTypes = atoms.size() > 3;
    atoms.resize(3);
    SendDragMessage(connection, target, "XdndEnter",
                    {source, version << 24 | hasMoreTypes, atoms[0], atoms[1], atoms[2]});
    fTarget = target;
    fAnswer = DragAction::None;
    fIsAsked = false;
}

void XcbDragging::SendPosition() {
    XcbConnection& connection = fScreen.GetConnection();
    fSent = fNext;
    fIsAsked = true;
    SendDragMessage(connection, fTarget, "XdndPosition",
                    {fScreen.GetDragged().GetWindow(), 0,
                     static_cast<uint32_t>(fSent.place.x << 16 | fSent.place.y), XCB_CURRENT_TIME,
                     AtomOf(connection, fSent.proposed)});
}

void XcbDragging::Leave() {
    if (fTarget)
        SendDragMessage(fScreen.GetConnection(), fTarget, "XdndLeave",
                        {fScreen.GetDragged().GetWindow()});
    fTarget = XCB_NONE;
}

DragAction XcbDragging::End(bool drops) {
    std::unique_lock lock(fMutex);
    fIsOffered = false;
    fAnswered.wait_for(lock, kPatienceForAnswer, [&] { return !drops || !fTarget || !fIsAsked; });
    if (!drops || !fTarget || fIsAsked || fAnswer == DragAction::None)
        return Leave(), DragAction::None;
    fDone.reset();
    SendDragMessage(fScreen.GetConnection(), fTarget, "XdndDrop",
                    {fScreen.GetDragged().GetWindow(), 0, XCB_CURRENT_TIME});
    fAnswered.wait_for(lock, kPatienceForDrop, [&] { return fDone.has_value(); });
    fTarget = XCB_NONE;
    return fDone.value_or(DragAction::Copy);  // it may still be taken, so that nobody may delete it
}

bool XcbDragging::HandleEvent(const xcb_generic_event_t& event) {
    XcbConnection& connection = fScreen.GetConnection();
    auto& message = reinterpret_cast<const xcb_client_message_event_t&>(event);
    if ((event.response_type & 0x7F) != XCB_CLIENT_MESSAGE)
        return false;
    const bool isStatus = message.type == connection.Atom("XdndStatus");
    if (!isStatus && message.type != connection.Atom("XdndFinished"))
        return false;
    const uint32_t* data = message.data.data32;
    const bool isAccepted = data[1] & 1;
    const DragAction action =
        isAccepted ? ActionOf(connection, data[isStatus ? 4 : 2]) : DragAction::None;

    std::unique_lock lock(fMutex);
    if (data[0] != fTarget)
        return true;
    const bool isNew = isStatus && fAnswer != action;
    if (isStatus) {
        fIsAsked = false;
        fAnswer = action;
        if (fNext.place.x != fSent.place.x || fNext.place.y != fSent.place.y ||
            fNext.proposed != fSent.proposed)
            SendPosition();
    } else {
        fDone = action;
    }
    const POINT place = fNext.place;
    fAnswered.notify_all();
    lock.unlock();
    if (isNew)
        fScreen.Tell([&](ScreenListener& listener) {
            listener.PointerMoved(nullptr, place, ::GetTickCount());
        });
    return true;
}

}  // namespace platform
