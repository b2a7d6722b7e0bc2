#include "customerwizard.h"

#include "company.h"
#include "taskids.h"
#include "vmessagebox.h"
#include "vquery.h"
#include "vwindowevent.h"

static constexpr struct {
    const char* Name;  // in the database
    const char* Summary;
} kPayments[] = {{"cash", "Pays cash when an order is delivered"},
                 {"invoice", "Pays by invoice, within 30 days"},
                 {"debit", "Pays by direct debit"}};

CustomerWizard::CustomerWizard(VTransaction& company)
    : VWizard(false, nullptr, "New customer", false, 0, nullptr, 0), fCompany(company) {
    const auto add = [this](Step step, VControl& control, int id) {
        control.SetWindowID(id);
        fPages[step].AddControl(&control);
    };
    for (int i = 0; i < 3; ++i) {
        add(kPaymentStep, fPayments[i], kPaymentControls + i);
        fPayments[i].SetFDXDataSource(&fPayment, i);
    }
    for (int i = 0; i < kFields; ++i) {
        add(kAddressStep, fTexts[i], kAddressControls + i);
        fTexts[i].SetFDXDataSource(&fValues[i]);
    }
    add(kLastStep, fSummary, kLastControls);
    add(kLastStep, fFirstOrder, kLastControls + 1);
    fFirstOrder.SetFDXDataSource(&fWantsOrder);

    constexpr const char* kTemplates[] = {"PaymentStep", "AddressStep", "LastStep"};
    for (int step = 0; step < kSteps; ++step) {
        fPages[step].SetEventHandler(CreateEvent, this, &CustomerWizard::Begin);
        Add({.page = &fPages[step],
             .templateID = new VResourceID(kTemplates[step]),
             .ownsTemplateID = true});
    }
    SetEventHandler(PageSelectEvent, this, &CustomerWizard::Entered);
    SetEventHandler(NextEvent, this, &CustomerWizard::Leaving);
    SetEventHandler(FinishEvent, this, &CustomerWizard::Store);
}

bool CustomerWizard::Begin(VForm* page, VEventData*) {
    constexpr unsigned long kLongest = 40;  // that the database has room for
    if (page == &fPages[kAddressStep])
        for (VTextBox& text : fTexts)
            text.SetTextLimit(kLongest);
    page->FDXInitializeControls();
    return false;
}

bool CustomerWizard::Entered(VObject*, VPropertySheetEventData* data) {
    if (data->index == kLastStep)
        fSummary.SetText(Describe());
    return false;
}

bool CustomerWizard::Leaving(VObject*, VPropertySheetEventData* data) {
    fPages[data->index].FDXUpdateControls();
    data->result = data->index != kAddressStep || Check();
    return true;
}

// What is missing, or can't be, keeps the person on the page and gets the focus.
bool CustomerWizard::Check() {
    constexpr const char* kQuestions[kFields] = {"What is the customer's name?", nullptr,
                                                 "In which street are the orders delivered?",
                                                 "In which town are the orders delivered?"};
    const auto refuse = [this](int field, const char* reason) {
        VMessageBox::Message(this, VMessageBoxLevel::Warning, VMessageBoxButton::OK, "New customer",
                             reason);
        fTexts[field].SetFocus();
        fTexts[field].SetEditSelection(VRange(0, -1));
        return false;
    };
    for (int field = 0; field < kFields; ++field) {
        fValues[field].Trim();
        if (fValues[field].GetEmpty() && kQuestions[field])
            return refuse(field, kQuestions[field]);
    }
    return FindName(fCompany, fValues[kName]).GetEmpty() ||
           refuse(kName, "There is a customer of this name already.");
}

VString CustomerWizard::Describe() const {
    VString text;
    text.Sprintf("%s\n%s\n%s\n\n%s", fValues[kName].GetAnsiText(), fValues[kStreet].GetAnsiText(),
                 fValues[kTown].GetAnsiText(), kPayments[fPayment].Summary);
    return text;
}

bool CustomerWizard::Store(VObject*, VPropertySheetEventData* data) {
    fPages[kLastStep].FDXUpdateControls();
    VQuery command(&fCompany);
    for (short field = 0; field < kFields; ++field)
        command.SetParameter(field + 1, fValues[field]);
    command.SetParameter(kFields + 1, kPayments[fPayment].Name);
    data->result = command.Execute("insert into customers (name, contact, street, town, phone, "
                                   "payment) values (?, ?, ?, ?, ?, ?)");
    if (!data->result)
        VMessageBox::Message(this, VMessageBoxLevel::Error, VMessageBoxButton::OK, "New customer",
                             GetReason(command).GetAnsiText());
    return true;
}
