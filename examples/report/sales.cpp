#include "sales.h"

#include <algorithm>
#include <cstdio>

#include "vtransaction.h"

namespace {

constexpr struct {
    const char* Customer;
    int Amounts[12];  // one order for each month that has an amount
} kSamples[] = {
    {"Baker & Sons", {1240, 980, 1410, 1150, 1630, 1720, 1380, 990, 1560, 1810, 2240, 2650}},
    {"Harbour Inn", {0, 310, 420, 980, 1890, 2760, 3140, 3080, 1730, 640, 0, 520}},
    {"O'Neill", {450, 450, 450, 475, 475, 475, 475, 475, 500, 500, 500, 500}},
    {"Miller's Garden Centre", {0, 0, 1870, 2960, 2480, 1390, 870, 640, 920, 310, 0, 0}},
    {"Town Library", {0, 0, 760, 0, 0, 810, 0, 0, 790, 0, 0, 1460}},
};

bool AddSamples(VTransaction& company) {
    VQuery orders(&company);
    orders.SetSQL("select * from orders");
    orders.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    company.SetAutoCommit(false);
    bool added = orders.Open();
    for (const auto& sample : kSamples) {
        for (int month = 0; month < 12 && added; ++month) {
            if (!sample.Amounts[month])
                continue;
            VDataValue day;
            day.SetDATE(DATE_STRUCT(1998, month + 1, 15));
            added = orders.Add() && orders["Day"].SetValue(day) &&
                    orders["Customer"].SetValue(sample.Customer) &&
                    orders["Amount"].SetValue(sample.Amounts[month]) && orders.Update();
        }
    }
    const bool kept = added ? company.Commit() : company.Rollback();
    company.SetAutoCommit(true);
    return added && kept;
}

template <class Source>
bool PrintErrors(const Source& source) {
    for (const VDataError& error : source.GetErrorList())
        std::fprintf(stderr, "%s\n", error.GetErrorMessage().GetAnsiText());
    return false;
}

}  // namespace

bool OpenCompany(VTransaction& company, const VString& file) {
    company.Create("ODBC");
    company.SetConnectParams("DATABASE=" + file);
    if (!company.Connect())
        return PrintErrors(company);
    VQuery orders(&company);
    if (!orders.Execute("create table if not exists orders (number integer primary key, "
                        "day date, customer varchar(40), amount double)"))
        return PrintErrors(orders);
    orders.SetSQL("select * from orders");
    if (orders.Open() && (!orders.GetEmpty() || AddSamples(company)))
        return true;
    return PrintErrors(orders);
}

Sales ReadSales(VTransaction& company) {
    VQuery orders(&company);
    orders.SetSQL("select day, customer, amount from orders order by customer");
    Sales sales;
    if (!orders.Open())
        PrintErrors(orders);
    for (bool found = orders.MoveFirst(); found; found = orders.MoveNext()) {
        const DATE_STRUCT day = orders["Day"].GetValue().GetDATE();
        const VString name = orders["Customer"].GetValue().GetCHAR();
        const double amount = orders["Amount"].GetValue().GetDOUBLE();
        if (sales.Customers.empty() || sales.Customers.back().Name != name)
            sales.Customers.push_back({name});
        sales.Customers.back().Orders++;
        sales.Customers.back().Amount += amount;
        sales.Months[day.month - 1] += amount;
        sales.Amount += amount;
        sales.Orders++;
        sales.Year = day.year;
    }
    std::ranges::sort(sales.Customers, std::greater(), &Customer::Amount);
    return sales;
}
