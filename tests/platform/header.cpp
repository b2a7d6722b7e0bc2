// Column headings: their messages, and how a person clicks, widens and moves them.
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "commctrl.h"
#include "testing.h"
#include "windows.h"

using namespace testing_platform;

namespace {

// A parent that notes what it hears. The headings have 100, 50 and 80 pixels.
struct HeaderTest : testing::Test {
    // The window is created before its user data is set, so what it receives while being created
    // finds no fixture in Handle and gets the default treatment. Make comes last because the
    // heading needs the parent.
    HeaderTest() {
        WNDCLASS type{};
        type.lpfnWndProc = Handle;
        type.lpszClassName = "headings";
        RegisterClass(&type);
        parent = CreateWindowEx(0, "headings", "", WS_POPUP | WS_VISIBLE, 0, 0, 400, 300, nullptr,
                                nullptr, nullptr, nullptr);
        SetWindowLong(parent, GWL_USERDATA, reinterpret_cast<LONG_PTR>(this));
        Make(HDS_BUTTONS);
    }
    ~HeaderTest() override {
        DestroyWindow(parent);
        Settle();
    }

    // Finds the fixture through the window's user data, checks that the notification comes from
    // the current heading with number 9, notes it in heard and lets whenTold answer. Other
    // messages take the default way.
    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* test = reinterpret_cast<HeaderTest*>(GetWindowLong(window, GWL_USERDATA));
        if (!test || message != WM_NOTIFY)
            return DefWindowProc(window, message, wParam, lParam);
        auto& record = *reinterpret_cast<const NMHEADER*>(lParam);
        EXPECT_EQ(record.hdr.hwndFrom, test->header);
        EXPECT_EQ(record.hdr.idFrom, 9u);
        // Codes are negative numbers kept unsigned, so a lower one is a smaller value: this holds
        // from HDN_ITEMCHANGING down to -399. NM_CLICK lies above that range and is noted without
        // an item, as in "beside;" against "click 1;".
        const bool isOfItem = record.hdr.code <= HDN_ITEMCHANGING && record.hdr.code > 0U - 400;
        static const std::map<UINT, std::string> names{{NM_CLICK, "beside"},
                                                       {NM_DBLCLK, "beside twice"},
                                                       {HDN_ITEMCHANGING, "changing"},
                                                       {HDN_ITEMCHANGED, "changed"},
                                                       {HDN_ITEMCLICK, "click"},
                                                       {HDN_ITEMDBLCLICK, "double"},
                                                       {HDN_DIVIDERDBLCLICK, "divider"}};
        const auto name = names.find(record.hdr.code);
        // A code without a name, such as HDN_BEGINTRACK, leaves no trace in heard but still
        // reaches whenTold below.
        if (name != names.end())
            test->heard +=
                name->second + (isOfItem ? " " + std::to_string(record.iItem) : "") + ";";
        return test->whenTold ? test->whenTold(record) : 0;
    }

    void Make(DWORD style) {
        if (header)
            DestroyWindow(header);
        header = CreateWindowEx(0, "SysHeader32", "", WS_CHILD | WS_VISIBLE | style, 10, 10, 300,
                                22, parent, reinterpret_cast<HMENU>(9), nullptr, nullptr);
        const struct {
            const char* title;
            int width;
        } headings[] = {{"Name", 100}, {"Size", 50}, {"Date", 80}};
        // 99 is past the end, which puts a heading after those already there.
        for (auto& [title, width] : headings)
            Add(99, title, width);
        Settle();
        heard.clear();
    }
    int Add(int index, const char* title, int width) const {
        HDITEM item{};
        item.mask = HDI_TEXT | HDI_WIDTH;
        item.pszText = const_cast<char*>(title);
        item.cxy = width;
        return static_cast<int>(SendMessage(header, HDM_INSERTITEM, index, ToLong(&item)));
    }
    static LPARAM ToLong(const void* data) { return reinterpret_cast<LPARAM>(data); }
    HDITEM Get(int index) const {
        HDITEM item{};
        item.mask = HDI_WIDTH | HDI_FORMAT | HDI_LPARAM;
        SendMessage(header, HDM_GETITEM, index, ToLong(&item));
        return item;
    }
    // The titles as they stand from left to right.
    std::string GetTitles() const {
        Settle();
        std::string titles;
        int last = -1;
        // Titles are found by probing pixels, not by counting items, so moved headings appear in
        // their visible order and one with no width is missing.
        for (int x = 0; x < 300; x++) {
            HDHITTESTINFO test{{x, 5}, 0, 0};
            SendMessage(header, HDM_HITTEST, 0, ToLong(&test));
            // Dividers are skipped before last changes, and further pixels of the same item are
            // dropped by the comparison, so a heading of 100 pixels gives its title once.
            if (test.flags != HHT_ONHEADER || std::exchange(last, test.iItem) == test.iItem)
                continue;
            char text[20];
            HDITEM item{};
            item.mask = HDI_TEXT;
            item.pszText = text;
            item.cchTextMax = sizeof text;
            SendMessage(header, HDM_GETITEM, test.iItem, ToLong(&item));
            titles += std::string(text) + " ";
        }
        return titles;
    }
    std::string Take() {
        Settle();
        return std::exchange(heard, {});
    }
    // Turns a place in the heading into one on the screen: the parent is at 0, 0 and the heading
    // at 10, 10, so At(120) is 130, 20, inside "Size".
    static POINT At(int x) { return {10 + x, 20}; }

    HWND parent, header = nullptr;
    std::string heard;
    std::function<LRESULT(const NMHEADER&)> whenTold;
};

TEST_F(HeaderTest, HeadingsComeChangeAndGo) {
    EXPECT_EQ(Add(1, "New", 30), 1);
    EXPECT_EQ(Add(-1, "", 30), -1);
    EXPECT_EQ(GetTitles(), "Name New Size Date ");
    // Only format and lParam are in the mask, so the width of 30 has to survive.
    HDITEM item{};
    item.mask = HDI_FORMAT | HDI_LPARAM;
    item.fmt = HDF_STRING | HDF_RIGHT;
    item.lParam = 77;
    EXPECT_TRUE(SendMessage(header, HDM_SETITEM, 1, ToLong(&item)));
    EXPECT_EQ(Take(), "changing 1;changed 1;");
    EXPECT_EQ(Get(1).fmt, HDF_STRING | HDF_RIGHT);
    EXPECT_EQ(Get(1).lParam, 77);
    EXPECT_EQ(Get(1).cxy, 30);
    whenTold = [](const NMHEADER& record) { return record.hdr.code == HDN_ITEMCHANGING; };
    EXPECT_FALSE(SendMessage(header, HDM_SETITEM, 2, ToLong(&item)));
    EXPECT_EQ(Get(2).lParam, 0) << "changes can be refused";
    EXPECT_TRUE(SendMessage(header, HDM_DELETEITEM, 0, 0));
    EXPECT_FALSE(SendMessage(header, HDM_DELETEITEM, 3, 0));
    EXPECT_FALSE(SendMessage(header, HDM_GETITEM, 3, ToLong(&item)));
    EXPECT_EQ(GetTitles(), "New Size Date ");
    EXPECT_EQ(SendMessage(header, HDM_GETITEMCOUNT, 0, 0), 3);
}

TEST_F(HeaderTest, PlacesAreTold) {
    // The edge of item 0 is at 100, and its divider reaches to both sides: 102 lies within item 1
    // yet reports item 0. The right and lower bounds are outside: 300 and 22 are the first pixels
    // beyond.
    const struct {
        POINT place;
        UINT flags;
        int item;
    } places[] = {
        {{5, 5}, HHT_ONHEADER, 0},   {{98, 5}, HHT_ONDIVIDER, 0}, {{102, 5}, HHT_ONDIVIDER, 0},
        {{120, 5}, HHT_ONHEADER, 1}, {{250, 5}, HHT_NOWHERE, -1}, {{-1, 5}, HHT_TOLEFT, -1},
        {{5, 22}, HHT_BELOW, -1},    {{5, -1}, HHT_ABOVE, -1},    {{300, 5}, HHT_TORIGHT, -1},
    };
    for (auto& [place, flags, item] : places) {
        HDHITTESTINFO test{place, 0, 0};
        EXPECT_EQ(SendMessage(header, HDM_HITTEST, 0, ToLong(&test)), item) << place.x;
        EXPECT_EQ(test.flags, flags) << place.x;
    }
}

TEST_F(HeaderTest, HasRoomForItsFont) {
    const HFONT large = CreateFont(40, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "");
    for (const HFONT font : {HFONT(), large}) {
        SendMessage(header, WM_SETFONT, reinterpret_cast<WPARAM>(font), 0);
        // The layout takes the heading's height off the top of the area: with the font of 40 it is
        // 40 + 9 = 49, and 51 of the 100 rows remain.
        RECT area{0, 0, 300, 100};
        WINDOWPOS place{};
        HDLAYOUT layout{&area, &place};
        SendMessage(header, HDM_LAYOUT, 0, ToLong(&layout));
        EXPECT_EQ(place.cy, font ? 49 : 22);
        EXPECT_EQ(area.top, place.cy);
    }
    DeleteObject(large);
}

TEST_F(HeaderTest, OneClickIsToldOnce) {
    Click(At(120));
    EXPECT_EQ(Take(), "click 1;");
    Click(At(260));
    EXPECT_EQ(Take(), "beside;");
    Drag(At(20), At(120));
    EXPECT_EQ(Take(), "") << "released on another one";
    DoubleClick(At(40));
    EXPECT_EQ(Take(), "click 0;double 0;click 0;");
    DoubleClick(At(280));
    EXPECT_EQ(Take(), "beside;beside twice;beside;");
    DoubleClick(At(99));
    EXPECT_EQ(Take(), "divider 0;");
    Make(0);
    Click(At(20));
    EXPECT_EQ(Take(), "") << "these are no buttons";
}

TEST_F(HeaderTest, DividersChangeWidths) {
    // The pointer's way is added to the old width: 139 - 99 = 40 makes 140, although the pointer
    // ends at 139.
    Drag(At(99), At(139));
    EXPECT_EQ(Take(), "changing 0;changed 0;");
    EXPECT_EQ(Get(0).cxy, 140);
    // 50 - 169 would be negative, so the width stops at 0.
    Drag(At(189), At(20));
    EXPECT_EQ(Take(), "changing 1;changed 1;");
    EXPECT_EQ(Get(1).cxy, 0);
    EXPECT_EQ(GetTitles(), "Name Date ");
    // Two edges now share 140. Right of it the hidden item 1 is taken and grows by 30; left of it,
    // as with 139 below, item 0 would be.
    Drag(At(141), At(171));
    Take();
    EXPECT_EQ(Get(1).cxy, 30) << "what is hidden can be found again";
    EXPECT_EQ(Get(0).cxy, 140);

    whenTold = [](const NMHEADER& record) { return record.hdr.code == HDN_ITEMCHANGING; };
    Drag(At(249), At(149));
    EXPECT_EQ(Take(), "changing 2;");
    EXPECT_EQ(Get(2).cxy, 80);
    whenTold = [](const NMHEADER& record) { return record.hdr.code == HDN_BEGINTRACK; };
    Drag(At(139), At(39));
    EXPECT_EQ(Take(), "");
}

TEST_F(HeaderTest, HeadingsAreMovedIfTheStyleSaysSo) {
    Drag(At(20), At(260));
    EXPECT_EQ(GetTitles(), "Name Size Date ");
    Make(HDS_BUTTONS | HDS_DRAGDROP);
    Drag(At(30), At(260));
    EXPECT_EQ(Take(), "changed 0;");
    EXPECT_EQ(GetTitles(), "Size Date Name ");
    Drag(At(60), At(5));
    EXPECT_EQ(GetTitles(), "Date Size Name ");
    // The change is left from the last drag, whose notes weren't taken yet. Item 2 stands first
    // now, so the click has its number and not 0.
    Click(At(5));
    EXPECT_EQ(Take(), "changed 2;click 2;") << "they keep their numbers";
    // The index is also the place: New comes second, before Size. Item 0 is Name, which stood
    // last.
    Add(1, "New", 20);
    SendMessage(header, HDM_DELETEITEM, 0, 0);
    EXPECT_EQ(GetTitles(), "Date New Size ");
}

TEST_F(HeaderTest, HandlersMayDeleteHeadingsAndTheWhole) {
    for (UINT code : {HDN_BEGINTRACK, HDN_TRACK, HDN_ENDTRACK, HDN_ITEMCHANGING, HDN_ITEMCHANGED,
                      HDN_ITEMCLICK, HDN_ITEMDBLCLICK})
        for (bool isWhole : {false, true}) {
            Make(HDS_BUTTONS);
            // The handler returns 0 and so refuses nothing: the control goes on with its drag or
            // click after its items or its window are gone.
            whenTold = [&](const NMHEADER& record) {
                if (record.hdr.code == code && !isWhole)
                    while (SendMessage(header, HDM_DELETEITEM, 0, 0)) {
                    }
                else if (record.hdr.code == code)
                    DestroyWindow(header);
                return 0;
            };
            Drag(At(99), At(139));
            DoubleClick(At(20));
            Take();
            // For the whole window this also proves that the notification came, since nothing else
            // destroys it here.
            EXPECT_EQ(IsWindow(header), !isWhole) << code;
            // The function refers to code and isWhole, and must be gone before they are and before
            // Make() causes new notifications.
            whenTold = nullptr;
        }
}

}  // namespace
