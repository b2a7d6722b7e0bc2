#include "company.h"

#include "vbitmap.h"
#include "vresourceid.h"
#include "winbase.h"

namespace {

constexpr const char* kTables[] = {
    "create table if not exists customers (number integer primary key, "
    "name varchar(40) collate nocase not null unique, contact varchar(40), street varchar(40), "
    "town varchar(40), phone varchar(20), payment varchar(10) default 'invoice')",
    "create table if not exists orders (number integer primary key, "
    "customer varchar(40) collate nocase, day date, amount decimal(10,2), "
    "paid integer default 0, delivered integer default 0, payment varchar(10), notes text)",
    "create index if not exists ordersbycustomer on orders (customer)",
    "create index if not exists ordersbyday on orders (day)",
    "create index if not exists ordersbyamount on orders (amount)",
    "create index if not exists ordersbypaid on orders (paid)",
    "create index if not exists ordersbydelivered on orders (delivered)",
    "create table if not exists lines (number integer primary key, ordernumber integer, "
    "quantity integer, article varchar(40), price decimal(10,2))",
    "create index if not exists linesoforders on lines (ordernumber)",
    "create table if not exists articles (name varchar(40) primary key, price decimal(10,2), "
    "picture blob)",

    // The customer of an order is added to the customers, and keeps the orders under a new name.
    "create trigger if not exists ordertaken after insert on orders begin "
    "insert or ignore into customers (name) values (new.customer); end",
    "create trigger if not exists orderpassed after update of customer on orders begin "
    "insert or ignore into customers (name) values (new.customer); end",
    "create trigger if not exists customerrenamed after update of name on customers begin "
    "update orders set customer = new.name where customer = old.name; end",
    "create trigger if not exists customerneeded before delete on customers "
    "when exists (select 1 from orders where customer = old.name) begin "
    "select raise(abort, 'There are still orders of this customer.'); end",
    "create trigger if not exists orderdeleted after delete on orders begin "
    "delete from lines where ordernumber = old.number; end",
    // The next order may get the number of one that somebody else has just deleted.
    "create trigger if not exists orderneeded before insert on lines "
    "when not exists (select 1 from orders where number = new.ordernumber) begin "
    "select raise(abort, 'This order was deleted meanwhile.'); end",
    "insert or ignore into customers (name) select customer from orders "
    "where customer is not null and not exists (select 1 from customers)",
};

constexpr struct {
    const char* Customer;
    const char* Contact;
    const char* Street;
    const char* Town;
    const char* Phone;
    const char* Payment;
    const char* Notes;  // of the last order
    int Amounts[12];    // one order for each month that has an amount
} kSamples[] = {
    {"Baker & Sons",
     "Anna Baker",
     "12 Main Street",
     "Harbour",
     "555 0112",
     "invoice",
     "{\\rtf1 Deliver {\\b before noon}, ask for Anna at the back door.}",
     {1240, 980, 1410, 1150, 1630, 1720, 1380, 990, 1560, 1810, 2240, 2650}},
    {"Harbour Inn",
     "Tom Reed",
     "1 Quay Road",
     "Harbour",
     "555 0101",
     "invoice",
     "{\\rtf1 For the terrace.}",
     {0, 310, 420, 980, 1890, 2760, 3140, 3080, 1730, 640, 0, 520}},
    {"O'Neill",
     "Mary O'Neill",
     "7 Church Lane",
     "Old Town",
     "555 0147",
     "cash",
     nullptr,
     {450, 450, 450, 475, 475, 475, 475, 475, 500, 500, 500, 500}},
    {"Miller's Garden Centre",
     "Paul Miller",
     "80 Station Road",
     "Station",
     "555 0180",
     "debit",
     "{\\rtf1 Call {\\i two days} ahead.}",
     {0, 0, 1870, 2960, 2480, 1390, 870, 640, 920, 310, 0, 0}},
    {"Town Library",
     "Ruth Hill",
     "3 Market Square",
     "Old Town",
     "555 0103",
     "invoice",
     nullptr,
     {0, 0, 760, 0, 0, 810, 0, 0, 790, 0, 0, 1460}},
};

// The dearest one first.
constexpr struct {
    const char* Name;
    int Price;
    const char* Picture;
} kArticles[] = {{"Garden bench", 120, "Bench"},
                 {"Apple tree", 35, "Tree"},
                 {"Rose bush", 15, "Rose"},
                 {"Tulip bulbs", 5, "Tulip"}};

template <class... Values>
bool Insert(VTransaction& company, const char* sql, const Values&... values) {
    VQuery command(&company);
    short number = 0;
    (command.SetParameter(++number, values), ...);
    return command.Execute(sql);
}

// As much of each article as the amount that is left allows. Some orders go without the dearest.
bool AddLines(VTransaction& company, int order, int amount) {
    bool isAdded = true;
    for (const auto& [name, price, picture] : kArticles) {
        const int quantity = price > 100 && order % 3 ? 0 : amount / price;
        if (quantity)
            isAdded &= Insert(company,
                              "insert into lines (ordernumber, quantity, article, price) "
                              "values (?, ?, ?, ?)",
                              order, quantity, name, price);
        amount -= quantity * price;
    }
    return isAdded;
}

bool AddSamples(VTransaction& company) {
    bool isAdded = true;
    for (const auto& [name, price, picture] : kArticles) {
        VBuffer file;
        VBitmap(VResourceID(picture)).Save(file, 24);
        isAdded &= Insert(company, "insert into articles values (?, ?, ?)", name, price, file);
    }
    for (const auto& sample : kSamples)
        isAdded &= Insert(company,
                          "insert into customers (name, contact, street, town, phone, payment) "
                          "values (?, ?, ?, ?, ?, ?)",
                          sample.Customer, sample.Contact, sample.Street, sample.Town, sample.Phone,
                          sample.Payment);
    int number = 0;
    for (UWORD month = 1; month <= 12; ++month) {
        UWORD date = 3;
        for (const auto& sample : kSamples) {
            const int amount = sample.Amounts[month - 1];
            if (!amount || !isAdded)
                continue;
            ++number;
            VDataValue day, notes;
            day.SetDATE(DATE_STRUCT{1998, month, date += 4});
            if (month == 12 && sample.Notes)
                notes = sample.Notes;
            isAdded = Insert(company, "insert into orders values (?, ?, ?, ?, ?, ?, ?, ?)", number,
                             sample.Customer, day, amount, month < 11, month < 12, sample.Payment,
                             notes) &&
                      AddLines(company, number, amount);
        }
    }
    return isAdded;
}

// Without the names of the drivers that tell it.
VString GetMessage(const VArray<VDataError>& errors) {
    const VString message = errors[0].GetErrorMessage();
    const unsigned long end = message.Position("] ");
    return end == VString::kNotFound ? message : message.Substring(end + 2);
}

}  // namespace

bool OpenCompany(VTransaction& company, const VString& file, VString& reason) {
    const auto fail = [&reason](const auto& source) {
        reason = GetMessage(source.GetErrorList());
        return false;
    };
    company.Create("ODBC");
    company.SetConnectParams("DATABASE=" + file);
    if (!company.Connect())
        return fail(company);
    VQuery query(&company);
    for (const char* table : kTables)
        if (!query.Execute(table))
            return fail(query);
    query.SetSQL("select * from articles");
    if (!query.Open())
        return fail(query);
    if (!query.GetEmpty())
        return true;
    query.Close();
    company.SetAutoCommit(false);
    const bool isKept = AddSamples(company) ? company.Commit() : company.Rollback() && false;
    company.SetAutoCommit(true);
    return isKept || fail(company);
}

VDataValue Ask(VTransaction& company, const VString& sql,
               const std::vector<VDataValue>& parameters) {
    VQuery query(&company);
    query.SetSQL(sql);
    short number = 0;
    for (const VDataValue& parameter : parameters)
        query.SetParameter(++number, parameter);
    return query.Open() && query.MoveFirst() ? query[1].GetValue() : VDataValue();
}

bool Store(VQuery& records) {
    const VDSEditMode mode = records.GetEditMode();
    if (mode != VDSEditMode::None && records.Update() && mode == VDSEditMode::Adding)
        records.MoveLast();
    return records.GetEditMode() == VDSEditMode::None;
}

// The database finds too many where the name has a "%" or "_".
VString FindName(VTransaction& company, const VString& typed, long number) {
    VQuery customers(&company);
    customers.SetSQL("select name from customers where name like ? and number <> ? "
                     "order by name <> ?");
    customers.SetParameter(1, typed);
    customers.SetParameter(2, number);
    customers.SetParameter(3, typed);
    if (!customers.Open())
        return "";
    while (customers.MoveNext())
        if (const VString name = customers[1].GetValue().GetCHAR();
            VString::Compare(name, typed, false) == 0)
            return name;
    return "";
}

VString GetReason(const VQuery& query) {
    return GetMessage(query.GetErrorList());
}

VString GetToday() {
    SYSTEMTIME now;
    ::GetLocalTime(&now);
    VString today;
    today.Sprintf("%04d-%02d-%02d", now.wYear, now.wMonth, now.wDay);
    return today;
}
