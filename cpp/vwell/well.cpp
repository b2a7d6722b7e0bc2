#include "vwell.h"

#include <algorithm>

#include "vbrush.h"
#include "vcanvas.h"
#include "vwindowevent.h"
#include "winuser.h"

static const VEventHandlerList* GetDefaultHandlers() {
    static const VEventHandlerList handlers[] = {
        {PaintEvent, &VWell::PaintHandler},
        {MouseMoveEvent, &VWell::MouseMoveEventHandler},
        {LeftButtonDownEvent, &VWell::LeftButtonDownEventHandler},
        {KeyDownEvent, &VWell::KeyDownEventHandler},
        {CharacterPressEvent, &VWell::CharacterPressEventHandler},
        {PositionChangedEvent, &VWell::PositionChangedEventHandler},
        {GotFocusEvent, &VWell::FocusEventHandler},
        {LostFocusEvent, &VWell::FocusEventHandler},
        {},
    };
    return handlers;
}

VWell::VWell(unsigned int columns, unsigned int rows) : fColumnCount(columns), fRowCount(rows) {
    SetEvents();
}

void VWell::SetEvents() {
    SetEventHandlerList(GetDefaultHandlers());
}

VStyle VWell::GetDefaultStyle() const {
    return WS_CHILD | WS_VISIBLE;
}

unsigned long VWell::GetDialogCode(unsigned int, long) {
    return DLGC_WANTARROWS | DLGC_WANTCHARS;
}

bool VWell::SetTrackMouse(bool track) {
    fTrackMouse = track;
    return true;
}

// --- Cells ---

bool VWell::SetColumnCount(unsigned int count) {
    fColumnCount = std::max(count, 1u);
    return AdaptToSize();
}

bool VWell::SetRowCount(unsigned int count) {
    fRowCount = std::max(count, 1u);
    return AdaptToSize();
}

bool VWell::AdaptToSize() {
    if (!IsCell(fSelected))
        fSelected = 0;
    Invalidate(true);
    return true;
}

constexpr int kFrame = 6;  // around a cell's contents, and once more around all cells

int VWell::CalculateIdealWidth(int cellSize) const {
    return (cellSize + kFrame) * static_cast<int>(fColumnCount) + kFrame;
}

int VWell::CalculateIdealHeight(int cellSize) const {
    return (cellSize + kFrame) * static_cast<int>(fRowCount) + kFrame;
}

VRect VWell::GetCellRectangle(unsigned int index) const {
    VRect area = GetClientRectangle();
    area = VRect(2, 2, area.width - kFrame, area.height - kFrame);
    auto divide = [](int length, int64_t part, int64_t count) {
        return static_cast<int>(length * part / count);
    };
    const unsigned int column = index % fColumnCount, row = index / fColumnCount;
    const int left = divide(area.width, column, fColumnCount);
    const int top = divide(area.height, row, fRowCount);
    return {area.x + left, area.y + top, divide(area.width, column + 1, fColumnCount) - left,
            divide(area.height, row + 1, fRowCount) - top};
}

void VWell::InvalidateCell(unsigned int index) {
    VRect area = GetCellRectangle(index);
    area.Translate({1, 1});
    Invalidate(area, true);
}

VPoint VWell::GetSelected() const {
    return fColumnCount ? VPoint(static_cast<int>(fSelected % fColumnCount),
                                 static_cast<int>(fSelected / fColumnCount))
                        : VPoint();
}

bool VWell::SetSelected(const VPoint& cell, bool redraw) {
    if (cell.x < 0 || cell.y < 0 || cell.x >= static_cast<int>(fColumnCount) ||
        cell.y >= static_cast<int>(fRowCount))
        return false;
    const unsigned int before = fSelected;
    fSelected = fColumnCount * cell.y + cell.x;
    if (fSelected == before)
        return true;
    const Guard self(*this);
    CallEventHandler(SelectEvent, this);
    if (self && redraw && GetHandle()) {
        InvalidateCell(fSelected);
        if (IsCell(before))
            InvalidateCell(before);
    }
    return true;
}

// --- Painting ---

bool VWell::PaintHandler(VWell*, VPaintEventData* data) {
    HBRUSH brush = nullptr;
    SelectControlColors(data->canvas->GetHandle(), &brush, true, true, nullptr, nullptr, false);
    const VBrush background(brush, false);
    data->canvas->FillRectangle(GetClientRectangle(), &background);
    const Guard self(*this);
    for (unsigned int i = 0; self && IsCell(i); i++)
        DrawCell(*data->canvas, i);
    return true;
}

void VWell::DrawCell(VCanvas& canvas, unsigned int index) {
    const VRect cell = GetCellRectangle(index);
    if (index == fSelected) {
        const VBrush brush(GetFocus() ? VColorValue::Highlight : VColorValue::ButtonShadow);
        canvas.FrameRectangle({cell.x + 1, cell.y + 1, cell.width, cell.height}, &brush);
        canvas.FrameRectangle({cell.x + 2, cell.y + 2, cell.width - 2, cell.height - 2}, &brush);
    } else {
        RECT edge = VRect(cell.x + 3, cell.y + 3, cell.width - 4, cell.height - 4).GetRECT();
        ::DrawEdge(canvas.GetHandle(), &edge, BDR_SUNKENOUTER, BF_RECT);
    }

    constexpr unsigned int kControlType = 109;  // none of the system's
    VDrawItemEventData data;
    data.controlType = kControlType;
    data.control = GetHandle();
    data.controlID = GetWindowID();
    data.itemID = index;
    data.action = ODA_DRAWENTIRE;
    data.rectangle = {cell.x + 4, cell.y + 4, cell.width - kFrame, cell.height - kFrame};
    data.canvas = &canvas;
    CallEventHandler(DrawItemEvent, this, &data);
}

bool VWell::PositionChangedEventHandler(VWell*, VResizeEventData*) {
    Invalidate(true);
    return false;
}

bool VWell::FocusEventHandler(VWell*, VFocusEventData*) {
    if (IsCell(fSelected))
        InvalidateCell(fSelected);
    return false;
}

// --- The person ---

VPoint VWell::FindCell(const VMouseEventData& mouse) const {
    const VRect area = GetClientRectangle();
    auto find = [](int place, int length, unsigned int count) {
        const int64_t cell = int64_t{place} * count / std::max(length, 1);
        return static_cast<int>(std::clamp<int64_t>(cell, 0, std::max<int64_t>(count, 1) - 1));
    };
    return {find(mouse.x, area.width, fColumnCount), find(mouse.y, area.height, fRowCount)};
}

bool VWell::MouseMoveEventHandler(VWell*, VMouseEventData* data) {
    if (!fTrackMouse)
        return false;
    SetSelected(FindCell(*data), true);
    return true;
}

// The answer is that of the input which it comes from.
bool VWell::Choose(VEventData& input) {
    VEventData click;
    if (CallEventHandler(ClickEvent, this, &click))
        input.result = click.result;
    return true;
}

bool VWell::LeftButtonDownEventHandler(VWell*, VMouseEventData* data) {
    const Guard self(*this);
    SetSelected(FindCell(*data), true);
    if (self)
        SetFocus(true);
    return !self || Choose(*data);
}

bool VWell::CharacterPressEventHandler(VWell*, VCharacterPressEventData* data) {
    return data->character == VK_RETURN && Choose(*data);
}

bool VWell::KeyDownEventHandler(VWell*, VKeyPressEventData* data) {
    VPoint cell = GetSelected();
    switch (data->key) {
    case VK_LEFT: cell.x--; break;
    case VK_UP: cell.y--; break;
    case VK_RIGHT: cell.x++; break;
    case VK_DOWN: cell.y++; break;
    default: return false;
    }
    SetSelected(cell, true);
    return true;
}
