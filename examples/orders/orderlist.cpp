#include "orderlist.h"

#include <algorithm>

#include "commctrl.h"
#include "stretch.h"
#include "vwindowevent.h"

namespace {

constexpr struct {
    const char* Title;
    int Width;
    VLVColumnAlignment Alignment;
    bool IsNumber;
} kColumns[] = {{"Order", 60, VLVColumnAlignment::Left, true},
                {"Customer", 200, VLVColumnAlignment::Left, false},
                {"Date", 90, VLVColumnAlignment::Left, false},
                {"Amount", 90, VLVColumnAlignment::Right, true},
                {"Paid", 60, VLVColumnAlignment::Left, false}};
constexpr int kCustomer = 1;

}  // namespace

OrderList::OrderList(VQuery& orders) : fOrders(orders) {
    SetStyle(GetDefaultStyle() | LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS);
    SetEventHandler(ColumnClickEvent, this, &OrderList::SortByColumn);
    SetEventHandler(DataAvailableEvent, this, &OrderList::DataChanged);
    SetEventHandler(UserEvent, this, &OrderList::SortAgain);
    SetEventHandler(ResizeEvent, this, &OrderList::Resized);
}

bool OrderList::Create(VWindow* parent) {
    if (!VListView::Create(parent))
        return false;
    for (const auto& column : kColumns)
        AddColumn(column.Title, -1, column.Width, column.Alignment);
    SetSpecialStyle(LVS_EX_FULLROWSELECT | LVS_EX_GRIDLINES);
    SetDataAutoHeaders(false);
    SetDataColumns("Number Customer Day Amount Settled");
    SetDataTrackRow(true);
    return SetDataSource(&fOrders);
}

bool OrderList::Resized(VWindow*, VEventData*) {
    StretchColumn(*this, kCustomer);
    return false;
}

VString OrderList::GetPlace() const {
    VString place("No orders");
    if (GetCount())
        place.Sprintf("Order %d of %d", Retrieve(-1, LVNI_SELECTED) + 1, GetCount());
    return place;
}

void OrderList::SelectNumber(long number) {
    for (int item = 0; item < GetCount(); ++item)
        if (GetText(item).GetLong() == number)
            Select(item);
}

void OrderList::SelectNext(int distance) {
    Select(std::min(std::max(Retrieve(-1, LVNI_SELECTED) + distance, 0), GetCount() - 1));
}

void OrderList::Select(int item) {
    constexpr unsigned int kChosen = LVIS_SELECTED | LVIS_FOCUSED;
    if (SetState(item, kChosen, kChosen))
        EnsureIsVisible(item);
}

// --- Sorting ---

bool OrderList::SortByColumn(VObject*, VListViewEventData* data) {
    fIsDescending = data->subItem == fSortedColumn && !fIsDescending;
    fSortedColumn = data->subItem;
    Sort();
    return true;
}

// A load brings all rows anew, and ends before they are painted. A single row that is stored only
// shows after this event.
bool OrderList::DataChanged(VObject*, VDataAvailableEventData* data) {
    if (fSortedColumn < 0)
        return false;
    if (data->Reason == VDataReason::LoadEnds)
        Sort();
    else if (data->Action == VDataAction::Updated || data->Action == VDataAction::Inserted)
        PostUserEvent(this, 0);
    return false;
}

bool OrderList::SortAgain(VObject*, VEventData*) {
    Sort();
    return true;
}

void OrderList::Sort() {
    fKeys.resize(GetCount());
    for (int item = 0; item < GetCount(); ++item) {
        fKeys[item] = {GetText(item, fSortedColumn), GetText(item).GetLong()};
        SetUserData(item, &fKeys[item]);
    }
    VListView::Sort(this, &OrderList::Compare);
    EnsureIsVisible(Retrieve(-1, LVNI_SELECTED));
    CallEventHandler(SelectEvent, this);
}

int OrderList::Compare(void* first, void* second, VListView*) {
    const Key& a = *static_cast<Key*>(fIsDescending ? second : first);
    const Key& b = *static_cast<Key*>(fIsDescending ? first : second);
    const double difference = a.Text.GetDouble() - b.Text.GetDouble();
    if (kColumns[fSortedColumn].IsNumber && difference != 0)
        return difference < 0 ? -1 : 1;
    const int order = VString::Compare(a.Text, b.Text, false);
    return order ? order : static_cast<int>(a.Order - b.Order);
}
