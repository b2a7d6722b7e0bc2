// Leads through what has to be known of a new customer, and stores him in the company's database.
//
//     CustomerWizard wizard(company);
//     if (wizard.Create(this) && wizard.GetWantsOrder())
//         fFields.New(wizard.GetCustomer());
#pragma once

#include "vcheckbox.h"
#include "vlabel.h"
#include "vpropertysheet.h"
#include "vtextbox.h"
#include "vtransaction.h"

class CustomerWizard : public VWizard {
    VCLASS(CustomerWizard, VWizard)
public:
    explicit CustomerWizard(VTransaction& company);

    // Of the customer who was stored.
    VString GetCustomer() const { return fValues[kName]; }
    // Whether the person wants to take down his first order.
    bool GetWantsOrder() const { return fWantsOrder; }

private:
    enum Step : int { kPaymentStep, kAddressStep, kLastStep, kSteps };
    enum Field : int { kName, kContact, kStreet, kTown, kPhone, kFields };

    bool Begin(VForm* page, VEventData*);
    bool Entered(VObject*, VPropertySheetEventData* data);
    bool Leaving(VObject*, VPropertySheetEventData* data);
    bool Store(VObject*, VPropertySheetEventData* data);

    bool Check();
    VString Describe() const;

    VTransaction& fCompany;
    unsigned long fPayment = 1;
    VString fValues[kFields];
    bool fWantsOrder = true;

    VPropertySheetItem fPages[kSteps];
    VOptionButton fPayments[3];
    VTextBox fTexts[kFields];
    VLabel fSummary;
    VCheckBox fFirstOrder;
};
