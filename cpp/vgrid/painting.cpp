#include "vbrush.h"
#include "vcanvas.h"
#include "vfont.h"
#include "vgrid/axis.h"
#include "vwindowevent.h"
#include "winuser.h"

class VGrid::Painter {
public:
    Painter(VGrid& grid, VCanvas& canvas)
        : fGrid(grid), fCanvas(canvas), fRows(*grid.fRows), fColumns(*grid.fColumns),
          fArea(canvas.GetClippingRectangle()) {}

    void PaintBackground();
    void PaintCells();

private:
    bool IsHeading(const Axis::Shown& row, const Axis::Shown& column) const {
        return fRows.IsHeader(row.index) || fColumns.IsHeader(column.index);
    }
    bool IsDrawnByProgram(const Axis::Shown& row, const Axis::Shown& column, bool isSelected);
    void PaintCell(const Axis::Shown& row, const Axis::Shown& column, bool isSelected);
    void PaintHeading(const Axis::Shown& row, const Axis::Shown& column);
    VColor GetTextColor(const VColor& usual) const;

    VGrid& fGrid;
    VCanvas& fCanvas;
    const Axis& fRows;
    const Axis& fColumns;
    const VRect fArea;

    const VFont fFont = fGrid.GetFont(true);
    const VBrush fBack{fGrid.GetBackColor(true)};
    const VColor fText = GetTextColor(fGrid.GetForeColor(true));
    const bool fHasFocus = fGrid.HasFocusInside();
    const VBrush fSelection{fHasFocus ? VColorValue::Highlight : VColorValue::QuietHighlight};
    const VColor fSelectedText = fHasFocus ? VColorValue::HighlightText : fText;
};

VColor VGrid::Painter::GetTextColor(const VColor& usual) const {
    return fGrid.GetEnabled() ? usual : VColorValue::GrayText;
}

// --- The background and the lines ---

void VGrid::Painter::PaintBackground() {
    const VRect client = fGrid.GetClientRectangle();
    fCanvas.FillRectangle(client, &fBack);
    const VBrush face(VColorValue::ButtonFace);
    for (const VRect& headings : {VRect(0, 0, client.width, fRows.GetHeaderSize()),
                                  VRect(0, 0, fColumns.GetHeaderSize(), client.height)})
        fCanvas.FillRectangle(headings, &face);

    const std::vector<Axis::Shown> rows = fRows.FindShown(fArea.y, fArea.y + fArea.height);
    const std::vector<Axis::Shown> columns = fColumns.FindShown(fArea.x, fArea.x + fArea.width);
    if (rows.empty() || columns.empty())
        return;
    // Pale lines would hardly be seen on a face of the same kind.
    const VColor back = fGrid.GetBackColor(true);
    const bool isOnFace = back.GetRGB() == VColor(VColorValue::ButtonFace).GetRGB();
    const VBrush line(isOnFace ? VColorValue::ButtonDarkShadow : VColorValue::ButtonLight);
    const int left = fColumns.GetHeaderSize(), top = fRows.GetHeaderSize();
    const int right = columns.back().place + columns.back().size;
    const int bottom = rows.back().place + rows.back().size;
    for (const Axis::Shown& row : rows)
        if (fRows.showsLines && !fRows.IsHeader(row.index))
            fCanvas.FillRectangle(VRect(left, row.place + row.size - 1, right - left, 1), &line);
    for (const Axis::Shown& column : columns)
        if (fColumns.showsLines && !fColumns.IsHeader(column.index))
            fCanvas.FillRectangle(VRect(column.place + column.size - 1, top, 1, bottom - top),
                                  &line);
}

bool VGrid::EraseBackgroundEvent(VGrid*, VPaintEventData* data) {
    Painter(*this, *data->canvas).PaintBackground();
    data->result = 1;
    return true;
}

// --- Cells ---

bool VGrid::PaintEvent(VGrid*, VPaintEventData* data) {
    Painter(*this, *data->canvas).PaintCells();
    return false;
}

void VGrid::Painter::PaintCells() {
    const Guard lives(fGrid);
    const bool isDrawnByProgram = fGrid.HasEventHandler(::DrawItemEvent);
    const std::vector<Axis::Shown> rows = fRows.FindShown(fArea.y, fArea.y + fArea.height);
    const std::vector<Axis::Shown> columns = fColumns.FindShown(fArea.x, fArea.x + fArea.width);
    fCanvas.SetFont(fFont);
    fCanvas.SetBackMode(TRANSPARENT);
    for (const Axis::Shown& column : columns)
        for (const Axis::Shown& row : rows) {
            const bool isSelected = fGrid.IsSelected(row.index, column.index);
            fCanvas.SetTextColor(fText);
            if (isDrawnByProgram) {
                const bool isDrawn = IsDrawnByProgram(row, column, isSelected);
                if (!lives)
                    return;
                if (isDrawn)
                    continue;
            }
            if (IsHeading(row, column))
                PaintHeading(row, column);
            else
                PaintCell(row, column, isSelected);
        }
}

// The program may have chosen anything for the last cell.
bool VGrid::Painter::IsDrawnByProgram(const Axis::Shown& row, const Axis::Shown& column,
                                      bool isSelected) {
    constexpr unsigned int kControlType = 5;  // none of the system's
    const bool isLit = isSelected && !IsHeading(row, column);
    fCanvas.SetFont(fFont);
    fCanvas.SetBackMode(TRANSPARENT);
    fCanvas.SetBrush(isLit ? fSelection : fBack);
    if (isLit)
        fCanvas.SetTextColor(fSelectedText);
    VDrawItemEventData data;
    data.controlType = kControlType;
    data.control = fGrid.GetHandle();
    data.controlID = fGrid.GetWindowID();
    data.itemID = row.index;
    data.itemData = column.index;
    data.action = ODA_DRAWENTIRE;
    data.state = isLit ? ODS_SELECTED : 0;
    data.rectangle = VRect(column.place, row.place, column.size, row.size);
    data.canvas = &fCanvas;
    return fGrid.CallEventHandler(::DrawItemEvent, &fGrid, &data);
}

// The last pixels of a cell belong to the lines, where there are some.
void VGrid::Painter::PaintCell(const Axis::Shown& row, const Axis::Shown& column, bool isSelected) {
    const VRect cell(column.place, row.place, column.size - fColumns.showsLines,
                     row.size - fRows.showsLines);
    const bool isCurrent = row.index == fRows.selected && column.index == fColumns.selected;
    const bool isEdited = isCurrent && fGrid.IsEditorVisible();
    const bool isLit = isSelected && !isEdited;
    fCanvas.FillRectangle(cell, isLit ? &fSelection : &fBack);
    const VString text = isEdited ? VString() : fGrid.GetText(row.index, column.index);
    if (text.GetEmpty())
        return;
    if (isLit)
        fCanvas.SetTextColor(fSelectedText);
    fCanvas.DrawText(VRect(cell.x + 5, cell.y + 1, cell.width - 5, cell.height - 2),
                     text.GetAnsiText(), -1, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
}

void VGrid::Painter::PaintHeading(const Axis::Shown& row, const Axis::Shown& column) {
    const VRect cell(column.place, row.place, column.size, row.size);
    const VBrush face(VColorValue::ButtonFace);
    fCanvas.FillRectangle(cell, &face);
    RECT edge = cell.GetRECT();
    ::DrawEdge(fCanvas.GetHandle(), &edge, BDR_SUNKENOUTER, BF_RIGHT | BF_BOTTOM);
    const bool isCorner = fRows.IsHeader(row.index) && fColumns.IsHeader(column.index);
    if (isCorner)
        return;
    const VString title = fRows.IsHeader(row.index) ? fGrid.GetColumnTitle(column.index)
                                                    : fGrid.GetRowTitle(row.index);
    fCanvas.SetTextColor(GetTextColor(VColorValue::SecondaryText));
    fCanvas.DrawText(VRect(cell.x + 1, cell.y + 1, cell.width - 3, cell.height - 3),
                     title.GetAnsiText(), -1, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_CENTER);
}

// --- What has to be painted again ---

void VGrid::InvalidateCell(uint32_t row, uint32_t column) {
    VRect cell = GetRectangle(row, column);
    if (fFullRowSelection)
        cell = VRect(0, cell.y, GetClientRectangle().width, cell.height);
    Invalidate(cell, true);
}

void VGrid::InvalidateSelection() {
    const VRect client = GetClientRectangle();
    const auto reach = [](const Axis& axis, int end) {
        const uint32_t first = std::min(axis.selected, axis.selectedEnd);
        const uint32_t last = std::max(axis.selected, axis.selectedEnd);
        const int from = std::clamp(axis.GetPlace(first), 0, end);
        const int to = last == kNone ? end : axis.GetPlace(last) + axis.GetSize(last);
        return VRange(from, std::clamp(to, from, end));
    };
    const VRange rows = reach(*fRows, client.height);
    const VRange columns =
        fFullRowSelection ? VRange(0, client.width) : reach(*fColumns, client.width);
    Invalidate(VRect(columns.min, rows.min, columns.GetDistance(), rows.GetDistance()), true);
}

bool VGrid::SelectiveInvalidate(uint32_t oldTop, uint32_t oldLeft, uint32_t oldEndRow,
                                uint32_t oldEndColumn) {
    const VRect client = GetClientRectangle();
    const bool isMovedDown = oldTop != GetTopRowNumber();
    const bool isMovedAside = oldLeft != GetLeftColumnNumber();
    if (isMovedDown || isMovedAside) {
        // The headings of what hasn't moved stay as they are.
        const int x = isMovedDown ? 0 : fColumns->GetHeaderSize();
        const int y = isMovedAside ? 0 : fRows->GetHeaderSize();
        Invalidate(VRect(x, y, client.width - x, client.height - y), true);
        return true;
    }
    for (const Axis::Shown& row : fRows->FindShown(0, client.height))
        for (const Axis::Shown& column : fColumns->FindShown(0, client.width))
            if (IsBetween(row.index, column.index, oldEndRow, oldEndColumn) !=
                IsSelected(row.index, column.index))
                InvalidateCell(row.index, column.index);
    return true;
}
