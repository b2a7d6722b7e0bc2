#include "sales.h"

#include <algorithm>
#include <functional>

#include "vtransaction.h"

Sales ReadSales(VTransaction& company) {
    VQuery orders(&company);
    orders.SetSQL("select day, customer, amount from orders where substr(day, 1, 4) = "
                  "(select max(substr(day, 1, 4)) from orders) order by customer");
    Sales sales;
    orders.Open();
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

Sales SumUpOthers(Sales sales, size_t most) {
    std::vector<Customer>& customers = sales.Customers;
    if (customers.size() <= most)
        return sales;
    Customer others{"Others"};
    for (; customers.size() >= most; customers.pop_back()) {
        others.Orders += customers.back().Orders;
        others.Amount += customers.back().Amount;
    }
    customers.push_back(others);
    return sales;
}
