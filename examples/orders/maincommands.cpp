// What the frame does itself, and what it leaves to its documents.
#include "commands.h"
#include "customerdocument.h"
#include "customerwizard.h"
#include "mainform.h"
#include "optionssheet.h"
#include "orderdocument.h"
#include "sales.h"
#include "vmessagebox.h"

Document* MainForm::GetActiveDocument() const {
    return dynamic_cast<Document*>(GetActiveChild());
}

bool MainForm::Can(int command) const {
    const Document* document = GetActiveDocument();
    switch (command) {
    case kOpenOrders:
    case kOpenCustomers:
    case kNewCustomer:
    case kPageSetup:
    case kOptions:
    case kExit:
    case kAbout: return true;
    case kCloseDocument:
    case kExport:
    case kPrint:
    case kCascade:
    case kTileAcross:
    case kTileDown:
    case kArrange: return document;
    default: return document && document->Can(command);
    }
}

void MainForm::Do(int command) {
    switch (command) {
    case kOpenOrders: Open<OrderDocument>(); break;
    case kOpenCustomers: ShowCustomers(); break;
    case kCloseDocument: GetActiveDocument()->Close(); break;
    case kExport: Export(); break;
    case kPageSetup: fPrinting.SetUpPages(this); break;
    case kPrint: Print(); break;
    case kNewCustomer: AddCustomer(); break;
    case kOptions: ShowOptions(); break;
    case kExit: Close(); break;
    case kCascade: Cascade(); break;
    case kTileAcross: Tile(true); break;
    case kTileDown: Tile(false); break;
    case kArrange: ArrangeMinimized(); break;
    case kAbout: About(); break;
    default:
        if (Document* document = GetActiveDocument())
            document->Do(command);
    }
}

// --- Documents ---

template <class Kind, class... Arguments>
void MainForm::Open(const Arguments&... arguments) {
    fDocuments.push_back(std::make_unique<Kind>(*this, arguments...));
    ShowState();
}

void MainForm::ShowOrders(const VString& customer) {
    for (const auto& document : fDocuments)
        if (const auto* orders = dynamic_cast<OrderDocument*>(document.get());
            orders && orders->GetHandle() && orders->GetCustomer() == customer) {
            orders->Activate();
            return;
        }
    Open<OrderDocument>(customer);
}

void MainForm::ShowCustomers() {
    for (const auto& document : fDocuments)
        if (dynamic_cast<CustomerDocument*>(document.get()) && document->GetHandle()) {
            document->Activate();
            return;
        }
    Open<CustomerDocument>();
}

void MainForm::TellOthers(const Document* source) {
    for (const auto& document : fDocuments)
        if (document.get() != source && document->GetHandle())
            document->OthersChanged();
}

// A document's window tells this when it has closed, and nothing of it is in use any more.
bool MainForm::DocumentEnded(VWindow*, VEventData*) {
    std::erase_if(fDocuments, [](const auto& document) { return !document->GetHandle(); });
    ShowState();
    return true;
}

// --- The other commands ---

// What was typed is stored first.
void MainForm::Export() {
    if (GetActiveDocument()->Save())
        fExport.Export(this, GetActiveDocument()->Read());
}

void MainForm::Print() {
    if (GetActiveDocument()->Save())
        fPrinting.Print(this, GetActiveDocument()->Read(), ReadSales(fCompany), fOptions.Company);
}

void MainForm::AddCustomer() {
    CustomerWizard wizard(fCompany);
    if (!wizard.Create(this))
        return;
    TellOthers(nullptr);
    if (!wizard.GetWantsOrder())
        return;
    ShowOrders(wizard.GetCustomer());
    Do(kNew);
}

void MainForm::ShowOptions() {
    OptionsSheet options(fOptions);
    options.SetEventHandler(ChangeEvent, this, &MainForm::ObeyOptions);
    options.Create(this);
}

bool MainForm::ObeyOptions(VObject*, VEventData*) {
    SetText(fOptions.Company);
    for (const auto& document : fDocuments)
        document->ObeyOptions();
    return true;
}

void MainForm::About() {
    VMessageBox::Info(this, "About Orders",
                      "The orders of a small trader.\nAn example for the Vantrel library.");
}
