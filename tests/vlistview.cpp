#include "vlistview.h"

#include <gtest/gtest.h>
#include <memory>

#include "commctrl.h"
#include "deletions.h"
#include "events.h"
#include "memorysource.h"
#include "testing.h"
#include "vcolor.h"
#include "vdragdrop.h"
#include "vform.h"
#include "vimagelist.h"
#include "vtextbox.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

std::string Join(const VListView& view) {
    std::string items;
    for (int i = 0; i < view.GetCount(); ++i)
        items += (i ? " " : "") + std::string(view.GetText(i).GetAnsiText());
    return items;
}

struct VListViewTest : testing::Test {
    VListViewTest() {
        EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 500, 300), "form"));
        EXPECT_TRUE(
            view.Create(&form, VRect(10, 10, 400, 200), "",
                        view.GetDefaultStyle() | LVS_REPORT | LVS_SINGLESEL | LVS_EDITLABELS, 0));
        HandleMessages();
    }
    void Fill() {
        for (const char* title : {"Name", "Place"})
            view.AddColumn(title, -1, 100);
        view.Add("Bob", -1, 0, -1, &form, 1, "Ulm");
        view.Add("Ann", -1, 0, -1, &view, 1, "Bonn");
    }
    POINT PlaceOf(int item, int column = 0) const {
        const VRect row = view.GetRectangle(item, VLVRectType::Item);
        POINT place{row.x + 10 + 100 * column, row.y + row.height / 2};
        ::ClientToScreen(view.GetHandle(), &place);
        return place;
    }
    void Click(int item, int column = 0) {
        testing_platform::Click(PlaceOf(item, column));
        HandleMessages();
    }
    // Types a label, and ends that with a key.
    void Edit(int item, const char* text, int key = VK_RETURN) {
        view.SetFocus();
        view.EditLabel(item);
        testing_platform::Type(text);
        testing_platform::PressKeys({key});
        HandleMessages();
    }

    VForm form;
    VListView view;
};

TEST_F(VListViewTest, MayBeDeletedWhenALabelIsEdited) {
    DeleteInEachMessage<VListView>(
        [&](VListView& each) {
            each.Create(&form, VRect(10, 10, 100, 100), "", LVS_EDITLABELS | WS_CHILD | WS_VISIBLE,
                        0);
            each.Add("one");
        },
        [](VListView& each) { each.EditLabel(0); });
}

TEST_F(VListViewTest, HoldsItemsAndColumns) {
    Fill();
    EXPECT_EQ(view.Add(std::string(300, 'x').c_str()), 2);
    EXPECT_EQ(view.GetText(2).GetLength(), 300u);
    EXPECT_EQ(view.GetText(0, 1), "Ulm");
    EXPECT_EQ(view.GetUserData(1), &view);
    EXPECT_EQ(view.GetColumnCount(), 2);
    EXPECT_EQ(view.GetColumnText(1), "Place");
    EXPECT_FALSE(view.SetColumnWidth(0, -3));

    EXPECT_TRUE(view.Sort([](void* first, void* second, VListView*) {
        return first < second ? -1 : first > second;
    }));
    EXPECT_TRUE(view.Delete(1, 2));
    EXPECT_EQ(view.GetCount(), 1);
    EXPECT_TRUE(view.DeleteAllColumns());
    EXPECT_TRUE(view.DeleteAll());
}

TEST_F(VListViewTest, KeepsAllInANewWindow) {
    VImageList images(16, 16, 0, 1, 1);
    view.SetImageList(&images, VLVImageListType::Small);
    Fill();
    view.SetState(1, LVIS_SELECTED, LVIS_SELECTED);
    Events events;
    events.Name(view, "view");
    ASSERT_TRUE(view.ChangeStyle(LVS_SHOWSELALWAYS, true, true));
    EXPECT_EQ(events.Take().find("ItemEvent"), std::string::npos);
    EXPECT_EQ(Join(view), "Bob Ann");
    EXPECT_EQ(view.GetText(1, 1), "Bonn");
    EXPECT_EQ(view.GetColumnWidth(1), 100);
    EXPECT_EQ(view.Retrieve(-1, LVNI_SELECTED), 1);
    EXPECT_EQ(view.GetUserData(0), &form);
    EXPECT_TRUE(::SendMessage(view.GetHandle(), LVM_GETIMAGELIST, LVSIL_SMALL, 0));
    ASSERT_TRUE(view.ChangeStyle(LVS_SORTASCENDING, true, true));
    EXPECT_EQ(Join(view), "Ann Bob");
    EXPECT_EQ(view.GetText(0, 1), "Bonn");
    EXPECT_EQ(view.Retrieve(-1, LVNI_SELECTED), 0);
}

TEST_F(VListViewTest, TellsWhereItWasClicked) {
    Fill();
    Events events;
    std::string heard;
    const auto listen = [&](VEventID id, const char* name) {
        events.On<VListViewEventData>(view, id, [&, name](auto& data) {
            heard += name + std::to_string(data.item) + '/' + std::to_string(data.subItem) + ' ';
            return false;
        });
    };
    listen(ClickEvent, "click");
    listen(DoubleClickEvent, "open");
    listen(ColumnClickEvent, "column");
    Click(1, 1);
    EXPECT_EQ(heard, "click1/1 ");
    testing_platform::PressKeys({VK_UP});
    testing_platform::PressKeys({VK_RETURN});
    HandleMessages();
    EXPECT_EQ(heard, "click1/1 open0/0 ");
    heard.clear();
    testing_platform::Click({PlaceOf(0, 1).x, PlaceOf(0).y - 20});
    HandleMessages();
    EXPECT_EQ(heard, "column-1/1 ");
    heard.clear();
    testing_platform::Click({PlaceOf(0).x, PlaceOf(1).y + 60});
    HandleMessages();
    EXPECT_EQ(heard, "click-1/0 ");
    // The row counts also where its first column has been scrolled away.
    view.SetColumnWidth(1, 900);
    for (int i = 0; i < 10; ++i)
        ::SendMessage(view.GetHandle(), WM_HSCROLL, SB_LINEDOWN, 0);
    heard.clear();
    Click(1, 4);
    EXPECT_EQ(heard, "click1/1 ");
}

TEST_F(VListViewTest, LetsLabelsBeEdited) {
    Fill();
    Edit(0, "Bert");
    EXPECT_EQ(Join(view), "Bert Ann");
    Edit(0, "x", VK_ESCAPE);
    EXPECT_EQ(Join(view), "Bert Ann");
    Events events;
    events.On(view, BeginLabelEditEvent, [](auto& data) { return data.result = 1; });
    EXPECT_FALSE(view.EditLabel(1));
}

TEST_F(VListViewTest, TakesWhatIsDroppedOnAnItem) {
    Fill();
    view.SetDragSourceTag("name");
    view.SetDragTargetTag("name");
    Events events;
    std::string dropped;
    events.On<VDragEventData>(view, DragDropEvent, [&](auto& data) {
        dropped += data.texts[0].GetAnsiText();
        dropped += " on " + std::to_string(view.Retrieve(-1, LVNI_SELECTED));
        return true;
    });
    testing_platform::Drag(PlaceOf(0), PlaceOf(1));
    HandleMessages();
    EXPECT_EQ(dropped, "Bob on 1");
}

TEST_F(VListViewTest, TellsOfDeletedItemsAlsoWhenItsFormCloses) {
    Fill();
    Events events;
    int deleted = 0;
    events.On<VDeleteItemEventData>(view, DeleteItemEvent, [&](auto& data) {
        EXPECT_TRUE(data.itemData);
        return ++deleted > 0;
    });
    view.Delete(0);
    EXPECT_EQ(deleted, 1);
    form.Destroy();
    EXPECT_EQ(deleted, 2);
}

// --- Rows of a source ---

struct BoundListViewTest : VListViewTest {
    void Open(int count, int32_t kept = 0) {
        for (int i = 1; i <= count; ++i)
            rows.AppendRow({i, "n" + VString(std::to_string(i).c_str())});
        name.Create(&form, VRect(10, 220, 100, 21));
        name.SetDataColumns("Name");
        name.SetDataSource(&rows);
        EXPECT_TRUE(view.SetDataKeptRows(kept));
        view.SetDataColumns("Name Id");
        view.SetDataTrackRow(kept == 0);
        view.SetDataSource(&rows);
        rows.Open();
        rows.MoveFirst();
        HandleMessages();
    }
    int GetSelected() const { return view.Retrieve(-1, LVNI_SELECTED); }

    MemorySource rows{{"Id", SQL_INTEGER, true}, {"Name"}};
    VTextBox name;
};

TEST_F(BoundListViewTest, ShowsRowsAndGoesAlongWithTheCurrentOne) {
    Open(4);
    EXPECT_EQ(Join(view), "n1 n2 n3 n4");
    EXPECT_EQ(view.GetText(2, 1), "3");
    EXPECT_EQ(view.GetColumnText(1), "Id");
    EXPECT_EQ(GetSelected(), 0);
    Click(2);
    EXPECT_EQ(name.GetText(), "n3");
    rows.MoveLast();
    EXPECT_EQ(GetSelected(), 3);
    rows.Add();
    EXPECT_EQ(view.GetCount(), 5);
    EXPECT_EQ(GetSelected(), 4);
    rows.CancelUpdate();
    EXPECT_EQ(Join(view), "n1 n2 n3 n4");
    rows.Delete();
    EXPECT_EQ(Join(view), "n1 n2 n3");
}

TEST_F(BoundListViewTest, IsBoundBeforeItHasAWindow) {
    VListView early;
    EXPECT_TRUE(early.SetDataColumns("Name Id"));
    EXPECT_TRUE(early.SetDataTrackRow(true));
    EXPECT_TRUE(early.SetDataSource(&rows));
    early.Create(&form, VRect(10, 10, 400, 200), "", view.GetStyle(), 0);
    Open(3);
    EXPECT_EQ(Join(early), "n1 n2 n3");
    EXPECT_EQ(early.GetColumnText(1), "Id");
}

TEST_F(BoundListViewTest, KeepsItsColumnsUntilTheSourceHasOthers) {
    Open(0);
    const int width = view.GetColumnWidth(0);
    view.SetColumnWidth(1, 7);
    rows.AppendRow({1, "a name that needs more room than the title"});
    rows.Close();
    rows.Open(true, true);
    EXPECT_GT(view.GetColumnWidth(0), width);
    EXPECT_EQ(view.GetColumnWidth(1), 7);
    view.SetColumnWidth(0, 77);
    rows.Close();
    rows.Open();
    EXPECT_EQ(view.GetColumnWidth(0), 77);
    rows.Close();
    view.SetDataColumns("Id");
    rows.Open(true, true);
    EXPECT_EQ(view.GetColumnCount(), 1);
    EXPECT_EQ(view.GetColumnText(0), "Id");
}

TEST_F(BoundListViewTest, ItemsKeepTheirRowsWhenTheyAreSorted) {
    Open(5);
    for (long i = 0; i < view.GetCount(); ++i)
        view.SetUserData(i, reinterpret_cast<void*>(i));
    view.Sort([](void* first, void* second, VListView*) { return first < second ? 1 : -1; });
    EXPECT_EQ(Join(view), "n5 n4 n3 n2 n1");
    for (const char* rest : {"n5 n4 n2 n1", "n5 n4 n1"}) {
        Click(2);
        rows.Delete();
        EXPECT_EQ(Join(view), rest);
        EXPECT_EQ(name.GetText(), "n4");
        EXPECT_EQ(GetSelected(), 1);
        rows.DataAvailable(0, VDataAction::None, VDataReason::RowsRenumbered, true);
    }
    for (int i = 0; i < view.GetCount(); ++i) {
        Click(i);
        EXPECT_EQ(name.GetText(), view.GetText(i));
    }
    rows.Add(false, true);
    view.Sort([](void* first, void* second, VListView*) { return first < second ? -1 : 1; });
    EXPECT_EQ(Join(view), " n1 n4 n5");
    rows.CancelUpdate();
    EXPECT_EQ(Join(view), "n1 n4 n5");
}

// Such a handler runs while the controls are still being told of the former row.
TEST_F(BoundListViewTest, ShowsTheRowToWhichHandlersMove) {
    Open(9);
    Events events;
    const auto passOver = [&](VEventData&) {
        if (rows.GetCurrentRow() % 3 == 0)
            rows.MoveNext();
        return false;
    };
    events.On(name, ChangeEvent, passOver);
    rows.Move(3, true, VDSMoveType::Absolute, true);
    EXPECT_EQ(name.GetText(), "n4");
    EXPECT_EQ(GetSelected(), 3);
    events.On(view, ChangeEvent, passOver);
    Click(5);
    EXPECT_EQ(name.GetText(), "n7");
    EXPECT_EQ(GetSelected(), 6);
    rows.Close();
}

TEST_F(BoundListViewTest, StoresWhatIsTypedIntoIt) {
    Open(3);
    Edit(1, "two");
    EXPECT_EQ(rows.GetCurrentRow(), 2);
    EXPECT_TRUE(rows.GetRowChanged());
    rows.CancelUpdate();
    EXPECT_EQ(Join(view), "n1 n2 n3");
    Edit(2, "three");
    Edit(0, "one");
    rows.Update();
    EXPECT_EQ(Join(view), "one n2 three");
    EXPECT_EQ(rows.GetRows()[0].values[1].GetCHAR(), "one");
    EXPECT_EQ(rows.GetRows()[2].values[1].GetCHAR(), "three");
    EXPECT_EQ(rows.GetRows()[2].values[0].GetCHAR(), "3");
}

// The view then shows a part of the rows, which follows the person.
TEST_F(BoundListViewTest, FetchesRowsWhenThePersonComesNear) {
    Open(1000, 60);
    EXPECT_EQ(view.GetCount(), 60);
    const auto scroll = [&](int code, int times) {
        for (int i = 0; i < times; ++i)
            ::SendMessage(view.GetHandle(), WM_VSCROLL, code, 0);
    };
    const auto topName = [&] {
        return std::string(view.GetText(view.GetTopIndex()).GetAnsiText());
    };
    const int page = view.GetVisibleCount();
    for (int i = 1; i <= 20; ++i) {
        scroll(SB_PAGEDOWN, 1);
        ASSERT_EQ(topName(), "n" + std::to_string(1 + i * page));
    }
    EXPECT_EQ(view.GetCount(), 60);
    scroll(SB_PAGEUP, 30);
    EXPECT_EQ(topName(), "n1");
    EXPECT_EQ(rows.GetCurrentRow(), 1);
    scroll(SB_LINEDOWN, 500);
    EXPECT_EQ(topName(), "n501");
}

}  // namespace
