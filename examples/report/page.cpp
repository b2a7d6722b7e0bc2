#include "page.h"

#include <algorithm>
#include <cmath>

#include "vfont.h"
#include "vmaskedtextbox.h"
#include "wingdi.h"

namespace {

const VColor kInk(45, 50, 60);
const VColor kFaded(125, 130, 140);
const VColor kLine(222, 225, 230);
const VColor kStripe(244, 246, 249);
const VColor kAccent(32, 84, 147);
const VColor kBar(143, 176, 214);

constexpr double kBelowHeading = 42;
constexpr double kBelowMonths = 206;
constexpr double kRow = 16;

constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                   "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};

// As the person's country writes it.
VString FormatAmount(double amount, int decimals) {
    VString digits, pattern;
    digits.Sprintf("%.*f", decimals, amount);
    pattern.Sprintf("*.%d,R0", decimals);
    return VMaskedTextBox::FormatNumber(digits, pattern);
}

// A step of 1, 2 or 5 and zeros, so that about four of them reach a value.
double GetStep(double value) {
    const double power = std::pow(10, std::floor(std::log10(value / 4)));
    for (double factor : {1.0, 2.0, 5.0})
        if (value <= 5 * factor * power)
            return factor * power;
    return 10 * power;
}

}  // namespace

void Page::Draw(const Sales& sales, const VString& company) {
    DrawPart(SumUpOthers(sales, CountRows(kBelowMonths)), company, 0);
}

// The heading of the customers and their total have a row each.
size_t Page::CountRows(double top) const {
    return std::max(static_cast<int>((fHeight - top) / kRow) - 2, 1);
}

size_t Page::DrawPart(const Sales& sales, const VString& company, size_t first) {
    fCanvas.SetBackMode(TRANSPARENT);
    fCanvas.SetFont(VFont("16.Arial.Bold", &fCanvas));
    fCanvas.SetTextColor(kAccent);
    Write(0, 0, company);
    fCanvas.SetFont(VFont("9.Arial", &fCanvas));
    fCanvas.SetTextColor(kFaded);
    VString subject;
    subject.Sprintf(sales.Year ? "Sales %d" : "Sales", sales.Year);
    Write(kWidth, 7, subject, TA_RIGHT);
    Fill(0, 24, kWidth, 25.5, kAccent);

    fCanvas.SetFont(VFont("8.Arial", &fCanvas));
    if (!first)
        DrawMonths(sales, kBelowHeading, 130);
    const double top = first ? kBelowHeading : kBelowMonths;
    const size_t end = std::min(first + CountRows(top), sales.Customers.size());
    DrawCustomers(sales, first, end, top);
    return end;
}

// Bars on a grid; the best month stands out and tells its amount.
void Page::DrawMonths(const Sales& sales, double top, double height) {
    constexpr double kLeft = 36;
    constexpr double kColumn = (kWidth - kLeft) / 12;
    const double bottom = top + height;
    const double most = *std::ranges::max_element(sales.Months);
    if (most <= 0)
        return;
    const double step = GetStep(most);
    const double perUnit = height / (step * std::ceil(most / step));

    fCanvas.SetTextColor(kFaded);
    for (double amount = 0; amount * perUnit <= height + 1; amount += step) {
        const double y = bottom - amount * perUnit;
        Fill(kLeft, y, kWidth, y + 0.75, kLine);
        Write(kLeft - 6, y - 5, FormatAmount(amount, 0), TA_RIGHT);
    }
    for (int month = 0; month < 12; ++month) {
        const double amount = sales.Months[month];
        const double left = kLeft + month * kColumn;
        const double y = bottom - amount * perUnit;
        Fill(left + 6, y, left + kColumn - 6, bottom, amount == most ? kAccent : kBar);
        fCanvas.SetTextColor(amount == most ? kAccent : kFaded);
        Write(left + kColumn / 2, bottom + 4, kMonths[month], TA_CENTER);
        if (amount == most)
            Write(left + kColumn / 2, y - 12, FormatAmount(amount, 0), TA_CENTER);
    }
}

void Page::DrawCustomers(const Sales& sales, size_t first, size_t end, double top) {
    constexpr double kColumns[] = {6, 280, 390, kWidth - 6};
    auto writeRow = [&](const VString& name, int orders, double amount) {
        VString count;
        count.Sprintf("%d", orders);
        const double share = sales.Amount ? 100 * amount / sales.Amount : 0;
        Write(kColumns[0], top + 3, name);
        Write(kColumns[1], top + 3, count, TA_RIGHT);
        Write(kColumns[2], top + 3, FormatAmount(amount, 2), TA_RIGHT);
        Write(kColumns[3], top + 3, FormatAmount(share, 1) + " %", TA_RIGHT);
        top += kRow;
    };

    fCanvas.SetTextColor(kFaded);
    Write(kColumns[0], top + 3, "Customer");
    Write(kColumns[1], top + 3, "Orders", TA_RIGHT);
    Write(kColumns[2], top + 3, "Amount", TA_RIGHT);
    Write(kColumns[3], top + 3, "Share", TA_RIGHT);
    top += kRow;
    fCanvas.SetTextColor(kInk);
    for (size_t i = first; i < end; ++i) {
        const Customer& customer = sales.Customers[i];
        if ((i - first) % 2 == 0)
            Fill(0, top, kWidth, top + kRow, kStripe);
        writeRow(customer.Name, customer.Orders, customer.Amount);
    }
    if (end < sales.Customers.size())
        return;
    Fill(0, top, kWidth, top + 0.75, kInk);
    fCanvas.SetFont(VFont("8.Arial.Bold", &fCanvas));
    writeRow("Total", sales.Orders, sales.Amount);
}
