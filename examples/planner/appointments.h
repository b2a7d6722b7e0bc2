// The appointments, and the fields of one of them. A calendar shows its day, and chooses another.
// So does a timetable of its week, by which other ones can be chosen, too.
#pragma once

#include "vcheckbox.h"
#include "vdatanavigator.h"
#include "vform.h"
#include "vgrid.h"
#include "vlabel.h"
#include "volecontainer.h"
#include "voleobject.h"
#include "vquery.h"
#include "vtextbox.h"
#include "vtransaction.h"

class Appointments final : public VForm {
    VCLASS(Appointments, VForm)
public:
    static constexpr int kWidth = 248;

    // The frame's form shows the menus of what is being edited. False when the database can't be
    // opened.
    bool Create(VWindow& parent, VOleContainer& frame, const VString& file);

    bool Save();

    VQuery& GetRecords() { return fRecords; }

private:
    bool OpenDatabase(const VString& file);
    bool Sort(VObject*, VEventData*);
    bool AskedToMove(VObject*, VPropertyEventData* data);
    bool Pressed(VDataNavigator*, VDataNavigatorEventData* data);
    bool Storing(VObject*, VValidateDataEventData* data);
    bool Failed(VObject*, VDatabaseErrorEventData* data);
    bool DrawDay(VGrid*, VDrawItemEventData* cell);

    VTransaction fDatabase;
    VQuery fRecords{&fDatabase};
    VOleContainer fObjects{this};
    VOleObject fDay;
    VLabel fWhatLabel;
    VTextBox fWhat;
    VCheckBox fFixed;
    VDataNavigator fNavigator;
    VGrid fList;
};

class Timetable final : public VForm {
    VCLASS(Timetable, VForm)
public:
    static constexpr int kHeight = 96;

    void Create(VWindow& parent, VOleContainer& frame, VQuery& records);

private:
    VOleContainer fObjects{this};
    VOleObject fWeek;
};
