#include "recordlist.h"

#include <algorithm>

#include "company.h"
#include "winuser.h"

bool RecordList::Create(VWindow* parent) {
    if (!VGrid::Create(parent, VRect(), "", GetDefaultStyle() & ~WS_HSCROLL,
                       GetDefaultExtendedStyle()))
        return false;
    SetDataKeptRows(300);
    SetDataGuardRows(100);
    Bind();
    ShowOrder(fSortedColumn, fIsDescending);
    return true;
}

int RecordList::Choose(const VString& condition, std::vector<VDataValue> values) {
    fCondition = condition;
    fValues = std::move(values);
    return Open(fRecords) && fRecords.MoveFirst() ? fRecords.GetRowCount(true) : 0;
}

bool RecordList::Open(VQuery& records) const {
    records.SetSQL("select * from " + fTable + " where " + fCondition + GetOrder());
    records.UnbindParameter(-1);
    short number = 0;
    for (const VDataValue& value : fValues)
        records.SetParameter(++number, value);
    return records.Open();
}

VString RecordList::GetOrder() const {
    const VString direction = fIsDescending ? " desc" : "";
    return VString(" order by ") + GetColumnName(fSortedColumn) + direction + ", number" +
           direction;
}

// 0 when it isn't there any more.
int RecordList::FindRow(const VDataValue& number) const {
    std::vector<VDataValue> values = fValues;
    values.push_back(number);
    return Ask(*fRecords.GetTransactionObject(),
               "select place from (select number, row_number() over (" + GetOrder() +
                   ") as place from " + fTable + " where " + fCondition +
                   ") as places where number = ?",
               values);
}

// The record is mostly where it was, and the person sees it at the same height.
void RecordList::Refresh() {
    if (!Store(fRecords))
        return;
    const VDataValue number = fRecords["Number"].GetValue();
    const int32_t row = fRecords.GetCurrentRow();
    const int line = static_cast<int>(GetSelectedRowNumber() - GetTopRowNumber());
    if (!Open(fRecords))
        return;
    const bool isThere = fRecords.Move(row, false, VDSMoveType::Absolute, false) &&
                         fRecords["Number"].GetValue() == number;
    if (!fRecords.Move(isThere ? row : FindRow(number), true, VDSMoveType::Absolute, true))
        fRecords.MoveFirst();
    SetTopRowNumber(std::max(static_cast<int>(GetSelectedRowNumber()) - line, 0));
    EnsureRowIsVisible(GetSelectedRowNumber());
}

void RecordList::HeadingPressed(uint32_t column) {
    if (!Store(fRecords))
        return;
    fIsDescending = column == fSortedColumn && !fIsDescending;
    fSortedColumn = column;
    ShowOrder(column, fIsDescending);
    Refresh();
}

Table RecordList::Read() const {
    const auto records = std::make_shared<VQuery>(fRecords.GetTransactionObject());
    Open(*records);
    return Describe(records);
}
