#include "recordgrid.h"

#include <algorithm>

#include "localforms.h"
#include "vbrush.h"
#include "vcanvas.h"
#include "vdatatarget.h"
#include "vwindowevent.h"
#include "winuser.h"

RecordGrid::RecordGrid(VQuery& records, std::vector<Column> columns)
    : fRecords(records), fColumns(std::move(columns)),
      fWidest(std::ranges::find(fColumns, 0, &Column::Width) - fColumns.begin()) {}

// The grid would delete the one that it has.
RecordGrid::~RecordGrid() {
    SetEditor(nullptr, false);
}

void RecordGrid::Bind() {
    SetEventHandler(::ResizeEvent, this, &RecordGrid::Resized);
    SetEventHandler(::SelectEvent, this, &RecordGrid::CellChosen);
    SetEventHandler(::UpdateEvent, this, &RecordGrid::CellChanged);
    SetEventHandler(::ClickEvent, this, &RecordGrid::CellClicked);
    SetEventHandler(::DoubleClickEvent, this, &RecordGrid::CellClicked);
    SetEventHandler(::LeftButtonDownEvent, this, &RecordGrid::Pressed);
    SetEventHandler(::LeftButtonDoubleEvent, this, &RecordGrid::Pressed);
    SetEventHandler(::KeyDownEvent, this, &RecordGrid::KeyPressed);
    SetEventHandler(::DrawItemEvent, this, &RecordGrid::DrawCell);

    fText.reset(CreateTextBoxEditor(false));
    fDay.reset(CreateMaskedTextBoxEditor(false));
    TakeDays(*fDay);
    fNumber.reset(CreateMaskedTextBoxEditor(false));
    fNumber->ChangeStyle(ES_RIGHT, true, true);
    TakeAmounts(*fNumber);
    fChoices.reset(CreateComboBoxEditor(false));
    for (VWindow* editor :
         std::initializer_list<VWindow*>{fText.get(), fDay.get(), fNumber.get(), fChoices.get()}) {
        editor->SetEventHandler(::KeyDownEvent, this, &RecordGrid::KeyPressed);
        editor->SetEventHandler(::LostFocusEvent, this, &RecordGrid::FocusLeft);
    }
    SetEditor(fText.get());

    SetMultipleSelection(false);
    SetFullRowSelection(true);
    SetShowColumnLines(false);
    SetUseTabs(false);
    VString names;
    for (uint32_t i = 0; i < fColumns.size(); ++i) {
        names += VString(fColumns[i].Name) + " ";
        SetColumnWidth(i, fColumns[i].Width);
        SetReadOnly(i, fColumns[i].Content == Kind::Number || fColumns[i].Content == Kind::Tick);
    }
    SetDataColumns(names);
    SetDataTrackRow(true);
    SetDataSource(&fRecords);
}

// Where there is little room, the last columns are cut rather than the widest.
bool RecordGrid::Resized(VWindow*, VEventData*) {
    const int width = GetClientRectangle().width;
    fRest = width;
    for (uint32_t i = 0; i < fColumns.size(); ++i)
        fRest -= i == fWidest ? 0 : GetColumnWidth(i);
    fRest = std::max(fRest, width / 4);
    SetColumnWidth(fWidest, fRest);
    return false;
}

// A click may have sized a column. The one behind the widest gives or takes the room for that.
void RecordGrid::FitColumns() {
    constexpr int kLeastWidth = 40;
    const int change = GetColumnWidth(fWidest) - fRest;
    for (uint32_t i = 0; i < fColumns.size(); ++i) {
        const int width = GetColumnWidth(i) - (i == fWidest + 1 ? change : 0);
        SetColumnWidth(i, std::max(width, kLeastWidth));
    }
    Resized(nullptr, nullptr);
}

// --- Editing ---

VWindow* RecordGrid::PrepareEditor(Kind content) {
    switch (content) {
    case Kind::Choice: return fChoices.get();
    case Kind::Day: return fDay.get();
    case Kind::Count:
    case Kind::Amount:
        fNumber->SetInputMask(content == Kind::Count ? "####" : kAmountMask);
        return fNumber.get();
    default: return fText.get();
    }
}

bool RecordGrid::CellChosen(VGrid*, VGridEventData* data) {
    if (data->column < fColumns.size())
        SetEditor(PrepareEditor(fColumns[data->column].Content), false);
    return false;
}

// The other controls of the records show at once what was typed here.
bool RecordGrid::CellChanged(VGrid*, VGridEventData* data) {
    if (fRecords.GetEditMode() == VDSEditMode::None)
        return false;
    fRecords.DataRequest(VDataAction::None, VDataReason::None, false);
    CellStored(data->column);
    fRecords.DataAvailable(fRecords.GetCurrentRow(), VDataAction::Updated,
                           VDataReason::RowAvailable, false);
    return false;
}

void RecordGrid::ShowTyped() {
    if (fRecords.GetEditMode() == VDSEditMode::None)
        return;
    fRecords.DataRequest(VDataAction::None, VDataReason::None, false);
    fRecords.DataAvailable(fRecords.GetCurrentRow(), VDataAction::Updated,
                           VDataReason::RowAvailable, true);
}

void RecordGrid::Tick() {
    const uint32_t column = GetSelectedColumnNumber();
    if (!fRecords.Edit() && fRecords.GetEditMode() != VDSEditMode::Adding)
        return;
    const bool isTicked = fRecords[fColumns[column].Name].GetValue().GetSLONG();
    fRecords[fColumns[column].Name].SetValue(!isTicked);
    SetText(GetSelectedRowNumber(), column, isTicked ? "0" : "1");
}

static VString Show(const VString& text, RecordGrid::Kind content) {
    return content == RecordGrid::Kind::Day      ? ShowDay(text)
           : content == RecordGrid::Kind::Amount ? ShowAmount(text)
                                                 : text;
}

Table RecordGrid::Describe(std::shared_ptr<VQuery> records) const {
    Table table;
    for (uint32_t i = 0; i < fColumns.size(); ++i)
        table.Columns.push_back(
            {fColumns[i].Title, GetColumnWidth(i), fColumns[i].Content == Kind::Amount});
    table.RowCount = records->GetRowCount(true);
    table.ReadRow = [this, records](int row) {
        records->Move(row + 1, false, VDSMoveType::Absolute, false);
        std::vector<VString> texts;
        for (const Column& column : fColumns) {
            const VString text = Show((*records)[column.Name].GetValue().GetCHAR(), column.Content);
            texts.push_back(column.Content != Kind::Tick ? text : text == "1" ? "yes" : "");
        }
        return texts;
    };
    return table;
}

// --- Keys and clicks ---

bool RecordGrid::KeyPressed(VWindow*, VKeyPressEventData* data) {
    if (GetEditor()->GetVisible()) {
        if (data->key == VK_TAB)
            return EditNext(data->shiftFlags & kShiftDown ? -1 : 1);
        const bool isEnd = data->key == VK_RETURN && !fChoices->GetDroppedDown();
        if (!isEnd && data->key != VK_INSERT)
            return false;
        EndEdit();
        return isEnd || CallEventHandler(::KeyDownEvent, this, data);  // which adds the next record
    }
    const uint32_t column = GetSelectedColumnNumber();
    const bool ticks =
        data->key == VK_SPACE && column < fColumns.size() && fColumns[column].Content == Kind::Tick;
    if (ticks)
        Tick();
    return ticks;
}

void RecordGrid::EndEdit() {
    const uint32_t row = GetSelectedRowNumber(), column = GetSelectedColumnNumber();
    const VString text = GetText(row, column);  // of the editor
    SetLiveEditMode(false);
    if (GetText(row, column) != text)
        SetText(row, column, text);
}

// An edit ends when another control of the window gets the focus. Message boxes only interrupt it.
bool RecordGrid::FocusLeft(VWindow*, VFocusEventData* data) {
    const VWindow* frame = this;
    while (frame->GetParent())
        frame = frame->GetParent();
    const HWND next = data->otherHandle;
    if (::IsChild(frame->GetHandle(), next) && next != GetHandle() && !::IsChild(GetHandle(), next))
        EndEdit();
    return false;
}

// From the last cell of a row on to the next row, and from the last row on to the next control.
bool RecordGrid::EditNext(int step) {
    const int64_t columns = GetColumnCount();
    int64_t cell = GetSelectedRowNumber() * columns + GetSelectedColumnNumber();
    do
        cell += step;
    while (cell >= 0 && GetReadOnly(static_cast<uint32_t>(cell % columns)));
    const bool isThere = cell >= 0 && cell < GetRowCount() * columns;
    if (isThere)
        SetSelected(static_cast<uint32_t>(cell / columns), static_cast<uint32_t>(cell % columns));
    else
        EndEdit();
    return isThere;
}

bool RecordGrid::Pressed(VGrid*, VMouseEventData* data) {
    const VPoint point(data->x, data->y);
    uint32_t row, column;
    if (IsSizing(point) || !Retrieve(point, row, column) || row + 1 != GetTopRowNumber())
        return false;
    if (GetEditor()->GetVisible())
        EndEdit();
    HeadingPressed(column);
    return true;
}

bool RecordGrid::CellClicked(VGrid*, VGridEventData* data) {
    FitColumns();
    if (data->row == GetSelectedRowNumber() && data->column < fColumns.size() &&
        fColumns[data->column].Content == Kind::Tick)
        Tick();
    return false;
}

// --- Looks ---

VColor RecordGrid::GetTextColor(uint32_t) const {
    return GetForeColor(true);
}

void RecordGrid::ShowOrder(uint32_t column, bool isDescending) {
    fOrderColumn = column;
    fIsDescending = isDescending;
    Invalidate(VRect(0, 0, GetClientRectangle().width, GetHorizontalHeaderHeight()));
}

static bool IsAtRight(RecordGrid::Kind content) {
    return content == RecordGrid::Kind::Amount || content == RecordGrid::Kind::Count;
}

static VRect GetTextPlace(const VRect& cell) {
    constexpr int kIndent = 5;
    return {cell.x + kIndent, cell.y + 1, cell.width - 2 * kIndent, cell.height - 3};
}

bool RecordGrid::DrawCell(VGrid*, VDrawItemEventData* data) {
    const auto row = static_cast<uint32_t>(data->itemID);
    const auto column = static_cast<uint32_t>(data->itemData);
    const VRect& cell = data->rectangle;
    VCanvas& canvas = *data->canvas;
    if (row + 1 == GetTopRowNumber()) {
        DrawHeading(canvas, cell, column);
        return true;
    }
    const bool isCurrent = row == GetSelectedRowNumber() && column == GetSelectedColumnNumber();
    if (isCurrent && GetEditor()->GetVisible())
        return false;
    canvas.FillRectangle(VRect(cell.x, cell.y, cell.width, cell.height - 1));
    const Kind content = fColumns[column].Content;
    const VString text = GetText(row, column);
    if (content == Kind::Tick) {
        constexpr int kBox = 13;
        RECT box = VRect(cell.x + 5, cell.y + (cell.height - 1 - kBox) / 2, kBox, kBox).GetRECT();
        ::DrawFrameControl(canvas.GetHandle(), &box, DFC_BUTTON,
                           DFCS_BUTTONCHECK | (text == "1" ? DFCS_CHECKED : 0));
    } else {
        if (!(data->state & ODS_SELECTED))
            canvas.SetTextColor(GetTextColor(row));
        canvas.DrawText(GetTextPlace(cell), Show(text, content).GetAnsiText(), -1,
                        DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS |
                            (IsAtRight(content) ? DT_RIGHT : DT_LEFT));
    }
    if (isCurrent && GetFocus())
        canvas.DrawFocusRectangle(VRect(cell.x + 1, cell.y + 1, cell.width - 2, cell.height - 3));
    return true;
}

// An arrow tells by which column the records are sorted.
void RecordGrid::DrawHeading(VCanvas& canvas, const VRect& place, uint32_t column) const {
    const VBrush face(VColorValue::ButtonFace), line(VColorValue::FieldFrame);
    canvas.FillRectangle(place, &face);
    canvas.FillRectangle(VRect(place.x, place.y + place.height - 1, place.width, 1), &line);
    canvas.FillRectangle(VRect(place.x + place.width - 1, place.y + 5, 1, place.height - 10),
                         &line);
    canvas.SetTextColor(VColorValue::SecondaryText);
    const Column& shown = fColumns[column];
    canvas.DrawText(GetTextPlace(place), shown.Title, -1,
                    DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS |
                        (IsAtRight(shown.Content) ? DT_RIGHT : DT_LEFT));
    if (column != fOrderColumn)
        return;
    constexpr int kArrow = 12;
    const int left = IsAtRight(shown.Content) ? place.x + 3 : place.x + place.width - 18;
    RECT arrow = VRect(left, place.y + (place.height - kArrow) / 2, kArrow, kArrow).GetRECT();
    ::DrawFrameControl(canvas.GetHandle(), &arrow, DFC_SCROLL,
                       DFCS_FLAT | (fIsDescending ? DFCS_SCROLLDOWN : DFCS_SCROLLUP));
}
