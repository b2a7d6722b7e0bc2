#include "voleobject.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>

#include "events.h"
#include "hosted.h"
#include "memorysource.h"
#include "on-system.h"
#include "testing.h"
#include "vbstring.h"
#include "vcolor.h"
#include "vdialog.h"
#include "vform.h"
#include "vmenu.h"
#include "volecontainer.h"
#include "volefont.h"
#include "volestorage.h"
#include "vtextbox.h"

namespace tp = testing_platform;

namespace {

class ObjectTest : public testing::Test {
protected:
    ObjectTest() {
        form.Create(nullptr, VRect(20, 20, 420, 260), "Form", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0);
        EXPECT_TRUE(container.InitializeContainer());
    }

    HostedClass offered;
    VForm form;
    VOleContainer container{&form};
    VOleObject object;
};

TEST_F(ObjectTest, KeepsToTheOrderThatControlsRelyOn) {
    const VRect place(10, 10, 190, 30);
    ASSERT_TRUE(object.Create(&container, "Test.Hosted", &place));
    EXPECT_EQ(Hosted::TakeCalls(), "GetMiscStatus InitNew SetClientSite GetControlInfo SetAdvise "
                                   "GetMiscStatus SetClientSite Advise SetHostNames SetExtent");
    EXPECT_EQ(object.GetClass(), "Test.Hosted");
    EXPECT_EQ(object.GetObjectID(), 1);
    EXPECT_FALSE(object.Create(&container, "Test.Hosted"));
    Hosted::TakeCalls();
    EXPECT_TRUE(object.Destroy());
    EXPECT_EQ(Hosted::TakeCalls(), "Save SaveCompleted Close InPlaceDeactivate site.OnShowWindow "
                                   "sink.OnClose Unadvise SetClientSite(null) SetAdvise(null)");
    EXPECT_TRUE(Hosted::all.empty());
}

// --- Data ---

TEST_F(ObjectTest, ShowsAndEditsAColumn) {
    MemorySource orders{{"Id", SQL_INTEGER, true}, {"Name"}, {"Amount", SQL_INTEGER}};
    orders.AppendRow({1, "Ann", 10});
    orders.AppendRow({2, "Bob", 20});
    object.SetDefaultBoundProperty("Text");  // before there is one
    object.SetDataSource(&orders);
    object.SetDataColumns("Name");
    orders.Open();
    orders.MoveFirst();
    ASSERT_TRUE(object.Create(&container, "Test.Hosted"));
    Hosted& hosted = *Hosted::all.back();
    EXPECT_EQ(hosted.text, "Ann");
    const auto show = [&](const char* column) {
        orders.Close();
        object.SetDataColumns(column);
        orders.Open();
        orders.MoveFirst();
    };
    show("Name");
    EXPECT_EQ(hosted.text, "Ann");
    EXPECT_EQ(orders.GetEditMode(), VDSEditMode::None);

    EXPECT_TRUE(hosted.Change("Cid"));
    orders.MoveNext();
    EXPECT_EQ(orders.GetRows()[0].values[1].GetCHAR(), "Cid");
    EXPECT_EQ(hosted.text, "Bob");

    show("Amount");
    EXPECT_EQ(hosted.text, "10");
    hosted.Change("many");
    orders.DataRequest(VDataAction::None, VDataReason::None, false);
    EXPECT_NE(orders.GetRefusedColumn(), -1);
    hosted.Change("11");
    orders.MoveNext();
    EXPECT_EQ(orders.GetRows()[0].values[2].GetCHAR(), "11");

    show("Id");
    EXPECT_FALSE(hosted.Change("3"));
    orders.Close();
    EXPECT_EQ(hosted.text, "");
}

// Columns have numbers with a point, and others where nothing is.
TEST_F(ObjectTest, ExchangesValuesInEveryCountry) {
    ON_SYSTEM({.locale = 0x0407});
    const struct {
        VARTYPE type;
        int column;
        VDataValue value;
        const char *shown, *typed, *nothing;
        VDataValue stored;
    } cases[] = {
        {VT_CY, SQL_DECIMAL, "4.50", "4,5", "5,25", "0", 5.25},
        {VT_R8, SQL_DECIMAL, "4.50", "4,5", "5,25", "0", 5.25},
        {VT_R8, SQL_DECIMAL, "4.50", "4,5", "5,25", "", 5.25},
        {VT_BSTR, SQL_DOUBLE, 4.5, "4.5", "5.25", "", 5.25},
        {VT_DATE, SQL_TIMESTAMP, "1998-03-10 12:30:00.000000000", "10.03.1998 12:30:00",
         "11.03.1998 12:30:00", "00:00:00", "1998-03-11 12:30:00.000000000"},
    };
    for (const auto& [type, column, value, shown, typed, nothing, stored] : cases) {
        MemorySource orders{{"Value", column}};
        orders.AppendRow({value});
        orders.AppendRow({VDataValue()});
        object.SetDefaultBoundProperty("Text");
        object.SetDataSource(&orders);
        object.SetDataColumns("Value");
        ASSERT_TRUE(object.Create(&container, "Test.Hosted"));
        Hosted& hosted = *Hosted::all.back();
        hosted.behaviour.type = type;
        hosted.behaviour.canBeNull = type == VT_R8 && !*nothing;
        hosted.text = nothing;
        orders.Open();
        orders.MoveFirst();
        EXPECT_EQ(hosted.text, shown);
        EXPECT_TRUE(hosted.Change(typed));
        orders.MoveNext();
        EXPECT_EQ(orders.GetRows()[0].values[0], stored);
        EXPECT_EQ(hosted.text, nothing);
        EXPECT_TRUE(hosted.Change(typed));
        orders.MovePrevious();
        EXPECT_EQ(orders.GetRows()[1].values[0], stored);
        object.Destroy();
        object.SetDataSource(nullptr);
    }
}

TEST_F(ObjectTest, MayBeDeletedWhenItsSourceCloses) {
    MemorySource orders{{"Name"}};
    orders.AppendRow({"Ann"});
    orders.Open();
    orders.MoveFirst();
    Events events;
    auto bound = std::make_unique<VOleObject>();
    bound->SetDefaultBoundProperty("Text");
    bound->SetDataColumns("Name");
    bound->SetDataSource(&orders);
    ASSERT_TRUE(bound->Create(&container, "Test.Hosted"));
    events.On(*bound, PropertyChangedEvent, [&](VEventData&) { return bound.reset(), true; });
    orders.Close();
    EXPECT_TRUE(Hosted::all.empty());
}

// --- As a control ---

TEST_F(ObjectTest, ControlsFireEventsAndHaveMembers) {
    struct Listener : VObject {
        void Typed(unsigned int, long, VVariant* arguments, int count) {
            heard = static_cast<VString>(arguments[0]).GetAnsiText() + std::to_string(count);
        }
        std::string heard;
    } listener;
    object.SetOleEventHandler(&listener, 0, Hosted::kTyped, &Listener::Typed);
    ASSERT_TRUE(object.Create(&container, "Test.Hosted"));
    Hosted::all.back()->FireTyped();
    EXPECT_EQ(listener.heard, "text1");
    VString text("new");
    VBString given(text), got;
    EXPECT_TRUE(object.PropertyPut(Hosted::kText, VT_BSTR, &given));
    EXPECT_TRUE(object.PropertyGet(Hosted::kText, VT_BSTR, &got));
    EXPECT_EQ(static_cast<VString>(got), "new");
    EXPECT_FALSE(object.Method(Hosted::kFail, 0, nullptr, VT_EMPTY, nullptr));
    EXPECT_NE(object.GetErrorInfo().GetCode(), VOleAutomationErrorInfo::Success);
}

TEST_F(ObjectTest, ControlsAskForWhatTheyShareWithTheForm) {
    ASSERT_TRUE(object.Create(&container, "Test.Hosted"));
    const auto ask = [&](VAmbientID ambient, HRESULT expected = S_OK) {
        VVariant answer;
        DISPPARAMS none{};
        const auto site = platform::Held<IDispatch>::From(Hosted::all.back()->site.Get());
        EXPECT_EQ(site->Invoke(static_cast<DISPID>(ambient), IID_NULL, 0, DISPATCH_PROPERTYGET,
                               &none, &answer, nullptr, nullptr),
                  expected);
        return answer;
    };
    form.SetBackColor(VColor(1, 2, 3));
    EXPECT_EQ(ask(VAmbientID::BackColor).lVal, 0x030201);
    object.SetDisplayName("field");
    EXPECT_EQ(static_cast<VString>(ask(VAmbientID::DisplayName)), "field");
    EXPECT_EQ(ask(VAmbientID::UserMode).boolVal, 1);
    ask(VAmbientID::ScaleUnits, DISP_E_MEMBERNOTFOUND);
    VFontDisp font(ask(VAmbientID::Font).pdispVal, true);
    EXPECT_FALSE(font.GetName().GetEmpty());

    object.SetDrawSelectHandles(true);
    Hosted::TakeCalls();
    container.SetDesignMode(true);
    EXPECT_EQ(Hosted::TakeCalls(), "OnAmbientPropertyChange(-711) OnAmbientPropertyChange(-712) "
                                   "OnAmbientPropertyChange(-709)");
    EXPECT_EQ(ask(VAmbientID::UserMode).boolVal, 0);
    EXPECT_EQ(ask(VAmbientID::ShowGrabHandles).boolVal, 1);
}

TEST_F(ObjectTest, MnemonicsGoToControlsOrToThoseBehindTheirLabels) {
    Hosted::next.mnemonic = 'N';
    Hosted::next.name = "label.";
    Hosted::next.status = OLEMISC_ACTSLIKELABEL;
    ASSERT_TRUE(object.Create(&container, "Test.Hosted"));
    Hosted::next = {.name = "field.", .mnemonic = 'D'};
    VOleObject field;
    ASSERT_TRUE(field.Create(&container, "Test.Hosted"));
    object.Select(true);  // the topmost comes first
    container.InstallMsgFilter();
    HandleMessages();
    Hosted::TakeCalls();
    tp::PressKeys({VK_MENU, 'D'});
    HandleMessages();
    EXPECT_EQ(Hosted::TakeCalls(), "field.OnMnemonic");
    tp::PressKeys({VK_MENU, 'N'});
    HandleMessages();
    EXPECT_TRUE(field.GetActive());
    container.UninstallMsgFilter(false);
}

// --- The form's size ---

TEST_F(ObjectTest, FollowsTheSizeOfTheForm) {
    const VRect place(100, 50, 100, 30);
    ASSERT_TRUE(object.Create(&container, "Test.Hosted", &place));
    const auto resize = [&](int width) {
        const VRect client = form.GetClientRectangle();
        const VRect whole = form.GetRectangle();
        form.SetWidth(whole.width + width - client.width);
        HandleMessages();
        return object.GetRectangle();
    };
    resize(400);
    object.SetRectangle(place);
    object.SetResizePercentages(VRect(0, 0, 100, 0));
    EXPECT_EQ(resize(430), VRect(100, 50, 130, 30));
    EXPECT_EQ(resize(230), VRect(100, 50, 0, 30));
    EXPECT_EQ(resize(330), VRect(100, 50, 30, 30));
    object.SetPendingResizePercentages(VRect());
    object.SetResizePercentages(VRect(-1, 0, 0, 0));
    EXPECT_EQ(resize(660).x, 200);
}

// --- Its data on its own ---

TEST_F(ObjectTest, IsKeptInFilesAndStoragesOnItsOwn) {
    const VString file = (std::string(getenv("HOME")) + "/one.doc").c_str();
    const VRect place(12, 13, 180, 26);
    ASSERT_TRUE(object.Create(&container, "Test.Hosted", &place));
    EXPECT_FALSE(object.Save()) << "it has no file yet";
    Hosted::all[0]->Change("in a file");
    object.SetAutoVerbMenu(false);
    EXPECT_TRUE(object.Save(&file));

    VOleStorage storage;
    constexpr DWORD kMode = STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE;
    ASSERT_TRUE(VOleStorage::StgCreateDocfile("", kMode, storage));
    VString name, second;
    Hosted::all[0]->Change("in a storage");
    EXPECT_TRUE(object.Save(storage, name));
    VOleObject other;
    ASSERT_TRUE(other.Load(&container, file, true));
    EXPECT_EQ(Hosted::all[1]->text, "in a file");
    EXPECT_EQ(other.GetRectangle(), place);
    EXPECT_FALSE(other.GetAutoVerbMenu());
    EXPECT_NE(other.GetObjectID(), object.GetObjectID());
    EXPECT_FALSE(other.Load(&container, file, true)) << "there is one already";
    EXPECT_TRUE(other.Save(storage, second));

    // The name is taken now, by an older state.
    Hosted::all[0]->Change("later");
    EXPECT_TRUE(object.Save(storage, name));
    Hosted::all[0]->behaviour.saving = E_FAIL;
    EXPECT_FALSE(object.Save(storage, name));
    object.Destroy();
    EXPECT_TRUE(object.Load(&container, storage, name));
    EXPECT_EQ(Hosted::all[1]->text, "later");
    other.Destroy();
    EXPECT_TRUE(other.Load(&container, storage, second));
    EXPECT_EQ(Hosted::all[1]->text, "in a file");
    EXPECT_TRUE(other.Save()) << "the file is still known";
}

// Classes may get another ID, and keep their name.
TEST_F(ObjectTest, IsKnownByTheNameOfItsClass) {
    const VString file = (std::string(getenv("HOME")) + "/other.doc").c_str();
    auto former = std::make_unique<HostedClass>(1, "Test.Other");
    ASSERT_TRUE(object.Create(&container, "Test.Other"));
    EXPECT_TRUE(object.Save(&file));
    object.Destroy();
    former.reset();
    const HostedClass present(2, "Test.Other");
    tp::AnswerDialogs([](const tp::ModalDialog& dialog) {
        ADD_FAILURE() << dialog.text;
        return IDOK;
    });
    EXPECT_TRUE(object.Load(&container, file, true));
    EXPECT_EQ(object.GetObjectClassID(), present.text.c_str());
    tp::AnswerDialogs({});
}

TEST_F(ObjectTest, ComesWithTheProgram) {
    EXPECT_FALSE(object.Load(&container, "None", nullptr, true));
    ASSERT_TRUE(object.Load(&container, "Hosted", nullptr, true));
    EXPECT_EQ(Hosted::all[0]->text, "in a file");
    EXPECT_EQ(object.GetRectangle(), VRect(12, 13, 180, 26));
    EXPECT_FALSE(object.Save()) << "it has no file";
}

TEST_F(ObjectTest, IsAnIconFromTheBeginning) {
    const std::string source = std::string(getenv("HOME")) + "/a.hosted";
    std::ofstream(source) << "text";
    object.SetUseIconicAspect(true);
    ASSERT_TRUE(object.CreateLink(&container, source.c_str()));
    EXPECT_TRUE(object.GetUseIconicAspect());
    const VString file = (source + ".doc").c_str();
    EXPECT_TRUE(object.Save(&file));
    VOleObject loaded;
    EXPECT_TRUE(loaded.Load(&container, file, true));
    EXPECT_TRUE(loaded.GetUseIconicAspect());
    EXPECT_TRUE(loaded.GetLinked());
}

TEST_F(ObjectTest, LinksHaveTheMembersOfWhatTheyOpen) {
    const std::string source = std::string(getenv("HOME")) + "/changed.hosted";
    std::ofstream(source) << "old";
    ASSERT_TRUE(object.CreateLink(&container, source.c_str()));
    std::ofstream(source) << "new";
    std::filesystem::last_write_time(source, {});
    object.DoVerb(VOleObjectVerb::Open);
    VVariant text;
    EXPECT_TRUE(object.PropertyGet(Hosted::kText, VT_VARIANT, &text));
    EXPECT_EQ(static_cast<VString>(text), "new");
}

// The other class may not be able to read it.
TEST_F(ObjectTest, KeepsItsDataWhenItIsConverted) {
    const HostedClass others(1, "Test.Other");
    VOleObject below;
    ASSERT_TRUE(below.Create(&container, "Test.Hosted"));
    ASSERT_TRUE(object.Create(&container, "Test.Hosted"));
    Hosted::all[1]->Change("data");
    for (const char* way : {"&Convert to", "&Open as"}) {
        SCOPED_TRACE(way);
        tp::AnswerDialogs([&](const tp::ModalDialog& dialog) {
            const HWND list = ::FindWindowEx(dialog.window, nullptr, "LISTBOX", nullptr);
            ::SendMessage(::FindWindowEx(dialog.window, nullptr, "BUTTON", way), BM_CLICK, 0, 0);
            EXPECT_EQ(::SendMessage(list, LB_SETCURSEL, 1, 0), 1);
            return IDOK;
        });
        Hosted::next.loading = E_FAIL;
        Hosted::next.during = [](const std::string& call) {
            if (call == "Load")
                Hosted::next = {};
        };
        EXPECT_FALSE(object.ConvertObject());
        EXPECT_EQ(object.GetClass(), "Test.Hosted");
        EXPECT_EQ(Hosted::all.back()->text, "data");

        EXPECT_TRUE(object.ConvertObject());
        EXPECT_EQ(object.GetClass(), "Test.Other");
        EXPECT_EQ(Hosted::all.back()->text, "data");
        EXPECT_EQ(container.GetFirstObject(), &object);
        EXPECT_EQ(container.GetOleObjectCount(), 2);
        EXPECT_TRUE(object.SetClass("Test.Hosted"));
        Hosted::all.back()->Change("data");
    }
    tp::AnswerDialogs({});
    ::CoTreatAsClass(offered.clsid, CLSID_NULL);
}

// --- In place ---

// A form whose menu bar objects share with it.
class InplaceTest : public ObjectTest {
protected:
    InplaceTest() {
        file.SetNegotiatePosition(VNegotiatePosition::File);
        file.AddItem(&save);
        edit.AddItem(&cut);
        bar.AddPopup(&file);
        bar.AddPopup(&edit);
        form.SetMenu(&bar);
        beside.Create(&form, VRect(10, 150, 150, 24), "");
        const VRect place(10, 10, 190, 30);
        EXPECT_TRUE(object.Create(&container, "Test.Hosted", &place));
        HandleMessages();
        Hosted::TakeCalls();
    }

    // Chooses an entry of the menu bar by its underlined letters.
    static void Choose(char popup, char item, const std::vector<int>& further = {}) {
        tp::PressKeys({VK_MENU, popup});
        tp::PressKeys({item});
        for (const int key : further)
            tp::PressKeys({key});
        HandleMessages();
    }

    std::string GetBar() const {
        const HMENU shown = ::GetMenu(form.GetHandle());
        std::string texts;
        for (int i = 0; i < ::GetMenuItemCount(shown); ++i) {
            char text[50];
            ::GetMenuString(shown, i, text, sizeof text, MF_BYPOSITION);
            texts += text;
        }
        return texts;
    }

    Hosted& GetHosted() const { return *Hosted::all.back(); }

    VMenu bar;
    VPopupMenu file{"&File"}, edit{"&Edit"};
    VMenuItem save{Hosted::kUpper, "&Save"}, cut{101, "C&ut"};
    VTextBox beside;
};

TEST_F(InplaceTest, EditsInTheFormWithItsMenu) {
    EXPECT_TRUE(object.DoVerb(VOleObjectVerb::Primary));
    EXPECT_EQ(Hosted::TakeCalls(),
              "DoVerb(0) site.CanInPlaceActivate site.OnInPlaceActivate site.GetWindowContext "
              "site.OnUIActivate frame.SetActiveObject frame.InsertMenus frame.SetMenu "
              "frame.SetBorderSpace");
    HandleMessages();
    EXPECT_EQ(GetBar(), "&File&Text");
    tp::PressKeys({VK_END});
    tp::Type(" typed");
    HandleMessages();
    EXPECT_EQ(GetHosted().text, "text typed");
    Choose('T', 'U');
    EXPECT_EQ(GetHosted().text, "TEXT TYPED");

    Events events;
    events.Name(save, "save");
    Choose('F', 'S');
    EXPECT_EQ(events.Take(), "save.SelectEvent save.ClickEvent");

    object.DeactivateInplaceObject(true);
    HandleMessages();
    EXPECT_EQ(GetBar(), "&File&Edit");
    EXPECT_EQ(::GetFocus(), form.GetHandle());
    Choose('F', 'S');
    EXPECT_EQ(events.Take(), "save.SelectEvent save.ClickEvent");
}

TEST_F(InplaceTest, HasItsMenuUntilThePersonGoesOnElsewhere) {
    GetHosted().behaviour.tellsFocus = true;
    object.DoVerb(VOleObjectVerb::Primary);
    HandleMessages();
    EXPECT_TRUE(object.GetFocus());
    EXPECT_EQ(GetBar(), "&File&Text");
    beside.SetFocus();
    HandleMessages();
    EXPECT_TRUE(beside.GetFocus());
    EXPECT_EQ(GetBar(), "&File&Edit");
}

// Programs gray their entries when a menu opens.
TEST_F(InplaceTest, FormsHearOfTheirMenusInTheSharedBar) {
    Events events;
    events.Name(bar, "bar");
    events.Name(file, "file");
    events.Name(save, "save");
    Choose('F', 'S');
    const std::string alone = events.Take();
    object.DoVerb(VOleObjectVerb::Primary);
    HandleMessages();
    Choose('F', 'S');
    EXPECT_EQ(events.Take(), alone);

    save.SetGrayed(true);
    Choose('F', 'S', {VK_ESCAPE, VK_ESCAPE});
    EXPECT_EQ(events.Take().find("Click"), std::string::npos);
    events.Take();
    Choose('T', 'U');
    EXPECT_EQ(events.Take(), "bar.InitializeEvent");
    EXPECT_EQ(GetHosted().text, "TEXT");
}

TEST_F(InplaceTest, ShortcutsOfTheFormStayTheForms) {
    VAcceleratorTable keys;
    keys.Add(2, 'S', Hosted::kUpper);
    keys.Add(2, 'X', 101);
    form.SetAcceleratorTable(keys);
    object.DoVerb(VOleObjectVerb::Primary);
    HandleMessages();
    ::EnableMenuItem(::GetSubMenu(::GetMenu(form.GetHandle()), 1), Hosted::kUpper, MF_GRAYED);
    cut.SetGrayed(true);  // in a menu that isn't shared
    Events events;
    events.Name(save, "save");
    events.Name(cut, "cut");
    tp::PressKeys({VK_CONTROL, 'S'});
    tp::PressKeys({VK_CONTROL, 'X'});
    HandleMessages();
    EXPECT_EQ(events.Take(), "save.ClickEvent");

    Hosted::TakeCalls();
    tp::PressKeys({VK_CONTROL, 'D'});
    HandleMessages();
    EXPECT_EQ(Hosted::TakeCalls(), "Ctrl+D");
    ::SetFocus(beside.GetHandle());
    tp::PressKeys({VK_CONTROL, 'D'});
    HandleMessages();
    EXPECT_EQ(Hosted::TakeCalls(), "");
}

TEST_F(InplaceTest, KeysReachObjectsInAPartOfTheForm) {
    VForm part;
    part.Create(&form, VRect(0, 100, 300, 80), "", WS_CHILD | WS_VISIBLE, 0);
    VOleContainer inner(&part);
    inner.InitializeContainer();
    Hosted::next = {.status = OLEMISC_ACTIVATEWHENVISIBLE, .mnemonic = 'X'};
    VOleObject other;
    ASSERT_TRUE(other.Create(&inner, "Test.Hosted"));
    inner.SetInplaceFrame(&container);  // the object is active already
    const auto press = [](int key, int letter) {
        Hosted::TakeCalls();
        tp::PressKeys({key, letter});
        HandleMessages();
        return Hosted::TakeCalls();
    };
    form.SetFocus();
    EXPECT_EQ(press(VK_MENU, 'X'), "OnMnemonic");
    other.DoVerb(VOleObjectVerb::UIActivate);
    EXPECT_EQ(press(VK_CONTROL, 'D'), "Ctrl+D");
    beside.SetFocus();
    EXPECT_EQ(press(VK_CONTROL, 'D'), "");
}

TEST(ObjectsInDialogs, AreReachedByTab) {
    const HostedClass offered;
    VModelessDialog dialog;
    VTextBox before, behind;
    VOleContainer container(&dialog);
    dialog.VWindow::Create(nullptr, VRect(60, 60, 400, 220), "Dialog",
                           WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0);
    before.Create(&dialog, VRect(10, 10, 150, 24), "");
    container.InitializeContainer();
    Hosted::next.status = OLEMISC_ACTIVATEWHENVISIBLE;
    VOleObject object;
    const VRect place(10, 40, 150, 24);
    ASSERT_TRUE(object.Create(&container, "Test.Hosted", &place));
    behind.Create(&dialog, VRect(10, 80, 150, 24), "");
    before.ChangeStyle(WS_TABSTOP, true);
    behind.ChangeStyle(WS_TABSTOP, true);
    before.SetFocus();
    tp::PressKeys({VK_TAB});
    HandleMessages();
    EXPECT_EQ(::GetFocus(), Hosted::all.back()->field);
    EXPECT_TRUE(Hosted::all.back()->isUIActive);
    tp::PressKeys({VK_TAB});
    HandleMessages();
    EXPECT_TRUE(behind.GetFocus());
    tp::PressKeys({VK_SHIFT, VK_TAB});
    HandleMessages();
    EXPECT_EQ(::GetFocus(), Hosted::all.back()->field);
}

TEST_F(InplaceTest, FormsMayGetAnotherWindow) {
    object.DoVerb(VOleObjectVerb::Primary);
    HandleMessages();
    const HWND former = form.GetHandle();
    ASSERT_TRUE(form.CloneWindow(form.GetStyle(), form.GetExtendedStyle()));
    EXPECT_NE(form.GetHandle(), former);
    EXPECT_FALSE(object.GetActive());
    EXPECT_EQ(GetBar(), "&File&Edit");
    EXPECT_TRUE(object.DoVerb(VOleObjectVerb::Primary));
    HandleMessages();
    EXPECT_TRUE(::IsChild(form.GetHandle(), object.GetInplaceWindowHandle()));
    Choose('T', 'U');
    EXPECT_EQ(GetHosted().text, "TEXT");
}

TEST_F(InplaceTest, FormsMayEndBeforeTheirObjects) {
    object.DoVerb(VOleObjectVerb::Primary);
    HandleMessages();
    ::DestroyWindow(form.GetHandle());
    EXPECT_FALSE(object.GetActive());
    EXPECT_TRUE(object.GetOpened());
}

TEST_F(InplaceTest, AsksTheFormForRoomAndTellsItsStatus) {
    object.DoVerb(VOleObjectVerb::Primary);
    platform::Held<IOleInPlaceFrame> frame;
    platform::Held<IOleInPlaceUIWindow> document;
    RECT place, clip;
    OLEINPLACEFRAMEINFO info{.cb = sizeof info};
    const auto site = platform::Held<IOleInPlaceSite>::From(GetHosted().site.Get());
    site->GetWindowContext(frame.Receive(), document.Receive(), &place, &clip, &info);
    EXPECT_FALSE(document);  // the form is both
    EXPECT_EQ(VRect(place), VRect(10, 10, 190, 30));

    Events events;
    std::string status;
    events.On<VOleBorderEventData>(form, GetBorderEvent, [](auto& data) { return data.y += 40; });
    events.On<VOleBorderSpaceEventData>(form, RequestBorderSpaceEvent, [](auto& data) {
        data.spaceAvailable = data.top <= 30;
        return true;
    });
    events.On<VOleStatusTextEventData>(form, SetStatusTextEvent, [&](auto& data) {
        status = data.text ? data.text : "none";
        return true;
    });
    RECT border;
    frame->GetBorder(&border);
    EXPECT_EQ(border.top, 40);
    const BORDERWIDTHS little{0, 30, 0, 0}, much{0, 31, 0, 0};
    EXPECT_EQ(frame->RequestBorderSpace(&little), S_OK);
    EXPECT_EQ(frame->RequestBorderSpace(&much), INPLACE_E_NOTOOLSPACE);
    frame->SetStatusText(u"editing");
    EXPECT_EQ(status, "editing");
    frame->SetStatusText(nullptr);
    EXPECT_EQ(status, "none");
    for (const VEventID event : {GetBorderEvent, RequestBorderSpaceEvent, SetStatusTextEvent})
        form.RemoveEventHandler(event);
}

// A control may keep what it got for longer than it is in the form.
TEST_F(InplaceTest, RefusesWhatComesTooLate) {
    GetHosted().behaviour.keepsSite = true;
    object.DoVerb(VOleObjectVerb::Primary);
    const platform::Held<Hosted> hosted(&GetHosted());
    platform::Held<IOleInPlaceFrame> frame;
    platform::Held<IOleInPlaceUIWindow> document;
    RECT place, clip;
    const auto site = platform::Held<IOleInPlaceSite>::From(hosted->site.Get());
    site->GetWindowContext(frame.Receive(), document.Receive(), &place, &clip, nullptr);
    object.Destroy();
    EXPECT_EQ(hosted->site->SaveObject(), E_UNEXPECTED);
    EXPECT_EQ(site->OnInPlaceActivate(), E_UNEXPECTED);
    EXPECT_EQ(frame->SetActiveObject(hosted.Get(), u"late"), E_UNEXPECTED);
    const HMENU late = ::CreateMenu();
    EXPECT_EQ(frame->SetMenu(late, nullptr, nullptr), E_UNEXPECTED);
    EXPECT_EQ(GetBar(), "&File&Edit");
    ::DestroyMenu(late);
}

TEST_F(InplaceTest, VerbsCanStandInAnyMenu) {
    VMenu verbs;
    ASSERT_TRUE(object.AppendVerbMenu(&verbs, 100, 110, true, true));
    const VPopupMenu* popup = verbs.GetPopupMenu(0);
    ASSERT_TRUE(popup);
    EXPECT_EQ(popup->GetText(), "Text &Object");
    VMenuItem* upper = verbs.GetItem(VResourceID(102), true);
    ASSERT_TRUE(upper);
    EXPECT_EQ(upper->GetText(), "&Upper");
    upper->OnClick();
    EXPECT_EQ(GetHosted().text, "TEXT");
    object.Destroy();
    upper->OnClick();
}

TEST_F(InplaceTest, OneObjectAtATimeHasMenus) {
    Hosted::next.name = "second.";
    VOleObject second;
    const VRect place(10, 60, 190, 30);
    ASSERT_TRUE(second.Create(&container, "Test.Hosted", &place));
    object.DoVerb(VOleObjectVerb::Primary);
    Hosted::TakeCalls();
    second.DoVerb(VOleObjectVerb::Primary);
    HandleMessages();
    EXPECT_FALSE(object.GetActive());
    EXPECT_TRUE(second.GetSelected());
    EXPECT_EQ(container.GetFirstObject(), &second);
    EXPECT_EQ(container.GetActiveObjectName(), "Text");
    Choose('T', 'U');
    EXPECT_EQ(Hosted::all[0]->text, "text");
    EXPECT_EQ(Hosted::all[1]->text, "TEXT");
}

TEST_F(InplaceTest, HandlersMayRefuseIt) {
    Events events;
    events.On(object, CanInplaceActivateEvent, [](VEventData& data) {
        data.result = 0;
        return true;
    });
    object.DoVerb(VOleObjectVerb::Primary);
    EXPECT_FALSE(object.GetActive());
    EXPECT_EQ(Hosted::TakeCalls(), "DoVerb(0) site.CanInPlaceActivate");
}

TEST_F(InplaceTest, GetsTheFocusWhereItHasAWindow) {
    beside.SetFocus();
    EXPECT_TRUE(object.SetFocus(true));
    EXPECT_TRUE(beside.GetFocus());
    EXPECT_EQ(Hosted::TakeCalls(), "");
    object.DoVerb(VOleObjectVerb::InplaceActivate);
    EXPECT_FALSE(object.GetFocus());
    EXPECT_TRUE(object.SetFocus(true));
    EXPECT_TRUE(object.GetFocus());
    EXPECT_EQ(::GetFocus(), GetHosted().field);
}

TEST_F(InplaceTest, HandlersMayActivateItAgain) {
    Hosted::next.status = OLEMISC_ACTIVATEWHENVISIBLE;
    Events events;
    VOleObject always;
    ASSERT_TRUE(always.Create(&container, "Test.Hosted"));
    for (const VEventID end : {UIDeactivateEvent, InplaceDeactivateEvent}) {
        bool isRefused = true;
        events.On(always, end, [&always, &isRefused](VEventData&) {
            if (std::exchange(isRefused, false))
                always.DoVerb(VOleObjectVerb::UIActivate);
            return false;
        });
        always.DoVerb(VOleObjectVerb::UIActivate);
        always.DeactivateInplaceObject(end == InplaceDeactivateEvent);
        EXPECT_TRUE(always.GetActive());
        EXPECT_EQ(container.GetActiveObjectName(), "Text");
        always.DeactivateInplaceObject(true);
        EXPECT_FALSE(always.GetActive());
        always.RemoveAllEventHandlers();
    }
}

TEST_F(InplaceTest, EndsOnceForObjectsThatNoteItLate) {
    GetHosted().behaviour.during = [&](const std::string& call) {
        if (call == "frame.SetMenu(null)")
            GetHosted().isUIActive = true;
    };
    object.DoVerb(VOleObjectVerb::Primary);
    object.DeactivateInplaceObject(true);
    EXPECT_FALSE(object.GetActive());
}

TEST_F(InplaceTest, StaysActiveWhileItIsVisible) {
    Hosted::next.status = OLEMISC_ACTIVATEWHENVISIBLE;
    VOleObject always;
    ASSERT_TRUE(always.Create(&container, "Test.Hosted"));
    EXPECT_TRUE(always.GetActive());
    always.DoVerb(VOleObjectVerb::UIActivate);
    object.Select(true);
    EXPECT_TRUE(always.GetActive());
    EXPECT_EQ(GetBar(), "&File&Edit");
    always.SetVisible(false);
    EXPECT_FALSE(always.GetActive());
    always.SetVisible(true);
    EXPECT_TRUE(always.GetActive());
    container.SetAllowInplaceActive(false);
    EXPECT_FALSE(always.GetActive());
}

// --- Handlers that do anything ---

struct Deed {
    const char* name;
    std::function<void(VForm& form, std::unique_ptr<VOleContainer>&, std::unique_ptr<VOleObject>&)>
        act;
};

TEST(HandlersOfObjects, MayDoAnything) {
    const Deed deeds[] = {
        {"delete the object", [](auto&, auto&, auto& object) { object.reset(); }},
        {"destroy it", [](auto&, auto&, auto& object) { object->Destroy(); }},
        {"delete the container", [](auto&, auto& container, auto&) { container.reset(); }},
        {"open another document",
         [](auto&, auto& container, auto&) { container->InitializeContainer(); }},
        {"end the form's window",
         [](auto& form, auto&, auto&) { ::DestroyWindow(form.GetHandle()); }},
        {"deactivate it",
         [](auto&, auto&, auto& object) { object->DeactivateInplaceObject(true); }},
    };
    const VEventID events[] = {CanInplaceActivateEvent,  InplaceActivateEvent,   UIActivateEvent,
                               UIDeactivateEvent,        InplaceDeactivateEvent, ViewChangeEvent,
                               UpdateExtentsEvent,       PosRectChangeEvent,     ShowWindowEvent,
                               PropertyRequestEditEvent, PropertyChangedEvent};
    const HostedClass offered;
    for (const Deed& deed : deeds)
        for (const VEventID event : events)
            for (const bool isBad : {false, true}) {
                SCOPED_TRACE(std::string(deed.name) + " in " +
                             VEventGeneratorSpy::EventName(event) + (isBad ? ", bad" : ""));
                Hosted::next.keepsSite = Hosted::next.tellsTwice = Hosted::next.isCareless = isBad;
                VForm form;
                VMenu bar;
                VPopupMenu file("&File");
                bar.AddPopup(&file);
                file.SetNegotiatePosition(VNegotiatePosition::File);
                form.Create(nullptr, VRect(20, 20, 420, 260), "Form",
                            WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0);
                form.SetMenu(&bar);
                auto container = std::make_unique<VOleContainer>(&form);
                auto object = std::make_unique<VOleObject>();
                container->InitializeContainer();
                int count = 0;
                Events heard;
                heard.On(*object, event, [&](VEventData&) {
                    if (!count++)
                        deed.act(form, container, object);
                    return false;
                });
                object->SetUseObjectExtents(true);
                ASSERT_TRUE(object->Create(container.get(), "Test.Hosted"));
                platform::Held<Hosted> hosted(Hosted::all.back());
                const auto step = [&](auto act) {
                    if (object)
                        act(*object);
                    HandleMessages();
                };
                step([](VOleObject& object) { object.DoVerb(VOleObjectVerb::Primary); });
                hosted->extent = {4000, 1000};
                hosted->Change("changed");
                step([&](VOleObject&) {
                    const RECT place{30, 30, 200, 60};
                    if (const auto site = platform::Held<IOleInPlaceSite>::From(hosted->site.Get()))
                        site->OnPosRectChange(&place);
                });
                step([](VOleObject& object) { object.DeactivateInplaceObject(true); });
                step([](VOleObject& object) { object.Destroy(); });
                EXPECT_GT(count, 0);
                hosted.Clear();
                EXPECT_TRUE(Hosted::all.empty());
                if (::IsWindow(form.GetHandle())) {
                    EXPECT_EQ(::GetMenu(form.GetHandle()), bar.GetHandle());
                    EXPECT_NE(::GetMenuItemCount(file.GetHandle()), -1);
                }
            }
}

// It is in its container for some of its last calls.
TEST_F(ObjectTest, IsDeletedOnceAndForAll) {
    auto own = std::make_unique<VOleObject>();
    ASSERT_TRUE(own->Create(&container, "Test.Hosted"));
    Hosted::all.back()->behaviour.during = [&, ending = own.get()](const std::string& call) {
        if (call == "Close")
            container.DestroyObjects(true);
        else if (call == "SetAdvise(null)")
            ending->Create(&container, "Test.Hosted");
    };
    own.reset();
    EXPECT_EQ(container.GetOleObjectCount(), 0);
    EXPECT_TRUE(Hosted::all.empty());
}

// Controls can fire events whenever they are called.
TEST(CallsToObjects, MayEndEverything) {
    struct Stage {
        VForm form;
        std::unique_ptr<VOleContainer> container = std::make_unique<VOleContainer>(&form);
        std::unique_ptr<VOleObject> object = std::make_unique<VOleObject>();
    };
    const struct {
        const char* name;
        void (*act)(Stage& stage);
    } deeds[] = {
        {"nothing", [](Stage&) {}},
        {"delete the object", [](Stage& stage) { std::exchange(stage.object, nullptr); }},
        {"destroy it",
         [](Stage& stage) {
             if (stage.object)
                 stage.object->Destroy();
         }},
        {"delete the container", [](Stage& stage) { stage.container.reset(); }},
        {"open another document", [](Stage& stage) { stage.container->InitializeContainer(); }},
    };
    const HostedClass offered, other(1, "Test.Other");
    int count = 1;
    for (const auto& deed : deeds)
        for (int chosen = 0, calls = 1; chosen < count; ++chosen) {
            SCOPED_TRACE(std::string(deed.name) + " in call " + std::to_string(chosen));
            Stage stage;
            stage.form.Create(nullptr, VRect(20, 20, 420, 260), "Form");
            stage.container->InitializeContainer();
            calls = 0;
            Hosted::next.during = [&](const std::string&) {
                if (calls++ != chosen)
                    return;
                deed.act(stage);
                if (!Hosted::all.empty())
                    Hosted::all.back()->Change("late");
            };
            stage.object->Create(stage.container.get(), "Test.Hosted");
            if (stage.object)
                stage.object->SetClass("Test.Other");
            if (stage.object)
                stage.object->DoVerb(VOleObjectVerb::Primary);
            HandleMessages();
            stage.object.reset();
            count = std::max(count, calls);
            Hosted::next.during = nullptr;
            EXPECT_TRUE(Hosted::all.empty());
        }
}

}  // namespace
