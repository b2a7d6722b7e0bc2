// Grids: tables of cells that scroll, with headings, and with an editor that opens in the cells.
//
//     VGrid prices;
//     prices.Create(this, VRect(10, 10, 400, 200));
//     prices.SetColumnCount(2);
//     prices.SetRowCount(100);
//     prices.SetColumnTitle(0, "Plant");
//     prices.SetText(0, 0, "Rose");
//
//     VGrid orders;  // of a query, which gets back what is typed
//     orders.Create(this, VRect(10, 220, 400, 200));
//     orders.SetDataColumns("Number Date Amount");
//     orders.SetDataKeptRows(200);  // at a time, of any number
//     orders.SetMultipleSelection(false);
//     orders.SetDataTrackRow(true);  // clicks take the query along
//     orders.SetDataSource(&query);
//     query.MoveFirst();  // from where on the rows are shown
//
// In a dialog's resource it is a window of the library, with any 16 digits behind that name, and
// its object takes that place as vdialog.h shows:
//
//     CONTROL "", kPrices, "VWindow0000000000000000", WS_TABSTOP | WS_VSCROLL, 8, 8, 160, 90
//
// Rows and columns are counted from 0, and kNone stands for none. As a count it stands for no end:
// such a grid scrolls on and on.
//
// One cell is the current one. It can be edited after Enter, F2 or a double click, until Escape
// gives up what was typed, or always in live edit mode. What was typed goes into the cell when
// another one becomes the current one, or by Enter. Escape in a cell that isn't edited gives up
// what was changed in the row of a data source. Where there is nothing to do for them, Enter and
// Escape choose the buttons of the dialog around the grid.
//
// Handlers of SelectEvent may give the cell's column an editor or a mask of its own:
//
//     VGridMaskedTextBox* box = orders.CreateMaskedTextBoxEditor();
//     box->SetAcceptLiterals(true);  // 12.5 and 3/14/1998 as people type them
//
//     bool OrderForm::CellChosen(VGrid*, VGridEventData* data) {
//         return box->SetInputMask(data->column == kDay ? "##/##/####" : "#####.##");
//     }
//
// Handlers of DrawItemEvent draw cells in their own way: the record's item is the row, and its data
// the column. The canvas has the colours that the cell would have as its brush and for texts; the
// last pixels at the right and at the bottom belong to the grid's lines. A handler that returns
// false leaves the cell to the grid, which takes the font and, unless the cell is selected, the
// colour for texts that the handler has set. Headings come to them as well, as the row above the
// top one and the column to the left of the leftmost one.
//
//     bool OrderForm::DrawAmount(VGrid* grid, VDrawItemEventData* cell) {
//         const auto row = static_cast<uint32_t>(cell->itemID);
//         const bool isTitle = row + 1 == grid->GetTopRowNumber();
//         const VDataValue value(grid->GetText(row, kAmount));
//         double amount;
//         if (cell->itemData != kAmount || isTitle || !value.GetDOUBLE(amount))
//             return false;
//         VString text;
//         text.Sprintf("%.2f", amount);
//         text = VMaskedTextBox::FormatNumber(text, "*.2,R0");  // as the person writes it
//         VRect room = cell->rectangle;
//         cell->canvas->FillRectangle(VRect(room.x, room.y, room.width - 1, room.height - 1));
//         room.width -= 6;
//         return cell->canvas->DrawText(room, text.GetAnsiText(), -1,
//                                       DT_RIGHT | DT_SINGLELINE | DT_VCENTER);
//     }
//
// In this way a column can store a key and show its name. Its cells are edited with a list that has
// both; `text` and `names` are std::unique_ptr members of the form, declared behind the grid:
//
//     text.reset(orders.GetEditor());  // for the other columns
//     names.reset(orders.CreateComboBoxEditor(false));
//     names->SetDataLookupColumns("Id Name");
//     names->SetDataLookupSource(&customers);
//     names->DataFetchLookupItems();  // unless customers opens later
//     orders.SetEventHandler(DrawItemEvent, this, &OrderForm::DrawCustomer);  // uses names
//
//     bool OrderForm::CellChosen(VGrid* grid, VGridEventData* data) {
//         return grid->SetEditor(data->column == kCustomer ? names.get() : text.get(), false);
//     }
//     bool OrderForm::DrawCustomer(VGrid* grid, VDrawItemEventData* cell) {
//         const auto row = static_cast<uint32_t>(cell->itemID);
//         if (cell->itemData != kCustomer || row + 1 == grid->GetTopRowNumber())
//             return false;
//         const VString key = grid->GetText(row, kCustomer);
//         int choice = names->GetCount();
//         while (--choice >= 0 && names->GetDataLookupValue(choice).GetCHAR() != key)
//             ;
//         const VRect& room = cell->rectangle;
//         cell->canvas->FillRectangle(VRect(room.x, room.y, room.width - 1, room.height - 1));
//         const VRect place(room.x + 5, room.y, room.width - 6, room.height - 1);
//         return cell->canvas->DrawText(place, names->GetText(choice).GetAnsiText(), -1,
//                                       DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
//     }
#pragma once

#include <memory>
#include <utility>

#include "vcombobox.h"
#include "vcontrol.h"
#include "vgriddata.h"
#include "vmaskedtextbox.h"

#pragma GCC visibility push(default)

class ItemRecords;
class VDataTargetTable;
class VGridComboBox;
class VGridMaskedTextBox;
class VGridTextBox;
enum class VDataAction : uint32_t;
struct ItemRecord;

// Of events that happen to a cell: SelectEvent when it becomes the current one; ClickEvent, whose
// cell is kNone beside all cells; DoubleClickEvent, where a handler that returns true keeps the
// cell from being edited; BeginLabelEditEvent and EndLabelEditEvent when its editor opens and
// closes; InsertItemEvent for the first text of a cell, and UpdateEvent for each, where row and
// column are those of the current cell. Handlers of UpdateEvent also hear of the texts that they
// set themselves: one that adds up a row sets the sum only if that differs from the cell's text.
struct VGridEventData : VEventData {
    uint32_t row = 0;
    uint32_t column = 0;
    VString text;
};

class VGrid : public VControl {
    VCLASS(VGrid, VControl)
public:
    static constexpr uint32_t kNone = UINT32_MAX;
    static constexpr uint32_t kOutside = UINT32_MAX - 15;  // what Retrieve finds beside all cells

    VGrid();
    ~VGrid() override;

    // --- Rows and columns ---

    // Rows that are cut off lose all that they had.
    uint32_t GetRowCount() const;
    bool SetRowCount(uint32_t count);
    uint32_t GetColumnCount() const;
    bool SetColumnCount(uint32_t count);
    // Insert a row before another one or, with kNone, at the end; and take one out.
    bool AddRow(uint32_t row = kNone);
    bool DeleteRow(uint32_t row);
    bool DeleteAllRows();

    // Whether each cell has its place in memory, which suits full tables; otherwise only those do
    // that were given something. A change deletes all cells.
    bool GetUseArray() const;
    bool SetUseArray(bool use);

    // In pixels; those of size 0 can't be seen. What is set for one row or column counts before the
    // default.
    int GetRowHeight(uint32_t row) const;
    bool SetRowHeight(uint32_t row, int height);
    int GetColumnWidth(uint32_t column) const;
    bool SetColumnWidth(uint32_t column, int width);
    int GetDefaultRowHeight() const;
    bool SetDefaultRowHeight(int height, bool repaint = true);
    int GetDefaultColumnWidth() const;
    bool SetDefaultColumnWidth(int width, bool repaint = true);

    // --- Headings: a row of column titles above the cells, and row titles to their left ---

    bool GetShowHorizontalHeader() const;
    bool SetShowHorizontalHeader(bool show, bool repaint = true);
    bool GetShowVerticalHeader() const;
    bool SetShowVerticalHeader(bool show, bool repaint = true);
    short GetHorizontalHeaderHeight() const;
    bool SetHorizontalHeaderHeight(short height);
    short GetVerticalHeaderWidth() const;
    bool SetVerticalHeaderWidth(short width);
    // Titles are numbers, where none was set. Rows of a data source are counted there. Its columns
    // have their names, and what is set instead stays for as long as the column.
    VString GetColumnTitle(uint32_t column) const;
    bool SetColumnTitle(uint32_t column, const VString& title, bool repaint = true);
    VString GetRowTitle(uint32_t row) const;
    bool SetRowTitle(uint32_t row, const VString& title, bool repaint = true);

    // --- Cells ---

    // While a cell is being edited, what stands in the editor.
    VString GetText(uint32_t row, uint32_t column) const;
    // A cell keeps its user data and whether it can be edited, also an empty one that is replaced.
    bool SetText(uint32_t row, uint32_t column, const VString& text, bool replaceEmpty = true,
                 bool repaint = true);
    void* GetUserData(uint32_t row, uint32_t column) const;
    bool SetUserData(uint32_t row, uint32_t column, void* data);
    // The first and the last row with a cell that isn't empty; kNone when there is none. The count
    // is that of all rows between them.
    bool GetNonEmptyRowRange(uint32_t& first, uint32_t& last) const;
    uint32_t GetNonEmptyRowCount() const;

    // --- Place ---

    // In the client area, also for cells that have been scrolled out of it.
    VRect GetRectangle(uint32_t row, uint32_t column) const;
    // What lies at a point of the client area. Headings are the row above the top one and the
    // column to the left of the leftmost one. False, with kOutside for what was missed, beside all
    // cells.
    bool Retrieve(const VPoint& point, uint32_t& row, uint32_t& column) const;

    uint32_t GetTopRowNumber() const;
    bool SetTopRowNumber(uint32_t row);
    uint32_t GetLeftColumnNumber() const;
    bool SetLeftColumnNumber(uint32_t column);
    // How many can be seen, with one that shows in part.
    uint32_t GetVisibleRowCount() const;
    uint32_t GetVisibleColumnCount() const;
    // Scroll as little as they need to.
    bool EnsureRowIsVisible(uint32_t row);
    bool EnsureColumnIsVisible(uint32_t column);
    // Whether the cells follow the thumb of a scroll bar while it is dragged.
    bool GetLiveScrollMode() const { return fLiveScrollMode; }
    bool SetLiveScrollMode(bool live);

    // --- Selection ---

    // The current cell, where a selection of several cells begins, and the cell where it ends. An
    // end of kNone selects all rows or columns from there on. The person moves the end by dragging,
    // and by clicks and arrow keys with Shift.
    uint32_t GetSelectedRowNumber() const;
    uint32_t GetSelectedColumnNumber() const;
    uint32_t GetSelectedEndRowNumber() const;
    uint32_t GetSelectedEndColumnNumber() const;
    // Make a cell the current and only selected one; the last one when there aren't so many. False
    // when the data source keeps the person in a row, whose values it refuses: the current cell
    // then stays, with its editor.
    bool SetSelected(uint32_t row, uint32_t column, bool repaint = true, bool ensureVisible = true);
    bool SetSelectedRowNumber(uint32_t row, bool repaint = true, bool ensureVisible = true);
    bool SetSelectedColumnNumber(uint32_t column, bool repaint = true, bool ensureVisible = true);
    // False where only one cell can be selected.
    bool SetSelectedEndRowNumber(uint32_t row, bool update = true);
    bool SetSelectedEndColumnNumber(uint32_t column, bool update = true);

    bool GetMultipleSelection() const { return fMultipleSelection; }
    bool SetMultipleSelection(bool multiple);
    bool GetFullRowSelection() const { return fFullRowSelection; }
    bool SetFullRowSelection(bool full);

    // --- Editing ---

    // A cell can be edited unless it, its column or the grid is read-only. The grid becomes what
    // its source is whenever that opens; columns stay as they were set.
    bool GetReadOnly() const { return fReadOnly; }
    bool SetReadOnly(bool readOnly);
    bool GetReadOnly(uint32_t column) const;
    bool SetReadOnly(uint32_t column, bool readOnly);
    bool GetReadOnly(uint32_t row, uint32_t column) const;
    bool SetReadOnly(uint32_t row, uint32_t column, bool readOnly);

    // Whether the current cell always has its editor open.
    bool GetLiveEditMode() const { return fLiveEditMode; }
    bool SetLiveEditMode(bool live);
    // Whether an edit is given up when the person goes to another control.
    bool GetCancelEdittingOnLostFocus() const { return fCancelsOnLostFocus; }
    bool SetCancelEdittingOnLostFocus(bool cancel);

    // A child window that is moved over the current cell, whose text it gets and gives. The grid
    // owns it, but the program may delete it earlier; it starts with a text box. A handler of the
    // old one may set another, too. The grid's own ones don't open where they would cut the text: a
    // text box of one line doesn't for several.
    VWindow* GetEditor() const { return fEditor; }
    bool SetEditor(VWindow* editor, bool deleteOld = true);
    // Make a text box, one with a mask, or a list to choose from; to it the program adds the
    // choices. Rows become as high as the list's field. Null when the window can't be made. Unless
    // it is installed, the editor belongs to the caller.
    VGridTextBox* CreateTextBoxEditor(bool install = true);
    VGridMaskedTextBox* CreateMaskedTextBoxEditor(bool install = true);
    VGridComboBox* CreateComboBoxEditor(bool install = true);
    // Open it on the current cell, if that can be edited, and close it. What was typed isn't
    // stored.
    bool ShowEditor();
    bool HideEditor();

    // --- What the person may do, and how it looks ---

    bool GetResizableRows() const;
    bool SetResizableRows(bool resizable);
    bool GetResizableColumns() const;
    bool SetResizableColumns(bool resizable);
    bool GetShowRowLines() const;
    bool SetShowRowLines(bool show);
    bool GetShowColumnLines() const;
    bool SetShowColumnLines(bool show);
    // Whether Tab goes from cell to cell, and only from the last one of a row to the next control.
    bool GetUseTabs() const { return fUseTabs; }
    bool SetUseTabs(bool use);

    // --- Data: rows of a source ---

    using VControl::GetDataSource;
    bool SetDataSource(VDataSource* source);
    // The source's columns that it shows, by name or number as in vdatatarget.h; none at first.
    using VControl::GetDataColumns;
    bool SetDataColumns(const VString& columns);
    // Whether the current cell's row and the source's are always the same. Only where one cell can
    // be selected. Without it the source comes along when a cell is edited.
    bool GetDataTrackRow() const;
    bool SetDataTrackRow(bool trackRow);
    // Of long results so many rows are kept, and so many more fetched when the person comes near to
    // an end of them: at most a third. 0 keeps all. The scroll bar stands for all rows, as far as
    // the source knows them; GetRowCount(true) has it count them.
    int32_t GetDataKeptRows() const;
    bool SetDataKeptRows(int32_t rows);
    int32_t GetDataGuardRows() const;
    bool SetDataGuardRows(int32_t rows);
    // The row of the grid that shows one of the source; kNone when that isn't kept.
    uint32_t FindDataRow(int32_t row) const;

    // --- For handlers and derived classes that do a part of its work themselves ---

    bool AllocDTTable();
    // What attaches the grid to its source; null until something of that is set. Texts that a
    // program puts into the current row are stored once the table knows of the change.
    VDataTargetTable* GetDataTargetTable() const;

    // For handlers of data events that show rows in their own way. Puts the source's current row,
    // which has that number, into the grid: before another one, or at the end.
    bool AddDataRow(int32_t row, uint32_t gridRow = kNone);
    // Shows what has happened to a row of the source.
    bool HandleRefreshRow(VDataAction action, int32_t row);
    // Numbers the source's rows anew, and tells the source which ones are kept.
    bool RenumberDataRows();
    bool UpdateExtents();

    // Fetches rows if the person has come near to an end of those that are kept. The grid does so
    // when it scrolls. Whether some came.
    bool doDataTargetScroll();

    // What is kept for a cell: the user data, or the grid's own record of it. Grids that show data
    // have records, and keep them. Changing that deletes all rows.
    void* GetRealUserData(uint32_t row, uint32_t column) const;
    bool SetRealUserData(uint32_t row, uint32_t column, void* data);
    bool IndirectUserData(bool records);

    // --- What derived classes may override ---

    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    unsigned long GetDialogCode(unsigned int key, long message) override;
    VRect GetRectangle(bool screen = false) const override;
    VString GetText() const override;
    bool SetText(const VString& text) override;
    void* GetUserData() const override;
    bool SetUserData(void* data) override;
    bool SetEnabled(bool enabled) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;
    void CopyWindowData(HWND from, HWND to) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;
    void BeginWindow() override;
    bool WantsDragMessage(unsigned long button) const override;

    // --- Handlers of its own events, which have their names, and of its editor's ---

    bool EraseBackgroundEvent(VGrid* source, VPaintEventData* data);
    bool PaintEvent(VGrid* source, VPaintEventData* data);
    bool GetCursorEvent(VGrid* source, VGetCursorEventData* data);
    bool MouseMoveEvent(VGrid* source, VMouseEventData* data);
    bool LeftButtonDownEvent(VGrid* source, VMouseEventData* data);
    bool LeftButtonUpEvent(VGrid* source, VMouseEventData* data);
    bool LeftButtonDoubleEvent(VGrid* source, VMouseEventData* data);
    bool RightButtonDownEvent(VGrid* source, VMouseEventData* data);
    bool ContextMenuEvent(VWindow* source, VContextMenuEventData* data);
    bool KeyDownEvent(VWindow* source, VKeyPressEventData* data);
    bool ScrollEvent(VGrid* source, VScrollBarEventData* data);
    bool ResizeEvent(VGrid* source, VResizeEventData* data);
    bool GotFocusEvent(VWindow* source, VEventData* data);
    bool LostFocusEvent(VWindow* source, VEventData* data);
    bool TextBoxKeyDownEvent(VWindow* source, VKeyPressEventData* data);
    bool TextBoxCharacterPressEvent(VWindow* source, VCharacterPressEventData* data);
    bool TextBoxLeftButtonUpEvent(VWindow* source, VMouseEventData* data);
    bool TextBoxChangeEvent(VWindow* source, VEventData* data);

    // --- What the handlers use ---

    // Has painted what looks different since the grid had that top row, that leftmost column and
    // that end of the selection.
    bool SelectiveInvalidate(uint32_t oldTop, uint32_t oldLeft, uint32_t oldEndRow,
                             uint32_t oldEndColumn);
    bool UpdateVerticalScrollbars();
    bool UpdateHorizontalScrollbars();
    // Scroll back if there is room behind the last row or column. False when all fit into the
    // window, or have no end.
    bool ResetRowGap();
    bool ResetColumnGap();
    // Whether an edge among the headings can be dragged larger or smaller at a point, and if so
    // whether that is a row's.
    bool IsSizing(const VPoint& point, bool* isRow = nullptr) const;
    // Set the width of a column and the height of a row, or of the headings for the one before the
    // first that is shown.
    bool ChangeVerticalHeaderSize(int oldSize, int newSize, uint32_t column);
    bool ChangeHorizontalHeaderSize(int oldSize, int newSize, uint32_t row);

private:
    class Axis;
    class EditorPlace;
    class Painter;
    class Rows;
    struct CellEdit;
    struct Sizing;

    // What decides where the cells lie and which ones are selected.
    struct View {
        uint32_t top, left, endRow, endColumn;
    };
    View GetView() const;
    void ShowChange(const View& before, bool update);
    void InvalidateCell(uint32_t row, uint32_t column);
    void InvalidateSelection();

    bool SetCount(Axis& axis, uint32_t count);
    bool ChangeSize(Axis& axis, int size, uint32_t index);
    void NoteSizes();
    ItemRecord* MakeRecord(uint32_t row, uint32_t column);
    void DeleteRecords(uint32_t row);
    bool FireCellEvent(VEventID event, uint32_t row, uint32_t column);

    bool SetFirst(Axis& axis, uint32_t index);
    bool ResetGap(Axis& axis);
    bool EnsureIsVisible(Axis& axis, uint32_t index);
    std::pair<int64_t, int64_t> FindThumb(const Axis& axis) const;
    bool UpdateScrollbar(const Axis& axis, VScrollDir direction);
    void ScrollBy(Axis& axis, int64_t distance);
    void ScrollToLastCell(Axis& axis);
    void ScrollToSelected();

    bool IsBetween(uint32_t row, uint32_t column, uint32_t endRow, uint32_t endColumn) const;
    bool IsSelected(uint32_t row, uint32_t column) const;
    bool SetEnd(uint32_t row, uint32_t column, uint32_t changed, bool update);
    bool MoveBy(Axis& axis, int64_t distance, bool extends);
    void ExtendTo(uint32_t row, uint32_t column);

    template <class Editor>
    Editor* MakeEditor(const VRect& place, VStyle style);
    template <class Editor>
    Editor* InstallEditor(Editor* editor);
    bool IsEditing() const { return !fReadOnly && (fLiveEditMode || fIsEditing); }
    bool IsEditorVisible() const;
    bool HasEdit() const;
    bool HasOpenList() const;
    bool HasFocusInside() const;
    VRect GetEditorRectangle() const;
    VGridMaskedTextBox* GetMaskedEditor() const;
    int GetCellType() const;
    VString GetEditorText() const;
    void SetEditorText(const VString& text);
    bool IsCut(const VString& text) const;
    VRange GetEditorSelection() const;
    void SelectEditorText(const VRange& characters);
    void NoteStoredText();
    bool BeginEdit();
    bool OpenEdit();
    void TellOfEditor(bool isOpening);
    void PlaceEditor();
    void RefreshEditor();
    void StoreEdit();
    bool GiveUpEdit();

    Axis* FindSizedEdge(const VPoint& point, uint32_t& index) const;
    void MoveSizedEdge(const VPoint& point);
    void SelectLine(uint32_t row, uint32_t column, bool isRow);
    bool PressCell(const VPoint& point, uint32_t row, uint32_t column);
    bool ExtendToCell(uint32_t row, uint32_t column);
    void PassToEditor(unsigned int message, VPoint point);
    void DragSelection(const VPoint& point);
    bool DragOn(VTimer* source, VEventData* data);

    VGridData fData;
    const std::unique_ptr<Axis> fRows;
    const std::unique_ptr<Axis> fColumns;
    const std::unique_ptr<ItemRecords> fRecords;  // in the place of user data, where rows are shown
    std::unique_ptr<Rows> fSource;
    VLink<VWindow> fEditor;
    std::unique_ptr<CellEdit> fEdit;  // of the current cell, also while that can't be seen
    const std::unique_ptr<EditorPlace> fPlace;
    std::unique_ptr<Sizing> fSizing;
    std::unique_ptr<VTimer> fDragTimer;

    bool fReadOnly = false;
    bool fLiveEditMode = false;
    bool fLiveScrollMode = false;
    bool fMultipleSelection = true;
    bool fFullRowSelection = false;
    bool fUseTabs = true;
    bool fCancelsOnLostFocus = false;
    bool fIsEditing = false;  // the editor follows the current cell
    bool fIsTellingOfBegin = false;
    bool fIsTellingOfEnd = false;
    bool fIsButtonDown = false;
    bool fIsSelecting = false;  // by dragging
};

// The grid's editors are controls like others that leave it the keys which move in it. Those for
// text have its usual menu, and not that of the grid.
class VGridTextBox : public VTextBox {
    VCLASS(VGridTextBox, VTextBox)
public:
    explicit VGridTextBox(VGrid* grid) : fGrid(grid) {}
    unsigned long GetDialogCode(unsigned int key, long message) override;
    bool ProcessMessage(const VMessage& message, long& result) override;

private:
    const VLink<VGrid> fGrid;
};

// Its cells have the text as it shows, with the mask's literals; but numbers whose mask has their
// separators are as databases write them, and so are dates and times in a data source. Those that
// don't fit the mask aren't edited, since that would cut them.
class VGridMaskedTextBox : public VMaskedTextBox {
    VCLASS(VGridMaskedTextBox, VMaskedTextBox)
public:
    explicit VGridMaskedTextBox(VGrid* grid) : fGrid(grid) {}
    unsigned long GetDialogCode(unsigned int key, long message) override;
    bool ProcessMessage(const VMessage& message, long& result) override;

private:
    friend class VGrid;

    VString GetCellText(int type) const;
    bool SetCellText(const VString& text, int type);

    const VLink<VGrid> fGrid;
};

// Its cells have the text of a choice; or what that stores, where choices come from a data source.
class VGridComboBox : public VComboBox {
    VCLASS(VGridComboBox, VComboBox)
public:
    explicit VGridComboBox(VGrid* grid) : fGrid(grid) {}
    unsigned long GetDialogCode(unsigned int key, long message) override;
    using VComboBox::GetText;
    VString GetText() const override;
    // Selects the choice for that text, or none.
    bool SetText(const VString& text) override;
    // Keep its own height.
    bool Move(const VRect& rectangle, bool repaint = true) override;
    bool Move(const VRect& rectangle, void*& moves) override;
    bool Move(const VPoint& corner, bool repaint = true) override;
    bool Move(const VPoint& corner, void*& moves) override;

private:
    const VLink<VGrid> fGrid;
};

#pragma GCC visibility pop
