#include "vcolumnheading.h"

#include <gtest/gtest.h>

#include <string>

#include "commctrl.h"
#include "events.h"
#include "testing.h"
#include "vform.h"
#include "windows.h"

using Alignment = VColumnHeadingAlignment;
using Type = VColumnHeadingItemType;

namespace {

struct ColumnHeadingTest : testing::Test {
    ColumnHeadingTest() {
        form.Create(nullptr, VRect(10, 10, 400, 300), "form");
        headings.Create(&form, VRect(10, 10, 300, 22));
        EXPECT_EQ(headings.Add(-1, "Customer", 100), 0);
        EXPECT_EQ(headings.Add(-1, "Amount", 80, Alignment::Right, &form), 1);
        events.Name(headings, "headings");
        HandleMessages();
        events.Take();
    }

    // On the screen.
    POINT At(int x) const {
        const VRect client = headings.GetClientRectangle(true);
        return {client.x + x, client.y + 10};
    }

    Events events;
    VForm form;
    VColumnHeading headings;
};

TEST_F(ColumnHeadingTest, KeepsWhatIsSaidOfItsHeadings) {
    const HBITMAP bitmap = ::CreateBitmap(8, 8, 1, 1, nullptr);
    EXPECT_EQ(headings.Add(0, bitmap, 20, Alignment::Center), 0);
    EXPECT_EQ(headings.GetCount(), 3);
    EXPECT_EQ(headings.GetType(0), Type::Bitmap);
    EXPECT_EQ(headings.GetBitmapHandle(0), bitmap);
    EXPECT_EQ(headings.GetAlignment(0), Alignment::Center);
    EXPECT_STREQ(headings.GetText(2).GetAnsiText(), "Amount");
    EXPECT_EQ(headings.GetAlignment(2), Alignment::Right);
    EXPECT_EQ(headings.GetUserData(2), &form);
    EXPECT_EQ(headings.GetColumnWidth(2), 80);

    EXPECT_TRUE(headings.SetType(2, Type::OwnerDrawn));
    EXPECT_EQ(headings.GetType(2), Type::OwnerDrawn);
    events.Take();
    HandleMessages();
    EXPECT_NE(events.Take().find("DrawItemEvent"), std::string::npos);
    EXPECT_EQ(headings.GetAlignment(2), Alignment::Right) << "one doesn't change the other";
    EXPECT_TRUE(headings.SetAlignment(2, Alignment::Center));
    EXPECT_EQ(headings.GetType(2), Type::OwnerDrawn);
    EXPECT_TRUE(headings.SetText(2, std::string(300, 'x').c_str()));
    EXPECT_EQ(headings.GetText(2).GetLength(), 256u);
    EXPECT_TRUE(headings.SetUserData(2, nullptr));
    EXPECT_TRUE(headings.SetColumnWidth(2, 50));

    // A new window gets all of it.
    const HWND window = headings.GetHandle();
    EXPECT_TRUE(headings.SetStyle(headings.GetStyle() | WS_BORDER, true));
    EXPECT_NE(headings.GetHandle(), window);
    EXPECT_EQ(headings.GetCount(), 3);
    EXPECT_EQ(headings.GetBitmapHandle(0), bitmap);
    EXPECT_EQ(headings.GetType(2), Type::OwnerDrawn);
    EXPECT_EQ(headings.GetColumnWidth(2), 50);
    EXPECT_EQ(headings.GetText(2).GetLength(), 256u);

    EXPECT_FALSE(headings.Delete(-1));
    EXPECT_TRUE(headings.Delete(0));
    EXPECT_EQ(headings.GetColumnWidth(2), -1);
    EXPECT_FALSE(headings.SetAlignment(2, Alignment::Left));
    EXPECT_STREQ(headings.GetText(2).GetAnsiText(), "");
    headings.Destroy();
    EXPECT_EQ(headings.Add(-1, "none", 10), -1);
    EXPECT_EQ(headings.GetCount(), 0);
    ::DeleteObject(bitmap);
}

TEST_F(ColumnHeadingTest, ClicksAndWidthsAreEvents) {
    int item = -2;
    for (const VEventID event : {ClickEvent, DoubleClickEvent, ChangeEvent})
        events.On<VColumnHeadingEventData>(headings, event, [&](auto& data) {
            item = data.item;
            return true;
        });
    auto take = [&] {
        HandleMessages();
        return events.Take();
    };
    auto hasEvent = [&](const char* name) { return take().find(name) != std::string::npos; };
    testing_platform::Click(At(20));
    EXPECT_TRUE(hasEvent("ClickEvent"));
    EXPECT_EQ(item, 0);
    testing_platform::Click(At(250));
    EXPECT_TRUE(hasEvent("ClickEvent"));
    EXPECT_EQ(item, -1) << "beside them";
    testing_platform::DoubleClick(At(120));
    EXPECT_TRUE(hasEvent("DoubleClickEvent"));
    EXPECT_EQ(item, 1);
    testing_platform::Drag(At(99), At(139));
    EXPECT_TRUE(hasEvent("ChangeEvent"));
    EXPECT_EQ(item, 0);
    EXPECT_EQ(headings.GetColumnWidth(0), 140);
}

TEST_F(ColumnHeadingTest, MayBeDeletedByItsHandlers) {
    auto* doomed = new VColumnHeading;
    doomed->Create(&form, VRect(10, 50, 300, 22));
    doomed->Add(-1, "Customer", 100);
    events.On(*doomed, ClickEvent, [&](auto&) {
        delete std::exchange(doomed, nullptr);
        return false;
    });
    POINT place = At(20);
    place.y += 40;
    HandleMessages();
    testing_platform::Click(place);
    HandleMessages();
    EXPECT_FALSE(doomed);
}

}  // namespace
