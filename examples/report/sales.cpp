#include "sales.h"

#include <algorithm>
#include <functional>
#include <map>

#include "vtransaction.h"

Sales ReadSales(VTransaction& company) {
    VQuery orders(&company);
    orders.SetSQL("select day, customer, amount from orders where day >= "
                  "(select substr(max(day), 1, 4) || '-' from orders)");
    Sales sales;
    std::map<VString, Customer> customers;
    orders.Open();
    for (bool found = orders.MoveFirst(); found; found = orders.MoveNext()) {
        const DATE_STRUCT day = orders["Day"].GetValue().GetDATE();
        const VString name = orders["Customer"].GetValue().GetCHAR();
        const double amount = orders["Amount"].GetValue().GetDOUBLE();
        Customer& customer = customers[name];
        customer.Orders++;
        customer.Amount += amount;
        sales.Months[day.month - 1] += amount;
        sales.Amount += amount;
        sales.Orders++;
        sales.Year = day.year;
    }
    for (const auto& [name, customer] : customers)
        sales.Customers.push_back({name, customer.Orders, customer.Amount});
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
