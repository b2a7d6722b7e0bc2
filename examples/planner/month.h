// A month on a page, and the control that lets a person choose a day of it.
#pragma once

#include <chrono>
#include <optional>

#include "vcanvas.h"
#include "vcolor.h"
#include "vcontrol.h"
#include "vfont.h"

using Day = std::chrono::sys_days;

Day GetToday();

// As the person's region has them.
std::chrono::weekday GetFirstWeekday();
VString WriteDay(Day day, const char* format);

// Moves a day by so many months, and to the last one of a shorter month.
Day AddMonths(Day day, int count);

struct MonthPage {
    std::optional<Day> chosen;
    Day shown = GetToday();  // any day of the month
    std::chrono::weekday firstWeekday = std::chrono::Monday;
    VFont font;
    VColor text = VColorValue::WindowText, ground = VColorValue::Window;

    void Paint(VCanvas& canvas, const VRect& place, bool hasFocus) const;

    // What lies at a point: a day, or an arrow to another month.
    struct Hit {
        std::optional<Day> day;
        int months = 0;
    };
    Hit Find(const VRect& place, const VPoint& point) const;

private:
    Day GetFirst() const;  // in the upper left corner
};

// Shows a page of somebody else's. ClickEvent tells that the person wants another day; it is for
// the handler to choose that.
class MonthBox final : public VControl {
    VCLASS(MonthBox, VControl)
public:
    explicit MonthBox(MonthPage& page);

    Day GetWanted() const { return fWanted; }

    unsigned long GetDialogCode(unsigned int key, long message) override;

private:
    bool Painting(VWindow*, VPaintEventData* data);
    bool Pressed(VWindow*, VMouseEventData* data);
    bool KeyPressed(VWindow*, VKeyPressEventData* data);
    bool FocusChanged(VWindow*, VEventData*);
    void Want(Day day);

    MonthPage& fPage;
    Day fWanted;
};
