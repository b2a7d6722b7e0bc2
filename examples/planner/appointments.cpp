#include "appointments.h"

#include "commctrl.h"
#include "vmessagebox.h"
#include "windows.h"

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
    fFixed.Create(this, VRect(kLeft, 244, kInner, 16), "The day is &fixed");
    fNavigator.Create(this, VRect(kLeft, 270, kInner, 24));
    fList.Create(this, VRect(kLeft, 304, kInner, 184), "",
                 fList.GetDefaultStyle() | LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS,
                 WS_EX_CLIENTEDGE);
    fList.SetSpecialStyle(LVS_EX_FULLROWSELECT);
    fList.SetDataAutoHeaders(false);
    fList.AddColumn("Day", -1, 68);
    fList.AddColumn("What", -1, kInner - 68 - 4);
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
    fRecords.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    fRecords.SetSQL("select number, day, what, fixed from appointments order by day");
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

bool Appointments::Save() {
    return fRecords.GetEditMode() == VDSEditMode::None || fRecords.Update();
}

// The calendar asks before a person's choice takes effect, not when it shows another row.
bool Appointments::AskedToMove(VObject*, VPropertyEventData* data) {
    if (fFixed.GetChecked()) {
        data->result = 0;
        ::MessageBeep(0);
    }
    return false;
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
