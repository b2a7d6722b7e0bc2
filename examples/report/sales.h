// The orders in the company's database, and what the report tells about them.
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

// Connects to a database file. A new one gets a table of orders with some in it. On failure the
// reason is printed.
bool OpenCompany(VTransaction& company, const VString& file);

// Sums up the orders of the year; without any the result is empty.
Sales ReadSales(VTransaction& company);
