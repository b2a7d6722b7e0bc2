// The database of a small trader: his customers, their orders, what each is made up of, and the
// articles.
#pragma once

#include <vector>

#include "vquery.h"
#include "vstring.h"
#include "vtransaction.h"

// Connects to a database file. A new one gets its tables with some orders in them. False, with the
// reason, when that fails.
bool OpenCompany(VTransaction& company, const VString& file, VString& reason);

// The first value that a query finds, or null. The parameters take the places of its "?".
VDataValue Ask(VTransaction& company, const VString& sql,
               const std::vector<VDataValue>& parameters = {});

// Stores the row that is being edited; a new one stays the current one. True when nothing is left
// to be stored.
bool Store(VQuery& records);

// A customer's name as the books have it, whatever letter case it was typed in; empty when nobody
// has it but the customer with a number.
VString FindName(VTransaction& company, const VString& typed, long number = 0);

// Why a query has failed, without the names of the drivers that tell it.
VString GetReason(const VQuery& query);

// The day as the database has it: "1998-03-10".
VString GetToday();
