// Prints the year's sales and, on the pages behind them, the orders of a list. The person chooses
// paper, margins, printer and pages. All but the pages stay chosen, also for the next time.
#pragma once

#include "sales.h"
#include "table.h"
#include "vcommondialog.h"

class Printing {
public:
    Printing();

    void SetUpPages(VWindow* owner);
    void Print(VWindow* owner, const Table& orders, const Sales& sales, const VString& company);

private:
    void ReadChoice();
    void WriteChoice() const;

    // In the units of the margins, which are those of the person's country.
    unsigned int GetInch() const { return fSetup.GetMetricUnits() ? 2540 : 1000; }
    VRect GetArea(const VInfoCanvas& printer) const;
    bool AskForPages(VWindow* owner, const Table& orders);
    bool PrintPages(VWindow* owner, const Table& orders, const Sales& sales, const VString& company,
                    int from, int to, int count);

    VPageSetupDialog fSetup;
    VPrintDialog fDialog;
};
