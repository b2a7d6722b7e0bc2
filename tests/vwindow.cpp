/*
 * Exercises VWindow against real window handles: creation and destruction, message handling,
 * input, placement, painting, and inheritance from parents. Most tests create a window through the
 * fixture, hook handlers that record or alter the event data, then act on the window and compare
 * the recorded order or the resulting state. Events sent during a call arrive before it returns,
 * while posted ones wait for HandleMessages, so where that call stands matters. Much of the rest
 * concerns objects and handles that do not end together, as when a handler deletes its window, a
 * parent goes first, or a style change replaces the handle.
 */
#include "vwindow.h"

#include <gtest/gtest.h>
#include <memory>
#include <set>
#include <vector>

#include "deletions.h"
#include "events.h"
#include "testing.h"
#include "vapplication.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vcombobox.h"
#include "vdebug.h"
#include "vfont.h"
#include "vform.h"
#include "vicon.h"
#include "vmessage.h"
#include "vstring.h"
#include "vthread.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

const VRect kPlace(100, 80, 300, 200);

struct VWindowTest : testing::Test {
    // Handles the messages left from creation before it names the window, then empties the record,
    // so a test sees only what it causes itself. The name also becomes the window's title.
    void Create(VWindow& window, const char* name) {
        ASSERT_TRUE(window.Create(nullptr, kPlace, name));
        HandleMessages();
        events.Name(window, name);
        events.Take();
    }

    Events events;
};

// --- Their lives ---

TEST_F(VWindowTest, TellsItsLifeInOrder) {
    VWindow window;
    // Naming comes before Create here, since the events of creation are the ones to be seen.
    events.Name(window, "w");
    EXPECT_FALSE(window.GetValid());
    ASSERT_TRUE(window.Create(nullptr, kPlace, "Order"));
    // Nothing has been handled from the queue yet, so all of these arrive within Create.
    EXPECT_EQ(events.Take(), "w.CreateEvent w.ResizeEvent w.MoveEvent w.ShowEvent w.ActivateEvent "
                             "w.GotFocusEvent");
    EXPECT_EQ(VGetWindow(window.GetHandle()), &window);
    EXPECT_EQ(window.GetText(), "Order");
    HandleMessages();

    EXPECT_TRUE(window.Move(VRect(50, 60, 320, 200)));
    // The two events that ask come first, while the place can still be altered; the three that
    // tell follow once it is settled.
    EXPECT_EQ(events.Take(), "w.SizeChangingEvent w.PositionChangingEvent w.PositionChangedEvent "
                             "w.MoveEvent w.ResizeEvent");
    EXPECT_EQ(window.GetRectangle(), VRect(50, 60, 320, 200));

    EXPECT_TRUE(window.Destroy());
    EXPECT_EQ(events.Take(), "w.DeactivateEvent w.LostFocusEvent w.DestroyEvent");
    EXPECT_FALSE(window.GetValid());
    // The object outlives its handle and can be given a new one.
    EXPECT_TRUE(window.Create(nullptr));
}

TEST_F(VWindowTest, IsCreatedOnlyOnce) {
    VWindow window;
    Create(window, "w");
    const HWND handle = window.GetHandle();
    // A refused second call must leave the existing handle in place and only set the error.
    EXPECT_FALSE(window.Create(nullptr, "again"));
    EXPECT_EQ(VError::GetLastError(), VError::kWindowExists);
    EXPECT_EQ(window.GetHandle(), handle);

    // The name is stored without checking that such a class exists. It is shared by all windows,
    // so it is set back, or later tests could not create theirs.
    VWindow::SetDefaultWindowClassName("no such class");
    EXPECT_EQ(VWindow::GetDefaultWindowClassName(), "no such class");
    VWindow::SetDefaultWindowClassName(VWindow::GetRegisteredClassName("VWindow"));
}

TEST_F(VWindowTest, MayBeDeletedInItsOwnHandlers) {
    for (VEventID id : {VEvents::CreateEvent, ResizeEvent, ShowEvent, ActivateEvent, GotFocusEvent,
                        PositionChangingEvent, PaintEvent, DeactivateEvent, DestroyEvent}) {
        auto* window = new VWindow;
        events.On(*window, id, [&](VEventData&) {
            // The pointer is cleared before the deletion starts. Destruction may raise further
            // events, and the handler then deletes null, which does nothing, instead of deleting
            // twice.
            delete std::exchange(window, nullptr);
            return false;
        });
        // The events come at different stages: some within Create, painting with the messages, the
        // position event with Move, and the last two with Destroy. After each step the window may
        // be gone, hence the checks.
        window->Create(nullptr, kPlace, "short");
        HandleMessages();
        if (window)
            window->Move(VRect(1, 2, 300, 400));
        if (window)
            window->Destroy();
        EXPECT_EQ(window, nullptr) << id;
    }
}

TEST_F(VWindowTest, MayBeDeletedInAnyMessage) {
    VForm form;
    ASSERT_TRUE(form.Create(nullptr, kPlace));
    form.Show(SW_SHOW);
    const auto create = [&](VWindow& window) { window.Create(&form, kPlace, "short"); };
    // Adds a border and asks for a new handle, so the window passes through creation and
    // destruction in one call.
    const auto renew = [](VWindow& window) { window.ChangeStyle(WS_BORDER, true, true); };
    const auto end = [](VWindow& window) { window.Destroy(); };
    DeleteInEachMessage<VWindow>(create, renew);
    DeleteInEachMessage<VWindow>(create, end);
    DeleteInEachMessage<VForm>(
        [](VForm& each) {
            each.Create(nullptr, kPlace);
            each.Show(SW_SHOW);
        },
        renew);
    const auto fill = [&](VComboBox& box) {
        // A dropdown of this style has an edit field that takes text which is not in its list.
        // "typed" is no item, so the text and the items are separate contents while the box is
        // renewed.
        box.Create(&form, kPlace, "", CBS_DROPDOWN | WS_CHILD | WS_VISIBLE, 0);
        box.Add("one");
        box.SetText("typed");
    };
    DeleteInEachMessage<VComboBox>(fill, renew);
}

TEST_F(VWindowTest, LetsGoOfItsObjectsInAnyOrder) {
    auto parent = std::make_unique<VWindow>();
    Create(*parent, "parent");
    VWindow child;
    ASSERT_TRUE(child.Create(parent.get(), VRect(1, 2, 30, 40), "child", WS_CHILD | WS_VISIBLE, 0));
    EXPECT_EQ(child.GetParent(), parent.get());
    EXPECT_EQ(child.GetRectangle(), VRect(1, 2, 30, 40));
    // The system destroys child windows along with their parent. The child object survives on the
    // stack and must notice that both its parent and its handle are gone.
    parent.reset();
    EXPECT_EQ(child.GetParent(), nullptr);
    EXPECT_FALSE(child.GetValid());
}

TEST_F(VWindowTest, StaysOutsideOfWhatItContains) {
    VWindow outer, inner, innermost;
    ASSERT_TRUE(outer.Create(nullptr));
    ASSERT_TRUE(inner.Create(&outer));
    ASSERT_TRUE(innermost.Create(&inner));
    // A window cannot move into itself or into anything it contains, as the chain of parents would
    // become a circle. Once innermost has moved out to outer the two are siblings, and the same
    // call succeeds.
    EXPECT_FALSE(inner.SetParent(&innermost));
    EXPECT_FALSE(inner.SetParent(&inner));
    EXPECT_EQ(inner.GetParent(), &outer);
    EXPECT_TRUE(innermost.SetParent(&outer));
    EXPECT_TRUE(inner.SetParent(&innermost));
}

TEST_F(VWindowTest, TakesWindowsThatOthersMade) {
    WNDCLASS type = {};
    type.lpszClassName = "foreign";
    type.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        // The answer 7 shows later whether messages still get through to the procedure the window
        // was made with.
        return message == WM_APP ? 7 : DefWindowProc(window, message, wParam, lParam);
    };
    RegisterClass(&type);
    const HWND handle = CreateWindowEx(0, "foreign", "", WS_OVERLAPPED, 0, 0, 10, 10, nullptr,
                                       nullptr, nullptr, nullptr);
    const auto own = GetWindowLong(handle, GWL_WNDPROC);
    {
        // Constructing with a handle only keeps it. VGetWindow finds the object only after it has
        // been attached.
        VWindow window(nullptr, handle);
        EXPECT_EQ(VGetWindow(handle), nullptr);
        EXPECT_TRUE(window.AttachToWindow(handle, false, true));
        EXPECT_EQ(VGetWindow(handle), &window);
        EXPECT_EQ(SendMessage(handle, WM_APP, 0, 0), 7);
        // Attaching puts another procedure in front, which raises the events, while WM_APP above
        // still reaches the original one.
        EXPECT_NE(GetWindowLong(handle, GWL_WNDPROC), own);
        events.Name(window, "w");
        SendMessage(handle, WM_KEYDOWN, 'A', 1);
        EXPECT_EQ(events.Take(), "w.KeyDownEvent");
    }
    // Attached in this way, the end of the object leaves the window alive and puts the original
    // procedure back.
    EXPECT_TRUE(IsWindow(handle));
    EXPECT_EQ(GetWindowLong(handle, GWL_WNDPROC), own);

    VWindow owner(nullptr, handle);
    EXPECT_FALSE(VWindow().AttachToWindow(nullptr, true, true));
    // Even without being attached, the object can destroy the window whose handle it keeps.
    EXPECT_TRUE(owner.Destroy());
    EXPECT_FALSE(IsWindow(handle));
}

TEST_F(VWindowTest, StaysInReachBelowAnotherProcedure) {
    VWindow window;
    Create(window, "w");
    const HWND handle = window.GetHandle();
    // A lambda converts to a WNDPROC only when it captures nothing, so the lower procedure is kept
    // in a static.
    static WNDPROC below;
    below = reinterpret_cast<WNDPROC>(GetWindowLong(handle, GWL_WNDPROC));
    const WNDPROC top = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        return CallWindowProc(below, window, message, wParam, lParam);
    };
    SetWindowLong(handle, GWL_WNDPROC, reinterpret_cast<LPARAM>(top));
    // Putting the old procedure back now would cut off the one installed on top, so detaching
    // leaves the top one alone. Messages therefore still run through it into the lower procedure,
    // even those sent by DestroyWindow when no object belongs to the handle any more.
    EXPECT_EQ(window.DetachFromWindow(), handle);
    EXPECT_EQ(GetWindowLong(handle, GWL_WNDPROC), reinterpret_cast<LPARAM>(top));
    EXPECT_EQ(VGetWindow(handle), nullptr);
    DestroyWindow(handle);
}

// --- Messages ---

TEST_F(VWindowTest, LetsMessagesBeWatchedAndStopped) {
    VApplication application;
    VWindow window;
    Create(window, "w");
    std::string order;
    bool process = false;
    // The application hears a message before the window does, but is told of the result after it.
    events.On<VBeforeProcessingEventData>(application, BeforeProcessingEvent, [&](auto& data) {
        if (data.message.message == WM_APP)
            order += "application ";
        return false;
    });
    events.On<VBeforeProcessingEventData>(window, BeforeProcessingEvent, [&](auto& data) {
        if (data.message.message != WM_APP)
            return false;
        order += "window ";
        // With process false the message goes no further and the handler's result 5 stands. The
        // changed message number also holds for the after events, which is why those look for
        // WM_USER.
        data.process = process;
        data.message.message = WM_USER;
        data.result = 5;
        return false;
    });
    events.On<VAfterProcessingEventData>(window, AfterProcessingEvent, [&](auto& data) {
        if (data.message.message == WM_USER)
            order += "after" + std::to_string(data.result) + ' ';
        return false;
    });
    events.On<VAfterProcessingEventData>(application, AfterProcessingEvent, [&](auto& data) {
        if (data.message.message != WM_USER)
            return false;
        order += "application ";
        data.result += 4;
        return false;
    });
    // The window sets 5 without processing, and the application's after event adds 4.
    EXPECT_EQ(window.SendMessage(VMessage(WM_APP)), 9);
    EXPECT_EQ(order, "application window after5 application ");
    process = true;
    // Now the message is processed, and its own result 0 replaces the 5 before the 4 is added.
    EXPECT_EQ(window.SendMessage(VMessage(WM_APP)), 4);
}

TEST_F(VWindowTest, TakesValuesFromOtherThreads) {
    VWindow window;
    Create(window, "w");
    EXPECT_FALSE(VWindow::PostUserEvent(nullptr, 1));
    VWindow none;
    // A window without a handle has no queue to post to, so this fails and sets the error.
    EXPECT_FALSE(VWindow::PostUserEvent(&none, 1));
    EXPECT_EQ(VError::GetLastError(), VError::kUserEventNotPosted);

    unsigned long got = 0;
    events.On<VUserEventData>(window, UserEvent, [&](auto& data) {
        got = data.value;
        return true;
    });
    VThread thread;
    thread.Create(
        [](void* target) -> unsigned long {
            // The value needs more than 32 bits, so it would show if it were cut on its way.
            return VWindow::PostUserEvent(static_cast<VWindow*>(target), 0x123456789A);
        },
        &window);
    EXPECT_TRUE(thread.Wait());
    // The thread has finished, yet nothing has arrived: the value waits in the queue of the
    // window's own thread until that thread handles its messages.
    EXPECT_EQ(got, 0);
    HandleMessages();
    EXPECT_EQ(got, 0x123456789A);
}

// --- Mouse and keys ---

TEST_F(VWindowTest, MakesRecordsOfInput) {
    VWindow window;
    Create(window, "w");
    VMouseEventData mouse;
    events.On<VMouseEventData>(window, MouseMoveEvent, [&](auto& data) {
        // The record is copied so that it can be checked after the handler has returned.
        mouse = data;
        return true;
    });
    VKeyPressEventData key;
    events.On<VKeyPressEventData>(window, KeyDownEvent, [&](auto& data) {
        key = data;
        return true;
    });
    // -5 is packed as the word 0xFFFB, and the mouse record has to extend its sign to get -5 back.
    // Coordinates left of the client area depend on this.
    window.SendMessage(VMessage(WM_MOUSEMOVE, MK_LBUTTON, MAKELONG(-5, 3)));
    EXPECT_EQ(mouse.x, -5);
    EXPECT_EQ(mouse.y, 3);
    EXPECT_EQ(mouse.keyState, MK_LBUTTON);
    EXPECT_EQ(mouse.window, window.GetHandle());

    // Bits 16 to 23 hold the scan code 0x1E. The low word is 0x8001, and the record is expected to
    // give a count of 1, so its top bit is not counted. Bit 30 is clear, which means the key was
    // not down before.
    window.SendMessage(VMessage(WM_KEYDOWN, 'A', 0x001E8001));
    EXPECT_EQ(key.key, 'A');
    EXPECT_EQ(key.repeatCount, 1);
    EXPECT_EQ(key.scanCode, 0x1E);
    EXPECT_TRUE(key.down);
    EXPECT_FALSE(key.previousDown);
    EXPECT_EQ(key.shiftFlags, 0);
}

TEST_F(VWindowTest, HearsOfAPerson) {
    VWindow window;
    Create(window, "w");
    const VRect client = window.GetClientRectangle(true);
    // The simulated click needs screen coordinates, hence the client rectangle relative to the
    // screen.
    testing_platform::Click({client.x + 10, client.y + 20});
    HandleMessages();
    // The cursor is asked for before each mouse message, so the same event appears three times.
    EXPECT_EQ(events.Take(), "w.GetCursorEvent w.MouseMoveEvent w.GetCursorEvent "
                             "w.LeftButtonDownEvent w.GetCursorEvent w.LeftButtonUpEvent");
    testing_platform::Type("a");
    HandleMessages();
    EXPECT_EQ(events.Take(), "w.KeyDownEvent w.CharacterPressEvent w.KeyUpEvent");
}

TEST_F(VWindowTest, LetsHandlersTellWhatLiesAtAPlace) {
    VWindow window;
    Create(window, "w");
    int x = 0;
    events.On<VHitTestEventData>(window, HitTestEvent, [&](auto& data) {
        // The handler starts with the default answer already in result and may replace it.
        EXPECT_EQ(data.defaultCode, data.result);
        x = data.x;
        data.result = HTCAPTION;
        return true;
    });
    EXPECT_EQ(window.SendMessage(VMessage(WM_NCHITTEST, 0, MAKELONG(-5, 3))), HTCAPTION);
    // Unlike the mouse record, this one does not extend the sign: -5 arrives as 65536 - 5.
    EXPECT_EQ(x, 65531);
    const VRect client = window.GetClientRectangle(true);
    EXPECT_EQ(VWindow::HitTest(window.GetHandle(), VPoint(client.x + 9, client.y + 9)), HTCAPTION);
}

TEST_F(VWindowTest, ShowsItsCursor) {
    VWindow window;
    Create(window, "w");
    window.SetCursor(VCursor(VStockCursor::Cross));
    int code = 0;
    bool takes = false;
    events.On<VGetCursorEventData>(window, GetCursorEvent, [&](auto& data) {
        code = data.hitTestCode;
        return takes;
    });
    // SetCursor returns the cursor it replaces, so setting null both reads the current one and
    // clears it for the next check.
    SetCursor(nullptr);
    const auto ask = [&] {
        const auto asked = reinterpret_cast<WPARAM>(window.GetHandle());
        return window.SendMessage(VMessage(WM_SETCURSOR, asked, MAKELONG(HTBORDER, WM_MOUSEMOVE)));
    };
    // The handler declines, so the window shows its own cross, even with the border given as the
    // place.
    EXPECT_TRUE(ask());
    EXPECT_EQ(code, HTBORDER);
    EXPECT_EQ(SetCursor(nullptr), LoadCursor(nullptr, IDC_CROSS));
    takes = true;
    EXPECT_TRUE(ask());
    // A handler that returns true has taken care of the cursor, so the window leaves it alone, and
    // it is still the null set before.
    EXPECT_EQ(SetCursor(nullptr), nullptr);
}

// --- Place and state ---

TEST_F(VWindowTest, AsksBeforeItMoves) {
    VWindow window;
    Create(window, "w");
    VRect old;
    // What the handler writes into newRectangle is what the window gets: 400 was asked for, 200
    // results. The old rectangle is for reading.
    events.On<VResizeEventData>(window, SizeChangingEvent, [&](auto& data) {
        old = data.oldRectangle;
        data.newRectangle.width = 200;
        return true;
    });
    window.Move(VRect(10, 20, 400, 300));
    EXPECT_EQ(old, kPlace);
    EXPECT_EQ(window.GetRectangle(), VRect(10, 20, 200, 300));
    // The position can be altered in the same way: 50 becomes 55, while the size from before
    // stays.
    events.On<VMoveEventData>(window, PositionChangingEvent, [&](auto& data) {
        data.point.x += 5;
        return true;
    });
    window.Move(VPoint(50, 60));
    EXPECT_EQ(window.GetRectangle(), VRect(55, 60, 200, 300));
}

TEST_F(VWindowTest, TellsItsOldAndNewSize) {
    VWindow window;
    std::vector<VResizeEventData> seen;
    // Hooked before creation, because the first resize event comes from there and has an empty old
    // rectangle.
    events.On<VResizeEventData>(window, ResizeEvent, [&](auto& data) {
        seen.push_back(data);
        return false;
    });
    Create(window, "w");
    const VRect client = window.GetClientRectangle();
    // The frame keeps its thickness, so 10 more on the outside are 10 more in the client area. The
    // events carry client sizes, not the outer rectangle.
    window.SetWidth(kPlace.width + 10);
    ASSERT_EQ(seen.size(), 2u);
    EXPECT_EQ(seen[0].oldRectangle, VRect());
    EXPECT_EQ(seen[0].newRectangle, client);
    EXPECT_EQ(seen[1].oldRectangle, client);
    EXPECT_EQ(seen[1].newRectangle, VRect(0, 0, client.width + 10, client.height));
}

TEST_F(VWindowTest, KeepsTextsOfAnyLength) {
    VWindow window;
    // Without a handle there is nothing to hold the text, so the call fails and the text is not
    // remembered.
    EXPECT_FALSE(window.SetText("lost"));
    window.SetToolTipDelete(true);  // of none yet
    Create(window, "w");
    // The length is well beyond a small fixed buffer, so text and length must be read back at
    // their full size.
    const VString text(std::string(5000, 'x').c_str());
    EXPECT_TRUE(window.SetText(text));
    EXPECT_EQ(window.GetTextLength(), 5000);
    EXPECT_EQ(window.GetText(), text);
}

TEST_F(VWindowTest, StaysOnTopOfItsSiblings) {
    VWindow parent, low, high;
    Create(parent, "parent");
    for (VWindow* child : {&high, &low})
        ASSERT_TRUE(child->Create(&parent, VRect(0, 0, 50, 50), "", WS_CHILD | WS_VISIBLE, 0));
    // 0 is the topmost place. low was created second and starts below high.
    EXPECT_EQ(low.GetZOrder(), 1);
    EXPECT_TRUE(low.SetZOrder(0));
    EXPECT_EQ(low.GetZOrder(), 0);
    // With two siblings there is no place 7.
    EXPECT_FALSE(low.SetZOrder(7));

    high.SetAlwaysOnTop(true);
    // The setting alone does not move the window; it takes effect from the next change of order.
    // After that low cannot pass it, and even a direct request for place 1 leaves high at 0.
    EXPECT_EQ(high.GetZOrder(), 1);
    high.BringToTop();
    low.BringToTop();
    EXPECT_EQ(high.GetZOrder(), 0);
    high.SetZOrder(1);
    EXPECT_EQ(high.GetZOrder(), 0);
}

TEST_F(VWindowTest, KeepsWhatWasSetBeforeItsCreation) {
    VWindow window;
    // There is no handle yet, so the object has to remember these settings and apply them when the
    // window is created.
    window.SetEnabled(false);
    window.SetAcceptDropFile(true);
    window.SetVisible(false);
    EXPECT_FALSE(window.GetEnabled());
    Create(window, "w");
    EXPECT_FALSE(window.GetEnabled());
    EXPECT_FALSE(IsWindowEnabled(window.GetHandle()));
    EXPECT_FALSE(window.GetVisible());
    EXPECT_TRUE(window.GetAcceptDropFile());
    EXPECT_EQ(VWindow::AcceptsDropFile(window.GetHandle()), window.GetHandle());

    const VRect restored(5, 6, 200, 100);
    // The normal position is kept although the window is shown minimized. With true as the second
    // argument, restoring leads to the maximized state and not to that rectangle.
    window.SetWindowPlacement({SW_SHOWMINIMIZED, {}, {}, restored}, true);
    EXPECT_TRUE(VWindow::IsMinimized(window.GetHandle()));
    EXPECT_EQ(window.GetWindowPlacement().normalPosition, restored);
    VWindow::ShowWindow(window.GetHandle(), SW_RESTORE);
    EXPECT_TRUE(VWindow::IsMaximized(window.GetHandle()));

    EXPECT_TRUE(window.SetHotKey({5, VK_F2}));
    EXPECT_EQ(window.GetHotKey().modifiers, 5);
    EXPECT_EQ(window.GetHotKey().key, VK_F2);

    VWindow none;
    // Without a window, -1 in each field stands for "no placement".
    EXPECT_EQ(none.GetWindowPlacement().showCommand, -1);
    EXPECT_EQ(none.GetWindowPlacement().normalPosition, VRect(-1, -1, -1, -1));
}

TEST_F(VWindowTest, GetsANewWindowForNewStyles) {
    VWindow above, window;
    Create(window, "w");
    // Created second, this window is active and lies above the other. The exchange must change
    // neither fact.
    Create(above, "above");
    window.SetText("Kept");
    window.SetName("name");
    window.SetForeColor(VColor(255, 0, 0));
    window.SetFont(VFont("12.Arial"));
    const HWND old = window.GetHandle();
    const int order = window.GetZOrder();
    // To its owner it is still the same window, so setting up work in a CreateEvent handler must
    // not run a second time.
    events.On(window, VEvents::CreateEvent, [](VEventData&) {
        ADD_FAILURE() << "as if it were new";
        return false;
    });

    // The false removes the style and the last argument asks for a new handle. Everything checked
    // below has to be carried over from the old one.
    EXPECT_TRUE(window.ChangeStyle(WS_THICKFRAME, false, true));
    EXPECT_NE(window.GetHandle(), old);
    EXPECT_FALSE(IsWindow(old));
    EXPECT_FALSE(window.GetStyle() & WS_THICKFRAME);
    EXPECT_TRUE(window.GetVisible());
    EXPECT_EQ(window.GetText(), "Kept");
    EXPECT_EQ(window.GetName(), "name");
    EXPECT_EQ(window.GetRectangle(), kPlace);
    EXPECT_EQ(window.GetZOrder(), order);
    EXPECT_EQ(window.GetForeColor(), VColor(255, 0, 0));
    EXPECT_EQ(window.GetFont().GetFaceName(), "Arial");
    EXPECT_EQ(GetActiveWindow(), above.GetHandle());
}

TEST_F(VWindowTest, GetsOneNewWindowWhateverItsHandlersDo) {
    enum { Delete, Destroy, Recreate };
    for (VEventID id : {ResizeEvent, MoveEvent, PositionChangingEvent, PaintEvent})
        for (int action : {Delete, Destroy, Recreate}) {
            auto window = std::make_unique<VWindow>();
            Create(*window, "w");
            bool isFirst = true;
            events.On(*window, id, [&](VEventData&) {
                // The flag falls before the action runs, as the action can raise the same event
                // again and would otherwise repeat itself.
                if (std::exchange(isFirst, false))
                    action == Delete    ? window.reset()
                    : action == Destroy ? (void)window->Destroy()
                                        : (void)window->ChangeStyle(WS_MAXIMIZEBOX, false, true);
                return false;
            });
            window->ChangeStyle(WS_THICKFRAME, false, true);
            // Painting waits in the queue, so for PaintEvent the action happens here and not
            // within ChangeStyle.
            HandleMessages();
            EXPECT_EQ(window != nullptr, action != Delete) << id;
            if (window) {
                EXPECT_EQ(window->GetValid() && window->GetVisible(), action == Recreate) << id;
            }
            window.reset();
            // A replacement made after the handler had ended the window would be left without an
            // object. Its title "w" would give it away.
            EXPECT_EQ(FindWindow(nullptr, "w"), nullptr) << id << ' ' << action;
        }
}

TEST_F(VWindowTest, AsksForNoOtherWindowWhileItGetsOne) {
    VWindow window;
    Create(window, "w");
    std::set<HWND> handles{window.GetHandle()};
    events.On(window, ResizeEvent, [&](VEventData&) {
        handles.insert(window.GetHandle());
        // The limit keeps the test from running forever should each change lead to a new window
        // and thereby to another resize.
        if (handles.size() < 10)
            window.ChangeStyle(WS_MAXIMIZEBOX, false, true);
        return false;
    });
    window.ChangeStyle(WS_THICKFRAME, false, true);
    // Only the old and the new handle were seen. The change asked for in between makes no third
    // window, yet its style is gone as well, so it was applied and not dropped.
    EXPECT_EQ(handles.size(), 2u);
    EXPECT_FALSE(window.GetStyle() & (WS_MAXIMIZEBOX | WS_THICKFRAME));
}

// --- Painting ---

TEST_F(VWindowTest, IsPaintedByItsHandler) {
    VWindow window;
    int paints = 0;
    events.On<VPaintEventData>(window, PaintEvent, [&](auto& data) {
        EXPECT_TRUE(data.canvas);
        paints++;
        return false;
    });
    Create(window, "w");
    EXPECT_EQ(paints, 1);
    // Nothing has become invalid since the first painting, so handling messages alone must not
    // paint again.
    HandleMessages();
    EXPECT_EQ(paints, 1);
    window.Invalidate(VRect(1, 2, 3, 4));
    HandleMessages();
    EXPECT_EQ(paints, 2);
    window.SetPainting(false);
    // While painting is off, even an invalid window does not call the handler.
    window.Invalidate();
    HandleMessages();
    EXPECT_EQ(paints, 2);
    // With both further arguments true, the painting happens within the call, without waiting for
    // messages.
    window.SetPainting(true, true, true);
    EXPECT_EQ(paints, 3);
}

TEST_F(VWindowTest, HasColoursOfItsOwnOrOfItsParents) {
    VWindow parent, child;
    Create(parent, "parent");
    ASSERT_TRUE(child.Create(&parent, VRect(0, 0, 9, 9), "", WS_CHILD | WS_VISIBLE, 0));
    child.SetBackColor(VColorValue::None);
    // True asks for the colour that is really used. None has no colour of its own, so the system's
    // face colour answers.
    EXPECT_EQ(child.GetBackColor(true).GetRGB(), GetSysColor(COLOR_BTNFACE));
    parent.SetBackColor(VColor(10, 20, 30));
    child.SetBackColor(VColorValue::Inherited);
    EXPECT_EQ(child.GetBackColor(true), VColor(10, 20, 30));
    // Without the argument the setting itself comes back, so "inherited" is not replaced by the
    // colour found at the parent.
    EXPECT_EQ(child.GetBackColor(), VColor(VColorValue::Inherited));
}

TEST_F(VWindowTest, GivesItsFontToItsChildren) {
    VWindow parent, child, other;
    Create(parent, "parent");
    for (VWindow* window : {&child, &other})
        ASSERT_TRUE(window->Create(&parent, VRect(0, 0, 9, 9), "", WS_CHILD | WS_VISIBLE, 0));
    // Set before the parent's font changes, so the child must follow the later change, while other
    // keeps its own font.
    child.SetFont(VFont::GetInheritedFont());
    other.SetFont(VFont("10.Courier New"));
    parent.SetFont(VFont("12.Arial"));
    EXPECT_EQ(child.GetFont(true).GetFaceName(), "Arial");
    EXPECT_EQ(other.GetFont(true).GetFaceName(), "Courier New");
}

// --- Requests ---

TEST_F(VWindowTest, AsksItsParentsForContextMenus) {
    VWindow form, box;
    Create(form, "form");
    ASSERT_TRUE(box.Create(&form, VRect(0, 0, 50, 50), "", WS_CHILD | WS_VISIBLE, 0));
    events.Name(box, "box");
    events.Take();
    VContextMenuEventData seen;
    events.On<VContextMenuEventData>(form, ContextMenuEvent, [&](auto& data) {
        seen = data;
        return true;
    });
    const auto handle = reinterpret_cast<WPARAM>(box.GetHandle());
    // A position of -1, -1 is how the system reports a context menu asked for by keyboard. It
    // arrives as unsigned words, 0xFFFF each.
    box.SendMessage(VMessage(WM_CONTEXTMENU, handle, MAKELONG(-1, -1)));
    EXPECT_EQ(events.Take(), "box.ContextMenuEvent box.ContextHelpEvent box.ContextMenuEvent");
    // The handler belongs to form, but the record names the window where the request began, so a
    // parent can tell which of its children was meant.
    EXPECT_EQ(seen.window, &box);
    EXPECT_EQ(seen.x, 0xFFFF);
    EXPECT_EQ(seen.y, 0xFFFF);
}

TEST_F(VWindowTest, LetsHandlersAnswerTheSystem) {
    VWindow window;
    Create(window, "w");
    EXPECT_TRUE(window.SendMessage(VMessage(WM_QUERYENDSESSION)));
    events.On<VQueryEndSessionEventData>(window, QueryEndSessionEvent, [&](auto& data) {
        // The 0 becomes the answer because the handler returns true; without a handler the window
        // agrees to the end of the session.
        data.result = 0;
        return true;
    });
    EXPECT_FALSE(window.SendMessage(VMessage(WM_QUERYENDSESSION)));

    events.On<VSettingChangeEventData>(window, SettingChangeEvent, [&](auto& data) {
        // The section arrives as a pointer in lParam and has to be turned into text for the
        // handler.
        EXPECT_EQ(data.section, "intl");
        return false;
    });
    window.SendMessage(VMessage(WM_SETTINGCHANGE, 0, reinterpret_cast<LPARAM>("intl")));
}

}  // namespace
