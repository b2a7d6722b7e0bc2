#include "vcontrol.h"

#include <gtest/gtest.h>
#include <memory>

#include "events.h"
#include "testing.h"
#include "vbutton.h"
#include "vcolor.h"
#include "vcombobox.h"
#include "vform.h"
#include "vmessage.h"
#include "vstring.h"
#include "windows.h"

namespace {

constexpr VStyle kChild = WS_CHILD | WS_VISIBLE;

struct VControlTest : testing::Test {
    VControlTest() { EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 300, 200), "form")); }

    void Add(VControl& control, VWindow& parent, VStyle style = kChild) {
        ASSERT_TRUE(control.Create(&parent, VRect(10, 20, 50, 60), "", style, 0));
    }

    VForm form;
};

TEST_F(VControlTest, IsListedByTheFormThatItIsIn) {
    VForm other;
    ASSERT_TRUE(other.Create(nullptr));
    VControl control;
    Add(control, form);
    ASSERT_EQ(form.GetControlCount(), 1);
    EXPECT_EQ(form.GetControl(0), &control);
    EXPECT_TRUE(control.SetParent(&form));
    EXPECT_EQ(form.GetControlCount(), 1);
    EXPECT_TRUE(control.SetParent(&other));
    EXPECT_EQ(form.GetControlCount(), 0);
    EXPECT_EQ(other.GetControlCount(), 1);
    EXPECT_EQ(GetParent(control.GetHandle()), other.GetHandle());

    // It can't move into itself, and stays where it is.
    VControl inner;
    Add(inner, control);
    EXPECT_FALSE(control.SetParent(&inner));
    EXPECT_EQ(other.GetControlCount(), 1);

    control.Destroy();
    EXPECT_EQ(other.GetControlCount(), 0);
    Add(control, other);
    EXPECT_EQ(other.GetControlCount(), 1);
}

TEST_F(VControlTest, BringsVariablesToThePersonAndBack) {
    struct Box : VControl {
        bool FDXIn() override {
            shown = value;
            return true;
        }
        bool FDXOut() override {
            if (value != shown)
                SetFDXModified(true);
            value = shown;
            return true;
        }
        int value = 7, shown = 0;
    } box;
    Add(box, form);
    EXPECT_FALSE(box.SetFDXModified(true));
    bool isModified = false;
    box.SetFDXModifiedPointer(&isModified);
    form.FDXInitializeControls();
    EXPECT_EQ(box.shown, 7);
    form.FDXUpdateControls();
    EXPECT_FALSE(box.GetFDXModified());
    box.shown = 8;
    form.FDXUpdateControls();
    EXPECT_TRUE(isModified);
    EXPECT_EQ(box.value, 8);

    VForm unseen;
    box.shown = 0;
    unseen.AddControl(&box);
    unseen.FDXUpdateControls();
    EXPECT_EQ(box.value, 8);
}

TEST_F(VControlTest, LeadsThroughItsGroup) {
    VControl first, second, third, alone;
    Add(first, form, kChild | WS_GROUP);
    Add(second, form);
    Add(third, form);
    Add(alone, form, kChild | WS_GROUP);
    // Backwards, and from the first one to the last.
    EXPECT_EQ(third.GetNextControlInGroup(), &second);
    EXPECT_EQ(second.GetNextControlInGroup(), &first);
    EXPECT_EQ(first.GetNextControlInGroup(), &third);
    EXPECT_EQ(alone.GetNextControlInGroup(), nullptr);

    third.SetTabGroup(true);
    EXPECT_TRUE(third.GetTabGroup());
    EXPECT_EQ(third.GetNextControlInGroup(), nullptr);
    third.SetTabStop(true);
    EXPECT_TRUE(GetWindowLong(third.GetHandle(), GWL_STYLE) & WS_TABSTOP);
}

TEST_F(VControlTest, TakesTheInputOfItsChildren) {
    VControl box;
    Add(box, form);
    const HWND child = CreateWindowEx(0, "EDIT", "", kChild, 0, 0, 50, 60, box.GetHandle(), nullptr,
                                      nullptr, nullptr);
    Events events;
    events.Name(box, "box");
    events.Name(form, "form");
    EXPECT_TRUE(box.RedirectChildInput());
    EXPECT_TRUE(box.RedirectChildInput());
    SendMessage(child, WM_KEYDOWN, 'A', 1);
    EXPECT_EQ(events.Take(), "box.KeyDownEvent");
    // All else is still the field's own.
    SetWindowText(child, "text");
    EXPECT_EQ(SendMessage(child, WM_GETTEXTLENGTH, 0, 0), 4);
    HandleMessages();

    // The mouse reaches what lies beneath.
    const VRect place = box.GetRectangle(true);
    EXPECT_EQ(WindowFromPoint({place.x + 5, place.y + 5}), form.GetHandle());
}

TEST_F(VControlTest, HasTheColoursOfItsForm) {
    form.SetBackColor(VColor(255, 0, 0));
    form.SetForeColor(VColor(0, 0, 255));
    VControl outer, inner;
    Add(outer, form);
    Add(inner, outer);
    const HDC dc = CreateCompatibleDC(nullptr);
    auto ask = [&](const VWindow& parent, UINT message, HWND control) {
        SetTextColor(dc, 0);
        SetBkColor(dc, 0);
        LOGBRUSH brush = {};
        const auto handle = parent.SendMessage(VMessage(
            message, reinterpret_cast<unsigned long>(dc), reinterpret_cast<long>(control)));
        EXPECT_TRUE(GetObject(reinterpret_cast<HGDIOBJ>(handle), sizeof brush, &brush));
        return brush.lbColor;
    };
    EXPECT_EQ(ask(form, WM_CTLCOLORSTATIC, outer.GetHandle()), RGB(255, 0, 0));
    EXPECT_EQ(GetBkColor(dc), RGB(255, 0, 0));
    EXPECT_EQ(GetTextColor(dc), RGB(0, 0, 255));
    EXPECT_EQ(ask(outer, WM_CTLCOLOREDIT, inner.GetHandle()), RGB(255, 0, 0));

    // Fields keep the system's colours unless they are given some, labels take those around them.
    EXPECT_EQ(ask(form, WM_CTLCOLOREDIT, nullptr), GetSysColor(COLOR_WINDOW));
    EXPECT_EQ(ask(form, WM_CTLCOLORSTATIC, nullptr), RGB(255, 0, 0));
    DeleteDC(dc);
}

// A combo box asks for its field as well.
TEST_F(VControlTest, MayBeDeletedWhenItsFormIsAskedForColours) {
    Events events;
    VComboBox* box = nullptr;
    int asksBefore = 0;
    events.On(form, ControlColorEvent, [&](VEventData&) {
        if (asksBefore-- == 0)
            delete std::exchange(box, nullptr);
        return false;
    });
    for (int asks = 0; asks < 3; asks++) {
        box = new VComboBox;
        asksBefore = asks;
        box->Create(&form, VRect(10, 20, 100, 80), "");
        HandleMessages();
        EXPECT_EQ(box, nullptr) << asks;
        delete box;
    }
}

}  // namespace
