/*
 * Builds controls, icons and toolbars from named resources, and connects transactions and queries
 * by name, then compares the outcome with the real windows. Damaged or absent resources must make
 * a call fail without leaving half of its work behind. The component tests catch each warning box
 * through AnswerDialogs, so that its text can be checked and No can be answered for the person.
 * Answering Yes ends the process, which is why that case runs in a second copy of the program.
 */
#include "vselkan.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <vector>

#include "events.h"
#include "on-system.h"
#include "shown.h"
#include "testing.h"
#include "vapplication.h"
#include "vfont.h"
#include "vform.h"
#include "vicon.h"
#include "vodbc.h"
#include "vstatic.h"
#include "windows.h"

using namespace testing_platform;

namespace {

// --- Controls ---

TEST(VSelkan, CreatesControlsAsTheirRecordsSay) {
    VForm form;
    form.Create(nullptr, VRect(100, 100, 300, 200));
    const VFont system(VFStockFont::System);
    // Places in a record are in dialog units. No font is handed over in the loop below, so the
    // system font turns them into pixels.
    const VRect units(system.HorizDUToPixel(10), system.VertDUToPixel(20),
                      system.HorizDUToPixel(40), system.VertDUToPixel(8));
    const struct {
        const char* resource;
        int id;
        const char* text;  // null when there is no such record
        VRect place;
    } cases[] = {
        {"FORM", 101, "Name", units},
        {"FORM", 102, "", VRect(0, 0, 6, 13)},  // behind one that is too short
        {"FORM", 104, nullptr, {}},
        {"CUT", 101, nullptr, {}},
        {"SHORT", 101, nullptr, {}},
        {"HUGE", 101, nullptr, {}},
        {"MISSING", 101, nullptr, {}},
    };
    for (const auto& [resource, id, text, place] : cases) {
        SCOPED_TRACE(std::string(resource) + " " + std::to_string(id));
        VWindow control;
        // The id passed to CreateControl picks the record, but the window keeps the ID that it was
        // given before, so 7 has to survive.
        control.SetWindowID(7);
        EXPECT_EQ(VSelkan::CreateControl(&form, resource, &control, id), text != nullptr);
        EXPECT_EQ(control.GetValid(), text != nullptr);
        if (!text)
            continue;
        EXPECT_EQ(control.GetText(), text);
        EXPECT_EQ(control.GetRectangle(), place);
        EXPECT_EQ(control.GetWindowID(), 7u);
        EXPECT_EQ(control.GetParent(), &form);
    }

    // Record 102 came out 13 pixels high above. With a font passed in, its 8 units are measured in
    // that font instead.
    const VFont large("20.Arial");
    VWindow control, popup;
    ASSERT_TRUE(VSelkan::CreateControl(&form, "FORM", &control, 102, &large));
    EXPECT_EQ(control.GetRectangle().height, large.VertDUToPixel(8));
    EXPECT_EQ(control.GetExtendedStyle() & 0x20, 0x20u);
    // Without a parent the record still makes a window. The x of -6 shows that places are read as
    // signed numbers.
    ASSERT_TRUE(VSelkan::CreateControl(nullptr, "FORM", &popup, 103));
    EXPECT_EQ(popup.GetText(), "No") << "it ends with its record";
    EXPECT_EQ(popup.GetRectangle(), VRect(-6, 0, 6, 13));
}

TEST(VSelkan, OrdersControlsBelowTheOthers) {
    VForm form;
    form.Create(nullptr, VRect(100, 100, 300, 200));
    VToolbar toolbar;
    VWindow a, b, c;
    const std::pair<VWindow*, char> windows[] = {{&toolbar, 't'}, {&a, 'a'}, {&b, 'b'}, {&c, 'c'}};
    for (auto& [window, name] : windows)
        window->Create(&form, VRect(10, 10, 50, 20), "", WS_CHILD | WS_VISIBLE, 0);
    // Puts the named windows in order and returns the names of all four as they then lie, from the
    // top down.
    auto order = [&](const std::string& names) {
        std::vector<HWND> listed;
        for (char wanted : names)
            for (auto& [window, name] : windows)
                if (name == wanted)
                    listed.push_back(window->GetHandle());
        EXPECT_TRUE(VSelkan::SetInitialControlZOrder(&form, static_cast<int>(listed.size()),
                                                     listed.data()));
        std::string result;
        // Walks the direct children of the form. The toolbar is not one of them, so IsChild finds
        // it through the window that holds it.
        for (HWND child = ::GetWindow(form.GetHandle(), GW_CHILD); child;
             child = ::GetWindow(child, GW_HWNDNEXT))
            for (auto& [window, name] : windows)
                if (child == window->GetHandle() || ::IsChild(child, window->GetHandle()))
                    result += name;
        return result;
    };
    EXPECT_EQ(order("tabc"), "tabc");
    EXPECT_EQ(order(""), "tabc");
    // Listed windows go below those that are not listed, in the order of the list. From tabc, "a"
    // gives tbc and then a; from tbca, "ct" leaves b and a on top and puts c and t beneath them.
    EXPECT_EQ(order("a"), "tbca");
    EXPECT_EQ(order("ct"), "bact") << "toolbars lie in a window of their own";
    // A handle that is no window makes the whole call fail.
    const HWND gone = nullptr;
    EXPECT_FALSE(VSelkan::SetInitialControlZOrder(&form, 1, &gone));
}

TEST(VSelkan, FormsHaveTheIconInBothSizes) {
    VForm form;
    form.Create(nullptr);
    VSelkan::SetFormIcon(&form, true, "MISSING");
    EXPECT_FALSE(form.GetIcon().GetValid());
    VSelkan::SetFormIcon(&form, false, "ORDERS");
    for (const bool big : {true, false}) {
        // GetIconInfo makes two new bitmaps that belong to the caller, so both are deleted in each
        // round.
        ICONINFO info;
        ASSERT_TRUE(::GetIconInfo(form.GetIcon(big).GetHandle(), &info));
        BITMAP mask;
        ::GetObject(info.hbmMask, sizeof mask, &mask);
        EXPECT_EQ(mask.bmWidth, big ? 32 : 16);
        ::DeleteObject(info.hbmMask);
        ::DeleteObject(info.hbmColor);
    }
}

// On version 3.51 the icon goes to the window class and the form itself gets none. The flag
// decides whether the class icon is set at all: with false it stays empty.
TEST(VSelkan, OldSystemsHaveAnIconForTheClass) {
    ON_SYSTEM({.majorVersion = 3, .minorVersion = 51});
    VForm form;
    form.Create(nullptr);
    // SetClassLong returns the old value as it stores 0, so every look also clears the icon. The
    // first call drops whatever earlier forms have left in the class they share.
    auto takeClassIcon = [&] { return ::SetClassLong(form.GetHandle(), GCL_HICON, 0); };
    takeClassIcon();
    VSelkan::SetFormIcon(&form, false, "ORDERS");
    EXPECT_FALSE(takeClassIcon());
    VSelkan::SetFormIcon(&form, true, "ORDERS");
    EXPECT_TRUE(takeClassIcon());
    EXPECT_FALSE(form.GetIcon().GetValid());
}

// --- Components ---

struct VSelkanComponents : VODBCTest {
    VSelkanComponents() {
        outsider.Run("create table t (id integer); insert into t values (5)");
        form.Create(nullptr, "form");
        AnswerDialogs([&](const ModalDialog& box) {
            // The mask keeps the bits for buttons, icon and default button and ignores the rest.
            // No is the default, so a careless Enter does not end the program.
            EXPECT_EQ(box.style & 0xFFF, UINT{MB_ICONEXCLAMATION | MB_YESNO | MB_DEFBUTTON2});
            warnings += box.caption + ": " + box.text + "\n";
            return answer;
        });
    }
    // The handler holds a pointer to this fixture and must be taken off before the fixture is
    // gone.
    ~VSelkanComponents() override { AnswerDialogs({}); }

    // Empties the text as it returns it, so that each check sees only the warnings since the last
    // one.
    std::string Take() { return std::exchange(warnings, {}); }

    VForm form;
    VQuery orders;
    int answer = IDNO;
    std::string warnings;
};

// Ends each warning. The newline is not in the box but is added by the fixture after every
// message.
const std::string kExit = " Do you wish to exit the program?\n";

TEST_F(VSelkanComponents, AreFoundByName) {
    VSelkan::ConnectTransaction(&form, &transaction, "Company", false);
    VSelkan::CreateQuery(&form, &orders, "Company", "Orders");
    orders.SetSQL("select id from t");
    VSelkan::AutoOpenQuery(&form, &orders);
    EXPECT_EQ(TextOf(orders.GetValue(1)), "5");

    VForm other;
    other.Create(nullptr);
    // The search is not limited to the form that is passed: another form, or none, finds the same
    // objects.
    for (VForm* searched : {&form, &other, static_cast<VForm*>(nullptr)}) {
        EXPECT_EQ(VSelkan::GetDataSource(searched, "Orders"), &orders);
        EXPECT_EQ(VSelkan::GetObject(searched, "Company", VTransaction::ClassID()), &transaction);
    }
    // An object can be removed by name and class or by its pointer. With neither, the call must
    // pass without a warning.
    VSelkan::RemoveObject(&form, nullptr, "Orders", VQuery::ClassID());
    VSelkan::RemoveObject(&form, &transaction);
    VSelkan::RemoveObject(&form, nullptr);
    EXPECT_EQ(Take(), "");
    EXPECT_FALSE(VApplication::FindObject("Orders"));
    EXPECT_FALSE(form.FindObject("Company"));
}

TEST_F(VSelkanComponents, WarnOfWhatCantBeDone) {
    // The transaction has not been registered yet, so the query cannot find it. The query is then
    // not found under its own name either, and the lookup after it warns as well.
    VSelkan::CreateQuery(&form, &orders, "Company", "Orders");
    EXPECT_EQ(Take(), "Query Warning: Query cannot find transaction 'Company'." + kExit);
    EXPECT_FALSE(VSelkan::GetDataSource(nullptr, "Orders"));
    EXPECT_EQ(Take(), "Database Components Warning: Cannot find component 'Orders'." + kExit);

    VTransaction lost;
    lost.Create("ODBC");
    lost.SetDataSource("Nowhere");
    // With the login prompt turned off, the failed connection shows itself only as the warning.
    lost.SetLoginPrompt(VTLoginPrompt::Never);
    VSelkan::ConnectTransaction(&form, &lost, "Lost", true);
    EXPECT_EQ(Take(), "Transaction AutoConnect Warning: Automatic connection to the 'Nowhere' "
                      "database failed for transaction 'Lost'." +
                          kExit);
    // A transaction that failed to connect is registered all the same, and class 0 is enough to
    // find it.
    EXPECT_EQ(VSelkan::GetObject(&form, "Lost", 0), &lost);
    VSelkan::AutoOpenQuery(&form, &orders);
    EXPECT_EQ(Take(), "Query AutoOpen Warning: Automatic open of query failed." + kExit);
    // This transaction is a local and goes before the form does, so it has to be taken out by
    // hand.
    VSelkan::RemoveObject(&form, &lost);
}

// Disabled because the Yes ends the whole process and the remaining tests with it. The test below
// runs it in a child process.
TEST_F(VSelkanComponents, DISABLED_EndTheProgram) {
    answer = IDYES;
    VSelkan::GetDataSource(&form, "Orders");
}

TEST(VSelkan, EndsTheProgramIfThePersonWantsThat) {
    constexpr int kInterrupted = 0x3A;
    // The filter leaves only the disabled test to the child, whose exit code then tells that the
    // answer has ended it.
    EXPECT_EQ(RunProgramOn(GetSystem(), {"--gtest_brief=1", "--gtest_also_run_disabled_tests",
                                         "--gtest_filter=*.DISABLED_EndTheProgram"}),
              kInterrupted);
}

std::string made;
// Head of the list that the objects below enter themselves in as they are constructed, before any
// test runs.
VSelkanCreateGlobal* globals;

// The letter is a template argument, so the two lambdas know it without having to capture
// anything.
template <char name>
struct Global : VSelkanCreateGlobal {
    Global()
        : VSelkanCreateGlobal(
              [](bool flag) -> VObject* {
                  // A question mark would show up in the text if creation were told true, or if
                  // destruction were handed something other than the null returned here.
                  made += flag ? '?' : name;
                  return nullptr;
              },
              [](VObject* object) { made += object ? '?' : name; }, &globals) {}
};
Global<'a'> first;
Global<'b'> second;

TEST(VSelkan, CreatesAndDestroysGlobalObjects) {
    VSelkanCreateGlobal::CreateGlobals(&globals);
    VSelkanCreateGlobal::DestroyGlobals(&globals);
    // The object registered last comes first, both in creating and in destroying: b, a and then b,
    // a again.
    EXPECT_EQ(made, "baba");
}

// --- Toolbars ---

struct VSelkanToolbar : testing::Test, VObject {
    VSelkanToolbar() {
        form.Create(nullptr, VRect(100, 100, 500, 300));
        toolbar->Create(&form, VRect(0, 0, 400, 30));
        HandleMessages();
    }

    bool Open(VToolbar*, VToolbarEventData* data) {
        clicks += "open" + std::to_string(data->handle);
        return true;
    }
    bool Other(VToolbar*, VEventData*) {
        clicks += "other";
        return true;
    }

    // A null handler ends the list, so the entry behind it is not reached. The first entry names
    // the same button as the second but another event, and a click must not call it.
    const VSelkanToolbarEventList events[4] = {
        {SelectEvent, &VSelkanToolbar::Other, VToolbarItemHandle(100)},
        {ClickEvent, &VSelkanToolbar::Open, VToolbarItemHandle(100)},
        {ClickEvent, nullptr, VToolbarItemHandle(101)},
        {ClickEvent, &VSelkanToolbar::Other, VToolbarItemHandle(1)},
    };
    VForm form;
    std::unique_ptr<VToolbar> toolbar = std::make_unique<VToolbar>();
    // Declared after the toolbar, so it is destroyed before the toolbar that it points to.
    std::unique_ptr<VSelkanToolbarData> data =
        std::make_unique<VSelkanToolbarData>(events, this, toolbar.get());
    std::string clicks;
};

TEST_F(VSelkanToolbar, HasTheButtonsOfItsResource) {
    ASSERT_TRUE(data->BuildToolbar("TOOLS"));
    EXPECT_EQ(data->GetHandle(0), 100);
    EXPECT_EQ(data->GetHandle(1), 101);
    EXPECT_GT(data->GetHandle(2), 0) << "counted, but not described";
    EXPECT_EQ(data->GetHandle(3), VToolbarNoItem);
    ASSERT_EQ(toolbar->GetCount(), 2);
    EXPECT_EQ(toolbar->Retrieve(0), 100);
    EXPECT_EQ(toolbar->Retrieve(1), data->GetHandle(2)) << "101 is only offered";
    EXPECT_EQ(toolbar->GetItemInfo(VToolbarItemHandle(100)).imageIndex, 7);

    // Clicks 5 pixels inside a button and returns what the handlers noted. The button's place is
    // relative to the bar, so the bar's place on the screen is added. Messages are handled before
    // the click to settle the layout, and after it to deliver it.
    auto click = [&](int index) {
        HandleMessages();
        const VRect bar = toolbar->GetRectangle(true);
        const VRect button = toolbar->GetRectangle(toolbar->Retrieve(index));
        Click({bar.x + button.x + 5, bar.y + button.y + 5});
        HandleMessages();
        return std::exchange(clicks, {});
    };
    EXPECT_EQ(click(0), "open100");
    EXPECT_EQ(click(1), "") << "the list has ended before";
    // The handlers go with the data object, so the toolbar lives on but its clicks are no longer
    // heard.
    data.reset();
    EXPECT_EQ(click(0), "");
    data = std::make_unique<VSelkanToolbarData>(events, this, toolbar.get());
    // Now the toolbar goes first. The data object has to notice this and refuse to build.
    toolbar.reset();
    EXPECT_FALSE(data->BuildToolbar("TOOLS"));
}

TEST_F(VSelkanToolbar, TakesWhatIsSoundInAResource) {
    for (const char* damaged :
         {"MISSING", "HEADLESS", "NEGATIVE", "COUNTLESS", "ENDLESS", "FEWPICTURES"}) {
        EXPECT_FALSE(data->BuildToolbar(damaged)) << damaged;
        // The index given to a new bitmap tells how many pictures there were before it, and 0
        // means that the failed build added none. The probe itself adds one, so toolbar and data
        // are made anew for the next resource.
        int first = -1;
        EXPECT_TRUE(toolbar->AddBitmap(true, false, &first));
        EXPECT_EQ(first, 0) << damaged << " has added something";
        toolbar = std::make_unique<VToolbar>();
        toolbar->Create(&form, VRect(0, 0, 400, 30));
        data = std::make_unique<VSelkanToolbarData>(events, this, toolbar.get());
    }
    EXPECT_TRUE(data->BuildToolbar("NOTOOLS"));
    EXPECT_EQ(toolbar->GetButtonSize().width, 30);
    EXPECT_EQ(toolbar->GetBitmapSize().width, 20);

    EXPECT_TRUE(data->BuildToolbar("PICTURES")) << "the buttons are there";
    int next = 0;
    toolbar->AddBitmap(true, false, &next);
    EXPECT_EQ(next, 2) << "a bitmap and an icon before the one that is missing";

    // Image 1 is the icon. It is 16 pixels wide and centred, so a button 30 wide leaves 7 on each
    // side. The pixel just inside its corner must have the colour of the one just outside, which
    // shows that the icon is drawn transparently.
    const VToolbarItemHandle button = data->GetHandle(0);
    toolbar->ChangeBitmap(button, 1);
    toolbar->SetPressed(button, true);
    const VRect place = toolbar->GetRectangle(button);
    const int left = place.x + (place.width - 16) / 2, top = place.y + (place.height - 16) / 2;
    EXPECT_EQ(ColorAt(*toolbar, left + 1, top + 1), ColorAt(*toolbar, left - 1, top - 1))
        << "around the icon there is the button";
}

}  // namespace
