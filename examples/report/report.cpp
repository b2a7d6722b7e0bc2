// Prints the orders in the database file beside the program, which is given a few first if it has
// none.
#include <cstdio>
#include <filesystem>

#include "vtransaction.h"

namespace {

struct Order {
    const char* Day;
    const char* Customer;
    double Amount;
};

constexpr Order kSamples[] = {
    {"1998-03-02", "Baker & Sons", 120.5},
    {"1998-03-02", "Harbour Inn", 1980},
    {"1998-03-05", "O'Neill", 64.25},
};

template <class Source>
int Fail(const Source& source) {
    for (const VDataError& error : source.GetErrorList())
        std::fprintf(stderr, "%s\n", error.GetErrorMessage().GetAnsiText());
    return 1;
}

bool AddSamples(VQuery& orders) {
    for (const Order& order : kSamples) {
        if (!orders.Add() || !orders["Day"].SetValue(order.Day) ||
            !orders["Customer"].SetValue(order.Customer) ||
            !orders["Amount"].SetValue(order.Amount) || !orders.Update())
            return false;
    }
    return orders.Resubmit();
}

void Print(VQuery& orders) {
    double total = 0;
    for (bool found = orders.MoveFirst(); found; found = orders.MoveNext()) {
        const double amount = orders["Amount"].GetValue().GetDOUBLE();
        std::printf("%-12s%-20s%10.2f\n", orders["Day"].GetValue().GetCHAR().GetAnsiText(),
                    orders["Customer"].GetValue().GetCHAR().GetAnsiText(), amount);
        total += amount;
    }
    std::printf("%-32s%10.2f\n", "Total", total);
}

}  // namespace

int main(int, char** argv) {
    std::filesystem::current_path(std::filesystem::absolute(argv[0]).parent_path());
    VTransaction company;
    company.Create("ODBC");
    company.SetConnectParams("DATABASE=orders.db");
    if (!company.Connect())
        return Fail(company);

    VQuery orders(&company);
    orders.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
    if (!orders.Execute("create table if not exists orders (number integer primary key, "
                        "day date, customer varchar(40), amount double)"))
        return Fail(orders);
    orders.SetSQL("select * from orders order by day, number");
    if (!orders.Open() || (orders.GetEmpty() && !AddSamples(orders)))
        return Fail(orders);
    Print(orders);
}
