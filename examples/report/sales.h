// What the report tells about the orders of a year.
#pragma once

#include <vector>

#include "vstring.h"
#include "vtransaction.h"

struct Customer {
    VString Name;
    int Orders = 0;
    double Amount = 0;
};

struct Sales {
    int Year = 0;
    int Orders = 0;
    double Amount = 0;
    double Months[12] = {};
    std::vector<Customer> Customers;  // the best one first
};

// Sums up the orders of the last year that has any; without them the result is empty.
Sales ReadSales(VTransaction& company);

// The same with so many customers at most; all behind them are one, "Others".
Sales SumUpOthers(Sales sales, size_t most);
