#include "vtoolbar.h"

#include <gtest/gtest.h>

#include <string>

#include "commctrl.h"
#include "events.h"
#include "testing.h"
#include "vform.h"
#include "vresourceid.h"
#include "vtooltip.h"
#include "windows.h"

using namespace testing_platform;

namespace {

struct VToolbarTest : testing::Test {
    VToolbarTest() {
        form.Create(nullptr, VRect(100, 100, 500, 300));
        toolbar.Create(&form, VRect(0, 0, 400, 30), nullptr,
                       toolbar.GetDefaultStyle() | TBSTYLE_TOOLTIPS, 0);
        toolbar.AddBitmap(true, false);
        HandleMessages();
    }
    ~VToolbarTest() override { AnswerDialogs({}); }

    // Buttons are named by letters; "|" is a separator, and capital letters are only offered.
    VArray<VToolbarItemInfo> Add(const std::string& names) {
        VArray<VToolbarItemInfo> items;
        items.SetCount(static_cast<int>(names.size()));
        for (size_t i = 0; i < names.size(); i++) {
            VToolbarItemInfo& item = items[static_cast<int>(i)];
            item.style = names[i] == '|' ? TBSTYLE_SEP : TBSTYLE_BUTTON;
            item.onToolbar = !::isupper(names[i]);
            item.text = std::string(1, names[i]).c_str();
            item.toolTipText = ("Tip " + std::string(1, names[i])).c_str();
        }
        EXPECT_TRUE(toolbar.Add(items));
        HandleMessages();
        return items;
    }
    std::string GetHandles() const {
        std::string handles;
        for (int i = 0; i < toolbar.GetCount(); i++)
            handles += std::to_string(toolbar.Retrieve(i)) + " ";
        return handles;
    }
    POINT At(int index) const {
        const VRect bar = toolbar.GetRectangle(true);
        const VRect button = toolbar.GetRectangle(toolbar.Retrieve(index));
        return {bar.x + button.x + button.width / 2, bar.y + button.y + button.height / 2};
    }

    VForm form;
    VToolbar toolbar;
    Events events;
};

TEST_F(VToolbarTest, NumbersItsButtons) {
    const auto items = Add("aBc");
    for (int i = 0; i < 3; i++)
        EXPECT_EQ(items[i].handle, i + 1);
    EXPECT_EQ(GetHandles(), "1 3 ");
    VToolbarItemInfo more;
    more.lineBreak = true;
    more.enabled = false;
    more.userData = this;
    EXPECT_EQ(toolbar.Add(more, 0), 4);
    EXPECT_EQ(GetHandles(), "4 1 3 ");
    EXPECT_TRUE(toolbar.GetEnabled(more.handle)) << "whatever ends a row is enabled";
    EXPECT_TRUE(toolbar.GetLineBreak(more.handle));
    EXPECT_EQ(toolbar.GetUserData(more.handle), this);
    EXPECT_TRUE(toolbar.SetLineBreak(more.handle, false));
    EXPECT_FALSE(toolbar.GetLineBreakByIndex(0));

    VToolbarItemInfo separator;
    separator.style = TBSTYLE_SEP;
    separator.handle = VToolbarItemHandle(0);
    EXPECT_EQ(toolbar.Add(separator, 0), 5);
    separator.handle = VToolbarItemHandle(70);
    EXPECT_EQ(toolbar.Add(separator, 0), 70);
    EXPECT_TRUE(toolbar.Delete(separator.handle));
    EXPECT_FALSE(toolbar.Delete(separator.handle));
    EXPECT_EQ(toolbar.GetItemInfo(separator.handle).handle, VToolbarNoItem);
    EXPECT_EQ(toolbar.GetRectangle(separator.handle), VRect(-1, -1, -1, -1));
    EXPECT_EQ(toolbar.GetButtonStyle(separator.handle), TBSTYLE_SEP);

    int first = 0;
    EXPECT_TRUE(toolbar.AddBitmap(false, false, &first));
    EXPECT_EQ(first, 15);
    EXPECT_FALSE(toolbar.AddBitmap(VResourceID(999), 1, &first));
    EXPECT_TRUE(toolbar.AddString("Open", &first));
    EXPECT_TRUE(toolbar.AddString("Save", &first));
    EXPECT_EQ(first, 1);
}

TEST_F(VToolbarTest, TellsClicksAndShowsTips) {
    Add("ab");
    VToolbarItemHandle clicked = VToolbarNoItem;
    events.On<VToolbarEventData>(toolbar, ClickEvent, [&](auto& data) {
        clicked = data.handle;
        return true;
    });
    Click(At(1));
    HandleMessages();
    EXPECT_EQ(clicked, 2);

    VToolTip* toolTip = toolbar.GetToolTip();
    ASSERT_TRUE(toolTip);
    int asked = 0;
    events.On<VToolTipTextEventData>(form, NeedToolTipTextEvent, [&](auto& data) {
        asked++;
        if (data.toolID == 2)
            data.text = "The form knows better";
        return data.toolID == 2;
    });
    auto showAt = [&](int index) {
        MovePointer(150, 250);
        HandleMessages();
        MovePointer(At(index).x, At(index).y);
        HandleMessages();
        for (int tries = 0; tries < 300 && !toolTip->GetVisible(); tries++) {
            ::Sleep(10);
            HandleMessages();
        }
        const VString text = toolTip->GetText();
        MovePointer(150, 250);
        for (int tries = 0; tries < 300 && toolTip->GetVisible(); tries++) {
            ::Sleep(10);
            HandleMessages();
        }
        return text;
    };
    EXPECT_EQ(showAt(0), "Tip a");
    EXPECT_EQ(asked, 1);
    EXPECT_EQ(showAt(1), "The form knows better");
}

TEST_F(VToolbarTest, FindsItsSize) {
    EXPECT_EQ(toolbar.CalculateSize(VRect(5, 6, 300, 100), false), VRect(0, 0, 0, 0));
    Add("ab|cd");
    const VSize button = toolbar.GetButtonSize(true);
    const struct {
        int width;
        VSize needed;
    } cases[] = {
        {300, {4 * button.width + 8, 3 + button.height}},
        {3 * button.width, {2 * button.width + 8, 3 + 2 * button.height + 5}},
        {button.width, {button.width + 8, 3 + 4 * button.height + 5}},
    };
    for (auto& [width, needed] : cases) {
        const VRect before = toolbar.GetRectangle();
        EXPECT_EQ(toolbar.CalculateSize(VRect(5, 6, width, 100), false),
                  VRect(5, 6, needed.width, needed.height));
        EXPECT_EQ(toolbar.GetRectangle(), before);
    }
    toolbar.Move(VRect(10, 20, 300, 100));
    EXPECT_EQ(toolbar.GetRectangle(), VRect(10, 20, 4 * button.width + 8, 3 + button.height));

    int asked = 0;
    events.On<VCalculateSizeEventData>(toolbar, CalculateSizeEvent, [&](auto& data) {
        asked++;
        data.rectangle.height = 77;
        return true;
    });
    for (int i = 0; i < 2; i++)
        EXPECT_EQ(toolbar.CalculateSize(VRect(0, 0, 222, 100), false), VRect(0, 0, 222, 77));
    EXPECT_EQ(asked, 1);
    toolbar.CalculateSize(VRect(0, 0, 222, 100), true);
    EXPECT_EQ(asked, 2) << "it had not been applied";
}

TEST_F(VToolbarTest, MovesAndHidesAsOne) {
    Add("a");
    EXPECT_EQ(toolbar.GetParent(), &form);
    const HWND inner = toolbar.GetHandle();
    toolbar.Move(VPoint(30, 40));
    RECT place;
    ::GetWindowRect(inner, &place);
    EXPECT_EQ(place.left, toolbar.GetRectangle(true).x);
    EXPECT_EQ(toolbar.GetRectangle().x, 30);
    toolbar.SetVisible(false);
    EXPECT_FALSE(::IsWindowVisible(::GetParent(inner)));
    VForm other;
    other.Create(nullptr, VRect(0, 0, 200, 200));
    toolbar.SetParent(&other);
    EXPECT_EQ(toolbar.GetParent(), &other);
    EXPECT_TRUE(::IsChild(other.GetHandle(), inner));
    toolbar.SetParent(&form);
}

TEST_F(VToolbarTest, ThePersonArrangesIt) {
    Add("aBcDe");
    const auto window = reinterpret_cast<LPARAM>(toolbar.GetHandle());
    EXPECT_TRUE(window);
    AnswerDialogs([&](const ModalDialog& dialog) {
        std::string offered;
        const auto count = SendDlgItemMessage(dialog.window, 101, LB_GETCOUNT, 0, 0);
        for (int i = 1; i < count; i++) {
            char text[20];
            SendDlgItemMessage(dialog.window, 101, LB_GETTEXT, i, reinterpret_cast<LPARAM>(text));
            offered += text;
        }
        EXPECT_EQ(offered, "BD");
        auto press = [&](int button) { SendMessage(dialog.window, WM_COMMAND, button, 0); };
        press(104);  // takes a away
        SendDlgItemMessage(dialog.window, 101, LB_SETCURSEL, 0, 0);
        press(103);  // a separator
        SendDlgItemMessage(dialog.window, 101, LB_SETCURSEL, 2, 0);
        press(103);
        return IDCANCEL;
    });
    toolbar.Customize();
    EXPECT_EQ(GetHandles(), "0 2 3 5 ");
    for (int i = 0; i < 3; i++) {
        AnswerDialogs([&](const ModalDialog& dialog) {
            SendMessage(dialog.window, WM_COMMAND, 107, 0);
            return IDCANCEL;
        });
        toolbar.Customize();
        EXPECT_EQ(toolbar.GetCount(), 4) << "no more separators each time";
    }
    EXPECT_NE(GetHandles().find("1 "), std::string::npos);
    EXPECT_EQ(GetHandles().find("2 "), std::string::npos) << "it was only offered";
}

TEST_F(VToolbarTest, MayBeDeletedByItsHandlers) {
    for (VEventID id : {ClickEvent, ToolbarDragBeginEvent, ToolbarDragEndEvent}) {
        auto* gone = new VToolbar;
        gone->Create(&form, VRect(0, 100, 400, 30));
        VToolbarItemInfo item;
        gone->Add(item, 0);
        events.On<VToolbarEventData>(*gone, id, [&](auto&) {
            delete std::exchange(gone, nullptr);
            return false;
        });
        HandleMessages();
        const VRect place = gone->GetRectangle(true);
        if (id != ClickEvent)
            PressKey(VK_SHIFT);
        Drag({place.x + 10, place.y + 10}, {place.x + 11, place.y + 10});
        HandleMessages();
        if (id != ClickEvent)
            ReleaseKey(VK_SHIFT);
        HandleMessages();
        EXPECT_FALSE(gone) << id;
    }
}

}  // namespace
