// What the messages of a window become.
#include "vwindowevent.h"

#include <gtest/gtest.h>
#include <string>

#include "events.h"
#include "testing.h"
#include "vapplication.h"
#include "vcanvas.h"
#include "vcontrol.h"
#include "vform.h"
#include "vmenu.h"
#include "vmessage.h"
#include "vstring.h"
#include "windows.h"

namespace {

template <class Structure>
long AddressOf(const Structure& structure) {
    return reinterpret_cast<long>(&structure);
}

struct WindowEventTest : testing::Test {
    WindowEventTest() {
        EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 300, 200), "form"));
        EXPECT_TRUE(box.Create(&form, VRect(0, 0, 50, 60), "", WS_CHILD | WS_VISIBLE, 0));
        HandleMessages();
        events.Name(form, "form");
        events.Name(box, "box");
        events.Take();
    }

    long Send(unsigned int message, unsigned long wParam = 0, long lParam = 0) {
        return form.SendMessage(VMessage(message, wParam, lParam));
    }

    Events events;
    VForm form;
    VControl box;
};

// --- Place and state ---

TEST_F(WindowEventTest, ChangesMayBeStoppedAtEachStep) {
    bool stopsChanging = false, stopsChanged = false;
    events.On<VMoveEventData>(form, PositionChangingEvent, [&](auto&) { return stopsChanging; });
    events.On(form, PositionChangedEvent, [&](VEventData&) { return stopsChanged; });
    stopsChanged = true;
    form.Move(VPoint(10, 20));
    EXPECT_EQ(events.Take(), "form.SizeChangingEvent form.PositionChangingEvent "
                             "form.PositionChangedEvent");
    stopsChanged = false;
    stopsChanging = true;
    form.Move(VPoint(30, 40));
    EXPECT_EQ(form.GetRectangle(), VRect(30, 40, 300, 200));

    VMoveEventData moved;
    events.On<VMoveEventData>(form, MoveEvent, [&](auto& data) {
        moved = data;
        return false;
    });
    Send(WM_MOVE, 0, MAKELONG(-10, 5));
    EXPECT_EQ(moved.point, VPoint(-10, 5));
}

TEST_F(WindowEventTest, ActivationCannotBeStopped) {
    VForm other;
    ASSERT_TRUE(other.Create(nullptr));
    VActivateEventData seen;
    events.On<VActivateEventData>(form, ActivateEvent, [&](auto& data) {
        seen = data;
        return true;
    });
    EXPECT_FALSE(form.GetFocus());
    VWindow::SetActiveWindowHandle(form.GetHandle());
    EXPECT_TRUE(form.GetFocus());
    EXPECT_EQ(seen.otherWindow, &other);
    EXPECT_FALSE(seen.clicked);
}

// --- Requests ---

TEST_F(WindowEventTest, ScrollBarsMoveUnlessTheHandlerMinds) {
    constexpr VScrollDir kUpright = VScrollDir::Vertical;
    VWindow view;
    ASSERT_TRUE(view.Create(&form, VRect(0, 0, 90, 90), "", WS_CHILD | WS_VSCROLL, 0));
    view.SetScrollRange(kUpright, VRange(10, 100000), false);
    auto scroll = [&](int code, int from, int thumb = 0) {
        view.SetScrollPosition(kUpright, from);
        view.SendMessage(VMessage(WM_VSCROLL, MAKELONG(code, thumb)));
        return view.GetScrollPosition(kUpright);
    };
    EXPECT_EQ(scroll(SB_LINEDOWN, 50), 50);
    view.SetScrollIncrement(kUpright, 10);
    view.SetScrollStep(kUpright, 70000);
    const struct {
        int code, from, to;
    } cases[] = {{SB_LINEUP, 50, 40},          {SB_LINEUP, 15, 10},    {SB_LINEDOWN, 50, 60},
                 {SB_LINEDOWN, 99995, 100000}, {SB_PAGEUP, 60000, 10}, {SB_PAGEDOWN, 50, 70050},
                 {SB_PAGEDOWN, 70000, 100000}, {SB_TOP, 50, 10},       {SB_BOTTOM, 50, 100000},
                 {SB_ENDSCROLL, 50, 50}};
    for (const auto& c : cases)
        EXPECT_EQ(scroll(c.code, c.from), c.to) << c.code << " from " << c.from;
    EXPECT_EQ(scroll(SB_THUMBPOSITION, 50, 40000), 40000);

    events.On<VScrollBarEventData>(view, ScrollEvent, [](auto& data) {
        data.setPosition = false;
        return false;
    });
    EXPECT_EQ(scroll(SB_BOTTOM, 50), 50);

    EXPECT_TRUE(view.SetScrollPageSize(kUpright, 99991));
    EXPECT_FALSE(view.SetScrollPageSize(kUpright, 99992));
    EXPECT_EQ(view.GetScrollPageSize(kUpright), 99991);
    EXPECT_EQ(view.GetScrollRange(kUpright).max, 100000);
}

TEST_F(WindowEventTest, FilesAreDropped) {
    VArray<VString> files;
    EXPECT_FALSE(VWindow::DropFile(form.GetHandle(), files));
    files.SetCount(2);
    files[0] = "C:\\Straße.txt";
    files[1] = "C:\\b";
    std::string got;
    events.On<VDropFileEventData>(form, DropFileEvent, [&](auto& data) {
        got = std::to_string(data.point.x) + ',' + std::to_string(data.point.y);
        for (int i = 0; i < data.count; i++) {
            EXPECT_EQ(data.files[i], data.names[i]);
            got += std::string(" ") + data.names[i];
        }
        return true;
    });
    EXPECT_EQ(VWindow::AcceptsDropFile(box.GetHandle()), nullptr);
    form.SetAcceptDropFile(true);
    const HWND target = VWindow::AcceptsDropFile(box.GetHandle());
    EXPECT_EQ(target, form.GetHandle());
    for (bool wide : {false, true}) {
        EXPECT_TRUE(VWindow::DropFile(target, files, VPoint(5, 6), false, wide));
        HandleMessages();
        EXPECT_EQ(std::exchange(got, ""), "5,6 C:\\Straße.txt C:\\b");
    }
    const VRect client = form.GetClientRectangle(true);
    testing_platform::MovePointer(client.x + 70, client.y + 8);
    HandleMessages();
    EXPECT_TRUE(VWindow::DropFile(target, files));
    HandleMessages();
    EXPECT_TRUE(got.starts_with("70,8 ")) << got;
}

TEST_F(WindowEventTest, HelpIsAskedForByTheControl) {
    VApplication application;
    box.SetHelpID(77);
    VHelpEventData asked;
    events.On<VHelpEventData>(box, HelpEvent, [&](auto& data) {
        asked = data;
        return true;
    });
    EXPECT_TRUE(box.InvokeHelp());
    EXPECT_EQ(asked.helpID, 77);
    EXPECT_EQ(asked.controlID, static_cast<int>(box.GetWindowID()));
    EXPECT_EQ(asked.window, box.GetHandle());
    events.Take();
    HELPINFO menu = {};
    menu.cbSize = sizeof menu;
    menu.iContextType = HELPINFO_MENUITEM;
    box.SendMessage(VMessage(WM_HELP, 0, AddressOf(menu)));
    EXPECT_EQ(events.Take(), "");

    // A click for the context menu brings the help, unless there is a menu or no file.
    const auto clicked = reinterpret_cast<unsigned long>(box.GetHandle());
    form.SetHelpFile("orders.hlp");
    box.SendMessage(VMessage(WM_CONTEXTMENU, clicked, MAKELONG(5, 5)));
    const auto request = testing_platform::GetLastHelpRequest();
    EXPECT_EQ(request.command, static_cast<UINT>(HELP_CONTEXTMENU));
    EXPECT_EQ(request.file, "orders.hlp");
    EXPECT_EQ(request.window, box.GetHandle());
    ASSERT_EQ(request.topics.size(), 1u);
    EXPECT_EQ(request.topics[0], std::pair(DWORD(box.GetWindowID()), DWORD(77)));
}

// --- Items that their owner draws ---

TEST_F(WindowEventTest, ItemsAskTheirControlBeforeTheWindow) {
    MEASUREITEMSTRUCT item = {};
    item.CtlType = ODT_LISTBOX;
    item.CtlID = box.GetWindowID();
    item.itemID = 3;
    item.itemData = 0x123456789A;
    events.On<VMeasureItemEventData>(box, MeasureItemEvent, [&](auto& data) {
        EXPECT_EQ(data.control, box.GetHandle());
        EXPECT_EQ(data.itemData, 0x123456789A);
        data.itemHeight = 30;
        return false;
    });
    Send(WM_MEASUREITEM, 0, AddressOf(item));
    EXPECT_EQ(events.Take(), "box.MeasureItemEvent form.MeasureItemEvent");
    EXPECT_EQ(item.itemHeight, 30);

    COMPAREITEMSTRUCT pair = {};
    pair.CtlType = ODT_LISTBOX;
    pair.CtlID = box.GetWindowID();
    pair.itemData1 = 5;
    pair.itemData2 = 9;
    events.On<VCompareItemEventData>(form, CompareItemEvent, [](auto& data) {
        data.result = data.firstItemData < data.secondItemData ? -1 : 1;
        return true;
    });
    EXPECT_EQ(Send(WM_COMPAREITEM, 0, AddressOf(pair)), -1);

    // A list whose items nobody else shall hear of.
    struct List : VControl {
        bool IgnoreDeleteItem() const override { return true; }
    } list;
    ASSERT_TRUE(list.Create(&form, VRect(0, 0, 9, 9), "", WS_CHILD, 0));
    DELETEITEMSTRUCT deleted = {};
    deleted.CtlType = ODT_LISTBOX;
    deleted.CtlID = list.GetWindowID();
    deleted.hwndItem = list.GetHandle();
    events.Take();
    EXPECT_TRUE(Send(WM_DELETEITEM, 0, AddressOf(deleted)));
    EXPECT_EQ(events.Take(), "");
}

TEST_F(WindowEventTest, MenuItemsAskTheMenusAroundThem) {
    VMenu bar;
    VPopupMenu popup("Orders");
    VMenuItem entry(200, "Open");
    bar.AddPopup(&popup);
    popup.AddItem(&entry);
    form.SetMenu(&bar);
    events.Name(bar, "bar");
    events.Name(popup, "popup");
    events.Name(entry, "entry");
    events.Take();

    const HDC dc = CreateCompatibleDC(nullptr);
    DRAWITEMSTRUCT item = {};
    item.CtlType = ODT_MENU;
    item.itemID = 200;
    item.hDC = dc;
    item.rcItem = {1, 2, 11, 22};
    events.On<VDrawItemEventData>(entry, DrawItemEvent, [&](auto& data) {
        EXPECT_EQ(data.rectangle, VRect(1, 2, 10, 20));
        EXPECT_EQ(data.canvas->GetHandle(), dc);
        EXPECT_EQ(data.control, nullptr);
        return false;
    });
    Send(WM_DRAWITEM, 0, AddressOf(item));
    EXPECT_EQ(events.Take(), "entry.DrawItemEvent popup.DrawItemEvent bar.DrawItemEvent "
                             "form.DrawItemEvent");
    events.On(popup, DrawItemEvent, [](VEventData&) { return true; });
    Send(WM_DRAWITEM, 0, AddressOf(item));
    EXPECT_EQ(events.Take(), "entry.DrawItemEvent popup.DrawItemEvent");
    form.SetMenu(nullptr);
    DeleteDC(dc);
}

// --- News from the system ---

TEST_F(WindowEventTest, NewsOfColoursReachesAllWindows) {
    VWindow inside;
    ASSERT_TRUE(inside.Create(&box, VRect(0, 0, 9, 9), "", WS_CHILD, 0));
    events.Name(inside, "inside");
    events.Take();
    Send(WM_SYSCOLORCHANGE);
    EXPECT_EQ(events.Take(),
              "form.SysColorChangeEvent box.SysColorChangeEvent inside.SysColorChangeEvent");
    EXPECT_FALSE(Send(WM_QUERYNEWPALETTE));
    events.On(box, QueryNewPaletteEvent, [](VEventData&) { return true; });
    EXPECT_TRUE(Send(WM_QUERYNEWPALETTE));
    events.Take();
    Send(WM_PALETTECHANGED, reinterpret_cast<unsigned long>(box.GetHandle()));
    EXPECT_EQ(events.Take(), "form.PaletteChangedEvent");
}

TEST_F(WindowEventTest, DevicesAreDescribedByTheirKind) {
    std::string heard;
    events.On<VDeviceChangeEventData>(form, DeviceChangeEvent, [&](auto& data) {
        heard = std::to_string(data.kind) + ' ' + std::to_string(static_cast<int>(data.deviceType));
        if (data.deviceType == VDeviceType::Port)
            heard += std::string(" ") +
                     static_cast<VPortDeviceChangeEventData&>(data).portName.GetAnsiText();
        if (data.deviceType == VDeviceType::Volume)
            heard +=
                " " + std::to_string(static_cast<VVolumeDeviceChangeEventData&>(data).unitMask);
        if (data.kind == 0x45)
            heard +=
                " " + std::to_string(static_cast<VVolumeLockDeviceChangeEventData&>(data).drive);
        return true;
    });
    const struct {
        DWORD size = sizeof(*this), type = 3, reserved = 0;
        char name[8] = "LPT1";
    } port;
    const DWORD volume[5] = {sizeof volume, 2, 0, 8, 1};
    const BYTE lock[8] = {1, 0, 0, 0, 2, 3, 4, 5};
    const struct {
        unsigned long kind;
        long lParam;
        const char* heard;
    } cases[] = {{0x8000, AddressOf(port), "32768 3 LPT1"},
                 {0x8004, AddressOf(volume), "32772 2 8"},
                 {0x8045, AddressOf(lock), "69 -1 4"},
                 {0x0018, 0, "24 -1"},
                 {0x0023, 0, ""},
                 {0x0048, 0, ""},
                 {0x8000, 0, ""}};
    for (const auto& c : cases) {
        Send(WM_DEVICECHANGE, c.kind, c.lParam);
        EXPECT_EQ(std::exchange(heard, ""), c.heard) << c.kind;
    }
}

TEST_F(WindowEventTest, ANewLanguageMayBeRefused) {
    struct Typing : VWindow {
        bool DefaultProcess(const VMessage& message, long& result) override {
            accepts |= message.message == WM_INPUTLANGCHANGEREQUEST;
            return VWindow::DefaultProcess(message, result);
        }
        bool accepts = false;
    } typing;
    ASSERT_TRUE(typing.Create(nullptr));
    int answer = 0;
    events.On<VInputLangChangeRequestEventData>(typing, InputLangChangeRequestEvent,
                                                [&](auto& data) {
                                                    data.result = answer;
                                                    return false;
                                                });
    typing.SendMessage(VMessage(WM_INPUTLANGCHANGEREQUEST, 1, 0x4070407));
    EXPECT_FALSE(typing.accepts);
    answer = 1;
    typing.SendMessage(VMessage(WM_INPUTLANGCHANGEREQUEST, 1, 0x4070407));
    EXPECT_TRUE(typing.accepts);
}

}  // namespace
