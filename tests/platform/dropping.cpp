// The whole program runs on a display, where a file manager drops files on its windows.
#include <gtest/gtest.h>
#include <xcb/xcb.h>

#include <cstring>
#include <map>

#include "shellapi.h"
#include "testing.h"
#include "virtual-display.h"
#include "winbase.h"

namespace {

// Another program that drags a list of files, with a single one of all messages in between.
class FileManager {
public:
    FileManager() : fConnection(xcb_connect(nullptr, nullptr)) {
        fRoot = xcb_setup_roots_iterator(xcb_get_setup(fConnection)).data->root;
        fWindow = xcb_generate_id(fConnection);
        xcb_create_window(fConnection, XCB_COPY_FROM_PARENT, fWindow, fRoot, 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
        xcb_set_selection_owner(fConnection, fWindow, Atom("XdndSelection"), XCB_CURRENT_TIME);
    }
    ~FileManager() { xcb_disconnect(fConnection); }

    // Whether the files were taken there.
    bool Drop(int x, int y, const std::string& list) {
        const xcb_window_t target = FindTarget(x, y);
        if (!target)
            return false;
        Send(target, "XdndEnter", {fWindow, 5 << 24, Atom("text/html"), Atom("text/uri-list"), 0});
        Send(target, "XdndPosition",
             {fWindow, 0, uint32_t(x << 16 | y), 0, Atom("XdndActionCopy")});
        if (!(Await("XdndStatus", list) & 1)) {
            Send(target, "XdndLeave", {fWindow});
            return false;
        }
        Send(target, "XdndDrop", {fWindow});
        return Await("XdndFinished", list) & 1;
    }

private:
    xcb_atom_t Atom(const std::string& name) {
        xcb_atom_t& atom = fAtoms[name];
        if (!atom) {
            auto* reply = xcb_intern_atom_reply(
                fConnection, xcb_intern_atom(fConnection, false, name.size(), name.data()),
                nullptr);
            atom = reply->atom;
            free(reply);
        }
        return atom;
    }

    // The topmost window at the place that says it knows of dragging.
    xcb_window_t FindTarget(int x, int y) {
        auto* reply = xcb_translate_coordinates_reply(
            fConnection, xcb_translate_coordinates(fConnection, fRoot, fRoot, x, y), nullptr);
        const xcb_window_t window = reply->child;
        free(reply);
        auto* aware = xcb_get_property_reply(
            fConnection,
            xcb_get_property(fConnection, false, window, Atom("XdndAware"), XCB_ATOM_ATOM, 0, 1),
            nullptr);
        const bool isAware = aware && xcb_get_property_value_length(aware);
        free(aware);
        return isAware ? window : XCB_NONE;
    }

    void Send(xcb_window_t target, const char* name, std::vector<uint32_t> data) {
        xcb_client_message_event_t message = {};
        message.response_type = XCB_CLIENT_MESSAGE;
        message.format = 32;
        message.window = target;
        message.type = Atom(name);
        std::copy(data.begin(), data.end(), message.data.data32);
        xcb_send_event(fConnection, false, target, 0, reinterpret_cast<const char*>(&message));
        xcb_flush(fConnection);
    }

    // Gives out the list meanwhile, and answers what the message says.
    uint32_t Await(const char* name, const std::string& list) {
        while (xcb_generic_event_t* event = xcb_wait_for_event(fConnection)) {
            uint32_t answer = 0;
            bool isAnswer = false;
            if ((event->response_type & 0x7F) == XCB_CLIENT_MESSAGE) {
                auto& message = reinterpret_cast<xcb_client_message_event_t&>(*event);
                isAnswer = message.type == Atom(name);
                answer = message.data.data32[1];
            } else if (event->response_type == XCB_SELECTION_REQUEST) {
                auto& request = reinterpret_cast<xcb_selection_request_event_t&>(*event);
                xcb_change_property(fConnection, XCB_PROP_MODE_REPLACE, request.requestor,
                                    request.property, request.target, 8, list.size(), list.data());
                xcb_selection_notify_event_t notify = {};
                notify.response_type = XCB_SELECTION_NOTIFY;
                notify.requestor = request.requestor;
                notify.selection = request.selection;
                notify.target = request.target;
                notify.property = request.property;
                xcb_send_event(fConnection, false, request.requestor, 0,
                               reinterpret_cast<const char*>(&notify));
                xcb_flush(fConnection);
            }
            free(event);
            if (isAnswer)
                return answer;
        }
        return 0;
    }

    xcb_connection_t* const fConnection;
    xcb_window_t fRoot, fWindow;
    std::map<std::string, xcb_atom_t> fAtoms;
};

std::string dropped;

std::string Describe(HDROP drop) {
    std::string text;
    const UINT count = DragQueryFile(drop, 0xFFFFFFFF, nullptr, 0);
    for (UINT i = 0; i < count; i++) {
        std::string name(DragQueryFile(drop, i, nullptr, 0) + 1, '\0');
        DragQueryFile(drop, i, name.data(), static_cast<UINT>(name.size()));
        text += std::string(name.c_str()) + "|";
    }
    POINT place;
    const bool isInside = DragQueryPoint(drop, &place);
    return text + std::to_string(place.x) + "," + std::to_string(place.y) +
           (isInside ? "" : " outside");
}

LRESULT Listen(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_DROPFILES)
        return DefWindowProc(window, message, wParam, lParam);
    const HDROP drop = reinterpret_cast<HDROP>(wParam);
    dropped = Describe(drop);
    DragFinish(drop);
    return 0;
}

HWND MakeWindow(const char* type, DWORD style, RECT place, HWND parent) {
    return CreateWindowEx(0, type, "", style | WS_VISIBLE, place.left, place.top,
                          place.right - place.left, place.bottom - place.top, parent, nullptr,
                          nullptr, nullptr);
}

TEST(Dropping, BringsFilesToTheWindowThatAcceptsThem) {
    VirtualDisplay display;
    ASSERT_TRUE(display.IsThere());
    WNDCLASS type{};
    type.lpfnWndProc = Listen;
    type.lpszClassName = "target";
    RegisterClass(&type);
    const HWND form = MakeWindow("target", WS_OVERLAPPEDWINDOW, {100, 100, 400, 300}, nullptr);
    const HWND list = MakeWindow("target", WS_CHILD, {0, 0, 100, 100}, form);
    MakeWindow("STATIC", WS_CHILD, {10, 10, 50, 50}, list);
    testing_platform::Settle();
    POINT corner{};
    ClientToScreen(form, &corner);

    FileManager files;
    const std::string one = "file:///tmp/Gr%C3%BC%C3%9Fe.txt\r\n";
    EXPECT_FALSE(files.Drop(corner.x + 20, corner.y + 20, one));
    DragAcceptFiles(list, true);
    EXPECT_TRUE(files.Drop(corner.x + 20, corner.y + 25, one + "http://x/y\r\nfile:///b%20c\r\n"));
    testing_platform::Settle();
    EXPECT_EQ(dropped, "C:\\tmp\\Grüße.txt|C:\\b c|20,25");
    EXPECT_FALSE(files.Drop(corner.x + 150, corner.y + 20, one));
    EXPECT_FALSE(files.Drop(corner.x + 20, corner.y + 20, "file://elsewhere/tmp/x\r\n"));

    DragAcceptFiles(form, true);
    EXPECT_TRUE(files.Drop(110, 105, one));
    testing_platform::Settle();
    EXPECT_EQ(dropped, "C:\\tmp\\Grüße.txt|110,105 outside");
    EnableWindow(form, false);
    EXPECT_FALSE(files.Drop(110, 105, one));
    DestroyWindow(form);
}

TEST(Dropping, ReadsNoFurtherThanTheBlockReaches) {
    auto drop = [](DROPFILES head, const std::string& names) {
        const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, sizeof head + names.size());
        auto* data = static_cast<char*>(GlobalLock(block));
        std::memcpy(data, &head, sizeof head);
        names.copy(data + sizeof head, names.size());
        GlobalUnlock(block);
        const std::string text = Describe(reinterpret_cast<HDROP>(block));
        DragFinish(reinterpret_cast<HDROP>(block));
        return text;
    };
    const std::string wide("a\0\0\0\xFC\0\0\0\0\0", 10);
    EXPECT_EQ(drop({20, {1, 2}, false, true}, wide), "a|ü|1,2");
    EXPECT_EQ(drop({20, {1, 2}, true, false}, std::string("ab\0c\0\0d\0", 8)), "ab|c|1,2 outside");
    EXPECT_EQ(drop({20, {1, 2}, false, false}, "endless"), "1,2");
    EXPECT_EQ(drop({0xFFFFFFF0, {1, 2}, false, true}, wide), "1,2");
    char name[3];
    const HGLOBAL none = GlobalAlloc(GMEM_MOVEABLE, 4);
    EXPECT_EQ(DragQueryFile(reinterpret_cast<HDROP>(none), 0, name, sizeof name), 0);
    GlobalFree(none);
}

}  // namespace
