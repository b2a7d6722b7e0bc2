#include "vlistview/data.h"

#include "commctrl.h"
#include "vapplication.h"

ItemRecord* VListView::Rows::GetRecord(int item) const {
    return item < 0 ? nullptr : fView.fRecords->Get(fView.GetRealUserData(item));
}

int VListView::Rows::Insert(int item) {
    const int added = fView.Add(GetTarget().GetSourceValue(0).GetCHAR(), -1, 0, item);
    for (short i = 1; added >= 0 && i < GetTarget().GetColumnCount(); ++i)
        fView.SetText(added, GetTarget().GetSourceValue(i).GetCHAR(), i);
    return added;
}

void VListView::Rows::Replace(int item) {
    for (short i = 0; i < GetTarget().GetColumnCount(); ++i)
        fView.SetText(item, GetTarget().GetSourceValue(i).GetCHAR(), i);
}

// --- The chosen item ---

static constexpr unsigned int kChosen = LVIS_FOCUSED | LVIS_SELECTED;

int VListView::Rows::GetSelected() const {
    return fView.Retrieve(-1, LVNI_SELECTED);
}

void VListView::Rows::Select(int item) {
    const int before = GetSelected();
    if (item < 0 && before >= 0)
        fView.SetState(before, 0, kChosen);
    if (item < 0)
        return;
    const VEventGenerator::Guard lives(fView);
    fView.SetState(item, kChosen, kChosen);
    if (lives)
        fView.EnsureIsVisible(item);
}

void VListView::Rows::SetTopItem(int item) {
    fView.EnsureIsVisible(fView.GetCount() - 1);
    fView.EnsureIsVisible(item);
}

void VListView::Rows::NoteChoice(int item) {
    if (TracksRow())
        return TableBinding::NoteChoice(item);
    if (const ItemRecord* record = fIsLoading ? nullptr : GetRecord(item))
        Fetch(record->row.number);
}

void VListView::Rows::KeepChoice() {
    const Loading loading(this);
    const VDataSource* source = TracksRow() && GetNewItem() < 0 ? GetDataSource() : nullptr;
    const int item = source ? FindRow(GetSourceRow()) : fView.Retrieve(-1, LVNI_FOCUSED);
    if (item >= 0 && item != GetSelected())
        fView.SetState(item, kChosen, kChosen);
}

// --- An open label ---

void VListView::Rows::DeleteAll() {
    const VEventGenerator::Guard lives(fView);
    if (AreMany() && fView.Send(LVM_GETEDITCONTROL))
        fView.SetFocus();  // closes it
    if (lives)
        fView.DeleteAll();
}

bool VListView::Rows::KeepLabel(int item, const VString& typed) {
    if (!AreMany())
        return false;
    VRange selection;
    ::SendMessage(reinterpret_cast<HWND>(fView.Send(LVM_GETEDITCONTROL)), EM_GETSEL,
                  reinterpret_cast<WPARAM>(&selection.min),
                  reinterpret_cast<LPARAM>(&selection.max));
    fLabel = {GetRowAt(item), GetText(item, 0), typed, selection};
    return true;
}

bool VListView::Rows::ShowData(VDataAvailableEventData& data) {
    const VEventGenerator::Guard lives(fView);
    const bool isShown = TableBinding::ShowData(data);
    if (lives && fLabel && !AreMany() && data.Reason != VDataReason::LoadEnds)
        OpenLabelAgain();
    return isShown;
}

// What others have stored there meanwhile stays.
void VListView::Rows::OpenLabelAgain() {
    const Loading loading(this);
    const Label label = *std::exchange(fLabel, {});
    const int item = label.row.number ? FindRow(label.row) : GetNewItem();
    if (item < 0 || GetText(item, 0) != label.before) {
        VApplication::Beep();
        return;
    }
    const HWND field = fView.EditLabel(item);
    ::SetWindowText(field, label.typed.GetAnsiText());
    ::SendMessage(field, EM_SETSEL, label.selection.min, label.selection.max);
}

// --- Columns ---

bool VListView::Rows::Bind(const VDataOpenEventData& data) {
    const VEventGenerator::Guard lives(fView);
    fLabel.reset();
    const bool isBound = TableBinding::Bind(data);
    std::vector<VString> names;
    for (short i = 0; i < GetTarget().GetColumnCount(); ++i)
        names.push_back(GetTarget().GetColumnName(i));
    if (!fView.fHasAutoHeaders || (names == fNames && fView.GetColumnCount()))
        return isBound;
    fNames = names;
    fNewWidths.clear();
    fView.DeleteAllColumns();
    for (size_t i = 0; lives && i < names.size(); ++i) {
        fView.AddColumn(names[i]);
        fNewWidths.push_back(fView.GetColumnWidth(static_cast<int>(i)));
    }
    return isBound;
}

// New columns become as wide as the texts of the first rows, unless somebody has set their widths.
void VListView::Rows::EndLoading() {
    const VEventGenerator::Guard lives(fView);
    TableBinding::EndLoading();
    if (!lives || !fView.GetCount())
        return;
    constexpr int kWidest = 300;
    const std::vector<int> widths = std::exchange(fNewWidths, {});
    for (int i = 0; lives && i < std::ssize(widths); ++i) {
        if (fView.GetColumnWidth(i) != widths[i])
            continue;
        fView.SetColumnWidth(i, LVSCW_AUTOSIZE);
        if (!lives)
            return;
        if (const int wanted = fView.GetColumnWidth(i); wanted < widths[i] || wanted > kWidest)
            fView.SetColumnWidth(i, widths[i]);
    }
}

// --- What the application sets ---

bool VListView::AllocDTTable() {
    const bool canShowRows = !GetHandle() || GetStyle() & LVS_REPORT;
    if (!fRows && canShowRows) {
        fRows = std::make_unique<Rows>(*this);
        IndirectUserData(true);
    }
    return fRows != nullptr;
}

bool VListView::GetDataTrackRow() const {
    return fRows && fRows->GetTarget().GetDataTrackRow();
}

bool VListView::SetDataTrackRow(bool trackRow) {
    const bool canTrack = !trackRow || !GetHandle() || GetStyle() & LVS_SINGLESEL;
    return AllocDTTable() && canTrack && fRows->GetTarget().SetDataTrackRow(trackRow);
}

int32_t VListView::GetDataKeptRows() const {
    return fRows ? fRows->GetTarget().GetDataKeptRows() : 0;
}

// A quarter of them are guard rows, until the program sets another number.
bool VListView::SetDataKeptRows(int32_t rows) {
    constexpr int kShare = 4;
    const bool isChosen = GetDataGuardRows() != GetDataKeptRows() / kShare;
    if (!isChosen)
        SetDataGuardRows(0);
    return AllocDTTable() && fRows->GetTarget().SetDataKeptRows(rows) &&
           (isChosen || SetDataGuardRows(rows / kShare));
}

int32_t VListView::GetDataGuardRows() const {
    return fRows ? fRows->GetTarget().GetDataGuardRows() : 0;
}

bool VListView::SetDataGuardRows(int32_t rows) {
    return AllocDTTable() && fRows->GetTarget().SetDataGuardRows(rows);
}

bool VListView::SetDataAutoHeaders(bool on) {
    fHasAutoHeaders = on;
    return true;
}
