#include "recordlist.h"

#include <algorithm>
#include <sstream>

#include "company.h"
#include "options.h"
#include "vregistry.h"
#include "vtimer.h"
#include "vwindowevent.h"
#include "winreg.h"
#include "winuser.h"

bool RecordList::Create(VWindow* parent) {
    if (!VGrid::Create(parent, VRect(), "", GetDefaultStyle() & ~WS_HSCROLL,
                       GetDefaultExtendedStyle()))
        return false;
    SetDataKeptRows(300);
    SetDataGuardRows(100);
    Bind();
    SetEventHandler(::CharacterPressEvent, this, &RecordList::LetterTyped);
    SetEventHandler(::DestroyEvent, this, &RecordList::KeepLook);
    ReadLook();
    ShowOrder(fSortedColumn, fIsDescending);
    return true;
}

bool RecordList::KeepLook(VWindow*, VEventData*) {
    std::ostringstream look;
    look << fSortedColumn << ' ' << fIsDescending;
    for (uint32_t i = 0; i < GetColumnCount(); ++i)
        look << ' ' << GetColumnWidth(i);
    VRegistryKey stored;
    if (stored.Create(HKEY_CURRENT_USER, kSettings))
        stored.SetStringValue(fTable, look.str().c_str());
    return false;
}

void RecordList::ReadLook() {
    VRegistryKey stored;
    if (!stored.Open(HKEY_CURRENT_USER, kSettings, KEY_READ))
        return;
    std::istringstream look(stored.GetStringValue(fTable).GetAnsiText());
    if (uint32_t column; look >> column >> fIsDescending && column < GetColumnCount())
        fSortedColumn = column;
    int width;
    for (uint32_t i = 0; i < GetColumnCount() && look >> width; ++i)
        SetColumnWidth(i, width);
}

int RecordList::Choose(const VString& condition, std::vector<VDataValue> values) {
    fCondition = condition;
    fValues = std::move(values);
    return Open(fRecords) && fRecords.MoveFirst() ? fRecords.GetRowCount(true) : 0;
}

// Texts are sorted as the person's language has them.
VString RecordList::GetSortKey() const {
    const Column& column = GetColumn(fSortedColumn);
    return column.Content == Kind::Text ? VString("languagekey(") + column.Name + ")" : column.Name;
}

// They are counted before they are shown, so that the scroll bar leads to all of them.
bool RecordList::Open(VQuery& records) const {
    const VString direction = fIsDescending ? " desc" : "";
    records.SetSQL("select * from " + fTable + " where " + fCondition + " order by " +
                   GetSortKey() + direction + ", number" + direction);
    records.UnbindParameter(-1);
    short number = 0;
    for (const VDataValue& value : fValues)
        records.SetParameter(++number, value);
    return records.Open() && records.GetRowCount(true) >= 0;
}

// Counts the rows up to the record, which may not be among them any more. Those without a value
// come first.
int RecordList::FindRow(const VDataValue& number) const {
    const VString place = "ifnull(" + GetSortKey() + ", -1e999), number";
    std::vector<VDataValue> values = fValues;
    values.push_back(number);
    return Ask(*fRecords.GetTransactionObject(),
               "select count(*) from " + fTable + " where " + fCondition + " and (" + place + ")" +
                   (fIsDescending ? " >= " : " <= ") + "(select " + place + " from " + fTable +
                   " where number = ?)",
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
    ShowSelected();
}

// Others may have added or deleted some before it since the list was read.
void RecordList::MoveTo(const VDataValue& number) {
    int row = FindRow(number);
    if (!fRecords.Move(row, false, VDSMoveType::Absolute, false) ||
        fRecords["Number"].GetValue() != number) {
        if (!Open(fRecords))
            return;
        row = FindRow(number);
    }
    if (!fRecords.Move(row, true, VDSMoveType::Absolute, true))
        fRecords.MoveFirst();
    ShowSelected();
}

// The grid is content with a part of the last row in sight.
void RecordList::ShowSelected() {
    const uint32_t row = GetSelectedRowNumber();
    if (row == kNone)
        return;
    EnsureRowIsVisible(row + 1);
    EnsureRowIsVisible(row);
}

void RecordList::HeadingPressed(uint32_t column) {
    if (!Store(fRecords))
        return;
    fIsDescending = column == fSortedColumn && !fIsDescending;
    fSortedColumn = column;
    ShowOrder(column, fIsDescending);
    Refresh();
}

// After a pause or Escape a new word begins.
bool RecordList::LetterTyped(VWindow*, VCharacterPressEventData* data) {
    constexpr unsigned long kPause = 1000;
    const unsigned long now = VTimer::GetTickCount();
    if (data->character < ' ' || now - std::exchange(fTypedAt, now) > kPause)
        fTyped = "";
    if (data->character < ' ' || (data->character == ' ' && fTyped.GetEmpty()))
        return false;
    fTyped += static_cast<char>(data->character);
    std::vector<VDataValue> values = fValues;
    values.push_back(fTyped);
    const VString first = "select number from " + fTable + " where " + fCondition + " and " +
                          GetColumn(fSortedColumn).Name + " like ? || '%' order by " +
                          GetSortKey() + ", number limit 1";
    const long number = Ask(*fRecords.GetTransactionObject(), first, values).GetSLONG();
    if (number && Store(fRecords))
        MoveTo(number);
    return true;
}

Table RecordList::Read() const {
    const auto records = std::make_shared<VQuery>(fRecords.GetTransactionObject());
    Open(*records);
    return Describe(records);
}
