#include "month.h"

#include "vbrush.h"
#include "vlocale.h"
#include "vwindowevent.h"
#include "windows.h"

using namespace std::chrono;

namespace {

constexpr int kDays = 7, kWeeks = 6, kRows = kWeeks + 2;  // below the month's name and the weekdays

VRect GetCell(const VRect& place, int column, int row, int columns = 1) {
    const int left = place.width * column / kDays, top = place.height * row / kRows;
    return VRect(place.x + left, place.y + top, place.width * (column + columns) / kDays - left,
                 place.height * (row + 1) / kRows - top);
}

SYSTEMTIME GetTime(Day day) {
    const year_month_day date(day);
    return {.wYear = static_cast<WORD>(int(date.year())),
            .wMonth = static_cast<WORD>(unsigned(date.month())),
            .wDay = static_cast<WORD>(unsigned(date.day()))};
}

// Where years come first, a long date has year and month before its day.
VString WriteMonth(Day day) {
    const VString date = VLocaleID().GetInfo(LOCALE_SLONGDATE);
    const VString format = date[0] == 'y' ? date.Left(date.Position("d")) : VString("MMMM yyyy");
    return WriteDay(day, format.GetAnsiText()).Strip();
}

}  // namespace

VString WriteDay(Day day, const char* format) {
    char text[80] = "";
    const SYSTEMTIME time = GetTime(day);
    ::GetDateFormat(LOCALE_USER_DEFAULT, 0, &time, format, text, sizeof text);
    return text;
}

std::chrono::weekday GetFirstWeekday() {
    const VString first = VLocaleID().GetInfo(LOCALE_IFIRSTDAYOFWEEK);
    return Monday + days(first[0] - '0');
}

Day GetToday() {
    SYSTEMTIME now;
    ::GetLocalTime(&now);
    return year(now.wYear) / month(now.wMonth) / now.wDay;
}

Day AddMonths(Day day, int count) {
    const year_month_day moved = year_month_day(day) + months(count);
    return moved.ok() ? moved : year_month_day(moved.year() / moved.month() / last);
}

Day MonthPage::GetFirst() const {
    const year_month_day date(shown);
    const Day first = date.year() / date.month() / 1;
    return first - (weekday(first) - firstWeekday);
}

void MonthPage::Paint(VCanvas& canvas, const VRect& place, bool hasFocus) const {
    constexpr unsigned long kCentred = DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX;
    const VBrush groundBrush(ground), chosenBrush{VColor(VColorValue::Highlight)};
    const Day first = GetFirst(), today = GetToday();
    const auto write = [&](const VRect& cell, const VString& label, const VColor& color) {
        canvas.SetTextColor(color);
        canvas.DrawText(cell, label.GetAnsiText(), -1, kCentred);
    };
    VFont heading = font;
    heading.SetBold(true);

    canvas.FillRectangle(place, &groundBrush);
    canvas.SetBackMode(TRANSPARENT);
    canvas.SetFont(heading);
    write(GetCell(place, 1, 0, kDays - 2), WriteMonth(shown), text);
    write(GetCell(place, 0, 0), "\u2039", text);
    write(GetCell(place, kDays - 1, 0), "\u203A", text);
    canvas.SetFont(font);
    for (int column = 0; column < kDays; ++column)
        write(GetCell(place, column, 1), WriteDay(first + days(column), "ddd").Left(2),
              VColorValue::GrayText);
    for (int i = 0; i < kDays * kWeeks; ++i) {
        const Day day = first + days(i);
        const bool isChosen = day == chosen;
        const bool isInMonth = year_month_day(day).month() == year_month_day(shown).month();
        const VRect cell = GetCell(place, i % kDays, i / kDays + 2);
        if (isChosen)
            canvas.FillRectangle(cell, &chosenBrush);
        else if (day == today)
            canvas.FrameRectangle(cell, &chosenBrush);
        write(cell, WriteDay(day, "d"),
              isChosen    ? VColor(VColorValue::HighlightText)
              : isInMonth ? text
                          : VColor(VColorValue::GrayText));
        if (isChosen && hasFocus)
            canvas.DrawFocusRectangle(
                VRect(cell.x + 1, cell.y + 1, cell.width - 2, cell.height - 2));
    }
}

MonthPage::Hit MonthPage::Find(const VRect& place, const VPoint& point) const {
    if (!place.width || !place.height)
        return {};
    const int column = std::min((point.x - place.x) * kDays / place.width, kDays - 1);
    const int row = std::min((point.y - place.y) * kRows / place.height, kRows - 1);
    if (row >= 2)
        return {.day = GetFirst() + days(column + (row - 2) * kDays)};
    return {.months = row ? 0 : column == 0 ? -1 : column == kDays - 1 ? 1 : 0};
}

// --- The control ---

MonthBox::MonthBox(MonthPage& page) : fPage(page) {
    SetEventHandler(PaintEvent, this, &MonthBox::Painting);
    SetEventHandler(LeftButtonDownEvent, this, &MonthBox::Pressed);
    SetEventHandler(KeyDownEvent, this, &MonthBox::KeyPressed);
    SetEventHandler(GotFocusEvent, this, &MonthBox::FocusChanged);
    SetEventHandler(LostFocusEvent, this, &MonthBox::FocusChanged);
}

unsigned long MonthBox::GetDialogCode(unsigned int, long) {
    return DLGC_WANTARROWS;
}

bool MonthBox::Painting(VWindow*, VPaintEventData* data) {
    fPage.Paint(*data->canvas, GetClientRectangle(), GetFocus());
    return true;
}

bool MonthBox::FocusChanged(VWindow*, VEventData*) {
    Invalidate(false);
    return false;
}

bool MonthBox::Pressed(VWindow*, VMouseEventData* data) {
    const MonthPage::Hit hit = fPage.Find(GetClientRectangle(), VPoint(data->x, data->y));
    if (hit.months) {
        fPage.shown = AddMonths(fPage.shown, hit.months);
        Invalidate(false);
    }
    const Guard self(*this);
    SetFocus();
    if (self && hit.day)
        Want(*hit.day);
    return true;
}

bool MonthBox::KeyPressed(VWindow*, VKeyPressEventData* data) {
    const Day from = fPage.chosen.value_or(fPage.shown);
    switch (data->key) {
    case VK_LEFT: Want(from - days(1)); break;
    case VK_RIGHT: Want(from + days(1)); break;
    case VK_UP: Want(from - days(kDays)); break;
    case VK_DOWN: Want(from + days(kDays)); break;
    case VK_PRIOR: Want(AddMonths(from, -1)); break;
    case VK_NEXT: Want(AddMonths(from, 1)); break;
    case VK_HOME: Want(GetToday()); break;
    default: return false;
    }
    return true;
}

void MonthBox::Want(Day day) {
    fWanted = day;
    CallEventHandler(ClickEvent, this);
}
