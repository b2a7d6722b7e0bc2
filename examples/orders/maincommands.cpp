// What the frame does itself, and what it leaves to its documents.
#include "commands.h"
#include "customerdocument.h"
#include "mainform.h"
#include "orderdocument.h"
#include "page.h"
#include "sales.h"
#include "vapplication.h"
#include "vcanvas.h"
#include "vmessagebox.h"
#include "windows.h"

Document* MainForm::GetActiveDocument() const {
    return dynamic_cast<Document*>(GetActiveChild());
}

bool MainForm::Can(int command) const {
    const Document* document = GetActiveDocument();
    switch (command) {
    case kOpenOrders:
    case kOpenCustomers:
    case kPrint:
    case kExit:
    case kAbout: return true;
    case kCloseDocument:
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
    case kPrint: Print(); break;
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

void MainForm::Print() {
    constexpr int kMargin = 57;
    const VString file = VApplication::GetProgramPath() + "sales.pdf";
    VPrinterCanvas printer("WINSPOOL", "PDF", nullptr);
    bool isPrinted = printer.StartDocument("Sales", file.GetAnsiText()) && printer.StartPage();
    if (isPrinted) {
        Page(printer, kMargin).Draw(ReadSales(fCompany), "Harbour Garden Supplies");
        isPrinted = printer.EndPage() && printer.EndDocument();
    }
    VMessageBox::Messagef(this, isPrinted ? VMessageBoxLevel::Information : VMessageBoxLevel::Error,
                          VMessageBoxButton::OK, "Orders",
                          isPrinted ? "The report is in\n%s" : "The report can't be written to\n%s",
                          ::GetHostPath(file.GetAnsiText()));
}

void MainForm::About() {
    VMessageBox::Info(this, "About Orders",
                      "The orders of a small trader.\nAn example for the Vantrel library.");
}
