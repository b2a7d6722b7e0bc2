#include "vpropertysheet.h"

#include <functional>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "events.h"
#include "prsht.h"
#include "testing.h"
#include "vbutton.h"
#include "vcolor.h"
#include "vform.h"
#include "vgrid.h"
#include "vthread.h"
#include "windows.h"

namespace {

struct Pages {
    Pages() {
        for (int i = 0; i < 3; ++i) {
            infos[i].page = &pages[i];
            infos[i].templateID = &ids[i];
        }
    }

    VPropertySheetItem pages[3];
    VResourceID ids[3] = {"GeneralPage", "ColorPage", "LastPage"};
    VPropertySheetInfo infos[3];
};

struct VModelessPropertySheetTest : testing::Test {
    VModelessPropertySheetTest() {
        EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 600, 400), "form"));
    }

    // Writes the sheet's events down, and gives those that are named here another result.
    void Listen(VModelessPropertySheet& sheet) {
        const std::pair<VEventID, const char*> names[] = {
            {PageSelectEvent, "select"}, {PageUnselectEvent, "leave"}, {ApplyNowOrOKEvent, "apply"},
            {CancelEvent, "cancel"},     {QueryCancelEvent, "ask"},    {HelpEvent, "help"},
            {BackEvent, "back"},         {NextEvent, "next"},          {FinishEvent, "finish"},
        };
        for (const auto& [event, name] : names)
            events.On<VPropertySheetEventData>(sheet, event,
                                               [this, event = event, name = name](auto& record) {
                                                   log += std::string(log.empty() ? "" : " ") +
                                                          name + std::to_string(record.index);
                                                   if (event != refused)
                                                       return false;
                                                   record.result = event == PageUnselectEvent;
                                                   return true;
                                               });
    }
    std::string Take() { return std::exchange(log, ""); }

    VForm form;
    Pages pages;
    Events events;
    VEventID refused = NullEvent;
    std::string log;
};

bool IsEnabled(const VWindow& sheet, int button) {
    return ::IsWindowEnabled(::GetDlgItem(sheet.GetHandle(), button));
}

constexpr int kApplyNow = 0x3021, kBack = 0x3023, kNext = 0x3024, kFinish = 0x3025;

TEST_F(VModelessPropertySheetTest, ShowsAndLeavesItsPages) {
    pages.infos[1].hasHelp = true;
    VModelessPropertySheet sheet(true, nullptr, "Options", false, 0, pages.infos, 3);
    Listen(sheet);
    ASSERT_TRUE(sheet.Create(&form));
    HandleMessages();
    EXPECT_EQ(Take(), "select0");
    EXPECT_EQ(sheet.VWindow::GetText(), "Options");
    EXPECT_EQ(sheet.GetBackColor(), VColor(VColorValue::DialogBackground));
    EXPECT_TRUE(pages.pages[0].GetVisible());
    EXPECT_FALSE(pages.pages[1].GetHandle());
    const auto askForHelp = [] {
        testing_platform::PressKeys({VK_F1});
        HandleMessages();
    };
    askForHelp();
    EXPECT_EQ(Take(), "") << "where there is none";

    EXPECT_TRUE(sheet.SetSelected(1));
    askForHelp();
    EXPECT_EQ(Take(), "leave0 select1 help1");
    EXPECT_FALSE(pages.pages[0].GetVisible());
    refused = PageUnselectEvent;
    EXPECT_FALSE(sheet.SetSelected(0));
    EXPECT_TRUE(pages.pages[1].GetVisible());
    refused = NullEvent;
    Take();

    // The size is that of the largest page; all have it.
    EXPECT_EQ(pages.pages[0].GetRectangle().height, pages.pages[1].GetRectangle().height);
    EXPECT_GE(pages.pages[0].GetRectangle().width, 300);

    EXPECT_FALSE(IsEnabled(sheet, kApplyNow));
    sheet.SetChanged(true);
    EXPECT_TRUE(IsEnabled(sheet, kApplyNow));
    EXPECT_TRUE(sheet.PressButton(VPropertySheetButton::ApplyNow));
    EXPECT_EQ(Take(), "leave1 apply1 select1");
    EXPECT_FALSE(IsEnabled(sheet, kApplyNow));
    EXPECT_FALSE(sheet.RebootSystem());

    refused = QueryCancelEvent;
    sheet.PressButton(VPropertySheetButton::Cancel);
    EXPECT_EQ(Take(), "ask1");
    refused = ApplyNowOrOKEvent;
    sheet.PressButton(VPropertySheetButton::OK);
    EXPECT_TRUE(sheet.GetHandle());
    refused = NullEvent;
    Take();
    sheet.PressButton(VPropertySheetButton::OK);
    EXPECT_EQ(Take(), "leave1 apply1");
    EXPECT_FALSE(sheet.GetHandle());
    EXPECT_FALSE(pages.pages[0].GetHandle());
}

TEST_F(VModelessPropertySheetTest, GetsAndLosesPages) {
    VModelessPropertySheet sheet(false, nullptr, "Options", true, 1, pages.infos, 2);
    ASSERT_TRUE(sheet.Create(&form));
    EXPECT_EQ(sheet.VWindow::GetText(), "Options Properties");
    EXPECT_TRUE(pages.pages[1].GetVisible());
    EXPECT_EQ(sheet.Add(pages.infos[2]), &pages.pages[2]);
    EXPECT_EQ(pages.pages[2].GetIndex(), 2);
    EXPECT_TRUE(sheet.Delete(0));
    EXPECT_EQ(pages.pages[0].GetIndex(), -1);
    EXPECT_EQ(pages.pages[1].GetIndex(), 0);
    EXPECT_FALSE(sheet.Delete(7));
    EXPECT_TRUE(sheet.SetSelected(1));
    EXPECT_TRUE(pages.pages[2].GetVisible());
    EXPECT_TRUE(sheet.Delete(1));
    EXPECT_TRUE(pages.pages[1].GetVisible());
    EXPECT_TRUE(sheet.DeleteAll());
    EXPECT_EQ(sheet.GetCount(), 0);
}

TEST_F(VModelessPropertySheetTest, OutlivesItsPages) {
    VModelessPropertySheet sheet(false, nullptr, "Options", false, 0, pages.infos, 2);
    auto page = std::make_unique<VPropertySheetItem>();
    pages.infos[2].page = page.get();
    Listen(sheet);
    ASSERT_TRUE(sheet.Create(&form));
    sheet.Add(pages.infos[2]);
    EXPECT_TRUE(sheet.SetSelected(2));
    EXPECT_TRUE(sheet.Delete(0));
    Take();
    page.reset();
    EXPECT_EQ(Take(), "select0");
    EXPECT_EQ(sheet.GetCount(), 1);
    sheet.Destroy();

    VPropertySheetInfo lost = pages.infos[0];
    VResourceID nowhere("Nowhere");
    lost.templateID = &nowhere;
    sheet.Add(lost);
    EXPECT_FALSE(sheet.Create(&form));
    EXPECT_TRUE(sheet.Delete(1));
    EXPECT_TRUE(sheet.Create(&form));
    EXPECT_FALSE(sheet.Add(lost));
    EXPECT_EQ(sheet.GetCount(), 1);
}

TEST_F(VModelessPropertySheetTest, SharesItsPages) {
    auto own = std::make_unique<Pages>();
    VModelessPropertySheet open(false, nullptr, "Open", false, 0, own->infos, 3);
    VModelessPropertySheet other(false, nullptr, "Other", false, 0, own->infos, 2);
    Listen(open);
    ASSERT_TRUE(open.Create(&form));
    EXPECT_FALSE(other.Create(&form)) << "while they are shown";
    EXPECT_TRUE(other.Delete(0));
    other.Add(own->infos[0]);
    { VPropertySheet third(false, nullptr, "Third", false, 0, own->infos, 3); }
    Take();
    EXPECT_TRUE(open.SetSelected(1));
    EXPECT_EQ(Take(), "leave0 select1");
    VModelessPropertySheet second(false, nullptr, "Second", false, 0, &own->infos[2], 1);
    EXPECT_FALSE(second.Create(&form)) << "while they may still be shown";
    second.DeleteAll();
    second.Add(pages.infos[0]);
    ASSERT_TRUE(second.Create(&form));
    EXPECT_FALSE(second.Add(own->infos[0]));
    EXPECT_EQ(second.GetCount(), 1);
    EXPECT_TRUE(open.SetSelected(0));
    EXPECT_EQ(Take(), "leave1 select0");
    EXPECT_TRUE(open.Destroy());
    EXPECT_TRUE(other.Create(&form));
    EXPECT_EQ(own->pages[1].GetIndex(), 0);
    own.reset();
    EXPECT_EQ(open.GetCount() + other.GetCount(), 0);
}

TEST_F(VModelessPropertySheetTest, ClosesWhateverHappenedToItsPages) {
    VModelessPropertySheet empty(false, nullptr, "Nothing", false, 0, nullptr, 0);
    ASSERT_TRUE(empty.Create(&form));
    EXPECT_TRUE(empty.PressButton(VPropertySheetButton::Cancel));
    EXPECT_FALSE(empty.GetHandle());

    for (const int removed : {0, 1}) {
        Pages own;
        VModelessPropertySheet sheet(false, nullptr, "Options", false, 0, own.infos, 3);
        events.On(sheet, VEvents::CreateEvent, [&](auto&) {
            EXPECT_FALSE(sheet.PressButton(VPropertySheetButton::OK)) << "before there is a page";
            return false;
        });
        events.On<VPropertySheetEventData>(sheet, PageSelectEvent, [&](auto& record) {
            return record.index == 1 && sheet.GetCount() == 3 && sheet.Delete(removed) && false;
        });
        ASSERT_TRUE(sheet.Create(&form));
        EXPECT_TRUE(sheet.SetSelected(1));
        EXPECT_TRUE(own.pages[removed ? 2 : 1].GetVisible());
        EXPECT_TRUE(sheet.PressButton(VPropertySheetButton::Cancel));
        EXPECT_FALSE(sheet.GetHandle());
    }
}

TEST_F(VModelessPropertySheetTest, ShowsOnePageWhereverItsHandlersGo) {
    VModelessPropertySheet sheet(false, nullptr, "Options", false, 0, pages.infos, 3);
    events.On<VPropertySheetEventData>(sheet, PageSelectEvent, [&](auto& record) {
        record.result = record.index == 0 && sheet.SetSelected(2) ? -1 : 0;
        return true;
    });
    ASSERT_TRUE(sheet.Create(&form));
    EXPECT_TRUE(pages.pages[1].GetVisible());
    EXPECT_FALSE(pages.pages[2].GetVisible());
}

TEST_F(VModelessPropertySheetTest, AsksItsPages) {
    VModelessPropertySheet sheet(false, nullptr, "Options", false, 0, pages.infos, 2);
    ASSERT_TRUE(sheet.Create(&form));
    events.On<VQuerySiblingEventData>(pages.pages[0], QuerySiblingEvent, [](auto& record) {
        record.result = record.first + record.second;
        return true;
    });
    EXPECT_EQ(sheet.QuerySiblings(3, 4), 7);
}

TEST_F(VModelessPropertySheetTest, IsUsedByKeys) {
    VModelessPropertySheet sheet(false, nullptr, "Options", false, 0, pages.infos, 3);
    ASSERT_TRUE(sheet.Create(&form));
    HandleMessages();
    const auto press = [](int key, int held = 0) {
        testing_platform::PressKeys(held ? std::vector{held, key} : std::vector{key});
        HandleMessages();
    };
    const auto focus = [] { return ::GetDlgCtrlID(::GetFocus()); };
    EXPECT_EQ(focus(), 101);
    std::vector<int> order;
    for (int i = 0; i < 5; ++i) {
        press(VK_TAB);
        order.push_back(focus());
    }
    EXPECT_EQ(order, (std::vector<int>{102, IDOK, IDCANCEL, 0x3020, 101}));
    press(VK_TAB, VK_CONTROL);
    EXPECT_EQ(focus(), 201);
    press(VK_PRIOR, VK_CONTROL);
    EXPECT_EQ(focus(), 101);
    ::SetFocus(::GetDlgItem(sheet.GetHandle(), IDOK));
    press(VK_TAB, VK_CONTROL);
    EXPECT_EQ(focus(), 201);
    ::SetFocus(::GetDlgItem(sheet.GetHandle(), 0x3020));
    press(VK_PRIOR, VK_CONTROL);
    EXPECT_EQ(focus(), 0x3020);
    press(VK_ESCAPE);
    EXPECT_FALSE(sheet.GetHandle());
}

// --- Modal ones ---

struct ModalSheetTest : testing::Test {
    ModalSheetTest() { EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 600, 400), "form")); }

    // Runs the sheet and does something in it as soon as it fetches messages.
    bool Run(VPropertySheet& sheet, std::function<void()> act, VWindow* owner = nullptr) {
        Events events;
        events.On(form, UserEvent, [&](auto&) {
            act();
            return true;
        });
        VWindow::PostUserEvent(&form, 1);
        return sheet.Create(owner ? owner : &form);
    }

    VForm form;
    Pages pages;
};

TEST_F(ModalSheetTest, TellsHowItEnded) {
    VPropertySheet sheet(false, nullptr, "Options", false, 0, pages.infos, 3);
    EXPECT_TRUE(Run(sheet, [&] {
        EXPECT_FALSE(form.GetEnabled());
        sheet.SetSelected(1);
        sheet.PressButton(VPropertySheetButton::OK);
    }));
    EXPECT_FALSE(sheet.GetHandle());
    EXPECT_TRUE(form.GetEnabled());
    EXPECT_FALSE(Run(sheet, [&] { sheet.PressButton(VPropertySheetButton::Cancel); }));
    EXPECT_EQ(sheet.GetReturnValue(), 0u);

    Events events;
    int applied = 0;
    events.On(sheet, ApplyNowOrOKEvent, [&](auto&) {
        ++applied;
        return sheet.RebootSystem() && false;
    });
    EXPECT_TRUE(Run(sheet, [&] {
        sheet.SetSelected(2);
        sheet.PressButton(VPropertySheetButton::OK);
    }));
    EXPECT_EQ(sheet.GetReturnValue(), static_cast<unsigned long>(ID_PSREBOOTSYSTEM));
    EXPECT_EQ(applied, 1);
}

TEST_F(ModalSheetTest, LeadsThroughAWizard) {
    VWizard wizard(false, nullptr, "New customer", false, 0, pages.infos, 3);
    const auto buttons = [&] {
        std::string shown;
        for (const auto& [id, letter] : {std::pair(kBack, 'b'), {kNext, 'n'}, {kFinish, 'f'}})
            if (IsEnabled(wizard, id))
                shown += letter;
        return shown;
    };
    Events events;
    bool refuses = true;
    events.On<VPropertySheetEventData>(wizard, NextEvent, [&](auto& record) {
        record.result = record.index != 1 || !refuses;
        return true;
    });
    EXPECT_TRUE(Run(wizard, [&] {
        EXPECT_EQ(buttons(), "n");
        wizard.PressButton(VWizardButton::Next);
        EXPECT_EQ(buttons(), "bn");
        wizard.PressButton(VWizardButton::Next);
        EXPECT_TRUE(pages.pages[1].GetVisible());
        refuses = false;
        wizard.PressButton(VWizardButton::Next);
        EXPECT_EQ(buttons(), "bf");
        const HWND finish = ::GetDlgItem(wizard.GetHandle(), kFinish);
        RECT place, former;
        ::GetWindowRect(finish, &place);
        ::GetWindowRect(::GetDlgItem(wizard.GetHandle(), kNext), &former);
        EXPECT_EQ(VRect(place), VRect(former));
        EXPECT_EQ(::GetWindowLong(finish, GWL_STYLE) & BS_TYPEMASK, BS_DEFPUSHBUTTON);
        wizard.PressButton(VWizardButton::Back);
        EXPECT_EQ(buttons(), "bn");
        EXPECT_FALSE(wizard.PressButton(VWizardButton::Finish));
        wizard.PressButton(VWizardButton::Next);
        wizard.PressButton(VWizardButton::Finish);
    }));
    for (int again = 0; again < 2; ++again)
        EXPECT_FALSE(Run(wizard, [&] {
            EXPECT_EQ(buttons(), "n");
            wizard.PressButton(VPropertySheetButton::Cancel);
        }));
    wizard.SetAutoButtonHandling(false);
    wizard.EnableButton(VWizardButton::Finish);
    for (const char* expected : {"bf", "bn"})
        EXPECT_FALSE(Run(wizard, [&] {
            EXPECT_EQ(buttons(), expected);
            wizard.PressButton(VPropertySheetButton::Cancel);
        }));
}

TEST_F(ModalSheetTest, IsFinishedByEnterWherePagesOnlyHaveText) {
    for (VResourceID& id : pages.ids)
        id = "TextPage";
    for (const int start : {0, 1}) {
        VWizard wizard(false, nullptr, "New customer", false, start, pages.infos, 3);
        EXPECT_TRUE(Run(wizard, [&] {
            for (int page = start; page < 3; ++page) {
                testing_platform::PressKeys({VK_RETURN});
                HandleMessages();
            }
            wizard.PressButton(VPropertySheetButton::Cancel);
        }));
    }
}

TEST_F(ModalSheetTest, IsNotCancelledByEnterWhileNextIsDisabled) {
    for (VResourceID& id : pages.ids)
        id = "TextPage";
    VWizard wizard(false, nullptr, "New customer", false, 0, pages.infos, 3);
    EXPECT_FALSE(Run(wizard, [&] {
        const HWND next = ::GetFocus();
        wizard.EnableButton(VWizardButton::Next, false);
        EXPECT_FALSE(::GetFocus());
        wizard.EnableButton(VWizardButton::Next);
        EXPECT_EQ(::GetFocus(), next);
        wizard.PressButton(VPropertySheetButton::Cancel);
    }));
}

TEST_F(ModalSheetTest, IsClosedByEscapeInAGridAndNotTheDialogBehind) {
    VModelessDialog behind(&form);
    behind.Create(&form, VRect(50, 50, 300, 200), "behind");
    VCommandButton cancel;
    cancel.Create(&behind, VRect(5, 5, 50, 20), "cancel");
    cancel.SetCancel(true);
    VPropertySheet sheet(false, nullptr, "Options", false, 0, pages.infos, 3);
    VGrid grid;
    Events events;
    std::string closed;
    events.On(cancel, ClickEvent, [&](auto&) { return !(closed += "behind ").empty(); });
    events.On(sheet, CancelEvent, [&](auto&) { return (closed += "sheet ").empty(); });
    const auto leaveGrid = [&] {
        grid.Create(&pages.pages[0], VRect(5, 5, 50, 50));
        grid.SetFocus();
        testing_platform::PressKeys({VK_ESCAPE});
        HandleMessages();
        EXPECT_EQ(closed, "sheet ");
        sheet.Destroy();
    };
    Run(sheet, leaveGrid, &behind);
}

TEST_F(ModalSheetTest, MayDieInItsEvents) {
    for (const VEventID event :
         {PageSelectEvent, PageUnselectEvent, ApplyNowOrOKEvent, QueryCancelEvent, CancelEvent}) {
        for (const bool deletes : {false, true}) {
            Pages own;
            auto sheet =
                std::make_unique<VPropertySheet>(false, nullptr, "Options", false, 0, own.infos, 2);
            Events events;
            bool isReady = event == PageSelectEvent;
            events.On(*sheet, event, [&](auto&) {
                if (isReady && deletes)
                    sheet.reset();
                else if (isReady)
                    sheet->Destroy();
                return false;
            });
            Run(*sheet, [&] {
                isReady = true;
                if (event == PageUnselectEvent)
                    sheet->SetSelected(1);
                else if (sheet)
                    sheet->PressButton(event == ApplyNowOrOKEvent ? VPropertySheetButton::OK
                                                                  : VPropertySheetButton::Cancel);
            });
            EXPECT_TRUE(form.GetEnabled()) << event << deletes;
        }
    }
}

}  // namespace
