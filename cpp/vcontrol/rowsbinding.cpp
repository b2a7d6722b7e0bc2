#include "vcontrol/rowsbinding.h"

#include <algorithm>
#include <utility>
#include <vector>

SourceRow RowsBinding::GetRowAt(int item) const {
    const ItemRecord* record = GetRecord(item);
    return record ? record->row : SourceRow();
}

bool RowsBinding::IsCurrent(int item) {
    const ItemRecord* record = GetRecord(item);
    return record && (item == fNewItem || (fNewItem < 0 && record->row == GetSourceRow()));
}

int RowsBinding::FindRow(const SourceRow& row) const {
    const int count = GetCount();
    if (row.number <= 0 && !row.bookmark)
        return row.number ? std::max(count + row.number, -1) : -1;
    const auto isAt = [&](int item) {
        const ItemRecord* record = GetRecord(item);
        return record && record->row == row;
    };
    const int likely = row.number < 0 ? count + row.number : row.number - GetTopRow();
    if (likely >= 0 && likely < count && isAt(likely))
        return likely;
    for (int i = 0; i < count; ++i)
        if (isAt(i))
            return i;
    return -1;
}

int RowsBinding::FindNumber(int32_t number) {
    const SourceRow current = GetSourceRow();
    return FindRow(number < 0 && number == current.number ? current : SourceRow{number});
}

bool RowsBinding::AddRow(int32_t row, int item) {
    const VEventGenerator::Guard lives(fControl);
    const int added = Insert(item);
    ItemRecord* record = lives && added >= 0 ? GetRecord(added) : nullptr;
    if (record)
        record->row = {row, row ? GetSourceRow().bookmark : 0};
    return record;
}

// The person may have sorted the items.
void RowsBinding::Renumber() {
    std::vector<ItemRecord*> records;
    const int count = GetCount();
    for (int i = 0; i < count; ++i)
        if (ItemRecord* record = GetRecord(i); record && i != fNewItem)
            records.push_back(record);
    std::ranges::stable_sort(records, {}, [](const ItemRecord* each) { return each->row.number; });
    int32_t row = GetTopRow();
    for (ItemRecord* record : records)
        record->row.number = row++;
}

void RowsBinding::NoteSort() {
    const int count = fNewItem >= 0 ? GetCount() : 0;
    for (int i = 0; i < count; ++i)
        if (const ItemRecord* record = GetRecord(i); record && !record->row.number)
            fNewItem = i;
}

// --- Who leads ---

// The source stays where it is when it refuses what was changed, and handlers may take it
// elsewhere.
void RowsBinding::NoteChoice(int item) {
    const ItemRecord* record = GetRecord(item);
    if (fIsLoading || fIsMoving || !record || !GetDataSource() || !TracksRow() || item == fNewItem)
        return;
    const VEventGenerator::Guard lives(fControl);
    MoveSource(record->row);
    if (lives)
        FollowSource();
}

bool RowsBinding::MoveSource(const SourceRow row) {
    const VEventGenerator::Guard lives(fControl);
    const bool wasMoving = std::exchange(fIsMoving, true);
    const bool isMoved = row.Reach(*GetDataSource());
    if (lives)
        fIsMoving = wasMoving;
    return isMoved;
}

void RowsBinding::Follow(int item) {
    if (!fIsMoving)
        Select(item);
}

// Where it is now counts, and not what it tells: handlers may have moved it meanwhile.
void RowsBinding::FollowSource() {
    const VDataSource* source = GetDataSource();
    if (!source || !source->GetOpened() || !TracksRow())
        return;
    const Loading loading(this);
    Follow(fNewItem >= 0 ? fNewItem : FindRow(GetSourceRow()));
}

// --- What the source tells ---

bool RowsBinding::Open(VDataOpenEventData& data) {
    const VEventGenerator::Guard lives(fControl);
    const Loading loading(this);
    GiveUpSeries();
    fNewItem = -1;
    fSelectedRow = {};
    DeleteAll();
    return lives && Bind(data);
}

bool RowsBinding::Close(VDataCloseEventData&) {
    const Loading loading(this);
    GiveUpSeries();
    fNewItem = -1;
    DeleteAll();
    return true;
}

// A handler has closed the source in the middle of one.
void RowsBinding::GiveUpSeries() {
    fAreMany = false;
    PaintAgain(false);
}

bool RowsBinding::SetDataSource(VDataSource* source) {
    GiveUpSeries();
    return DataBinding::SetDataSource(source);
}

bool RowsBinding::ShowData(VDataAvailableEventData& data) {
    const VDataSource* source = GetDataSource();
    if (!source || !source->GetOpened())
        return false;  // a handler of the program has seen to that
    const Loading loading(this);
    switch (data.Reason) {
    case VDataReason::RowAvailable:
        return fAreMany ? AddRow(data.Row, -1) : ShowRow(data.Action, data.Row);
    case VDataReason::LoadBegins: BeginLoad(); return true;
    case VDataReason::LoadEnds: EndLoad(); return true;
    case VDataReason::NoRow:
        if (TracksRow())
            Follow(-1);
        return true;
    case VDataReason::RowsRenumbered: Renumber(); return true;
    default: return false;
    }
}

// The list looks as before when the same rows come again.
void RowsBinding::BeginLoad() {
    const VEventGenerator::Guard lives(fControl);
    fAreMany = true;
    fTopItem = GetTopItem();
    fSelectedRow = GetRowAt(GetSelected());
    StopPainting();
    if (lives)
        DeleteAll();
    if (lives)
        fNewItem = -1;
}

void RowsBinding::EndLoad() {
    const VEventGenerator::Guard lives(fControl);
    fAreMany = false;
    EndLoading();
    if (!lives)
        return;
    if (const int item = FindRow(fSelectedRow); item >= 0)
        Follow(item);
    if (lives)
        SetTopItem(fTopItem);
    if (lives)
        PaintAgain();
}

bool RowsBinding::ShowRow(VDataAction action, int32_t row) {
    const VEventGenerator::Guard lives(fControl);
    const Loading loading(this);
    const bool hasNewItem = fNewItem >= 0 && IsAdding();
    if (action == VDataAction::Moved || action == VDataAction::None) {
        if (hasNewItem)
            Replace(fNewItem);  // it may have got values, and isn't stored yet
        // A new row isn't among the others when all of them come again.
        if (lives && fNewItem < 0 && IsAdding())
            BeginNewRow(fIsNewLast ? 0 : row);
        else if (lives)
            FollowSource();
        return true;
    }
    if (action == VDataAction::Adding) {
        fIsNewLast = row == 0;
        BeginNewRow(row);
        return true;
    }
    if (action == VDataAction::Updated && hasNewItem) {
        Replace(fNewItem);
        return true;
    }
    const int newItem = std::exchange(fNewItem, -1);
    if (newItem >= 0)
        Delete(newItem);
    if (lives)
        ShowChange(action, row);
    return true;
}

void RowsBinding::ShowChange(VDataAction action, int32_t row) {
    const VEventGenerator::Guard lives(fControl);
    const int item = FindNumber(row);
    switch (action) {
    case VDataAction::Inserted:
        if (const int place = row - GetTopRow(); place >= 0 && place <= GetCount())
            AddRow(row, place);
        break;
    case VDataAction::Deleted:
        if (item >= 0)
            Delete(item);
        if (lives)
            Renumber();
        break;
    case VDataAction::Updated:
    case VDataAction::Canceled:
        if (item >= 0)
            Replace(item);
        if (lives && action == VDataAction::Canceled && TracksRow())
            Follow(item);
        break;
    default: break;
    }
}

bool RowsBinding::IsAdding() {
    const VDataSource* source = GetDataSource();
    return source && source->GetEditMode() == VDSEditMode::Adding;
}

// The new row stands behind the current one, or at the end.
void RowsBinding::BeginNewRow(int32_t current) {
    const VEventGenerator::Guard lives(fControl);
    const int before = FindNumber(current);
    const int item = before >= 0 ? before + 1 : GetCount();
    if (!AddRow(0, item) || !lives)
        return;
    fNewItem = item;
    Follow(item);
}
