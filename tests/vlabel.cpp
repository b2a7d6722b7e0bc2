#include "vlabel.h"

#include <gtest/gtest.h>
#include <memory>

#include "events.h"
#include "memorysource.h"
#include "vfont.h"
#include "vform.h"
#include "windows.h"

namespace {

struct LabelTest : testing::Test {
    LabelTest() {
        form.Create(nullptr, VRect(100, 80, 300, 250), "form");
        label.Create(&form, VRect(10, 20, 50, 40), "text");
        HandleMessages();
    }

    VForm form;
    VLabel label;
};

TEST_F(LabelTest, FitsItsText) {
    EXPECT_TRUE(label.SetAutoSize(true));
    const VRect word = label.GetRectangle();
    EXPECT_EQ(VPoint(word.x, word.y), VPoint(10, 20));
    EXPECT_LT(word.width, 50);
    label.SetText("text text");
    EXPECT_GT(label.GetWidth(), 2 * word.width);
    EXPECT_EQ(label.GetHeight(), word.height);
    label.SetText("text\ntext");
    EXPECT_EQ(label.GetWidth(), word.width);
    EXPECT_EQ(label.GetHeight(), 2 * word.height);
    label.SetText("");
    EXPECT_EQ(label.GetWidth(), 0);
    EXPECT_EQ(label.GetHeight(), word.height);

    // The frame that the style gives it is part of its size.
    VLabel framed;
    framed.Create(&form, VRect(10, 70, 5, 5), "text", WS_CHILD | SS_LEFTNOWORDWRAP | WS_BORDER,
                  WS_EX_CLIENTEDGE);
    framed.SetAutoSize(true);
    EXPECT_EQ(framed.GetRectangle(), VRect(10, 70, word.width + 5, word.height + 5));

    // Each word for itself.
    VLabel narrow;
    narrow.Create(&form, VRect(10, 70, 0, 0), "a few words", WS_CHILD | SS_LEFT, 0);
    narrow.SetAutoSize(true);
    EXPECT_EQ(narrow.GetHeight(), 3 * word.height);
    narrow.SetWidth(200);
    narrow.AutoSize();
    EXPECT_EQ(narrow.GetHeight(), word.height);
    const int height = narrow.GetHeight();
    narrow.SetFont(VFont("24.Arial"));
    EXPECT_GT(narrow.GetHeight(), height);
}

TEST_F(LabelTest, ShowsAColumn) {
    MemorySource orders{{"Name"}, {"Amount", SQL_INTEGER, true}};
    orders.AppendRow({"one", 10});
    orders.AppendRow({"two", 20});
    label.SetDataColumns("Amount");
    label.SetDataSource(&orders);
    orders.Open();
    EXPECT_TRUE(label.GetText().GetEmpty());
    EXPECT_TRUE(label.GetEnabled());
    orders.MoveFirst();
    EXPECT_EQ(label.GetText(), "10");
    orders.MoveNext();
    EXPECT_EQ(label.GetText(), "20");
    orders.MoveNext();
    EXPECT_TRUE(label.GetText().GetEmpty());
    orders.MoveFirst();
    orders.Close();
    EXPECT_TRUE(label.GetText().GetEmpty());
}

TEST_F(LabelTest, MayBeDeletedWhileItChanges) {
    MemorySource orders{{"Name"}};
    orders.AppendRow({"a longer text"});
    orders.Open();
    for (const VEventID id : {DataAvailableEvent, ResizeEvent}) {
        auto other = std::make_unique<VLabel>();
        other->Create(&form, VRect(10, 50, 20, 10), "other");
        other->SetAutoSize(true);
        other->SetDataColumns("Name");
        other->SetDataSource(&orders);
        Events events;
        events.On(*other, id, [&](auto&) {
            other.reset();
            return false;
        });
        orders.MoveFirst();
        if (other)
            other->SetText("short");
        EXPECT_FALSE(other);
    }
}

}  // namespace
