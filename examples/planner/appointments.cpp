#include "appointments.h"

#include "vcanvas.h"
#include "vdatavalue.h"
#include "vmessagebox.h"
#include "vwindowevent.h"
#include "windows.h"

static constexpr uint32_t kDayColumn = 0;  // of the list

bool Appointments::Create(VWindow& parent, VOleContainer& frame, const VString& file) {
    if (!OpenDatabase(file))
        return false;
    VForm::Create(&parent, VRect(0, 0, kWidth, 500), "Appointments",
                  WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, WS_EX_CONTROLPARENT);
    constexpr int kLeft = 12, kInner = kWidth - 2 * kLeft;
    fObjects.InitializeContainer();
    fObjects.SetInplaceFrame(&frame);
    const VRect place(kLeft, 10, kInner, 180);
    fDay.Create(&fObjects, "Planner.Calendar", &place);
    fDay.SetEventHandler(PropertyRequestEditEvent, this, &Appointments::AskedToMove);

    fWhatLabel.Create(this, VRect(kLeft, 198, kInner, 14), "&What");
    fWhat.Create(this, VRect(kLeft, 214, kInner, 22));
    fFixed.Create(this, VRect(kLeft, 244, kInner, 16), "The day is fi&xed");
    fNavigator.Create(this, VRect(kLeft, 270, kInner, 24));
    fNavigator.SetEventHandler(ClickEvent, this, &Appointments::Pressed);
    fList.Create(this, VRect(kLeft, 304, kInner, 184), "", fList.GetDefaultStyle() & ~WS_HSCROLL,
                 fList.GetDefaultExtendedStyle());
    fList.SetEventHandler(DrawItemEvent, this, &Appointments::DrawDay);
    fList.SetMultipleSelection(false);
    fList.SetFullRowSelection(true);
    fList.SetShowColumnLines(false);
    fList.SetUseTabs(false);
    const std::pair<const char*, int> columns[] = {{"Day", 72}, {"What", kInner - 72 - 20}};
    for (uint32_t i = 0; i < std::size(columns); ++i) {
        fList.SetColumnTitle(i, columns[i].first);
        fList.SetColumnWidth(i, columns[i].second);
        fList.SetReadOnly(i, true);
    }
    fList.SetResizePercentages(VRect(0, 0, 0, 100));

    for (VControl* control : std::initializer_list<VControl*>{&fWhat, &fFixed, &fNavigator, &fList})
        control->SetTabStop(true);

    fDay.SetDefaultBoundProperty("Day");
    fDay.SetDataColumns("Day");
    fWhat.SetDataColumns("What");
    fFixed.SetDataColumns("Fixed");
    fList.SetDataColumns("Day What");
    fList.SetDataTrackRow(true);
    fDay.SetDataSource(&fRecords);
    fWhat.SetDataSource(&fRecords);
    fFixed.SetDataSource(&fRecords);
    fList.SetDataSource(&fRecords);
    fNavigator.SetDataSource(&fRecords);
    SetEventHandler(UserEvent, this, &Appointments::Sort);
    fRecords.SetEventHandler(ValidateDataEvent, this, &Appointments::Storing);
    fRecords.SetEventHandler(DatabaseErrorEvent, this, &Appointments::Failed);
    fRecords.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    fRecords.SetSQL("select number, day, what, fixed from appointments order by day, number");
    return fRecords.Open() && fRecords.MoveFirst();
}

// A new database gets some appointments, so that there is something to see.
bool Appointments::OpenDatabase(const VString& file) {
    fDatabase.Create("ODBC");
    fDatabase.SetConnectParams("DATABASE=" + file);
    VQuery command(&fDatabase);
    if (!fDatabase.Connect() ||
        !command.Execute("create table if not exists appointments (number integer primary key, "
                         "day date, what varchar(80), fixed integer default 0)") ||
        !command.Execute("create trigger if not exists fixed before update of day on appointments "
                         "when old.fixed and new.fixed and old.day <> new.day "
                         "begin select raise(abort, 'The day is fixed.'); end"))
        return false;
    return command.Execute(
        "insert into appointments (day, what, fixed) select date('now', 'localtime', later), what, "
        "fixed from (select '+0 days' as later, 'Order seeds for the Harbour Inn' as what, 0 as "
        "fixed union all select '+2 days', 'Stocktaking', 1 union all select '+5 days', "
        "'Roses for Anna''s birthday', 0) where not exists (select 1 from appointments)");
}

// The person goes on in a new appointment, which is the last one then.
bool Appointments::Save() {
    const VDSEditMode mode = fRecords.GetEditMode();
    return mode == VDSEditMode::None ||
           (fRecords.Update() && (mode != VDSEditMode::Adding || fRecords.MoveLast()));
}

// Reads the list again, unless the person has begun another appointment. They stay where they are,
// whatever others have added. While others have locked the file, the list stays, too.
bool Appointments::Sort(VObject*, VEventData*) {
    if (fRecords.GetEditMode() != VDSEditMode::None)
        return true;
    VQuery place(&fDatabase);
    place.SetSQL("select count(*) from appointments where (ifnull(day, ''), number) <= "
                 "(select ifnull(day, ''), number from appointments where number = ?)");
    place.SetParameter(1, fRecords["number"].GetValue());
    if (!place.Open() || !place.MoveFirst())
        return fRecords.Refresh();  // which tells why
    const int32_t found = place[1].GetValue().GetSLONG();
    const int32_t row = found ? found : fRecords.GetCurrentRow();  // others may have deleted it
    fRecords.Resubmit();
    return fRecords.Move(row, true, VDSMoveType::Absolute, true) || fRecords.MoveLast();
}

// The calendar asks before a person's choice takes effect, not when it shows another row.
bool Appointments::AskedToMove(VObject*, VPropertyEventData* data) {
    if (fFixed.GetChecked()) {
        data->result = 0;
        ::MessageBeep(0);
    }
    return false;
}

// A new appointment begins with what it is about, at the end of the list.
bool Appointments::Pressed(VDataNavigator*, VDataNavigatorEventData* data) {
    if (data->button == VDataNavigator::kUpdate)
        return Save(), true;
    if (data->button == VDataNavigator::kRefresh)
        return PostUserEvent(this, 0);
    if (data->button != VDataNavigator::kAdd)
        return false;
    if (fRecords.Add(false, true))
        fWhat.SetFocus();
    return true;
}

// The list has days as they are stored, and the person reads them as they write them.
bool Appointments::DrawDay(VGrid*, VDrawItemEventData* cell) {
    const auto row = static_cast<uint32_t>(cell->itemID);
    DATE_STRUCT day;
    if (cell->itemData != kDayColumn || row + 1 == fList.GetTopRowNumber() ||
        !VDataValue(fList.GetText(row, kDayColumn)).GetDATE(day))
        return false;
    const SYSTEMTIME time = {
        .wYear = static_cast<WORD>(day.year), .wMonth = day.month, .wDay = day.day};
    char text[40] = "";
    ::GetDateFormat(LOCALE_USER_DEFAULT, DATE_SHORTDATE, &time, nullptr, text, sizeof text);
    const VRect& place = cell->rectangle;
    cell->canvas->FillRectangle(VRect(place.x, place.y, place.width, place.height - 1));
    return cell->canvas->DrawText(
        VRect(place.x + 5, place.y + 1, place.width - 5, place.height - 3), text, -1,
        DT_SINGLELINE | DT_VCENTER);
}

// A new appointment is for today unless a day was chosen. A deleted one doesn't come back.
bool Appointments::Storing(VObject*, VValidateDataEventData* data) {
    const VString what = fRecords["what"].GetValue().GetCHAR();
    if (data->Kind == data->kDelete) {
        const VMessageBoxReturn answer = VMessageBox::Messagef(
            GetParent(), VMessageBoxLevel::Question, VMessageBoxButton::OKCancel, "Planner",
            "Delete \"%s\"?", what.GetAnsiText());
        data->Cancel = answer != VMessageBoxReturn::OK;
        return true;
    }
    if (data->Perform)
        PostUserEvent(this, 0);  // the query is still at it
    if (data->Perform && !what.GetEmpty() && fRecords["day"].GetValue().GetCHAR().GetEmpty()) {
        char today[11] = "";
        ::GetDateFormat(LOCALE_USER_DEFAULT, 0, nullptr, "yyyy-MM-dd", today, sizeof today);
        fRecords["day"].SetValue(today);
    }
    return false;
}

// What was typed stays, to be stored later. The drivers' names stand before the reason.
bool Appointments::Failed(VObject*, VDatabaseErrorEventData* data) {
    if (data->Warning)
        return false;
    const VString message = fRecords.GetErrorList()[0].GetErrorMessage();
    const unsigned long end = message.Position("] ");
    VMessageBox::Message(GetParent(), VMessageBoxLevel::Error, VMessageBoxButton::OK, "Planner",
                         message.Substring(end == VString::kNotFound ? 0 : end + 2).GetAnsiText());
    return true;
}

// --- The timetable ---

void Timetable::Create(VWindow& parent, VOleContainer& frame, VQuery& records) {
    constexpr int kRows = 1;  // the property; the control has only this one
    const VRect place(0, 0, 630, kHeight);
    VForm::Create(&parent, place, "Timetable", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN,
                  WS_EX_CONTROLPARENT);
    fObjects.InitializeContainer();
    fObjects.SetInplaceFrame(&frame);
    fWeek.SetBoundProperty(kRows, &records);
    fWeek.Create(&fObjects, "Planner.Week", &place);
    fWeek.SetResizePercentages(VRect(0, 0, 100, 100));
}
