// The orders in the company's database, and what the report tells about them.
#pragma once

#include <vector>

#include "vstring.h"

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

// Sums up the orders of the year in a database file, which is made with some if it is missing. On
// failure the result is empty and the reason is printed.
Sales ReadSales(const VString& file);
