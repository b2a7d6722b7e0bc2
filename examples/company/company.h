// The database of a small trader: his customers, their orders, what each is made up of, and the
// articles.
#pragma once

#include "vstring.h"
#include "vtransaction.h"

// Connects to a database file. A new one gets its tables with some orders in them. On failure the
// reason is printed.
bool OpenCompany(VTransaction& company, const VString& file);

// The day as the database has it: "1998-03-10".
VString GetToday();
