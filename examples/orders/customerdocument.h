// The customers, in a list above the fields of the selected one.
#pragma once

#include "customerfields.h"
#include "document.h"
#include "recordlist.h"

class CustomerList : public RecordList {
    VCLASS(CustomerList, RecordList)
public:
    explicit CustomerList(VQuery& customers);
};

class CustomerDocument : public Document {
    VCLASS(CustomerDocument, Document)
public:
    explicit CustomerDocument(MainForm& frame);

    bool Can(int command) const override;
    void Do(int command) override;

private:
    void Fill() override;
    void Arrange(const VRect& room) override;
    RecordFields& GetFields() override { return fFields; }
    RecordList& GetList() override { return fList; }

    bool ShowOrders(VObject*, VEventData*);

    CustomerList fList{fRecords};
    CustomerFields fFields{fRecords};
};
