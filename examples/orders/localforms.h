// Dates and amounts as the person writes them. The database has them as "1998-03-10" and "120.50".
#pragma once

#include "vmaskedtextbox.h"

constexpr char kAmountMask[] = "########.##";  // with all places of the columns

// Prepare a field whose window is there.
void TakeDays(VMaskedTextBox& field);
void TakeAmounts(VMaskedTextBox& field);

// What has another form in the database stays as it is.
VString ShowDay(const VString& stored);
VString ShowAmount(const VString& stored);

// What was typed, as the database has it; empty for what is none.
VString ReadDay(const VString& typed);
VString ReadAmount(const VString& typed);
