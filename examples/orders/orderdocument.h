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

    // Whose orders it shows; empty when these are others.
    VString GetCustomer() const { return fCustomers.GetCustomer(); }

    bool Can(int command) const override;
    void Do(int command) override;
    VString GetPlace() const override { return fList.GetPlace(); }
    Table Read() const override { return fList.Read(); }
    void ObeyOptions() override;

private:
    void Fill() override;
    void Arrange(const VRect& room) override;
    RecordFields& GetFields() override { return fFields; }

    void Find();
    void Refresh();
    bool ReadOrders(VObject*, VEventData*);

    bool ListKeyPressed(VObject*, VKeyPressEventData* data);
    bool FieldLeft(VObject*, VEventData*);
    bool OrderStored(VObject*, VEventData*);
    bool CustomerChosen(VObject*, VEventData*);
    bool SearchGivenUp(VObject*, VEventData*);
    bool ShowPlace(VObject*, VEventData*);
    bool SplitterMoved(VWindow*, VEventData*);

    VVSplitBar fSplitter;
    CustomerTree fCustomers{fRecords};
    OrderList fList{fRecords};
    OrderFields fFields{fRecords};
    OrderLines fLines{fRecords, fFields};
    std::unique_ptr<SearchForm> fSearch;
    NotesSearch fNotesSearch{fFields.GetNotes()};
};
