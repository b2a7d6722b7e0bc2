#include "localforms.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <string>

#include "vdatavalue.h"
#include "vlocale.h"
#include "winnls.h"

static VDateOrder GetDateOrder() {
    switch (*VLocaleID().GetInfo(LOCALE_SSHORTDATE).GetAnsiText()) {
    case 'd': return VDateOrder::DayMonthYear;
    case 'y': return VDateOrder::YearMonthDay;
    default: return VDateOrder::MonthDayYear;
    }
}

static const char* GetDayPattern() {
    switch (GetDateOrder()) {
    case VDateOrder::DayMonthYear: return "dd/mm/yyyy";
    case VDateOrder::YearMonthDay: return "yyyy/mm/dd";
    default: return "mm/dd/yyyy";
    }
}

constexpr char kAmountPattern[] = "*.2,R0";

void TakeDays(VMaskedTextBox& field) {
    const VDateOrder order = GetDateOrder();
    field.SetDateOrder(order);
    field.SetEnforceDateInputOrder(true);
    field.SetAcceptLiterals(true);
    field.SetInputMask(order == VDateOrder::YearMonthDay ? "####/##/##" : "##/##/####");
}

void TakeAmounts(VMaskedTextBox& field) {
    field.SetPromptChar(' ');
    field.SetAcceptLiterals(true);
    field.SetInputMask(kAmountMask);
    field.SetOutputFormat(VString("N:") + kAmountPattern);
}

VString ShowDay(const VString& stored) {
    const VString day = VMaskedTextBox::FormatDate(stored, GetDayPattern(), false, false,
                                                   VDateOrder::YearMonthDay, true);
    return day.GetEmpty() ? stored : day;
}

VString ShowAmount(const VString& stored) {
    double amount;
    if (stored.GetEmpty() || !VDataValue(stored).GetDOUBLE(amount))
        return stored;
    numInf number;
    number.digits.Sprintf("%03ld", std::lround(std::abs(amount) * 100));
    number.exponent = -2;
    number.negative = amount < 0;
    return VMaskedTextBox::FormatOutNumberInfo(&number, kAmountPattern);
}

// Numbers stand in the person's order, or begin with the year, as in 1998-03-10.
VString ReadDay(const VString& typed) {
    const VDateOrder order = typed.GetLong() > 999 ? VDateOrder::YearMonthDay : GetDateOrder();
    const bool hasName = std::ranges::any_of(std::string(typed.GetAnsiText()),
                                             [](unsigned char c) { return std::isalpha(c); });
    dateInf day;
    VString stored;
    if (VMaskedTextBox::FormatInDateInfo(&day, typed, false, order, !hasName) && day.yearSet &&
        day.monthSet && day.daySet)
        stored.Sprintf("%04d-%02d-%02d", day.year, day.month + 1, day.day);
    return stored;
}

VString ReadAmount(const VString& typed) {
    numInf number;
    VString stored;
    if (!typed.GetEmpty() && VMaskedTextBox::FormatInNumberInfo(&number, typed))
        stored.Sprintf("%s%se%d", number.negative ? "-" : "", number.digits.GetAnsiText(),
                       number.exponent);
    return stored;
}
