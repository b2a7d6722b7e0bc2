#include "vcolor.h"
#include "vcontrol/fields.h"
#include "vcontrol/itemrecords.h"
#include "vgrid/axis.h"
#include "vgrid/celledit.h"
#include "vgrid/data.h"
#include "vgrid/sizing.h"
#include "vtimer.h"
#include "vwindowevent.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {GetCursorEvent, &VGrid::GetCursorEvent},
        {KeyDownEvent, &VGrid::KeyDownEvent},
        {MouseMoveEvent, &VGrid::MouseMoveEvent},
        {LeftButtonUpEvent, &VGrid::LeftButtonUpEvent},
        {LeftButtonDownEvent, &VGrid::LeftButtonDownEvent},
        {LeftButtonDoubleEvent, &VGrid::LeftButtonDoubleEvent},
        {RightButtonDownEvent, &VGrid::RightButtonDownEvent},
        {ContextMenuEvent, &VGrid::ContextMenuEvent},
        {EraseBackgroundEvent, &VGrid::EraseBackgroundEvent},
        {PaintEvent, &VGrid::PaintEvent},
        {ScrollEvent, &VGrid::ScrollEvent},
        {ResizeEvent, &VGrid::ResizeEvent},
        {GotFocusEvent, &VGrid::GotFocusEvent},
        {LostFocusEvent, &VGrid::LostFocusEvent},
        {},
    };
    return handlers;
}

VGrid::VGrid()
    : fRows(std::make_unique<Axis>(*this, VScrollDir::Vertical, fData.GetRows(), 26, true)),
      fColumns(
          std::make_unique<Axis>(*this, VScrollDir::Horizontal, fData.GetColumns(), 75, false)),
      fRecords(std::make_unique<ItemRecords>()), fPlace(std::make_unique<EditorPlace>(*this)) {
    SetBackColor(VColorValue::Window);
    SetForeColor(VColorValue::WindowText);
    SetEventHandlerList(GetDefaultHandlers());
}

VGrid::~VGrid() {
    EndEdit();
    VWindow* const editor = std::exchange(fEditor, nullptr);
    delete editor;
}

// --- The window ---

VStyle VGrid::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE | WS_VSCROLL | WS_HSCROLL | WS_GROUP | WS_TABSTOP;
}

VStyle VGrid::GetDefaultExtendedStyle() const {
    return VControl::GetDefaultExtendedStyle() | GetFieldEdge();
}

unsigned long VGrid::GetDialogCode(unsigned int, long) {
    return DLGC_WANTARROWS | DLGC_WANTALLKEYS | DLGC_WANTCHARS | (fUseTabs ? DLGC_WANTTAB : 0);
}

bool VGrid::MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                       const VRect& rectangle, VStyle style, VStyle extendedStyle, void* data) {
    const Guard self(*this);
    const bool isMade = VControl::MakeWindow(parent, id, className, text, rectangle,
                                             style & ~WS_VISIBLE, extendedStyle, data);
    if (isMade && self && style & WS_VISIBLE)
        SetVisible(true);
    return isMade;
}

void VGrid::BeginWindow() {
    const Guard self(*this);
    VControl::BeginWindow();
    if (!self)
        return;
    const bool isNew = !fEditor || !fEditor->GetHandle();  // it has ended with the last window
    if (isNew) {
        fEdit.reset();
        fIsEditing = false;
    }
    if (!fEditor)
        CreateTextBoxEditor(true);
    else if (isNew)
        fEditor->Create(this, GetEditorRectangle(), nullptr, fEditor->GetStyle() & ~WS_VISIBLE,
                        fEditor->GetExtendedStyle());
    if (self)
        NoteSizes();
    if (self && isNew)
        RefreshEditor();
}

bool VGrid::CloneWindow(VStyle style, VStyle extendedStyle, void* data) {
    const Guard self(*this);
    const bool isCloned = VControl::CloneWindow(style, extendedStyle, data);
    if (self && GetHandle()) {
        UpdateHorizontalScrollbars();
        UpdateVerticalScrollbars();
        PlaceEditor();
    }
    return isCloned;
}

// The editor would end with the old window.
void VGrid::CopyWindowData(HWND from, HWND to) {
    VControl::CopyWindowData(from, to);
    if (fEditor && ::GetParent(fEditor->GetHandle()) == from)
        ::SetParent(fEditor->GetHandle(), to);
}

// Whoever is editing a cell goes on when the grid is enabled again.
bool VGrid::SetEnabled(bool enabled) {
    const Guard self(*this);
    if (fEdit)
        fEdit->keepsFocus = true;
    const bool isSet = VControl::SetEnabled(enabled);
    if (self && fEditor)
        fEditor->SetEnabled(enabled);  // it would go on taking keys
    if (self && fEdit)
        fEdit->keepsFocus = false;
    if (self)
        Invalidate(true);
    return isSet;
}

VRect VGrid::GetRectangle(bool screen) const {
    return VControl::GetRectangle(screen);
}

VString VGrid::GetText() const {
    return VControl::GetText();
}

bool VGrid::SetText(const VString& text) {
    return VControl::SetText(text);
}

void* VGrid::GetUserData() const {
    return VControl::GetUserData();
}

bool VGrid::SetUserData(void* data) {
    return VControl::SetUserData(data);
}

// --- Rows and columns ---

uint32_t VGrid::GetRowCount() const {
    return fRows->count;
}

uint32_t VGrid::GetColumnCount() const {
    return fColumns->count;
}

// Rows that are cut off don't come back with what they had.
bool VGrid::SetRowCount(uint32_t count) {
    for (int32_t last = 0; (last = fData.GetMaximumRowNumber()) != -1 && uint32_t(last) >= count;) {
        DeleteRecords(last);
        fData.DeleteRow(last);
    }
    fData.SetMaximumRowNumber(static_cast<int32_t>(count - 1));
    return SetCount(*fRows, count);
}

bool VGrid::SetColumnCount(uint32_t count) {
    fData.SetMaximumColumnNumber(static_cast<int32_t>(count - 1));
    return SetCount(*fColumns, count);
}

bool VGrid::SetCount(Axis& axis, uint32_t count) {
    if (count == kNone && GetUseArray())
        count = 0;  // the table has an end
    if (count == axis.count)
        return true;
    const Guard self(*this);
    if (axis.selected != kNone && axis.selected >= count)
        HideEditor();  // what was being typed goes with its cell
    if (!self)
        return true;
    axis.count = count;
    axis.selectedEnd = axis.Limit(axis.selectedEnd);
    NoteSizes();
    if (!self)
        return true;
    if (count == 0) {
        axis.Select(0);
        HideEditor();
    } else if (axis.selected != kNone && axis.selected >= count) {
        SetSelected(fRows->selected, fColumns->selected);
        if (self)  // the source may have refused to leave its row
            axis.selected = axis.Limit(axis.selected);
    }
    return true;
}

// To be called whenever more or less fits into the window than before.
void VGrid::NoteSizes() {
    for (Axis* axis : {fRows.get(), fColumns.get()})
        axis->lines.first = std::min(axis->lines.first, axis->GetLastFirst());
    Invalidate(true);
    UpdateHorizontalScrollbars();
    UpdateVerticalScrollbars();
    PlaceEditor();
}

bool VGrid::GetUseArray() const {
    return fData.GetUseArray();
}

bool VGrid::SetUseArray(bool use) {
    if (use == GetUseArray())
        return true;
    const uint32_t rows = GetRowCount(), columns = GetColumnCount();
    DeleteAllRows();
    fData.SetUseArray(use);
    const Guard self(*this);
    SetColumnCount(columns);
    return !self || SetRowCount(rows);
}

// What is being typed belongs to the row where it is now.
bool VGrid::AddRow(uint32_t row) {
    const Guard self(*this);
    StoreEdit();
    if (!self)
        return true;
    if (row != kNone)
        fData.AddRow(row);
    if (fRows->IsBounded())
        SetRowCount(GetRowCount() + 1);
    else
        Invalidate(true);
    if (self)
        RefreshEditor();
    return true;
}

bool VGrid::DeleteRow(uint32_t row) {
    if (!fRows->Has(row))
        return false;
    const Guard self(*this);
    if (row == fRows->selected)
        HideEditor();
    else
        StoreEdit();
    if (!self)
        return true;
    DeleteRecords(row);
    fData.DeleteRow(row);
    if (fRows->IsBounded())
        SetRowCount(GetRowCount() - 1);
    else
        Invalidate(true);
    if (self)
        RefreshEditor();
    return true;
}

bool VGrid::DeleteAllRows() {
    const Guard self(*this);
    HideEditor();
    if (!self)
        return true;
    fData.DeleteAllRows();
    fRecords->DeleteAll();
    return SetCount(*fRows, 0);
}

int VGrid::GetRowHeight(uint32_t row) const {
    return fData.GetRowHeight(row);
}

bool VGrid::SetRowHeight(uint32_t row, int height) {
    fData.SetRowHeight(row, std::max(height, 0));
    NoteSizes();
    return true;
}

int VGrid::GetColumnWidth(uint32_t column) const {
    return fData.GetColumnWidth(column);
}

bool VGrid::SetColumnWidth(uint32_t column, int width) {
    fData.SetColumnWidth(column, std::max(width, 0));
    NoteSizes();
    return true;
}

int VGrid::GetDefaultRowHeight() const {
    return fData.GetDefaultRowHeight();
}

bool VGrid::SetDefaultRowHeight(int height, bool repaint) {
    fData.SetDefaultRowHeight(height);
    NoteSizes();
    return !repaint || !GetHandle() || Update();
}

int VGrid::GetDefaultColumnWidth() const {
    return fData.GetDefaultColumnWidth();
}

bool VGrid::SetDefaultColumnWidth(int width, bool repaint) {
    fData.SetDefaultColumnWidth(width);
    NoteSizes();
    return !repaint || !GetHandle() || Update();
}

// --- Headings ---

bool VGrid::GetShowHorizontalHeader() const {
    return fRows->showsHeader;
}

bool VGrid::SetShowHorizontalHeader(bool show, bool) {
    if (std::exchange(fRows->showsHeader, show) != show)
        NoteSizes();
    return true;
}

bool VGrid::GetShowVerticalHeader() const {
    return fColumns->showsHeader;
}

bool VGrid::SetShowVerticalHeader(bool show, bool) {
    if (std::exchange(fColumns->showsHeader, show) != show)
        NoteSizes();
    return true;
}

short VGrid::GetHorizontalHeaderHeight() const {
    return fRows->headerSize;
}

bool VGrid::SetHorizontalHeaderHeight(short height) {
    return ChangeHorizontalHeaderSize(fRows->headerSize, height, GetTopRowNumber() - 1);
}

short VGrid::GetVerticalHeaderWidth() const {
    return fColumns->headerSize;
}

bool VGrid::SetVerticalHeaderWidth(short width) {
    return ChangeVerticalHeaderSize(fColumns->headerSize, width, GetLeftColumnNumber() - 1);
}

bool VGrid::ChangeVerticalHeaderSize(int, int newSize, uint32_t column) {
    return ChangeSize(*fColumns, newSize, column);
}

bool VGrid::ChangeHorizontalHeaderSize(int, int newSize, uint32_t row) {
    return ChangeSize(*fRows, newSize, row);
}

bool VGrid::ChangeSize(Axis& axis, int size, uint32_t index) {
    size = std::max(size, 0);
    if (axis.IsHeader(index))
        axis.headerSize = static_cast<short>(std::min<int>(size, INT16_MAX));
    else
        axis.lines.SetSize(index, size);
    NoteSizes();
    return true;
}

VString VGrid::GetColumnTitle(uint32_t column) const {
    const VString name = fSource ? fSource->GetColumnName(column) : VString();
    const bool isNamed = !name.GetNull() && !fData.GetColumns().HasTitle(column);
    return isNamed ? name : fData.GetColumnTitle(column);
}

bool VGrid::SetColumnTitle(uint32_t column, const VString& title, bool repaint) {
    fData.SetColumnTitle(column, title);
    if (repaint && fRows->showsHeader && fColumns->IsVisible(column))
        Invalidate(
            VRect(fColumns->GetPlace(column), 0, fColumns->GetSize(column), fRows->headerSize));
    return true;
}

VString VGrid::GetRowTitle(uint32_t row) const {
    if (!fSource || fData.GetRows().HasTitle(row))
        return fData.GetRowTitle(row);
    VString number;
    number.Sprintf("%u", fSource->GetNumber(row));
    return number;
}

bool VGrid::SetRowTitle(uint32_t row, const VString& title, bool repaint) {
    fData.SetRowTitle(row, title);
    if (repaint && fColumns->showsHeader && fRows->IsVisible(row))
        Invalidate(VRect(0, fRows->GetPlace(row), fColumns->headerSize, fRows->GetSize(row)));
    return true;
}

// --- Cells ---

VString VGrid::GetText(uint32_t row, uint32_t column) const {
    const bool isCurrent = row == fRows->selected && column == fColumns->selected;
    return isCurrent && HasEdit() ? GetEditorText() : fData.GetText(row, column);
}

bool VGrid::SetText(uint32_t row, uint32_t column, const VString& text, bool, bool repaint) {
    const bool wasEmpty = fData.GetValue(row, column).GetEmpty();
    if (!fData.SetText(row, column, text))
        return false;
    if (GetUseArray() && GetRowCount() <= row)
        SetCount(*fRows, fData.GetMaximumRowNumber() + 1);
    const Guard self(*this);
    if (row == fRows->selected && column == fColumns->selected && fEdit)
        SetEditorText(text);
    if (self && repaint)
        InvalidateCell(row, column);
    VGridEventData data;
    data.row = row;
    data.column = column;
    data.text = text;
    if (self && wasEmpty)
        CallEventHandler(InsertItemEvent, this, &data);
    if (!self)
        return true;
    data.row = fRows->selected;
    data.column = fColumns->selected;
    CallEventHandler(UpdateEvent, this, &data);
    return true;
}

bool VGrid::GetNonEmptyRowRange(uint32_t& first, uint32_t& last) const {
    first = last = kNone;
    const auto note = [&](uint32_t row) {
        const int32_t end = fData.GetMaximumColumnNumber();
        int32_t column = std::max(fData.GetMinimumColumnNumber(), 0);
        while (column <= end && fData.GetValue(row, column).GetEmpty())
            ++column;
        if (column > end)
            return;
        first = std::min(first, row);
        last = row;
    };
    for (int32_t row = 0; GetUseArray() && row <= fData.GetMaximumRowNumber(); ++row)
        note(row);
    for (const VGridDataRow* row = fData.GetRow(fData.GetMinimumRowNumber()); row;
         row = row->GetNextRow())
        note(row->GetRowNumber());
    return true;
}

uint32_t VGrid::GetNonEmptyRowCount() const {
    uint32_t first, last;
    GetNonEmptyRowRange(first, last);
    return first == kNone ? 0 : last - first + 1;
}

// --- User data ---

void* VGrid::GetRealUserData(uint32_t row, uint32_t column) const {
    return fData.GetUserData(row, column);
}

bool VGrid::SetRealUserData(uint32_t row, uint32_t column, void* data) {
    return fData.SetUserData(row, column, data);
}

bool VGrid::IndirectUserData(bool records) {
    if (records == fRecords->areKept)
        return true;
    if (fSource)
        return false;
    const Guard self(*this);
    DeleteAllRows();
    if (self)
        fRecords->areKept = records;
    return true;
}

void* VGrid::GetUserData(uint32_t row, uint32_t column) const {
    return fRecords->GetUserData(GetRealUserData(row, column));
}

bool VGrid::SetUserData(uint32_t row, uint32_t column, void* data) {
    if (!fRecords->areKept)
        return SetRealUserData(row, column, data);
    ItemRecord* record = MakeRecord(row, column);
    if (record)
        record->userData = data;
    return record;
}

ItemRecord* VGrid::MakeRecord(uint32_t row, uint32_t column) {
    if (!fRows->Has(row))
        return nullptr;
    if (void* record = GetRealUserData(row, column))
        return static_cast<ItemRecord*>(record);
    ItemRecord* made = fRecords->Add();
    if (SetRealUserData(row, column, made))
        return made;
    fRecords->Delete(made);
    return nullptr;
}

void VGrid::DeleteRecords(uint32_t row) {
    const int32_t end = fData.GetMaximumColumnNumber();
    for (int32_t column = std::max(fData.GetMinimumColumnNumber(), 0);
         fRecords->areKept && column <= end; ++column)
        fRecords->Delete(static_cast<ItemRecord*>(GetRealUserData(row, column)));
}

// --- What the person may do, and how it looks ---

bool VGrid::SetLiveScrollMode(bool live) {
    fLiveScrollMode = live;
    return true;
}

bool VGrid::SetMultipleSelection(bool multiple) {
    fMultipleSelection = multiple;
    Invalidate(true);
    return true;
}

bool VGrid::SetFullRowSelection(bool full) {
    fFullRowSelection = full;
    Invalidate(true);
    return true;
}

bool VGrid::SetUseTabs(bool use) {
    fUseTabs = use;
    return true;
}

bool VGrid::GetResizableRows() const {
    return fRows->isResizable;
}

bool VGrid::SetResizableRows(bool resizable) {
    fRows->isResizable = resizable;
    return true;
}

bool VGrid::GetResizableColumns() const {
    return fColumns->isResizable;
}

bool VGrid::SetResizableColumns(bool resizable) {
    fColumns->isResizable = resizable;
    return true;
}

bool VGrid::GetShowRowLines() const {
    return fRows->showsLines;
}

bool VGrid::SetShowRowLines(bool show) {
    fRows->showsLines = show;
    Invalidate(true);
    return true;
}

bool VGrid::GetShowColumnLines() const {
    return fColumns->showsLines;
}

bool VGrid::SetShowColumnLines(bool show) {
    fColumns->showsLines = show;
    Invalidate(true);
    return true;
}
