#include "vform.h"

#include <atomic>
#include <functional>
#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <thread>

#include "events.h"
#include "testing.h"
#include "vapplication.h"
#include "vcolor.h"
#include "vcontrol.h"
#include "vicon.h"
#include "vmenu.h"
#include "vmessage.h"
#include "vmessagebox.h"
#include "vprimitive.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

const VRect kPlace(100, 80, 300, 200);
constexpr VStyle kChild = WS_CHILD | WS_VISIBLE;

struct VFormTest : testing::Test {
    VFormTest() { Create(form, "form"); }

    void Create(VForm& created, const char* name) {
        ASSERT_TRUE(created.Create(nullptr, kPlace, name));
        HandleMessages();
        events.Name(created, name);
        events.Take();
    }

    Events events;
    VForm form;
};

// --- Closing ---

TEST_F(VFormTest, ClosesUnlessAHandlerMinds) {
    bool mindsAsked = true, mindsClosed = true;
    events.On(form, QueryCloseEvent, [&](VEventData&) { return mindsAsked; });
    events.On(form, CloseEvent, [&](VEventData&) { return mindsClosed; });
    EXPECT_TRUE(form.Close());
    EXPECT_EQ(events.Take(), "");
    HandleMessages();
    EXPECT_EQ(events.Take(), "form.QueryCloseEvent");
    mindsAsked = false;
    form.Close();
    HandleMessages();
    EXPECT_EQ(events.Take(), "form.QueryCloseEvent form.CloseEvent");
    EXPECT_TRUE(form.GetValid());
    mindsClosed = false;
    form.SendMessage(VMessage(WM_CLOSE));
    EXPECT_FALSE(form.GetValid());
    EXPECT_TRUE(events.Take().starts_with("form.QueryCloseEvent form.CloseEvent"));
}

TEST_F(VFormTest, MayBeDeletedWhileItCloses) {
    for (VEventID id : {QueryCloseEvent, CloseEvent, DestroyEvent}) {
        auto* closed = new VForm;
        events.On(*closed, id, [&](VEventData&) {
            delete std::exchange(closed, nullptr);
            return false;
        });
        closed->Create(nullptr, kPlace, "short");
        closed->Close();
        HandleMessages();
        EXPECT_EQ(closed, nullptr) << id;
    }
}

// --- Contents ---

// Handlers lay out what those of DestroyEvent have deleted.
TEST_F(VFormTest, GetsNoOtherSizeAtItsEnd) {
    VMenu bar;
    VPopupMenu file("&File");
    bar.AddPopup(&file);
    form.SetMenu(&bar);
    bool hasEnded = false;
    events.On(form, DestroyEvent, [&](VEventData&) { return !(hasEnded = true); });
    events.On(form, ResizeEvent, [&](VEventData&) {
        EXPECT_FALSE(hasEnded);
        return false;
    });
    form.Destroy();
    EXPECT_TRUE(hasEnded);
}

TEST_F(VFormTest, NumbersItsChildren) {
    VForm unborn;
    EXPECT_EQ(unborn.AssignWindowID(), 1000);
    EXPECT_EQ(unborn.AssignWindowID(), 1001);

    EXPECT_TRUE(form.SetWindowID(0));
    EXPECT_FALSE(form.SetWindowID(7));
    EXPECT_EQ(form.GetWindowID(), 0);

    VWindow first, second;
    first.SetWindowID(1000);
    for (VWindow* child : {&first, &second})
        ASSERT_TRUE(child->Create(&form, VRect(0, 0, 9, 9), "", kChild, 0));
    EXPECT_EQ(GetDlgCtrlID(first.GetHandle()), 1000);
    EXPECT_EQ(GetDlgCtrlID(second.GetHandle()), 1001);
    EXPECT_EQ(form.AssignWindowID(), 1002);
}

TEST_F(VFormTest, TakesItsContentsToANewWindow) {
    VWindow child;
    ASSERT_TRUE(child.Create(&form, VRect(5, 6, 50, 50), "child", kChild, 0));
    const HWND bare =
        CreateWindowEx(0, VWindow::GetDefaultWindowClassName().GetAnsiText(), "", kChild, 0, 0, 9,
                       9, form.GetHandle(), nullptr, nullptr, nullptr);
    VForm owned;
    ASSERT_TRUE(owned.Create(&form, kPlace, "owned"));
    const HWND old = form.GetHandle();
    const HWND button = ::CreateWindowEx(0, "BUTTON", "", kChild, 0, 0, 9, 9, form.GetHandle(),
                                         nullptr, nullptr, nullptr);
    VWindow attached;
    ASSERT_TRUE(attached.AttachToWindow(button, false, true));
    EXPECT_TRUE(form.ChangeStyle(WS_THICKFRAME, false, true));
    EXPECT_EQ(::GetParent(button), form.GetHandle()) << "windows of others move into the new one";
    EXPECT_NE(form.GetHandle(), old);
    EXPECT_EQ(owned.GetOwner(), &form);
    EXPECT_TRUE(form.GetVisible());
    EXPECT_TRUE(child.GetValid());
    EXPECT_EQ(GetParent(child.GetHandle()), form.GetHandle());
    EXPECT_EQ(child.GetRectangle(), VRect(5, 6, 50, 50));
    EXPECT_EQ(GetParent(bare), form.GetHandle());
}

TEST_F(VFormTest, ListsEachControlOnce) {
    VForm other;
    Create(other, "other");
    auto box = std::make_unique<VControl>();
    box->SetParent(&other);
    ASSERT_TRUE(box->Create(&form, VRect(0, 0, 50, 50), "", kChild, 0));
    EXPECT_FALSE(box->Create(&other, VRect(0, 0, 50, 50), "", kChild, 0));
    EXPECT_EQ(box->GetParent(), &form);
    EXPECT_EQ(other.GetControlCount(), 0);
    EXPECT_EQ(form.GetControlCount(), 1);

    // Handlers of its parents' events may delete it on the way.
    events.On(*box, HideEvent, [&](VEventData&) {
        box.reset();
        return false;
    });
    box->SetParent(&other);
    EXPECT_EQ(box, nullptr);
    EXPECT_EQ(other.GetControlCount(), 0);
    EXPECT_EQ(form.GetControlCount(), 0);
}

TEST_F(VFormTest, KnowsObjectsByName) {
    VForm inner;
    ASSERT_TRUE(inner.Create(&form, VRect(0, 0, 99, 99), "", kChild, 0));
    VObject plain;
    VEventGenerator generator;
    EXPECT_TRUE(form.AddObject(&plain, "orders"));
    EXPECT_TRUE(form.AddObject(&generator, "orders"));
    EXPECT_EQ(form.FindObject("orders"), &plain);
    EXPECT_EQ(form.FindObject("orders", false, VEventGenerator::ClassID()), &generator);
    EXPECT_EQ(inner.FindObject("orders"), nullptr);
    EXPECT_EQ(inner.FindObject("orders", true), &plain);

    EXPECT_TRUE(form.AddObject(&plain, "customers"));
    EXPECT_EQ(form.FindObject("orders"), &generator);
    EXPECT_FALSE(inner.RemoveObject(&plain));
    EXPECT_TRUE(inner.RemoveObject(&plain, true));
    EXPECT_EQ(form.FindObject("customers"), nullptr);
    form.Destroy();
    EXPECT_EQ(form.FindObject("orders"), nullptr);
}

TEST_F(VFormTest, GivesTheFocusBackWhereItWas) {
    VWindow child;
    ASSERT_TRUE(child.Create(&form, VRect(0, 0, 50, 50), "child", kChild, 0));
    VForm other;
    Create(other, "other");
    SetActiveWindow(form.GetHandle());
    EXPECT_TRUE(form.GetFocus());
    child.SetFocus();
    SetActiveWindow(other.GetHandle());
    EXPECT_TRUE(other.GetFocus());
    SetActiveWindow(form.GetHandle());
    EXPECT_TRUE(child.GetFocus());
    SetActiveWindow(other.GetHandle());
    child.SetVisible(false);
    SetActiveWindow(form.GetHandle());
    EXPECT_FALSE(VWindow::GetFocusWindow()) << "what can't be seen isn't typed into";
    child.SetVisible(true);
    EXPECT_TRUE(child.GetFocus());
    SetActiveWindow(other.GetHandle());
    child.Destroy();
    SetActiveWindow(form.GetHandle());
    EXPECT_TRUE(form.GetFocus());
    child.SetFocus();
    EXPECT_TRUE(form.GetFocus()) << "it has no window";
}

// It tells that somebody else has changed the file, say.
TEST_F(VFormTest, GivesTheFocusBackAfterAMessageThatItsActivationHasBrought) {
    VControl field, next;
    VForm other;
    for (VControl* each : {&field, &next})
        ASSERT_TRUE(each->Create(&form, VRect(0, 0, 50, 50), "", kChild, 0));
    field.SetFocus();
    Create(other, "other");
    bool isTold = false;
    events.On(form, ActivateEvent, [&](auto&) {
        if (!std::exchange(isTold, true))
            VMessageBox::Info(&form, "File", "changed");
        return false;
    });
    testing_platform::AnswerDialogs([](auto&) { return IDOK; });
    form.Activate();
    EXPECT_TRUE(field.GetFocus());

    next.SetFocus();
    next.SetEnabled(false);
    other.Activate();
    isTold = false;
    form.Activate();
    testing_platform::AnswerDialogs({});
    EXPECT_FALSE(field.GetFocus()) << "the person wasn't there any more";
    form.Destroy();
}

TEST_F(VFormTest, GivesTheFocusBackAlsoWhenHandlersOfActivationMoveIt) {
    VControl first, place;
    for (VControl* each : {&first, &place})
        ASSERT_TRUE(each->Create(&form, VRect(0, 0, 50, 50), "", kChild, 0));
    VForm other;
    Create(other, "other");
    for (VEventID id : {ActivateEvent, DeactivateEvent})
        events.On(form, id, [&](auto&) { return first.SetFocus() && false; });
    HWND next = nullptr;  // of another program there would be none
    events.On<VFocusEventData>(other, LostFocusEvent,
                               [&](auto& data) { return next = data.otherHandle, false; });
    place.SetFocus();
    other.Activate();
    form.Activate();
    EXPECT_TRUE(place.GetFocus());
    EXPECT_TRUE(next);
    form.Destroy();
}

// As a main window does with that for searching.
TEST_F(VFormTest, HasTheFocusAgainAlsoWhenItHidesOrDisablesWhatIsLeft) {
    VControl place, field;
    VForm search;
    Create(search, "search");
    ASSERT_TRUE(place.Create(&form, VRect(0, 0, 50, 50), "", kChild, 0));
    ASSERT_TRUE(field.Create(&search, VRect(0, 0, 50, 50), "", kChild, 0));
    bool hides = false;
    events.On(form, ActivateEvent, [&](auto&) {
        return (hides ? search.SetVisible(false) : field.SetEnabled(false)) && false;
    });
    for (const bool byHiding : {false, true}) {
        hides = byHiding;
        place.SetFocus();
        field.SetEnabled(true);
        field.SetFocus();
        form.Activate();
        EXPECT_TRUE(place.GetFocus());
    }
    form.Destroy();
}

// Whoever types on while a control can't be used writes nothing elsewhere.
TEST_F(VFormTest, NobodyElseGetsTheFocusOfAControl) {
    VControl control, other;
    for (VControl* each : {&control, &other})
        ASSERT_TRUE(each->Create(&form, VRect(0, 0, 50, 50), "", kChild | WS_TABSTOP, 0));
    const auto allow = [&](bool isUsable, bool byHiding) {
        byHiding ? control.SetVisible(isUsable) : control.SetEnabled(isUsable);
        HandleMessages();
    };
    for (const bool byHiding : {false, true}) {
        control.SetFocus();
        allow(false, byHiding);
        EXPECT_FALSE(VWindow::GetFocusWindow());
        allow(true, byHiding);
        EXPECT_TRUE(control.GetFocus());
        allow(false, byHiding);
        form.SetEnabled(false);
        form.SetEnabled(true);
        EXPECT_FALSE(VWindow::GetFocusWindow());
        other.SetFocus();
        allow(true, byHiding);
        EXPECT_TRUE(other.GetFocus());
    }
    const auto onThread = [&](std::function<void()> act) {
        std::atomic<bool> isReady = false;
        std::thread worker([&] { act(), isReady = true; });
        while (!isReady)
            HandleMessages();
        worker.join();
        HandleMessages();
    };
    control.SetFocus();
    control.SetEnabled(false);
    onThread([&] { control.SetEnabled(true); });
    EXPECT_TRUE(control.GetFocus());
    onThread([&] { control.SetVisible(false); });
    EXPECT_FALSE(control.GetFocus());
    onThread([&] { control.SetVisible(true); });
    EXPECT_TRUE(control.GetFocus());

    control.SetEnabled(false);
    control.Destroy();
    EXPECT_TRUE(form.GetFocus());
}

TEST_F(VFormTest, AHandlerChoosesWhoGetsTheFocusOfAControl) {
    VControl control, other;
    for (VControl* each : {&control, &other})
        ASSERT_TRUE(each->Create(&form, VRect(0, 0, 50, 50), "", kChild, 0));
    events.On(control, LostFocusEvent, [&](auto&) { return other.SetFocus(); });
    control.SetFocus();
    control.SetEnabled(false);
    control.SetEnabled(true);
    EXPECT_TRUE(other.GetFocus());
    control.SetFocus();
    control.SetVisible(false);
    control.SetVisible(true);
    EXPECT_TRUE(other.GetFocus());
}

TEST_F(VFormTest, AnswersF1WithTheTopicsOfItsControls) {
    struct Box : VControl {};
    Box box;
    ASSERT_TRUE(box.Create(&form, VRect(0, 0, 50, 50), "", kChild, 0));
    box.SetHelpID(77);
    form.SetHelpFile("orders.hlp");
    for (VWindow* asked : {static_cast<VWindow*>(&box), static_cast<VWindow*>(&form)}) {
        asked->SetFocus();
        testing_platform::PressKeys({VK_F1});
        HandleMessages();
        const auto request = testing_platform::GetLastHelpRequest();
        EXPECT_EQ(request.command, static_cast<UINT>(HELP_WM_HELP));
        EXPECT_EQ(request.file, "orders.hlp");
        EXPECT_EQ(request.window, asked->GetHandle());
        ASSERT_EQ(request.topics.size(), 1u);
        EXPECT_EQ(request.topics[0], std::pair(DWORD(box.GetWindowID()), DWORD(77)));
    }
}

// --- Place and state ---

TEST_F(VFormTest, CanBeMinimizedAndMaximized) {
    EXPECT_EQ(form.GetWindowState(), VWindowState::Normal);
    EXPECT_TRUE(form.SetWindowState(VWindowState::Maximized));
    EXPECT_EQ(form.GetWindowState(), VWindowState::Maximized);
    const VRect maximized = form.GetRectangle();
    EXPECT_TRUE(form.Center());
    EXPECT_EQ(form.GetRectangle(), maximized);
    EXPECT_TRUE(form.SetWindowState(VWindowState::Minimized));
    EXPECT_EQ(form.GetWindowState(), VWindowState::Minimized);
    EXPECT_TRUE(form.SetWindowState(VWindowState::Normal));
    EXPECT_EQ(form.GetWindowState(), VWindowState::Normal);
    EXPECT_EQ(form.GetRectangle(), kPlace);
}

TEST_F(VFormTest, StandsInTheMiddle) {
    const VRect screen = VApplication::GetWorkArea();
    EXPECT_TRUE(form.Center());
    EXPECT_EQ(form.GetRectangle(), VRect(screen.x + (screen.width - 300) / 2,
                                         screen.y + (screen.height - 200) / 2, 300, 200));

    VForm corner;
    ASSERT_TRUE(corner.Create(nullptr, VRect(-100, -100, 200, 200)));
    EXPECT_TRUE(form.Center(&corner));
    EXPECT_EQ(form.GetRectangle(), VRect(screen.x, screen.y, 300, 200));
}

TEST_F(VFormTest, LimitsItsSize) {
    form.SetMinimumTrackingSize(VSize(200, 150));
    form.SetMaximumTrackingSize(VSize(400, 300));
    form.Move(VRect(0, 0, 100, 100));
    EXPECT_EQ(form.GetRectangle(), VRect(0, 0, 200, 150));
    form.Move(VRect(0, 0, 1000, 250));
    EXPECT_EQ(form.GetRectangle(), VRect(0, 0, 400, 250));
}

TEST_F(VFormTest, TakesPinnedWindowsAlong) {
    VWindow pinned;
    ASSERT_TRUE(pinned.Create(nullptr, VRect(500, 300, 200, 80)));
    EXPECT_TRUE(form.AddPinnedWindow(&pinned));
    form.Move(VPoint(kPlace.x + 10, kPlace.y + 5));
    EXPECT_EQ(pinned.GetRectangle(), VRect(510, 305, 200, 80));
    EXPECT_TRUE(form.RemovePinnedWindow(&pinned));
    form.Move(VPoint(0, 0));
    EXPECT_EQ(pinned.GetRectangle(), VRect(510, 305, 200, 80));
}

TEST_F(VFormTest, ResizesItsClientWindow) {
    VWindow first, second;
    for (VWindow* window : {&first, &second})
        ASSERT_TRUE(window->Create(&form, VRect(0, 0, 9, 9), "", kChild, 0));
    EXPECT_TRUE(form.SetClientWindow(&first));
    EXPECT_EQ(form.GetClientWindow(), &first);
    EXPECT_EQ(first.GetRectangle(), form.GetClientRectangle());
    form.Move(VRect(0, 0, 400, 300));
    EXPECT_EQ(first.GetRectangle(), form.GetClientRectangle());
    first.Destroy();
    EXPECT_TRUE(form.SetClientWindow(nullptr));
}

// --- Controls that grow with it ---

TEST_F(VFormTest, ResizesItsControls) {
    struct Box : VControl {};
    Box box;
    ASSERT_TRUE(box.Create(&form, VRect(10, 20, 100, 50), "", kChild, 0));
    EXPECT_EQ(form.GetControlCount(), 1);
    EXPECT_EQ(form.GetControl(0), &box);
    const auto grow = [&](int x, int y) {
        const VRect now = form.GetRectangle();
        form.Move(VRect(now.x, now.y, now.width + x, now.height + y));
        return box.GetRectangle();
    };
    box.SetResizePercentages(VRect(0, 0, 100, 0));
    EXPECT_EQ(grow(30, 30), VRect(10, 20, 130, 50));
    box.SetResizePercentages(VRect(100, 50, 0, 0));
    EXPECT_EQ(grow(30, 30), VRect(40, 35, 130, 50));

    // Parts of pixels aren't lost, nor are controls that shrink to nothing.
    box.SetResizePercentages(VRect(0, 0, 50, 100));
    EXPECT_EQ(grow(1, -60), VRect(40, 35, 130, 0));
    EXPECT_EQ(grow(1, 60), VRect(40, 35, 131, 50));
}

TEST_F(VFormTest, ScrollsWhatIsLargerThanItself) {
    VForm scrolled;
    ASSERT_TRUE(scrolled.Create(nullptr, kPlace, "scrolled",
                                WS_OVERLAPPEDWINDOW | WS_VSCROLL | WS_VISIBLE, 0));
    VWindow child;
    ASSERT_TRUE(child.Create(&scrolled, VRect(0, 10, 9, 9), "", kChild, 0));
    EXPECT_TRUE(scrolled.SetAutomaticScrolling(true));
    const int height = scrolled.GetClientRectangle().height;
    scrolled.SetVirtualClientRectangle(VRect(0, 0, 100, height + 100));
    EXPECT_TRUE(scrolled.SetAutomaticScrolling(true));
    EXPECT_EQ(scrolled.GetScrollPageSize(VScrollDir::Vertical), height) << "the thumb's length";
    EXPECT_EQ(scrolled.GetScrollRange(VScrollDir::Vertical).max, 100);
    scrolled.SendMessage(VMessage(WM_VSCROLL, SB_BOTTOM));
    EXPECT_EQ(scrolled.GetScrollPosition(VScrollDir::Vertical), 100);
    EXPECT_EQ(child.GetRectangle(), VRect(0, -90, 9, 9));
    scrolled.SetHeight(kPlace.height + 150);
    EXPECT_EQ(child.GetRectangle(), VRect(0, 10, 9, 9));
}

// --- Painting ---

TEST_F(VFormTest, PaintsItsBackgroundAndPrimitives) {
    form.SetBackColor(VColor(10, 20, 30));
    HandleMessages();
    const HDC dc = GetDC(form.GetHandle());
    EXPECT_EQ(GetPixel(dc, 5, 5), RGB(10, 20, 30));
    ReleaseDC(form.GetHandle(), dc);
}

}  // namespace
