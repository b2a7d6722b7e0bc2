#include "vmdi.h"

#include <array>
#include <deque>
#include <gtest/gtest.h>

#include "deletions.h"
#include "events.h"
#include "on-system.h"
#include "testing.h"
#include "vcontrol.h"
#include "vmenu.h"
#include "vstatusbar.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

struct DocumentTest : testing::Test {
    DocumentTest() {
        frame.Create(nullptr, VRect(50, 40, 600, 400), "frame");
        events.Name(frame, "frame");
    }

    // Three of them, the last one active.
    void CreateDocuments() {
        for (size_t i = 0; i < documents.size(); i++) {
            const char name[] = {static_cast<char>('a' + i), 0};
            ASSERT_TRUE(documents[i].Create(&frame, VRect(10, 10, 200, 100), name));
            events.Name(documents[i], name);
        }
        HandleMessages();
        events.Take();
    }

    int CountWindows() const {
        int count = 0;
        for (const VMDIChild& document : documents)
            count += document.GetValid();
        return count;
    }

    Events events;
    VMDIParent frame;
    std::array<VMDIChild, 3> documents;
};

TEST_F(DocumentTest, FrameTakesDocumentsFromItsCreationOn) {
    VMDIParent other;
    int created = 0;
    events.On(other, VEvents::CreateEvent, [&](VEventData&) {
        created++;
        EXPECT_FALSE(other.GetVisible());
        EXPECT_TRUE(documents[0].Create(&other, "early"));
        return false;
    });
    ASSERT_TRUE(other.Create(nullptr, "other"));
    EXPECT_EQ(created, 1);
    EXPECT_TRUE(other.GetVisible());
    EXPECT_EQ(other.GetActiveChild(), &documents[0]);

    VForm plain;
    plain.Create(nullptr, VRect(0, 0, 300, 200));
    EXPECT_FALSE(documents[1].Create(&plain, "lost"));
    EXPECT_FALSE(documents[1].GetValid());
}

TEST_F(DocumentTest, DocumentsGetTheRoomThatTheFrameLeaves) {
    frame.CreateStatusBar();
    const int height = frame.GetClientRectangle().height - frame.GetStatusBar()->GetHeight();
    EXPECT_EQ(frame.GetClientWindow()->GetRectangle(),
              VRect(0, 0, frame.GetClientRectangle().width, height));
    frame.Move(VRect(50, 40, 700, 500));
    EXPECT_EQ(frame.GetClientWindow()->GetHeight(), height + 100);

    CreateDocuments();
    documents[2].Maximize();
    bool isMaximized = false;
    EXPECT_EQ(frame.GetActiveChild(&isMaximized), &documents[2]);
    EXPECT_TRUE(isMaximized);

    // So does what fills a document.
    VControl page;
    page.Create(&documents[2], VRect(), "", WS_CHILD | WS_VISIBLE, 0);
    documents[2].SetClientWindow(&page);
    for (const int bottom : {400, 500}) {
        frame.Move(VRect(50, 40, 700, bottom));
        EXPECT_EQ(page.GetHeight(), documents[2].GetClientRectangle().height);
    }
    const VRect before = page.GetRectangle();
    frame.SetWindowState(VWindowState::Minimized);
    EXPECT_EQ(page.GetRectangle(), before);
    frame.SetWindowState(VWindowState::Normal);
    documents[2].SetClientWindow(nullptr);
    EXPECT_EQ(documents[2].GetHeight(), height + 100);
    documents[2].Restore();
    EXPECT_EQ(documents[2].GetRectangle(), VRect(10, 10, 200, 100));

    // They may grow with it, but keep their own limits.
    documents[2].SetMinimumTrackingSize(VSize(150, 80));
    documents[2].SetMaximumTrackingSize(VSize(-1, 300));
    documents[2].Move(VRect(0, 0, 20, 4000));
    EXPECT_EQ(documents[2].GetRectangle(), VRect(0, 0, 150, 300));
}

TEST_F(DocumentTest, OneThatMindsKeepsAllOpen) {
    CreateDocuments();
    VEventID minded = QueryCloseEvent;
    for (VEventID question : {QueryCloseEvent, CloseEvent})
        events.On(documents[1], question, [&](VEventData& data) {
            EXPECT_TRUE(documents[1].GetActive());
            return data.eventID == minded;
        });
    for (VEventID question : {QueryCloseEvent, CloseEvent}) {
        minded = question;
        documents[2].Activate();
        frame.Close();
        HandleMessages();
        EXPECT_TRUE(frame.GetValid());
        EXPECT_EQ(CountWindows(), 3);
        EXPECT_EQ(frame.GetActiveChild(), &documents[1]);
    }
    minded = NullEvent;
    // A document alone closes as any form does.
    documents[1].Close();
    HandleMessages();
    EXPECT_EQ(CountWindows(), 2);
    frame.Close();
    HandleMessages();
    EXPECT_FALSE(frame.GetValid());
    EXPECT_EQ(CountWindows(), 0);
    EXPECT_TRUE(frame.Create(nullptr, "again"));
    EXPECT_TRUE(documents[0].Create(&frame, "again"));
}

TEST_F(DocumentTest, FramesMayBeDeletedWhileTheyGetTheirMenu) {
    VMenu bar;
    VPopupMenu file("&File");
    bar.AddPopup(&file);
    DeleteInEachMessage<VMDIParent>([](VMDIParent& each) { each.Create(nullptr, "deleted"); },
                                    [&](VMDIParent& each) { each.SetMenu(&bar); });
}

TEST_F(DocumentTest, DocumentsMayBeDeletedWhileTheFrameCloses) {
    for (VEventID question : {QueryCloseEvent, CloseEvent, DestroyEvent}) {
        VMDIParent closed;
        closed.Create(nullptr, "closed");
        auto* first = new VMDIChild;
        auto* second = new VMDIChild;
        for (VMDIChild* each : {first, second}) {
            each->Create(&closed, "document");
            events.On(*each, question, [each](VEventData&) {
                delete each;
                return true;
            });
        }
        closed.Close();
        HandleMessages();
        EXPECT_FALSE(closed.GetValid()) << question;
    }
    std::unique_ptr<VMDIParent> gone;
    const auto forget = [&](VEventData&) {
        if (gone && gone->GetClientWindow())
            gone.reset();
        return false;
    };
    for (VEventID event : {QueryCloseEvent, CloseEvent, ActivateEvent, ResizeEvent}) {
        gone = std::make_unique<VMDIParent>();
        VMDIParent* form = gone.get();
        VMDIChild first, second;
        if (event == ResizeEvent)
            events.On(*form, event, forget);
        EXPECT_EQ(form->Create(nullptr, "gone"), event != ResizeEvent);
        if (!gone)
            continue;
        first.Create(form, "first");
        second.Create(form, "second");
        events.On(event == ActivateEvent ? static_cast<VForm&>(*form) : second, event, forget);
        VForm other;
        other.Create(nullptr, "other");
        other.Activate();
        if (event == ActivateEvent)
            EXPECT_FALSE(form->Activate());
        else
            form->Close();
        HandleMessages();
        EXPECT_FALSE(gone);
        EXPECT_FALSE(first.GetValid());
    }
    auto* early = new VMDIParent;
    early->Create(nullptr, "gone before its document is shown");
    events.On(documents[0], ActivateEvent, [&](VEventData&) {
        delete std::exchange(early, nullptr);
        return false;
    });
    EXPECT_FALSE(documents[0].Create(early, "document"));

    gone = std::make_unique<VMDIParent>();
    gone->Create(nullptr, "gone");
    documents[0].Create(gone.get(), "kept");
    gone.reset();
    EXPECT_FALSE(documents[0].GetValid());
    EXPECT_FALSE(documents[0].Maximize());
    EXPECT_TRUE(documents[0].Create(&frame, "kept"));

    bool hadFrame = false;
    VMDIChild stubborn;
    gone = std::make_unique<VMDIParent>();
    gone->Create(nullptr, "gone");
    stubborn.Create(gone.get(), "stubborn");
    events.On(stubborn, CloseEvent, [](VEventData&) { return true; });
    events.On(stubborn, DestroyEvent, [&](VEventData&) {
        hadFrame = stubborn.GetParent()->IsDerivedFrom(VMDIParent::ClassID());
        return false;
    });
    gone.reset();
    EXPECT_TRUE(hadFrame);
    EXPECT_FALSE(stubborn.GetValid());
}

TEST_F(DocumentTest, OthersMayComeWhileIconsArePlaced) {
    std::deque<VMDIChild> more;
    VMDIChild moved;
    moved.Create(&frame, VRect(0, 0, 200, 100), "moved", WS_VISIBLE | WS_MINIMIZE, 0);
    CreateDocuments();
    events.On(moved, MoveEvent, [&](VEventData&) {
        while (more.size() < 8)
            more.emplace_back().Create(&frame, "more");
        return false;
    });
    frame.Move(VRect(50, 40, 700, 500));
    EXPECT_EQ(more.size(), 8u);
    EXPECT_EQ(frame.GetActiveChild(), &more.back());
}

TEST_F(DocumentTest, MayGoToAnotherFrame) {
    CreateDocuments();
    VMDIParent other;
    other.Create(nullptr, "other");
    documents[2].SetParent(other.GetClientWindow());
    EXPECT_EQ(other.GetActiveChild(), &documents[2]);
    VMDIChild early;
    events.On(early, VEvents::CreateEvent,
              [&](VEventData&) { return early.SetParent(other.GetClientWindow()) && false; });
    early.Create(&frame, "early");
    early.Activate();
    for (int i = 0; i < 3; i++) {
        EXPECT_TRUE(frame.GetActiveChild() == &documents[0] ||
                    frame.GetActiveChild() == &documents[1]);
        frame.ActivateNext();
    }
}

TEST_F(DocumentTest, HandlersOfTheirCreationDecideWhetherTheyShow) {
    const struct {
        VStyle style;
        int command;  // -1 for none
        bool isShown;
    } cases[] = {
        {WS_VISIBLE, -1, true}, {0, -1, false}, {WS_VISIBLE, SW_HIDE, false}, {0, SW_SHOW, true}};
    for (const auto& [style, command, isShown] : cases) {
        VMDIChild document;
        events.On(document, VEvents::CreateEvent, [&, command = command](VEventData&) {
            if (command >= 0)
                document.Show(command);
            return false;
        });
        document.Create(&frame, VRect(0, 0, 200, 100), "d", style | WS_OVERLAPPEDWINDOW, 0);
        EXPECT_EQ(document.GetVisible(), isShown) << command;
        EXPECT_EQ(document.GetActive(), isShown) << command;
    }
}

TEST_F(DocumentTest, OnOtherSystemsTheyHaveTheirExtendedStyle) {
    ON_SYSTEM({.platform = VER_PLATFORM_WIN32_WINDOWS});
    ASSERT_TRUE(documents[0].Create(&frame, VRect(0, 0, 200, 100), "document",
                                    WS_VISIBLE | WS_OVERLAPPEDWINDOW, WS_EX_CLIENTEDGE));
    EXPECT_TRUE(documents[0].GetExtendedStyle() & WS_EX_CLIENTEDGE);
    EXPECT_EQ(frame.GetActiveChild(), &documents[0]);
}

TEST_F(DocumentTest, TheFocusComesBackWithTheDocument) {
    CreateDocuments();
    VControl field;
    field.Create(&documents[2], VRect(5, 5, 50, 20), "", WS_CHILD | WS_VISIBLE, 0);
    field.SetFocus();
    VActivateEventData heard;
    events.On<VActivateEventData>(documents[2], DeactivateEvent,
                                  [&](auto& data) { return heard = data, false; });
    frame.ActivatePrevious();
    EXPECT_NE(frame.GetActiveChild(), &documents[2]);
    EXPECT_EQ(heard.otherWindow, frame.GetActiveChild());
    EXPECT_FALSE(field.GetFocus());
    documents[2].Activate();
    EXPECT_TRUE(field.GetFocus());

    VForm other;
    other.Create(nullptr, VRect(0, 0, 100, 100));
    other.Activate();
    EXPECT_FALSE(field.GetFocus());
    frame.Activate();
    EXPECT_TRUE(field.GetFocus());
    other.Activate();
    for (const bool isEnabled : {false, true}) {
        field.SetEnabled(isEnabled);
        documents[0].Activate();  // as somebody does who searches for it in another window
        frame.Activate();
        EXPECT_TRUE(documents[0].GetFocus());
        documents[2].Activate();
        field.SetFocus();
        other.Activate();
    }
    frame.Activate();
    EXPECT_TRUE(field.GetFocus());
    other.Activate();
    field.SetEnabled(false);
    frame.Activate();
    EXPECT_FALSE(VWindow::GetFocusWindow()) << "so that Tab leads on from there";
    field.SetEnabled(true);
    EXPECT_TRUE(field.GetFocus());
    other.Activate();
    field.SetVisible(false);
    frame.Activate();
    EXPECT_FALSE(field.GetFocus());
    documents[2].SetClientWindow(&field);
    other.Activate();
    frame.Activate();
    EXPECT_FALSE(field.GetFocus());
    documents[2].SetClientWindow(nullptr);
    field.SetVisible(true);
    field.SetFocus();

    documents[2].SetWindowState(VWindowState::Minimized);
    EXPECT_FALSE(field.GetFocus());
    documents[2].Restore();
    EXPECT_TRUE(field.GetFocus());
    for (int i : {0, 1})
        documents[i].Destroy();
    documents[2].SetClientWindow(&field);
    documents[2].SetWindowState(VWindowState::Minimized);
    EXPECT_FALSE(field.GetFocus());
    documents[2].Restore();
    EXPECT_TRUE(field.GetFocus());
}

TEST_F(DocumentTest, AreListedInTheWindowMenuAndArranged) {
    VMenu bar;
    auto* list = new VPopupMenu;
    list->SetText("&Window");
    list->AddItem(new VMenuItem(700, "&Cascade"), -1, true);
    bar.AddPopup(list, -1, true);
    frame.SetMenu(&bar);
    EXPECT_FALSE(frame.UpdateWindowMenu());
    frame.SetWindowMenu(list);
    CreateDocuments();
    ASSERT_EQ(GetMenuItemCount(list->GetHandle()), 5);
    frame.SendMessage(VMessage(WM_COMMAND, GetMenuItemID(list->GetHandle(), 2), 0));
    EXPECT_TRUE(documents[0].GetActive());
    EXPECT_TRUE(GetMenuState(list->GetHandle(), 2, MF_BYPOSITION) & MF_CHECKED);
    frame.SetWindowMenu(nullptr);
    EXPECT_EQ(GetMenu(frame.GetHandle()), bar.GetHandle());

    EXPECT_TRUE(frame.Tile(true));
    EXPECT_EQ(documents[0].GetWidth(), frame.GetClientWindow()->GetWidth());
    EXPECT_TRUE(frame.Cascade());
    EXPECT_NE(documents[0].GetLeft(), documents[1].GetLeft());

    // The frame's keys work in its documents.
    testing_platform::PressKeys({VK_CONTROL, VK_F4});
    HandleMessages();
    EXPECT_EQ(CountWindows(), 2);
}

}  // namespace
