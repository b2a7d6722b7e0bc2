#include "vdocking.h"

#include <algorithm>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <random>

#include "commctrl.h"
#include "deletions.h"
#include "shown.h"
#include "testing.h"
#include "vstatusbar.h"
#include "vtoolbar.h"
#include "vwindowevent.h"
#include "windows.h"

using namespace testing_platform;

void PrintTo(const VRect& rect, std::ostream* out) {
    *out << rect.x << ',' << rect.y << ' ' << rect.width << 'x' << rect.height;
}

namespace {

// A tool that is 120 pixels long and 24 thick, whichever way its row runs.
class Tool : public VControl {
    VCLASS(Tool, VControl)
public:
    Tool() { SetEventHandler(CalculateSizeEvent, this, &Tool::Measure); }
    bool Measure(VWindow*, VCalculateSizeEventData* data) {
        const bool isUpright = data->rectangle.width < data->rectangle.height;
        data->rectangle.width = isUpright ? 24 : 120;
        data->rectangle.height = isUpright ? 120 : 24;
        return true;
    }
};

// A form with a client window, whose client area begins at a round place of the screen.
struct DockingTest : testing::Test {
    DockingTest() {
        form.Create(nullptr, VRect(0, 0, 600, 400), "form");
        const VRect client = form.GetClientRectangle(true);
        form.Move(VRect(100 - client.x, 100 - client.y, 600, 400));
        form.Move(VRect(100 - client.x, 100 - client.y, 600 + 500 - client.width,
                        400 + 300 - client.height));
        rest.Create(&form, VRect(), "", WS_CHILD | WS_VISIBLE, 0);
        form.SetClientWindow(&rest);
        events.Name(tool, "tool");
    }

    void Dock(VWindow& window, VDockPosition position, int index = 0, int offset = 0) {
        window.SetDockedParent(&form);
        window.SetDockedOffset(offset);
        window.SetDockedPosition(position, index);
        LayOut();
    }
    void DockTool(VDockPosition position) {
        tool.Create(&form, VRect(0, 0, 120, 24), "tool", WS_CHILD | WS_VISIBLE, 0);
        Dock(tool, position);
        HandleMessages();
    }
    void LayOut() {
        VRect area = form.GetClientRectangle();
        form.AdjustClientRectangle(area, true);
        EXPECT_TRUE(!form.GetClientWindow() || rest.GetRectangle() == area);
    }

    // Presses the tool near its corner, and takes it to a place of the screen.
    void Grab(const VWindow& window, VPoint to) {
        const VRect place = window.GetRectangle(true);
        MovePointer(place.x + 6, place.y + 6);
        HandleMessages();
        PressButton(VK_LBUTTON);
        MovePointer(place.x + 10, place.y + 6);
        HandleMessages();
        MovePointer(to.x, to.y);
        HandleMessages();
    }
    void Drag(const VWindow& window, VPoint to) {
        Grab(window, to);
        ReleaseButton(VK_LBUTTON);
        HandleMessages();
    }

    // The place of the bar that a window lies in.
    VRect GetBar(const VWindow& window) const { return window.GetParent()->GetRectangle(); }

    // Equal numbers stand for equal desktops.
    static size_t GetPicture() {
        HandleMessages();
        const std::string file = getenv("HOME") + std::string("/desktop.png");
        EXPECT_TRUE(SaveDesktop(file));
        std::ifstream in(file, std::ios::binary);
        return std::hash<std::string>()({std::istreambuf_iterator<char>(in), {}});
    }

    Events events;
    VForm form;
    VControl rest;
    Tool tool;
};

TEST_F(DockingTest, RowsLieAlongTheEdges) {
    DockTool(VDockTop);
    EXPECT_EQ(GetBar(tool), VRect(0, 0, 500, 28));
    EXPECT_EQ(tool.GetRectangle(), VRect(0, 2, 120, 24));
    EXPECT_EQ(rest.GetRectangle(), VRect(0, 28, 500, 272));

    // Windows of a row don't lie on one another; the thickest tells the height.
    Tool second, third, fourth;
    for (Tool* each : {&second, &third, &fourth})
        each->Create(&form, VRect(0, 0, 120, 24), "", WS_CHILD | WS_VISIBLE, 0);
    events.On<VCalculateSizeEventData>(second, CalculateSizeEvent, [](auto& data) {
        data.rectangle = VRect(0, 0, 60, 40);
        return true;
    });
    Dock(second, VDockTop, 0, 50);
    EXPECT_EQ(second.GetDockedOffset(), 120);
    EXPECT_EQ(second.GetParent(), tool.GetParent());
    EXPECT_EQ(GetBar(tool), VRect(0, 0, 500, 44));
    const COLORREF face = GetSysColor(COLOR_BTNFACE), line = GetSysColor(COLOR_3DLIGHT);
    EXPECT_EQ(ColorAt(*tool.GetParent(), 300, 27), face);
    EXPECT_EQ(ColorAt(*tool.GetParent(), 300, 43), line);
    Dock(third, VDockTop, 1, 30);
    EXPECT_EQ(GetBar(third), VRect(0, 44, 500, 28));
    EXPECT_EQ(third.GetRectangle(), VRect(30, 2, 120, 24));
    Dock(fourth, VDockLeft);
    EXPECT_EQ(GetBar(fourth), VRect(0, 72, 28, 228));
    EXPECT_EQ(fourth.GetRectangle(), VRect(2, 0, 24, 120));
    Dock(third, VDockBottom);
    EXPECT_EQ(GetBar(third), VRect(0, 274, 500, 28));
    Dock(fourth, VDockRight);
    EXPECT_EQ(GetBar(fourth), VRect(474, 44, 28, 228));
    EXPECT_EQ(rest.GetRectangle(), VRect(0, 44, 472, 228));

    // A thicker window in a lower row keeps the outer edge, and asking changes nothing.
    Dock(second, VDockBottom, 0, 200);
    EXPECT_EQ(GetBar(third), VRect(0, 258, 500, 44));
    VRect area = form.GetClientRectangle();
    form.AdjustClientRectangle(area, false);
    EXPECT_EQ(area, rest.GetRectangle());
    form.CreateStatusBar();
    EXPECT_EQ(GetBar(third).y, 258 - form.GetStatusBar()->GetHeight());
    form.GetStatusBar()->SetVisible(false);
    LayOut();
    EXPECT_EQ(GetBar(third).y, 258);
    form.SetStatusBar((delete form.GetStatusBar(), nullptr));
}

TEST_F(DockingTest, StandsWindowsThatFitNowhere) {
    tool.SetDockWrappable(true);
    form.SetRectangle(VRect(100, 100, 120, 120));
    for (const VDockPosition position : {VDockLeft, VDockTop}) {
        DockTool(position);
        EXPECT_EQ(tool.GetRectangle().width, position == VDockLeft ? 24 : 120);
    }
}

TEST_F(DockingTest, IsDraggedToEveryEdge) {
    DockTool(VDockTop);
    int changes = 0;
    VDockingChangeEventData last;
    events.On<VDockingChangeEventData>(tool, DockingChangeEvent, [&](auto& data) {
        last = data;
        return ++changes, false;
    });
    const struct {
        VPoint place;
        VDockPosition position;
        VRect bar, tool;
    } cases[] = {
        {{105, 250}, VDockLeft, {0, 0, 28, 300}, {2, 144, 24, 120}},
        {{300, 395}, VDockBottom, {0, 274, 500, 28}, {194, 2, 120, 24}},
        {{595, 200}, VDockRight, {474, 0, 28, 300}, {2, 94, 24, 120}},
        {{250, 102}, VDockTop, {0, 0, 500, 28}, {144, 2, 120, 24}},
    };
    VDockPosition former = VDockTop;
    for (const auto& each : cases) {
        Drag(tool, each.place);
        EXPECT_EQ(tool.GetDockedPosition(), each.position);
        EXPECT_EQ(GetBar(tool), each.bar);
        EXPECT_EQ(tool.GetRectangle(), each.tool);
        EXPECT_EQ(last.previousPosition, former);
        EXPECT_EQ(last.newPosition, each.position);
        former = each.position;
    }
    EXPECT_EQ(changes, 4);
    EXPECT_EQ(rest.GetRectangle(), VRect(0, 28, 500, 272));

    // Also when the program is slower than the person.
    MovePointer(250, 102);
    PressButton(VK_LBUTTON);
    for (const int y : {150, 399})
        MovePointer(300, y);
    ReleaseButton(VK_LBUTTON);
    HandleMessages();
    EXPECT_EQ(tool.GetDockedPosition(), VDockBottom);
    Drag(tool, {250, 102});

    // Where it may not be, it stays as it is.
    tool.SetDockableAtPosition(false, VDockLeft);
    tool.SetDockableAtPosition(false, VDockFloating);
    Drag(tool, {105, 250});
    EXPECT_EQ(tool.GetDockedPosition(), VDockTop);
    EXPECT_EQ(last.newPosition, VDockTop);
}

TEST_F(DockingTest, SharesRowsAndMakesNewOnes) {
    DockTool(VDockTop);
    Tool other;
    other.Create(&form, VRect(0, 0, 120, 24), "", WS_CHILD | WS_VISIBLE, 0);
    Dock(other, VDockLeft);
    Drag(other, {306, 116});
    EXPECT_EQ(other.GetDockedPosition(), VDockTop);
    EXPECT_EQ(other.GetParent(), tool.GetParent());
    EXPECT_EQ(other.GetRectangle(), VRect(200, 2, 120, 24));

    Drag(other, {206, 129});  // the lower end of the row
    EXPECT_EQ(other.GetDockedIndex(), 1);
    EXPECT_EQ(GetBar(other), VRect(0, 28, 500, 28));
    Drag(other, {206, 86});  // above the first one
    EXPECT_EQ(other.GetDockedIndex(), 0);
    EXPECT_EQ(tool.GetDockedIndex(), 1);
    EXPECT_EQ(GetBar(tool), VRect(0, 28, 500, 28));

    // Beside the rows at the top it lands where it was dropped, too.
    Drag(other, {105, 250});
    EXPECT_EQ(GetBar(other), VRect(0, 28, 28, 272));
    EXPECT_EQ(other.GetRectangle(true).y, 244);
}

TEST_F(DockingTest, FloatsInAFrameOfItsSize) {
    DockTool(VDockTop);
    VDockFloatingForm* frame = tool.GetDockedFrame();
    EXPECT_FALSE(frame->GetVisible());
    Drag(tool, {300, 250});
    EXPECT_EQ(tool.GetDockedPosition(), VDockFloating);
    EXPECT_EQ(tool.GetParent(), frame);
    EXPECT_TRUE(frame->GetVisible());
    EXPECT_EQ(tool.GetRectangle(), VRect(0, 0, 120, 24));
    EXPECT_EQ(frame->GetClientRectangle(), VRect(0, 0, 120, 24));
    EXPECT_EQ(frame->GetLeft(), 294);
    EXPECT_EQ(rest.GetRectangle(), VRect(0, 0, 500, 300));

    // Enter drops it as well, whoever has the focus.
    Grab(*frame, {320, 270});
    PressKeys({VK_RETURN});
    HandleMessages();
    EXPECT_FALSE(tool.GetDockDragging());
    EXPECT_EQ(frame->GetLeft(), 314);
    ReleaseButton(VK_LBUTTON);
    HandleMessages();

    // Its caption drags it on, and back.
    Drag(*frame, {350, 300});
    EXPECT_EQ(frame->GetLeft(), 344);
    EXPECT_TRUE(frame->GetVisible());
    Drag(*frame, {105, 200});
    EXPECT_EQ(tool.GetDockedPosition(), VDockLeft);
    EXPECT_EQ(GetBar(tool), VRect(0, 0, 28, 300));
    EXPECT_FALSE(frame->GetVisible());

    // Closing it closes the tool, if that doesn't mind.
    Drag(tool, {300, 250});
    bool minds = true;
    events.On(tool, CloseEvent, [&](VEventData&) { return minds; });
    frame->Close();
    HandleMessages();
    EXPECT_TRUE(tool.GetValid());
    minds = false;
    frame->Close();
    HandleMessages();
    EXPECT_FALSE(tool.GetValid());
    tool.Create(&form, VRect(0, 0, 120, 24), "", WS_CHILD | WS_VISIBLE, 0);
    Dock(tool, VDockFloating);
    EXPECT_TRUE(frame->GetVisible());
    EXPECT_EQ(frame->GetClientRectangle(), VRect(0, 0, 120, 24));
    EXPECT_EQ(::GetWindow(frame->GetHandle(), GW_OWNER), form.GetHandle());

    auto* gone = new Tool;
    gone->Create(&form, VRect(0, 0, 120, 24), "", WS_CHILD | WS_VISIBLE, 0);
    Dock(*gone, VDockFloating);
    EXPECT_TRUE(gone->GetDockedFrame()->GetVisible());
    events.On(*gone, CloseEvent, [&](VEventData&) {
        delete std::exchange(gone, nullptr);
        return true;
    });
    gone->GetDockedFrame()->Close();
    HandleMessages();
    EXPECT_EQ(gone, nullptr);
}

TEST_F(DockingTest, FormsLeaveTheirFrameWhenTheyAreDocked) {
    for (VWindow* owner : {static_cast<VWindow*>(&form), static_cast<VWindow*>(nullptr)}) {
        VForm palette;
        palette.Create(owner, VRect(300, 300, 150, 200), "palette");
        HandleMessages();
        const VStyle style = palette.GetStyle();
        Dock(palette, VDockRight);
        HandleMessages();
        EXPECT_FALSE(palette.GetDockedFrame()->GetVisible());
        EXPECT_EQ(palette.GetRectangle(), VRect(2, 0, 150, 200));
        EXPECT_EQ(palette.GetClientRectangle(), VRect(0, 0, 150, 200));
        EXPECT_EQ(GetBar(palette), VRect(500 - 152, 0, 154, 300));

        Drag(palette, {250, 150});
        const VDockFloatingForm* frame = palette.GetDockedFrame();
        EXPECT_TRUE(frame->GetVisible());
        EXPECT_EQ(frame->GetStyle(), style);
        EXPECT_EQ(frame->GetText(), "palette");
        EXPECT_EQ(frame->GetClientRectangle(), VRect(0, 0, 150, 200));
        EXPECT_EQ(palette.GetRectangle(), VRect(0, 0, 150, 200));

        VControl field;
        field.Create(&palette, VRect(0, 0, 50, 20), "", WS_CHILD | WS_VISIBLE, 0);
        Click({frame->GetLeft() + 20, field.GetRectangle(true).y + 5});
        HandleMessages();
        field.SetFocus();
        Drag(*frame, {300, 250});
        EXPECT_TRUE(field.GetFocus());
        EXPECT_EQ(palette.GetDockedPosition(), VDockBottom);
    }
}

TEST_F(DockingTest, InterruptedDragsLeaveNoTrace) {
    DockTool(VDockTop);
    VControl field;
    field.Create(&form, VRect(200, 100, 50, 20), "", WS_CHILD | WS_VISIBLE, 0);
    field.SetFocus();
    const size_t before = GetPicture();
    const struct {
        const char* name;
        std::function<void()> interrupt;
    } cases[] = {
        {"Escape", [] { PressKeys({VK_ESCAPE}); }},
        {"right button", [] { PressButton(VK_RBUTTON), ReleaseButton(VK_RBUTTON); }},
        {"capture", [] { ::ReleaseCapture(); }},
        {"another window", [&] { field.SetCapture(), field.SetCapture(false); }},
    };
    for (const auto& [name, interrupt] : cases) {
        Grab(tool, {300, 250});
        EXPECT_TRUE(tool.GetDockDragging()) << name;
        EXPECT_NE(GetPicture(), before) << name;
        interrupt();
        HandleMessages();
        EXPECT_FALSE(tool.GetDockDragging()) << name;
        ReleaseButton(VK_LBUTTON);
        HandleMessages();
        EXPECT_EQ(tool.GetRectangle(), VRect(0, 2, 120, 24)) << name;
        Click({400, 300});  // so that the next press isn't a double click
        EXPECT_EQ(GetPicture(), before) << name;
        EXPECT_TRUE(LockWindowUpdate(GetDesktopWindow())) << name;
        LockWindowUpdate(nullptr);
    }
    // A tool may be deleted meanwhile.
    auto* gone = new Tool;
    gone->Create(&form, VRect(0, 0, 120, 24), "", WS_CHILD | WS_VISIBLE, 0);
    Dock(*gone, VDockTop, 1);
    Grab(*gone, {300, 250});
    delete gone;
    ReleaseButton(VK_LBUTTON);
    LayOut();
    EXPECT_EQ(GetPicture(), before);

    // So may one that is asked for its size, at the beginning of the drag and in the layout.
    for (const int time : {1, 2, 4}) {
        auto asked = std::make_unique<Tool>();
        asked->Create(&form, VRect(0, 0, 120, 24), "", WS_CHILD | WS_VISIBLE, 0);
        Dock(*asked, VDockTop, 1);
        int count = 0;
        events.On(*asked, CalculateSizeEvent, [&](auto&) {
            if (++count == time)
                asked.reset();
            return false;
        });
        Grab(*asked, {300, 385});
        ReleaseButton(VK_LBUTTON);
        HandleMessages();
        EXPECT_FALSE(asked) << time;
        LayOut();
        EXPECT_EQ(GetPicture(), before) << time;
    }

    // Less than 4 pixels are no drag, and neither is Control with the button.
    Grab(tool, {109, 111});
    EXPECT_TRUE(tool.GetDockDragging());
    PressKeys({VK_ESCAPE});
    ReleaseButton(VK_LBUTTON);
    PressKey(VK_CONTROL);
    Grab(tool, {300, 250});
    EXPECT_FALSE(tool.GetDockDragging());
    ReleaseKey(VK_CONTROL);
    ReleaseButton(VK_LBUTTON);
    HandleMessages();
}

TEST_F(DockingTest, ToolbarsWrapAndKeepTheirClicks) {
    VToolbar toolbar;
    int clicks = 0;
    events.On(toolbar, ClickEvent, [&](VEventData&) { return ++clicks; });
    toolbar.Create(&form, VRect(0, 0, 300, 30));
    toolbar.AddBitmap(true, false);
    for (int i = 0; i < 5; i++) {
        VToolbarItemInfo item;
        item.imageIndex = i;
        toolbar.Add(item, i);
    }
    toolbar.SetDockWrappable(true);
    Dock(toolbar, VDockTop);
    HandleMessages();
    const VRect level = toolbar.GetRectangle();
    const VSize button = toolbar.GetButtonSize(true);
    EXPECT_EQ(level.width, 5 * button.width);

    const VRect place = toolbar.GetRectangle(true);
    MovePointer(place.x + 6, place.y + 10);
    PressButton(VK_LBUTTON);
    MovePointer(place.x + 14, place.y + 12);
    HandleMessages();
    EXPECT_FALSE(toolbar.GetDockDragging());
    ReleaseButton(VK_LBUTTON);
    HandleMessages();
    EXPECT_EQ(clicks, 1);

    Drag(toolbar, {105, 200});
    EXPECT_EQ(toolbar.GetDockedPosition(), VDockLeft);
    EXPECT_EQ(toolbar.GetWidth(), button.width);
    EXPECT_GE(toolbar.GetHeight(), 5 * button.height);
    Drag(toolbar, {300, 250});
    EXPECT_EQ(toolbar.GetDockedPosition(), VDockFloating);
    EXPECT_EQ(toolbar.GetDockedFrame()->GetClientRectangle().height, toolbar.GetHeight());
    EXPECT_EQ(clicks, 1);

    const VRect floating = toolbar.GetDockedFrame()->GetRectangle(true);
    for (const bool dockable : {false, true}) {
        toolbar.SetDockable(dockable);
        DoubleClick({floating.x + 20, floating.y + 10});
        HandleMessages();
        EXPECT_EQ(toolbar.GetDockedFrame()->GetRectangle(true), floating) << dockable;
    }

    // At the end of a row there is room for all of it.
    MovePointer(floating.x + 20, floating.y + 10);
    PressButton(VK_LBUTTON);
    HandleMessages();
    MovePointer(590, 105);
    HandleMessages();
    ReleaseButton(VK_LBUTTON);
    HandleMessages();
    EXPECT_EQ(toolbar.GetDockedPosition(), VDockTop);
    EXPECT_EQ(toolbar.GetRectangle(), VRect(500 - level.width, 2, level.width, level.height));

    // Where a column is too long, two take its place.
    const VRect whole = form.GetRectangle();
    form.SetRectangle(VRect(whole.x, whole.y, whole.width, whole.height - 200));
    Dock(toolbar, VDockLeft);
    EXPECT_GT(toolbar.GetWidth(), button.width);
    EXPECT_LE(toolbar.GetHeight(), 100);
    form.SetRectangle(whole);
    EXPECT_EQ(toolbar.GetWidth(), button.width);

    // Nothing of it stays where it was in its row.
    Dock(toolbar, VDockTop, 0, 0);
    HandleMessages();
    toolbar.SetDockedOffset(70);
    LayOut();
    const size_t moved = GetPicture();
    toolbar.GetParent()->Invalidate();
    EXPECT_EQ(GetPicture(), moved);

    // All buttons show, also behind a separator.
    VToolbarItemInfo separator;
    separator.style = TBSTYLE_SEP;
    toolbar.Add(separator, 0);
    for (VDockPosition position : {VDockTop, VDockRight}) {
        Dock(toolbar, position);
        const VRect last = toolbar.GetRectangle(toolbar.Retrieve(5));
        EXPECT_LE(last.x + last.width, toolbar.GetWidth()) << position;
        EXPECT_LE(last.y + last.height, toolbar.GetHeight()) << position;
    }
}

TEST_F(DockingTest, ToolbarsMayBeDeletedWhileTheyAreMeasured) {
    for (const int last : {1, 2, 3, 4}) {
        auto toolbar = std::make_unique<VToolbar>();
        toolbar->Create(&form, VRect(0, 0, 300, 30));
        toolbar->AddBitmap(true, false);
        VToolbarItemInfo item;
        for (int i = 0; i < 5; i++)
            toolbar->Add(item, i);
        toolbar->SetDockWrappable(true);
        Dock(*toolbar, VDockTop);
        int sizes = 0;
        events.On(*toolbar, ResizeEvent, [&](VEventData&) {
            if (++sizes == last)
                toolbar.reset();
            return false;
        });
        toolbar->SetDockedPosition(VDockLeft);
        LayOut();
        EXPECT_FALSE(toolbar) << last;
        EXPECT_EQ(form.GetDockedWindowCount(VDockLeft), 0);
    }
}

TEST_F(DockingTest, WindowsMayBeDeletedWhileTheyAreDocked) {
    for (VDockPosition from : {VDockTop, VDockFloating})
        for (VDockPosition to : {VDockLeft, VDockFloating}) {
            SCOPED_TRACE(10 * from + to);
            if (from == to)
                continue;
            const auto dock = [&](VWindow& window) {
                window.SetDockedParent(&form);
                window.SetDockedPosition(from);
            };
            const auto act = [&](VWindow& window) { window.SetDockedPosition(to); };
            const auto makeToolbar = [&](VToolbar& toolbar) {
                toolbar.Create(&form, VRect(0, 0, 300, 30));
                toolbar.AddBitmap(true, false);
                VToolbarItemInfo item;
                toolbar.Add(item, 0);
                toolbar.SetDockWrappable(true);
                dock(toolbar);
            };
            DeleteInEachMessage<VToolbar>(makeToolbar, act);
            const auto makeForm = [&](VForm& each) {
                each.Create(&form, VRect(0, 0, 300, 30));
                if (from != VDockTop)
                    dock(each);
                else
                    each.SetDockedParent(&form);
            };
            DeleteInEachMessage<VForm>(makeForm, act);
        }
}

// A toolbar of a few buttons, and what it takes in rows that are long enough.
struct Buttons : VToolbar {
    Buttons(VForm& form, int count) {
        Create(&form, VRect(0, 0, 300, 30));
        AddBitmap(true, false);
        VToolbarItemInfo item;
        for (int i = 0; i < count; i++)
            Add(item, i);
        SetDockWrappable(true);
        SetDockedParent(&form);
        SetDockableAtPosition(false, VDockFloating);
        level = CalculateSize(VRect(0, 0, 10000, 0), false);
        upright = CalculateSize(VRect(0, 0, 0, 10000), false);
    }
    bool IsLevel() const {
        return GetDockedPosition() == VDockTop || GetDockedPosition() == VDockBottom;
    }
    int GetWholeLength() const { return IsLevel() ? level.width : upright.height; }

    VRect level, upright;
};

// Whatever the person and the program do to toolbars.
TEST_F(DockingTest, WhatHasRoomInItsRowShowsAndComesBack) {
    Buttons bars[] = {{form, 5}, {form, 3}, {form, 6}, {form, 2}};
    VForm second;
    second.Create(nullptr, VRect(0, 0, 600, 400), "", WS_OVERLAPPEDWINDOW, 0);
    Buttons copies[] = {{second, 5}, {second, 3}, {second, 6}, {second, 2}};
    for (Buttons& bar : bars)
        bar.SetDockedPosition(VDockTop);
    LayOut();
    std::minstd_rand random(5);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    const VRect first = form.GetRectangle();
    for (int step = 0; step < 300 && !HasFailure(); step++) {
        SCOPED_TRACE(step);
        Buttons& bar = bars[below(4)];
        const VRect client = form.GetClientRectangle(true);
        const int right = client.x + client.width, bottom = client.y + client.height;
        const int x = client.x + below(client.width), y = client.y + below(client.height);
        const VPoint places[] = {{x, client.y + below(60)},
                                 {x, bottom - below(60)},
                                 {client.x + below(60), y},
                                 {right - below(60), y}};
        const int action = below(8);
        if (action == 0)
            form.SetRectangle(VRect(first.x, first.y, 300 + below(400), 300));
        else if (action == 1 || !bar.GetVisible())
            bar.SetVisible(!bar.GetVisible());
        else
            Drag(bar, places[below(4)]);
        LayOut();

        for (const Buttons& each : bars) {
            if (!each.GetVisible())
                continue;
            int length = 0;
            for (const Buttons& other : bars) {
                if (!other.GetVisible() || other.GetParent() != each.GetParent())
                    continue;
                EXPECT_EQ(other.GetDockedIndex(), each.GetDockedIndex());
                length += other.GetWholeLength();
            }
            const VRect row = GetBar(each), place = each.GetRectangle();
            if (each.IsLevel() && length <= row.width) {
                EXPECT_EQ(place.height, each.level.height);
                EXPECT_LE(place.x + place.width, row.width);
            } else if (!each.IsLevel() && length <= row.height) {
                EXPECT_EQ(place.width, each.upright.width);
                EXPECT_LE(place.y + place.height, row.height);
            }
        }
        // What a program saves of them is all that it needs to have them back.
        second.SetRectangle(form.GetRectangle());
        int order[] = {0, 1, 2, 3};
        std::ranges::shuffle(order, random);
        for (const int i : order) {
            copies[i].SetVisible(bars[i].GetVisible());
            copies[i].SetDockedOffset(bars[i].GetDockedOffset());
            copies[i].SetDockedPosition(bars[i].GetDockedPosition(), bars[i].GetDockedIndex());
        }
        VRect area = second.GetClientRectangle();
        second.AdjustClientRectangle(area, true);
        EXPECT_EQ(area, rest.GetRectangle());
        for (const int i : order) {
            if (!bars[i].GetVisible())
                continue;
            EXPECT_EQ(copies[i].GetRectangle(), bars[i].GetRectangle());
            EXPECT_EQ(GetBar(copies[i]), GetBar(bars[i]));
        }
    }
}

// --- Split bars ---

struct SplitTest : DockingTest {
    SplitTest() {
        const struct {
            VControl* control;
            VRect place;
        } places[] = {{&left, {0, 0, 200, 300}},
                      {&upper, {206, 0, 294, 150}},
                      {&lower, {206, 156, 294, 144}},
                      {&upright, {200, 0, 6, 300}},
                      {&level, {206, 150, 294, 6}}};
        form.SetClientWindow(nullptr);
        rest.SetVisible(false);
        rest.Move(VRect(0, 0, 0, 0));
        for (const auto& [control, place] : places)
            control->Create(&form, place, "", WS_CHILD | WS_VISIBLE, 0);
        HandleMessages();
    }

    void DragBar(const VWindow& bar, VPoint distance, int cancelKey = 0) {
        const VRect place = bar.GetRectangle(true);
        const VPoint start(place.x + 3, place.y + 3);
        MovePointer(start.x, start.y);
        PressButton(VK_LBUTTON);
        MovePointer(start.x + distance.x, start.y + distance.y);
        if (cancelKey)
            PressKeys({cancelKey});
        ReleaseButton(VK_LBUTTON);
        HandleMessages();
    }

    VControl left, upper, lower;
    VVSplitBar upright;
    VHSplitBar level;
};

TEST_F(SplitTest, BarsTakeTheirPanesAlong) {
    DragBar(upright, {50, 10});
    EXPECT_EQ(upright.GetRectangle(), VRect(250, 0, 6, 300));
    EXPECT_EQ(left.GetRectangle(), VRect(0, 0, 250, 300));
    EXPECT_EQ(upper.GetRectangle(), VRect(256, 0, 244, 150));
    EXPECT_EQ(lower.GetRectangle(), VRect(256, 156, 244, 144));
    EXPECT_EQ(level.GetRectangle(), VRect(256, 150, 244, 6));

    DragBar(level, {0, -30});
    EXPECT_EQ(upper.GetRectangle(), VRect(256, 0, 244, 120));
    EXPECT_EQ(lower.GetRectangle(), VRect(256, 126, 244, 174));
    EXPECT_EQ(left.GetRectangle(), VRect(0, 0, 250, 300));
    EXPECT_EQ(upright.GetRectangle(), VRect(250, 0, 6, 300));

    // In a form that grows, all follow as controls do.
    lower.SetResizePercentages(VRect(0, 100, 100, 0));
    level.SetResizePercentages(VRect(0, 100, 100, 0));
    upper.SetResizePercentages(VRect(0, 0, 100, 100));
    const VRect place = form.GetRectangle();
    form.Move(VRect(place.x, place.y, place.width + 20, place.height + 10));
    EXPECT_EQ(upper.GetRectangle(), VRect(256, 0, 264, 130));
    EXPECT_EQ(lower.GetRectangle(), VRect(256, 136, 264, 174));

    upright.SetTrackingMode(VSplitMovePanes);
    upright.Move(VPoint(240, 0));
    EXPECT_EQ(left.GetRectangle(), VRect(-10, 0, 250, 300));
    upright.SetTrackingMode(VSplitMoveBarOnly);
    upright.Move(VPoint(250, 0));
    EXPECT_EQ(left.GetRectangle(), VRect(-10, 0, 250, 300));
    upright.SetTrackingMode(VSplitNoTracking);
    DragBar(upright, {50, 0});
    EXPECT_EQ(upright.GetLeft(), 250);
}

TEST_F(SplitTest, BarsStayWithinTheirMargins) {
    DragBar(upright, {-400, 0});
    EXPECT_EQ(upright.GetLeft(), 20);
    DragBar(upright, {600, 0});
    EXPECT_EQ(upright.GetLeft(), 500 - 20 - 6);
    DragBar(upright, {200 - 474, 0});

    // Nor do they cross what is docked, and other bars.
    DockTool(VDockTop);
    DragBar(level, {0, -200});
    EXPECT_EQ(level.GetTop(), 28 + 20);
    VVSplitBar second;
    second.Create(&form, VRect(350, 0, 6, 300));
    DragBar(upright, {250, 0});
    EXPECT_EQ(upright.GetLeft(), 344);
}

TEST_F(SplitTest, ClosedPanesStayBesideTheirBars) {
    level.SetTopOffset(0);
    DragBar(level, {0, -200});
    EXPECT_EQ(upper.GetHeight(), 0);
    DragBar(upright, {50, 0});
    DragBar(level, {0, 100});
    EXPECT_EQ(upper.GetRectangle(), VRect(256, 0, 244, 100));
}

TEST_F(SplitTest, PanesFollowWhereASmallFormHasNoRoomForThem) {
    level.SetResizePercentages(VRect(0, 100, 0, 0));
    const VRect place = form.GetRectangle();
    form.Move(VRect(place.x, place.y, place.width, 100));
    upright.Move(VPoint(250, 0));
    form.Move(place);
    EXPECT_EQ(level.GetRectangle(), VRect(256, 150, 244, 6));
}

TEST_F(SplitTest, CancelledDragsLeaveNoTrace) {
    const size_t before = GetPicture();
    DragBar(upright, {50, 0}, VK_ESCAPE);
    EXPECT_EQ(upright.GetLeft(), 200);
    EXPECT_EQ(GetPicture(), before);
    events.On(upright, LeftButtonDownEvent, [](VEventData&) { return true; });
    DragBar(upright, {50, 0});
    EXPECT_EQ(upright.GetLeft(), 200);
}

}  // namespace
