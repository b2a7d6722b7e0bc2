// The whole program runs on a display, where it exchanges files and other data with the programs
// beside it.
#include <gtest/gtest.h>
#include <xcb/xcb.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <future>
#include <map>

#include "offereddata.h"
#include "oleidl.h"
#include "screen/screen.h"
#include "shellapi.h"
#include "testing.h"
#include "virtual-display.h"
#include "winbase.h"

using namespace platform;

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

    // Whether the files were taken there. The windows' thread goes on meanwhile.
    bool Drop(int x, int y, const std::string& list) {
        auto result = std::async(std::launch::async, [&] { return TryDrop(x, y, list); });
        while (result.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
            testing_platform::Settle();
        return result.get();
    }

private:
    bool TryDrop(int x, int y, const std::string& list) {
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

    xcb_atom_t Atom(const std::string& name) {
        xcb_atom_t& atom = fAtoms[name];
        if (!atom)
            atom = GetAtom(fConnection, name);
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

class Dropping : public testing::Test {
protected:
    static void SetUpTestSuite() {
        fDisplay = new VirtualDisplay;
        ASSERT_TRUE(fDisplay->IsThere());
    }
    static void TearDownTestSuite() { delete fDisplay; }

    static inline VirtualDisplay* fDisplay;
};

TEST_F(Dropping, BringsFilesToTheWindowThatAcceptsThem) {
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

// --- Data that is dragged ---

constexpr const char* kText = "text/plain;charset=utf-8";

// Another program, which takes and offers texts.
class Neighbour final : ScreenListener, public ClipboardSource {
public:
    Neighbour() : fScreen(Screen::OpenDisplay()) {
        fScreen->SetListener(this);
        const RECT place{500, 100, 700, 300};
        fWindow = fScreen->MakeWindow({.window = reinterpret_cast<HWND>(1), .bounds = place});
        fWindow->SetPlacement({HostWindowState::Normal, place}, place);
    }
    ~Neighbour() override { fScreen->SetListener(nullptr); }

    // What comes of a text that it drops.
    DragAction Drop(POINT place, DragAction proposed, const std::string& text) {
        fText = text;
        const auto source = std::shared_ptr<ClipboardSource>(this, [](ClipboardSource*) {});
        auto result = std::async(std::launch::async, [&] {
            fScreen->DragTo({place.x - 5, place.y}, proposed, source);
            fScreen->DragTo(place, proposed, source);
            return fScreen->EndDrag(true);
        });
        while (result.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
            testing_platform::Settle();
        return result.get();
    }

    std::atomic<DragAction> answer = DragAction::Move;
    std::atomic<DragAction> proposed = DragAction::None;
    std::promise<std::string> taken;

private:
    std::vector<std::string> GetTypes() override { return {kText}; }
    void Supply(const std::string&, std::function<void(std::optional<std::string>)> give) override {
        give(fText);
    }

    // The data comes by the thread that calls this.
    void Dragged(HWND, POINT, DragAction action, bool isDropped,
                 std::function<void(DragAction)> tell) override {
        proposed = action;
        std::thread([this, isDropped, tell] {
            if (isDropped)
                taken.set_value(fScreen->ReadDragged(kText, 2000).value_or(""));
            tell(answer);
        }).detach();
    }
    void DragLeft(HWND) override {}
    void KeyChanged(const KeyInput&, uint32_t) override {}
    void PointerMoved(HWND, POINT, uint32_t) override {}
    void ButtonChanged(HWND, PointerButton, bool, POINT, uint32_t) override {}
    void WheelTurned(HWND, int, bool, POINT, uint32_t) override {}
    void FocusChanged(HWND) override {}
    void Arranged(HWND) override {}
    void CloseRequested(HWND) override {}
    void ScreenResized(SIZE) override {}
    void ClipboardTaken() override {}
    void ScreenLost() override {}

    const std::unique_ptr<Screen> fScreen;
    std::unique_ptr<HostWindow> fWindow;
    std::string fText;
};

std::string TextOf(const STGMEDIUM& medium) {
    const std::string text = static_cast<const char*>(GlobalLock(medium.hGlobal));
    GlobalUnlock(medium.hGlobal);
    return text;
}

// Copies texts with Ctrl, and moves them otherwise.
struct TextTarget final : Implements<IDropTarget> {
    HRESULT DragEnter(IDataObject*, DWORD keys, POINTL, DWORD* effect) override {
        return *effect = keys & MK_CONTROL ? DROPEFFECT_COPY : DROPEFFECT_MOVE, S_OK;
    }
    HRESULT DragOver(DWORD keys, POINTL place, DWORD* effect) override {
        return DragEnter(nullptr, keys, place, effect);
    }
    HRESULT DragLeave() override { return S_OK; }
    HRESULT Drop(IDataObject* data, DWORD keys, POINTL place, DWORD* effect) override {
        FORMATETC format = FormatOf(CF_TEXT, TYMED_HGLOBAL);
        STGMEDIUM medium;
        if (FAILED(data->GetData(&format, &medium)))
            return E_FAIL;
        text = TextOf(medium);
        ReleaseStgMedium(&medium);
        return DragEnter(nullptr, keys, place, effect);
    }

    std::string text;
};

struct TextSource final : Implements<IDropSource> {
    HRESULT QueryContinueDrag(BOOL, DWORD keys) override {
        return keys & MK_LBUTTON ? S_OK : DRAGDROP_S_DROP;
    }
    HRESULT GiveFeedback(DWORD given) override {
        effect = given;
        return DRAGDROP_S_USEDEFAULTCURSORS;
    }
    static inline std::atomic<DWORD> effect = 0;
};

TEST_F(Dropping, TakesDataOfOtherPrograms) {
    Neighbour neighbour;
    const HWND window = MakeWindow("LISTBOX", WS_POPUP, {100, 100, 300, 300}, nullptr);
    testing_platform::Settle();
    EXPECT_EQ(neighbour.Drop({200, 200}, DragAction::Copy, "none"), DragAction::None);
    const Held<TextTarget> target = new TextTarget;
    RegisterDragDrop(window, target.Get());
    EXPECT_EQ(neighbour.Drop({200, 200}, DragAction::Copy, "Grüße"), DragAction::Copy);
    EXPECT_EQ(target->text, "Grüße");
    EXPECT_EQ(neighbour.Drop({200, 200}, DragAction::Move, std::string(1 << 20, 'x')),
              DragAction::Move);
    EXPECT_EQ(target->text.size(), 1 << 20);
    RevokeDragDrop(window);
    DestroyWindow(window);
}

TEST_F(Dropping, GivesDataToOtherPrograms) {
    Neighbour neighbour;
    WNDCLASS type{};
    static std::string result;
    type.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        if (message == WM_MOUSEMOVE && wParam & MK_LBUTTON && result.empty()) {
            auto give = [](const FORMATETC&, STGMEDIUM& medium) {
                medium = {.tymed = TYMED_HGLOBAL};
                medium.hGlobal = GlobalAlloc(GMEM_MOVEABLE, 4);
                std::strcpy(static_cast<char*>(GlobalLock(medium.hGlobal)), "May");
                GlobalUnlock(medium.hGlobal);
                return S_OK;
            };
            const Held<IDataObject> data =
                new OfferedData({FormatOf(CF_TEXT, TYMED_HGLOBAL)}, give);
            DWORD effect = 0;
            result = "dragged";
            if (DoDragDrop(data.Get(), Held<IDropSource>(new TextSource).Get(),
                           DROPEFFECT_COPY | DROPEFFECT_MOVE, &effect) == DRAGDROP_S_DROP)
                result = "dropped " + std::to_string(effect);
        }
        return DefWindowProc(window, message, wParam, lParam);
    };
    type.lpszClassName = "source";
    RegisterClass(&type);
    const HWND window = MakeWindow("source", WS_POPUP, {100, 100, 300, 300}, nullptr);
    testing_platform::Settle();
    using namespace testing_platform;
    std::thread person([&] {
        MovePointer(150, 150);
        PressButton(VK_LBUTTON);
        Sleep(50);
        MovePointer(160, 160);
        Sleep(50);
        MovePointer(600, 200);
        for (int i = 0; i < 200 && TextSource::effect != DROPEFFECT_MOVE; i++)
            Sleep(10);
        ReleaseButton(VK_LBUTTON);
    });
    for (int i = 0; i < 500 && !result.starts_with("dropped"); i++) {
        Settle();
        Sleep(10);
    }
    person.join();
    EXPECT_EQ(result, "dropped 2");
    EXPECT_EQ(neighbour.proposed, DragAction::Move);
    EXPECT_EQ(neighbour.taken.get_future().get(), "May");
    DestroyWindow(window);
}

TEST(DroppedFiles, ReadsNoFurtherThanTheBlockReaches) {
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
