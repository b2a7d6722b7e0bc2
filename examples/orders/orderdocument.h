// Orders, in a list beside the customers' tree, with the fields and articles of the selected one.
#pragma once

#include <memory>

#include "customertree.h"
#include "document.h"
#include "notessearch.h"
#include "orderfields.h"
#include "orderlines.h"
#include "orderlist.h"
#include "searchform.h"
#include "vdocking.h"

class OrderDocument : public Document {
    VCLASS(OrderDocument, Document)
public:
    // Shows all orders, or those of one customer.
    explicit OrderDocument(MainForm& frame, const VString& customer = VString());

    // The customer whose orders it shows; empty when it shows others.
    VString GetCustomer() const { return fCustomers.GetCustomer(); }

    bool Can(int command) const override;
    void Do(int command) override;
    void ObeyOptions() override;
    void SaveUnfinished() override;

private:
    void Fill() override;
    void Arrange(const VRect& room) override;
    RecordFields& GetFields() override { return fFields; }
    RecordList& GetList() override { return fList; }

    void Find();

    bool OrderFinished(VObject*, VEventData*);
    bool CustomerChosen(VObject*, VEventData*);
    bool SearchGivenUp(VObject*, VEventData*);
    bool SplitterMoved(VWindow*, VEventData*);

    VVSplitBar fSplitter;
    int fWidth = 180;       // that the person wants for the customers
    int fShownWidth = 180;  // that there is room for
    OrderList fList{fRecords};
    CustomerTree fCustomers{fRecords, fList};
    OrderFields fFields{fRecords};
    OrderLines fLines{fRecords, fFields};
    std::unique_ptr<SearchForm> fSearch;
    NotesSearch fNotesSearch{fFields.GetNotes()};
};
