#include "recordlist.h"

#include <algorithm>

#include "vsql.h"
#include "winuser.h"

bool RecordList::Create(VWindow* parent) {
    if (!VGrid::Create(parent, VRect(), "", GetDefaultStyle() & ~WS_HSCROLL,
                       GetDefaultExtendedStyle()))
        return false;
    Bind();
    ShowOrder(fSortedColumn, fIsDescending);
    return true;
}

void RecordList::SelectNumber(long number) {
    for (uint32_t row = 0; row < GetRowCount(); ++row)
        if (GetText(row, 0).GetLong() == number)
            SetSelectedRowNumber(row);
}

void RecordList::SelectNext(int distance) {
    SetSelectedRowNumber(std::max<int>(GetSelectedRowNumber() + distance, 0));
}

void RecordList::HeadingPressed(uint32_t column) {
    if (fRecords.GetRowChanged() && !fRecords.Update())
        return;
    const long number = fRecords["Number"].GetValue().GetSLONG();
    fIsDescending = column == fSortedColumn && !fIsDescending;
    fSortedColumn = column;
    VSQLStatement statement;
    statement.Parse(fRecords.GetSQL());
    statement.DeleteOrders();
    statement.AddOrder(VString(GetColumnName(column)) + " collate language", !fIsDescending);
    statement.AddOrder("number");
    fRecords.SetSQL(statement.Compose());
    ShowOrder(column, fIsDescending);
    CallEventHandler(ColumnClickEvent, this);
    SelectNumber(number);
}
